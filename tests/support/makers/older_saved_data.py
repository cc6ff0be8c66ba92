"""The records that an older report was saved with. Three files are imploded into runs of records:

    rows      the fields before reading, of which there are none: 1 byte; the values of formulas before reading
              then for each row: 1 bit for each column that says whether it has a value, and the values;
              the row's number 4 bytes; the values of formulas that are computed while reading
    memos     each as its length 4 bytes, and its text or bytes; rows have the place where it begins
    order     if the rows are not in the report's order: the number of each row, in that order, as two numbers of
              2 bytes: thousands, and the rest

Numbers are in hundredths. The values of formulas are left blank. Nobody reads them: the formulas are computed again.
"""
import re
import struct

from common import BINARY, BOOLEAN, CODE_PAGE, DATE, MEMO, NUMBER, TEXT
from implode import records
from xbase import rows_of

ROWS, MEMOS, ORDER = 0x102E, 0x102F, 0x1039
NO_FIELDS = bytes(1)
FORMATS = {NUMBER: 'd', BOOLEAN: 'H', DATE: 'I', MEMO: 'I', BINARY: 'I'}
DAY_BEFORE_THE_FIRST = 1721424  # the day number before the one of 1 January of the year 1


def day_number(date):
    return date.toordinal() + DAY_BEFORE_THE_FIRST


def formula_area(lengths):
    """Blank values, and a bit for each that says so."""
    return bytes(sum(lengths) + (len(lengths) + 7) // 8)


class SavedData:
    def __init__(self, database, moment):
        self.database, self.moment = database, moment
        self.columns = []  # those that the report uses

    def place_of(self, column):
        """The number of its bit, and where its value begins. This is final once all columns are known."""
        if column not in self.columns:
            self.columns.append(column)
        place = self.columns.index(column)
        return place, self.bitmap_size() + sum(other.length for other in self.columns[:place])

    def bitmap_size(self):
        return len(self.columns) // 8 + 1

    def row_size(self):
        return self.bitmap_size() + sum(column.length for column in self.columns)

    def joined_rows(self):
        tables = {alias: rows_of(table.path) for alias, table in self.database.tables.items()}
        first = next(iter(tables))
        rows = [{first: row} for row in tables[first]]
        for (start, column), (end, key) in self.database.links:
            def matches(row):
                return [other for other in tables[end] if row[start] and other[key] == row[start][column]] or [None]
            rows = [{**row, end: match} for row in rows for match in matches(row)]
        return rows

    def packed(self, row, memos):
        bits, values = 0, b''
        for place, column in enumerate(self.columns):
            value = row[column.table] and row[column.table][column.name]
            if column.value_type in (MEMO, BINARY):
                memo = value if column.value_type == BINARY else value and value.encode(CODE_PAGE) + b'\0'
                value = len(memos) if memo else None
                memos += struct.pack('<I', len(memo)) + memo if memo else b''
            bits |= (value is not None) << place
            values += packed_value(column, value)
        return bits.to_bytes(self.bitmap_size(), 'little') + values

    def order_of(self, rows, sorts):
        """Their numbers in the report's order. The sorts are columns, the strongest first, and whether they descend."""
        order = list(range(len(rows)))
        for column, descends in reversed(sorts):
            def key(number):
                table = rows[number][column.table]
                return (table is not None, table and table[column.name])
            order.sort(key=key, reverse=descends)
        return order

    def finish(self, selection, sorts, early_lengths, reading_lengths):
        """Makes the records. The lengths are those of the formulas before and while reading."""
        rows, memos = [row for row in self.joined_rows() if is_selected(row, selection)], bytearray()
        behind = formula_area(reading_lengths)
        packed = [self.packed(row, memos) + struct.pack('<I', number) + behind for number, row in enumerate(rows)]
        order = self.order_of(rows, sorts)
        index = b''.join(struct.pack('<HH', *divmod(number, 1000)) for number in order if order != sorted(order))
        self.records = (records(ROWS, NO_FIELDS + formula_area(early_lengths) + b''.join(packed))
                        + records(MEMOS, bytes(memos)) + records(ORDER, index))
        self.row_count, self.has_memos, self.index_size = len(rows), bool(memos), len(index)


def is_selected(row, selection):
    if not selection:
        return True
    table, column, comparison, number = re.fullmatch(r'{(\w+)\.(\w+)} ([<>]) (\d+)', selection).groups()
    value = row[table] and row[table][column] or 0
    return value < int(number) if comparison == '<' else value > int(number)


def packed_value(column, value):
    kind, data = column.value_type, b''
    if value is not None:
        value = day_number(value) if kind == DATE else value * 100 if kind == NUMBER else value
        data = value.encode(CODE_PAGE) if kind == TEXT else struct.pack('<' + FORMATS[kind], value)
    return data.ljust(column.length, b'\0')
