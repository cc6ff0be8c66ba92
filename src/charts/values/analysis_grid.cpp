/*
 * Keeps the names of groups and series in the order they came, with an index for finding them, and
 * sums numbers into a table that grows as they arrive. Ending blanks are cut both when a name is
 * stored and when it is sought, so "North " finds "North".
 */
#include "charts/values/analysis_grid.h"

#include "framework/base/text.h"
#include "values/data_value.h"

namespace vr {
namespace {

std::string withoutEndingBlanks(std::string_view name) {
  std::string kept(name);
  QMString::TrimRightSpaces(kept);
  return kept;
}

}  // namespace

size_t DSAnalysisGrid::Names::Append(std::string_view name) {
  names.push_back(withoutEndingBlanks(name));
  // An entry that is there stays: after "A", "B", "A" there are three names, and "A" is found at
  // 0.
  places.try_emplace(names.back(), names.size() - 1);
  return names.size() - 1;
}

std::optional<size_t> DSAnalysisGrid::Names::Find(std::string_view name) const {
  const auto found = places.find(withoutEndingBlanks(name));
  return found == places.end() ? std::nullopt : std::optional(found->second);
}

size_t DSAnalysisGrid::Names::FindOrAppend(std::string_view name) {
  const std::optional<size_t> found = Find(name);
  return found ? *found : Append(name);
}

std::optional<double> DSAnalysisGrid::GetValue(size_t group, size_t series) const {
  if (group >= values_.size() || series >= values_[group].size()) return {};
  return values_[group][series];
}

void DSAnalysisGrid::AddNumber(size_t group, size_t series, double number) {
  // Cells skipped by growing stay without a value, not 0.
  if (values_.size() <= group) values_.resize(group + 1);
  std::vector<std::optional<double>>& row = values_[group];
  if (row.size() <= series) row.resize(series + 1);
  row[series] = row[series].value_or(0) + number;
}

void DSAnalysisGrid::AddTyped(size_t group, size_t series, const void* bytes, FieldType type) {
  if (bytes) AddNumber(group, series, DSDataValue::ToDouble(type, bytes) / kNumberScale);
}

}  // namespace vr
