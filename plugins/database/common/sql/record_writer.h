// Fills one table's part of a record from the rows of a query. All that can be decided before the first row
// is decided when it is made.
#pragma once
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/cells/field_values.h"
#include "plugins/database/common/sql/select.h"

namespace vr::sql {

// Where the values of fields go, and their flags for null.
struct FieldArea {
  std::byte* values = nullptr;
  DriverFlag* nulls = nullptr;
};

enum class LongTexts { AreCut, Fail };

// Writes the fields of one area.
class RecordWriter {
 public:
  // The field's value is the cell at this position of each row. Its flag for null follows that of the field
  // added before. Throws Failure for a type that cannot be written, or not in that length.
  void addField(std::string name, size_t cell, FieldType, uint16_t offset, uint16_t length,
                LongTexts = LongTexts::AreCut);

  // Throws Failure, naming the field, for a value that does not fit its type; TextTooLong is one.
  void write(const Cell* row, FieldArea area) {
    if (!fields_.empty()) writeFields(row, area);
  }

  // The memo or blob to which a slot of the last record refers, as newDriverMemo makes it. It outlasts its
  // row, until the next one is written. Null when the reference is none of that record.
  char* newMemo(const std::byte* slot) const;

 private:
  struct Field {
    FieldWriter write;  // Null for a memo or blob.
    uint32_t cell;
    uint16_t offset, length;
  };
  struct Extra {
    std::string name;
    FieldType type;
    MemoReference reference = 0;
    std::string memo;
  };
  Extra& extraOf(const Field& field) { return extras_[size_t(&field - fields_.data())]; }
  void writeFields(const Cell* row, FieldArea);
  Written writeMemo(const Cell&, char* slot, Extra&);

  // What each row needs lies close together; the rest of a field has the same position in `extras_`.
  std::vector<Field> fields_;
  std::vector<Extra> extras_;
  MemoReference lastReference_ = 0;
};

}  // namespace vr::sql
