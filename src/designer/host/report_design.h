// A report as its design host edits it. Places and sizes are twips.
#pragma once
#include <functional>

#include "designer/host/design.h"
#include "engine/grids/object/cross_tab_object.h"
#include "model/ICrossTabObject.h"
#include "model/IFieldObject.h"
#include "report/bands/section.h"
#include "report/definition/verification.h"
#include "report/objects/field_object.h"
#include "report/objects/ole_object.h"
#include "served/IDReport.h"

namespace vr {

enum class ExpertKind : int32_t;
enum class GroupingUse;
class RDOlapGridObject;
struct DatabaseVerification;
struct DBTableList;
struct HostDesigners;

class ReportDesign : public Faces<ReportDesign, DesignOf<RDReportDocument>, IDReport> {
 public:
  using Faces::Faces;

  // ---- New objects, before they are placed (editing/default_sizes.cpp). Twips.
  Status getFieldDefaultSize(RDFieldDefinition& field, int32_t& width, int32_t& height) const;
  Status getTextObjectDefaultSize(int32_t& width, int32_t& height) const;
  Status getSpecialVarDefaultSize(VRSpecialVarType type, int32_t& width, int32_t& height) const;
  Status getUnboundFieldDefaultSize(VRFieldValueType type, int32_t& width, int32_t& height) const;
  Status getCrossTabDefaultSize(int32_t& width, int32_t& height) const;
  Status getSubreportDefaultSize(int32_t& width, int32_t& height) const;
  // These two ask the user for a picture or an object, and make it. It waits in the report until it is
  // placed, or dropped by cancelInsertOleObject. `cancel`: none was made.
  Status getPictureSize(Ready, HostWindow, int32_t& width, int32_t& height, VARIANT_BOOL& cancel);
  Status getOleSize(Ready, int32_t& width, int32_t& height, VARIANT_BOOL& cancel);
  Status cancelInsertOleObject() const;

  // ---- Undo and redo (editing/undo.cpp). The forms with "Ex" are for several steps.
  Status canUndo(VARIANT_BOOL& can, BSTR& description) const;
  Status canRedo(VARIANT_BOOL& can, BSTR& description) const;
  Status canUndoEx(VARIANT_BOOL& can, VARIANT& descriptions) const;
  Status canRedoEx(VARIANT_BOOL& can, VARIANT& descriptions) const;
  Status performUndo(Ready);
  Status performRedo(Ready);
  Status performUndoEx(Ready, int32_t count);
  Status performRedoEx(Ready, int32_t count);

  // ---- A drag of the host: a start, one call for each object, and the end (editing/drags.cpp)
  Status startChangingReportObjects(Ready, VRChangeObjectType type);
  Status moveOneReportObject(Ready, RDReportObject& object, RDSection& section, int32_t x, int32_t y,
                             RDSection* endSection, int32_t endX, int32_t endY);
  Status resizeOneReportObject(Ready, RDReportObject& object, int32_t left, int32_t top, int32_t right,
                               int32_t bottom, RDSection* section, RDSection* endSection, int32_t endX,
                               int32_t endY);
  Status endChangingReportObjects(Ready);

  // ---- Several objects at once (editing/selections.cpp)
  Status deleteReportObjects(Ready, const ObjectList&);
  Status changeMultipleObjectFont(Ready, const ObjectList&, IFontDisp* font);
  Status changeMultipleObjectFontName(Ready, const ObjectList&, const std::string& name);
  Status changeMultipleObjectFontSize(Ready, const ObjectList&, int16_t size);
  Status changeMultipleObjectFontStyle(Ready, const ObjectList&, VRChangeFontStyle style, bool on);
  Status changeMultipleObjectAlignment(Ready, const ObjectList&, VRAlignment alignment);

  // ---- The Format Editor for several objects (objects/object_dialogs.cpp)
  Status formatReportObjects(Ready, const ObjectList&, HostWindow);

  // ---- Sections, groups and their order (dialogs/groups.cpp)
  Status formatSections(Ready, RDSection* section);
  Status insertGroup(Ready);
  Status DeleteGroup(Ready, HostWindow);
  Status deleteGroupByGroupSection(Ready, RDSection& section);
  Status changeGroupExpert(Ready, HostWindow);
  Status changeReportHierarchicalOptions(Ready, HostWindow);
  Status editReportRecordSortOrder(Ready, HostWindow);
  Status editGroupSortOrder(Ready, HostWindow, RDFieldObject* object);

  // ---- Summaries, running totals and charts (dialogs/summaries.cpp). Without an object, the user chooses
  // the field of the summary.
  Status insertGrandTotal(Ready, RDFieldObject* object);
  Status insertSubtotal(Ready, RDFieldObject* object);
  Status insertSummary(Ready, RDFieldObject* object);
  int32_t getNSummaryFieldsInGroup() const;
  Result<One> enableInsertSummary() const;
  Status insertRunningTotal(Ready, RDFieldObject& object);
  Status newRunningTotalField(Ready, HostWindow);
  Status insertChart(Ready, HostWindow, RDCrossTabObject* crossTab);

  // ---- Formulas, selections and other new fields (dialogs/formulas.cpp)
  Status editRecordSelectionFormula(Ready, HostWindow);
  Status editGroupSelectionFormula(Ready, HostWindow);
  Status selectExpert(Ready, HostWindow, RDFieldObject* object);
  Status newFormula(Ready, HostWindow);
  One needSQLExpressions() const;
  Status newSQLExpressionField(Ready, HostWindow);
  Status newParameterField(Ready, HostWindow);

  // ---- The report as a whole (dialogs/report_dialogs.cpp)
  Status setPrintDate(Ready);
  Status changeSummaryInfo(Ready, HostWindow);
  Status changePageSetup(Ready, HostWindow);
  Status PrinterSetup(Ready, HostWindow);
  Status setReportAlerts(Ready, HostWindow);
  Status findTextInDesigner(RDReportObject* object, HostWindow);
  bool canFindTextInDesigner() const;

  // ---- Experts that make a report (database/report_expert.cpp)
  Result<One> reportExpert(Ready, HostWindow, IDispatch* data, const VARIANT& designers);
  Status reenterReportExpert(Ready, HostWindow, IDispatch* components, const VARIANT& designers);
  Status styleExpert(Ready, HostWindow);

  // ---- The tables (database/tables.cpp)
  Status addDatabase(Ready, HostWindow, IDispatch* data);
  Status removeDatabase(Ready, HostWindow);
  Status setDatabaseLocation(Ready, HostWindow, IDispatch* data);
  Status setAliasName(Ready, HostWindow);
  Status verifyDatabase(Ready, HostWindow, IDispatch* data);
  Status ConvertDatabaseDriver(Ready);
  bool canDoDatabaseVisualLink() const;
  Status doDatabaseVisualLink(Ready, HostWindow);
  Status addDataEnvironment(Ready, IDispatch* data, const std::string& command);
  One isOLAPReport() const;

  // ---- Servers and queries (database/servers.cpp)
  One canEnableLogOffServer() const;
  Status LogOnServer();
  Status LogOffServer();
  Status showSQLQuery(Ready, HostWindow);
  Result<One> canShowSQLQuery() const;
  Status storeProcParam(Ready, HostWindow);
  Result<One> canStoreProcParam() const;

  // ---- Options (database/options.cpp, database/view_options.cpp)
  Status changeReportOptions(Ready, HostWindow);
  Status fileOptions(Ready, HostWindow);  // The user's own. OK marks the report as modified all the same.
  Status getReportViewOptions(VARIANT_BOOL& showRuler, VARIANT_BOOL& showGrid, VARIANT_BOOL& snapToGrid,
                              int32_t& gridSize, VARIANT_BOOL& showFieldView,
                              VARIANT_BOOL& showHiddenSections, VARIANT_BOOL& sortFieldNames,
                              VARIANT_BOOL& sortTableNames) const;
  // Also has the user's options offer these from now on: a host that asks can add viewers to its project.
  Status getDesignerStartOptions(VARIANT_BOOL& addViewer, VARIANT_BOOL& setViewerStartPage,
                                 VARIANT_BOOL& promptToAddViewer) const;
  Status setDesignerStartOptions(bool promptToAddViewer);

  // ---- Files (database/files.cpp)
  Result<ComPtr<IUnknown>> getReportInfoStream() const;
  Status doSaveCopyAs(IUnknown* storage);
  Status SaveAs(Ready);  // Asks for the file. The report keeps its own path.

 private:
  // ---- editing/
  Status keepForInsertion(OwnedOleItem, int32_t& width, int32_t& height);
  template <class Command, class... A>
  Status changeAll(const ObjectList&, A&&... arguments);
  struct Drag {
    VRChangeObjectType type;
    std::vector<std::unique_ptr<QMCommand>> steps;  // one for each object
  };
  Status addMove(RDReportObject&, const RDSection&, Point to, const RDSection* endSection, Point end);
  Status addResize(RDReportObject&, const Rect&, const RDSection* endSection, Point end);
  std::optional<Drag> drag_;

  // ---- dialogs/
  Status addSummary(GroupingUse, int32_t nameId, const RDFieldObject* shown);

  // ---- database/
  Result<One> makeByExpert(CWnd* parent, ExpertKind, const HostDesigners&);
  // The read that waits for the next page would refuse all changes. It begins anew when that is wanted.
  void endRead() const;
  // Runs a dialog that changes the tables. Formulas wait meanwhile, and the user may mend those that fail
  // then.
  ErrorCode changeTables(CWnd* parent, const std::function<ErrorCode()>& dialog);
  Status endTableChange(ChangeCode = ChangeDatabaseOptions);
  ErrorCode verify(CWnd* parent, const DatabaseVerification&);
  ErrorCode verify(CWnd* parent, RDReportDefinition&,
                   const DatabaseVerification&);  // the report or a subreport
  ErrorCode moveSubreports(CWnd* parent, const DBTableList& changes);
  void warnOfSeveralDrivers(CWnd* parent) const;
  Status moveGrid(CWnd* parent, const RDOlapGridObject&);
  Status moveGrids(CWnd* parent, const DBTableList& changes);
};

}  // namespace vr
