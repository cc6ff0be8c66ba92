"""Columns of xBase tables, as reports and dictionaries describe them."""
import dbf

from common import BOOLEAN, DATE, MEMO, NUMBER, TEXT

# Value type, and length where the type fixes it.
VALUE_TYPES = {'N': (NUMBER, 8), 'F': (NUMBER, 8), 'L': (BOOLEAN, 2), 'D': (DATE, 4), 'C': (TEXT, 0), 'M': (MEMO, 8)}


def columns_of(path):
    """Name, letter, value type, length and decimal places."""
    table = dbf.Table(path)
    with table.open(dbf.READ_ONLY):
        columns = [(name.upper(), *table.field_info(name)[:3]) for name in table.field_names]
    for name, letter, width, decimals in columns:
        value_type, length = VALUE_TYPES[chr(letter)]
        yield name, letter, value_type, length or width + 1, decimals
