// How the two records of a data source are laid out. Reports store these numbers with their data.
//
//   each record         presence bits, the columns and SQL expressions, its number in the order of reading 4
//     its formulas      presence bits, the numbers of its groups in original order 4 each, the values
//   known before        presence bits of the columns, then of the special fields 2, the columns, the special
//                       fields
//     its formulas      presence bits, the values
#pragma once
#include <cstdint>

namespace vr {

struct LayoutNumbers {
  // ---- Counts. Each of these fields has a presence bit.
  uint16_t beforeReadingColumns = 0, memoColumns = 0, otherColumns = 0;
  uint16_t beforeReadingFormulas = 0;
  uint16_t whileReadingFormulas = 0;  // with the groups' numbers
  uint16_t specialFields = 0;

  // ---- Lengths in bytes
  uint16_t recordLength = 5;         // of a record without columns: presence bits, and its number
  uint16_t whileReadingLength = 0;   // the formulas of each record
  uint16_t constantLength = 1;       // the columns that are known before reading, with their presence bits
  uint16_t specialLength = 2;        // the special fields, with their presence bits
  uint16_t beforeReadingLength = 0;  // the formulas that are evaluated before reading

  // Whether saved data must hold the record of what is known before reading. Special fields alone do not need
  // it: each run finds them out anew.
  bool HasConstantRecords() const { return beforeReadingFormulas || beforeReadingColumns; }
  bool operator==(const LayoutNumbers&) const = default;
};

}  // namespace vr
