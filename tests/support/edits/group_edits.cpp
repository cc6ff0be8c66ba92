/*
 * Builds randomly drawn commands that insert, delete, reorder, change and sort groups or insert
 * and change summaries. A builder reads the report as it stands when called, draws targets and
 * settings from the shared choices, and returns a command for the caller, or null where nothing
 * suitable exists or the draw decides against it. Group builders work on a fresh list of the
 * report's groups and guard those whose fields formulas name. The table at the end pairs each
 * builder with a label and is handed out as a span.
 */
#include "platform/base/enum_size.h"
#include "report/bands/areas.h"
#include "report/commands/fields/sort_records.h"
#include "report/commands/groups/change_summary.h"
#include "report/commands/groups/insert_summary.h"
#include "report/definition/sort_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_field.h"
#include "support/edits/edits.h"
#include "text_ids.h"

namespace vr {
namespace {

using GroupCommand = std::unique_ptr<QMCommand>;

// Asks for pairs by number until the report returns null, so the numbering must have no gaps. The
// result is a separate list that callers may reorder or shorten without touching the report.
std::vector<RDGroupAreaPair*> groupsOf(const EditedReport& report) {
  std::vector<RDGroupAreaPair*> groups;
  for (uint16_t n = 0; RDGroupAreaPair* group = report.definition().GetGroupAreaPair(n); ++n)
    groups.push_back(group);
  return groups;
}

RDFieldDefinition& anyShownField(const EditedReport& report, Choices& choices) {
  static constexpr const char* kColumns[] = {"Orders.Id", "Orders.Amount", "Customers.Name", "Orders.Date",
                                             "Orders.Shipped"};
  return report.anyValue(choices, kColumns);
}

// The second argument is drawn from 0 to 4 without regard to the field, so a field can meet a
// value meant for another type.
RDGroupOptions anyOptions(EditedReport& report, Choices& choices) {
  RDGroupOptions options(&anyShownField(report, choices), choices.between(0, 4),
                         choices.oneIn(2) ? vrDescendingOrder : vrAscendingOrder);
  // Without this draw the options keep the top or bottom setting that their constructor gave them.
  if (choices.oneIn(4)) options.SetTopOrBottomN(3, choices.oneIn(2));
  return options;
}

GroupCommand insertGroup(EditedReport& report, Choices& choices) {
  // Drawn in its own statement, ahead of the flags. The flags stand in a braced list, which is
  // evaluated left to right, so the same choices give the same group.
  const RDGroupOptions options = anyOptions(report, choices);
  return std::make_unique<InsertGroupCommand>(
      report.document(), NewGroup{options, choices.oneIn(2), choices.oneIn(2), choices.oneIn(2)});
}

// Without a group of that condition the formulas that name it are faulty, and then keep whatever fields they
// named last.
bool isNamedInFormulas(const RDGroupAreaPair& group) {
  const RDFieldDefinition* field = group.GetGroupOptions().GetConditionField();
  // A group without a condition field gets an empty name, which matches neither column, and counts
  // as not named.
  const std::string name = field ? field->GetFormulaName() : "";
  return name == "Customers.Country" || name == "Customers.Name";
}

// Compares field pointers only and ignores the order and the other options. With groups on
// Country, Country and Name, either Country group counts 2 and gives false, while Name counts 1
// and gives true.
bool isOnlyOneOfItsField(const EditedReport& report, const RDGroupAreaPair& group) {
  return std::ranges::count(
             groupsOf(report), group.GetGroupOptions().GetConditionField(),
             [](const RDGroupAreaPair* one) { return one->GetGroupOptions().GetConditionField(); }) == 1;
}

GroupCommand deleteGroup(EditedReport& report, Choices& choices) {
  const std::vector<RDGroupAreaPair*> groups = groupsOf(report);
  if (groups.empty() || !choices.oneIn(4)) return nullptr;  // It ends the history.
  const RDGroupAreaPair& group = *choices.from(groups);
  // Stricter than changeGroup: a named group stays even if another group has the same field.
  if (isNamedInFormulas(group)) return nullptr;
  return std::make_unique<DeleteGroupCommand>(report.document(), group);
}

GroupCommand reorderGroups(EditedReport& report, Choices& choices) {
  std::vector<RDGroupAreaPair*> groups = groupsOf(report);
  // An empty list must stop here, because the draw below needs a last index of at least 0 and
  // front() and back() need an element.
  if (groups.empty()) return nullptr;
  // Groups A, B, C rotated by 1 become B, C, A, and swapping the ends then gives A, C, B. A draw
  // of 0 without the swap leaves the order as it was, so a command that changes nothing is
  // possible too.
  std::rotate(groups.begin(), groups.begin() + choices.between(0, int32_t(groups.size()) - 1), groups.end());
  if (choices.oneIn(2)) std::swap(groups.front(), groups.back());
  if (choices.oneIn(10)) groups.pop_back();  // It refuses to leave one out.
  return std::make_unique<ReorderGroupCommand>(report.document(), groups);
}

GroupCommand changeGroup(EditedReport& report, Choices& choices) {
  const std::vector<RDGroupAreaPair*> groups = groupsOf(report);
  if (groups.empty()) return nullptr;
  const RDGroupAreaPair& group = *choices.from(groups);
  RDGroupOptions options = anyOptions(report, choices);
  // The last group on a field that formulas name must keep that field. Of two groups on
  // Customers.Country one may change, since the other still serves the formulas. The remaining
  // groups keep their field one time in three.
  if ((isNamedInFormulas(group) && isOnlyOneOfItsField(report, group)) || choices.oneIn(3)) {
    // Replaces the drawn options as a whole, so the field, condition and direction are the group's
    // own and only the top or bottom setting varies.
    options = group.GetGroupOptions();
    options.SetTopOrBottomN(uint16_t(choices.between(0, 3)), choices.oneIn(2));
  }
  return std::make_unique<ChangeGroupCommand>(
      report.document(), group,
      ChangeGroupCommand::Change{options, choices.oneIn(2), choices.oneIn(2), choices.between(0, 500)});
}

// Parameter, second field and percentage level are drawn without looking at the operation, so
// combinations that do not belong together reach the commands as well.
SummaryChoice anyChoice(const EditedReport& report, Choices& choices) {
  SummaryChoice choice{.operation = VRSummaryType(choices.between(0, int32_t(enumSize<VRSummaryType>()))),
                       .parameter = uint16_t(choices.between(0, 3)),
                       .acrossHierarchy = choices.oneIn(4)};
  if (!choices.oneIn(4)) choice.second = &report.field("Orders.Id");
  // Left unset two times in three. The level runs from 0 to 3 whether or not the report has that
  // many groups.
  if (choices.oneIn(3)) choice.percentageOf = uint16_t(choices.between(0, 3));
  return choice;
}

// One time in three the summary comes together with a new group. Otherwise it goes to one or two
// levels that are given by number.
GroupCommand insertSummary(EditedReport& report, Choices& choices) {
  const NewSummary summary{
      .field = choices.oneIn(3) ? anyShownField(report, choices) : report.field("Orders.Amount"),
      .choice = anyChoice(report, choices),
      .font = report.font()->GetKey(),
      .rect = report.anyRect(choices),
      .moveExisting = choices.oneIn(2)};
  if (choices.oneIn(3)) {
    const RDGroupOptions options = anyOptions(report, choices);
    return std::make_unique<InsertSummaryCommand>(report.document(), textId::insertSummaryCaption, summary,
                                                  NewGroup{options, false, false, choices.oneIn(2)},
                                                  choices.oneIn(2));
  }
  // The number is not checked against the groups there are: in a report with one group, a draw of
  // 4 names a level that does not exist.
  const auto any = [&] {
    return uint16_t(choices.between(0, 4));
  };
  // Both levels are drawn every time, though three times in four only the first is passed on. They
  // may be equal, as in 2 and 2.
  const uint16_t levels[] = {any(), any()};
  return std::make_unique<InsertSummaryGroupCommand>(report.document(), textId::insertSubtotalCaption,
                                                     summary,
                                                     std::span(levels).first(choices.oneIn(4) ? 2 : 1));
}

GroupCommand changeSummary(EditedReport& report, Choices& choices) {
  std::vector<RDReportObject*> objects = report.objectsAndCells();
  // Texts, lines and other objects without a field give null here, so that test must come before
  // the one for a summary.
  std::erase_if(objects, [&](const RDReportObject* object) {
    return !object->GetFieldDefinition() || !object->GetFieldDefinition()->IsSummaryField();
  });
  // Now and then the filter is dropped, and the command may get an object that shows no summary.
  // The emptiness test has to follow, since either list can be empty.
  if (choices.oneIn(10)) objects = report.objectsAndCells();
  if (objects.empty()) return nullptr;
  return std::make_unique<ChangeSummaryCommand>(report.document(), *choices.from(objects),
                                                anyChoice(report, choices));
}

GroupCommand sortGroups(EditedReport& report, Choices& choices) {
  // Owns the sort fields that the pointers in sorts refer to. Each lies in its own allocation, so
  // the pointers stay valid while this vector grows, and it must live until the command has been
  // made.
  std::vector<std::unique_ptr<RDSortField>> keys;
  std::vector<const RDSortField*> sorts;
  // The cast relies on GetFields returning summary fields alone for this kind. Group number 0 is
  // passed over, as are fields that are neither used nor held.
  for (RDFieldDefinition* field : report.fields().GetFields(FieldKind::Summary))
    if (static_cast<RDSummaryFieldDefinition*>(field)->GetGroupNumber() > 0 && field->IsUsedOrHeld() &&
        choices.oneIn(2))
      sorts.push_back(keys.emplace_back(std::make_unique<RDSortField>(field, vrDescendingOrder)).get());
  // The list may be empty, if no summary qualifies or none is drawn, and the command is made all
  // the same.
  return std::make_unique<SortGroupsCommand>(report.document(), sorts);
}

constexpr EditRow kRows[] = {
    {"insert a summary", insertSummary}, {"change a summary", changeSummary}, {"insert a group", insertGroup},
    {"delete a group", deleteGroup},     {"reorder groups", reorderGroups},   {"change a group", changeGroup},
    {"sort groups", sortGroups},
};

}  // namespace

// The span views a constant array with static lifetime, so callers may keep it.
std::span<const EditRow> groupEdits() {
  return kRows;
}

}  // namespace vr
