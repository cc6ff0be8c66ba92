"""The tables, columns and links of an older report, as the records that describe its database."""
import itertools
import os
import re

from common import EQUAL_JOIN, RECURRING, record
from xbase import columns_of

VERSION = b'Q'  # This version has all of a link's words, and no edited SQL yet.
FOLDER_OF_THE_MAKER = 'C:\\SHOP\\'  # The tables are elsewhere now; they are found beside the report.
OPTIONS = bytes(112)


class Column:
    def __init__(self, table, name, letter, value_type, length, decimals):
        self.table, self.name, self.letter, self.decimals = table, name, letter, decimals
        self.value_type, self.length = value_type, length


class Table:
    def __init__(self, alias, path):
        self.alias, self.path = alias, path
        self.columns = [Column(alias, *column) for column in columns_of(path)]

    def place_of(self, name):
        return [column.name for column in self.columns].index(name)

    def records(self, driver):
        columns = b''.join(
            record(0x2008, column.name)
            + record(0x2009, ('9H', column.value_type, column.length, RECURRING, 0, 0, 0, 0, column.length, 0))
            + record(0x203C, ('9H', *[0] * 9)) for column in reversed(self.columns))
        # An index for each column, so that each can be linked to.
        indexes = b''.join(record(0x200B, ('7H', 0, 1, 1, 1, 1, 1, 0)) + record(0x200C, ('H', place))
                           for place in range(len(self.columns)))
        return b''.join([
            record(0x2006, driver), record(0x2004, FOLDER_OF_THE_MAKER), record(0x2005, os.path.basename(self.path)),
            record(0x2011, self.alias), record(0x2012, ('6H', RECURRING, 0, 0, 0, 0, 0)), record(0x2039, ('H', 0)),
            record(0x2021, ''), record(0x2007, ('H', len(self.columns))), columns, record(0x202A, ('H', 0)),
            record(0x200A, ('H', len(self.columns))), indexes, record(0x202F, ('H', 0))])


class Database:
    def __init__(self):
        self.tables, self.links, self.driver = {}, [], 'XQBXBSE.DLL'

    def add_table(self, alias, path):
        self.tables[alias] = Table(alias, path)

    def add_link(self, start, end):
        self.links.append((start.split('.'), end.split('.')))

    def column(self, name):
        table, _, column = name.partition('.')
        table = self.tables[table]
        return table.columns[table.place_of(column)]

    def link(self, start, end):
        index = self.tables[end[0]].place_of(end[1])
        return (record(0x200E, start[0]) + record(0x2013, ('H', 1)) + record(0x200F, start[1]) + record(0x200E, end[0])
                + record(0x2010, ('16H', 1, index, 0, index, *[0] * 9, 1, EQUAL_JOIN, 0)))

    def records(self):
        return (record(0x2044, ('HHB', 5, 0, 0)) + record(0x2000, ('HHHc', 0, 1, 0, VERSION))
                + record(0x2003, ('HH', len(self.tables), 0))
                + b''.join(table.records(self.driver) for table in self.tables.values())
                + record(0x200D, ('H', len(self.links))) + b''.join(itertools.starmap(self.link, self.links))
                + record(0x2036, OPTIONS))


class ReportMaker:
    """The lines that all reports have."""

    def __init__(self, folder):
        self.folder, self.database, self.title = folder, Database(), ''

    def add_report(self, title):
        self.title = title

    def add_table(self, text):
        alias, file = text.split()
        self.database.add_table(alias, os.path.join(self.folder, file))

    def add_link(self, text):
        self.database.add_link(*text.split(' = '))

    def add_driver(self, name):
        self.database.driver = name

    def decimals_of(self, field):
        column = re.search(r'\w+\.\w+', field)
        if column:
            return self.database.column(column.group()).decimals
        return 0 if field[0] == '#' else 2
