/*
 * Inserts, deletes and moves sections within the areas of a report. Sections that are taken out
 * for undo stay in a KeptSection until they are put back. Deleting and moving also have to deal
 * with lines and boxes that span sections: their ends are changed as steps in endMoves_ before the
 * section goes, and undone after it is back in its place.
 */
#include "report/commands/sections/section_order.h"

#include "report/bands/areas.h"
#include "report/commands/sections/drawing_end.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/objects/drawing_object.h"
#include "text_ids.h"

namespace vr {

InsertSectionCommand::InsertSectionCommand(RDReportDocument& report, const RDArea& area, int32_t position)
    : ReportCommand(report, textId::insertSection), area_(area), position_(position) {}

ErrorCode InsertSectionCommand::Do() {
  const RDArea* area = area_.find(GetReportDefinition());
  // The position may equal the number of sections, which appends: an area with 3 sections takes 0
  // to 3. The check also comes before the position is narrowed to 16 bits.
  if (!area || position_ < 0 || position_ > area->GetSections().GetSize() ||
      !bandRow(area->GetIdentifier().kind, area->GetIdentifier().header))
    return QMSetError(error::notSupported);
  GetReportDefinition().InsertSection(
      area->GetAreaPair()->CreateSection(area->GetIdentifier().header, uint16_t(position_)));
  return 0;
}

ErrorCode InsertSectionCommand::Undo() {
  const RDArea* area = area_.find(GetReportDefinition());
  if (!area || position_ >= area->GetSections().GetSize()) return QMSetError(error::notSupported);
  // The section goes into kept_ and is not deleted, so that Redo puts this same one back and makes
  // no new one.
  return kept_.takeOut(*area->GetSections()[position_], KeptSection::PageBreaks::Stay);
}

// ---- Delete

DeleteSectionCommand::DeleteSectionCommand(RDReportDocument& report, const RDSection& section)
    : SectionCommand(report, textId::deleteSection, section),
      canUndo_(section.CountSubreports() == 0),
      endMoves_(document) {}

ErrorCode DeleteSectionCommand::Do() {
  RDSection* section = nullptr;
  if (auto e = findSection(section)) return e;
  // The index counts through the whole report, so the section above may belong to another area.
  // For the first section there is none, and no end is moved.
  const RDSection* above = GetSectionAt(sectionIndex_ - 1);
  // The loop needs a copy: each drawing leaves the section's list when it gets another end.
  for (const RDDrawingObject* drawing : std::vector(section->GetSpanningObjects()))
    if (above && drawing->GetSection() != section)
      if (auto e = endMoves_.run(std::make_unique<DrawingEndCommand>(GetDocument(), *drawing, *above)))
        return e;
  // Nothing is kept for undo on this path, so the section is deleted at once.
  if (!canUndo_) {
    GetReportDefinition().RemoveSection(*section, /*deleteIt=*/true);
    return 0;
  }
  const ErrorCode failure = kept_.takeOut(*section);
  return failure ? endMoves_.abandon(failure) : 0;
}

ErrorCode DeleteSectionCommand::Undo() {
  // The section must be back before the ends of the drawings can return to it.
  if (auto e = kept_.putBack(GetReportDefinition())) return e;
  return endMoves_.undo();
}

// ---- Move

MoveSectionCommand::MoveSectionCommand(RDReportDocument& report, const RDSection& section, int32_t position)
    : SectionCommand(report, textId::moveSection, section), position_(position), endMoves_(document) {}

ErrorCode MoveSectionCommand::Do() {
  RDSection* section = nullptr;
  if (auto e = findSection(section)) return e;
  if (position_ < 0 || position_ >= section->GetArea()->GetSections().GetSize())
    return QMSetError(error::notSupported);
  oldPosition_ = section->GetIdentifier().index;
  // Turns a position in the area into an index in the report: the section with index 7 and
  // position 1, moved to position 3, gets 7 + 3 - 1 = 9. The drawings are cut while the old
  // indexes still hold.
  if (auto e = cutDrawings(*section, sectionIndex_ + position_ - oldPosition_)) return e;
  const ErrorCode failure = place(*section, position_);
  return failure ? endMoves_.abandon(failure) : 0;
}

ErrorCode MoveSectionCommand::Undo() {
  RDSection* section = nullptr;
  if (auto e = findSection(section)) return e;
  // Do left the new index in sectionIndex_, so the section is found where it now stands. It moves
  // back first, so that the old ends lie below their beginnings again.
  if (auto e = place(*section, oldPosition_)) return e;
  return endMoves_.undo();
}

ErrorCode MoveSectionCommand::cutDrawings(const RDSection& section, int32_t newIndex) {
  std::vector<const RDDrawingObject*> cut;
  // These drawings begin here, which matters when the section moves down. If it goes from index 4
  // to 6, the old section 6 becomes 5, so a drawing that ends there is cut; one that ends in 7
  // stays.
  for (auto& object : section.GetObjects())
    if (const auto* drawing = dynamic_cast<const RDDrawingObject*>(object.get());
        drawing && drawing->GetEndSection() != &section &&
        GetSectionIndex(drawing->GetEndSection()) <= newIndex)
      cut.push_back(drawing);
  // These end here, which matters when the section moves up. If it goes from 6 to 4, a drawing
  // that begins in 4 is cut, as that section becomes 5; one that begins in 3 stays.
  for (const RDDrawingObject* drawing : section.GetSpanningObjects())
    if (drawing->GetSection() != &section && GetSectionIndex(drawing->GetSection()) >= newIndex)
      cut.push_back(drawing);
  for (const RDDrawingObject* drawing : cut)
    if (auto e = endMoves_.run(
            std::make_unique<DrawingEndCommand>(GetDocument(), *drawing, *drawing->GetSection())))
      return e;
  return 0;
}

ErrorCode MoveSectionCommand::place(RDSection& section, int32_t position) {
  RDReportDefinition& report = GetReportDefinition();
  RDArea& area = *section.GetArea();
  SharedBreaks breaks;
  if (auto e = breaks.keep(section)) return e;
  std::unique_ptr<RDSection> taken = report.RemoveSection(section, false);  // It is not deleted.
  const ErrorCode failure = breaks.restore(area);
  // This happens even if the breaks could not be restored, because taken owns the section and
  // would otherwise delete it. The position counts without the section: A, B, C with A moved to 2
  // gives B, C, A.
  area.InsertSection(std::move(taken), uint16_t(position));
  report.BuildSectionList();
  report.Changed(ChangeSections);
  // Needs the rebuilt list. Without the new index, the next Do or Undo would find another section.
  sectionIndex_ = GetSectionIndex(&section);
  return failure;
}

}  // namespace vr
