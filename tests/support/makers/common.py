"""What the makers of dictionaries and of queries have in common."""
import os
import sys

CODE_PAGE = 'cp1252'
MASTER_VIEW = 1
FIRST_ID = 100
RECURRING = 1  # The kind of a table that has any number of records.
EQUAL_JOIN = 3
NUMBER, BOOLEAN, DATE, TEXT = 6, 8, 9, 11  # Types of values.


def run(maker_class):
    """Gives each line of the first file to the maker's method for its first word, and writes the second file."""
    lines, path = sys.argv[1:]
    maker = maker_class(os.path.dirname(path))
    for line in open(lines, encoding='utf-8').read().splitlines():
        kind, text = line.split(maxsplit=1)
        getattr(maker, 'add_' + kind)(text)
    with open(path, 'wb') as file:
        file.write(maker.content())
