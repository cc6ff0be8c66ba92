// What the user's options say about the design view and the field tree.
#include "designer/host/report_design.h"
#include "framework/options/database_options.h"
#include "framework/options/options_store.h"

namespace vr {

Status ReportDesign::getReportViewOptions(VARIANT_BOOL& showRuler, VARIANT_BOOL& showGrid,
                                          VARIANT_BOOL& snapToGrid, int32_t& gridSize,
                                          VARIANT_BOOL& showFieldView, VARIANT_BOOL& showHiddenSections,
                                          VARIANT_BOOL& sortFieldNames, VARIANT_BOOL& sortTableNames) const {
  const NewReportOptions& view = GetNewReportOptions();
  showRuler = view.ShowRulerInEditWin;
  showGrid = view.GridVisibleInEditWin;
  snapToGrid = view.SnapToGrid;
  gridSize = view.GridSize;
  showFieldView = view.ShowFieldView;
  showHiddenSections = view.ShowHiddenSectionInEditWin;
  const DatabaseOptionsGroup& database = GetDatabaseOptions();
  sortFieldNames = database.SortFieldNames;
  sortTableNames = database.SortTableNames;
  return {};
}

}  // namespace vr
