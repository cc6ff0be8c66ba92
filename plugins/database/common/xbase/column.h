// The columns of a table, and how a row holds their values.
//
//   C        text, filled with blanks
//   N, F     a decimal number as text
//   D        the text YYYYMMDD
//   L        T, Y, F or N in either case
//   I        a 4-byte integer
//   Y        an 8-byte integer that counts ten-thousandths
//   B        in FoxPro, 8 bytes wide, a double; in dBASE a binary memo
//   T        4 bytes of Julian day, 4 bytes of milliseconds since midnight
//   M, G, P  the block of a memo, as a decimal text or in 4 bytes; G and P are binary
//
// Binary numbers are little-endian. A blank number, date, logical value or block is null.
#pragma once
#include <string>

#include "plugins/database/common/cells/cell.h"
#include "values/field_type.h"

namespace vr::xbase {

using cells::Cell;
using cells::CellKind;

// Reads the bytes of a value. A text is still in its code page, and a memo is the number of its block. Bytes
// that are no value of the type come as a text.
using CellReader = Cell (*)(std::string_view bytes);

struct Column {
  std::string name;
  // What the name would be if the option for DOS strings were the other way; empty when that changes nothing.
  std::string otherName;
  FieldType type = FieldType::String;  // PersistentMemo and Blob lie in the memo file.
  CellReader read = nullptr;
  uint16_t offset = 0, width = 0, decimals = 0;
  // The bit of the row that is set when the value is null. The mask is 0 for a column that has none.
  uint16_t nullOffset = 0;
  uint8_t nullMask = 0;
  uint32_t note = 0;  // What the program that has written the table keeps here; others pass over it.

  bool isInMemoFile() const { return type == FieldType::PersistentMemo || type == FieldType::Blob; }
};

// Sets the type and the reader of a column of that letter. Answers false when its values cannot be read.
bool setColumnType(Column&, char letter);

}  // namespace vr::xbase
