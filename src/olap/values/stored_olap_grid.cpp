/*
 * Tells packGrid and unpackGrid what is particular to an OLAP grid: the form of its cells, the
 * count of its levels and the field behind each level. For each call a short-lived StoredOlapGrid
 * refers to the grid that is packed or filled.
 */
#include "olap/values/stored_olap_grid.h"

#include "engine/totals/spill/stored_grid.h"
#include "olap/grid/olap_grid_object.h"
#include "platform/ole/byte_reader.h"

namespace vr {
namespace {

class StoredOlapGrid final : public StoredGridKind {
 public:
  explicit StoredOlapGrid(const DSOLAPGrid& grid) : grid_(grid) {}

  ErrorCode PackCell(const DSGridCell& cell, std::string& bytes) const override {
    // Row and column are not written here: UnpackCell gets them as arguments and reads back just
    // this one double.
    appendNumber(bytes, static_cast<const DSOLAPGridCell&>(cell).value);
    return 0;
  }
  std::unique_ptr<DSGridCell> UnpackCell(DSGridNode& row, uint32_t column, ByteReader& in) const override {
    auto cell = std::make_unique<DSOLAPGridCell>(&row, column);
    cell->value = in.number<double>();
    return cell;
  }
  size_t GetLevelCount(Axis axis) const override {
    return grid_.GetOlapGrid().GetDefinition().GetCount(axis);
  }
  RDFieldDefinition* GetField(Axis axis, uint16_t level, size_t value) const override {
    // A node holds one value, the name of its member, so only place 0 has a field.
    return value == 0 ? grid_.GetMemberField(axis, level) : nullptr;
  }

 private:
  const DSOLAPGrid& grid_;
};

}  // namespace

ErrorCode packOlapGrid(const DSOLAPGrid& grid, uint16_t key, uint16_t version, std::string& bytes) {
  return packGrid(grid, StoredOlapGrid(grid), key, version, bytes);
}

ErrorCode unpackOlapGrid(std::string_view bytes, uint16_t version, RDOlapGridObject& object,
                         Ref<DSOLAPGrid>& grid) {
  grid = nullptr;
  auto made = makeRef<DSOLAPGrid>(object);
  if (auto e = unpackGrid(bytes, version, StoredOlapGrid(*made), *made)) return e;
  // Handed over only when completely filled; after a failure the caller's grid stays null.
  grid = std::move(made);
  return 0;
}

}  // namespace vr
