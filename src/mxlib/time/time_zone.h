// Time zones with a yearly rule for daylight time. A bias is the minutes from local to universal time, so it
// is negative east of Greenwich. A zone can be written as a text:
//
//   UTC,0                                    name and bias
//   EST,300,EDT                              with daylight time, an hour ahead and by the usual rules
//   LHST,-630,LHDT,-30                       with what daylight time adds to the bias
//   CET,-60,CEST;3,5,0/2:00,10,5,0/3:00      with its start and end
//
// A rule is month, week (5: the last) and weekday (0: Sunday), and the time on the clock before the change,
// which is 2:00 unless it is given. The usual rules are the first Sunday of April and the last of October.
#pragma once
#include "mxlib/time/date_time.h"

namespace vr {

class STimeZone {
 public:
  STimeZone(int16_t bias, bool hasDaylightTime);   // named "XST" and "XDT", with the usual rules
  explicit STimeZone(const SString& description);  // The empty text is the machine's zone.
  static const STimeZone& Local();                 // The machine's zone, as it was at the first call.
  static const STimeZone& Universal();

  bool IsDaylight(const SDateTime&) const;      // from the moment of its start until just before its end
  STimeSpan GetOffset(const SDateTime&) const;  // the bias that is in force at that moment
  const SString& GetName(const SDateTime&) const;

  // What the zone's clocks show at a moment, and back. A time that they show twice is the first, and one that
  // they skip is read as standard time. An invalid value stays as it is.
  SDateTime ToLocal(const SDateTime&) const;
  SDateTime ToUniversal(const SDateTime& local) const;

 private:
  struct Rule {
    int month, week, weekday, hour = 2, minute = 0;
  };
  struct Period {
    SString name;
    int16_t bias = 0;
    Rule start;
    STimeSpan offset() const { return STimeSpan(bias * STimeSpan::kMinute); }
  };
  void takeMachineZone();
  void read(const SString& description);
  const Period& periodAt(const SDateTime& moment) const { return IsDaylight(moment) ? daylight_ : standard_; }
  static Rule readRule(SStringIterator&);
  static Rule ruleOf(const SYSTEMTIME&);
  static SDateTime localTimeOf(const Rule&, int year);

  Period standard_{.start = {.month = 10, .week = 5, .weekday = 0}};
  Period daylight_{.start = {.month = 4, .week = 1, .weekday = 0}};
  bool hasDaylightTime_ = false;
};

}  // namespace vr
