#include "support/grid_text.h"

#include <cmath>

#include "engine/grids/object/cross_tab_object.h"
#include "report/formats/value_formatting.h"
#include "support/test_report.h"

namespace vr {

std::string textOf(const DSDataValue* value) {
  const void* bytes = nullptr;
  if (value) must(value->GetValuePtr(bytes));
  const std::string text = value && !value->GetField() ? std::string(valueText(bytes))
                                                       : FLValue::FormatWithDefaults(value).value();
  return text.empty() ? "none" : text;
}

std::string labelOf(const DSGridNode& node) {
  if (!node.GetLevel()) return "Total";
  Ref<DSDataValue> name;
  must(node.GetGroup().MakeLabelValue(node, name));
  return textOf(name.get());
}

std::string valueOf(const DSGridCell& cell, size_t summary) {
  auto& grid = static_cast<const DSCrossTabGrid&>(cell.GetRowNode().GetGrid());
  const RDFieldDefinition& field = *grid.GetCrossTab().GetDefinition().GetSummaryField(summary);
  const void* bytes;
  must(cell.GetValue(field, bytes));
  if (!bytes) return "null";
  const FieldType type = field.GetValueType();
  if (type == FieldType::String) return std::string(valueText(bytes));
  return std::to_string(FixedSizeOf(type) == 4 ? valueAs<int32_t>(bytes)
                                               : std::llround(valueAs<double>(bytes)));
}

std::string textOf(DSValueGrid& grid, const char* between) {
  std::string text;
  for (uint32_t column = 0; column < grid.GetCount(Axis::Columns); ++column)
    text += (column ? " " : "") + labelOf(grid.GetNode(Axis::Columns, column));
  for (uint32_t row = 0; row < grid.GetCount(Axis::Rows); ++row) {
    text += between + labelOf(grid.GetNode(Axis::Rows, row));
    for (uint32_t column = 0; column < grid.GetCount(Axis::Columns); ++column) {
      const DSGridCell& cell = grid.GetCell(row, column);
      text += " " + (cell.IsBlank() ? "-" : valueOf(cell));
    }
  }
  return text;
}

}  // namespace vr
