// A small firm's reports over its bills of a year: groups by customer and by period with totals, shares and
// sums that are carried on, the best customers before all others, in one column or in several. They are
// compared with what a loop over the same bills finds. VR_SEEDS=FIRST-LAST runs more of them.
#include <map>
#include <ranges>
#include <set>

#include "chance.h"
#include "client/Application.h"
#include "client/Area.h"
#include "client/Areas.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/GroupNameFieldDefinitions.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/Sections.h"
#include "client/SortFields.h"
#include "client/viewer/page_source.h"
#include "office_bills.h"
#include "office_pages.h"
#include "orders/report_parts.h"
#include "output/print/viewed.h"
#include "random_looks.h"
#include "random_parts.h"
#include "random_tables.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "support/hosted_report.h"
#include "support/seeds.h"

using namespace vr;
using namespace vr::client;

namespace {

using List = std::vector<const Bill*>;

// A missing amount adds nothing. A sum of 0 therefore doesn't tell whether there were amounts;
// totalsOf counts them for that.
int64_t sumOf(const List& bills) {
  int64_t sum = 0;
  for (const Bill* bill : bills) sum += bill->cents.value_or(0);
  return sum;
}

// Draws a report from a seed, builds it with design(), and writes with wordsByHand() the words it
// should show. design() goes on drawing and notes what it chose in pages, shareOf and hasAddress_,
// so it must run once before wordsByHand(), faultOfSums() or the use of pages. Each draw moves
// those after it: a new one in the middle gives other reports for the same seeds.
class OfficeReport {
 public:
  OfficeReport(const std::vector<Bill>& bills, uint32_t seed) : bills_(bills), chance_(seed) {
    // Where the report turns nulls into defaults, the bills get the same zeros here, and the later
    // reckoning needs no case for it.
    if (hasDefaults_)
      for (Bill& bill : bills_) bill.cents = bill.cents.value_or(0);
    for (size_t level = 0, last = 1 + chance_.below(2); level < last; ++level) {
      Group group;
      // Two levels never group by the same field: if the outer one takes customers, the inner one
      // takes a date or the age, and the other way round.
      if (level ? groups_[0].field != 0 : chance_.oneIn(2))
        group.field = 0;
      else
        group.field = 1 + chance_.below(3);
      group.period = chance_.any(kPeriods);
      group.isDescending = chance_.oneIn(3);
      if (chance_.oneIn(2)) group.rank = chance_.any(kRanks);
      group.most = 1 + chance_.below(6);
      group.hasOthers = chance_.oneIn(2);
      groups_.push_back(group);
    }
  }

  bool isEmpty() const {  // Its sections show once that there is nothing.
    return std::ranges::none_of(bills_, [this](const Bill& bill) { return isSelected(bill); });
  }
  // Filled by arrangeGroups() and layOut() while the report is designed.
  PageRules pages;

  Report design(const Application& application, const SampleDatabase& shop) {
    const Report report = newReport(application, "Office");
    // The command names its columns in another order than the table and sorts by due day. So
    // fields are looked up by name, and the report sorts by id itself. A shop with a data file
    // keeps to the table.
    if (isCommand_ && !fileExists(fileBeside(shop, "bills"))) {
      report.Database().AddADOCommand(
          "Data Source=" + shop.server() + ";User ID=" + kPostgresUser + ";Password=" + kPostgresPassword,
          "SELECT id, due, day, amount, customer FROM bills ORDER BY due");
      // The formulas say {bills...}, so the command has to bear the table's name.
      report.Database().Tables()[1].setName("bills");
    } else {
      addTable(report, shop, "bills");
    }
    // The same day as kToday, on which the bounds of kBillChoices and the ages rest.
    report.setPrintDate(kSpan[1]);
    report.setConvertNullFieldToDefault(hasDefaults_);
    for (const Section& section : report.Sections()) section.setSuppress(true);
    const DatabaseFieldDefinitions fields = report.Database().Tables()[1].Fields();
    for (size_t level = 0; level < groups_.size(); ++level)
      report.AddGroup(int16_t(level),
                      groups_[level].field == kAge ? Object(report.FormulaFields().Add("Late", kLate))
                                                   : fields.GetItemByName(kFields[groups_[level].field]),
                      groups_[level].hasPeriod() ? groups_[level].period : vrGCAnyValue,
                      groups_[level].isDescending ? vrDescendingOrder : vrAscendingOrder);
    // Within a group, bills stand by id. wordsByHand() starts from bills in that order and keeps
    // it by sorting stably.
    report.RecordSortFields().Add(fields.GetItemByName("id"), vrAscendingOrder);
    select(report);
    const RunningTotalFieldDefinition run = report.RunningTotalFields().Add("Run");
    run.SetSummarizedField("{bills.amount}");
    run.setSummaryType(vrSTSum);
    // Zero means that the total runs through the whole report. Level 2 in a report with one group
    // becomes level 1.
    if (resetLevel_) run.setResetGroupNumber(int16_t(std::min(resetLevel_, groups_.size())));

    // The order matters: arrangeGroups() can rank groups only by a summary that showGroups() has
    // put into their footers, and showSums() adds to the details made here.
    const Section details = showDetails(report);
    showGroups(report);
    arrangeGroups(report);
    showSums(report, details);
    layOut(report);
    return report;
  }

  // What stands below the bills of a page.
  std::string faultOfSums(const std::vector<PageContent>& pages) const {
    if (!sumsPages_) return "";
    for (const PageContent& page : pages) {
      int64_t sum = 0;
      for (const PageSection& section : page.sections) {
        const std::string words = wordsOn({section});
        // The words of a detail begin with the bill's id: "#17" is bills_[16]. The sum holds what
        // came before the footer on this page, so the footer has to be the last of its sections.
        if (words[0] == '#') sum += bills_[std::stoul(words.substr(1)) - 1].cents.value_or(0);
        if (section.kind == PageSection::PageFooter && words.find("sum " + amountOf(sum)) == words.npos)
          return words + " instead of " + amountOf(sum);
      }
    }
    return "";
  }

  std::string wordsByHand() {
    words_.clear();
    List all;
    for (const Bill& bill : bills_)
      if (isSelected(bill)) all.push_back(&bill);
    // Sorts from the innermost group outwards, so that the outermost key decides and ties keep the
    // inner order. writeGroups() groups anew, but "Others" takes bills from several groups just as
    // they stand here.
    for (const Group& group : groups_ | std::views::reverse)
      std::ranges::stable_sort(all, [&](const Bill* one, const Bill* other) {
        const std::string key = keyOf(*one, group), otherKey = keyOf(*other, group);
        return group.isDescending ? key > otherKey : key < otherKey;
      });
    run_.reset();
    // The sums begin with that of the whole report, at index 0.
    writeGroups(0, all, {sumOf(all)});
    words_ += "all> " + totalsOf(all);
    return words_;
  }

 private:
  static constexpr const char* kFields[] = {"customer", "day", "due"};
  static constexpr size_t kAge = 3;
  static constexpr VRTopBottomNGroupSortOrder kRanks[] = {vrAllGroupsSorted, vrTopNGroups, vrBottomNGroups};
  // Must give the same names as nameOfAge().
  static constexpr char kLate[] =
      "Local NumberVar late := Date (2024, 12, 31) - {bills.due}; "
      "if late <= 0 then \"0 not due\" else if late <= 30 then \"1 to 30\" else "
      "if late <= 90 then \"2 to 90\" else \"3 older\"";
  // The field is an index into kFields, or kAge for the formula. Tests such as "if (group.rank)"
  // count on vrAllGroupsUnsorted being 0.
  struct Group {
    size_t field = 0;
    VRGroupCondition period = vrGCAnyValue;
    bool isDescending = false;
    VRTopBottomNGroupSortOrder rank = vrAllGroupsUnsorted;
    size_t most = 0;
    bool hasOthers = false;
    // Index of the sum of which the percentage is a share: 0 is the whole report, 1 the outermost
    // group.
    size_t shareOf = 0;
    bool hasPeriod() const { return field && field != kAge; }
  };

  Section showDetails(const Report& report) {
    const Section details = band(report, "D", kLine);
    // The "#" is how the page checks know a bill's line.
    show(report, details, "Id", "\"#\" & ToText ({bills.id}, 0, \"\")", 0, 600);
    if (showsDates_) {
      show(report, details, "Age", "ToText (Date (2024, 12, 31) - {bills.due}, 0, \"\")", 600, 1200);
      show(report, details, "First",
           "ToText (Date (Year ({bills.due}), Month ({bills.due}), 1), \"yyyy-MM-dd\")", 1200, 2300);
      show(report, details, "Next", "ToText (DateAdd (\"m\", 1, {bills.due}), \"yyyy-MM-dd\")", 2300, 3400);
    }
    const int32_t left = showsDates_ ? 3400 : 700;
    styled(details.AddFieldObject("{#Run}", left, 0), left + 1300, kPlain, vrRightAlign);
    if (chance_.oneIn(3)) addAddress(report);
    // Sums of a page need the page header, where showSums() sets them to zero. In other reports it
    // is drawn whether there is one.
    if (sumsPages_ || chance_.oneIn(2))
      styled(band(report, "PH", kLine).AddFieldObject(report.GroupNameFields()[1], 0, 0), 3000, kBold);
    return details;
  }
  void showGroups(const Report& report) {
    for (size_t level = groups_.size(); level; --level) {
      const std::string number = std::to_string(level);
      const Section header = band(report, ("GH" + number).c_str(), kLine),
                    footer = band(report, ("GF" + number).c_str(), kLine);
      // Prints "<1" or "<2" before the group's name, and "again<1" where the header is repeated on
      // a later page; the test leaves the repeated ones out.
      show(report, header, "Head" + number,
           "(if InRepeatedGroupHeader then \"again\" else \"\") & \"<" + number + "\"", 0, 1000);
      styled(header.AddFieldObject(report.GroupNameFields()[int32_t(level)], 1000, 0), 3000, kBold);
      footer.AddTextObject(number + ">", 0, 0).setWidth(500);
      showTotals(footer, 500);
      // A group on level 2 shows its share of the report or of the group around it. The choice is
      // kept for writeGroups().
      const size_t whole = groups_[level - 1].shareOf = chance_.below(level);
      styled(footer.AddSummaryFieldObject("Sum ({bills.amount})", vrSTDPercentage, 3400, 0, int32_t(whole)),
             4800, kPlain, vrRightAlign);
    }
    // With the details hidden, the running total would not be seen, so the outermost footer shows
    // it.
    if (hidesDetails_) styled(report.Sections()["GF1"].AddFieldObject("{#Run}", 5000, 0), 6500, kPlain);
    const Section end = band(report, "RF", kLine);
    end.AddTextObject("all>", 0, 0).setWidth(500);
    showTotals(end, 500);
  }
  void arrangeGroups(const Report& report) {
    for (size_t level = 1; level <= groups_.size(); ++level) {
      const Group& group = groups_[level - 1];
      const Area header = report.Areas()["GH" + std::to_string(level)],
                 footer = report.Areas()["GF" + std::to_string(level)];
      if (group.rank) {
        header.setTopOrBottomNGroupSortOrder(
            vrTopNGroups);  // It chooses a summary, by which all can be sorted.
        header.setTopOrBottomNGroupSortOrder(group.rank);
        if (group.rank != vrAllGroupsSorted) {
          header.setNumberOfTopOrBottomNGroups(int16_t(group.most));
          header.setDiscardOtherGroups(!group.hasOthers);
        }
      }
      header.setRepeatGroupHeader(chance_.oneIn(2));
      const bool keeps = chance_.oneIn(4);
      header.setKeepGroupTogether(keeps);
      // Groups kept together move to the next page as a whole and leave room behind them, so
      // faultOfFilling() must not ask for full pages.
      pages.breaks |= keeps;
      // New pages belong to the outermost group alone, since numbersOf() begins a new count where
      // it sees "<1" or "all>".
      if (level == 1 && chance_.oneIn(3)) {
        footer.setNewPageAfter(true);
        pages.breaks = true;
        pages.countsAnew = chance_.oneIn(2);
        footer.setResetPageNumberAfter(pages.countsAnew);
      }
      if (chance_.oneIn(6)) {
        footer.setPrintAtBottomOfPage(true);
        pages.breaks = true;
      }
    }
  }
  void showSums(const Report& report, const Section& details) {
    const Section foot = band(report, "PF", kLine);
    styled(foot.AddSpecialVarFieldObject(vrSVTPageNofM, 0, 0), 3000, kPlain);
    if (sumsPages_) {
      const int32_t left = showsDates_ ? 4700 : 2000;
      // Three formulas share this variable: the page header sets it to 0, each detail adds its
      // amount, and the footer prints it. The first two end in an empty text so that they show
      // nothing.
      const std::string printing = "WhilePrintingRecords; NumberVar below; ";
      show(report, band(report, "PH", kLine), "Begin", printing + "below := 0; \"\"", 4000, 5000);
      show(report, details, "Add", printing + "below := below + {bills.amount}; \"\"", left, left + 100);
      show(report, foot, "PageSum", printing + "\"sum \" & ToText (below, 2)", 3000, 6000);
      // Stands to the right of the sum, because the test takes the page number from the text
      // before " sum".
      if (chance_.oneIn(2)) styled(foot.AddFieldObject("{#Run}", 6000, 0), 9000, kPlain, vrRightAlign);
    }
  }
  void layOut(const Report& report) {
    RDReportDefinition& definition = *documentOf(report.get()).GetReportDefinition();
    // Ends a page after records 10, 20, 30 and so on, whether or not it is full.
    if (breaksEach_) {
      pages.breaks = true;
      decideByFormula(*definition.GetDetailArea()->GetHeaderArea().GetSections()[0],
                      SectionOption::NewPageAfter,
                      ("RecordNumber mod " + std::to_string(breaksEach_) + " = 0").c_str());
    }
    if (hidesDetails_) report.Areas()["D"].setHideForDrillDown(true);
    if (chance_.oneIn(2)) {
      const bool isLabel = chance_.oneIn(2);
      definition.settings.kind = isLabel ? ReportKind::Labels : ReportKind::MultipleColumns;
      const bool takesGroups = chance_.oneIn(2);
      // A detail's running total ends at 4700 with the dates and at 2000 without, and the share in
      // a group's footer at 4800; the two widths leave room for these.
      definition.settings.layout = {.width = showsDates_ || takesGroups ? 4900 : 2400,
                                    .height = isLabel ? kLine * int32_t(3 + chance_.below(3)) : 0,
                                    .horizontalGap = 200,
                                    .verticalGap = chance_.oneIn(3) ? 100 : 0,
                                    .printingDirection = int32_t(chance_.below(2)),
                                    .formatGroups = takesGroups};
      pages.gap = definition.settings.layout.verticalGap;
      // Labels follow each other at their height plus the gap. Plain columns leave the pitch at 0,
      // which turns off the check of distances.
      if (isLabel) pages.pitch = definition.settings.layout.height + definition.settings.layout.verticalGap;
    }
    definition.GetDatabaseDefinition().options().useIndexForSpeed = chance_.oneIn(2);
    // Grouping on the server would end the conversion of nulls.
    if (!hasDefaults_) definition.SetPerformGroupingOnServer(chance_.oneIn(2));
  }
  // Blank lines give their room to those below.
  void addAddress(const Report& report) {
    const Sections sections = report.Areas()["D"].Sections();
    const Section customer = sections.Add(), town = sections.Add();
    for (const Section& section : {customer, town}) section.setHeight(kLine);
    // A bill without a customer shows "Town" alone, and writeDetail() writes it so.
    customer.setSuppressIfBlank(true);
    styled(customer.AddFieldObject("{bills.customer}", 0, 0), 3000, kPlain);
    town.AddTextObject("Town", 0, 0);
    hasAddress_ = true;
  }
  // Groups of the same sum would stand in the order in which their bills are read.
  bool isRanked() const {
    return std::ranges::any_of(groups_, [](const Group& group) { return group.rank != vrAllGroupsUnsorted; });
  }
  // Puts the drawn conditions into the report; isSelected() must say the same of a bill, so a
  // change in one needs the other.
  void select(const Report& report) const {
    // Starting from "True" lets each condition begin with " and ". At the end the nine characters
    // "True and " are cut off, and a report without conditions gets no formula.
    std::string selection = "True";
    if (isRanked()) selection += " and {bills.amount} <> 0";
    if (hasSpan_) {
      const ParameterFieldDefinition span = report.ParameterFields().Add("Span", vrDateField);
      span.setDiscreteOrRangeKind(vrRangeValue);
      span.AddCurrentRange(Value(Variant::date(kSpan[0])), Value(Variant::date(kSpan[1])),
                           VRRangeInfo(vrRangeIncludeLowerBound | vrRangeIncludeUpperBound));
      selection += " and {bills.due} in {?Span}";
    }
    if (hasNames_) {
      const ParameterFieldDefinition names = report.ParameterFields().Add("Names", vrStringField);
      names.setEnableMultipleValues(true);
      for (const char* name : {"Adler", "Cohen", "Huber"}) names.AddCurrentValue(name);
      selection += " and not ({bills.customer} in {?Names})";
    }
    if (choice_) selection += std::string(" and (") + choice_->formula + ")";
    if (selection != "True") report.setRecordSelectionFormula(selection.substr(9));
  }
  bool isSelected(const Bill& bill) const {
    // Counts days from 1899-12-30, as kSpan does: 45352 is 2024-03-01.
    const auto due = (bill.due - BillDay(std::chrono::year(1899) / 12 / 30)).count();
    const std::string& name = bill.customer;
    if (choice_ && !choice_->takes(bill)) return false;
    // A null customer does not pass "not in" the list, so the bill drops out, unless nulls become
    // defaults and the name is an empty text. A ranked report drops bills with an amount of 0 or
    // none.
    return (!isRanked() || bill.cents.value_or(0)) && (!hasSpan_ || (due >= kSpan[0] && due <= kSpan[1])) &&
           (!hasNames_ ||
            (name != "Adler" && name != "Cohen" && name != "Huber" && (hasDefaults_ || !name.empty())));
  }
  static void show(const Report& report, const Section& section, const std::string& name,
                   const std::string& formula, int32_t left, int32_t right) {
    report.FormulaFields().Add(name, formula);
    styled(section.AddFieldObject("{@" + name + "}", left, 0), right, kPlain);
  }
  // Sum, count and number of customers stand from left to right, the order in which totalsOf()
  // writes them.
  static void showTotals(const Section& section, int32_t left) {
    styled(section.AddSummaryFieldObject("{bills.amount}", vrSTSum, left, 0), left + 1500, kPlain);
    styled(section.AddSummaryFieldObject("{bills.amount}", vrSTCount, left + 1500, 0), left + 2000, kPlain);
    styled(section.AddSummaryFieldObject("{bills.customer}", vrSTDistinctCount, left + 2000, 0), left + 2500,
           kPlain);
  }

  // Counts known amounts only and leaves the sum out if there are none. Two bills of Adler, one of
  // 100 cents and one without an amount, give "1.00 1 1 ".
  std::string totalsOf(const List& bills) const {
    size_t count = 0;
    std::set<std::string> customers;
    for (const Bill* bill : bills) {
      count += bill->cents.has_value();
      // A distinct count passes over nulls; as a default, the empty name counts as one customer
      // more.
      if (!bill->customer.empty() || hasDefaults_) customers.insert(bill->customer);
    }
    return (count ? amountOf(sumOf(bills)) + " " : "") + std::to_string(count) + " " +
           std::to_string(customers.size()) + " ";
  }

  // In the order of the groups.
  static std::string keyOf(const Bill& bill, const Group& group) {
    // Keys sort as text in the order of the groups: dates are written year first, ages begin with
    // a digit, and a missing value gives "", which comes first.
    if (!group.hasPeriod()) return group.field ? nameOfAge(bill) : bill.customer;
    const std::optional<BillDay> day = group.field == 1 ? bill.day : bill.due;
    return day ? isoDate(startOf(*day, group.period)) : "";
  }
  // What the header shows instead of the key: for a quarter, the key "2024-07-01" is shown as
  // "7/2024".
  static std::string nameOf(const Bill& bill, const Group& group) {
    if (!group.hasPeriod()) return keyOf(bill, group);
    const std::optional<BillDay> day = group.field == 1 ? bill.day : bill.due;
    return day ? nameOfPeriod(startOf(*day, group.period), group.period) : "";
  }

  // Writes the groups of one level, going down into each, and the bills below the last level.
  // sums[n] is the sum of the group on level n around these bills, and sums[0] that of the report.
  // Totals are taken from the whole list, so they include bills of groups that are left out
  // further down.
  void writeGroups(size_t level, const List& bills, std::vector<int64_t> sums) {
    if (level == groups_.size()) {
      for (const Bill* bill : bills) writeDetail(*bill);
      return;
    }
    const Group& group = groups_[level];
    std::map<std::string, List> found;
    for (const Bill* bill : bills) found[keyOf(*bill, group)].push_back(bill);
    std::vector<std::pair<std::string, List>> order(found.begin(), found.end());
    if (group.isDescending) std::ranges::reverse(order);
    // Bottom groups and ascending ones begin with the smallest sum, the others with the largest.
    // Equal sums keep the order of their keys.
    if (group.rank)
      std::ranges::stable_sort(order, [&](const auto& one, const auto& other) {
        const int64_t sumOfOne = sumOf(one.second), sumOfOther = sumOf(other.second);
        return group.rank == vrBottomNGroups || (group.rank == vrAllGroupsSorted && !group.isDescending)
                   ? sumOfOne < sumOfOther
                   : sumOfOne > sumOfOther;
      });
    // Runs only when there are more groups than are kept, so "Others" has at least one bill.
    // Without it, the rest vanishes from the groups, and its bills don't reach the running total.
    if ((group.rank == vrTopNGroups || group.rank == vrBottomNGroups) && order.size() > group.most) {
      List others;
      order.resize(group.most);
      for (const Bill* bill : bills)
        if (std::ranges::none_of(order, [&](const auto& kept) { return kept.first == keyOf(*bill, group); }))
          others.push_back(bill);
      if (group.hasOthers) order.emplace_back("Others", others);
    }
    for (const auto& [key, list] : order) {
      const std::string number = std::to_string(level + 1),
                        name = key == "Others" ? key : nameOf(*list[0], group);
      // A total that is reset by level 2 begins anew with each group of level 1 as well, since an
      // outer change also changes the inner group.
      if (resetLevel_ && std::min(resetLevel_, groups_.size()) >= level + 1) run_.reset();
      words_ += "<" + number + " " + name + (name.empty() ? "" : " ");
      std::vector<int64_t> inner = sums;
      inner.push_back(sumOf(list));
      writeGroups(level + 1, list, inner);
      words_ += number + "> " + totalsOf(list);
      // No share is shown if the group has no known amount or if the whole is 0, by which nothing
      // can be divided.
      const bool isKnown =
          std::ranges::any_of(list, [](const Bill* bill) { return bill->cents.has_value(); });
      if (isKnown && sums[group.shareOf]) {
        char share[30];
        snprintf(share, sizeof share, "%.2f %% ", double(inner.back()) * 100 / double(sums[group.shareOf]));
        // A tiny negative share is rounded to "-0.00"; the report shows it without the sign.
        words_ += share == std::string("-0.00 % ") ? share + 1 : share;
      }
      if (hidesDetails_ && !level && run_) words_ += amountOf(*run_) + " ";
    }
  }
  void writeDetail(const Bill& bill) {
    // Comes before the return, because hidden bills count in the running total too. The total
    // stays empty, and unwritten, until the first known amount.
    if (bill.cents) run_ = run_.value_or(0) + *bill.cents;
    if (hidesDetails_) return;
    words_ += "#" + std::to_string(bill.id) + " ";
    if (showsDates_) {
      using namespace std::chrono;
      const year_month_day due(bill.due);
      year_month_day next = due + months(1);
      // A month after January 31 would be February 31, which is no date; the last day of February
      // takes its place.
      if (!next.ok()) next = next.year() / next.month() / last;
      words_ += std::to_string((BillDay(year(2024) / 12 / 31) - bill.due).count()) + " " +
                isoDate(startOf(bill.due, vrGCMonthly)) + " " + isoDate(BillDay(next)) + " ";
    }
    if (run_) words_ += amountOf(*run_) + " ";
    if (hasAddress_) words_ += bill.customer + (bill.customer.empty() ? "" : " ") + "Town ";
  }

  // The initializers below draw from chance_ in the order of declaration, before the constructor's
  // body does. So chance_ must stand above them, and moving a line changes what a seed means.
  std::vector<Bill> bills_;
  Chance chance_;
  std::vector<Group> groups_;
  const BillChoice* const choice_ =
      chance_.oneIn(2) ? &kBillChoices[chance_.below(kBillChoices.size())] : nullptr;
  // Sums of a page are checked against the bills seen on it, so they are not combined with hidden
  // details.
  const bool hidesDetails_ = chance_.oneIn(5), sumsPages_ = !hidesDetails_ && chance_.oneIn(2);
  const uint32_t breaksEach_ = chance_.oneIn(5) ? 10 : 0;
  const bool hasDefaults_ = chance_.oneIn(3), showsDates_ = chance_.oneIn(2);
  const size_t resetLevel_ = chance_.below(3);
  static constexpr double kSpan[] = {45352, 45657};  // from 2024-03-01 to 2024-12-31
  const bool hasSpan_ = chance_.oneIn(4), hasNames_ = chance_.oneIn(4), isCommand_ = chance_.oneIn(4);
  bool hasAddress_ = false;
  std::string words_;
  std::optional<int64_t> run_;
};

}  // namespace

TEST_CASE("A firm's reports of its bills show what a loop over them finds") {
  const std::vector<Bill> bills = billsOfYear();
  const std::string statements = statementsFor(bills);
  const SampleDatabase sqlite(BackEnd::Sqlite, statements), postgres(BackEnd::Postgres, statements),
      file(BackEnd::Sqlite, statements);
  putInFile(file, "bills", "AMOUNT N(10,2) null; CUSTOMER C(20) null; DAY D null; DUE D; ID I");
  const Application application = Application::create();
  application.LogOnServer("XQSODBC.DLL", postgres.server(), {}, kPostgresUser, kPostgresPassword);
  const TestFolder folder;
  forEachSeed(seedsUpTo(12), [&](uint32_t seed) {
    const SampleDatabase* const shops[] = {&sqlite, &postgres, &file};
    OfficeReport office(bills, seed);
    // Goes by the plan alone, before any report is made.
    if (office.isEmpty()) return;
    const Report report = office.design(application, *shops[seed % 3]);
    report.setDisplayProgressDialog(false);
    PageSource source(report.get());
    std::string words, pageNumbers, groupName;
    std::optional<std::string> top;  // The page's header names the group of its first section.
    std::vector<PageContent> pages;
    for (int32_t number = 1;; ++number) {
      const PageContent page = source.GetPage({}, number);
      const std::string fault = faultOfLayout(page);
      if (!fault.empty()) FAIL_CHECK(seed << ", page " << number << ": " << fault);
      for (const PageSection& section : page.sections) {
        const std::string text = wordsOn({section});
        // In "<1 Adler" the name begins three characters after the mark. A group without a name
        // ends right behind "<1", and the limit then gives "".
        if (section.kind == PageSection::GroupHeader && text.find("<1") != text.npos)
          groupName = text.substr(std::min(text.size(), text.find("<1") + 3));
        if (section.kind == PageSection::PageHeader) {
          top = text;
          continue;
        }
        // Taking the heading out of top compares it once, with the first section after the page
        // header. Pages without such a header compare the group with itself and pass.
        if (std::exchange(top, {}).value_or(groupName) != groupName)
          FAIL_CHECK(seed << ", page " << number << " has another heading than " << groupName);
        // Footers give the page numbers, to be compared apart. Repeated headers and blank sections
        // are left out, as wordsByHand() writes each group's header once.
        if (section.kind == PageSection::PageFooter)
          pageNumbers += text.substr(0, text.find(" sum")) + "; ";
        else if (!text.starts_with("again") && !text.empty())
          words += text + " ";
      }
      pages.push_back(page);
      if (page.isLast) break;
    }
    if (const std::string fault = office.pages.faultOfFilling(pages); !fault.empty())
      FAIL_CHECK(seed << ": " << fault);
    if (const std::string fault = office.faultOfSums(pages); !fault.empty())
      FAIL_CHECK(seed << ": " << fault);
    CHECK(pageNumbers == office.pages.numbersOf(pages));
    // The saved report is read out of order: a page in the middle, the last, then the first. Each
    // must equal the page that was found by reading from the start.
    const std::string path = folder / "office.rpt";
    report.Save(path);
    const Report opened = application.OpenReport(path);
    opened.setDisplayProgressDialog(false);
    PageSource jumps(opened.get());
    for (const size_t page : {pages.size() / 2, pages.size() - 1, size_t(0)})
      CHECK(wordsOn(jumps.GetPage({}, int32_t(page) + 1).sections) == wordsOn(pages[page].sections));
    // Pages have the sign of a number as a word of its own.
    for (size_t at; (at = words.find("- ")) != words.npos;) words.erase(at + 1, 1);
    // Needs the choices that design() has made, so it can't be called earlier.
    const std::string expected = office.wordsByHand();
    if (words != expected) {
      // Shows both texts from 100 characters before the first difference, as the whole would be
      // too long to read.
      const size_t at = size_t(std::ranges::mismatch(words, expected).in1 - words.begin());
      const size_t from = at < 100 ? 0 : at - 100;
      FAIL_CHECK(seed << ": " << words.substr(from, 200) << "\n INSTEAD OF\n" << expected.substr(from, 200));
    }
  });
}
