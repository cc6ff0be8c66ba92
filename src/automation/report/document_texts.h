// What a report tells about itself, as a property of one line:
//
//   static constexpr auto ReportSubject = SummaryText{&SummaryInfo::GetSubject, &SummaryInfo::SetSubject};
//
// Subreports show and change the texts of their main report.
#pragma once
#include "automation/served/served.h"
#include "framework/document/summary_info.h"

namespace vr {

struct SummaryText {
  static constexpr Need readNeed = Need::Object;
  std::string (SummaryInfo::*read)() const;
  void (SummaryInfo::*write)(std::string_view);
  Need need = Need::Object;

  std::string get(const ServedBody&) const;
  Status put(const ServedBody&, const std::string&) const;
};

}  // namespace vr
