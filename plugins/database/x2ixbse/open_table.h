// A table whose rows are read, sought by key, and added.
#pragma once
#include <map>
#include <span>

#include "database/dictionary/files/xbase_access_api.h"
#include "plugins/database/common/xbase/table.h"
#include "plugins/database/common/xbase/table_writer.h"

namespace vr::xbase {

// Every call throws Failure, or CFileException.
class OpenTable {
 public:
  // The table's file and its memo file must be there. Without a memo path the table has no memos.
  OpenTable(std::string path, const char* memoPath);

  struct Request {
    XbaseSearch search = XbaseSearch::NextInFile;
    bool first = false;         // The first row is next, instead of the one behind the last that was read.
    const char* key = nullptr;  // Only for a search by key. Without one, `keyParts` still tell the order.
    std::span<const DictKeyPart* const> keyParts;
    std::span<const DictRecordField* const> fields;  // What the record has.
  };
  // Fills the record from the row that is sought. Answers false when there is none; then the next row is that
  // behind the last one that was read.
  bool read(const Request&, char* record);
  std::string& readMemo(uint32_t block);  // The text stays until the next call. Block 0 is an empty memo.

  // Sets a value of the row that is added next. What is not set is blank.
  void putText(int32_t position, std::string_view text);
  void putMemo(int32_t position, std::string_view text);
  void putNumber(int32_t position, double number);
  void addRow();
  void flush();

 private:
  // The live rows in the order of some fields. Those with equal keys keep the order of the file.
  struct Order {
    std::vector<std::pair<std::string, uint32_t>> rows;
    size_t place = 0;  // Of the row that was read last.
  };
  Table& table();  // With all rows.
  TableWriter& writer();
  const Column& columnToPut(int32_t position) const;

  std::optional<uint32_t> find(const Request&);
  std::optional<uint32_t> findInFile(bool first);
  Order& orderOf(std::span<const DictRecordField* const> keyFields);
  void readField(const char* row, const DictRecordField&, char* to);

  const std::string path_, memoPath_;
  std::unique_ptr<Table> table_;  // It may lack the rows that were added last.
  std::optional<MemoFile> memos_;
  std::string memo_;
  std::map<std::vector<uint16_t>, Order> orders_;  // By the numbers of the fields.
  std::optional<uint32_t> current_;

  std::optional<TableWriter> writer_;
  std::string nextRow_;
};

}  // namespace vr::xbase
