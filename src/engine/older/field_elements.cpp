// What stands at a place of its own in a line: an element (field_element.h), font, colour and field. Where no
// field follows, its name is a text.
#include "database/access/text_lengths.h"
#include "engine/older/converter.h"
#include "engine/older/field_element.h"
#include "engine/older/text_look.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/summary_field.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

using older::FieldElement;
using older::TextLines;

// The first line that is found stays, unless a double one comes later. A double line is not
// replaced by a single one, nor by an element without a line.
void takeStronger(uint16_t& line, VRLineStyle style) {
  if (line == vrLSNoLine || style == vrLSDoubleLine) line = uint16_t(style);
}

// ---- Fields

// The length of a column, and of a summary over one, counts bytes of UTF-8. All other lengths count
// characters, and one for the end.
uint32_t mostLettersOf(const RDFieldDefinition& field) {
  const uint32_t length = field.GetLength();
  const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field);
  const RDFieldDefinition* source = summary ? summary->GetSummarizedField() : &field;
  // Bytes are turned into letters here. For a summary the source decides, though the length is the
  // summary's own.
  if (source && source->IsDatabaseField()) return lettersIn(length);
  // A length of 11 leaves 10 characters; 0 must stay 0, as the subtraction would wrap around.
  return length ? length - 1 : 0;
}

// Whether a value of the widest letters is wider than the object.
bool mayOverflow(const RDFieldObject& object) {
  const Advances& advances = object.GetFont()->GetAdvances();
  // Measures the worst case, a value made up of X alone. If an X is 120 wide and there are 10
  // letters, an object narrower than 1200 may overflow.
  return advances.exactWidth(advances.sumOf("X")) * mostLettersOf(*object.GetFieldDefinition()) >
         object.GetWidth();
}

// Strings grow only where multiple lines are asked for and the widest value does not fit, memos
// unless they are held to a single line. Values of other types do not grow.
bool canGrow(const FieldElement& element, const RDFieldObject& object) {
  const FieldType type = object.GetFieldDefinition()->GetValueType();
  if (type == FieldType::String) return element.lines == TextLines::Multiple && mayOverflow(object);
  return IsMemoType(type) && element.lines != TextLines::Single;
}

ErrorCode applyFormat(const FieldElement& element, RDFieldObject& object) {
  RDFieldFormat format = *object.GetFieldFormat();
  element.ApplyTo(format, object.GetFieldDefinition()->GetValueType());
  return object.SetFieldFormat(format);
}

// ---- Texts

// A carriage return begins a line. The last one of a text means nothing.
std::string shownText(std::string name) {
  // Line feeds go first, so that a text ending in CR LF then ends in CR, which the next step
  // removes. Only one is removed: two at the end leave an empty line.
  std::erase_if(name, [](char c) { return c == '\n' || c == '\t'; });
  if (name.ends_with('\r')) name.pop_back();
  return name;
}

std::unique_ptr<RDTextObject> makeText(const FieldElement& element, RDSection& section, std::string text,
                                       RDFontColour look, int32_t room) {
  // Must be measured before the look is moved into the text element below.
  const bool overflows = look.GetFont()->GetAdvances().width(text) > room;
  // A carriage return always makes several lines. A text that is merely too wide does so only if
  // the element asks for multiple lines.
  const bool isSingleLine =
      text.find('\r') == std::string::npos && !(overflows && element.lines == TextLines::Multiple);
  auto object = std::make_unique<RDTextObject>(&section);
  object->AddParagraph(std::make_unique<RDParagraph>())
      .AddElement(makeRef<RDTextElement>(std::move(text), std::move(look)));
  object->simpleText = isSingleLine;
  object->SetHorAlignment(element.alignment);
  object->SetSuppressIfDuplicated(element.suppressIfDuplicated);
  object->SetMaxNumberOfLines(element.mostLines);
  return object;
}

}  // namespace

ErrorCode RDLegacyReportConverter::ReadFieldElements(QMTLVFile& stream, uint16_t count, RDSection& section,
                                                     int32_t y, older::LineLook& line) {
  // All elements share y and add to the same line look, so after the loop it describes the whole
  // line. An error ends the loop, but objects already added stay in the section.
  for (; count > 0; --count)
    if (auto e = readFieldElement(stream, older::kFieldElement, section, y, line)) return e;
  return 0;
}

ErrorCode RDLegacyReportConverter::readFieldElement(QMTLVFile& stream, uint16_t tag, RDSection& section,
                                                    int32_t y, older::LineLook& line) {
  FieldElement element;
  std::optional<older::ElementBorder> border;
  RDFontColour look;
  RDFieldDefinition* field = nullptr;
  std::string name;
  // The records follow one another in this order, and all are read before an object is made. The
  // border may be missing, the others may not.
  if (auto e = older::readFieldElement(stream, tag, isBefore(2), element)) return e;
  if (auto e = older::readElementBorder(stream, isBefore(2), border)) return e;
  if (auto e = older::readTextLook(stream, *report_.GetFontManager(), look)) return e;
  if (auto e = ReadFieldReference(stream, field, name)) return e;

  const FontMetrics& font = look.GetFont()->GetMetrics();
  line.ascent = std::max(line.ascent, font.ascent);
  // The leading counts for the height of the line but not for the object, whose rectangle below
  // ends at the descent.
  line.descent = std::max(line.descent, font.descent + font.externalLeading);
  Rect place{element.left, y, element.left + element.width, y + font.ascent + font.descent};
  // The stored width includes the border, the object's does not. From 100 to 600, a single line on
  // the left and a double one on the right leave 140 to 520. A border wider than the element
  // leaves a width of 0, not a negative one.
  if (border) {
    place.left += border->GetLeftWidth();
    place.right = std::max(place.left, place.right - border->GetRightWidth());
    takeStronger(line.topLine, border->top);
    takeStronger(line.bottomLine, border->bottom);
    line.dropShadow = line.dropShadow || border->dropShadow;
  }

  std::unique_ptr<RDReportObject> object;
  bool grows = false;
  if (field) {
    auto made = std::make_unique<RDFieldObject>(&section, field, look.GetFont(), look.GetColour());
    // The rectangle has to be set before canGrow, which compares the widest value with the
    // object's width.
    made->SetRect(place);
    if (auto e = applyFormat(element, *made)) return e;
    grows = canGrow(element, *made);
    object = std::move(made);
  } else {
    auto made = makeText(element, section, shownText(std::move(name)), std::move(look), place.width());
    made->SetRect(place);
    // A text that fits on one line and has no carriage return does not grow, even if multiple
    // lines are allowed.
    grows = element.lines == TextLines::Multiple && !made->simpleText;
    object = std::move(made);
  }
  if (border) {
    RDAdornmentType adornment = *object->GetAdornment();
    border->ApplyTo(adornment.edit());
    if (auto e = object->SetAdornment(adornment)) return e;
  }
  RDReportObjectFormat format = *object->GetObjectFormat();
  format.edit().horAlignment = element.alignment;
  // A suppressed element is still made and has already counted for the line's height; it is only
  // hidden.
  format.edit().shown = !element.suppress;
  format.edit().canGrow = grows;
  if (auto e = object->SetObjectFormat(format)) return e;
  // The section takes over the object only now that nothing can fail any more, so an error above
  // leaves no half-made object in it.
  section.AddObject(std::move(object));
  return 0;
}

}  // namespace vr
