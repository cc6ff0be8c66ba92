#!/usr/bin/env python3
"""Refuses includes against the direction of the layers, and the toolkit outside src/platform.

Each folder may include its own row and the rows above it:
"""
import pathlib
import re
import sys

LAYERS = [
    ["platform"],
    ["mxlib"],
    ["framework"],
    ["values"],
    ["formula"],
    ["report", "database"],
    ["engine", "olap", "charts"],
    ["output"],
    ["automation"],
    ["designer"],
    ["pending"],
]
LEVEL = {folder: level for level, row in enumerate(LAYERS) for folder in row}
TOOLKIT = re.compile(r"Q[A-Z]\w+|Qt\w*/.*")
HOST_HEADER = "platform/window/qt.h"  # for hosts that embed a window in their own

root = pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else ".")
faults = []
for path in sorted(p for top in ("src", "tests", "examples") for p in (root / top).rglob("*") if p.suffix in (".h", ".cpp")):
    name = path.relative_to(root).as_posix()
    top, folder = name.split("/")[:2]
    for number, line in enumerate(path.read_text(encoding="utf-8").splitlines(), 1):
        found = re.match(r'\s*#\s*include\s*["<]([^">]+)[">]', line)
        if not found:
            continue
        target = found[1]
        if TOOLKIT.fullmatch(target):
            inside = folder == "platform" and (path.suffix == ".cpp" or name == "src/" + HOST_HEADER)
            if not inside:
                faults.append(f"{name}:{number}: the toolkit is used only in .cpp files of src/platform: {target}")
        elif top == "src" and folder in LEVEL:
            other = target.split("/")[0]
            if LEVEL.get(other, -1) > LEVEL[folder]:
                faults.append(f"{name}:{number}: {folder} lies below {other}: {target}")
print("\n".join(faults), end="\n" if faults else "")
sys.exit(1 if faults else 0)
