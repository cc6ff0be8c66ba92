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

using namespace vr;

TEST_CASE("A search by a column that a report of distinct records does not read repeats none of them") {
  const SampleDatabase shop(BackEnd::Sqlite,
                            "CREATE TABLE t(a int, w int); INSERT INTO t VALUES (5, 1), (5, 2), (6, 3)");
  const client::Report report = client::Application::create().NewReport();
  report.Database().Tables().Add("t", {}, {}, {}, "XQSODBC.DLL", shop.server());
  report.Sections()["D"].AddFieldObject("{t.a}", 0, 0);
  PrintExportJob* job = nullptr;
  must(documentOf(report.get()).GetPrintExportJob(job));
  const auto finds = [&](const char* formula) {
    uint32_t page = 1;
    return job->SearchByFormula({}, "", formula, page, vrForward, IReport::iid) == S_OK && page == 1;
  };
  CHECK(finds("{t.w} = 2"));
  report.setEnableSelectDistinctRecords(true);
  CHECK_FALSE(finds("{t.w} = 2"));
  CHECK(pagesOf(documentOf(report.get())) == "5 6");
  CHECK(finds("{t.a} = 6"));
  CHECK(pagesOf(documentOf(report.get())) == "5 6");
}
