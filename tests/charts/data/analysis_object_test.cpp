/*
 * Puts charts of group totals into sections of a report and checks what becomes of their data,
 * definitions and serial numbers when they are moved, written, read back or copied. addChart wraps
 * a grid in a definition and hands the chart to a section, which owns it from then on. The tests
 * then change the report, or send the chart through records or an archive, and compare the text of
 * its grid.
 */
#include "charts/data/analysis_object.h"

#include <set>

#include "charts/data/grids_report.h"
#include "framework/objects/archived_class.h"
#include "platform/window/script.h"
#include "report/definition/run_checks.h"
#include "report/objects/object_records.h"

using namespace vr;

namespace {

struct PlainDefinition : RDAnalysisObjectDefinition {
  explicit PlainDefinition(RDReportDefinition* report,
                           std::unique_ptr<RDValueGridDefinitionBase> grid = nullptr)
      : RDAnalysisObjectDefinition(report, std::move(grid)) {}
};

// A chart without a look.
class PlainChart : public RDAnalysisObject {
 public:
  PlainChart() = default;
  PlainChart(RDSection& section, Ref<RDAnalysisObjectDefinition> definition)
      : RDAnalysisObject(&section, std::move(definition)) {}
  static const ObjectKind kKind;
  const ObjectKind& kind() const override { return kKind; }

 protected:
  Ref<RDAnalysisObjectDefinition> makeDefinition(RDReportDefinition* report) const override {
    return makeRef<PlainDefinition>(report);
  }
};
const ObjectKind PlainChart::kKind{.kind = 7,
                                   .recordTag = 180,
                                   .endTag = 181,
                                   .lengthSize = 2,
                                   .traits = ObjectTrait::Chart | ObjectTrait::CanCopy};

constexpr ArchivedClass kClasses[] = {archived<PlainChart>("PlainChart")};

// A chart of the sums of the innermost of that many groups.
PlainChart& addChart(GridsReport& report, RDSection& section, uint16_t groups) {
  auto grid = std::make_unique<RDGroupValueGridDefinition>(report.definition());
  // With two groups, n runs over 0 and 1 and the grid gets Country and Name as conditions. The sum
  // is then taken at level 2, so its level has to equal the number of conditions.
  for (uint16_t n = 0; n < groups; ++n)
    grid->AddConditionOptions(report.definition().GetGroupAreaPair(n)->GetGroupOptions());
  grid->AddSummaryField(report.at(groups, {&report.amount}));
  auto chart =
      std::make_unique<PlainChart>(section, makeRef<PlainDefinition>(&report.definition(), std::move(grid)));
  return static_cast<PlainChart&>(section.AddObject(std::move(chart)));
}

RDSection& sectionOf(const GridsReport& report, AreaKind kind, uint16_t group = 0) {
  return *report.definition().GetSection(kind, 0, group);
}

}  // namespace

// Level 0 is the whole report, group n has level n + 1, and the chart shows the group directly
// inside its level: in the area of group 1 it has level 2 and shows group 2, Date. Page and detail
// sections give no level, so their rows expect the text of the move before and the order of the
// rows matters.
TEST_CASE("A chart has the data of the group in whose area it stands") {
  GridsReport report;
  const struct {
    AreaKind kind;
    uint16_t group;
    std::optional<uint16_t> level;
    std::string text;
  } moves[] = {
      {AreaKind::Report, 0, 0, "Sum of Amount by Country"}, {AreaKind::Group, 1, 2, "Sum of Amount by Date"},
      {AreaKind::Page, 0, {}, "Sum of Amount by Date"},  // it keeps them until it comes back
      {AreaKind::Detail, 0, {}, "Sum of Amount by Date"},   {AreaKind::Group, 0, 1, "Sum of Amount by Name"},
  };
  PlainChart* chart = &addChart(report, sectionOf(report, AreaKind::Report), 1);
  for (const auto& move : moves) {
    RDSection& to = sectionOf(report, move.kind, move.group);
    // RemoveObject gives up ownership and AddObject takes it, so the pointer is renewed from what
    // the new section returns.
    chart = static_cast<PlainChart*>(&to.AddObject(chart->GetSection()->RemoveObject(*chart)));
    CHECK(chart->GetPlacementLevel() == move.level);
    CHECK(textOf(*chart->GetValueGridDefinition()) == move.text);
  }
  // Another group comes before that of the chart.
  report.definition().ReorderGroups(std::vector{&report.date, &report.country, &report.customer});
  // The last move left the chart in the area of Country. With Date in front, Country is the second
  // group, hence level 2, and Name is still the group inside it.
  CHECK(chart->GetPlacementLevel() == 2);
  CHECK(textOf(*chart->GetValueGridDefinition()) == "Sum of Amount by Name");
  report.definition().DeleteGroupAreaPair(report.date, true);
  CHECK(chart->GetValueGridDefinition()->GetPlacementLevel() == 1);
  CHECK(textOf(*chart->GetValueGridDefinition()) == "Sum of Amount by Name");
}

TEST_CASE("A chart comes back from records, also one without a definition") {
  GridsReport report;
  for (bool defined : {true, false}) {
    RDSection& header = sectionOf(report, AreaKind::Report);
    PlainChart& chart = addChart(report, header, 2);
    chart.SetNaturalSize({3000, 2000});
    if (!defined) chart.SetDefinition(nullptr);
    std::string bytes;
    must(report.write(bytes, [&](QMTSLVStream& to) { return chart.SaveTSLV(to); }));
    PlainChart read;
    // The chart's own record has to be entered first, since LoadRecords goes on from inside it.
    must(report.read(bytes, [&](QMTSLVStream& from) -> ErrorCode {
      must(enterRecord(from, 180));
      return read.LoadRecords(from, &header);
    }));
    CHECK(read.GetNaturalSize() == Size{3000, 2000});
    CHECK(bool(read.GetDefinition()) == defined);
    must(read.UpdateAfterChange());
    if (!defined) continue;
    CHECK(read.GetDefinition()->GetSerialId() == chart.GetDefinition()->GetSerialId());
    CHECK(textOf(*read.GetValueGridDefinition()) == "Sum of Amount by Country, Name");
  }
}

TEST_CASE("A new definition gets a number above all that were read") {
  GridsReport report;
  PlainChart& chart = addChart(report, sectionOf(report, AreaKind::Report), 1);
  // Writes a definition by hand, with or without a number, and returns the number that a new
  // definition has after reading it.
  const auto read = [&](std::optional<uint16_t> id) {
    std::string bytes;
    must(report.write(bytes, [&](QMTSLVStream& to) -> ErrorCode {
      must(to.BeginRecord(284, 0x700, 4));
      must(to.WriteWord(0));
      must(to.WriteBool(1));
      if (id) must(to.WriteWord(*id));
      must(to.EndRecord());
      must(chart.GetValueGridDefinition()->SaveTSLV(to));
      must(to.BeginRecord(285, 0x700, 0));
      return to.EndRecord();
    }));
    const auto definition = makeRef<PlainDefinition>(&report.definition());
    must(report.read(bytes, [&](QMTSLVStream& from) -> ErrorCode {
      must(enterRecord(from, definition->GetFirstTag()));
      return definition->LoadTSLVBody(from);
    }));
    return definition->GetSerialId();
  };
  const uint16_t before = read({});
  CHECK(read(uint16_t(before + 100)) == before + 100);
  CHECK(read({}) == before + 101);
  CHECK(read(uint16_t(1)) == 1);
  // A definition takes a number when it is made, and a number read from the record replaces it.
  // The one that read 1 had already used up before + 102, so the next gets before + 103: a low
  // number does not set the count back.
  CHECK(read({}) == before + 103);
}

TEST_CASE("Charts of a report have different numbers, however many the process has seen") {
  GridsReport report;
  RDSection& header = sectionOf(report, AreaKind::Report);
  const uint16_t first = addChart(report, header, 1).GetDefinition()->GetSerialId();
  std::set<uint16_t> later;
  // Each definition is dropped at once, while the chart keeps its own. 32768 of them yield 32767
  // different numbers, so the numbering comes round, but it passes over the one still in use.
  for (int seen = 0; seen < 0x8000; ++seen)
    later.insert(makeRef<PlainDefinition>(&report.definition())->GetSerialId());
  CHECK(later.size() == 0x7FFF);
  CHECK_FALSE(later.contains(first));
}

TEST_CASE("A copied chart goes back into its own report, whatever that is called by now") {
  GridsReport report, other;
  PlainChart& chart = addChart(report, sectionOf(report, AreaKind::Report), 1);
  registerArchivedClasses(kClasses);
  report.document().SetPathName("/tmp/sales.rpt", false);
  QMMemFile file;
  QMArchive to(file, QMArchive::store, &report.document());
  must(chart.StoreToArchive(to));
  must(to.Close());
  // Renamed after the copy was stored, so a mere comparison of path names would take the report
  // for a foreign one.
  report.document().SetPathName("/tmp/sales of May.rpt", false);

  // Each paste reads its own copy of the stored bytes, so the chart can be loaded twice.
  // CreateArchived has to come first to read past the class; the object it makes is dropped, and
  // pasted loads the contents.
  auto paste = [&](GridsReport& into, PlainChart& pasted) {
    QMMemFile copy(file.GetBytes());
    QMArchive from(copy, QMArchive::load, &into.document());
    std::unique_ptr<PlainChart> made;
    must(CreateArchived(from, made));
    return pasted.LoadFromArchive(from, nullptr, &sectionOf(into, AreaKind::Report));
  };
  PlainChart same, foreign;
  CHECK_FALSE(paste(report, same));
  CHECK(textOf(*same.GetValueGridDefinition()) == "Sum of Amount by Country");
  // The answer must be waiting before the paste asks. Even OK ends in userCancelled.
  DialogScript::answer("can only be pasted into the report it was copied from", IDOK);
  CHECK(paste(other, foreign) == error::userCancelled);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A chart needs numbers") {
  GridsReport report;
  PlainChart& chart = addChart(report, sectionOf(report, AreaKind::Report), 1);
  CHECK_FALSE(CheckBeforeRun(report.definition()));
  auto& grid = static_cast<RDGroupValueGridDefinition&>(*chart.GetValueGridDefinition());
  // Customers.Name holds text, so its maximum is no number, and one such value beside the sum is
  // enough to fail the check.
  grid.AddSummaryField(report.at(1, {&report.field("Customers.Name"), vrSTMaximum}));
  CHECK(CheckBeforeRun(report.definition()) == error::gridConditionNotNumeric);
}
