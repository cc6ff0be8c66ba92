/*
 * Builds a report's model, makes it ready after creation or loading, and passes its changes on to
 * the document. Initialize sets up the database, page resources, fields, built-in formulas and
 * areas in turn, and ends in FinishLoading unless the caller gave a printer. What gets announced
 * hangs on `phase_` and `busyScopes_`: IsBusy keeps options quiet, while reachesDocument shuts off
 * the document during loading and destruction. An edit goes through Changed, which tells the views
 * and then marks the document as modified. Printer, fonts and measuring context live in the main
 * report alone, so subreports climb up to it for them.
 */
#include "report/definition/report_definition.h"

#include "database/definition/database_definition.h"
#include "formula/folded_values.h"
#include "framework/base/text.h"
#include "framework/draw/font_manager.h"
#include "framework/objects/record_form.h"
#include "framework/options/options_store.h"
#include "framework/print/printer.h"
#include "platform/ole/client_item.h"
#include "report/bands/areas.h"
#include "report/bands/design_limits.h"
#include "report/bands/placed_objects.h"
#include "report/bands/rulers.h"
#include "report/commands/objects/followers.h"
#include "report/definition/change.h"
#include "report/definition/formula_interface.h"
#include "report/definition/report_alert.h"
#include "report/definition/sort_field.h"
#include "report/document/held_document.h"
#include "report/document/report_tree.h"
#include "report/fields/bursting_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"
#include "report/fields/sql_expression.h"
#include "report/needs/olap.h"
#include "report/text/measuring_context.h"

namespace vr {
namespace {

// At 1440 twips to the inch, this is a quarter of an inch.
constexpr int32_t kUsualMargin = 360;  // Twips: the margin where the printer names none.

RDReportDefinition* definitionOfDocument(QMDocBase* document) {
  // The cast answers null both for no document and for a document of another class, so callers
  // need only one test.
  auto* report = dynamic_cast<RDReportDocument*>(document);
  return report ? report->GetReportDefinition() : nullptr;
}

// A new printer with the same names and paper, or the default printer where that one is not installed.
std::unique_ptr<Printer> reopen(const Printer& printer) {
  DEVNAMES names;
  std::optional<DEVMODE> settings;
  // Where the names cannot be read, the paper at least is taken from the printer's own settings.
  // Those may be absent too, and then a null pointer is passed.
  if (!printer.GetDeviceNames(names, settings)) settings = printer.GetDevModeHandle();
  return CreatePrinterForReport(names.driver, names.device, names.port, settings ? &*settings : nullptr,
                                false);
}

template <class T>
void dropDependency(QMOwnerArray<T>& list, const QMObject* source, QMObject* dependent) {
  // Counts down, so that a deletion moves only elements that were already looked at.
  for (int32_t i = list.GetSize(); i--;) {
    if (list[i] != source) continue;
    // This must precede DeleteAt, which takes the element out of the list that owns it.
    list[i]->RemoveDependent(dependent);
    list.DeleteAt(i);
  }
}

// Older programs left copies of the record selection among the formulas. A formula with another text is the
// user's own, whatever its name.
void emptyCopiesOfSelection(const RDReportDefinition& report) {
  const RDFormulaFieldDefinition* selection = report.GetRecordSelectionFormula();
  report.GetFieldManager().ForEach<RDFormulaFieldDefinition>([&](RDFormulaFieldDefinition& formula) {
    // All of this must hold before a text is emptied. A formula that is in use keeps its text even
    // if it equals the selection, and without a selection nothing is touched.
    if (!formula.IsUsed() && formula.GetName() == "Record_Selection" && selection &&
        formula.GetFormulaText() == selection->GetFormulaText())
      formula.SetFormulaText({});
    return true;
  });
}

// A running total goes with the field that it sums up, unless somebody uses it. While notifications were
// suspended, it could not go.
void removeLostTotals(RDFieldManager& fields) {
  // This is the manager's own list and not a copy, so it shrinks with each removal.
  const std::vector<RDFieldDefinition*>& totals = fields.GetFields(FieldKind::RunningTotal);
  const auto isLost = [](const RDFieldDefinition* total) {
    return !total->IsUsed() && static_cast<const RDRunningTotalFieldDefinition*>(total)->HasLostField();
  };
  const auto next = [&] {
    return std::ranges::find_if(totals, isLost);
  };
  // RemoveField invalidates the iterator, so the search starts again from the front after each
  // removal and ends when no lost total is left.
  for (auto total = next(); total != totals.end(); total = next()) fields.RemoveField(**total);
}

}  // namespace

RDReportDefinition* definitionOf(QMTSLVStream& stream) {
  return definitionOfDocument(stream.document);
}

RDReportDefinition* definitionOf(QMArchive& archive) {
  return definitionOfDocument(archive.GetDocument());
}

// ---- The life

RDReportDefinition::RDReportDefinition(RDReportDocument* document)
    : document_(document),
      cubes_(std::make_unique<RDOLAPCubeManager>(*this)),
      database_(std::make_unique<DBDatabaseDefinition>(document)),
      fields_(std::make_unique<RDFieldManager>(this)) {
  if (document) settings.kind = ReportKind(document->reportKind);
}

// All that uses fields goes before the fields, and they before the database, which they release.
RDReportDefinition::~RDReportDefinition() {
  // This comes first: from here on reachesDocument answers false and ReportError is silent, so
  // nothing below can call back into the document.
  phase_ = Phase::Ending;
  for (FormulaReference* formula :
       {&recordSelection_, &groupSelection_, &recordSearch_, &groupSearch_, &supplementarySelection_})
    formula->Set(nullptr);
  // The definition stops listening before the elements go. Otherwise a notice of their deletion
  // could reach OnDependencyChanged, which deletes from the very list that is being emptied.
  auto deleteAll = [this](auto& list) {
    for (auto& item : list) item->RemoveDependent(this);
    list.DeleteAll();
  };
  deleteAll(recordSorts_);
  deleteAll(groupSorts_);
  deleteAll(burstingFields_);
  // The member is emptied before the loop, so nobody finds a half-released alert in it. Alerts are
  // counted and may live on in other hands, hence the owner is set to null.
  for (const Ref<RDReportAlert>& alert : std::exchange(alerts_, {})) {
    alert->RemoveDependent(this);
    alert->owner_ = nullptr;
  }
  DeleteAllAreaPairs();
  archivedObjects_.DeleteAll();
  ruler_.reset();
  fields_.reset();
  // The database is destroyed only with the members, after this body. Until then it must not call
  // a listener.
  database_->SetListener(nullptr);
}

ErrorCode RDReportDefinition::Initialize() {
  return Initialize(nullptr);
}

ErrorCode RDReportDefinition::Initialize(std::unique_ptr<DBDatabaseDefinition> database) {
  return Initialize(std::move(database), nullptr, true);
}

ErrorCode RDReportDefinition::Initialize(std::unique_ptr<DBDatabaseDefinition> database,
                                         std::unique_ptr<Printer> printer, bool withPagePair) {
  // Noted now, because the pointer is moved away below and would then be null in either case.
  const bool printerGiven = printer != nullptr;
  database_ = database ? std::move(database) : std::make_unique<DBDatabaseDefinition>();
  database_->SetOwner(document_);
  // The flag belongs to the main report, even when the database with the cubes is that of a
  // subreport.
  if (database_->CountCubes() > 0) document_->GetMainReport().SetOlapFlag(true);
  createPageResources(std::move(printer));

  // The phase is still Loading, so this setter and those below store their values without telling
  // anybody.
  SetCaseInsensitiveCompare(!database_->options().sqlDataCaseSensitive);
  // The qualified name is needed: inside the class, the plain one would find the member that
  // answers this database's own options.
  const DatabaseOptionsGroup& user = vr::GetDatabaseOptions();
  SetPerformGroupingOnServer(user.GroupingOnServer);
  SetShowAllHeadersOnDrillDown(user.ShowAllHeadersOnDrillDown);
  SetSuppressPrintingIfNoRecords(user.suppressPrintingIfNoRecords);
  settings.alwaysSortLocally = user.AlwaysSortLocally;
  settings.displayAlertsOnRefresh = GetNewReportOptions().displayAlertsOnRefresh;

  // An error here or in the next step returns before any area exists, and leaves the definition in
  // its loading phase.
  if (auto e = fields_->CreateSpecialVarFields()) return e;
  if (auto e = createBuiltInFormulas()) return e;
  createAreas(withPagePair);
  fields_->RegisterDatabaseCallbacks();
  // With a printer given, the definition stays busy until the caller itself calls FinishLoading.
  return printerGiven ? 0 : FinishLoading();
}

void RDReportDefinition::createPageResources(std::unique_ptr<Printer> printer) {
  if (!isMainReport()) return;
  // The printer comes first, since the font manager takes a plain pointer to it.
  printer_ = printer ? std::move(printer) : CreateDefaultPrinter();
  fonts_ = std::make_unique<FontManager>(printer_.get());
  measuring_ = std::make_unique<RDPaigeManager>(this);
}

ErrorCode RDReportDefinition::createBuiltInFormulas() {
  using enum FLFormulaKind;
  for (FLFormulaKind kind :
       {RecordSelection, GroupSelection, SupplementarySelection, RecordSearch, GroupSearch}) {
    // Formulas that are already there, such as those that were read with the report, are kept. So
    // this can be called again without harm to their texts.
    if (GetBuiltInFormula(kind)) continue;
    RDFormulaFieldDefinition* formula = nullptr;
    if (auto e = fields_->AddFormulaField({}, {kind}, formula)) return e;
    builtInFormula(kind)->Set(formula);
  }
  return 0;
}

// Pairs are added in the order that the lookups expect. The section list is built from them and
// must therefore come last.
void RDReportDefinition::createAreas(bool withPagePair) {
  if (withPagePair) pairs_.Add(std::make_unique<RDPageAreaPair>(this));
  pairs_.Add(std::make_unique<RDReportAreaPair>(this));
  pairs_.Add(std::make_unique<RDDetailArea>(this));
  BuildSectionList();
}

void RDReportDefinition::CreateStandardAreas() {
  // The detail area stands for all of them: if it exists, nothing is added, and if not, all three
  // pairs are made.
  if (!GetDetailArea()) createAreas(true);
}

void RDReportDefinition::DeleteAllAreaPairs() {
  // The list holds plain pointers to sections of the pairs, so it is emptied before they go.
  sections_.clear();
  // All dependents are told before the first pair is deleted, so that while they react, every pair
  // still exists.
  for (auto& pair : pairs_) pair->NotifyDependents(HintDeleted);
  pairs_.DeleteAll();
}

void RDReportDefinition::SuspendNotifications() {
  // Only a ready definition can be suspended. During loading the call changes nothing, and
  // FinishLoading then skips the search for lost totals.
  if (phase_ == Phase::Ready) phase_ = Phase::Suspended;
}

ErrorCode RDReportDefinition::FinishLoading(bool compileOnly) {
  // The phase must be Ready before the compiling below, because formulas do not compile while the
  // definition is busy.
  if (std::exchange(phase_, Phase::Ready) == Phase::Suspended) removeLostTotals(*fields_);
  // Opening a report logs on nowhere. What only a server can check is checked before the first run.
  GetSQLExpressionTextBuilder().asksServer = compileOnly;
  const ErrorCode result = guarded([&]() -> ErrorCode {
    if (auto e = CompileSelectionFormulas()) return e;
    return CheckSQLExpressions();
  });
  // Reached after an error too, since the result was kept and not returned at once. The builder
  // would otherwise stay in its restricted state.
  GetSQLExpressionTextBuilder().asksServer = true;
  if (compileOnly) return result;

  // A report opens in spite of what fails from here on. None of these errors may take the place of `result`.
  const QMErrorInfoPtr failure = result ? QMMakeCurrentError(result) : QMErrorInfoPtr();
  replacingPrinter_ = true;  // RealignGuidelineObjects waits: it runs once, below.
  static_cast<void>(fields_->FinishLoadingParameters());
  emptyCopiesOfSelection(*this);
  replaceUselessPrinter();
  replacingPrinter_ = false;
  // This must run before dissolveGuidelines, which sets free placement in every section. Sections
  // with free placement are passed over here, so in the other order no text would move.
  static_cast<void>(RealignGuidelineObjects());
  dissolveGuidelines();
  RefreshOlapGridHeadings(*this);
  return result ? QMSetCurrentError(failure) : 0;
}

ErrorCode RDReportDefinition::CompileSelectionFormulas() {
  QMErrorInfoPtr last;
  // An error does not stop the walk. If the first and third of three stale formulas fail, the
  // second is still compiled, and the error of the third is the answer.
  auto compile = [&](RDFormulaFieldDefinition& formula) {
    if (!formula.IsUsed() || formula.IsCompiled()) return true;
    if (auto e = formula.Compile()) last = QMMakeCurrentError(e);
    return true;
  };
  // The selections go ahead of the other formulas. Those that compiled are passed over when the
  // walk meets them again.
  for (FormulaReference* formula : {&recordSelection_, &groupSelection_, &supplementarySelection_})
    if (*formula) compile(**formula);
  fields_->ForEach<RDFormulaFieldDefinition>(compile);
  return last ? QMSetCurrentError(last) : 0;
}

ErrorCode RDReportDefinition::CheckSQLExpressions() {
  ErrorCode result;
  fields_->ForEach<RDSQLExpressionFieldDefinition>([&](RDSQLExpressionFieldDefinition& expression) {
    // Expressions known to be valid are not checked again. The first error makes the callback
    // answer false, and that error is returned.
    if (!expression.IsValid()) result = expression.Check();
    return !result;
  });
  return result;
}

// Objects stay where their guidelines have put them.
void RDReportDefinition::dissolveGuidelines() {
  ruler_.reset();
  for (RDSection* section : sections_) {
    if (section->GetRuler()) section->RemoveUnusedGuidelines(true);
    RDSectionOptions& options = section->GetDesignOptions();
    if (!options->freeFormPlacement) options.edit().freeFormPlacement = true;
  }
}

bool RDReportDefinition::isMainReport() const {
  // A definition without a document counts as a main report, and so gets page resources of its
  // own.
  return !document_ || !document_->IsSubreport();
}

RDReportDefinition* RDReportDefinition::GetParentDefinition() const {
  RDReportDocument* parent = document_ ? document_->GetParentDocument() : nullptr;
  return parent ? parent->GetReportDefinition() : nullptr;
}

RDReportDefinition& RDReportDefinition::GetMainDefinition() const {
  // Climbs through any depth of nesting and stops at the first report without a parent definition.
  // A main report answers itself.
  auto* report = const_cast<RDReportDefinition*>(this);
  while (RDReportDefinition* parent = report->GetParentDefinition()) report = parent;
  return *report;
}

SQLExpressionTextBuilder& RDReportDefinition::GetSQLExpressionTextBuilder() {
  if (!sqlBuilder_) sqlBuilder_ = std::make_unique<SQLExpressionTextBuilder>(*this);
  return *sqlBuilder_;
}

// ---- Telling the document

bool RDReportDefinition::reachesDocument() const {
  // Suspended is let through on purpose, though IsBusy counts it as busy: edits made in that phase
  // are still announced.
  return document_ && phase_ != Phase::Loading && phase_ != Phase::Ending;
}

void RDReportDefinition::Changed(ChangeCode code, QMChangeData* notice) {
  constexpr ChangeCode kChangesTitles[] = {
      ChangeGroups,           ChangeFormulaName,       ChangeFormulaText,      ChangeRunningTotalEdited,
      ChangeRunningTotalName, ChangeSQLExpressionText, ChangeSQLExpressionName};
  if (reachesDocument() && std::ranges::count(kChangesTitles, code)) takeStylesFromData(*this);
  // A view may close the report while it is told of the change. The document is held across
  // Notify, and afterwards `held` is asked before any member is touched, since this object may be
  // gone.
  std::optional<HeldDocument> held;
  if (reachesDocument()) held.emplace(*document_);
  Notify(code, notice);
  if (held && held->HasLostContents()) return;  // This definition has gone with them.
  MarkModified();
}

void RDReportDefinition::Notify(ChangeCode code, QMChangeData* notice) {
  // An open BusyScope silences the views only. MarkModified does not look at it, so Changed still
  // marks the document there.
  if (reachesDocument() && busyScopes_ == 0) document_->UpdateAllViews(nullptr, code, notice);
}

void RDReportDefinition::MarkModified() {
  if (reachesDocument()) document_->SetModified(true);
}

void RDReportDefinition::ReportError(ErrorCode code) {
  // Unlike notices, errors are passed on during loading too.
  if (document_ && phase_ != Phase::Ending) document_->ReportError(code);
}

void RDReportDefinition::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint != HintDeleted) return;
  dropDependency(recordSorts_, source, this);
  dropDependency(groupSorts_, source, this);
  dropDependency(burstingFields_, source, this);
}

// ---- The page

Printer* RDReportDefinition::GetPrinter() const {
  return GetMainDefinition().printer_.get();
}

FontManager* RDReportDefinition::GetFontManager() const {
  return GetMainDefinition().fonts_.get();
}

RDPaigeManager* RDReportDefinition::GetPaigeManager() const {
  return GetMainDefinition().measuring_.get();
}

// Subreports are as wide as the same paper, so their hosts hear of it too. Any host may delete a subreport
// then.
static void tellOfPrinter(RDReportDocument& main) {
  // Every report is kept alive before the first is told. A host that deletes a subreport then
  // leaves no dangling pointer here, only a report that may have lost its definition, which the
  // second loop tests.
  std::vector<Kept<RDReportDocument>> reports;
  forEachReport(main, [&](RDReportDocument& report) {
    report.Keep();
    reports.emplace_back(&report);
  });
  for (auto& report : reports)
    if (RDReportDefinition* definition = report->GetReportDefinition()) definition->Notify(ChangePrinter);
}

void RDReportDefinition::SetPrinter(std::unique_ptr<Printer> printer, bool notify) {
  RDReportDefinition& main = GetMainDefinition();
  // Does nothing without a printer, or before createPageResources has run for the main report.
  if (!printer || !main.fonts_) return;
  main.fonts_->SetPrinter(printer.get());
  // The fonts have already moved to the new printer. The old one lives until the end of this
  // function, so it outlasts the reset of the measuring context in OnPrinterChanged.
  const std::unique_ptr<Printer> old = std::exchange(main.printer_, std::move(printer));
  main.OnPrinterChanged();
  main.MarkModified();
  if (notify && main.reachesDocument()) tellOfPrinter(*main.document_);
}

void RDReportDefinition::OnPrinterChanged() {
  if (measuring_) measuring_->ResetDC();
  // Layouts measured with the old printer are dropped before the realignment, which depends on the
  // heights of the texts.
  for (RDSection* section : sections_) section->InvalidateLayouts();
  static_cast<void>(RealignGuidelineObjects());
  // Subreports measured with the same printer.
  for (int32_t i = 0; document_ && i < document_->GetSubreportCount(); ++i)
    if (RDReportDefinition* subreport = document_->GetSubreport(i)->GetReportDefinition())
      subreport->OnPrinterChanged();
}

void RDReportDefinition::RefreshDefaultPrinter() {
  if (printer_ && printer_->IsDefaultPrinter()) SetPrinter(reopen(*printer_), true);
}

void RDReportDefinition::replaceUselessPrinter() {
  if (!printer_ || printer_->HasDC()) return;
  // A printer that was chosen by name is opened anew first. Only a default printer without a
  // device context is replaced by an UnPrinter, which keeps its paper.
  if (!printer_->IsDefaultPrinter()) return SetPrinter(reopen(*printer_), true);
  const std::optional<DEVMODE>& paper = printer_->GetDevModeHandle();
  SetPrinter(std::make_unique<UnPrinter>(paper ? &*paper : nullptr), true);
}

void RDReportDefinition::RefreshObjectLayouts() {
  for (RDSection* section : sections_) section->RefreshObjectLayouts();
}

ErrorCode RDReportDefinition::RealignGuidelineObjects() {
  if (replacingPrinter_) return 0;
  for (RDSection* section : sections_) {
    if (section->GetSectionOptions()->freeFormPlacement) continue;
    for (int32_t i = 0; i < section->GetGuidelineCount(); ++i) {
      // Other kinds of guideline, and those with no objects attached, have nothing to align. The
      // first error ends the whole walk.
      auto* guideline = dynamic_cast<RDHorizontalGuideline*>(section->GetGuideline(i));
      if (!guideline || guideline->GetConnections().IsEmpty()) continue;
      if (auto e = guideline->AlignBaselineObjects()) return e;
    }
  }
  return 0;
}

void RDReportDefinition::SetPageMargins(const PageMargins& margins) {
  margins_ = margins;
  // The mark for an unset margin must survive unlimited, because GetPageMargins recognises by it
  // what the printer has to fill in.
  for (int32_t* margin : {&margins_.left, &margins_.right, &margins_.top, &margins_.bottom})
    if (*margin != PageMargins::kNotSet) *margin = limitedLength(*margin);
  Changed(ChangePageMargins);
}

bool RDReportDefinition::GetPageMargins(PageMargins& margins) const {
  margins = margins_;
  const auto own = {margins.left, margins.right, margins.top, margins.bottom};
  if (std::ranges::count(own, PageMargins::kNotSet) == 0) return true;
  // The printer's values overwrite all four, and Merge then puts the report's own back. With only
  // the left margin set, to 720, and a printer that knows nothing, the result is 720 and three
  // times 360, and the answer is false.
  const bool known = GetPrinterMargins(margins);
  margins.Merge(margins_);
  return known;
}

bool RDReportDefinition::GetPrinterMargins(PageMargins& margins) const {
  Printer* printer = GetPrinter();
  const bool known = printer && printer->GetPrintableMargins(margins);
  // A margin of 0 counts as not named. A printer that answers 250 on the left and 0 at the top
  // gives 250 and 360.
  for (int32_t* margin : {&margins.left, &margins.right, &margins.top, &margins.bottom})
    if (!known || *margin == 0) *margin = kUsualMargin;
  return known;
}

// ---- Options

void RDReportDefinition::setOption(bool& option, bool value, ChangeCode code, bool marksModified) {
  // The value is stored in any case. Being busy, or setting the same value again, only leaves out
  // the announcement.
  if (std::exchange(option, value) == value || IsBusy()) return;
  Notify(code);
  if (marksModified) MarkModified();
}

const DBReportOptions& RDReportDefinition::GetDatabaseOptions() const {
  return database_->options();
}

// The database selects and sorts as the report compares.
void RDReportDefinition::SetCaseInsensitiveCompare(bool on) {
  // Done even if the value stays the same or the definition is busy, so the two settings cannot
  // drift apart here. They are opposites: ignoring case means that the data is not case sensitive.
  if (database_) database_->options().sqlDataCaseSensitive = !on;
  if (std::exchange(caseInsensitive_, on) == on || IsBusy()) return;
  if (RDReportFormulaInterface* formulas = document_->GetFormulaInterface()) {
    // Results worked out in advance from comparing strings hold only for the old way: "a" = "A"
    // changes its answer. They are dropped before the formulas are compiled again.
    FLDropFoldedValues(*formulas, &FLProperties::ComparesStrings);
    static_cast<void>(CompileSelectionFormulas());  // a faulty one tells when it is evaluated
  }
  Notify(ChangeStringCompare);
  MarkModified();
}

StringCompare RDReportDefinition::GetStringCompare() const {
  return caseInsensitive_ ? QMStrCmpI : QMStrCmp;
}

void RDReportDefinition::SetSuppressPrintingIfNoRecords(bool on) {
  setOption(suppressIfNoRecords_, on, ChangeSuppressIfNoRecords);
}

void RDReportDefinition::SetShowAllHeadersOnDrillDown(bool on) {
  // The views are told, but the document is not marked as modified for this option.
  setOption(showAllHeaders_, on, ChangeShowAllHeaders, false);
}

// The server can group only with its indexes, and only when nulls stay nulls.
void RDReportDefinition::SetPerformGroupingOnServer(bool requested, bool notify) {
  // A request for true is stored as false while the database does not use its indexes.
  const bool on = requested && database_->options().useIndexForSpeed;
  if (on) database_->options().convertNullFieldToDefault = false;
  if (notify) setOption(groupOnServer_, on, ChangeGroupingOnServer);
  // This stores the value when `notify` is false. After setOption it changes nothing.
  groupOnServer_ = on;
}

void RDReportDefinition::SetMorePrintEngineErrorMessages(bool on) {
  if (!document_ || !isMainReport()) return;
  forEachReport(*document_, [&](RDReportDocument& report) {
    if (RDReportDefinition* definition = report.GetReportDefinition())
      definition->database_->options().morePrintEngineErrorMessages = on;
  });
}

void RDReportDefinition::SetOleItem(COleClientItem* item, bool deleteOld) {
  COleClientItem* old = std::exchange(oleItem_, item);
  // Setting the item that is already waiting must not delete it, since it goes on waiting.
  if (old && old != item && deleteOld) old->Delete(true);
}

// ---- Fields

void RDReportDefinition::PurgeUnusedSummaries() {
  fields_->PurgeUnusedSummaries();
  RefreshCrossTabs(*this);
}

bool RDReportDefinition::PurgeUnusedFields() {
  return fields_->PurgeUnusedFields();
}

void RDReportDefinition::ApplyParameterLinks() {
  fields_->ApplyParameterLinks(true);
}

void RDReportDefinition::ReleaseParameterLinks() {
  fields_->ApplyParameterLinks(false);
}

bool RDReportDefinition::HasFormulaWithFirstUsageFlag() const {
  return fields_->AnyUsedFormulaHasFirstUsageFlag();
}

void RDReportDefinition::AddBurstingField(std::unique_ptr<RDBurstingField> field) {
  // As a dependent, the definition hears when the field is deleted, and OnDependencyChanged then
  // takes it out of this list.
  burstingFields_.Add(std::move(field)).AddDependent(this);
}

}  // namespace vr
