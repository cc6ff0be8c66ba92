/*
 * Builds the stored form of dates, times and amounts for the tests; an amount is held multiplied
 * by kNumberScale, so amount(1) holds the scale itself.
 */
#pragma once
#include "framework/base/date.h"
#include "values/value_bytes.h"

inline int32_t date(int year, int month, int day) {
  return vr::QMDateToDayNumber(year, month, day);
}
inline int32_t clockTime(int hour, int minute, int second) {
  return vr::QMTimeToSeconds(hour, minute, second);
}
inline vr::ValueBytes amount(double value) {
  return vr::ValueBytes::Of(value * vr::kNumberScale);
}
inline vr::ValueBytes moment(int32_t day, int32_t seconds) {
  return vr::ValueBytes::Of(vr::DateTime{day, seconds});
}
