#include "engine/analysis/reading_order.h"

#include "served_report.h"

using namespace vr;

TEST_CASE("Totals are needed early where a section shows them before the last record") {
  using R = ServedReport&;
  constexpr AreaKind kReport = AreaKind::Report, kPage = AreaKind::Page, kGroup = AreaKind::Group;
  const struct {
    const char* shown;
    void (*make)(R);
    uint16_t level;
  } cases[] = {
      {"none", [](R) {}, kNoIndex},
      {"the report's, at its end", [](R r) { r.show(r.summary(r.field("T.I")), kReport, 0, false); },
       kNoIndex},
      {"the report's, at its beginning", [](R r) { r.show(r.summary(r.field("T.I")), kReport); }, 0},
      {"the report's, on each page", [](R r) { r.show(r.summary(r.field("T.I")), kPage, 0, false); }, 0},
      {"a group's, in its footer", [](R r) { r.show(r.summary(r.field("T.I"), 2), kGroup, 1, false); },
       kNoIndex},
      {"a group's, in its header", [](R r) { r.show(r.summary(r.field("T.I"), 2), kGroup, 1); }, 2},
      {"an outer group's, in a footer", [](R r) { r.show(r.summary(r.field("T.I"), 1), kGroup, 1, false); },
       1},
      {"a group's, beside each record", [](R r) { r.show(r.summary(r.field("T.I"), 1)); }, 1},
      {"a formula's, beside each record",
       [](R r) { r.show(r.addFormula("Share", "{T.I} % Sum({T.I}, {T.S})")); }, 1},
      {"in the selection of groups",
       [](R r) {
         must(r.definition().SetSelectionFormula(*r.definition().GetGroupSelectionFormula(),
                                                 "Sum({T.I}, {T.D}) > 5", FLSyntax::Vantrel));
       },
       2},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.shown));
    ServedReport report;
    report.addGroup(report.field("T.S"));
    report.addGroup(report.field("T.D"));
    c.make(report);
    CHECK(ComputeSummaryLevel(report.analyse()) == c.level);
  }
}

TEST_CASE("Records are read in their final order when somebody counts them as they come") {
  using R = ServedReport&;
  const struct {
    const char* report;
    void (*make)(R);
    bool needsOrder;
  } cases[] = {
      {"a formula that looks at one record", [](R r) { r.show(r.addFormula("F", "{T.I} * 2")); }, false},
      {"a count that only reading knows",
       [](R r) { r.show(r.addFormula("F", "WhileReadingRecords; NumberVar n := n + 1")); }, false},
      {"a count that printing shows",
       [](R r) {
         r.show(r.addFormula("F", "WhileReadingRecords; NumberVar n := n + 1"));
         r.show(r.addFormula("G", "WhilePrintingRecords; NumberVar n"));
       },
       true},
      {"the same with a variable of its own",
       [](R r) {
         r.show(r.addFormula("F", "WhileReadingRecords; Local NumberVar n := n + 1"));
         r.show(r.addFormula("G", "WhilePrintingRecords; Local NumberVar n"));
       },
       false},
      {"groups by their totals",
       [](R r) {
         r.addGroup(r.field("T.S"));
         r.definition().SetGroupSortField(0, std::make_unique<RDSortField>(&r.summary(r.field("T.I"), 1)));
       },
       true},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.report));
    ServedReport report;
    c.make(report);
    CHECK(NeedsRecordOrder(report.analyse()) == c.needsOrder);
  }
}
