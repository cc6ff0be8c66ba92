#!/bin/sh
# The demo's charts and map show what its database holds: the values, the heights of bars, the colours of countries.
set -eu
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
export XDG_CONFIG_HOME="$work" QT_QPA_PLATFORM=offscreen LC_ALL=C.UTF-8
{ "$1/bin/demo" "$work" 900 && "$1/bin/map_demo" "$work"; } >"$work/said" 2>&1 || { cat "$work/said"; exit 1; }
cd "$work"
for name in sales map; do
  pdftotext -bbox $name.pdf
  pdftoppm -r 288 $name.pdf $name
  pdfimages -list $name.pdf >>images
done
python3 - <<'CHECKS'
import glob, math, re, sqlite3, sys
from xml.etree import ElementTree

faults = []


def check(what, found, expected):
    if found != expected:
        faults.append(f"{what}: {found}, not {expected}")


class Page:
    """A printed page: its words, and the colours at places. Lengths are points."""
    scale = 4

    def __init__(self, words, picture):
        self.words = [(float(w.get("xMin")), float(w.get("yMin")), float(w.get("xMax")), w.text) for w in words]
        with open(picture, "rb") as file:
            data = file.read()
        self.width, self.height = map(int, data.split(maxsplit=3)[1:3])
        self.pixels = data[-3 * self.width * self.height:]

    def colour(self, x, y):
        at = 3 * (int(y * self.scale) * self.width + int(x * self.scale))
        return tuple(self.pixels[at:at + 3])


def pages(name):
    return [Page(words, picture) for words, picture in zip(
        ElementTree.parse(f"{name}.html").iter("{http://www.w3.org/1999/xhtml}page"), sorted(glob.glob(f"{name}-*.ppm")))]


sales = {}
for country, month, total in sqlite3.connect("orders.db").execute(
        "SELECT country, strftime('%m/%Y', day), sum(quantity * price) "
        "FROM orders JOIN customers ON customer = customers.id GROUP BY 1, 2"):
    sales.setdefault(country, {})[month.lstrip("0")] = total
with open("images", encoding="utf-8") as file:
    check("bitmaps in the documents", [line for line in file if line.split()[0].isdigit()], [])


# ---- The charts

def charts(page):
    """The words below the name of each country."""
    lines = {}
    for x, y, _, text in page.words:
        lines.setdefault(y, []).append((x, text))
    names = {y: " ".join(text for _, text in sorted(line)) for y, line in lines.items()}
    tops = sorted(y for y, name in names.items() if name in sales)
    for top, bottom in zip(tops, [*tops[1:], math.inf]):
        yield names[top], [word for word in page.words if top + 20 < word[1] < bottom]


def bars(page, words):
    """The month, the value and the height of each bar."""
    months = [word for word in words if re.fullmatch(r"\d+/20\d\d", word[3])]
    pitch = min((b[0] + b[2] - a[0] - a[2]) / 2 for a, b in zip(months, months[1:]))
    for left, y, right, month in months:
        middle = (left + right) / 2
        value, = [text for x, _, end, text in words if text.startswith("$") and abs(x + end - 2 * middle) < pitch / 2]
        edge, foot = middle - pitch * .37, y - 3.5  # beside the value, which may stand within the bar
        column = [page.colour(edge, foot - step / page.scale) for step in range(200 * page.scale)]
        yield month, value, next(i for i, colour in enumerate(column) if colour != column[0]) / page.scale


# The cross-tab follows the charts, and years stand above its columns.
overview, *others = [page for page in pages("sales") if not any(re.fullmatch(r"20\d\d", word[3]) for word in page.words)]
charted = {name: list(bars(page, words)) for page in others for name, words in charts(page)}

values = sorted((x, y, text) for x, y, _, text in overview.words if text[0] == "$")
second, = [y for _, y, _, text in overview.words if text == "size"]
check("the sales by country", [text for _, y, text in values if y < second],
      [f"${sum(sales[country].values()):,.0f}" for country in charted])
check("the sales by size of order", [text for _, y, text in values if y > second],
      [f"${total:,.0f}" for total, in sqlite3.connect("orders.db").execute(
          "SELECT sum(quantity * price) FROM orders GROUP BY (quantity > 1) + (quantity > 4) ORDER BY min(quantity)")])
check("the countries with charts", sorted(charted), sorted(sales))
for country, shown in charted.items():
    check(f"the chart of {country}", {month: value for month, value, _ in shown},
          {month: f"${total:,.0f}" for month, total in sales[country].items()})
    highest, _, most = max(shown, key=lambda bar: bar[2])
    for month, _, height in shown:
        expected = most * sales[country][month] / sales[country][highest]
        if abs(height - expected) > 1:
            faults.append(f"the bar of {country} in {month} is {height} points high, not {expected}")

# ---- The map

PLACES = {  # within the countries, in degrees east and north
    "Argentina": (-65, -35), "Brasil": (-52, -10), "Canada": (-105, 58), "Côte d'Ivoire": (-5.5, 7.5),
    "Danmark": (9.2, 56.2), "Deutschland": (10.3, 51), "Éire": (-8, 53.2), "España": (-4, 40), "France": (2.5, 47),
    "Ísland": (-18.5, 65), "Italia": (11.8, 43.2), "México": (-102, 24), "Norge": (9, 61), "Österreich": (14.5, 47.5),
    "Perú": (-75, -10), "Portugal": (-8, 39.7), "Sverige": (15.5, 62)}


def projected(east, north):
    """Equal Earth, with y downwards."""
    a = math.asin(math.sqrt(3) / 2 * math.sin(math.radians(north)))
    powers = (1.340264, 1), (-.081106, 3), (.000893, 7), (.003796, 9)
    slope = sum(n * k * a ** (n - 1) for k, n in powers)
    return 2 / math.sqrt(3) * math.radians(east) * math.cos(a) / slope, -sum(k * a ** n for k, n in powers)


# The legend has a line for each range, with the number of its countries. The highest stands first.
page, = pages("map")
ranges = sorted((y, int(text[1:-1])) for _, y, _, text in page.words if re.fullmatch(r"\(\d+\)", text))
legend = min(x for x, y, _, _ in page.words if x > 300 and ranges[0][0] - 4 < y < ranges[-1][0] + 4)
# The land reaches from the south pole to 83.6 degrees north, and as far to the west as to the east.
title = min(y for _, y, _, text in page.words if text == "Sales")
land = [(x, y) for y in range(int(title + 25) * page.scale, page.height)
        for x in range(int(legend - 20) * page.scale) if page.colour(x / page.scale, y / page.scale) != (255, 255, 255)]
left, right, top, bottom = (end(point[axis] for point in land) / page.scale for axis in (0, 1) for end in (min, max))
north, south = projected(0, 83.6)[1], projected(0, -90)[1]
scale = (bottom - top) / (south - north)
ranked = sorted(sales, key=lambda country: -sum(sales[country].values()))
check("the countries with a colour", sum(count for _, count in ranges), len(ranked))
for y, count in ranges:
    for country in ranked[:count]:
        x_there, y_there = projected(*PLACES[country])
        check(f"the colour of {country}", page.colour((left + right) / 2 + x_there * scale, top + (y_there - north) * scale),
              page.colour(legend - 8, y + 5))
    ranked = ranked[count:]
sys.exit("\n".join(faults[:30]) or 0)
CHECKS
