/*
 * Turns a report object into the look of a cell: alignment, rotation, borders, background, font,
 * wrapping and number format. lookOf() asks the job's callbacks for what holds at the current
 * record, while hasChangingLook() reads the design alone and tells whether that answer may differ
 * at another record. A caller can thus keep a look and ask again just where hasChangingLook() is
 * true. Both treat fields and texts apart, since a field has one font and a text has one for each
 * of its pieces; other objects get no font at all.
 */
#include "plugins/export/k7mxls/cell_looks.h"

#include <algorithm>

#include "model/enums.h"
#include "plugins/export/common/failure.h"
#include "plugins/export/common/plain_text.h"
#include "plugins/export/k7mxls/cell_formats.h"

namespace vr {
namespace {

constexpr int32_t kBold = 600;  // the least weight that counts as bold
// Without a code of their own, some programs show booleans below an empty cell as 1 and 0.
constexpr char kBooleanCode[] = R"("TRUE";"TRUE";"FALSE")";

// A condition is a fixed value unless its formula is set. The fold stops at the first formula it
// finds.
template <class... Conditions>
bool anyFormula(const Conditions&... conditions) {
  return (... || conditions.formula);
}

// Each part of the set may be null, so it is tested before its conditions are read.
bool hasFormulas(const ExportFieldFormatSet& set) {
  const ExportNumberFormat* number = set.number;
  const ExportDateFormat* date = set.date;
  const ExportTimeFormat* time = set.time;
  return (number && anyFormula(number->suppressIfZero, number->negativeType, number->thousandsSeparators,
                               number->leadingZero, number->decimalPlaces, number->roundingType,
                               number->currencySymbolType, number->currencyPosition, number->currencySymbol,
                               number->displayReverseSign)) ||
         (date && anyFormula(date->windowsDefaultType, date->order, date->yearType, date->monthType,
                             date->dayType, date->leadingDayType, date->firstSeparator, date->secondSeparator,
                             date->leadingDaySeparator, date->leadingDayPosition, date->leadingDayEnclosure,
                             date->calendarType, date->prefixSeparator, date->suffixSeparator)) ||
         (time && anyFormula(time->timeBase, time->amPmType, time->hourType, time->minuteType,
                             time->secondType, time->hourMinuteSeparator, time->minuteSecondSeparator)) ||
         (set.dateTime && anyFormula(set.dateTime->order, set.dateTime->separator));
}

// The details may be cast only after the kind is known. Null means "not a field", and callers
// branch on it.
const ExportFieldObject* shownField(const ExportReportObjectInfo& object) {
  return object.kind == ExportObjectKind::Field ? static_cast<const ExportFieldObject*>(object.details)
                                                : nullptr;
}

void takeFont(CellLook& look, const ExportFontInfo& font) {
  look.face = font.face ? font.face : "";
  look.height = font.height;
  look.bold = font.weight >= kBold;
  look.italic = font.italic != 0;
  look.underline = font.underline != 0;
  look.strikeout = font.strikeout != 0;
  look.colour = font.colour;
}

// The first piece of a text that shows speaks for all of it.
const ExportFontInfo* firstFont(const ExportReportObjectInfo& object) {
  // isField tells which of an element's members to read. Empty literals are passed over, but a
  // field counts even if its value turns out empty: of "", "Total" and a field, "Total" gives the
  // font. A text without such pieces gives null.
  for (const ExportParagraph* paragraph : static_cast<const ExportTextInfo&>(*object.details).paragraphs)
    for (const ExportTextElement* element : paragraph->elements)
      if (element->isField || *element->text) return element->isField ? element->field->font : element->font;
  return nullptr;
}
// Lays out the text for the current record, so the font is the one in force now. Lines without
// pieces are passed over, and null comes back if no line has one.
const ExportFontInfo* firstFontOfRecord(const ExportJobInfo& job, const ExportReportObjectInfo& object) {
  const ExportTextLayout* text = nullptr;
  expectDone(job.GetTextObjectLines(job.context, &object, &text));
  for (const ExportTextLine* line : text->lines)
    for (const ExportTextPiece* piece : line->pieces) return piece->font;
  return nullptr;
}

// A group by days or longer periods has a name without a time.
bool namesDays(const ExportFieldInfo& field, const ExportReportInfo& report) {
  // The comparison relies on the order of the enum, in which periods of a day or longer come no
  // later than vrGCAnnually. It means something only for fields with a date, so the caller checks
  // the type as well.
  return std::ranges::any_of(report.areas, [&](const ExportAreaInfo* area) {
    const ExportGroupInfo* group = area->group;
    return group && group->number == field.groupNumber && group->condition <= vrGCAnnually;
  });
}

bool changesFont(const ExportReportObjectInfo& object, const ExportFontInfo* font) {
  return object.format->changedByClient || (font && font->changes);
}

}  // namespace

// A needless true only costs another question to the job, but a wrong false would leave cells with
// the look of an earlier record. A formula on which lookOf() comes to depend has to be counted
// here too.
bool hasChangingLook(const ExportReportObjectInfo& object) {
  if (anyFormula(object.format->alignment, object.format->rotation, object.format->canGrow)) return true;
  if (std::ranges::any_of(object.border->formulas, [](const char* formula) { return formula != nullptr; }))
    return true;
  const ExportFieldObject* field = shownField(object);
  const bool isText = object.kind == ExportObjectKind::Text;
  const ExportFontInfo* font = field ? field->font : isText ? firstFont(object) : nullptr;
  return changesFont(object, font) || (field && field->format && hasFormulas(*field->format));
}

CellLook lookOf(const ExportJobInfo& job, const ExportReportInfo& report,
                const ExportReportObjectInfo& object) {
  CellLook look;
  const ExportObjectFormat* format = nullptr;
  expectDone(job.GetObjectFormat(job.context, &object, &format));
  look.alignment = uint16_t(format->alignment.value);
  look.rotation = format->rotation.value;
  const bool canGrow = format->canGrow.value != 0;

  const ExportBorderInfo* border = nullptr;
  expectDone(job.GetBorderFormat(job.context, &object, &border));
  look.left = uint8_t(border->left);
  look.right = uint8_t(border->right);
  look.top = uint8_t(border->top);
  look.bottom = uint8_t(border->bottom);
  look.background = border->backColour;

  if (const ExportFieldObject* field = shownField(object)) {
    const ExportFontInfo* font = nullptr;
    expectDone(job.GetFontColour(job.context, &object, &font));
    takeFont(look, *font);
    const ExportFieldFormatSet* set = nullptr;
    expectDone(job.GetFieldFormat(job.context, &object, /*reserved=*/0, &set));
    // An object without a field behind it is taken for text: it gets no number format and may
    // wrap.
    const ExportValueType type = field->field ? field->field->valueType : ExportValueType::Text;
    // Groups of times alone have conditions with the same numbers.
    const bool isDay = type == ExportValueType::DateTime && namesDays(*field->field, report);
    // A date with time that names a monthly group is formatted as a plain date, so it gets a code
    // like "dd/mm/yyyy" instead of "dd/mm/yyyy hh:mm".
    if (isMoment(type))
      look.number.code = momentFormatCode(*set, isDay ? ExportValueType::Date : type);
    else if (isNumber(type) && set->number)
      look.number = numberFormatOf(*set->number, type);
    else if (type == ExportValueType::Boolean)
      look.number.code = kBooleanCode;
    look.wraps = canGrow && isText(type);
    // Pages have them at the left, and so their headings.
    if (look.alignment == vrDefaultAlign && (isMoment(type) || type == ExportValueType::Boolean))
      look.alignment = vrLeftAlign;
  } else if (object.kind == ExportObjectKind::Text) {
    // A text is aligned by its paragraphs. Only the design's record tells how; that of the moment does not.
    look.alignment = uint16_t(object.format->alignment.value);
    const ExportFontInfo* font = firstFont(object);
    // The design's font will do unless something may change it; the lines of the text are asked
    // for only then. A text with no piece to show keeps the font that a new CellLook has.
    if (changesFont(object, font)) font = firstFontOfRecord(job, object);
    if (font) takeFont(look, *font);
  }
  return look;
}

}  // namespace vr
