// The objects in cells and headings. They have the room that the design gives them, and do not grow.
#include "engine/grids/object/grid_object.h"
#include "output/formatting/grids/formatted_grid.h"
#include "output/formatting/grids/room_for_names.h"
#include "output/formatting/objects/formatted_field.h"
#include "output/formatting/objects/formatted_text.h"
#include "report/fields/field_data_value.h"
#include "report/sources/record_reader.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// Makes the objects in the cells and headings of one piece of a grid and puts them in their
// places. formatContent first fills the cells, column by column, then makes the headings of both
// axes and finally fits those to their rectangles. A cell takes its objects from the summary
// values, or an empty object where only a background or border shows; a heading takes a group's
// name or its total. Both pass through formatIn, which ties the object to its place before
// formatting and deletes it if it is dropped, so an object may be null afterwards.
template <class Do>
void withGridObject(PFFormattedObject& object, Do what) {
  if (object.IsFieldInCrossTab()) what(static_cast<PFFormattedFieldObjectInCrossTab&>(object));
  if (object.IsTextInCrossTab()) what(static_cast<PFFormattedTextObjectInCrossTab&>(object));
}

// Where a cell has no value, its object still has a background and a border.
class EmptyCellObject final : public PFFormattedFieldObjectInCrossTab {
 public:
  using PFFormattedFieldObjectInCrossTab::PFFormattedFieldObjectInCrossTab;
  // Asks the base class directly, so that a missing value alone does not hide the background and
  // border.
  bool IsVisible() const override { return PFFormattedObject::IsVisible(); }
};

bool showsWithoutValue(const RDReportObject& object) {
  const RDAdornmentType& border = *object.GetAdornment();
  // Formulas count as something to show, because their result is not known here.
  return border.HasFormulas() || border->backColour != kNoColour || border->leftLineStyle != vrLSNoLine ||
         border->rightLineStyle != vrLSNoLine || border->topLineStyle != vrLSNoLine ||
         border->bottomLineStyle != vrLSNoLine;
}

// Deletes an object that is not wanted there.
ErrorCode formatIn(const PFGridPlace& place, std::unique_ptr<PFFormattedObject>& object,
                   const FormatRequest& request) {
  // Headings without a name or total arrive here with no object, which is no error.
  if (!object) return 0;
  // The object must know its grid and cell before Format, which may need them.
  withGridObject(*object, [&](auto& inGrid) {
    inGrid.SetGrid(&place.piece);
    inGrid.SetCell(&place);
  });
  bool dropped = false;
  // Only the reader and the measuring context are handed on. The limits and page states of the
  // request concern the piece, not an object within a cell.
  const FormatRequest how{.reader = request.reader, .measuring = request.measuring};
  if (auto e = object->Format(dropped, how)) return QMSetError(error::objectNotFormatted, e);
  if (dropped) object = nullptr;
  return 0;
}

}  // namespace

ErrorCode PFGridPlace::listGroups(std::initializer_list<const DSGridNode*> lines,
                                  FLNamedValues& values) const {
  // The values are collected at the first call and kept. Later calls do not look at the lines
  // again, so a place must always pass the same ones.
  if (groups_.values.empty())
    for (const DSGridNode* line : lines)
      if (auto e = DSValueGrid::AddGroupValues(*line, groups_)) return e;
  values = groups_.values;
  return 0;
}

// ---- Cells

ErrorCode PFGridCell::GetCellContext(FLNamedValues& values) const {
  return listGroups({nodes.rows, nodes.columns}, values);
}

ErrorCode PFGridCell::GetSummaryValue(const DSGridCell& cell, size_t object, Ref<DSDataValue>& value) const {
  // Without a field, or without bytes for it, the value becomes null and no error is returned.
  RDFieldDefinition* summary = design.GetFieldAt(object);
  const void* bytes = nullptr;
  if (auto e = summary ? cell.GetValue(*summary, bytes) : ErrorCode{}) return e;
  value = bytes ? makeRef<DSFieldDataValue>(summary, bytes) : nullptr;
  return 0;
}

ErrorCode PFGridCell::Format(const FormatRequest& request, const DSGridCell& values) {
  // What the column has gained over its design, to be shared out by widenObject once each object
  // has its place.
  const int32_t wider = rect.width() - nodes.columns->GetGroup().GetRect().width();
  for (size_t i = 0; i < design.GetObjectCount(); ++i) {
    RDFieldObjectInCrossTab& object = *design.GetObjectAt(i);
    Ref<DSDataValue> value;
    if (auto e = GetSummaryValue(values, i, value)) return e;
    if (!value && !showsWithoutValue(object)) continue;
    // Sized only when the first object is needed, so a cell that shows nothing keeps an empty
    // list. Otherwise the index is that of the design, with null for those left out.
    objects.resize(design.GetObjectCount());
    if (auto e = makeObject(object, value.get(), request, objects[i]))
      return QMSetError(error::objectNotFormatted, e);
    if (auto e = formatIn(*this, objects[i], request)) return e;
    if (!objects[i]) continue;
    objects[i]->SetPosition(rect.topLeft() + design.GetPositionInCell(object));
    if (wider)
      if (auto e = widenObject(i, wider)) return e;
  }
  return 0;
}

ErrorCode PFGridCell::makeObject(RDFieldObjectInCrossTab& design, DSDataValue* value,
                                 const FormatRequest& request, std::unique_ptr<PFFormattedObject>& made) {
  // The object made here may still end up without a value; then the empty one below replaces it if
  // it has anything to show.
  if (value)
    if (auto e = design.CreateFormattedObjectInGrid(made, request.reader, this, value)) return e;
  // A format may leave its value out, such as 0.
  if (made && static_cast<PFFormattedFieldObject&>(*made).GetValue()) return 0;
  if (!showsWithoutValue(design)) return 0;
  auto empty = std::make_unique<EmptyCellObject>(design);
  // formatIn sets the cell only later, but taking the value may already need it.
  empty->SetCell(this);
  if (auto e = empty->TakeValue(request.reader, nullptr)) return e;
  made = std::move(empty);
  return 0;
}

// What a column is wider than in the design, the objects beside each other share out.
ErrorCode PFGridCell::widenObject(size_t i, int32_t wider) {
  // Objects are counted row by row, so with three beside each other object 4 is in the second
  // column. At least 1 is taken, as the count is a divisor.
  const int32_t count = std::max<int32_t>(design.GetObjectMatrix().column, 1), place = int32_t(i) % count;
  // Multiplying before dividing loses nothing to rounding: 100 among three gives the edges 0, 33,
  // 66 and 100, thus widths of 33, 33 and 34.
  const int32_t before = wider * place / count, behind = wider * (place + 1) / count;
  auto& object = static_cast<PFFormattedFieldObject&>(*objects[i]);
  // Set from the design again and not moved from where it is, with the shares of the objects to
  // its left added.
  object.SetPosition(rect.topLeft() + design.GetPositionInCell(*design.GetObjectAt(i)) + Point{before, 0});
  if (auto e = object.Relayout({object.GetSize().cx + behind - before, object.GetSize().cy})) return e;
  const RDFieldDefinition* field = design.GetFieldAt(i);
  // Numbers are not marked here, nor is an object without a field.
  if (field && !IsNumericType(field->GetValueType())) object.MarkValueIfCut();
  return 0;
}

ErrorCode PFFormattedGridObject::formatContent(const FormatRequest& request) {
  if (!showsAnything()) return 0;
  if (auto e = formatCells(request)) return e;
  if (showsRowLabels_)
    if (auto e = GetGridObject().GetStyle().options.indentRowLabels ? makeIndentedHeadings(request)
                                                                    : makeHeadings(Axis::Rows, request))
      return e;
  if (auto e = makeHeadings(Axis::Columns, request)) return e;
  // Fitted in one pass after the headings of both axes have been made.
  for (auto& heading : headings_)
    if (auto e = heading->FitObject()) return e;
  return 0;
}

ErrorCode PFFormattedGridObject::formatCells(const FormatRequest& request) {
  const RDGridObjectDefinition& definition = GetGridObject().GetDefinition();
  // The most there can be; pairs of groups without a cell in the design add none.
  cells_.reserve(bands_.rows.size() * bands_.columns.size());
  PerAxis<uint16_t> place;
  for (const PFGridBand& column : bands_.columns) {
    if (request.reader.CheckCancel()) return 0;  // The page builder notices the cancel too.
    place.rows = 0;
    for (const PFGridBand& row : bands_.rows) {
      if (const RDGridCell* design = definition.FindCell(row.node->GetGroup(), column.node->GetGroup())) {
        const Rect rect{column.rect.left, row.rect.top, column.rect.right, row.rect.bottom};
        cells_.push_back(std::make_unique<PFGridCell>(
            *this, rect, *design, PerAxis<const DSGridNode*>{row.node, column.node}, place, cellMemory_));
        // The cell of empty places is good only until the next one is asked for.
        const DSGridCell& values = values_->GetCell(row.line, column.line, GridOrder::Display);
        if (auto e = cells_.back()->Format(request, values)) return e;
      }
      // Counts rows without a designed cell too, so a place stays the position within the piece
      // and not the index in cells_.
      ++place.rows;
    }
    ++place.columns;
  }
  return 0;
}

// ---- Headings

ErrorCode PFGridHeading::GetCellContext(FLNamedValues& values) const {
  return listGroups({&node}, values);
}

Point PFGridHeading::GetInsets() const {
  const Size margins = node.GetGroup().GetCellMargins(), spacing = node.GetGroup().GetObjectSpacing();
  return {margins.cx + spacing.cx, margins.cy + spacing.cy};
}

ErrorCode PFGridHeading::Format(const FormatRequest& request) {
  const RDGridGroup& group = node.GetGroup();
  ErrorCode failure;
  // Any other kind of heading gets no object, and neither does a group whose name on this page is
  // null.
  if (kind == Value) {
    Ref<DSDataValue> value;
    failure = NameOnPage(node, piece.GetRoomForNames(), value);
    if (!failure && value)
      failure = group.GetLabel()->CreateFormattedObjectInGrid(object, request.reader, this, value.get());
  } else if (kind == Total) {
    failure = group.GetTotal()->CreateFormattedObject(object, request.reader);
  }
  return failure ? QMSetError(error::objectNotFormatted, failure) : formatIn(*this, object, request);
}

ErrorCode PFGridHeading::FitObject() {
  if (!object) return 0;
  const Point insets = GetInsets();
  object->SetPosition(rect.topLeft() + insets);
  // The insets are taken off both sides: 1000 wide with insets of 60 leaves 880. A heading only
  // 100 wide would give -20, so it ends at 0.
  const Size room{std::max(rect.width() - 2 * insets.x, 0), std::max(rect.height() - 2 * insets.y, 0)};
  if (auto e = static_cast<PFFormattedLinesObject&>(*object).Relayout(room)) return e;
  // Comes after Relayout, since only the final size tells whether the value is cut. Totals that
  // are texts are not marked.
  if (object->IsFieldInCrossTab()) static_cast<PFFormattedFieldObject&>(*object).MarkValueIfCut();
  return 0;
}

}  // namespace vr
