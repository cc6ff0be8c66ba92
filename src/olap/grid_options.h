// How an OLAP grid looks, as plain values: experts and undoable commands carry them between the grid and the
// user. Rows and columns are counted over all dimensions and generations of their axis, outermost first.
#pragma once
#include <string>
#include <vector>

#include "engine/grids/object/grid_options.h"
#include "engine/grids/object/object_format.h"

namespace vr {

struct OLAPGridOptions {
  GridOptions style;
  bool showCellMargins = true;
  bool useAliases = true;                     // members are shown by their aliases
  PerAxis<std::vector<Color>> colours;        // kNoColour: none
  PerAxis<std::vector<std::string>> aliases;  // by which formulas call them
  GridFormats formats;                        // for the objects in the grid, by the chosen style

  // Past the end of its list, a row or column has no colour and an empty alias.
  Color GetColour(Axis axis, size_t position) const {
    const auto& list = colours[axis];
    return position < list.size() ? list[position] : kNoColour;
  }
  std::string GetAlias(Axis axis, size_t position) const {
    const auto& list = aliases[axis];
    return position < list.size() ? list[position] : std::string();
  }
  void SetColour(Axis axis, size_t position, Color colour) {
    EnsureSlots(axis, position + 1);
    colours[axis][position] = colour;
  }
  void SetAlias(Axis axis, size_t position, std::string alias) {
    EnsureSlots(axis, position + 1);
    aliases[axis][position] = std::move(alias);
  }
  // Makes the two lists of an axis at least so long.
  void EnsureSlots(Axis axis, size_t count) {
    if (colours[axis].size() < count) colours[axis].resize(count, kNoColour);
    if (aliases[axis].size() < count) aliases[axis].resize(count);
  }

  bool operator==(const OLAPGridOptions&) const = default;
};

}  // namespace vr
