// The heading of an OLAP grid, over the cube of a star. Its texts are as wide as a case says, without
// borders.
#include "olap/grid/section_heading.h"

#include "olap/grid/olap_grid_definition.h"
#include "output/formatting/objects/sheet.h"
#include "platform/ole/ole.h"
#include "report/bands/layout_edits.h"
#include "report/commands/formats/look_commands.h"
#include "report/commands/objects/move_resize.h"
#include "report/definition/data_kind.h"
#include "report/objects/container_ref.h"
#include "support/olap_grid.h"

using namespace vr;

namespace {

// A sheet with a grid whose heading shows two sliced dimensions: Date, and Product at the member
// Toys. The star is declared before the grid, which is built over it.
struct HeadedGrid : Sheet {
  Star star;
  RDOlapGridObject& grid = addOlapGrid(report.details(), star,
                                       {.rows = {{"Region"}},
                                        .columns = {{"Measures"}},
                                        .slices = {{"Product", "\\\\Product\\\\Toys"}},
                                        .heading = {"Date", "Product"}});

  RDOlapGridSectionHeadingObject& heading() { return *grid.GetHeading(); }
  RDSectHeadText& text(size_t i) { return *heading().GetElements()[i].text; }
  // Gives a copy of the heading's present settings, for tests to change or to apply again.
  OLAPItemEntry settings() {
    OLAPItemEntry settings;
    heading().GetHeadingSettings(settings);
    return settings;
  }
  // Without an object nothing but what the report itself writes around it comes out; a test below
  // uses that to measure the end mark.
  std::string recordsOf(RDReportObject* object) {
    std::string bytes;
    must(report.write(bytes, [&](QMTSLVStream& stream) { return object ? object->SaveTSLV(stream) : 0; }));
    return bytes;
  }
  void resizeTexts(int32_t width) {
    for (size_t i = 0; i < heading().GetElements().size(); ++i) text(i).SetSize({width, 300});
  }
};

// "Date / Product": the dimensions in their lines.
std::string linesOf(const RDOlapGridSectionHeadingObject& heading) {
  // The first text of a later line gets " / " before it, the others a space. Names come from the
  // dimension, not from the text shown, so a member such as Toys does not appear.
  std::string all;
  for (const RDSectHeadLine& line : heading.GetLines())
    for (size_t i = 0; i < line.count; ++i)
      all += (all.empty() ? "" : i ? " " : " / ") + heading.GetElements()[line.first + i].text->dimension;
  return all;
}

}  // namespace

TEST_CASE("The texts of a heading stand in lines of its width") {
  const struct {
    // The width of both texts, and the width asked for the heading. With 100 around and between
    // the texts, one line takes 100 + 2000 + 100 + 2000 + 100 = 4300, so 4299 is one too few and
    // breaks it. Heights are 100 + 300 + 100 = 500, or 900 for two lines.
    int32_t text, heading;
    std::string lines;
    Size size;
  } cases[] = {
      {2000, 9000, "Date Product", {4300, 500}},  // one line makes the heading as narrow as it is
      {2000, 4300, "Date Product", {4300, 500}},
      {2000, 4299, "Date / Product", {4299, 900}},
      {2000, 1000, "Date / Product", {2200, 900}},  // never narrower than a text
  };
  for (auto& c : cases) {
    CAPTURE(c.heading);
    HeadedGrid headed;
    headed.resizeTexts(c.text);
    // The height of 0 is no request: the heading takes its height from the lines.
    headed.heading().SetSize({c.heading, 0});
    CHECK(linesOf(headed.heading()) == c.lines);
    CHECK(headed.heading().GetSize() == c.size);
  }
}

TEST_CASE_FIXTURE(HeadedGrid, "A heading stands above its grid's body, beside it, or nowhere") {
  resizeTexts(2000);
  heading().SetSize({9000, 0});
  const Size body = grid.GetBodyRect().size();
  // Returns how far the grid's body is moved from the corner of the grid, which is the room that
  // the heading takes.
  const auto show = [&](OLAPItemEntry::Placement placement) {
    showInHeading(grid, {"Date", "Product"}, placement);
    return grid.GetBodyRect().topLeft() - grid.GetPosition();
  };
  CHECK(show(OLAPItemEntry::Above) == Point{0, 500});
  // 100 + 2000 + 100 to the right of the corner, in the same line as the first text.
  CHECK(text(1).GetPosition() == grid.GetPosition() + Point{2200, 100});
  CHECK(show(OLAPItemEntry::Left) == Point{2200, 0});
  // Beside the body the texts stand below each other: the second starts at 100 + 300 + 100 = 500,
  // and the heading is just 2200 wide.
  CHECK(text(1).GetPosition() == grid.GetPosition() + Point{100, 500});
  CHECK(show(OLAPItemEntry::None) == Point{});
  CHECK(linesOf(heading()) == "");
  CHECK(grid.GetSize() == body);
}

TEST_CASE_FIXTURE(HeadedGrid,
                  "The design view shows the names of dimensions, whose texts are those of members") {
  CHECK(text(1).GetText() == "Toys");
  // Clears what was drawn before, so that the rows below come from this one call.
  seen->rows.clear();
  grid.GetHeading()->Draw(context, {}, false);
  // Both names must end up in a single row, as they stand in one line.
  REQUIRE(seen->rows.size() == 1);
  CHECK(seen->rows.begin()->second == "DateProduct");
}

TEST_CASE_FIXTURE(HeadedGrid, "A dimension that comes back looks as before") {
  text(1).SetTextColour(rgb(255, 0, 0));
  text(1).SetSize({1700, 400});
  // Takes Product out of the heading. Its colour and size must be remembered somewhere, although
  // no element shows it now.
  showInHeading(grid, {"Date"}, OLAPItemEntry::Above);
  CHECK(linesOf(heading()) == "Date");
  // Product comes first this time, so the checks below look at text 0.
  showInHeading(grid, {"Product", "Date"}, OLAPItemEntry::Above);
  CHECK(linesOf(heading()) == "Product / Date");  // The heading stays as narrow as it was.
  CHECK(text(0).GetSize() == Size{1700, 400});
  CHECK(text(0).GetTextColourAt(0) == rgb(255, 0, 0));
}

TEST_CASE_FIXTURE(HeadedGrid, "A heading shows only what its grid slices") {
  OLAPItemEntry wrong = settings();
  // Region is on the rows, not sliced, so the whole request is refused and the heading keeps what
  // it had.
  wrong.dimensions.emplace_back(nullptr, grid.GetDefinition().GetAt(Axis::Rows, 0)->GetDimensionField());
  CHECK(grid.SetHeadingSettings(wrong) == error::notSupported);
  CHECK(linesOf(heading()) == "Date Product");

  PerAxis<RDOlapSelectionList> dimensions;
  RDOlapGridQualifyDimConditionList slices;
  grid.GetDefinition().GetRowsAndColumns(dimensions, slices);
  // Product moves from the slices to the columns, next to Measures, which is why the new selection
  // has index 1.
  dimensions.columns.push_back(makeRef<RDOlapDimensionSelection>("Product"));
  dimensions.columns[1]->firstGeneration = dimensions.columns[1]->lastGeneration = 2;
  std::erase_if(slices, [](auto& slice) { return slice->GetDimensionName() == "Product"; });
  must(grid.GetDefinition().SetRowsAndColumns(dimensions, slices));
  // Nobody changed the heading here: it dropped Product by itself when the slice went.
  CHECK(linesOf(heading()) == "Date");
}

TEST_CASE_FIXTURE(HeadedGrid, "A size that is only tried changes nothing") {
  resizeTexts(2000);
  // 4200 is less than the 4300 of one line, so each case starts with two lines in a heading of
  // 4200 by 900.
  heading().SetSize({4200, 0});
  const struct {
    const RDReportObject& object;
    // The heading can lose at most 2000, from 4200 to the 2200 that a text needs, so -4000 becomes
    // -2000. Likewise a text can grow to 4200 - 200 = 4000, so 9000 becomes 2000. A heading that
    // grows by 5000 fits one line and then shrinks to 4300.
    Size growth, applied, heading;
  } cases[] = {
      {heading(), {-1000, 0}, {-1000, 0}, {3200, 900}}, {heading(), {-4000, 0}, {-2000, 0}, {2200, 900}},
      {heading(), {5000, 0}, {5000, 0}, {4300, 500}},   {text(0), {500, 100}, {500, 100}, {4200, 1000}},
      {text(0), {9000, 0}, {2000, 0}, {4200, 900}},
  };
  for (auto& c : cases) {
    // A copy, because the call writes the growth that is possible back into it.
    Size growth = c.growth;
    CHECK(heading().AdjustElementSize(c.object, growth).size() == c.heading);
    CHECK(growth == c.applied);
    CHECK(linesOf(heading()) == "Date / Product");
    CHECK(heading().GetSize() == Size{4200, 900});
    CHECK(text(0).GetSize() == Size{2000, 300});
  }
}

TEST_CASE_FIXTURE(HeadedGrid, "Undo gives back the sizes of all that a resized object took along") {
  resizeTexts(2000);
  heading().SetSize({9000, 0});
  RDOlapGridGroup& row = *grid.GetDefinition().GetAt(Axis::Rows, 0);
  const struct {
    RDReportObject& object;
    Size growth;
    std::string lines;
  } cases[] = {
      {text(0), {-500, 0}, "Date Product"},  // The heading gets narrower, and would stay so.
      {text(0), {0, 700}, "Date Product"},
      {heading(), {-1000, 0}, "Date / Product"},
      {*row.GetLabel(), {100, 301}, "Date Product"},
  };
  // Gathers the sizes of grid, heading, objects and texts with the wrap width and the section's
  // height, so one comparison finds whatever undo left out.
  const auto sizes = [&] {
    const GridSizes now = grid.GetSizes();
    std::vector<Size> all{
        grid.GetSize(), now.heading.heading, {now.heading.wrapWidth, 0}, {0, report.details().GetHeight()}};
    all.insert(all.end(), now.objects.begin(), now.objects.end());
    all.insert(all.end(), now.heading.texts.begin(), now.heading.texts.end());
    return all;
  };
  // The section ends exactly at the grid, so a grid that gets taller has to take the section
  // along, and undo has to give that back too.
  SetSectionHeight(report.definition(), report.details(), grid.GetFullRect().bottom);
  const std::vector<Size> before = sizes();
  // The cases share one grid, so each relies on the undo of the case before it.
  for (auto& c : cases) {
    Rect rect = c.object.GetContentRect().moved({0, 3000});  // The grid places it all the same.
    rect.right += c.growth.cx;
    rect.bottom += c.growth.cy;
    must(report.document().SubmitCommand(
        std::make_unique<MoveResizeCommand>(report.document(), c.object, MoveResizeRequest{.rect = rect})));
    CHECK(linesOf(heading()) == c.lines);
    // Without this, a command that did nothing would pass the comparison after undo.
    CHECK(sizes() != before);
    CHECK(grid.GetFullRect().bottom <= report.details().GetHeight());
    must(report.document().Undo());
    CHECK(linesOf(heading()) == "Date Product");
    CHECK(sizes() == before);
  }
}

TEST_CASE_FIXTURE(HeadedGrid, "A text that gives way to its border is as wide again after undo") {
  // With Date alone, placed on the left, the text's width depends on the heading's layout.
  showInHeading(grid, {"Date"}, OLAPItemEntry::Left);
  const int32_t width = text(0).GetWidth();
  // The values are copied, so the text itself changes through the command and can be undone.
  BorderValues border = **text(0).GetAdornment();
  border.SetLineStyles(vrLSSingleLine);
  border.dropShadow = true;
  must(report.document().SubmitCommand(
      std::make_unique<ChangeAdornmentCommand>(report.document(), text(0), border)));
  CHECK(text(0).GetWidth() < width);
  must(report.document().Undo());
  CHECK(text(0).GetWidth() == width);
}

TEST_CASE_FIXTURE(HeadedGrid, "Any column can tell a member; only those of a cube's report have aliases") {
  // Family is a plain database column and belongs to no level of the cube's Product dimension.
  report.database().add("Product", "Family", FieldType::String, {}, 20);
  RDFieldDefinition* family = &report.field("Product.Family");
  RDOlapGridQualifyDimConditionList slices = CopySlices(grid.GetDefinition().GetSlices());
  FindSlice(slices, "Product")->SetFields({&family, 1});
  must(grid.GetDefinition().SetSliceConditions(slices));
  // Accepted as long as the report's data are not those of a cube.
  CHECK(grid.SetHeadingSettings(settings()) == 0);
  CHECK(heading().GetElements()[1].fields[0].get() == family);
  // The settings stay the same and just the kind of data changes, so the refusal below is due to
  // that alone.
  report.definition().settings.dataKind = kOlapData;
  CHECK(grid.SetHeadingSettings(settings()) != 0);  // It is no generation of the dimension.
}

TEST_CASE_FIXTURE(HeadedGrid, "A slice without a member is headed by its dimension") {
  RDOlapGridQualifyDimConditionList slices = CopySlices(grid.GetDefinition().GetSlices());
  // No member is left to name, so the text falls back to the dimension.
  FindSlice(slices, "Product")->SetMemberName("");
  must(grid.GetDefinition().SetSliceConditions(slices));
  CHECK(grid.SetHeadingSettings(settings()) == 0);
  CHECK(text(1).GetText() == "Product");
}

TEST_CASE_FIXTURE(HeadedGrid, "A point finds the text at it, or the heading") {
  // Takes points relative to the heading, while HitTest expects them in the coordinates of the
  // section.
  const auto at = [&](Point inHeading) {
    return heading().HitTest(heading().GetPosition() + inHeading);
  };
  // 50 lies within the margin of 100 before the first text, 150 lies in that text, and -50 is
  // outside the heading.
  CHECK(at({50, 50}) == &heading());
  CHECK(at({150, 150}) == &text(0));
  CHECK(at({-50, 50}) == nullptr);
  // The casts give the list one element type, since heading and text are of different classes.
  for (RDReportObject* object :
       {static_cast<RDReportObject*>(&heading()), static_cast<RDReportObject*>(&text(1))}) {
    ObjectLocation location;
    REQUIRE(grid.GetObjectLocation(*object, location));
    CHECK(grid.GetObjectAtLocation(location) == object);
  }
}

TEST_CASE_FIXTURE(HeadedGrid, "A heading comes back from a report and from the clipboard") {
  resizeTexts(2000);
  text(1).SetTextColour(rgb(255, 0, 0));
  // Narrower than one line, so the copies must keep both the width and the break.
  heading().SetSize({4200, 0});
  const auto check = [&](RDReportObject& read) {
    auto& copy = dynamic_cast<RDOlapGridObject&>(read);
    CHECK(linesOf(*copy.GetHeading()) == "Date / Product");
    CHECK(copy.GetHeading()->GetSize() == Size{4200, 900});
    CHECK(copy.GetHeading()->GetElements()[1].text->GetText() == "Toys");
    CHECK(copy.GetHeading()->GetElements()[1].text->GetTextColourAt(0) == rgb(255, 0, 0));
    // A text that was read must also have a name under which it can be stored again.
    CHECK(copy.GetHeading()->GetElements()[1].text->GetStoredName() != "");
  };
  const auto again = report.reread();
  REQUIRE(again->definition().GetOlapGrids().size() == 1);
  check(*again->definition().GetOlapGrids()[0]);

  COleDataSource clipboard;
  std::unique_ptr<RDReportObject> pasted;
  must(grid.CopyToDataSource(clipboard, {}));
  must(RDReportObject::CreateFromDataObject(clipboard, &report.details(), pasted));
  REQUIRE(pasted);
  check(*pasted);
}

TEST_CASE_FIXTURE(HeadedGrid, "The texts of an older heading become the names of members") {
  // Gives the text the dimension's name, as an older heading has it; reading must turn that into
  // the member.
  must(text(1).SetText("Product"));
  std::string older = recordsOf(&heading());
  const size_t length = 2, content = length + 4;  // They follow the tag.
  // The length takes four bytes with the lowest one last, and just that one is read, so this holds
  // while the content is shorter than 256 bytes.
  auto size = uint8_t(older[content - 1]);
  older.erase(content + size - 2, 2);  // that the fields of each text follow
  // The length must shrink with the content: from 20, say, to 18, or the reader would take two
  // bytes of the next record.
  older[content - 1] = char(size - 2);

  RDOlapGridSectionHeadingObject read;
  must(report.read(older, [&](QMTSLVStream& stream) { return read.LoadFromRecord(stream, grid); }));
  CHECK(read.GetElements()[1].text->GetText() == "Toys");
}

TEST_CASE_FIXTURE(HeadedGrid, "The fields of an older heading become texts that look like them") {
  const size_t endMark = recordsOf(nullptr).size();
  // The records of one object without the end mark, so that they can be looked for and replaced
  // inside those of the heading.
  const auto ownRecordsOf = [&](RDReportObject& object) {
    const std::string bytes = recordsOf(&object);
    return bytes.substr(0, bytes.size() - endMark);
  };
  RDFieldObject field(&report.details(), &report.field("Customers.Name"), font, rgb(255, 0, 0));
  // The field has to refer to the heading as its container, or its records would not be those of a
  // field within one.
  field.SetContainerRef(std::make_unique<RDGridSectionHeadingContainerRef>(&heading()));
  field.SetSize({1700, 400});
  const std::string textRecords = ownRecordsOf(text(1));
  std::string older = recordsOf(&heading());
  // If the text's bytes were not found, the replacement below would have no valid position.
  REQUIRE(older.find(textRecords) != std::string::npos);
  older.replace(older.find(textRecords), textRecords.size(), ownRecordsOf(field));

  RDOlapGridSectionHeadingObject read;
  must(report.read(older, [&](QMTSLVStream& stream) { return read.LoadFromRecord(stream, grid); }));
  // Reading alone does not arrange the lines here, so this comes before they are looked at.
  read.LayoutLines();
  CHECK(linesOf(read) == "Date / Product");  // The field is wider than the text was.
  // The member's name comes from the grid's slice, while size and colour come from the field that
  // was read.
  const RDSectHeadText& made = *read.GetElements()[1].text;
  CHECK(made.GetText() == "Toys");
  CHECK(made.GetSize() == Size{1700, 400});
  CHECK(made.GetTextColourAt(0) == rgb(255, 0, 0));
}
