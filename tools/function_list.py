#!/usr/bin/env python3
"""Prints the functions that the formula editor offers, as the table that ends docs/formulas.md."""
import re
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


source = text("src/designer/formula/vocabulary_functions.cpp")
categories = re.search(r"enum class Category.*?\{(.*?)Count", source, re.S)[1].replace(",", " ").split()
headings = re.search(r'functionCategories (".*?)\n\n', text("res/strings/vocabulary.res"), re.S)[1]
headings = re.findall(r'"([^"]*)"', headings)
lists = {constant: strings(value) for constant, value in re.findall(r"constexpr char (k\w+)\[\] =(.*?);", source, re.S)}

rows = {category: {} for category in categories}  # the names with the same arguments share a line
for category, names, given in re.findall(r'\{C::(\w+), "([^"]+)"(?:, (k\w+|"[^"]*"))?\}', source):
    rows[category].setdefault(lists.get(given, given.strip('"')), []).append(name(names))

functions = re.findall(r"NAME\((\w+), \d+\)", text("src/formula/builtins/function_id.h"))
periods = functions[functions.index("WeekToDateFromSun") : functions.index("LastYearYTD") + 1]
rows["DateRanges"][""] = [name(period) for period in periods]

print("| | functions | arguments |\n|---|---|---|")
for category, heading in zip(categories, headings, strict=True):
    for given, names in rows[category].items():
        print(f"| {heading} | {', '.join(names)} | {arguments(given)} |".replace("|  |", "| |"))
        heading = ""
