/*
 * Checks how a stored group list becomes a tree, and how tree, page and navigator become HTML with
 * links. Streams are written here record by record and handed to ReadGroupTree, whose result is
 * compared as a short outline. The HTML tests skip the stream and fill a GroupTree or a
 * PageContent by hand. Groups name their children and the roots by index into one flat list.
 */
#include "plugins/translation/hovmir32/documents.h"

#include <regex>

#include "framework/files/memory_file.h"
#include "framework/objects/record_stream.h"
#include "model/enums.h"
#include "plugins/translation/hovmir32/viewer_links.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// The list without its links' tags: "(A (A1 A2) B)".
std::string outlineOf(const GroupTree& tree, const std::vector<size_t>& groups) {
  std::string text;
  for (size_t i : groups) {
    // A plus marks a group that has more below it than the list holds.
    text += (text.empty() ? "" : " ") + tree.groups[i].name + (tree.groups[i].hasMore ? "+" : "");
    if (!tree.groups[i].children.empty()) text += " (" + outlineOf(tree, tree.groups[i].children) + ")";
  }
  return text;
}

// One group as the stream stores it: the path's length gives its level, children is how many
// groups it claims to have, and depth and inHierarchy place it among its neighbours in a
// hierarchy.
struct StoredGroup {
  std::vector<int32_t> path;
  const char* name;
  int32_t children = 0;
  uint16_t depth = 0;
  int32_t inHierarchy = 0;
};

std::string streamOf(std::initializer_list<std::vector<StoredGroup>> levels) {
  QMMemFile file;
  QMTSLVStream stream(&file, 1360);
  const auto record = [&](uint16_t tag, auto write) {
    must(stream.BeginRecord(tag, 1360, 2));
    write();
    must(stream.EndRecord());
  };
  const auto nothing = [] {
  };
  record(400, nothing);
  for (auto& level : levels) {
    record(402, nothing);
    for (const StoredGroup& group : level)
      record(401, [&] {
        // The fields must be written in this order, with the length of the path ahead of the name
        // and its numbers after it.
        must(stream.WriteCompactWord(uint16_t(group.path.size())));
        must(stream.WriteStringInCharset(group.name));
        for (int32_t number : group.path) must(stream.WriteCompactULong(uint32_t(number)));
        must(stream.WriteCompactULong(uint32_t(group.children)));
        must(stream.WriteCompactWord(group.depth));
        must(stream.WriteCompactULong(uint32_t(group.inHierarchy)));
      });
    record(403, nothing);
  }
  record(0, nothing);
  // The bytes are complete only after the flush.
  must(stream.Flush());
  return file.GetBytes();
}

}  // namespace

TEST_CASE("Groups stand in the groups around them, and below those that a hierarchy puts above them") {
  GroupTree tree;
  // Ben and Cem have depth 1 and follow Ada, so they go below her though their paths are beside
  // hers. Dan claims four children and none are stored, hence "Dan+". Eve claims one as well, and
  // Fay, who is below her through the hierarchy, doesn't count as that child, hence "Eve+ (Fay)".
  REQUIRE(ReadGroupTree(streamOf({{{{0}, "North", 2}, {{1}, "South", 1}},
                                  {{{0, 0}, "Ada", 0, 0, 2},
                                   {{0, 1}, "Ben", 0, 1},
                                   {{0, 2}, "Cem", 0, 1},
                                   {{0, 3}, "Dan", 4},
                                   {{0, 4}, "Eve", 1, 0, 1},
                                   {{0, 5}, "Fay", 0, 1}}}),
                        tree) == 0);
  CHECK(outlineOf(tree, tree.roots) == "North (Ada (Ben Cem) Dan+ Eve+ (Fay)) South+");

  GroupTree damaged;
  std::string bytes = streamOf({{{{0}, "North"}}});
  // Every cut, from no bytes at all to one byte short, must be reported as an error.
  for (size_t length = 0; length < bytes.size(); ++length)
    CHECK(ReadGroupTree(bytes.substr(0, length), damaged) != 0);
}

TEST_CASE("A tree shows names as text, and opens what leads to the open group") {
  GroupTree tree{.groups = {{{0}, "<b>", false, {1}}, {{0, 3}, "R&D", true, {}}, {{1}, "", false, {}}},
                 .roots = {0, 2}};
  const std::string html = treeDocument(
      tree,
      {.baseUrl = "/v#top", .links = true, .linkTarget = "_parent", .openPath = "0-3", .pageFrame = "page"});
  for (const char* wanted : {
           "<details open><summary><a href=\"/v?find=0\" target=\"page\">&lt;b&gt;</a></summary>",
           "<a href=\"/v?find=0-3\" target=\"page\" class=\"current\">R&amp;D</a>",
           "<a href=\"/v?open=0-3\" target=\"_parent\">…</a>",
       })
    CHECK(html.find(wanted) != std::string::npos);
}

TEST_CASE("A deep hierarchy needs no deep stack") {
  GroupTree tree{.roots = {0}};
  // Each group is the parent of the next, 100,000 levels down. A function that called itself once
  // per level could run out of stack here.
  for (size_t i = 0; i < 100'000; ++i) tree.groups.push_back({{int32_t(i)}, "x", false, {i + 1}});
  tree.groups.push_back({{0}, "last", false, {}});
  CHECK(treeDocument(tree, {}).find(">last<") != std::string::npos);
}

TEST_CASE("The navigator leads to the pages that are known") {
  const struct {
    uint32_t number, pagesSoFar;
    bool isLast, lastIsKnown;
    const char* wanted;
  } kCases[] = {
      {1, 1, true, true, "First Previous Next Last Page 1 of 1"},
      {1, 3, false, true, "First Previous [2]Next [3]Last Page 1 of 3"},
      {2, 2, false, false, "[1]First [1]Previous [3]Next Last Page 2"},
      {3, 3, true, true, "[1]First [2]Previous Next Last Page 3 of 3"},
  };
  for (auto& one : kCases) {
    PageContent page;
    page.number = one.number;
    page.pagesSoFar = one.pagesSoFar;
    page.isLast = one.isLast;
    page.lastIsKnown = one.lastIsKnown;
    std::string html =
        pageDocument(page, {.baseUrl = "/v", .links = true, .pageStyle = vrToolbarAtTopPageStyle});
    html = html.substr(html.find("<div class=\"navigator\""));
    html = html.substr(0, html.find("</div>"));
    // Page links are turned into brackets before the remaining tags are dropped, as their numbers
    // would be lost with the tags.
    html = std::regex_replace(html, std::regex("<a href=\"/v\\?page=(\\d+)\">"), "[$1]");
    CHECK(std::regex_replace(html, std::regex("<[^>]*>"), "") == one.wanted);
  }
}

TEST_CASE("Links say what they lead to") {
  const ViewerLinks whole("http://h/r", ""), group("http://h/r?id=1", "2-1");
  CHECK(whole.ToPage(3) == "http://h/r?page=3");
  CHECK(group.ToPage(3) == "http://h/r?id=1&group=2-1&page=3");
  CHECK(group.ToGroup("2-1-0") == "http://h/r?id=1&group=2-1-0");
  // Colons separate the parts of this value, so the one in the name "A:b" is dropped. The group's
  // path is a part of its own, present just when there is a group.
  CHECK(whole.ToSubreport("A:b", 5, {10, 20}) == "http://h/r?subreport=%3AAb%3A5%3A10-20");
  CHECK(group.ToSubreport("Sub", 5, {10, 20}) == "http://h/r?id=1&subreport=%3ASub%3A2-1%3A5%3A10-20");
}
