// One report: a main report, or a subreport inside one. Each has its own definition, formula variables and
// data sources; print date, saved-data settings and spill storage are the main report's.
#pragma once
#include <memory>
#include <span>
#include <string>

#include "framework/document.h"
#include "platform/com/class_factory.h"
#include "platform/com/connection.h"
#include "report/document/formats.h"

namespace vr {

enum class FLSyntax : int32_t;
class DSDataSourceManager;
class DSReportParameters;
class RDArea;
class RDReportDefinition;
class RDReportFormulaInterface;
class ReportFormatter;
class ReportJob;
class SaveScope;
class SpillStorage;
struct SubreportImportInfo;

class RDReportDocument : public Parts<QMDoc, Connectable> {
 public:
  RDReportDocument();  // OnNewDocument or OpenDocumentFile gives it a definition
  RDReportDocument(RDReportDocument& parent, uint32_t number);
  ~RDReportDocument() override;

  // ---- The tree
  RDReportDocument* GetParentDocument() const {
    return static_cast<RDReportDocument*>(QMDoc::GetParentDocument());
  }
  RDReportDocument& GetMainReport() { return static_cast<RDReportDocument&>(GetRootDocument()); }
  const RDReportDocument& GetMainReport() const {
    return const_cast<RDReportDocument*>(this)->GetMainReport();
  }
  bool IsSubreport() const { return !IsRootDocument(); }
  int32_t GetSubreportCount() const { return int32_t(GetSubdocuments().size()); }
  RDReportDocument* GetSubreport(int32_t index) const;  // null past the end
  RDReportDocument* FindSubreportById(uint32_t number) const;
  bool FindSubreportByName(std::string_view name, const RDReportDocument* ignored);
  RDReportDocument* CreateSubreport() { return static_cast<RDReportDocument*>(CreateSubdocument()); }
  bool AreSubreportLinksCurrent() const;
  ErrorCode RefreshSubreportLinks();
  void DropUnreferencedSubreports();

  // ---- What it holds
  const std::string& GetReportName() const { return reportName_; }
  void SetReportName(std::string name) { reportName_ = std::move(name); }
  RDReportDefinition* GetReportDefinition() const { return definition_.get(); }
  // Readers call it before they read the nested records, which ask the document for the definition.
  void SetReportDefinition(std::unique_ptr<RDReportDefinition>);
  bool ResetReportDefinition();
  RDReportFormulaInterface* GetFormulaInterface();  // made on first use; null after a reported error
  DSDataSourceManager* GetDataSourceManager() const { return sources_.get(); }
  SpillStorage* GetSpillStorage();
  ErrorCode GetPrintExportJob(ReportJob*&);  // made on first use
  ErrorCode PrepareObjectNames();
  void MarkSavedDataStale();
  void InvalidateData();

  FileVersion fileVersion = kCurrentFileVersion;  // that it was read from, or last written in
  int32_t definitionFlag = 0;                     // a ReportKind; every definition of the document copies it
  FLSyntax lastFormulaSyntax{};                   // of the formula text that a client got last

  // ---- Kept by the main report
  int32_t GetPrintDate() const;  // -1: not set
  int32_t GetPrintTime() const;
  DateTime GetPrintDateTime() const;
  void SetPrintDate(int32_t date, bool fixed);
  void SetPrintTime(int32_t time, bool fixed);
  bool IsPrintDateFixed() const;
  bool IsClosing() const;  // this report, or one that holds it
  void SetClosing(bool);
  bool GetOlapFlag() const;
  void SetOlapFlag(bool);
  bool AnyReportHasOlapCubes();
  uint16_t BumpDataReadCounter();
  bool IsDataModifiedFor(uint32_t seconds) const;

  void SetMessagePumping(bool);
  bool IsMessagePumping() const;
  bool PumpMessages();
  bool RunIdleUntilMessage();

  // ---- Formatted pages and the parameters that they were made with
  ReportFormatter* FindFormatter(int32_t kind, const DSReportParameters*) const;
  // The report knows a set for as long as somebody holds it; it holds those that it has loaded itself.
  const std::vector<DSReportParameters*>& GetParameterSets() const { return parameterSets_; }
  void AddParameterSet(DSReportParameters&);  // not when an equal one is there
  void RemoveParameterSet(DSReportParameters&);
  void DropParameterSetsWithoutValues();
  ErrorCode CreateFormatter(int32_t kind, DSReportParameters*, bool option);
  void ResetFormatters(bool recursive);
  void DiscardFormattedPages(bool alsoStates, bool recursive);
  void BeginPrintFormatting();
  void EndPrintFormatting();
  bool IsPrintFormatting() const;

  // ---- Changes
  void UpdateAllViews(QMView* sender, int32_t hint = 0,
                      QMChangeData* = nullptr) override;  // also: NotifyChange
  void SetModified(bool modified, bool keepDate = false) override;
  HRESULT RecordChange(const GUID& iid);  // of the object model: ends undo and redo
  ErrorCode ConfirmAndSubmitCommand(std::unique_ptr<QMCommand>);
  void BroadcastRefreshState(bool);
  // The id under which clients find a member or a named object; DISP_E_UNKNOWNNAME when nobody has the name.
  HRESULT GetDispatchIdOfName(std::string_view name, int32_t& id);

  // ---- Events for clients. The formatting information is the current one while they handle a page's.
  bool FireNoData();  // whether they cancel
  void FireBeforeFormatPage(int32_t page, IDispatch* formattingInfo);
  void FireAfterFormatPage(int32_t page, IDispatch* formattingInfo);
  bool FireFieldMapping(VARIANT& reportFields, const VARIANT& databaseFields);  // whether to use the default
  void SetCurrentFormattingInfo(IDispatch* info) { formattingInfo_ = ComPtr<IDispatch>(info); }
  IDispatch* GetCurrentFormattingInfo() const { return formattingInfo_.get(); }

  // ---- Saved data
  bool IsSaveDataWithReport() const { return saveData_; }
  bool IsSecondSavedDataFlag() const { return secondSavedDataFlag_; }
  void SetSaveDataWithReport(bool on, bool internal = false);
  void SetSecondSavedDataFlag(bool on, bool internal = false);
  bool HasSavedData(bool thisReportOnly);
  ErrorCode DiscardAllSavedData();

  // ---- The file
  ErrorCode SaveToFile(const std::string& path, bool withData, FileFormat = FileFormat::Current);
  SaveScope* GetSaveScope();  // of the save that is running; null outside one
  bool ClearSelectionFieldValues();
  bool ApplyDocumentProperties();

  // ---- What a report's document does differently
  bool InitNewContents() override;
  void OnCloseDocument() override;
  void DiscardContents() override;  // also: CloseSubdocumentContents
  void SetTitle(std::string) override;
  bool SetSavePreview(bool) override;
  bool IsFeatureSupported(uint16_t) const override;
  void ExtensionHookA() override;
  void ExtensionHookB() override;
  bool ReportError(ErrorCode) override;
  bool ReportErrorQuery(ErrorCode, bool& cancel) override;
  ErrorCode GetLastError() const { return lastError_; }

 protected:
  Kept<QMDoc> CreateSubdocumentObject(uint32_t number) override;
  void OnFinalRelease() override;
  std::vector<CConnectionPoint*> connectionPoints() override { return {&events_, &changes_}; }
  void ReportSaveLoadError(const std::string&, ErrorCode, bool) override {}  // callers get the code
  std::string GetFileExtension() const override;

 private:
  void releaseParts();
  void forEachArea(void (RDArea::*step)());
  void UpdateDesignerProxies(int32_t hint, QMChangeData*);
  void FireChangeToSinks(int32_t hint, QMChangeData*);
  void fireEvent(int32_t dispatchId, std::span<VARIANT> lastFirst);
  void firePageEvent(int32_t dispatchId, int32_t page, IDispatch* formattingInfo);

  ModuleLock moduleLock_;
  CConnectionPoint events_, changes_;
  ComPtr<IDispatch> formattingInfo_;

  std::string reportName_;
  std::unique_ptr<SpillStorage> spillStorage_;  // of the main report
  std::unique_ptr<RDReportDefinition> definition_;
  std::unique_ptr<RDReportFormulaInterface> formulaInterface_;
  std::unique_ptr<DSDataSourceManager> sources_;
  QMOwnerArray<ReportFormatter> formatters_;
  std::vector<DSReportParameters*> parameterSets_;
  std::unique_ptr<ReportJob> job_;

  DateTime printDateTime_{-1, -1};
  bool printDateFixed_ = false;
  bool saveData_ = false, secondSavedDataFlag_ = false;  // the second only with the first
  bool savedDataPromptDone_ = false;
  bool dataModifiedSinceSave_ = false;
  bool closing_ = false, printFormatting_ = false, olap_ = false, messagePumping_ = true;
  uint16_t dataReadCounter_ = 0;
  ErrorCode lastError_;
};

}  // namespace vr
