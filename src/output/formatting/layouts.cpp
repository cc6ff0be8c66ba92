#include "output/formatting/layouts.h"

#include "output/formatting/formatted_section.h"
#include "report/objects/report_object.h"

namespace vr {

PFObjectLayout::PFObjectLayout(RDReportObject& of)
    : object(&of),
      hasConditionalFormulas(of.HasConditionalFormulas()),
      kindVaries(of.MayGrow() || of.IsCompoundObject()),
      mayGrow(of.MayGrow()),
      fullRect(of.GetFullRect()) {}

PFSectionLayout::PFSectionLayout(const RDSection& section) {
  for (auto& object : section.GetObjects()) {
    if (object->IsDrawingObject()) continue;
    if (object->IsSubreportObject()) subreports_.push_back(object.get());
    objects_.emplace_back(*object);
  }
}

void PFDrillDownLevel::Set(const RDAreaPair* pair, bool active) {
  level_ = pair && active ? LevelOf(*pair) : 0;
}

bool PFDrillDownLevel::Matches(const RDAreaPair& pair) const {
  return level_ && (LevelOf(pair) == level_ || LevelOf(pair) == level_ + 1);
}

}  // namespace vr
