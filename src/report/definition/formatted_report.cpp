/*
 * Cuts a report definition down to the part that a range of group levels needs: the fields used,
 * the sort fields, the area pairs with their sections, and the objects placed in them. Build fills
 * all of this, and the lookups then answer null or kNotFound for whatever lies outside the range.
 * Level 0 is the report pair, groups count from 1, and the details stand one level below the last
 * group. AddMissingSummaries works on the fields that Build has gathered, so Build has to run
 * first.
 */
#include "report/definition/formatted_report.h"

#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/definition/report_alert.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "report/fields/constant_fields.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/summary_field.h"
#include "report/fields/used_fields.h"
#include "report/objects/subreport_object.h"
#include "report/saved/data_store.h"
#include "report/saved/stream_registry.h"
#include "report/sources/data_source_manager.h"

namespace vr {

RDFormattedReport::RDFormattedReport(RDReportDefinition& definition) : definition_(definition) {}

RDFormattedReport::~RDFormattedReport() = default;

// Made at the first call that finds a document and shared by later calls; null as long as there
// has been no document.
TempStorageCache* RDFormattedReport::GetSpillFilePool() {
  RDReportDocument* document = definition_.GetDocument();
  if (!stores_ && document) stores_ = makeRef<TempStorageCache>(document->GetSpillStorage());
  return stores_.get();
}

NamedStreamRegistry* RDFormattedReport::GetStreamTable() {
  RDReportDocument* document = definition_.GetDocument();
  if (!streams_ && document) streams_ = makeRef<NamedStreamRegistry>(*document);
  return streams_.get();
}

// ---- Building it

ErrorCode RDFormattedReport::Build(const Range& range) {
  return guarded([&] {
    // Set before anything else, since the steps below read their levels and the summaries flag
    // from it.
    range_ = range;
    // The manager outlives a single build, so the fields of the previous range are cleared before
    // new ones are added.
    if (!usedFields_) usedFields_ = std::make_unique<DSFieldManagerInterface>(definition_.GetFieldManager());
    usedFields_->ClearUsedFields();
    usedFields_->CopySpecialAndParameterFields();

    recordSelection_.Set(definition_.GetRecordSelectionFormula());
    useField(recordSelection_.get());
    useField(definition_.GetGroupSelectionFormula());
    useField(definition_.GetSupplementarySelectionFormula());
    takeSearchedTotals();
    takeSortFields();
    for (const Ref<RDReportAlert>& alert : definition_.GetReportAlerts()) {
      useField(alert->GetConditionFormula());
      useField(alert->GetMessageFormula());
    }
    takePairs();
    // Has to follow takePairs, because an object is in view only if its section is in sections_.
    takePlacedObjects();

    if (!range_.keepCollected) usedFields_->RemoveGroupOrderAndGridFields();
    usedFields_->OrderLikeSource();
  });
}

void RDFormattedReport::useField(RDFieldDefinition* field) {
  usedFields_->AddUsedField(field, {.withDependencies = true, .throughSummaries = range_.withSummaries});
}

// A viewer may look for records by totals that no page shows.
void RDFormattedReport::takeSearchedTotals() {
  RDFormulaFieldDefinition* search = definition_.GetRecordSearchFormula();
  FieldCollector fields;
  if (search) search->EnumerateFields(fields, kAllFields);
  // The formula is searched for all its fields, but only the totals are taken from here.
  for (RDFieldDefinition* field : fields)
    if (field->IsSummaryField()) useField(field);
}

void RDFormattedReport::takeSortFields() {
  recordSorts_.clear();
  groupSorts_.clear();
  // Without summaries recordSorts_ stays empty, and the sort fields of the records are not marked
  // as used here.
  if (range_.withSummaries)
    for (auto& sort : definition_.GetRecordSortFields()) {
      recordSorts_.push_back(sort.get());
      useField(sort->GetField());
    }
  for (auto& sort : definition_.GetGroupSortFields()) {
    // A sort without a field gets level -1, which falls below a range starting at 0 or higher, so
    // it is skipped before its field is needed.
    const int32_t level = sort->GetField() ? groupLevelOf(*sort->GetField()) : -1;
    if (level < range_.lowestLevel || level > range_.highestLevel) continue;
    groupSorts_.push_back(sort.get());
    useField(sort->GetField());
  }
}

// Details that show come with every range.
void RDFormattedReport::takePairs() {
  pairs_.clear();
  groups_.clear();
  auto inRange = [&](int32_t level) {
    return level >= range_.lowestLevel && level <= range_.highestLevel;
  };
  auto takeIf = [&](bool wanted, RDAreaPair* pair) {
    if (wanted && pair) pairs_.push_back(pair);
  };
  takeIf(range_.withPagePair, definition_.GetPageAreaPair());
  takeIf(inRange(0), definition_.GetReportAreaPair());
  // The index of a group counts from 0 and its level from 1. With three groups and a range of 1 to
  // 2, the groups at 0 and 1 are taken and the one at 2 is left out. The first null ends the loop.
  for (uint16_t n = 0; RDGroupAreaPair* group = definition_.GetGroupAreaPair(n); ++n)
    if (inRange(n + 1)) groups_.push_back(group);
  pairs_.insert(pairs_.end(), groups_.begin(), groups_.end());
  // With two groups there are three levels: a range that reaches 3 takes the details even if they
  // are hidden, one that ends at 2 takes them only if they show.
  if (RDDetailArea* details = definition_.GetDetailArea())
    takeIf(range_.highestLevel >= GetNumberOfLevels() || !details->IsHidden(), details);
  // Derived from pairs_, so it has to be worked out again whenever the pairs change.
  sections_ = SectionsInPrintOrder(pairs_);

  FieldCollector fields;
  for (const RDAreaPair* pair : pairs_) CollectPairFields(*pair, fields);
  for (RDFieldDefinition* field : fields)
    usedFields_->AddUsedField(field, {.throughSummaries = range_.withSummaries});
}

void RDFormattedReport::takePlacedObjects() {
  // The list comes in by value, so erasing from it leaves the definition's own objects alone.
  auto inView = [&](auto objects) {
    std::erase_if(objects, [&](auto* object) { return GetSectionIndex(object->GetSection()) == kNotFound; });
    return objects;
  };
  subreports_ = inView(definition_.GetSubreportObjects());
  crossTabs_ = inView(definition_.GetCrossTabs());
  olapGrids_ = inView(definition_.GetOlapGrids());
}

// ---- Summaries

std::vector<RDSummaryFieldDefinition*> RDFormattedReport::summaries() const {
  // A separate list, so a caller can add extra summaries while going through it. It is empty
  // before the first Build.
  std::vector<RDSummaryFieldDefinition*> all;
  for (size_t i = 0; usedFields_ && i < usedFields_->GetAllSummaryFieldCount(); ++i)
    all.push_back(usedFields_->GetAllSummaryFieldAt(i));
  return all;
}

// Summaries that were added for totals which have gone since, or at a level that is no longer the innermost.
// Saved totals would have places for them, of which the file says nothing.
void RDFormattedReport::releaseIdleSummaries(uint16_t innermost) {
  const std::vector<RDFieldDefinition*>& own = usedFields_->GetFields(FieldKind::Summary);
  usedFields_->ReleaseExtraSummaries([&](const RDSummaryFieldDefinition& extra) {
    // Any one of three grounds is enough: another level, a place among the report's own summaries,
    // or no used summary left with the same operands.
    return extra.GetGroupNumber() != innermost || indexIn(own, &extra) != kNotFound ||
           std::ranges::none_of(own, [&](const RDFieldDefinition* field) {
             const auto& summary = static_cast<const RDSummaryFieldDefinition&>(*field);
             return summary.IsUsed() && summary.GetOperands() == extra.GetOperands();
           });
  });
}

ErrorCode RDFormattedReport::AddMissingSummaries() {
  DSDataSourceManager* sources = definition_.GetDocument()->GetDataSourceManager();
  // Without a source manager the start is 0, so totals of every level are considered.
  return AddMissingSummaries(sources ? sources->GetRangeStart({range_.lowestLevel, range_.highestLevel}) : 0);
}

ErrorCode RDFormattedReport::AddMissingSummaries(uint16_t lowestLevel) {
  if (range_.withSummaries) {  // Nor does it need those any more that it had for groups of a server.
    usedFields_->ReleaseExtraSummaries([](auto&) { return true; });
    return 0;
  }
  // The range may reach the details, which have no summaries of their own here. With two groups
  // and a highest level of 3, this gives 2; without groups it gives 0.
  const uint16_t level = std::min(range_.highestLevel, definition_.GetNumberOfGroups());
  // Comes before the list is taken, so that the list holds no summary that has just been released.
  releaseIdleSummaries(level);
  const std::vector<RDSummaryFieldDefinition*> all = summaries();
  std::vector<RDSummaryFieldDefinition*> innermost = all;
  std::erase_if(innermost,
                [&](auto* summary) { return summary->GetGroupNumber() != level || !summary->IsUsed(); });

  for (const RDSummaryFieldDefinition* summary : all) {
    auto totalsTheSame = [&](auto* other) {
      return other->GetOperands() == summary->GetOperands();
    };
    // Since innermost grows with each summary made, totals with the same operands at levels 0 and
    // 1 lead to a single new one at level 2.
    if (summary->GetGroupNumber() < lowestLevel || std::ranges::any_of(innermost, totalsTheSame)) continue;
    RDSummaryFieldDefinition* made = nullptr;
    RDAreaPair* pair = definition_.GetAreaPairForLevel(level);
    if (auto e = definition_.GetFieldManager().GetGroupSummaryField(pair, summary->GetOperands(), made))
      return e;
    // A summary that nobody takes below ends with this hold.
    const FieldReference endsUnlessUsed(nullptr, made, CountedAs::Hold);
    // Compares the object itself, where the test above compares operands, so a summary that is
    // already listed is not added twice.
    if (indexIn(innermost, made) != kNotFound) continue;
    // An error ends the loop at once; summaries added for earlier totals stay.
    if (auto e = made->UpdateValueType()) return e;
    usedFields_->AddExtraSummary(*made);
    innermost.push_back(made);
  }
  return 0;
}

bool RDFormattedReport::NeedsRunningTotalsOrAlerts() const {
  if (usedFields_ &&
      std::ranges::any_of(usedFields_->GetFields(FieldKind::RunningTotal), &RDFieldDefinition::IsUsed))
    return true;
  return std::ranges::any_of(subreports_, [](const RDSubreportObject* object) {
    const RDReportDefinition* subreport = object->GetSubreportDefinition();
    // The qualifier is needed: inside the class, the plain name would find this member instead of
    // the free function.
    return subreport && vr::NeedsRunningTotalsOrAlerts(*subreport);
  });
}

// ---- Lookups

template <class Pair>
Pair* RDFormattedReport::ifInView(Pair* pair) const {
  // A null pair gives null, so the lookups can hand on what the definition returns without testing
  // it.
  return indexIn(pairs_, pair) == kNotFound ? nullptr : pair;
}

// The formula as it was at the last Build, even if the definition has been given another since.
RDFormulaFieldDefinition* RDFormattedReport::GetRecordSelectionFormula() const {
  return recordSelection_.get();
}

RDAreaPair* RDFormattedReport::GetPageAreaPair() const {
  return ifInView(definition_.GetPageAreaPair());
}

RDAreaPair* RDFormattedReport::GetReportAreaPair() const {
  return ifInView(definition_.GetReportAreaPair());
}

RDDetailArea* RDFormattedReport::GetDetailArea() const {
  return ifInView(definition_.GetDetailArea());
}

RDAreaPair* RDFormattedReport::GetAreaPairForLevel(uint16_t level) const {
  return ifInView(definition_.GetAreaPairForLevel(level));
}

RDSection* RDFormattedReport::GetSection(AreaKind kind, uint16_t index, uint16_t group, bool header) const {
  RDSection* section = definition_.GetSection(kind, index, group, header);
  // A section counts as in view if its area pair was taken.
  return section && ifInView(section->GetAreaPair()) ? section : nullptr;
}

int32_t RDFormattedReport::GetSectionIndex(const RDSection* section) const {
  return indexIn(sections_, section);
}

uint16_t RDFormattedReport::GetNumberOfLevels() const {
  // One more than the groups, for the details, so the result is also the level of the details: 3
  // with two groups.
  return definition_.GetNumberOfGroups() + 1;
}

std::vector<RDGroupAreaPair*> RDFormattedReport::GetGroupsInOriginalOrder() const {
  // Works on a copy, as groups_ has to keep every group of the range.
  std::vector<RDGroupAreaPair*> groups = groups_;
  std::erase_if(groups,
                [](auto* group) { return group->GetGroupOptions().GetSortDirection() != vrOriginalOrder; });
  return groups;
}

void RDFormattedReport::CollectBoxes(std::vector<RDDrawingObject*>& boxes) const {
  for (const RDSection* section : sections_) section->CollectBoxes(boxes);
}

void RDFormattedReport::CollectLines(std::vector<RDDrawingObject*>& lines) const {
  for (const RDSection* section : sections_) section->CollectLines(lines);
}

void RDFormattedReport::CollectUsedObjects(FieldCollector& fields) const {
  // Nothing is collected before the first Build.
  if (!usedFields_) return;
  for (const FieldKindRow& row : kFieldKinds)
    for (RDFieldDefinition* field : usedFields_->GetFields(row.kind))
      if (field->IsUsed()) field->EnumerateFields(fields, walk());
  for (const RDSection* section : sections_)
    for (auto& object : section->GetObjects()) object->GetUsedFields(fields, walk());
}

void RDFormattedReport::CollectPairFields(const RDAreaPair& pair, FieldCollector& fields) const {
  pair.VisitUsedFields(fields, walk(), true);  // with those of its sections
}

uint16_t LevelOf(const RDFormattedReport& report, const RDAreaPair& pair) {
  switch (pair.GetKind()) {
    case AreaKind::Detail: return report.GetNumberOfLevels();
    // One beyond the details, so that the page pair shares no level with them: with two groups,
    // details are 3 and the page is 4.
    case AreaKind::Page: return report.GetNumberOfLevels() + 1;
    default: return uint16_t(pair.GetGroupNumber());
  }
}

}  // namespace vr
