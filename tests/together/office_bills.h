// The bills of a small firm, and what its reports ask of them, without the report's own code.
#pragma once
#include <chrono>
#include <optional>
#include <string>
#include <vector>

#include "model/enums.h"

namespace vr {

using BillDay = std::chrono::sys_days;

struct Bill {
  int id = 0;
  std::string customer;      // "" is null
  std::optional<int> cents;  // A few are negative or 0.
  std::optional<BillDay> day;
  BillDay due;
};

std::vector<Bill> billsOfYear();
std::string statementsFor(const std::vector<Bill>&);  // They make the table "bills".

// A selection of records in a report of the last day of 2024, and whether it takes a bill.
struct BillChoice {
  const char* formula;
  bool (*takes)(const Bill&);
};
extern const std::vector<BillChoice> kBillChoices;

constexpr VRGroupCondition kPeriods[] = {vrGCDaily,     vrGCWeekly,       vrGCSemimonthly, vrGCMonthly,
                                         vrGCQuarterly, vrGCSemiAnnually, vrGCAnnually};
BillDay startOf(BillDay, VRGroupCondition period);
std::string nameOfPeriod(BillDay start, VRGroupCondition period);  // as a report shows it
std::string nameOfAge(const Bill&);                                // how late it is paid

std::string amountOf(int64_t cents);  // "-1,234.50"
std::string isoDate(BillDay);

}  // namespace vr
