// How the values of a grid come from its cube.
#include <algorithm>

#include "framework/base/decimal.h"
#include "olap/cubes/alias_order.h"
#include "olap/cubes/component_error.h"
#include "olap/cubes/query.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/values/olap_value_grid.h"
#include "platform/com/bstr.h"
#include "report/fields/field_data_value.h"
#include "report/text/value_source.h"

namespace vr {
namespace {

struct ShownMember {
  ComPtr<IOlapMember> member;
  Ref<DSDataValue> name;  // what the grid shows of it
  uint16_t level;         // its row or column of the design
  std::string uniqueName;
  int32_t placeByAlias = 0;
  uint16_t missingTotals = 0;
};
using ShownDimension = std::vector<ShownMember>;

// A row or column of the innermost dimension.
struct Leaf {
  uint32_t index;
  std::vector<IOlapMember*> members;  // one of each dimension on its side
};

// Counts for each member the levels right above it that show no member of its own branch
// (DSGridNode::missingTotals). The walk begins at the end, because members stand before those above them.
void findMissingTotals(ShownDimension& members, uint16_t outermostLevel) {
  std::vector<const ShownMember*> above;
  for (auto member = members.rbegin(); member != members.rend(); ++member) {
    while (!above.empty() && !member->uniqueName.starts_with(above.back()->uniqueName + "\\\\"))
      above.pop_back();
    const int nextLevel = above.empty() ? outermostLevel - 1 : above.back()->level;
    member->missingTotals = uint16_t(member->level - nextLevel - 1);
    above.push_back(&*member);
  }
}

class OlapGridReader {
 public:
  OlapGridReader(DSRecordReader& reader, DSOLAPGrid& grid)
      : reader_(reader),
        grid_(grid),
        definition_(grid.GetOlapGrid().GetDefinition()),
        cube_(*definition_.GetCubeInfo()) {}

  ErrorCode Read() {
    if (auto e = checkDimensions()) return e;
    PerAxis<RDOlapSelectionList> selections;
    for (Axis axis : kAxes)
      for (size_t i = 0; i < definition_.GetDimensionCount(axis); ++i)
        selections[axis].emplace_back(definition_.GetDimension(axis, i));
    CurrentRecordValues values(reader_);
    // The cells come before the members: only by reading them does the cube know which members have facts.
    if (auto e = query_.Execute(cube_, selections, definition_.GetSlices(), values,
                                [this] { return reader_.CheckCancel(); }))
      return e;
    if (const auto& values = query_.GetCellValues())
      if (const HRESULT h = values->NewCellSpec(cell_.out()); failed(h))
        return setComponentError(error::cellSpecNotRead, h);

    PerAxis<std::vector<ShownDimension>> shown;
    for (Axis axis : kAxes)
      for (size_t i = 0; i < selections[axis].size(); ++i)
        if (auto e = collectMembers(axis, i, *selections[axis][i], shown[axis].emplace_back())) return e;
    for (Axis axis : kAxes)
      if (countLines(shown[axis]) > DSOLAPGrid::kMostLines) return QMSetError(error::notSupported);

    std::vector<Leaf> columns;
    if (auto e = appendNodes(Axis::Columns, shown.columns, [&](Leaf column) -> ErrorCode {
          columns.push_back(std::move(column));
          return 0;
        }))
      return e;
    if (auto e =
            appendNodes(Axis::Rows, shown.rows, [&](const Leaf& row) { return readCells(row, columns); }))
      return e;
    grid_.BuildTrees();
    return 0;
  }

 private:
  // A cube may have got a dimension of which the grid knows nothing. Where the grid has as many as the cube,
  // an unknown one means that another is gone, and the query fails with that.
  ErrorCode checkDimensions() {
    std::vector<std::string> inCube;
    std::vector<std::string> inGrid;
    if (auto e = cube_.GetDimensionNames(inCube)) return e;
    for (Axis axis : kAxes)
      for (size_t i = 0; i < definition_.GetDimensionCount(axis); ++i)
        inGrid.push_back(definition_.GetDimension(axis, i)->dimension);
    for (const auto& slice : definition_.GetSlices()) inGrid.push_back(slice->GetDimensionName());
    if (inGrid.size() >= inCube.size()) return 0;
    const auto missing = std::ranges::find_if(
        inCube, [&](const std::string& name) { return std::ranges::find(inGrid, name) == inGrid.end(); });
    return missing == inCube.end() ? ErrorCode() : QMSetError(error::dimensionMissing, 0, *missing);
  }

  // A level that the cube has lost would leave a grid without members.
  static ErrorCode checkLevels(IOlapDimension& dimension, const RDOlapGridGroup& last) {
    int16_t count = 0;
    const HRESULT h = dimension.GetGenerationCount(&count);
    if (failed(h)) return setComponentError(error::fieldObjectsFailed, h);
    const RDOlapGenerationFieldDefinition& shown = *last.GetCondition().GetField();
    return shown.GetGeneration() > count ? QMSetError(error::dimensionNotFound, 0, shown.GetName())
                                         : ErrorCode();
  }

  // Members of generations that the grid does not show are left out: the cube may have got more of them.
  ErrorCode collectMembers(Axis axis, size_t place, const RDOlapDimensionSelection& selection,
                           ShownDimension& shown) {
    const size_t first = definition_.GetDimensionFirst(axis, place);
    const size_t levels = definition_.GetDimensionSize(axis, place);
    const RDOlapGridGroup& top = *definition_.GetAt(axis, first);
    RDOlapDimensionFieldDefinition* field = top.GetDimensionField();
    if (!field) return QMSetError(error::notSupported);
    ComPtr<IOlapDimension> dimension;
    ComPtr<IOlapMemberFilter> filter;
    ComPtr<IOlapMemberEnumerator> members;
    if (auto e = cube_.FindDimension(selection.dimension, dimension)) return e;
    if (auto e = checkLevels(*dimension, *definition_.GetAt(axis, first + levels - 1))) return e;
    if (auto e = selection.GetMembers(*dimension, filter)) return e;
    HRESULT h = dimension->EnumerateMembers(filter.get(), members.out());
    for (ComPtr<IOlapMember> member; succeeded(h); member = nullptr) {
      h = members->Next(1, member.out());
      if (succeeded(h) && !member) {
        std::ranges::stable_sort(shown, {}, &ShownMember::placeByAlias);
        findMissingTotals(shown, uint16_t(first));
        return 0;
      }
      int16_t generation = 0;
      if (succeeded(h)) h = member->GetGeneration(&generation);
      const int below = generation - top.GetCondition().GetField()->GetGeneration();
      if (failed(h) || below < 0 || size_t(below) >= levels) continue;
      Bstr uniqueName;
      std::string name;
      h = member->GetUniqueName(uniqueName.out());
      if (failed(h)) break;
      std::string path = uniqueName.text();
      if (auto e = field->GetMemberDisplayName(path, definition_.GetUseAliases(), name)) return e;
      const auto level = uint16_t(first + size_t(below));
      const int32_t place = definition_.GetUseAliases() ? PlaceByAlias(member) : 0;
      shown.push_back(
          {std::move(member),
           makeRef<DSCachedDataValue>(grid_.GetMemberField(axis, level), ValueBytes::OfText(name)), level,
           std::move(path), place});
    }
    return setComponentError(error::fieldObjectsFailed, h);
  }

  // Each member stands behind all combinations of the dimensions within.
  static size_t countLines(const std::vector<ShownDimension>& dimensions) {
    size_t lines = 0;
    for (auto dimension = dimensions.rbegin(); dimension != dimensions.rend(); ++dimension)
      lines = std::min(dimension->size() * (lines + 1), DSOLAPGrid::kMostLines + 1);
    return lines;
  }

  template <class F>
  ErrorCode appendNodes(Axis axis, const std::vector<ShownDimension>& dimensions, F&& onLeaf) {
    std::vector<IOlapMember*> members(dimensions.size());
    return dimensions.empty() ? 0 : appendNodesFrom(axis, dimensions, 0, members, onLeaf);
  }
  template <class F>
  ErrorCode appendNodesFrom(Axis axis, const std::vector<ShownDimension>& dimensions, size_t depth,
                            std::vector<IOlapMember*>& members, F& onLeaf) {
    const bool spanning = depth + 1 < dimensions.size();
    for (const ShownMember& shown : dimensions[depth]) {
      members[depth] = shown.member.get();
      if (spanning)
        if (auto e = appendNodesFrom(axis, dimensions, depth + 1, members, onLeaf)) return e;
      DSGridNode& node = grid_.AppendNode(axis, shown.level, {shown.name}, spanning);
      node.missingTotals = shown.missingTotals;
      if (!spanning)
        if (auto e = onLeaf(Leaf{node.GetIndex(), members})) return e;
    }
    return 0;
  }

  ErrorCode readCells(const Leaf& row, const std::vector<Leaf>& columns) {
    if (reader_.CheckCancel()) return QMSetError(error::userCancelled);
    if (!cell_) return 0;
    if (auto e = choose(row.members)) return e;
    DSGridNode& node = grid_.GetNode(Axis::Rows, row.index);
    for (const Leaf& column : columns) {
      if (auto e = choose(column.members)) return e;
      double value = 0;
      const HRESULT h = cell_->GetValue(&value);
      if (h == kOlapNoValue || h == kOlapNoCell) continue;
      if (failed(h)) return setComponentError(error::cellValueNotRead, h);
      auto cell = std::make_unique<DSOLAPGridCell>(&node, column.index);
      cell->value = toHundredths(value);
      node.SetCell(std::move(cell));
    }
    return 0;
  }

  // Chooses members: each takes the place of the previous member of its dimension.
  ErrorCode choose(const std::vector<IOlapMember*>& members) {
    for (IOlapMember* member : members)
      if (const HRESULT h = cell_->AddMember(member); failed(h))
        return setComponentError(error::cellSpecNotAdded, h);
    return 0;
  }

  DSRecordReader& reader_;
  DSOLAPGrid& grid_;
  const RDOlapGridDefinition& definition_;
  RDOlapCubeInfo& cube_;
  OLAPQuery query_;
  ComPtr<IOlapCellSpec> cell_;
};

}  // namespace

ErrorCode ReadOlapGrid(DSRecordReader& reader, RDOlapGridObject& object, Ref<DSOLAPGrid>& grid) {
  grid = nullptr;
  auto made = makeRef<DSOLAPGrid>(object);
  const ErrorCode failure = object.GetDefinition().GetCubeInfo()
                                ? guarded([&] { return OlapGridReader(reader, *made).Read(); })
                                : QMSetError(error::notSupported);
  if (failure) return QMSetError(error::cellValuesNotRead, failure);
  grid = std::move(made);
  return 0;
}

}  // namespace vr
