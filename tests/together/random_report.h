// Reports that a seed decides, designed through the object model. The same seed designs the same report on
// either server. Somebody has logged on to PostgreSQL before. What fails here throws.
//
//   const RandomReport made = RandomReport::design(application, shop, seed);
//   made.report.Save(path);
//   shop.query(made.recordsInSql());
//
// Each record prints the word "#ID", and the end of each group "N1=COUNT" and "S1=SUM" with its level.
#pragma once
#include "client/Application.h"
#include "support/sample_database.h"

namespace vr {

std::string randomShop(BackEnd);  // the statements that make the tables of these reports

// These tables on either server, and a program that is logged on to PostgreSQL while this lives.
struct ShopOnBothServers {
  ShopOnBothServers();
  ~ShopOnBothServers();
  ShopOnBothServers(const ShopOnBothServers&) = delete;
  const SampleDatabase& forSeed(uint32_t seed) const { return seed % 3 ? sqlite : postgres; }

  const SampleDatabase sqlite, postgres;
  const client::Application application;
};

// A group of "Peru" and "peru" has the name that comes first, and nothing says which does.
std::string withoutCase(std::string shown);

struct RandomReport {
  client::Report report;
  std::vector<std::string> groups;  // "country COLLATE report DESC"
  std::string condition = "1 = 1", sort;
  std::string shown = "1 = 1";         // the selected records that the details print
  std::optional<size_t> runningLevel;  // Each record prints "R=SUM" of the pieces so far in its group.
  bool hidesDetails = false;
  size_t levelsShown = SIZE_MAX;  // Groups further in show only when somebody opens one around them.
  bool overlaps = false;          // Some texts lie upon others.
  bool choosesGroups = false;     // by their totals, so that the pages have another order, or fewer records

  static RandomReport design(const client::Application&, const SampleDatabase& shop, uint32_t seed);

  std::string runningTotalsInSql() const;
  std::string recordsInSql() const;             // the words of all records, in their order
  std::string totalsInSql(size_t level) const;  // the words of all groups of that level; 0 is the report

 private:
  std::string orderInSql() const;
};

}  // namespace vr
