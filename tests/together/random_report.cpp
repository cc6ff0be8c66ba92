#include "random_report.h"

#include <random>

#include "client/Area.h"
#include "client/Areas.h"
#include "client/Section.h"
#include "orders/report_parts.h"

namespace vr {
namespace random_report {

using namespace client;

constexpr int kSales = 70;
constexpr const char* kCities[] = {"'Lima'", "'lima'", "'Åre'", "'Oslo'", "'O''Hara'", "'São Paulo'", "NULL"};
constexpr const char* kNames[] = {"'Anna'", "'Zoë'", "'Bo'", "'Ångström'", "'zoe'", "'Li'"};

class Chance {
 public:
  explicit Chance(uint32_t seed) : random_(seed) {}
  uint32_t below(size_t limit) { return uint32_t(random_() % limit); }
  bool oneIn(uint32_t times) { return !below(times); }
  template <class T, size_t n>
  const T& any(const T (&list)[n]) {
    return list[below(n)];
  }

 private:
  std::mt19937 random_;
};

struct Condition {
  const char *formula, *sql;
};
constexpr Condition kConditions[] = {
    {"", "1 = 1"},
    {"{sales.pieces} > 4", "pieces > 4"},
    {"{sales.pieces} in 2 to 8 and {sales.id} <> 9", "pieces BETWEEN 2 AND 8 AND id <> 9"},
    {"{sales.day} >= Date (2024, 3, 1)", "day >= '2024-03-01'"},
    {"not IsNull ({sales.city})", "city IS NOT NULL"},
    {"{sales.pieces} > 100", "pieces > 100"},  // none
    {"{sales.id} mod 3 = 1", "id % 3 = 1"},    // No server takes this.
};

// Columns that make groups, and how SQL compares them.
struct GroupColumn {
  const char *name, *sql;
};
constexpr GroupColumn kGroupColumns[] = {
    {"city", "city COLLATE report"}, {"name", "name COLLATE report"}, {"pieces", "pieces"}, {"day", "day"}};

class Designer {
 public:
  Designer(RandomReport& made, uint32_t seed) : made_(made), report_(made.report), chance_(seed) {}

  void design() {
    select();
    group();
    if (chance_.oneIn(2)) sort();
    showDetails();
    showHeadings();
    for (size_t level = 0; level <= made_.groups.size(); ++level) showTotals(level);
    setOptions();
  }

 private:
  void select() {
    const Condition& condition = chance_.any(kConditions);
    report_.setRecordSelectionFormula(condition.formula);
    made_.condition = condition.sql;
  }
  void group() {
    std::vector<GroupColumn> columns(std::begin(kGroupColumns), std::end(kGroupColumns));
    for (uint32_t left = chance_.below(4); left; --left) {
      const uint32_t which = chance_.below(columns.size());
      const bool descending = chance_.oneIn(3);
      const bool isDate = columns[which].name == std::string_view("day");
      report_.AddGroup(int16_t(made_.groups.size()), column(columns[which].name),
                       isDate ? vrGCDaily : vrGCAnyValue, descending ? vrDescendingOrder : vrAscendingOrder);
      names_.push_back(columns[which].name);
      made_.groups.push_back(columns[which].sql + std::string(descending ? " DESC" : ""));
      columns.erase(columns.begin() + which);
    }
  }
  void sort() {
    const bool descending = chance_.oneIn(2);
    report_.RecordSortFields().Add(column("price"), descending ? vrDescendingOrder : vrAscendingOrder);
    made_.sort = descending ? "price DESC, " : "price, ";
  }

  void showDetails() {
    report_.RecordSortFields().Add(column("id"), vrAscendingOrder);
    const Section details = band(report_, "D", kLine);
    show(details, formula("Id", "\"#\" + ToText ({sales.id}, 0, \"\")"), 0, 900);
    constexpr const char* kColumns[] = {"{sales.name}", "{sales.city}", "{sales.price}", "{sales.pieces}",
                                        "{sales.day}"};
    int32_t left = 1000;
    for (const char* shown : kColumns)
      if (chance_.oneIn(2)) {
        show(details, shown, left, left + 1700);
        left += 1800;
      }
  }
  void showHeadings() {
    const GroupNameFieldDefinitions groups = report_.GroupNameFields();
    for (size_t level = 1; level <= names_.size(); ++level)
      show(band(report_, ("GH" + std::to_string(level)).c_str(), kLine), groups[int32_t(level)],
           int32_t(level) * 200, 5000);
  }
  void showTotals(size_t level) {
    const std::string number = std::to_string(level);
    const Section footer = band(report_, level ? ("GF" + number).c_str() : "RF", kLine);
    const std::string of = level ? ", {sales." + names_[level - 1] + "})" : ")";
    show(footer,
         formula("Count " + number, "\"N" + number + "=\" + ToText (Count ({sales.id}" + of + ", 0, \"\")"),
         0, 1900);
    show(footer,
         formula("Sum " + number, "\"S" + number + "=\" + ToText (Sum ({sales.pieces}" + of + ", 0, \"\")"),
         2000, 3900);
    constexpr VRSummaryType kTotals[] = {vrSTSum,     vrSTAverage, vrSTMaximum,
                                         vrSTMinimum, vrSTCount,   vrSTDistinctCount};
    if (chance_.oneIn(2))
      styled(footer.AddSummaryFieldObject("{sales.price}", chance_.any(kTotals), 4000, 0), 5900, kBold);
  }

  void setOptions() {
    for (const Section& section : report_.Sections()) {
      if (chance_.oneIn(4)) section.setKeepTogether(chance_.oneIn(2));
      if (chance_.oneIn(8)) section.setSuppressIfBlank(true);
      if (chance_.oneIn(12)) section.setNewPageAfter(true);
      if (chance_.oneIn(12)) section.setNewPageBefore(true);
      if (chance_.oneIn(12)) section.setPrintAtBottomOfPage(true);
      if (chance_.oneIn(12)) section.setResetPageNumberAfter(true);
    }
    for (size_t level = 1; level <= names_.size(); ++level) {
      const Area header = report_.Areas()["GH" + std::to_string(level)];
      if (chance_.oneIn(3)) header.setRepeatGroupHeader(true);
      if (chance_.oneIn(4)) header.setKeepGroupTogether(true);
    }
  }

  Object column(const std::string& name) const {
    return report_.Database().Tables()[1].Fields().GetItemByName(name);
  }
  std::string formula(const std::string& name, const std::string& text) const {
    report_.FormulaFields().Add(name, text);
    return "{@" + name + "}";
  }
  static void show(const Section& section, const Value& field, int32_t left, int32_t right) {
    styled(section.AddFieldObject(field, left, 0), right, kPlain);
  }

  RandomReport& made_;
  const Report& report_;
  Chance chance_;
  std::vector<std::string> names_;
};

void addSales(const Report& report, const SampleDatabase& shop) {
  const DatabaseTables tables = report.Database().Tables();
  if (shop.isSqlite())
    tables.Add("sales", {}, {}, {}, "XQSODBC.DLL", shop.server());
  else
    tables.Add("sales", {}, {}, {}, "XQSODBC.DLL", shop.server(), {}, {}, kPostgresUser, kPostgresPassword);
}

}  // namespace random_report

std::string randomShop() {
  using namespace random_report;
  Chance chance(1);
  std::string all =
      "CREATE TABLE sales(id int, city varchar(20), name varchar(20), price numeric(8, 2), pieces int, day "
      "date);";
  for (int id = 1; id <= kSales; ++id) {
    const std::string price =
        chance.oneIn(9) ? "NULL"
                        : std::to_string(chance.below(90)) + "." + std::to_string(10 + chance.below(90));
    const std::string day = std::to_string(1 + chance.below(6)) + "-" + std::to_string(10 + chance.below(3));
    all += "INSERT INTO sales VALUES (" + std::to_string(id) + ", " + chance.any(kCities) + ", " +
           chance.any(kNames) + ", " + price + ", " + std::to_string(chance.below(12)) + ", '2024-0" + day +
           "');";
  }
  return all;
}

RandomReport RandomReport::design(const client::Application& application, const SampleDatabase& shop,
                                  uint32_t seed) {
  RandomReport made{.report = newReport(application, "Random")};
  random_report::addSales(made.report, shop);
  for (const client::Section& section : made.report.Sections()) section.setSuppress(true);
  random_report::Designer(made, seed).design();
  return made;
}

std::string RandomReport::recordsInSql() const {
  std::string order;
  for (const std::string& group : groups) order += group + ", ";
  return "SELECT '#' || id FROM sales WHERE " + condition + " ORDER BY " + order + sort + "id";
}

std::string RandomReport::totalsInSql(size_t level) const {
  std::string by, order;
  for (size_t i = 0; i < level; ++i) {
    order += (i ? ", " : " ORDER BY ") + groups[i];
    by += (i ? ", " : " GROUP BY ") + groups[i].substr(0, groups[i].find(" DESC"));
  }
  const std::string number = std::to_string(level);
  return "SELECT 'N" + number + "=' || count(*) || ' S" + number + "=' || sum(pieces) FROM sales WHERE " +
         condition + by + order;
}

}  // namespace vr
