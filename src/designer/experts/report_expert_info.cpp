/*
 * Keeps the choices that the pages of an expert share and answers the questions of the pages and
 * the builder about them. They apply to a document given to the constructor or made by
 * CreateDocument. EnterReport remembers the state of that report and KeepReport makes the changes
 * final; if the remembered state is dropped without Keep, the report is put back. The settings
 * also point to objects that belong to the report, and the forget methods clear these pointers
 * when such an object goes.
 */
#include "designer/experts/report_expert_info.h"

#include "charts/chart/chart_style.h"
#include "charts/data/analysis_object.h"
#include "database/definition/database_definition.h"
#include "designer/experts/entered_report.h"
#include "framework/document/history.h"
#include "olap/cubes/cube_info.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/definition/selection_editor.h"
#include "report/document/report_document.h"
#include "report/document/report_template.h"
#include "report/objects/subreport_object.h"
#include "report/sources/data_source_manager.h"

namespace vr {

ExpertChartInfo::ExpertChartInfo() = default;
ExpertChartInfo::~ExpertChartInfo() = default;

void ExpertChartInfo::Reset() {
  choice = {};
  style = nullptr;
  // The object belongs to the report. Only the pointer is dropped, and the chart stays where it
  // is.
  chartObject = nullptr;
  typeChanged = false;
}

// Only a chart of records has fields of its own. The others show what the groups or the grid have.
bool ExpertChartInfo::UsesTable(std::string_view alias) const {
  // Without a wanted chart, conditions and values left over from an earlier choice do not count.
  if (!IsWanted() || choice.layout != ValueGridKind::Detail) return false;
  return std::ranges::any_of(
             choice.details.conditions,
             [&](auto& condition) { return RestsOnTable(condition.options.GetConditionField(), alias); }) ||
         std::ranges::any_of(choice.details.values,
                             [&](auto& value) { return RestsOnTable(value.summary.get(), alias); });
}

ExpertOlapGrid::ExpertOlapGrid() = default;
ExpertOlapGrid::~ExpertOlapGrid() = default;

ReportExpertInfo::ReportExpertInfo(RDReportDocument* document) : document(document) {}
ReportExpertInfo::~ReportExpertInfo() = default;

// Needs a document, since the pointer is used without a test.
RDReportDefinition& ReportExpertInfo::GetReportDefinition() const {
  return *document->GetReportDefinition();
}

// ---- The report

ErrorCode ReportExpertInfo::CreateDocument() {
  // `document` merely points to the report. A new report is owned by `newDocument`, while
  // `newSubreport` looks after one made inside an owner document.
  if (!ownerDocument) {
    const ReportKind kind =
        expertKind == ExpertKind::MailingLabels ? ReportKind::MultipleColumns : ReportKind::Columnar;
    newDocument = RDReportDocTemplate::GetInstance().CreateNewDocument(int32_t(kind));
    document = newDocument.get();
    if (document->OnNewDocument()) return 0;
    DropDocument();
    return QMSetError(error::memoryFull);
  }
  newSubreport = std::make_unique<UnplacedSubreport>(*ownerDocument);
  document = ownerDocument->CreateSubreport();
  if (!document) return QMSetError(error::memoryFull);
  newSubreport->Set(document);
  const ErrorCode failure = GetReportDefinition().Initialize();
  if (failure) DropDocument();
  return failure;
}

void ReportExpertInfo::DropDocument() {
  // A document that was handed in has neither of the two and is left alone.
  if (!newDocument && !newSubreport) return;
  document = nullptr;
  newDocument = nullptr;
  newSubreport = nullptr;
}

void ReportExpertInfo::EnterReport() {
  // Entering again changes nothing, so the state remembered is the one from the first time.
  if (!document || entered_) return;
  // The read that waits for the next page would refuse other tables, links and indexes.
  document->GetDataSourceManager()->ResetAllSources();
  entered_ = std::make_unique<EnteredReport>(GetReportDefinition());
}

void ReportExpertInfo::KeepReport() {
  if (!entered_) return;
  // Asked while `entered_` still exists, because it is dropped below.
  linksChanged = entered_->HasOtherLinks();
  entered_->Keep();
  entered_ = nullptr;
}

bool ReportExpertInfo::HasChangedReport() const {
  // An entered report is asked whether it differs from its remembered state. Otherwise a document
  // counts as changed as soon as it has a table.
  if (entered_) return entered_->HasChanged();
  return document && GetReportDefinition().GetDatabaseDefinition().GetTableCount() > 0;
}

// Both sides need a snapshot, because the headings are copied without a test. Pointers to report
// objects, such as that of the chart, are not copied.
void ReportExpertInfo::CopyChoices(const ReportExpertInfo& other) {
  olapSource = other.olapSource;
  relationalSource = other.relationalSource;
  defaultAliasTable = other.defaultAliasTable;
  fields.clear();
  for (const FieldReference& field : other.fields)
    if (field) AddField(*field);
  aliasTables = other.aliasTables;
  olapTopN.field.Set(other.olapTopN.field.get());
  olapTopN.first = other.olapTopN.first;
  olapTopN.second = other.olapTopN.second;
  groups.DeleteAll();
  // Each group is copied, so that later changes on one side do not reach the other. The style of
  // the chart is copied below for the same reason.
  for (auto& group : other.groups) groups.Add(std::make_unique<GroupWizardInfo>(*group));
  detailShown = other.detailShown;
  chart.choice = ChartChoice(other.chart.choice);
  chart.style = other.chart.style ? makeRef<RDChartStyle>(*other.chart.style) : nullptr;
  chart.typeChanged = other.chart.typeChanged;
  if (other.selection) {
    // An editor is made for one report definition, so this side gets its own and only the texts
    // are carried over.
    selection = std::make_unique<SelectionEditor>(GetReportDefinition());
    // A text that is refused changes nothing: the selection of the report stays.
    for (const auto which : {SelectionEditor::Records, SelectionEditor::Groups})
      static_cast<void>(selection->SetText(which, other.selection->GetText(which)));
  }
  // The fields have the headings that were chosen, but the report still shows those before.
  snapshot->headings = other.snapshot->headings;
  styleIndex = other.styleIndex;
  title = other.title;
  logoPicture = other.logoPicture;
}

// The report is put back as it was when the other settings entered it, which was earlier.
void ReportExpertInfo::TakeEntered(ReportExpertInfo& other) {
  // The assignment below destroys the present state, which would put the report back if Keep had
  // not been called. Afterwards `other` has no state left and can restore nothing.
  if (entered_) entered_->Keep();
  entered_ = std::move(other.entered_);
}

void ReportExpertInfo::AddField(RDFieldDefinition& field) {
  // Nothing looks for duplicates here: a field that stands twice in a report is listed twice.
  fields.emplace_back(nullptr, &field, CountedAs::Hold);
}

// ---- What pages ask

bool ReportExpertInfo::HasSectionContent() const {
  return reportHeaderContent.HasContent() || pageHeaderContent.HasContent() || detailContent.HasContent() ||
         std::ranges::any_of(groups, [](auto& group) { return group->content.HasContent(); });
}

// Answers as if the part `changed` had the state `value`, so a page can ask before it stores
// anything. For mailing labels with fields but a label width of 0, asking with Labels and true
// gives true, and asking with Fields and true gives false.
bool ReportExpertInfo::IsPageComplete(Part changed, bool value) const {
  const auto has = [&](Part part, bool present) {
    return changed == part ? value : present;
  };
  const bool hasFields = has(Fields, !fields.empty());
  switch (expertKind) {
    case ExpertKind::CustomCrossTab:
    case ExpertKind::CrossTab:
      // A cross-tab needs a summary and a group on at least one axis. The grid of a cube below
      // needs dimensions on both.
      return has(CrossTab, !crossTab.summaries.empty() && !(crossTab.groups[Axis::Rows].empty() &&
                                                            crossTab.groups[Axis::Columns].empty()));
    case ExpertKind::MailingLabels:
      return hasFields && has(Labels, labelLayout.width > 0 && labelLayout.height > 0);
    case ExpertKind::Graph: return hasFields && has(Chart, chart.IsWanted());
    case ExpertKind::FormLetter:
    case ExpertKind::Form: return hasFields || HasSectionContent();
    case ExpertKind::Olap:
      return olapGrid && !olapGrid->choice.dimensions[Axis::Rows].empty() &&
             !olapGrid->choice.dimensions[Axis::Columns].empty();
    // Rests on the order of ExpertKind: a kind placed after Olap is not complete, whatever fields
    // it has.
    default: return expertKind < ExpertKind::Olap && hasFields;  // No expert makes an ImportTool report.
  }
}

bool ReportExpertInfo::UsesTable(std::string_view alias) const {
  const auto usesIt = [&](const auto& item) {
    return item->UsesTable(alias);
  };
  const auto restsOnIt = [&](const FieldReference& field) {
    return RestsOnTable(field.get(), alias);
  };
  if (snapshot) return true;  // An existing report keeps its tables.
  if (!document) return false;
  if (chart.UsesTable(alias)) return true;
  // A cross-tab is asked only for its own groups and summaries. What the lists of fields and
  // groups still hold does not count for it.
  if (expertKind == ExpertKind::CrossTab) {
    for (const Axis side : {Axis::Rows, Axis::Columns})
      for (const VCrossTabGroupDescription& group : crossTab.groups[side])
        if (RestsOnTable(group.options.GetConditionField(), alias)) return true;
    return std::ranges::any_of(crossTab.summaries, [&](const VCrossTabSummarizedField& summary) {
      return restsOnIt(summary.field) || restsOnIt(summary.secondField);
    });
  }
  // With a subreport that has a document, each table counts as used, since the alias is not
  // compared there.
  return std::ranges::any_of(groups, usesIt) || std::ranges::any_of(grandTotals, usesIt) ||
         std::ranges::any_of(fields, restsOnIt) || (subreport && subreport->GetSubreportDocument());
}

bool ReportExpertInfo::HasGrandTotal(const SummaryOperands& summary) const {
  return std::ranges::any_of(grandTotals, [&](auto& total) { return total->GetSummary() == summary; });
}

// ---- What the builder asks

void ReportExpertInfo::CollectGrandTotals() {
  // The list is built anew, so totals that are no longer wanted disappear. If two groups both sum
  // the same field, the first gives the total and the second is passed over. The entries are
  // copies, so a later change in a group needs another call.
  grandTotals.DeleteAll();
  for (auto& group : groups)
    for (auto& summary : group->summaries)
      if (summary->uses.grandTotal && !HasGrandTotal(summary->GetSummary()))
        grandTotals.Add(std::make_unique<GroupWizardSortItem>(*summary));
}

void ReportExpertInfo::ForgetAreaPair(const RDAreaPair& pair) {
  forgetObjects([&](const RDReportObject& object) {
    return object.GetSection() && object.GetSection()->GetAreaPair() == &pair;
  });
}

void ReportExpertInfo::ForgetObject(const RDReportObject& object) {
  forgetObjects([&](const RDReportObject& other) { return &other == &object; });
}

// The test reads the objects themselves, so this has to run while they still exist. After their
// deletion the stored pointers could no longer be examined.
void ReportExpertInfo::forgetObjects(const std::function<bool(const RDReportObject&)>& goes) {
  const auto isGone = [&](const RDReportObject* object) {
    return object && goes(*object);
  };
  const auto forget = [&](auto*& object) {
    if (isGone(object)) object = nullptr;
  };
  // For a subreport the settings keep its document and not the object that shows it. The object is
  // therefore looked up in the report, where it must still be placed to be found.
  const auto findSubreport = [&](const RDReportDocument* shown) {
    return shown ? FindSubreportObjectForDocument(GetReportDefinition(), *shown) : nullptr;
  };
  if (subreport && isGone(findSubreport(subreport->GetSubreportDocument()))) subreport = nullptr;
  forget(chart.chartObject);
  if (olapGrid) forget(olapGrid->gridObject);
  for (ExpertSectionContent* content : {&reportHeaderContent, &pageHeaderContent, &detailContent})
    forget(content->object);
  for (auto& group : groups) forget(group->content.object);
  // Settings without a snapshot have nothing more to clear.
  if (!snapshot) return;
  forget(snapshot->crossTabObject);
  if (isGone(findSubreport(snapshot->subreportDocument))) snapshot->subreportDocument = nullptr;
  for (auto* objects : {&snapshot->textObjects, &snapshot->pictureObjects, &snapshot->olapGridObjects})
    std::erase_if(*objects, isGone);
}

ErrorCode ReportExpertInfo::RunCommand(std::unique_ptr<QMCommand> command) {
  // Do runs only when Check has found nothing. The command is destroyed on return, whether it ran
  // or not.
  if (auto e = command->Check()) return e;
  return command->Do();
}

}  // namespace vr
