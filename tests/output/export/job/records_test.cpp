// Which records a library gets, and what surrounds them.
#include "output/export/job/recorded_export.h"
#include "support/kept_report.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Cities lie inside countries, so a record can begin or end the city alone, or both groups.
struct Grouped : KeptReport {
  explicit Grouped(int orders = 6) : KeptReport(orders) {
    addGroup(field("O.Country"));
    addGroup(field("O.City"));
  }
};

// "1:20!": the record's number, the groups that begin and end there, and a mark for the last one.
std::string groupsOf(const ExportRecordInfo& record) {
  return std::to_string(record.recordNumber) + ":" + std::to_string(record.groupsBegun) +
         std::to_string(record.groupsEnded) + (record.isLast ? "!" : "");
}

}  // namespace

TEST_CASE("Records come with the groups that begin and end there") {
  Grouped report;
  {
    RecordedExport newer;
    newer.recorder.onRecord = [&](const ExportRecordInfo& record) {
      newer.recorder.note(groupsOf(record));
      return 0;
    };
    must(newer.run(report.document()));
    // Records 3 and 4 share a country but not a city: 3:21 begins both groups and ends the city,
    // 4:12 begins a city and ends both.
    CHECK(newer.recorder.log == "init start 1:22 2:22 3:21 4:12 5:22 6:22! end done");
  }
  RecordedExport older("older_recorder", "k7molder.so");
  older.recorder.version = kExportVersion500;
  must(older.run(report.document()));
  // The numbers equal the second digits above, the groups that end at each record. The third is 1
  // because its country goes on.
  CHECK(older.recorder.log == "init start 2 2 1 2 2 2! end done");
}

TEST_CASE("A view of a group has the headers and footers of that group and of those inside it") {
  const struct {
    GroupPath view;
    // Record numbers start at 1 in each view. The country at place 1 has two records in different
    // cities, so the first ends its city alone and the second begins its city alone.
    const char* records;
  } kCases[] = {{{1, {1}}, "init start 1:21 2:12! end done"}, {{2, {1, 0}}, "init start 1:22! end done"}};
  Grouped report(9);
  RecordedExport exported;
  exported.recorder.onRecord = [&](const ExportRecordInfo& record) {
    exported.recorder.note(groupsOf(record));
    return 0;
  };
  for (auto& c : kCases) {
    // Notes are appended, so without this the second view would be compared with the log of both.
    exported.recorder.log.clear();
    exported.view.groupPath = c.view;
    must(exported.run(report.document()));
    CHECK(exported.recorder.log == c.records);
  }
}

TEST_CASE("A report without records gives one call, and a design needs no records at all") {
  RecordedExport exported;
  exported.recorder.onRecord = [&](const ExportRecordInfo& record) {
    exported.recorder.note(std::to_string(record.recordNumber) + (record.isLast ? "!" : ""));
    return 0;
  };
  must(exported.run(Grouped(0).document()));
  // With no rows the record number is 0, and that call already counts as the last.
  CHECK(exported.recorder.log == "init start 0! end done");

  Grouped report;
  exported.recorder.log.clear();
  exported.recorder.format.feed = ExportFeed::Design;
  must(exported.run(report.document()));
  CHECK(exported.recorder.log == "init start end done");
  // The log cannot tell rows that were read and dropped from rows that were not asked for; the
  // server's count can.
  CHECK(report.database().server().rowsRead == 0);
}

TEST_CASE("A library learns the path of a record's groups") {
  Grouped report;
  RecordedExport exported;
  std::string paths;
  exported.recorder.onRecord = [&](const ExportRecordInfo&) {
    // Level 9 lies deeper than the two groups and gets the path of the innermost one, as level 1
    // does. So each record adds three paths, for the fourth " 2 2.1 2.1".
    for (uint32_t level : {0, 1, 9}) {
      uint32_t values[2] = {};
      ExportGroupPath path{.values = values};
      REQUIRE(exported.recorder.job.GetGroupPath(exported.recorder.job.context, level, &path) == kExportDone);
      for (uint16_t i = 0; i < path.count; ++i) paths += (i ? "." : " ") + std::to_string(values[i]);
    }
    return 0;
  };
  must(exported.run(report.document()));
  CHECK(paths == " 0 0.0 0.0 1 1.0 1.0 2 2.0 2.0 2 2.1 2.1 3 3.0 3.0 4 4.0 4.0");
}
