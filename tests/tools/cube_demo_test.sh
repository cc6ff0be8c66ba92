#!/bin/sh
# Every cell of the demo's grid is printed once, where its row and column say, and holds what its database adds up to.
set -eu
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
export XDG_CONFIG_HOME="$work" QT_QPA_PLATFORM=offscreen LC_ALL=C.UTF-8
"$1/bin/cube_demo" "$work" >"$work/said" 2>&1 || { cat "$work/said"; exit 1; }
cd "$work"
pdftotext -bbox cube.pdf
python3 - <<'CHECKS'
import re, sqlite3, sys
from xml.etree import ElementTree

database = sqlite3.connect("shop.db")
faults = []

# The pages lie beside each other in bands, and only the first of a band has the labels of rows. No row and no
# column is without a number: each has its total.
bands = []
for page in ElementTree.parse("cube.html").iter("{http://www.w3.org/1999/xhtml}page"):
    words = [(round(float(w.get("yMin"))), round(float(w.get("xMax"))), w.text) for w in page]
    if any(text == "Date" for _, _, text in words):
        bands.append([])
    bands[-1].append([word for word in words if re.fullmatch(r"[\d,]+\.\d\d", word[2])])
edges = [sorted({right for band in bands for _, right, _ in band[i]}) for i in range(len(bands[0]))]
printed = []
for band in bands:
    for y in sorted({y for page in band for y, _, _ in page}):
        printed.append([[text for top, right, text in page if (top, right) == (y, edge)]
                        for page, columns in zip(band, edges) for edge in columns])

FACTS = ("sales LEFT JOIN city ON city.id = city_id LEFT JOIN day ON day.id = day_id "
         "LEFT JOIN product ON product.code = product_code")


def conditions(levels, order, above="1"):
    """A condition for each member, behind those for the members below it."""
    if levels:
        for value, in database.execute(
                f"SELECT {levels[0]} FROM {FACTS} WHERE {above} GROUP BY 1 ORDER BY {levels[0]} IS NULL, {order[0]}").fetchall():
            literal = "NULL" if value is None else value if isinstance(value, int) else "'" + value.replace("'", "''") + "'"
            yield from conditions(levels[1:], order[1:], f"{above} AND {levels[0]} IS {literal}")
    yield above


columns = list(conditions(["country", "city.name"], ["coalesce(country_de, country)", "1"]))  # as their aliases say
rows = list(conditions(["year", "quarter", "month"], ["1", "1", "month_number"]))
if (len(printed), len(printed[0])) != (len(rows), len(columns)):
    sys.exit(f"{len(printed)} rows and {len(printed[0])} columns, not {len(rows)} and {len(columns)}")
for row, cells in zip(rows, printed):
    for column, cell in zip(columns, cells):
        total, = database.execute(f"SELECT sum(amount) FROM {FACTS} WHERE {row} AND {column}").fetchone()
        if cell != ([] if total is None else [f"{total:,.2f}"]):
            faults.append(f"{row}, {column}: {cell}, not {total}")
text = " ".join(w.text for w in ElementTree.parse("cube.html").iter("{http://www.w3.org/1999/xhtml}word"))
for name in 'Köln', 'Say "Hi"', "Halle (Saale)", "2023 Q1 March", "2024 Q1 March", "Region Unassigned":
    if name not in text:
        faults.append(f"no member {name}")
sys.exit("\n".join(faults[:30]) or 0)
CHECKS
