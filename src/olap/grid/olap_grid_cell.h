// Where a row and a column of the last dimensions meet. It holds one object, which shows the measure, and
// lays it out as the cells of a cross-tab do theirs.
//
//   217 { 214, whether there is an object }   [the object]   218
#pragma once
#include "engine/grids/grid_cell.h"

namespace vr {

class RDOlapGridCell : public RDCrossTabCell {
 public:
  using RDCrossTabCell::RDCrossTabCell;

  ErrorCode InsertField(size_t index, RDFieldDefinition&, const ObjectInGridFmtOptions*) override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;
  // The clipboard form carries looks, place and size onto the object that the cell has already.
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, RDSection*) override;

 private:
  ErrorCode readArchivedObjects(QMArchive&) override;
};

}  // namespace vr
