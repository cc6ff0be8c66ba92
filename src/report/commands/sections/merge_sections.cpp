/*
 * Joins a section with the next one in its area. The upper section grows by the height of the
 * lower one, gets copies of its guidelines and takes over its objects and the ends of lines and
 * boxes; then the emptied lower section is removed and kept. Whatever is changed is recorded
 * first, so a merge that fails halfway goes back through Undo as well. Undo brings the lower
 * section back before the objects, which need it, and restores the layout of the upper one last.
 */
#include "report/commands/sections/merge_sections.h"

#include "report/bands/areas.h"
#include "report/bands/design_limits.h"
#include "report/bands/rulers.h"
#include "report/commands/placement.h"
#include "report/commands/sections/drawing_end.h"
#include "report/commands/sections/section_options_command.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/objects/drawing_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// The distance down is the old height of the upper section: at a height of 300, a guideline at 40
// is copied to 340.
void copyGuidelines(const RDSection& from, RDSection& to, int32_t down) {
  for (int32_t i = 0; i < from.GetGuidelineCount(); ++i) {
    const auto& old = static_cast<const RDHorizontalGuideline&>(*from.GetGuideline(i));
    // It comes as it is, without making room for itself.
    RDHorizontalGuideline& added = to.AddGuideline(old.GetPosition() + down, false);
    added.fixedSpaceAbove = old.fixedSpaceAbove;
    added.fixedSpaceBelow = old.fixedSpaceBelow;
  }
}

void tellOptions(RDSection& section) {
  SectionIndexNotice notice(section, 1);  // It may be shown or suppressed now.
  section.GetReportDefinition()->Changed(ChangeSections, &notice);
}

}  // namespace

MergeSectionsCommand::MergeSectionsCommand(RDReportDocument& report, const RDSection& upper,
                                           SectionMerging how)
    : SectionCommand(report, textId::mergeSection, upper), how_(how), arrangement_(document) {}

ErrorCode MergeSectionsCommand::Do() {
  RDSection* upper = nullptr;
  if (auto e = findSection(upper)) return e;
  const QMOwnerArray<RDSection>& sections = upper->GetArea()->GetSections();
  const int32_t below = upper->GetIdentifier().index + 1;
  if (below >= sections.GetSize()) return QMSetError(error::notSupported);
  if (upper->GetHeight() + sections[below]->GetHeight() > kLongestDesignLength)
    return QMSetError(error::notSupported);  // What lies below that length would be moved up onto the rest.
  if (auto e = upperLayout_.keep(*upper)) return e;
  if (auto e = keepOptions(GetReportDefinition(), upper->GetDesignOptions(), upperOptions_)) return e;
  // When the command is done again after Undo, places from the first time would otherwise be put
  // back twice.
  places_.clear();
  lower_.reset();
  const ErrorCode failure = guarded([&] { return merge(*upper, *sections[below]); });
  return failure ? recoverFrom(failure, document, [&] { return Undo(); }) : 0;
}

ErrorCode MergeSectionsCommand::merge(RDSection& upper, RDSection& lower) {
  RDReportDefinition& report = GetReportDefinition();
  // Read before the section grows, as it is the distance by which all that comes from below moves
  // down.
  const int32_t height = upper.GetHeight();
  if (how_.takeLowerOptions) {
    Snapshot options;
    if (auto e = keepOptions(report, lower.GetDesignOptions(), options)) return e;
    if (auto e = restoreOptions(report, options, upper.GetDesignOptions())) return e;
    tellOptions(upper);
  }
  SetSectionHeight(report, upper, height + lower.GetHeight(), true);  // even if the contents need more
  copyGuidelines(lower, upper, height);

  // takeObject removes the first object from the lower section each time, which is what ends the
  // loop.
  while (!lower.GetObjects().IsEmpty())
    if (auto e = takeObject(*lower.GetObjects()[0], upper, lower, height)) return e;
  // What is left here starts in another section and only ends in the lower one. The loop ends
  // because takeObject gives each of these the upper section as its end.
  while (!lower.GetSpanningObjects().empty())
    if (auto e = takeObject(*lower.GetSpanningObjects()[0], upper, lower, height)) return e;

  // Goes into lower_ only after success, because Undo takes a filled lower_ to mean that the
  // section is gone and has to be made anew.
  KeptSection kept;
  if (auto e = kept.takeOut(lower)) return e;
  lower_ = std::move(kept);
  return how_.arrange ? arrangement_.run(std::make_unique<ObjectsStateCommand>(GetDocument(), upper)) : 0;
}

ErrorCode MergeSectionsCommand::takeObject(RDReportObject& object, RDSection& upper, const RDSection& lower,
                                           int32_t down) {
  ObjectPlace place;
  // Kept before the object changes, and stored at once, so that Undo can also return an object
  // whose move was not finished.
  if (auto e = place.keep(object, FindObjectSection(object))) return e;
  places_.push_back(std::move(place));

  RDSection& from = *object.GetSection();
  // Made while the object is still at its old place, but sent only when the move is complete.
  ObjectSectionNotice moved(object, 1, 0);  // flags and tag, as in MoveNotice
  if (&from == &lower) {
    // These guidelines belong to the section that is about to go.
    object.DetachHorizontalGuidelines();
    upper.AddObject(from.RemoveObject(object));
    object.SetTop(object.GetPosition().y + down);
  }
  // A box that lies wholly in the lower section passes through both blocks, so its top and its end
  // move down by the same distance.
  if (auto* drawing = dynamic_cast<RDDrawingObject*>(&object);
      drawing && drawing->GetEndSection() == &lower) {
    drawing->SetEndSection(&upper);
    drawing->endPoint.y += down;
  }
  followGuidelines(object);
  tellObjectPlaced(moved);
  return 0;
}

ErrorCode MergeSectionsCommand::Undo() {
  RDSection* upper = nullptr;
  if (auto e = findSection(upper)) return e;
  RDReportDefinition& report = GetReportDefinition();
  if (auto e = arrangement_.undo()) return e;
  if (lower_)
    if (auto e = lower_->putBack(report)) return e;
  // Backwards, because each object was added at the end. If the upper section had three objects
  // and took A and B, they are at 3 and 4: B is the last and leaves first, then A is the last. An
  // object that only ended in the lower section never changed its list and is found by its
  // location.
  for (auto place = places_.rbegin(); place != places_.rend(); ++place) {
    // Objects from the lower section were added behind the others.
    RDReportObject* object = place->location().section == sectionIndex_ + 1
                                 ? upper->GetObjects()[upper->GetObjects().GetSize() - 1]
                                 : GetObjectById(place->location());
    if (!object) return QMSetError(error::notSupported);
    if (auto e = place->moveBack(*object, {})) return e;
  }
  if (auto e = restoreOptions(report, upperOptions_, upper->GetDesignOptions())) return e;
  if (how_.takeLowerOptions) tellOptions(*upper);
  return upperLayout_.restore(*upper, 0);
}

}  // namespace vr
