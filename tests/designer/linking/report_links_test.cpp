// The diagram takes its tables and links from the report, and gives them back.
#include "designer/linking/diagram.h"

using namespace vr;

namespace {

// So that ReloadDiagram has something to load.
void finish(Diagram& diagram) {
  // FinishDiagram writes the links into the report and returns 0 when that succeeds.
  REQUIRE(diagram.set.FinishDiagram() == 0);
}

// Names the links by their tables, in the order in which the report holds them, such as "a>b b>c".
// In contrast, diagram.links() tells what the diagram shows at the moment.
std::string storedLinks(const Diagram& diagram) {
  std::string text;
  for (const DBLinkRecord& link : diagram.stored())
    text += (text.empty() ? "" : " ") + link.from->name + ">" + link.to->name;
  return text;
}

}  // namespace

TEST_CASE("links return with their options, and boxes to their places") {
  Diagram diagram({"a: x y", "b: x y", "c: x y"});
  for (const char* link : {"a.x b.y", "b.x c.x"}) REQUIRE(diagram.link(link));
  // This is a copy, so the new join type and index count only once SetLinkOptions has taken them.
  BoxLink options = diagram.linkBetween("a", "b");
  options.joinType = SQLJoinType::LeftOuter;
  options.index = 1;
  diagram.set.SetLinkOptions(options);
  diagram.box("b").place = {300, 40, 420, 200};
  finish(diagram);
  // Finishing empties the diagram, so the checks below see only what has come back from the
  // report.
  CHECK(diagram.set.GetBoxes().empty());

  CHECK_FALSE(diagram.set.ReloadDiagram());
  CHECK(diagram.links() == "a.x>b.y b.x>c.x");
  CHECK(diagram.linkBetween("a", "b").joinType == SQLJoinType::LeftOuter);
  CHECK(diagram.linkBetween("a", "b").index == 1);
  CHECK(diagram.box("b").place == Rect{300, 40, 420, 200});

  // A box that the user has removed stays out, until a link needs it.
  diagram.set.RemoveBoxes(std::vector{&diagram.box("c")});
  // The link to c goes together with its box, before anything is written.
  CHECK(diagram.links() == "a.x>b.y");
  finish(diagram);
  diagram.set.ReloadDiagram();
  CHECK_FALSE(diagram.set.FindBoxByName("c"));
}

TEST_CASE("with more than 10 new tables the user chooses") {
  std::vector<std::string> tables;
  // From 'a' to 'k' there are 11 tables, one above the limit, so the reload makes no box and
  // returns true. Without k the remaining 10 are loaded at once.
  for (char name = 'a'; name <= 'k'; ++name) tables.push_back(std::string(1, name) + ": x");
  Diagram diagram(tables);
  CHECK(diagram.set.GetBoxes().empty());
  CHECK(diagram.set.ReloadDiagram());
  CHECK(diagram.database.Connection().Remove(*diagram.database.Connection().Tables().back()) == 0);
  CHECK_FALSE(diagram.set.ReloadDiagram());
  CHECK(diagram.set.GetBoxes().size() == 10);
}

TEST_CASE("a link that cannot be shown stays, and all others are loaded") {
  Diagram diagram({"a: x y", "b: x y", "c: x y"});
  for (const char* link : {"a.x b.y", "b.x c.x"}) REQUIRE(diagram.link(link));
  finish(diagram);
  DBLinkList& links = diagram.database.Connection().links;
  links[0].fromFields.push_back(1);  // No index has a field for it.
  // A copy, so that a change which a later finish made to the stored link would be noticed.
  const DBLinkRecord damaged = links[0];

  diagram.set.ReloadDiagram();
  CHECK(diagram.links() == "b.x>c.x");
  REQUIRE(diagram.link("a.x c.y"));
  // The diagram shows b>c and a>c but not a>b. No shown link leads to a or to b, so there are two
  // starting points.
  DialogScript::answer("multiple starting points", IDOK);
  finish(diagram);
  // The link that is not shown keeps its place at the front, and the new one goes to the end.
  CHECK(storedLinks(diagram) == "a>b b>c a>c");
  CHECK(links[0] == damaged);
}

TEST_CASE("all links are written or none") {
  Diagram diagram({"a: x y", "b: x y", "c: x y"});
  REQUIRE(diagram.link("a.x b.y"));
  DialogScript::answer("multiple starting points", IDOK);
  finish(diagram);
  diagram.set.ReloadDiagram();
  REQUIRE(diagram.link("b.x c.x"));
  REQUIRE(diagram.link("a.x c.x"));
  // Table 2 is c. Without its indexes neither new link can be written, and the stored a>b must
  // survive the failure.
  diagram.database.Connection().Tables()[2]->indexes.clear();
  CHECK(diagram.set.FinishDiagram() == error::fieldsNotLinked);
  CHECK(storedLinks(diagram) == "a>b");
  CHECK(diagram.links() == "a.x>b.y b.x>c.x a.x>c.x");  // The user can go on.
}

TEST_CASE("a table that leaves the report takes its box and links along") {
  Diagram diagram({"a: x", "b: x", "c: x"});
  for (const char* link : {"a.x b.x", "b.x c.x"}) REQUIRE(diagram.link(link));
  CHECK(diagram.database.Connection().Remove(*diagram.database.Connection().Tables()[2]) == 0);
  // The diagram still holds a link to c at this point, and that must not make the writing fail.
  CHECK(diagram.set.WriteLinksToReport() == 0);
  diagram.set.ReloadDiagram();
  CHECK(diagram.links() == "a.x>b.x");
  CHECK(diagram.set.GetBoxes().size() == 2);
}

TEST_CASE("links follow when an index is deleted") {
  // IDYES deletes the index and accepts the changed link, IDNO deletes it but leaves the change to
  // be accepted, and IDCANCEL deletes nothing.
  for (const int answer : {IDYES, IDNO, IDCANCEL}) {
    CAPTURE(answer);
    Diagram diagram({"a: x y z", "b: x y z"});
    DBTableRecord& table = *diagram.database.Connection().Tables()[1];
    table.generatedIndexCount = 3;
    REQUIRE(diagram.link("a.x b.z"));
    BoxLink options = diagram.linkBetween("a", "b");
    options.index = 2;
    diagram.set.SetLinkOptions(options);
    finish(diagram);
    diagram.set.ReloadDiagram();

    VLinkDiagramIndexService service(diagram.set, &diagram.box("b"));
    CHECK_FALSE(service.CanDeleteIndex(2));  // The link uses it.
    CHECK(service.CanDeleteIndex(0));
    DialogScript::answer("Current links must be accepted after this index deletion.", answer);
    CHECK(service.DeleteIndex(0) == (answer != IDCANCEL));
    // When index 0 goes, those behind it move down by one, so the link must follow from 2 to 1.
    const uint16_t index = answer == IDCANCEL ? 2 : 1;
    CHECK(diagram.linkBetween("a", "b").index == index);
    CHECK(diagram.stored()[0].ServingIndexes() == std::vector{index});  // Also if the diagram ends now.
    CHECK(diagram.set.IsClean() == (answer != IDNO));
    CHECK_FALSE(service.CanDeleteIndex(index));

    CHECK(diagram.set.RemoveLink(diagram.box("a"), diagram.box("b")));
    service.SetBox(&diagram.box("b"));
    CHECK(service.CanDeleteIndex(index));
  }
}
