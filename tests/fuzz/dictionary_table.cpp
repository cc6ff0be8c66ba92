// Any bytes are read as a table of a dictionary without harm. Behind the text "<>" follow its memos. The
// record has a text, a number, a word and a memo in turn, whatever the columns are.
//
// The order of a key has the same rows as the file, and each row is found by its own key.
#include <cstdlib>
#include <fstream>

#include "plugins/database/x2ixbse/open_table.h"
#include "support/folder.h"

using namespace vr;
using namespace vr::xbase;

static void must(bool holds) {
  if (!holds) abort();
}

constexpr DictRecordField kForms[] = {{"", 11, 0, 0, 21, 'C', 20},
                                      {"", 5, 0, 0, 8, 'N', 4},
                                      {"", 3, 0, 0, 8, 'N', 2},
                                      {"", 11, 0, 0, 10, 'M', 40}};
constexpr const char* kNames[] = {"A", "B", "C", "D", "E", "F", "G", "H"};

static void readAll(OpenTable& table, size_t fieldCount) {
  std::vector<DictRecordField> fields;
  std::vector<const DictRecordField*> pointers;
  uint16_t length = 0;
  for (size_t i = 0; i < fieldCount; ++i) {
    DictRecordField& field = fields.emplace_back(kForms[i % std::size(kForms)]);
    field.name = kNames[i];
    field.number = uint16_t(i);
    field.offset = length;
    length += field.size;
  }
  for (const DictRecordField& field : fields) pointers.push_back(&field);
  const DictKeyPart part{kNames[0], 11, 21, 0};
  const DictKeyPart* const parts[] = {&part};

  std::string record(length, '\0');
  std::vector<std::string> keys;
  OpenTable::Request next{.first = true, .keyParts = parts, .fields = pointers};
  for (; table.read(next, record.data()); next.first = false) {
    keys.push_back(record.substr(0, kForms[0].size));
    if (fieldCount > 3) table.readMemo(valueAs<uint32_t>(&record[fields[3].offset]));
  }

  size_t count = 0;
  next.search = XbaseSearch::NextInTag;
  for (next.first = true; table.read(next, record.data()); next.first = false) ++count;
  must(count == keys.size());

  next.search = XbaseSearch::Equal;
  for (const std::string& key : keys) {
    next.key = key.data();
    must(table.read(next, record.data()) && record.starts_with(key));
  }
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TestFolder folder;
  const std::string bytes(reinterpret_cast<const char*>(data), size), path = folder / "t.dbf";
  const size_t mark = bytes.find("<>");
  std::ofstream(path, std::ios::binary) << bytes.substr(0, mark);
  std::ofstream(folder / "t.dbt", std::ios::binary) << (mark == bytes.npos ? "" : bytes.substr(mark + 2));
  try {
    OpenTable table(path, (folder / "t.dbt").c_str());
    readAll(table, 1 + size % std::size(kNames));
  } catch (const Failure& failure) {
    must(failure.code != DriverCode::Ok);
  }
  return 0;
}
