// What somebody chose for an OLAP grid: the dimensions on rows and columns, the member of each other one, the
// look, and the heading. Experts edit it, and commands make a grid of it.
#pragma once
#include <memory>

#include "olap/cubes/dimension_selection.h"
#include "olap/grid_options.h"
#include "report/fields/field_reference.h"

namespace vr {

struct IOlapDimension;
class DBDatabaseDefinition;
class OlapCube;
class RDFieldDefinition;
class RDFieldManager;
class RDOlapGridObject;
class RDOlapGridQualifyDimCondition;  // whoever makes or frees a choice includes its header

using RDOlapGridQualifyDimConditionList = std::vector<std::unique_ptr<RDOlapGridQualifyDimCondition>>;

// How the heading shows the members of the sliced dimensions.
struct OLAPItemEntry {
  enum Placement : int32_t { None, Above, Left };
  int32_t placement = Above;
  int32_t verticalSpacing = 100, horizontalSpacing = 100;  // twips
  std::vector<FieldReference> dimensions;                  // the fields of those that are shown, in order
};

struct OlapGridChoice {
  PerAxis<RDOlapSelectionList> dimensions;  // outermost first
  RDOlapGridQualifyDimConditionList slices;
  OLAPGridOptions options;
  OLAPItemEntry heading;
};

OlapGridChoice ReadOlapGridChoices(const RDOlapGridObject&);

// The dimension's selection on either side; null if it stands on none.
RDOlapDimensionSelection* FindDimension(const PerAxis<RDOlapSelectionList>&, std::string_view dimension);

// Empties rows, columns and slices. A cube of the report then gives a slice of each of its dimensions, with
// the default member; one whose member cannot be found is left out.
ErrorCode ResetOlapChoices(OlapGridChoice&, RDFieldManager&, OlapCube*);

// The table that shows a dimension, as the server driver shows cubes: it has the dimension's name, unless
// somebody has renamed it.
std::string TableOfDimension(const DBDatabaseDefinition&, std::string_view dimension);
// Whether the field is a column of that table.
bool IsFieldOfDimension(std::string_view dimension, const RDFieldDefinition&);

// Gives the column with the names of the same generation as the given one (wantLevel), or that with its
// aliases. The server driver calls the first "Region, Level 1" and the second "Region, Gen 2".
ErrorCode GetGenerationOrLevelField(IOlapDimension&, RDFieldManager&, RDFieldDefinition& column,
                                    bool wantLevel, RDFieldDefinition*&);

}  // namespace vr
