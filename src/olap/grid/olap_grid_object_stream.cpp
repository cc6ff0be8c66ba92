// The stored forms of an OLAP grid: records, as olap_grid_object.h lists them, the clipboard's, and that of
// older reports.
#include "framework/objects/archived_class.h"
#include "olap/cubes/cube_info.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_cell.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/grid/section_heading.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

// Archives make their objects without arguments, but a group has to know its axis. These two
// structs supply it and add nothing else.
struct ArchivedOlapRow : RDOlapGridGroup {
  ArchivedOlapRow() : RDOlapGridGroup(Axis::Rows) {}
};
struct ArchivedOlapColumn : RDOlapGridGroup {
  ArchivedOlapColumn() : RDOlapGridGroup(Axis::Columns) {}
};

// The strings are the names by which archives know the classes, so the two structs above go under
// those of a row and a column.
constexpr ArchivedClass kOlapGridClasses[] = {
    archived<RDOlapGridObject>("RDOlapGridObject"),
    archived<ArchivedOlapRow>("RDOlapGridRow"),
    archived<ArchivedOlapColumn>("RDOlapGridColumn"),
    archived<RDOlapGridCell>("RDOlapGridCell"),
    archived<RDOlapGridGroupCondition>("RDOlapGridGroupCondition"),
};

}  // namespace

void registerOlapGridClasses() {
  registerArchivedClasses(kOlapGridClasses);
  registerHeadingClasses();
}

// ---- Records

ErrorCode RDOlapGridObject::Stored::Transfer(FieldSink sink) {
  // The same code stores and reads, so both keep the same order. Nothing in it names the values,
  // and one that is moved or added shifts what follows it.
  if (auto e = TransferValue(sink, useAliases, As::Short)) return e;
  if (auto e = TransferValue(sink, slices, As::Word)) return e;
  if (auto e = TransferValue(sink, cube, As::Word)) return e;
  // Columns come before rows here as well as in SaveParts and LoadParts.
  for (Axis axis : {Axis::Columns, Axis::Rows})
    if (auto e = TransferValue(sink, selections[axis], As::Word)) return e;
  for (Axis axis : {Axis::Columns, Axis::Rows})
    if (auto e = TransferList(sink, places[axis], As::Word,
                              [&](uint16_t& place) { return TransferValue(sink, place, As::Word); }))
      return e;
  // The size stands last, so reading can stop before it without losing the place of another value.
  return sink.IsStoring() ? TransferValue(sink, body, As::CompactLong) : 0;
}

ErrorCode RDOlapGridObject::SaveFields(QMTSLVStream& stream) {
  if (auto e = RDGridObject::SaveFields(stream)) return e;
  const RDOlapGridDefinition& definition = GetDefinition();
  const auto& cubes = GetReportDefinition()->GetCubeManager().GetCubeInfos();
  // The record names the cube by its position among those of the report, the third one as 2. That
  // list must therefore have the same order when the grid is read.
  const auto cube = std::ranges::find(cubes, definition.GetCubeInfo(), &Ref<RDOlapCubeInfo>::get);
  if (cube == cubes.end()) return QMSetError(error::notSupported);  // Nobody could read the grid.
  Stored fields{.useAliases = definition.GetUseAliases(),
                .slices = uint16_t(definition.GetSlices().size()),
                .cube = uint16_t(cube - cubes.begin()),
                .body = body_};
  for (Axis axis : kAxes) {
    RDOlapSelectionList selections;
    // There is one place for each group, but one selection for those that share it: two
    // generations of one dimension and one of another give three places and two selections.
    definition.ListSelections(axis, selections, fields.places[axis]);
    fields.selections[axis] = uint16_t(selections.size());
  }
  return fields.Transfer(FieldSink(stream, true));
}

ErrorCode RDOlapGridObject::LoadFromStream(QMTSLVStream& stream) {
  if (auto e = RDGridObject::LoadFromStream(stream)) return e;
  GetStyle().options.lines.withoutGrandTotal = true;  // It is not stored.
  // The counts stand in the grid's record, but what they count follows after it, so they wait in
  // announcedParts_ for LoadParts.
  return announcedParts_.Transfer(FieldSink(stream, false));
}

ErrorCode RDOlapGridObject::SaveParts(QMTSLVStream& stream) {
  // The lists are made a second time here and must come out in the same order as in SaveFields, or
  // the stored places would point to other selections. LoadParts reads in the order that is
  // written here.
  for (Axis axis : {Axis::Columns, Axis::Rows}) {
    RDOlapSelectionList selections;
    std::vector<uint16_t> places;
    GetDefinition().ListSelections(axis, selections, places);
    for (const Ref<RDOlapDimensionSelection>& selection : selections)
      if (auto e = selection->SaveTSLV(stream)) return e;
  }
  if (auto e = RDGridObject::SaveParts(stream)) return e;
  for (const auto& slice : GetDefinition().GetSlices())
    if (auto e = slice->SaveTSLV(stream)) return e;
  return heading_->SaveTSLV(stream);
}

ErrorCode RDOlapGridObject::LoadParts(QMTSLVStream& stream, RDSection* section) {
  // Taking the values out also clears them, so nothing is left for a later reading even if this
  // one fails halfway.
  const Stored fields = std::exchange(announcedParts_, {});
  const auto& cubes = section->GetReportDefinition()->GetCubeManager().GetCubeInfos();
  // The position comes from the stream and is used as an index below. The report's cubes have to
  // be there before its grids are read.
  if (fields.cube >= cubes.size()) return QMSetError(error::unsupportedVersion);

  // The selections come first in the stream, before the rows and columns that need them. They wait
  // here until the base class has read its parts, and TakeSelections then hands them out by their
  // places.
  PerAxis<RDOlapSelectionList> selections;
  for (Axis axis : {Axis::Columns, Axis::Rows})
    for (uint16_t i = 0; i < fields.selections[axis]; ++i)
      if (auto e = selections[axis].emplace_back(makeRef<RDOlapDimensionSelection>())->LoadTSLV(stream))
        return e;
  if (auto e = RDGridObject::LoadParts(stream, section)) return e;
  GetDefinition().BindCube(*cubes[fields.cube]);
  GetDefinition().SetUseAliases(fields.useAliases);
  if (auto e = loadLists(stream)) return e;
  for (Axis axis : kAxes)
    if (auto e = GetDefinition().TakeSelections(axis, selections[axis], fields.places[axis])) return e;
  if (auto e = GetDefinition().LoadSlices(stream, fields.slices)) return e;
  if (auto e = loadHeading(stream)) return e;
  return layOutStored();
}

// Grids of older reports have none.
ErrorCode RDOlapGridObject::loadHeading(QMTSLVStream& stream) {
  auto heading = std::make_unique<RDOlapGridSectionHeadingObject>();
  const ErrorCode e = heading->LoadFromRecord(stream, *this);
  if (e && e != error::recordNotFound) return e;
  // The object that failed to find its record is thrown away for one that is linked to the grid.
  // Placed nowhere, it takes no room, and the grid has a heading in either case.
  if (e) heading = std::make_unique<RDOlapGridSectionHeadingObject>(*this, OLAPItemEntry::None);
  SetHeading(std::move(heading));
  return 0;
}

// ---- Archives

ErrorCode RDOlapGridObject::StoreToArchive(QMArchive& archive) {
  if (auto e = RDGridObject::StoreToArchive(archive)) return e;
  return storeContents(archive);
}

ErrorCode RDOlapGridObject::LoadFromArchive(QMArchive& archive, const DataObject* data, RDSection* section) {
  if (auto e = RDGridObject::LoadFromArchive(archive, data, section)) return e;
  return loadContents(archive, *section);
}

ErrorCode RDOlapGridObject::StoreLayout(QMArchive& archive) {
  if (auto e = storeOptions(archive)) return e;
  return storeContents(archive);
}

ErrorCode RDOlapGridObject::LoadLayout(QMArchive& archive) {
  // Reading fills a fresh definition, while the former one lives on until the end of the method
  // for the comparison below.
  const std::unique_ptr<RDGridObjectDefinition> before =
      std::exchange(definition_, std::make_unique<RDOlapGridDefinition>(*this));
  if (auto e = loadOptions(archive)) return e;
  if (auto e = loadContents(archive, *GetSection())) return e;
  // Values that were fetched for the former layout can stay if the new one needs the same, so
  // dependents are told to drop them only otherwise.
  if (!GetDefinition().NeedsSameValues(static_cast<const RDOlapGridDefinition&>(*before)))
    NotifyDependents(HintValuesOutdated);
  // This goes out in either case, since slices or the use of aliases may have changed even where
  // the values serve on.
  NotifyDependents(HintSlicesChanged);
  return 0;
}

// Archives and stored layouts share this part. The definition comes before the heading, and
// loadContents relies on that order.
ErrorCode RDOlapGridObject::storeContents(QMArchive& archive) {
  if (auto e = GetDefinition().StoreToArchive(archive)) return e;
  return heading_->StoreToArchive(archive);
}

ErrorCode RDOlapGridObject::loadContents(QMArchive& archive, RDSection& section) {
  std::unique_ptr<RDOlapGridSectionHeadingObject> heading;
  GetStyle().options.lines.withoutGrandTotal = true;
  if (auto e = GetDefinition().LoadFromArchive(archive, section)) return e;
  if (auto e = CreateArchived(archive, heading)) return e;
  // The heading is handed to the grid before it reads its contents, so the grid already has it
  // while they are read.
  SetHeading(std::move(heading));
  if (auto e = heading_->LoadFromArchive(archive, *this)) return e;
  if (auto e = UpdateAfterChange()) return e;
  return layOutStored();
}

ErrorCode RDOlapGridObject::SerializeEx(QMArchive& archive) {
  if (auto e = RDGridObject::SerializeEx(archive)) return e;
  GetStyle().options.lines.withoutGrandTotal = true;
  // Each condition has read a copy of its selection, and here the groups of a dimension get one in
  // common again. Without this step a change to one of them would not reach its neighbours.
  if (auto e = GetDefinition().ShareSelections()) return e;
  if (auto e = GetDefinition().SerializeEx(archive)) return e;
  // This form brings no heading, so the grid gets one that takes no room.
  SetHeading(std::make_unique<RDOlapGridSectionHeadingObject>(*this, OLAPItemEntry::None));
  return layOutStored();
}

}  // namespace vr
