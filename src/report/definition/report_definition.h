// One report as a model. Its document owns it, and all else hangs from it. A subreport has a definition of
// its own, but shares the main report's printer, fonts and measuring context.
//
// Edits that people can see go through here, since they must reach the document: see change.h. The bodies lie
// in the files that the headings name.
#pragma once
#include <span>

#include "database/definition/database_definition.h"
#include "framework/base/ref.h"
#include "framework/objects/proxy.h"
#include "framework/print/page_margins.h"
#include "platform/base/block.h"
#include "report/bands/band_place.h"
#include "report/bands/section_layout.h"
#include "report/definition/change.h"
#include "report/fields/field_reference.h"
#include "report/fields/group_owner.h"
#include "report/objects/xml_tag.h"
#include "values/value_order.h"

namespace vr {

class COleClientItem;
class FontManager;
class Printer;
class RDAdornmentType;
class RDBurstingField;
class RDDetailArea;
class RDDrawingObject;
class RDFieldFormat;
class RDFieldManager;
class RDFieldObject;
class RDFontColour;
class RDGraphicObject;
class RDGroupAreaPair;
class RDGroupOptions;
class RDGuideline;
class RDHorizontalRulerDefinition;
class RDOLAPCubeManager;
class RDPaigeManager;
class RDPromptingVarFieldDefinition;
class RDPromptingVarLinkItem;
class RDReportAlert;
class RDReportObjectFormat;
class RDRunningTotalFieldDefinition;
class RDSortField;
class RDSQLExpressionFieldDefinition;
class RDSubreportObject;
class RDSubreportPromptingVarLinkObject;
class RDTextObject;
class SQLExpressionTextBuilder;
struct ArrangeOptions;
struct GuidelinePositions;
struct ObjectLocation;
struct PictureScale;
enum class FieldKind : int16_t;
enum class FileFormat : uint16_t;
enum class FLFormulaKind : int32_t;
enum class FLSyntax : int32_t;

enum class ReportKind : int32_t { Columnar, Labels, MultipleColumns };
enum class ObjectOrder { Forward, ToFront, Backward, ToBack };

struct ReportContentKinds {
  bool multiLineObjects = false, charts = false, maps = false;
};

// Options whose change concerns nobody at once.
struct ReportSettings {
  ReportKind kind = ReportKind::Columnar;
  SectionLayoutRecord layout;
  int32_t dataKind = 0;
  int32_t formatStyle = 0;  // VRReportFormatStyle
  bool alwaysSortLocally = false, displayAlertsOnRefresh = true;
  int16_t storedOption = 1;
  bool olderTextLayout = false;      // texts are laid out as in reports of version 7,
  int32_t fontSizePercent = 100;     // with their fonts at this size
  bool xmlNamesFromObjects = false;  // "Report", "Details" in place of "FormattedReport", "FormattedSection"
  int16_t xmlOption = 0;
  int32_t xmlValue = 0;
  std::string xmlText;
  bool operator==(const ReportSettings&) const = default;
};

struct DatabaseVerification {
  bool silently = false;
  bool withoutAsking = false;
};

class RDReportDefinition : public QMObject {
 public:
  // ---- Its life (report_definition.cpp). It is busy from its construction until FinishLoading.
  explicit RDReportDefinition(RDReportDocument* = nullptr);
  ~RDReportDefinition() override;
  // Sets up a new report, once the document has it. Makes a database definition if none is given. With a
  // printer, FinishLoading is left to the caller.
  ErrorCode Initialize(std::unique_ptr<DBDatabaseDefinition> = nullptr);
  ErrorCode Initialize(std::unique_ptr<DBDatabaseDefinition>, std::unique_ptr<Printer>, bool withPagePair);
  ErrorCode FinishLoading(bool compileOnly = false);
  ErrorCode CompileSelectionFormulas();  // Also compiles all other stale formulas that are used.
  ErrorCode CheckSQLExpressions();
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
  void RefreshObjectLayouts();
  ErrorCode RealignGuidelineObjects();
  void SetPageMargins(const PageMargins&);
  const PageMargins& GetOwnPageMargins() const { return margins_; }  // Some of the four may not be set.
  // Fills in all four in any case. Answers false if the printer cannot tell its own.
  bool GetPageMargins(PageMargins&) const;
  bool GetPrinterMargins(PageMargins&) const;

  // ---- Options
  ReportSettings settings;
  const DBReportOptions& GetDatabaseOptions() const { return database_->options(); }
  bool IsCaseInsensitiveCompare() const { return caseInsensitive_; }
  void SetCaseInsensitiveCompare(bool);
  StringCompare GetStringCompare() const;
  bool GetSuppressPrintingIfNoRecords() const { return suppressIfNoRecords_; }
  void SetSuppressPrintingIfNoRecords(bool);
  bool GetShowAllHeadersOnDrillDown() const { return showAllHeaders_; }
  void SetShowAllHeadersOnDrillDown(bool);
  bool GetPerformGroupingOnServer() const { return groupOnServer_; }
  void SetPerformGroupingOnServer(bool, bool notify = true);
  void SetMorePrintEngineErrorMessages(bool);
  COleClientItem* GetOleItem() const { return oleItem_; }
  void SetOleItem(COleClientItem*, bool deleteOld);

  // ---- Fields
  void PurgeUnusedSummaries();
  bool PurgeUnusedFields();    // Answers whether anything changed.
  void ApplyParameterLinks();  // The document saves between this and ReleaseParameterLinks.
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
  RDGroupAreaPair* FindGroupAreaPair(const RDGroupOptions&, bool ignoreOrder, bool fieldOnly) const;
  bool HasHierarchicalGroups() const;
  bool UsesOnlyBasicGrouping() const;

  void BuildSectionList();  // Builds it anew from the pairs.
  RDSection& InsertSection(std::unique_ptr<RDSection>);
  // Answers null if the section is deleted.
  std::unique_ptr<RDSection> RemoveSection(RDSection&, bool deleteIt);
  void ToggleSectionSuppress(RDSection&);
  void ToggleAreaHideForDrillDown(RDArea&);
  // The group becomes the innermost.
  RDGroupAreaPair& InsertGroupAreaPair(std::unique_ptr<RDGroupAreaPair>, bool notify = true);
  std::unique_ptr<RDGroupAreaPair> DeleteGroupAreaPair(RDGroupAreaPair&, bool deleteIt);
  void ReorderGroups(std::span<RDGroupAreaPair* const>);  // Takes all groups, the outermost first.
  ErrorCode ConvertPageAreasToReportAreas();

  // ---- Layout (layout_edits.cpp)
  void SetSectionHeight(RDSection&, int32_t height, bool force = false, uint16_t noticeValue = 0);
  RDReportObject& InsertObject(std::unique_ptr<RDReportObject>, RDSection&, const Rect&, int32_t index = -1);
  // Answers its new index; -1 if it lies as far as it can, and then tells nobody.
  int32_t ChangeObjectOrder(RDReportObject&, ObjectOrder);
  ErrorCode RemoveObject(RDReportObject&, bool deleted = true);
  // Flags and tag go into the notice.
  ErrorCode MoveObject(RDReportObject&, const Rect&, uint16_t flags = 0, uint16_t tag = 0);
  ErrorCode MoveObjectToSection(RDReportObject&, RDSection&, const Rect&, uint16_t flags = 0,
                                uint16_t tag = 0);
  ErrorCode PlaceObject(RDReportObject&, RDSection&, Point, int32_t index = -1, uint16_t flags = 0);
  ErrorCode SetFieldObjectValue(RDFieldObject&, const RDFieldFormat&);
  void SetValueOfGroupNameObjects(RDFieldObject&, const RDFieldFormat&);
  ErrorCode SetObjectProperty(RDReportObject&, const RDFontColour&);
  ErrorCode SetObjectFormat(RDReportObject&, const RDReportObjectFormat&);
  void SetTextAlignment(RDTextObject&, VRAlignment);
  ErrorCode RecropPicture(RDGraphicObject&, const PictureScale&);
  ErrorCode DeleteChartObjects();
  void CollectBoxes(std::vector<RDDrawingObject*>&) const;
  void CollectLines(std::vector<RDDrawingObject*>&) const;
  std::vector<RDDrawingObject*> CollectObjectsSpanning(const RDSection&, int32_t position) const;
  int32_t GetContentWidth() const;
  // Whether any section has an object whose content can only be completed later.
  bool HasSectionObjectWithFlag() const;
  ObjectLocation GetObjectLocation(const RDReportObject&) const;
  RDReportObject* GetObjectAtLocation(const ObjectLocation&) const;

  RDHorizontalRulerDefinition* GetRuler() const { return ruler_.get(); }  // null without guidelines
  RDGuideline& AddGuideline(int32_t position, int32_t index = -1);
  void DeleteGuideline(RDGuideline&);
  int32_t GetGuidelineIndex(const RDGuideline*) const;
  RDGuideline* GetGuideline(int32_t index) const;
  GuidelinePositions GetGuidelineSnapPositions(const Rect&, std::optional<int32_t> baseline,
                                               const RDReportObject&) const;
  ErrorCode AutoArrange(ArrangeOptions);
  ErrorCode ArrangeObjects(ArrangeOptions);

  // ---- Sorts, selections and names (selections.cpp). False and null: there is none of that index.
  const QMOwnerArray<RDSortField>& GetRecordSortFields() const { return recordSorts_; }
  const QMOwnerArray<RDSortField>& GetGroupSortFields() const { return groupSorts_; }
  RDSortField* GetRecordSortField(int32_t index) const;
  RDSortField* GetGroupSortField(int32_t index) const;
  // The index right behind the last appends.
  bool SetRecordSortField(int32_t index, std::unique_ptr<RDSortField>);
  bool SetGroupSortField(int32_t index, std::unique_ptr<RDSortField>);
  bool RemoveRecordSortField(int32_t index);
  bool RemoveGroupSortField(int32_t index, bool resetTopN);
  bool SwapRecordSortFields(int32_t i, int32_t j);
  void SetRecordSortFields(std::span<const RDSortField* const>);  // Copies the sort fields.
  void SetGroupSortFields(std::span<const RDSortField* const>);

  // Answers null for kinds that are not built in, and while loading.
  RDFormulaFieldDefinition* GetBuiltInFormula(FLFormulaKind) const;
  RDFormulaFieldDefinition* GetRecordSelectionFormula() const;
  RDFormulaFieldDefinition* GetGroupSelectionFormula() const;
  RDFormulaFieldDefinition* GetSupplementarySelectionFormula() const;
  RDFormulaFieldDefinition* GetRecordSearchFormula() const;
  RDFormulaFieldDefinition* GetGroupSearchFormula() const;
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

  void RenameFormulaField(RDFormulaFieldDefinition&, std::string name);
  void RenameRunningTotalField(RDRunningTotalFieldDefinition&, std::string name);
  void RenameParameterField(RDPromptingVarFieldDefinition&, std::string name);
  void RenameSQLExpressionField(RDSQLExpressionFieldDefinition&, std::string name);
  void SetSQLExpressionText(RDSQLExpressionFieldDefinition&, std::string);
  void RenameFieldInGroupOrders(std::string_view oldName, std::string_view newName, FieldKind);
  void RenameInGroupOrders(std::string_view table, std::string_view oldColumn, std::string_view newColumn);

  bool IsGroupedOn(const RDFieldDefinition& total, const RDFieldDefinition& field) const;
  bool CanEvaluateWithFields(const RDFieldDefinition&, std::span<RDFieldDefinition* const>) const;
  bool CanEvaluateLinkedFormula(const RDFieldDefinition&, const RDFormulaFieldDefinition&) const;

  // ---- Subreports, grids and alerts (placed_objects.cpp). Objects enter and leave these lists by
  // themselves.
  const std::vector<RDSubreportObject*>& GetSubreportObjects() const { return subreports_; }
  int32_t AddSubreportObject(RDSubreportObject&);
  int32_t RemoveSubreportObject(RDSubreportObject&);  // Answers the index that it had, or -1.
  RDSubreportObject* FindSubreportObjectForDocument(const RDReportDocument&) const;
  bool ContainsSubreport(const RDReportDocument&) const;
  RDSubreportPromptingVarLinkObject* FindSubreportLinks(const RDReportDocument&) const;
  void SetSubreportLink(const RDPromptingVarLinkItem&, bool add, RDSubreportObject&);
  bool AreSubreportLinksValid() const;
  ErrorCode CheckSubreportLinks();
  void UpdateSubreportLinks();
  void RemoveAllSubreportObjects();
  bool NeedsRunningTotalsOrAlerts() const;

  const std::vector<RDReportObject*>& GetCrossTabs() const { return crossTabs_; }  // each a CrossTabContents
  const std::vector<RDReportObject*>& GetOlapGrids() const { return olapGrids_; }  // each an OlapGridContents
  int32_t RegisterGridObject(RDReportObject&);
  // Answers nothing if all are taken.
  std::optional<uint8_t> NewGridIdentifier(const RDReportObject&, uint32_t seed) const;
  void RemoveCrossTab(RDReportObject&);
  void RemoveOlapGrid(RDReportObject&);
  RDReportObject* FindCrossTab(uint8_t identifier) const;
  RDReportObject* FindOlapGrid(uint8_t identifier) const;
  bool HasCrossTabWithData() const;
  void DeleteCrossTabsUsingField(const RDFieldDefinition&);
  void DeleteObjectsUsingField(const RDFieldDefinition&);
  void RefreshCrossTabs();
  void RefreshOlapGridHeadings();
  ErrorCode RefreshOlapGrids();

  const std::vector<Ref<RDReportAlert>>& GetReportAlerts() const { return alerts_; }
  bool AddReportAlert(Ref<RDReportAlert>);  // Answers false if its name is taken.
  bool RemoveReportAlert(RDReportAlert&);
  RDReportAlert* FindReportAlert(std::string_view name) const;
  size_t GetReportAlertCount(bool withSubreports = false) const;
  RDReportAlert* GetReportAlert(size_t index, bool withSubreports = false) const;
  void SortReportAlerts();
  void RecomputeAlertLevels();  // Call it after groups have come, gone or moved. It also sorts the alerts.

  // ---- Names for XML (xml_names.cpp)
  RDXmlTag& GetXmlTag() { return xmlTag_; }
  void AssignXmlNames();
  void ClearXmlNames();
  void BindXmlTags();  // Also called ResolveXmlAttributes.
  void RegisterXmlNames();
  bool IsXmlNameFree(std::string_view) const;
  bool AddXmlName(std::string);  // Answers false if the name is there already. Also called RegisterXmlName.
  std::string MakeUniqueXmlName(std::string_view, bool clean) const;  // Also called MakeXmlName.

  // ---- The database (verification.cpp)
  ErrorCode VerifyDatabase(DatabaseVerification = {});
  bool NeedsDatabaseVerification(bool& needed);  // Answers false if that cannot be told.
  ErrorCode CheckOnOpen();
  bool HasFieldsWithoutLevelNames() const;
  ErrorCode CheckBeforeRun();
  bool CanSaveInFormat(FileFormat, std::string& message) const;
  ReportContentKinds CollectObjectKinds() const;
  // Answers null if none of the field's first values is a picture.
  Block GetSamplePicture(RDFieldDefinition& blob);
  bool ParameterCountDiffers(bool onlyUnlinked) const;
  ErrorCode SetTableSessionInfo(uint16_t table, const DBSessionInfo&, bool allTables = false);
  ErrorCode SetTableLogOnInfo(uint16_t table, const TableLogOn&, bool allTables = false);
  ErrorCode SetTableLocation(uint16_t table, const DBTableLocation&);
  // Also called SetDatabaseString3.
  void BindDatabaseParameter(std::string_view name, const RDPromptingVarFieldDefinition&);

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
  void renameField(RDFieldDefinition&, std::string name, ChangeCode);
  ErrorCode verifyWithSubreports(DatabaseVerification, bool& anyChanged);

  RDReportDocument* document_;
  Phase phase_ = Phase::Loading;
  int32_t busyScopes_ = 0;
  bool replacingPrinter_ = false, checkedOnOpen_ = false;
  bool caseInsensitive_ = false, groupOnServer_ = false, suppressIfNoRecords_ = false,
       showAllHeaders_ = false;
  PageMargins margins_;
  COleClientItem* oleItem_ = nullptr;
  RDXmlTag xmlTag_;
  std::vector<std::string> xmlNames_;  // sorted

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

// The level of a summary or a group name: 0 for the report, 1 to n for its groups. Answers -1 for other
// fields.
int32_t groupLevelOf(const RDFieldDefinition&);

// The definition of the document that is being read or written; null without one.
RDReportDefinition* definitionOf(QMTSLVStream&);
RDReportDefinition* definitionOf(QMArchive&);

void registerDefinitionClasses();  // Makes all classes of the model known to archives. Called once, at start.

}  // namespace vr
