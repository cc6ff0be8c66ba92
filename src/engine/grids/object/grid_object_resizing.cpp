// What happens when an object within a grid gets another size: all that stands in line with it follows.
#include "engine/grids/object/grid_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

constexpr int32_t kLeastLength = 60;  // twips

bool isLongEnough(const Rect& rect) {
  return rect.width() > kLeastLength && rect.height() > kLeastLength;
}

void setPlainSize(RDReportObject& object, Size size) {
  object.SetWidth(size.cx);
  object.SetHeight(size.cy);
}

void setLength(Axis axis, RDReportObject& object, int32_t length) {
  if (axis == Axis::Rows)
    object.SetHeight(length);
  else
    object.SetWidth(length);
}

// The objects of a cell that add up along the axis, by the first object of each line.
std::vector<RDReportObject*> linesOf(const RDGridCell& cell, Axis axis) {
  const RDGridCell::Place objects = cell.GetObjectMatrix();
  std::vector<RDReportObject*> lines;
  const size_t count = axis == Axis::Rows ? objects.row : objects.column;
  for (size_t i = 0; i < count; ++i)
    lines.push_back(cell.GetObjectAt(axis == Axis::Rows ? i * objects.column : i));
  return lines;
}

}  // namespace

void RDGridObject::ResizeCell(RDReportObject& object, const Rect& rect) {
  if (!ContainsObject(object)) return setPlainSize(object, rect.size());  // It is still being made.
  if (isLongEnough(rect)) resizeWithin(object, rect);
  Layout();  // also if it stays as it is: the caller may have moved it
}

void RDGridObject::resizeWithin(RDReportObject& object, const Rect& rect) {
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition_->GetCount(axis); ++i) {
      const RDGridGroup& group = *definition_->GetAt(axis, i);
      if (group.OwnsObject(object)) return resizeHeading(axis, i, &object == group.GetLabel(), rect);
    }
  // The row gives all its cells the height, and the column gives all of its own the width.
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition_->GetCount(axis); ++i)
      if (definition_->GetAt(axis, i)->ResizeObject(object, rect)) break;
}

// A heading spans the rows, or columns, that its group contains: these share what it grows along them.
void RDGridObject::resizeHeading(Axis axis, size_t place, bool isLabel, const Rect& rect) {
  RDGridGroup& group = *definition_->GetAt(axis, place);
  RDReportObject& object = isLabel ? static_cast<RDReportObject&>(*group.GetLabel())
                                   : static_cast<RDReportObject&>(*group.GetTotal());
  const size_t count = definition_->GetCount(axis);
  const Size size = object.GetSize();
  const int32_t growth = along(axis, rect).length() - along(axis, size);
  const int32_t length = across(axis, rect).length();
  const int32_t growthAcross = length - across(axis, size);
  setLength(other(axis), object, length);

  const bool isIndented = axis == Axis::Rows && GetStyle().options.indentRowLabels;
  const bool spansOthers = isLabel && (!isIndented || !group.GetCellCount());
  shareGrowth(axis, place, spansOthers ? count : place + 1, growth);
  if (!isLabel && isIndented) {
    GetStyle().SetTotalLabelWidth(length);
  } else if (!isLabel) {  // It takes the room of the labels inside it.
    const auto inner = int32_t(count - place - 1);
    for (size_t i = place + 1; i < count; ++i)
      if (RDReportObject* label = definition_->GetAt(axis, i)->GetLabel()) {
        const Size before = label->GetSize();
        const int32_t grown = across(axis, before) + growthAcross / inner;
        if (grown > kLeastLength) setLength(other(axis), *label, grown);
      }
  }
}

void RDGridObject::shareGrowth(Axis axis, size_t first, size_t end, int32_t growth) {
  std::vector<RDGridGroup*> sharing;  // Only the innermost dimension of an OLAP grid has cells.
  for (size_t i = first; i < end; ++i)
    if (RDGridGroup* group = definition_->GetAt(axis, i); group->GetCellCount()) sharing.push_back(group);
  for (RDGridGroup* group : sharing) {
    const std::vector<RDReportObject*> lines = linesOf(*group->GetCellAt(0), axis);
    for (RDReportObject* object : lines) {
      const int32_t share = growth / int32_t(sharing.size() * lines.size());
      Rect rect = object->GetContentRect();
      along(axis, rect).end += share;
      if (along(axis, rect).length() > kLeastLength) group->ResizeObject(*object, rect);
    }
  }
}

void RDGridObject::RemoveCellObject(RDReportObject& object) {
  for (size_t i = 0; i < definition_->GetCellCount(); ++i)
    if (const std::optional<size_t> summary = definition_->GetCellAt(i)->FindObject(object))
      return definition_->RemoveSummary(*summary);
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition_->GetCount(axis); ++i)
      if (definition_->GetAt(axis, i)->GetLabel() == &object) {
        definition_->GetAt(axis, i)->RemoveLabel();
        return Layout();
      }
}

}  // namespace vr
