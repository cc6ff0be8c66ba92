// The rows of a dictionary's or a query's tables, fields and other objects, in the lists of the database
// dialogs. No dialog has such lists yet.
#pragma once
#include "database/definition/observers.h"
#include "designer/fields/field_list_item.h"
#include "report/fields/field_reference.h"

namespace vr {

class DictDocument;
class DictField;
class DictTable;

// Items for a field and for a table of a document. When the table goes, they forget it and stay in the list.
class VDatabaseFieldListItem : public VFieldListItem {
 public:
  VDatabaseFieldListItem(DictDocument&, DictTable*, DictField*, std::string text);
  std::unique_ptr<VFieldListItem> Clone() const override;

  DictTable* GetTable() const;
  RDFieldDefinition* GetField(bool create = true) override;  // the document's definition, held from then on
  FieldType GetValueType() override { return source_.GetValueType(); }
  DBFieldItemBase* GetSourceObject() override { return source_.GetTarget(); }
  bool IsChoosable() const override;

 private:
  DictDocument& document_;
  DBTableRef table_;
  DBFieldRef source_;
  FieldReference field_{nullptr, CountedAs::Hold};
};

class VDatabaseTableListItem : public VFieldListItem {
 public:
  VDatabaseTableListItem(DictDocument&, DictTable*, std::string text);
  ~VDatabaseTableListItem() override { closeTable(); }
  std::unique_ptr<VFieldListItem> Clone() const override;  // closed

  DictTable* GetTable() const;
  bool IsChoosable() const override;
  bool AreChildrenAdded() const override { return childrenAdded_; }
  ErrorCode ToggleChildren(FieldItems&, int32_t index, bool indent, int32_t& change) override;
  // The answer is the number of rows that were added or removed.
  ErrorCode AddChildren(FieldItems&, int32_t index, int32_t& added);
  int32_t RemoveChildren(FieldItems&, int32_t index);

 private:
  void closeTable();

  DictDocument& document_;
  DBTableRef table_;
  bool childrenAdded_ = false;  // The table's fields are kept known meanwhile.
};

// A row for another object of the document. The object outlives the row.
class VDatabaseListEntryItem : public VFieldListItem {
 public:
  // The kind is ListEntry, ListFieldEntry or ListOtherEntry.
  VDatabaseListEntryItem(Kind kind, std::string text, QMObject& object)
      : VFieldListItem(kind, std::move(text)), object_(object) {}

  std::unique_ptr<VFieldListItem> Clone() const override {
    return std::make_unique<VDatabaseListEntryItem>(*this);
  }

  QMObject& GetObject() const { return object_; }
  bool IsChoosable() const override { return true; }

 private:
  QMObject& object_;
};

}  // namespace vr
