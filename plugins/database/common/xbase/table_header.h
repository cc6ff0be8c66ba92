// The places of the fields in the header of a table; table.h says what it means.
#pragma once
#include <cstddef>
#include <cstdint>

namespace vr::xbase {

inline constexpr size_t kTableHeadSize = 32;
inline constexpr size_t kDateAt = 1, kRowCountAt = 4, kFirstRowAt = 8, kRowLengthAt = 10, kEncryptedAt = 15,
                        kTableNoteAt = 16, kLanguageAt = 29;

inline constexpr size_t kColumnSize = 32, kColumnNameSize = 11;
inline constexpr size_t kLetterAt = 11, kWidthAt = 16, kDecimalsAt = 17, kColumnFlagsAt = 18,
                        kColumnNoteAt = 20;
inline constexpr char kEndOfColumns = 0x0D, kEndOfRows = 0x1A;

}  // namespace vr::xbase
