#!/usr/bin/python3
"""Writes an older report from the lines of a text file:  older_report.py orders.txt orders.rpt

    report Orders by country             its title
    version 2.0                          before 4.0 there are fewer sections, and shorter records
    compound                             a compound file, which can have OLE objects
    table orders orders.dbf              an xBase table beside the report, and its alias
    table clients clients.dbf
    link orders.CLIENT = clients.ID
    driver XQBGONE.DLL                   another than that of xBase tables
    select {orders.AMOUNT} > 0           which records; "select groups" is for groups
    formula Gross number = {orders.AMOUNT} * 2
    parameter Greeting = Hello           a text, and its default value
    saved 2001-02-03 04:05:06            with its rows; "select" must then be like the one above
    sort orders.ID                       or "sort orders.ID descending"
    group clients.COUNTRY                the outermost first; words like "descending" and "monthly" may follow
    section page header                  the following lines belong to it
    font Arial 12 bold                   for what follows
    text Orders | by country             texts with a tab between them; one alone is not shown
    row 0 1500 orders.ID | 2000 1500 orders.AMOUNT right
    section details: keep together, suppress blank lines
    row 0 1500 orders.NOTE grows
    section group footer 1
    row 0 1500 sum(orders.AMOUNT) framed | 2000 3000 'a text'
    box 0 0 0 to 0 5000 bottom           from row, x and y to row, x and y; "line" likewise
    line 0 100 50 to grand total 0 100 bottom
    picture 0 0 600 400 FF0000           its edges and colour
    ole 0 0 600 400 00FF00               the same as an embedded object without its program
    binary 0 0 600 400 orders.PHOTO      a column with pictures
    chart 0 0 5000 3000 sum(orders.AMOUNT)
    crosstab sum(orders.AMOUNT) of clients.COUNTRY clients.NAME by orders.KIND
                                         rows and columns, instead of "details"; "plainCrosstab" has no formatted cells

Sections are "page header", "group header 1", "details", "group footer 1", "grand total" and "page footer", and since
version 4.0 also "report header" and "report footer". Positions are in twips, and rows count from 0.
A field is one of
    orders.ID  @Gross  ?Greeting  'text'  #page number  sum(orders.ID)  name(1)
A summary belongs to the section where it stands, and name(1) is the name of the first group.

The file is a run of records: tag 2 bytes, length 2 bytes, data. A compound file has it as its stream "CONTENTS".
"""
import datetime
import functools
import re
import struct

from common import (ANY_VALUE, BOOLEAN, CODE_PAGE, DATE, NUMBER, SUMMARIES, TEXT, columns_in, is_column, record,
                    run)
from compound import compound_file
from implode import records as imploded
from older_database import ReportMaker
from older_saved_data import NO_FIELDS, SavedData, day_number

DIRECTIONS = ['ascending', 'descending', 'original', 'specified']
CONDITIONS = ['daily', 'weekly', 'biweekly', 'semimonthly', 'monthly', 'quarterly', 'semiannually', 'annually']
SPECIAL_FIELDS = ['print date', 'print time', 'modification date', 'modification time', 'record number', 'page number',
                  'group number', 'page count', 'report title']
RESULTS = {'number': (NUMBER, 8), 'boolean': (BOOLEAN, 2), 'date': (DATE, 4), 'text': (TEXT, 255)}
SECTION_KINDS = {'report header': 1000, 'page header': 2000, 'group header': 3000, 'details': 4000,
                 'group footer': 5000, 'grand total': 6000, 'page footer': 7000, 'report footer': 8000}
SECTION_WORDS = ['new page before', 'new page after', 'keep together', 'suppress blank lines', 'reset page number',
                 'print at bottom']
ALIGNMENTS = {'left': 1, 'centre': 2, 'right': 3}
ROUNDING_CODES = [2, 1, 9, 10, 11, 12, 13, 14, 15, 16]  # by decimal places
MULTIPLE_LINES = 2
POINT = ord('.')
BOTTOM = 32767  # the bottom of a row
CHUNK = 32767
SINGLE_LINE, LINE_WIDTH = 1, 20
NO_COLOUR = 0xFFFFFFFF
PORTRAIT, A4 = 1, 9
CROSSTAB, CELL_WIDTH = 'crosstab', 1500


def bitmap(text):
    """2 x 2 points of one colour: a head, and lines that are filled up to a multiple of four bytes."""
    line = bytes.fromhex(text)[::-1] * 2 + bytes(2)
    return struct.pack('<IiiHHIIiiII', 40, 2, 2, 1, 24, 0, len(line) * 2, 0, 0, 0, 0) + line * 2


class Section:
    def __init__(self, options=()):
        self.options, self.rows, self.objects = options, [], []


class OlderReport(ReportMaker):
    def __init__(self, folder):
        super().__init__(folder)
        self.version, self.is_compound = (4, 5), False
        self.selections = {'records': '', 'groups': ''}
        self.formulas, self.parameters, self.sorts, self.groups = {}, {}, [], []
        self.sections, self.lines, self.boxes, self.storages = {}, [], [], {}
        self.saved, self.used_formulas, self.make_details = None, set(), None
        self.add_font('Arial 10')

    # ---- The lines. What needs to know the other lines is made at the end.

    def add_version(self, text):
        self.version = tuple(map(int, text.split('.')))

    def add_compound(self, _):
        self.is_compound = True

    def add_select(self, text):
        kind = 'groups' if text.startswith('groups ') else 'records'
        self.selections[kind] = text.removeprefix('groups ')

    def add_formula(self, text):
        head, formula = text.split(' = ', 1)
        name, result = head.rsplit(' ', 1)
        self.formulas[name] = result, formula

    def add_parameter(self, text):
        name, self.parameters[name] = text.split(' = ', 1)

    def add_saved(self, text):
        self.saved = SavedData(self.database, datetime.datetime.fromisoformat(text))

    def add_sort(self, text):
        field, *words = text.split()
        self.sorts.append((field, number_of(words, DIRECTIONS, 0)))

    def add_group(self, text):
        field, *words = text.split()
        self.groups.append((field, number_of(words, CONDITIONS, ANY_VALUE), number_of(words, DIRECTIONS, 0)))

    def add_section(self, text):
        self.section, _, options = text.partition(': ')
        self.sections[self.section] = Section(options.split(', '))

    def add_font(self, text):
        self.face, self.points, bold = re.fullmatch(r'(.+) (\d+)( bold)?', text).groups()
        self.weight = 700 if bold else 400

    def add_text(self, text):
        self.sections[self.section].rows.append((self.font(), text.split(' | '), []))

    def add_row(self, text):
        self.sections[self.section].rows.append((self.font(), [], text.split(' | ')))

    def add_line(self, text):
        self.lines.append(self.ends(text))

    def add_box(self, text):
        self.boxes.append(self.ends(text))

    def add_picture(self, text):
        *edges, points = text.split()
        self.add_object(edges, lambda section: picture(bitmap(points)))

    def add_ole(self, text):
        *edges, points = text.split()
        name = f'OLE {len(self.storages) + 1}'
        self.storages[name] = bitmap(points)
        self.add_object(edges, lambda section: record(0x1020, name) + record(0x102B, bytes(6)))

    def add_binary(self, text):
        *edges, column = text.split()
        self.add_object(edges, lambda section: self.binary(column))

    def add_chart(self, text):
        *edges, field = text.split()
        self.add_object(edges, lambda section: self.chart(field, section))

    def add_crosstab(self, text):
        self.make_details = functools.partial(self.crosstab_with_cells, *re.split(' of | by ', text))

    def add_plainCrosstab(self, text):
        self.make_details = functools.partial(self.plain_crosstab, *re.split(' of | by ', text))

    # ---- What several lines need

    def font(self):
        variable, swiss, ansi = 2, 0x20, 0
        return record(0x100A, ('32s4HBH', self.face.encode(CODE_PAGE), swiss, variable, ansi, int(self.points), 0,
                               self.weight))

    def ends(self, text):
        """The section, row, x and y of both ends."""
        start, end = text.split(' to ')
        section, *place = re.fullmatch(r'(?:(.+) )?(\d+) (\d+) (\w+)', end).groups()
        return [(self.section, *start.split()), (section or self.section, *place)]

    def add_object(self, edges, content):
        """The content gets the section, which tells where a summary belongs."""
        left, top, right, bottom = map(int, edges)
        natural_size = right - left, bottom - top
        head = record(0x101B, ('3H2hI4h4H', 0, 0, 0, *natural_size, 0, 0, 0, 0, 0, left, top, right, bottom))
        self.sections[self.section].objects.append((head, content))

    # ---- Fields

    def field(self, name, section):
        place = self.place_of(name) if self.is_new() or self.saved else []
        return record(0x1007, (f'{1 + len(place)}H', 0, *place)) + self.named_field(name, section)

    def place_of(self, name):
        """Its bit and its place in the rows that are saved with the report."""
        return self.saved.place_of(self.database.column(name)) if self.saved and is_column(name) else (0, 0)

    def named_field(self, name, section):
        if name[0] == "'":
            return record(0x1018, name.strip("'"))
        if name[0] == '@':
            self.used_formulas.add(name[1:])
            return record(0x100D, name[1:])
        if name[0] == '?':
            prompt = f'Enter {name[1:]}:'
            return record(0x1041, ('3H256s256s', 0, TEXT, 0, name[1:].encode(CODE_PAGE), prompt.encode(CODE_PAGE)),
                          self.parameters[name[1:]])
        if name[0] == '#':
            return record(0x1014, ('H', SPECIAL_FIELDS.index(name[1:])))
        if is_column(name):
            return record(0x1008, name)
        kind, argument = name[:-1].split('(')
        if kind == 'name':
            return record(0x1040, ('2H', 0, int(argument) - 1))
        owner = [] if section == CROSSTAB else [self.section_names().index(section)]
        return record(0x1010, (f'2HI{len(owner)}H', SUMMARIES[kind], 0, 0, *owner)) + self.field(argument, section)

    # ---- Sections

    def is_new(self):
        return self.version >= (4, 0)

    def frame(self):
        """The sections that belong to no group; the first ones stand before the groups."""
        total = ['grand total'] if 'grand total' in self.sections else []
        if self.is_new():
            return ['report header', 'page header', 'details', *total, 'page footer', 'report footer']
        return ['page header', 'details', *total, 'page footer']

    def section_names(self):
        """Their places are the numbers by which summaries, lines and boxes name them."""
        frame, groups = self.frame(), range(1, len(self.groups) + 1)
        details = frame.index('details')
        return [*frame[:details], *(f'group header {group}' for group in groups), 'details',
                *(f'group footer {group}' for group in reversed(groups)), *frame[details + 1:]]

    def section_records(self, name):
        if name == 'details' and self.make_details:
            return self.make_details()
        return self.plain_section(name)

    def plain_section(self, name):
        section = self.sections.get(name, Section())
        kind = SECTION_KINDS[name.rstrip(' 0123456789')]
        words = [word in section.options for word in SECTION_WORDS]
        numbers = [len(section.rows), kind, 'hidden' not in section.options, *words, len(section.objects)]
        if not self.is_new() and not any(numbers[7:]):
            numbers = numbers[:7]
        return (record(0x1002, (f'{len(numbers)}H', *numbers)) + b''.join(self.row(row, name) for row in section.rows)
                + b''.join(head + content(name) for head, content in section.objects))

    def row(self, row, section):
        font, texts, cells = row
        tab = record(0x1013) + font
        runs = tab.join(record(0x1004, ('H', len(text))) + font + record(0x1005, text) for text in texts)
        numbers = max(0, 2 * len(texts) - 1), len(cells), 0, 0
        return (record(0x1003, ('4H', *numbers) if self.is_new() else ('2H', *numbers[:2])) + runs
                + b''.join(self.element(cell, font, section) for cell in cells))

    def element(self, cell, font, section, tag=0x1006):
        left, width, field = cell.split(' ', 2)
        words = set()
        while field.rpartition(' ')[2] in [*ALIGNMENTS, 'grows', 'framed']:
            field, _, word = field.rpartition(' ')
            words.add(word)
        decimals = self.decimals_of(field)
        alignment = next((ALIGNMENTS[word] for word in words if word in ALIGNMENTS), 0)
        head = [int(left), int(width), 0, 0, alignment, 0, 0, 1, 0, 1, decimals]
        if self.is_new():
            data = struct.pack('<10HB6H2B5s5H6s8s8H', *head, ROUNDING_CODES[decimals], 0, 0, 0, 0, 0, 0,
                               POINT, b'$', 0, 0, 1, 1, 1, b'-', b'-', 0, 1, 1, 1, 1, 1,
                               MULTIPLE_LINES if 'grows' in words else 0, 0)
        else:
            data = struct.pack('<10HB6H2Bc5H2c6H4x', *head, 0, 0, 0, 0, 0, 0, 0, POINT, b'$', 0, 0, 1, 1, 1,
                               b'-', b'-', 0, 1, 1, 1, 1, 1)
        frame = record(0x1017, ('7HII', *[SINGLE_LINE] * 4, 0, 0, 0, 0, NO_COLOUR)) if 'framed' in words else b''
        return record(tag, data) + frame + font + self.field(field, section)

    # ---- Cross-tabs

    def plain_crosstab(self, summary, rows, columns):
        rows, columns = rows.split(), columns.split()
        summarized = re.fullmatch(r'\w+\((.+)\)', summary).group(1)
        shown, keep_together = 1, 1
        return (record(0x102D, ('9H', len(columns), len(rows), shown, 0, 0, keep_together, 0, 0, 0))
                + b''.join(self.field(name, CROSSTAB) for name in [summarized, *columns, *rows]))

    def crosstab_with_cells(self, summary, rows, columns):
        """Behind the headings of the rows are the values, then a column of totals for each column group."""
        rows, columns = rows.split(), columns.split()
        size = len(rows) + len(columns) + 1
        cells = {(row, column): summary for row in range(len(columns), size) for column in range(len(rows), size)}
        for place, name in enumerate(columns):
            cells[place, len(rows)] = name
            cells[place, size - 1 - place] = "'Total'"
        for place, name in enumerate(rows):
            cells[len(columns), place] = name
            cells[size - 1 - place, place] = "'Total'"
        groups = b''.join(record(0x1031, ('I5H', 0, ANY_VALUE, 0, 0, 0, 0)) + self.field(name, CROSSTAB)
                          for name in columns + rows)
        return (record(0x102D, ('3H', len(columns), len(rows), 0)) + self.plain_section('details')
                + record(0x1030, ('2H', size, size)) + b''.join(
                    record(0x1032, ('H', 0)) + self.cell(cells.get((row, column)), column)
                    for row in range(size) for column in range(size)) + groups)

    def cell(self, field, column):
        if not field:
            return record(0x1033)
        return self.element(f'{column * CELL_WIDTH} {CELL_WIDTH} {field}', self.font(), CROSSTAB, 0x1034)

    # ---- Objects and drawings

    def chart(self, field, section):
        """Shows a summary of the groups right below its section."""
        shown = f'group footer {int(section.rpartition(" ")[2]) + 1 if section.startswith("group") else 1}'
        graph = b'The graph of another engine'
        bars, all_groups = 0, 0
        return (record(0x103A, ('I4H2d', len(graph), 0, 0, bars, all_groups, 0, 0)) + self.field(field, shown)
                + imploded(0x103C, graph) + record(0x103B, self.title, '', '', '', '', 'Groups', 'Values', ''))

    def binary(self, column):
        kept = bitmap('808080')
        return (record(0x1038, ('2I3H', len(kept), 0, 1, *self.place_of(column))) + record(0x1008, column)
                + record(0x1021, kept))

    def end_words(self, ends):
        for section, row, x, y in ends:
            yield from (self.section_names().index(section), int(row), int(x), BOTTOM if y == 'bottom' else int(y))

    # ---- The file

    def formula_records(self):
        records = [record(0x100B, ('2H', len(self.formulas), len(self.parameters)))]
        for name, (result, text) in self.formulas.items():
            fields = columns_in(text)
            records += [record(0x100C, ('7H', *RESULTS[result], len(fields) > 0, 0, 0, len(fields), 0)),
                        record(0x100D, name), record(0x100E, text), *(self.field(field, '') for field in fields)]
        return b''.join(records + [self.field('?' + name, '') for name in self.parameters])

    def group_records(self):
        for number, (field, condition, direction) in enumerate(self.groups, 1):
            yield record(0x1012, ('I6H', 0, condition, direction, 0, 0, 0, 0)) + self.field(field, '')
            yield self.section_records(f'group header {number}') + self.section_records(f'group footer {number}')

    def head(self):
        version = *self.version, ord('a')
        numbers = [len(self.frame()), len(self.groups), len(self.sorts), 0, len(self.lines), len(self.boxes), 0]
        if self.saved:
            saved, moment = self.saved, self.saved.moment
            seconds = (moment.hour * 60 + moment.minute) * 60 + moment.second
            selected = [len(columns_in(text)) for text in self.selections.values()]
            numbers += [1, 1, 1, saved.has_memos, *version, day_number(moment), seconds, len(NO_FIELDS),
                        saved.row_size(), saved.row_count, *selected, saved.index_size, 0]
        else:
            numbers += [0] * 16
        data = struct.pack('<HHBHHB6HI4HHHB2I2HI2HIH', *version, *version, *numbers)
        return record(0x1000, data if self.is_new() or self.saved else data[:22])

    def finish_saved_data(self):
        sorts = [(self.database.column(field), DIRECTIONS[direction] == 'descending')
                 for field, direction in [*((field, direction) for field, _, direction in self.groups), *self.sorts]]
        lengths = {False: [], True: []}
        for name in self.used_formulas:
            result, text = self.formulas[name]
            lengths[bool(columns_in(text))].append(RESULTS[result][1])
        self.saved.finish(self.selections['records'], sorts, lengths[False], lengths[True])

    def records(self):
        lines = (record(0x1028, ('4HI8H', 0, 0, SINGLE_LINE, LINE_WIDTH, 0, *self.end_words(ends)))
                 for ends in self.lines)
        rounding = [0] if self.is_new() else []
        boxes = (record(0x1029, ('4HI', 0, 0, SINGLE_LINE, LINE_WIDTH, 0), bytes(24),
                        (f'HI{len(rounding)}H8H', 0, 0, *rounding, *self.end_words(ends))) for ends in self.boxes)
        # The columns of the selections stand behind the saved rows, in two lists.
        selected = b''.join(self.field(column, '') for text in self.selections.values() for column in columns_in(text))
        parts = [
            record(0x1019, self.title), *(record(0x100F, text) for text in self.selections.values()),
            record(0x1001, self.database.records()), printer(), record(0x1022, ('4H', 720, 720, 720, 720)),
            self.formula_records(), *(record(0x1011, ('H', direction)) + self.field(field, '')
                                      for field, direction in self.sorts),
            *(self.section_records(name) for name in self.frame()), *self.group_records(), *lines, *boxes]
        if self.saved:
            self.finish_saved_data()
            parts += [self.saved.records, selected]
        return self.head() + b''.join(parts)

    def content(self):
        if self.saved:
            self.records()  # finds the columns that have places in the saved rows
        if not self.is_compound:
            return self.records()
        objects = {f'{name}/\x02OlePres000': presentation(points) for name, points in self.storages.items()}
        return compound_file({'CONTENTS': self.records(), **objects})


def picture(data):
    chunks = [data[at:at + CHUNK] for at in range(0, len(data), CHUNK)]
    return (record(0x101C, ('2IH', 0, len(data), len(chunks))) + record(0x101D, 'Picture')
            + b''.join(record(0x101E, chunk) for chunk in chunks))


def presentation(points):
    """What an OLE object shows without its program: a bitmap, with its size in hundredths of a millimetre."""
    by_number, bitmap_format, device, content, whole, flags = 0xFFFFFFFF, 8, 4, 1, 0xFFFFFFFF, 0
    width = height = 1000
    return struct.pack('<10I', by_number, bitmap_format, device, content, whole, flags, 0, width, height,
                       len(points)) + points


def printer():
    """Names behind the places where they begin, and settings: a printer that nobody has any more."""
    names = [b'winspool\0', b'Old Printer\0', b'LPT1:\0']
    places = [8 + sum(map(len, names[:count])) for count in range(3)]
    size, paper = 68, 3
    return (record(0x1015, ('4H', *places, 0), b''.join(names))
            + record(0x1016, ('32s4HI12h', b'Old Printer', 0x30A, 1, size, 0, paper, PORTRAIT, A4, *[0] * 10)))


def number_of(words, names, default):
    return next((names.index(word) for word in words if word in names), default)


if __name__ == '__main__':
    run(OlderReport)
