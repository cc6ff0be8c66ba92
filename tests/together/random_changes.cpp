/*
 * Changes a report at random, partly through the automation interface and partly through commands
 * submitted to its document. Each change is a function that gets the report and a Chance to draw
 * from; the ones that need a group do nothing without it. The table kChanges gives them names, and
 * changeRandomly() runs two different ones, the second on what the first has left.
 * removeRandomly() takes parts away instead. The changes count on a design with the tables sales
 * and people and with formulas such as Letters.
 */
#include "random_changes.h"

#include "automation/structure/specified_groups.h"
#include "chance.h"
#include "client/Area.h"
#include "client/Areas.h"
#include "client/CrossTabGroup.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/FieldDefinition.h"
#include "client/FieldDefinitions.h"
#include "client/FieldObject.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/GraphObject.h"
#include "client/GroupNameFieldDefinitions.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/ReportAlert.h"
#include "client/ReportAlerts.h"
#include "client/ReportObjects.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/SQLExpressionFieldDefinition.h"
#include "client/SQLExpressionFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SortField.h"
#include "client/SortFields.h"
#include "client/SubreportLinks.h"
#include "client/SubreportObject.h"
#include "client/SummaryFieldDefinition.h"
#include "cross_tab_designs.h"
#include "orders/report_parts.h"
#include "report/bands/areas.h"
#include "report/commands/groups/group_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/test_report.h"

namespace vr {
namespace random_changes {

using namespace client;

int groupsOf(const Report& report) {
  return report.GroupNameFields().Count();
}
// With two groups, below(3) gives 0, 1 or 2 for RF, GF1 or GF2. Without groups only the report
// footer is left.
Section footerOf(const Report& report, Chance& chance) {
  const uint32_t level = chance.below(size_t(groupsOf(report)) + 1);
  return report.Sections()[level ? "GF" + std::to_string(level) : "RF"];
}
// A group that is told to be one, but lacks the fields for it, is none: a file forgets what it was told.
bool isTree(const Area& header) {
  // Asking for the parent field fails where there is none, and failureOf() turns that into a text.
  // An empty text thus means a real tree.
  return header.EnableHierarchicalGroupSorting() && failureOf([&] { header.ParentIDField(); }).empty();
}

void selectFewer(const Report& report, Chance& chance) {
  constexpr const char* kConditions[] = {"{sales.pieces} <> 5", "{sales.id} > 11", "{sales.name} <> \"Bo\""};
  const std::string now = report.RecordSelectionFormula();
  // The brackets keep an "or" in the present formula together, so the new condition can only take
  // records away.
  report.setRecordSelectionFormula((now.empty() ? "" : "(" + now + ") and ") + chance.any(kConditions));
}
void turnSort(const Report& report, Chance&) {
  // Sorts count from 1, and the report must have at least one.
  const client::SortField first = report.RecordSortFields()[1];
  first.setSortDirection(first.SortDirection() == vrAscendingOrder ? vrDescendingOrder : vrAscendingOrder);
}
void turnGroup(const Report& report, Chance& chance) {
  if (!groupsOf(report)) return;
  const Area header = report.Areas()["GH" + std::to_string(1 + chance.below(size_t(groupsOf(report))))];
  const VRSortDirection now = header.SortDirection();
  // Another order, such as the specified one that nameGroups() sets, stays as it is.
  if (now == vrAscendingOrder || now == vrDescendingOrder)
    header.setSortDirection(now == vrAscendingOrder ? vrDescendingOrder : vrAscendingOrder);
}
// The periods of a selection end with it, so that later ones would need other records.
void printDayEarlier(const Report& report, Chance&) {
  report.setPrintDate(report.PrintDate() - 1);
}
void addGroup(const Report& report, Chance& chance) {
  // With two groups the place is 0, 1 or 2: outside, between or inside them.
  report.AddGroup(int16_t(chance.below(size_t(groupsOf(report)) + 1)),
                  report.Database().Tables()[2].Fields().GetItemByName("born"), vrGCAnyValue,
                  vrAscendingOrder);
}
// Formulas mean the outermost group of a field.
void repeatGroup(const Report& report, Chance& chance) {
  if (!groupsOf(report)) return;
  const Area header = report.Areas()["GH" + std::to_string(1 + chance.below(size_t(groupsOf(report))))];
  // Field and condition are those of the drawn group, so two levels now group alike. The new one
  // may stand outside or inside the old one.
  report.AddGroup(int16_t(chance.below(size_t(groupsOf(report)) + 1)), header.GroupConditionField(),
                  header.GroupCondition(), vrDescendingOrder);
}
void removeGroup(const Report& report, Chance& chance) {
  if (groupsOf(report)) report.DeleteGroup(int16_t(1 + chance.below(size_t(groupsOf(report)))));
}
void chooseGroups(const Report& report, Chance&) {
  if (!groupsOf(report)) return;
  const Area header = report.Areas()["GH1"];
  // The formula names the group by its field alone, so a group with another condition, such as a
  // period, is left out. A group selection made before is replaced.
  if (header.GroupCondition() == vrGCAnyValue)
    report.setGroupSelectionFormula("Sum ({sales.pieces}, " +
                                    header.GroupConditionField().as<FieldDefinition>().Name() + ") > 15");
}
void addTotal(const Report& report, Chance& chance) {
  constexpr VRSummaryType kTotals[] = {vrSTSum, vrSTMaximum, vrSTDistinctCount, vrSTDMedian};
  const Section footer = footerOf(report, chance);
  // The drawn footer may be suppressed, and the new total would then not show.
  footer.setSuppress(false);
  footer.AddSummaryFieldObject("{sales.pieces}", chance.any(kTotals), 8000, 0);
}
void addFormula(const Report& report, Chance& chance) {
  constexpr const char* kFormulas[] = {"{sales.pieces} * 2", "UpperCase ({sales.name})", "RecordNumber",
                                       "WhilePrintingRecords; NumberVar n := n + {sales.pieces}"};
  // The count grows with each formula added, so a second call gets another name.
  const std::string name = "More " + std::to_string(report.FormulaFields().Count());
  report.FormulaFields().Add(name, chance.any(kFormulas));
  band(report, "D", kLine).AddFieldObject("{@" + name + "}", 8000, 0);
}
void changeFormula(const Report& report, Chance&) {
  // The report must have this formula. One name can now give two values: Bo with id 3 gives 2 + 1
  // = 3, and with id 4 gives 2.
  report.FormulaFields().GetItemByName("Letters").setText("Length ({sales.name}) + {sales.id} mod 2");
}
// Does nothing when no formula has the name, so a change meant for some designs can be run on
// others.
void setFormulaIfThere(const Report& report, const char* name, const char* text) {
  for (const FormulaFieldDefinition& formula : report.FormulaFields())
    if (formula.FormulaFieldName() == name) formula.setText(text);
}
// A variable goes from one stage of the report to the next, and who changes one of its formulas changes what
// the others show. None counts records: those that a selection refuses are read only once.
void handOnVariable(const Report& report, Chance& chance) {
  // The second gives a text as its result instead of the number it sets. The third only declares
  // the variable, which then starts at 0.
  constexpr const char* kSets[] = {"BeforeReadingRecords; NumberVar handed := 7",
                                   "BeforeReadingRecords; NumberVar handed := 8; \"\"",
                                   "BeforeReadingRecords; NumberVar handed"};
  // With 7 set and 3 pieces, the first gives 21 and the second 8. The third adds the pieces to the
  // variable itself, so its result depends on the records printed before.
  constexpr const char* kUses[] = {"WhileReadingRecords; NumberVar handed; handed * {sales.pieces}",
                                   "EvaluateAfter ({@Sets}); NumberVar handed; handed + 1",
                                   "WhilePrintingRecords; NumberVar handed := handed + {sales.pieces}"};
  constexpr const char* kShows[] = {"WhilePrintingRecords; NumberVar handed; handed",
                                    "EvaluateAfter ({@Uses}); NumberVar handed; handed * 2"};
  bool isThere = false;
  for (const FormulaFieldDefinition& formula : report.FormulaFields())
    isThere |= formula.FormulaFieldName() == "Sets";
  // A later call changes Sets or Uses and leaves Shows alone, so what Shows prints can change only
  // through the variable.
  if (isThere) {
    if (chance.oneIn(2)) return setFormulaIfThere(report, "Sets", chance.any(kSets));
    return setFormulaIfThere(report, "Uses", chance.any(kUses));
  }
  // This order matters: a text of Uses may name Sets, and one of Shows may name Uses.
  report.FormulaFields().Add("Sets", chance.any(kSets));
  report.FormulaFields().Add("Uses", chance.any(kUses));
  report.FormulaFields().Add("Shows", chance.any(kShows));
  const Section details = band(report, "D", kLine);
  // Only Shows is placed for certain, so the report may also have to deal with formulas that no
  // section shows.
  if (chance.oneIn(2)) details.AddFieldObject("{@Sets}", 6000, 0);
  if (chance.oneIn(2)) details.AddFieldObject("{@Uses}", 7000, 0);
  details.AddFieldObject("{@Shows}", 8000, 0);
}
// A selection could then want records that were not read.
void compareLettersOtherwise(const Report& report, Chance&) {
  if (report.RecordSelectionFormula().empty())
    report.setCaseInsensitiveSQLData(!report.CaseInsensitiveSQLData());
}
void limitAlert(const Report& report, Chance& chance) {
  setFormulaIfThere(report, "Limit", chance.oneIn(2) ? "3" : "20");
}
// The field's size follows from the value, which has another type now.
void turnMomentIntoDate(const Report& report, Chance&) {
  setFormulaIfThere(report, "Moment", "{sales.day}");
}
void regroup(const Report& report, Chance& chance) {
  if (!groupsOf(report)) return;
  const Area header = report.Areas()["GH" + std::to_string(1 + chance.below(size_t(groupsOf(report))))];
  // Specified groups and a tree are set up for the field they have, so these groups keep it.
  if (header.SortDirection() == vrSpecifiedOrder || isTree(header)) return;
  header.setGroupConditionField(report.Database().Tables()[1].Fields().GetItemByName("name"));
}
void askOtherwise(const Report& report, Chance&) {
  for (const ParameterFieldDefinition& parameter : report.ParameterFields())
    if (parameter.ParameterFieldName() == "Most") parameter.SetCurrentValue(6);
}
void removeObject(const Report& report, Chance& chance) {
  // DeleteObject() is called on the section that holds the object, so both are kept as a pair.
  // There must be at least one object to draw from.
  std::vector<std::pair<Section, Object>> objects;
  for (const Section& section : report.Sections())
    for (const Object& object : section.ReportObjects()) objects.emplace_back(section, object);
  const auto& [section, object] = objects[chance.below(objects.size())];
  section.DeleteObject(object);
}
void addColumn(const Report& report, Chance& chance) {
  constexpr const char* kColumns[] = {"{sales.sent}", "{sales.paid}", "{sales.note}", "{people.born}"};
  band(report, "D", kLine).AddFieldObject(chance.any(kColumns), 8000, 0);
}
// A total that is shown: a server that groups needs others too.
void totalOtherwise(const Report& report, Chance& chance) {
  std::vector<SummaryFieldDefinition> totals;
  for (const Section& section : report.Sections())
    for (const Object& object : section.ReportObjects()) {
      // Field() is asked only of field objects. Other objects, and fields that are no summary,
      // give an empty definition and drop out below.
      const FieldObject shown = object.as<FieldObject>();
      const SummaryFieldDefinition total =
          shown ? shown.Field().as<SummaryFieldDefinition>() : SummaryFieldDefinition();
      if (total && total.SummaryType() != vrSTDPercentage) totals.push_back(total);
    }
  if (!totals.empty())
    totals[chance.below(totals.size())].setSummaryType(chance.oneIn(2) ? vrSTCount : vrSTDistinctCount);
}
void runOtherwise(const Report& report, Chance&) {
  for (const RunningTotalFieldDefinition& total : report.RunningTotalFields())
    total.setSummaryType(vrSTCount);
}
// Records of equal prices keep an order, by their id.
void sortFirst(const Report& report, Chance&) {
  const SortFields sorts = report.RecordSortFields();
  const auto columns = report.Database().Tables()[1].Fields();
  // A single sort gets the id behind it before price takes the first place, so a sort by name
  // becomes price, then id. With more sorts only the first changes, and the rest have to settle
  // equal prices.
  if (sorts.Count() == 1) sorts.Add(columns.GetItemByName("id"), vrAscendingOrder);
  sorts[1].setField(columns.GetItemByName("price"));
}
void hideSection(const Report& report, Chance& chance) {
  // Sections count from 1 over the whole report: with five of them, below(5) + 1 gives 1 to 5.
  const Section section = report.Sections()[1 + int32_t(chance.below(size_t(report.Sections().Count())))];
  section.setSuppress(!section.Suppress());
}
// The records of its subreports are then chosen by other values.
void linkOtherwise(const Report& report, Chance&) {
  for (const Section& section : report.Sections())
    for (const Object& object : section.ReportObjects()) {
      const SubreportObject shown = object.as<SubreportObject>();
      if (!shown) continue;
      // A subreport with links loses its first, and one without gets a link over pieces. Two calls
      // therefore need not bring back the old link.
      if (shown.Links().Count())
        shown.Links().Delete(1);
      else
        shown.Links().Add("{sales.pieces}", "{sales.pieces}");
    }
}
// A report without a cross-tab gets one.
CrossTabObject crossTabOf(const Report& report) {
  // The first cross-tab in the order of sections is taken, without a draw. A new one gets a
  // section of its own in the report footer, so it does not cover what is there.
  for (const Section& section : report.Sections())
    for (const Object& object : section.ReportObjects())
      if (const CrossTabObject shown = object.as<CrossTabObject>()) return shown;
  const Section section = report.Areas()["RF"].Sections().Add();
  section.setHeight(kLine);
  const CrossTabObject made = section.AddCrossTabObject(0, 0);
  made.RowGroups().Add("{sales.name}");
  made.SummaryFields().Add("{sales.pieces}");
  return made;
}
// As the designer does.
void designCrossTab(const Report& report, Chance& chance) {
  RDReportDocument& document = documentOf(report.get());
  // One to three rounds, each of which may get no command and then changes nothing. The qualified
  // name is needed, as this function hides the one of the same name in vr.
  for (uint32_t left = 1 + chance.below(3); left; --left)
    if (std::unique_ptr<QMCommand> command = vr::designCrossTab(document, document, chance))
      must(document.SubmitCommand(std::move(command)));
}
void regroupCrossTab(const Report& report, Chance& chance) {
  // own decides whether the designer's way is taken and then makes its draws; chance serves the
  // choices below.
  if (Chance own = chance.apart(); own.oneIn(2)) return designCrossTab(report, own);
  constexpr const char* kFields[] = {"{sales.country}", "{sales.pieces}", "{sales.day}", "{@Letters}",
                                     "{people.born}"};
  const CrossTabObject table = crossTabOf(report);
  const CrossTabGroups groups = chance.oneIn(2) ? table.RowGroups() : table.ColumnGroups();
  // The columns of a cross-tab made by crossTabOf() have no group yet, so there may be no first
  // one to change.
  if (!groups.Count())
    groups.Add(chance.any(kFields));
  else if (chance.oneIn(2))
    groups[1].setField(chance.any(kFields));
  else
    groups[1].setSortDirection(vrDescendingOrder);
}
void totalCrossTabOtherwise(const Report& report, Chance& chance) {
  constexpr VRSummaryType kTotals[] = {vrSTMaximum, vrSTCount, vrSTDistinctCount, vrSTDMedian};
  const ObjectSummaryFieldDefinitions totals = crossTabOf(report).SummaryFields();
  if (chance.oneIn(3)) totals.Add("{sales.price}");
  // A first total exists even in a new cross-tab, as crossTabOf() adds the pieces.
  totals[1].setSummaryType(chance.any(kTotals));
}
void showCrossTabOtherwise(const Report& report, Chance& chance) {
  // Each switch takes one draw and is set either way. Another entry here would shift the draws of
  // whatever changes follow with the same Chance.
  constexpr void (CrossTabObject::*kSwitches[])(bool) const = {
      &CrossTabObject::setEnableShowGrid,
      &CrossTabObject::setEnableShowCellMargins,
      &CrossTabObject::setEnableSuppressEmptyRows,
      &CrossTabObject::setEnableSuppressEmptyColumns,
      &CrossTabObject::setEnableKeepColumnsTogether,
      &CrossTabObject::setEnableSuppressRowGrandTotals,
      &CrossTabObject::setEnableSuppressColumnGrandTotals,
      &CrossTabObject::setEnableRepeatRowLabels,
  };
  const CrossTabObject table = crossTabOf(report);
  for (const auto put : kSwitches) (table.*put)(chance.oneIn(2));
}
// A report without a chart gets one.
GraphObject chartOf(const Report& report, Chance& chance) {
  // All charts are collected first, so that any of them can be drawn. A new chart takes no draw.
  std::vector<GraphObject> charts;
  for (const Section& section : report.Sections())
    for (const Object& object : section.ReportObjects())
      if (const GraphObject shown = object.as<GraphObject>()) charts.push_back(shown);
  if (!charts.empty()) return charts[chance.below(charts.size())];
  // The condition and the value give chartOtherwise() something to delete or to total otherwise.
  const GraphObject made = report.Areas()["RF"].Sections().Add().AddGraphObject(vrDetailGraph, 0, 0);
  made.ConditionFields().Add("{sales.name}");
  made.SummaryFields().Add("{sales.pieces}");
  return made;
}
// Each kind of chart refuses some of it.
void chartOtherwise(const Report& report, Chance& chance) {
  constexpr const char* kFields[] = {"{sales.country}", "{sales.day}", "{@Letters}", "{people.born}",
                                     "Sum ({sales.pieces})"};
  constexpr VRSummaryType kTotals[] = {vrSTMaximum, vrSTCount, vrSTDistinctCount, vrSTDMedian};
  const GraphObject chart = chartOf(report, chance);
  const FieldDefinitions conditions = chart.ConditionFields();
  const ObjectSummaryFieldDefinitions values = chart.SummaryFields();
  for (uint32_t left = 1 + chance.below(3); left; --left) {
    // All three are drawn before the try, even if the case needs only one, so neither the case nor
    // a refusal shifts later draws.
    const uint32_t what = chance.below(9);
    const char* const field = chance.any(kFields);
    const VRSummaryType total = chance.any(kTotals);
    // The failure is dropped, and the next round goes on with the chart as it is. Case 2 counts on
    // this when the report has no GH1.
    static_cast<void>(failureOf([&] {
      switch (what) {
        case 0: return conditions.Delete(conditions.Count());
        case 1: return conditions.Add(field);
        case 2: return conditions.Add(report.Areas()["GH1"].GroupConditionField());
        case 3: return values.Add(field);
        case 4: return values.Delete(1);
        case 5: return values[1].setSummaryType(total);
        case 6: return chart.setEnableForEachRecord(!chart.EnableForEachRecord());
        case 7: return chart.setTitle(field);
        case 8: return chart.setIsTitleByDefault(true);
      }
    }));
  }
}
void keepLargestGroups(const Report& report, Chance& chance) {
  if (!groupsOf(report)) return;
  const std::string level = std::to_string(1 + chance.below(size_t(groupsOf(report))));
  const Area header = report.Areas()["GH" + level];
  if (isTree(header)) return;
  // The sum has to be in the footer before the order is set, as the largest groups are found by a
  // summary of the group.
  band(report, ("GF" + level).c_str(), kLine).AddSummaryFieldObject("{sales.pieces}", vrSTSum, 6000, 0);
  header.setTopOrBottomNGroupSortOrder(vrTopNGroups);
  // One to three groups are kept, and the next draw decides whether the others are discarded.
  header.setNumberOfTopOrBottomNGroups(int16_t(1 + chance.below(3)));
  header.setDiscardOtherGroups(chance.oneIn(2));
}
// By columns of which some are empty, so that a condition says nothing of some records.
void nameGroups(const Report& report, Chance& chance) {
  if (!groupsOf(report)) return;
  const Area header = report.Areas()["GH" + std::to_string(1 + chance.below(size_t(groupsOf(report))))];
  if (isTree(header)) return;
  // A record with a stock of 5 meets Known, and one with a stock of 2 from Norway meets only Far.
  const RDValueRangeList groups{{{"Known", "{sales.stock} > 4"}, {"Far", "{sales.country} > \"M\""}}};
  header.setSortDirection(vrSpecifiedOrder);
  header.setSpecifiedGroups(Value(arrayOfGroups(&groups)));
}
void showGroupsOnly(const Report& report, Chance&) {
  report.Areas()["D"].setHideForDrillDown(true);
}
std::vector<RDGroupAreaPair*> groupPairsOf(const Report& report) {
  const RDReportDefinition& definition = *documentOf(report.get()).GetReportDefinition();
  std::vector<RDGroupAreaPair*> groups;
  // GetGroupAreaPair() gives null past the last group, which ends the loop. The pointers lead into
  // the definition, so they should be used before its groups change.
  for (uint16_t n = 0; RDGroupAreaPair* group = definition.GetGroupAreaPair(n); ++n) groups.push_back(group);
  return groups;
}
void reorderGroups(const Report& report, Chance&) {
  std::vector<RDGroupAreaPair*> groups = groupPairsOf(report);
  if (groups.size() < 2) return;
  // The outermost group becomes the innermost: A, B, C turns into B, C, A. A single group has no
  // other order.
  std::ranges::rotate(groups, groups.begin() + 1);
  RDReportDocument& document = documentOf(report.get());
  must(document.SubmitCommand(std::make_unique<ReorderGroupCommand>(document, groups)));
}
// By a formula, as the designer does.
void renameGroups(const Report& report, Chance& chance) {
  const std::vector<RDGroupAreaPair*> groups = groupPairsOf(report);
  if (groups.empty()) return;
  constexpr const char* kNames[] = {"\"from \" + {sales.name}", "ToText ({sales.pieces} mod 3, 0)"};
  RDReportDocument& document = documentOf(report.get());
  RDFormulaFieldDefinition* name = nullptr;
  must(document.GetReportDefinition()->GetFieldManager().AddFormulaField(
      "GroupNameFormula", {FLFormulaKind::AnonymousTyped}, name));
  // No group uses the new formula yet. The reference lasts until the function ends, and so until
  // the command has been submitted.
  const FieldReference kept(nullptr, name);
  name->SetFormulaText(chance.any(kNames));
  const RDGroupAreaPair& group = *groups[chance.below(groups.size())];
  // Starting from the present options keeps everything but the name.
  RDGroupOptions options = group.GetGroupOptions();
  options.SetGroupNameFormula(name);
  // The formula alone is not enough: the source tells the group to take its name from it.
  options.groupNameSource = RDGroupOptions::kNameFromFormula;
  must(document.SubmitCommand(
      std::make_unique<ChangeGroupCommand>(document, group, ChangeGroupCommand::Change{options})));
}
// The title is known before any record is read.
void groupByTitle(const Report& report, Chance& chance) {
  constexpr const char* kTitles[] = {"Anna and Bo", "zoe", "Li"};
  bool isThere = false;
  for (const FormulaFieldDefinition& formula : report.FormulaFields())
    isThere |= formula.FormulaFieldName() == "Titled";
  // The group is added once, as the outermost; later calls only change the title, which moves
  // names between its two values. With "Anna and Bo", InStr gives 1 for Anna and 0 for Li, so Anna
  // falls into the true group, which descending order puts first.
  if (!isThere)
    report.AddGroup(0, report.FormulaFields().Add("Titled", "InStr (ReportTitle, {sales.name}) > 0"),
                    vrGCAnyValue, vrDescendingOrder);
  report.setReportTitle(chance.any(kTitles));
}
void groupByOtherPeriod(const Report& report, Chance& chance) {
  constexpr VRGroupCondition kPeriods[] = {vrGCDaily, vrGCMonthly, vrGCQuarterly, vrGCAnnually};
  for (int group = 1; group <= groupsOf(report); ++group) {
    const Area header = report.Areas()["GH" + std::to_string(group)];
    // Groups by fields of other types are passed over. Each date group draws its own period, so
    // nested ones may differ.
    if (header.GroupConditionField().as<FieldDefinition>().ValueType() == vrDateField)
      header.setGroupCondition(chance.any(kPeriods));
  }
}
void runInOtherSteps(const Report& report, Chance& chance) {
  for (const RunningTotalFieldDefinition& total : report.RunningTotalFields()) {
    // One draw for each total, so it gets exactly one of four changes. The first leaves records of
    // bo out of the total; the others decide when it starts anew: with each name, not at all, or
    // where Letters is 2.
    const uint32_t how = chance.below(4);
    if (how == 0) total.setEvaluateConditionFormula("{sales.name} <> \"bo\"");
    if (how == 1) total.SetResetConditionField(report.Database().Tables()[1].Fields().GetItemByName("name"));
    if (how == 2) total.SetNoResetCondition();
    if (how == 3) total.setResetConditionFormula("{@Letters} = 2");
  }
}
void changeExpression(const Report& report, Chance&) {
  // The text is SQL and not a formula, so the column stands without braces.
  for (const SQLExpressionFieldDefinition& expression : report.SQLExpressionFields())
    expression.setText("sales.pieces * 3");
}
void alertOtherwise(const Report& report, Chance&) {
  for (const ReportAlert& alert : report.ReportAlerts()) alert.setConditionFormula("{sales.name} = \"ANNA\"");
}
// A server forms groups only without the one, and with the other.
void convertNulls(const Report& report, Chance&) {
  report.setConvertNullFieldToDefault(!report.ConvertNullFieldToDefault());
}
void useServerOtherwise(const Report& report, Chance&) {
  report.setUseIndexForSpeed(!report.UseIndexForSpeed());
}
void styleOtherwise(const Report& report, Chance& chance) {
  // below() stays under its limit, so + 1 lets the style named here be drawn too.
  report.setReportFormatStyle(VRReportFormatStyle(chance.below(vrRFMartoonTealBoxStyle + 1)));
}

// A seed picks by index, so adding, removing or moving an entry gives known seeds other changes.
constexpr struct {
  const char* name;
  void (*make)(const Report&, Chance&);
} kChanges[] = {{"select fewer", selectFewer},
                {"turn a sort", turnSort},
                {"turn a group", turnGroup},
                {"print a day earlier", printDayEarlier},
                {"add a group", addGroup},
                {"repeat a group", repeatGroup},
                {"remove a group", removeGroup},
                {"choose groups", chooseGroups},
                {"add a total", addTotal},
                {"add a formula", addFormula},
                {"change a formula", changeFormula},
                {"hand on a variable", handOnVariable},
                {"compare letters otherwise", compareLettersOtherwise},
                {"limit an alert", limitAlert},
                {"turn a moment into a date", turnMomentIntoDate},
                {"hide the details", showGroupsOnly},
                {"group by another field", regroup},
                {"ask otherwise", askOtherwise},
                {"remove an object", removeObject},
                {"add a column", addColumn},
                {"total otherwise", totalOtherwise},
                {"run otherwise", runOtherwise},
                {"sort by price", sortFirst},
                {"hide or show a section", hideSection},
                {"link subreports otherwise", linkOtherwise},
                {"regroup a cross-tab", regroupCrossTab},
                {"total a cross-tab otherwise", totalCrossTabOtherwise},
                {"show a cross-tab otherwise", showCrossTabOtherwise},
                {"keep the largest groups", keepLargestGroups},
                {"name groups", nameGroups},
                {"reorder groups", reorderGroups},
                {"rename groups", renameGroups},
                {"group by the title", groupByTitle},
                {"group by another period", groupByOtherPeriod},
                {"run in other steps", runInOtherSteps},
                {"change an expression", changeExpression},
                {"alert otherwise", alertOtherwise},
                {"convert nulls", convertNulls},
                {"use the server otherwise", useServerOtherwise},
                {"style otherwise", styleOtherwise}};

}  // namespace random_changes

// All draws come from one Chance in a fixed order, so a seed repeats its changes on an equal
// report. The text tells what was tried, as a change may have found nothing to do.
std::string changeRandomly(const client::Report& report, uint32_t seed) {
  using random_changes::kChanges;
  Chance chance(seed);
  // The step of 1 to 39 round the 40 entries can't lead back to first: from 38, a draw of 3 gives
  // 42 % 40 = 2.
  const uint32_t first = chance.below(std::size(kChanges)),
                 second = (first + 1 + chance.below(std::size(kChanges) - 1)) % std::size(kChanges);
  kChanges[first].make(report, chance);
  // It meets what the first has left: once the only group is removed, turning a group does
  // nothing.
  kChanges[second].make(report, chance);
  const std::string names = kChanges[first].name + std::string(", ") + kChanges[second].name;
  // Drawn after both changes, so the extra one for a chart does not alter them.
  if (!chance.oneIn(5)) return names;
  random_changes::chartOtherwise(report, chance);
  return names + ", chart otherwise";
}

// Draws 3 to 5 take objects, as do 0 and 1 when there is no group or sort to remove. Draw 2 clears
// the selection even if there is none. The text is empty if the report has no objects left.
std::string removeRandomly(const client::Report& report, Chance& chance) {
  using namespace random_changes;
  const uint32_t what = chance.below(6);
  if (what == 0 && groupsOf(report)) {
    removeGroup(report, chance);
    return "a group";
  }
  if (what == 1 && report.RecordSortFields().Count()) {
    report.RecordSortFields().Delete(1);
    return "a sort";
  }
  if (what == 2) {
    report.setRecordSelectionFormula("");
    return "the selection";
  }
  std::string names;
  for (uint32_t left = 1 + chance.below(6); left; --left) {
    // Collected anew in each round, so that an object already deleted is not drawn again.
    std::vector<std::pair<Section, Object>> objects;
    for (const Section& section : report.Sections())
      for (const Object& object : section.ReportObjects()) objects.emplace_back(section, object);
    if (objects.empty()) break;
    const auto& [section, object] = objects[chance.below(objects.size())];
    names += object.as<ReportObject>().Name() + " ";
    section.DeleteObject(object);
  }
  return names;
}

// For callers that want this one change with a Chance of their own. Without a group nothing
// happens.
void renameGroups(const client::Report& report, Chance& chance) {
  random_changes::renameGroups(report, chance);
}

}  // namespace vr
