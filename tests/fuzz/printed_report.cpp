// A report with changed records is refused, or opens and prints without harm.
#include "support/changed_orders.h"
#include "whole_report.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static vr::ChangedOrders orders;
  orders.print({data, size});
  return 0;
}
