// A report on a stock of goods, with what people change of it.
#pragma once
#include <compare>
#include <string>
#include <vector>

#include "client/Report.h"
#include "client/viewer/page_source.h"
#include "support/sample_database.h"

namespace vr {

// Its tables `goods` and `rooms`. This program is logged on to them.
class StockDatabase : public SampleDatabase {
 public:
  explicit StockDatabase(BackEnd = BackEnd::Sqlite);
  ~StockDatabase();
  // No report can read them: the tables have other names, or the server refuses connections.
  void setAway(bool) const;
};

inline constexpr const char* kSelections[] = {"",
                                              "{goods.shelf} > 2",
                                              "{goods.shelf} > 5",
                                              "{goods.id} > 200",
                                              "{goods.price} < 9",
                                              "{goods.shelf} > 1 and {goods.price} < 12",
                                              "{goods.id} > {?Least}",
                                              "{goods.shelf} * 30 > {?Least}"};
inline constexpr uint32_t kSelectionsWithoutParameter = 6;
inline constexpr int kLeast[] = {0, 100, 250};
// Shelves that are groups with names, in this order. All others are discarded, but for none.
inline const std::vector<int> kNamedShelves[] = {{}, {2, 3, 5}, {5, 2}, {3, 8}};
inline constexpr const char* kRooms[] = {"", "{rooms.room} > 2", "{rooms.size} < 30"};

struct StockDesign {
  uint32_t selection = 0, rooms = 0;
  uint32_t least = 0;  // what the parameter's value is
  bool hidesDetails = false, serverGroups = false;
  std::vector<std::string> groups{"shelf"};
  bool descends = false, showsHighest = false;  // the order of the shelves, and a total of all
  bool hasRoomOfShelf = false;                  // a second subreport, in the footer of each shelf
  bool linksRoom = false;                       // which shows that one only
  bool runs = false, alerts = false, crossTab = false, tree = false, largestOnly = false;
  bool countsCase = false;     // Else "Red" and "red" are one kind.
  bool convertsMemos = false;  // which it lacks, but all is read anew
  uint32_t named = 0;          // in kNamedShelves
  auto operator<=>(const StockDesign&) const = default;
  std::string text() const;
};

class StockReport {
 public:
  StockReport(const client::Application&, const std::string& database, const StockDesign& = {});
  explicit StockReport(client::Report opened);

  // What is equal in both designs is left alone.
  void Change(const StockDesign& before, const StockDesign& now) const;

  std::string pages(size_t most = SIZE_MAX) const;
  // What opens where somebody clicks on a group's name. The path of one within another is "3-1".
  std::string pagesOfGroup(size_t which) const;
  std::string pagesOfGroup(const std::string& path) const;

  std::string pagesOfSubreport(const std::string& name) const;  // as a click on it opens them

  bool showsPageWithFault() const;  // while the details have a formula that does not compile

  client::Report report;

 private:
  void changeGroups(const StockDesign& before, const StockDesign& now) const;
  void changeDetails(const StockDesign& before, const StockDesign& now) const;
  void changeFooter(const StockDesign& before, const StockDesign& now) const;
  void arrangeTree(uint16_t group, bool isTree) const;
  void nameShelves(uint16_t group, const StockDesign&) const;
};

client::Report subreportNamed(const client::Report&, const std::string& name);
void giveLeast(const client::Report&, uint32_t least);

}  // namespace vr
