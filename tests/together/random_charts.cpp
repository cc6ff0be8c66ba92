/*
 * Makes commands that add, change, move or copy a chart, with the details drawn from Chance.
 * insertChart and changeChart both go through choose(), which alters the choice held in a
 * ChartExpertSubject, checks it against the source and the report, and builds the data and the
 * style for the command. moveChart and copyChart pick an object that exists and a section for it.
 * Without an object to work on, these two and changeChart turn to insertChart. The commands are
 * returned and not submitted here, and a null means that the choice drawn could not be built. The
 * order of the draws decides what a seed leads to, so a draw added or moved changes later results.
 */
#include "random_charts.h"

#include "charts/chart/chart_object.h"
#include "charts/commands/chart_commands.h"
#include "designer/experts/chart/chart_sheet.h"
#include "engine/grids/object/cross_tab_object.h"
#include "report/bands/section.h"
#include "report/commands/objects/guided_move.h"
#include "report/commands/objects/insert_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "support/test_report.h"

namespace vr {
namespace random_charts {

constexpr const char* kConditions[] = {"sales.name",  "sales.country", "sales.pieces", "sales.day",
                                       "sales.stock", "sales.paid",    "people.born",  "@Letters"};
constexpr const char* kValues[] = {"sales.pieces", "sales.price", "sales.stock", "sales.name", "@Letters"};
constexpr Rect kPlace{0, 0, 6000, 3000};

// Gathers the objects of that class, or of one derived from it, from the sections and picks one.
// With none it answers null before anything is drawn.
template <class Object>
Object* anyOf(const RDReportDefinition& report, Chance& chance) {
  std::vector<Object*> all;
  for (const RDSection* section : report.GetSections())
    for (const auto& object : section->GetObjects())
      if (auto* one = dynamic_cast<Object*>(object.get())) all.push_back(one);
  return all.empty() ? nullptr : all[chance.below(all.size())];
}

// Running totals are tried first, but only if the report has some: the test for an empty list
// stands before the draw, so below() doesn't get a zero.
RDFieldDefinition& anyValue(RDReportDefinition& report, Chance& chance) {
  const auto& totals = report.GetFieldManager().GetFields(FieldKind::RunningTotal);
  if (!totals.empty() && chance.oneIn(4)) return *totals[chance.below(totals.size())];
  return fieldOfShop(report, chance.any(kValues));
}

// The order, the periods or the names of its groups.
void formOtherwise(RDGroupOptions& options, Chance& chance) {
  const FieldType type = options.GetConditionField()->GetValueType();
  // 0 names the groups, 1 sets a direction and, for a date, a period, 2 sets only a direction.
  const uint32_t what = chance.below(3);
  if (what == 0) {
    // The two groups can overlap: a record of Anna with 9 pieces meets both conditions. The mode
    // for the others is drawn from 0 to 2.
    const RDValueRangeList groups{{{"Many", "{sales.pieces} > 8"}, {"Anna's", "{sales.name} = \"Anna\""}},
                                  OthersMode(chance.below(3))};
    options.SetSortDirection(vrSpecifiedOrder);
    options.SetSpecifiedGroups(&groups);
  } else {
    // A list of named groups from an earlier change has to go, as it belongs to the specified
    // order and not to a plain direction.
    options.SetSpecifiedGroups(nullptr);
    options.SetSortDirection(chance.oneIn(2) ? vrDescendingOrder : vrAscendingOrder);
    if (what == 1 && type == FieldType::Date) options.SetCondition(int32_t(chance.below(8)));
  }
}

void changeDetails(DetailChoice& details, RDReportDefinition& report, Chance& chance) {
  using Mode = DetailChoice::Mode;
  // OnChange stands here three times, so it is drawn three times in five.
  constexpr Mode kModes[] = {Mode::OnChange, Mode::OnChange, Mode::OnChange, Mode::EachRecord,
                             Mode::AllRecords};
  if (chance.oneIn(4)) must(details.ChangeMode(report, chance.any(kModes)));
  // The first condition is added as soon as its field is acceptable; further ones only now and
  // then. TakesCondition comes first, so a refused field costs no second draw.
  if (RDFieldDefinition& field = fieldOfShop(report, chance.any(kConditions));
      details.TakesCondition(field) && (details.conditions.empty() || chance.oneIn(3)))
    details.AddCondition(field);
  // Only a list of two or more is shortened, here and for the values, so neither is emptied by it.
  if (details.conditions.size() > 1 && chance.oneIn(3)) details.conditions.erase(details.conditions.begin());
  if (details.values.size() > 1 && chance.oneIn(2)) details.RemoveValue(0);
  // If the field drawn is not acceptable the values can stay empty. The loop below allows for
  // that, and choose() asks afterwards whether the choice is complete.
  if (details.values.empty() || chance.oneIn(4))
    if (RDFieldDefinition& field = anyValue(report, chance); details.TakesValue(field))
      must(details.AddValue(report, field));
  // A sort names its value by position, so this loop must follow the steps that add and remove
  // values.
  for (ChartCondition& condition : details.conditions) {
    if (chance.oneIn(3)) formOtherwise(condition.options, chance);
    if (!chance.oneIn(3) || details.values.empty()) continue;
    const bool isRanked = chance.oneIn(2);
    condition.sorts.clear();
    if (isRanked)
      condition.sorts.push_back(
          {chance.below(details.values.size()), chance.oneIn(2) ? vrDescendingOrder : vrAscendingOrder});
    // Ranked groups get an N from 0 to 3. Without a sort there is nothing to rank by, so N is 0.
    condition.options.SetTopOrBottomN(uint16_t(isRanked ? chance.below(4) : 0), chance.oneIn(2));
  }
}

void changeChoice(ChartChoice& choice, const ChartSource& source, RDReportDefinition& report,
                  Chance& chance) {
  if (chance.oneIn(3)) choice.inFooter = !choice.inFooter;
  if (chance.oneIn(3)) {
    // One more than the number of groups: with two groups the place is 0, 1 or 2. The group choice
    // is fitted again because it depends on the place.
    choice.place = uint16_t(chance.below(source.groups.size() + 1));
    choice.groups.FitTo(source, choice.place);
  }
  if (chance.oneIn(2)) {
    constexpr ValueGridKind kKinds[] = {ValueGridKind::Detail, ValueGridKind::Group, ValueGridKind::CrossTab};
    choice.layout = chance.any(kKinds);
  }
  // A new place can rule out a layout that was not changed itself, so this check has to follow
  // both draws.
  if (!source.Offers(choice.layout, choice.place)) choice.layout = ValueGridKind::Detail;
  if (choice.layout == ValueGridKind::Detail) {
    changeDetails(choice.details, report, chance);
  } else if (choice.layout == ValueGridKind::Group) {
    choice.groups = {chance.oneIn(2), chance.below(3)};
    choice.groups.FitTo(source, choice.place);
  } else if (choice.layout == ValueGridKind::CrossTab) {
    // The cross-tab decides the place, whatever was drawn above. It is read without a test for
    // null, which relies on Offers() having accepted this layout.
    choice.place = source.crossTab->place;
    choice.crossTab = {{chance.oneIn(2) ? Axis::Rows : Axis::Columns, GridSplit::Division(chance.below(3))},
                       chance.below(source.crossTab->summaries.size())};
    fitTo(*source.crossTab, choice.crossTab.split);
  }
}

// Callers test only data. A refused choice comes back empty, without a section too.
struct Chosen {
  std::unique_ptr<RDValueGridDefinitionBase> data;  // null: the expert would not take the choice
  RDSection* section = nullptr;
};

// A null style in before means a new chart. The finished style stays in the subject, where the
// caller takes it from.
Chosen choose(ChartExpertSubject& subject, const RDChartStyle* before, Chance& chance) {
  changeChoice(subject.choice, subject.source, subject.report, chance);
  // The section is looked up only now because changeChoice may have changed the place or swapped
  // header and footer.
  Chosen chosen{nullptr, subject.choice.FindSection(subject.report)};
  if (!chosen.section || !subject.choice.IsComplete(subject.source)) return {};
  must(subject.choice.Build(subject.report, subject.source, chosen.data));
  ChartStyleSettings& look = subject.style->settings;
  // A new chart starts with bars; one that exists keeps its types.
  if (!before) look.types = {ChartType::Bar, ChartSubtype::Bars};
  look.ResetAxisOptions();
  look.dataPoint = vrShowValue;  // Two drawings are the same only if their numbers are.
  FinishChartStyle(*subject.style, *chosen.data, before, !before);
  return chosen;
}

}  // namespace random_charts

using namespace random_charts;

// The name must not be empty, as its first character is read. For "@Letters" the formula "Letters"
// is looked up, and where it is missing the field is sales.id.
RDFieldDefinition& fieldOfShop(const RDReportDefinition& report, std::string_view name) {
  RDFieldManager& fields = report.GetFieldManager();
  if (name[0] == '@' && !fields.FindFormulaFieldByName(name.substr(1))) name = "sales.id";
  RDFieldDefinition* found = nullptr;
  must(fields.FindFieldByName(name, found));
  return *found;
}

// The list is a copy, so the report keeps its own sections. At least one must accept a summary
// field, for there is no way out with an empty list.
RDSection& anySectionForTotals(const RDReportDefinition& report, Chance& chance) {
  std::vector<RDSection*> all = report.GetSections();
  std::erase_if(all, [](const RDSection* section) { return !section->CanInsertSummaryField(); });
  return *all[chance.below(all.size())];
}

std::unique_ptr<QMCommand> insertChart(RDReportDocument& document, Chance& chance) {
  RDReportDefinition& report = *document.GetReportDefinition();
  // If no cross-tab is wanted or found, grid is null and the chart is built on the report itself.
  const RDReportObject* grid = chance.oneIn(3) ? anyOf<RDCrossTabObject>(report, chance) : nullptr;
  ChartExpertSubject subject(report, ChartSource(report, grid));
  Chosen chosen = choose(subject, nullptr, chance);
  if (!chosen.data) return nullptr;
  return std::make_unique<InsertChartCommand>(document, std::move(chosen.data), subject.style,
                                              *chosen.section, kPlace);
}

std::unique_ptr<QMCommand> changeChart(RDReportDocument& document, Chance& chance) {
  RDReportDefinition& report = *document.GetReportDefinition();
  const auto* chart = anyOf<RDChartObject>(report, chance);
  if (!chart) return insertChart(document, chance);
  // The subject starts from the chart as it is, with the grid it shows as the source, so what
  // isn't drawn anew stays.
  ChartExpertSubject subject(report, ChartSource(report, chart->GetShownGrid()), *chart,
                             *chart->GetChartStyle());
  Chosen chosen = choose(subject, chart->GetChartStyle(), chance);
  if (!chosen.data) return nullptr;
  return std::make_unique<ChartExpertCommand>(document, *chart, std::move(chosen.data), subject.style,
                                              *chosen.section);
}

std::unique_ptr<QMCommand> moveChart(RDReportDocument& document, Chance& chance) {
  const RDReportDefinition& report = *document.GetReportDefinition();
  const auto* chart = anyOf<RDAnalysisObject>(report, chance);
  if (!chart) return insertChart(document, chance);
  const RDSection& section = anySectionForTotals(report, chance);
  return std::make_unique<MoveResizeGuidedCommand>(document, *chart, GuidedMoveRequest{.section = section});
}

std::unique_ptr<QMCommand> copyChart(RDReportDocument& document, Chance& chance) {
  const RDReportDefinition& report = *document.GetReportDefinition();
  auto* chart = anyOf<RDAnalysisObject>(report, chance);
  if (!chart) return insertChart(document, chance);
  // The copy goes through an OLE data source, as with the clipboard, and the command shares its
  // ownership.
  auto copied = std::make_shared<COleDataSource>();
  must(chart->CopyToDataSource(*copied, {}));
  return std::make_unique<InsertObjectsCommand>(document, std::move(copied),
                                                anySectionForTotals(report, chance), kPlace);
}

}  // namespace vr
