#!/bin/sh
# The demo's report shows what its database holds: printed, as a table and for one country.
set -eu
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
export XDG_CONFIG_HOME="$work" QT_QPA_PLATFORM=offscreen LC_ALL=C.UTF-8
"$1/bin/demo" "$work" 900 >"$work/said" 2>&1 || { cat "$work/said"; exit 1; }
cd "$work"
pdftotext -bbox sales.pdf
pdftotext -layout orders.pdf
pdftotext -layout country.pdf
python3 - <<'CHECKS'
import calendar, csv, re, sqlite3, sys, zipfile
from collections import Counter
from xml.etree import ElementTree

database = sqlite3.connect("orders.db")
text = {name: open(name, encoding="utf-8").read() for name in ("orders.txt", "country.txt", "country.html")}
table = zipfile.ZipFile("orders.xlsx").read("xl/worksheets/sheet1.xml").decode()
faults = []
MONTHS = list(calendar.month_name)[1:]


def check(what, found, expected):
    if found != expected:
        faults.append(f"{what}: {found}, not {expected}")


def footer(name, label):
    """The count, average and sum that follow a label."""
    found = re.search(re.escape(label) + r"\s+Orders: ([\d,]+)\s+Average: (\S+)\s+(\S+)", text[name])
    return found and found.groups()


def totals(where="1"):
    count, average, total = database.execute(
        f"SELECT count(*), avg(quantity * price), sum(quantity * price) "
        f"FROM orders JOIN customers ON customer = customers.id WHERE {where}").fetchone()
    return f"{count:,}", f"${average:,.2f}", f"${total:,.2f}"


names, *values = csv.reader(open("orders.csv", encoding="utf-8"))
check("the names of the columns", names, ["country", "name", "id", "day", "product", "quantity", "price", "Amount"])
rows = [(int(id), country, name, day, product, int(quantity), float(price), float(amount))
        for country, name, id, day, product, quantity, price, amount in values]
check("the exported rows", sorted(rows), database.execute(
    "SELECT orders.id, country, name, day, product, quantity, price, round(quantity * price, 2) "
    "FROM orders JOIN customers ON customer = customers.id ORDER BY orders.id").fetchall())
check("the total of all", footer("orders.txt", "Grand total"), totals())
for country, in database.execute("SELECT DISTINCT country FROM customers JOIN orders ON customer = customers.id"):
    quoted = country.replace("'", "''")
    check(country, footer("orders.txt", f"All of {country}"), totals(f"country = '{quoted}'"))
    best = database.execute(f"SELECT product, sum(quantity) AS n FROM orders JOIN customers ON customer = customers.id "
                            f"WHERE country = '{quoted}' GROUP BY product ORDER BY n DESC LIMIT 3").fetchall()
    shown = text["orders.txt"].split(f"Best sellers in {country}\n")[1]
    sold = re.findall(r"^\s+(\S.*?)  +([\d,]+)  +\$\S+$", shown, re.MULTILINE)[:3]
    check(f"best sellers in {country}", [int(n) for _, n in sold], [n for _, n in best])

check("the country alone", footer("country.txt", "Grand total"), totals("country = 'Brasil'"))
check("the sum in the page for browsers", totals("country = 'Brasil'")[2] in text["country.html"], True)
check("the sum in the spreadsheet", bool(re.search(r"<v>%s\d*</v>" % totals()[2][1:].replace(",", ""), table)), True)


# The report meets its first large order in the order of countries, customers and days.
number, customer, amount = re.search(r"Large order: Order (\d+) of (.*) is worth (\S+)", open("said", encoding="utf-8").read()).groups()
check("the alert", [(int(number), customer, amount)], [
    (id, name, f"${amount:,.2f}") for id, name, amount in database.execute(
        "SELECT orders.id, name, quantity * price FROM orders JOIN customers ON customer = customers.id "
        "WHERE quantity * price >= 1000 ORDER BY country, name, day LIMIT 1")])


def cross_tab():
    """The amounts and counts that stand below each year and month and beside each label, on all sheets."""
    cells, customers = {}, None
    for sheet in ElementTree.parse("sales.html").iter("{http://www.w3.org/1999/xhtml}page"):
        words = [(float(word.get("yMin")), float(word.get("xMin")), float(word.get("xMax")), word.text) for word in sheet]
        years = {left: text for _, left, _, text in words if re.fullmatch(r"20\d\d", text)}
        if not years:
            continue
        months = {left: (years[max(year for year in years if year < left + 1)], text)
                  for _, left, _, text in words if text in MONTHS}
        labels = [word for word in words if word[2] < min(months)]
        customers = customers or Counter(left for _, left, _, _ in labels).most_common(1)[0][0]  # on the first sheet
        for y in sorted({y for y, _, _, text in words if text[0] == "$"}):
            row = sorted(word for word in labels if -2 < word[0] - y < 16)
            country = " ".join(text for _, left, _, text in row if left < customers) or country
            label = " ".join(text for _, left, _, text in row if left >= customers)
            for _, _, right, amount in (word for word in words if word[0] == y and word[3][0] == "$"):
                month = months[max(left for left in months if left < right)]
                count = [text for below, _, end, text in words if 6 < below - y < 16 and abs(end - right) < 6]
                cells.setdefault((country if label in ("Total", "") else label, month), []).append((amount, *count))
    return cells


wanted = {}
for row in "'Total'", "country", "name":
    found = {}
    for label, year, month, amount, count in database.execute(
            f"SELECT {row}, strftime('%Y', day), strftime('%m', day), sum(quantity * price), count(*) "
            f"FROM orders JOIN customers ON customer = customers.id GROUP BY 1, 2, 3"):
        found[label, (year, MONTHS[int(month) - 1])] = [(f"${amount:,.2f}", f"{count:,}")]
    wanted |= {(label, month): [("$0.00", "0")] for label, _ in found for _, month in found} | found
shown = cross_tab()
for place in sorted(wanted.keys() | shown.keys()):
    check(f"the cross-tab's {place}", shown.get(place), wanted.get(place))
sys.exit("\n".join(faults[:30]) or 0)
CHECKS
