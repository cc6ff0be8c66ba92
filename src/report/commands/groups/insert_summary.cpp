/*
 * Puts a summary field into the first section of a group's footer, or of the report's. The
 * constructors copy the field, the choice and the group options into snapshots, and Do looks them
 * up in the report when it runs. Do first settles the level, through findGroup if a group was
 * asked for, then finds the summary field and hands it to insert. Both helpers change the report
 * by running other commands through steps_, which Undo and Redo rely on.
 */
#include "report/commands/groups/insert_summary.h"

#include "report/bands/areas.h"
#include "report/commands/formats/insert_field.h"
#include "report/commands/groups/kept_options.h"
#include "report/commands/objects/move_resize.h"
#include "report/commands/sections/section_visibility.h"
#include "report/definition/report_definition.h"

namespace vr {

InsertSummaryCommand::InsertSummaryCommand(RDReportDocument& report, int32_t nameId,
                                           const NewSummary& summary, uint16_t level)
    : ReportCommand(report, nameId),
      choice_(GetReportDefinition(), summary.choice),
      font_(summary.font),
      rect_(summary.rect),
      moveExisting_(summary.moveExisting),
      level_(level),
      steps_(document) {
  // The caller's field is only referred to, so a snapshot is taken here. A constructor has no
  // error code to answer, hence the throw.
  QMThrowError(SnapshotField(GetReportDefinition(), summary.field, field_));
}

// Level 0 only fills the place until findGroup sets the real level in Do.
InsertSummaryCommand::InsertSummaryCommand(RDReportDocument& report, int32_t nameId,
                                           const NewSummary& summary, const NewGroup& group, bool ignoreOrder)
    : InsertSummaryCommand(report, nameId, summary, 0) {
  QMThrowError(keepGroupOptions(GetReportDefinition(), group.options, groupOptions_));
  newGroup_ = std::make_unique<InsertGroupCommand>(report, group);
  ignoreOrder_ = ignoreOrder;
}

ErrorCode InsertSummaryCommand::Do() {
  const RDReportDefinition& report = GetReportDefinition();
  if (newGroup_)
    if (auto e = findGroup()) return e;
  const auto insertThere = [&]() -> ErrorCode {
    RDAreaPair* pair = pairOfLevel(report, level_);
    if (!pair || pair->GetFooterArea().GetSections().IsEmpty()) return QMSetError(error::notSupported);
    FieldReference field, summary;
    if (auto e = RestoreField(report, field_, field)) return e;
    if (auto e = choice_.findSummary(*pair, *field, summary)) return e;
    return insert(*summary, *pair->GetFooterArea().GetSections()[0]);
  };
  const ErrorCode failure = guarded(insertThere);
  // findGroup may have inserted or changed a group by now, so a failure goes through
  // steps_.abandon instead of straight back.
  return failure ? steps_.abandon(failure) : 0;
}

ErrorCode InsertSummaryCommand::findGroup() {
  RDReportDefinition& report = GetReportDefinition();
  // Moved to a local, so that the command goes away on return if the report has the group already.
  std::unique_ptr<QMCommand> newGroup = std::move(newGroup_);
  std::unique_ptr<RDGroupOptions> options;
  if (auto e = readGroupOptions(report, groupOptions_, options)) return e;
  // The last argument of this and of IsSameGroupAs: the field alone does not make it the same group.
  const RDGroupAreaPair* group = report.FindGroupAreaPair(*options, ignoreOrder_, false);
  // Counted before the group is inserted. With two groups and no match the level is 3, which is
  // the new innermost group; after the insertion the same sum would give 4.
  level_ = uint16_t(group ? group->GetGroupNumber() : report.GetNumberOfGroups() + 1);
  if (!group) return steps_.run(std::move(newGroup));
  if (group->IsSameGroupAs(*options, false, false)) return 0;  // It is also sorted so.
  // Only the options change. The other settings are passed as the group has them now, or they
  // would fall back to the defaults of Change.
  return steps_.run(std::make_unique<ChangeGroupCommand>(
      GetDocument(), *group,
      ChangeGroupCommand::Change{*options, group->repeatGroupHeader, group->keepGroupTogether,
                                 group->groupIndent}));
}

ErrorCode InsertSummaryCommand::insert(const RDFieldDefinition& summary, const RDSection& footer) {
  if (const RDFieldObject* existing = footer.FindFieldObject(summary))
    return moveExisting_ ? steps_.run(std::make_unique<MoveResizeCommand>(
                               GetDocument(), *existing, MoveResizeRequest{.rect = rect_, .attach = false}))
                         : ErrorCode(0);
  // In a suppressed section the new summary would not be seen. Showing it is a step of its own, so
  // Undo reverts it too.
  if (footer.GetSectionOptions()->suppress)
    if (auto e = steps_.run(std::make_unique<ShowHideSectionCommand>(GetDocument(), footer))) return e;
  return steps_.run(std::make_unique<InsertFieldCommand>(
      GetDocument(), summary,
      FieldInsertion{.section = footer,
                     .rect = rect_,
                     .font = font_,
                     .onFirstGuideline = !moveExisting_,
                     .sought = moveExisting_ ? FreePlace::NotSought : FreePlace::Below}));
}

InsertSummaryGroupCommand::InsertSummaryGroupCommand(RDReportDocument& report, int32_t nameId,
                                                     const NewSummary& summary,
                                                     std::span<const uint16_t> levels)
    : QMStepwiseGroupCommand(report, nameId) {
  // Levels 0 and 2, for example, give a grand total and a summary for the second group, each from
  // its own command.
  for (uint16_t level : levels) Add(std::make_unique<InsertSummaryCommand>(report, nameId, summary, level));
}

}  // namespace vr
