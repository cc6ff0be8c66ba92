// Older reports and dictionaries count the bytes that a column's texts take in their code page, and the zero
// that ends them. Each byte but the zero may take three in UTF-8.
#pragma once
#include <cstdint>

namespace vr {

class DBConnectionRecord;

uint16_t lengthInUtf8(uint16_t codePageLength);
uint32_t lettersIn(uint32_t lengthInUtf8);  // How many letters a column of this length has room for.
// Gives the columns of all tables the room that their texts need.
void DBWidenTextColumns(DBConnectionRecord&);

}  // namespace vr
