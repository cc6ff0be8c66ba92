/*
 * Makes a fixed set of bills, the SQL that stores them, and the answers a report should give about
 * them, worked out with plain date and integer arithmetic. Reports are thought of as printed on
 * kToday, and the bounds in kBillChoices are worked out from that day by hand. The functions for
 * periods, ages and amounts give texts in the form in which a report shows them, so a test can
 * compare words directly.
 */
#include "office_bills.h"

#include "chance.h"

namespace vr {
namespace office_bills {

constexpr BillDay dayOf(int year, unsigned month, unsigned day) {
  return std::chrono::year(year) / int(month) / int(day);
}
constexpr BillDay kToday = dayOf(2024, 12, 31);
// Both ends belong to the range. A missing day lies in no range, as a null doesn't fulfil a
// condition in a report.
bool isBetween(const std::optional<BillDay>& day, BillDay first, BillDay last) {
  return day && *day >= first && *day <= last;
}

}  // namespace office_bills

using office_bills::dayOf, office_bills::isBetween, office_bills::kToday;

// The seed is fixed, so each call gives the same bills. Ids run from 1 without a gap, and bill n
// stands at index n - 1; OfficeReport finds bills that way.
std::vector<Bill> billsOfYear() {
  constexpr const char* kCustomers[] = {"Adler", "Brand", "Cohen", "Dietz", "Ernst",
                                        "Frank", "Gross", "Huber", "Imhof"};
  Chance chance(1);
  std::vector<Bill> all;
  for (int id = 1; id <= 150; ++id) {
    Bill bill{.id = id, .customer = chance.oneIn(25) ? "" : chance.any(kCustomers)};
    // Amounts lie between -200.00 and 2,799.99; one in twenty is missing.
    if (!chance.oneIn(20)) bill.cents = int(chance.below(300000)) - 20000;
    // Days run from 2023-12-20 to 2025-01-22, so some fall outside the year at either end. The due
    // day is reckoned from this day even if the bill then goes without it, and so it is never
    // missing.
    const BillDay day = dayOf(2023, 12, 20) + std::chrono::days(chance.below(400));
    if (!chance.oneIn(30)) bill.day = day;
    bill.due = day + std::chrono::days(14 * chance.below(5));
    all.push_back(bill);
  }
  return all;
}

std::string statementsFor(const std::vector<Bill>& bills) {
  std::string all =
      "BEGIN; CREATE TABLE bills(amount NUMERIC(10, 2), customer VARCHAR(20), day DATE, due DATE, id INT);";
  // Serves customers and days alike: what is missing arrives as empty text and becomes NULL
  // without quotes.
  const auto quoted = [](const std::string& text) {
    return text.empty() ? "NULL" : "'" + text + "'";
  };
  for (const Bill& bill : bills)
    all += "INSERT INTO bills VALUES(" +
           (bill.cents ? std::to_string(*bill.cents / 100.0) : std::string("NULL")) + "," +
           quoted(bill.customer) + "," + quoted(bill.day ? isoDate(*bill.day) : "") + "," +
           quoted(isoDate(bill.due)) + "," + std::to_string(bill.id) + ");";
  return all + "COMMIT;";
}

// Each formula has beside it a test with fixed bounds. They hold for a print date of 2024-12-31;
// with another one, the bounds must be worked out anew.
const std::vector<BillChoice> kBillChoices = {
    {"{bills.due} in LastFullMonth",
     [](const Bill& b) {
       return isBetween(b.due, dayOf(2024, 11, 1), dayOf(2024, 11, 30));
     }},
    {"{bills.day} in MonthToDate",
     [](const Bill& b) {
       return isBetween(b.day, dayOf(2024, 12, 1), kToday);
     }},
    {"{bills.day} in YearToDate",
     [](const Bill& b) {
       return isBetween(b.day, dayOf(2024, 1, 1), kToday);
     }},
    {"{bills.due} in Calendar1stQtr",
     [](const Bill& b) {
       return isBetween(b.due, dayOf(2024, 1, 1), dayOf(2024, 3, 31));
     }},
    {"{bills.due} in Aged0To30Days",
     [](const Bill& b) {
       return isBetween(b.due, dayOf(2024, 12, 1), kToday);
     }},
    {"{bills.due} in Aged31To60Days",
     [](const Bill& b) {
       return isBetween(b.due, dayOf(2024, 11, 1), dayOf(2024, 11, 30));
     }},
    {"{bills.due} in Over90Days",
     [](const Bill& b) {
       // 90 days before 2024-12-31 is 2024-10-02, which is not yet over 90 days old.
       return b.due < dayOf(2024, 10, 2);
     }},
    {"{bills.due} < PrintDate - 60",
     [](const Bill& b) {
       return b.due < dayOf(2024, 11, 1);
     }},
    {"{bills.due} + 30 <= PrintDate",
     [](const Bill& b) {
       return b.due <= dayOf(2024, 12, 1);
     }},
    {"PrintDate - {bills.due} > 60",
     [](const Bill& b) {
       return b.due < dayOf(2024, 11, 1);
     }},
    {"Month ({bills.due}) = 3",
     [](const Bill& b) {
       return unsigned(std::chrono::year_month_day(b.due).month()) == 3;
     }},
    {"Year ({bills.day}) = 2024",
     [](const Bill& b) {
       // kToday is the last day of the year, so this range is the whole of 2024.
       return isBetween(b.day, dayOf(2024, 1, 1), kToday);
     }},
    {"DayOfWeek ({bills.due}) in [1, 7]",
     [](const Bill& b) {
       // Sunday is 0 and Saturday 6 here, and both leave no remainder; the formula calls them 1
       // and 7.
       return std::chrono::weekday(b.due).c_encoding() % 6 == 0;
     }},
    {"{bills.customer} like \"*r\"",
     [](const Bill& b) {
       return b.customer.ends_with("r");
     }},
    {"{bills.customer} startswith [\"A\", \"C\"]",
     [](const Bill& b) {
       return b.customer.starts_with("A") || b.customer.starts_with("C");
     }},
    {"{bills.amount} > 1000 or {bills.due} > Date (2024, 6, 30)",
     [](const Bill& b) {
       // If the amount is null, the whole condition fails, even where the due day alone would
       // fulfil it.
       return b.cents.value_or(0) > 100000 || (b.cents && b.due > dayOf(2024, 6, 30));
     }},
    {"not ({bills.due} in Date (2024, 3, 1) to Date (2024, 10, 31))",
     [](const Bill& b) {
       return !isBetween(b.due, dayOf(2024, 3, 1), dayOf(2024, 10, 31));
     }},
    {"{bills.due} >= DateAdd (\"m\", -3, PrintDate)",
     [](const Bill& b) {
       // Three months before December 31 would be September 31; the date falls back to the 30th.
       return b.due >= dayOf(2024, 9, 30);
     }},
    {"{bills.due} in DateSerial (2024, 2, 1) to DateSerial (2024, 3, 1 - 1)",
     [](const Bill& b) {
       // Day 0 of March is the last of February, the 29th in 2024.
       return isBetween(b.due, dayOf(2024, 2, 1), dayOf(2024, 2, 29));
     }},
};

BillDay startOf(BillDay day, VRGroupCondition period) {
  using namespace std::chrono;
  const year_month_day date(day);
  // Finds the first month of a span of that many months: for August and quarters, (8 - 1) / 3 * 3
  // + 1 = 7, so July 1.
  const auto firstOf = [&](unsigned months) {
    return BillDay(date.year() / month((unsigned(date.month()) - 1) / months * months + 1) / 1);
  };
  switch (period) {
    // The encoding of Sunday is 0, so weeks begin on Sunday.
    case vrGCWeekly: return day - days(weekday(day).c_encoding());
    case vrGCSemimonthly: return unsigned(date.day()) > 15 ? firstOf(1) + days(15) : firstOf(1);
    case vrGCMonthly: return firstOf(1);
    case vrGCQuarterly: return firstOf(3);
    case vrGCSemiAnnually: return firstOf(6);
    case vrGCAnnually: return firstOf(12);
    default: return day;
  }
}

// Gives "8/16/2024" for days, weeks and half months, "7/2024" for months up to half years, and
// "2024" for years. The comparison needs the periods shorter than a month to come before
// vrGCMonthly in the enumeration.
std::string nameOfPeriod(BillDay start, VRGroupCondition period) {
  const std::chrono::year_month_day date(start);
  std::string name = std::to_string(int(date.year()));
  if (period == vrGCAnnually) return name;
  if (period < vrGCMonthly) name = std::to_string(unsigned(date.day())) + "/" + name;
  return std::to_string(unsigned(date.month())) + "/" + name;
}

// The leading digit puts the names in order of lateness when they are sorted as text. The limits
// must agree with the formula kLate in the test.
std::string nameOfAge(const Bill& bill) {
  const auto late = (kToday - bill.due).count();
  return late <= 0 ? "0 not due" : late <= 30 ? "1 to 30" : late <= 90 ? "2 to 90" : "3 older";
}

std::string amountOf(int64_t cents) {
  // Adding 100 keeps the zero in front of small cents: 5 becomes "105", whose last two digits give
  // "0.05".
  std::string text = std::to_string(std::abs(cents) + 100);  // has three digits at least
  text = std::to_string(std::abs(cents) / 100) + "." + text.substr(text.size() - 2);
  // Starts at the point and goes left by three digits: "1234.50" has it at 4, so a comma goes in
  // at 1. "123.45" has it at 3 and gets none.
  for (size_t at = text.size() - 3; at > 3;) text.insert(at -= 3, ",");
  return (cents < 0 ? "-" : "") + text;
}

// Years of four digits and padded months and days sort as text in the order of time, which the
// group keys of OfficeReport need.
std::string isoDate(BillDay day) {
  const std::chrono::year_month_day date(day);
  char text[20];
  snprintf(text, sizeof text, "%04d-%02d-%02d", int(date.year()), unsigned(date.month()),
           unsigned(date.day()));
  return text;
}

}  // namespace vr
