#include "mxlib/time/time_zone.h"

#include <algorithm>

#include "mxlib/log/assertion.h"

namespace vr {
namespace {

constexpr int kUsualDaylightShift = -60;

// Moves past the character if it comes next.
bool skip(SStringIterator& walk, SStringChar c) {
  if (*walk != c) return false;
  ++walk;
  return true;
}

// Minus signs within or behind a number are skipped.
int16_t readZoneNumber(SStringIterator& walk) {
  bool isNegative = *walk == '-';
  int value = 0;
  for (; (*walk).isDigit() || *walk == '-'; ++walk)
    if (*walk != '-') value = std::min<int>(value * 10 + ((*walk).value() - '0'), INT16_MAX);
  return int16_t(isNegative ? -value : value);
}

}  // namespace

STimeZone::STimeZone(int16_t bias, bool hasDaylightTime) : hasDaylightTime_(hasDaylightTime) {
  standard_.name = "XST";
  standard_.bias = bias;
  daylight_.name = "XDT";
  daylight_.bias = int16_t(bias + kUsualDaylightShift);
}

STimeZone::STimeZone(const SString& description) {
  if (description.isEmpty())
    takeMachineZone();
  else
    read(description);
}

const STimeZone& STimeZone::Local() {
  static const STimeZone zone("");
  return zone;
}

const STimeZone& STimeZone::Universal() {
  static const STimeZone zone("UTC,0");
  return zone;
}

void STimeZone::takeMachineZone() {
  TimeZone zone = localTimeZone();
  standard_ = {zone.standardName, int16_t(zone.bias + zone.standardBias), ruleOf(zone.standardDate)};
  daylight_ = {zone.daylightName, int16_t(zone.bias + zone.daylightBias), ruleOf(zone.daylightDate)};
  hasDaylightTime_ = zone.daylightDate.wMonth != 0;
}

STimeZone::Rule STimeZone::ruleOf(const SYSTEMTIME& change) {
  // Without a year, wDay is the week: 1 to 5.
  Rule rule = {change.wMonth, change.wDay, change.wDayOfWeek, change.wHour, change.wMinute};
  if (change.wYear) {  // The change has a date of this year, which stands for its weekday and week.
    rule.week = (change.wDay - 1) / 7 + 1;
    rule.weekday = SDate(change.wYear, change.wMonth, change.wDay).GetDayOfWeek();
  }
  return rule;
}

void STimeZone::read(const SString& description) {
  SStringIterator walk = description.find(',');
  standard_.name = description.getLeft(walk);
  standard_.bias = readZoneNumber(++walk);
  hasDaylightTime_ = !walk.isAtEnd();
  if (!hasDaylightTime_) return;
  for (++walk; !walk.isAtEnd() && *walk != ',' && *walk != ';'; ++walk) daylight_.name += *walk;
  daylight_.bias = int16_t(standard_.bias + (skip(walk, ',') ? readZoneNumber(walk) : kUsualDaylightShift));
  if (!skip(walk, ';')) return;
  daylight_.start = readRule(walk);
  standard_.start = readRule(++walk);
}

// Each "++walk" passes a separator. Braces read their members from left to right.
STimeZone::Rule STimeZone::readRule(SStringIterator& walk) {
  Rule rule = {
      .month = readZoneNumber(walk), .week = readZoneNumber(++walk), .weekday = readZoneNumber(++walk)};
  if (skip(walk, '/')) {
    rule.hour = readZoneNumber(walk);
    rule.minute = readZoneNumber(++walk);
  }
  return rule;
}

SDateTime STimeZone::localTimeOf(const Rule& rule, int year) {
  int firstSuchDay = (rule.weekday - SDate(year, rule.month, 1).GetDayOfWeek() + 7) % 7 + 1;
  int day = firstSuchDay + 7 * (rule.week - 1);
  if (day > SDate::GetDaysInMonth(year, rule.month)) day -= 7;  // The last such day is the fourth.
  return SDateTime(SDate(year, rule.month, day), STimeOfDay::Midnight()) +
         STimeSpan(0, rule.hour, rule.minute, 0, 0);
}

bool STimeZone::IsDaylight(const SDateTime& moment) const {
  if (!hasDaylightTime_) return false;
  int year = moment.GetDate().GetYear();
  SDateTime start = localTimeOf(daylight_.start, year) + standard_.offset();
  SDateTime end = localTimeOf(standard_.start, year) + daylight_.offset();
  bool isSouthern = start > end;
  return isSouthern ? moment >= start || moment < end : moment >= start && moment < end;
}

STimeSpan STimeZone::GetOffset(const SDateTime& moment) const {
  return periodAt(moment).offset();
}

const SString& STimeZone::GetName(const SDateTime& moment) const {
  return periodAt(moment).name;
}

SDateTime STimeZone::ToLocal(const SDateTime& moment) const {
  return moment.IsValid() ? moment - GetOffset(moment) : moment;
}

// Asks which offset holds if the time is daylight time: so one that the clocks show twice is the first.
SDateTime STimeZone::ToUniversal(const SDateTime& local) const {
  return local.IsValid() ? local + GetOffset(local + daylight_.offset()) : local;
}

}  // namespace vr
