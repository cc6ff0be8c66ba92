/*
 * Shows parameter values in a list box and keeps them in values_, one element for each row in the
 * same order. A change has to go to both, because a row number serves as the index into values_.
 * Find and AddMissing compare values by their shown text, not by the stored bytes.
 */
#include "designer/parameters/value_list_box.h"

#include <unordered_set>

#include "designer/parameters/values/value_text.h"

namespace vr {

void ValueListBox::SetupWindow() {
  if (columnWidth_) SetTabStops({columnWidth_});
}

std::string ValueListBox::rowOf(const ParameterDefault& entry) const {
  const std::string text = ParameterValueText(type_, entry.value);
  if (!columnWidth_) return text;
  return FitToColumn(text, columnWidth_) + "\t" + FitToColumn(entry.description, columnWidth_);
}

void ValueListBox::Fill(std::vector<ParameterDefault> values) {
  SetRedraw(false);
  ResetContent();
  values_ = std::move(values);
  for (const ParameterDefault& entry : values_) AddString(rowOf(entry));
  SetRedraw(true);
}

int ValueListBox::Find(std::string_view text) const {
  for (size_t row = 0; row < values_.size(); ++row)
    if (ParameterValueText(type_, values_[row].value) == text) return int(row);
  return -1;
}

void ValueListBox::AddMissing(const std::vector<ParameterDefault>& added) {
  std::unordered_set<std::string> present;
  for (const ParameterDefault& entry : values_) present.insert(ParameterValueText(type_, entry.value));
  SetRedraw(false);
  for (const ParameterDefault& entry : added) {
    // insert also records the new text, so a value that is twice in added goes in once.
    if (!present.insert(ParameterValueText(type_, entry.value)).second) continue;
    AddString(rowOf(entry));
    values_.push_back(entry);
  }
  SetRedraw(true);
}

ParameterDefault ValueListBox::Take(int row) {
  ParameterDefault taken = std::move(values_.at(size_t(row)));
  values_.erase(values_.begin() + row);
  DeleteString(row);
  SetCurSel(std::min(row, GetCount() - 1));
  return taken;
}

void ValueListBox::Describe(int row, std::string description) {
  values_.at(size_t(row)).description = std::move(description);
  showAgain(row);
  SetCurSel(row);
}

void ValueListBox::Move(int row, int by) {
  // at checks both rows before anything is swapped: moving row 0 by -1 throws and changes nothing.
  std::swap(values_.at(size_t(row)), values_.at(size_t(row + by)));
  showAgain(row);
  showAgain(row + by);
  SetCurSel(row + by);
}

void ValueListBox::showAgain(int row) {
  // Deleting a row loses its selection, so the callers select a row again afterwards.
  DeleteString(row);
  InsertString(row, rowOf(values_[size_t(row)]));
}

}  // namespace vr
