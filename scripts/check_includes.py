#!/usr/bin/env python3
"""Fails when a source file includes something from a folder that its own folder may not use.

Which folder may use which stands in CMakeLists.txt, in the USES of each tarvo_library.
"""
import pathlib
import re
import sys

ROOT = pathlib.Path(__file__).resolve().parent.parent
INCLUDE_ROOTS = (ROOT, ROOT / "Frameworks/qBBase/src")


def libraries():
    """Maps the name of each library to its folders and to the names of those it uses."""
    platform = [folder.relative_to(ROOT).as_posix() for folder in (ROOT / "Platform").glob("*/")]
    found = {"TarvoPlatform": (["Platform", *platform], [])}
    for call in re.findall(r"^tarvo_library\(([^)]*)\)", (ROOT / "CMakeLists.txt").read_text(), re.M):
        words, _, uses = call.partition("USES")
        name, *folders = words.split()
        found[name] = (folders, uses.split())
    return found


def allowed_folders(known, name):
    folders, uses = known[name]
    return set(folders).union(*(allowed_folders(known, used) for used in uses if used in known))


def included_folder(text):
    """The project's folder that an include names, or None for a header of the system."""
    for root in INCLUDE_ROOTS:
        if (root / text).is_file():
            return (root / text).parent.relative_to(ROOT).as_posix()
    return None


known = libraries()
errors = []
for name, (folders, _) in known.items():
    allowed = allowed_folders(known, name)
    for file in (file for folder in folders for file in sorted((ROOT / folder).glob("*.[hc]*"))):
        for number, line in enumerate(file.read_text().splitlines(), 1):
            include = re.match(r'#include "([^"]+)"', line)
            folder = include and included_folder(include.group(1))
            if folder and folder not in allowed:
                errors.append(f"{file.relative_to(ROOT)}:{number}: {name} may not use {folder}/")
print("\n".join(errors) or f"{len(known)} libraries use only what they may.")
sys.exit(bool(errors))
