#!/usr/bin/python3
"""Writes a query file from the lines of a text file:  query.py orders.txt orders.qry

    query Open orders
    server shop                          a data source; it has the following tables
    table clients
    column ID number                     columns of that table
    column NAME text 12
    table orders
    column CLIENT number
    shown Customers                      a table of the query, then its fields, which keep their names
    field clients.NAME
    link orders.CLIENT = clients.ID
    sort 1 0 clients.NAME                two words, which the info library defines
    filter 1 1 1 clients.NAME = Abel     three such words

The file is a run of records: tag 2 bytes, length 2 bytes, data. Texts end with a zero.
"""
import itertools

from common import EQUAL_JOIN, FIRST_ID, MASTER_VIEW, NUMBER, RECURRING, TEXT, record, run

DRIVER = 'XQSODBC.DLL'


class Table:
    def __init__(self, identity, name, server=''):
        self.id, self.name, self.server = identity, name, server
        self.fields = []  # (id, name, value type, length)
        self.indexes = []  # (id, id of the field); there is one for each field, so that each can be linked to

    def source(self):
        """How the table stands among those of the database."""
        fields = b''.join(
            record(0x5012, ('IHHHHHHHHH', field, kind, length, RECURRING, 0, 0, 0, 0, length, 0))
            + record(0x5013, name) + record(0x5014, self.name) + record(0x5015, '')
            for field, name, kind, length in self.fields)
        indexes = b''.join(
            record(0x5016, ('17I', index, field, *[0] * 15), ('8H', 0, 1, 1, 1, 1, 1, 0, 0)) + record(0x501B, '')
            + record(0x501A, '') + record(0x5019, '') for index, field in self.indexes)
        return (record(0x5006, ('IHHHHH', self.id, RECURRING, 0, len(self.fields), len(self.indexes), 0)) + record(0x500C, DRIVER)
                + record(0x5007, self.name) + record(0x5009, self.name) + record(0x500A, '') + record(0x500B, '')
                + record(0x5008, '') + record(0x500D, '', self.server, '', '') + fields + indexes)


def shown_table(identity, physical_table, name, fields):
    """Fields are (id, id of the column, name)."""
    return (record(0x5023, ('IIH', identity, physical_table, len(fields))) + record(0x5024, name) + record(0x5025, '')
            + b''.join(record(0x5026, ('IIHH', field, column, 0, 0)) + record(0x5029, shown) + record(0x502A, '')
                       for field, column, shown in fields))


class Query:
    def __init__(self, _folder):
        self.ids = itertools.count(FIRST_ID)
        self.tables, self.shown, self.columns = [], [], {}
        self.links, self.sorts, self.filters = [], [], []

    def add_query(self, name):
        self.name = name

    def add_server(self, name):
        self.server = name

    def add_table(self, name):
        self.tables.append(Table(next(self.ids), name, self.server))

    def add_column(self, text):
        name, kind, *width = text.split()
        column, table = next(self.ids), self.tables[-1]
        table.fields.append((column, name, *((TEXT, int(width[0]) + 1) if kind == 'text' else (NUMBER, 8))))
        index = next(self.ids)
        table.indexes.append((index, column))
        # The master view shows each column under its own name; conditions refer to that field.
        self.columns[f'{table.name}.{name}'] = table.id, column, next(self.ids), index

    def add_shown(self, name):
        self.shown.append((next(self.ids), name, []))

    def add_field(self, name):
        self.shown[-1][2].append((next(self.ids), self.columns[name][1], name.split('.')[1]))

    def add_link(self, text):
        (start_table, start, *_), (end_table, *_, end) = (self.columns[name] for name in text.split(' = '))
        self.links.append(record(0x502B, ('III', next(self.ids), start_table, end_table), ('10I', start, *[0] * 9),
                                 ('10I', end, *[0] * 9), ('5H', 1, 1, 0, 0, EQUAL_JOIN)) + record(0x502C, ''))

    def add_sort(self, text):
        first, second, field = text.split()
        self.sorts.append(record(0x502F, ('IIIH', next(self.ids), self.columns[field][2], int(first), int(second))))

    def add_filter(self, text):
        condition, value = text.split(' = ', 1)
        *words, field = condition.split()
        self.filters.append(record(0x5031, ('II4H', next(self.ids), self.columns[field][2], *map(int, words), 1))
                            + record(0x5032, value))

    def content(self):
        master = [shown_table(next(self.ids), table.id, table.name,
                              [(self.columns[f'{table.name}.{name}'][2], column, name)
                               for column, name, *_ in table.fields]) for table in self.tables]
        shown = [shown_table(identity, 0, name, fields) for identity, name, fields in self.shown]
        document = next(self.ids)
        return b''.join([
            record(0x5000, ('HHcIH', 1, 1, b'B', document, 1)), record(0x5001, self.name), record(0x5002, ''),
            *(table.source() for table in self.tables),
            record(0x5020, ('I5H', MASTER_VIEW, len(master), 0, 0, 0, len(self.links))), record(0x5021, ''),
            record(0x5022, ''), *master, *self.links,
            record(0x502D, ('I9H', document, len(shown), 0, 0, 0, len(self.links), len(self.sorts), len(self.filters),
                            0, 0)),
            record(0x5021, self.name), record(0x5022, ''), record(0x503B, '00000000'),
            *shown, *self.links, *self.sorts, *self.filters,
            record(0x5043, ('H', 0)), record(0x5044, ('H', 0))])


if __name__ == '__main__':
    run(Query)
