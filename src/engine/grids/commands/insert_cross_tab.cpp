/*
 * Builds a new grid for insertion and fits the inserted rectangle to it. BuildObject lets MakeGrid
 * create the grid, heightens rows whose headings would not hold a line of text, and only then
 * reads the grid's size. For a cross-tab, the description is copied at construction, and Check
 * reports whether that copy failed.
 */
#include "engine/grids/commands/insert_cross_tab.h"

#include "engine/grids/object/cross_tab_object.h"
#include "framework/draw/font_manager.h"
#include "report/text/line_runs.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// A row is as high as its cells, which a style may give a smaller font.
void makeRoomForHeadings(RDGridObject& grid) {
  // Heights only grow. A heading from 100 to 280 whose font needs a line of 220 gets its bottom at
  // 320, while one that is already 220 high stays as it is.
  const auto fit = [&](RDReportObject* heading) {
    if (!heading || !heading->GetFont() || !heading->GetWidth()) return;
    Rect rect = heading->GetContentRect();
    const int32_t line = lineHeightOf(heading->GetFont()->GetMetrics());
    if (rect.height() >= line) return;
    rect.bottom = rect.top + line;
    grid.ResizeCell(*heading, rect);
  };
  for (size_t i = 0; const RDGridGroup* row = grid.GetDefinition().GetAt(Axis::Rows, i); ++i) {
    fit(row->GetLabel());
    fit(row->GetTotal());
  }
}

}  // namespace

ErrorCode InsertGridCommand::BuildObject(RDSection& section, Rect& rect,
                                         std::unique_ptr<RDReportObject>& object) {
  if (auto e = MakeGrid(section, object)) return e;
  auto& grid = static_cast<RDGridObject&>(*object);
  grid.GetStyle().formats = {};  // They were only for the rows, columns and cells that it begins with.
  makeRoomForHeadings(grid);
  // Only the left and top of the given rectangle count. With left at 400 and a grid 3000 wide,
  // right becomes 3400.
  rect.right = rect.left + grid.GetWidth();
  rect.bottom = rect.top + grid.GetHeight();
  return 0;
}

// ---- Cross-tabs

InsertCrossTabCommand::InsertCrossTabCommand(RDReportDocument& report,
                                             const VCrossTabDescription& description,
                                             const RDSection& section, const Rect& rect)
    : InsertGridCommand(report, textId::insertCrossTab, section, rect),
      failure_(description.ApplyTo(description_)) {}

ErrorCode InsertCrossTabCommand::MakeGrid(RDSection& section, std::unique_ptr<RDReportObject>& grid) {
  auto style = std::make_unique<RDCrossTabStyle>();
  style->ApplyDescription(description_);
  style->formats = description_.formats;
  std::unique_ptr<RDCrossTabObject> made = RDCrossTabObject::CreateFromExpert(section, std::move(style));
  if (!made) return QMSetError(error::memoryFull);
  // The object is handed to the caller only after the description has been applied, so a failure
  // destroys the unfinished cross-tab here and leaves the caller's pointer untouched.
  if (auto e = made->GetDefinition().ApplyDescription(description_)) return e;
  grid = std::move(made);
  return 0;
}

}  // namespace vr
