// Charts of a report over a few orders, which a client designs. What fails here throws.
#pragma once
#include "client/GraphObject.h"
#include "client/Report.h"
#include "support/charted_report.h"
#include "support/handles.h"

namespace vr {

// In groups of countries and cities.
struct ClientCharts : ChartedReport {
  client::Report report = handleOf<client::Report>(document());

  // In the report's header, which has only this one. It has a condition for each field.
  client::GraphObject add(VRGraphDataType, std::initializer_list<const char*> conditions, const char* value);
  std::string picture();                           // of the first page
  std::string values(const client::GraphObject&);  // "A 6, B 4", or by series "A p 5 s 1, B q 4"

 private:
  DataSourceUse source_;
};

}  // namespace vr
