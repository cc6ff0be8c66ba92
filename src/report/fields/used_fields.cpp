/*
 * Keeps the set of fields that a run needs. members_ answers whether a field belongs, while a list
 * for each kind gives the fields an order; adding, removing and the deletion of a field change
 * both together. Special and parameter fields are listed from the source manager with their
 * references in copied_, and extra summaries stand apart, numbered after the listed ones.
 * OrderLikeSource sorts the lists as they are at the call, so fields added later go to the end.
 */
#include "report/fields/used_fields.h"

#include <algorithm>

#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/summary_field.h"
#include "report/needs/charts.h"
#include "report/needs/grids.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

// Selections and alerts are evaluated by themselves, and charts total their own summaries.
bool canBeMember(const RDFieldDefinition& field) {
  if (auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field))
    return summary->GetLocationKind() != SummaryLocation::AnalysisObject;
  auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(&field);
  if (!formula) return true;
  using enum FLFormulaKind;
  const FLFormulaKind kind = formula->GetFormulaKind();
  // Formulas of other kinds are refused as members, but AddUsedField can still go on to the fields
  // that they rest on.
  return kind == Named || kind == AnonymousNumber || kind == Format || kind == RunningTotalCondition ||
         kind == AnonymousTyped;
}

// Special and parameter fields are missing here because CopySpecialAndParameterFields fills their
// lists as a whole; as members they go into members_ alone.
bool listsMembers(FieldKind kind) {
  using enum FieldKind;
  return kind == Database || kind == Formula || kind == Summary || kind == GroupName ||
         kind == RunningTotal || kind == SQLExpression;
}

FieldCollector dependenciesOf(RDFieldDefinition& field, bool throughSummaries) {
  FieldCollector fields;
  field.EnumerateFields(fields, {.throughSummaries = throughSummaries, .formatFormulas = true});
  return fields;
}

}  // namespace

DSFieldManagerInterface::DSFieldManagerInterface(RDFieldManager& source)
    : RDFieldManagerInterface(source.GetReportDefinition()), source_(source) {}

DSFieldManagerInterface::~DSFieldManagerInterface() {
  ClearUsedFields();
  ReleaseExtraSummaries([](auto&) { return true; });
}

// ---- Members

void DSFieldManagerInterface::AddUsedField(RDFieldDefinition* field, FieldReach reach) {
  // A field that is already a member ends the call here, even if the reach now asks for
  // dependencies.
  if (!field || !field->IsUsed() || Contains(field)) return;
  if (canBeMember(*field)) {
    members_.try_emplace(field, this, field, CountedAs::Nothing);
    if (const FieldKind kind = field->GetStorageKind(); listsMembers(kind)) listOf(kind).push_back(field);
  }
  if (!reach.withDependencies) return;
  for (RDFieldDefinition* other : dependenciesOf(*field, reach.throughSummaries)) AddUsedField(other);
}

void DSFieldManagerInterface::RemoveUsedField(RDFieldDefinition* field, FieldReach reach) {
  // For a field that is not a member nothing happens, and its dependencies stay too.
  if (!members_.erase(field)) return;
  if (const FieldKind kind = field->GetStorageKind(); kind != FieldKind::None)
    std::erase(listOf(kind), field);
  if (!reach.withDependencies) return;
  for (RDFieldDefinition* other : dependenciesOf(*field, reach.throughSummaries)) RemoveUsedField(other);
}

void DSFieldManagerInterface::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint != HintDeleted) return;
  // The source is known here only as a QMObject, so every list is searched for its address instead
  // of asking the field for its kind.
  for (std::vector<RDFieldDefinition*>& list : lists_) std::erase(list, source);
  members_.erase(source);
}

void DSFieldManagerInterface::CopySpecialAndParameterFields() {
  copied_.clear();
  for (FieldKind kind : {FieldKind::SpecialVar, FieldKind::Parameter}) {
    listOf(kind) = source_.GetFields(kind);
    for (RDFieldDefinition* field : GetFields(kind)) copied_.emplace_back(this, field, CountedAs::Nothing);
  }
}

void DSFieldManagerInterface::RemoveGroupOrderAndGridFields() {
  // A cross-tab in specified order needs the formulas that order the report's groups too.
  if (!report_ || HasCrossTabWithData(*report_)) return;
  FieldCollector fields;
  for (uint16_t n = 0; const RDGroupAreaPair* group = report_->GetGroupAreaPair(n); ++n)
    group->VisitGroupFormula(fields, false);
  for (const RDSection* section : report_->GetSections()) {
    for (const auto& object : section->GetObjects()) {
      if (auto* analysis = dynamic_cast<const AnalysisContents*>(object.get()))
        analysis->CollectValueGridFields(fields);
      else if (auto* grid = dynamic_cast<const GridContents*>(object.get()))
        grid->CollectValueGridFields(fields);
    }
  }
  // Removal waits until the walk over groups and sections is done. The default reach leaves the
  // dependencies of these fields in place.
  for (RDFieldDefinition* field : fields) RemoveUsedField(field);
}

void DSFieldManagerInterface::OrderLikeSource() {
  for (const FieldKindRow& row : kFieldKinds) {
    std::vector<RDFieldDefinition*>& list = listOf(row.kind);
    // Ranks come from the source's list first, and try_emplace keeps the first one given. With A,
    // B, C in the source and C, X, A here, the source's fields get 0, 1, 2 and X gets 3, so the
    // list becomes A, C, X.
    std::unordered_map<const RDFieldDefinition*, size_t> ranks;
    for (const auto* fields : {&source_.GetFields(row.kind), &GetFields(row.kind)})  // unlisted ones last
      for (const RDFieldDefinition* field : *fields) ranks.try_emplace(field, ranks.size());
    std::ranges::sort(list, {}, [&](const RDFieldDefinition* field) { return ranks[field]; });
  }
}

void DSFieldManagerInterface::ClearUsedFields() {
  members_.clear();
  copied_.clear();
  lists_ = {};
}

bool DSFieldManagerInterface::Contains(const RDFieldDefinition* field) const {
  return members_.contains(field);
}

bool DSFieldManagerInterface::ContainsDatabaseField(const RDFieldDefinition* field) const {
  return Contains(field) && field->IsDatabaseField();
}

bool DSFieldManagerInterface::ContainsSQLExpressionField(const RDFieldDefinition* field) const {
  return Contains(field) && field->IsSQLExpressionField();
}

// ---- Summaries that only the run has

void DSFieldManagerInterface::AddExtraSummary(RDSummaryFieldDefinition& summary) {
  // The reference itself counts as nothing; the use is taken by AddUseOfRun and must be matched by
  // one ReleaseUseOfRun.
  extraSummaries_.emplace_back(nullptr, &summary, CountedAs::Nothing);
  summary.AddUseOfRun();
}

// The extra summaries were the run's own: their end is no change of the report.
void DSFieldManagerInterface::ReleaseExtraSummaries(
    const std::function<bool(const RDSummaryFieldDefinition&)>& isIdle) {
  // Summaries still at work move to the front in their order; the tail gets the idle ones and the
  // references whose summary is gone.
  const auto idle = std::ranges::stable_partition(
      extraSummaries_, [&](auto& summary) { return summary && !isIdle(*summary); });
  // The ending summaries are moved out first, so that whatever their release sets off finds only
  // the remaining ones in extraSummaries_.
  std::vector<FieldReferenceTo<RDSummaryFieldDefinition>> ending(std::move_iterator(idle.begin()),
                                                                 std::move_iterator(idle.end()));
  extraSummaries_.erase(idle.begin(), idle.end());
  RDReportDocument* document = report_ ? report_->GetDocument() : nullptr;
  // A document that is already closing is left alone, or the last line would end its closing state
  // too early.
  const bool silence = !ending.empty() && document && !document->IsClosing();
  if (silence) document->SetClosing(true);
  for (auto& summary : ending)
    if (summary) summary->ReleaseUseOfRun();
  if (silence) document->SetClosing(false);
}

bool DSFieldManagerInterface::HasExtraSummary(const RDSummaryFieldDefinition& summary) const {
  return std::ranges::any_of(extraSummaries_, [&](const auto& extra) { return extra.Is(&summary); });
}

size_t DSFieldManagerInterface::GetAllSummaryFieldCount(bool withoutExtras) const {
  return GetFields(FieldKind::Summary).size() + (withoutExtras ? 0 : extraSummaries_.size());
}

RDSummaryFieldDefinition* DSFieldManagerInterface::GetAllSummaryFieldAt(size_t index,
                                                                        bool withoutExtras) const {
  // With three listed summaries and two extras, index 3 gives the first extra, 4 the second and 5
  // null; without extras, 3 is null already.
  const size_t listed = GetFields(FieldKind::Summary).size();
  if (index < listed) return GetFieldAt<RDSummaryFieldDefinition>(index);
  return index < GetAllSummaryFieldCount(withoutExtras) ? extraSummaries_[index - listed].get() : nullptr;
}

// ---- From the report's manager

RDDatabaseFieldDefinition* DSFieldManagerInterface::GetDatabaseFieldAt(size_t index) const {
  return source_.GetFieldAt<RDDatabaseFieldDefinition>(index);
}

int32_t DSFieldManagerInterface::IndexOfDatabaseField(const RDFieldDefinition* field) const {
  return source_.IndexOfDatabaseField(field);
}

RDDatabaseFieldDefinition* DSFieldManagerInterface::GetUsedBinaryField(size_t n) const {
  // n is counted down only at fields that pass the tests before it: with n = 1 the first match
  // lowers it to 0 and the second is returned.
  for (size_t i = 0; RDDatabaseFieldDefinition* field = GetDatabaseFieldAt(i); ++i)
    if ((field->IsMemo() || field->IsBlob()) && field->IsUsedOrHeld() && n-- == 0) return field;
  return nullptr;
}

}  // namespace vr
