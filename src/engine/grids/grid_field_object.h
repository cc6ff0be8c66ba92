// A new object that shows a field in a grid: a group's name in a heading, or a summary in a cell.
#pragma once
#include <memory>

#include "framework/base/error.h"

namespace vr {

class LogicalFont;
class RDFieldDefinition;
class RDFieldObjectInCrossTab;
class RDReportObject;
struct ObjectInGridFmtOptions;

// The user's options for new objects say how it looks, and the style where it gives a format. `otherwise` is
// the font for a style that gives none. Without a font in either it answers error::memoryFull, and makes
// nothing.
ErrorCode makeFieldObjectInGrid(RDReportObject& grid, RDFieldDefinition&, LogicalFont* otherwise,
                                const ObjectInGridFmtOptions*, std::unique_ptr<RDFieldObjectInCrossTab>&);

}  // namespace vr
