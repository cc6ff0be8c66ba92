// The stored forms of what an OLAP grid shows. The clipboard's, with all counts as words:
//
//   the cube   for rows, then columns: the dimensions' selections   for rows, then columns: their own forms
//   the cells   the slices   whether members are shown by their aliases
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/objects/object_records.h"

namespace vr {

// ---- Records

void RDOlapGridDefinition::ListSelections(Axis axis, RDOlapSelectionList& selections,
                                          std::vector<uint16_t>& places) const {
  for (size_t i = 0; i < GetCount(axis); ++i) {
    RDOlapDimensionSelection* selection = GetAt(axis, i)->GetSelection();
    if (selections.empty() || selections.back().get() != selection) selections.emplace_back(selection);
    places.push_back(uint16_t(selections.size() - 1));
  }
}

ErrorCode RDOlapGridDefinition::TakeSelections(Axis axis, const RDOlapSelectionList& selections,
                                               const std::vector<uint16_t>& places) {
  if (places.size() != GetCount(axis)) return QMSetError(error::unsupportedVersion);
  for (size_t i = 0; i < places.size(); ++i) {
    if (places[i] >= selections.size()) return QMSetError(error::unsupportedVersion);
    GetAt(axis, i)->GetCondition().SetSelection(selections[places[i]]);
  }
  return 0;
}

ErrorCode RDOlapGridDefinition::LoadSlices(QMTSLVStream& stream, uint16_t count) {
  return guarded([&]() -> ErrorCode {
    for (; count > 0; --count)
      if (auto e = RDOlapGridQualifyDimCondition::Create(stream, slices_.emplace_back())) return e;
    return 0;
  });
}

// ---- The clipboard

ErrorCode RDOlapGridDefinition::StoreToArchive(QMArchive& archive) {
  const auto storeAll = [&](size_t count, auto store) -> ErrorCode {
    if (auto e = archive.WriteWord(uint16_t(count))) return e;
    for (size_t i = 0; i < count; ++i)
      if (auto e = store(i)) return e;
    return 0;
  };
  FieldSink sink(archive);
  if (!cube_) return QMSetError(error::notSupported);
  if (auto e = cube_->TransferTexts(sink)) return e;
  for (Axis axis : kAxes)
    if (auto e = storeAll(GetDimensionCount(axis),
                          [&](size_t i) { return GetDimension(axis, i)->TransferArchive(archive); }))
      return e;
  for (Axis axis : kAxes)
    if (auto e = storeAll(GetCount(axis), [&](size_t i) { return GetAt(axis, i)->StoreToArchive(archive); }))
      return e;
  if (auto e = storeAll(GetCellCount(), [&](size_t i) { return GetCellAt(i)->StoreToArchive(archive); }))
    return e;
  if (auto e = storeAll(slices_.size(), [&](size_t i) { return slices_[i]->StoreToArchive(archive); }))
    return e;
  return archive.WriteBool(useAliases_);
}

// The dimensions make the rows, the columns and their cells, which then take the stored looks.
ErrorCode RDOlapGridDefinition::LoadFromArchive(QMArchive& archive, RDSection& section) {
  const auto loadAll = [&](size_t present, auto load) -> ErrorCode {
    uint16_t count = 0;
    if (auto e = archive.ReadWord(count)) return e;
    if (count != present) return QMSetError(error::notSupported);
    for (size_t i = 0; i < present; ++i)
      if (auto e = load(i)) return e;
    return 0;
  };
  RDReportDefinition& report = *section.GetReportDefinition();
  FieldSink sink(archive);
  OlapCube* cube = nullptr;
  PerAxis<RDOlapSelectionList> selections;
  if (auto e = report.GetCubeManager().CopyCubeInfo(archive, cube)) return e;
  cube_ = Ref(static_cast<RDOlapCubeInfo*>(cube));
  size_t cells = 1;
  for (Axis axis : kAxes) {
    if (auto e =
            TransferList(sink, selections[axis], As::Word, [&](Ref<RDOlapDimensionSelection>& selection) {
              selection = makeRef<RDOlapDimensionSelection>();
              return selection->TransferArchive(archive);
            }))
      return e;
    if (!selections[axis].empty()) cells *= selections[axis].back()->GetGenerationCount();
  }
  if (cells > sink.BytesLeft()) return QMSetError(error::notSupported);  // Each is stored below.
  if (auto e = SetRowsAndColumns(selections, {})) return e;

  for (Axis axis : kAxes)
    if (auto e = loadAll(GetCount(axis),
                         [&](size_t i) { return GetAt(axis, i)->LoadFromArchive(archive, &section); }))
      return e;
  if (auto e =
          loadAll(GetCellCount(), [&](size_t i) { return GetCellAt(i)->LoadFromArchive(archive, &section); }))
    return e;
  if (auto e = TransferList(sink, slices_, As::Word, [&](auto& slice) {
        slice = std::make_unique<RDOlapGridQualifyDimCondition>();
        return slice->LoadFromArchive(archive, report.GetFieldManager());
      }))
    return e;
  return TransferValue(sink, useAliases_, As::Short);
}

// ---- Older reports
//
//   the lists   version   the cube   the slices   whether members are shown by their aliases

ErrorCode RDOlapGridDefinition::SerializeEx(QMArchive& archive) {
  RDOlapCubeInfo* cube = nullptr;
  QMOwnerArray<RDOlapGridQualifyDimCondition> slices;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = archive.ReadBorrowedObject(cube)) return e;
  if (!cube || !fields()) return QMSetError(error::unsupportedVersion);
  BindCube(*cube);
  if (auto e = SerializeObjects(archive, slices)) return e;
  while (!slices.IsEmpty())
    if (!slices_.emplace_back(slices.RemoveAt(0))) return QMSetError(error::unsupportedVersion);
  FieldSink sink(archive);
  return TransferValue(sink, useAliases_, As::Short);
}

// Rows and columns of another kind would have no selection. Those of a dimension share one from now on.
ErrorCode RDOlapGridDefinition::ShareSelections() {
  for (Axis axis : kAxes)
    for (size_t i = 0; i < GetCount(axis); ++i) {
      auto* group = dynamic_cast<RDOlapGridGroup*>(RDGridObjectDefinition::GetAt(axis, i));
      if (!group || !group->GetSelection()) return QMSetError(error::unsupportedVersion);
      RDOlapDimensionSelection* before = i ? GetAt(axis, i - 1)->GetSelection() : nullptr;
      if (before && before->Equals(*group->GetSelection())) group->GetCondition().SetSelection(Ref(before));
    }
  return 0;
}

}  // namespace vr
