// The saved records of an older report, as its converter finds them.
#include "engine/older/converter.h"
#include "engine/older/record_reader.h"
#include "framework/files/compression.h"
#include "framework/options/options_store.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/formula_field.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/parameters.h"

namespace vr {

void RDLegacyReportConverter::createSavedData() {
  savedData_ = std::make_unique<SROldFormatRecordReader>(header_);
}

void RDLegacyReportConverter::addSavedField(RDDatabaseFieldDefinition& field, older::SavedPlace place) {
  if (savedData_) savedData_->AddDatabaseField(field, place.column, place.position);
}

void RDLegacyReportConverter::addSavedFormula(RDFormulaFieldDefinition& formula, FieldType type,
                                              uint16_t length) {
  if (savedData_) savedData_->AddEarlyFormula(formula, type, length);
}

ErrorCode RDLegacyReportConverter::ReadSavedData(QMTLVFile& file, uint64_t totalSize) {
  InputProgress progress(progress_.get(), 0);
  progress.begin(totalSize);
  return savedData_->ReadBlocks(file, &progress);
}

// A report whose saved data cannot be loaded opens without them. The data source is made at once: a report
// that is saved before anybody has seen it keeps its data.
ErrorCode RDLegacyReportConverter::attachSavedData() {
  if (!savedData_ || GetSavedDataOptions().discardSavedDataOnLoad || savedData_->Load(report_)) return 0;
  DSDataSourceManager& sources = *document_.GetDataSourceManager();
  if (auto e = sources.AttachLegacySavedData(std::move(savedData_))) return e;
  if (document_.IsSubreport()) return 0;  // The subreport's links will tell for which values it has its data.

  Ref<DSReportParameters> parameters;
  // false: the user is not asked for values.
  if (auto e = DSReportParameters::Create(document_, parameters, false)) return e;
  DSDataSourceParameters& own = *parameters->Find(document_);
  own.SetDefaultValues();
  document_.KeepParameterSet(parameters);
  DSDataSourceBase* source;
  if (auto e = sources.GetDataSource(own, source)) return e;
  // What fails now fails again when the report is shown, and is told then.
  static_cast<void>(sources.PrepareDataSources(source, {}));
  return 0;
}

}  // namespace vr
