// Which links the diagram takes, and what it says about the others.
#include "designer/linking/diagram.h"

using namespace vr;

// Every case starts with a fresh diagram of three tables. Its existing links are made first, then
// one more is tried. A refusal has to return false and leave the text of the links and the lookup
// by pair untouched. A warning shows a message too, but the link stays.
TEST_CASE("a link may be refused, and is told about") {
  struct Case {
    std::string links, added, message;
    bool stays;
  };
  // In the fourth case a>b and b>c exist, so c>a would close a ring over three tables. In the last
  // one c is reached from both a and b, which is no ring and gets a warning.
  for (const Case& c : {
           Case{"", "a.x b.x", "", true},
           Case{"a.x b.x", "a.x b.x", "", true},  // It is there already.
           Case{"a.x b.x", "b.y a.y", "A link cycle will be created!", false},
           Case{"a.x b.x b.y c.y", "c.x a.x", "A link cycle", false},
           Case{"", "a.x a.y", "A link cycle", false},
           Case{"a.x c.x", "b.x c.x", "multiple paths leading to the same table", true},
       }) {
    CAPTURE(c.links + " + " + c.added);
    Diagram diagram({"a: x y", "b: x y", "c: x y"});
    // A link such as "a.x b.x" takes seven characters and a space parts it from the next, so the
    // steps are 0, 8, 16. Longer table or field names would be cut wrongly here.
    for (size_t at = 0; at < c.links.size(); at += 8) REQUIRE(diagram.link(c.links.substr(at, 7)));
    const std::string before = diagram.links();
    // The answer has to be queued first, because the message appears inside the call to link().
    if (!c.message.empty()) DialogScript::answer(c.message, IDOK);
    CHECK(diagram.link(c.added, LinkMessages::Show) == c.stays);
    CHECK(DialogScript::failures() == "");
    if (!c.stays) CHECK(diagram.links() == before);
    CHECK(diagram.set.FindPair(diagram.pair(c.added)).has_value() == c.stays);
  }
}

TEST_CASE("fields of unlike types are linked with a warning") {
  Diagram diagram({"a: x", "b: x"});
  // The type is changed in the database's table, so the diagram has to be reloaded before its
  // boxes can know of it.
  diagram.database.Connection().Tables()[0]->fields[0].type = FieldType::String;
  diagram.set.ReloadDiagram();
  DialogScript::answer("different types", IDOK);
  CHECK(diagram.link("a.x b.x", LinkMessages::Show));
}

TEST_CASE("a link joins 10 fields, and a diagram has 255 links") {
  const std::vector<uint16_t> allFields = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
  Diagram diagram({"a: 0 1 2 3 4 5 6 7 8 9 10"});
  // The second table gets one index over its eleven fields in order. Fields 0 to i are thus the
  // beginning of an index at every step, and the eleventh pair is refused for its number, not for
  // want of an index.
  diagram.set.AddBox(
      diagram.database.Connection().ItemOf(diagram.add("b: 0 1 2 3 4 5 6 7 8 9 10", {allFields})));
  for (int i = 0; i < 10; ++i) REQUIRE(diagram.link("a." + std::to_string(i) + " b." + std::to_string(i)));
  DialogScript::answer("Too many linked fields per link!", IDOK);
  CHECK_FALSE(diagram.link("a.10 b.10", LinkMessages::Show));

  std::vector<std::string> tables;
  // With 24 tables there are 24 * 23 / 2 = 276 pairs of tables, enough for 255 links; 23 tables
  // would give just 253.
  for (int i = 0; i < 24; ++i) tables.push_back("t" + std::to_string(i) + ": x y");
  Diagram full(tables);
  for (DBTableItemBase* table : full.set.GetContext().GetTables())
    if (!full.set.FindBoxByTable(table)) full.set.AddBox(*table);
  // Links run from a lower number to a higher one, so no cycle can refuse them before the limit
  // does.
  for (int from = 0; from < 24; ++from)
    for (int to = from + 1; to < 24 && full.set.GetLinks().size() < 255; ++to)
      REQUIRE(full.link("t" + std::to_string(from) + ".x t" + std::to_string(to) + ".x"));
  DialogScript::answer("Too many links!", IDOK);
  CHECK_FALSE(full.link("t0.y t1.y", LinkMessages::Show));  // It would join a link that is there.
  CHECK(full.set.GetLinks().size() == 255);
}

TEST_CASE("a refused reversal leaves the whole link as it was") {
  Diagram diagram({"a: x y", "b: x y", "c: x y"});
  for (const char* link : {"a.x b.y", "a.x c.x", "c.x b.x"}) REQUIRE(diagram.link(link));
  BoxLink options = diagram.linkBetween("a", "b");
  options.joinType = SQLJoinType::LeftOuter;
  options.lookupType = DBLookupType::Series;
  diagram.set.SetLinkOptions(options);
  const std::string before = diagram.links();
  LinkBox &a = diagram.box("a"), &b = diagram.box("b");

  // With a>c and c>b in place, turning a>b round would give b>a>c>b.
  DialogScript::answer("A link cycle", IDOK);
  CHECK_FALSE(diagram.set.ReverseLink(a, b, LinkMessages::Show));
  CHECK(diagram.links() == before);
  CHECK(diagram.linkBetween("a", "b").joinType == SQLJoinType::LeftOuter);
  CHECK(diagram.linkBetween("a", "c").lookupType == DBLookupType::Series);  // All links from a box share it.

  // Without c>b the way from a back to b is gone, and the same reversal succeeds. The reversed
  // link starts with an equal join, not the left outer one it had.
  CHECK(diagram.set.RemoveLink(diagram.box("c"), b));
  CHECK(diagram.set.ReverseLink(a, b, LinkMessages::Hide));
  CHECK(diagram.links() == "a.x>c.x b.y>a.x");
  CHECK(diagram.linkBetween("b", "a").joinType == SQLJoinType::Equal);
}

TEST_CASE("an index that cannot serve the link gives way to another one") {
  Diagram diagram({"a: x y"});
  // Index 0 holds x alone and index 1 holds x and y. Once y is linked too, the chosen index 0 no
  // longer covers the link; the choice is cleared and index 1 is used.
  diagram.set.AddBox(diagram.database.Connection().ItemOf(diagram.add("b: x y", {{0}, {0, 1}})));
  REQUIRE(diagram.link("a.x b.x"));
  BoxLink options = diagram.linkBetween("a", "b");
  options.index = 0;
  diagram.set.SetLinkOptions(options);
  DialogScript::answer("Index in use switched in order to make the link valid.", IDOK);
  CHECK(diagram.link("a.y b.y", LinkMessages::Show));
  CHECK_FALSE(diagram.linkBetween("a", "b").index);
  CHECK(diagram.set.CollectIndexesUsed(diagram.box("b")) == std::vector<uint16_t>{1});

  CHECK_FALSE(
      diagram.set.RemovePairChecked(diagram.pair("a.x b.x")));  // No index begins with the other field.
  CHECK(diagram.links() == "a.x>b.x a.y>b.y");
  // The order matters: without y the link still has x, with which both indexes begin. Taking away
  // the last pair then removes the link itself.
  CHECK(diagram.set.RemovePairChecked(diagram.pair("a.y b.y")));
  CHECK(diagram.set.RemovePairChecked(diagram.pair("a.x b.x")));
  CHECK(diagram.set.GetLinks().empty());
}

TEST_CASE("a new link looks up as the others from its box do") {
  Diagram diagram({"a: x", "b: x", "c: x"});
  REQUIRE(diagram.link("a.x b.x"));
  BoxLink options = diagram.linkBetween("a", "b");
  options.lookupType = DBLookupType::Product;
  diagram.set.SetLinkOptions(options);
  // The lookup type was set on a>b before a>c existed, so the new link has to take it over from
  // its neighbour.
  REQUIRE(diagram.link("a.x c.x"));
  CHECK(diagram.linkBetween("a", "c").lookupType == DBLookupType::Product);
}
