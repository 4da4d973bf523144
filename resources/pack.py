#!/usr/bin/env python3
"""Packs this folder into one file, resources.resembed, which the plug-in reads at its start.

    pack.py OUTPUT

Format (little-endian): per resource its name, a zero byte, its offset from the start of the file and its size
(32 bits each); a zero byte after the last entry; then the bytes. Every resource starts at a multiple of 16, so
that audio and images can be used where they lie. Scripts and notes stay out.
"""
import os
import struct
import sys

SKIPPED = (".py", ".md", ".pyc", ".pov", ".inc", ".sh")
ALIGNMENT = 16
LARGEST = 100_000_000


def collect(folder):
    for parent, folders, files in os.walk(folder):
        folders[:] = sorted(f for f in folders if f != "__pycache__")
        for name in sorted(files):
            if not name.endswith(SKIPPED) and not name.startswith("."):
                path = os.path.join(parent, name)
                with open(path, "rb") as file:
                    yield os.path.relpath(path, folder).replace(os.sep, "/"), file.read()


def pack(resources):
    position = sum(len(name.encode()) + 9 for name, _ in resources) + 1
    directory, body = b"", b""
    start = position
    for name, data in resources:
        body += bytes(-(start + len(body)) % ALIGNMENT)
        directory += name.encode() + b"\0" + struct.pack("<II", start + len(body), len(data))
        body += data
    return directory + b"\0" + body


def main():
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    packed = pack(list(collect(os.path.dirname(os.path.abspath(__file__)))))
    if len(packed) > LARGEST:
        sys.exit(f"resources.resembed would have {len(packed)} bytes; {LARGEST} are allowed")
    os.makedirs(os.path.dirname(os.path.abspath(sys.argv[1])), exist_ok=True)
    temporary = sys.argv[1] + ".new"
    with open(temporary, "wb") as file:
        file.write(packed)
    os.replace(temporary, sys.argv[1])


if __name__ == "__main__":
    main()
