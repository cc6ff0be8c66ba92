// The slices of grids over a generated star: one member, or members by fields.
#include "support/stored.h"
#include "support/test_pch.h"
#include "tests/olap/cubes/cube_report.h"

using namespace vr;

namespace {

using Slice = RDOlapGridQualifyDimCondition;

// Expects the full path of the member. An empty one stands for the dimension's default member.
std::unique_ptr<Slice> sliceOf(CubeReport& report, std::string_view dimension, std::string member) {
  auto slice = std::make_unique<Slice>(report.dimension(dimension));
  slice->SetMemberName(std::move(member));
  return slice;
}

// A slice driven by fields instead of a fixed member. It refers to the report's own fields, so it
// must cope when the report removes one, as a test below checks.
std::unique_ptr<Slice> sliceByFields(CubeReport& report, std::vector<RDFieldDefinition*> fields) {
  auto slice = std::make_unique<Slice>(report.dimension("Date"));
  slice->SetFields(fields);
  return slice;
}

// What the slices show, like "Date=2023 Region=*".
std::string shownBy(const RDOlapGridQualifyDimConditionList& slices) {
  // Keeps the order of the list, on which several checks rely. For a fixed member only the part
  // after the last backslash is shown, so the path of 2023 becomes "Date=2023".
  std::string text;
  for (const auto& slice : slices) {
    const std::string& member = slice->GetMemberName();
    text += (text.empty() ? "" : " ") + slice->GetDimensionName() + '=' +
            (slice->IsFieldDriven() ? "*" : member.substr(member.rfind('\\') + 1));
  }
  return text;
}

}  // namespace

TEST_CASE("A new slice shows the default member, or the first one that is selected") {
  CubeReport report;
  const struct {
    const char* dimension;
    std::vector<OlapMemberItem> members;
    const char* shown;
  } cases[] = {
      {"Region", {}, "Region=Region"},
      {"Measures", {}, "Measures=Amount"},
      {"Region",
       {{"\\\\Region\\\\USA", 0}, {"\\\\Region\\\\France", 1}},
       "Region=France"},  // in outline order
  };
  for (const auto& [dimension, members, shown] : cases) {
    // A case without members describes the whole dimension, and the default member is then shown.
    // With members, the first selected one counts.
    RDOlapDimensionSelection described(dimension);
    described.members = members;
    described.mode =
        members.empty() ? RDOlapDimensionSelection::AllMembers : RDOlapDimensionSelection::ListedMembers;
    // One empty place, which CreateFromDescription fills.
    RDOlapGridQualifyDimConditionList slices(1);
    CHECK(Slice::CreateFromDescription(report.fields(), *report.cube, described, slices[0]) == 0);
    CHECK(shownBy(slices) == shown);
  }
  // An unknown dimension is an error that leaves the pointer null, so callers may test either.
  Slice::Kept none;
  CHECK(Slice::CreateForDimensionName(report.fields(), *report.cube, "Customer", none) ==
        error::dimensionNotFound);
  CHECK_FALSE(none);
}

TEST_CASE("Fields select the generations that they name, and those between") {
  CubeReport report;
  // Generation 2 has three members: 2023, 2024 and Unassigned. The second case names 3 before 1
  // and leaves out 2, yet gets all three generations: 1 + 3 + 9 = 13, the nine being two times
  // four quarters and one Unassigned.
  const struct {
    std::vector<uint16_t> generations;
    size_t members;
    int first, last;
  } cases[] = {{{2}, 3, 2, 2}, {{3, 1}, 13, 1, 3}};  // Each level has a member for facts without a day.
  for (const auto& [generations, members, first, last] : cases) {
    std::vector<RDFieldDefinition*> fields;
    for (const uint16_t generation : generations) fields.push_back(&report.generation("Date", generation));
    const auto slice = sliceByFields(report, fields);
    // Setting fields does not yet make a selection. That takes the separate call to
    // BuildSelectionFromFields.
    CHECK(slice->IsFieldDrivenWithoutSelection());
    CHECK(slice->BuildSelectionFromFields() == 0);
    REQUIRE(slice->GetSelection());
    CHECK(slice->GetSelection()->members.size() == members);
    CHECK(slice->GetSelection()->firstGeneration == first);
    CHECK(slice->GetSelection()->lastGeneration == last);
  }
  // Generations 1 and 2 have 1 + 3 = 4 members. The refresh takes away the top one, and the first
  // generation moves from 1 to 2 with it.
  const auto slice = sliceByFields(report, {&report.generation("Date", 1), &report.generation("Date", 2)});
  CHECK(slice->BuildSelectionFromFields() == 0);
  CHECK(slice->RefreshSelection(0) == 0);  // without the top member
  CHECK(slice->GetSelection()->members.size() == 3);
  CHECK(slice->GetSelection()->firstGeneration == 2);

  // A field of an ordinary table names no generation of the dimension.
  const auto other = sliceByFields(report, {&report.field("Orders.Amount")});
  CHECK(other->BuildSelectionFromFields() == error::notSupported);
}

TEST_CASE("A slice that loses its fields shows one member again") {
  CubeReport report;
  // The order matters: the slice gets fields, then a selection, and only then a member name.
  // Setting the name must clear the other two.
  const auto slice = sliceByFields(report, {&report.generation("Date", 2)});
  slice->SetSelection(makeRef<RDOlapDimensionSelection>("Date"));
  slice->SetMemberName("\\\\Date\\\\2024");
  CHECK_FALSE(slice->IsFieldDriven());
  CHECK_FALSE(slice->GetSelection());
  CHECK(Slice::CreateCopy(*slice)->GetMemberName() == "\\\\Date\\\\2024");

  RDFieldDefinition& formula = report.addFormula("Other", "2023");
  slice->SetFields(std::vector<RDFieldDefinition*>{&formula});
  // While fields drive the slice, it has no member name of its own.
  CHECK(slice->GetMemberName().empty());
  // Nobody tells the slice directly. It must notice that its last field has left the report, and
  // then it falls back to the default member, given with its full path.
  report.fields().RemoveField(formula);
  CHECK_FALSE(slice->IsFieldDriven());
  CHECK(slice->GetMemberName() == "\\\\Date");
}

TEST_CASE("Slices are made of all dimensions that a chart does not show") {
  CubeReport report;
  // The slices come out with the rows' dimensions first and then the columns', each in its own
  // order: Region, Date, Product.
  PerAxis<RDOlapSelectionList> described;
  for (const char* dimension : {"Region", "Date"})
    described[Axis::Rows].push_back(makeRef<RDOlapDimensionSelection>(dimension));
  described[Axis::Columns].push_back(makeRef<RDOlapDimensionSelection>("Product"));
  RDOlapGridQualifyDimConditionList previous;
  // Date was sliced before, so it keeps 2023. Region and Product have no earlier slice and start
  // at their default members.
  previous.push_back(sliceOf(report, "Date", "\\\\Date\\\\2023"));
  // Excluding a dimension twice is the same as excluding it once, and a name that the chart
  // doesn't have is ignored.
  const struct {
    std::vector<std::string> excluded;
    const char* shown;
  } cases[] = {
      {{}, "Region=Region Date=2023 Product=Product"},
      {{"Region", "Product"}, "Date=2023"},
      {{"Region", "Region"}, "Date=2023 Product=Product"},
      {{"Customer"}, "Region=Region Date=2023 Product=Product"},
  };
  for (const auto& [excluded, shown] : cases) {
    RDOlapGridQualifyDimConditionList slices;
    CHECK(BuildMemberSet(report.fields(), *report.cube, described, previous, excluded, slices) == 0);
    CHECK(shownBy(slices) == shown);
  }
}

TEST_CASE("Slices are the same in any order") {
  CubeReport report;
  RDOlapGridQualifyDimConditionList slices;
  slices.push_back(sliceOf(report, "Region", "\\\\Region\\\\USA"));
  slices.push_back(sliceOf(report, "Date", "\\\\Date\\\\2023"));
  // The copies must be slices of their own. If they were shared, the change to 2024 below would
  // reach both lists, and they would still be the same.
  RDOlapGridQualifyDimConditionList others = CopySlices(slices);
  // Puts Date before Region in this list alone, so the comparison that follows sees two different
  // orders.
  SortByName(others);
  CHECK(shownBy(others) == "Date=2023 Region=USA");
  CHECK(SameSlices(slices, others));
  others[0]->SetMemberName("\\\\Date\\\\2024");
  CHECK_FALSE(SameSlices(slices, others));
  others.pop_back();
  CHECK_FALSE(SameSlices(slices, others));
}

TEST_CASE("A new choice slices all dimensions of the cube") {
  CubeReport report;
  OlapGridChoice choice;
  // Something to clear: the reset empties the axes as well as making new slices.
  choice.dimensions[Axis::Rows].push_back(makeRef<RDOlapDimensionSelection>("Region"));
  CHECK(ResetOlapChoices(choice, report.fields(), report.cube.get()) == 0);
  CHECK(choice.dimensions[Axis::Rows].empty());
  // All four dimensions in the cube's order, the measures included.
  CHECK(shownBy(choice.slices) == "Region=Region Date=Date Product=Product Measures=Amount");
  // Having no cube is no error, and the old slices go.
  CHECK(ResetOlapChoices(choice, report.fields(), nullptr) == 0);
  CHECK(choice.slices.empty());
}

TEST_CASE("Slices are stored with their fields and selections, and copied into other reports") {
  CubeReport report;
  // The four kinds to store: a fixed member, fields without a selection, fields with one, and a
  // name with its flag set.
  std::vector<std::unique_ptr<Slice>> slices;
  slices.push_back(sliceOf(report, "Region", "\\\\Region\\\\USA"));
  slices.push_back(sliceByFields(report, {&report.generation("Date", 2)}));
  slices.push_back(Slice::CreateCopy(*slices[1]));
  // Built after the copy was made, so slices[1] stays without a selection and both states are
  // stored.
  must(slices[2]->BuildSelectionFromFields());
  slices.push_back(sliceOf(report, "Product", ""));
  slices[3]->SetMemberName("Tools", /*flag=*/true);
  // Fields are compared by name and not by address, since a slice pasted into another report
  // refers to that report's fields.
  const auto same = [](const Slice& a, const Slice& b) {
    CHECK(a.GetDimensionName() == b.GetDimensionName());
    CHECK(a.GetMemberName() == b.GetMemberName());
    CHECK(a.GetMemberFlag() == b.GetMemberFlag());
    // Stops the test if the sizes differ, as the loop indexes both lists.
    REQUIRE(a.GetFields().size() == b.GetFields().size());
    for (size_t i = 0; i < a.GetFields().size(); ++i)
      CHECK(a.GetFields()[i]->GetName() == b.GetFields()[i]->GetName());
    // Both have a selection or neither has. This must hold before the next line follows b's
    // pointer.
    REQUIRE(!a.GetSelection() == !b.GetSelection());
    if (a.GetSelection()) CHECK(a.GetSelection()->Equals(*b.GetSelection()));
  };
  for (const auto& slice : slices) {
    std::string bytes;
    REQUIRE(report.write(bytes, [&](QMTSLVStream& stream) { return slice->SaveTSLV(stream); }) == 0);
    Slice::Kept read;
    REQUIRE(report.read(bytes, [&](QMTSLVStream& stream) { return Slice::Create(stream, read); }) == 0);
    same(*slice, *read);

    const std::string copied =
        stored::asArchive([&](QMArchive& archive) { return slice->StoreToArchive(archive); });
    // Declared before the pasted slice and therefore destroyed after it, so the fields outlive the
    // slice that refers to them.
    TestReport other;
    Slice pasted;
    REQUIRE(stored::fromArchive(copied, [&](QMArchive& archive) {
              return pasted.LoadFromArchive(archive, other.fields());
            }) == 0);
    same(*slice, pasted);
  }
}

TEST_CASE("The default member is stored as a name that is missing") {
  CubeReport report;
  const auto slice = sliceOf(report, "Region", "");
  const std::string copied =
      stored::asArchive([&](QMArchive& archive) { return slice->StoreToArchive(archive); });
  CHECK(copied.ends_with(stored::hex("00 00 01 00 00 00")));  // no fields, no name
}

TEST_CASE("A slice whose record ends early has no selection") {
  CubeReport report;
  const FieldReference date(nullptr, &report.dimension("Date"));
  std::string bytes;
  // Written by hand up to the flag: the dimension's field, a zero word that leaves the slice
  // without fields, the member's path and the flag. The record is closed where a selection could
  // follow, and reading must take that as none.
  REQUIRE(report.write(bytes, [&](QMTSLVStream& stream) {
    must(stream.BeginRecord(228, 0x700, 2));
    must(date.Save(stream));
    must(stream.WriteWord(0));
    must(stream.WriteStringInCharset("\\\\Date\\\\2023"));
    must(stream.WriteBool(1));
    return stream.EndRecord();
  }) == 0);
  Slice::Kept read;
  REQUIRE(report.read(bytes, [&](QMTSLVStream& stream) { return Slice::Create(stream, read); }) == 0);
  // The same address, as the record is read into the report that it was written from.
  CHECK(read->GetDimensionField() == date.get());
  CHECK(read->GetMemberName() == "\\\\Date\\\\2023");
  CHECK(read->GetMemberFlag());
  CHECK_FALSE(read->IsFieldDriven());
  CHECK_FALSE(read->GetSelection());
}
