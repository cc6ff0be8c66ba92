// What is known before any record is read: the columns of tables with a single record, the special fields,
// and the formulas that rest on nothing else. layout_numbers.h has the two records.
#include "database/definition/database_definition.h"
#include "engine/analysis/items/special_fields.h"
#include "engine/analysis/report_analysis.h"
#include "engine/datasources/data_source.h"
#include "engine/datasources/record_taking.h"
#include "formula/variables/value_set.h"
#include "report/definition/formatted_report.h"
#include "report/definition/formula_interface.h"
#include "report/document/report_document.h"
#include "report/fields/field_data_value.h"
#include "report/fields/field_manager.h"
#include "report/fields/special_fields.h"
#include "report/saved/stream_descriptor.h"

namespace vr {
namespace {

constexpr size_t kSpecialBits = 2;  // bytes

}  // namespace

// ---- Columns

// The presence bits of the special fields stand between those of the columns and the values.
void DSDataSource::takeConstants(std::span<const std::byte> columns) {
  const size_t bits = std::min<size_t>((layout_.beforeReadingColumns + 7u) / 8, columns.size());
  RecordBytes record(layout_.constantLength + kSpecialBits);
  std::ranges::copy(columns.first(bits), record.begin());
  std::ranges::copy(columns.subspan(bits), record.begin() + ptrdiff_t(bits + kSpecialBits));
  beforeReading_->record = std::move(record);
  beforeReading_->ClearValues();
}

// ---- Special fields

ErrorCode DSDataSource::RefreshSpecialFields() {
  RDReportDocument& document = *GetDocument();
  if (document.GetPrintDate() == kNoDate || document.GetPrintTime() == kNoTime) document.UsePrintDate();
  if (!GetAnalysis()) return 0;
  beforeReading_->formulas.resize(layout_.beforeReadingLength);

  // Behind the last one in use, the record ends: a subreport has one for each of its instances, and all
  // special fields together take 6 KB.
  struct Used {
    RDFieldDefinition* field;
    ValueDescription at;
    const StoredSpecialField* special;
  };
  std::vector<Used> used;
  size_t length = layout_.constantLength + kSpecialBits;
  RDReportDefinition& report = GetFormattedReport().GetDefinition();
  for (const StoredSpecialField& special : kStoredSpecialFields) {
    RDFieldDefinition* field = report.GetFieldManager().FindSpecialVarField(special.type);
    ValueDescription at;
    if (!field || !field->IsUsed()) continue;
    if (auto e = reportAnalysis().DescribeValue(*field, at)) return QMSetError(error::specialFieldsFailed, e);
    const FieldPlace& place = at.place;
    length = std::max(length, place.offset + std::max<size_t>(FixedSizeOf(place.type), place.length));
    used.push_back({field, at, &special});
  }
  beforeReading_->record.resize(length);
  for (const Used& one : used)
    beforeReading_->SetFieldText(*one.field, one.at, one.special->value(document, this).data());
  // Formulas may have the old print date in their code, or in their result.
  if (auto e = report.CompileSelectionFormulas()) return e;
  return storeBeforeReadingValues(/*alsoThoseWithState=*/false);
}

std::string DSDataSource::GetDataDateTimeText() const {
  std::string text;
  if (dataDateTime_.day != kNoDate) FormatSavedDataTime(dataDateTime_.day, dataDateTime_.seconds, text);
  return text;
}

// ---- Formulas

ErrorCode DSDataSource::storeBeforeReadingValues(bool alsoThoseWithState) {
  for (const auto& formula : RecordTaking::FormulasOf(reportAnalysis(), EvaluationLevel::BeforeReading))
    if (alsoThoseWithState || formula.field->IsEmpty())
      if (auto e = formula.StoreInto(*beforeReading_, *reader_))
        return QMSetError(error::beforeReadingFormulasFailed, e);
  return 0;
}

// For records that keep what their formulas have counted in variables.
ErrorCode DSDataSource::evaluateBeforeReadingAlone() {
  const Ref<FLVariableValueSet> counted = FLVariableValueSet::Create(*variables_, FLValueSetKind::All);
  if (auto e = SetVariableValues(nullptr)) return e;
  const ErrorCode failure = storeBeforeReadingValues(/*alsoThoseWithState=*/true);
  const QMErrorInfoPtr cause = failure ? QMMakeCurrentError(failure) : QMErrorInfoPtr();
  if (auto e = SetVariableValues(counted.get())) return e;
  return failure ? QMSetCurrentError(cause) : ErrorCode();
}

// Tells the libraries of user functions that a job begins. Saved records need it too: pages go on with the
// states that these libraries keep.
ErrorCode DSDataSource::startJob() {
  DBDatabaseDefinition& database = GetFormattedReport().GetDefinition().GetDatabaseDefinition();
  cubes_.reset();
  if (database.CountCubes())
    cubes_.emplace(static_cast<DSDataSourceBase*>(this), database.GetOpenedDatabase());
  if (jobStarted_ || !FLUserFunctionLibraries::AreLoaded()) return 0;
  FLUserFunctionLibraries& libraries = GetDocument()->GetFormulaInterface()->GetUserFunctionLibraries();
  // The libraries know a job by its address alone, which must be that of the base class everywhere.
  if (auto e = libraries.StartJob(static_cast<DSDataSourceBase*>(this))) return e;
  jobStarted_ = true;
  return 0;
}

// All formulas are about to be evaluated anew.
ErrorCode DSDataSource::resetFormulas() {
  if (auto e = SetVariableValues(nullptr)) return e;
  if (auto e = RefreshSpecialFields()) return e;
  if (auto e = storeBeforeReadingValues(/*alsoThoseWithState=*/true)) return e;
  // Where records are handed out while they are read, their formulas set no variables.
  return reader_->EvaluateVariables(finalVariables_, FLValueSetKind::All);
}

// ---- For all record objects

ErrorCode DSDataSource::findConstant(RDFieldDefinition& field, const ValueDescription& at,
                                     Ref<DSDataValue>& value) {
  const FieldPlace& place = at.place;
  if (at.origin == ValueDescription::Origin::Memo) {
    if (at.memoIndex < beforeReading_->memos.size())
      value = makeRef<DSCachedDataValue>(&field, beforeReading_->memos[at.memoIndex].GetBlock().data());
    return 0;
  }
  const RecordBytes& bytes = place.inFormulaRecord ? beforeReading_->formulas : beforeReading_->record;
  if (!place.fits(bytes.size())) return 0;
  const void* found = place.isPresent(bytes.data()) ? &bytes[place.offset]
                      : ConvertsNullToDefault()     ? defaultValueOf(place.type)
                                                    : nullptr;
  if (found) value = makeRef<DSCachedDataValue>(&field, found);
  return 0;
}

}  // namespace vr
