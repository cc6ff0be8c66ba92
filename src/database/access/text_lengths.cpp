/*
 * Converts column lengths from code page bytes to UTF-8 bytes and back to letters, with the ending
 * zero counted in both forms. Widening works in place, so a second call on the same connection
 * would enlarge its string columns again.
 */
#include "database/access/text_lengths.h"

#include <algorithm>

#include "database/access/connection_record.h"

namespace vr {

uint16_t lengthInUtf8(uint16_t codePageLength) {
  // A length of 11 gives 3 * 10 + 1 = 31; from 21846 on the result stops at 65535 instead of
  // wrapping round.
  return codePageLength ? uint16_t(std::min(3 * (codePageLength - 1) + 1, int(UINT16_MAX))) : 0;
}

uint32_t lettersIn(uint32_t lengthInUtf8) {
  return lengthInUtf8 ? (lengthInUtf8 - 1) / 3 : 0;
}

void DBWidenTextColumns(DBConnectionRecord& connection) {
  for (auto& table : connection.Tables())
    for (DBFieldRecord& field : table->fields)
      if (field.type == FieldType::String)
        for (uint16_t* length : {&field.length, &field.keyLength}) *length = lengthInUtf8(*length);
}

}  // namespace vr
