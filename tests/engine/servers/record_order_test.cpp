// Records that a server has sorted for a report, which is then to show them in another order.
#include <sstream>

#include "platform/window/script.h"
#include "server_report.h"

using namespace vr;

namespace {

// The ids are out of order, and shelves and prices repeat, so that the order in the table, a
// server's order and the report's own can be told apart.
constexpr char kGoods[] = R"(
  CREATE TABLE goods(id int, shelf int, price int, name varchar(20));
  INSERT INTO goods VALUES (4, 20, 5, 'Bo'), (1, 10, 7, 'Anna'), (6, 30, 5, 'Zoe'), (3, 20, 6, 'bo'),
                           (2, 10, 5, 'Li'), (5, 20, 5, 'Anna'), (7, 30, 7, 'li'), (8, 10, 6, 'Bo');)";

// An order is a text such as "shelf name | -price": the groups and the sorts, where "-" turns one.
struct SortedGoods : LinkedReport {
  SortedGoods(const SampleDatabase& shop, const std::string& order) {
    addTable(tables, shop, "goods");
    for (const char* column : {"id", "shelf", "price", "name"}) show(std::string("goods.") + column);
    arrange(order);
  }

  // Replaces all groups and sorts by those of the text. "shelf | -price" groups by shelf and sorts
  // by falling price. Index 0 is removed until none is left, as the next one moves up.
  void arrange(const std::string& order) {
    while (definition().GetGroupAreaPair(0))
      definition().DeleteGroupAreaPair(*definition().GetGroupAreaPair(0), /*deleteIt=*/true);
    while (definition().GetRecordSortFields().GetSize()) definition().RemoveRecordSortField(0);
    std::istringstream words(order);
    bool areGroups = true;
    for (std::string word; words >> word;) {
      if (word == "|") {
        areGroups = false;
        continue;
      }
      // Also serves as the number of characters to skip: 1 for "-price", 0 for "price".
      const bool turns = word[0] == '-';
      const VRSortDirection direction = turns ? vrDescendingOrder : vrAscendingOrder;
      const std::string column = "goods." + word.substr(turns);
      if (areGroups)
        addGroup(field(column), 0, direction);
      else
        sortBy(column, direction);
    }
    document().SetModified(true);
  }
  std::string read() { return LinkedReport::read({&field("goods.id")}); }
};

}  // namespace

TEST_CASE("Records that a report sorts otherwise are read anew where a server's order would show") {
  constexpr struct {
    const char *before, *now;
    // After "| price" the order "|" sorts by nothing, so the server's order would show and the
    // records must be read again. "| id" puts each record in its place whatever came before.
    bool readsAgain;
  } kCases[] = {
      {"| price", "|", true},
      {"shelf |", "|", true},
      {"shelf | price", "shelf |", true},
      {"shelf | price", "| price", true},
      {"| price", "| shelf", true},
      {"price |", "shelf |", true},
      {"| price", "| -price", false},
      {"| price", "| price shelf", false},
      {"shelf | price", "price | shelf", false},
      {"| price", "| id", false},  // Each has its own.
      {"shelf | id", "| -id", false},
      {"|", "| price", false},  // They lie as in their table.
  };
  for (BackEnd backEnd : kBackEnds) {
    const SampleDatabase shop(backEnd, kGoods);
    for (const auto& [before, now, readsAgain] : kCases) {
      CAPTURE(int(backEnd));
      CAPTURE(std::string(before));
      CAPTURE(std::string(now));
      SortedGoods report(shop, before);
      report.read();
      // Read before the new good is inserted, so this is what a report shows that does not ask the
      // database again.
      const std::string old = SortedGoods(shop, now).read();
      // The ninth good gives away a new read: it appears only if the report has gone back to the
      // database.
      shop.execute("INSERT INTO goods SELECT max(id) + 1, 40, 8, 'New' FROM goods");
      report.arrange(now);
      CHECK(report.read() == (readsAgain ? SortedGoods(shop, now).read() : old));
    }
  }
}

TEST_CASE(
    "Without their database, records that a report sorts otherwise keep what a server's order has left") {
  for (BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    const SampleDatabase shop(backEnd, kGoods);
    SortedGoods report(shop, "| price");
    const std::string byPrice = report.read();
    // Renaming the table makes a new read fail, although going from "| price" to "|" would call
    // for one. The report must then keep the records it has.
    shop.execute("ALTER TABLE goods RENAME TO gone");
    report.arrange("|");
    CHECK(report.read() == byPrice);
    shop.execute("ALTER TABLE gone RENAME TO goods");
    CHECK(report.read() == byPrice);  // Only a changed report asks its database again.
    report.arrange("shelf |");
    // arrange() has changed the report and the table has its name back, so the report reads again
    // and matches a new one.
    CHECK(report.read() == SortedGoods(shop, "shelf |").read());
    DialogScript::failures();  // The driver's own messages.
  }
}
