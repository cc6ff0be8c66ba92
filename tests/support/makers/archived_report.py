#!/usr/bin/python3
"""Writes a report of version 5 from the lines of a text file:  archived_report.py orders.txt orders.rpt

    report Orders
    table orders orders.dbf              an xBase table beside the report, and its alias
    table clients clients.dbf
    link orders.CLIENT = clients.ID
    select {orders.AMOUNT} > 0           which records
    formula Gross = {orders.AMOUNT} * 2  a number
    sort orders.ID
    group clients.COUNTRY                the outermost first
    section details                      the following lines belong to it
    text 0 0 3000 300 Amounts            left, top, width, height
    field 3000 0 1500 300 orders.AMOUNT  or @Gross, #page number, name(1), sum(orders.AMOUNT)

Sections are "report header", "page header", "group header 1", "details", "group footer 1", "report footer" and "page
footer". A summary belongs to the section where it stands. Positions are in twips.

The file is a compound file. Its stream "Contents" is an archive (archive.py) of the report's objects, and its stream
"Database (TLV)" has the tables.
"""
from archive import Archive, Stored
from archived_formats import (ARCHIVE_VERSION, VERSION, border, field_format, font_colour, object_format,
                              section_options)
from common import ANY_VALUE, CODE_PAGE, NUMBER, SUMMARIES, TEXT, columns_in, is_column, run
from compound import compound_file
from older_database import ReportMaker

PAGE, REPORT, GROUP, DETAILS = 1, 2, 3, 4  # Kinds of areas.
CLASSES = {'page header': 'RDPageHeaderSection', 'page footer': 'RDPageFooterSection',
           'report header': 'RDReportHeaderSection', 'report footer': 'RDReportFooterSection',
           'group header': 'RDGroupHeaderSection', 'group footer': 'RDGroupFooterSection', 'details': 'RDDetailSection'}
NAMED, RECORD_SELECTION = 0, 1  # Kinds of formulas.
PAGE_NUMBER = 7
ASCENDING = 0
FONT = 'Arial', 10
MARGIN = 720
NOT_SET = -1


class ArchivedReport(ReportMaker):
    def __init__(self, folder):
        super().__init__(folder)
        self.definition, self.manager = Stored('RDReportDefinition'), Stored('RDFieldManager')
        self.columns, self.formulas, self.specials, self.summaries, self.group_names = {}, {}, {}, {}, {}
        self.selection, self.sorts, self.groups, self.sections = None, [], [], {}
        self.pairs = {PAGE: Stored('RDPageAreaPair'), REPORT: Stored('RDReportAreaPair'),
                      DETAILS: Stored('RDDetailArea')}

    # ---- The lines

    def add_select(self, text):
        self.selection = self.formula('Record_Selection', text, RECORD_SELECTION)

    def add_formula(self, text):
        self.formula(*text.split(' = ', 1), NAMED)

    def add_sort(self, field):
        self.sorts.append(Stored('RDSortField', VERSION, self.field(field), ('H', ASCENDING)))

    def add_group(self, field):
        self.groups.append((Stored('RDGroupAreaPair'), self.field(field)))

    def add_section(self, name):
        self.section = name
        self.sections[name] = Stored(CLASSES[name.rstrip(' 0123456789')]), []

    def add_text(self, text):
        *place, words = text.split(' ', 4)
        owner, paragraph = Stored('RDTextObject'), Stored('RDParagraph')
        element = Stored('RDTextElement', VERSION, paragraph, font_colour(*FONT), VERSION, words)
        left_aligned = 1
        paragraph.values = VERSION, owner, [element], ('3I', 0, 0, 0), [], ('H', left_aligned)
        owner.values = *self.placed(place), VERSION, [paragraph], ('2H', 0, 0)
        self.sections[self.section][1].append(owner)

    def add_field(self, text):
        *place, name = text.split(' ', 4)
        self.sections[self.section][1].append(Stored('RDFieldObject', *self.placed(place), VERSION, self.field(name),
                                                     font_colour(*FONT), field_format(self.decimals_of(name))))

    def placed(self, place):
        """What all objects of a section have: where they are, and how they look."""
        left, top, width, height = map(int, place)
        container = Stored('RDSectionContainerRef', VERSION, self.sections[self.section][0], ('2i', left, top))
        return [VERSION, container, [], ('i', 0), ('2i', width, height), ('4i', 0, 0, 0, 0), object_format(), border()]

    # ---- Fields. Each is stored once, and then named.

    def field(self, name):
        if name[0] == '@':
            return self.formulas[name[1:]]
        if name == '#page number':
            return self.described(self.specials, 'RDSpecialVarFieldDefinition', name, NUMBER, 8, VERSION,
                                  ('H', PAGE_NUMBER))
        if is_column(name):
            column, key = self.database.column(name), name.encode(CODE_PAGE) + b'\0'
            return self.described(self.columns, 'RDDatabaseFieldDefinition', name, column.value_type, column.length,
                                  VERSION, VERSION, (f'2H{len(key)}s', 0x1008, len(key), key))
        kind, argument = name[:-1].split('(')
        if kind == 'name':
            number = int(argument) - 1
            return self.described(self.group_names, 'RDGroupNameFieldDefinition', name, TEXT, 255, VERSION,
                                  ('2H', 0, number), '')
        return self.described(self.summaries, 'RDSummaryFieldDefinition', f'{name} {self.section}', NUMBER, 8, VERSION,
                              self.pair_of_section(), None, self.field(argument), ('2H', SUMMARIES[kind], 0))

    def formula(self, name, text, kind):
        columns = [self.field(column) for column in columns_in(text)]
        return self.described(self.formulas, 'RDFormulaFieldDefinition', name, NUMBER, 8, VERSION, text,
                              ('7H', kind, 0, len(columns) > 0, 0, 0, 0, 0), columns, VERSION)

    def described(self, fields, class_name, name, value_type, length, *own):
        if name not in fields:
            own_name = name.split('.')[1] if is_column(name) else name
            head = VERSION, own_name, ('2H', value_type, length), self.manager, ''
            fields[name] = Stored(class_name, *head, *own)
        return fields[name]

    def pair_of_section(self):
        kind, _, number = self.section.partition(' ')
        return self.groups[int(number.split()[1]) - 1][0] if kind == 'group' else self.pairs[REPORT]

    # ---- Areas and their sections

    def area(self, pair, kind, group, header, name):
        """Each area has one section, but for the empty footer of the details."""
        area, place = Stored('RDArea'), (kind, group, ARCHIVE_VERSION, header)
        sections = []
        if name:
            section, items = self.sections.setdefault(name, (Stored(CLASSES[name.rstrip(' 0123456789')]), []))
            height = max([top + size for top, size in map(extent, items)], default=0)
            section.values = (VERSION, area, ('7H', ARCHIVE_VERSION, *place, ARCHIVE_VERSION, 0), ('I', height), None,
                              *section_options(kind, header, True), items, VERSION)
            sections = [section]
        area.values = (VERSION, *section_options(kind, header, False), pair, ('5H', ARCHIVE_VERSION, *place), sections,
                       ('I', 0))
        return area

    def finish_pair(self, pair, kind, group, names, *own):
        areas = (self.area(pair, kind, group, header, name) for header, name in zip((1, 0), names))
        pair.values = VERSION, self.definition, ('3H', ARCHIVE_VERSION, kind, group), *areas, *own

    def finish_pairs(self):
        """In the order in which they are stored."""
        self.finish_pair(self.pairs[PAGE], PAGE, 0, ('page header', 'page footer'), VERSION)
        self.finish_pair(self.pairs[REPORT], REPORT, 0, ('report header', 'report footer'), VERSION)
        for number, (pair, field) in enumerate(self.groups):
            options = [VERSION, field, ('3H', ANY_VALUE, ASCENDING, 0), None, None, '', ('2H', 0, 0), '', None, None]
            names = f'group header {number + 1}', f'group footer {number + 1}'
            self.finish_pair(pair, GROUP, number, names, VERSION, ('2H', 0, 0), *options)
        self.finish_pair(self.pairs[DETAILS], DETAILS, 0, ('details', None), VERSION)
        return [self.pairs[PAGE], self.pairs[REPORT], *(pair for pair, _ in self.groups), self.pairs[DETAILS]]

    # ---- The file

    def content(self):
        pairs = self.finish_pairs()
        printer = Stored('SpecificPrinter', VERSION, ('H', 0), VERSION, 'winspool', 'Old Printer', 'LPT1:')
        lists = (list(fields.values()) for fields in
                 (self.columns, self.formulas, self.specials, self.summaries, self.group_names, {}))
        self.manager.values = VERSION, VERSION, self.definition, *lists
        layout = VERSION, '', '', ('4iH', 0, 0, 0, 0, 1)
        self.definition.values = (
            VERSION, ('3H', 0, 0, 0), *layout, printer, Stored('FontManager', VERSION, printer, []),
            Stored('RDPaigeManager', VERSION, self.definition), self.manager, self.selection, None, None, None,
            VERSION, ('4I', *[MARGIN] * 4), self.sorts, [], pairs,
            Stored('RDHorizontalRulerDefinition', VERSION, [], VERSION, self.definition),
            [section for section, _ in self.sections.values()], [])
        variables = Stored('FLFormulaVariableManager', VERSION, [])
        interface = Stored('RDReportFormulaInterface', VERSION, self.definition, self.manager, VERSION, variables)

        archive = Archive()
        version, file_version = 0x502, (5, 0)
        archive.put(('3H', version, *file_version), self.title, ('2H', 0, 0), self.definition,
                    ('2iH', NOT_SET, NOT_SET, 0), interface)
        no_subreports, no_saved_data, no_ole_items = 0, (0, 0), 0
        archive.put(VERSION, ('3IH', 0, 0, 1, no_subreports), ('3H', *no_saved_data, no_ole_items))
        return compound_file({'Contents': bytes(archive.data), 'Database (TLV)': self.database.records()})


def extent(item):
    """The top and the height of a section's object."""
    container, size = item.values[1], item.values[4]
    return container.values[2][2], size[2]


if __name__ == '__main__':
    run(ArchivedReport)
