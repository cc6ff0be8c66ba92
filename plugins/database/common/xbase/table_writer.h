// Makes tables of dBASE III, which any program can read, and adds rows to them. table.h and memo_file.h have
// the formats.
//
// Beside a new table lies an index file without an index, because query files keep a table with its .mdx and
// its .dbt. Our own readers order the rows themselves.
#pragma once
#include <optional>
#include <span>

#include "plugins/database/common/xbase/memo_file.h"

namespace vr::xbase {

struct NewColumn {
  std::string name;  // In the table's code page. Letters behind the tenth are cut off.
  char letter = 'C';
  uint16_t width = 0;
  uint8_t decimals = 0;
  uint32_t note = 0;  // For whoever writes the table. Others pass over it.
};

// Every call throws Failure, or CFileException.
class TableWriter {
 public:
  struct Form {
    bool hasMemos = false;  // Otherwise a memo file is made for the first memo.
    uint16_t note = 0;
  };
  // Makes an empty table in the place of what is there.
  static void create(const std::string& path, std::span<const NewColumn>, Form);

  // Refuses tables of other versions.
  explicit TableWriter(std::string path);

  uint32_t rowCount() const { return rowCount_; }
  uint16_t rowLength() const { return rowLength_; }

  uint32_t addMemo(std::string_view bytes);  // Answers its block, which the row has as memoNumber.
  void addRow(std::string_view row);         // The row's first byte is a blank.
  void flush();                              // The files are whole again, for those who read them.

 private:
  const std::string path_;
  CFile rows_;
  std::optional<MemoWriter> memos_;
  uint32_t rowCount_ = 0;
  uint16_t firstRow_ = 0, rowLength_ = 0;
};

inline constexpr uint16_t kMemoNumberWidth = 10;
std::string memoNumber(uint32_t block);  // As a row holds it.

}  // namespace vr::xbase
