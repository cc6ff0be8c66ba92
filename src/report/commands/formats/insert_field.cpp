/*
 * Puts an object for a field into a section, on request with a heading in a header section and
 * with its baseline on a guideline. The base class does the inserting and has the object built by
 * BuildObject, which first runs the guidelines and the heading as preparations_. These are thus
 * done before the object is in place, so Undo takes the object away first and then undoes them,
 * and Redo repeats them first. If the inserting fails, they are given up as well.
 */
#include "report/commands/formats/insert_field.h"

#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/bands/areas.h"
#include "report/bands/rulers.h"
#include "report/commands/formats/new_field_object.h"
#include "report/commands/objects/insert_text.h"
#include "report/commands/sections/guideline_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"
#include "report/text/line_width.h"
#include "text_ids.h"

namespace vr {
namespace {

// The page header's last section. A subreport has no pages of its own, so its headings stand in the report
// header. Answers null if the header has no section.
const RDSection* sectionForHeadings(const RDReportDefinition& report) {
  const RDAreaPair* pair =
      report.GetParentDefinition() ? report.GetReportAreaPair() : report.GetPageAreaPair();
  return pair ? pair->GetHeaderArea().GetLastSection() : nullptr;
}

bool hasGuidelineAt(const RDReportDefinition& report, int32_t position) {
  return report.GetRuler() && std::ranges::any_of(report.GetRuler()->GetGuidelines(), [&](auto& guideline) {
           return guideline->GetPosition() == position;
         });
}

}  // namespace

InsertFieldCommand::InsertFieldCommand(RDReportDocument& report, const RDFieldDefinition& field,
                                       const FieldInsertion& insertion)
    : InsertObjectCommand(report, textId::insertField, insertion.section, insertion.rect),
      font_(insertion.font),
      withHeading_(insertion.withHeading),
      onFirstGuideline_(insertion.onFirstGuideline),
      preparations_(document) {
  SeekFreePlace(insertion.sought);
  // The field is kept as a snapshot and found again by BuildObject, so the command holds no
  // pointer to it.
  QMThrowError(SnapshotField(GetReportDefinition(), field, field_));
}

ErrorCode InsertFieldCommand::Do() {
  const ErrorCode failure = InsertObjectCommand::Do();
  return failure ? preparations_.abandon(failure) : 0;
}

ErrorCode InsertFieldCommand::Undo() {
  if (auto e = InsertObjectCommand::Undo()) return e;
  return preparations_.undo();
}

ErrorCode InsertFieldCommand::Redo() {
  if (auto e = preparations_.redo()) return e;
  const ErrorCode failure = InsertObjectCommand::Redo();
  return failure ? preparations_.abandon(failure) : 0;
}

ErrorCode InsertFieldCommand::BuildObject(RDSection& section, Rect& rect,
                                          std::unique_ptr<RDReportObject>& object) {
  FieldReference field;
  if (auto e = RestoreField(GetReportDefinition(), field_, field)) return e;
  if (withHeading_)
    if (auto e = addHeading(*field.get(), rect)) return e;
  // Moves `rect` up or down but not sideways, so the heading, placed from its left and right
  // edges, still fits.
  if (onFirstGuideline_ && !section.GetSectionOptions()->freeFormPlacement)
    if (auto e = moveToGuideline(section, rect)) return e;
  return makeFieldObject(section, *field.get(), font_, object);
}

ErrorCode InsertFieldCommand::addHeading(const RDFieldDefinition& field, const Rect& rect) {
  const RDReportDefinition& report = GetReportDefinition();
  if (!hasGuidelineAt(report, rect.left))
    if (auto e = preparations_.run(std::make_unique<AddGuidelineCommand>(GetDocument(), rect.left))) return e;
  // Without a header section there is no heading and no failure; the guideline at the field's left
  // edge is made all the same.
  const RDSection* header = sectionForHeadings(report);
  if (!header) return 0;

  const LogicalFont* font = GetNewObjectFont(*report.GetFontManager(), NewObjectFontSlot::FieldHeading);
  const int32_t height = font ? font->GetMetrics().height : rect.height();
  // The heading stands at the bottom: 240 high in a header of 600 it begins at 360, and in one of
  // 200 at 0.
  const int32_t top = std::max(header->GetHeight() - height, 0);
  const std::string text = field.GetColumnHeading();
  const VRAlignment alignment = alignmentOfHeading(field.GetValueType());
  Rect place{rect.left, top, rect.right, top + height};
  if (font) {  // The heading of a short field may be longer than its values, and then needs more width.
    // A place from 100 to 700 for a text 900 wide lacks 300. Aligned at the left it becomes 100 to
    // 1000; aligned at the right it moves 100 to the left, as far as 0, and adds the other 200 at
    // the right: 0 to 900.
    const int32_t missing = std::max(widthOfLine(text, *font) - place.width(), 0);
    // A heading that is aligned at the right grows to the left, as far as the page goes.
    const int32_t before = alignment == vrRightAlign ? std::clamp(place.left, 0, missing) : 0;
    place.left -= before;
    place.right += missing - before;
  }
  return preparations_.run(
      std::make_unique<InsertTextObjectCommand>(GetDocument(), *header, place, text, alignment));
}

ErrorCode InsertFieldCommand::moveToGuideline(const RDSection& section, Rect& rect) {
  if (!section.GetFirstGuideline())
    if (auto e = preparations_.run(std::make_unique<SnapSectionToGuidelinesCommand>(GetDocument(), section)))
      return e;
  const RDGuideline* guideline = section.GetFirstGuideline();
  const LogicalFont* font = GetReportDefinition().GetFontManager()->GetFont(font_);
  // The baseline goes onto the guideline: with that at 500, an ascent of 180 and the top at 100,
  // the field moves down 220 to 320.
  if (guideline && font)
    rect = rect.moved({0, guideline->GetPosition() - font->GetMetrics().ascent - rect.top});
  return 0;
}

}  // namespace vr
