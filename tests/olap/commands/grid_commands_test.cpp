/*
 * Submits grid commands to a document and checks the report before and after them, mostly by
 * comparing its stored form. The tests that format a grid start from WithGrid, read an
 * OlapGridChoice from its grid, alter it or ask for a swap, and hand it to a command. The
 * insertion test builds its choice from a cube instead and starts with a report that has no grid.
 * The stored form has to be taken before the command is submitted, as Undo must lead back to it
 * and Redo to the form taken afterwards.
 */
#include "olap/commands/grid_commands.h"

#include "olap/cubes/slice_condition.h"
#include "olap/grid/section_heading.h"
#include "report/commands/formats/font_commands.h"
#include "report/commands/formats/look_commands.h"
#include "support/edits/edited_report.h"
#include "support/olap_grid.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

struct Edited : EditedReport {
  Edited() : EditedReport(EditedKind::New) {}
  // Looked up at each call instead of kept, so that a test gets the grid the report holds after a
  // command, an undo or a redo.
  RDOlapGridObject& grid() const {
    return static_cast<RDOlapGridObject&>(*definition().GetOlapGrids().at(0));
  }
  OlapGridChoice choice() const { return ReadOlapGridChoices(grid()); }
  Star star;
};

// Two rows of one dimension above a nested one, whose objects have looks of their own.
struct WithGrid : Edited {
  WithGrid() {
    // The two numbers are the first and last generation. Region from 1 to 2 gives two rows and
    // Product from 2 to 2 one more, so the rows have indexes 0 to 2.
    RDOlapGridObject& made = addOlapGrid(details(), star,
                                         {.rows = {{"Region", 1, 2}, {"Product", 2, 2}},
                                          .columns = {{"Date", 1, 2}},
                                          .slices = {{"Measures", "\\\\Orders"}},
                                          .heading = {"Measures"}},
                                         {300, 200});
    // Counts up by one before each label or total is painted, so that no two of them share a
    // colour and a look that ends up at the wrong object shows.
    Color colour{0x102030};
    for (Axis axis : kAxes)
      for (size_t i = 0; i < made.GetDefinition().GetCount(axis); ++i) {
        const RDGridGroup& group = *made.GetDefinition().GetAt(axis, i);
        for (RDReportObject* object :
             std::initializer_list<RDReportObject*>{group.GetLabel(), group.GetTotal()})
          if (object) paint(*object, colour = Color(uint32_t(colour) + 1));
      }
    paint(*made.GetDefinition().GetCellAt(0)->GetObjectAt(0), colour);
  }
  // Starts from a copy of the adornment the object has, so that only the back colour changes.
  static void paint(RDReportObject& object, Color colour) {
    RDAdornmentType border;
    border.Assign(*object.GetAdornment());
    border.edit().backColour = colour;
    must(object.SetAdornment(border));
  }
};

ObjectInGridFmtOptions filledWith(Color colour) {
  ObjectInGridFmtOptions look;
  look.border.backColour = colour;
  return look;
}

}  // namespace

TEST_CASE("Undo brings an OLAP grid back as it was stored") {
  using enum OlapGridSides;
  const struct {
    const char* name;
    void (*change)(OlapGridChoice&);
    // Cases that name no side keep rows and columns where they are.
    OlapGridSides sides = Stay;
  } cases[] = {
      {"rows and columns are swapped", [](OlapGridChoice&) {}, Swap},
      {"a row less",
       [](OlapGridChoice& choice) {
         // Region then covers generation 1 only, so one of its two rows goes while Product stays.
         choice.dimensions.rows[0]->lastGeneration = 1;
       }},
      {"the nested dimension leaves",
       [](OlapGridChoice& choice) {
         choice.dimensions.rows.pop_back();
       }},
      {"another slice",
       [](OlapGridChoice& choice) {
         choice.slices[0]->SetMemberName("\\\\Amount");
       }},
      {"the heading at the left",
       [](OlapGridChoice& choice) {
         choice.heading.placement = OLAPItemEntry::Left;
       }},
      {"no heading",
       [](OlapGridChoice& choice) {
         choice.heading.dimensions.clear();
       }},
      {"other names and lines",
       [](OlapGridChoice& choice) {
         choice.options.useAliases = false;
         choice.options.style.showGridLines = false;
         choice.options.SetColour(Axis::Rows, 1, rgb(1, 2, 3));
       }},
      {"a style",
       [](OlapGridChoice& choice) {
         choice.options.formats.cells.assign(9, filledWith(rgb(200, 0, 0)));
         choice.options.formats.headings.rows.push_back(
             {true, true, filledWith(rgb(0, 9, 0)), filledWith(rgb(0, 0, 9))});
       }},
  };
  for (const auto& test : cases) {
    CAPTURE(std::string(test.name));
    // A new report for each case, so that no case starts from what another one left.
    WithGrid report;
    OlapGridChoice choice = report.choice();
    test.change(choice);
    const std::string before = report.stored();
    must(report.document().SubmitCommand(
        std::make_unique<RDOlapGridFormatCommand>(report.document(), report.grid(), choice, test.sides)));
    const std::string after = report.stored();
    // Without this, a change that did nothing would pass the checks of Undo and Redo as well.
    CHECK(after != before);
    must(report.document().Undo());
    CHECK(report.stored() == before);
    must(report.document().Redo());
    // Redo has to repeat the first result exactly, not merely change the grid again.
    CHECK(report.stored() == after);
  }
}

TEST_CASE("A swapped OLAP grid keeps its heading and the looks of its objects") {
  WithGrid report;
  const auto colourOf = [&](Axis axis, size_t i) {
    return (*report.grid().GetDefinition().GetAt(axis, i)->GetLabel()->GetAdornment())->backColour;
  };
  // Taken as values before the swap. The two differ because WithGrid gives each label its own
  // colour; otherwise the checks below could not tell the axes apart.
  const Color row = colourOf(Axis::Rows, 1), column = colourOf(Axis::Columns, 1);
  must(report.document().SubmitCommand(std::make_unique<RDOlapGridFormatCommand>(
      report.document(), report.grid(), report.choice(), OlapGridSides::Swap)));
  // Date was the only column dimension, so it leads the rows now, while Region and Product keep
  // their order as columns 0 and 1.
  CHECK(report.grid().GetDefinition().GetDimension(Axis::Rows, 0)->dimension == "Date");
  CHECK(report.grid().GetDefinition().GetDimension(Axis::Columns, 1)->dimension == "Product");
  CHECK(colourOf(Axis::Columns, 1) == row);
  CHECK(colourOf(Axis::Rows, 1) == column);
  CHECK(report.grid().GetHeading()->GetElements().size() == 1);
}

TEST_CASE("An OLAP grid is inserted as it was chosen") {
  WithGrid pattern;
  Edited report;
  const RDOlapCubeInfo cube = starCube(pattern.star);
  OlapGridChoice choice;
  // The choice is prepared with the entry in the report's own cube manager, while the command
  // below gets the separate description it was copied from.
  RDOlapCubeInfo& known = report.definition().GetCubeManager().AddCube(cube);
  must(ResetOlapChoices(choice, report.definition().GetFieldManager(), &known));
  for (auto [axis, dimension] : {std::pair(Axis::Rows, "Region"), std::pair(Axis::Columns, "Date")}) {
    auto selection = makeRef<RDOlapDimensionSelection>(dimension);
    selection->firstGeneration = 1;
    selection->lastGeneration = 2;
    choice.dimensions[axis].push_back(std::move(selection));
    // A dimension put on an axis must leave the slices. Of the star's four dimensions Region and
    // Date go, which leaves the two slices counted below.
    std::erase_if(choice.slices, [&](auto& slice) { return slice->GetDimensionName() == dimension; });
  }
  choice.heading.dimensions.emplace_back(nullptr, choice.slices[0]->GetDimensionField());
  choice.options.showCellMargins = false;

  auto command = std::make_unique<RDOlapGridEditCommand>(report.document(), cube, choice, report.details(),
                                                         Rect{500, 300, 500, 300});
  // Emptied before the command runs, which shows that the command does not depend on the caller's
  // choice once it is made.
  choice = {};
  // Taken after the cube was added above, so that Undo is asked to take back the command's work
  // and not that step.
  const std::string before = report.stored();
  must(report.document().SubmitCommand(std::move(command)));
  CHECK(report.grid().GetPosition() == Point{500, 300});
  CHECK(report.grid().GetDefinition().GetCount(Axis::Rows) == 2);
  CHECK(report.grid().GetDefinition().GetSlices().size() == 2);
  CHECK(report.grid().GetHeading()->GetElements().size() == 1);
  CHECK_FALSE(report.grid().HasCellMargins());
  const std::string after = report.stored();
  must(report.document().Undo());
  // The list is asked directly, since grid() needs a first grid to exist.
  CHECK(report.definition().GetOlapGrids().empty());
  CHECK(report.stored() == before);
  must(report.document().Redo());
  CHECK(report.stored() == after);
}

TEST_CASE("Rows of an OLAP grid have room for the font of each label beside them") {
  for (bool indented : {false, true})
    for (size_t row : {0, 1, 2}) {
      CAPTURE(indented);
      CAPTURE(row);
      WithGrid report;
      report.grid().GetStyle().options.indentRowLabels = indented;
      // The option is set directly and not by a command, so the grid has to be laid out by hand
      // before its labels are used.
      report.grid().Layout();
      const RDReportObject& label = *report.grid().GetDefinition().GetAt(Axis::Rows, row)->GetLabel();
      must(report.document().SubmitCommand(std::make_unique<ChangeFontCommand>(
          report.document(), label, FontCharFormat{.mask = CFM_SIZE, .size = 600}, std::nullopt)));
      // The same label object is read after the command, and it must be at least as high as its
      // new font.
      CHECK(label.GetHeight() >= 600);
    }
}
