// The saved records of an older report, as its converter finds them.
#include "engine/older/converter.h"
#include "engine/older/record_reader.h"
#include "framework/files/compression.h"
#include "report/fields/database_field.h"
#include "report/fields/formula_field.h"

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

}  // namespace vr
