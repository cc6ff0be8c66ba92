// The named styles of grids. One sets all that gives a grid its look: totals first or last, the indent of row
// labels, cell margins, colours, lines, and the font, border and alignment of its objects.
#pragma once
#include "engine/grids/cross_tab_description.h"
#include "olap/grid_options.h"

namespace vr {

class FontManager;

inline constexpr int kGridStyleCount = 18;
inline constexpr int kCustomGridStyle = kGridStyleCount;  // The user has changed the grid by hand.

std::string nameOfGridStyle(int style);  // of the custom one too

// Leaves a grid as it is for the custom style. Without fonts its objects keep the look that they have.
void applyGridStyle(int style, FontManager*, VCrossTabDescription&);
// The outermost generation of each side has the colour that the grand total has in a cross-tab.
void applyGridStyle(int style, FontManager*, OLAPGridOptions&);

}  // namespace vr
