// A view of a report as clients and viewers name it.
#pragma once
#include <string_view>

#include "automation/served/body.h"
#include "output/print/view_context.h"
#include "platform/com/variant.h"

namespace vr {

// "2-1-4": numbers of groups, from the outermost level. What is no number counts as 0; empty parts are left
// out. E_INVALIDARG for more levels than a report has.
Result<GroupPath> GroupPathFrom(std::string_view text);

// The view of a subreport, by its place on a page of the view around it: ":NAME:2-1:3:1440-720", or without
// the path where that view is the whole report. The beginning is not read. An empty text leaves the view as
// it is, an incomplete one answers E_INVALIDARG.
Status TakeSubreportView(std::string_view text, ViewContext&);

// An array of long; empty for the whole report.
Variant GroupPathArray(const GroupPath&);

// A client's array of numbers. Anything else is DISP_E_TYPEMISMATCH.
struct GroupPathArgument {
  GroupPathArgument(ServedBody&, const VARIANT&);
  const VARIANT& given;
  GroupPath path;
};

// 0 when it is left out, DISP_E_TYPEMISMATCH for what is no integer.
struct DrillDownLevelArgument {
  DrillDownLevelArgument(ServedBody&, const VARIANT&);
  int16_t level = 0;
};

}  // namespace vr
