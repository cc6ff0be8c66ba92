#include "report/document/reimport.h"

#include <filesystem>

#include "database/access/opened_database.h"
#include "database/access/registry/silent_log_on.h"
#include "database/access/table_driver.h"
#include "database/definition/database_definition.h"
#include "platform/system/file.h"
#include "report/bands/placed_objects.h"
#include "report/definition/change.h"
#include "report/definition/link_condition.h"
#include "report/definition/report_definition.h"
#include "report/definition/selection_text.h"
#include "report/document/kept_tables.h"
#include "report/document/report_document.h"
#include "report/document/report_tree.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "report/sources/parameters.h"

namespace vr {
namespace {

using SubreportLinks = std::unique_ptr<RDSubreportPromptingVarLinkObject>;

// Opening has made a current report of a file from before this version.
constexpr uint16_t kFirstVersionToKeep = 5;

// Opening another report into the tree must leave the main report as it was.
class MainReportState {
 public:
  explicit MainReportState(RDReportDocument& main)
      : main_(main),
        saveData_(main.IsSaveDataWithReport()),
        saveSummaries_(main.IsSecondSavedDataFlag()),
        modified_(main.IsModified()),
        date_(main.modificationDate) {}

  void restoreSavedDataFlags() const {
    main_.SetSaveDataWithReport(saveData_);
    main_.SetSecondSavedDataFlag(saveSummaries_);
  }
  void restoreModified() const {
    main_.SetModified(modified_, ModificationDate::Keep);
    main_.modificationDate = date_;
  }

 private:
  RDReportDocument& main_;
  bool saveData_, saveSummaries_, modified_;
  DateTime date_;
};

// Answers nothing for a pipe or a device, and opens neither: even that would disturb them.
std::optional<FileStatus> statusOfPlainFile(const std::string& path) {
  std::error_code unreadable;
  return std::filesystem::is_regular_file(path, unreadable) ? fileStatus(path) : std::nullopt;
}

// The document was read from a private copy of its file. From now on it is a subreport like any other.
void DetachFromFile(RDReportDocument& subreport) {
  const std::string path = subreport.GetMainReport().GetPathName();
  KeepTablesElsewhere(subreport, path, DBRelativePaths::BecomeWhole);
  subreport.SetPathName(path, /*addToRecentFiles=*/false);
  forEachReport(subreport, [&](RDReportDocument& each) {
    each.GetReportDefinition()->GetDatabaseDefinition().SetReportPath(path);
  });
  if (subreport.fileVersion.major < kFirstVersionToKeep) subreport.fileVersion = kCurrentFileVersion;
  subreport.SetModified(true);
}

// ---- Links

ErrorCode findParameter(RDFieldManager& fields, const RDPromptingVarFieldDefinition& old,
                        RDPromptingVarFieldDefinition*& parameter) {
  parameter = fields.FindParameterFieldByName(old.GetName());
  if (parameter) return 0;
  if (auto e = fields.AddParameterField(old.GetName(), old.GetValueType(), old.settings(), parameter))
    return e;
  fields.ResolveParameterLinks();
  return 0;
}

// The field that a link compares must still be there: without its clause the subreport would show all
// records.
ErrorCode findComparedField(RDFieldManager& fields, const RDFieldDefinition* old, RDFieldDefinition*& field) {
  field = nullptr;
  if (!old) return 0;  // The link only fills the parameter.
  if (auto e = fields.FindFieldByName(old->GetFormulaName(), field)) return e;
  return field ? 0 : QMSetError(error::notSupported);
}

ErrorCode RebuildSubreportLinks(const RDSubreportPromptingVarLinkObject& old, RDFieldManager& fields,
                                SubreportLinks& links, bool& changed) {
  links = std::make_unique<RDSubreportPromptingVarLinkObject>();
  for (auto& link : old.GetLinks()) {
    if (!link->IsComplete()) {
      changed = true;
      continue;
    }
    RDPromptingVarFieldDefinition* parameter = nullptr;
    RDFieldDefinition* compared = nullptr;
    if (auto e = findParameter(fields, *link->GetParameterField(), parameter)) return e;
    if (auto e = findComparedField(fields, link->GetSubreportField(), compared)) return e;
    links->AddLink(parameter, link->GetMainReportField(), compared);
  }
  return 0;
}

// What a formula selects, in parentheses. Comments alone select nothing, and stay above the first condition.
// A text that does not compile may select something.
std::string textToNarrow(RDFormulaFieldDefinition& formula) {
  const std::string& text = formula.GetFormulaText();
  if (text.empty()) return {};
  const bool selects = formula.Compile() || ParseSelectionFormula(formula);
  return selects ? parenthesized(text) : text + "\r\n";
}

// Adds "({Orders.Customer} = {?Customer})", or in the Basic syntax a statement, for each link to the
// selection of records, or of groups if the subreport's field has no value earlier.
ErrorCode RebuildLinkFormulas(RDReportDefinition& report, const RDSubreportPromptingVarLinkObject& links) {
  for (RDFormulaFieldDefinition* formula :
       {report.GetRecordSelectionFormula(), report.GetGroupSelectionFormula()}) {
    const bool ofGroups = formula == report.GetGroupSelectionFormula();
    const FLSyntax syntax = formula->HasText() ? formula->GetSyntax() : FLSyntax::Vantrel;
    std::string text = textToNarrow(*formula);
    for (auto& link : links.GetLinks()) {
      const RDFieldDefinition* field = link->GetSubreportField();
      if (!field || field->IsEvaluatedWhilePrintingRecords() != ofGroups) continue;
      const std::string column = field->GetFormulaReference(),
                        parameter = link->GetParameterField()->GetFormulaReference();
      if (syntax == FLSyntax::Basic)
        text = TextWithLinkCondition(*formula, column + "=" + parameter);
      else
        text +=
            (text.empty() || text.ends_with('\n') ? "(" : "\r\nand\r\n(") + column + " = " + parameter + ")";
      if (auto e = report.SetSelectionFormula(*formula, text, syntax)) return e;
    }
  }
  return 0;
}

// ---- The exchange

// A set with an option word has stored values. Those for the old subreport would not suit the new one.
void dropParameterSetsOf(RDReportDocument& subreport) {
  const std::vector<DSReportParameters*> sets = subreport.GetParameterSets();
  for (auto set = sets.rbegin(); set != sets.rend(); ++set)
    if ((*set)->GetReport() == &subreport || ((*set)->optionWord && (*set)->Find(subreport)))
      subreport.RemoveParameterSet(**set);
}

DBConnectionRecord& connectionOf(const RDReportDocument& report) {
  return report.GetReportDefinition()->GetDatabaseDefinition().GetOpenedDatabase().Connection();
}

// The file has no passwords, and a log-on ends with the last table that uses it, which may be one of the old
// subreport. So the new tables find theirs before that goes, among all that have been given.
void goOnWithLogOns(RDReportDocument& main, const RDReportDocument& old, const RDReportDocument& fresh) {
  const DBSilentLogOn nobodyIsAsked;
  std::shared_ptr<DBSession> session;
  // A server that is away is waited for only once.
  static_cast<void>(forEachReport(main, [&](const RDReportDocument& each) -> ErrorCode {
    for (const auto& table : connectionOf(each).Tables())
      if (table->isServerTable && table->logOn && !table->logOn->password.empty())
        if (auto e = DBReadyTableSession(connectionOf(each), *table, session)) return e;
    return 0;
  }));
  for (const auto& before : connectionOf(old).Tables())
    for (const auto& table : connectionOf(fresh).Tables())
      if (before->session != kNoSession && DBTablesOnSameServer(*before, *table) &&
          !DBReadyTableSession(connectionOf(fresh), *table, session) && table->session == before->session)
        *table->logOn = *before->logOn;
}

// Nothing here can fail.
void exchange(RDSubreportObject& object, RDReportDocument& old, RDReportDocument& fresh,
              SubreportLinks links) {
  RDReportDocument& main = *old.GetParentDocument();
  main.ClearHistory();  // Its commands may keep objects of the old subreport.
  dropParameterSetsOf(old);
  object.SetPromptingVarLinks(std::move(links));
  object.SetSubreportNumber(fresh.GetSubdocumentNumber());
  main.DestroySubdocument(old);
  fresh.SetModified(true);
  TellObjectChanged(object, ChangeObjectContent);
}

}  // namespace

std::string FreeSubreportName(RDReportDocument& subreport, const std::string& wanted) {
  std::string name = wanted;
  for (int n = 1; subreport.FindSubreportByName(name, &subreport); ++n)
    name = wanted + (n < 10 ? " - 0" : " - ") + std::to_string(n);
  return name;
}

ErrorCode OpenAsSubreport(RDReportDocument& main, const std::string& path, RDReportDocument*& subreport) {
  subreport = nullptr;
  const std::optional<FileStatus> file = statusOfPlainFile(path);
  if (!file) return QMSetError(error::dosError);
  const MainReportState before(main);
  RDReportDocument* fresh = main.CreateSubreport();
  if (!fresh) return QMSetError(error::memoryFull);
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    const ErrorCode notOpened = fresh->OpenDocumentFile(path, QMDoc::OpenWithoutData, /*privateCopy=*/true);
    before.restoreSavedDataFlags();  // A report that is read sets them for the whole tree.
    if (notOpened) return QMSetError(error::dosError);
    fresh->importInfo = SubreportImportInfo(path, fresh->modificationDate, file->modified);
    DetachFromFile(*fresh);
    if (auto e = fresh->GetReportDefinition()->ConvertPageAreasToReportAreas()) return e;
    return fresh->GetReportDefinition()->CompileSelectionFormulas();
  });
  if (!failure) {
    subreport = fresh;
    return 0;
  }
  const QMErrorInfoPtr cause = QMMakeCurrentError(failure);
  main.DestroySubdocument(*fresh);
  before.restoreModified();
  return QMSetCurrentError(cause);
}

bool NeedsReimport(const SubreportImportInfo& info, ReimportMode mode) {
  const bool onRequest = mode == ReimportMode::OnRequest;
  if (info.path.empty() || (info.onlyOnRequest && !onRequest)) return false;
  const std::optional<FileStatus> file = statusOfPlainFile(info.path);
  return file && (onRequest || info.IsFileTimeDifferent(file->modified));
}

ErrorCode ReimportSubreport(RDSubreportObject& object, ReimportMode mode, ReimportResult& result) {
  result = {};
  RDReportDocument* old = object.GetSubreportDocument();
  if (!old) return QMSetError(error::notSupported);
  RDReportDocument& main = *old->GetParentDocument();
  const SubreportImportInfo& info = old->importInfo;
  const MainReportState before(main);
  RDReportDocument* fresh = nullptr;
  if (auto e = OpenAsSubreport(main, info.path, fresh)) return e;
  SubreportLinks links;
  bool unchanged = false;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    SubreportImportInfo& imported = fresh->importInfo;
    unchanged = mode != ReimportMode::OnRequest && imported.importDate == info.importDate &&
                imported.importTime == info.importTime;
    if (unchanged) return 0;

    imported.onlyOnRequest = info.onlyOnRequest;
    fresh->SetReportName(old->GetReportName());
    goOnWithLogOns(main, *old, *fresh);
    RDReportDefinition& definition = *fresh->GetReportDefinition();
    if (!object.GetPromptingVarLinks()) return 0;
    if (auto e = RebuildSubreportLinks(*object.GetPromptingVarLinks(), definition.GetFieldManager(), links,
                                       result.linksChanged))
      return e;
    return RebuildLinkFormulas(definition, *links);
  });
  if (failure || unchanged) {
    const QMErrorInfoPtr cause = failure ? QMMakeCurrentError(failure) : QMErrorInfoPtr();
    links = nullptr;
    result = {};
    main.DestroySubdocument(*fresh);
    before.restoreModified();
    return failure ? QMSetCurrentError(cause) : 0;
  }
  exchange(object, *old, *fresh, std::move(links));
  result.done = true;
  return 0;
}

void CheckSubreportsForReimport(std::span<RDReportDocument* const> subreports, ReimportMode mode) {
  for (RDReportDocument* subreport : subreports) {
    const RDReportDocument* main = subreport->GetParentDocument();
    RDSubreportObject* object = main && main->GetReportDefinition()
                                    ? FindSubreportObjectForDocument(*main->GetReportDefinition(), *subreport)
                                    : nullptr;
    ReimportResult result;
    if (object && NeedsReimport(subreport->importInfo, mode))
      static_cast<void>(ReimportSubreport(*object, mode, result));
  }
}

}  // namespace vr
