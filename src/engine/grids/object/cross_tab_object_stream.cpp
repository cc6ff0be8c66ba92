/*
 * Carries what a cross-tab adds to a grid through report records and through archives. One table
 * of steps, run over a temporary StoredCrossTab, serves writing and reading, so both keep the same
 * order. Records use the whole table; archives hold the definition's contents first and then only
 * the table's first steps. Reading ends with layOutStored, called from LoadParts for records and
 * from loadContents for archives, once the data it follows has been read.
 */
#include "engine/grids/object/cross_tab_object.h"
#include "framework/objects/record_form.h"

namespace vr {
namespace {

// What a cross-tab adds to the record of a grid. The last four say which lines of the grand totals are drawn:
// reports from before the lines' table have nothing else.
struct StoredCrossTab : CrossTabOptions {
  bool cellsVertical = false, columnLabelsVertical = false, cellsHorizontal = false,
       rowLabelsHorizontal = false;
};
// An element of a per-axis array has no member pointer that field<> could take, so each axis gets
// its own instance of this function.
template <Axis axis>
ErrorCode transferHidden(FieldSink& sink, StoredCrossTab& stored) {
  return TransferValue(sink, stored.hideGrandTotal[axis], As::Short);
}
// The order here is the stored order. The clipboard form is cut after the fourth step, so a step
// inserted before that point would enter it and push secondTotalLabelWidth out.
constexpr Step<StoredCrossTab> kSteps[] = {
    call<transferHidden<Axis::Rows>>(),
    call<transferHidden<Axis::Columns>>(),
    field<&StoredCrossTab::totalLabelWidth>(As::Long, {.group = 1}),
    field<&StoredCrossTab::secondTotalLabelWidth>(As::Long, {.group = 2}),
    field<&StoredCrossTab::cellsVertical>(As::Short, {.group = 3}),
    field<&StoredCrossTab::columnLabelsVertical>(As::Short, {.group = 3}),
    field<&StoredCrossTab::cellsHorizontal>(As::Short, {.group = 3}),
    field<&StoredCrossTab::rowLabelsHorizontal>(As::Short, {.group = 3}),
};
// The clipboard form ends before the lines, which it has already.
constexpr size_t kClipboardSteps = 4;

struct TotalLineSwitch {
  bool StoredCrossTab::*drawn;
  GridLineKind kind;
};
constexpr TotalLineSwitch kTotalLineSwitches[] = {
    {&StoredCrossTab::cellsVertical, GridLineKind::CellsTotalVertical},
    {&StoredCrossTab::columnLabelsVertical, GridLineKind::ColumnLabelsTotalVertical},
    {&StoredCrossTab::cellsHorizontal, GridLineKind::CellsTotalHorizontal},
    {&StoredCrossTab::rowLabelsHorizontal, GridLineKind::RowLabelsTotalHorizontal},
};

}  // namespace

// ---- Records

ErrorCode RDCrossTabObject::SaveFields(QMTSLVStream& stream) {
  if (auto e = RDGridObject::SaveFields(stream)) return e;
  StoredCrossTab stored{GetStyle().crossTab};
  // The style's cross-tab options do not include the four flags; they are taken from its lines at
  // each save.
  for (const TotalLineSwitch& line : kTotalLineSwitches)
    stored.*line.drawn = GetStyle().options.lines.IsLineDrawn(line.kind);
  FieldSink sink(stream, true);
  return TransferFields<StoredCrossTab>(sink, stored, kSteps);
}

ErrorCode RDCrossTabObject::LoadFromStream(QMTSLVStream& stream) {
  if (auto e = RDGridObject::LoadFromStream(stream)) return e;
  StoredCrossTab stored;
  FieldSink sink(stream, false);
  if (auto e = TransferFields<StoredCrossTab>(sink, stored, kSteps)) return e;
  // Only the CrossTabOptions part is kept here. The flags reach the style through the loop below.
  GetStyle().crossTab = stored;
  // A flag can only switch a line on. One that is false leaves the line as it stood before.
  for (const TotalLineSwitch& line : kTotalLineSwitches)
    if (stored.*line.drawn) GetStyle().options.lines.SetDrawLine(line.kind, true);
  return 0;
}

ErrorCode RDCrossTabObject::LoadParts(QMTSLVStream& stream, RDSection* section) {
  if (auto e = RDGridObject::LoadParts(stream, section)) return e;
  if (auto e = loadLists(stream)) return e;
  return layOutStored();
}

// ---- Archives

ErrorCode RDCrossTabObject::StoreToArchive(QMArchive& archive) {
  if (auto e = RDGridObject::StoreToArchive(archive)) return e;
  return storeContents(archive);
}

ErrorCode RDCrossTabObject::LoadFromArchive(QMArchive& archive, const DataObject* data, RDSection* section) {
  if (auto e = RDGridObject::LoadFromArchive(archive, data, section)) return e;
  return loadContents(archive, section);
}

// Starts with the options instead of the base's archive data. LoadLayout must read the two parts
// in this same order.
ErrorCode RDCrossTabObject::StoreLayout(QMArchive& archive) {
  if (auto e = storeOptions(archive)) return e;
  return storeContents(archive);
}

ErrorCode RDCrossTabObject::LoadLayout(QMArchive& archive) {
  // Replaced before anything is read, so that loadContents fills a fresh definition. A reference
  // taken earlier from GetDefinition dangles from here on, even if reading then fails.
  definition_ = std::make_unique<RDCrossTabDefinition>(*this);
  if (auto e = loadOptions(archive)) return e;
  return loadContents(archive, GetSection());
}

ErrorCode RDCrossTabObject::storeContents(QMArchive& archive) {
  if (auto e = GetDefinition().StoreContents(archive)) return e;
  StoredCrossTab stored{GetStyle().crossTab};
  FieldSink sink(archive);
  return TransferFields<StoredCrossTab>(sink, stored, std::span(kSteps).first<kClipboardSteps>());
}

ErrorCode RDCrossTabObject::loadContents(QMArchive& archive, RDSection* section) {
  if (auto e = GetDefinition().LoadContents(archive, section)) return e;
  StoredCrossTab stored;
  FieldSink sink(archive);
  if (auto e = TransferFields<StoredCrossTab>(sink, stored, std::span(kSteps).first<kClipboardSteps>()))
    return e;
  // Reached only when all steps have succeeded, so a failed read leaves these options untouched.
  GetStyle().crossTab = stored;
  if (auto e = UpdateAfterChange()) return e;
  return layOutStored();
}

ErrorCode RDCrossTabObject::SerializeEx(QMArchive& archive) {
  if (auto e = RDGridObject::SerializeEx(archive)) return e;
  if (auto e = joinReport(Numbered::Anew)) return e;
  CountLabels();  // The groups belong to the grid's new number.
  return layOutStored();
}

}  // namespace vr
