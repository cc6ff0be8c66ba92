/*
 * Translates a table into the description that the engine works with, and the keys of index files
 * into lists of field positions. The description has to be made first, because an index names its
 * fields by their positions in it. indexesOf begins with one index for each field and adds the
 * keys of the .mdx beside the table; addIndexKeys also takes the keys of other index files, which
 * it marks with the file's name.
 */
#include "plugins/database/common/xbase/description.h"

#include "database/drivers/whole_numbers_api.h"
#include "framework/base/path.h"

namespace vr::xbase {
namespace {

// The size counts the closing zero: 23 characters make 24 bytes.
constexpr uint16_t kTimestampTextLength = sizeof "2024-02-29 13:05:00.125";
constexpr uint16_t kMemoSlotLength = 8;  // What reports have stored for the memos of this driver.

uint16_t fieldLengthOf(const Column& column, FieldType type) {
  if (column.isInMemoFile()) return kMemoSlotLength;
  if (type != FieldType::String) return FixedSizeOf(type);
  if (column.type == FieldType::DateTime) return kTimestampTextLength;
  // A text column of width 10 gets 3 * 10 + 1 = 31 bytes, the last for the closing zero. From a
  // width of 21845 on the sum would no longer fit 16 bits, so it stops at 65535.
  return uint16_t(std::min<size_t>(kMostBytesPerCodePageByte * column.width + 1, UINT16_MAX));
}

// Empty unless each part names a field, perhaps behind an alias and "->".
std::vector<uint16_t> keyFieldsOf(std::string_view expression, const TableDescription& table) {
  std::vector<uint16_t> positions;
  // For "LAST+FIRST" the parts start at 0 and 5, and the next start, 11, lies behind the 10
  // characters and ends the loop. Because of "<=", an empty part behind a last "+" is looked up
  // too.
  for (size_t start = 0; start <= expression.size();) {
    std::string_view part = expression.substr(start, expression.find('+', start) - start);
    start += part.size() + 1;
    if (const size_t arrow = part.find("->"); arrow != part.npos && part.find('(') == part.npos)
      part.remove_prefix(arrow + 2);
    const FieldDescription* field = findByName(table.fields, cells::withoutBlanks(part));
    // One part that is no field refuses the whole expression: a key without that part would have
    // another order than the index.
    if (!field) return {};
    positions.push_back(uint16_t(field - table.fields.data()));
  }
  return positions;
}

}  // namespace

TableDescription descriptionOf(const Table& table, FieldType timestamps) {
  TableDescription description{.name = QMSplitPath(table.path()).name};
  for (const Column& column : table.columns()) {
    const FieldType type = column.type == FieldType::DateTime ? timestamps : column.type;
    const uint16_t length = fieldLengthOf(column, type);
    // The second driver word then holds a mark in place of the 0 decimals.
    const bool isWhole = type == FieldType::Number && !column.decimals;
    description.fields.push_back({.name = column.name,
                                  .type = type,
                                  .length = length,
                                  .driverWord1 = column.width,
                                  .driverWord2 = isWhole ? kColumnOfWholeNumbers : column.decimals,
                                  .keyLength = length});
  }
  return description;
}

TableIndexes columnIndexesOf(const TableDescription& table) {
  TableIndexes indexes;
  for (size_t field = 0; field < table.fields.size(); ++field)
    indexes.indexes.push_back({.keyFields = {uint16_t(field)}});
  return indexes;
}

// No index counts as unique: that word of a header only says that the tree leaves out the repeated keys.
void addIndexKeys(TableIndexes& indexes, const Table& table, const TableDescription& description,
                  const std::vector<IndexKey>& keys, const std::string& fileName) {
  // Decoded texts may lie in this room, which the next call of decode uses again. That is why
  // keyFieldsOf answers with positions and the tag is copied into a string of its own.
  std::string room;
  for (const IndexKey& key : keys) {
    std::vector<uint16_t> fields = keyFieldsOf(table.decoder().decode(key.expression, room), description);
    if (fields.empty()) continue;
    indexes.indexes.push_back({.keyFields = std::move(fields),
                               .defaultFile = fileName.empty(),
                               .defaultTag = key.tag.empty(),
                               .fileName = fileName,
                               .tagName = std::string(table.decoder().decode(key.tag, room)),
                               .ascending = !key.descending});
  }
}

TableIndexes indexesOf(const Table& table, const TableDescription& description) {
  // These come first, so that the index at a position is that of the field at the same position.
  TableIndexes indexes = columnIndexesOf(description);
  try {
    auto file = SourceFile::beside(table.path(), ".mdx");
    // A missing .mdx and one that is no such index are treated alike: only the indexes of the
    // columns remain.
    const auto keys = file ? readIndexKeys(*file) : std::nullopt;
    if (keys) addIndexKeys(indexes, table, description, *keys, /*fileName=*/"");
  } catch (const Failure&) {
    // The table can be read and linked without it.
  }
  return indexes;
}

}  // namespace vr::xbase
