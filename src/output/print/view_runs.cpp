// Runs over one view of the report: what the view runs on, and the frame of all runs that do not print.
#include "output/print/output_target.h"
#include "output/print/print_export_job.h"
#include "output/print/printer_output_target.h"
#include "output/print/refresh_scope.h"
#include "report/definition/report_definition.h"
#include "report/document/report_tree.h"
#include "report/document/report_use.h"
#include "report/fields/formula_field.h"
#include "report/sources/data_source_manager.h"

namespace vr {

HRESULT PrintExportJob::runFor(const ViewContext* view, const GUID& iid, const Work& work,
                               RunPreparation how) {
  if (isBusy()) return E_ACCESSDENIED;
  const ReportUse use(document_, ReportUse::Kind::Reading);
  // Once the report was refreshed, what views still read of it is no change either.
  const UnchangedDesign unchanged(document_, refreshed_.day != kNoDate);
  noteOthersSelection();
  SetState(vrPrintingInProgress);
  const HRESULT status = finishRun(runWithShownRecords([&]() -> ErrorCode {
                                     if (auto e = MakePageOutput(view, how)) return e;
                                     PrintOutputContext measuring(document_);
                                     return work(static_cast<PageOutputTarget&>(*output_), measuring);
                                   }),
                                   iid);
  if (state_ == vrPrintingFailed) takeSelectionBack();
  if (state_ == vrPrintingCompleted) keepPart();
  return status;
}

// Whether a data source with records of its own has those of another group.
static bool isOfOtherGroup(const DSDataSourceBase& source, const DSDrillDownParameters& group) {
  const DSDrillDownParameters* read = source.GetParameters().GetDrillDownParameters();
  return source.GetSourceKind() == SourceKind::Main && read &&
         (read->severalValues != group.severalValues ||
          read->GetConditionValue() != group.GetConditionValue());
}

// Whether a group that has records of its own still stands where its path says. After a change of the report
// another group may stand there.
static bool isInPlace(const DSDataSourceBase& group) {
  const DSDataSourceParameters& parameters = group.GetParameters();
  DSDataSourceBase* around = group.GetParentSource();
  if (!around) return true;
  const GroupPath& path = parameters.GetGroupPath();
  const DSDrillDownParameters* opened = parameters.GetDrillDownParameters();
  if (group.GetSourceKind() != SourceKind::Main || !opened || opened->severalValues ||
      !around->IsComplete() || path.count != around->GetParameters().GetGroupPath().count + 1)
    return false;
  DSDataSourceBase::DrillDown now;
  if (around->AskGroupNodeByPath(path, now)) QMClearError();
  return now && !isOfOtherGroup(group, *now) && isInPlace(*around);
}

// The group or subreport that was shown stays until another one has been: nobody could read it again without
// the database. A look at the whole report costs a group nothing.
void PrintExportJob::keepPart() {
  const DSDataSourceBase* top = part_.get();
  while (top && top->GetParentSource()) top = top->GetParentSource();
  const bool staysInPlace = part_ && top == whole_.get() && isInPlace(*part_);
  if (source_.get() != whole_.get() || !staysInPlace) part_.Set(source_.get());
}

HRESULT PrintExportJob::runSelected(const ViewContext* view, const std::string& selection, const GUID& iid,
                                    const Work& work, RunPreparation how) {
  if (isBusy()) return E_ACCESSDENIED;
  if (auto e = guarded([&] { return ApplySelectionFormula(selection); })) {
    SetState(vrPrintingInProgress);
    return finishRun(e, iid);
  }
  return runFor(view, iid, work, how);
}

ErrorCode PrintExportJob::MakePageOutput(const ViewContext* view, RunPreparation how) {
  // Pages that are there keep their date, and those that follow them have it too. The first ones after a
  // refresh have that of their records.
  const bool hasDate = document_.ReturnToViewedPrintDate() || hasRefreshedDate() ||
                       document_.GetMainReport().HasBegunFormatting();
  if (!hasDate) document_.RenewPrintDate();
  Ref<DSReportParameters> parameters;
  DataSourceUse source;
  if (auto e = PrepareRun(view, parameters, source, how)) return e;
  std::unique_ptr<PageOutputTarget> output;
  if (how.asPrinted)
    output = std::make_unique<PrinterOutputTarget>(*source->GetDocument(), *source, *parameters);
  else
    output = std::make_unique<PrintPageOutput>(*source->GetDocument(), *source, *parameters);
  output->Cancel(false);  // An earlier run may have left the data source cancelled.
  SetOutput(std::move(output));
  return 0;
}

// A viewer's selection becomes the report's. Without one, what the report's design or a program selects holds
// again.
ErrorCode PrintExportJob::ApplySelectionFormula(const std::string& text) {
  noteOthersSelection();
  if (text == appliedSelection_) return 0;
  RDReportDefinition& report = *document_.GetReportDefinition();
  RDFormulaFieldDefinition* formula = report.GetRecordSelectionFormula();
  if (!formula) return QMSetError(error::notSupported);
  const FormulaBefore wanted = text.empty() ? ownSelection_ : FormulaBefore{text, text, FLSyntax::Vantrel};
  if (selectionBefore_ && wanted.text == selectionBefore_->text) takeSelectionBack();
  // What the report selects by itself stays its own, also when a viewer asks for the same.
  if (wanted.text == formula->GetFormulaText() && wanted.syntax == formula->GetSyntax()) return 0;
  FormulaBefore before{formula->GetFormulaText(), appliedSelection_, formula->GetSyntax()};
  if (appliedSelection_.empty()) ownSelection_ = before;
  if (auto e = report.SetSelectionFormula(*formula, wanted.text, wanted.syntax)) {
    QMErrorInfoPtr failure = QMMakeCurrentError(e);
    static_cast<void>(report.SetSelectionFormula(*formula, before.text, before.syntax));
    return QMSetCurrentError(std::move(failure));
  }
  if (!selectionBefore_) selectionBefore_ = std::move(before);
  document_.DiscardFormattedPages({.alsoStates = true, .recursive = true});
  document_.SetModified(true);
  appliedSelection_ = wanted.applied;
  return 0;
}

// Called after a run: who has all new records needs the former ones no more.
void PrintExportJob::settleRecords() {
  if (whole_ && whole_->IsComplete()) dropFormerRecords();
}

void PrintExportJob::dropFormerRecords() {
  former_.Set(nullptr);
  selectionBefore_.reset();
}

// A selection whose records could not all be read gives way to the one before, whose records are still there.
void PrintExportJob::takeSelectionBack() {
  if (const std::optional<FormulaBefore> before = std::exchange(selectionBefore_, {})) returnTo(*before);
}

// Where somebody else has selected since the last viewer's call, no viewer's selection is in force any more,
// and none is taken back.
void PrintExportJob::noteOthersSelection() {
  const RDFormulaFieldDefinition* formula = document_.GetReportDefinition()->GetRecordSelectionFormula();
  if (formula && formula->GetFormulaText() != appliedSelection_) KeepSelection();
}

void PrintExportJob::KeepSelection() {
  appliedSelection_.clear();
  selectionBefore_.reset();
}

void PrintExportJob::returnTo(const FormulaBefore& before) {
  RDReportDefinition& report = *document_.GetReportDefinition();
  static_cast<void>(
      report.SetSelectionFormula(*report.GetRecordSelectionFormula(), before.text, before.syntax));
  appliedSelection_ = before.applied;
}

// ---- What a view runs on

ErrorCode PrintExportJob::prepare(DataSourceUse& use, DSReportParameters& parameters, RunPreparation how) {
  DSDataSourceBase* source = use.get();
  const bool isWhole = source == whole_.get();
  if (auto e = source->GetDocument()->GetDataSourceManager()->PrepareDataSources(
          source, {.parameters = &parameters, .prompt = parameterPrompting && promptAgain_}))
    return e;
  use.Set(source);
  if (isWhole) whole_.Set(source);
  if (!source) return QMSetError(error::dataSourceNotCreated);
  if (!how.read) return 0;
  std::optional<WholeReading> wholeOrNothing;
  if (how.whole) wholeOrNothing.emplace(*source);
  static_cast<void>(source->GetTotaller());  // Totals of a file are checked now. Others take a reading.
  // The manager may delete the data source in this call and in the next, though it is in use.
  if (!use) return QMSetError(error::dataSourceNotCreated);
  if (source->IsReadingComplete()) return 0;
  source->SetCancelled(false, CancelScope::WithChildren);
  if (auto e = source->ReadAllRecords(nullptr)) return e;
  if (!use) return QMSetError(error::dataSourceNotCreated);
  // Where pages can be shown while records come, a cancel only stops the reading. A refresh wants all or
  // none.
  if (RefreshScope::IsOpen() && source->IsStopRequested() && !source->ReadsAllFirst())
    return QMSetError(error::userCancelled);
  // At a limit, unlike after a cancel, the records that were read are the report.
  const bool cancelled = source->IsCancelled() && !source->IsStopRequested();
  return cancelled && !source->IsReadingComplete() ? QMSetError(error::firstPassNotFinished) : 0;
}

// Where the server groups, the report's own data source knows only the outer groups. The inner ones are known
// to that of the group around them.
ErrorCode PrintExportJob::openGroup(DataSourceUse& source, DSReportParameters& parameters,
                                    const GroupPath& path) {
  if (auto e = prepare(source, parameters, {.read = true})) return e;
  DSDataSourceBase::DrillDown group;
  ErrorCode failure = source->AskGroupNodeByPath(path, group);
  if (failure && path.count > source->GetParameters().GetGroupPath().count + 1) {
    if (auto e = openGroup(source, parameters, path.first(path.count - 1))) return e;
    if (auto e = prepare(source, parameters, {.read = true})) return e;
    failure = source->AskGroupNodeByPath(path, group);
  }
  if (failure) return failure;
  if (!group) return QMSetError(error::groupNotFound);
  DSDataSourceParameters wanted = source->GetParameters();
  wanted.SetDrillDownParameters(std::move(group));
  DSDataSourceManager& sources = *source->GetDocument()->GetDataSourceManager();
  // Data sources are found by their paths. Since a change of the groups' order, all of them may be others'.
  if (const DSDataSourceBase* known = sources.FindDataSource(wanted);
      known && isOfOtherGroup(*known, *wanted.GetDrillDownParameters()))
    sources.DropSourcesFromLevel(known->GetDepth() + 1);
  DSDataSourceBase* opened = nullptr;
  if (auto e = sources.GetDataSource(wanted, opened)) return e;
  source.Set(opened);
  return 0;
}

ErrorCode PrintExportJob::ResolveDataSource(const ViewContext* view, Ref<DSReportParameters>& parameters,
                                            DataSourceUse& source) {
  if (view && view->IsObjectOnPage()) {
    const ViewContext around{.groupPath = view->containingGroupPath, .groupName = view->containingGroupName};
    if (auto e = PrepareRun(&around, parameters, source, {})) return e;
    around_.Set(source.get());
    PrintPageOutput output(*source->GetDocument(), *source, *parameters);
    output.Cancel(false);  // An earlier run may have left the data source cancelled.
    PrintOutputContext measuring(document_);
    DSDataSourceBase* found = nullptr;
    if (auto e = output.HitTestView(*view, measuring, found, parameters)) return e;
    source.Set(found);
  } else {
    DSReportParameters* whole = nullptr;
    DSDataSourceBase* found = nullptr;
    if (auto e = PrepareDataSource(whole, found)) return e;
    parameters = Ref<DSReportParameters>(whole);
    source.Set(found);
  }
  return view && view->groupPath.count ? openGroup(source, *parameters, view->groupPath) : ErrorCode();
}

ErrorCode PrintExportJob::PrepareRun(const ViewContext* view, Ref<DSReportParameters>& parameters,
                                     DataSourceUse& source, RunPreparation how) {
  ErrorCode failure = ResolveDataSource(view, parameters, source);
  if (!failure) failure = prepare(source, *parameters, how);
  if (failure) {
    // Where not all has been read, the next run begins anew. But saved records must not go with their last
    // user, even if the selection among them has not ended: there may be no database any more.
    const auto orNullWithoutRecords = [](const DataSourceUse& used) {
      return used && used->HasSavedData() ? used.get() : nullptr;
    };
    const DataSourceHold whole(orNullWithoutRecords(whole_)), last(orNullWithoutRecords(source_)),
        wanted(orNullWithoutRecords(source));
    if (whole_ && !whole_->IsReadingComplete()) whole_.Set(nullptr);
    source_.Set(nullptr);
    source.Set(nullptr);
    parameters = nullptr;
    return stopPromptingIfCancelled(failure);
  }
  source_.Set(source.get());
  return 0;
}

}  // namespace vr
