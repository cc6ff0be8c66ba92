/*
 * Copies a grid's layout into plain values, resets those values from a cube, and matches report
 * fields to the dimensions of a cube. IsFieldOfDimension relies on TableOfDimension to turn a
 * dimension's name into the alias that its columns carry, while GetGenerationOrLevelField stays
 * within the alias of the column it is given.
 */
#include "olap/grid_choice.h"

#include "database/definition/database_definition.h"
#include "olap/component_api.h"
#include "olap/cubes/component_error.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "platform/com/bstr.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"

namespace vr {

OlapGridChoice ReadOlapGridChoices(const RDOlapGridObject& grid) {
  OlapGridChoice choice;
  grid.GetDefinition().GetRowsAndColumns(choice.dimensions, choice.slices);
  grid.GetDefinition().GetOptions(choice.options);
  grid.GetHeadingSettings(choice.heading);
  return choice;
}

RDOlapDimensionSelection* FindDimension(const PerAxis<RDOlapSelectionList>& sides,
                                        std::string_view dimension) {
  RDOlapDimensionSelection* inRows = FindDimension(sides.rows, dimension);
  return inRows ? inRows : FindDimension(sides.columns, dimension);
}

ErrorCode ResetOlapChoices(OlapGridChoice& choice, RDFieldManager& fields, OlapCube* cube) {
  // The old choice goes before the cube is looked at, so a null cube or an error from
  // BuildDimensionFields leaves it empty. The options and the heading stay as they were.
  choice.dimensions = {};
  choice.slices.clear();
  if (!cube) return 0;
  std::vector<RDFieldDefinition*> dimensions;
  if (auto e = fields.BuildDimensionFields(*cube, dimensions)) return e;
  for (RDFieldDefinition* dimension : dimensions) {
    RDOlapGridQualifyDimCondition::Kept slice;
    // The cast is unchecked and relies on BuildDimensionFields giving nothing but dimension
    // fields.
    auto& field = static_cast<RDOlapDimensionFieldDefinition&>(*dimension);
    if (!RDOlapGridQualifyDimCondition::CreateForDimensionField(field, slice))
      choice.slices.push_back(std::move(slice));
  }
  return 0;
}

std::string TableOfDimension(const DBDatabaseDefinition& database, std::string_view dimension) {
  std::string table(dimension);
  for (uint16_t i = 0; i < database.GetTableCount(); ++i) {
    std::string alias;
    DBTableLocation place;
    if (database.GetTableAlias(i, alias)) continue;
    // An equal alias ends the search, while an equal location is only remembered, as a later table
    // may still have the alias. With alias "Sales1" at location "Region" and then a table with
    // alias "Region", the result is "Region"; without the second table it is "Sales1".
    if (alias == dimension) return alias;
    if (!database.GetTableLocation(i, place) && place.location == dimension) table = std::move(alias);
  }
  return table;
}

bool IsFieldOfDimension(std::string_view dimension, const RDFieldDefinition& field) {
  auto* column = dynamic_cast<const RDDatabaseFieldDefinition*>(&field);
  const DBDatabaseDefinition* database = column ? column->GetDatabaseDefinition() : nullptr;
  return database && column->GetTableAlias() == TableOfDimension(*database, dimension);
}

ErrorCode GetGenerationOrLevelField(IOlapDimension& dimension, RDFieldManager& fields,
                                    RDFieldDefinition& column, bool wantLevel, RDFieldDefinition*& found) {
  found = nullptr;
  auto* known = dynamic_cast<RDDatabaseFieldDefinition*>(&column);
  if (!known) return QMSetError(error::notSupported);
  int16_t generation = 0, isLevel = 0;
  HRESULT h = dimension.ParseGenerationName(Bstr(column.GetName()).get(), &generation, &isLevel);
  if (failed(h)) return setComponentError(error::denormalizedNamesFailed, h);
  // A column that already is of the wanted kind is its own answer, without a search in the
  // report's fields.
  if ((isLevel != 0) == wantLevel) {
    found = &column;
    return 0;
  }
  Bstr name;
  h = dimension.GetGenerationName(generation, wantLevel, name.out());
  if (failed(h)) return setComponentError(error::denormalizedNamesFailed, h);
  RDDatabaseFieldDefinition* other = nullptr;
  if (auto e = fields.GetDatabaseField(name.text(), known->GetTableAlias(), other)) return e;
  found = other;
  return 0;
}

}  // namespace vr
