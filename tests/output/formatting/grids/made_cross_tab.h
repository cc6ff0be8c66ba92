// A cross-tab of countries and cities by years, whose values are made by hand:
//
//   rows      "France/Lyon" is a city, "France" the total of its group, "" the grand total
//   columns   "2024" is a year, "" the grand total
//   cells     that of the second row and the third column shows 23
#pragma once
#include "engine/value_grids/value_grid.h"
#include "output/formatting/grids/formatted_cross_tab.h"
#include "output/formatting/objects/sheet.h"

namespace vr {

struct MadeValues : DSValueGrid {
  struct Cell : DSGridCell {
    using DSGridCell::DSGridCell;
    ErrorCode GetValue(const RDFieldDefinition&, const void*& bytes) const override {
      bytes = value ? &value : nullptr;
      return 0;
    }
    int32_t value = 0;
  };
  using DSValueGrid::DSValueGrid;
  std::unique_ptr<DSGridCell> CreateCell(DSGridNode* row, uint32_t column) override {
    return std::make_unique<Cell>(row, column);
  }
  bool IsGrandTotalLevel(uint16_t level) const override { return level == 0; }
};

struct MadeFormatted : PFFormattedCrossTabObject {
  MadeFormatted(RDCrossTabObject& object, Ref<DSValueGrid> values)
      : PFFormattedCrossTabObject(object), values(std::move(values)) {}
  ErrorCode FetchValueGrid(DSRecordReader&, Ref<DSValueGrid>& grid) override {
    grid = values;
    return 0;
  }
  Ref<DSValueGrid> values;
};

// Formats it for the page that begins with the state, which becomes that of the next one. Answers null if it
// finds no room.
std::unique_ptr<PFFormattedGridObject> formatOn(Ref<FLVariableSnapshot>& state,
                                                std::unique_ptr<PFFormattedGridObject>, FormatRequest);

struct MadeCrossTab : Sheet {
  using Names = std::vector<std::string>;
  using Piece = std::unique_ptr<PFFormattedGridObject>;

  MadeCrossTab();
  RDCrossTabDefinition& definition() { return object->GetDefinition(); }
  GridOptions& options() { return object->GetStyle().options; }
  void fill(const Names& rows, const Names& columns);
  void suppress(size_t groupFlag, size_t level = 0);  // of the countries, or of the cities
  MadeValues::Cell& cell(uint32_t row, uint32_t column) {
    return static_cast<MadeValues::Cell&>(values->GetCell(row, column));
  }

  Piece format(Ref<FLVariableSnapshot>& state, FormatRequest, bool onlySize = false);
  Piece format() {
    Ref<FLVariableSnapshot> state;
    return format(state, {*reader, context});
  }

  RDCrossTabObject* object;
  Ref<MadeValues> values;
};

// "2024 Total | France Lyon 11 12 | Paris 21 22 | Total 31 32": each heading stands where it begins.
std::string textOf(const PFFormattedGridObject&);
std::string textOf(const PFGridHeading&);

}  // namespace vr
