/*
 * Makes random commands that insert, change, copy, move, colour or delete cross-tabs and change
 * cube grids, for reports over the shop's tables. Changes to a cross-tab go through a description:
 * it is read from the table, altered in memory and handed to one command. Two of the entry points
 * return a command that has not run, or null when there is nothing to do; changeCrossTab submits
 * its own. All choices draw from the caller's Chance, so one more draw anywhere shifts everything
 * that a seed decides afterwards.
 */
#include "cross_tab_designs.h"

#include "designer/experts/crosstab/cross_tab_entries.h"
#include "engine/grids/commands/format_cross_tab.h"
#include "engine/grids/commands/insert_cross_tab.h"
#include "engine/grids/group_names.h"
#include "engine/grids/object/cross_tab_object.h"
#include "olap/commands/grid_commands.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "random_charts.h"
#include "report/commands/formats/look_commands.h"
#include "report/commands/objects/clear_objects.h"
#include "report/commands/objects/guided_move.h"
#include "report/commands/objects/insert_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/document/report_tree.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/summary_kinds.h"
#include "report/formats/font_colour.h"
#include "support/test_report.h"

namespace vr {
namespace cross_tab_designs {

using Command = std::unique_ptr<QMCommand>;

// Fields to group by or to summarize, of several types, so each use has to cope with any of them.
// The length of the list takes part in the draw: a new entry changes what existing seeds choose.
constexpr const char* kFields[] = {"sales.name",  "sales.country", "sales.pieces", "sales.day",
                                   "sales.sent",  "sales.paid",    "sales.stock",  "sales.due",
                                   "sales.price", "people.born",   "@Letters",     "@Even"};

// Works on one document; main is the report whose cross-tabs, with those of its subreports, can be
// copied into it. Holds references to both and to the caller's Chance, so it must not outlive
// them.
class Person {
 public:
  Person(RDReportDocument& document, RDReportDocument& main, Chance& chance)
      : document_(document), main_(main), chance_(chance) {}

  // With a cross-tab present, one draw in nine inserts another. Numbers 5 to 8, and two thirds of
  // 4, fall through to a change of the chosen table, which makes that the most frequent result: 14
  // of 27.
  Command design() {
    const std::vector<RDCrossTabObject*> all = crossTabsOf(document_);
    const std::vector<RDReportObject*>& cubeGrids = definition().GetOlapGrids();
    if (!cubeGrids.empty() && chance_.oneIn(3))
      return changeCubeGrid(static_cast<RDOlapGridObject&>(*cubeGrids[chance_.below(cubeGrids.size())]));
    const uint32_t what = chance_.below(9);
    // Must come before a table is chosen, because below(0) would divide by zero.
    if (all.empty() || what == 0) {
      VCrossTabDescription grid;
      for (const Axis axis : kAxes)
        if (!chance_.oneIn(4)) addGroup(grid, axis);
      addSummary(grid);
      changeGroup(grid);
      return std::make_unique<InsertCrossTabCommand>(document_, grid, anySection(), Rect{});
    }
    RDCrossTabObject& table = *all[chance_.below(all.size())];
    switch (what) {
      case 1: return copy();
      case 2:
        return std::make_unique<MoveResizeGuidedCommand>(
            document_, table, GuidedMoveRequest{.section = anySection(), .position = {0, 0}});
      case 3: return colour(table);
      case 4: {
        // Deletes in a third of the cases, so that tables last long enough to be changed.
        if (!chance_.oneIn(3)) break;
        RDReportObject* object = &table;
        return std::make_unique<ClearObjectsCommand>(document_, std::span(&object, 1));
      }
    }
    return change(table);
  }
  // Null if the document has no cross-tab.
  Command changeAny() {
    const std::vector<RDCrossTabObject*> all = crossTabsOf(document_);
    return all.empty() ? nullptr : change(*all[chance_.below(all.size())]);
  }
  // One to three changes gather in the same description and become a single command. A change that
  // finds nothing to work on leaves the description as it was.
  Command change(RDCrossTabObject& table) {
    VCrossTabDescription grid;
    table.GetDefinition().Describe(grid);
    for (uint32_t left = 1 + chance_.below(3); left; --left) change(grid);
    return std::make_unique<FormatCrossTabCommand>(document_, table, grid);
  }

 private:
  // Numbers 7 and 8 both go to changeGroup, which has many variants of its own.
  void change(VCrossTabDescription& grid) {
    const Axis axis = anyAxis();
    auto& groups = grid.groups[axis];
    switch (chance_.below(9)) {
      case 0: return addGroup(grid, axis);
      case 1:
        if (!groups.empty()) groups.erase(groups.begin() + chance_.below(groups.size()));
        return;
      case 2:  // to the other side, as a drag does
        if (groups.empty()) return;
        // The limit of three groups in addGroup does not apply here, so a side can grow beyond it
        // by moves.
        grid.groups[axis == Axis::Rows ? Axis::Columns : Axis::Rows].push_back(groups.back());
        return groups.pop_back();
      case 3: return addSummary(grid);
      case 4:
        // Never takes the last summary.
        if (grid.summaries.size() > 1) removeSummary(grid, chance_.below(grid.summaries.size()));
        return;
      case 5: return changeOptions(grid);
      case 6: return grid.groups.Transpose();
      default: return changeGroup(grid);
    }
  }
  // A side that already has three groups stays as it is, and no field is drawn.
  void addGroup(VCrossTabDescription& grid, Axis axis) {
    if (grid.groups[axis].size() < 3)
      grid.groups[axis].push_back(newCrossTabGroup(grid, field(chance_.any(kFields))));
  }
  void addSummary(VCrossTabDescription& grid) {
    RDFieldDefinition& summarized = field(chance_.any(kFields));
    VCrossTabSummarizedField summary = newCrossTabSummary(summarized);
    // Draws from the operations numbered below vrSTDPercentage. If the field does not allow the
    // one drawn, the summary keeps the operation it was made with.
    const auto operation = VRSummaryType(chance_.below(vrSTDPercentage));
    if (canSummarize(operation, summarized)) {
      summary.operation = operation;
      const SummaryArgument argument = summaryKindOf(operation).argument;
      if (argument == SummaryArgument::Parameter) summary.parameter = uint16_t(1 + chance_.below(3));
      if (argument == SummaryArgument::SecondField) summary.secondField.Set(&field("sales.pieces"));
    }
    // One more place than there are summaries: with two, 0 and 1 insert before one of them and 2
    // appends.
    insertSummary(grid, chance_.below(grid.summaries.size() + 1), summary);
  }
  void changeOptions(VCrossTabDescription& grid) {
    GridOptions& options = grid.options;
    // Values in braces are evaluated from left to right, so each draw goes to the same side with
    // every compiler.
    options.suppressEmpty = {chance_.oneIn(2), chance_.oneIn(2)};
    options.totalsFirst = {chance_.oneIn(3), chance_.oneIn(3)};
    options.repeatRowLabels = chance_.oneIn(2);
    options.keepColumnsTogether = chance_.oneIn(2);
    options.indentRowLabels = chance_.oneIn(3);
    grid.crossTab.hideGrandTotal = {chance_.oneIn(3), chance_.oneIn(3)};
  }
  // Does nothing if the drawn side has no groups. Several variants apply to some groups only and
  // then return without a change.
  void changeGroup(VCrossTabDescription& grid) {
    const Axis axis = anyAxis();
    if (grid.groups[axis].empty()) return;
    VCrossTabGroupDescription& group = grid.groups[axis][chance_.below(grid.groups[axis].size())];
    RDGroupOptions& options = group.options;
    const FieldType type = options.GetConditionField()->GetValueType();
    switch (chance_.below(8)) {
      case 0:
        // Every order but ascending becomes ascending, also a specified one.
        return options.SetSortDirection(options.GetSortDirection() == vrAscendingOrder ? vrDescendingOrder
                                                                                       : vrAscendingOrder);
      case 1:
        // Conditions 0 to 7 are tried for dates and times alone.
        if (IsMomentType(type)) options.SetCondition(int32_t(chance_.below(8)));
        return;
      case 2: return nameGroups(options);
      case 3: {
        // Groups in columns and groups in a specified order are left without a ranking.
        if (axis == Axis::Columns || options.GetSortDirection() == vrSpecifiedOrder) return;
        options.SetTopOrBottomN(uint16_t(chance_.below(4)), chance_.oneIn(2));
        if (!chance_.oneIn(3))
          options.SetSortDirection(chance_.oneIn(2) ? vrDescendingOrder : vrAscendingOrder);
        // An index into the summaries, which must not be empty here.
        options.rankingSummary = uint16_t(chance_.below(grid.summaries.size()));
        return;
      }
      case 4: return callOtherwise(options);
      case 5: options.groupFlags = {chance_.oneIn(2), false, chance_.oneIn(3), chance_.oneIn(3)}; return;
      // The old condition may have been one for dates, which need not suit the new field, so it
      // goes back to 0.
      case 6: options.SetConditionField(&field(chance_.any(kFields))); return options.SetCondition(0);
      case 7: group.alias = "Called " + std::to_string(chance_.below(1'000'000)); return;
    }
  }
  // Pieces above 8 are "Many" and those below 3 "Few". A sale of 5 fits neither and is treated by
  // the drawn mode for others. The group moves to sales.pieces first, whatever it was by before,
  // because both conditions test that field.
  void nameGroups(RDGroupOptions& options) {
    const RDValueRangeList groups{{{"Many", "{sales.pieces} > 8"}, {"Few", "{sales.pieces} < 3"}},
                                  OthersMode(chance_.below(3))};
    options.SetConditionField(&field("sales.pieces"));
    options.SetCondition(0);
    options.SetSortDirection(vrSpecifiedOrder);
    options.SetSpecifiedGroups(&groups);
    options.SetSpecifiedOthersName("Rest");
  }
  // A formula that calls equal records otherwise would name groups by whichever is read first.
  void callOtherwise(RDGroupOptions& options) {
    const RDFieldDefinition& field = *options.GetConditionField();
    // Has to be read before the name source is cleared below. A group that has a name loses it,
    // and one by a field that is not numeric gets none; so repeated calls on a numeric group
    // switch the formula on and off.
    const bool isNamed = options.groupNameSource || !field.IsNumeric();
    options.SetGroupNameFormula(nullptr);
    options.groupNameSource = 0;
    if (isNamed) return;
    RDFormulaFieldDefinition* name = nullptr;
    must(fields().AddFormulaField("GroupNameFormula", {FLFormulaKind::AnonymousTyped}, name));
    name->SetFormulaText("\"no. \" + ToText (" + field.GetFormulaReference() + ", 1)");
    options.SetGroupNameFormula(name);
    // Set together with the formula; the branch above likewise clears both.
    options.groupNameSource = RDGroupOptions::kNameFromFormula;
  }

  // Other generations, another slice, or a slice that becomes a row or column.
  Command changeCubeGrid(RDOlapGridObject& grid) {
    // A copy of all that the grid shows. The variants alter it and pass it on whole, and where a
    // variant finds nothing to alter, the command carries the choices as they were read.
    OlapGridChoice choice = ReadOlapGridChoices(grid);
    RDOlapSelectionList& side = choice.dimensions[anyAxis()];
    const uint32_t what = chance_.below(6);
    if (what == 0) return copy({&grid});
    if (what == 1)
      return std::make_unique<RDOlapGridFormatCommand>(document_, grid, choice, OlapGridSides::Swap);
    // Shows one or two generations of each dimension on the side: from 2, for example, to 2 or 3.
    // The list of members is emptied because the mode becomes AllMembers. "Measures" is left
    // alone.
    if (what == 2)
      for (const auto& selection : side)
        if (selection->dimension != "Measures") {
          selection->members.clear();
          selection->mode = RDOlapDimensionSelection::AllMembers;
          selection->firstGeneration = int16_t(1 + chance_.below(2));
          selection->lastGeneration = int16_t(selection->firstGeneration + chance_.below(2));
        }
    if (what == 3 && !choice.slices.empty()) {
      const auto slice = choice.slices.begin() + chance_.below(choice.slices.size());
      side.push_back(makeRef<RDOlapDimensionSelection>((*slice)->GetDimensionName()));
      side.back()->firstGeneration = side.back()->lastGeneration = 1;
      choice.heading.dimensions.clear();
      // Erased last, since the iterator is still needed above for the dimension's name.
      choice.slices.erase(slice);
    }
    if (what == 4)
      if (RDOlapGridQualifyDimCondition* const region = FindSlice(choice.slices, "Region")) {
        RDFieldDefinition* const country = &field("sales.country");
        // Switches between two states: a slice driven by a field gets an empty list, any other
        // gets the country.
        region->SetFields({&country, region->IsFieldDriven() ? size_t(0) : size_t(1)});
      }
    if (what == 5) choice.options.style.suppressEmpty = {chance_.oneIn(2), chance_.oneIn(2)};
    return std::make_unique<RDOlapGridFormatCommand>(document_, grid, choice);
  }

  // Collects the cross-tabs of the main report and its subreports, so a table can go from one
  // report into another.
  Command copy() {
    std::vector<RDReportObject*> all;
    forEachReport(main_, [&](RDReportDocument& each) {
      std::ranges::copy(crossTabsOf(each), std::back_inserter(all));
    });
    return copy(all);
  }
  // Takes the same way as copy and paste, through a data source. The list must not be empty, as
  // below(0) would divide by zero.
  Command copy(const std::vector<RDReportObject*>& all) {
    RDReportObject& table = *all[chance_.below(all.size())];
    auto data = std::make_shared<COleDataSource>();
    must(table.CopyToDataSource(*data, {}));
    return std::make_unique<InsertObjectsCommand>(document_, std::move(data), anySection(), Rect{});
  }
  Command colour(RDCrossTabObject& table) {
    const RDCrossTabDefinition& grid = table.GetDefinition();
    const RDGridCell& cell = *grid.GetCellAt(chance_.below(grid.GetCellCount()));
    // A cell without objects has nothing to colour, so design can return null even though there
    // are tables.
    if (!cell.GetObjectCount()) return nullptr;
    const RDReportObject& value = *cell.GetObjectAt(chance_.below(cell.GetObjectCount()));
    constexpr int32_t kColourAttribute = 1;
    const RDGridGroup* const named = grid.GetGroup(anyAxis(), 0);
    // Refers to the outermost group of the drawn side by name; a grid without groups there uses
    // GroupNumber instead.
    const std::string name =
        named ? "GridRowColumnValue (\"" + GetNameInFormulas(*named) + "\")" : "GroupNumber";
    // Both ToText conditions compare text with text, so they suit groups and values of any type.
    const std::string conditions[] = {"ToText (" + name + ") > \"3\"", "ToText (CurrentFieldValue) > \"3\"",
                                      "Sum ({sales.pieces}) > 90"};
    RDFormulaFieldDefinition* formula = nullptr;
    must(fields().AddFormulaField(std::string(kUnnamedFormula),
                                  {FLFormulaKind::Format, kColourAttribute, FormulaName::FontColor},
                                  formula));
    formula->SetFormulaText("if " + chance_.any(conditions) + " then Red else DefaultAttribute");
    // Begins with a copy of the present look, so that the command changes nothing but the colour's
    // formula.
    RDFontColour look = *value.GetFontColour();
    look.SetFormula(FontAttribute::Colour, formula);
    return std::make_unique<ChangeFontColourCommand>(document_, value, look);
  }

  // Stays within this one report; copy goes through the subreports itself. The pointers are
  // borrowed from the sections and hold until an object is removed.
  static std::vector<RDCrossTabObject*> crossTabsOf(RDReportDocument& report) {
    std::vector<RDCrossTabObject*> all;
    for (RDSection* section : report.GetReportDefinition()->GetSections())
      for (const auto& object : section->GetObjects())
        if (auto* one = dynamic_cast<RDCrossTabObject*>(object.get())) all.push_back(one);
    return all;
  }
  RDReportDefinition& definition() const { return *document_.GetReportDefinition(); }
  RDFieldManager& fields() const { return definition().GetFieldManager(); }
  RDFieldDefinition& field(std::string_view name) const { return fieldOfShop(definition(), name); }
  Axis anyAxis() { return chance_.oneIn(2) ? Axis::Rows : Axis::Columns; }
  RDSection& anySection() { return anySectionForTotals(definition(), chance_); }

  RDReportDocument &document_, &main_;
  Chance& chance_;
};

}  // namespace cross_tab_designs

// The caller has to submit the command, and to expect null.
std::unique_ptr<QMCommand> designCrossTab(RDReportDocument& document, RDReportDocument& main,
                                          Chance& chance) {
  return cross_tab_designs::Person(document, main, chance).design();
}

std::unique_ptr<QMCommand> formatCrossTab(RDReportDocument& document, Chance& chance) {
  // The document stands in for main too, as changeAny never copies a table.
  return cross_tab_designs::Person(document, document, chance).changeAny();
}

// The table must belong to the document. Unlike the two functions above, this one submits the
// change at once, and must checks the outcome.
void changeCrossTab(RDReportDocument& document, RDCrossTabObject& table, Chance& chance) {
  must(document.SubmitCommand(cross_tab_designs::Person(document, document, chance).change(table)));
}

}  // namespace vr
