// Fields for a date or a time. Both hold a whole moment and change their part of it: a date field keeps the
// time that a program has set. DTN_DATETIMECHANGE tells what the user does.
#pragma once
#include <optional>

#include "platform/system/time.h"
#include "platform/window/window.h"

namespace vr {

inline constexpr uint32_t DTS_SHORTDATEFORMAT = 0, DTS_UPDOWN = 1, DTS_LONGDATEFORMAT = 4, DTS_TIMEFORMAT = 9;
inline constexpr uint32_t DTM_GETSYSTEMTIME = 0x1001, DTM_SETSYSTEMTIME = 0x1002, DTM_GETRANGE = 0x1003,
                          DTM_SETRANGE = 0x1004, DTM_SETFORMAT = 0x1005, DTM_SETMCCOLOR = 0x1006;
inline constexpr int32_t DTN_DATETIMECHANGE = -759;
inline constexpr int MCSC_BACKGROUND = 0, MCSC_TEXT = 1, MCSC_TITLEBK = 2, MCSC_TITLETEXT = 3,
                     MCSC_MONTHBK = 4, MCSC_TRAILINGTEXT = 5;

struct NMDATETIMECHANGE : NotifyHeader {
  SYSTEMTIME time;
};
struct TimeRange {
  std::optional<SYSTEMTIME> min, max;  // none: without a limit
};

class CDateTimeCtrl : public CWnd {
 public:
  std::string_view windowClass() const override { return "SysDateTimePick32"; }
  SYSTEMTIME GetTime() const;
  bool SetTime(const SYSTEMTIME& t) {
    return SendMessage(DTM_SETSYSTEMTIME, 0, intptr_t(&t));
  }  // false: not allowed
  TimeRange GetRange() const;
  void SetRange(const TimeRange& r) { SendMessage(DTM_SETRANGE, 0, intptr_t(&r)); }
  void SetFormat(std::string_view picture);  // as for GetDateFormat (system/locale.h); empty: the usual one
  void SetMonthCalColor(int what, Color c) { SendMessage(DTM_SETMCCOLOR, uintptr_t(what), intptr_t(c)); }
};

}  // namespace vr
