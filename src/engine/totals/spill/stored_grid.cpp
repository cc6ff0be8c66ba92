/*
 * Turns a grid into bytes and back. GridPacker and GridUnpacker follow the same layout: key,
 * counts, columns, rows with their cells, marks, then third values. A change to one must be
 * matched in the other. On reading, the version decides whether the last two parts are expected.
 * Whatever depends on the kind of grid, its cells and the fields of its levels, is left to a
 * StoredGridKind, for which StoredCrossTab serves cross-tabs. The trees of a grid are built once
 * its nodes are read.
 */
#include "engine/totals/spill/stored_grid.h"

#include <unordered_map>

#include "engine/grids/object/cross_tab_object.h"
#include "engine/totals/cross_tab_info.h"
#include "engine/totals/spill/summary_packing.h"
#include "platform/ole/byte_reader.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_data_value.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

// The first three are single bits. MissingTotal is a unit: the count of missing totals takes the
// bits from 8 upwards.
enum GridMark : uint16_t { Others = 1, Spanning = 2, Hidden = 4, MissingTotal = 8 };

uint16_t marksOf(const DSGridNode& node) {
  // A node with isOthers set and 3 missing totals gives 1 + 3 * 8 = 25.
  return uint16_t((node.isOthers ? Others : 0) | (node.isSpanning ? Spanning : 0) |
                  (node.hidden ? Hidden : 0) | node.missingTotals * MissingTotal);
}

void takeMarks(DSGridNode& node, uint16_t marks) {
  node.isOthers = marks & Others;
  node.isSpanning = marks & Spanning;
  node.hidden = marks & Hidden;
  // The division drops the three flags: 25 / 8 = 3.
  node.missingTotals = marks / MissingTotal;
}

// ---- Writing

class GridPacker {
 public:
  GridPacker(const DSValueGrid& grid, const StoredGridKind& kind, std::string& bytes)
      : grid_(grid),
        kind_(kind),
        fields_(grid.GetGridObject().GetReportDefinition()->GetFieldManager()),
        bytes_(bytes) {}

  ErrorCode pack(uint16_t key, uint16_t version) {
    appendNumber(bytes_, key);
    for (Axis axis : kAxes) appendNumber(bytes_, uint16_t(grid_.GetCount(axis)));
    for (Axis axis : {Axis::Columns, Axis::Rows})
      if (auto e = forEach(axis, [&](const DSGridNode& node) { return packLine(node); })) return e;
    // The marks follow a second time, after those in the lines. For versions that have this part,
    // the reader lets these replace the first ones.
    for (Axis axis : kAxes)
      if (auto e = forEach(axis, [&](const DSGridNode& node) -> ErrorCode {
            appendNumber(bytes_, marksOf(node));
            return 0;
          }))
        return e;
    // The reader expects third values from the same version on, so the two tests must agree.
    if (version < kGridVersion) return 0;
    for (Axis axis : {Axis::Columns, Axis::Rows})
      if (auto e = forEach(axis, [&](const DSGridNode& node) { return packValue(node.values[2]); })) return e;
    return 0;
  }

 private:
  template <class F>
  ErrorCode forEach(Axis axis, F&& pack) const {
    for (uint32_t i = 0; i < grid_.GetCount(axis); ++i)
      if (auto e = pack(grid_.GetNode(axis, i))) return e;
    return 0;
  }

  ErrorCode packLine(const DSGridNode& node) {
    appendNumber(bytes_, node.GetLevel());
    for (size_t i : {0, 1})
      if (auto e = packValue(node.values[i])) return e;
    appendNumber(bytes_, marksOf(node));
    // Cells are stored with their rows. Each has its column number, so a row may leave columns
    // out.
    if (node.GetAxis() == Axis::Columns) return 0;
    appendNumber(bytes_, uint16_t(node.GetCells().size()));
    for (const auto& cell : node.GetCells()) {
      appendNumber(bytes_, uint16_t(cell->GetColumn()));
      if (auto e = kind_.PackCell(*cell, bytes_)) return QMSetError(error::gridCellNotWritten, e);
    }
    return 0;
  }

  ErrorCode packValue(const Ref<DSDataValue>& value) {
    const void* data = nullptr;
    if (auto e = value ? value->GetValuePtr(data) : ErrorCode())
      return QMSetError(error::gridNodeNotWritten, e);
    // A missing value and one without data both become length 0, with no field reference after it.
    const std::string_view bytes =
        data ? bytesOfValue(value->GetField()->GetValueType(), data) : std::string_view();
    // The length is written in 16 bits, so a value of 65535 bytes still fits and one of 65536 is
    // refused.
    if (bytes.size() > UINT16_MAX)
      return QMSetError(error::gridNodeNotWritten, QMSetError(error::notSupported));
    appendNumber(bytes_, uint16_t(bytes.size()));
    if (!bytes.empty()) (bytes_ += bytes) += referenceTo(*value->GetField());
    return 0;
  }

  // Builds the reference to a field once and reuses it for later values: 0, storage kind and
  // index, or just 1 if the manager has no index for the field. The flag is appended in both
  // cases, so an empty string means that the reference is not built yet.
  const std::string& referenceTo(const RDFieldDefinition& field) {
    std::string& reference = references_[&field];
    if (!reference.empty()) return reference;
    const uint16_t index = fields_.GetFieldIndex(&field);
    appendNumber(reference, uint16_t(index == kNoIndex));
    if (index == kNoIndex) return reference;
    appendNumber(reference, field.GetStorageKind());
    appendNumber(reference, index);
    return reference;
  }

  const DSValueGrid& grid_;
  const StoredGridKind& kind_;
  const RDFieldManager& fields_;
  std::string& bytes_;
  std::unordered_map<const RDFieldDefinition*, std::string> references_;
};

// ---- Reading

class GridUnpacker {
 public:
  GridUnpacker(std::string_view bytes, const StoredGridKind& kind, DSValueGrid& grid)
      : in_(bytes), kind_(kind), grid_(grid) {}

  // Fails if the bytes do not fit the design.
  ErrorCode unpack(uint16_t version) {
    const auto key = in_.number<int16_t>();
    PerAxis<uint16_t> counts;
    for (Axis axis : kAxes) counts[axis] = in_.number<uint16_t>();
    // The key is checked but not used here: one above 32767 reads as negative and is refused.
    if (!in_.ok() || key < 0) return QMSetError(error::notSupported);
    // Columns must come first, because the column of each cell is checked against the columns
    // already in the grid.
    for (Axis axis : {Axis::Columns, Axis::Rows})
      for (uint16_t i = 0; i < counts[axis]; ++i) {
        if (!unpackLine(axis)) return QMSetError(error::gridNodeNotRead);
        if (axis == Axis::Rows && !unpackCells(i)) return QMSetError(error::gridCellNotRead);
      }
    if (version >= kGridVersionWithMarks)
      for (Axis axis : kAxes)
        for (uint16_t i = 0; i < counts[axis]; ++i) takeMarks(grid_.GetNode(axis, i), in_.number<uint16_t>());
    if (version >= kGridVersion)
      for (Axis axis : {Axis::Columns, Axis::Rows})
        for (uint16_t i = 0; i < counts[axis]; ++i)
          if (!unpackValue(grid_.GetNode(axis, i), 2)) return QMSetError(error::gridNodeNotRead);
    // The loop over the marks has no check of its own, so bytes that run out there are noticed
    // here.
    return in_.ok() ? 0 : QMSetError(error::gridNodeNotRead);
  }

 private:
  bool unpackLine(Axis axis) {
    const auto level = in_.number<uint16_t>();
    // The level is checked before a node is made with it, because GetField uses it as an index
    // into the groups.
    if (!in_.ok() || level >= kind_.GetLevelCount(axis)) return false;
    DSGridNode& node = grid_.AppendNode(axis, level, {});
    if (!unpackValue(node, 0) || !unpackValue(node, 1)) return false;
    takeMarks(node, in_.number<uint16_t>());
    return in_.ok();
  }

  bool unpackCells(uint16_t row) {
    DSGridNode& node = grid_.GetNode(Axis::Rows, row);
    const auto cellCount = in_.number<uint16_t>();
    for (uint16_t i = 0; i < cellCount; ++i) {
      const auto column = in_.number<uint16_t>();
      if (!in_.ok() || column >= grid_.GetCount(Axis::Columns)) return false;
      std::unique_ptr<DSGridCell> cell = kind_.UnpackCell(node, column, in_);
      if (!cell || !in_.ok()) return false;
      node.SetCell(std::move(cell));
    }
    return in_.ok();
  }

  bool unpackValue(DSGridNode& node, size_t number) {
    const std::string_view value = in_.take(in_.number<uint16_t>());
    if (value.empty()) return in_.ok();
    // A flag of 0 means that a field reference follows. It is stepped over to reach the next item.
    const bool hasField = !in_.number<uint16_t>();
    if (hasField) in_.take(sizeof(FieldKind) + sizeof(uint16_t));
    // The fields are those of the design: a reference may lead to another one by now.
    RDFieldDefinition* field = kind_.GetField(node.GetAxis(), node.GetLevel(), number);
    if (!in_.ok() || !field) return false;
    const FieldType type = field->GetValueType();
    // Text must have its first zero byte at the very end: "ab" takes 3 bytes, with the zero at
    // index 2. Other types must have exactly their fixed size, since Copy is given no length.
    const bool fits =
        IsStringOrMemoType(type) ? value.find('\0') == value.size() - 1 : value.size() == FixedSizeOf(type);
    if (fits) node.values[number] = makeRef<DSCachedDataValue>(field, ValueBytes::Copy(type, value.data()));
    return fits;
  }

  ByteReader in_;
  const StoredGridKind& kind_;
  DSValueGrid& grid_;
};

// ---- Cross-tabs

class StoredCrossTab final : public StoredGridKind {
 public:
  StoredCrossTab(const DSCrossTabTotallerInfo* info, DSTotallerArena& arena) : info_(info), arena_(arena) {}

  ErrorCode PackCell(const DSGridCell& cell, std::string& bytes) const override {
    return packSummariesWithLength(static_cast<const DSCrossTabGridCell&>(cell).summaries, bytes);
  }
  std::unique_ptr<DSGridCell> UnpackCell(DSGridNode& row, uint32_t column, ByteReader& in) const override {
    auto cell = std::make_unique<DSCrossTabGridCell>(&row, column);
    cell->summaries.Init(info_->GetSummaries(), arena_);
    std::string_view rest = in.rest();
    if (unpackSummariesWithLength(rest, cell->summaries, arena_)) return nullptr;
    // Unpacking shortens rest, and the reader moves on by the difference: with 100 bytes left and
    // 60 still in rest, 40 are taken.
    in.take(in.left() - rest.size());
    return cell;
  }
  // One more than the groups, for level 0, which has no group.
  size_t GetLevelCount(Axis axis) const override { return info_->GetGroups(axis).size() + 1; }
  RDFieldDefinition* GetField(Axis axis, uint16_t level, size_t value) const override {
    // Without a field, unpackValue refuses any value that is not empty at level 0.
    if (!level) return nullptr;
    // Level 1 is the first group, at index 0. The value numbers are those of DSGridNode::values.
    const DSGroupSubtotalInfo& group = *info_->GetGroups(axis)[level - 1u];
    return value == 0 ? group.GetGroupField() : value == 1 ? group.GetSecondField() : group.GetNameFormula();
  }

 private:
  const DSCrossTabTotallerInfo* info_;  // only for reading
  DSTotallerArena& arena_;
};

}  // namespace

// Appends to bytes without clearing them, so they may already hold something, and a failure can
// leave part of a grid there.
ErrorCode packGrid(const DSValueGrid& grid, const StoredGridKind& kind, uint16_t key, uint16_t version,
                   std::string& bytes) {
  const ErrorCode failure = GridPacker(grid, kind, bytes).pack(key, version);
  return withCause(error::gridNotWritten, failure);
}

ErrorCode unpackGrid(std::string_view bytes, uint16_t version, const StoredGridKind& kind,
                     DSValueGrid& grid) {
  if (auto e = GridUnpacker(bytes, kind, grid).unpack(version)) return QMSetError(error::gridNotRead, e);
  // Waits until the nodes of both axes have been read.
  grid.BuildTrees();
  return 0;
}

ErrorCode packGrid(const DSCrossTabGrid& grid, uint16_t crossTab, std::string& bytes) {
  // Packing does not touch the info, so null will do.
  return packGrid(grid, StoredCrossTab(nullptr, grid.GetArena()), crossTab, kGridVersion, bytes);
}

ErrorCode unpackGrid(std::string_view bytes, uint16_t version, const DSCrossTabTotallerInfo& info,
                     Ref<DSCrossTabGrid>& grid) {
  grid = nullptr;
  auto& crossTab = static_cast<RDCrossTabObject&>(info.GetCrossTab());
  auto made = makeRef<DSCrossTabGrid>(crossTab, Ref(&info.GetSummaries()),
                                      makeRef<DSTotallerArena>(DSCrossTabGrid::kFirstArenaBlock));
  // The cells put their summaries in the arena of the grid itself. On failure the half-filled grid
  // is dropped with made, and the caller's stays null.
  if (auto e = unpackGrid(bytes, version, StoredCrossTab(&info, made->GetArena()), *made)) return e;
  grid = std::move(made);
  return 0;
}

}  // namespace vr
