// What an existing report holds, as settings of its expert.
#include <algorithm>

#include "charts/chart/chart_object.h"
#include "charts/chart/chart_style.h"
#include "charts/data/group_value_grid.h"
#include "database/definition/database_definition.h"
#include "designer/experts/report_expert_info.h"
#include "designer/format/text/paragraph_page.h"
#include "designer/olap/members/top_n.h"
#include "engine/grids/cross_tab_definition.h"
#include "engine/grids/object/cross_tab_object.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/outline/olap_database.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/definition/selection_editor.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/objects/field_object.h"
#include "report/objects/ole_object.h"
#include "report/objects/subreport_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// Fills the settings from an existing report, in the order that Read gives. The snapshot must
// exist before the reader is made, because the constructor takes a reference to it. `storedKind_`
// is the kind as the report has it stored, not the one that GetKindForReport derives from it, and
// it decides where fields, texts and pictures are looked for.
class ReportReader {
 public:
  explicit ReportReader(ReportExpertInfo& settings)
      : settings_(settings),
        report_(settings.GetReportDefinition()),
        snapshot_(*settings.snapshot),
        storedKind_(ExpertKind(report_.settings.dataKind)) {}

  ErrorCode Read();

 private:
  void readFields();
  void collectAreaFields(const RDArea&);
  void readAliases();
  void readGroups();
  void readSummaries(const RDGroupAreaPair&, GroupWizardInfo&);
  void readGrandTotals();
  void readRecordSorts();
  void readCrossTab();
  void readChart();
  void offerChartedSummary(RDSummaryFieldDefinition*);
  void readSubreport();
  ErrorCode readFormLetter();
  void readForm();
  void readLogo();
  void takeSnapshot();

  template <class T>
  T* findFirst(bool fromEnd = false) const;
  template <class T>
  T* findWidest(const RDAreaPair&, bool (*counts)(const T&)) const;
  ExpertSectionContent* contentOf(const RDAreaPair&) const;
  std::vector<const RDFieldDefinition*> collectPercentageBases() const;

  ReportExpertInfo& settings_;
  RDReportDefinition& report_;
  ExpertReportSnapshot& snapshot_;
  const ExpertKind storedKind_;
};

// ---- Looking for objects

template <class T>
T* ReportReader::findFirst(bool fromEnd) const {
  std::vector<RDSection*> sections = report_.GetSections();
  // Only the order of the sections is reversed. Within a section the first object still wins.
  if (fromEnd) std::ranges::reverse(sections);
  for (const RDSection* section : sections)
    for (auto& object : section->GetObjects())
      if (auto* found = dynamic_cast<T*>(object.get())) return found;
  return nullptr;
}

template <class T>
T* ReportReader::findWidest(const RDAreaPair& pair, bool (*counts)(const T&)) const {
  T* widest = nullptr;
  for (const bool header : {true, false})
    for (auto& section : pair.GetArea(header).GetSections())
      for (auto& object : section->GetObjects()) {
        auto* candidate = dynamic_cast<T*>(object.get());
        // Only a wider object replaces the one found, so among equals the first stays, and headers
        // are searched before footers. Widths of 200, 300 and 300 give the second object.
        if (candidate && counts(*candidate) && (!widest || candidate->GetWidth() > widest->GetWidth()))
          widest = candidate;
      }
  return widest;
}

// The number of a group serves as its index in the settings, so readGroups must have run. The
// indexes still hold after readRecordSorts, because that appends its groups at the end.
ExpertSectionContent* ReportReader::contentOf(const RDAreaPair& pair) const {
  switch (pair.GetKind()) {
    case AreaKind::Page: return &settings_.pageHeaderContent;
    case AreaKind::Report: return &settings_.reportHeaderContent;
    case AreaKind::Group: return &settings_.groups[pair.GetIdentifier().groupNumber]->content;
    default: return &settings_.detailContent;
  }
}

// ---- Fields

void ReportReader::collectAreaFields(const RDArea& area) {
  for (auto& section : area.GetSections()) {
    std::vector<const RDReportObject*> shown;
    for (auto& object : section->GetObjects())
      if (object->IsFieldObject() && object->GetFieldDefinition()) shown.push_back(object.get());
    // The order in the section need not be the order on the page, so the fields are put from left
    // to right: positions 900, 100 and 500 give the second, the third and then the first object.
    // Objects at the same x keep their order. Sorting goes section by section, so an upper
    // section's fields stay before those of the next.
    std::ranges::stable_sort(shown, {}, [](const RDReportObject* object) { return object->GetPosition().x; });
    for (const RDReportObject* object : shown) settings_.AddField(*object->GetFieldDefinition());
  }
}

void ReportReader::readFields() {
  collectAreaFields(report_.GetDetailArea()->GetHeaderArea());
  if (storedKind_ != ExpertKind::Olap) return;
  // The OLAP expert puts nothing into the details. What its reports show stands in the headers.
  collectAreaFields(report_.GetReportAreaPair()->GetHeaderArea());
  // The loop ends when GetGroupAreaPair returns null, after the last group.
  for (uint16_t n = 0; const RDGroupAreaPair* group = report_.GetGroupAreaPair(n); ++n)
    collectAreaFields(group->GetHeaderArea());
}

// One alias table for each field. What a field gets that is none of a cube's does not matter: here it is that
// of the field before. ApplyCubeSettings passes over it.
void ReportReader::readAliases() {
  DBOpenedDatabase& database = report_.GetDatabaseDefinition().GetOpenedDatabase();
  std::string table;
  for (const FieldReference& field : settings_.fields) {
    if (const auto* column = dynamic_cast<const RDDatabaseFieldDefinition*>(field.get());
        column && column->IsOlapField() &&
        OLAPDatabase::GetAliasTable(database, column->GetFieldHandle(), table))
      table.clear();
    settings_.aliasTables.push_back(table);
  }
  // With several cubes, the last one for which an alias table is found wins.
  for (const auto& cube : database.Connection().Tables())
    if (OLAPDatabase::GetAliasTableOfTable(database, cube->name, table)) settings_.defaultAliasTable = table;
}

// ---- Groups and totals

// Percentages count on summaries that need not be shown themselves.
std::vector<const RDFieldDefinition*> ReportReader::collectPercentageBases() const {
  std::vector<const RDFieldDefinition*> bases;
  // All groups are searched, because a percentage in one group may rest on a summary of another.
  // Only bases that stand nowhere in the report are collected; one that is placed is a summary in
  // its own right.
  for (uint16_t n = 0; const RDGroupAreaPair* group = report_.GetGroupAreaPair(n); ++n)
    for (const SummaryInOrder& summary : CollectSummariesInOrder(report_, *group))
      if (summary.field->IsPercentage())
        for (const RDFieldDefinition* base :
             {summary.field->GetSummarizedField(), summary.field->GetSecondarySummarizedField()})
          if (base && !report_.FindObjectInAreas(*base)) bases.push_back(base);
  return bases;
}

void ReportReader::readSummaries(const RDGroupAreaPair& pair, GroupWizardInfo& group) {
  const std::vector<const RDFieldDefinition*> bases = collectPercentageBases();
  for (const SummaryInOrder& summary : CollectSummariesInOrder(report_, pair)) {
    const bool isSorted = summary.direction != GroupWizardSortItem::kNotSorted;
    // A summary that merely serves a percentage is left out, unless the group is sorted by it,
    // since the sort would be lost with it.
    if (!summary.field->IsUsed() || (!isSorted && std::ranges::count(bases, summary.field))) continue;
    SummaryOperands operands = summary.field->GetOperands();
    // `grandTotal` is provisional here. readGrandTotals sets it again for each summary, from what
    // the report's footer holds.
    SummaryUses uses{.grandTotal = true,
                     .isPercentage = summary.field->IsPercentage(),
                     .unplaced = !pair.FindFieldObject(*summary.field)};
    if (uses.isPercentage) {
      // A negative group becomes 0, the level that the expert uses for the whole report. A 2 stays
      // 2.
      uses.percentageBase = uint16_t(std::max<int16_t>(summary.field->GetPercentageBaseGroup(), 0));
      // In the report a percentage is a summary of another summary. The expert lists it by the
      // field and operation of that inner one and keeps the rest in `uses`. Without an inner
      // summary it cannot be described this way and is passed over.
      const auto* base = dynamic_cast<const RDSummaryFieldDefinition*>(operands.field);
      if (!base) continue;
      operands = {base->GetSummarizedField(), base->GetSummaryOperation()};
    }
    group.summaries.Add(std::make_unique<GroupWizardSortItem>(operands, uses)).sortDirection =
        summary.direction;
  }
}

void ReportReader::readGroups() {
  const auto isShown = [](const RDArea& area) {
    return !area.GetOptions()->hideForDrillDown;
  };
  settings_.detailShown = isShown(report_.GetDetailArea()->GetHeaderArea());
  for (uint16_t n = 0; const RDGroupAreaPair* pair = report_.GetGroupAreaPair(n); ++n) {
    auto& group = settings_.groups.Add(std::make_unique<GroupWizardInfo>(pair->GetGroupOptions()));
    // A group with only its header or only its footer hidden still counts as shown.
    group.shown = isShown(pair->GetHeaderArea()) || isShown(pair->GetFooterArea());
    // Tells these groups from those that readRecordSorts adds. The step "Total" offers only
    // existing groups as the whole of a percentage.
    group.existing = true;
    readSummaries(*pair, group);
  }
}

// The expert places them in the first section of the report's footer. A percentage would always be 100 there.
void ReportReader::readGrandTotals() {
  const auto& footer = report_.GetReportAreaPair()->GetFooterArea().GetSections();
  // A footer without sections has no `footer[0]`, so IsEmpty has to be asked before it. No summary
  // is then a grand total.
  for (auto& group : settings_.groups)
    for (auto& summary : group->summaries)
      summary->uses.grandTotal = !summary->uses.isPercentage && !footer.IsEmpty() &&
                                 footer[0]->FindSummaryObject(summary->GetSummary());
  // Has to follow the loop, because it builds the list from the marks just set.
  settings_.CollectGrandTotals();
}

// For the expert, a group without summaries is a sort.
void ReportReader::readRecordSorts() {
  // A key whose field already has a group is skipped. The search also covers the groups added in
  // this loop, so two keys on one field give one entry.
  for (auto& key : report_.GetRecordSortFields())
    if (std::ranges::none_of(settings_.groups, [&](auto& group) {
          return group->options.GetConditionField() == key->GetField();
        }))
      settings_.groups.Add(
          std::make_unique<GroupWizardInfo>(RDGroupOptions(key->GetField(), 0, key->GetDirection())));
}

// ---- Objects

void ReportReader::readCrossTab() {
  auto* crossTab = findFirst<RDCrossTabObject>();
  // Set before the return, so that settings without a cross-tab get the same style.
  settings_.gridStyle = {.style = kCustomGridStyle, .applied = true};
  snapshot_.crossTabObject = crossTab;
  if (!crossTab) return;
  crossTab->GetDefinition().Describe(settings_.crossTab);
  settings_.crossTabInLastGroup = crossTab->GetSection()->GetAreaPair()->IsGroupPair();
}

void ReportReader::readChart() {
  // With cubes the expert's chart shows the grid of the innermost group, whose header comes last.
  auto* chart = findFirst<RDChartObject>(/*fromEnd=*/storedKind_ == ExpertKind::Olap);
  if (!chart || !chart->GetChartStyle()) return;
  settings_.chart.chartObject = chart;
  // A copy, so that choices in the expert leave the chart of the report alone.
  settings_.chart.style = makeRef<RDChartStyle>(*chart->GetChartStyle());
  const RDValueGridDefinitionBase* data = chart->GetValueGridDefinition();
  // The kind is tested first because the cast itself tests nothing. The charted summary is offered
  // before the groups are handed to chartChoiceOf, so that they are complete by then.
  if (data && data->GetKind() == ValueGridKind::Group)
    offerChartedSummary(static_cast<const RDGroupValueGridDefinition&>(*data).GetSummaryField(0));
  settings_.chart.choice =
      chartChoiceOf(*chart, ChartSource(report_, data ? data->GetShownGrid() : nullptr, settings_.groups));
}

// The settings do not list all summaries of a group, and list percentages by what they are made of.
void ReportReader::offerChartedSummary(RDSummaryFieldDefinition* shown) {
  // Group numbers count from 1 here and indexes from 0: number 2 is index 1. Number 0 and a
  // missing summary both give -1 and are passed over.
  const int32_t group = shown ? shown->GetGroupNumber() - 1 : -1;
  if (group < 0 || group >= settings_.groups.GetSize()) return;
  const auto isShown = [&](auto& item) {
    return item->GetSummary() == shown->GetOperands();
  };
  GroupWizardInfo& info = *settings_.groups[group];
  // A percentage is listed with the operands of its inner summary, so it does not compare equal
  // and is offered here, like a summary that readSummaries left out.
  if (std::ranges::none_of(info.summaries, isShown)) info.chartedSummary.Set(shown);
}

void ReportReader::readSubreport() {
  if (report_.GetSubreportObjects().empty()) return;
  // Only the first subreport becomes a choice of the expert, and only if it has a document.
  const RDSubreportObject& object = *report_.GetSubreportObjects()[0];
  if (!object.GetSubreportDocument()) return;
  settings_.subreport = std::make_unique<SubreportChoice>(*settings_.document, settings_.host);
  settings_.subreport->TakePlaced(object);
  snapshot_.subreportDocument = object.GetSubreportDocument();
  settings_.subreportPlace.SetArea(object.GetSection()->GetArea()->GetIdentifier());
}

// ---- Texts and pictures

ErrorCode ReportReader::readFormLetter() {
  for (auto& pair : report_.GetAreaPairs()) {
    auto* text = findWidest<RDTextObject>(*pair, [](const RDTextObject&) { return true; });
    if (!text) continue;
    ExpertSectionContent& content = *contentOf(*pair);
    content.object = text;
    // The expert works on this temporary copy, while `content.object` remembers which text of the
    // report it came from.
    content.text = RDTextObject::makeTemporary(text->GetSection());
    content.text->SetWidth(LineWidthOf(*text));
    // A failed copy ends the reading: the remaining areas are not read, and Read returns before
    // takeSnapshot.
    if (auto e = CopyText(*text, *content.text)) return e;
    snapshot_.textObjects.push_back(text);
  }
  return 0;
}

// Accepts static objects that have a device-independent bitmap. readForm and readLogo dereference
// that bitmap without another test, so the last condition must stay.
bool isPicture(const RDOleObject& object) {
  return object.GetItem() && object.GetItem()->GetType() == OleKind::Static &&
         object.GetItem()->GetPresentationData(CF_DIB);
}

void ReportReader::readForm() {
  // Header and footer of a pair share one place in the settings, and the widest picture of both
  // takes it.
  for (auto& pair : report_.GetAreaPairs()) {
    auto* picture = findWidest<RDOleObject>(*pair, isPicture);
    if (!picture) continue;
    ExpertSectionContent& content = *contentOf(*pair);
    content.object = picture;
    content.picture = makeBlock(*picture->GetItem()->GetPresentationData(CF_DIB));
    snapshot_.pictureObjects.push_back(picture);
    snapshot_.pictures.push_back(content.picture);
  }
}

void ReportReader::readLogo() {
  const RDAreaPair* pair = report_.GetPageAreaPair();
  // Without a page area pair, the logo is looked for in the header of the report.
  if (!pair) pair = report_.GetReportAreaPair();
  for (auto& section : pair->GetHeaderArea().GetSections())
    for (auto& object : section->GetObjects()) {
      auto* picture = dynamic_cast<RDOleObject*>(object.get());
      if (!picture || !isPicture(*picture)) continue;
      settings_.logoPicture = makeBlock(*picture->GetItem()->GetPresentationData(CF_DIB));
      // Assigned and not added, so the snapshot lists the logo alone. The first picture found ends
      // the search, whatever its width.
      snapshot_.pictureObjects = {picture};
      snapshot_.pictures = {settings_.logoPicture};
      return;
    }
}

// ---- All of it

void ReportReader::takeSnapshot() {
  // Entry n of `headings` belongs to entry n of `fields`. Groups and totals are copied below, so
  // that later changes to the settings do not reach the snapshot.
  for (const FieldReference& field : settings_.fields) {
    snapshot_.fields.emplace_back(nullptr, field.get(), CountedAs::Hold);
    snapshot_.headings.push_back(field->GetColumnHeading());
  }
  for (auto& group : settings_.groups) snapshot_.groups.Add(std::make_unique<GroupWizardInfo>(*group));
  for (auto& total : settings_.grandTotals)
    snapshot_.grandTotals.Add(std::make_unique<GroupWizardSortItem>(*total));
  // The grids are noted as plain pointers into the report. ForgetObject and ForgetAreaPair take
  // them out again when their objects go.
  for (RDSection* section : report_.GetSections())
    for (auto& object : section->GetObjects())
      if (object->IsOlapGridObject()) snapshot_.olapGridObjects.push_back(object.get());
}

ErrorCode ReportReader::Read() {
  // One cube is enough to make it a report on cubes, and the two flags exclude each other here.
  settings_.olapSource = report_.GetDatabaseDefinition().CountCubes() > 0;
  settings_.relationalSource = !settings_.olapSource;
  settings_.styleIndex = report_.settings.formatStyle;
  // Fields come first: readAliases makes an entry for each of them, and ReadTopN is given the
  // list.
  readFields();
  if (settings_.olapSource) {
    readAliases();
    settings_.olapTopN = ReadTopN(settings_.fields);
  }
  // Groups must be there before the steps that look into them: grand totals, record sorts, the
  // chart and the contents of the areas.
  readGroups();
  readGrandTotals();
  readRecordSorts();
  readCrossTab();
  readChart();
  readSubreport();
  // One of three ways is taken. A form and a logo would both fill the picture lists of the
  // snapshot, so a form has no logo read, and neither has a form letter.
  if (storedKind_ == ExpertKind::Form)
    readForm();
  else if (storedKind_ != ExpertKind::FormLetter)
    readLogo();
  else if (auto e = readFormLetter())
    return e;
  report_.GetPageMargins(settings_.labelMargins);
  settings_.labelLayout = report_.settings.layout;
  // Last, since it copies what the steps before have put into the settings.
  takeSnapshot();
  return 0;
}

}  // namespace

ErrorCode ReportExpertInfo::InitFromReport() {
  // Made before the reader, which dereferences it at once. It stays in place when the reading
  // fails, with what was noted until then.
  snapshot = std::make_unique<ExpertReportSnapshot>();
  const ErrorCode failure = guarded([&] { return ReportReader(*this).Read(); });
  // Follows the reading, because GetKindForReport asks the snapshot for a subreport. It is set
  // after a failure too.
  expertKind = GetKindForReport();
  return failure;
}

// Derives the expert to open from the stored kind and from what the report holds. It can be asked
// without a snapshot, and then no subreport counts.
ExpertKind ReportExpertInfo::GetKindForReport() const {
  const RDReportDefinition& report = GetReportDefinition();
  const auto stored = ExpertKind(report.settings.dataKind);
  switch (stored) {
    case ExpertKind::CustomCrossTab: return ExpertKind::CrossTab;
    // Reports of the next kinds have a layout of their own, which they keep when their groups are sorted.
    case ExpertKind::CrossTab:
    case ExpertKind::MailingLabels:
    case ExpertKind::FormLetter:
    case ExpertKind::Form: return stored;
    default: break;
  }
  // A report around a subreport comes here too once it has groups. The top N expert has the step "Drill" for
  // them, and none for the subreport, which stays as it is.
  const bool hasSubreport = snapshot && snapshot->subreportDocument;
  // Any group sort field turns the kinds that get this far into top N. A report around a subreport
  // needs no such field, but it must have a group and a subreport that was read.
  if (!report.GetGroupSortFields().IsEmpty() ||
      (stored == ExpertKind::ContainSubreport && report.GetNumberOfGroups() && hasSubreport))
    return ExpertKind::TopN;
  // The stored number was cast unchecked, so a value outside these kinds can arrive here. It is
  // treated as AnyReport.
  const bool isDamaged = stored < ExpertKind::AnotherReport || stored > ExpertKind::ImportTool;
  return isDamaged ? ExpertKind::AnyReport : stored;
}

}  // namespace vr
