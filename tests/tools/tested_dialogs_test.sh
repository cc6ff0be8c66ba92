#!/bin/sh
# Each dialog and page of res/dialogs is named by a test, which opens it and looks at it (docs/dialogs.md).
set -eu
python3 - <<'CODE'
import pathlib
import re
import sys

tests = " ".join(path.read_text() for path in pathlib.Path("tests").rglob("*") if path.suffix in (".h", ".cpp"))
words = {word.lower() for word in re.findall(r"\w+", tests)}
untested = False
for script in sorted(pathlib.Path("res/dialogs").glob("*.res")):
    for name in re.findall(r"^dialog (\w+)=", script.read_text(), re.MULTILINE):
        if not words & {name.lower(), "k" + name.lower()}:
            print(f"{script}: no test names {name}")
            untested = True
sys.exit(untested)
CODE
