// Which records a library gets, and what surrounds them.
#include "output/export/job/recorded_export.h"
#include "support/kept_report.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

struct Grouped : KeptReport {
  explicit Grouped(int orders = 6) : KeptReport(orders) {
    addGroup(field("O.Country"));
    addGroup(field("O.City"));
  }
};

}  // namespace

TEST_CASE("Records come with the groups that begin and end there") {
  Grouped report;
  {
    RecordedExport newer;
    newer.recorder.onRecord = [&](const ExportRecordInfo& record) {
      newer.recorder.note(std::to_string(record.recordNumber) + ":" + std::to_string(record.groupsBegun) +
                          std::to_string(record.groupsEnded) + (record.isLast ? "!" : ""));
      return 0;
    };
    must(newer.run(report.document()));
    CHECK(newer.recorder.log == "init start 1:22 2:22 3:21 4:12 5:22 6:22! end done");
  }
  RecordedExport older("older_recorder", "k7molder.so");
  older.recorder.version = kExportVersion500;
  must(older.run(report.document()));
  CHECK(older.recorder.log == "init start 2 2 1 2 2 2! end done");
}
