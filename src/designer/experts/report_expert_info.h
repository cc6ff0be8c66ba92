// What a user chooses in the report experts, as plain values. The pages show and change them, and
// BuildExpertReport makes a report of them.
//
//   ReportExpertInfo settings(&document);
//   if (settings.InitFromReport())  ...                       // an existing report
//   if (RunReportExpert(parent, ExpertKind::Standard, settings)) return BuildExpertReport(document,
//   settings);
//
// Nothing of the report changes before that, but for its tables and their links, and the headings of its
// fields. Those are put back when the user cancels.
#pragma once
#include <functional>
#include <optional>

#include "designer/experts/chart/chart_choice.h"
#include "designer/experts/group_wizard.h"
#include "designer/experts/subreport/subreport_choice.h"
#include "designer/experts/subreport/subreport_place.h"
#include "designer/grids/grid_format_page.h"
#include "engine/grids/cross_tab_description.h"
#include "framework/objects/com_object.h"
#include "framework/print/page_margins.h"
#include "report/bands/section_layout.h"

namespace vr {

class EnteredReport;
class RDChartStyle;
class RDOlapCubeInfo;
class SelectionEditor;

// The experts, and the kinds of reports that they make. A report stores its kind as ReportSettings::dataKind,
// so the order stays. A few are no experts: the gallery answers AnotherReport for a report that exists
// already and Custom for a blank one, a report whose stored kind is damaged counts as AnyReport, and
// CustomCrossTab and ImportTool are only found in stored reports.
enum class ExpertKind : int32_t {
  AnotherReport,
  AnyReport,
  Custom,
  CustomCrossTab,
  Standard,
  Listing,
  CrossTab,
  MailingLabels,
  Summary,
  TopN,
  Graph,
  DrillDown,
  FormLetter,
  Form,
  Subreport,
  ContainSubreport,
  Olap,
  ImportTool
};

// The chart. Its groups are those of the settings, from 0, until the report has them.
struct ExpertChartInfo {
  ExpertChartInfo();
  ~ExpertChartInfo();

  ChartChoice choice;
  Ref<RDChartStyle> style;                  // null: no chart is wanted
  RDAnalysisObject* chartObject = nullptr;  // the report's chart that is changed; null: a new chart
  bool typeChanged = false;                 // Then the style's graph needs the template of its type.

  bool IsWanted() const { return bool(style); }
  bool UsesTable(std::string_view alias) const;
  void Reset();
};

// The grid of the OLAP expert.
struct ExpertOlapGrid {
  ExpertOlapGrid();
  ~ExpertOlapGrid();

  Ref<RDOlapCubeInfo> cube;
  OlapGridChoice choice;
  RDOlapGridObject* gridObject = nullptr;  // the report's grid that is changed; null: a new grid
};

// What a report held when the expert was entered on it. The builder removes and keeps objects by it.
struct ExpertReportSnapshot {
  std::vector<FieldReference> fields;
  std::vector<std::string> headings;  // of the fields, in their order
  QMOwnerArray<GroupWizardInfo> groups;
  QMOwnerArray<GroupWizardSortItem> grandTotals;
  std::vector<RDReportObject*> textObjects;     // of a form letter
  std::vector<RDReportObject*> pictureObjects;  // of a form, or the logo
  std::vector<Block> pictures;                  // theirs: a block that a content still has was not changed
  RDReportObject* crossTabObject = nullptr;
  RDReportDocument* subreportDocument = nullptr;
  std::vector<RDReportObject*> olapGridObjects;
};

class ReportExpertInfo {
  std::unique_ptr<EnteredReport> entered_;  // ends last, when none of its fields is in use any more

 public:
  explicit ReportExpertInfo(RDReportDocument* document = nullptr);
  ReportExpertInfo(const ReportExpertInfo&) = delete;
  ~ReportExpertInfo();

  // Null: the expert makes the report when the user adds its first table.
  RDReportDocument* document;
  // Makes the document: a subreport of the owner, or else a main report. It ends with this unless somebody
  // takes it.
  ErrorCode CreateDocument();
  void DropDocument();  // Does nothing to a report that this has not made.
  RDReportDocument* ownerDocument = nullptr;
  Kept<RDReportDocument> newDocument;               // null unless this has made a main report,
  std::unique_ptr<UnplacedSubreport> newSubreport;  // or a subreport
  RDReportDefinition& GetReportDefinition() const;  // of the document, which must be there
  ExpertKind expertKind = ExpertKind::Standard;
  bool finished = false;                           // The expert was not cancelled.
  std::unique_ptr<ExpertReportSnapshot> snapshot;  // null: the report is new

  // ---- An existing report (read_report.cpp)
  // Fills the settings from the document, and makes the snapshot.
  ErrorCode InitFromReport();
  ExpertKind GetKindForReport() const;  // the expert that is to change the report
  // From now on pages may change tables, links and headings at once. They are put back when this ends, unless
  // the user has finished.
  void EnterReport();
  void KeepReport();
  // Whether pages have changed tables, links, headings or formulas since. All tables of a new report count.
  bool HasChangedReport() const;
  // Goes on from settings of the same subreport that were never built: what an expert for subreports lets the
  // user choose. TakeEntered also takes over what they would put back.
  void CopyChoices(const ReportExpertInfo&);
  void TakeEntered(ReportExpertInfo&);
  bool linksChanged = false;  // KeepReport finds out. The saved records come from the former links then.

  // ---- Data
  std::string dataSourceText;                         // a data source that the expert opens at once
  HostDesigners host;                                 // of the host's project
  bool olapSource = false, relationalSource = false;  // what the chosen tables are
  std::string defaultAliasTable;

  // ---- Fields, in the order of the report
  std::vector<FieldReference> fields;
  std::vector<std::string> aliasTables;  // one for each field; empty for the members' own names
  std::vector<FieldReference> crossTabFields;
  // For one dimension of a cube: how many members with the highest values are shown, and how many with the
  // lowest.
  struct OlapTopN {
    FieldReference field{nullptr, CountedAs::Hold};
    uint16_t first = 0, second = 0;
  } olapTopN;
  void AddField(RDFieldDefinition&);

  // ---- Groups and totals
  QMOwnerArray<GroupWizardInfo> groups;           // outermost first; one without summaries may be just a sort
  QMOwnerArray<GroupWizardSortItem> grandTotals;  // CollectGrandTotals makes them.
  bool detailShown = true;                        // False: the details are hidden until somebody drills down.

  // ---- Cross-tab, chart and OLAP grid
  VCrossTabDescription crossTab;
  GridStyleChoice gridStyle;
  bool crossTabInLastGroup = false;  // false: in the report's header
  ExpertChartInfo chart;
  std::unique_ptr<ExpertOlapGrid> olapGrid;

  // ---- Selection: null until the user opens its page. RunReportExpert gives the report its texts.
  std::unique_ptr<SelectionEditor> selection;

  // ---- Subreport: null until the user opens its page
  std::unique_ptr<SubreportChoice> subreport;
  SubreportPlace subreportPlace{groups};  // of a subreport that was chosen

  // ---- Labels
  PageMargins labelMargins;
  SectionLayoutRecord labelLayout;

  // ---- Style, and texts and pictures
  int32_t styleIndex = 0;            // ReportSettings::formatStyle
  std::optional<std::string> title;  // nothing: the report's stays. RunReportExpert sets it.
  Block logoPicture;                 // a packed DIB
  ExpertSectionContent reportHeaderContent, pageHeaderContent, detailContent;

  // ---- What pages ask
  // A page that is about to change one of these says whether it will be there.
  enum Part : uint16_t { Fields, Nothing, Chart, Labels, CrossTab };
  bool IsPageComplete(Part, bool value) const;  // whether the expert can finish then
  bool IsComplete() const { return IsPageComplete(Nothing, false); }
  bool UsesTable(std::string_view alias) const;
  bool HasGrandTotal(const SummaryOperands&) const;
  bool HasSectionContent() const;

  // ---- What the builder asks
  void CollectGrandTotals();
  // Called before objects of the report are deleted: those of a pair, or a single one.
  void ForgetAreaPair(const RDAreaPair&);
  void ForgetObject(const RDReportObject&);
  // Checks the command and runs it, past the report's history.
  static ErrorCode RunCommand(std::unique_ptr<QMCommand>);

 private:
  void forgetObjects(const std::function<bool(const RDReportObject&)>& goes);
};

}  // namespace vr
