// Reports that leave out equal records.
#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FieldObject.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client_shop.h"
#include "output/print/view_context.h"
#include "support/hosted_report.h"
#include "support/report_over_table.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// The search runs forward from page 1, and the page variable is looked at again afterwards. A hit
// counts only if the call succeeds and the page is still 1.
bool finds(const client::Report& report, const char* formula) {
  PrintExportJob* job = nullptr;
  must(documentOf(report.get()).GetPrintExportJob(job));
  uint32_t page = 1;
  return job->SearchByFormula({}, "", formula, page, vrForward, IReport::iid) == S_OK && page == 1;
}

}  // namespace

TEST_CASE("A search by a column that a report of distinct records does not read repeats none of them") {
  const SampleDatabase shop(BackEnd::Sqlite,
                            "CREATE TABLE t(a int, w int); INSERT INTO t VALUES (5, 1), (5, 2), (6, 3)");
  const client::Report report = newReportOver(shop, "t");
  report.Sections()["D"].AddFieldObject("{t.a}", 0, 0);
  CHECK(finds(report, "{t.w} = 2"));
  report.setEnableSelectDistinctRecords(true);
  // The report reads only a, by which (5, 1) and (5, 2) are one record. To find w = 2 the query
  // would have to read w too, and then 5 would come twice.
  CHECK_FALSE(finds(report, "{t.w} = 2"));
  // The search must leave no trace in the query: the pages would otherwise read 5 5 6.
  CHECK(pagesOf(documentOf(report.get())) == "5 6");
  CHECK(finds(report, "{t.a} = 6"));
  CHECK(pagesOf(documentOf(report.get())) == "5 6");
}

TEST_CASE("A search may name any column of a data file, which leaves out no equal records") {
  const TestFolder folder;
  writeXBaseTable(folder / "t.dbf", {"A N(4,0); W N(4,0)", {"5|1", "5|2", "6|3"}});
  const client::Report report = client::Application::create().NewReport();
  report.Database().Tables().Add(folder / "t.dbf");
  report.Sections()["D"].AddFieldObject("{t.A}", 0, 0);
  report.setEnableSelectDistinctRecords(true);
  // W is not on the page and is found all the same. The setting for distinct records changes
  // nothing here, so 5 stays there twice, once for each of its records.
  for (const char* formula : {"{t.A} = 6", "{t.W} = 2"}) {
    CHECK(finds(report, formula));
    CHECK(pagesOf(documentOf(report.get())) == "5 5 6");
  }
}
