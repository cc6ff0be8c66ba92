/*
 * Turns conditions on columns into the ranges a driver is handed, and finds the index that can
 * serve a sort order. The conditions or the order are first set on the database, then the builder
 * or the index check is asked, and some tests go on to read the rows to see the effect. A file
 * gets ranges for the leading keys of one index, while a server gets each condition once. Both
 * must leave tables that are looked up alone.
 */
#include "database/access/read/driver_ranges.h"

#include "database/access/read/shop.h"
#include "framework/base/text.h"

using namespace vr;

namespace {

ValueBytes amountOf(double units) {
  return ValueBytes::Of(units * kNumberScale);
}

// The orders, with one more index: on region and item, descending.
struct RangedOrders : Shop {
  DBTableRecord& orders;
  explicit RangedOrders(Place place) : orders(add("orders", place)) {
    // Key fields are positions in the table: 2 is region and 3 is item. The tests below know this
    // index as number 4.
    orders.indexes.push_back({.keyFields = {2, 3}, .ascending = false});
    use("orders.id");
  }
  // A text becomes a range from itself to itself with both ends included. Several texts give
  // several entries, which means any one of them.
  ColumnRanges oneOf(const char* name, const std::vector<const char*>& texts) {
    ColumnRanges condition{field(name)};
    for (const char* text : texts)
      condition.entries.push_back({ValueBytes::OfText(text), ValueBytes::OfText(text), true, true});
    return condition;
  }
  // The number of the index, and the fields whose ranges the driver gets.
  std::string handedOver(std::vector<ColumnRanges> conditions) {
    DBDefSetRangeFields(database, std::move(conditions));
    const DBIndexRanges found = DBBuildRangesForIndex(database, {.record = &orders});
    // The number is left out when there are no ranges, so an empty text means that the driver gets
    // nothing.
    std::string text = found.ranges.empty() ? "" : std::to_string(found.index);
    for (const RangeDescription& range : found.ranges) text += " " + lowerText(range.fieldName);
    return text;
  }
};

}  // namespace

TEST_CASE("a file gets the plain ranges of the index with the most leading keys") {
  RangedOrders shop(Place::XBase);
  // The copies are made from left to right, before any of them is changed. Each of the three
  // therefore differs from the plain condition in one respect only.
  ColumnRanges excluding = shop.oneOf("orders.item", {"A"}), pattern = excluding, anyValue = excluding;
  excluding.positive = false;
  pattern.pattern = PatternKind::Like;
  anyValue.entries = {{}};  // A driver would take it for a test for null.
  CHECK(shop.handedOver({shop.oneOf("orders.region", {"N"})}) == "2 region");
  // The item is given first, but the ranges follow the keys of the index. With both keys usable,
  // index 4 beats index 2, which has just the region.
  CHECK(shop.handedOver({shop.oneOf("orders.item", {"A"}), shop.oneOf("orders.region", {"N"})}) ==
        "4 region item");
  for (const ColumnRanges& unusable : {shop.oneOf("orders.item", {"A", "B"}), excluding, pattern, anyValue})
    CHECK(shop.handedOver({unusable}) == "");
}

TEST_CASE("a server gets every range once, and a pattern by its kind") {
  RangedOrders shop(Place::Sqlite);
  ColumnRanges pattern = shop.oneOf("orders.item", {"A*"});
  pattern.pattern = PatternKind::Like;
  CHECK(shop.handedOver({pattern, shop.oneOf("orders.region", {"VANTREL_LIKEN", "S"})}) == "2 region item");
  const auto ranges = DBBuildRangesForTable(shop.database, DBAsIndexedTable(shop.database, shop.orders));
  // The region is a key of both index 2 and index 4 and still gives one range. The two conditions
  // make two ranges.
  REQUIRE(ranges.size() == 2);
  CHECK(ranges[0].pattern == PatternKind::None);
  CHECK(ranges[1].pattern == PatternKind::Like);
}

TEST_CASE("ranges narrow the driving file, and never a look-up") {
  Shop shop;
  shop.add("orders", Place::XBase);
  shop.add("customers", Place::XBase);
  shop.link({"orders.customer", "customers.id"});
  shop.use("orders.id customers.name");
  const auto valueOf = [&](const char* name, int16_t number) {
    const FieldType type = shop.database.fields.Resolve(shop.field(name))->record().type;
    return type == FieldType::Number ? amountOf(number) : ValueBytes::Of(number);
  };
  // The orders run from above 10 up to and including 12, so 11 and 12 remain. The range of the
  // customers starts at 2 and has no upper end.
  DBDefSetRangeFields(
      shop.database,
      {{shop.field("orders.id"), {{valueOf("orders.id", 10), valueOf("orders.id", 12), false, true}}},
       {shop.field("customers.id"), {{valueOf("customers.id", 2), {}, true}}}});
  DBRangedField fields[] = {{shop.field("orders.id")}, {shop.field("orders.item"), true}};
  DBDefMarkRangedFields(shop.database, fields);
  CHECK((fields[0].ranged && !fields[1].ranged));
  CHECK(shop.rows() == Rows{"11|Abel", "12|Abelson"});

  // Without the index the ranges are not applied at all, and the six orders come unfiltered.
  shop.database.options.useIndexForSpeed = false;
  CHECK(shop.rows().size() == 6);
}

// Orders of one region would come by their items.
TEST_CASE("an index serves no order that has fewer fields") {
  RangedOrders shop(Place::XBase);
  const DBIndexedTable orders = DBAsIndexedTable(shop.database, shop.orders);
  // Both are descending, like the index. The region alone is refused, and the region followed by
  // the item is served.
  const DBSortField region{shop.field("orders.region"), true}, item{shop.field("orders.item"), true};
  DBDefSetTableOrder(shop.database, {region}, true);
  CHECK(!DBFindSortIndex(shop.database, orders));
  DBDefSetTableOrder(shop.database, {region, item}, true);
  CHECK(DBFindSortIndex(shop.database, orders) == 4);
}

TEST_CASE("an index of the driving file serves a sort order") {
  const struct {
    const char* name;
    const char* field;
    bool descending, complete, leadingServed, allServed;
  } cases[] = {
      {"by an index", "customers.region", false, true, true, true},
      {"with further fields", "customers.region", false, false, true, false},
      {"against the index", "customers.region", true, true, false, false},
      {"by a table that is looked up", "calls.topic", false, true, false, false},
  };
  for (const auto& c : cases) {
    INFO(doctest::String(c.name));
    Shop shop;
    shop.add("customers", Place::XBase);
    shop.add("calls", Place::XBase);
    shop.link({"customers.id", "calls.customer"});
    shop.use("customers.region calls.topic");
    // An incomplete order has further fields that are not listed. Its leading field can be served,
    // but a demand for all fields cannot.
    DBDefSetTableOrder(shop.database, {{shop.field(c.field), c.descending}}, c.complete);
    bool served = false;
    CHECK(DBDefCheckIndexUse(shop.database, DBSortDemand::AllFields, served) == 0);
    CHECK(served == c.allServed);
    CHECK(DBDefCheckIndexUse(shop.database, DBSortDemand::LeadingFields, served) == 0);
    CHECK(served == c.leadingServed);
    std::string regions;
    // A row starts with its region, a single letter. Where the region is empty the row starts with
    // the separator, so that customer shows up as "|".
    for (const std::string& row : shop.rows()) regions += row[0];
    // By now served holds the answer for the leading fields. If true, the rows come by region with
    // the empty one first, otherwise in the file's own order.
    CHECK(regions == (served ? "|NNNNNS" : "NNNSNN|"));
  }
}
