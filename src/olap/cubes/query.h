// Asks a cube for all cells of a grid at once.
//
//   OLAPQuery query;
//   if (auto e = query.Execute(cube, dimensions, slices, values)) return e;
//   query.GetCellValues()->NewCellSpec(...)
#pragma once
#include <functional>

#include "olap/cubes/cube_info.h"
#include "olap/grid_choice.h"

namespace vr {

struct FieldValueSource;

class OLAPQuery {
 public:
  // `values` tells what fields hold now, for slices whose members they name. Answers the errors of
  // RDOlapCubeInfo::FindDimension, of selections and of `values`, or one of those that data.res lists from
  // error::queryCubeMissing to error::cellValuesFailed. While the cube reads, `shouldStop` is asked now and
  // then, if the component allows that; true ends it with error::userCancelled.
  ErrorCode Execute(RDOlapCubeInfo&, const PerAxis<RDOlapSelectionList>& dimensions,
                    const RDOlapGridQualifyDimConditionList& slices, FieldValueSource& values,
                    const std::function<bool()>& shouldStop);

  // Null after a failure, and when a field names a member that the cube lacks: then all cells are empty.
  const ComPtr<IOlapCellValues>& GetCellValues() const { return cellValues_; }

 private:
  ComPtr<IOlapCellValues> cellValues_;
};

// The text of the first field that has one now: it names the member of a slice that fields drive. Empty when
// none has.
ErrorCode getFirstText(const std::vector<RDFieldDefinition*>&, FieldValueSource&, std::string&);

}  // namespace vr
