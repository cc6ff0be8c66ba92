#include "output/print/print_export_job.h"

#include "formula/error.h"
#include "framework/base/variant.h"
#include "framework/objects/automation_error.h"
#include "framework/print/printer.h"
#include "output/print/print_progress_dialog.h"
#include "output/print/print_question.h"
#include "output/print/printer_output_target.h"
#include "platform/com/error_info.h"
#include "platform/window/application.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/document/report_tree.h"
#include "report/document/report_use.h"
#include "report/fields/failed_formula.h"
#include "report/fields/formula_field.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/parameter_values.h"
#include "text_ids.h"

namespace vr {
namespace {

bool flagOr(const VARIANT& argument, bool usual) {
  return IsVariantBool(argument) ? VariantToBool(argument) : usual;
}

int32_t numberOr(const VARIANT& argument, int32_t usual) {
  return IsVariantInteger(argument) ? VariantToLong(argument) : usual;
}

// Null for a document that has no report yet. There is nothing to print then, which is no failure.
const Printer* printerOf(RDReportDocument& document) {
  const RDReportDefinition* report = document.GetMainReport().GetReportDefinition();
  return report ? report->GetPrinter() : nullptr;
}

bool readRange(PrintJobSettings& settings, int32_t copies, int32_t firstPage, int32_t lastPage) {
  const bool toTheEnd = lastPage == -1 || lastPage == PrintJobSettings::kShownAsTheEnd;
  if (firstPage < 1 || (lastPage < 1 && !toTheEnd) || copies < 1 || copies > INT16_MAX) return false;
  settings.copies = uint16_t(copies);
  settings.firstPage = uint32_t(firstPage);
  settings.lastPage = toTheEnd ? PrintJobSettings::kToTheEnd : uint32_t(lastPage);
  return true;
}

// "@Share". The formulas that a program gives to an alert have no names; people know that of the alert.
std::string nameOf(const RDFormulaFieldDefinition& formula) {
  const RDReportDefinition* report = formula.GetName().empty() ? formula.GetReportDefinition() : nullptr;
  for (size_t i = 0; report && i < report->GetReportAlertCount(); ++i) {
    const RDReportAlert& alert = *report->GetReportAlert(i);
    if (alert.GetConditionFormula() == &formula || alert.GetMessageFormula() == &formula)
      return alert.GetName();
  }
  return formula.GetFormulaName();
}

// "@Share", or "@Share, {Orders.Gone}" where the formula names a field that is not known.
std::string placeOf(const RDFormulaFieldDefinition& formula, const QMErrorInfoPtr& failure) {
  const FLFormulaErrorInfo* record = FLFormulaErrorInfo::FindInChain(failure);
  if (!record || record->code() != error::unknownFieldName) return nameOf(formula);
  const std::string& text = formula.GetFormulaText();
  // The field's name stands in braces, and the position is that of the first one.
  const size_t start = std::min<size_t>(record->position(), text.size());
  return nameOf(formula) + ", " + text.substr(start, text.find('}', start) + 1 - start);
}

// After a cancel the values are again what they were before.
ErrorCode askForValues(DSReportParameters& parameters) {
  const auto before = makeRef<DSReportParameters>(parameters);
  const ErrorCode failure = parameters.Fill(true);
  if (!QMIsUserCancelled(failure)) return failure;
  forEachReport(*parameters.GetReport(), [&](RDReportDocument& report) { parameters.Remove(report); });
  for (auto& entry : before->GetEntries()) parameters.AddCopy(*entry);
  return failure;
}

// "@Share: Division by zero.": a report may have many formulas.
HRESULT raiseRunFailure(RDReportDocument& main, ErrorCode failure, const GUID& iid) {
  const RDFormulaFieldDefinition* formula = nullptr;
  const QMErrorInfoPtr chain = QMMakeCurrentError(failure);
  forEachReport(main, [&](RDReportDocument& report) {
    if (!formula) formula = FindFailedFormula(*report.GetReportDefinition(), chain);
  });
  const HRESULT status = ErrorCodeToHResult(iid, failure);
  if (!formula) return status;
  ErrorInfo told = takeErrorInfo();
  if (!told.description.empty()) told.description.insert(0, placeOf(*formula, chain) + ": ");
  return raiseError(status, told);
}

}  // namespace

PrintExportJob::PrintExportJob(RDReportDocument& document) : document_(document) {
  SetImageOptions(vrDIBImageType);
}
PrintExportJob::~PrintExportJob() = default;

// ---- Runs

HRESULT PrintExportJob::PrintOut(const VARIANT& promptUser, const VARIANT& numberOfCopy,
                                 const VARIANT& collated, const VARIANT& startPageN, const VARIANT& stopPageN,
                                 const GUID& iid) {
  if (isBusy()) return E_ACCESSDENIED;
  if (!IsVariantBool(promptUser, true) || !IsVariantInteger(numberOfCopy, true) ||
      !IsVariantBool(collated, true) || !IsVariantInteger(startPageN, true) ||
      !IsVariantInteger(stopPageN, true))
    return DISP_E_TYPEMISMATCH;
  PrintJobSettings settings;
  if (!readRange(settings, numberOr(numberOfCopy, 1), numberOr(startPageN, 1), numberOr(stopPageN, -1)))
    return E_INVALIDARG;
  settings.collate = flagOr(collated, true);

  const Printer* printer = printerOf(document_);
  if (!printer) return S_OK;
  if (flagOr(promptUser, true) && !AskHowToPrint(GetDialogParent(), *printer, document_, settings)) {
    // Without a display nobody was asked, and so nobody has cancelled.
    SetState(hasDisplay() ? vrPrintingCancelled : vrPrintingFailed);
    return hasDisplay() ? S_OK : RaiseAutomationErrorFromString(iid, textId::nobodyToAsk);
  }

  return runPrinting(nullptr, settings, iid);
}

HRESULT PrintExportJob::Output(const ViewContext& view, const GUID& iid) {
  if (isBusy()) return E_ACCESSDENIED;
  const ReportUse use(document_, ReportUse::Kind::Reading);
  const Printer* printer = printerOf(document_);
  if (!printer) return S_OK;
  PrintJobSettings settings;
  if (!AskHowToPrint(GetDialogParent(), *printer, document_, settings)) {
    SetState(vrPrintingCancelled);
    return S_OK;
  }
  return runPrinting(&view, settings, iid);
}

HRESULT PrintExportJob::runPrinting(const ViewContext* view, const PrintJobSettings& settings,
                                    const GUID& iid) {
  SetState(vrPrintingInProgress);
  return finishRun(runWithShownRecords([&] { return print(view, settings); }), iid);
}

HRESULT PrintExportJob::finishRun(ErrorCode failure, const GUID& iid) {
  const bool stopped = failure ? QMIsUserCancelled(failure) : output_ && output_->IsCancelled();
  const bool isRefused = failure && QMMakeCurrentError(failure)->HasCode(error::sqlServerError);
  const HRESULT status = failure ? raiseRunFailure(document_.GetMainReport(), failure, iid) : S_OK;
  // Without an output, the run has failed before it had any records. Those that are there are the former
  // ones.
  if (output_) settleRecords();
  SetOutput(nullptr);
  // The server may have refused because a half-read report keeps others waiting for a table.
  if (isRefused)
    forEachManager(document_.GetMainReport(), std::mem_fn(&DSDataSourceManager::ResetAllSources));
  SetState(stopped ? vrPrintingCancelled : failure ? vrPrintingFailed : vrPrintingCompleted);
  return status;
}

// The job is also busy while a subreport is printed on its own: a run of the whole report would throw away
// the subreport's pages.
bool PrintExportJob::isBusy() const {
  return state_ == vrPrintingInProgress || document_.IsPrintFormatting() ||
         ReportUse::RefusesReading(document_);
}

// Whether the records have the present date of printing because they were refreshed.
bool PrintExportJob::hasRefreshedDate() const {
  return refreshed_.day != kNoDate && refreshed_ == document_.GetPrintDateTime();
}

void PrintExportJob::beginOutput() {
  document_.RenewPrintDateForOutput(hasRefreshedDate() || document_.GetMainReport().HasBegunFormatting());
}

ErrorCode PrintExportJob::print(const ViewContext* view, const PrintJobSettings& settings) {
  beginOutput();
  Ref<DSReportParameters> parameters;
  DataSourceUse source;
  if (auto e = ResolveDataSource(view, parameters, source)) return e;
  const bool mayAsk = promptAgain_ && parameterPrompting;
  if (auto e = stopPromptingIfCancelled(parameters->Fill(mayAsk))) return e;

  auto target = std::make_unique<PrinterOutputTarget>(*source->GetDocument(), *source, *parameters);
  PrinterOutputTarget& printer = *target;
  printer.Cancel(false);  // An earlier run may have left the data source cancelled.
  printer.promptForParameters = mayAsk;
  if (displayProgress)
    printer.SetProgressListener(progressListener ? progressListener
                                                 : showPrintProgress(GetDialogParent(), printer));
  SetOutput(std::move(target));
  return printer.PrintPages(settings);
}

void PrintExportJob::CancelPrinting() {
  if (output_)
    output_->Cancel(true);
  else if (source_)
    source_->SetCancelled(true, CancelScope::WithChildren);
}

// ---- The steps of a run

void PrintExportJob::SetState(VRPrintingProgress state) {
  state_ = state;
  if (state == vrPrintingInProgress)
    document_.BeginPrintFormatting();
  else
    document_.EndPrintFormatting();
}

void PrintExportJob::SetOutput(std::unique_ptr<OutputTarget> output) {
  counts();                                            // Notes the numbers of the output that goes.
  if (output_) source_.Set(output_->GetDataSource());  // preparing may have brought another one
  output_ = std::move(output);
}

const PrintExportJob::Counts& PrintExportJob::counts() {
  const bool isPreparing = !output_ && state_ == vrPrintingInProgress;  // All records may be read then.
  const DSDataSourceBase* source = output_ ? output_->GetDataSource() : isPreparing ? source_.get() : nullptr;
  if (source)
    counts_ = {source->GetRecordCount(), source->GetSelectedRecordCount(),
               output_ ? output_->GetRecordsPrinted() : 0};
  return counts_;
}

ErrorCode PrintExportJob::GetReportParameters(DSReportParameters*& parameters, bool prompt) {
  parameters = knownParameters();
  const bool mayAsk = prompt && promptAgain_;
  ErrorCode failure;
  if (!parameters)
    failure = createParameters(parameters, mayAsk);
  else if (mayAsk)
    failure = stopPromptingIfCancelled(askForValues(*parameters));
  else
    failure = parameters->Fill(false);
  if (failure) return failure;
  // After a cancel nobody is asked again, and a run would select by values that nobody has given.
  return prompt && !promptAgain_ ? RequireParameterValues(*parameters) : ErrorCode();
}

ErrorCode PrintExportJob::GetCurrentParameters(DSReportParameters*& parameters) {
  parameters = knownParameters();
  return parameters ? 0 : createParameters(parameters, false);
}

// The report forgets all sets when its data are discarded, also those of its subreports' jobs. The records
// that such a job reads afterwards are only saved if the report knows their set.
DSReportParameters* PrintExportJob::knownParameters() {
  if (parameters_)
    document_.GetMainReport().AddParameterSet(*parameters_);
  else
    parameters_ = Ref<DSReportParameters>(findFreeParameters());
  return parameters_.get();
}

// The job of a subreport goes with its last client. The main report's has the values that were given to both,
// unless the user has cancelled its question.
ErrorCode PrintExportJob::createParameters(DSReportParameters*& parameters, bool prompt) {
  const auto created = makeRef<DSReportParameters>(&document_);
  PrintExportJob* main = nullptr;
  if (auto e = document_.GetMainReport().GetPrintExportJob(main)) return e;
  const DSReportParameters* given =
      main->promptAgain_ && !hasForgottenValues_ ? main->parameters_.get() : nullptr;
  if (const DSDataSourceParameters* own = given ? given->Find(document_) : nullptr) created->AddCopy(*own);
  if (auto e = created->Fill(prompt)) return stopPromptingIfCancelled(e);
  document_.GetMainReport().AddParameterSet(*created);
  parameters_ = std::move(created);
  parameters = parameters_.get();
  return 0;
}

// Parameters that were made for this report as a whole, and not for one of its groups.
DSReportParameters* PrintExportJob::findFreeParameters() const {
  for (DSReportParameters* set : document_.GetMainReport().GetParameterSets()) {
    const DSDataSourceParameters* entry = set->GetReport() == &document_ ? set->Find(document_) : nullptr;
    if (entry && !entry->GetGroupPath().count) return set;
  }
  return nullptr;
}

ErrorCode PrintExportJob::stopPromptingIfCancelled(ErrorCode result) {
  if (QMIsUserCancelled(result)) promptAgain_ = false;
  return result;
}

ErrorCode PrintExportJob::PrepareDataSource(DSReportParameters*& parameters, DSDataSourceBase*& source) {
  source = nullptr;
  if (auto e = GetReportParameters(parameters, parameterPrompting)) return e;
  const DSDataSourceParameters* own = parameters->Find(document_);
  DSDataSourceManager* manager = document_.GetDataSourceManager();
  if (!own || !manager) return QMSetError(error::dataSourceNotCreated);
  // A data source is found by its parameters, and the report's selection may have stopped using some since
  // its records were read. Merging brings the parameters of all data sources up to date, so that it is found
  // again.
  if (!manager->FindDataSource(*own))
    if (auto e = manager->MergeParameters(nullptr)) return e;
  if (auto e = manager->GetDataSource(*own, source)) return e;
  if (whole_ && whole_.get() != source && whole_->HasSavedData() && !source->HasSavedData())
    former_.Set(whole_.get());
  source_.Set(source);
  whole_.Set(source);
  return 0;
}

// The document lies below printing, and keeps its job without knowing the class.
ErrorCode RDReportDocument::GetPrintExportJob(PrintExportJob*& job) {
  job = nullptr;
  if (!job_)
    if (auto e = guarded([&] { job_ = std::make_unique<PrintExportJob>(*this); })) return e;
  job = static_cast<PrintExportJob*>(job_.get());
  return 0;
}

}  // namespace vr
