/*
 * Derives from the design of a section, without a record, what its objects may do from record to
 * record. The section's flag is set as soon as one of its objects changes variables or is a
 * subreport. A drill-down is kept as a bare level, against which area pairs are compared.
 */
#include "output/formatting/layouts.h"

#include "output/formatting/formatted_section.h"
#include "report/fields/field_definition.h"
#include "report/formats/field_format.h"
#include "report/formats/font_colour.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

bool changesVariables(const RDReportObject& object) {
  constexpr FieldWalk kShown{.formatFormulas = true};
  FieldCollector fields;
  // The section's constructor counts subreports by itself, so its flag is set in spite of this
  // answer.
  if (object.IsSubreportObject()) return false;
  // The field of a field object is evaluated with the section, so only the formulas of its formats count.
  if (object.IsFieldObject()) {
    object.RDReportObject::GetUsedFields(fields, kShown);
    if (auto* look = object.GetFontColour()) look->GetUsedFields(fields, kShown);
    if (auto* format = object.GetFieldFormat()) format->GetUsedFields(fields, kShown);
  } else {
    object.GetUsedFields(fields, kShown);
  }
  return std::ranges::any_of(fields, &RDFieldDefinition::HasPrintTimeState);
}

}  // namespace

PFObjectLayout::PFObjectLayout(RDReportObject& of)
    : object(&of),
      hasConditionalFormulas(of.HasConditionalFormulas()),
      kindVaries(of.MayGrow() || of.IsCompoundObject()),
      mayGrow(of.MayGrow()),
      changesVariables(vr::changesVariables(of)),
      isCaption(of.IsTextObject() && !of.HasFieldElements()),
      fullRect(of.GetFullRect()) {}

PFSectionLayout::PFSectionLayout(const RDSection& section) {
  for (auto& object : section.GetObjects()) {
    if (object->IsDrawingObject()) continue;
    const PFObjectLayout& layout = objects_.emplace_back(*object);
    changesVariables_ |= layout.changesVariables || object->IsSubreportObject();
  }
}

void PFDrillDownLevel::Set(const RDAreaPair* pair, bool active) {
  level_ = pair && active ? LevelOf(*pair) : 0;
}

bool PFDrillDownLevel::Matches(const RDAreaPair& pair) const {
  // Level 2 matches pairs of levels 2 and 3. Without the test for 0, an inactive drill-down would
  // match level 1, as 0 + 1.
  return level_ && (LevelOf(pair) == level_ || LevelOf(pair) == level_ + 1);
}

}  // namespace vr
