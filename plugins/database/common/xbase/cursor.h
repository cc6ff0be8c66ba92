// One read of a table: record by record, or by look-ups. It fills the fields that a stored description asks
// for, in their stored types (see "Records" in driver_api.h).
#pragma once
#include "plugins/database/common/xbase/key_order.h"

namespace vr::xbase {

// Where the values of fields go, and their flags for null.
struct Area {
  std::byte* values = nullptr;
  DriverFlag* nulls = nullptr;
};

class Cursor {
 public:
  // The table must outlive the cursor. Throws for a field that the table lacks. The key is made of the fields
  // of the chosen indexes; without one, rows come in the order of the file.
  Cursor(Table&, const TableDescription&, const TableIndexes&, RowFilter = {});

  // Delivers the next record, and answers false at the end. `skipped` counts the rows before it in the file
  // that lie outside the ranges.
  bool readNext(Area record, Area keys, uint32_t& skipped);

  // Throws for a text that has outgrown the key: nobody could look it up.
  void expectLookUps();
  // Finds the rows that match a key, as KeyOrder does; readMatch then delivers them one by one.
  void seek(const std::byte* key, const DriverFlag* partNulls, size_t partCount, bool partial);
  bool readMatch(Area record, Area keys);

  // What a slot of any record of this read refers to, as newDriverMemo makes it.
  char* newMemo(const std::byte* slot);

 private:
  struct Field {
    FieldReader reader;
    uint16_t offset;
    uint32_t memoNumber = 0;  // A memo's position among those of the read.
  };
  Field fieldAt(const FieldDescription&, uint16_t offset, uint16_t length);
  void chooseKey(const TableDescription&, const TableIndexes&);
  KeyOrder& order();
  void deliver(uint32_t rowNumber, Area record, Area keys);
  void fill(const std::vector<Field>&, uint32_t rowNumber, const char* row, Area) const;

  Table& table_;
  const RowFilter filter_;
  std::vector<Field> recordFields_, keyFields_;
  std::vector<FieldReader> memos_;

  std::vector<FieldReader> orderFields_;
  bool descending_ = false;
  std::optional<KeyOrder> order_;         // It is made when it is first needed.
  std::vector<uint32_t> rowsDescending_;  // the same

  uint32_t next_ = 0;  // A row of the file, or a position in the order.
  KeyOrder::Matches matches_;
};

}  // namespace vr::xbase
