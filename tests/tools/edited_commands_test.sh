#!/bin/sh
# Random edits try each command that the designer and clients submit: tests/support/edits has a row for it.
set -eu
python3 - <<'CODE'
import pathlib
import re
import sys

# Tried as part of the dialog's changes that make them, or not at all, since they ask a person.
PART_OF_OTHERS = {"ChangeTextOptionsCommand", "HistoryBarrierCommand", "RemoveSubreportLinkCommand"}
ASK = {"ReportExpertCommand", "StyleExpertCommand", "RDOlapGridSetLocationCommand", "RDOlapGridPropagateLocationCommand",
       "ChangeMembersCommand"}

CLASS = re.compile(r"\b(?:class|struct) (\w+)(?: final)?\s*:\s*([\w:<>, \n]+?)\s*\{")
code = {path: re.sub(r"//.*", "", path.read_text()) for path in pathlib.Path("src").rglob("*") if path.suffix in (".h", ".cpp")}
edits = " ".join(path.read_text() for path in pathlib.Path("tests/support/edits").glob("*.cpp"))
bases, headers = {}, {}
for path, text in code.items():
    for name, parents in CLASS.findall(text):
        bases[name] = set(re.findall(r"\w+", parents))
        if path.suffix == ".h":
            headers[name] = path
commands = {"QMCommand"}
while more := {name for name in bases if name not in commands and bases[name] & commands}:
    commands |= more
bases_of_others = set().union(*(bases[name] for name in commands & bases.keys()))
submitters = " ".join(text for path, text in code.items() if path.suffix == ".cpp" and path.parts[1] in ("automation", "designer"))
forgotten = [name for name in sorted(commands & headers.keys() - bases_of_others - PART_OF_OTHERS - ASK)
             if re.search(rf"<{name}>\(|\b{name}\(", submitters) and not re.search(rf"\b{name}\b", edits)]
for name in forgotten:
    print(f"{headers[name]}: tests/support/edits has no row that makes a {name}")
sys.exit(bool(forgotten))
CODE
