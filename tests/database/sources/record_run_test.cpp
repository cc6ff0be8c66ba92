/*
 * Writes one record into a memory file and reads two texts back from it with RecordRun, which
 * accepts a last text without its zero but refuses a record that ends before the second text
 * begins.
 */
#include "database/sources/record_run.h"

#include <doctest/doctest.h>

#include "framework/files/memory_file.h"

using namespace vr;

TEST_CASE("The last text of a record may lack its zero") {
  const struct {
    std::string_view record;
    const char *first, *second;
    bool isRefused = false;
  } cases[] = {
      {{"one\0two\0", 8}, "one", "two"},
      {{"one\0two", 7}, "one", "two"},
      {{"one\0", 4}, "one", "", true},
      {"one", "one", "", true},
  };
  for (const auto& [record, first, second, isRefused] : cases) {
    CAPTURE(record);
    QMTLVDiskFile file(std::make_unique<QMMemFile>());
    uint64_t position = 0;
    REQUIRE(file.WriteRecord(7, std::string(record)) == 0);
    REQUIRE(file.Seek(0, CFile::begin, position) == 0);
    RecordRun run(file, RecordRun::Read);
    std::string texts[2];
    run.Texts(7, {&texts[0], &texts[1]});
    // A refused run still delivers the text before the gap: "one" arrives in both such cases.
    CHECK(texts[0] == first);
    CHECK(texts[1] == second);
    CHECK((run.Result() != 0) == isRefused);
  }
}
