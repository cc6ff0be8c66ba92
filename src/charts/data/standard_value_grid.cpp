/*
 * Keeps the summaries and conditions that detail and group grids share, both addressed by index.
 * Past the end, readers answer null or a default, and writers do nothing. RemoveField takes
 * summaries out through the virtual RemoveSummaryFieldAt, so an override in a derived class takes
 * part. An entry may stay in a list after its field is gone, which IsComplete reports.
 */
#include "charts/data/standard_value_grid.h"

#include <algorithm>

namespace vr {

RDSummaryFieldDefinition* RDStandardValueGridDefinition::GetSummaryField(size_t i) const {
  return i < summaries_.size() ? summaries_[i].field.get() : nullptr;
}

std::optional<size_t> RDStandardValueGridDefinition::FindSummaryField(const RDFieldDefinition& field) const {
  const auto found =
      std::ranges::find_if(summaries_, [&](auto& summary) { return summary.field.Is(&field); });
  if (found == summaries_.end()) return {};
  return size_t(found - summaries_.begin());
}

bool RDStandardValueGridDefinition::IsSummarized(size_t i) const {
  // Past the end it answers true, the same as a new Summary has.
  return i >= summaries_.size() || summaries_[i].summarized;
}

void RDStandardValueGridDefinition::SetSummarized(size_t i, bool summarized) {
  if (i < summaries_.size()) summaries_[i].summarized = summarized;
}

void RDStandardValueGridDefinition::AddSummaryField(RDSummaryFieldDefinition& field) {
  summaries_.push_back({FieldReferenceTo<RDSummaryFieldDefinition>(this, &field)});
}

void RDStandardValueGridDefinition::ReplaceSummaryField(size_t i, RDSummaryFieldDefinition& field) {
  // Only the reference changes: the summarized flag and wholeLevel stay as they were for the
  // former field.
  if (i < summaries_.size()) summaries_[i].field.Set(&field);
}

// A summary that loses its last use tells the report, which may look at this grid: it has left the list by
// then.
void RDStandardValueGridDefinition::RemoveSummaryFieldAt(size_t i) {
  if (i >= summaries_.size()) return;
  // Holds the reference until the function returns, thus beyond the erase below.
  const Summary removed = std::move(summaries_[i]);
  summaries_.erase(summaries_.begin() + ptrdiff_t(i));
}

void RDStandardValueGridDefinition::ClearSummaryFields() {
  // The exchange empties the member first; the old references go only when this local does.
  const std::vector<Summary> removed = std::exchange(summaries_, {});
}

RDGroupOptions* RDStandardValueGridDefinition::GetConditionOptions(size_t i) const {
  return i < conditions_.size() ? conditions_[i].get() : nullptr;
}

RDFieldDefinition* RDStandardValueGridDefinition::GetConditionField(size_t i) const {
  const RDGroupOptions* options = GetConditionOptions(i);
  return options ? options->GetConditionField() : nullptr;
}

bool RDStandardValueGridDefinition::RemoveField(const RDFieldDefinition* field) {
  // Runs from the end because a removal moves later entries down: of three, removing 1 brings the
  // former 2 to 1, which has been checked already.
  for (size_t i = summaries_.size(); i--;)
    if (const RDSummaryFieldDefinition* summary = GetSummaryField(i);
        summary &&
        (summary->GetSummarizedField() == field || summary->GetSecondarySummarizedField() == field))
      RemoveSummaryFieldAt(i);
  // Tells whether any summary is left, not whether one was removed; conditions play no part.
  return !summaries_.empty();
}

// Empty lists count as complete. The options are dereferenced unchecked, so conditions_ must never
// hold a null pointer.
bool RDStandardValueGridDefinition::IsComplete() const {
  return std::ranges::all_of(summaries_, [](auto& summary) { return bool(summary.field); }) &&
         std::ranges::all_of(conditions_, [](auto& options) { return options->GetConditionField(); });
}

void RDStandardValueGridDefinition::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  for (const Summary& summary : summaries_) summary.field.EnumerateFields(fields, walk);
  for (const auto& options : conditions_) options->EnumerateFields(fields, walk, true);
}

}  // namespace vr
