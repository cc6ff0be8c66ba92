// A list of rows or columns that shows the background colour of each. Its template says `ownerdraw`.
#pragma once
#include <string>
#include <vector>

#include "framework/controls/list_boxes.h"

namespace vr {

struct BackgroundColorEntry {
  BackgroundColorEntry(std::string name, Color colour, std::string key)
      : name(std::move(name)), colour(colour), key(std::move(key)) {}
  // A generation of an OLAP grid's dimension, counted from 1. Its name counts from 0: "Region, Level 0".
  BackgroundColorEntry(const std::string& dimension, int level);

  std::string name;
  Color colour;     // kNoColour: that of the list
  std::string key;  // by which formulas know it
};

class VBackgroundColorListBox : public QMToolTipListBox {
 public:
  void AddEntry(BackgroundColorEntry);
  void DeleteAllEntries();

  // A row that the list does not have answers nothing, and changes of it do nothing.
  Color GetItemColor(int row) const;
  void SetItemColor(int row, Color);
  std::string GetItemName(int row) const;
  std::string GetItemKey(int row) const;
  void SetItemKey(int row, std::string);
  // The entry that has this key already, beside the one in row `except`: formulas know both in any letter
  // case. The user is told. -1: none has it.
  int FindUsedName(const std::string& key, int except = -1);

 protected:
  bool DrawItem(DRAWITEMSTRUCT&) override;
  bool MeasureItem(MEASUREITEMSTRUCT&) override;
  intptr_t OnMessage(const Msg&) override;

 private:
  const BackgroundColorEntry* entryAt(int row) const {
    return size_t(row) < entries_.size() ? &entries_[size_t(row)] : nullptr;
  }

  std::vector<BackgroundColorEntry> entries_;
};

}  // namespace vr
