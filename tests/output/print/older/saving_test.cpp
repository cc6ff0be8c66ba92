/*
 * Saves older reports over themselves, once in their own file and once in a storage that belongs
 * to a host. Each result is opened again in a new document, which must report the current file
 * version and still have the contents.
 */
#include "old_shop.h"
#include "platform/storage/storage.h"
#include "report/bands/areas.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

TEST_CASE_FIXTURE(OldShop, "An older report is saved in its own place as a current one") {
  for (const char* form : {"", "compound\n"}) {
    write("old.rpt", std::string(form) + "sort orders.ID\nsection details\nrow 0 1000 orders.ID\n");
    auto report = makeKept<RDReportDocument>();
    must(report->OpenDocumentEx(*this / "old.rpt", QMDoc::OpenToEdit));
    // Opening an older report must not count as a change to it. The title comes from the first
    // line that write gives the maker.
    CHECK((!report->IsModified() && report->GetTitle() == "Old orders"));
    must(report->DoFileSave());
    report->OnCloseDocument();

    // The form without "compound" is a plain file of records, so for it this shows that the file
    // has changed its kind.
    CHECK(StgIsStorageFile(*this / "old.rpt") == S_OK);
    OpenReport saved(*this / "old.rpt");
    CHECK(saved.document().fileVersion == kCurrentFileVersion);
    CHECK(printed(saved, *this / "saved.pdf") == "10\n11\n12\n13\n14\n");
  }
}

TEST_CASE_FIXTURE(OldShop, "An older report in a host's storage is saved there as a current one") {
  write("old.rpt", "compound\nsection details\nrow 0 1000 orders.ID\n");
  ComPtr<IStorage> file, host;
  REQUIRE(StgOpenStorage(*this / "old.rpt", STGM_READ | STGM_SHARE_DENY_WRITE, file) == S_OK);
  REQUIRE(StgCreateInMemory(host) == S_OK);
  // The document gets a copy in memory, so saving reaches only the host's storage and not the
  // file, which is open for reading.
  REQUIRE(file->CopyTo(*host) == S_OK);

  auto report = makeKept<RDReportDocument>();
  must(report->OnOpenEmbedding(host));
  // Without this check the one after saving would prove nothing, since the storage might have held
  // a current report from the start.
  CHECK(report->fileVersion < kCurrentFileVersion);
  must(report->SaveEmbedding(*host, true));
  auto again = makeKept<RDReportDocument>();
  must(again->OnOpenEmbedding(host));
  CHECK(again->fileVersion == kCurrentFileVersion);
  CHECK(again->GetReportDefinition()
            ->GetDetailArea()
            ->GetHeaderArea()
            .GetSections()[0]
            ->GetObjects()
            .GetSize() == 1);
}
