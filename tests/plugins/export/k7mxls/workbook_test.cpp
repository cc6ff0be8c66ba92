#include "plugins/export/k7mxls/workbook.h"

#include <sys/resource.h>

#include <csignal>

#include "plugins/export/common/failure.h"
#include "support/folder.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("What no longer fits on a sheet goes on in the next") {
  constexpr uint32_t kRowsOfSheet = 1'048'576;
  const TestFolder folder;
  Workbook book(folder / "long.xlsx", folder.path);
  for (uint32_t i = 0; i <= kRowsOfSheet; ++i) {
    book.beginRow();
    if (i + 1 >= kRowsOfSheet) book.number(0, i, nullptr);
  }
  CHECK(book.sheet() == 1);
  CHECK(book.row() == 0);
  book.finish();
  for (const auto& [sheet, cell] :
       {std::pair{"1", "<c r=\"A1048576\"><v>1048575</v>"}, {"2", "<c r=\"A1\"><v>1048576</v>"}})
    CHECK(outputOf({"unzip", "-p", folder / "long.xlsx", std::string("xl/worksheets/sheet") + sheet + ".xml"})
              .find(cell) != std::string::npos);
}

TEST_CASE("A full disk fails a sheet, although the finished file would fit") {
  const TestFolder folder;
  rlimit usual;
  getrlimit(RLIMIT_FSIZE, &usual);
  const rlimit small{2'000'000, usual.rlim_max};
  signal(SIGXFSZ, SIG_IGN);
  for (const int rows : {30'000, 50'000}) {  // They fit once, or not at all.
    CAPTURE(rows);
    int code = kExportDone;
    setrlimit(RLIMIT_FSIZE, &small);
    try {
      Workbook book(folder / "full.xlsx", folder.path);
      for (int i = 0; i < rows; ++i) {
        book.beginRow();
        book.number(0, 1, nullptr);
      }
      book.finish();
    } catch (const ExportFailure& failure) {
      code = failure.code;
    }
    setrlimit(RLIMIT_FSIZE, &usual);
    CHECK(code == kExportDiskFull);
  }
}
