// One report as a model. Its document owns it, and all else hangs from it. A subreport has a definition of
// its own, but shares the main report's printer, fonts and measuring context.
//
// It has the parts and tells the document of changes (change.h). What is done with them is written as free
// functions, in the folder of its topic:
//
//   bands/layout_edits.h, placed_objects.h       objects and sections: editing and finding them
//   fields/field_names.h, constant_fields.h      new names; which fields can be evaluated together
//   objects/subreport_links.h                    what subreports are given
//   definition/run_checks.h, verification.h      before a run; after a change of the database
//   definition/xml_names.h, column_arranger.h    names for XML; columns
//
// The bodies of the members lie in the files that the headings name.
#pragma once
#include <span>

#include "database/access/report_options.h"
#include "database/definition/database_definition.h"
#include "framework/base/ref.h"
#include "framework/objects/proxy.h"
#include "framework/print/page_margins.h"
#include "report/bands/band_place.h"
#include "report/definition/report_settings.h"
#include "report/fields/field_reference.h"
#include "report/fields/group_owner.h"
#include "report/objects/xml_tag.h"
#include "values/value_order.h"

namespace vr {

class COleClientItem;
class DBDatabaseDefinition;
class FontManager;
class Printer;
class QMChangeData;
class RDArea;
class RDAreaPair;
class RDBurstingField;
class RDDetailArea;
class RDFieldDefinition;
class RDFieldManager;
class RDFieldObject;
class RDGroupAreaPair;
class RDGroupOptions;
class RDGuideline;
class RDHorizontalRulerDefinition;
class RDOLAPCubeManager;
class RDPaigeManager;
class RDReportAlert;
class RDReportDocument;
class RDReportObject;
class RDSection;
class RDSortField;
class RDSubreportObject;
class SQLExpressionTextBuilder;
struct DBReportOptions;
enum ChangeCode : int32_t;
enum class FLFormulaKind : int32_t;
enum class FLSyntax : int32_t;

class RDReportDefinition : public QMObject {
 public:
  // ---- The life (report_definition.cpp). It is busy from its construction until FinishLoading.
  explicit RDReportDefinition(RDReportDocument* = nullptr);
  ~RDReportDefinition() override;
  // Sets up a new report, once the document has it. Makes a database definition if none is given. With a
  // printer, FinishLoading is left to the caller. A subreport has no page pair.
  ErrorCode Initialize();
  ErrorCode Initialize(std::unique_ptr<DBDatabaseDefinition>);
  ErrorCode Initialize(std::unique_ptr<DBDatabaseDefinition>, std::unique_ptr<Printer>, bool withPagePair);
  // Compiles the formulas and ends SuspendNotifications. Unless `compileOnly`, it also does what every report
  // needs once after it was opened.
  ErrorCode FinishLoading(bool compileOnly = false);
  ErrorCode CompileSelectionFormulas();  // Also compiles all other stale formulas that are used.
  ErrorCode CheckSQLExpressions();       // Checks those that are not known to be valid.
  void CreateStandardAreas();
  void DeleteAllAreaPairs();

  RDReportDocument* GetDocument() const { return document_; }
  RDReportDefinition* GetParentDefinition() const;  // null for a main report
  RDReportDefinition& GetMainDefinition() const;
  RDFieldManager& GetFieldManager() const { return *fields_; }
  DBDatabaseDefinition& GetDatabaseDefinition() const { return *database_; }
  RDOLAPCubeManager& GetCubeManager() const { return *cubes_; }
  SQLExpressionTextBuilder& GetSQLExpressionTextBuilder();

  // ---- Telling the document
  void Changed(ChangeCode, QMChangeData* = nullptr);  // Does both Notify and MarkModified.
  void Notify(ChangeCode, QMChangeData* = nullptr);
  void MarkModified();
  void ReportError(ErrorCode);
  // While it is busy, options tell nobody, and formulas neither compile nor end with their last use.
  bool IsBusy() const { return phase_ != Phase::Ready || busyScopes_ > 0; }
  void SuspendNotifications();  // Lasts until FinishLoading. Edits of the layout are still announced.
  class BusyScope {
   public:
    explicit BusyScope(RDReportDefinition& report) : report_(report) { ++report_.busyScopes_; }
    BusyScope(const BusyScope&) = delete;
    ~BusyScope() { --report_.busyScopes_; }

   private:
    RDReportDefinition& report_;
  };
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  // ---- The page
  Printer* GetPrinter() const;
  FontManager* GetFontManager() const;
  RDPaigeManager* GetPaigeManager() const;
  void SetPrinter(std::unique_ptr<Printer>, bool notify);  // Sets the printer of the main report.
  void OnPrinterChanged();
  void RefreshDefaultPrinter();
  void RefreshObjectLayouts();  // Objects whose formats follow the system take what it has now.
  // Moves texts, whose heights may have changed, so that their baselines stand on their guidelines again.
  ErrorCode RealignGuidelineObjects();
  void SetPageMargins(const PageMargins&);
  const PageMargins& GetOwnPageMargins() const { return margins_; }  // Some of the four may not be set.
  // Fills in all four in any case. Answers false if the printer cannot tell its own.
  bool GetPageMargins(PageMargins&) const;
  bool GetPrinterMargins(PageMargins&) const;

  // ---- Options
  ReportSettings settings;
  const DBReportOptions& GetDatabaseOptions() const;
  bool IsCaseInsensitiveCompare() const { return caseInsensitive_; }
  void SetCaseInsensitiveCompare(bool);
  StringCompare GetStringCompare() const;
  bool GetSuppressPrintingIfNoRecords() const { return suppressIfNoRecords_; }
  void SetSuppressPrintingIfNoRecords(bool);
  bool GetShowAllHeadersOnDrillDown() const { return showAllHeaders_; }
  void SetShowAllHeadersOnDrillDown(bool);
  bool GetPerformGroupingOnServer() const { return groupOnServer_; }
  // Stays off while the database's indexes are not used. When it goes on, nulls are no longer converted.
  void SetPerformGroupingOnServer(bool, bool notify = true);
  // Whether the user is shown what database drivers say of a failure. Sets it for all subreports too; called
  // on a subreport, it does nothing.
  void SetMorePrintEngineErrorMessages(bool);
  // An object of another program that waits until the host places it in a section. `deleteOld` deletes the
  // one that has waited so far; else the caller has taken that.
  COleClientItem* GetOleItem() const { return oleItem_; }
  void SetOleItem(COleClientItem*, bool deleteOld);

  // ---- Fields
  void PurgeUnusedSummaries();  // Nothing here calls it: PurgeUnusedFields removes summaries too.
  bool PurgeUnusedFields();     // Answers whether anything changed.
  // Between these two, the columns whose values parameters offer count as used. So a save stores them.
  void ApplyParameterLinks();
  void ReleaseParameterLinks();
  // Whether a named formula that is in use has a shared variable.
  bool HasFormulaWithFirstUsageFlag() const;
  const QMOwnerArray<RDBurstingField>& GetBurstingFields() const { return burstingFields_; }
  void AddBurstingField(std::unique_ptr<RDBurstingField>);

  // ---- Records (definition_records.cpp). The caller of a reader goes on with FinishLoading.
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  // Afterwards the document has the definition; after a failure it has none.
  static ErrorCode LoadTSLV(RDReportDocument&, QMTSLVStream&);
  ErrorCode ReadTSLV(QMTSLVStream&);
  // Reads the older form, an archived object. The document must have the definition while its parts are read.
  static ErrorCode ReadArchived(RDReportDocument&, QMArchive&);
  ErrorCode SerializeEx(QMArchive&) override;  // Reads the older form, which is never written.

  // ---- Pairs and sections (section_list.cpp). Lookups answer null or -1.
  // The order is: page, report, groups, details.
  const QMOwnerArray<RDAreaPair>& GetAreaPairs() const { return pairs_; }
  const std::vector<RDSection*>& GetSections() const { return sections_; }  // in print order
  uint16_t GetNumberOfGroups() const;
  RDGroupAreaPair* GetGroupAreaPair(uint16_t n) const;  // from 0
  RDAreaPair* GetPageAreaPair() const;
  RDAreaPair* GetReportAreaPair() const;
  RDDetailArea* GetDetailArea() const;
  // Level 0 is the report, 1 to n are the groups, n + 1 the details.
  RDAreaPair* GetAreaPairForLevel(uint16_t level) const;
  int32_t GetAreaPairIndex(const RDAreaPair*) const;
  int32_t GetSectionIndex(const RDSection*) const;
  RDSection* GetSection(AreaKind, uint16_t index = 0, uint16_t group = 0, bool header = true) const;
  RDFieldObject* FindObjectInAreas(const RDFieldDefinition&) const;
  // A group is the same if its field and condition are, and unless `ignoreOrder` its order. With `fieldOnly`,
  // only the field counts.
  RDGroupAreaPair* FindGroupAreaPair(const RDGroupOptions&, bool ignoreOrder, bool fieldOnly) const;
  bool HasHierarchicalGroups() const;
  bool UsesOnlyBasicGrouping() const;  // No groups are ordered by their summaries, or form a tree.

  void BuildSectionList();  // Builds it anew from the pairs.
  RDSection& InsertSection(std::unique_ptr<RDSection>);
  // Answers null if the section is deleted.
  std::unique_ptr<RDSection> RemoveSection(RDSection&, bool deleteIt);
  // The group becomes the innermost.
  RDGroupAreaPair& InsertGroupAreaPair(std::unique_ptr<RDGroupAreaPair>, bool notify = true);
  std::unique_ptr<RDGroupAreaPair> DeleteGroupAreaPair(RDGroupAreaPair&, bool deleteIt);
  void ReorderGroups(std::span<RDGroupAreaPair* const>);  // Takes all groups, the outermost first.
  ErrorCode ConvertPageAreasToReportAreas();

  // ---- Guidelines (section_list.cpp)
  RDHorizontalRulerDefinition* GetRuler() const { return ruler_.get(); }  // null without guidelines
  // The index is a place in the list, where guidelines stand in any order; -1 appends.
  RDGuideline& AddGuideline(int32_t position, int32_t index = -1);
  void DeleteGuideline(RDGuideline&);
  int32_t GetGuidelineIndex(const RDGuideline*) const;
  RDGuideline* GetGuideline(int32_t index) const;
  void DeleteRuler();

  // ---- Sorts and selections (selections.cpp). False and null: there is none of that index.
  const QMOwnerArray<RDSortField>& GetRecordSortFields() const { return recordSorts_; }
  const QMOwnerArray<RDSortField>& GetGroupSortFields() const { return groupSorts_; }
  RDSortField* GetRecordSortField(int32_t index) const;
  RDSortField* GetGroupSortField(int32_t index) const;
  // The index right behind the last appends.
  bool SetRecordSortField(int32_t index, std::unique_ptr<RDSortField>);
  bool SetGroupSortField(int32_t index, std::unique_ptr<RDSortField>);
  bool RemoveRecordSortField(int32_t index);
  // With `resetTopN`, groups that lose their last sort field are all shown again, and not only N of them.
  bool RemoveGroupSortField(int32_t index, bool resetTopN);
  bool SwapRecordSortFields(int32_t i, int32_t j);
  void SetRecordSortFields(std::span<const RDSortField* const>);  // Copies the sort fields.
  void SetGroupSortFields(std::span<const RDSortField* const>);

  // Answers null for kinds that are not built in, and while loading.
  RDFormulaFieldDefinition* GetBuiltInFormula(FLFormulaKind) const;
  RDFormulaFieldDefinition* GetRecordSelectionFormula() const;
  RDFormulaFieldDefinition* GetGroupSelectionFormula() const;
  // Selects among the records that the record selection takes. Nothing here but tests gives it a text.
  RDFormulaFieldDefinition* GetSupplementarySelectionFormula() const;
  RDFormulaFieldDefinition* GetRecordSearchFormula() const;  // of the last search by a viewer
  RDFormulaFieldDefinition* GetGroupSearchFormula() const;   // Nothing here gives it a text.
  // Answers the error of compiling it.
  ErrorCode SetSelectionFormula(RDFormulaFieldDefinition&, std::string text, FLSyntax);
  // The record selection together with the supplementary one, for as long as this lives.
  class WholeSelection {
   public:
    explicit WholeSelection(RDReportDefinition&);  // Also called GetRecordSelectionForSave.
    ~WholeSelection();
    RDFormulaFieldDefinition* get() const;

   private:
    FormulaReference formula_;
    bool temporary_ = false;
  };

  // ---- Subreports, grids and alerts (placed_objects.cpp). Objects enter and leave these lists by
  // themselves.
  const std::vector<RDSubreportObject*>& GetSubreportObjects() const { return subreports_; }
  int32_t AddSubreportObject(RDSubreportObject&);
  int32_t RemoveSubreportObject(RDSubreportObject&);  // Answers the index that it had, or -1.

  const std::vector<RDReportObject*>& GetCrossTabs() const { return crossTabs_; }  // each a CrossTabContents
  const std::vector<RDReportObject*>& GetOlapGrids() const { return olapGrids_; }  // each an OlapGridContents
  // Enters a grid in one of these two lists, and answers its index there.
  int32_t RegisterGridObject(RDReportObject&);
  void RemoveCrossTab(RDReportObject&);
  void RemoveOlapGrid(RDReportObject&);

  const std::vector<Ref<RDReportAlert>>& GetReportAlerts() const { return alerts_; }
  bool AddReportAlert(Ref<RDReportAlert>);  // Answers false if its name is taken.
  bool RemoveReportAlert(RDReportAlert&);
  RDReportAlert* FindReportAlert(std::string_view name) const;
  size_t GetReportAlertCount(bool withSubreports = false) const;
  RDReportAlert* GetReportAlert(size_t index, bool withSubreports = false) const;
  void SortReportAlerts();      // Those of the details come first, those of the whole report last.
  void RecomputeAlertLevels();  // Call it after groups have come, gone or moved. It also sorts the alerts.

  // ---- For single topics
  RDXmlTag& GetXmlTag() { return xmlTag_; }
  std::vector<std::string> xmlNames;  // sorted: see xml_names.h
  bool checkedOnOpen = false;         // see verification.h

 private:
  friend class DefinitionRecords;
  enum class Phase { Loading, Ready, Suspended, Ending };

  bool isMainReport() const;
  bool reachesDocument() const;
  void createAreas(bool withPagePair);
  void createPageResources(std::unique_ptr<Printer>);
  ErrorCode createBuiltInFormulas();  // Makes only those that are missing.
  FormulaReference* builtInFormula(FLFormulaKind);
  void replaceUselessPrinter();
  void dissolveGuidelines();
  void setOption(bool& option, bool value, ChangeCode, bool marksModified = true);
  bool setSortField(QMOwnerArray<RDSortField>&, int32_t index, std::unique_ptr<RDSortField>);
  std::unique_ptr<RDSortField> takeSortField(QMOwnerArray<RDSortField>&, int32_t index);
  void setSortFields(QMOwnerArray<RDSortField>&, std::span<const RDSortField* const>);

  RDReportDocument* document_;
  Phase phase_ = Phase::Loading;
  int32_t busyScopes_ = 0;
  bool replacingPrinter_ = false;
  bool caseInsensitive_ = false, groupOnServer_ = false, suppressIfNoRecords_ = false,
       showAllHeaders_ = false;
  PageMargins margins_;
  COleClientItem* oleItem_ = nullptr;
  RDXmlTag xmlTag_;

  std::unique_ptr<Printer> printer_;  // Only a main report has these three.
  std::unique_ptr<FontManager> fonts_;
  std::unique_ptr<RDPaigeManager> measuring_;
  std::unique_ptr<RDOLAPCubeManager> cubes_;
  std::unique_ptr<DBDatabaseDefinition> database_;
  std::unique_ptr<SQLExpressionTextBuilder> sqlBuilder_;
  std::unique_ptr<RDFieldManager> fields_;

  std::vector<RDSection*> sections_;
  std::vector<RDSubreportObject*> subreports_;
  std::vector<RDReportObject*> crossTabs_, olapGrids_;
  std::unique_ptr<RDHorizontalRulerDefinition> ruler_;
  QMOwnerArray<RDAreaPair> pairs_;
  QMOwnerArray<CObject> archivedObjects_;  // They come from older reports; nothing uses them.

  FormulaReference recordSelection_, groupSelection_, supplementarySelection_, recordSearch_, groupSearch_;
  QMOwnerArray<RDSortField> recordSorts_, groupSorts_;
  QMOwnerArray<RDBurstingField> burstingFields_;
  std::vector<Ref<RDReportAlert>> alerts_;
};

// The definition of the document that is being read or written; null without one.
RDReportDefinition* definitionOf(QMTSLVStream&);
RDReportDefinition* definitionOf(QMArchive&);

void registerDefinitionClasses();  // Makes all classes of the model known to archives. Called once, at start.

}  // namespace vr
