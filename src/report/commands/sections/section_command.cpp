/*
 * Sets the height of a section and, if wanted, adjusts the guidelines below: a lower section loses
 * those beyond its new height, a higher one gets more. The height is set first and the guidelines
 * follow as a separate step, so Undo goes the other way round. Two helpers let other commands grow
 * a section among their own steps and take those steps back.
 */
#include "report/commands/sections/section_command.h"

#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/commands/sections/section_layout.h"
#include "report/definition/report_definition.h"
#include "report/objects/guideline.h"
#include "text_ids.h"

namespace vr {

// On failure the pointer is null, so callers must return the error before they use it.
ErrorCode SectionCommand::findSection(RDSection*& section) const {
  section = GetSection();
  return section ? 0 : QMSetError(error::notSupported);
}

SectionHeightCommand::SectionHeightCommand(RDReportDocument& report, const RDSection& section, int32_t height,
                                           Guidelines guidelines, uint16_t tag)
    : SectionCommand(report, textId::changeSectionHeight, section),
      height_(height),
      guidelines_(guidelines),
      tag_(tag),
      adjustment_(document) {}

ErrorCode SectionHeightCommand::Do() {
  RDSection* section = nullptr;
  if (auto e = findSection(section)) return e;
  RDReportDefinition& report = GetReportDefinition();
  // Read on each Do, as Undo needs the height from just before the latest change.
  oldHeight_ = section->GetHeight();
  SetSectionHeight(report, *section, height_, true, tag_);  // even if that is lower than the contents
  if (guidelines_ == Guidelines::Stay || height_ == oldHeight_) return 0;

  // New guidelines start from the lowest one present: with that at 480 and a height going from 500
  // to 900, they are added from 480 on, and without any guideline from 0.
  const RDGuideline* lowest = section->GetLastGuideline();
  std::unique_ptr<QMCommand> adjust;
  if (height_ < oldHeight_)
    adjust = std::make_unique<RemoveGuidelinesBelowCommand>(GetDocument(), *section, height_);
  else
    adjust = std::make_unique<AddGuidelinesBelowCommand>(GetDocument(), *section,
                                                         lowest ? lowest->GetPosition() : 0);
  const ErrorCode failure = adjustment_.run(std::move(adjust));
  // The guidelines could not follow, so the height is set back too and the command does not end
  // half done.
  if (failure) SetSectionHeight(report, *section, oldHeight_, true, tag_);
  return failure;
}

ErrorCode SectionHeightCommand::Undo() {
  RDSection* section = nullptr;
  if (auto e = findSection(section)) return e;
  if (auto e = adjustment_.undo()) return e;
  SetSectionHeight(GetReportDefinition(), *section, oldHeight_, true, tag_);
  return 0;
}

ErrorCode growSection(CommandSteps& steps, RDReportDocument& report, const RDSection& section,
                      std::optional<int32_t> height, ErrorCode failure, uint16_t tag) {
  // It only grows: no height, or 400 for a section of 500, counts as success and adds no step to
  // undo.
  if (!height || *height <= section.GetHeight()) return 0;
  const ErrorCode cause = steps.run(std::make_unique<SectionHeightCommand>(
      report, section, *height, SectionHeightCommand::Guidelines::Stay, tag));
  return withCause(failure, cause);
}

ErrorCode undoGrowing(CommandSteps& steps, const ObjectLocation& location) {
  // In a grid the steps are undone in the order in which they ran; elsewhere the latest goes
  // first.
  return steps.undo(location.isInGrid() ? CommandSteps::Order::FirstToLast
                                        : CommandSteps::Order::LastToFirst);
}

}  // namespace vr
