#!/usr/bin/env python3
"""Fails when a folder of src/ includes one that stands above it, or speaks to a library that isn't its own,
or when the README tells of other folders than there are."""
import re
import sys
from pathlib import Path

root = Path(sys.argv[1])
order = re.findall(r"^quorvane_folder\((\S+?)[ )]", (root / "CMakeLists.txt").read_text(), re.M)


def floor_of(path):
    """The floor that a file lies on, at its top or in one of its rooms; None for a file on no floor."""
    return next((floor for floor in order if Path(path).is_relative_to(floor)), None)


# Headers of the system that only some files may include.
reserved = {
    r"SDL2?/|SDL\.h|SDL_|X11/|ft2build\.h|freetype/": lambda path: (
        path.suffix == ".cpp" and floor_of(path) in ("ui/paint", "ui/desktop", "host")),
    r"unistd\.h|sys/|pthread\.h|fcntl\.h|poll\.h|netdb\.h|dlfcn\.h": lambda path: floor_of(path) in ("platform", "host"),
}

faults = []
for file in sorted((root / "src").rglob("*")):
    if file.suffix not in (".h", ".cpp"):
        continue
    path = file.relative_to(root / "src")
    own = floor_of(path)
    if own is None:
        faults.append(f"{path}: lies on no floor of CMakeLists.txt")
        continue
    text = file.read_text()
    for included in re.findall(r'^#include "(.+)"', text, re.M):
        if floor_of(included) not in order[:order.index(own) + 1]:
            faults.append(f"{path}: may not include {included}")
    for included in re.findall(r"^#include <(.+)>", text, re.M):
        for pattern, allowed in reserved.items():
            if re.match(pattern, included) and not allowed(path):
                faults.append(f"{path}: may not include <{included}>")

rows = re.findall(r"^\|.*", (root / "README.md").read_text(), re.M)
told = set(re.findall(r"`(\w+)/`", "".join(rows)))
for folder in sorted(told ^ {path.name for path in (root / "src").iterdir()}):
    faults.append(f"README.md: its table of folders and src/ differ in {folder}/")

print("\n".join(faults) or f"{len(order)} floors in order")
sys.exit(bool(faults))
