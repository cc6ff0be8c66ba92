#include "designer/experts/build/build_report.h"

#include "designer/experts/build/build_steps.h"
#include "framework/document/running_command.h"
#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/bands/section.h"
#include "report/definition/format_styles.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/sources/data_source_manager.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

constexpr int32_t kReportRebuilt = 1039;  // what views and clients are told

// Goes on after a failure, and keeps the first with its causes.
class ExpertSteps {
 public:
  explicit ExpertSteps(ExpertBuild& build) : build_(build) {}

  void run(ErrorCode (*step)(ExpertBuild&)) {
    const ErrorCode e = guarded([&] { return step(build_); });
    if (e && !failure_) failure_ = QMMakeCurrentError(e);
  }
  void run(void (*step)(ExpertBuild&)) { step(build_); }
  ErrorCode finish() const { return failure_ ? QMSetCurrentError(failure_) : ErrorCode(0); }

 private:
  ExpertBuild& build_;
  QMErrorInfoPtr failure_;
};

// What a style arranges. While all of it is as it was, another pass would only move columns.
struct Arrangement {
  struct Placed {
    const RDReportObject* object;
    Rect place;
    std::string shows;  // A new object may have the address of one that has gone.
    bool operator==(const Placed&) const = default;
  };
  std::vector<Placed> objects;
  std::vector<bool> shownSections;  // without a drill-down

  explicit Arrangement(const RDReportDefinition& report) {
    for (const RDSection* section : report.GetSections()) {
      shownSections.push_back(section->GetArea()->IsDrillDownVisible());
      for (auto& object : section->GetObjects()) {
        const auto* text = dynamic_cast<const RDTextObject*>(&*object);
        const RDFieldDefinition* field = object->GetFieldDefinition();
        objects.push_back({&*object, object->GetContentRect(),
                           text    ? text->GetText()
                           : field ? field->GetFormulaName()
                                   : ""});
      }
    }
  }
  bool operator==(const Arrangement&) const = default;
};

}  // namespace

ErrorCode BuildExpertReport(RDReportDocument& document, ReportExpertInfo& settings) {
  const RunningCommand running(document);
  ExpertBuild build{document, *document.GetReportDefinition(), settings};
  RDReportDefinition& report = build.report;
  const bool isForLabels = build.IsFor({ExpertKind::MailingLabels}),
             isForOlap = build.IsFor({ExpertKind::Olap});
  settings.CollectGrandTotals();
  build.keepsStyle =
      settings.snapshot && !settings.title && report.settings.formatStyle == settings.styleIndex;
  const Arrangement before(report);
  const auto needsStyle = [&] {
    return !build.keepsStyle || Arrangement(report) != before;
  };
  // The OLAP expert can change a grid in the report of another expert, which then keeps its kind.
  const bool isForEarlierGrid = isForOlap && settings.olapGrid && settings.olapGrid->gridObject;
  const int32_t madeBy = isForEarlierGrid ? report.settings.dataKind : int32_t(settings.expertKind);
  report.settings.dataKind = int32_t(settings.expertKind);  // The style heeds it.
  report.settings.formatStyle = settings.styleIndex;

  ExpertSteps steps(build);
  if (settings.snapshot) {
    steps.run(RemovePreviousExpertObjects);
    steps.run(ClearPreviousSummaries);
    steps.run(UpdatePreviousGroups);
  }
  if (settings.olapSource) document.SetOlapFlag(true);
  if (settings.olapSource && !isForOlap) steps.run(ApplyCubeSettings);
  if (isForLabels) {
    steps.run(SetUpLabelPage);
    steps.run(BuildMailLabelLayout);
  } else if (!isForOlap) {
    steps.run(BuildStandardLayout);
  }
  steps.run(BuildGroups);
  steps.run(BuildTotals);
  steps.run(PlaceTitle);
  if (needsStyle()) {
    steps.run(TurnCrowdedPage);
    ApplyReportFormatStyle(report);
  }

  if (build.IsFor({ExpertKind::CrossTab})) steps.run(BuildCrossTab);
  if (isForOlap) steps.run(BuildOlapGrid);
  steps.run(BuildExpertCharts);
  steps.run(BuildAreaTexts);
  steps.run(BuildAreaPictures);
  steps.run(BuildSortFields);
  if (build.IsFor({ExpertKind::Standard, ExpertKind::TopN, ExpertKind::DrillDown, ExpertKind::Subreport,
                   ExpertKind::Olap}))
    steps.run(ApplyDrillDownHiding);
  if (isForLabels && !settings.snapshot) steps.run(ShowOnlyDetails);
  steps.run(BuildSubreport);
  steps.run(InsertLetterheadPicture);
  if (needsStyle()) ApplyReportFormatStyle(report);

  steps.run(PutHeadingsAboveColumns);
  report.settings.dataKind = madeBy;

  // Saved records have only the cube's members that were chosen before, or what the former links found.
  if (settings.olapGrid || settings.olapSource || settings.linksChanged)
    document.GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/false);
  // Earlier commands would look for things that have gone, so the history is emptied. None of them is about a
  // subreport that is yet to be placed.
  const RDReportDocument* container = document.GetParentDocument();
  if (!container || FindSubreportObjectForDocument(*container->GetReportDefinition(), document))
    document.GetRootDocument().ClearHistory();
  document.UpdateAllViews(nullptr, kReportRebuilt);
  return steps.finish();
}

}  // namespace vr
