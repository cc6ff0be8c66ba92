// Tables and fields as objects, and the links that are made between them.
#include "database/definition/link.h"

#include <doctest/doctest.h>

#include "database/access/access_fixture.h"
#include "database/access/table_comparison.h"

using namespace vr;

namespace {

using KeyLists = std::vector<std::vector<uint16_t>>;
using FieldNumbers = std::vector<uint16_t>;

// Two tables with the fields "a" to "l". The second has these indexes.
struct LinkBench {
  // It is declared before the tables and the link because members are built in this order: add()
  // appends to its connection, and the link is bound to it.
  DBOpenedDatabase database;
  // The initializer of "from" runs before that of "to", so "from" is table 0 and "to" is table 1.
  DBTableItem &from = add("from", {}), &to;
  DBTableLink link{database};

  explicit LinkBench(const KeyLists& indexes) : to(add("to", indexes)) {
    link.fromTable = &from;
    link.toTable = &to;
  }
  DBTableItem& add(const std::string& name, const KeyLists& indexes) {
    DBConnectionRecord& connection = database.Connection();
    return connection.ItemOf(connection.Append(
        fileTableOf(name, {"a", "b", "c", "d", "e", "f", "g", "h", "i", "j", "k", "l"}, indexes)));
  }
  // Both tables get the same driver and log-on, which makes them tables of one server. Only their
  // records change, so no session is opened.
  void moveToServer() {
    for (const auto& table : database.Connection().Tables()) {
      table->isServerTable = true;
      table->driverName = "XQSODBC.DLL";
      table->logOn = logOnOf("shop", "ann");
    }
  }
  // The first from-fields meet these.
  void join(const FieldNumbers& toFields) {
    // From-field i is paired with toFields[i]: {4, 3} joins a to e and b to d.
    for (uint16_t i = 0; i < toFields.size(); ++i) {
      link.fromFields.push_back(from.GetField(i));
      link.toFields.push_back(to.GetField(toFields[i]));
    }
  }
  const DBLinkList& stored() const { return database.Connection().links; }
};

// A space follows each name, the last one too, so the expected texts end in a space.
std::string namesOfItems(const DBFieldItems& fields) {
  std::string names;
  for (const DBFieldItemBase* field : fields) names += field->GetName() + " ";
  return names;
}

// Other hints add 0, so the count rises only when a watched object says that it is deleted.
struct DeletionWatch : QMObject {
  int deletions = 0;
  void OnDependencyChanged(QMObject*, int32_t hint, intptr_t) override { deletions += hint == HintDeleted; }
};

}  // namespace

TEST_CASE_FIXTURE(AccessTest, "A link to a file goes through the first index that its fields lead") {
  const struct {
    KeyLists indexes;
    FieldNumbers toFields;
    // When empty, the validation chooses the index itself. In the third case indexes 0 and 1 both
    // begin with field 1, and the given 1 is kept.
    std::optional<uint16_t> given;
    uint16_t index;
    FieldNumbers storedFrom, storedTo;
  } cases[] = {
      {{{0, 1}, {1}}, {1}, {}, 1, {0}, {1}},
      {{{2}, {3, 4, 5}}, {4, 3}, {}, 1, {1, 0}, {3, 4}},  // The pairs are put into key order.
      {{{1}, {1, 2}}, {1}, 1, 1, {0}, {1}},
      {{{3}}, {3, 3}, {}, 0, {0, 1}, {3, 3}},  // Two from-fields meet one to-field.
  };
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    LinkBench bench(c.indexes);
    bench.join(c.toFields);
    bench.link.indexNumber = c.given;
    CHECK(bench.link.Validate(DBTableLink::Messages::Show));
    // In the second case a meets e (4) and b meets d (3). Index 0 holds neither, while index 1
    // begins with 3 and 4, so it is taken. The stored pairs follow its key order: from {1, 0}, to
    // {3, 4}.
    CHECK(bench.link.indexNumber == c.index);
    // Validate fills in the index number but stores nothing; that is left to Apply.
    CHECK(bench.stored().empty());
    REQUIRE(bench.link.Apply());
    CHECK(bench.stored().at(0).index == c.index);
    CHECK(bench.stored()[0].fromFields == c.storedFrom);
    CHECK(bench.stored()[0].ToFields() == c.storedTo);
  }
}

TEST_CASE_FIXTURE(AccessTest, "A link that no index serves says why, and is not stored") {
  const struct {
    KeyLists indexes;
    FieldNumbers toFields;
    // An index that is given is not replaced by a better one: in the fourth case index 0 would
    // serve field 0, but index 1 begins with field 1. Number 7 lies beyond the only index and gets
    // the same message.
    std::optional<uint16_t> given;
    const char* message;
  } cases[] = {
      {{{0}}, {0, 1}, {}, "not in any index"},
      {{{0}, {1}}, {0, 1}, {}, "no index that holds all"},
      {{{0, 1, 2}}, {0, 2}, {}, "no index that begins with"},
      {{{0}, {1, 0}}, {0}, 1, "not the first fields of the chosen index"},
      {{{0}}, {0}, 7, "not the first fields of the chosen index"},
      {{{0}}, {}, {}, nullptr},
  };
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    LinkBench bench(c.indexes);
    bench.join(c.toFields);
    bench.link.indexNumber = c.given;
    CHECK_FALSE(bench.link.Validate());
    // The box is expected just before the call that shows messages. A link without fields fails
    // too, but has no message.
    if (c.message) expectBox(c.message);
    CHECK_FALSE(bench.link.Validate(DBTableLink::Messages::Show));
    CHECK_FALSE(bench.link.Apply());
    CHECK(bench.stored().empty());
  }
}

TEST_CASE_FIXTURE(AccessTest, "Fields of different types or lengths are linked with a warning") {
  LinkBench bench(KeyLists{{0}});
  bench.join({0});
  // The field's record is replaced after the join. Index 0 still leads with field 0, so the link
  // stays valid and the two differences give only warnings.
  bench.to.GetTableRecord()->fields[0] = {.name = "a", .type = FieldType::Number, .length = 8};
  expectBox("different types");
  expectBox("different lengths");
  CHECK(bench.link.Validate(DBTableLink::Messages::Show));
  // Now there are two from-fields and one to-field. Lists of unequal length are an error, not a
  // warning.
  bench.link.fromFields.push_back(bench.from.GetField(1));
  CHECK_FALSE(bench.link.Validate(DBTableLink::Messages::Show));
}

TEST_CASE_FIXTURE(AccessTest,
                  "Within one server a link has an index for each to-field, and needs no session") {
  // Index 0 holds fields 3 and 4 together; after it, the index for field n alone is number n + 1.
  LinkBench bench({{3, 4}, {0}, {1}, {2}, {3}, {4}, {5}, {6}, {7}, {8}, {9}, {10}});
  bench.moveToServer();
  SUBCASE("it comes back as it was made") {
    bench.join({4, 3});
    bench.link.joinType = SQLJoinType::LeftOuter;
    bench.link.lookupType = DBLookupType::Product;
    bench.link.partialMatch = true;
    REQUIRE(bench.link.Apply());
    // Each to-field gets the index of its own: e (4) has index 5 and d (3) has index 4. The
    // combined index 0 is not used, and the pairs keep the order in which they were joined.
    CHECK(bench.stored().at(0).indexes == FieldNumbers{5, 4});

    std::vector<std::unique_ptr<DBTableLink>> links;
    REQUIRE(DBDefBuildTableLinks(bench.database, links) == 0);
    CHECK(namesOfItems(links.at(0)->fromFields) + namesOfItems(links[0]->toFields) == "a b e d ");
    // Applying the rebuilt link adds a second stored link beside the first, so the two can be
    // compared.
    REQUIRE(links[0]->Apply());
    CHECK(bench.stored().at(1) == bench.stored()[0]);
    CHECK(bench.stored()[1].joinType == SQLJoinType::LeftOuter);
  }
  SUBCASE("eleven fields are too many") {
    bench.join({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10});
    CHECK_FALSE(bench.link.Validate());
    // One pair is taken off both lists, which must stay equally long. The ten that remain are
    // accepted.
    bench.link.fromFields.pop_back();
    bench.link.toFields.pop_back();
    CHECK(bench.link.Apply());
  }
  SUBCASE("a stored procedure is not linked") {
    bench.join({0});
    bench.from.GetTableRecord()->kind = TableKind::StoredProcedure;
    expectBox("stored procedures cannot be linked");
    CHECK_FALSE(bench.link.Validate(DBTableLink::Messages::Show));
  }
}

TEST_CASE_FIXTURE(AccessTest, "A link with an owner goes to that owner") {
  struct Owner : DBLinkOwner {
    std::string heard;
    // The fields arrive in key order, as they would be stored, and the numbers of the chosen
    // indexes come beside them. Only the first number is kept here.
    void AddTableLink(const DBTableLink& link, std::span<const uint16_t> indexes) override {
      heard = namesOfItems(link.fromFields) + std::to_string(indexes[0]);
    }
  } owner;
  LinkBench bench({{5}, {1, 0}});
  {
    // This link is made with the owner instead of the database, so Apply hands it over there and
    // the connection's own list stays empty.
    DBTableLink link(owner);
    link.fromTable = &bench.from;
    link.toTable = &bench.to;
    link.fromFields = {bench.from.GetField(2), bench.from.GetField(3)};
    link.toFields = {bench.to.GetField(0), bench.to.GetField(1)};
    link.AcquireTables();
    CHECK(bench.to.GetUseCount() == 1);
    CHECK(link.Apply());
  }
  // Fields a and b of "to" are met through index 1, whose key order is b, a. The from-fields c and
  // d turn round with them.
  CHECK(owner.heard == "d c 1");
  CHECK(bench.stored().empty());
  // The use that AcquireTables took on this table is given back by hand, after the link itself has
  // gone.
  bench.to.ReleaseUse();
  CHECK(bench.to.GetUseCount() == 0);
}

TEST_CASE_FIXTURE(AccessTest, "A table lists and describes its fields as the options ask") {
  DBConnectionRecord connection;
  DBTableRecord& table = connection.Append(fileTableOf("t", {"b", "C", "a"}, {{0, 2}, {1}, {2}}));
  table.description = "Things";
  table.fields[2].description = "z";
  table.indexes[2].tagName = "BY_A";
  DBTableItem& item = connection.ItemOf(table);

  const struct {
    bool sorted;
    int16_t displayBy;
    const char *fields, *name;
  } cases[] = {{false, 0, "b C a ", "t"}, {true, 1, "C b a ", "Things"}, {true, 2, "a b C ", "t [Things]"}};
  for (const auto& c : cases) {
    GetDatabaseOptions().SortFieldNames = c.sorted;
    GetDatabaseOptions().DisplayDBFieldBy = c.displayBy;
    CHECK(namesOfItems(item.GetFieldList()) == c.fields);
    CHECK(item.GetDisplayName() == c.name);
  }
  // Field a is the second key of index {0, 2} and the first of index {2}. An index without a tag
  // is named by its fields, and index {1} is left out.
  CHECK(item.GetIndexDescription(*item.GetField(2)) ==
        "a is indexed:\r\nKey 2 of index: b,a\r\nKey 1 of index: BY_A\r\n");
  CHECK(DBFindFieldObject(item.GetFieldList(), "t.C") == item.GetField(1));
  // The table's name must match in its capitals as well.
  CHECK_FALSE(DBFindFieldObject(item.GetFieldList(), "T.C"));
}

TEST_CASE_FIXTURE(AccessTest, "A field's object outlives a verification, and says when it goes") {
  // The watches are declared before the connection, so they are destroyed after it and can still
  // hear from its objects.
  DeletionWatch keptWatch, lostWatch, tableWatch;
  DBConnectionRecord connection;
  DBTableRecord& table = connection.Append(fileTableOf("t", {"lost", "kept"}));
  DBTableItem& item = connection.ItemOf(table);
  DBFieldItem* kept = item.GetField(1);
  item.GetField(0)->AddDependent(&lostWatch);
  kept->AddDependent(&keptWatch);
  item.AddDependent(&tableWatch);

  // Fields are matched by name, not by position: "kept" moves from 1 to 0 and keeps its object,
  // while the object of "lost" is deleted and says so once.
  DBReplaceTableRecord(connection, table, fileTableOf("t", {"kept", "new"}));
  CHECK(item.GetField(0) == kept);
  CHECK(namesOfItems(item.GetFieldList()) == "kept new ");
  CHECK((lostWatch.deletions == 1 && keptWatch.deletions == 0));
  // Removing the table deletes its item and the fields that are left, and each of them tells its
  // dependents.
  REQUIRE(connection.Remove(table) == 0);
  CHECK((keptWatch.deletions == 1 && tableWatch.deletions == 1));
}
