// The records that a subreport has read for links that have changed since, and the groups that a server has
// formed for another selection.
#include "framework/files/memory_file.h"
#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_definition.h"
#include "report/document/document_streams.h"
#include "report/document/held_document.h"
#include "report/document/report_tree.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/summary_field.h"
#include "report/fields/used_fields.h"
#include "report/needs/olap.h"
#include "report/objects/subreport_links.h"
#include "report/saved/saved_records.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/prompting_value.h"
#include "report/sources/reading_options.h"
#include "report/sources/source_records.h"
#include "report/sources/source_work.h"

namespace vr {
namespace {

// A save loads the records that were set aside before it replaces the file in which they lie. More than this
// many are dropped instead: they only serve if the user takes his change back.
constexpr uint64_t kMostRecordsToLoad = 100'000;

ErrorCode storeParameters(RDReportDocument& report, DSDataSourceParameters& parameters, std::string& bytes) {
  QMMemFile file;
  DocumentStream stream(report, kSourceRecordVersion, SaveFormat::Current);
  if (auto e = stream.AttachFile(&file)) return e;
  if (auto e = stream.Finish(parameters.SaveTSLV(stream))) return e;
  bytes = file.Detach();
  return 0;
}

ErrorCode restoreParameters(RDReportDocument& report, const std::string& bytes, DSDataSourceBase& source) {
  QMMemFile file(bytes);
  DocumentStream stream(report, kSourceRecordVersion, SaveFormat::Current);
  std::unique_ptr<DSDataSourceParameters> parameters;
  if (auto e = stream.AttachFile(&file)) return e;
  if (auto e = DSDataSourceParameters::CreateFromTSLV(stream, parameters)) return e;
  source.SetParameters(*parameters);
  return 0;
}

// Stands before the description of what a server has done with texts, where letter case counts.
std::string_view caseMark(const RDReportDefinition& report, bool comparesTexts) {
  return comparesTexts && !report.IsCaseInsensitiveCompare() ? "=" : "";
}

// Answers a line for each group down to the last level: its case mark, the name of its field, a blank, and
// its condition. They are sorted, because the records of a server serve the same groups in any order.
std::string describeGroups(const RDReportDefinition& report, uint16_t lastLevel) {
  std::vector<std::string> groups;
  for (uint16_t n = 0; const RDGroupAreaPair* group = n < lastLevel ? report.GetGroupAreaPair(n) : nullptr;
       ++n) {
    const RDGroupOptions& options = group->GetGroupOptions();
    const RDFieldDefinition* field = options.GetConditionField();
    std::string line(caseMark(report, field && IsStringOrMemoType(field->GetValueType())));
    if (field) line += field->GetName();
    groups.push_back(line + " " + std::to_string(options.GetCondition()) + "\n");
  }
  std::ranges::sort(groups);
  std::string all;
  for (const std::string& group : groups) all += group;
  return all;
}

// Whether `groups` has a field that `known` lacks; both come from describeGroups. The conditions do not
// count: records that are grouped by a date can be grouped by another period of it.
bool areOnOtherFields(const std::string& groups, const std::string& known) {
  for (size_t at = 0, end; (end = groups.find('\n', at)) != std::string::npos; at = end + 1) {
    const std::string field = groups.substr(at, groups.rfind(' ', end) + 1 - at);
    if (("\n" + known).find("\n" + field) == std::string::npos) return true;
  }
  return false;
}

bool needOtherTables(const std::vector<Ref<DSDataSourceNodeList>>& lists) {
  return std::ranges::any_of(lists, [](const Ref<DSDataSourceNodeList>& list) {
    return list->GetAnalysis() && list->GetAnalysis()->NeedsOtherTables();
  });
}

}  // namespace

std::string DescribeReadingOptions(const RDReportDocument& report) {
  const RDReportDefinition& definition = *report.GetReportDefinition();
  const DBReportOptions& of = definition.GetDatabaseOptions();
  std::string all;
  for (const bool on :
       {of.useIndexForSpeed, of.translateDosStrings, of.translateDosMemos, of.convertNullFieldToDefault,
        of.selectDistinct, definition.settings.alwaysSortLocally})
    all += on ? '1' : '0';
  return all;
}

void OnReadingOptionsChanged(RDReportDocument& report, const std::string& before) {
  const HeldDocument held(report);
  forEachManager(report,
                 [&](DSDataSourceManager& sources) { sources.OnReadingOptionsChanged(report, before); });
}

void DSDataSourceManager::OnLinksChanged(const std::string& before, const std::string& now) {
  giveWay(former_ ? std::move(former_) : setSourcesAside(before), now);
}

void DSDataSourceManager::OnReadingOptionsChanged(const RDReportDocument& changed,
                                                  const std::string& before) {
  std::unique_ptr<FormerSources> former = std::move(former_);
  if (!former) {
    const std::string readWith = readWith_.empty() ? optionsText(&changed, before) : readWith_;
    former = setSourcesAside(linksText());
    if (former) former->options = readWith;
  }
  giveWay(std::move(former), linksText());
}

// Others are to be read, unless these serve again.
void DSDataSourceManager::giveWay(std::unique_ptr<FormerSources> former, const std::string& links) {
  const HeldDocument held(document_);
  DiscardSavedData(/*withSubreports=*/false);
  if (held.HasLostContents() || !former) return;
  if (former->links == links && former->options == optionsText()) return bringBack(std::move(former));
  former_ = std::move(former);
  former_->othersRead = false;
}

DSDataSourceManager::NamedUses DSDataSourceManager::DescribeUses() const {
  if (!document_.GetReportDefinition()) return {};
  return {selectionText(), groupsText(), listTotals()};
}

void DSDataSourceManager::OnTablesRenamed(const std::map<std::string, std::string>& names,
                                          const NamedUses* before) {
  std::vector<const Lists*> all = {&lists_};
  for (const auto* aside : {&former_, &refreshed_, &formerBeforeRefresh_})
    if (*aside) all.push_back(&(*aside)->lists);
  for (const Lists* lists : all)
    for (const Ref<DSDataSourceNodeList>& list : *lists)
      if (DSDataSourceAnalysis* analysis = list->GetAnalysis()) analysis->OnTablesRenamed(names);
  if (!before) return;

  const NamedUses now = DescribeUses();
  const auto rename = [&](auto& uses) {
    if (uses.selection == before->selection) uses.selection = now.selection;
    if (uses.groups == before->groups) uses.groups = now.groups;
    for (std::string& total : uses.totals) {
      const auto known = std::ranges::find(before->totals, total);
      if (known != before->totals.end()) total = now.totals.at(size_t(known - before->totals.begin()));
    }
    std::ranges::sort(uses.totals);
  };
  rename(wanted_);
  rename(grouping_);
  rename(queried_);
  for (const auto* aside : {&former_, &refreshed_, &formerBeforeRefresh_})
    if (*aside) rename((*aside)->grouping);
}

// The text of the record selection, with those of the formulas on which it rests, and its case mark.
std::string DSDataSourceManager::selectionText() const {
  RDFormulaFieldDefinition* const selection = definition().GetRecordSelectionFormula();
  if (!selection) return "";
  FieldCollector fields;
  selection->EnumerateFields(fields, {});
  std::vector<std::string> formulas;
  bool usesTexts = false;
  for (const RDFieldDefinition* field : fields)
    if (!field->IsFormulaField())
      usesTexts |= IsStringOrMemoType(field->GetValueType());
    else if (field != selection)
      formulas.push_back(static_cast<const RDFormulaFieldDefinition*>(field)->GetFormulaText());
  std::ranges::sort(formulas);
  std::string all(caseMark(definition(), usesTexts));
  all += selection->GetFormulaText();
  for (const std::string& formula : formulas) all += "\n" + formula;
  return all;
}

std::string DSDataSourceManager::linksText() const {
  const RDReportDefinition* main = document_.GetMainReport().GetReportDefinition();
  const RDSubreportObject* object = main ? FindSubreportObjectForDocument(*main, document_) : nullptr;
  return object ? DescribeSubreportLinks(*object) : "";
}

// Those of a main report count for its subreports too, which are read with it.
std::string DSDataSourceManager::optionsText(const RDReportDocument* changed,
                                             const std::string& before) const {
  std::string all;
  for (const RDReportDocument* report :
       {&std::as_const(document_), &std::as_const(document_).GetMainReport()})
    all += report == changed ? before : DescribeReadingOptions(*report);
  return all;
}

// Only ranges that reach the details have `withSummaries`. All others hold groups that a server has formed.
bool DSDataSourceManager::HoldsServerGroups() const {
  return std::ranges::any_of(entries_, [](const Entry& entry) {
    return entry.source->HasSavedData() && !entry.source->GetFormattedReport().GetRange().withSummaries;
  });
}

std::string DSDataSourceManager::groupsText() const {
  return describeGroups(definition(), ranges_.empty() ? detailLevel() : ranges_.front().last);
}

// Answers each total that the report uses as its case mark, field and operation. The level does not count:
// totals of outer groups are computed from those of the inner ones, which a server delivers. Summaries that
// only the formatted reports use (AddMissingSummaries) are left out.
std::vector<std::string> DSDataSourceManager::listTotals() const {
  std::vector<std::string> totals;
  for (const RDFieldDefinition* field : definition().GetFieldManager().GetFields(FieldKind::Summary)) {
    const auto& summary = static_cast<const RDSummaryFieldDefinition&>(*field);
    const SummaryOperands of = summary.GetOperands();
    if (of.field && summary.GetUsesOfReport() > 0)
      totals.push_back(std::string(caseMark(definition(), summary.IsStringSensitive())) +
                       of.field->GetFormulaName() + " " + std::to_string(of.operation));
  }
  return totals;
}

std::vector<std::string> DSDataSourceManager::totalsInUse() const {
  std::vector<std::string> totals = listTotals();
  std::ranges::sort(totals);
  totals.erase(std::unique(totals.begin(), totals.end()), totals.end());
  return totals;
}

// Only the first ranges are compared. The deeper ones serve drill-downs, which are not set aside, and a file
// has no range without records.
bool DSDataSourceManager::canTakeFormer() const {
  if (!former_ || former_->links != linksText() || former_->options != optionsText()) return false;
  if (!former_->holdsDetails() &&
      (!std::ranges::includes(former_->grouping.totals, totalsInUse()) || needOtherTables(former_->lists)))
    return false;
  return std::ranges::any_of(std::array{&ranges_, &keptRanges_}, [&](const LevelRanges* wanted) {
    return former_->ranges.front() == wanted->front() &&
           former_->grouping.groups == describeGroups(definition(), wanted->front().last);
  });
}

// Groups that a server has formed have neither other columns, by which a selection could choose among them,
// nor other levels, nor the totals over other tables. So they are set aside when the report needs more, and
// brought back when it has changed to what they can serve. Call it before anything compares the records with
// the new selection.
void DSDataSourceManager::followSelection() {
  if (!document_.GetReportDefinition()) return;
  // Only a save has brought these back.
  if (!readWith_.empty() && readWith_ != optionsText()) giveWay(setSourcesAside(linksText()), linksText());
  if (RebuildLevelRanges()) return QMClearError();
  Wanted now{selectionText(), groupsText(), {}, ranges_};
  if (former_ || HoldsServerGroups()) now.totals = totalsInUse();
  const bool isNew = now != wanted_ || (former_ && now.selection == former_->grouping.selection);
  if (isNew && canTakeFormer()) {
    bringBack(std::move(former_));
    // The selection in between may have had a parameter that this one lacks.
    if (MergeParameters(nullptr)) QMClearError();
  }
  const bool isSelectedOtherwise =
      now.selection != grouping_.selection && !(grouping_.isSelectedByGroups && canUseSavedData());
  if (HoldsServerGroups() &&
      (isSelectedOtherwise || areOnOtherFields(now.groups, grouping_.groups) ||
       !std::ranges::includes(grouping_.totals, now.totals) || needOtherTables(lists_))) {
    std::unique_ptr<FormerSources> former = setGroupsAside();
    DiscardSavedData(/*withSubreports=*/false);
    former_ = std::move(former);
  }
  wanted_ = std::move(now);
  lackSelected_ = false;
}

// Answers the selection with which the records were read, for the file. Nothing if it is the report's own, or
// if that one can choose among them.
std::optional<std::string> DSDataSourceManager::selectionToStore() const {
  const std::string now = selectionText();
  const bool areGroups = HoldsServerGroups();
  const std::string& read = areGroups ? grouping_.selection : wanted_.selection;
  if (read == now || (areGroups && grouping_.isSelectedByGroups && canUseSavedData() && !lackSelected_))
    return {};
  return read;
}

bool DSDataSourceManager::FormerSources::holdsDetails() const {
  return sources.front().source->GetFormattedReport().GetRange().withSummaries;
}

bool DSDataSourceManager::HasOnlyFormerSources() const {
  if (!former_ || former_->links != linksText()) return false;
  // Whoever opens a file takes its groups for those over the tables that the report needs, and a range which
  // ends at the details for records.
  const bool canStore = former_->holdsDetails() ||
                        (former_->ranges.front().last < detailLevel() && !needOtherTables(former_->lists));
  return canStore &&
         std::ranges::none_of(entries_, [](const Entry& entry) { return entry.source->HasSavedData(); });
}

// Data sources of drill-downs and of raised alerts are not kept: they are made anew when they are wanted.
// Whoever uses one of the others lets go of it, as if it were deleted.
std::unique_ptr<DSDataSourceManager::FormerSources> DSDataSourceManager::setSourcesAside(
    const std::string& links) {
  std::string options = std::exchange(readWith_, {});  // It goes with them.
  if (options.empty()) options = optionsText();
  deleteWhere([](DSDataSourceBase& source) {
    return !source.HasSavedData() || source.GetDepth() || source.IsDrillDownSource() || source.HasAlerts() ||
           SourceWork::IsInterrupted(source);
  });
  if (entries_.empty()) return nullptr;
  std::unique_ptr<FormerSources> former(new FormerSources{
      links, std::move(options), grouping_, ranges_, std::exchange(lists_, {}), /*sources=*/{},
      /*othersRead=*/false, databaseChecked_, definitionCheckPending_});
  roots_.clear();
  for (Entry& entry : std::exchange(entries_, {})) {
    entry.node = nullptr;
    FormerSources::Kept& kept = former->sources.emplace_back(FormerSources::Kept{std::move(entry.source)});
    if (storeParameters(document_, kept.source->GetParameters(), kept.parameters)) QMClearError();
  }
  // There may be thousands, and their users find the latest first.
  for (size_t i = former->sources.size(); i--;) former->sources[i].source->NotifyDependents(HintDeleted);
  return former;
}

// Whoever brings them back merges their parameters with those of the report.
std::unique_ptr<DSDataSourceManager::FormerSources> DSDataSourceManager::setGroupsAside() {
  return setSourcesAside(linksText());
}

void DSDataSourceManager::bringBack(std::unique_ptr<FormerSources> former) {
  deleteWhere([](DSDataSourceBase&) { return true; });
  readWith_ = std::move(former->options);
  grouping_ = std::move(former->grouping);
  lists_ = std::move(former->lists);
  ranges_ = std::move(former->ranges);
  for (auto& [source, parameters] : former->sources) {
    // Without its parameters nobody would find the data source, so it goes.
    if (restoreParameters(document_, parameters, *source)) {
      QMClearError();
      for (const Ref<DSDataSourceNodeList>& list : lists_) list->Remove(*source);
      continue;
    }
    // The main report's data sources held this one, and let go of it when it was set aside. If that shows a
    // single group next, it must not be the last user.
    if (document_.IsSubreport()) source->keep = 1;
    auto node = std::make_unique<DSDataNode>(*source);
    listRoot(entries_.emplace_back(Entry{std::move(source), std::move(node)}));
  }
  databaseChecked_ = former->databaseChecked;  // They need no database.
  definitionCheckPending_ = former->definitionCheckPending;
  InvalidateNodeLists();
}

void DSDataSourceManager::BeginRefresh() {
  ResetAllSources();  // What is half read gives way to what was read before it.
  formerBeforeRefresh_ = std::move(former_);
  refreshed_ = setSourcesAside(/*links=*/{});
  if (olapGrids_) gridsBeforeRefresh_ = std::exchange(olapGrids_, createOlapGridStore(document_));
}

void DSDataSourceManager::EndRefresh(bool takesBack) {
  std::unique_ptr<FormerSources> before = std::move(refreshed_), former = std::move(formerBeforeRefresh_);
  std::unique_ptr<OlapGridValues> grids = std::move(gridsBeforeRefresh_);
  if (!takesBack) return;
  if (before) bringBack(std::move(before));
  former_ = std::move(former);
  if (grids) olapGrids_ = std::move(grids);
}

// A subreport has a data source for each set of link values, of which some may still be unread. So its former
// records stay until the run ends.
void DSDataSourceManager::OnRecordsRead() {
  grouping_ = queried_;
  readWith_.clear();
  if (!std::exchange(hasReadDatabase_, true))
    for (const Entry& entry : entries_) entry.source->OnDatabaseRead();
  if (!document_.IsSubreport())
    former_ = nullptr;
  else if (former_)
    former_->othersRead = true;
}

// Where there are usable records now, data sources that still have only former ones go too: no page of the
// run has asked for them. The data source around a subreport's holds one use of it, which does not count.
void DSDataSourceManager::OnRunEnded() {
  if (former_ && former_->othersRead) former_ = nullptr;
  if (std::ranges::any_of(entries_, [](const Entry& entry) { return entry.source->HasUsableRecords(); }))
    deleteWhere(
        [](DSDataSourceBase& source) { return source.HasOnlyFormerRecords() && source.GetUseCount() < 2; });
}

void DSDataSourceManager::ForgetFormerStreams() {
  for (const Entry& entry : entries_) entry.source->ForgetFormerStreams();
  for (auto* former : {&former_, &refreshed_, &formerBeforeRefresh_}) {
    if (!*former) continue;
    uint64_t toLoad = 0;
    for (auto& [source, parameters] : (*former)->sources)
      if (const SRSavedRecords* records = source->GetSavedRecords(/*load=*/false);
          records && records->IsInFile())
        toLoad += source->GetSelectedRecordCount();
    bool stays = toLoad <= kMostRecordsToLoad;
    for (auto& [source, parameters] : (*former)->sources)
      if (stays && source->ForgetSavedDataStreams()) {
        QMClearError();
        stays = false;
      }
    if (!stays) *former = nullptr;
  }
}

}  // namespace vr
