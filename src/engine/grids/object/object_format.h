// What a style decides about an object in a grid: its border, its font and its alignment.
#pragma once
#include <vector>

#include "engine/grids/axis.h"
#include "framework/draw/char_format.h"
#include "report/formats/border.h"

namespace vr {

struct ObjectInGridFmtOptions {
  RDAdornmentTypeInstance border;
  Color fontColour{};
  FontCharFormat font;    // Empty by default: the object keeps its font.
  int32_t alignment = 0;  // 0: that of the value's type
  bool operator==(const ObjectInGridFmtOptions&) const = default;
};

struct GridStyleEntry {
  bool hasTotal = false, hasLabel = false;  // which of them the style gave
  ObjectInGridFmtOptions total;             // for the text object
  ObjectInGridFmtOptions label;             // for the field object
  bool operator==(const GridStyleEntry&) const = default;
};

// The looks of a grid's headings and cells, by class of position: the grand total, the outermost group, every
// deeper one. A list may be shorter.
struct GridFormats {
  static constexpr size_t kClasses = 3;
  static constexpr size_t ClassOf(size_t position) { return position < kClasses ? position : kClasses - 1; }

  PerAxis<std::vector<GridStyleEntry>> headings;
  std::vector<ObjectInGridFmtOptions> cells;  // class of the row * 3 + class of the column

  // The format for a position; null if the list has none for it.
  const GridStyleEntry* GetHeading(Axis axis, size_t position) const {
    const auto& list = headings[axis];
    return ClassOf(position) < list.size() ? &list[ClassOf(position)] : nullptr;
  }
  const ObjectInGridFmtOptions* GetCell(size_t row, size_t column) const {  // also called GetGridCellFormat
    const size_t i = ClassOf(row) * kClasses + ClassOf(column);
    return i < cells.size() ? &cells[i] : nullptr;
  }
  bool operator==(const GridFormats&) const = default;
};

}  // namespace vr
