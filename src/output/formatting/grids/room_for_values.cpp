/*
 * Finds for each column the widest date or number that its shown cells must print in full, and how
 * much the design lacks for it. FindRoomForValues makes a CellKind for each pair of row and column
 * levels that has a cell, and passes over the rows once to let Note keep the maxima. Only then
 * does GetLack turn them into widths, so that a number is formatted once for each column, row
 * level and object instead of once for each cell.
 */
#include "output/formatting/grids/room_for_values.h"

#include <cmath>

#include "engine/grids/grid_cell.h"
#include "engine/grids/object/grid_object.h"
#include "output/formatting/grids/shown_lines.h"
#include "report/fields/field_definition.h"
#include "report/formats/value_formatting.h"
#include "report/objects/object_format.h"
#include "report/text/paragraph_array.h"

namespace vr {
namespace {

constexpr int32_t kWidestNumber = 2 * 1440;  // twips

const RDNumericFieldFormatInstance& amountFormatOf(const RDFieldObject& object, FieldType type) {
  const RDFieldFormat& format = *object.GetFieldFormat();
  return type == FieldType::Currency ? *format.currency : *format.number;
}

// A date or a time that is cut says nothing.
bool mustShowAll(const RDFieldObject* object) {
  const RDFieldDefinition* field = object ? object->GetFieldDefinition() : nullptr;
  if (!field || !object->GetFont()) return false;
  const RDReportObjectFormatInstance& format = *object->GetObjectFormat()->values();
  const FieldType type = field->GetValueType();
  // Hidden and turned objects ask for no width. The numeric test must come before amountFormatOf,
  // which picks a currency or number format and has no meaning for other types.
  return format.shown && !isTurned(format.rotation) &&
         (IsMomentType(type) || (IsNumericType(type) && !amountFormatOf(*object, type).allowFieldClipping));
}

int32_t widthOf(const RDFieldObject& object, FieldType type, const void* value) {
  FLValueFormat text;
  FLValueBox anywhere;
  // A missing value, or one that can't be formatted, needs no width.
  if (!value || FLValue::FormatShownValue(text, type, value, *object.GetFieldFormat()->values(), anywhere))
    return 0;
  return object.GetFont()->GetAdvances().width(text.GetKeyText());
}

// The width of an amount with a minus sign, for which a column leaves room.
int32_t widthOfAmount(const RDFieldObject& object, double scaled) {
  // The amount arrives as a double whatever the field's type was, so it is formatted as Currency
  // or Number, not as an integer type that would read the bytes differently.
  const FieldType type = object.GetFieldDefinition()->GetValueType() == FieldType::Currency
                             ? FieldType::Currency
                             : FieldType::Number;
  const double negative = -std::fabs(scaled);
  return widthOf(object, type, &negative);
}

// One kind of cells: those of a level of rows and a level of columns.
class CellKind {
 public:
  // At least one column is counted, since GetLack multiplies by this number and zero would cancel
  // any lack.
  explicit CellKind(const RDGridCell& design)
      : columns_(std::max<int32_t>(design.GetObjectMatrix().column, 1)) {
    for (size_t i = 0; i < design.GetObjectCount(); ++i)
      if (const RDFieldObject* object = design.GetObjectAt(i); mustShowAll(object))
        objects_.push_back(object);
  }

  // Of numbers the largest needs the most room, so that only this one is written.
  ErrorCode Note(const DSGridCell& cell, std::vector<double>& largest) const {
    // Keeps the maxima of earlier cells and starts new entries at zero. For moments an entry holds
    // a width, for numbers an absolute value: after -1200 and 300 it is 1200, later measured as
    // -1200.
    largest.resize(objects_.size());
    for (size_t i = 0; i < objects_.size(); ++i) {
      const RDFieldDefinition& field = *objects_[i]->GetFieldDefinition();
      const void* bytes = nullptr;
      if (auto e = cell.GetValue(field, bytes)) return e;
      const FieldType type = field.GetValueType();
      largest[i] = std::max(largest[i], IsMomentType(type) ? widthOf(*objects_[i], type, bytes)
                                                           : std::fabs(DSDataValue::ToDouble(type, bytes)));
    }
    return 0;
  }

  // Objects that stand beside each other share what their column is wider.
  int32_t GetLack(const std::vector<double>& largest) const {
    int32_t lack = 0;
    // Goes by the size of `largest`, which is still empty if no cell was noted, so such a column
    // lacks nothing.
    for (size_t i = 0; i < largest.size(); ++i) {
      const Rect& insets = objects_[i]->contentInsets;
      const int32_t room = objects_[i]->GetWidth() - insets.left - insets.right;
      const int32_t width = IsMomentType(objects_[i]->GetFieldDefinition()->GetValueType())
                                ? int32_t(largest[i])
                                : widthOfAmount(*objects_[i], largest[i]);
      // Starting from zero, the lack never makes a column narrower. With a room of 1000, a width
      // of 1300 lacks 300, and two objects side by side make that 600. A width of 5000 counts as
      // 2880 and lacks 1880.
      lack = std::max(lack, std::min(width, kWidestNumber) - room);
    }
    return lack * columns_;
  }

 private:
  int32_t columns_;  // of objects in a cell
  std::vector<const RDFieldObject*> objects_;
};

}  // namespace

std::vector<int32_t> FindRoomForValues(DSValueGrid& values) {
  const RDGridObjectDefinition& definition = values.GetGridObject().GetDefinition();
  const size_t rowLevels = definition.GetCount(Axis::Rows), columnLevels = definition.GetCount(Axis::Columns);
  // One entry for each pair of levels, row by row: with two column levels, row level 1 and column
  // level 1 share entry 3. Pairs without a cell in the design stay empty and are passed over.
  std::vector<std::optional<CellKind>> kinds(rowLevels * columnLevels);
  for (size_t row = 0; row < rowLevels; ++row)
    for (size_t column = 0; column < columnLevels; ++column)
      if (const RDGridCell* design = definition.FindCell(*definition.GetAt(Axis::Rows, row),
                                                         *definition.GetAt(Axis::Columns, column)))
        kinds[row * columnLevels + column].emplace(*design);

  // The largest numbers of each column, or the widths of its dates, by the level of their rows.
  std::vector<std::vector<double>> largest(values.GetCount(Axis::Columns) * rowLevels);
  // The kind depends on the column's level, but the maxima are kept for each single column: with
  // three row levels, column 4 and row level 1 use entry 13 of `largest`.
  const auto kindOf = [&](size_t rowLevel, uint32_t column) -> const std::optional<CellKind>& {
    return kinds[rowLevel * columnLevels + values.GetNode(Axis::Columns, column).GetLevel()];
  };
  for (uint32_t i = 0; i < values.GetCount(Axis::Rows); ++i) {
    DSGridNode& row = values.GetNode(Axis::Rows, i);
    if (IsLineHidden(row)) continue;
    // If a cell's value can't be read, what was noted before still counts and the other cells go
    // on, as a failure here costs only some width.
    for (auto& cell : row.GetCells())
      if (const auto& kind = kindOf(row.GetLevel(), cell->GetColumn()))
        static_cast<void>(kind->Note(*cell, largest[cell->GetColumn() * rowLevels + row.GetLevel()]));
  }

  // A column gets the largest lack among its row levels, as cells of all these levels stand in it.
  std::vector<int32_t> wider(values.GetCount(Axis::Columns));
  for (uint32_t column = 0; column < wider.size(); ++column)
    for (size_t level = 0; level < rowLevels; ++level)
      if (const auto& kind = kindOf(level, column))
        wider[column] = std::max(wider[column], kind->GetLack(largest[column * rowLevels + level]));
  return wider;
}

}  // namespace vr
