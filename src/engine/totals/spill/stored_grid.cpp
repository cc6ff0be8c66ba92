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

enum GridMark : uint16_t { Others = 1, Spanning = 2, Hidden = 4 };

uint16_t marksOf(const DSGridNode& node) {
  return uint16_t((node.isOthers ? Others : 0) | (node.isSpanning ? Spanning : 0) |
                  (node.hidden ? Hidden : 0));
}

void takeMarks(DSGridNode& node, uint16_t marks) {
  node.isOthers = marks & Others;
  node.isSpanning = marks & Spanning;
  node.hidden = marks & Hidden;
}

// ---- Writing

class GridPacker {
 public:
  GridPacker(const DSCrossTabGrid& grid, std::string& bytes)
      : grid_(grid), fields_(grid.GetCrossTab().GetReportDefinition()->GetFieldManager()), bytes_(bytes) {}

  ErrorCode pack(uint16_t crossTab) {
    appendNumber(bytes_, crossTab);
    for (Axis axis : kAxes) appendNumber(bytes_, uint16_t(grid_.GetCount(axis)));
    for (Axis axis : {Axis::Columns, Axis::Rows})
      if (auto e = forEach(axis, [&](const DSGridNode& node) { return packLine(node); })) return e;
    for (Axis axis : kAxes)
      if (auto e = forEach(axis, [&](const DSGridNode& node) -> ErrorCode {
            appendNumber(bytes_, marksOf(node));
            return 0;
          }))
        return e;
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
    if (node.GetAxis() == Axis::Columns) return 0;
    appendNumber(bytes_, uint16_t(node.GetCells().size()));
    for (const auto& cell : node.GetCells()) {
      appendNumber(bytes_, uint16_t(cell->GetColumn()));
      const DSSummaryArray& summaries = static_cast<const DSCrossTabGridCell&>(*cell).summaries;
      if (auto e = packSummariesWithLength(summaries, bytes_))
        return QMSetError(error::gridCellNotWritten, e);
    }
    return 0;
  }

  ErrorCode packValue(const Ref<DSDataValue>& value) {
    const void* data = nullptr;
    if (auto e = value ? value->GetValuePtr(data) : ErrorCode())
      return QMSetError(error::gridNodeNotWritten, e);
    const std::string_view bytes =
        data ? bytesOfValue(value->GetField()->GetValueType(), data) : std::string_view();
    if (bytes.size() > UINT16_MAX)
      return QMSetError(error::gridNodeNotWritten, QMSetError(error::notSupported));
    appendNumber(bytes_, uint16_t(bytes.size()));
    if (!bytes.empty()) (bytes_ += bytes) += referenceTo(*value->GetField());
    return 0;
  }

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

  const DSCrossTabGrid& grid_;
  const RDFieldManager& fields_;
  std::string& bytes_;
  std::unordered_map<const RDFieldDefinition*, std::string> references_;
};

// ---- Reading

class GridUnpacker {
 public:
  GridUnpacker(std::string_view bytes, const DSCrossTabTotallerInfo& info, DSCrossTabGrid& grid)
      : in_(bytes), info_(info), grid_(grid) {}

  // Fails if the bytes do not fit the design.
  ErrorCode unpack(uint16_t version) {
    const auto crossTab = in_.number<int16_t>();
    PerAxis<uint16_t> counts;
    for (Axis axis : kAxes) counts[axis] = in_.number<uint16_t>();
    if (!in_.ok() || crossTab < 0) return QMSetError(error::notSupported);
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
    return in_.ok() ? 0 : QMSetError(error::gridNodeNotRead);
  }

 private:
  bool unpackLine(Axis axis) {
    const auto level = in_.number<uint16_t>();
    if (!in_.ok() || level > info_.GetGroups(axis).size()) return false;
    DSGridNode& node = grid_.AppendNode(axis, level, {});
    if (!unpackValue(node, 0) || !unpackValue(node, 1)) return false;
    takeMarks(node, in_.number<uint16_t>());
    return in_.ok();
  }

  bool unpackCells(uint16_t row) {
    const auto cellCount = in_.number<uint16_t>();
    for (uint16_t i = 0; i < cellCount; ++i) {
      const auto column = in_.number<uint16_t>();
      DSSummaryArray summaries;
      summaries.Init(info_.GetSummaries(), grid_.GetArena());
      std::string_view rest = in_.rest();
      if (!in_.ok() || column >= grid_.GetCount(Axis::Columns) ||
          unpackSummariesWithLength(rest, summaries, grid_.GetArena()))
        return false;
      in_.take(in_.left() - rest.size());
      grid_.AddCell(row, column, summaries);
    }
    return in_.ok();
  }

  // The fields are those of the design: a reference may lead to another one by now.
  RDFieldDefinition* fieldOf(const DSGridNode& node, size_t value) const {
    if (!node.GetLevel()) return nullptr;
    const DSGroupSubtotalInfo& group = *info_.GetGroups(node.GetAxis())[node.GetLevel() - 1u];
    return value == 0 ? group.GetGroupField() : value == 1 ? group.GetSecondField() : group.GetNameFormula();
  }

  bool unpackValue(DSGridNode& node, size_t number) {
    const std::string_view value = in_.take(in_.number<uint16_t>());
    if (value.empty()) return in_.ok();
    const bool hasField = !in_.number<uint16_t>();
    if (hasField) in_.take(sizeof(FieldKind) + sizeof(uint16_t));
    RDFieldDefinition* field = fieldOf(node, number);
    if (!in_.ok() || !field) return false;
    const FieldType type = field->GetValueType();
    const bool fits =
        IsStringOrMemoType(type) ? value.find('\0') == value.size() - 1 : value.size() == FixedSizeOf(type);
    if (fits) node.values[number] = makeRef<DSCachedDataValue>(field, ValueBytes::Copy(type, value.data()));
    return fits;
  }

  ByteReader in_;
  const DSCrossTabTotallerInfo& info_;
  DSCrossTabGrid& grid_;
};

}  // namespace

ErrorCode packGrid(const DSCrossTabGrid& grid, uint16_t crossTab, std::string& bytes) {
  const ErrorCode failure = GridPacker(grid, bytes).pack(crossTab);
  return failure ? QMSetError(error::gridNotWritten, failure) : 0;
}

ErrorCode unpackGrid(std::string_view bytes, uint16_t version, const DSCrossTabTotallerInfo& info,
                     Ref<DSCrossTabGrid>& grid) {
  grid = nullptr;
  auto& crossTab = static_cast<RDCrossTabObject&>(info.GetCrossTab());
  auto made = makeRef<DSCrossTabGrid>(crossTab, Ref(&info.GetSummaries()),
                                      makeRef<DSTotallerArena>(DSCrossTabGrid::kFirstArenaBlock));
  if (auto e = GridUnpacker(bytes, info, *made).unpack(version)) return QMSetError(error::gridNotRead, e);
  made->BuildTrees();
  grid = std::move(made);
  return 0;
}

}  // namespace vr
