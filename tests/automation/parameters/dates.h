/*
 * Packs calendar dates and seconds into Variants for the parameter tests; a bare day is a moment
 * carrying kNoTime.
 */
#pragma once
#include "framework/base/date.h"
#include "framework/base/variant.h"

namespace vr {

inline Variant moment(int year, int month, int dayOfMonth, int seconds) {
  return DateTimeToVariant(QMDateToDayNumber(year, month, dayOfMonth), seconds);
}
inline Variant day(int year, int month, int dayOfMonth) {
  return moment(year, month, dayOfMonth, kNoTime);
}

}  // namespace vr
