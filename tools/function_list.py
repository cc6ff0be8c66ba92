#!/usr/bin/env python3
"""Prints the functions that the formula editor offers, as the table that ends docs/formulas.md.

    function_list.py --write puts it there.
"""
import re
import sys
from pathlib import Path

ROOT = Path(__file__).resolve().parent.parent


def text(path):
    return (ROOT / path).read_text(encoding="utf-8")


def strings(code):
    return "".join(re.findall(r'"([^"]*)"', code))


def name(names):
    """Abs, Truncate/Fix, or Date/- where Basic has none."""
    vantrel, differs, basic = names.partition("|")
    return f"`{vantrel}`" + (f"/`{basic}`" if basic else "/–" if differs else "")


def arguments(lists):
    """The choices of argument lists; what follows a slash in the table is only shown."""
    return " or ".join(f"`({choice.replace('/', '').replace(',  ', ', ')})`" for choice in lists.split("|") if choice)


editor = text("src/designer/formula/vocabulary_functions.cpp")
categories = re.search(r"enum class Category.*?\{(.*?)Count", editor, re.S)[1].replace(",", " ").split()
headings = re.search(r'functionCategories (".*?)\n\n', text("res/strings/vocabulary.res"), re.S)[1]
headings = re.findall(r'"([^"]*)"', headings)

table = text("src/formula/builtins/functions.inc").partition("#define FUNCTION")[2]
lists = {name: strings(value) for name, value in re.findall(r"#define (\w+_ARGUMENTS)((?:.*\\\n)*.*)", table)}
rows = {category: {} for category in categories}  # the names with the same arguments share a line
for function, folder, category, names, given in re.findall(
        r'(?:FUNCTION\((\w+), \d+, (\w+)|OFFER\((\w+), "([^"]+)"), (\w+|"[^"]*")\)', table):
    shown = lists.get(given, given.strip('"'))
    rows[folder or category].setdefault(shown, []).append(name(function or names))

lines = ["| | functions | arguments |", "|---|---|---|"]
for category, heading in zip(categories, headings, strict=True):
    for given, names in rows[category].items():
        lines.append(f"| {heading} | {', '.join(names)} | {arguments(given)} |".replace("|  |", "| |"))
        heading = ""

if "--write" in sys.argv:
    before = text("docs/formulas.md").partition(lines[0])[0]
    (ROOT / "docs/formulas.md").write_text(before + "\n".join(lines) + "\n", encoding="utf-8")
else:
    print("\n".join(lines))
