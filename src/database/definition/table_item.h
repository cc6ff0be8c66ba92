// Tables, fields and indexes as objects: what links are made between, and what lists and the link diagram
// show. The bases serve the tables of a report and those of a dictionary alike. A table or a field tells its
// dependents before it goes.
#pragma once
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "database/access/connection_record.h"
#include "framework/base/object.h"
#include "platform/base/types.h"

namespace vr {

// The name, the description or both, as the option "DisplayDBFieldBy" asks. Without a description it is the
// name.
std::string DBDisplayText(std::string_view name, std::string_view description);

class DBFieldItemBase : public QMObjectWithID {
 public:
  using QMObjectWithID::QMObjectWithID;

  virtual std::string GetQualifiedName() const = 0;  // "table.field"
  virtual std::string GetName() const = 0;
  virtual std::string GetDescription() const = 0;
  virtual FieldType GetValueType() const = 0;
  virtual uint16_t GetLength() const = 0;
};
using DBFieldItems = std::vector<DBFieldItemBase*>;

// The first with exactly this qualified name; null when there is none.
DBFieldItemBase* DBFindFieldObject(const DBFieldItems&, std::string_view qualifiedName);

// One index of a table, by its key fields in key order. It is good until the table's fields change.
struct DBTableItemIndex {
  DBFieldItems keyFields;

  // The field's position in the key; nothing when it is no key field.
  std::optional<size_t> FindKeyField(const DBFieldItemBase&) const;
};

class DBTableItemBase : public QMObjectWithID {
 public:
  using QMObjectWithID::QMObjectWithID;

  virtual bool IsTableItem() const { return false; }        // True for a DBTableItem. Nothing here asks.
  virtual bool IsDictionaryTable() const { return false; }  // Also: IsLocked.
  virtual std::string GetName() const = 0;
  virtual std::string GetDescription() const { return {}; }
  std::string GetDisplayName() const { return DBDisplayText(GetName(), GetDescription()); }

  // Makes the table's fields and indexes known, and counts a use when that has succeeded.
  virtual bool LogOnForUse() = 0;
  virtual void ReleaseUse() = 0;
  // The fields in the order in which the user wants to see them.
  virtual DBFieldItems GetFieldList() = 0;

  // The indexes in the order of their numbers.
  virtual std::vector<DBTableItemIndex> BuildIndexList() { return {}; }
  // What the index with this number is called.
  virtual std::string GetIndexText(uint16_t) const { return {}; }
  // The field's name, and a line for each index that holds it.
  virtual std::string GetIndexDescription(const DBFieldItemBase&) { return {}; }

  // The table's box in the link diagram.
  virtual void SetRect(const Rect&) {}
  virtual Rect GetRect() const { return {}; }

  // Only a table of a report has a record. Also: GetTableRecordHandle.
  virtual DBTableRecord* GetTableRecord() const { return nullptr; }
  virtual bool IsServerTable() const { return false; }  // Also: GetServerWord.
  virtual bool IsStoredProcedure() const { return false; }
  virtual bool IsOnSameServer(const DBTableItemBase&) const { return false; }
  // Whether its server offers any join. Nobody is logged on for the answer. Also: HasSessionEntries.
  virtual bool HasJoinOptions() const { return false; }
};

// A field of a report's table. It lives as long as the table has a field of its name.
class DBFieldItem final : public DBFieldItemBase {
 public:
  DBFieldItem(DBTableRecord&, uint16_t number);
  ~DBFieldItem() override;

  std::string GetQualifiedName() const override { return table_.name + "." + name_; }
  std::string GetName() const override { return name_; }
  std::string GetDescription() const override { return GetRecord().description; }
  FieldType GetValueType() const override { return GetRecord().type; }
  uint16_t GetLength() const override { return GetRecord().length; }

  DBTableRecord& GetTable() const { return table_; }
  uint16_t GetNumber() const { return number_; }  // The field's position in the table.
  // The field's record. While dependents hear that the field goes, the record may be empty.
  const DBFieldRecord& GetRecord() const;

 private:
  friend class DBTableItem;
  DBTableRecord& table_;
  const std::string name_;
  uint16_t number_;
};

// A table of a report. DBConnectionRecord::ItemOf makes it, and it goes with its record.
class DBTableItem final : public DBTableItemBase {
 public:
  DBTableItem(DBConnectionRecord&, DBTableRecord&);
  ~DBTableItem() override;

  bool IsTableItem() const override { return true; }
  std::string GetName() const override { return table_.name; }
  std::string GetDescription() const override { return table_.description; }

  // A table of a dictionary that has no location gets it now.
  bool LogOnForUse() override;
  void ReleaseUse() override;
  uint16_t GetUseCount() const { return useCount_; }

  // With the option "SortFieldNames" by name, or by description where that is shown.
  DBFieldItems GetFieldList() override;
  // The field at a position in the record; null when there is none.
  DBFieldItem* GetField(uint16_t number);
  // Follows a change of the record's fields. The objects of those whose names have stayed stay too.
  void Refresh();

  std::vector<DBTableItemIndex> BuildIndexList() override;
  std::string GetIndexText(uint16_t number) const override;
  std::string GetIndexDescription(const DBFieldItemBase&) override;

  void SetRect(const Rect& rect) override { rect_ = rect; }
  Rect GetRect() const override { return rect_; }

  DBTableRecord* GetTableRecord() const override { return &table_; }
  bool IsServerTable() const override { return table_.isServerTable; }
  bool IsStoredProcedure() const override;
  bool IsOnSameServer(const DBTableItemBase&) const override;
  bool HasJoinOptions() const override;

 private:
  DBConnectionRecord& connection_;
  DBTableRecord& table_;
  std::vector<std::unique_ptr<DBFieldItem>> fields_;  // They stand in the order of the record.
  uint16_t useCount_ = 0;
  Rect rect_;
};

}  // namespace vr
