// What tests compare of a design: its picture, and how much of it can be undone.
#pragma once
#include <algorithm>

#include "client/DReport.h"
#include "platform/com/safe_array.h"
#include "platform/draw/bitmap.h"

namespace vr {

inline bool areEqual(const Bitmap& a, const Bitmap& b) {
  return a.width() == b.width() && a.height() == b.height() &&
         std::equal(a.row(0), a.row(a.height()), b.row(0));
}
inline int32_t undoStepsOf(const client::DReport& design) {
  bool can = false;
  client::Value names;
  int32_t last = -1;
  design.canUndoEx(can, names);
  if (can) client::check(SafeArrayGetUBound(names.parray, 1, &last));
  return last + 1;
}

}  // namespace vr
