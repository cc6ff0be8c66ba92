"""What an archived report keeps about the look of its fields and texts.

Each class that has a part in an object's values begins its part with the archive's version.
"""
from archive import Stored

ARCHIVE_VERSION = 0x500
VERSION = ('H', ARCHIVE_VERSION)
ANSI, SWISS_VARIABLE = 0, 0x22
WHOLE_RECORD, NORMAL = 0xA800000F, 400
TWIPS_PER_POINT = 20
NO_COLOUR = -1


def formulas(count):
    """Nothing depends on a condition."""
    return [VERSION, *[None] * count]


def numeric(decimals):
    leading_minus, whole_numbers = 1, 11
    values = 0, leading_minus, 0, 1, decimals, whole_numbers - decimals, 0, 0, 0
    return [VERSION, VERSION, ('HI3HIIHI', *values), ',', '.', '$', ('H', 1), *formulas(13)]


def field_format(decimals):
    common = [VERSION, VERSION, ('2H', 0, 0), *formulas(1)]
    boolean = [VERSION, VERSION, ('I', 0), *formulas(1)]
    day_month_year, long_year, leading_zero, no_day_of_week, own_format = 1, 1, 1, 2, 2
    order = day_month_year, long_year, leading_zero, leading_zero, no_day_of_week, own_format
    date = [VERSION, VERSION, ('6H', *order), '/', '/', '', *formulas(9)]
    time = [VERSION, VERSION, ('5I', 1, 1, 0, 0, 0), ' PM', ' AM', ':', ':', *formulas(9)]
    moment = [VERSION, VERSION, ('I', 0), ' ', *formulas(2)]
    text = [VERSION, VERSION, ('4IH', 1, 0, 0, 0, 0), *formulas(5)]
    currency = number = numeric(decimals)
    return Stored('RDFieldFormat', VERSION, VERSION, VERSION, *common, *currency, *number, *boolean, *date, *time,
                  *moment, *text)


def font_colour(face, points):
    look = ANSI, SWISS_VARIABLE, 0, points * TWIPS_PER_POINT, WHOLE_RECORD, 0, NORMAL
    return Stored('RDFontColour', VERSION, ('H', 0x501), face, '', ('2B5I', *look), ('I', 0), *formulas(1))


def object_format():
    shown, by_type, can_grow = 1, 0, 0
    return Stored('RDReportObjectFormat', VERSION, VERSION, ('6H', shown, by_type, 0, 0, 0, can_grow), *formulas(6))


def border():
    none_of_eleven = ('11H', *[0] * 11)
    return Stored('RDAdornmentType', VERSION, ('7H2iI3H', *[0] * 7, 0, NO_COLOUR, 20, 0, 0, 0), VERSION, none_of_eleven)


def section_options(kind, is_header, is_section):
    shown = 1
    return [VERSION, VERSION, ('12Hi', kind, is_header, is_section, shown, shown, *[0] * 7, NO_COLOUR), *formulas(10)]
