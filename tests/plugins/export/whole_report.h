// The sales report with all that an export can meet: a group for each region with its total, a running total,
// a counter that counts while pages are printed, a section that is suppressed, a picture, and the lines of
// each sale in a subreport.
#pragma once
#include "sales_report.h"

namespace vr {

class WholeReport : public SalesReport {
 public:
  WholeReport();

 private:
  RDFieldObject& place(RDSection&, RDFieldDefinition&, int32_t left, int32_t width);
  void addPicture();
  void addLines();
};

}  // namespace vr
