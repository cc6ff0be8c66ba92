/*
 * Swaps the options of a section or of its area for others, and tells the report what that does to
 * visibility. The new options are kept as a snapshot when the command is made, the old ones at the
 * start of Do. Do and Undo both go through replace, with one snapshot or the other, so the notices
 * follow from comparing the flags before and after, whichever way the change goes.
 */
#include "report/commands/sections/section_options_command.h"

#include "report/bands/areas.h"
#include "report/commands/sections/section_layout.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {

ErrorCode keepOptions(RDReportDefinition& report, const RDSectionOptions& options, Snapshot& kept) {
  return kept.write(report, [&](QMArchive& archive) { return options.WriteArchive(archive); });
}

ErrorCode restoreOptions(RDReportDefinition& report, const Snapshot& kept, RDSectionOptions& options) {
  return kept.read(report, [&](QMArchive& archive) { return options.ReadArchive(archive, report); });
}

// The members must stay declared in their order: new_ has to exist before the initializer of
// notKept_ fills it. An error there cannot be returned from a constructor, so Check reports it.
SectionOptionsCommand::SectionOptionsCommand(RDReportDocument& report, const RDSection& section,
                                             const RDSectionOptions& options, Level level)
    : SectionCommand(report, textId::mergeSection, section),  // No menu shows the name: it is always a step.
      level_(level),
      placesFreely_(options->freeFormPlacement),
      notKept_(keepOptions(GetReportDefinition(), options, new_)),
      snap_(document) {}

ErrorCode SectionOptionsCommand::Do() {
  RDSection* section = nullptr;
  if (auto e = findSection(section)) return e;
  if (auto e = keepOptions(GetReportDefinition(), options(*section), old_)) return e;
  // Must be asked before replace overwrites the flag. Objects are snapped just where the section's
  // own placement goes from free to not free; a change at the area's level moves nothing.
  if (level_ == Level::Section && !placesFreely_ && section->GetDesignOptions()->freeFormPlacement)
    if (auto e = snap_.run(std::make_unique<SnapSectionToGuidelinesCommand>(GetDocument(), *section)))
      return e;
  const ErrorCode failure = replace(*section, new_);
  if (!failure) return 0;
  // The old options go back first, and then the snapping is given up, in reverse of the order in
  // which Do made the changes.
  return snap_.abandon(recoverFrom(failure, document, [&] { return replace(*section, old_); }));
}

ErrorCode SectionOptionsCommand::Undo() {
  RDSection* section = nullptr;
  if (auto e = findSection(section)) return e;
  if (auto e = snap_.undo()) return e;
  return replace(*section, old_);
}

RDSectionOptions& SectionOptionsCommand::options(RDSection& section) const {
  return level_ == Level::Section ? section.GetDesignOptions() : section.GetArea()->GetOptions();
}

ErrorCode SectionOptionsCommand::replace(RDSection& section, const Snapshot& kept) {
  RDReportDefinition& report = GetReportDefinition();
  RDSectionOptions& target = options(section);
  // The target is the live options, which the next step overwrites, so the old flags are copied
  // here.
  const bool suppressed = target->suppress, hidden = target->hideForDrillDown;
  if (auto e = restoreOptions(report, kept, target)) return e;

  const auto tellVisibility = [&](RDSection& changed) {
    SectionIndexNotice notice(changed, 1);  // 1, as with other changes of the visibility
    report.Changed(ChangeSectionVisibility, &notice);
  };
  if (suppressed != target->suppress) {
    if (level_ == Level::Section) tellVisibility(section);
    // Suppressing an area concerns all its sections: in an area of 3, listeners get 3 notices.
    for (int32_t i = 0; level_ == Level::Area && i < section.GetArea()->GetSections().GetSize(); ++i)
      tellVisibility(*section.GetArea()->GetSections()[i]);
  }
  if (level_ == Level::Area && hidden != target->hideForDrillDown) {
    AreaChangeNotice notice(*section.GetArea());
    report.Changed(ChangeAreaOptions, &notice);
  }
  return 0;
}

}  // namespace vr
