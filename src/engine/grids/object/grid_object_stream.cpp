/*
 * Moves a grid's settings, number and counts between the live object and its stored forms, with
 * StoredGrid as the common stop on the way. Tables of steps give each form its own order of
 * fields, and the same table serves reading and writing where both exist. Loading from records
 * goes by stages: LoadFromStream keeps the counts that loadLists needs later, and LoadParts reads
 * the table of lines in between. Every way of loading also enters the grid in its report through
 * joinReport. Stored lengths are checked in layOutStored before Layout adds them up.
 */
#include "engine/grids/object/grid_object.h"
#include "framework/objects/record_form.h"
#include "report/bands/design_limits.h"
#include "report/bands/placed_objects.h"
#include "report/definition/report_definition.h"
#include "report/definition/stored_design.h"
#include "report/objects/object_format.h"
#include "report/objects/object_records.h"
#include "report/text/text_object.h"

namespace vr {

// What the grid's stored forms hold besides the report object. They differ in order.
struct StoredGrid : GridOptions {
  bool showGrid = true;
  // columnLabels is the height of the band above the cells, bands_.cy, and rowLabels the width of
  // the band beside them, bands_.cx.
  int32_t columnLabels = 0, rowLabels = 0;  // lengths of the labels' bands
  Point placed;
  uint8_t number = 0;
  uint16_t columns = 0, rows = 0, cells = 0;
};

namespace {

constexpr uint16_t kGridTag = 184, kNumberStream = 1290;
constexpr uint16_t kFirstOfOlapParts = 208,
                   kFirstOfCrossTabParts = 206;  // The lines' table stands before it.

// A field step names a whole member, so one side of a PerAxis needs a function of its own.
// emptyRows, for example, transfers stored.suppressEmpty[Axis::Rows] as a short.
template <PerAxis<bool> GridOptions::*Member, Axis axis>
ErrorCode transferSwitch(FieldSink& sink, StoredGrid& stored) {
  return TransferValue(sink, (stored.*Member)[axis], As::Short);
}
constexpr auto emptyRows = transferSwitch<&GridOptions::suppressEmpty, Axis::Rows>;
constexpr auto emptyColumns = transferSwitch<&GridOptions::suppressEmpty, Axis::Columns>;
constexpr auto totalsOnTop = transferSwitch<&GridOptions::totalsFirst, Axis::Rows>;
constexpr auto totalsOnLeft = transferSwitch<&GridOptions::totalsFirst, Axis::Columns>;

// The order and widths are the form itself: a step moved or widened shifts all that follows it.
// Here the empty columns come before the empty rows, and the place is a compact long.
constexpr Step<StoredGrid> kRecordSteps[] = {
    field<&StoredGrid::showGridLines>(As::Short),
    field<&StoredGrid::showGrid>(As::Short),
    field<&StoredGrid::gridOption>(As::Long),
    field<&StoredGrid::columnLabels>(As::Long),
    field<&StoredGrid::rowLabels>(As::Long),
    field<&StoredGrid::placed>(As::CompactLong),
    field<&StoredGrid::number>(As::Byte),
    field<&StoredGrid::keepColumnsTogether>(As::Short),
    field<&StoredGrid::repeatRowLabels>(As::Short),
    call<emptyColumns>(),
    call<emptyRows>(),
    field<&StoredGrid::columns>(As::Word),
    field<&StoredGrid::rows>(As::Word),
    field<&StoredGrid::cells>(As::Word),
    call<totalsOnTop>({.group = 1}),
    call<totalsOnLeft>({.group = 1}),
    field<&StoredGrid::indentRowLabels>(As::Short, {.group = 1}),
    field<&StoredGrid::rowLabelIndent>(As::Long, {.group = 2}),
};
// Unlike the record, this form puts empty rows before empty columns and writes the place as a full
// long. It has neither number nor counts, since a grid loaded from it is numbered anew.
constexpr Step<StoredGrid> kClipboardSteps[] = {
    field<&StoredGrid::showGridLines>(As::Short),
    field<&StoredGrid::showGrid>(As::Short),
    field<&StoredGrid::gridOption>(As::Long),
    field<&StoredGrid::columnLabels>(As::Long),
    field<&StoredGrid::rowLabels>(As::Long),
    field<&StoredGrid::placed>(As::Long),
    field<&StoredGrid::keepColumnsTogether>(As::Short),
    field<&StoredGrid::repeatRowLabels>(As::Short),
    call<emptyRows>(),
    call<emptyColumns>(),
    call<totalsOnTop>(),
    call<totalsOnLeft>(),
    field<&StoredGrid::indentRowLabels>(As::Short),
    field<&StoredGrid::rowLabelIndent>(As::Long),
};
// OLAP grids have the two switches in the opposite order to cross-tabs. Both are shorts, so the
// wrong table would raise no error and just exchange their values.
constexpr Step<StoredGrid> kOlderSwitchesSteps[] = {
    field<&StoredGrid::showGrid>(As::Short),
    field<&StoredGrid::showGridLines>(As::Short),
};
constexpr Step<StoredGrid> kOlderCrossTabSwitchesSteps[] = {
    field<&StoredGrid::showGridLines>(As::Short),
    field<&StoredGrid::showGrid>(As::Short),
};
constexpr Step<StoredGrid> kOlderSteps[] = {
    field<&StoredGrid::gridOption>(As::Long),
    field<&StoredGrid::columnLabels>(As::Long),
    field<&StoredGrid::rowLabels>(As::Long),
    field<&StoredGrid::placed>(As::Long),
};

}  // namespace

// Gathers the settings from the style, the definition and the grid itself. The values are matched
// to StoredGrid by position, the GridOptions base first, so a member added or moved there must be
// added or moved here too.
StoredGrid RDGridObject::stored() const {
  // Brings placed_ up to date if the grid has moved since its rows and columns were last
  // positioned.
  followPosition();
  return {GetStyle().options,
          GetStyle().showGrid,
          bands_.cy,
          bands_.cx,
          placed_,
          number_,
          uint16_t(definition_->GetCount(Axis::Columns)),
          uint16_t(definition_->GetCount(Axis::Rows)),
          uint16_t(definition_->GetCellCount())};
}

// Takes over only settings, bands and place. The number and the counts are left to the caller,
// because not every form has them.
void RDGridObject::adopt(const StoredGrid& stored) {
  // This copies the whole GridOptions part, lines included. Whatever the form did not hold goes
  // back to its default, so lines must be read into the stored fields before this, or into the
  // style after it.
  GetStyle().options = stored;
  GetStyle().showGrid = stored.showGrid;
  bands_ = {stored.rowLabels, stored.columnLabels};
  placed_ = stored.placed;
}

// ---- Records

ErrorCode RDGridObject::SaveFields(QMTSLVStream& stream) {
  const std::string& name = GetName();  // It may have none yet, and the report object's record has it too.
  StoredGrid fields = stored();
  FieldSink sink(stream, true);
  if (auto e = stream.BeginRecord(kGridTag, kRecordVersion, 2)) return e;
  if (auto e = RDReportObject::SaveFields(stream)) return e;
  if (auto e = TransferFields<StoredGrid>(sink, fields, kRecordSteps)) return e;
  if (auto e = stream.WriteStringOrNull(&name)) return e;
  return stream.EndRecord();
}

// Reads in the order in which SaveFields writes, but leaves the name at the end of the record
// unread.
ErrorCode RDGridObject::LoadFromStream(QMTSLVStream& stream) {
  StoredGrid fields;
  FieldSink sink(stream, false);
  if (auto e = enterRecord(stream, kGridTag)) return e;
  if (auto e = RDReportObject::LoadFromStream(stream)) return e;
  if (auto e = TransferFields<StoredGrid>(sink, fields, kRecordSteps)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  adopt(fields);
  number_ = fields.number;
  // Kept for loadLists, which runs later and has no other source for how many rows, columns and
  // cells to read.
  announced_ = {{fields.rows, fields.columns}, fields.cells};
  return definition_->PrepareToLoad({fields.rows, fields.columns}, fields.cells);
}

ErrorCode RDGridObject::SaveParts(QMTSLVStream& stream) {
  if (auto e = RDReportObject::SaveParts(stream)) return e;
  if (auto e = GetStyle().options.lines.SaveTSLV(stream)) return e;
  // Columns go before rows, and the cells follow both; this order belongs to the stored form.
  for (Axis axis : {Axis::Columns, Axis::Rows})
    for (size_t i = 0; i < definition_->GetCount(axis); ++i)
      if (auto e = definition_->GetAt(axis, i)->SaveTSLV(stream)) return e;
  for (size_t i = 0; i < definition_->GetCellCount(); ++i)
    if (auto e = definition_->GetCellAt(i)->SaveTSLV(stream)) return e;
  return 0;
}

ErrorCode RDGridObject::LoadParts(QMTSLVStream& stream, RDSection* section) {
  if (auto e = RDReportObject::LoadParts(stream, section)) return e;
  // Whatever was stored, a loaded grid does not keep together, and a formula for that attribute is
  // dropped as well.
  designFormat().edit().keepTogether = false;
  designFormat().SetFormula(ObjectAttribute::KeepTogether, nullptr);
  // The table of lines may be absent. The tag of the part that would follow it, 206 for cross-tabs
  // and 208 for OLAP grids, tells the search where to stop, and recordNotFound then counts as
  // success.
  const uint16_t stopTag = IsCrossTabObject() ? kFirstOfCrossTabParts : kFirstOfOlapParts;
  const ErrorCode e = GetStyle().options.lines.LoadTSLV(stream, stopTag);
  return e == error::recordNotFound ? 0 : e;
}

// Needs the counts from LoadFromStream. The grid joins its report under the number it was stored
// with, after its lists are read and before the definition finishes.
ErrorCode RDGridObject::loadLists(QMTSLVStream& stream) {
  if (auto e = definition_->LoadLists(stream, announced_.groups, announced_.cells)) return e;
  if (auto e = joinReport(Numbered::AsStored)) return e;
  return definition_->FinishLoading();
}

// Other programs read these records too. `Always` and the last byte mean nothing, but belong to the form.
ErrorCode RDGridObject::WriteBounds(QMTSLVStream& stream) {
  enum Flag : uint8_t { ShowsGrid = 1, ShowsGridLines = 2, Always = 4, IsOlapGrid = 8 };
  return writeBoundsRecord(stream, [&]() -> ErrorCode {
    const RDGridStyle& style = GetStyle();
    // An OLAP grid that shows both grid and lines gives 4 + 1 + 2 + 8 = 15; a cross-tab that shows
    // neither gives 4.
    const int flags = Always | (style.showGrid ? ShowsGrid : 0) |
                      (style.options.showGridLines ? ShowsGridLines : 0) |
                      (IsOlapGridObject() ? IsOlapGrid : 0);
    if (auto e = stream.WriteByte(uint8_t(flags))) return e;
    if (auto e = stream.WriteLong(style.options.gridOption)) return e;
    for (Axis axis : kAxes)
      if (auto e = stream.WriteCompactWord(uint16_t(definition_->GetGroupCount(axis)))) return e;
    return stream.WriteByte(0);
  });
}

// ---- Archives

ErrorCode RDGridObject::StoreToArchive(QMArchive& archive) {
  if (auto e = RDReportObject::StoreToArchive(archive)) return e;
  return storeOptions(archive);
}

ErrorCode RDGridObject::LoadFromArchive(QMArchive& archive, const DataObject* data, RDSection* section) {
  if (auto e = RDReportObject::LoadFromArchive(archive, data, section)) return e;
  if (auto e = joinReport(Numbered::Anew)) return e;
  GetName();  // It makes a name: the stored one may be taken.
  return loadOptions(archive);
}

ErrorCode RDGridObject::storeOptions(QMArchive& archive) const {
  // A copy, because the transfer also serves reading and wants fields that it may change.
  StoredGrid fields = stored();
  FieldSink sink(archive);
  if (auto e = TransferFields<StoredGrid>(sink, fields, kClipboardSteps)) return e;
  return GetStyle().options.lines.StoreToArchive(archive);
}

ErrorCode RDGridObject::loadOptions(QMArchive& archive) {
  StoredGrid fields;
  FieldSink sink(archive);
  if (auto e = TransferFields<StoredGrid>(sink, fields, kClipboardSteps)) return e;
  // The lines must come before adopt, which would otherwise replace them in the style with the
  // defaults.
  if (auto e = fields.lines.LoadFromArchive(archive)) return e;
  adopt(fields);
  return 0;
}

// Only reads: the older form has its own order, and no indentation, totals or empty-row switches,
// so these take their defaults.
ErrorCode RDGridObject::SerializeEx(QMArchive& archive) {
  StoredGrid fields;
  FieldSink sink(archive);
  if (auto e = RDReportObject::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  // The number lies in a stream of its own. If the archive lacks that stream, the grid gets a new
  // number.
  QMArchive* numbers = archive.GetSlipStream(kNumberStream);
  if (numbers)
    if (auto e = numbers->ReadByte(number_)) return e;
  if (auto e = joinReport(numbers ? Numbered::AsStored : Numbered::Anew)) return e;
  if (auto e = IsCrossTabObject() ? TransferFields<StoredGrid>(sink, fields, kOlderCrossTabSwitchesSteps)
                                  : TransferFields<StoredGrid>(sink, fields, kOlderSwitchesSteps))
    return e;
  if (auto e = TransferFields<StoredGrid>(sink, fields, kOlderSteps)) return e;
  adopt(fields);
  return definition_->SerializeLists(archive);
}

// Layout adds up the lengths of a row, of a column and of the headings, and these sums to each other and to
// the grid's place. So each may reach only a quarter of the greatest number.
ErrorCode RDGridObject::layOutStored() {
  // One failure settles the result, but the count runs on to the end. The sums have 64 bits, so
  // they can go past the limit without overflowing.
  bool fits = true;
  int64_t headings = 0;
  const auto count = [&](int64_t& sum, Size lengths) {
    // Widened to 64 bits first, so that even the least 32-bit number has an absolute value. Width
    // and height go into the same sum, which is therefore at least as great as the sum along
    // either axis.
    for (int64_t length : {lengths.cx, lengths.cy}) {
      fits &= std::abs(length) <= kLongestDesignLength;
      sum += std::abs(length);
    }
    fits &= sum <= INT32_MAX / 4;
  };
  const auto countObject = [&](int64_t& sum, const RDReportObject* object) {
    if (!object) return;
    fits &= !checkStoredObject(*object);
    count(sum, object->GetSize());
  };
  count(headings, {GetStyle().options.rowLabelIndent, GetStyle().GetTotalLabelWidth()});
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition_->GetCount(axis); ++i) {
      RDGridGroup& group = *definition_->GetAt(axis, i);
      group.header = {};  // Layout finds them anew.
      countObject(headings, group.GetLabel());
      countObject(headings, group.GetTotal());
      // Starts again for each row or column, while the headings of both axes share one sum.
      int64_t cells = 0;
      for (size_t k = 0; k < group.GetCellCount(); ++k) {
        const RDGridCell& cell = *group.GetCellAt(k);
        count(cells, cell.margins);
        for (size_t n = 0; n < cell.GetObjectCount(); ++n) {
          countObject(cells, cell.GetObjectAt(n));
          count(cells, cell.GetObjectSpacing());
        }
      }
    }
  if (!fits) return QMSetError(error::notSupported);
  // Layout returns early if there are no rows or no columns; the bands are then zero instead of
  // the stored lengths.
  bands_ = {};
  Layout();
  // This lays out again only if some group has a largest cell, so the call before it is needed for
  // grids without one.
  UnifyCellSizes();
  return 0;
}

// ---- In its report

ErrorCode RDGridObject::joinReport(Numbered numbered) {
  RDReportDefinition* report = GetReportDefinition();
  if (!report) return 0;
  if (numbered == Numbered::Anew) {
    leaveReport();  // The grid's present number is free again.
    const std::vector<RDReportObject*>& others =
        IsCrossTabObject() ? report->GetCrossTabs() : report->GetOlapGrids();
    // Cross-tabs and OLAP grids are counted apart, each against the same limit. If this fails, the
    // grid has already left its report and stays unlisted.
    const std::optional<uint8_t> number = NewGridIdentifier(*report, *this, uint32_t(others.size()));
    if (!number || others.size() >= kMostInReport) return QMSetError(error::memoryFull);
    number_ = *number;
  }
  // Remembered so that leaveReport takes the grid out of the report that lists it, without asking
  // for the present one.
  listedIn_ = report;
  report->RegisterGridObject(*this);
  return 0;
}

// May be called at any time: a grid that is not listed returns at once, which joinReport relies on
// for a grid that is new.
void RDGridObject::leaveReport() {
  if (!listedIn_) return;
  listedIn_->RemoveCrossTab(*this);
  listedIn_->RemoveOlapGrid(*this);
  listedIn_ = nullptr;
}

}  // namespace vr
