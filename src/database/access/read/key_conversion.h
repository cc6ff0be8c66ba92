// The two fields of a link may differ in type and length. A driver gets each part of a key as the field holds
// it in which it is looked up.
#pragma once
#include <cstdint>

#include "values/field_type.h"

namespace vr {

struct DBValueShape {
  FieldType type = FieldType::String;
  uint16_t length = 0;  // A text's length includes its terminator.
};

// Writes a value in another shape. Answers false when no value of that shape equals it: 2.5 as an integer, or
// a text that is too long. `to` holds zeros or the value that the converter wrote before.
using DBKeyConverter = bool (*)(const char* from, DBValueShape fromShape, char* to, DBValueShape toShape);

// Numbers, booleans and texts convert among each other, and so do dates and date-times. Answers null for
// other pairs of different types, and for memos and blobs.
DBKeyConverter DBFindKeyConverter(DBValueShape from, DBValueShape to);

}  // namespace vr
