// What an OLAP grid shows of a cube, and what its dependents hear when that changes.
#include "olap/cubes/slice_condition.h"
#include "olap/values/olap_value_grid.h"
#include "support/olap_grid.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Holds a grid over a star's cube in a report of its own and registers as its dependent, so that
// hints lists what the grid announced, in order. The destructor unregisters while the report still
// exists, since members are destroyed after its body has run.
struct ShownGrid : QMObject {
  explicit ShownGrid(const OlapGridShape& shape) : grid(addOlapGrid(report.details(), star, shape)) {
    grid.AddDependent(this);
  }
  ~ShownGrid() override { grid.RemoveDependent(this); }
  void OnDependencyChanged(QMObject*, int32_t hint, intptr_t) override { hints.push_back(hint); }
  RDOlapGridDefinition& definition() { return grid.GetDefinition(); }

  // "Region.1 Region.2* / Date.2*, 1 cells": generations, and which of them take part in cells.
  std::string shape() {
    // For kStart this gives "Region.1 Region.2 Product.2* Product.3* / Date.1* Date.2* Date.3* 6":
    // two starred rows times three starred columns are the 6 cells at the end.
    std::string text;
    for (Axis axis : kAxes) {
      text += axis == Axis::Columns ? "/ " : "";
      for (size_t i = 0; i < definition().GetCount(axis); ++i) {
        const RDOlapGridGroup& group = *definition().GetAt(axis, i);
        text += group.GetSelection()->dimension + "." +
                std::to_string(group.GetCondition().GetField()->GetGeneration()) +
                (group.takesPartInCells ? "* " : " ");
      }
    }
    return text + std::to_string(definition().GetCellCount());
  }
  // Whether its values were outdated by it.
  bool show(const OlapGridShape& shape) {
    // Starts from what the grid has now, so slices that the shape does not mention keep their
    // members, while the dimensions of both sides are replaced.
    PerAxis<RDOlapSelectionList> dimensions;
    RDOlapGridQualifyDimConditionList slices;
    definition().GetRowsAndColumns(dimensions, slices);
    for (Axis axis : kAxes) {
      dimensions[axis].clear();
      for (const OlapGridSide& side : axis == Axis::Rows ? shape.rows : shape.columns) {
        auto selection = makeRef<RDOlapDimensionSelection>(side.dimension);
        selection->firstGeneration = side.firstGeneration;
        selection->lastGeneration = side.lastGeneration;
        // A dimension that goes to a side leaves the slices, so that it is not handed over in both
        // roles.
        std::erase_if(slices, [&](auto& slice) { return slice->GetDimensionName() == side.dimension; });
        dimensions[axis].push_back(std::move(selection));
      }
    }
    // The result of FindSlice is used unchecked, so a shape may name a member just for a dimension
    // that is still sliced at this point, not for one on a side.
    for (auto& [dimension, member] : shape.slices) FindSlice(slices, dimension)->SetMemberName(member);
    // Cleared right before the change, so that the answer rests on this change alone. The hints
    // stay afterwards for the caller to count.
    hints.clear();
    must(definition().SetRowsAndColumns(dimensions, slices));
    return std::ranges::count(hints, HintValuesOutdated) > 0;
  }

  TestReport report;
  Star star;
  // Declared after report and star, because the constructor passes both to addOlapGrid to get this
  // reference.
  RDOlapGridObject& grid;
  std::vector<int32_t> hints;
};

const OlapGridShape kStart{.rows = {{"Region", 1, 2}, {"Product", 2, 3}}, .columns = {{"Date", 1, 3}}};

}  // namespace

TEST_CASE("The dimensions of a grid can be rearranged, and only the innermost ones have cells") {
  const struct {
    OlapGridShape shape;
    const char* result;
    // False just for the first case, which asks for the shape that the grid already has.
    bool outdated = true;
  } cases[] = {
      {kStart, "Region.1 Region.2 Product.2* Product.3* / Date.1* Date.2* Date.3* 6", false},
      {{.rows = {{"Product", 2, 3}, {"Region", 1, 2}}, .columns = {{"Date", 1, 3}}},
       "Product.2 Product.3 Region.1* Region.2* / Date.1* Date.2* Date.3* 6"},
      {{.rows = {{"Region", 2, 3}}, .columns = {{"Date", 2, 2}}}, "Region.2* Region.3* / Date.2* 2"},
      {{.rows = {{"Date", 2, 2}}, .columns = {{"Region", 1, 1}}}, "Date.2* / Region.1* 1"},
      {{.rows = {{"Measures", 1, 1}}, .columns = {{"Product", 1, 1}, {"Date", 3, 4}}},
       "Measures.1* / Product.1 Date.3* Date.4* 2"},
  };
  for (auto& [shape, result, outdated] : cases) {
    CAPTURE(result);
    // Each case gets a new grid, so its change starts from kStart and not from the case before.
    ShownGrid shown(kStart);
    CHECK(shown.show(shape) == outdated);
    CHECK(shown.shape() == result);
    for (size_t i = 0; i < shown.definition().GetCellCount(); ++i)
      CHECK(shown.definition().GetCellAt(i)->GetObjectCount() == 1);
  }
}

TEST_CASE("Rows that stay keep their looks, and a grid whose new shape is refused stays as it was") {
  ShownGrid shown(kStart);
  // This is Region.2, an outer row that has no cells while Product is the innermost dimension.
  RDOlapGridGroup& country = *shown.definition().GetAt(Axis::Rows, 1);
  RDFieldObjectInCrossTab* label = country.GetLabel();
  country.colour = Color{0xC0FFC0};
  // The rows become Product.2, Region.2 and Region.3, so Region.2 is at index 1 again, though now
  // behind another dimension.
  shown.show({.rows = {{"Product", 2, 2}, {"Region", 2, 3}}, .columns = {{"Date", 1, 3}}});
  // It has to be the same object, not an equal one: the references taken above are used again
  // after the change.
  CHECK(shown.definition().GetAt(Axis::Rows, 1) == &country);
  CHECK(country.GetLabel() == label);
  // Region is innermost now, so its row has gained a cell for each of the three Date columns.
  CHECK(country.GetCellCount() == 3);

  const std::string before = shown.shape();
  // Sides without any dimension are refused.
  CHECK(shown.definition().SetRowsAndColumns({}, {}) == error::notSupported);
  PerAxis<RDOlapSelectionList> tooMany;
  for (Axis axis : kAxes) {
    auto all = makeRef<RDOlapDimensionSelection>(axis == Axis::Rows ? "Region" : "Date");
    all->firstGeneration = 1;
    // Generations 1 to 32767 on both sides would ask for 32767 * 32767 cells, more than a billion.
    all->lastGeneration = INT16_MAX;
    tooMany[axis].push_back(all);
  }
  CHECK(shown.definition().SetRowsAndColumns(tooMany, {}) == error::notSupported);
  CHECK(shown.shape() == before);
}

TEST_CASE("Values are outdated by another slice, but not by the same one") {
  ShownGrid shown({.rows = {{"Region", 1, 2}},
                   .columns = {{"Date", 2, 2}},
                   .slices = {{"Product", "\\\\Product\\\\Toys"}}});
  // It names no slices, so show hands the current one, Toys, back unchanged.
  OlapGridShape shape{.rows = {{"Region", 1, 2}}, .columns = {{"Date", 2, 2}}};
  CHECK_FALSE(shown.show(shape));
  shape.slices = {{"Product", "\\\\Product\\\\Tools"}};
  CHECK(shown.show(shape));
  // These are the hints that the last show left behind; the other member was announced once.
  CHECK(std::ranges::count(shown.hints, HintSlicesChanged) == 1);
  CHECK_FALSE(shown.show(shape));

  shown.hints.clear();
  // Aliases are in use from the start, so this sets what is already set and must stay silent.
  shown.definition().SetUseAliases(true);
  CHECK(shown.hints.empty());
  shown.definition().SetUseAliases(false);
  CHECK(std::ranges::count(shown.hints, HintValuesOutdated) == 1);
}

TEST_CASE("Rows and columns change places, with their looks") {
  ShownGrid shown(kStart);
  shown.definition().GetAt(Axis::Rows, 1)->colour = Color{0xC0FFC0};
  // Set for rows here, it must be found at the columns after the pivot.
  shown.grid.GetStyle().options.suppressEmpty.rows = true;
  shown.hints.clear();
  // Pivot gives an error code, which counts as false when it succeeds.
  REQUIRE_FALSE(shown.grid.Pivot());
  CHECK(shown.shape() == "Date.1* Date.2* Date.3* / Region.1 Region.2 Product.2* Product.3* 6");
  CHECK(shown.definition().GetAt(Axis::Columns, 1)->colour == Color{0xC0FFC0});
  CHECK(shown.grid.GetStyle().options.suppressEmpty == PerAxis<bool>{false, true});
  // The whole list is compared, so nothing else may be announced, and the values are outdated
  // before the sides are reported as swapped.
  CHECK(shown.hints == std::vector<int32_t>{HintValuesOutdated, HintSidesSwapped});
}

TEST_CASE("A grid moves to another cube, and says which dimensions that lacks") {
  const struct {
    const char *renamed, *to;  // in the other cube's definition
    ErrorCode result;
    // The grid starts with two slices, Product and Measures. When Region is missing the count
    // rises to 3, and when Product is missing it stays at 2.
    size_t slices;
  } cases[] = {
      {"Sales", "Sales", 0, 2},
      {"Region", "Place", error::gridDimensionsNotFound, 3},
      {"Product", "Article", error::sliceDimensionsNotFound, 2},
  };
  for (auto& c : cases) {
    CAPTURE(c.to);
    ShownGrid shown(
        {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}, .heading = {"Product", "Measures"}});
    std::string text = starDefinition("shop.db");
    // The space at the end keeps a longer name that begins alike from matching.
    const std::string line = std::string("dimension ") + c.renamed + " ";
    if (const size_t at = text.find(line); at != text.npos)
      text.replace(at, line.size(), std::string("dimension ") + c.to + " ");
    // The texts are those of the star's cube except for the path, so the cubes differ just in the
    // definition file written below.
    OlapCubeTexts other = starCube(shown.star).GetTexts();
    other.databaseName = shown.star.folder / "other.cube";
    writeFile(other.databaseName, text);

    shown.hints.clear();
    // An error from here is a report, not a refusal: the checks below hold for each case, so the
    // grid has moved to the other cube even when dimensions were not found.
    CHECK(shown.grid.ChangeCube(RDOlapCubeInfo(other)) == c.result);
    CHECK(shown.shape() == "Region.1* Region.2* / Date.1* Date.2* 4");
    CHECK(shown.definition().GetSlices().size() == c.slices);
    CHECK(shown.definition().GetCubeInfo()->GetTexts().databaseName == other.databaseName);
    // The fields must have moved along; one that still pointed to the former cube would mix the
    // two.
    CHECK(shown.definition().GetAt(Axis::Columns, 0)->GetDimensionField()->GetCubeInfo() ==
          shown.definition().GetCubeInfo());
    CHECK(std::ranges::count(shown.hints, HintValuesOutdated) > 0);
  }
}

TEST_CASE("A grid that moves to another cube shows the levels that this has") {
  const struct {
    OlapGridShape shape;
    // In the first case Date loses two of four levels, leaving 3 rows times 2 columns, 6 cells. In
    // the second Region loses one of three, but Product is innermost, so the cells stay 3 times 1.
    std::string lost, shown;  // lines of the cube's definition, and what is left without them
  } cases[] = {
      {{.rows = {{"Region", 1, 3}}, .columns = {{"Date", 1, 4}}},
       "    level quarter\n    level month order month_number\n",
       "Region.1* Region.2* Region.3* / Date.1* Date.2* 6"},
      {{.rows = {{"Region", 1, 3}, {"Product", 1, 3}}, .columns = {{"Date", 1, 1}}},
       "    level country alias country_de\n",
       "Region.1 Region.2 Product.1* Product.2* Product.3* / Date.1* 3"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.lost);
    ShownGrid shown(c.shape);
    std::string text = starDefinition("shop.db");
    // If the definition no longer has these lines, find gives npos and erase throws, so the case
    // can't pass without having removed anything.
    text.erase(text.find(c.lost), c.lost.size());
    OlapCubeTexts other = starCube(shown.star).GetTexts();
    other.databaseName = shown.star.folder / "other.cube";
    writeFile(other.databaseName, text);
    CHECK(shown.grid.ChangeCube(RDOlapCubeInfo(other)) == 0);
    CHECK(shown.shape() == c.shown);
    // Reading values shows that the reduced grid also makes a valid query against the new
    // definition, not just a plausible shape.
    Ref<DSOLAPGrid> values;
    CHECK(ReadOlapGrid(*shown.report.reader(), shown.grid, values) == 0);
  }
}

TEST_CASE("Options carry the looks of a grid to another one") {
  ShownGrid shown(kStart), other(kStart);
  // Index 2 is Product.2, after both Region rows.
  shown.definition().GetAt(Axis::Rows, 2)->colour = Color{0xC0FFC0};
  shown.definition().GetAt(Axis::Columns, 0)->SetAlias("Time");
  shown.definition().SetUseAliases(false);
  shown.grid.SetCellMargins(false);
  shown.grid.GetStyle().options.indentRowLabels = true;
  OLAPGridOptions options, copied;
  shown.definition().GetOptions(options);
  // There is an entry for each column, an empty one where no alias was set.
  CHECK(options.aliases.columns == std::vector<std::string>{"Time", "", ""});
  // The looks go through the style and the rest through the definition, so both calls are needed
  // to carry the options over.
  other.definition().GetStyle().ApplyOptions(options);
  other.definition().SetOptions(options);
  other.definition().GetOptions(copied);
  CHECK(copied == options);
  // Laid out by hand after the direct changes to its style; the other grid must reach the same
  // size without such a call here.
  shown.grid.Layout();
  CHECK(other.grid.GetSize() == shown.grid.GetSize());
}

TEST_CASE("Formulas know rows and columns by their aliases or levels, and follow when these change") {
  ShownGrid shown({.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 1}}});
  RDReportObject& cell = *shown.definition().GetCellAt(0)->GetObjectAt(0);
  // Makes a format formula owned by the cell's object, whose text names a row or column. The grid
  // has to find and rewrite that name when aliases change.
  const auto formulaOn = [&](const std::string& name) {
    return FormulaReference(nullptr, &shown.report.addFormula(std::string(kUnnamedFormula),
                                                              "GridRowColumnValue (\"" + name + "\") = \"x\"",
                                                              {.kind = FLFormulaKind::Format,
                                                               .formatAttribute = kFlagAttribute,
                                                               .currentFieldValue = cell.GetFieldDefinition(),
                                                               .ownerObject = &cell}));
  };
  // Levels count from 0, so "Region, Level 1" is the row at index 1, Region.2, and "Date, Level 0"
  // is the first column.
  const FormulaReference onCountry = formulaOn("Region, Level 1"), onDate = formulaOn("Date, Level 0");
  const struct {
    const char *country, *date, *countryInFormula, *dateInFormula;
  } cases[] = {
      {"Land", "Tag", "Land", "Tag"},
      {"Tag", "Land", "Tag", "Land"},  // They exchange their names.
      {"", "Land", "Region, Level 1", "Land"},
  };
  // The cases build on each other, as the grid lives outside the loop: the second starts from Land
  // and Tag, the third from Tag and Land.
  for (const auto& c : cases) {
    OLAPGridOptions options;
    shown.definition().GetOptions(options);
    options.SetAlias(Axis::Rows, 1, c.country);
    options.SetAlias(Axis::Columns, 0, c.date);
    // Both names change in one call. Replaced one after the other in the second case, Land would
    // become Tag and then Land again, and both formulas would name the same one.
    shown.definition().SetOptions(options);
    const auto textOn = [](std::string name) {
      return "GridRowColumnValue (\"" + name + "\") = \"x\"";
    };
    CHECK(onCountry->GetFormulaText() == textOn(c.countryInFormula));
    CHECK(onDate->GetFormulaText() == textOn(c.dateInFormula));
    // A rewritten text alone is not enough: the formulas must also be compiled after the change.
    for (const FormulaReference* formula : {&onCountry, &onDate}) CHECK((*formula)->IsCompiled());
  }
}

TEST_CASE("What was chosen for a grid can be read back, and changed without changing the grid") {
  ShownGrid shown({.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}, .heading = {"Product"}});
  OlapGridChoice choice = ReadOlapGridChoices(shown.grid);
  CHECK(choice.dimensions.rows[0]->Equals(*shown.definition().GetDimension(Axis::Rows, 0)));
  CHECK(SameSlices(choice.slices, shown.definition().GetSlices()));
  // The heading refers to the very field object of the copied slice, so pointers are compared
  // here, not contents.
  CHECK(choice.heading.dimensions[0].get() == FindSlice(choice.slices, "Product")->GetDimensionField());
  CHECK(choice.options.useAliases);
  // The next changes go to the choice alone. If it shared its selections or slices with the grid,
  // both would change together and still compare equal below.
  choice.dimensions.rows[0]->lastGeneration = 3;
  choice.slices[0]->SetMemberName("\\\\Most");
  CHECK_FALSE(choice.dimensions.rows[0]->Equals(*shown.definition().GetDimension(Axis::Rows, 0)));
  CHECK_FALSE(SameSlices(choice.slices, shown.definition().GetSlices()));
}
