#!/usr/bin/env python3
"""Prints the source files that the finished bundle does without, as the linker's map of the release build tells.

What such a file holds is called by tests alone. A file that is needed may still hold operations that nobody calls.
"""
import pathlib
import re
import subprocess
import sys

BUILD = pathlib.Path(__file__).resolve().parent.parent / "build/release"
MAP = BUILD / "Tarvo.map"

if not MAP.exists():
    sys.exit("Build first: cmake --preset release && cmake --build build/release")
text = MAP.read_text(errors="replace")
linked = set(re.findall(r"(lib\w+\.a)\((\S+)\.o\)", text))
linked.update(("libPluginCore.a", name) for name in re.findall(r"Tarvo\.dir/(\S+)\.o", text))  # the entry point
for library in sorted({name for name, _ in linked}):
    if not (BUILD / library).exists():
        continue  # one of the system's
    members = subprocess.run(["ar", "t", BUILD / library], capture_output=True, text=True, check=True).stdout.split()
    unused = sorted(m[:-2] for m in members if (library, m[:-2]) not in linked)
    if unused:
        print(f"{library[3:-2]}: {' '.join(unused)}")
