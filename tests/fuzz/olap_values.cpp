// Damaged values of OLAP grids are refused, or can be shown and saved again. The input is a list of changes
// to stored ones: 2 bytes where, 1 byte what.
#define DOCTEST_CONFIG_DISABLE  // only tests have its body
#include "framework/files/memory_file.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/values/stored_olap_grid.h"
#include "olap/values/value_cache.h"
#include "report/bands/layout_edits.h"
#include "report/fields/field_data_value.h"
#include "support/damaged_bytes.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Values are stored under both keys and later looked up under the same ones.
constexpr const char* kKeys[] = {"Product;", "Toys;"};

// Two years by a country with its cities, without the cube.
struct StoredGrids {
  // The order matters: the grid must be in the report before values can be made for it, and they
  // must be in the cache before it is saved. Later inputs start from the bytes in the file, not
  // from this cache.
  StoredGrids() {
    const RDOlapCubeInfo cube(OlapCubeTexts{.databaseName = "shop.cube", .cubeName = "Sales"});
    auto made = RDOlapGridObject::CreateNew(report.details(), cube, std::make_unique<RDOlapGridStyle>());
    PerAxis<RDOlapSelectionList> selections;
    for (Axis axis : kAxes) {
      auto selection = makeRef<RDOlapDimensionSelection>(axis == Axis::Rows ? "Region" : "Date");
      selection->firstGeneration = 2;
      // Rows span generations 2 to 3, which makes two levels, 0 and 1. Columns have generation 2
      // alone, so just level 0.
      selection->lastGeneration = axis == Axis::Rows ? 3 : 2;
      selections[axis].push_back(std::move(selection));
    }
    must(made->GetDefinition().SetRowsAndColumns(selections, {}));
    // The report takes over the object. The pointer kept here does not own it and is good only
    // while the report holds it.
    grid = static_cast<RDOlapGridObject*>(
        &InsertObject(report.definition(), std::move(made), report.details(), {0, 0, 5000, 500}, -1));

    SpilledValueCache cache(report.document());
    for (const char* key : kKeys) must(cache.Add(*grid, key, makeValues()));
    must(cache.Save(file, kOlapGridVersion));
  }

  Ref<DSOLAPGrid> makeValues() const {
    auto values = makeRef<DSOLAPGrid>(*grid);
    // Gives back the index of the new node on its axis, by which the node can be fetched again.
    const auto append = [&](Axis axis, uint16_t level, std::string_view name) {
      return values
          ->AppendNode(
              axis, level,
              {makeRef<DSCachedDataValue>(values->GetMemberField(axis, level), ValueBytes::OfText(name))})
          .GetIndex();
    };
    for (const char* year : {"2023", "2024"}) append(Axis::Columns, 0, year);
    for (const char* region : {"Bonn", "", "Germany"}) {
      // Bonn and the empty name do not begin with G and go to level 1, Germany goes to level 0. So
      // the cities are appended before their country.
      DSGridNode& row = values->GetNode(Axis::Rows, append(Axis::Rows, region[0] != 'G', region));
      // Each row gets a single cell although there are two columns, so asking for all cells also
      // meets places where none was set.
      auto cell = std::make_unique<DSOLAPGridCell>(&row, 1);
      cell->value = 1250;
      row.SetCell(std::move(cell));
    }
    // The trees are built last, when all nodes are there.
    values->BuildTrees();
    return values;
  }

  TestReport report;
  RDOlapGridObject* grid;
  QMMemFile file;
};

// The counts come from the grid that was read, so damage may have changed them. Whatever they say,
// each cell within them has to give its group values.
void askAll(DSOLAPGrid& grid) {
  for (uint32_t row = 0; row < grid.GetCount(Axis::Rows); ++row)
    for (uint32_t column = 0; column < grid.GetCount(Axis::Columns); ++column) {
      const DSGridCell& cell = grid.GetCell(row, column, GridOrder::Display);
      GroupValueList known;
      must(DSValueGrid::AddGroupValues(cell.GetRowNode(), known));
      must(DSValueGrid::AddGroupValues(cell.GetColumnNode(), known));
      const void* value;
      // The field of row level 0 is asked of each cell, also of those in deeper rows.
      must(cell.GetValue(*grid.GetMemberField(Axis::Rows, 0), value));
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // Built once, at the first input, and shared by all later ones.
  static StoredGrids stored;
  std::string bytes = withChanges(stored.file.GetBytes(), data, size);
  QMMemFile file(std::move(bytes)), again;
  SpilledValueCache cache(stored.report.document());
  // An error converts to true, so this is the way out for values that are refused.
  if (cache.Load(file)) return 0;
  // Both versions go into the same file, and either may be refused.
  for (const uint16_t version : {kOlapGridVersion, kOlderOlapGridVersion})
    static_cast<void>(cache.Save(again, version));
  for (const char* key : kKeys) {
    Ref<DSOLAPGrid> grid;
    // A lookup can succeed and still leave the grid null, for instance when damage has changed the
    // stored key.
    if (!cache.Lookup(*stored.grid, key, grid) && grid) askAll(*grid);
  }
  return 0;
}
