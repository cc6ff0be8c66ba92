#include "output/export/job/export_job.h"

#include "framework/app/message.h"
#include "output/export/grids/grid_cells.h"
#include "output/export/job/output_files.h"
#include "output/export/job/progress_dialog.h"
#include "platform/system/time.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

// The formulas that the details show, and whose values lie with the records.
std::vector<RDFieldDefinition*> formulasOfDetails(const ExportReportInfo& report,
                                                  const ExportLayout& layout) {
  std::vector<RDFieldDefinition*> formulas;
  for (const ExportAreaInfo* area : report.areas)
    for (const ExportSectionInfo* section : area->sections)
      for (const ExportReportObjectInfo* object : section->objects) {
        if (area->kind != ExportAreaKind::Details || !section->format->shown.value) continue;
        RDFieldDefinition* field = layout.Find(object).GetField();
        if (field && field->GetStorageKind() == FieldKind::Formula &&
            field->GetEvaluationLevel() == EvaluationLevel::WhileReading)
          formulas.push_back(field);
      }
  return formulas;
}

}  // namespace

ExportJob::ExportJob(ExportSession& session, ExportHandle handle, RDReportDocument& document,
                     DSDataSourceBase& source)
    : session_(session),
      library_(session.GetFormatLibrary()),
      handle_(handle),
      document_(document),
      measuring_(document),
      source_(&source) {}

// A library whose job was not ended is told so when the whole export ends.
ExportJob::~ExportJob() = default;

// ---- The steps

ErrorCode ExportJob::Run(ExportProgressDialog* dialog) {
  dialog_ = dialog;
  progress_ = std::make_unique<ExportProgressListener>(dialog);
  if (session_.GetFeed() != ExportFeed::Design) {
    source().needsAllValues = true;
    if (dialog_) dialog_->SetStatusText(resourceText(textId::readingRecords));
    if (auto e = readRecords()) return e;
    if (dialog_) dialog_->SetStatusText(resourceText(textId::exportingRecords));
    progress_->ShowTotal(recordCount_);
    if (auto e = openReader()) return QMSetError(error::exportRecordsNotOpened, e);
    progress_->ShowCurrent(0);  // Until now these lines told of the reading.
    progress_->ShowPercent(0);
  }

  QMClearError();  // The current error after a callback is then one of this job.
  if (auto e = startLibrary()) return exportFailure(e);
  if (dialog_) dialog_->BeginBusy();
  second_ = GetTickCount();
  if (auto e = ProcessData()) return e;
  progress_->ShowPercent(100);
  if (dialog_) dialog_->EndBusy();
  const ErrorCode failure = endLibrary();
  return failure ? exportFailure(failure) : failure;
}

ErrorCode ExportJob::readRecords() {
  if (!source().IsReadingComplete())
    if (auto e = source().ReadAllRecords(progress_.get())) return e;
  if (!source_) return QMSetError(error::dataSourceNotCreated);  // a message has closed the report
  if (session_.IsCancelled() || source().IsCancelled()) return QMSetError(error::userCancelled);
  recordCount_ = source().GetSelectedRecordCount();
  return 0;
}

ErrorCode ExportJob::openReader() {
  std::shared_ptr<SharedValueArray> totals;
  if (auto e = source().CreateRunningTotals(totals)) return e;
  reader_ = makeRef<DSRecordReader>(source());
  reader_->SetSharedValues(std::move(totals));
  if (auto e = reader_->Open({}, nullptr, progress_.get())) return e;
  const FLVariableValueSet* variables = shared_ ? shared_.get() : document_.GetVariableValues();
  if (variables)
    if (auto e = reader_->SetVariableValues(variables)) return e;
  if (!reader_->HasNoRecords())
    if (auto e = reader_->MatchSharedValues()) return e;
  sections_ =
      std::make_unique<PushedSections>(session_.GetLayout(), *reader_, [this] { return setPageNumber(); });
  values_ = std::make_unique<ExportRecordValues>(session_.GetLayout(), *reader_, measuring_, sections_.get());
  return 0;
}

ErrorCode ExportJob::startLibrary() {
  targetFolder_ = session_.GetOutput().GetTargetFolder();
  info_ = {.context = this, .referenceContext = measuring_.GetDC(), .targetFolder = targetFolder_.c_str()};
  DescribeCallbacks(info_);
  return checked(library_.StartJob(handle_, &info_));
}

ErrorCode ExportJob::endLibrary() {
  if (session_.IsCancelled() || (source_ && source_->IsCancelled())) return QMSetError(error::userCancelled);
  return checked(library_.EndJob(handle_));
}

// The error that a callback has kept explains the library's failure better than the library's own text.
ErrorCode ExportJob::checked(int32_t answer) {
  const QMErrorInfoPtr cause = std::exchange(callbackFailure_, {});
  if (answer && answer != kExportCancelled && cause) return QMSetErrorWithCause(error::exportFailed, cause);
  return ExportDll::ToStepError(answer, error::exportFailed,
                                answer ? library_.GetErrorText(handle_) : nullptr);
}

// ---- Once a second

bool ExportJob::IsSecondOver() {
  const uint32_t now = GetTickCount();
  if (now - second_ <= 1000) return false;
  second_ = now;
  return true;
}

void ExportJob::ShowProgress(uint32_t record) {
  if (!dialog_) return;
  // Where no record shows, all pages but the first begin behind the last one.
  progress_->ShowCurrent(std::min(record + 1, recordCount_));
  if (recordCount_)
    progress_->OnRecordProgress(record, recordCount_);
  else
    progress_->ShowPercent(100);
}

void ExportJob::ShowCounting(uint32_t page, uint32_t records) {
  if (!dialog_ || !records || !IsSecondOver()) return;
  dialog_->SetStatusText(QMFormatMessage(textId::formattingPage, page).value_or(""));
  ShowProgress(records - 1);
}

void ExportJob::ShowCounted() {
  if (!dialog_) return;
  dialog_->SetStatusText(resourceText(textId::exportingRecords));
  progress_->ShowCurrent(0);
  progress_->ShowPercent(0);
}

// ---- Records

// Evaluates the formulas of the details for all records, before a report file is saved: one that fails would
// fail whoever opens the file.
ErrorCode ExportJob::checkFormulas() {
  const std::vector<RDFieldDefinition*> formulas =
      formulasOfDetails(session_.GetReport(), session_.GetLayout());
  // Groups that a server has formed have no details.
  const RDFormattedReport& read = source().GetFormattedReport();
  if (formulas.empty() || read.GetRange().highestLevel < read.GetNumberOfLevels()) return 0;
  while (!reader_->IsEndOfData() && !(IsSecondOver() && session_.CheckCancel())) {
    Ref<DSDataValue> value;
    for (RDFieldDefinition* formula : formulas)
      if (auto e = reader_->GetValue(*formula, RecordSlot::Current, value)) return exportFailure(e);
    if (auto e = reader_->ReadNextForPage(progress_.get())) return exportFailure(e);
  }
  return 0;
}

ErrorCode ExportJob::ProcessData() {
  if (session_.IsReportFile()) {
    if (auto e = checkFormulas()) return e;
    recordsDone_ = recordCount_;
    return 0;
  }
  if (session_.GetFeed() != ExportFeed::Records) return 0;
  if (reader_->IsEndOfData()) return sendRecord(/*groupCount=*/0, /*isLast=*/true);  // there are no records
  const uint16_t groups = reader_->GetReportDefinition().GetNumberOfGroups();
  for (uint32_t record = 0; !reader_->IsEndOfData(); ++record) {
    const bool isLast = reader_->IsLastRecord();
    const uint16_t endLevel = reader_->EndsGroup() ? reader_->GetEndLevel() : 0;
    const SkipLevel hidden = reader_->GetSkipLevel();
    // Of a group that hides its records, only those count that begin or end one that shows.
    if (!hidden || (reader_->StartsGroup() && *hidden > reader_->GetStartLevel()) ||
        (reader_->EndsGroup() && *hidden > reader_->GetEndLevel()))
      if (auto e = sendRecord(isLast ? groups : endLevel ? uint16_t(groups - endLevel + 1) : 0, isLast))
        return exportFailure(e);
    recordsDone_ = reader_->GetRecordNumber() + 1;
    if (isLast) break;
    if (IsSecondOver()) {
      if (session_.CheckCancel()) break;
      ShowProgress(record + 1);
    }
    if (auto e = reader_->ReadNextForPage(progress_.get())) return exportFailure(e);
  }
  return 0;
}

ErrorCode RecordExportJob::ProcessData() {
  const bool isDeclined = reader_ && reader_->HasNoRecords() && document_.FireNoData();
  return isDeclined ? QMSetError(error::userCancelled) : ExportJob::ProcessData();
}

// `groupCount` says how many groups end with the record. Newer libraries get a description instead.
ErrorCode ExportJob::sendRecord(uint16_t groupCount, bool isLast) {
  if (auto e = setPageNumber()) return e;
  offersGrid_ = groupCount || isLast;
  if (!library_.ProcessRecordEx) return checked(library_.ProcessRecord(handle_, groupCount, isLast));
  ExportRecordInfo info{.recordNumber = 0};
  if (!reader_->IsEndOfData()) describeRecord(info);
  info.isLast = isLast;
  return checked(library_.ProcessRecordEx(handle_, &info));
}

ErrorCode ExportJob::setPageNumber() {
  const uint32_t number = library_.GetPageN(handle_);
  if (pageNumber_ == number) return 0;
  pageNumber_ = number;
  return reader_->SetPageNumber(number);
}

void ExportJob::describeRecord(ExportRecordInfo& info) const {
  const SkipLevel hidden = reader_->GetSkipLevel();
  const int groups = reader_->GetReportDefinition().GetNumberOfGroups();
  const int innermost = hidden ? std::max(*hidden - 1, 0) : groups;  // the innermost level that shows
  // All groups begin with the first record and end with the last one, also in a view of an inner group.
  auto count = [&](int level, bool all) {
    return uint16_t(all ? innermost : std::clamp(innermost - level + 1, 0, innermost));
  };
  info.recordNumber = reader_->GetRecordNumber() + 1;
  info.groupsBegun = reader_->StartsGroup() ? count(reader_->GetStartLevel(), reader_->IsFirstRecord()) : 0;
  info.groupsEnded = reader_->EndsGroup() ? count(reader_->GetEndLevel(), reader_->IsLastRecord()) : 0;
  info.isLast = reader_->IsLastRecord();
}

}  // namespace vr
