/*
 * Builds small reports and asks NeedsRecordOrder whether their records must be read in final
 * order. That matters once something gathered during reading shows up in the result.
 */
#include "engine/analysis/reading_order.h"

#include "served_report.h"

using namespace vr;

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
         // Both formulas share n. F counts while records are read and G prints what it finds
         // there, so the order of reading becomes visible.
         r.show(r.addFormula("F", "WhileReadingRecords; NumberVar n := n + 1"));
         r.show(r.addFormula("G", "WhilePrintingRecords; NumberVar n"));
       },
       true},
      {"the same with a variable of its own",
       [](R r) {
         // Local confines n to its own formula. G never sees what F has counted, and the order of
         // reading no longer matters.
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
