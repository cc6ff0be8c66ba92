// A grid in the content of a page:
//
//   52 { common, tool tip, second text, place, size }
//   54   a row: its rectangle, background, row of the table, 1 if it is no group's
//   55   a column, likewise
//   56   a heading: its rectangle, background, first row and column and last row and column, flags
//        its object, as in a cell
//   57
//        the objects of the cells, each with its row and column
//   88   a line: where it begins and ends, its look
//   53
//
// The rows and columns are those of a table that begins with the headings. An indented label has no record
// 56, only its object and 57, for its background is a heading by itself.
#include "engine/grids/object/grid_object.h"
#include "output/formatting/grids/formatted_grid.h"
#include "output/formatting/objects/lines_object.h"
#include "output/formatting/objects/page_content_writer.h"

namespace vr {
namespace {

enum GridTag : uint16_t {
  GridStart = 52,
  GridEnd = 53,
  RowOfGrid = 54,
  ColumnOfGrid = 55,
  HeadingStart = 56,
  HeadingEnd = 57,
  LineOfGrid = 88,
};
enum HeadingFlag : uint8_t { OfRow = 1, OfColumn = 2, WithoutObjects = 4 };  // The last only in OLAP grids.

template <class Write>
ErrorCode writeRecord(PageContentWriter& stream, GridTag tag, int lengthSize, Write write) {
  if (auto e = stream.BeginRecord(tag, kPageRecordVersion, lengthSize)) return e;
  if (auto e = write()) return e;
  return stream.EndRecord();
}

ErrorCode writeArea(PageContentWriter& stream, const Rect& rect, Color background) {
  if (auto e = stream.WriteCompactPoint(rect.topLeft())) return e;
  if (auto e = stream.WriteCompactSize({rect.width(), rect.height()})) return e;
  return stream.WriteDWord(uint32_t(background));
}

ErrorCode saveInCell(PageContentWriter& stream, const std::unique_ptr<PFFormattedObject>& object,
                     CellPlace cell, Point offset) {
  return object ? static_cast<PFFormattedLinesObject&>(*object).SaveInCell(stream, cell, offset)
                : ErrorCode{};
}

GridLineFormat formatOf(const RDGridLineFormat& line) {
  return {uint16_t(line.GetStyle()), line.colour};
}

}  // namespace

void PFFormattedGridObject::RegisterResources(PageContentWriter& stream) {
  PFFormattedObject::RegisterResources(stream);
  for (auto& cell : cells_)
    for (auto& object : cell->objects)
      if (object) object->RegisterResources(stream);
  for (auto& heading : headings_)
    if (heading->object) heading->object->RegisterResources(stream);
  const RDGridLines& looks = GetGridObject().GetStyle().options.lines;
  for (size_t kind = 0; kind < kGridLineKindCount; ++kind)
    if (isLineDrawn(GridLineKind(kind))) stream.AddGridLines(formatOf(looks.GetLine(GridLineKind(kind))));
}

ErrorCode PFFormattedGridObject::Save(PageContentWriter& stream, Point offset) {
  const Point at = position_ + offset;
  if (auto e = writeRecord(stream, GridStart, /*lengthSize=*/4, [&]() -> ErrorCode {
        if (auto e = SaveCommon(stream, {})) return e;
        if (auto e = saveTexts(stream)) return e;
        Rect rect = GetRect().moved(offset);
        AdjustForHeading(rect);
        if (auto e = stream.WriteCompactPoint({rect.left, std::max(rect.top, 0)})) return e;
        return stream.WriteCompactSize({rect.width(), std::max(rect.height() + std::min(rect.top, 0), 0)});
      }))
    return e;
  if (auto e = saveBands(stream, at)) return e;
  if (auto e = saveHeadings(stream, at, offset)) return e;
  for (auto& cell : cells_) {
    const CellPlace place{uint16_t(countHeadingLines(Axis::Rows) + cell->place.rows),
                          uint16_t(countHeadingLines(Axis::Columns) + cell->place.columns)};
    for (auto& object : cell->objects)
      if (auto e = saveInCell(stream, object, place, offset)) return e;
  }

  const RDGridLines& looks = GetGridObject().GetStyle().options.lines;
  for (const GridLine& line : GetLines())
    if (auto e = writeRecord(stream, LineOfGrid, /*lengthSize=*/1, [&]() -> ErrorCode {
          const Rect rect = line.rect.moved(at);
          if (auto e = stream.WriteCompactPoint(rect.topLeft())) return e;
          if (auto e = stream.WriteCompactPoint({rect.right, rect.bottom})) return e;
          return stream.WriteCompactShort(stream.AddGridLines(formatOf(looks.GetLine(line.kind))));
        }))
      return e;
  if (auto e = writeRecord(stream, GridEnd, /*lengthSize=*/4, [] { return ErrorCode{}; })) return e;
  return SaveHeading(stream, offset);
}

ErrorCode PFFormattedGridObject::saveBands(PageContentWriter& stream, Point at) const {
  for (Axis axis : kAxes)
    for (size_t i = 0; i < bands_[axis].size(); ++i) {
      const PFGridBand& band = bands_[axis][i];
      const RDGridGroup& group = band.node->GetGroup();
      if (auto e = writeRecord(stream, axis == Axis::Rows ? RowOfGrid : ColumnOfGrid, 1, [&]() -> ErrorCode {
            const Rect filled = filledRect(band.rect, linesBehind(axis, band));
            if (auto e = writeArea(stream, filled.moved(at), group.GetFillColour())) return e;
            if (auto e = stream.WriteCompactWord(uint16_t(countHeadingLines(axis) + i))) return e;
            return stream.WriteByte(!group.GetCondition().GetConditionField());
          }))
        return e;
    }
  return 0;
}

ErrorCode PFFormattedGridObject::saveHeadings(PageContentWriter& stream, Point at, Point offset) const {
  const bool indented = GetGridObject().GetStyle().options.indentRowLabels;
  for (auto& heading : headings_) {
    const bool isRow = heading->GetAxis() == Axis::Rows;
    const TableLines &rows = heading->lines.rows, &columns = heading->lines.columns;
    if (!(isRow && indented && heading->object)) {
      const bool isVoid = !heading->object && !GetGridObject().IsCrossTabObject();
      if (auto e = writeRecord(stream, HeadingStart, /*lengthSize=*/2, [&]() -> ErrorCode {
            const Rect filled = filledRect(heading->rect, linesBehind(*heading));
            if (auto e = writeArea(stream, filled.moved(at), heading->node.GetGroup().GetFillColour()))
              return e;
            for (uint16_t line : {rows.first, columns.first, rows.last, columns.last})
              if (auto e = stream.WriteCompactWord(line)) return e;
            return stream.WriteByte((isRow ? OfRow : OfColumn) | (isVoid ? WithoutObjects : 0));
          }))
        return e;
    }
    if (auto e = saveInCell(stream, heading->object, {rows.first, columns.first}, offset)) return e;
    if (auto e = writeRecord(stream, HeadingEnd, /*lengthSize=*/0, [] { return ErrorCode{}; })) return e;
  }
  return 0;
}

}  // namespace vr
