/*
 * Manages the life and the run-time state of one report in a tree of main report and subreports.
 * State that holds for the whole tree, such as the print date, the read limits and the spill
 * storage, lives in the main report, and subreports reach it through GetMainReport. A run first
 * settles the print date and hands it to the formulas of each report, then brackets its work with
 * BeginPrintFormatting and EndPrintFormatting, which keep the areas of the design locked.
 * Formatters hold the pages and are dropped or emptied when the data, date or definition change.
 * Teardown runs through releaseParts and dropContents, whose order matters because the parts point
 * into each other.
 */
#include "report/document/report_document.h"

#include <cmath>
#include <utility>

#include "database/access/report_options.h"
#include "database/definition/database_definition.h"
#include "formula/variables/value_set.h"
#include "framework/app/module_app.h"
#include "framework/document/summary_info.h"
#include "framework/options/options_store.h"
#include "model/IReportChangeSink.h"
#include "model/IReportEvent.h"
#include "platform/system/time.h"
#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/definition/formula_interface.h"
#include "report/definition/report_definition.h"
#include "report/definition/xml_names.h"
#include "report/document/read_limits.h"
#include "report/document/report_template.h"
#include "report/document/report_tree.h"
#include "report/document/report_use.h"
#include "report/document/save_scope.h"
#include "report/needs/automation.h"
#include "report/needs/charts.h"
#include "report/needs/output.h"
#include "report/objects/report_object.h"
#include "report/objects/subreport_links.h"
#include "report/saved/spill_storage.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/parameters.h"

namespace vr {
namespace {

// The static local makes this run once per process, at the first main report; later calls only
// test it. If a registration throws, the static stays unset and the next call tries again.
void registerReportClasses() {
  static const bool done = [] {
    registerDefinitionClasses();
    registerObjectClasses();
    return true;
  }();
  static_cast<void>(done);
}

}  // namespace

// ---- The life

RDReportDocument::RDReportDocument()
    : events_(*this, IReportEvent::iid),
      changes_(*this, IReportChangeSink::iid),
      sources_(std::make_unique<DSDataSourceManager>(*this)) {
  registerReportClasses();
  // A main report starts from the global options. Subreports copy the values of their main report
  // instead, so the tree begins in agreement.
  SetSaveDataWithReport(GetDatabaseOptions().saveDataWithReport);
  SetSecondSavedDataFlag(GetDatabaseOptions().saveSummariesWithReport);
  savePreview = GetNewReportOptions().SaveThumbnail;
}

// Sets the two flags directly, since their setters would change the whole tree and not only this
// new report. Classes need no registering here: a parent exists, so the constructor of the main
// report has already done it.
RDReportDocument::RDReportDocument(RDReportDocument& parent, uint32_t number)
    : Parts(parent, number),
      events_(*this, IReportEvent::iid),
      changes_(*this, IReportChangeSink::iid),
      sources_(std::make_unique<DSDataSourceManager>(*this)),
      saveData_(GetMainReport().saveData_),
      saveSummaries_(GetMainReport().saveSummaries_) {
  savePreview = GetMainReport().savePreview;
}

// closing_ is set first so that code reached during teardown sees it. The history goes before the
// parts because its commands keep objects of the report. After DiscardContents, releaseParts finds
// nothing left and returns at once.
RDReportDocument::~RDReportDocument() {
  closing_ = true;
  if (!IsSubreport()) ClearHistory();
  releaseParts();
  DeleteTemporaryFile();
}

// Makes the subdocuments of a report reports too. The static casts in GetSubreport,
// FindSubreportById and GetParentDocument rely on this.
Kept<QMDoc> RDReportDocument::CreateSubdocumentObject(uint32_t number) {
  return makeKept<RDReportDocument>(*this, number);
}

// A subreport gets an empty definition and stops there; only a main report initializes it here.
// When the user cancels, the answer is false but no error is shown.
bool RDReportDocument::InitNewContents() {
  SetReportDefinition(std::make_unique<RDReportDefinition>(this));
  if (IsSubreport()) return true;
  const ErrorCode failure = guarded([&] { return definition_->Initialize(); });
  if (failure && !QMIsUserCancelled(failure)) ReportError(failure);
  return !failure;
}

bool RDReportDocument::ResetReportDefinition() {
  if (!IsSubreport()) ClearHistory();  // first: its commands keep objects of the report
  dropContents();
  // dropContents has left no definition, so this call only installs the new one and skips its own
  // teardown.
  SetReportDefinition(std::make_unique<RDReportDefinition>(this));
  return StartNewDocument();
}

// With an old definition in place, formatters, parameter sets and data sources go before it, as
// they depend on it. Null is accepted and leaves the report without a definition, which is how
// dropContents uses it.
void RDReportDocument::SetReportDefinition(std::unique_ptr<RDReportDefinition> definition) {
  if (definition_) {
    // The former value is kept and put back, not simply false: dropContents calls this with
    // closing_ already true and still needs it so afterwards.
    const bool wasClosing = std::exchange(closing_, true);  // nobody follows the end of each field and object
    formatters_.DeleteAll();
    dropParameterSets();
    if (sources_) sources_->DropAll();
    definition_ = nullptr;
    formulaInterface_ = nullptr;
    closing_ = wasClosing;
  }
  definition_ = std::move(definition);
}

// Each part goes before those that it points into. Subreports draw with the main report's fonts.
void RDReportDocument::dropContents() {
  const bool wasClosing = std::exchange(closing_, true);  // the streams of saved data stay in the file
  job_ = nullptr;
  // SetReportDefinition drops these three as well, but here it runs only after the subreports are
  // closed. Dropping them now keeps the order given above.
  formatters_.DeleteAll();
  dropParameterSets();
  if (sources_ && definition_) sources_->DropAll();
  while (GetSubreportCount() && CloseSubdocument(*GetSubdocuments().back())) continue;
  // The loop before this closes the newest subreport first, and ends early if one does not close
  // instead of trying it forever.
  SetReportDefinition(nullptr);
  // SetReportDefinition clears this only if there was a definition, so it is repeated for the case
  // without one.
  formulaInterface_ = nullptr;
  // The exchange empties the member before the first stream is closed, so nobody can find a stream
  // there that is already gone. The loop works on the old list.
  for (const SpillStream& spilled : std::exchange(spillStreams_, {}))
    GetSpillStorage()->CloseStream(spilled.file, true);
  replacedStreams_.clear();
  closing_ = wasClosing;
}

// sources_ doubles as the mark that the parts are still there: it is set from construction on and
// cleared only here, so a second call does nothing.
void RDReportDocument::releaseParts() {
  if (!sources_) return;
  if (saveScope_) static_cast<void>(SaveCompleted(nullptr));  // A host may never have done so.
  dropContents();
  sources_ = nullptr;
  // Must follow dropContents, which still closes streams in this storage. In a subreport the
  // pointer is null anyway.
  spillStorage_ = nullptr;
  DeleteMapRenderer();  // The process has one. It keeps the last drawing alive, perhaps one of this report.
}

// A failure is swallowed and leaves the pointer null, so the next call tries again.
const std::shared_ptr<DSChartInterface>& RDReportDocument::GetChartInterface() {
  if (!chartInterface_) static_cast<void>(guarded([&] { createChartInterface(chartInterface_); }));
  return chartInterface_;
}

// Called on a subreport, this makes and returns the storage of the main report. The main report
// keeps ownership, so the pointer is good only until its releaseParts.
SpillStorage* RDReportDocument::GetSpillStorage() {
  RDReportDocument& main = GetMainReport();
  if (!main.spillStorage_) main.spillStorage_ = std::make_unique<SpillStorage>(main);
  return main.spillStorage_.get();
}

// closing_ stays true afterwards and sources_ stays null. SetModified(false) also deletes the
// temporary file.
void RDReportDocument::DiscardContents() {
  closing_ = true;
  releaseParts();
  SetModified(false);
  QMDoc::DiscardContents();
}

// During a save, or while the report's use refuses changes, the request is ignored and the base
// class never hears of it. Otherwise the shared streams of the whole tree are closed before the
// base class goes on.
void RDReportDocument::OnCloseDocument() {
  if (IsSaving() || ReportUse::RefusesChanges(*this)) return;
  closing_ = true;
  forEachReport(*this, [](RDReportDocument& report) { report.closeSharedStreams(); });
  DeleteTemporaryFile();
  QMDoc::OnCloseDocument();
}

void RDReportDocument::closeSharedStreams() {
  if (sources_) static_cast<void>(sources_->CloseSharedStreams());
}

// A print job goes with the last client, but not while it runs: its code still needs it.
void RDReportDocument::OnFinalRelease() {
  if (!printFormatting_) forEachReport(*this, [](RDReportDocument& report) { report.job_ = nullptr; });
  QMDoc::OnFinalRelease();
}

bool RDReportDocument::IsClosing() const {
  return closing_ || (GetParentDocument() && GetParentDocument()->IsClosing());
}

void RDReportDocument::SetClosing(bool closing) {
  closing_ = closing;
}

// ---- The tree

RDReportDocument* RDReportDocument::GetSubreport(int32_t index) const {
  if (index < 0 || index >= GetSubreportCount()) return nullptr;
  return static_cast<RDReportDocument*>(GetSubdocuments()[index].get());
}

RDReportDocument* RDReportDocument::FindSubreportById(uint32_t number) const {
  return static_cast<RDReportDocument*>(FindSubdocument(number));
}

// Searches the direct subreports of the main report, whichever report it is called on. The first
// match settles the answer: if it is `ignored`, as when a report is given the name that it already
// has, the name counts as free.
bool RDReportDocument::FindSubreportByName(std::string_view name, const RDReportDocument* ignored) {
  const RDReportDocument& main = GetMainReport();
  for (int32_t i = 0; i < main.GetSubreportCount(); ++i)
    if (main.GetSubreport(i)->reportName_ == name) return main.GetSubreport(i) != ignored;
  return false;
}

// Without a definition there are no links to check, so they count as current, and
// RefreshSubreportLinks answers 0.
bool RDReportDocument::AreSubreportLinksCurrent() const {
  return !definition_ || AreSubreportLinksValid(*definition_);
}

ErrorCode RDReportDocument::RefreshSubreportLinks() {
  return definition_ ? CheckSubreportLinks(*definition_) : 0;
}

void RDReportDocument::DropUnreferencedSubreports() {
  // Counts down because destroying a subreport moves up those after it. With three, i runs 2, 1,
  // 0, and removing number 1 leaves number 0 where it was.
  for (int32_t i = GetSubreportCount(); definition_ && i--;)
    if (!ContainsSubreport(*definition_, *GetSubreport(i))) DestroySubdocument(*GetSubreport(i));
}

// ---- What it holds

RDReportFormulaInterface* RDReportDocument::GetFormulaInterface() {
  if (formulaInterface_ || !definition_) return formulaInterface_.get();
  const ErrorCode failure = guarded([&] {
    // The member is set before Initialize runs, so a call that comes back to GetFormulaInterface
    // meanwhile gets this object and does not make a second one.
    formulaInterface_ = std::make_unique<RDReportFormulaInterface>(definition_.get());
    return formulaInterface_->Initialize();
  });
  if (failure) {
    // Back to null, so that nobody gets a half-initialized object. The next call tries again, and
    // reports again if it fails.
    formulaInterface_ = nullptr;
    ReportError(failure);
  }
  return formulaInterface_.get();
}

// The main report's two XML settings win over those of its subreports. Where they differ, the
// names made under the old settings are cleared before new ones are assigned. A subreport without
// a definition is skipped.
ErrorCode RDReportDocument::PrepareObjectNames() {
  RDReportDocument& main = GetMainReport();
  if (!main.definition_) return 0;
  const ReportSettings& wanted = main.definition_->settings;
  return guarded([&] {
    forEachReport(main, [&](RDReportDocument& report) {
      RDReportDefinition* definition = report.GetReportDefinition();
      if (!definition) return;
      ReportSettings& own = definition->settings;
      if (own.xmlNamesFromObjects != wanted.xmlNamesFromObjects || own.xmlOption != wanted.xmlOption) {
        ClearXmlNames(*definition);
        own.xmlNamesFromObjects = wanted.xmlNamesFromObjects;
        own.xmlOption = wanted.xmlOption;
      }
      AssignXmlNames(*definition);
      BindXmlTags(*definition);
    });
  });
}

void RDReportDocument::MarkSavedDataStale() {
  if (sources_) sources_->MarkSavedDataStale();
}

void RDReportDocument::InvalidateData() {
  if (sources_) sources_->InvalidateNodeLists();
}

void RDReportDocument::ExtensionHookA() {
  if (definition_) definition_->RefreshObjectLayouts();
}

void RDReportDocument::ExtensionHookB() {
  if (definition_) definition_->RefreshDefaultPrinter();
}

// ---- Kept by the main report

DateTime RDReportDocument::GetPrintDateTime() const {
  return GetMainReport().printDateTime_;
}
int32_t RDReportDocument::GetPrintDate() const {
  return GetPrintDateTime().day;
}
int32_t RDReportDocument::GetPrintTime() const {
  return GetPrintDateTime().seconds;
}
bool RDReportDocument::IsPrintDateFixed() const {
  return GetMainReport().printDateFixed_;
}

// Date and time share one flag, so the later call decides for both: SetPrintDate(d, true) followed
// by SetPrintTime(t, false) leaves neither fixed.
void RDReportDocument::SetPrintDate(int32_t date, bool fixed) {
  printDateTime_.day = date;
  printDateFixed_ = fixed;
}

void RDReportDocument::SetPrintTime(int32_t time, bool fixed) {
  printDateTime_.seconds = time;
  printDateFixed_ = fixed;
}

// Subreports can run side by side. Another date would take the code from the formulas of those that do.
bool RDReportDocument::MayChangePrintDate() {
  // Compares the running reports of the whole tree with those at and below this one. If only
  // subreport A runs, A counts 1 against 1 and may change the date; if its sibling B runs too, it
  // is 2 against 1 and the date stays.
  const auto countRunning = [](RDReportDocument& top) {
    int32_t running = 0;
    forEachReport(top, [&](RDReportDocument& report) { running += report.printFormatting_; });
    return running;
  };
  return !IsPrintDateFixed() && countRunning(GetMainReport()) == countRunning(*this);
}

void RDReportDocument::RenewPrintDate() {
  // Clearing the date makes UsePrintDate fill in the present moment. If it may not change, the
  // existing date is kept and still handed to the formulas.
  if (MayChangePrintDate()) GetMainReport().printDateTime_ = {};
  UsePrintDate();
}

void RDReportDocument::RenewPrintDateForOutput(bool isViewed) {
  RDReportDocument& main = GetMainReport();
  // Works on a copy, since the discarding below clears the member.
  DateTime viewed = main.viewedDateTime_;
  // If the current date is not that of the last output, it belongs to the viewer's pages and is
  // remembered. View on Monday, print on Tuesday and again on Wednesday: the first printing notes
  // Monday, the second finds the date equal to the last output's and keeps Monday.
  if (main.printDateTime_ != main.outputDateTime_) viewed = isViewed ? main.printDateTime_ : DateTime{};
  // What an earlier run has formatted shows its date, and may break at other places today.
  DiscardFormattedPages({.alsoStates = true, .recursive = true});
  // Only after DiscardFormattedPages, which resets this member when the states go too.
  main.viewedDateTime_ = viewed;
  RenewPrintDate();
  // Taken after RenewPrintDate, when the unset parts have been filled in. ReturnToViewedPrintDate
  // compares with it to see whether the date has changed since.
  main.outputDateTime_ = main.printDateTime_;
}

bool RDReportDocument::ReturnToViewedPrintDate() {
  RDReportDocument& main = GetMainReport();
  // Leaves before the exchange, so the remembered dates survive and a later call can still bring
  // the viewer's date back.
  if (!MayChangePrintDate()) return false;
  const DateTime viewed = std::exchange(main.viewedDateTime_, {}),
                 output = std::exchange(main.outputDateTime_, {});
  // There is nothing to restore if no viewed date was noted, if it equals that of the output, or
  // if the date has been changed since the output. The notes are used up in each case.
  if (viewed.day == kNoDate || viewed == output || main.printDateTime_ != output) return false;
  main.DiscardFormattedPages({.alsoStates = true, .recursive = true});
  main.printDateTime_ = viewed;
  UsePrintDate();
  return true;
}

void RDReportDocument::UsePrintDate() {
  RDReportDocument& main = GetMainReport();
  // A reference into the main report, so what is filled in here stays until the date is renewed or
  // reset. Day and time are filled separately: a client that sets only the day gets that day with
  // the present time.
  auto& moment = main.printDateTime_;
  // One reading of the clock serves both parts, so midnight cannot fall between them.
  const DateTime now = dateTimeOf(localNow());
  if (moment.day == kNoDate) moment.day = now.day;
  if (moment.seconds == kNoTime) moment.seconds = now.seconds;
  forEachReport(main, [&](RDReportDocument& report) {
    if (RDReportFormulaInterface* formulas = report.GetFormulaInterface())
      formulas->SetPrintDateTime(moment.day, moment.seconds);
  });
}

bool RDReportDocument::GetOlapFlag() const {
  return GetMainReport().olap_;
}

void RDReportDocument::SetOlapFlag(bool olap) {
  GetMainReport().olap_ = olap;
}

bool RDReportDocument::AnyReportHasOlapCubes() {
  bool any = false;
  forEachReport(GetMainReport(), [&](RDReportDocument& report) {
    any = any || (report.definition_ && report.definition_->GetDatabaseDefinition().CountCubes() > 0);
  });
  return any;
}

// The numbers are shared by the whole tree. Being 16 bits wide, the counter goes from 65535 back
// to 0.
uint16_t RDReportDocument::BumpDataReadCounter() {
  return ++GetMainReport().dataReadCounter_;
}

ReadLimitTracker* RDReportDocument::GetReadLimits() const {
  return GetMainReport().readLimits_.get();
}

// Destroys the former tracker, so pointers from GetReadLimits end with this call. Null removes the
// limits.
void RDReportDocument::SetReadLimits(std::unique_ptr<ReadLimitTracker> limits) {
  GetMainReport().readLimits_ = std::move(limits);
}

// ---- Window messages during long operations

void RDReportDocument::SetMessagePumping(bool on) {
  forEachReport(*this, [&](RDReportDocument& report) { report.messagePumping_ = on; });
}

bool RDReportDocument::IsMessagePumping() const {
  // The main report can silence the whole tree. A subreport made after the switch starts with its
  // own flag on, and the second test still keeps it quiet.
  return messagePumping_ && GetMainReport().messagePumping_;
}

bool RDReportDocument::PumpMessages() {
  if (!IsMessagePumping() || !QMGetModuleApp()) return false;
  QMGetModuleApp()->PumpMessages();
  return true;
}

bool RDReportDocument::RunIdleUntilMessage() {
  return IsMessagePumping() && QMRunIdleUntilMessage();
}

// ---- Formatted pages

ReportFormatter* RDReportDocument::FindFormatter(const DSDataSourceBase* source,
                                                 const DSReportParameters* parameters) const {
  for (auto& formatter : formatters_)
    if (formatter->IsFor(source, parameters)) return formatter.get();
  return nullptr;
}

// Adds without looking for an equal formatter; callers can ask FindFormatter first, and also find
// the new one with it.
ErrorCode RDReportDocument::CreateFormatter(DSDataSourceBase& source, DSReportParameters* parameters) {
  const ErrorCode failure =
      guarded([&] { formatters_.Add(createReportFormatter(*this, source, parameters)); });
  return withCause(error::formatterNotCreated, failure);
}

void RDReportDocument::ResetFormatters(bool recursive) {
  for (int32_t i = 0; recursive && i < GetSubreportCount(); ++i) GetSubreport(i)->ResetFormatters(true);
  formatters_.DeleteAll();
  // -1 means not set, so the next UsePrintDate takes the present moment. On a subreport this
  // resets only its own unused copy; the date of the main report stays.
  if (!IsPrintDateFixed()) printDateTime_ = {-1, -1};
}

bool RDReportDocument::HasBegunFormatting() {
  bool begun = false;
  forEachReport(*this, [&](RDReportDocument& report) {
    for (auto& formatter : report.formatters_) begun |= formatter->HasBegun();
  });
  return begun;
}

// Unlike ResetFormatters, this keeps the formatters and only takes their pages, and on request the
// states.
void RDReportDocument::DiscardFormattedPages(PageDiscarding how) {
  for (int32_t i = 0; how.recursive && i < GetSubreportCount(); ++i)
    GetSubreport(i)->DiscardFormattedPages({.alsoStates = how.alsoStates, .recursive = true});
  for (auto& formatter : formatters_) formatter->DiscardPages(how.alsoStates);
  if (how.alsoStates) GetMainReport().viewedDateTime_ = {};  // The next pages don't go on from these.
}

// Each group that somebody has opened leaves one. If no other has begun, one stays: the next pages have the
// date of those before them (HasBegunFormatting).
static void dropFormattersWithoutData(QMOwnerArray<ReportFormatter>& formatters) {
  bool hasBegun = false;
  for (auto& formatter : formatters) hasBegun |= !formatter->HasLostData() && formatter->HasBegun();
  // Runs from the end so that DeleteAt does not move entries still to be visited. If all three
  // formatters have lost their data and 0 and 2 have begun, 2 is kept and sets hasBegun, then 1
  // and 0 go.
  for (int32_t i = formatters.GetSize(); i-- > 0;) {
    if (!formatters[i]->HasLostData()) continue;
    if (hasBegun || !formatters[i]->HasBegun())
      formatters.DeleteAt(i);
    else
      hasBegun = true;
  }
}

// A run of a report is also one of its subreports. Until it ends, the reports around it can't be changed.
void RDReportDocument::BeginPrintFormatting() {
  forEachReport(*this, [](RDReportDocument& report) {
    // Skipped for a report that is already running, so that a run started within another does not
    // take away its formatters.
    if (!report.printFormatting_) dropFormattersWithoutData(report.formatters_);
    report.printFormatting_ = true;
    report.forEachArea(&RDArea::EnterFormatting);
  });
  for (RDReportDocument* around = GetParentDocument(); around; around = around->GetParentDocument())
    around->forEachArea(&RDArea::EnterFormatting);
}

void RDReportDocument::EndPrintFormatting() {
  forEachReport(*this, [](RDReportDocument& report) {
    // The exchange leaves the areas only where the flag was set, so a report that has already
    // ended is not left twice.
    if (std::exchange(report.printFormatting_, false)) report.forEachArea(&RDArea::LeaveFormatting);
  });
  // A report around this one is released only when nothing in it runs any more. If subreports A
  // and B both run, the end of A leaves the main report locked until B ends too.
  for (RDReportDocument* around = GetParentDocument(); around; around = around->GetParentDocument())
    if (!around->IsPrintFormatting()) around->forEachArea(&RDArea::LeaveFormatting);
}

// Also true while only one of its subreports runs.
bool RDReportDocument::IsPrintFormatting() const {
  bool running = printFormatting_;
  for (int32_t i = 0; !running && i < GetSubreportCount(); ++i)
    running = GetSubreport(i)->IsPrintFormatting();
  return running;
}

void RDReportDocument::forEachArea(void (RDArea::*step)()) {
  if (!definition_) return;
  for (auto& pair : definition_->GetAreaPairs())
    for (RDArea* area : {&pair->GetHeaderArea(), &pair->GetFooterArea()}) (area->*step)();
}

// ---- What a report's document does differently

void RDReportDocument::SetModified(bool modified, ModificationDate date) {
  // A change makes the data sources look again at whether their records still serve; turning
  // unmodified deletes the temporary file.
  QMDoc::SetModified(modified, date);
  dataModifiedSinceSave_ = modified;
  if (modified)
    InvalidateData();
  else
    DeleteTemporaryFile();
}

bool RDReportDocument::IsDataModifiedFor(uint32_t seconds) const {
  constexpr double kSecondsPerDay = 86400;
  const DateTime now = dateTimeOf(localNow());
  // The difference is in days: 0.0025 days times 86400 gives 216 seconds. Rounding keeps a product
  // such as 29.9999 from missing a limit of 30.
  return IsModified() && dataModifiedSinceSave_ &&
         std::llround(QMDateTimeDifference(now, modificationDate) * kSecondsPerDay) >= seconds;
}

// A title in the summary information wins over the one passed in, which counts only when the
// summary has none.
void RDReportDocument::SetTitle(std::string title) {
  std::string summaryTitle = GetSummaryTitle();
  QMDoc::SetTitle(summaryTitle.empty() ? std::move(title) : std::move(summaryTitle));
}

std::string RDReportDocument::GetFileExtension() const {
  return RDReportDocTemplate::GetDocString(RDReportDocTemplate::FilterExtension);
}

bool RDReportDocument::SetSavePreview(bool on) {
  // Stores the new value and compares the old one in a single step; without a change no picture is
  // made or removed.
  if (std::exchange(savePreview, on) == on) return true;
  if (on) {
    // In spite of its name, this makes the picture from the first page. Formatters of subreports and of
    // drill-down views make none, and answer false.
    for (auto& formatter : formatters_)
      if (formatter->FlushPagesUnlessDataAreReady()) break;
  } else if (SummaryInfo* summary = GetSummaryInfo()) {
    summary->SetThumbnail({});
  }
  return true;
}

// Features are the side streams of older archives:
//
//   1282   flags of groups, widths of fields, the tables of a data source
//   1290   numbers of cross-tabs
//   1291   a text of a data source
//   1292   rankings of groups
//   1537   limits of parameters
//   1552   the designer's identity
bool RDReportDocument::IsFeatureSupported(uint16_t feature) const {
  // The second group depends on fileVersion, which must therefore be set before anybody asks about
  // the side streams. Numbers not listed go to the base class.
  switch (feature) {
    case 1290:
    case 1291:
    case 1552: return true;
    case 1282:
    case 1292:
    case 1537: return fileVersion >= FileVersion{5, 0, 'b'};
  }
  return QMDoc::IsFeatureSupported(feature);
}

// Falls back to the global report when the base class has not dealt with the error. The code is
// kept for GetLastError either way.
bool RDReportDocument::ReportError(ErrorCode code) {
  lastError_ = code;
  if (!QMDoc::ReportError(code)) QMReportError(code);
  return true;
}

bool RDReportDocument::ReportErrorQuery(ErrorCode code, bool& cancel) {
  lastError_ = code;
  // Set first because the base class, which could change it, is not asked when the user has
  // cancelled. Such a code is stored but not shown.
  cancel = false;
  if (!QMIsUserCancelled(code) && !QMDoc::ReportErrorQuery(code, cancel)) QMReportError(code);
  return true;
}

void RDReportDocument::SetVariableValues(FLVariableValueSet* values) {
  variableValues_ = Ref<FLVariableValueSet>(values);
}

}  // namespace vr
