// Selections of members, as the component understands them over a generated star, and as reports store them.
#include "support/stored.h"
#include "support/test_pch.h"
#include "tests/olap/cubes/cube_report.h"

using namespace vr;
using stored::hex;

namespace {

// How much a listed member brings along: itself, its direct children too, or everything below it.
// The numbers are also what is stored, as the bytes expected further down show, so they can't be
// renumbered.
constexpr int32_t kAlone = 0, kWithChildren = 1, kWithDescendants = 2;

// Leaves the generations unset. GetGenerationCount answers 0 for such a selection until
// UpdateGenerations has run or both ends are set by hand.
RDOlapDimensionSelection selected(std::string dimension, std::vector<OlapMemberItem> members) {
  RDOlapDimensionSelection selection(std::move(dimension));
  selection.mode = RDOlapDimensionSelection::ListedMembers;
  selection.members = std::move(members);
  return selection;
}

// The names of the members that the component selects, separated by commas.
std::string membersOf(const RDOlapDimensionSelection& selection, IOlapDimension& dimension) {
  // The component answers with a filter to walk through, so the names come in the order of the
  // dimension's outline and not in that of selection.members.
  ComPtr<IOlapMemberFilter> filter;
  must(selection.GetMembers(dimension, filter));
  std::string names;
  ComPtr<IOlapMember> member;
  for (HRESULT h = filter->GetFirstMember(member.out()); h == S_OK; h = filter->GetNextMember(member.out())) {
    // Declared inside the loop, so that each name is put into an empty string.
    Bstr name;
    REQUIRE(member->GetName(name.out()) == S_OK);
    names += (names.empty() ? "" : ", ") + name.text();
  }
  return names;
}

// Unlike membersOf, this asks no cube. It takes the stored items as they are and cuts each path
// after its last backslash. A name without any, like "a", stays whole, because npos + 1 wraps
// round to 0.
std::string namesIn(const RDOlapDimensionSelection& selection) {
  std::string names;
  for (const OlapMemberItem& member : selection.members)
    names += (names.empty() ? "" : ", ") + member.uniqueName.substr(member.uniqueName.rfind('\\') + 1);
  return names;
}

}  // namespace

TEST_CASE("A selection means members, and knows their generations") {
  CubeReport report;
  const std::string france = "\\\\Region\\\\France", region = "\\\\Region";
  // The third case lists France before Region and in other letter case. Both are still found, and
  // Region comes first because it lies higher in the outline. Generations count from 1 at the top,
  // so France alone is 2 to 2, and France with its children is 2 to 3.
  const struct {
    std::vector<OlapMemberItem> members;
    const char* names;
    int first, last;
  } cases[] = {
      {{{france, kAlone}}, "France", 2, 2},
      {{{france, kWithChildren}}, "France, France Paris, France Unassigned", 2, 3},
      {{{"\\\\region\\\\FRANCE", kAlone}, {region, kAlone}}, "Region, France", 1, 2},
      {{{"\\\\Region\\\\Luxembourg", kWithDescendants}}, "Luxembourg, Luxembourg Luxembourg", 2, 3},
  };
  const ComPtr<IOlapDimension> dimension = report.opened("Region");
  for (const auto& [members, names, first, last] : cases) {
    INFO(names);
    RDOlapDimensionSelection selection = selected("Region", members);
    CHECK(membersOf(selection, *dimension) == names);
    // Nothing is known before the update. Afterwards the count follows from the two ends: 2 to 3
    // gives 3 - 2 + 1 = 2.
    CHECK(selection.GetGenerationCount() == 0);
    CHECK(selection.UpdateGenerations(report.dimension("Region")) == 0);
    CHECK(selection.firstGeneration == first);
    CHECK(selection.lastGeneration == last);
    CHECK(selection.GetGenerationCount() == size_t(last - first + 1));
  }

  RDOlapDimensionSelection all("Region");
  all.members = {{france, kAlone}};  // They don't count in this mode.
  CHECK(all.UpdateGenerations(*dimension) == 0);
  CHECK(all.GetGenerationCount() == 3);
  // The copy takes over the three generations that were counted for the whole dimension. A further
  // update keeps what is known, so switching the mode alone does not bring the count down to
  // France's one.
  RDOlapDimensionSelection known = all;
  known.mode = RDOlapDimensionSelection::ListedMembers;  // It would have one generation now.
  CHECK(known.UpdateGenerations(*dimension) == 0);
  CHECK(known.GetGenerationCount() == 3);

  // Neither an empty list nor a path that the dimension lacks has a generation to count, so both
  // fail instead of answering with zero.
  RDOlapDimensionSelection none = selected("Region", {}),
                           unknown = selected("Region", {{"\\\\Mars", kAlone}});
  CHECK(none.UpdateGenerations(*dimension) == error::generationCountFailed);
  CHECK(unknown.UpdateGenerations(*dimension) == error::generationCountFailed);
  ComPtr<IOlapMemberFilter> filter;
  // The same unknown member gives another error here, and the filter stays null.
  CHECK(unknown.GetMembers(*dimension, filter) == error::fieldFilterFailed);
  CHECK_FALSE(filter);
}

TEST_CASE("Whole generations are selected, each member once") {
  CubeReport report;
  // The first number is how many generations to leave out from the top, the second how many
  // further ones to take below the first that is left. Skipping 0 with depth 1 thus gives
  // generations 1 and 2. The quarters of two years share their names but not their paths, so Q1
  // rightly appears twice. Too great a depth is no error, as Measures shows.
  const struct {
    const char* dimension;
    int skipped, depth;
    const char* names;
  } cases[] = {
      {"Date", 0, 0, "Date"},
      {"Date", 1, 0, "2023, 2024, Unassigned"},
      {"Date", 0, 1, "Date, 2023, 2024, Unassigned"},
      {"Date", 2, 0, "Q1, Q2, Q3, Q4, Q1, Q2, Q3, Q4, Unassigned"},
      {"Measures", 0, 3, "Amount, Orders, Least, Most, Mean"},
  };
  for (const auto& [dimension, skipped, depth, names] : cases) {
    INFO(dimension, skipped, depth);
    RDOlapDimensionSelection selection(dimension);
    // A member from before, which must be gone afterwards: SelectLevels replaces the list and does
    // not add to it.
    selection.members = {{"\\\\Other", kAlone}};
    CHECK(selection.SelectLevels(*report.opened(dimension), skipped, depth) == 0);
    CHECK(namesIn(selection) == names);
    CHECK(selection.firstGeneration == skipped + 1);
  }
  RDOlapDimensionSelection tooDeep("Date");
  // Skipping more generations than the dimension has leaves nothing to begin with, which is an
  // error, unlike a depth that is too great.
  CHECK(tooDeep.SelectLevels(*report.opened("Date"), 9, 0) == error::generationCountFailed);
}

TEST_CASE("Sixteen bits count the members of a selection") {
  RDOlapDimensionSelection selection("Region");
  // One short of the limit, so that the first AddMember reaches 65535 and the second is refused
  // without changing the list.
  selection.members.resize(UINT16_MAX - 1);
  CHECK(selection.AddMember("\\\\Region", kAlone) == 0);
  CHECK(selection.AddMember("\\\\Region", kAlone) == error::notSupported);
  CHECK(selection.members.size() == UINT16_MAX);
}

TEST_CASE("Selections are equal if only the letter case of members differs") {
  // The letter case is ignored beyond ASCII as well, as Ö and ö show. The dimension's name must
  // agree exactly, and so must the relation.
  const RDOlapDimensionSelection selection = selected("Region", {{"\\\\Region\\\\Köln", kAlone}});
  CHECK(selection.Equals(selected("Region", {{"\\\\region\\\\KÖLN", kAlone}})));
  CHECK_FALSE(selection.Equals(selected("region", {{"\\\\Region\\\\Köln", kAlone}})));
  CHECK_FALSE(selection.Equals(selected("Region", {{"\\\\Region\\\\Köln", kWithChildren}})));
  CHECK(selection.Equals(*CopySelection(selection)));

  const RDOlapSelectionList list = {CopySelection(selection)};
  // The answer points to the selection that the list holds, not to a copy, and is null if no name
  // agrees exactly.
  CHECK(FindDimension(list, "Region") == list[0].get());
  CHECK_FALSE(FindDimension(list, "REGION"));
}

TEST_CASE("A member's path tells how deep it lies") {
  // Depth counts from 0, while generations count from 1: France has depth 1 but generation 2.
  CHECK(IsMemberPathAtDepth("\\\\Region", 0));
  CHECK(IsMemberPathAtDepth("\\\\Region\\\\France", 1));
  CHECK_FALSE(IsMemberPathAtDepth("\\\\Region\\\\France", 0));
}

TEST_CASE("Selections are stored as three records, and on the clipboard") {
  RDOlapDimensionSelection selection = selected("Date", {{"\\\\Date", kWithChildren}, {"Ö", kAlone}});
  // Set by hand, so that the expected bytes need no cube.
  selection.firstGeneration = 1;
  selection.lastGeneration = 2;
  const std::string bytes =
      stored::asRecords([&](QMTSLVStream& stream) { return selection.SaveTSLV(stream); });
  // Numbers have their high byte first and texts end with a zero. The second record's length 0E is
  // 14: two bytes for the count, 7 + 1 for the first member and 3 + 1 for the second, whose Ö
  // takes two bytes.
  CHECK(bytes == hex("80 E1 00 0A") + "Date" + '\0' + hex("00 01 00 02 01") + hex("C0 E3 00 00 00 0E 00 02") +
                     "\\\\Date" + '\0' + hex("01") + "Ö" + '\0' + hex("00") + hex("00 E2"));
  RDOlapDimensionSelection read;
  CHECK(stored::fromRecords(bytes, [&](QMTSLVStream& stream) { return read.LoadTSLV(stream); }) == 0);
  CHECK(read.Equals(selection));

  const std::string copied =
      stored::asArchive([&](QMArchive& archive) { return selection.TransferArchive(archive); });
  // Here numbers have their low byte first, each text follows its length, the relation takes two
  // bytes, and Ö is the single byte D6.
  CHECK(copied == hex("00 00 04") + "Date" + hex("01 00 02 00 01 00 02 00") + hex("00 00 06") + "\\\\Date" +
                      hex("01 00") + hex("00 00 01 D6 00 00"));
  RDOlapDimensionSelection pasted;
  CHECK(stored::fromArchive(copied, [&](QMArchive& archive) { return pasted.TransferArchive(archive); }) ==
        0);
  CHECK(pasted.Equals(selection));
}

TEST_CASE("Older reports list the members of several hierarchies") {
  registerCubeClasses();
  const auto member = [](char name) {
    return hex("00 00 01") + name + hex("02 00");
  };
  const std::string head = hex("00 00 01") + "R" + hex("FF FF FF FF 01 00");
  const std::string threeMembers = hex("03 00") + member('a') + member('b') + member('c');
  const std::string hierarchy = hex("00 05 01 00") + threeMembers;
  const std::string again = hex("01 80");  // an object of the first class
  // The first form holds its members directly, the second holds them in two hierarchies. Those are
  // joined in their stored order, and members that occur in both are kept twice.
  const struct {
    std::string bytes;
    const char* names;
  } cases[] = {
      {hex("01 05") + head + hex("00 05") + threeMembers, "a, b, c"},
      {hex("00 05") + head + hex("02 00 00 00") + stored::newClass("RDOlapDimensionHierarchy") + hierarchy +
           again + hierarchy,
       "a, b, c, a, b, c"},
  };
  for (const auto& [bytes, names] : cases) {
    RDOlapDimensionSelection read;
    CHECK(stored::fromArchive(bytes, [&](QMArchive& archive) { return read.SerializeEx(archive); }) == 0);
    CHECK(namesIn(read) == names);
    CHECK(read.members[0].relation == kWithDescendants);
    CHECK(read.mode == RDOlapDimensionSelection::ListedMembers);
  }
  // The forms above begin with 01 and 00. The next number is refused, although the rest of the
  // head is the same.
  RDOlapDimensionSelection newer;
  CHECK(stored::fromArchive(hex("02 05") + head, [&](QMArchive& archive) {
          return newer.SerializeEx(archive);
        }) == error::unsupportedVersion.value);
}
