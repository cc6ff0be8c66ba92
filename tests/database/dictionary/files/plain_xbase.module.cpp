// An xBase access library that keeps each table as text: a row ends with the byte 1E and a cell with 1F. The
// first row has the columns' names. The index file lists the tags, and the memos stand in the table.
//
// It also reads real tables with the memo files of dBASE III:
//   0: 03, or 83 with memos; 4: count of rows (4 bytes), 8: start of the rows (2), 10: length of a row (2)
//   32: for each column 32 bytes, with its name (11), its type (1) and at 16 its width (1)
// A row begins with its mark of deletion. A memo begins at a block of 512 bytes and ends with the byte 1A.
#include <strings.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <iterator>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "database/dictionary/files/xbase_access_api.h"

using namespace vr;

namespace {

using Row = std::vector<std::string>;
struct Table {
  std::string path;
  Row names;
  std::vector<Row> rows;
  Row next;
  size_t position = 0;
};
std::map<XbaseHandle, Table> tables;
XbaseHandle lastHandle = 0;
std::vector<std::string> memos;

void write(const std::string& path, const std::string& text) {
  std::ofstream(path, std::ios::app | std::ios::binary) << text;
}
std::string stored(const Row& row) {
  std::string text;
  for (const std::string& cell : row) text += cell + '\x1F';
  return text + '\x1E';
}

enum { Word = 3, Number = 5 };
std::string sortable(int kind, const std::string& value) {
  return kind == Word || kind == Number ? std::string(10 - value.size(), '0') + value : value + ' ';
}
std::string keyOf(const Table& table, const Row& row, const DictKeyLayout& layout) {
  std::string key;
  for (uint32_t i = 0; i < layout.count; ++i) {
    const DictKeyPart& part = *layout.parts[i];
    const auto column =
        std::ranges::find_if(
            table.names, [&](const std::string& name) { return strcasecmp(name.c_str(), part.name) == 0; }) -
        table.names.begin();
    key += sortable(part.kind, row[size_t(column)]);
  }
  return key;
}
std::string keyOf(const void* bytes, const DictKeyLayout& layout) {
  std::string key;
  for (uint32_t i = 0; i < layout.count; ++i) {
    const DictKeyPart& part = *layout.parts[i];
    const char* at = static_cast<const char*>(bytes) + part.offset;
    uint32_t number = 0;
    if (part.kind == Word || part.kind == Number) std::memcpy(&number, at, part.kind == Word ? 2 : 4);
    key += sortable(part.kind, part.kind == Word || part.kind == Number ? std::to_string(number) : at);
  }
  return key;
}

std::string contentOf(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

bool isRealTable(const std::string& bytes) {
  return bytes.starts_with('\x03') || bytes.starts_with('\x83');
}

void readRealTable(const std::string& bytes, const std::string& memoBytes, Table& table) {
  const auto number = [&](size_t at, int size) {
    uint32_t value = 0;
    std::memcpy(&value, bytes.data() + at, size_t(size));
    return value;
  };
  const uint32_t rowCount = number(4, 4), start = number(8, 2), rowLength = number(10, 2);
  for (size_t at = 32; bytes[at] != '\r'; at += 32) table.names.push_back(bytes.c_str() + at);
  for (uint32_t i = 0; i < rowCount; ++i) {
    Row row;
    size_t at = start + i * rowLength + 1;
    for (size_t column = 32; bytes[column] != '\r'; column += 32) {
      const size_t width = number(column + 16, 1);
      std::string cell = bytes.substr(at, width);
      cell.erase(cell.find_last_not_of(' ') + 1);
      cell.erase(0, bytes[column + 11] == 'C' ? 0 : cell.find_first_not_of(' '));
      if (bytes[column + 11] == 'M' && !cell.empty()) {
        const size_t memo = std::stoul(cell) * 512;
        cell = memoBytes.substr(memo, memoBytes.find('\x1A', memo) - memo);
      }
      row.push_back(cell);
      at += width;
    }
    table.rows.push_back(row);
  }
}

void put(char* record, const DictRecordField& field, const std::string& value) {
  uint32_t number = 0;
  if (field.type == 'M') {
    memos.push_back(value);
    number = uint32_t(memos.size());
  } else if (field.type == 'N') {
    number = uint32_t(std::stoul(value));
  } else {
    std::memcpy(record + field.offset, value.data(), std::min<size_t>(value.size(), field.size));
    return;
  }
  std::memcpy(record + field.offset, &number, field.kind == Word ? 2 : 4);
}

}  // namespace

extern "C" {

int32_t XDBInitXbase(int32_t) {
  return 0;
}
int32_t XDBTermXbase(int32_t) {
  return 0;
}
int32_t XDBGetMsgFromResource(int32_t result, char* message) {
  std::snprintf(message, 512, "result %d", result);
  return 0;
}

int32_t XDBCreateTableNIndex(const char* path, int32_t fieldCount, const DictFileField* const* fields,
                             int32_t, int32_t tagCount, const DictFileTag* const* tags, int32_t hasMemo) {
  Row names;
  for (int32_t i = 0; i < fieldCount; ++i) names.push_back(fields[i]->name);
  write(path, stored(names));
  const std::string base = std::string(path).substr(0, std::strlen(path) - 4);
  for (int32_t i = 0; i < tagCount; ++i) {
    write(base + ".mdx", tags[i]->name + (" " + std::to_string(tags[i]->keyWidth)));
    for (int32_t k = 0; k < tags[i]->fieldCount; ++k)
      write(base + ".mdx", std::string(" ") + tags[i]->fields[k]->name);
    write(base + ".mdx", "\n");
  }
  if (hasMemo) write(base + ".dbt", "memos");
  return 0;
}

int32_t XDBOpenForWriteAndRead(const char* path, const char* memoPath, int32_t, const char*,
                               XbaseHandle* data, XbaseHandle* memo, XbaseHandle* index, XbaseHandle* tag,
                               int32_t, int32_t) {
  std::ifstream file(path, std::ios::binary);
  if (!file || (memoPath && !std::ifstream(memoPath))) return -7;
  Table table{.path = path};
  const std::string bytes = contentOf(path);
  const bool isReal = isRealTable(bytes);
  if (isReal) readRealTable(bytes, memoPath ? contentOf(memoPath) : "", table);
  for (std::string text, cell; !isReal && std::getline(file, text, '\x1E');) {
    Row row;
    for (std::istringstream cells(text); std::getline(cells, cell, '\x1F');) row.push_back(cell);
    if (table.names.empty())
      table.names = row;
    else
      table.rows.push_back(row);
  }
  *data = *index = *tag = ++lastHandle;
  if (memoPath) *memo = lastHandle;
  tables[*data] = table;
  return 0;
}
int32_t XDBCloseDataFile(XbaseHandle* data, XbaseHandle*, XbaseHandle*, XbaseHandle*, int32_t) {
  return tables.erase(*data) ? 0 : -8;
}
int32_t XDBOpenTag(const char*, XbaseHandle index, XbaseHandle* tag, int32_t) {
  *tag = index;
  return 0;
}
int32_t XDBCloseTag(XbaseHandle) {
  return 0;
}

int32_t XDBPutFieldData(XbaseHandle data, XbaseHandle, const void* value, int32_t type, int32_t fieldNumber,
                        int32_t, int32_t) {
  Table& table = tables[data];
  table.next.resize(table.names.size());
  double number = 0;
  if (type == 'N') std::memcpy(&number, value, sizeof number);
  table.next[size_t(fieldNumber)] =
      type == 'N' ? std::to_string(uint32_t(number)) : static_cast<const char*>(value);
  return 0;
}
int32_t XDBInsertRecordAndTagsForCDW(XbaseHandle data, int32_t, int32_t*, int32_t, const XbaseHandle*,
                                     int32_t) {
  Table& table = tables[data];
  table.rows.push_back(table.next);
  write(table.path, stored(table.next));
  return 0;
}

int32_t XDBReadOrSearchRecordByKey(XbaseHandle* data, XbaseHandle*, const void* key, int32_t,
                                   XbaseSearch search, const DictKeyLayout* layout, int16_t* found,
                                   void* record, const DictRecordField* const* fields, int32_t, int32_t*,
                                   int16_t* hasRead, int32_t first) {
  Table& table = tables[*data];
  std::vector<const Row*> order;
  for (const Row& row : table.rows) order.push_back(&row);
  const auto rowKey = [&](const Row* row) {
    return keyOf(table, *row, *layout);
  };
  if (search != XbaseSearch::NextInFile) std::ranges::stable_sort(order, {}, rowKey);

  table.position = first ? 0 : table.position + 1;
  if (search == XbaseSearch::Equal || search == XbaseSearch::EqualOrGreater) {
    const std::string wanted = keyOf(key, *layout);
    table.position = size_t(std::ranges::lower_bound(order, wanted, {}, rowKey) - order.begin());
    if (search == XbaseSearch::Equal && table.position < order.size() &&
        rowKey(order[table.position]) != wanted)
      return 0;
  }
  if (table.position >= order.size()) return 0;
  *found = *hasRead = 1;
  for (size_t i = 0; i < table.names.size(); ++i)
    put(static_cast<char*>(record), *fields[i], (*order[table.position])[i]);
  return 0;
}
int32_t XDBFetchPersistentMemoField(XbaseHandle, int32_t block, char** text, int32_t) {
  if (block < 1 || size_t(block) > memos.size()) return -9;
  *text = memos[size_t(block) - 1].data();
  return 0;
}
}
