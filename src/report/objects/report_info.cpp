/*
 * Gathers what a report uses and writes it as a small tagged stream in the report's storage.
 * Definitions are added one after another: their flags are joined with "or", their tables are
 * appended, and library names are kept once. Nothing clears what has been gathered, so an instance
 * serves one report with its subreports. All adding must be done before WriteStream, which sets up
 * the stream, lets SaveToStream write the records and closes the file.
 */
#include "report/objects/report_info.h"

#include "database/definition/database_definition.h"
#include "formula/host.h"
#include "formula/ufl/libraries.h"
#include "framework/objects/record_form.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/document_streams.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

constexpr uint16_t kVersion = 0x800;
// The values are the tags in the stream, so their order is part of the stored form. FirstFlag is
// 5, and SaveToStream counts up from it to 8.
enum Tag : uint16_t { Start, End, Tables, Table, Libraries, FirstFlag };

// After a failed write the record is left without its end, and the error goes up to the caller,
// which stops as well.
template <class F>
ErrorCode inRecord(FieldSink& sink, uint16_t tag, int lengthSize, F&& write) {
  if (auto e = sink.Begin(tag, kVersion, lengthSize)) return e;
  if (auto e = write()) return e;
  return sink.End();
}

ErrorCode noFields() {
  return 0;
}

}  // namespace

// Does not step into subreport objects: the definition of a subreport has to be passed to
// AddDefinition itself.
ReportContentKinds CollectObjectKinds(const RDReportDefinition& report) {
  ReportContentKinds kinds;
  for (const RDSection* section : report.GetSections()) {
    for (auto& object : section->GetObjects()) {
      kinds.charts |= object->IsChartObject();
      kinds.maps |= object->IsMapObject();
      kinds.multiLineObjects |= object->IsMultiLineCapable();
    }
  }
  return kinds;
}

void ReportInfo::AddDefinition(const RDReportDefinition& definition) {
  AddTables(definition.GetDatabaseDefinition().DescribeTables());
  const ReportContentKinds kinds = CollectObjectKinds(definition);
  hasMultiLineObjects |= kinds.multiLineObjects;
  hasCharts |= kinds.charts;
  hasMaps |= kinds.maps;
}

// If the list cannot be had, nothing is added and the error is returned.
ErrorCode ReportInfo::AddLibrariesOf(FLFormulaInterface& formulas) {
  FLLibrariesInUse libraries;
  if (auto e = formulas.ListLibrariesInUse(libraries)) return e;
  for (std::string& name : libraries.names) AddLibraryName(std::move(name));
  usesNumberToWords |= libraries.usesToWords;
  return 0;
}

// Takes over the tables without looking for duplicates, so adding one definition twice lists its
// tables twice.
void ReportInfo::AddTables(std::vector<std::unique_ptr<QMObject>> tables) {
  std::ranges::move(tables, std::back_inserter(tables_));
}

// Names are compared exactly, so two that differ only in case both stay. The order is that of
// first adding.
void ReportInfo::AddLibraryName(std::string name) {
  if (std::ranges::count(libraryNames_, name) == 0) libraryNames_.push_back(std::move(name));
}

ErrorCode ReportInfo::SaveToStream(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  auto writeTables = [&] {
    return TransferList(sink, tables_, As::Word, [&](auto& table) {
      return inRecord(sink, Table, 4, [&] { return table->SaveTSLV(stream); });
    });
  };
  auto writeLibraries = [&] {
    return TransferList(sink, libraryNames_, As::Word, [&](std::string& name) { return sink.Text(name); });
  };

  if (auto e = inRecord(sink, Start, 0, noFields)) return e;
  // The record of tables is left out when there are none, while that of libraries is written even
  // with a count of 0. A reader must therefore accept tag 4 straight after tag 0.
  if (!tables_.empty())
    if (auto e = inRecord(sink, Tables, 4, writeTables)) return e;
  if (auto e = inRecord(sink, Libraries, 4, writeLibraries)) return e;
  uint16_t tag = FirstFlag;
  // The order of this list gives the tags: usesNumberToWords gets 5, hasMultiLineObjects 6,
  // hasCharts 7 and hasMaps 8. Reordering it would change what a stored flag means.
  for (bool flag : {usesNumberToWords, hasMultiLineObjects, hasCharts, hasMaps})
    if (auto e = inRecord(sink, tag++, 1, [&] { return stream.WriteShort(flag); })) return e;
  return inRecord(sink, End, 0, noFields);
}

ErrorCode ReportInfo::WriteStream(IStorage& storage) {
  QMOleStreamFile file;
  if (auto e = file.CreateStream(storage, "ReportInfo", kCreateStream))
    return QMSetError(error::memoryFull, e);
  QMTSLVStream stream(&file, kVersion);
  // These settings shape how records are written, so they must be made before SaveToStream.
  stream.PrefixStrings = stream.ForceVersion = true;
  stream.AllowShortLengths = false;
  if (auto e = SaveToStream(stream)) return e;
  if (auto e = stream.AttachFile(nullptr)) return e;  // Writes what is still buffered.
  return file.Close();
}

}  // namespace vr
