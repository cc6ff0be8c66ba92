// Between cells and the fields of a record. A field has the type that the report has stored, which need not
// be the one that its column would give today.
#pragma once
#include <string>

#include "framework/base/date.h"
#include "plugins/database/common/cells/cell.h"
#include "plugins/database/common/cells/failure.h"
#include "values/field_type.h"

namespace vr::cells {

// What became of a cell. Null: the field is null, and the slot as it was. Misfit: the value does not fit the
// field's type or length.
enum class Written { Value, Null, Misfit };

// Puts a cell that is not null into a slot of that length. A text is cut at a character, and what the slot
// held behind it is zeroed. For all other types an empty text is null.
using FieldWriter = Written (*)(const Cell&, char* slot, uint16_t length);

// The writer for fields of a type and length. Null for memos, blobs and unknown types, and for a length too
// short for the type.
FieldWriter fieldWriter(FieldType, uint16_t length);
// As fieldWriter, but a text is a misfit when more than blanks at its end would have to be cut.
FieldWriter wholeFieldWriter(FieldType, uint16_t length);

// The value in a slot, of a type and length that have a writer. A text stays where it is.
Cell fieldValue(FieldType, const char* slot, uint16_t length);

struct TextTooLong : Failure {
  using Failure::Failure;
};
// Throws the Failure that names the field whose value was a misfit.
[[noreturn]] void failOnMisfit(const std::string& name, const Cell&);
// The same for a field of a record, where a text may be a misfit by its length: TextTooLong.
[[noreturn]] void failOnMisfit(const std::string& name, const Cell&, FieldType, uint16_t length);

// What a cell means as a value of another kind. Each answers nothing when it does not fit.
std::optional<int64_t> integerOf(const Cell&);
std::optional<bool> truthOf(const Cell&);
std::optional<DateTime> dateTimeOf(const Cell&);  // A date alone means its midnight.
std::optional<int32_t> secondsOf(const Cell&);    // Seconds since midnight.

}  // namespace vr::cells
