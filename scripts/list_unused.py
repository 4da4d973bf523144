#!/usr/bin/env python3
"""Prints the source files that the finished bundle does without: nothing that a host can call leads there.

Reads the code of the bundle in build/release, or in the build folder that is given, and follows its calls and its
tables of functions. What the printed files hold is called by tests alone. A file that is needed may still hold
operations that nobody calls; so may one that only the table of an interface leads to.
"""
import bisect
import collections
import os
import pathlib
import re
import subprocess
import sys

ROOT = pathlib.Path(__file__).resolve().parent.parent
BUILD = pathlib.Path(sys.argv[1]).resolve() if len(sys.argv) > 1 else ROOT / "build/release"
BUNDLE = BUILD / "Tarvo.bundle/Contents/Linux/Tarvo.so"
FOLDERS = ("Canvas", "Controller", "DSP", "Frameworks", "Services", "plugin")
ENTRY = "PluginCoreCallback"
# They run at loading for every file that was linked, whether or not somebody uses it.
STATIC_SETUP = re.compile(r"_GLOBAL__sub_I_|_Z\w*__static_initialization_and_destruction")


def output_of(*command):
    result = subprocess.run([*command, BUNDLE], capture_output=True, text=True, check=True)
    return result.stdout.splitlines()


class Pieces:
    """The bundle, cut at the beginning and the end of every function and table; a piece is known by its number."""

    def __init__(self):
        symbols = re.findall(r"^(\w+) (\w+) [^Uuw] (\S+)$", "\n".join(output_of("nm", "-S")), re.M)
        ranges = [(int(start, 16), int(size, 16), name) for start, size, name in symbols]
        self.starts = sorted({0} | {start for start, _, _ in ranges} | {start + size for start, size, _ in ranges})
        self.names = {self.at(start): name for start, _, name in ranges}

    def at(self, address):
        return bisect.bisect_right(self.starts, address) - 1


def find_references(pieces):
    """Maps each piece to those that it calls or points to."""
    found = collections.defaultdict(set)
    for line in output_of("objdump", "-d", "--no-show-raw-insn"):
        if match := re.match(r" *(\w+):\t.*\b([0-9a-f]+) <", line):
            found[pieces.at(int(match[1], 16))].add(pieces.at(int(match[2], 16)))
    for line in output_of("readelf", "-rW"):
        if match := re.match(r"(\w{16}) +\w+ +R_X86_64_RELATIVE +(\w+)$", line):
            found[pieces.at(int(match[1], 16))].add(pieces.at(int(match[2], 16)))
    return found


def find_needed(pieces):
    references = find_references(pieces)
    waiting = [piece for piece, name in pieces.names.items() if name == ENTRY or STATIC_SETUP.match(name)]
    needed = set(waiting)
    while waiting:
        new = references[waiting.pop()] - needed
        needed |= new
        waiting += new
    return {piece for piece in needed if not STATIC_SETUP.match(pieces.names.get(piece, ""))}


def find_sources(pieces, needed):
    """The files that the code of the needed pieces was written in."""
    found = set()
    path = None
    for line in output_of("objdump", "-WL", "--wide"):
        if line.endswith(":"):
            path = line.removeprefix("CU: ")[:-1]
        elif path not in found and (match := re.match(r"(\S+) +\d+ +0x(\w+)", line)):
            # The first lines below the name of a compilation may come from a header.
            if path.endswith("/" + match[1]) and pieces.at(int(match[2], 16)) in needed:
                found.add(path)
    return {os.path.normpath(BUILD / path) for path in found}


def main():
    if not BUNDLE.exists():
        sys.exit("Build first: cmake --preset release && cmake --build build/release --target Tarvo")
    pieces = Pieces()
    needed = find_sources(pieces, find_needed(pieces))
    unused = collections.defaultdict(list)
    for folder in FOLDERS:
        for source in sorted((ROOT / folder).rglob("*.cpp")):
            if str(source) not in needed:
                unused[source.parent.relative_to(ROOT)].append(source.stem)
    for folder, names in sorted(unused.items()):
        print(f"{folder}: {' '.join(names)}")


if __name__ == "__main__":
    main()
