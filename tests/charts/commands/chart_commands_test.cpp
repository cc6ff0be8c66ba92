/*
 * Runs the commands that insert, move, edit and remove charts, and those that change the groups,
 * formulas and cross-tabs behind them, then checks the chart's place, data, style and titles,
 * largely across undo and redo. Commands are either submitted to the document, whose Undo and Redo
 * then apply to them, or kept as objects whose Do and Undo a test calls itself. Where a command
 * shows dialogs, their answers are scripted before it runs. Tests that remove or recreate a chart
 * look it up again in the report instead of relying on an earlier reference.
 */
#include "charts/commands/chart_commands.h"

#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/detail_value_grid.h"
#include "engine/grids/commands/format_cross_tab.h"
#include "platform/window/script.h"
#include "report/commands/fields/formula_commands.h"
#include "report/commands/fields/sql_expression_commands.h"
#include "report/commands/groups/change_summary.h"
#include "report/commands/groups/group_commands.h"
#include "report/commands/objects/clear_objects.h"
#include "report/commands/objects/guided_move.h"
#include "report/commands/objects/insert_commands.h"
#include "report/commands/sections/section_order.h"
#include "report/definition/verification.h"
#include "support/charted_report.h"
#include "support/cross_tab.h"

using namespace vr;

namespace {

// Gives the names in the order of the grid's conditions, outer group first, as in Country, City.
// The cast is to a reference, so a chart whose grid is not a standard one ends the test with
// std::bad_cast instead of an empty list.
std::vector<std::string> conditionsOf(const RDChartObject& chart) {
  std::vector<std::string> names;
  const auto& grid = dynamic_cast<const RDStandardValueGridDefinition&>(*chart.GetValueGridDefinition());
  for (size_t i = 0; i < grid.GetConditionCount(); ++i) names.push_back(grid.GetConditionField(i)->GetName());
  return names;
}

// Either option alone hides the section: suppress belongs to the section itself, hideForDrillDown
// to the area around it.
bool isShown(const RDSection& section) {
  return !section.GetSectionOptions()->suppress && !section.GetArea()->GetOptions()->hideForDrillDown;
}

}  // namespace

TEST_CASE("A section is shown while it has a chart") {
  ChartedReport report;
  RDSection& section = report.section(AreaKind::Group);
  // Both reasons for hiding are set beforehand, so adding the chart has to clear both, and undoing
  // that has to bring back at least one of them together with the chart's removal.
  section.GetDesignOptions().edit().suppress = true;
  section.GetArea()->GetOptions().edit().hideForDrillDown = true;
  report.addChart(section, report.style());
  CHECK(isShown(section));
  must(report.document().Undo());
  CHECK_FALSE(isShown(section));
  CHECK(report.charts().empty());
  must(report.document().Redo());
  CHECK(isShown(section));
  CHECK(report.charts().size() == 1);
}

TEST_CASE("A chart comes back though its group has no header") {
  ChartedReport report;
  must(report.document().SubmitCommand(
      std::make_unique<DeleteSectionCommand>(report.document(), report.section(AreaKind::Group))));
  report.addChart(report.section(AreaKind::Report), report.style());
  must(report.document().Undo());
  must(report.document().Redo());
  REQUIRE(report.charts().size() == 1);
  // Only the header section of Country was deleted, not the group, so the chart that redo brings
  // back must still find Country as its condition.
  CHECK(conditionsOf(*report.charts()[0]) == std::vector<std::string>{"Country"});
}

TEST_CASE("A chart that a page header does not take stays among the objects of its section") {
  ChartedReport report;
  RDSection &header = report.section(AreaKind::Report), &page = report.section(AreaKind::Page);
  const int32_t pageHeight = page.GetHeight();
  const RDChartObject& chart = report.addChart(header, report.style());
  // The second chart makes the order visible: if the first were taken out and appended again, its
  // index would be 1 instead of 0.
  report.addChart(header, report.style());
  const auto place = [&] {
    return header.IndexOfObject(&chart);
  };
  REQUIRE(place() == 0);
  const Point position = chart.GetPosition();
  must(report.document().SubmitCommand(std::make_unique<MoveResizeGuidedCommand>(
      report.document(), chart, GuidedMoveRequest{.section = page, .position = {50, 60}})));
  CHECK(place() == 0);
  // The page header is refused as a target, but the move still counts within the report header:
  // the wanted 50 is kept across, while the 60 down, which was meant for the page, becomes 0.
  CHECK(chart.GetPosition() == Point{50, 0});
  CHECK(page.GetHeight() == pageHeight);
  must(report.document().Undo());
  CHECK(place() == 0);
  CHECK(chart.GetPosition() == position);
}

TEST_CASE("A chart that a page footer does not take has room in the report's, until undo") {
  ChartedReport report;
  RDSection &footer = report.section(AreaKind::Report, false), &page = report.section(AreaKind::Page, false);
  // Lower than the chart, so the footer has to grow to take it, and undo has to give back exactly
  // these 500.
  footer.SetHeight(500);
  const int32_t pageHeight = page.GetHeight();
  const RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  must(report.document().SubmitCommand(std::make_unique<MoveResizeGuidedCommand>(
      report.document(), chart, GuidedMoveRequest{.section = page, .position = {50, 60}})));
  CHECK(chart.GetSection() == &footer);
  CHECK(footer.GetHeight() >= chart.GetHeight());
  CHECK(page.GetHeight() == pageHeight);
  must(report.document().Undo());
  CHECK(footer.GetHeight() == 500);
}

TEST_CASE("A chart that is pasted into a page footer stands in the report's") {
  ChartedReport report;
  RDSection &footer = report.section(AreaKind::Report, false), &page = report.section(AreaKind::Page, false);
  const int32_t pageHeight = page.GetHeight();
  auto copied = std::make_shared<COleDataSource>();
  must(report.addChart(report.section(AreaKind::Report), report.style()).CopyToDataSource(*copied, {}));
  must(report.document().SubmitCommand(
      std::make_unique<InsertObjectsCommand>(report.document(), copied, page, Rect{50, 60, 3050, 2060})));
  REQUIRE(report.charts().size() == 2);
  CHECK(report.charts()[1]->GetSection() == &footer);
  // The size of 3000 by 2000 is kept and only the top changes, from 60 to 0, because the vertical
  // position was meant for the page footer and not for the report's.
  CHECK(report.charts()[1]->GetContentRect() == Rect{50, 0, 3050, 2000});
  CHECK(page.GetHeight() == pageHeight);
}

TEST_CASE("Who pastes a chart into another report hears why that is refused, whatever the chart shows") {
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  RDCrossTabObject& crossTab = addCrossTab(report.section(AreaKind::Report, false),
                                           {.rows = {"O.Country"}, .summaries = {"O.Amount"}});
  // Both rounds use the same chart: the first copies it with its group data, the second after it
  // has been given the cross-tab's data, and the refusal must be the same.
  for (const bool showsCrossTab : {false, true}) {
    CAPTURE(showsCrossTab);
    if (showsCrossTab)
      chart.GetDefinition()->SetValueGridDefinition(std::make_unique<RDCrossTabValueGridDefinition>(
          report.definition(), crossTab, 0, GridLayout::Rows, false));
    const auto copied = std::make_shared<COleDataSource>();
    must(chart.CopyToClipboard(*copied, {}));
    KeptReport other;
    // The answer has to be scripted before the command runs, because the message appears while it
    // is being submitted. The refusal then reaches the caller as userCancelled.
    DialogScript::answer("can only be pasted into the report it was copied from", IDOK);
    CHECK(other.document().SubmitCommand(std::make_unique<InsertObjectsCommand>(
              other.document(), copied, other.details(), Rect{0, 0, 3000, 2000})) == error::userCancelled);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("The chart expert changes data, look and place at once") {
  ChartedReport report;
  RDSection &header = report.section(AreaKind::Report), &footer = report.section(AreaKind::Report, false);
  footer.SetHeight(500);
  const Ref<RDChartStyle> bars = report.style(), lines = report.style({ChartType::Line, ChartSubtype::Lines});
  RDChartObject* chart = &report.addChart(header, bars);
  must(report.document().SubmitCommand(
      std::make_unique<ChartExpertCommand>(report.document(), *chart, report.amounts(2), lines, footer)));
  const auto check = [&](bool changed) {
    REQUIRE(report.charts().size() == 1);
    // Fetched again for each check, so that the test does not depend on the same chart object
    // surviving undo and redo.
    chart = report.charts()[0];
    CHECK(chart->GetSection() == (changed ? &footer : &header));
    // The chart keeps its top at 200 and is 2000 high, so its bottom is at 2200 and the footer
    // grows from 500 to just that.
    CHECK(footer.GetHeight() == (changed ? 2200 : 500));
    // Pointers are compared: the chart has to use the very style object it was given, not an equal
    // copy.
    CHECK(chart->GetChartStyle() == (changed ? lines : bars).get());
    CHECK(conditionsOf(*chart) ==
          (changed ? std::vector<std::string>{"Country", "City"} : std::vector<std::string>{"Country"}));
    CHECK(chart->GetChartStyle()->settings.title(ChartText::Title).text ==
          (changed ? "Sum of Amount / Country & City" : "Sum of Amount / Country"));
  };
  // The first round checks the submitted command and the second the redone one. Each ends with a
  // redo, so after the loop the chart is in the footer with two conditions, which the last step
  // starts from.
  for (int round = 0; round < 2; ++round) {
    check(true);
    must(report.document().Undo());
    check(false);
    must(report.document().Redo());
  }
  // Within its section it stays where it is.
  must(report.document().SubmitCommand(std::make_unique<ChartExpertCommand>(
      report.document(), *report.charts()[0], report.amounts(1), bars, footer)));
  CHECK(report.charts()[0]->GetContentRect() == Rect{100, 200, 3100, 2200});
}

TEST_CASE("A chart gets back the very style that it had") {
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  // The addresses are collected in order of use: the first style, then the stacked and the percent
  // bars. Comparing them later shows whether undo puts back the same object or merely one with
  // equal settings.
  std::vector<RDChartStyle*> styles{chart.GetChartStyle()};
  for (ChartSubtype subtype : {ChartSubtype::StackedBars, ChartSubtype::PercentBars}) {
    must(report.document().SubmitCommand(std::make_unique<EditChartCommand>(
        report.document(), chart, report.style({ChartType::Bar, subtype}))));
    styles.push_back(chart.GetChartStyle());
  }
  // The body runs with i as 1 and then 0: the first undo leads back to the stacked bars, the
  // second to the original style. The redo afterwards leads to index 1 again.
  for (size_t i = 2; i-- > 0;) {
    must(report.document().Undo());
    CHECK(chart.GetChartStyle() == styles[i]);
  }
  must(report.document().Redo());
  CHECK(chart.GetChartStyle() == styles[1]);
}

TEST_CASE("Charts show a deleted group again when it comes back") {
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  chart.GetDefinition()->SetValueGridDefinition(report.amounts(2));
  // The command is run directly and not submitted, so it has to be undone through this object and
  // not through the document.
  DeleteGroupCommand command(report.document(), *report.definition().GetGroupAreaPair(0));
  must(command.Do());
  CHECK(conditionsOf(chart) == std::vector<std::string>{"City"});
  must(command.Undo());
  CHECK(conditionsOf(chart) == std::vector<std::string>{"Country", "City"});
}

TEST_CASE("Charts show the same groups again when an order of groups is undone") {
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Group), report.style());
  // The chart stands in the header of Country, the outer group, so what it can compare there is
  // the next group inwards, City.
  CHECK(conditionsOf(chart) == std::vector<std::string>{"City"});
  const auto group = [&](uint16_t n) {
    return report.definition().GetGroupAreaPair(n);
  };
  must(report.document().SubmitCommand(
      std::make_unique<ReorderGroupCommand>(report.document(), std::vector{group(1), group(0)})));
  CHECK(conditionsOf(chart).empty());  // The chart's group is the innermost now.
  must(report.document().Undo());
  CHECK(conditionsOf(chart) == std::vector<std::string>{"City"});
}

TEST_CASE("A chart shows its cross-tab again when that comes back") {
  for (const bool wholeSection : {false, true}) {
    CAPTURE(wholeSection);
    ChartedReport report;
    RDSection& section = report.section(AreaKind::Report, false);
    RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
    RDCrossTabObject& crossTab =
        addCrossTab(section, {.rows = {"O.Country"}, .columns = {"O.City"}, .summaries = {"O.Amount"}});
    chart.GetDefinition()->SetValueGridDefinition(std::make_unique<RDCrossTabValueGridDefinition>(
        report.definition(), crossTab, 0, GridLayout::Rows, true));
    CHECK(chart.GetShownGrid() == &crossTab);
    std::unique_ptr<QMCommand> command;
    // The cross-tab can go alone or along with its whole section, and the chart has to lose and
    // regain its link in both cases.
    if (wholeSection)
      command = std::make_unique<DeleteSectionCommand>(report.document(), section);
    else
      command = std::make_unique<ClearObjectCommand>(report.document(), crossTab);
    must(report.document().SubmitCommand(std::move(command)));
    CHECK_FALSE(chart.GetShownGrid());
    must(report.document().Undo());
    // The cross-tab is looked up in the section again, because what undo brings back need not be
    // the object that was deleted; the earlier references are not used after the deletion for the
    // same reason.
    CHECK(chart.GetShownGrid() == report.section(AreaKind::Report, false).GetObjects()[0]);
  }
}

TEST_CASE("A chart shows the same summary again when its cross-tab gets that back") {
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  RDCrossTabObject& crossTab = addCrossTab(
      report.section(AreaKind::Report, false),
      {.rows = {"O.Country"}, .columns = {"O.City"}, .summaries = {"O.Amount", {"O.Amount", vrSTMaximum}}});
  // Index 1 is the maximum, the second of the two summaries, so removing it takes away just what
  // the chart shows.
  chart.GetDefinition()->SetValueGridDefinition(std::make_unique<RDCrossTabValueGridDefinition>(
      report.definition(), crossTab, 1, GridLayout::Rows, true));
  const auto shown = [&] {
    return dynamic_cast<const RDCrossTabValueGridDefinition&>(*chart.GetValueGridDefinition())
        .GetSummaryIndex();
  };
  VCrossTabDescription description;
  crossTab.GetDefinition().Describe(description);
  // Applies the description as it stands at the moment of the call. The description keeps its
  // edits when the document is undone, so later calls build on earlier changes.
  const auto format = [&] {
    must(report.document().SubmitCommand(
        std::make_unique<FormatCrossTabCommand>(report.document(), crossTab, description)));
  };
  // Without the maximum the chart falls back to the summary at index 0, and undo must return it to
  // index 1 and not leave it on the sum.
  description.summaries.pop_back();
  format();
  CHECK(shown() == 0);
  must(report.document().Undo());
  CHECK(shown() == 1);

  // The description still lacks the maximum, so the chart is on the sum at index 0 again. The
  // change of margins is then made and undone, which must not bring the maximum back into play.
  // Putting a count in front moves the sum from 0 to 1, and the chart has to follow it there.
  format();
  description.showCellMargins = !description.showCellMargins;
  format();
  must(report.document().Undo());
  description.summaries.insert(description.summaries.begin(), {&report.field("O.Amount"), vrSTCount});
  format();
  CHECK(shown() == 1);
}

TEST_CASE("A chart shows what the user makes of its summary in the cross-tab") {
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  RDCrossTabObject& crossTab =
      addCrossTab(report.section(AreaKind::Report, false),
                  {.rows = {"O.Country"}, .summaries = {"O.Amount", {"O.Amount", vrSTMaximum}}});
  chart.GetDefinition()->SetValueGridDefinition(std::make_unique<RDCrossTabValueGridDefinition>(
      report.definition(), crossTab, 1, GridLayout::Rows, false));
  const auto title = [&] {
    return chart.GetChartStyle()->settings.title(ChartText::Title).text;
  };
  // Object 1 of the cell belongs to the maximum, the summary at index 1 that the chart shows. The
  // command names only that field and not the chart, so the title has to change through the link
  // between the two.
  must(report.document().SubmitCommand(std::make_unique<ChangeSummaryCommand>(
      report.document(), *crossTab.GetDefinition().GetCellAt(0)->GetObjectAt(1),
      SummaryChoice{.operation = vrSTMinimum})));
  CHECK(title() == "Min of Amount / Country");
  must(report.document().Undo());
  CHECK(title() == "Max of Amount / Country");
}

TEST_CASE("A chart that is older than its cross-tab's summaries stays with the first one") {
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  // The cross-tab has no summaries yet, so the chart's index 0 refers to nothing until the first
  // format command adds some.
  RDCrossTabObject& crossTab = addCrossTab(report.section(AreaKind::Report, false), {.rows = {"O.Country"}});
  chart.GetDefinition()->SetValueGridDefinition(std::make_unique<RDCrossTabValueGridDefinition>(
      report.definition(), crossTab, 0, GridLayout::Rows, false));
  VCrossTabDescription description;
  crossTab.GetDefinition().Describe(description);
  const VCrossTabSummarizedField sum(&report.field("O.Amount"), vrSTSum),
      most(&report.field("O.Amount"), vrSTMaximum);
  // The first round adds sum and maximum, which ties the chart to the sum at index 0. The second
  // swaps them, so the chart has to follow the sum to index 1, and undoing the swap takes it back
  // to 0.
  for (const auto& summaries : {std::vector{sum, most}, std::vector{most, sum}}) {
    description.summaries = summaries;
    must(report.document().SubmitCommand(
        std::make_unique<FormatCrossTabCommand>(report.document(), crossTab, description)));
  }
  const auto shown = [&] {
    return dynamic_cast<const RDCrossTabValueGridDefinition&>(*chart.GetValueGridDefinition())
        .GetSummaryIndex();
  };
  CHECK(shown() == 1);
  must(report.document().Undo());
  CHECK(shown() == 0);
}

TEST_CASE("Titles that are made from the data follow changes of groups, names and cross-tabs") {
  ChartedReport report;
  const auto titleOf = [](const RDChartObject& chart, ChartText which = ChartText::Title) {
    return chart.GetChartStyle()->settings.title(which).text;
  };
  const RDChartObject& ofGroups = report.addChart(report.section(AreaKind::Report), report.style());
  const RDChartObject& inGroup = report.addChart(report.section(AreaKind::Group), report.style());
  CHECK(titleOf(ofGroups) == "Sum of Amount / Country");
  CHECK(titleOf(inGroup, ChartText::Subtitle) == "For @Country");
  RDGroupAreaPair& group = *report.definition().GetGroupAreaPair(0);
  // Kept as an object because its Undo is called again further down, to set the group back to
  // Country after other commands have changed it.
  ChangeGroupCommand change(report.document(), group, {.options = RDGroupOptions(&report.field("O.Amount"))});
  must(change.Do());
  CHECK(titleOf(ofGroups) == "Sum of Amount / Amount");
  // The subtitle names the group around the chart while that group is by a text. Amount is a
  // number, so the subtitle becomes empty, though the title still names the new group.
  CHECK(titleOf(inGroup, ChartText::Subtitle) == "");
  must(change.Undo());
  CHECK(titleOf(ofGroups) == "Sum of Amount / Country");
  CHECK(titleOf(inGroup, ChartText::Subtitle) == "For @Country");

  RDFormulaFieldDefinition& formula = report.addFormula("Area", "{O.Country}");
  must(ChangeGroupCommand(report.document(), group, {.options = RDGroupOptions(&formula)}).Do());
  // The group stays on the same formula and only the formula's text changes: with Country it gives
  // a text and the subtitle names the group, with Amount it gives a number and the subtitle has to
  // vanish.
  for (const auto& [text, subtitle] : {std::pair{"{O.Country}", "For @Area"}, {"{O.Amount}", ""}}) {
    must(report.definition().SetSelectionFormula(formula, text, FLSyntax::Vantrel));
    CHECK(titleOf(inGroup, ChartText::Subtitle) == subtitle);
  }
  // Ends the grouping by the formula; the command that set it was a temporary and can no longer be
  // undone itself.
  must(change.Undo());

  // The database does not tell the type of this expression, which is a text.
  must(report.document().SubmitCommand(std::make_unique<NewSQLExpressionCommand>(
      report.document(), "Place", "UPPER(City)", FaultyText::Kept)));
  must(ChangeGroupCommand(report.document(), group, {.options = RDGroupOptions(&report.field("%Place"))})
           .Do());
  CHECK(titleOf(inGroup, ChartText::Subtitle) == "For @Place");
  // The group itself is untouched here. Replacing the text expression by the number Amount is
  // enough to empty the subtitle, and undoing the edit must bring it back.
  must(report.document().SubmitCommand(
      std::make_unique<EditSQLExpressionCommand>(report.document(), "Place", "O.Amount")));
  CHECK(titleOf(inGroup, ChartText::Subtitle) == "");
  must(report.document().Undo());
  CHECK(titleOf(inGroup, ChartText::Subtitle) == "For @Place");
  must(change.Undo());

  must(report.document().SubmitCommand(
      std::make_unique<NewSQLExpressionCommand>(report.document(), "Value", "O.Amount")));
  auto details = std::make_unique<RDDetailValueGridDefinition>(report.definition());
  details->AddConditionOptions(RDGroupOptions(&report.field("O.Country")));
  details->AddSummaryField(report.summary(report.field("%Value")));
  RDChartObject& ofExpression = report.addChart(report.section(AreaKind::Report), report.style());
  ofExpression.GetDefinition()->SetValueGridDefinition(std::move(details));
  // The data was set directly on the definition and not by a command, so the titles are made from
  // it here to have the right starting point.
  ofExpression.UpdateStyleFromData();
  must(report.document().SubmitCommand(
      std::make_unique<EditSQLExpressionCommand>(report.document(), "Value", "O.Country")));
  // Value is now a text, which cannot be summed, so the summary turns into a count and the title
  // says so. Undo has to restore the sum as well as the name.
  CHECK(titleOf(ofExpression) == "Count of %Value / Country");
  must(report.document().Undo());
  CHECK(titleOf(ofExpression) == "Sum of %Value / Country");

  RDCrossTabObject& crossTab = addCrossTab(report.section(AreaKind::Report, false),
                                           {.rows = {"O.Country"}, .columns = {}, .summaries = {"O.Amount"}});
  RDChartObject& ofCrossTab = report.addChart(report.section(AreaKind::Report), report.style());
  ofCrossTab.GetDefinition()->SetValueGridDefinition(std::make_unique<RDCrossTabValueGridDefinition>(
      report.definition(), crossTab, 0, GridLayout::Rows, false));
  VCrossTabDescription description;
  crossTab.GetDefinition().Describe(description);
  // Only the cross-tab's row is regrouped, from Country to City; the chart takes its condition
  // from that row, and its title has to follow.
  description.groups.rows[0].options = RDGroupOptions(&report.field("O.City"));
  must(report.document().SubmitCommand(
      std::make_unique<FormatCrossTabCommand>(report.document(), crossTab, description)));
  CHECK(titleOf(ofCrossTab) == "Sum of Amount / City");
}

TEST_CASE("A chart of a cross-tab names the group of which both show the records") {
  ChartedReport report;
  RDCrossTabObject& crossTab =
      addCrossTab(report.section(AreaKind::Report, false), {{"O.City"}, {}, {"O.Amount"}});
  RDChartObject& chart = report.addChart(report.section(AreaKind::Group), report.style());
  chart.GetDefinition()->SetValueGridDefinition(std::make_unique<RDCrossTabValueGridDefinition>(
      report.definition(), crossTab, 0, GridLayout::Rows, false));
  must(chart.UpdateAfterChange());
  chart.UpdateStyleFromData();
  const auto subtitle = [&] {
    return chart.GetChartStyle()->settings.title(ChartText::Subtitle).text;
  };
  // In the report footer the cross-tab covers the records of the whole report while the chart
  // stands in the header of Country, so there is no group that holds for both.
  CHECK(subtitle() == "");
  must(report.document().SubmitCommand(std::make_unique<MoveResizeGuidedCommand>(
      report.document(), crossTab,
      GuidedMoveRequest{.section = report.section(AreaKind::Group, false),
                        .position = crossTab.GetPosition()})));
  // Now the cross-tab is in the footer of the same group, so both cover the records of one country
  // and the subtitle can name it.
  CHECK(subtitle() == "For @Country");
  must(report.document().Undo());
  CHECK(subtitle() == "");
}

TEST_CASE("Titles that are made from the data follow a column that is renamed in the database") {
  ChartedReport report;
  const RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  report.database().column("O.Country").name = "Land";
  report.database().column("O.Amount").name = "Total";
  const MappedColumns mapping = {{"Country", "Land"}, {"Amount", "Total"}};
  DialogScript::answer("has changed", IDOK);
  // This answer agrees to a change that cannot be undone, which is why the test ends without an
  // undo.
  DialogScript::answer("not possible to undo", IDYES);
  DialogScript::answer("The database is now up to date.", IDOK);
  must(VerifyDatabase(report.definition()));
  CHECK(DialogScript::failures() == "");
  CHECK(chart.GetChartStyle()->settings.title(ChartText::Title).text == "Sum of Total / Land");
}

TEST_CASE("A chart keeps its value when its group is deleted") {
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  // The reference is kept across the deletion, so the test relies on the chart changing its grid
  // in place and not replacing it.
  const auto& grid = dynamic_cast<const RDStandardValueGridDefinition&>(*chart.GetValueGridDefinition());
  DeleteGroupCommand command(report.document(), *report.definition().GetGroupAreaPair(0));
  must(command.Do());
  CHECK(conditionsOf(chart) == std::vector<std::string>{"City"});
  // The value could be lost along with the group, so it is checked for null before its number is
  // read. City has moved up to become the first group, hence number 1.
  REQUIRE(grid.GetSummaryField(0));
  CHECK(grid.GetSummaryField(0)->GetGroupNumber() == 1);
}

TEST_CASE("A chart that comes back still knows of which groups its percentages were first taken") {
  for (const bool cleared : {true, false}) {
    CAPTURE(cleared);
    ChartedReport report;
    RDSection &header = report.section(AreaKind::Report), &group = report.section(AreaKind::Group);
    report.addChart(group, report.style());
    // Goes through the report each time, because the chart is cleared and brought back in one of
    // the two rounds.
    const auto grid = [&]() -> RDStandardValueGridDefinition& {
      return dynamic_cast<RDStandardValueGridDefinition&>(*report.charts()[0]->GetValueGridDefinition());
    };
    const auto moveTo = [&](const RDSection& section) {
      must(report.document().SubmitCommand(std::make_unique<MoveResizeGuidedCommand>(
          report.document(), *report.charts()[0], GuidedMoveRequest{.section = section, .position = {}})));
    };
    const auto checkWholes = [&](int16_t whole) {
      for (size_t i : {0, 1}) CHECK(grid().GetSummaryField(i)->GetPercentageBaseGroup() == whole);
    };
    RDFieldDefinition& amount = report.field("O.Amount");
    RDSummaryFieldDefinition* percentage = nullptr;
    // The percentage is taken at level 2, City, of the total at level 1, Country, so its base
    // group is 1 at the start.
    must(report.fields().GetGroupSummaryField(
        report.definition().GetAreaPairForLevel(2),
        {&report.summary(amount, 2), vrSTDPercentage, &report.summary(amount, 1)}, percentage));
    // The same percentage is put in twice, in place of the first value and as a second one, so
    // that checkWholes can tell whether each value is updated and not just the first.
    grid().ReplaceSummaryField(0, *percentage);
    grid().AddSummaryField(*percentage);

    moveTo(header);
    checkWholes(0);  // The chart's group is the outermost now.
    // In both rounds the last step is undone while the base is 0. The following move back into the
    // group must nevertheless find base 1, so the original base has to outlast both the clearing
    // and the undo.
    if (cleared)
      must(report.document().SubmitCommand(
          std::make_unique<ClearObjectCommand>(report.document(), *report.charts()[0])));
    else
      moveTo(report.section(AreaKind::Page));
    must(report.document().Undo());
    moveTo(group);
    checkWholes(1);
  }
}

TEST_CASE("A chart of details shows the same, once its formulas have their types again") {
  constexpr int32_t kMonthly = 4;
  ChartedReport report;
  RDFormulaFieldDefinition &day = report.addFormula("Day", "Date(2026, 1, {O.Id})"),
                           &net = report.addFormula("Net", "{O.Amount} * 2");
  // Compiling gives the formulas their types, a date for Day and a number for Net, on which
  // grouping by month and summing depend.
  for (RDFormulaFieldDefinition* formula : {&day, &net}) must(formula->Compile());
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  auto data = std::make_unique<RDDetailValueGridDefinition>(report.definition());
  RDGroupOptions byMonth(&day, kMonthly);
  data->AddConditionOptions(byMonth);
  auto sum = std::make_unique<RDSummaryFieldDefinition>(&report.fields(), SummaryLocation::AnalysisObject,
                                                        nullptr, SummaryOperands{&net});
  must(sum->UpdateValueType());
  // The summary is handed over to the report's fields, and from then on the grid works with the
  // reference that comes back; sum is empty afterwards.
  data->AddSummaryField(
      static_cast<RDSummaryFieldDefinition&>(report.fields().AdoptUnlisted(std::move(sum))));
  chart.GetDefinition()->SetValueGridDefinition(std::move(data));
  const auto shown = [&] {
    const auto& grid = dynamic_cast<const RDStandardValueGridDefinition&>(*chart.GetValueGridDefinition());
    return std::pair(grid.GetConditionOptions(0)->GetCondition(),
                     grid.GetSummaryField(0)->GetSummaryOperation());
  };
  for (RDFormulaFieldDefinition* formula : {&day, &net}) {
    CAPTURE(formula->GetName());
    must(report.document().SubmitCommand(
        std::make_unique<EditFormulaCommand>(report.document(), *formula, FormulaText{"\"none\""})));
    // Both formulas are turned into a text in turn. For Day the monthly condition can no longer
    // hold, for Net the sum, and the pair differs as soon as one of them has changed.
    CHECK(shown() != std::pair(kMonthly, vrSTSum));
    must(report.document().Undo());
    CHECK(shown() == std::pair(kMonthly, vrSTSum));
  }
}

TEST_CASE("A chart over a faulty formula is stored as before, once a later change is undone") {
  ChartedReport report;
  RDFormulaFieldDefinition& place = report.addFormula("Place", "{O.City}");
  must(place.Compile());
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  auto data = std::make_unique<RDDetailValueGridDefinition>(report.definition());
  data->AddConditionOptions(RDGroupOptions(&place));
  chart.GetDefinition()->SetValueGridDefinition(std::move(data));
  must(report.document().SubmitCommand(
      std::make_unique<EditFormulaCommand>(report.document(), place, FormulaText{"{@None}"})));
  // The reference copy is saved after the edit that points Place to a formula the report does not
  // have. Adding and undoing an unrelated formula must then lead to exactly the same stored
  // report, fault included.
  const std::string stored = report.TestReport::save();
  must(report.document().SubmitCommand(
      std::make_unique<NewFormulaCommand>(report.document(), "One", FormulaText{"1"})));
  must(report.document().Undo());
  CHECK(report.TestReport::save() == stored);
}

TEST_CASE("Groups change places though a chart has lost its value") {
  ChartedReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{O.Amount} * 2");
  must(net.Compile());
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  dynamic_cast<RDStandardValueGridDefinition&>(*chart.GetValueGridDefinition())
      .ReplaceSummaryField(0, report.summary(net, 1));
  // Removing the formula takes away what the chart's summary is made of, while the chart itself
  // stays. The reorder below must succeed without that value and still give the chart City, the
  // new outer group.
  report.fields().RemoveField(net);
  const auto group = [&](uint16_t n) {
    return report.definition().GetGroupAreaPair(n);
  };
  must(report.document().SubmitCommand(
      std::make_unique<ReorderGroupCommand>(report.document(), std::vector{group(1), group(0)})));
  CHECK(conditionsOf(chart) == std::vector<std::string>{"City"});
}
