#include "old_shop.h"
#include "platform/storage/storage.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

TEST_CASE_FIXTURE(OldShop, "An older report is saved in its own place as a current one") {
  for (const char* form : {"", "compound\n"}) {
    write("old.rpt", std::string(form) + "sort orders.ID\nsection details\nrow 0 1000 orders.ID\n");
    auto report = makeKept<RDReportDocument>();
    must(report->OpenDocumentEx(*this / "old.rpt", QMDoc::OpenToEdit));
    CHECK((!report->IsModified() && report->GetTitle() == "Old orders"));
    must(report->DoFileSave());
    report->OnCloseDocument();

    CHECK(StgIsStorageFile(*this / "old.rpt") == S_OK);
    OpenReport saved(*this / "old.rpt");
    CHECK(saved.document().fileVersion == kCurrentFileVersion);
    CHECK(printed(saved, *this / "saved.pdf") == "10\n11\n12\n13\n14\n");
  }
}
