// Finding, making and ending data sources. The end of one may be the end of those that it uses, so no walk
// here keeps a place in the list across a deletion.
#include "report/sources/data_source_manager.h"

#include "framework/objects/record_stream.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_tree.h"
#include "report/fields/field_definition.h"
#include "report/fields/used_fields.h"
#include "report/needs/charts.h"
#include "report/needs/olap.h"
#include "report/sources/data_source_base.h"
#include "report/sources/prompting_value.h"
#include "report/sources/source_work.h"

namespace vr {

DSDataSourceManager::DSDataSourceManager(RDReportDocument& document) : document_(document) {}

DSDataSourceManager::~DSDataSourceManager() {
  deleteWhere([](DSDataSourceBase&) { return true; });
}

DrawingStore& DSDataSourceManager::GetObjectInstanceManager() {
  if (!instances_) instances_ = createObjectInstanceManager(document_);
  return *instances_;
}

DrawingStore& DSDataSourceManager::GetGridManager() {
  if (!grids_) grids_ = createGridManager(document_);
  return *grids_;
}

OlapGridValues& DSDataSourceManager::GetOlapGridStore() {
  if (!olapGrids_) olapGrids_ = createOlapGridStore(document_);
  return *olapGrids_;
}

RDReportDefinition& DSDataSourceManager::definition() const {
  return *document_.GetReportDefinition();
}

ErrorCode DSDataSourceManager::forEachSource(const std::function<ErrorCode(DSDataSourceBase&)>& visit) {
  for (size_t i = 0; i < entries_.size(); ++i)
    if (auto e = visit(*entries_[i].source)) return e;
  return 0;
}

// ---- Finding

void DSDataSourceManager::listRoot(Entry& entry) {
  entry.rootHash = entry.source->GetParameters().GetHashOfValues();
  roots_.emplace(*entry.rootHash, entry.node.get());
}

void DSDataSourceManager::unlistRoot(const Entry& entry) {
  if (!entry.rootHash) return;
  auto [first, last] = roots_.equal_range(*entry.rootHash);
  roots_.erase(std::find_if(first, last, [&](auto& root) { return root.second == entry.node.get(); }));
}

// Null is an answer. Records lose theirs when the parameter takes other kinds of values, and serve none then.
static bool haveSameAnswers(const DSDataSourceParameters& one, const DSDataSourceParameters& other) {
  return std::ranges::all_of(one.GetValues(), [&](auto& value) {
    const RDPromptingVarFieldDefinition* field = value->waitsForUse ? nullptr : value->GetField();
    const DSPromptingVarValue* same = field ? other.FindPromptingValue(field->GetSequenceNumber()) : nullptr;
    return !same || same->IsGiven() == value->IsGiven();
  });
}

DSDataNode* DSDataSourceManager::findRoot(const DSDataSourceParameters& parameters, bool matchAlerts) const {
  const bool withAlerts = matchAlerts && parameters.HasAlerts() && !parameters.GetDrillDownParameters();
  const auto [first, last] = roots_.equal_range(parameters.GetHashOfValues());
  const auto found = std::find_if(first, last, [&](auto& root) {
    const DSDataSourceParameters& readWith = root.second->GetDataSource().GetParameters();
    return parameters.IsEqual(readWith, {.noDrillDownExpected = true, .noAlertsExpected = !withAlerts}) &&
           haveSameAnswers(parameters, readWith);
  });
  return found == last ? nullptr : found->second;
}

DSDataSourceBase* DSDataSourceManager::FindDataSource(const DSDataSourceParameters& parameters) const {
  DSDataNode* root = findRoot(parameters, true);
  DSDataNode* node = root ? root->FindNode(parameters.GetGroupPath(), false) : nullptr;
  return node ? &node->GetDataSource() : nullptr;
}

DSDataSourceBase* DSDataSourceManager::FindDataSourceForSubreport(
    const DSDataSourceParameters& parameters) const {
  if (!parameters.IsDrillDownWithoutPath()) return FindDataSource(parameters);
  for (const Entry& entry : entries_)
    if (parameters.IsEqual(&entry.source->GetParameters())) return entry.source.get();
  return nullptr;
}

DSDataNode* DSDataSourceManager::FindNodeOf(const DSDataSourceBase& source) const {
  for (const Entry& entry : entries_)
    if (entry.source.get() == &source) return entry.node.get();
  return nullptr;
}

DSDataSourceBase* DSDataSourceManager::GetDataSourceAt(int32_t index) const {
  return index >= 0 && size_t(index) < entries_.size() ? entries_[index].source.get() : nullptr;
}

int16_t DSDataSourceManager::GetStoredIndex(const DSDataSourceBase* source) const {
  int32_t index = 0;
  for (const Ref<DSDataSourceNodeList>& list : lists_)
    for (const DSDataSourceBase* listed : list->GetDataSources()) {
      if (listed == source) return index <= INT16_MAX ? int16_t(index) : int16_t(-1);
      ++index;
    }
  return -1;
}

ErrorCode DSDataSourceManager::WriteDataSourceIndex(QMTSLVStream& stream,
                                                    const DSDataSourceBase* source) const {
  return stream.WriteShort(GetStoredIndex(source));
}

size_t DSDataSourceManager::CountSourcesContaining(const RDFieldDefinition& field) const {
  if (field.GetDocument() != &document_) return 0;
  return size_t(std::ranges::count_if(entries_, [&](const Entry& entry) {
    const DSFieldManagerInterface* used = entry.source->GetFormattedReport().GetUsedFields();
    return used && used->Contains(&field);
  }));
}

ErrorCode DSDataSourceManager::GetFormattedReport(uint16_t depth, RDFormattedReport*& report) {
  report = nullptr;
  Ref<DSDataSourceNodeList> list;
  if (auto e = RebuildLevelRanges()) return e;
  if (auto e = listOfDepth(depth, list)) return e;
  return list->GetFormattedReport(report);
}

// ---- Making

ErrorCode DSDataSourceManager::RegisterDataSource(std::unique_ptr<DSDataSourceBase> source, bool detached) {
  const DSDataSourceParameters& parameters = source->GetParameters();
  detached |= parameters.IsDrillDownWithoutPath();
  const bool isRoot = !detached && !source->GetDepth();
  DSDataNode* root = detached || isRoot ? nullptr : findRoot(parameters, true);
  if (!detached && !isRoot && !root) return QMSetError(error::notSupported);
  Ref<DSDataSourceNodeList> list;
  if (auto e = listOfDepth(source->GetDepth(), list)) return e;

  auto node = std::make_unique<DSDataNode>(*source);
  Entry& entry = entries_.emplace_back(Entry{std::move(source), std::move(node)});
  if (isRoot) listRoot(entry);
  if (root) root->InsertNode(*entry.node, parameters.GetGroupPath());
  if (!entry.source->GetAnalysis()) entry.source->SetAnalysis(list->GetAnalysis());
  list->Add(*entry.source);
  return 0;
}

ErrorCode DSDataSourceManager::GetDataSource(const DSDataSourceParameters& parameters,
                                             DSDataSourceBase*& source, bool direct) {
  source = nullptr;
  const DSDataSourceParameters wanted = parameters;  // they may be those of a data source that is about to go
  if (auto e = RebuildLevelRanges()) return e;
  if ((source = FindDataSourceForSubreport(wanted))) return 0;
  if (auto e = createDataSource(wanted, source, direct)) {
    source = nullptr;
    return e;
  }
  return 0;
}

ErrorCode DSDataSourceManager::createDrillDown(DSDataSourceBase* parent,
                                               const DSDataSourceParameters& parameters,
                                               DSDataSourceBase*& result) {
  std::unique_ptr<DSDataSourceBase> made;
  if (auto e = kEngineDataSources.createDrillDown(parent, parameters, made))
    return QMSetError(error::dataSourceNotCreated, e);
  result = made.get();
  return RegisterDataSource(std::move(made));
}

// `current` is the data source above it, then the new one.
ErrorCode DSDataSourceManager::createAtDepth(const DSDataSourceParameters& parameters,
                                             DSDataSourceBase*& current, bool direct) {
  const uint16_t depth = parameters.GetGroupPath().count;
  if (depth && std::ranges::count(ranges_, depth, &LevelRange::last) == 0) {
    if (!current) return QMSetError(error::notSupported);
    return createDrillDown(current, parameters, current);
  }

  Ref<DSDataSourceNodeList> list;
  RDFormattedReport* report;
  std::unique_ptr<DSDataSourceBase> made;
  if (auto e = listOfDepth(depth, list)) return e;
  if (auto e = list->GetFormattedReport(report, direct)) return e;
  if (auto e = kEngineDataSources.createSource(*report, parameters, made))
    return QMSetError(error::dataSourceNotCreated, e);
  if (parameters.HasAlerts() && current && !current->IsTopLevel()) made->Attach(*current);
  current = made.get();
  return RegisterDataSource(std::move(made));
}

ErrorCode DSDataSourceManager::readWhole(DSDataSourceBase*& source) {
  if (auto e = PrepareDataSources(source, {.loadSavedData = true})) return e;
  static_cast<void>(source->GetTotaller());  // Totals of a file are checked now. Others take a reading.
  if (source->IsReadingComplete()) return 0;
  const DataSourceHold held(source);
  if (auto e = source->ReadAllRecords(nullptr)) return e;
  return held ? 0 : QMSetError(error::notSupported);
}

// Describes the group for which records are wanted. For the whole report there is nothing to describe.
static ErrorCode describeGroup(const GroupPath& path, DSDataSourceBase* above,
                               DSDataSourceParameters& parameters) {
  std::unique_ptr<DSDrillDownParameters> group;
  if (path.count)
    if (auto e = above->AskGroupNodeByPath(path, group); e || !group)
      return QMSetError(error::dataSourceNotCreated, e);
  parameters.SetDrillDownParameters(std::move(group));
  return 0;
}

ErrorCode DSDataSourceManager::createDataSource(const DSDataSourceParameters& wanted,
                                                DSDataSourceBase*& current, bool direct) {
  const GroupPath& path = wanted.GetGroupPath();
  DSDataNode* root = findRoot(wanted, false);
  DSDataNode* node = root ? root->FindNode(path, true) : nullptr;
  current = node ? &node->GetDataSource() : nullptr;
  if (current && !current->GetDepth()) current = current->GetEffectiveSource();
  if (wanted.IsDrillDownWithoutPath()) return createDrillDown(current, wanted, current);
  if (!findRange(path.count)) return QMSetError(error::notSupported);

  // The records that raised alerts are picked from all records, which must be there first.
  if (!current && wanted.HasAlerts()) {
    DSDataSourceParameters plain = wanted;
    plain.SetDrillDownParameters(nullptr);
    plain.ReleaseAlerts();
    if (auto e = createAtDepth(plain, current, direct)) return e;
  }
  // All groups on the way to the wanted one get a data source, which the next one asks for its group.
  const bool onlyAlerts = wanted.HasAlerts() && !wanted.GetDrillDownParameters();
  for (uint16_t depth = node && !onlyAlerts ? node->GetLevel() + 1 : 0; depth <= path.count; ++depth) {
    if (current)
      if (auto e = readWhole(current)) return e;
    const DataSourceHold above(current);
    DSDataSourceParameters step = wanted;
    if (depth < path.count || !step.GetDrillDownParameters())
      if (auto e = describeGroup(path.first(depth), current, step)) return e;
    if (auto e = createAtDepth(step, current, direct)) return e;
  }
  return 0;
}

ErrorCode DSDataSourceManager::PositionDrillDownSource(DSDataSourceBase& source) {
  if (!source.IsTopLevel()) return 0;
  const DSDataNode* node = FindNodeOf(source);
  if (!node) return QMSetError(error::notSupported);
  if (!node->GetParent()) return 0;

  const DataSourceHold held(&source);
  DSDataSourceBase* parent = &node->GetParent()->GetDataSource();
  if (auto e = readWhole(parent)) return e;
  return held ? 0 : QMSetError(error::notSupported);
}

// ---- Ending

void DSDataSourceManager::RemoveDataSource(DSDataSourceBase& source) {
  // There may be thousands, and the latest go first.
  const auto found = std::find_if(entries_.rbegin(), entries_.rend(),
                                  [&](const Entry& entry) { return entry.source.get() == &source; });
  if (found == entries_.rend()) return;
  Entry entry = std::move(*found);
  entries_.erase(found.base() - 1);
  unlistRoot(entry);
  entry.node = nullptr;
  std::erase_if(lists_, [&](auto& list) { return list->Remove(source) && list->GetDataSources().empty(); });
  if (lists_.empty()) requireDatabaseCheck();
  SourceWork::End(std::move(entry.source));
  if (entries_.empty()) InvalidateNodeLists();
}

static DSDataSourceBase* orNullWithoutRecords(DSDataSourceBase* source) {
  return source && source->HasSavedData() ? source : nullptr;
}

// The latest first: it may use earlier ones, which then lose their last user. Those with records stay also
// then, unless they are to go themselves: in a report that was just opened nobody else uses them.
void DSDataSourceManager::deleteWhere(const std::function<bool(DSDataSourceBase&)>& goes) {
  for (size_t i = entries_.size(); (i = std::min(i, entries_.size())) > 0;) {
    DSDataSourceBase& source = *entries_[--i].source;
    if (!goes(source)) continue;
    const DataSourceHold above(orNullWithoutRecords(source.GetParentSource())),
        shared(orNullWithoutRecords(source.GetAttachedSource()));
    RemoveDataSource(source);
  }
}

// Deletes those with one user at most. The others lose a use, and so go before their last user does.
void DSDataSourceManager::releaseWhere(const std::function<bool(DSDataSourceBase&)>& goes) {
  std::vector<DSDataSourceBase*> chosen;
  for (const Entry& entry : entries_)
    if (goes(*entry.source)) chosen.push_back(entry.source.get());
  deleteWhere([&](DSDataSourceBase& source) {
    if (!std::erase(chosen, &source)) return false;
    if (source.GetUseCount() < 2) return true;  // no other user
    source.DropUse();
    return false;
  });
}

void DSDataSourceManager::DropSourcesWithoutUsers() {
  deleteWhere([](DSDataSourceBase& source) { return !source.GetUseCount() && !source.keep; });
}

void DSDataSourceManager::DropUnusedSources() {
  deleteWhere([](DSDataSourceBase& source) {
    return !source.GetUseCount() && !source.keep && !source.HasSavedData();
  });
}

void DSDataSourceManager::ReleaseStaleSources() {
  forEachManager(document_, [](DSDataSourceManager& manager) {
    manager.releaseWhere([&](DSDataSourceBase& source) {
      return manager.FindDataSourceForSubreport(source.GetParameters()) != &source;
    });
  });
}

void DSDataSourceManager::DropSourcesWithoutSavedData() {
  releaseWhere([](DSDataSourceBase& source) { return !source.HasSavedData(); });
  // The tables may have changed since the report was stored.
  if (entries_.empty() && !document_.IsSubreport()) requireDatabaseCheck();
}

// A data source of depth d serves the levels from d + 1 on.
void DSDataSourceManager::DropSourcesFromLevel(uint16_t level) {
  deleteWhere([&](DSDataSourceBase& source) { return source.GetDepth() + 1 >= level; });
}

// ---- For all

void DSDataSourceManager::ReleaseChildSources() {
  for (size_t i = 0; i < entries_.size(); ++i) entries_[i].source->ReleaseChildren(true);
}

void DSDataSourceManager::ResetAllSources() {
  if (reading_ && *reading_) static_cast<void>((*reading_)->CloseQuery());
  reading_ = nullptr;
}

void DSDataSourceManager::OnQueryOpened(DSDataSourceBase& source) {
  // Only ranges that reach the details have `withSummaries`.
  const bool formsGroups = !source.GetFormattedReport().GetRange().withSummaries;
  queried_ =
      formsGroups ? Grouping{selectionText(), groupsText(), totalsInUse(), canUseSavedData()} : grouping_;
  reading_ = std::make_unique<DataSourceWatch>(&source);
}

// Records stay with the values that they were read with. Those of links are a subreport's own.
static ErrorCode mergeValues(DSDataSourceBase& source, const DSReportParameters* values, bool& hasLostOne) {
  DSDataSourceParameters& parameters = source.GetParameters();
  std::vector<std::optional<uint16_t>> before;
  for (const auto& value : parameters.GetValues())
    if (!value->waitsForUse)
      before.push_back(value->GetField() ? std::optional(value->GetField()->GetSequenceNumber())
                                         : std::nullopt);
  // Records that were read with a parameter serve again when a selection returns to it. So its value waits
  // with them, as in the set of a run. Nobody is asked here.
  const bool hasRecords = source.HasSavedData();
  std::vector<DSPromptingVarValue> readWith;
  if (hasRecords)
    for (const auto& value : parameters.GetValues())
      if (value->GetField() && value->IsGiven()) readWith.push_back(*value);
  std::vector<DSPromptingVarValue*> unasked;
  if (auto e = parameters.Merge({.toPrompt = hasRecords ? &unasked : nullptr}, hasRecords ? nullptr : values))
    return e;
  // Meanwhile a server's variable may have got another value, or the parameter have become one.
  for (const DSPromptingVarValue& value : readWith)
    if (DSPromptingVarValue* now = parameters.FindPromptingValue(value.GetField()->GetSequenceNumber()))
      now->CopyFrom(value);
  hasLostOne = std::ranges::any_of(before, [&](auto number) {
    const DSPromptingVarValue* value = number ? parameters.FindPromptingValue(*number) : nullptr;
    return !value || value->waitsForUse;
  });
  return 0;
}

// Once a parameter is gone, data sources that differed only in its value are equal. The one that was read
// without it keeps its records; the others' are discarded.
ErrorCode DSDataSourceManager::MergeParameters(const DSReportParameters* values) {
  return forEachManager(document_, [&](DSDataSourceManager& manager) {
    std::vector<DSDataSourceBase*> outdated;
    const ErrorCode failure = manager.forEachSource([&](DSDataSourceBase& source) -> ErrorCode {
      bool hasLostOne = false;
      if (auto e = mergeValues(source, values, hasLostOne)) return e;
      if (hasLostOne) outdated.push_back(&source);
      return 0;
    });
    manager.roots_.clear();
    for (Entry& entry : manager.entries_)
      if (entry.rootHash) manager.listRoot(entry);

    const auto giveWayToEqual = [&](bool withRecords) {
      for (size_t i = 0; i < manager.entries_.size(); ++i) {
        Entry& entry = manager.entries_[i];
        DSDataSourceBase& source = *entry.source;
        if (!entry.rootHash || source.HasSavedData() != withRecords) continue;
        if (withRecords && !std::ranges::count(outdated, &source)) continue;
        manager.unlistRoot(entry);
        if (manager.findRoot(source.GetParameters(), true)) {
          entry.rootHash.reset();
          source.DiscardSavedData();
        } else {
          manager.listRoot(entry);
        }
      }
    };
    if (outdated.empty()) return failure;
    giveWayToEqual(false);  // Nobody loses records to one that has none.
    giveWayToEqual(true);
    return failure;
  });
}

}  // namespace vr
