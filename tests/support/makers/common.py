"""What the makers have in common."""
import os
import re
import struct
import sys

CODE_PAGE = 'cp1252'
MASTER_VIEW = 1
FIRST_ID = 100
RECURRING = 1  # The kind of a table that has any number of records.
EQUAL_JOIN = 3
NUMBER, BOOLEAN, DATE, TEXT, MEMO, BINARY = 6, 8, 9, 11, 13, 14  # Types of values.
SUMMARIES = {'sum': 0, 'average': 1, 'maximum': 4, 'minimum': 5, 'count': 6}
ANY_VALUE = 14  # The condition of a group that begins with each new value.


def run(maker_class):
    """Gives each line of the first file to the maker's method for its first word, and writes the second file."""
    lines, path = sys.argv[1:]
    maker = maker_class(os.path.dirname(path))
    for line in open(lines, encoding='utf-8').read().splitlines():
        kind, _, text = line.partition(' ')
        getattr(maker, 'add_' + kind)(text.strip())
    with open(path, 'wb') as file:
        file.write(maker.content())


def record(tag, *parts):
    """Each part is bytes, a text that ends with a zero, or a format and its numbers."""
    def packed(part):
        if isinstance(part, str):
            return part.encode(CODE_PAGE) + b'\0'
        return part if isinstance(part, bytes) else struct.pack('<' + part[0], *part[1:])
    data = b''.join(map(packed, parts))
    return struct.pack('<HH', tag, len(data)) + data


def is_column(name):
    return re.fullmatch(r'\w+\.\w+', name)


def columns_in(formula):
    return re.findall(r'{(\w+\.\w+)}', formula)
