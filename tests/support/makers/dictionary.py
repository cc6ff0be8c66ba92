#!/usr/bin/python3
"""Writes a dictionary from the lines of a text file:  dictionary.py shop.txt shop.dc5

    dictionary Shop
    table orders orders.dbf              an xBase table beside the dictionary, and its alias
    table clients clients.dbf
    formula Label = 'Mr ' + {clients.NAME}
    view Sales                           the following lines belong to it
    shown Customers                      one of its tables, then the fields of that
    field Full name = clients.NAME
    field Greeting = @Label
    link orders.CLIENT = clients.ID
    browse Customers.Full name = Abel    a value for the field's list

The file is a run of records (implode.py) for each of the dictionary's tables: all data files by their numbers,
then their indexes and memos. The indexes have their heads and keys, but no trees.
"""
import collections
import itertools
import os
import struct
import tempfile

import dbf

from common import CODE_PAGE, EQUAL_JOIN, FIRST_ID, MASTER_VIEW, RECURRING, run
from dictionary_tables import TABLES
from implode import records
from xbase import columns_of

DATA, INDEX = 0x4000, 0x6000
MEMOS = {'ppm': 0x7000, 'pfm': 0x7001, 'scr': 0x7002}
FOLDER_OF_THE_MAKER = 'C:\\SHOP\\'  # The tables are elsewhere now; they are found beside the dictionary.


class Dictionary:
    def __init__(self, folder):
        self.folder = folder
        self.rows = collections.defaultdict(list)
        self.ids = itertools.count(FIRST_ID)
        self.tables, self.fields, self.indexes, self.shown = {}, {}, {}, {}
        self.master = self.add('vw', ViewID=MASTER_VIEW)
        self.view = self.table = None

    def add(self, code, **values):
        assert values.keys() <= TABLES[code].fields.keys(), (code, values)
        self.rows[code].append(values)
        return values

    def add_member(self, code, owner, member):
        """The row says whose member it is, which one, and its place."""
        owner_field, member_field, *_, place_field = TABLES[code].fields
        place = sum(row[owner_field] == owner for row in self.rows[code])
        self.add(code, **{owner_field: owner, member_field: member, place_field: place})
        return place + 1

    # ---- The lines

    def add_dictionary(self, name):
        self.name = name

    def add_table(self, text):
        alias, file = text.split()
        table = self.tables[alias] = next(self.ids)
        columns = list(columns_of(os.path.join(self.folder, file)))
        for name, letter, value_type, length, decimals in columns:
            field = self.fields[f'{alias}.{name}'] = next(self.ids)
            self.add('pfd', PFieldID=field, FieldName=name, Prefix=alias, ValueType=value_type, NByteFld=length,
                     FileType=RECURRING, Sortable=1, NtFldType=letter, NByteNtFld=length, NDecPlaces=decimals)
            self.add_member('ptf', table, field)
            # An index for each field, so that each can be linked to.
            index = self.indexes[field] = next(self.ids)
            self.add('pdx', PIndexID=index, IndexName=name, NIndexes=1, HasDfFile=1, HasDfTag=1, IsCaseSen=1,
                     isAscnding=1)
            self.add_member('pxf', index, field)
            self.add_member('ptx', table, index)
        self.add('ptb', PTableID=table, AliasName=alias, LocName=file, AbsLoc=FOLDER_OF_THE_MAKER,
                 DbDllName='XQBXBSE.DLL', FileType=RECURRING, nFields=len(columns), nIndexes=len(columns))
        self.add_dictionary_table(self.master, alias, table)
        for name, *_ in columns:
            self.add_field_of(f'{alias}.{name}', name)

    def add_formula(self, text):
        name, formula = text.split(' = ', 1)
        self.add('pfm', FormName=name, FormText=formula, FieldName=name)

    def add_view(self, name):
        self.view = self.add('vw', ViewID=next(self.ids), ViewName=name)

    def add_shown(self, name):
        self.add_dictionary_table(self.view, name)

    def add_field(self, text):
        name, source = text.split(' = ')
        self.shown[f'{self.table["DctTblName"]}.{name}'] = self.add_field_of(source, name)

    def add_link(self, text):
        start, end = (self.fields[name] for name in text.split(' = '))
        tables = {field['PFieldID']: self.tables[field['Prefix']] for field in self.rows['pfd']}
        link = next(self.ids)
        self.add('lnk', DLinkID=link, LinkName=text, FromPTblID=tables[start], ToPTblID=tables[end],
                 JoinType=EQUAL_JOIN, NFromFld=1, NIndexes=1)
        self.add_member('lfd', link, start)
        self.add_member('ldx', link, self.indexes[end])
        for view in self.master, self.view:
            view['NLinks'] = self.add_member('vlk', view['ViewID'], link)

    def add_browse(self, text):
        field, value = text.split(' = ', 1)
        self.add('dta', BrowseId=self.shown[field], ValueStr=value)

    # ---- What several lines need

    def add_dictionary_table(self, view, name, physical_table=0):
        self.table = self.add('tbl', DctTblID=next(self.ids), PTableID=physical_table, DctTblName=name)
        view['NTables'] = self.add_member('vtb', view['ViewID'], self.table['DctTblID'])

    def add_field_of(self, source, name):
        """The source is a field of a table, or "@" and a formula."""
        field = next(self.ids)
        origin = {'FormName': source[1:]} if source[0] == '@' else {'PFieldID': self.fields[source]}
        self.add('fld', DictFldID=field, FieldName=name, **origin)
        self.table['nFields'] = self.add_member('tfd', self.table['DctTblID'], field)
        return field

    # ---- The file

    def content(self):
        self.add('vnt', DictName=self.name, VerMajor=1, VerMinor=1, VerLetter='B', DictID=next(self.ids),
                 NViews=len(self.rows['vw']) - 1)
        with tempfile.TemporaryDirectory() as folder:
            data = {code: table_files(folder, code, self.rows[code]) for code in TABLES}
        parts = [(DATA + TABLES[code].number, data[code][0]) for code in TABLES]
        for code in TABLES:
            if code == 'ppm':  # The memos of the formulas stand before the optional tables.
                parts.append((MEMOS['pfm'], data['pfm'][1]))
            parts.append((INDEX + TABLES[code].number, index_file(code)))
            if code in MEMOS and code != 'pfm':
                parts.append((MEMOS[code], data[code][1]))
        return b''.join(records(tag, content) for tag, content in parts)


def table_files(folder, code, rows):
    """The bytes of the data file, and those of the memo file if there is one."""
    path = os.path.join(folder, code)
    fields = TABLES[code].fields
    kinds = {'': 'N(8,0)', 'M': 'M'}
    columns = '; '.join(f'{name} {kinds.get(width, f"C({width})")}' for name, width in fields.items())
    with dbf.Table(path + '.dbf', columns, dbf_type='db3', codepage=CODE_PAGE).open(dbf.READ_WRITE) as table:
        for row in rows:
            table.append(tuple(row.get(name, '' if width else 0) for name, width in fields.items()))
    return [open(path + end, 'rb').read() for end in ('.dbf', '.dbt') if os.path.exists(path + end)]


def index_file(code):
    """A head of 544 bytes, the tags of 32 bytes each, and for each tag a page of 512 bytes with its key."""
    page, tag_size, most_tags = 512, 32, 48
    tags = TABLES[code].tags
    first_page = 4  # behind the head and room for all tags
    head = struct.pack('<B3x16sHHBBBxH', 2, code.encode(), 2, 2 * page, 1, most_tags, tag_size, len(tags))
    entries = b''.join(struct.pack('<I11s', first_page + place, name.encode()).ljust(tag_size, b'\0')
                       for place, name in enumerate(tags))
    keys = b''.join((bytes(24) + key.encode()).ljust(page, b'\0') for key in tags.values())
    return (head.ljust(544, b'\0') + entries).ljust(first_page * page, b'\0') + keys


if __name__ == '__main__':
    run(Dictionary)
