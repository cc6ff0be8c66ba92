// Data sources in the archives of older reports, which are only read.
//
//   a data source    0 2 (else there is none), kind 2, then
//   both kinds       1280 or 1281, its parameters, count of children 2, for each: subreport 4, and
//                    its parameters (1280) or its place in the directory 2 (1281)
//   a drill-down     1280, the parameters of its parent
//   any other        1281 or 1282, and its state, among which lie parts of the analysis
//
//   beside it        1282: count 2, names of tables, columns known before reading 2, their length 2
//                    1291: a text of the analysis
#include "engine/analysis/report_analysis.h"
#include "engine/datasources/data_source.h"
#include "engine/datasources/drill_down.h"
#include "report/definition/formula_interface.h"
#include "report/document/report_document.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/source_records.h"

namespace vr {
namespace {

using AnalysisPart = DSReportAnalysis::ArchivePart;

constexpr uint16_t kTablesStream = 1282, kTextStream = 1291;

// Success without parameters counts as notSupported here, so callers may dereference the pointer
// after a success.
ErrorCode readParameters(QMArchive& archive, std::unique_ptr<DSDataSourceParameters>& parameters) {
  if (auto e = DSDataSourceParameters::ReadFromArchive(archive, parameters)) return e;
  return parameters ? ErrorCode() : QMSetError(error::notSupported);
}

// Reads words past the values that nobody needs.
ErrorCode skipWords(FieldSink& sink, int count) {
  for (uint16_t unused = 0; count > 0; --count)
    if (auto e = TransferValue(sink, unused, As::Word)) return e;
  return 0;
}

}  // namespace

// ---- What both kinds have in common

ErrorCode DSDataSourceBase::LoadArchivedLinks(QMArchive& archive) {
  constexpr uint16_t kChildrenByParameters = 1280, kChildrenByPlace = 1281;
  uint16_t version, count;
  std::unique_ptr<DSDataSourceParameters> parameters;
  if (auto e = archive.ReadVersion({kChildrenByParameters, kChildrenByPlace}, &version)) return e;
  if (auto e = readParameters(archive, parameters)) return e;
  SetParameters(*parameters);
  GetParameters().KeepDatabaseValues();
  if (auto e = archive.ReadWord(count)) return e;
  for (; count > 0; --count) {
    uint32_t number;
    uint16_t place = 0;
    if (auto e = archive.ReadDWord(number)) return e;
    // This is read before the subreport is looked up, and also where there is none, so that the
    // next entry starts at the right position.
    if (auto e = version == kChildrenByPlace ? archive.ReadWord(place) : readParameters(archive, parameters))
      return e;
    // A document that is itself a subreport looks up no children; its entries are only read past.
    RDReportDocument* subreport =
        GetDocument()->IsSubreport() ? nullptr : GetDocument()->FindSubreportById(number);
    const DSDataSourceManager* manager = subreport ? subreport->GetDataSourceManager() : nullptr;
    DSDataSourceBase* child = !manager                      ? nullptr
                              : version == kChildrenByPlace ? manager->GetDataSourceAt(place)
                                                            : manager->FindDataSource(*parameters);
    // A child that cannot be found is left out without an error.
    if (child) AddChild(*child);
  }
  return 0;
}

// Success with a null source means that none was stored, so callers have to check both.
ErrorCode readArchivedSource(QMArchive& archive, RDFormattedReport& report, DSDataSourceAnalysis& analysis,
                             std::unique_ptr<DSDataSourceBase>& source) {
  source = nullptr;
  uint16_t absent, kind;
  // A nonzero first word ends the reading with e, which is then success: the words 0 and a kind
  // lead on to a source, while a 1 leaves it null.
  if (auto e = archive.ReadWord(absent); e || absent) return e;
  if (auto e = archive.ReadWord(kind)) return e;
  if (kind != uint16_t(SourceKind::Main) && kind != uint16_t(SourceKind::DrillDown))
    return QMSetError(error::memoryFull);
  if (auto e = createSourceToLoad(SourceKind(kind), report, source)) return e;
  // The analysis must be set before SerializeEx, which reads parts of it from among the state of
  // the source.
  source->SetAnalysis(&analysis);
  source->SetStorage(source->GetDocument()->rootStorage.get());
  const ErrorCode failure = source->SerializeEx(archive);
  // A source that was read only in part is destroyed, so the caller gets a complete one or null.
  if (failure) source = nullptr;
  return failure;
}

// ---- A drill-down

ErrorCode DSDrillDownDataSource::SerializeEx(QMArchive& archive) {
  constexpr uint16_t kArchiveVersion = 1280;
  std::unique_ptr<DSDataSourceParameters> ofParent;
  if (LoadArchivedLinks(archive) || archive.ReadVersion({kArchiveVersion}))
    return QMSetError(error::drillDownNotLoaded);
  if (auto e = readParameters(archive, ofParent)) return QMSetError(error::drillDownNotLoaded, e);
  // The archive has the parent only as parameters, by which the manager looks it up.
  SetAttachedSource(GetDataSourceManager()->FindDataSourceForSubreport(*ofParent));
  // Nothing about the group itself was read, so it has to count as stale.
  groupIsStale_ = true;
  return 0;
}

// ---- A data source with records

// The state comes in pieces, between which the analysis reads its own.
ErrorCode DSDataSource::readArchivedState(QMArchive& archive, SourceState& stored) {
  DSReportAnalysis& analysis = reportAnalysis();
  FieldSink sink(archive);
  // Read only to get past it; it does not go into the stored state.
  uint32_t passed;
  if (auto e = analysis.ReadArchivePart(archive, AnalysisPart::Version)) return e;
  if (auto e = TransferValues(sink, As::Word, stored.otherColumns, stored.memoColumns,
                              stored.whileReadingFormulas))
    return e;
  if (auto e = skipWords(sink, 1)) return e;
  if (auto e = analysis.ReadArchivePart(archive, AnalysisPart::PrintTimeCount)) return e;
  if (auto e = skipWords(sink, 2)) return e;
  if (auto e = TransferValues(sink, As::Word, stored.specialFields, stored.specialLength, stored.recordLength,
                              stored.whileReadingLength))
    return e;
  if (auto e = skipWords(sink, 1)) return e;
  if (auto e = TransferValues(sink, As::Long, passed)) return e;
  if (auto e = skipWords(sink, 1)) return e;
  if (auto e = TransferValues(sink, As::Long, stored.dataDate, stored.dataTime)) return e;
  for (AnalysisPart part :
       {AnalysisPart::Fields, AnalysisPart::Selections, AnalysisPart::SpecialFields, AnalysisPart::Grids})
    if (auto e = analysis.ReadArchivePart(archive, part)) return e;
  // The first three flags decide what readArchive expects next in the archive: saved records,
  // values of variables, and the id of the totals.
  if (auto e = TransferValues(sink, As::Short, stored.holdsRecords, stored.formulasComplete, stored.hasTotals,
                              stored.indexComplete))
    return e;
  if (auto e = TransferValues(sink, As::Word, stored.beforeReadingFormulas)) return e;
  if (auto e = skipWords(sink, 1)) return e;
  if (auto e = TransferValues(sink, As::Word, stored.beforeReadingLength)) return e;
  if (auto e = TransferValues(sink, As::DWord, stored.constants.where.id)) return e;
  return skipWords(sink, 1);
}

// Both side streams may be missing. Without the one of the tables, the count of columns before
// reading and their length keep the values that SourceState starts with.
ErrorCode DSDataSource::readArchivedSides(QMArchive& archive, SourceState& stored) {
  DSReportAnalysis& analysis = reportAnalysis();
  if (QMArchive* side = archive.GetSlipStream(kTextStream))
    if (auto e = analysis.ReadArchivePart(*side, AnalysisPart::Text)) return e;
  if (QMArchive* side = archive.GetSlipStream(kTablesStream)) {
    uint16_t tables;
    if (auto e = side->ReadWord(tables)) return e;
    for (; tables > 0; --tables)
      if (auto e = analysis.ReadArchivePart(*side, AnalysisPart::TableName)) return e;
    if (auto e = side->ReadWord(stored.beforeReadingColumns)) return e;
    if (auto e = side->ReadWord(stored.constantLength)) return e;
  }
  // This comes last because the side streams still deliver parts of the analysis.
  return analysis.FinishArchive(stored, stored.indexComplete);
}

// Reads links, state, records, variables and totals in the order of the archive, then the side
// streams. What was read gathers in a local state, which takeState takes over only after all of it
// has been read.
ErrorCode DSDataSource::readArchive(QMArchive& archive) {
  constexpr uint16_t kWithoutTotalsVersion = 1281, kWithTotalsVersion = 1282;
  SourceState stored;
  uint16_t version;
  if (auto e = LoadArchivedLinks(archive)) return e;
  if (auto e = archive.ReadVersion({kWithoutTotalsVersion, kWithTotalsVersion}, &version)) return e;
  if (auto e = readArchivedState(archive, stored)) return e;
  if (stored.holdsRecords) {
    if (auto e = SRSavedRecords::LoadFromArchive(archive, *this, saved_)) return e;
    // The records are compared with the layout that the state describes before anything else uses
    // them.
    if (auto e = CheckShape(saved_.get(), stored)) return e;
  }
  if (stored.formulasComplete) {
    finalVariables_ = makeRef<FLVariableValueSet>(GetDocument()->GetFormulaInterface());
    if (auto e = finalVariables_->SerializeEx(archive)) return e;
    // The current variables take over the stored final values too, since no formula has run here
    // to set them.
    if (auto e = variables_->Update(finalVariables_.get())) return e;
  }
  if (stored.hasTotals) {
    // Archives of 1281 may have totals as well, but no version word before their id. Reading one
    // there would take half of the id.
    if (version == kWithTotalsVersion)
      if (auto e = archive.ReadWord(stored.totalsVersion)) return e;
    if (auto e = archive.ReadDWord(stored.totals.where.id)) return e;
  }
  if (auto e = readArchivedSides(archive, stored)) return e;
  if (auto e = takeState(stored)) return e;
  // The sort keys come from the analysis, which is complete only after the side streams. Without
  // stored records there may be no set to give them to.
  if (saved_) saved_->SetSortFields(reportAnalysis().GetSortKeys(), /*propagate=*/false);
  finishLoading();
  return 0;
}

// Storing is refused before the archive is touched. A failure of any step in reading is passed on
// as the cause of one common error.
ErrorCode DSDataSource::SerializeEx(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  return withCause(error::sourceDataTransferFailed, guarded([&] { return readArchive(archive); }));
}

}  // namespace vr
