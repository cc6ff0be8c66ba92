// What follows an object to another area.
#include "report/commands/objects/commands_report.h"
#include "report/commands/objects/guided_move.h"
#include "report/fields/constant_fields.h"
#include "report/needs/charts.h"

namespace vr {
namespace {

// Knows no more of a chart than a move does.
class Chart : public RDReportObject, public AnalysisContents {
 public:
  // Stands for a chart, a map or the grid itself, depending on the trait. Without a grid the chart
  // belongs to no other object.
  Chart(RDSection& section, ObjectTrait trait, const RDReportObject* grid = nullptr)
      : RDReportObject(&section), kind_{.traits = trait}, grid_(grid) {}
  const ObjectKind& kind() const override { return kind_; }
  std::vector<RDFieldDefinition*> GetNumericConditionFields() const override { return {}; }
  void CollectValueGridFields(FieldCollector&) const override {}
  const RDReportObject* GetShownGrid() const override { return grid_; }
  int32_t GetDataKind() const override { return 2; }
  // Only the style counter travels with the data; the instances have their own pair of methods
  // below. A test can thus tell which of the two an undo has restored.
  ErrorCode StoreData(QMArchive& archive) const override { return archive.WriteLong(styled); }
  ErrorCode LoadData(QMArchive& archive) override { return archive.ReadLong(styled); }
  ErrorCode DiscardValues() override { return 0; }
  ErrorCode DiscardLayout() override { return 0; }
  // Counts its calls, so that a test sees whether a move has refreshed the style, and how often.
  void UpdateStyleFromData() override { ++styled; }
  ErrorCode SaveInstances(QMArchive& archive) const override { return archive.WriteLong(instances); }
  ErrorCode LoadInstances(QMArchive& archive) override { return archive.ReadLong(instances); }

  int32_t styled = 0, instances = 5;

 private:
  ObjectKind kind_;
  const RDReportObject* grid_;
};

}  // namespace

TEST_CASE("a chart shows the section and the area to which it goes") {
  CommandsReport report;
  report.addGroup(report.field("Customers.Country"));
  RDSection& target = report.section(AreaKind::Group, true);
  // Hides the target twice, by its area and by the section itself. The move must lift both and
  // Undo must set both again.
  target.GetArea()->GetOptions().edit().hideForDrillDown = true;
  target.GetDesignOptions().edit().suppress = true;
  RDSection& header = report.section(AreaKind::Report, true);
  auto& chart = static_cast<Chart&>(header.AddObject(std::make_unique<Chart>(header, ObjectTrait::Chart)));

  must(report.submit<MoveResizeGuidedCommand>(chart,
                                              GuidedMoveRequest{.section = target, .position = {50, 60}}));
  CHECK(target.GetArea()->IsDrillDownVisible());
  CHECK(target.IsVisible());
  CHECK(chart.styled == 1);
  // Changed behind the command's back. Undo must return to the 5 from before the move, which shows
  // that the instances were kept and loaded again.
  chart.instances = 9;
  must(report.document().Undo());
  CHECK_FALSE(target.GetArea()->IsDrillDownVisible());
  CHECK_FALSE(target.IsVisible());
  CHECK((chart.styled == 0 && chart.instances == 5));
  // The same chart object is still in use, so a move and its undo do not replace it.
  CHECK(chart.GetSection() == &header);
}

TEST_CASE("the charts of a grid go with it, and only they") {
  CommandsReport report;
  report.addGroup(report.field("Customers.Country"));
  RDSection &header = report.section(AreaKind::Report, true),
            &footer = report.section(AreaKind::Report, false),
            &groupHeader = report.section(AreaKind::Group, true),
            &groupFooter = report.section(AreaKind::Group, false);
  const auto add = [](RDSection& section, ObjectTrait trait, const RDReportObject* grid = nullptr) {
    return &section.AddObject(std::make_unique<Chart>(section, trait, grid));
  };
  // The grid comes first, since its charts are made with a pointer to it.
  RDReportObject* grid = add(header, ObjectTrait::CrossTab);
  // The grid goes from the report header to the group footer, yet each of its charts keeps its own
  // side: the one in the header goes to the group header, the one in the footer to the group
  // footer. The last chart has no grid and stays.
  const struct {
    RDReportObject* chart;
    RDSection *before, *after;
  } charts[] = {
      {add(header, ObjectTrait::Chart, grid), &header, &groupHeader},
      {add(footer, ObjectTrait::Map, grid), &footer, &groupFooter},
      {add(footer, ObjectTrait::Chart), &footer, &footer},
  };
  must(report.submit<MoveResizeGuidedCommand>(*grid,
                                              GuidedMoveRequest{.section = groupFooter, .position = {}}));
  for (const auto& one : charts) CHECK(one.chart->GetSection() == one.after);
  must(report.document().Undo());
  for (const auto& one : charts) CHECK(one.chart->GetSection() == one.before);
}

TEST_CASE("the charts of a grid keep their order, which says what covers what") {
  CommandsReport report;
  report.addGroup(report.field("Customers.Country"));
  RDSection &header = report.section(AreaKind::Report, true), &target = report.section(AreaKind::Group, true);
  RDReportObject* grid = &header.AddObject(std::make_unique<Chart>(header, ObjectTrait::CrossTab));
  std::vector<RDReportObject*> charts;
  for (int i = 0; i < 3; ++i)
    charts.push_back(&header.AddObject(std::make_unique<Chart>(header, ObjectTrait::Chart, grid)));
  // Leaves out the grid, whose own place among the objects is not what this test is about.
  const auto chartsIn = [&](const RDSection& section) {
    std::vector<RDReportObject*> found;
    for (const auto& object : section.GetObjects())
      if (object.get() != grid) found.push_back(object.get());
    return found;
  };
  must(report.submit<MoveResizeGuidedCommand>(*grid, GuidedMoveRequest{.section = target, .position = {}}));
  // Compares pointers in their order. If each chart were put before the one moved earlier, 0, 1, 2
  // would arrive as 2, 1, 0. Undo and Redo must keep the order as well.
  CHECK(chartsIn(target) == charts);
  must(report.document().Undo());
  CHECK(chartsIn(header) == charts);
  must(report.document().Redo());
  CHECK(chartsIn(target) == charts);
}

TEST_CASE("a percentage becomes one of the group to which it goes") {
  // The base must lie outside the group that is shown. From group 2 to 3, base 1 still does and is
  // kept. From 2 to 1 it would be the group itself, so the report, 0, takes its place. In the
  // report the base can only be 0.
  const struct {
    uint16_t from, base;  // 0 is the report, 1 to 3 are its groups.
    uint16_t to, newBase;
  } cases[] = {{2, 1, 3, 1}, {2, 1, 1, 0}, {3, 0, 1, 0}, {2, 0, 0, 0}};
  for (const auto& one : cases) {
    CAPTURE(one.to);
    CommandsReport report;
    for (const char* name : {"Customers.Country", "Customers.Name", "Customers.Id"})
      report.addGroup(report.field(name));
    // Level 0 gives the report footer, so one helper serves every case.
    const auto footerOf = [&](uint16_t level) -> RDSection& {
      return *report.definition().GetAreaPairForLevel(level)->GetFooterArea().GetSections()[0];
    };
    RDFieldDefinition& amount = report.field("Orders.Amount");
    RDSummaryFieldDefinition* percentage = nullptr;
    must(report.fields().GetGroupSummaryField(
        report.definition().GetAreaPairForLevel(one.from),
        {&report.summary(amount, one.from), vrSTDPercentage, &report.summary(amount, one.base)}, percentage));
    RDSection& start = footerOf(one.from);
    auto& object = static_cast<RDFieldObject&>(
        start.AddObject(std::make_unique<RDFieldObject>(&start, percentage, report.font())));
    // Asks the object for its field each time, because a move gives it another summary. The sum
    // inside the percentage must change its group too, or the share would be worked out from the
    // old group's amount.
    const auto check = [&](uint16_t group, uint16_t base) {
      const auto& shown = static_cast<const RDSummaryFieldDefinition&>(*object.GetFieldDefinition());
      CHECK(shown.GetGroupNumber() == group);
      CHECK(shown.GetPercentageBaseGroup() == base);
      CHECK(groupLevelOf(*shown.GetSummarizedField()) == group);
    };
    check(one.from, one.base);
    must(report.submit<MoveResizeGuidedCommand>(
        object, GuidedMoveRequest{.section = footerOf(one.to), .position = {}}));
    check(one.to, one.newBase);
    must(report.document().Undo());
    check(one.from, one.base);
  }
}

}  // namespace vr
