#!/usr/bin/env python3
"""Fails when a folder of src/ includes one that stands above it, or speaks to a library that isn't its own,
or when the README tells of other folders than there are."""
import re
import sys
from pathlib import Path

root = Path(sys.argv[1])
order = re.findall(r"^quorvane_folder\((\S+?)[ )]", (root / "CMakeLists.txt").read_text(), re.M)

# Headers of the system that only some files may include.
reserved = {
    r"SDL2?/|SDL\.h|SDL_|X11/|ft2build\.h|freetype/": lambda path: path.suffix == ".cpp" and path.parts[0] in ("ui", "host"),
    r"unistd\.h|sys/|pthread\.h|fcntl\.h|poll\.h|netdb\.h|dlfcn\.h": lambda path: path.parts[0] in ("platform", "host"),
}

faults = []
for file in sorted((root / "src").rglob("*")):
    if file.suffix not in (".h", ".cpp"):
        continue
    path = file.relative_to(root / "src")
    own = path.parent.as_posix()
    if own not in order:
        faults.append(f"{path}: {own} is not a folder of CMakeLists.txt")
        continue
    text = file.read_text()
    for included in re.findall(r'^#include "(.+)/[^/]+"', text, re.M):
        if included not in order or order.index(included) > order.index(own):
            faults.append(f"{path}: may not include {included}/")
    for included in re.findall(r"^#include <(.+)>", text, re.M):
        for pattern, allowed in reserved.items():
            if re.match(pattern, included) and not allowed(path):
                faults.append(f"{path}: may not include <{included}>")

rows = re.findall(r"^\|.*", (root / "README.md").read_text(), re.M)
told = set(re.findall(r"`(\w+)/`", "".join(rows)))
for folder in sorted(told ^ {path.name for path in (root / "src").iterdir()}):
    faults.append(f"README.md: its table of folders and src/ differ in {folder}/")

print("\n".join(faults) or f"{len(order)} folders in order")
sys.exit(bool(faults))
