// One report: a main report, or a subreport inside one. Each has its own definition, formula variables and
// data sources; print date, saved-data settings and spill storage are the main report's.
#pragma once
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>

#include "framework/base/ref.h"
#include "framework/document/document.h"
#include "platform/com/class_factory.h"
#include "platform/com/connection.h"
#include "report/document/formats.h"
#include "report/objects/subreport_import.h"

namespace vr {

enum class FLSyntax : int32_t;
class DSChartInterface;
class DSDataSourceBase;
class DSDataSourceManager;
class DSRecordReader;
class DSReportParameters;
class PrintExportJob;
class RDArea;
class FLVariableValueSet;
class RDReportDefinition;
class RDReportFormulaInterface;
class ReportFaces;
class ReportFormatter;
class ReportInfo;
class ReportView;
class SaveScope;
class SpillStorage;
struct ReadLimitTracker;

// Identifies the designer that hosts the report. It is only stored.
struct DesignerIdentity {
  GUID first, second;
  uint32_t firstValue = 0, secondValue = 0x4000;
  bool operator==(const DesignerIdentity&) const = default;
  ErrorCode Transfer(FieldSink&);
};

struct ReportAnalysis {
  // For a save in the older format: the records themselves are selected and in order, and have all values.
  bool direct = false;
  bool force = false;  // Analyses again even if nothing has changed.
};

struct SavedDataCheck {
  bool read = false;         // Reads the records that are missing.
  bool olderFormat = false;  // The data are to be saved in the older format.
  bool onlyLook = false;     // Leaves all data sources as they are.
};

struct PageDiscarding {
  bool alsoStates = false;  // The states at which the pages begin go too.
  bool recursive = false;   // So do the pages of subreports.
};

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
  // False while a subreport's links are not checked, or one lacks its field or parameter. The next function
  // checks them, and drops those.
  bool AreSubreportLinksCurrent() const;
  ErrorCode RefreshSubreportLinks();
  void DropUnreferencedSubreports();

  // ---- What it holds
  const std::string& GetReportName() const { return reportName_; }
  void SetReportName(std::string name) { reportName_ = std::move(name); }
  RDReportDefinition* GetReportDefinition() const { return definition_.get(); }
  // Readers call it before they read the nested records, which ask the document for the definition.
  void SetReportDefinition(std::unique_ptr<RDReportDefinition>);
  bool ResetReportDefinition();  // Drops all contents. The caller then initializes the new definition.
  RDReportFormulaInterface* GetFormulaInterface();  // made on first use; null after a reported error
  DSDataSourceManager* GetDataSourceManager() const { return sources_.get(); }
  SpillStorage* GetSpillStorage();
  ErrorCode GetPrintExportJob(PrintExportJob*&);  // made on first use
  // Draws the charts of this report. Made on first use; null if that failed.
  const std::shared_ptr<DSChartInterface>& GetChartInterface();
  // Gives all parts of the main report and its subreports the names that an export to XML needs.
  ErrorCode PrepareObjectNames();
  // These two do the same: the next run finds out whether the records still serve the report.
  void MarkSavedDataStale();
  void InvalidateData();

  FileVersion fileVersion = kCurrentFileVersion;  // The version that it was read from, or last written in.
  int32_t reportKind = 0;                         // a ReportKind; every definition of the document copies it
  FLSyntax formulaSyntax{};                       // In which clients write the texts of formulas.
  FLSyntax lastFormulaSyntax{};                   // The syntax of the formula text that a client got last.

  SubreportImportInfo importInfo;
  DesignerIdentity designerIdentity;

  // Streams that others keep in the report's file. Those with ".data" in their name belong to the saved data.
  QMFileBase* AddSpillStream(std::string name);  // null when it cannot be made
  QMFileBase* FindSpillStream(std::string_view name) const;

  // ---- Kept by the main report
  int32_t GetPrintDate() const;  // Answers -1 if it is not set.
  int32_t GetPrintTime() const;
  DateTime GetPrintDateTime() const;
  // A fixed date or time stays from one run to the next.
  // Call these two on the main report: its date and time hold for its subreports too.
  void SetPrintDate(int32_t date, bool fixed);
  void SetPrintTime(int32_t time, bool fixed);
  // Call it where a run begins, before its records are prepared: they and their totals, pages and files have
  // one date and time. These become now, unless a client has set others.
  void RenewPrintDate();
  // The same for a printing or an export; it discards the formatted pages. A viewer's next ones have their
  // former date all the same: ReturnToViewedPrintDate brings it back, and answers whether it has.
  void RenewPrintDateForOutput(bool isViewed);
  bool ReturnToViewedPrintDate();
  void UsePrintDate();  // Gives it to the formulas of the whole report. What is not set becomes now.
  bool IsPrintDateFixed() const;
  bool IsClosing() const;  // Also true while a report that holds this one is closing.
  void SetClosing(bool);
  // Whether the report rests on cubes. This is only stored, and told to hosts.
  bool GetOlapFlag() const;
  void SetOlapFlag(bool);
  bool AnyReportHasOlapCubes();
  uint16_t BumpDataReadCounter();           // Gives a data source the number of its next run.
  ReadLimitTracker* GetReadLimits() const;  // Null without limits.
  // Nothing here but tests sets any limits.
  void SetReadLimits(std::unique_ptr<ReadLimitTracker>);
  // Whether there are changes that are not saved, and the last one is at least so old. Nothing here calls it.
  bool IsDataModifiedFor(uint32_t seconds) const;

  // Whether reading and other long work serves window messages meanwhile, so that windows stay alive.
  void SetMessagePumping(bool);
  bool IsMessagePumping() const;
  bool PumpMessages();         // Serves those that wait. Answers false, and does nothing, while it is off.
  bool RunIdleUntilMessage();  // Serves one message, or does idle work. Answers whether another one waits.

  // ---- Formatted pages and the parameters that they were made with
  ReportFormatter* FindFormatter(const DSDataSourceBase*, const DSReportParameters*) const;
  // The report knows a set for as long as somebody holds it; it holds those that it has loaded itself.
  const std::vector<DSReportParameters*>& GetParameterSets() const { return GetMainReport().parameterSets_; }
  void AddParameterSet(DSReportParameters&);  // Does nothing if an equal set is there.
  // The same, and the report keeps the set until it is removed.
  void KeepParameterSet(Ref<DSReportParameters>);
  void RemoveParameterSet(DSReportParameters&);
  // Despite its name it drops those with values, too: data were discarded, and the next run asks again.
  void DropParameterSetsWithoutValues();
  ErrorCode CreateFormatter(DSDataSourceBase&, DSReportParameters*);
  void ResetFormatters(bool recursive);
  bool HasFormatters() const { return formatters_.GetSize() > 0; }
  bool HasBegunFormatting();  // also if only a subreport has
  void DiscardFormattedPages(PageDiscarding);
  // Call these two around a run of the report and its subreports. Until it ends, the design cannot be
  // changed, also that of the reports around it.
  void BeginPrintFormatting();
  void EndPrintFormatting();
  bool IsPrintFormatting() const;  // also while only one of its subreports runs

  // ---- Changes
  // Also called NotifyChange.
  void UpdateAllViews(QMView* sender, int32_t hint = 0, QMChangeData* = nullptr) override;
  void SetModified(bool modified, ModificationDate = ModificationDate::Renew) override;
  // Notes a change that came through the object model, which ends undo and redo.
  ErrorCode RecordChange();
  // Asks the user first if the command cannot be undone. A No answers 0, and nothing has happened.
  ErrorCode ConfirmAndSubmitCommand(std::unique_ptr<QMCommand>);
  // Tells the views of the whole tree: false before records are read for an older save, true afterwards.
  void BroadcastRefreshState(bool);
  ReportFaces& GetFaces();  // made on first use

  // ---- Sections and objects are members of their report, and of the reports around it: "Section3", or
  // "Subreport1_Section3" after the name of the subreport's object. Their ids are stored with them.
  // Answers the id of such a member, or of one of IReport; DISP_E_UNKNOWNNAME when nobody has the name.
  HRESULT GetDispatchIdOfName(std::string_view name, int32_t& id);
  int32_t GetMemberId(QMNamedObjectWithProxy&);  // An object without an id gets one.
  // Null when none of them has the id. Ask IReport first: an id of its own costs a walk here.
  QMNamedObjectWithProxy* FindMember(int32_t id);

  // ---- Events for clients. While they handle a page's, they can ask its reader for values.
  bool HasEventSinks() const { return events_.hasSinks(); }
  bool FireNoData();  // Answers whether the clients cancel.
  void FireBeforeFormatPage(int32_t page, DSRecordReader*);
  void FireAfterFormatPage(int32_t page, DSRecordReader*);
  // Answers whether to use the default mapping.
  bool FireFieldMapping(VARIANT& reportFields, const VARIANT& databaseFields);

  // ---- The values that the variables of formulas have when page 1 begins. The document holds a reference.
  void SetVariableValues(FLVariableValueSet*);
  const FLVariableValueSet* GetVariableValues() const { return variableValues_.get(); }  // Usually null.

  // ---- Saved data (saved_data_settings.cpp)
  bool IsSaveDataWithReport() const { return saveData_; }
  // Whether summaries are saved with the data.
  bool IsSecondSavedDataFlag() const { return saveSummaries_; }
  // These two change the whole tree; with `internal` only this report and the subreports below it.
  void SetSaveDataWithReport(bool on, bool internal = false);
  void SetSecondSavedDataFlag(bool on, bool internal = false);
  bool HasSavedData(bool thisReportOnly);  // Else all subreports must have some, too.
  ErrorCode DiscardAllSavedData();
  ErrorCode AnalyseAllReports(ReportAnalysis);
  // `complete`: no records are missing for the parameter sets. `usable`: a save can take what is there.
  ErrorCode CheckSavedDataComplete(bool& complete, bool& usable, SavedDataCheck);
  void PrepareSavedDataForSave(bool& cancel, bool olderFormat);  // May leave the data out of the next save.
  void DropAllSourcesWithoutSavedData();
  void AbandonSavedData();  // Gives up saved data that could not be loaded.

  static constexpr uint16_t kSaveDataCommand = 45074, kOlapFlagCommand = 45267;
  struct CommandState {
    bool enabled, checked;
  };
  bool OnCommand(uint16_t id);  // Answers false if the command is none of the document's.
  CommandState GetCommandState(uint16_t id) const;
  void ToggleSaveData();

  // ---- The file (report_file.cpp). The argument of a save is its FileFormat.
  ErrorCode OpenDocumentFile(const std::string& path, OpenMode, bool privateCopy = false) override;
  ErrorCode SaveDocumentFile(const std::string& path, intptr_t format = 0) override;
  ErrorCode SaveWithVersionCheck();
  bool SaveModifiedPrompt() override;
  // Saving to another path than its own writes a copy. A report that saves its data anyway does so also
  // without `withData`.
  ErrorCode SaveToFile(const std::string& path, bool withData, FileFormat = FileFormat::Current);
  SaveScope* GetSaveScope();  // The scope of the save that is running; null outside one.
  // Call these after a change of the selections, and of the author or title: records remember their texts.
  // Both always answer true. Nothing here calls the first.
  bool ClearSelectionFieldValues();
  bool ApplyDocumentProperties();
  void LoadContents(bool withoutData) override;
  void WriteContents(intptr_t format) override;
  void ReleaseStorage() override;
  ErrorCode ReopenStorage() override;
  // The stream is dropped as soon as that is safe.
  void DropLoadedStream(uint32_t id, std::string_view baseName);
  // The next save removes the stream, if it saves in place.
  void ReplaceAtNextSave(uint32_t id, std::string_view baseName);
  bool warnAboutOlderFormat = true;  // every save sets it again

  // ---- Names of the file
  struct SubstituteFile {  // The file under whose name a host knows the report. Nothing here sets one.
    std::string name;
    bool flag = false;    // the host's own; the engine only keeps it
    int32_t number = -1;  // -1 means that there is no substitute.
  };
  void SetSubstituteFile(SubstituteFile file) { substitute_ = std::move(file); }
  bool HasOwnSubstituteName() const { return substitute_.number != -1; }
  bool GetSubstituteFlag() const { return GetMainReport().substitute_.flag; }
  const std::string& GetSubstituteName() const override;
  bool HasSubstituteName() const override;
  void ClearSubstituteName() override;
  std::string GetDefaultSaveName(bool replace) const override;
  void GetFileFilter(std::string& filter, QMDWordArray& formats) const override;
  void SetPathName(const std::string&, bool addToRecentFiles = true) override;
  std::string temporaryFile;  // deleted when the report is saved or closed
  void DeleteTemporaryFile();

  // ---- The records (report_records.cpp, report_archive.cpp, parameters_stream.cpp)
  static constexpr uint16_t kDocumentTag = 100;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&, bool withoutData);
  // Reads the older form, which is never written.
  ErrorCode SerializeEx(QMArchive&, intptr_t withoutData = 0) override;
  ErrorCode FinishDocumentLoad();
  ErrorCode GatherReportInfo(ReportInfo&);
  ErrorCode WriteReportInfo();
  ErrorCode SaveParametersStream(SaveFormat);
  ErrorCode WriteParameterRecords(QMTSLVStream&);
  ErrorCode LoadParametersStream(SaveFormat);
  ErrorCode ReadParameterRecords(QMTSLVStream&);
  ErrorCode LoadArchiveParametersStream();

  // ---- What a report's document does differently
  bool InitNewContents() override;
  void OnCloseDocument() override;
  void DiscardContents() override;  // Also called CloseSubdocumentContents.
  void SetTitle(std::string) override;
  bool SetSavePreview(bool) override;
  bool IsFeatureSupported(uint16_t) const override;
  // Nothing here calls these two. They take the system's formats, and the default printer, as they are now.
  void ExtensionHookA() override;
  void ExtensionHookB() override;
  bool ReportError(ErrorCode) override;
  bool ReportErrorQuery(ErrorCode, bool& cancel) override;
  ErrorCode GetLastError() const { return lastError_; }

 protected:
  Kept<QMDoc> CreateSubdocumentObject(uint32_t number) override;
  void OnFinalRelease() override;
  std::vector<CConnectionPoint*> connectionPoints() override;
  void* findPart(const GUID& iid) override;
  // Shows nothing: callers get the code.
  void ReportSaveLoadError(const std::string&, ErrorCode, bool) override {}
  std::string GetFileExtension() const override;
  void OnSaveBegin() override;
  void OnSaveEnd(bool adopted) override;

 private:
  enum SavedDataFlag : uint16_t { SaveSummaries = 1, SaveData = 2 };
  using StreamNames = std::vector<std::pair<uint32_t, std::string>>;  // id, base name
  struct BeforeSave {
    FileVersion version;
    StreamNames replacedStreams;
    bool inPlace;
  };
  struct SpillStream {
    std::string name;
    QMFileBase* file;  // The spill storage owns it.
  };

  void dropContents();
  void releaseParts();
  bool MayChangePrintDate();
  void closeSharedStreams();
  void listParameterSet(DSReportParameters&);
  void removeParameterSets(const std::function<bool(DSReportParameters&)>& goes);
  void dropParameterSets();

  ErrorCode startEmpty();
  ErrorCode readContents(bool withoutData);
  ErrorCode readArchivedDefinition(QMArchive&, uint16_t archiveVersion);
  ErrorCode loadExtraStream(uint32_t id, const std::string& name);
  bool loadSavedData(QMTSLVStream& contents, uint32_t directoryId, SaveFormat);
  ErrorCode finishLoading(bool withData, uint16_t savedDataFlags);

  ReportView* firstView() const;
  bool savesData() const;
  bool isModifiedOlderReport() const;
  int askAboutVersion(bool closing) const;
  ErrorCode checkOlderFormat();
  ErrorCode checkDataForSave(bool& good, bool olderFormat, bool mayAsk);
  void checkDataForHost();
  ErrorCode readAllForSave(bool& complete, bool& usable, bool olderFormat);
  void tellDatabaseThePath(const std::string&);
  ErrorCode writeContents(FileFormat);
  ErrorCode writeDocumentRecord(QMTSLVStream&, uint32_t directoryId);
  ErrorCode writeSavedData(QMTSLVStream& contents, uint32_t directoryId);

  void forEachArea(void (RDArea::*step)());
  QMNamedObjectWithProxy* findMemberByName(std::string_view) const;
  void listMembers();
  void UpdateDesignerProxies(int32_t hint, QMChangeData*);
  void FireChangeToSinks(int32_t hint, QMChangeData*);
  void firePageEvent(int32_t dispatchId, int32_t page, DSRecordReader*);

  ModuleLock moduleLock_;
  EventPoint events_;
  CConnectionPoint changes_;
  Ref<FLVariableValueSet> variableValues_;

  std::string reportName_;
  std::unique_ptr<SpillStorage> spillStorage_;  // Only a main report has one.
  std::unique_ptr<RDReportDefinition> definition_;
  std::unique_ptr<RDReportFormulaInterface> formulaInterface_;
  std::unique_ptr<DSDataSourceManager> sources_;
  QMOwnerArray<ReportFormatter> formatters_;
  std::vector<DSReportParameters*> parameterSets_;
  std::vector<Ref<DSReportParameters>> loadedParameterSets_;
  std::unique_ptr<QMObject> job_;  // a PrintExportJob
  std::shared_ptr<DSChartInterface> chartInterface_;
  std::unique_ptr<ReportFaces> faces_;
  std::unordered_map<int32_t, std::string> memberNames_;  // by id, as they were found; only in a main report
  int32_t lastMemberId_ = 0;
  std::vector<SpillStream> spillStreams_;
  SubstituteFile substitute_;

  StreamNames replacedStreams_;
  std::optional<BeforeSave> beforeSave_;
  std::unique_ptr<SaveScope> saveScope_;  // This and the next five are used only in a main report.
  bool withoutDataOnce_ = false;          // for the next save
  bool savingWithoutData_ = false, savingCopy_ = false;
  bool isDataChecked_ = false;   // for the save that is about to begin
  bool inHostsStorage_ = false;  // True while it is being opened from a host's storage.

  DateTime printDateTime_;
  DateTime outputDateTime_, viewedDateTime_;  // of the last output, and of the pages that were viewed before
  bool printDateFixed_ = false;
  bool saveData_ = false, saveSummaries_ = false;  // Summaries are saved only together with data.
  bool savedDataPromptDone_ = false;
  bool dataModifiedSinceSave_ = false;
  bool closing_ = false, printFormatting_ = false, olap_ = false, messagePumping_ = true;
  uint16_t dataReadCounter_ = 0;
  std::unique_ptr<ReadLimitTracker> readLimits_;
  ErrorCode lastError_;
};

}  // namespace vr
