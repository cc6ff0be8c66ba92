/*
 * Runs edits that move a section's guidelines, under one scheme for undo. Do finds the section,
 * keeps its layout in before_, then lets the subclass's change work on it; a failure there goes to
 * recoverFrom, together with a restore of that layout. Undo restores the same layout, so a
 * subclass supplies just the edit.
 */
#include "report/commands/sections/section_layout.h"

#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/commands/command_steps.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/objects/drawing_object.h"
#include "report/objects/guideline.h"

namespace vr {

ErrorCode SectionLayout::keep(RDSection& section) {
  height_ = section.GetHeight();
  // If Do runs again, the old places must go first: 3 objects would otherwise leave 6 places, and
  // restore would refuse the section.
  places_.clear();
  for (auto& object : section.GetObjects()) {
    const auto* drawing = dynamic_cast<const RDDrawingObject*>(object.get());
    places_.push_back({object->GetPosition(), object->GetSize(), drawing ? drawing->endPoint : Point{}});
  }
  return guidelines_.write(*section.GetReportDefinition(),
                           [&](QMArchive& archive) { return section.StoreGuidelines(archive); });
}

ErrorCode SectionLayout::restore(RDSection& section, uint16_t tag) const {
  RDReportDefinition& report = *section.GetReportDefinition();
  // This comes before the first change, because the places are matched to the objects by their
  // order alone.
  if (std::ssize(places_) != section.GetObjects().GetSize()) return QMSetError(error::notSupported);
  for (int32_t i = 0; i < std::ssize(places_); ++i) {
    RDReportObject& object = *section.GetObjects()[i];
    object.SetPosition(places_[i].position);
    // Other objects get just their position back. The empty end that keep stored for them is not
    // read.
    if (!object.IsDrawingObject()) continue;
    object.SetSize(places_[i].size);
    static_cast<RDDrawingObject&>(object).endPoint = places_[i].end;
  }
  if (auto e = guidelines_.read(report, [&](QMArchive& archive) { return section.LoadGuidelines(archive); }))
    return e;
  if (height_ != section.GetHeight()) {
    SetSectionHeight(report, section, height_, true, tag);  // even if the contents need more
  } else {
    GuidelineChangeNotice notice(tag);
    report.Changed(ChangeGuidelines, &notice);
  }
  return 0;
}

ErrorCode SectionLayoutCommand::Do() {
  RDSection* section = nullptr;
  if (auto e = findSection(section)) return e;
  // The copy must be complete before change touches the section, since recovery and Undo both
  // depend on it.
  if (auto e = before_.keep(*section)) return e;
  const ErrorCode failure = guarded([&] { return change(*section); });
  return failure ? recoverFrom(failure, document, [&] { return before_.restore(*section, tag_); }) : 0;
}

ErrorCode SectionLayoutCommand::Undo() {
  RDSection* section = nullptr;
  if (auto e = findSection(section)) return e;
  return before_.restore(*section, tag_);
}

ErrorCode ObjectsStateCommand::change(RDSection& section) {
  for (int32_t i = 0; i < section.GetGuidelineCount(); ++i) section.GetGuideline(i)->EnsureSpacing();
  // The height comes after the spacing, which can move guidelines and the objects on them.
  section.FitToContents(true);  // All guidelines stay.
  return 0;
}

ErrorCode SnapSectionToGuidelinesCommand::change(RDSection& section) {
  section.AttachObjectsToGuidelines({.fill = true, .refit = true});
  return 0;
}

ErrorCode RemoveGuidelinesBelowCommand::change(RDSection& section) {
  // Goes from the last guideline to the first, so that a deletion does not shift those still to be
  // visited. One exactly at the height stays: with a height_ of 500, a guideline at 500 is kept
  // and one at 501 goes.
  for (int32_t i = section.GetGuidelineCount(); i--;)
    if (RDGuideline* guideline = section.GetGuideline(i); guideline->GetPosition() > height_)
      section.DeleteGuideline(*guideline);
  return 0;
}

ErrorCode AddGuidelinesBelowCommand::change(RDSection& section) {
  section.FillWithGuidelines(start_, true);  // All guidelines then get the spacing that they need.
  return 0;
}

}  // namespace vr
