// A report over a SQLite table whose values are hard to write, and the same table as a witness.
//
//   Sales   Id  Region   Customer  Amount  Day  Stamp  Note
//
// The details show all but the region, in this order.
#pragma once
#include <functional>

#include "support/kept_report.h"
#include "support/sample_database.h"

namespace vr {

class SalesReport : public KeptReport {
 public:
  SalesReport();

  static constexpr char kShown[] = "Id, Customer, Amount, Day, Stamp, Note";

  // Gives a field of the details a format of its own.
  void formatField(uint32_t position, const std::function<void(RDFieldFormat&)>& change);

  SampleDatabase sales;
};

}  // namespace vr
