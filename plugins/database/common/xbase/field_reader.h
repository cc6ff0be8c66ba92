// Takes one field of a stored description from the rows of a table.
#pragma once
#include "database/drivers/description_api.h"
#include "plugins/database/common/cells/field_values.h"
#include "plugins/database/common/xbase/table.h"

namespace vr::xbase {

class FieldReader {
 public:
  // Finds the column by the field's name. Throws when there is none, or when no value of the field's type
  // fits a slot of that length.
  FieldReader(Table&, const std::string& name, FieldType, uint16_t length);

  const Column& column() const { return *column_; }
  FieldType type() const { return type_; }
  uint16_t length() const { return length_; }
  bool isMemo() const { return !writer_; }  // Or a blob; its slot holds a reference.
  // Whether some texts of the column may be too long, as the report was saved before it was widened.
  bool isOutgrown() const { return isOutgrown_; }

  // Puts the value of a field that is no memo into the slot, and answers false for null. Throws, naming the
  // column, for a value that does not fit the type.
  bool write(const char* row, char* slot) const {
    const Cell cell = table_->cell(row, *column_);
    if (cell.kind == CellKind::Null) return false;
    const cells::Written written = writer_(cell, slot, length_);
    if (written == cells::Written::Misfit) cells::failOnMisfit(column_->name, cell, type_, length_);
    return written == cells::Written::Value;
  }

 private:
  Table* table_;
  const Column* column_;
  cells::FieldWriter writer_;
  FieldType type_;
  uint16_t length_;
  bool isOutgrown_ = false;
};

// What the slot of a memo holds.
using MemoReference = uint32_t;

// Whether values of the type are ordered by orderedValue.
constexpr bool isOrderedAsNumber(FieldType type) {
  return FixedSizeOf(type) != 0;
}
// A number that orders the values of one such type as they are ordered themselves.
double orderedValue(FieldType, const char* slot);

}  // namespace vr::xbase
