// The words for weekdays, months and the halves of a day in the user's language.
#pragma once
#include "mxlib/text/string.h"

namespace vr {

// An index out of range gives the empty text.
struct STimeNames {
  enum Form { Short, Long };
  static SString GetWeekday(int index, Form);  // 0: Sunday
  static SString GetMonth(int index, Form);    // 0: January
  static SString GetMarker(int index, Form);   // 0: morning, 1: afternoon
};

}  // namespace vr
