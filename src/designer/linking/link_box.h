// A table of the link diagram, without its window: a title, below it a list with a row for each field.
//
// All places are in the diagram's coordinates: pixels from the corner of its window while that is not
// scrolled.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "database/definition/observers.h"

namespace vr {

// How the windows of all boxes look.
struct LinkBoxLook {
  Size frame{4, 4};  // the thickness of the sizing frame
  int32_t titleHeight = 20, rowHeight = 16;
};

// Where a link line meets a box. The row may have been scrolled out of the list.
struct LinkLineEnd {
  Point at;
  bool isRowVisible = true;
  bool operator==(const LinkLineEnd&) const = default;
};

// While it lives, the table counts a use. A table that is removed from the report leaves it without fields.
class LinkBox final : public DBObserver<DBTableItemBase> {
 public:
  explicit LinkBox(DBTableItemBase&);
  ~LinkBox() override;

  DBTableItemBase* GetTable() const { return GetTarget(); }  // null when it has gone
  const std::string& GetName() const { return name_; }       // the table's alias
  // Null when the field has gone, as one may when a program verifies the tables meanwhile.
  DBFieldItemBase* GetField(uint16_t row) const {
    return row < fields_.size() ? fields_[row]->GetTarget() : nullptr;
  }
  size_t GetFieldCount() const { return fields_.size(); }

  const std::string& GetFieldName(uint16_t row) const { return fieldNames_[row]; }

  std::optional<uint16_t> FindRowByField(const DBFieldItemBase&) const;
  std::optional<uint16_t> FindRowByName(std::string_view) const;  // The first one; letter case counts.

  Size GetPreferredSize(const LinkBoxLook&) const;  // 10 rows at most
  LinkLineEnd GetLineStart(uint16_t row, const LinkBoxLook& look) const {
    return lineEnd(row, place.right + 1, look);
  }
  LinkLineEnd GetLineEnd(uint16_t row, const LinkBoxLook& look) const {
    return lineEnd(row, place.left - 1, look);
  }

  Rect place;
  uint16_t firstRow = 0;  // So many rows are scrolled out above.
  // Links may use the indexes with lower numbers, in the report or in the diagram.
  uint16_t indexesNoted = 0;

  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

 private:
  LinkLineEnd lineEnd(uint16_t row, int32_t x, const LinkBoxLook&) const;

  std::string name_;
  DBFieldRefs fields_;
  std::vector<std::string> fieldNames_;  // The keys below lie in them.
  std::unordered_map<std::string_view, uint16_t> rowsByName_;
  std::unordered_map<const DBFieldItemBase*, uint16_t> rowsByField_;
  bool isInUse_ = false;
};

}  // namespace vr
