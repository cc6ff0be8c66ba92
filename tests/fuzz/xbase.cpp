// Any bytes are read as an xBase table, its memo file and an index file without harm. The table comes first;
// behind the text "<>" follow the bytes that stand for the other two.
//
// What can be read is read in the order of the file and in that of each column, and both give as many
// records.
#include <cstdlib>

#include "plugins/database/common/xbase/cursor.h"
#include "plugins/database/common/xbase/description.h"

using namespace vr;
using namespace vr::xbase;

constexpr size_t kMostFieldsRead = 12, kMostFieldLength = 1000;

static void must(bool holds) {
  if (!holds) abort();
}

// Answers how many records there were. The value of the key field in each must find that record again.
static uint32_t readAll(Table& table, const TableDescription& description, const TableIndexes& indexes) {
  std::vector<std::byte> values(description.recordLength);
  std::vector<DriverFlag> nulls(description.fields.size());
  Cursor cursor(table, description, indexes);
  uint32_t count = 0;
  for (uint32_t skipped; cursor.readNext({values.data(), nulls.data()}, {}, skipped); ++count) {
    for (size_t i = 0; i < nulls.size(); ++i) {
      const FieldDescription& field = description.fields[i];
      const std::byte* slot = values.data() + field.recordOffset;
      if (IsMemoType(field.type) || IsBinaryType(field.type)) {
        char* memo = cursor.newMemo(slot);
        must(!memo == bool(nulls[i]));
        freeDriverText(&memo);
      } else if (!indexes.chosen.empty() && indexes.chosen[0] == i) {
        std::vector<std::byte> found(values.size());
        std::vector<DriverFlag> foundNulls(nulls.size());
        cursor.seek(slot, &nulls[i], 1, /*partial=*/count % 2);
        must(cursor.readMatch({found.data(), foundNulls.data()}, {}) == !nulls[i]);
      }
    }
  }
  return count;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string bytes(reinterpret_cast<const char*>(data), size);
  const size_t mark = bytes.find("<>");
  const std::string rest = mark == bytes.npos ? "" : bytes.substr(mark + 2);
  try {
    const auto table = Table::open(SourceFile("t.dbf", bytes.substr(0, mark)), {}, SourceFile("t.dbt", rest));
    if (!table) return 0;
    TableDescription description = descriptionOf(*table, size % 2 ? FieldType::DateTime : FieldType::String);
    if (description.fields.size() > kMostFieldsRead) description.fields.resize(kMostFieldsRead);
    for (FieldDescription& field : description.fields) {
      field.keyLength = field.length = std::min<uint16_t>(field.length, kMostFieldLength);
      field.inRecord = true;
      field.recordOffset = description.recordLength;
      description.recordLength += field.length;
    }

    TableIndexes indexes = columnIndexesOf(description);
    for (const char* name : {"t.ndx", "t.ntx", "t.mdx"}) {
      SourceFile file(name, rest);
      if (const auto keys = readIndexKeys(file)) addIndexKeys(indexes, *table, description, *keys, name);
    }
    must(keysLieIn(indexes, description));

    must(readAll(*table, description, indexes) == table->countLiveRows());
    for (uint16_t column = 0; column < description.fields.size(); ++column) {
      indexes.chosen = {column};
      must(readAll(*table, description, indexes) == table->countLiveRows());
    }
  } catch (const Failure& failure) {
    must(failure.code != DriverCode::Ok);
  }
  return 0;
}
