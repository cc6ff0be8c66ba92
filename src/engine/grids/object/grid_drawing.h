// What the rows and columns of a grid show in the design view, apart from their cells' objects. A grid draws
// its backgrounds, then its cells, then its headings, and last all its lines.
//
// The offset is where the section's origin stands. A colour that is given replaces those of texts and lines;
// then only what is suppressed has a background.
#pragma once
#include <optional>
#include <vector>

#include "engine/grids/axis.h"

namespace vr {

class QMDrawContext;
class RDGridGroup;
class RDGridObject;
struct GridLine;

void drawGridBackgrounds(QMDrawContext&, const RDGridObject&, Point offset, std::optional<Color>);
void drawGridHeadings(QMDrawContext&, const RDGridObject&, Point offset, std::optional<Color>);
// Adds the lines between rows and between columns, in section coordinates: among the cells, and in the bands
// of labels. The borders of the bands are the grid object's.
void listGroupLines(const RDGridObject&, std::vector<GridLine>&);
// Marks the side of the group's label where the next outer level begins, or the far one, with the pen that is
// selected. No command of the designer asks for it yet.
void drawLabelEdgeMarker(QMDrawContext&, const RDGridGroup&, Point offset, bool farSide);

}  // namespace vr
