"""Columns of xBase tables, as reports and dictionaries describe them."""
import dbf

from common import BINARY, BOOLEAN, DATE, MEMO, NUMBER, TEXT

# Value type, and length where the type fixes it.
VALUE_TYPES = {'N': (NUMBER, 8), 'F': (NUMBER, 8), 'L': (BOOLEAN, 2), 'D': (DATE, 4), 'C': (TEXT, 0), 'M': (MEMO, 8),
               'G': (BINARY, 8)}


def columns_of(path):
    """Name, letter, value type, length and decimal places."""
    table = dbf.Table(path)
    with table.open(dbf.READ_ONLY):
        columns = [(name.upper(), *table.field_info(name)[:3]) for name in table.field_names]
    for name, letter, width, decimals in columns:
        value_type, length = VALUE_TYPES[chr(letter)]
        yield name, letter, value_type, length or width + 1, decimals


def rows_of(path):
    """Each row by the names of its columns. What is blank is None, but for texts."""
    with dbf.Table(path).open(dbf.READ_ONLY) as table:
        return [{name.upper(): value.rstrip() if isinstance(value, str) else value
                 for name, value in zip(table.field_names, row)} for row in table]
