#!/usr/bin/env python3
"""Refuses includes against the direction of the layers, and the toolkit outside src/platform.

    layers.py CHECKOUT

A folder of src/ may include its own row of LAYERS and the rows before it. A plugin may include its own folder,
the common code of all plugins, platform, framework, and the headers named *_api.h: those declare entry points and
what else the library offers to plugins. Nothing in src/ includes a plugin. An example includes what its users do:
the object model's handles, the platform layer and the reader of pages. Its own files may have a folder named like one of
the library's.

It also refuses two classes of one name in src/ and tests/support: the linker would silently mix their members.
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
    ["client"],
    ["designer"],
]
LEVEL = {folder: level for level, row in enumerate(LAYERS) for folder in row}
TOOLKIT = re.compile(r"Q[A-Z]\w+|Qt\w*/.*")
HOST_HEADER = "platform/window/qt.h"  # for hosts that embed a window in their own
NAMESPACE_OR_CLASS = re.compile(
    r"^(?:(namespace[ \w:]*)\{$|(\}  // namespace)|(?:class|struct) (\w+)(?: final)? [:{])", re.MULTILINE)
OPEN_TO_PLUGINS = ("platform", "framework")
# What headers of entry points are written in, beside each other.
TYPES_OF_ENTRY_POINTS = ("values/field_type.h", "values/pattern_kind.h")
HEADER_FOR_ANYBODY = "formula/ufl/vrufl.h"  # for authors of user function libraries
OPEN_TO_EXAMPLES = ("client", "platform", "output/content/page_reader_api.h")


def is_open_to_plugins(target):
    layer = target.split("/")[0]
    return layer not in LEVEL or layer in OPEN_TO_PLUGINS or target.endswith("_api.h") or \
        target in (*TYPES_OF_ENTRY_POINTS, HEADER_FOR_ANYBODY)


def fault_of_plugin(name, target):
    folders = target.split("/")
    if folders[0] == "plugins":
        is_common = folders[2:3] == ["common"]
        if not is_common and folders[:3] != name.split("/")[:3]:
            return "plugins share only their common code"
    elif not is_open_to_plugins(target):
        return f"a plugin does not know {folders[0]}"
    return None


def fault_of_example(target):
    layer = target.split("/")[0]
    is_ours = layer in LEVEL or layer in ("plugins", "support")
    is_open = layer in OPEN_TO_EXAMPLES or target in OPEN_TO_EXAMPLES
    return f"an example does not know {layer}" if is_ours and not is_open else None


def fault_of_library(name, target):
    folder, other = name.split("/")[1], target.split("/")[0]
    if other == "plugins":
        return "the library loads plugins and does not include them"
    if folder not in LEVEL:
        return None if name == "src/pch.h" else f"{folder} has no row in tools/layers.py"
    if LEVEL.get(other, -1) > LEVEL[folder]:
        return f"{folder} lies below {other}"
    if name.endswith("_api.h") and not is_open_to_plugins(target):
        return f"a header for plugins does not know {other}"
    return None


def fault_of(name, target):
    """Why the file may not include the target; None when it may."""
    if TOOLKIT.fullmatch(target):
        inside = name.startswith("src/platform/") and (name.endswith(".cpp") or name == "src/" + HOST_HEADER)
        return None if inside else "the toolkit is used only in .cpp files of src/platform"
    if name.startswith("examples/"):
        return fault_of_example(target)
    if not name.startswith(("src/", "plugins/")):
        return None
    if target.startswith(("src/", "tests/", "examples/")) or ".." in target.split("/"):
        return "an include begins with a layer, or with plugins"
    return fault_of_library(name, target) if name.startswith("src/") else fault_of_plugin(name, target)


def shared_classes(text):
    """The full names of the classes that a file defines for the whole program, as clang-format lays them out."""
    namespaces = []
    for opened, closed, name in NAMESPACE_OR_CLASS.findall(text):
        if opened:
            namespaces.append(opened.removeprefix("namespace").strip())
        elif closed:
            namespaces = namespaces[:-1]
        elif "" not in namespaces:
            yield "::".join(namespaces + [name])


def main():
    root = pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else ".")
    tops = ("src", "plugins", "tests", "examples")
    faults = []
    homes = {}
    for path in sorted(p for top in tops for p in (root / top).rglob("*") if p.suffix in (".h", ".cpp")):
        name = path.relative_to(root).as_posix()
        text = path.read_text(encoding="utf-8")
        for found in re.finditer(r'^[ \t]*#\s*include\s*["<]([^">]+)[">]', text, re.MULTILINE):
            is_own = name.startswith("examples/") and (root / "examples" / found[1]).is_file()
            if fault := None if is_own else fault_of(name, found[1]):
                line = text.count("\n", 0, found.start()) + 1
                faults.append(f"{name}:{line}: {fault}: {found[1]}")
        if name.startswith(("src/", "tests/support/")):
            for class_name in shared_classes(text):
                if homes.setdefault(class_name, name) != name:
                    faults.append(f"{name}: {class_name} is defined in {homes[class_name]} too")
    sys.exit("\n".join(faults) or 0)


main()
