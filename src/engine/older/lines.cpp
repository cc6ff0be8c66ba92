// Sections as stacks of lines.
//
//   line   runs 2, elements 2, [height 2, baseline 2]
//
// What stands in a line hangs on its baseline. The line is as high as its fonts and its highest object ask
// for, unless it has a height of its own.
#include "engine/older/converter.h"
#include "report/bands/areas.h"
#include "report/bands/design_limits.h"
#include "report/fields/field_definition.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"

namespace vr {

namespace {

using namespace older;

struct LineForm {
  uint16_t runs = 0, elements = 0;
  int16_t height = 0, baseline = 0;
};
using L = LineForm;
constexpr StoredFields kLineForm{
    {4, 8},
    {storedAt<&L::runs>(0), storedAt<&L::elements>(2), storedAt<&L::height>(4), storedAt<&L::baseline>(6)}};

// Counted once for each top or bottom line in ReadLine, and added there to the fonts' ascent and
// descent.
constexpr int32_t kRoomForLine = 40, kRoomForShadow = 60;  // twips, for the borders of what stands in a line

// The object's own flag alone is not enough: a text object must not be simpleText, and a field
// needs a definition with a string or memo value. layLines splits a section behind such an object.
bool canGrow(const RDReportObject& object) {
  if (!object.MayGrow()) return false;
  if (object.IsTextObject()) return !static_cast<const RDTextObject&>(object).simpleText;
  return object.IsFieldObject() && object.GetFieldDefinition() &&
         IsStringOrMemoType(object.GetFieldDefinition()->GetValueType());
}

// Sets the height rather than adding to it. The section may end up higher than asked, since its
// minimum wins.
void raise(RDSection& section, int32_t height) {
  section.SetHeight(std::max(section.GetMinimumHeight(), height));
}

int32_t bottomOfObjects(const RDSection& section) {
  int32_t bottom = 0;
  for (auto& object : section.GetObjects()) bottom = std::max(bottom, RDSection::GetObjectBottom(*object));
  return bottom;
}

}  // namespace

// Sections are compared by address. The answer points into lines_, so don't keep it while further
// sections are laid.
const std::vector<LinePlace>* RDLegacyReportConverter::findLines(const RDSection& section) const {
  const auto table = std::ranges::find(lines_, &section, &SectionLines::first);
  return table == lines_.end() ? nullptr : &table->lines;
}

ErrorCode RDLegacyReportConverter::layLines(QMTLVFile& file, const SectionRecord& record, bool maySplit,
                                            RDSection& first, RDSection*& last) {
  // If a file has the same section twice, the lines of the later one count.
  std::erase_if(lines_, [&](const SectionLines& table) { return table.first == &first; });
  SectionLines& table = lines_.emplace_back();
  table.first = last = &first;
  int32_t y = 0;
  for (uint16_t line = 1; line <= record.lines; ++line) {
    const int32_t top = y;
    bool grows = false;
    if (auto e = ReadLine(file, *last, y, grows)) return e;
    table.lines.push_back({last, top, y});
    if (!maySplit || !grows || line == record.lines) continue;

    raise(*last, y);
    // The minimum height may have won in raise, so the line's bottom follows the section's real
    // end.
    table.lines.back().bottom = last->GetHeight();
    RDSection& next = addSection(*last->GetArea(), last->GetIdentifier().index + 1);
    next.GetDesignOptions().Assign(last->GetDesignOptions());
    last = &next;
    y = 0;
  }
  raise(*last, y);
  return 0;
}

// Without attached objects the first line takes the given section. With them that section is kept
// for the objects, and the lines go to new sections behind it, at index + 1, index + 2 and so on.
ErrorCode RDLegacyReportConverter::layLinesSingly(QMTLVFile& file, const SectionRecord& record,
                                                  RDSection& first) {
  RDArea& area = *first.GetArea();
  const bool keepsFirst = record.attachedObjects > 0;
  SectionLines& table = lines_.emplace_back();
  table.first = &first;
  RDSection* section = keepsFirst ? nullptr : &first;
  int32_t index = first.GetIdentifier().index;
  if (!record.lines) raise(first, 0);  // A new section has a height, which would leave a gap.
  for (uint16_t line = 0; line < record.lines; ++line) {
    if (!section) {
      section = &addSection(area, ++index);
      section->GetDesignOptions().edit().keepTogether = record.options.keepTogether;
    }
    int32_t height = 0;
    bool grows = false;
    if (auto e = ReadLine(file, *section, height, grows)) return e;
    section->GetDesignOptions().edit().suppressIfBlank = true;
    raise(*section, height);
    table.lines.push_back({section, 0, height});
    section = nullptr;
  }
  // In the file the attached objects follow the lines, so they can be read only now, though their
  // section stands first.
  if (!keepsFirst) return 0;

  // What was attached to the section lies behind all of its lines.
  if (auto e = ReadAttachedObjects(file, record.attachedObjects, first)) return e;
  RDSectionOptionsInstance& options = first.GetDesignOptions().edit();
  options.underlaySection = options.suppressIfBlank = true;
  first.SetHeight(bottomOfObjects(first));
  return 0;
}

// y comes in as the line's top and leaves as its bottom. Objects are placed only after runs and
// elements are read, because the common baseline depends on all of them. grows is only ever turned
// on, so the caller must start it as false.
ErrorCode RDLegacyReportConverter::ReadLine(QMTLVFile& file, RDSection& section, int32_t& y, bool& grows) {
  LineForm form;
  if (auto e = kLineForm.read(file, kLine, form)) return e;
  LineLook look;
  // Objects from this index on belong to this line; earlier ones are already placed and must not
  // move.
  const int32_t before = section.GetObjects().GetSize();
  if (auto e = ReadTextRuns(file, form.runs, section, y, look)) return e;
  if (auto e = ReadFieldElements(file, form.elements, section, y, look)) return e;
  std::vector<RDReportObject*> objects;
  int32_t highest = 0, lowestBaseline = 0;
  for (int32_t i = before; i < section.GetObjects().GetSize(); ++i) {
    RDReportObject& object = *objects.emplace_back(section.GetObjects()[i]);
    highest = std::max(highest, object.GetHeight());
    lowestBaseline = std::max(lowestBaseline, object.GetBaselineOrHeight());
    grows |= canGrow(object);
  }

  int32_t height = 0, baseline = 0;
  const bool isFixed = form.height > 0;
  if (isFixed || (!look.ascent && !look.descent)) {
    height = isFixed ? form.height : look.fallbackHeight;
    baseline = isFixed ? form.baseline : look.fallbackBaseline;
  } else {
    const int32_t above = kRoomForLine * look.topLine;
    const int32_t room = above + kRoomForLine * look.bottomLine + (look.dropShadow ? kRoomForShadow : 0);
    // With ascent 180, descent 60, one top line and a shadow, above is 40, room 100, the height
    // 340 and the baseline at least 220.
    height = look.ascent + look.descent + room;
    highest += room;
    baseline = std::max(above + look.ascent, lowestBaseline);
  }
  for (RDReportObject* object : objects) {
    // With a baseline of 220, an object whose own baseline is 180 gets its top at y + 40.
    object->SetTop(y + baseline - object->GetBaselineOrHeight());
    // Not even a border may reach above the section.
    const int32_t overhang = -object->GetFullRect().top;
    if (overhang > 0) object->SetTop(object->GetPosition().y + overhang);
  }
  // Even a fixed height gives way to a higher object.
  y += std::max(height, highest);
  // y adds up over the lines of a section, so this limits the whole stack, not just one line.
  return y <= kLongestDesignLength ? 0 : QMSetError(error::invalidTlvRecord);
}

}  // namespace vr
