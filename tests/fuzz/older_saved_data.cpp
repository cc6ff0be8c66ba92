// The saved data of an older report are refused or read without harm. The input is a list of changes to a
// small set: 1 byte which part, 2 bytes where, 1 byte what. Its parts are the header, the three files as they
// are before they are compressed, and their compressed records.
#include "report/sources/data_source_manager.h"
#include "support/older_records.h"

using namespace vr;

namespace {

void change(char* bytes, size_t size, const uint8_t* how) {
  if (size) bytes[size_t(how[1] << 8 | how[2]) % size] = char(how[3]);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static KeptReport report;
  static const OlderRecords whole = [] {
    report.show("O.Note");
    OlderRecords saved(
        {{1, "b", 2, "first"}, {2, "\xD6\x80", {}, {}}, {3, "ab", -1.5, "third"}, {4, "d", 4, ""}});
    saved.setOrder({2, 3, 0, 1});
    return saved;
  }();
  OlderRecords saved = whole;
  std::string* const files[] = {&saved.records, &saved.memos, &saved.order};
  std::vector<const uint8_t*> ofBlocks;
  for (size_t i = 0; i + 4 <= size && i < 100; i += 4) {
    const size_t part = data[i] % 5;
    if (part == 0) change(reinterpret_cast<char*>(&saved.header), sizeof saved.header, data + i);
    if (part >= 1 && part <= 3) change(files[part - 1]->data(), files[part - 1]->size(), data + i);
    if (part == 4) ofBlocks.push_back(data + i);
  }
  std::string blocks = saved.blocks();
  for (const uint8_t* how : ofBlocks) change(blocks.data(), blocks.size(), how);

  try {
    report.document().GetDataSourceManager()->DropAll();
    saved.attachTo(report, std::move(blocks));
    DataSourceUse source;
    report.readRecords(source);
  } catch (const std::runtime_error&) {
    // What is refused does no harm.
  }
  return 0;
}
