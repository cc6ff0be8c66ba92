#include "customers.h"
#include "report/definition/sort_field.h"
#include "report/sources/data_source_manager.h"

using namespace vr;

TEST_CASE("A subreport that is edited after it was viewed shows as it is now, from the records that it has") {
  const struct {
    const char* what;
    void (*edit)(Customers&, RDReportDefinition& lines);
    const char* pages;
  } cases[] = {
      {"nothing", [](Customers&, RDReportDefinition&) {}, "Ana a1 a2 a3 Bo b1"},
      {"another order",
       [](Customers& book, RDReportDefinition& lines) {
         lines.SetRecordSortField(
             0, std::make_unique<RDSortField>(&book.field(lines, "O.Item"), vrDescendingOrder));
       },
       "Ana a3 a2 a1 Bo b1"},
      {"a formula",
       [](Customers& book, RDReportDefinition& lines) {
         book.show(*lines.GetSection(AreaKind::Detail), book.addFormula(lines, "Long", "{O.Item} + 'x'"));
       },
       "Ana a1 a1x a2 a2x a3 a3x Bo b1 b1x"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    Customers book({{"Ana", 3}, {"Bo", 1}});
    book.read();
    RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
    uint32_t& rowsRead = TestDatabase(lines.GetDatabaseDefinition()).server().rowsRead;
    rowsRead = 0;
    c.edit(book, lines);
    DSDataSourceBase* source = book.report.document().GetDataSourceManager()->GetDataSourceAt(0);
    must(book.report.document().GetDataSourceManager()->PrepareDataSources(source, {}));
    CHECK(book.read() == c.pages);
    CHECK(rowsRead == 0);
  }
}
