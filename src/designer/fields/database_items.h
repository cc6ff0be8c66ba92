// The rows of the report's tables and their columns.
#pragma once
#include "database/access/table_info.h"
#include "designer/fields/field_list_item.h"
#include "report/fields/field_reference.h"

namespace vr {

// A column. The report's field for it is looked up or made when it is first asked for, and held from then on.
class VDBFieldItem : public VFieldListItem {
 public:
  VDBFieldItem(RDFieldManager&, std::string text, DBColumnInfo, Place place = Place::Report);
  VDBFieldItem(const VDBFieldItem&);
  std::unique_ptr<VFieldListItem> Clone() const override;

  const DBColumnInfo& GetColumn() const { return column_; }
  RDFieldDefinition* GetField(bool create = true) override;
  bool StandsFor(const RDFieldDefinition&) override;
  FieldType GetValueType() override { return column_.type; }
  DBFieldItemBase* GetSourceObject() override;
  std::string GetDisplayText(bool fullName) override;

 private:
  RDFieldManager& fields_;
  DBColumnInfo column_;
  FieldReference field_{nullptr, CountedAs::Hold};
};

// A table. Its columns become rows behind it by ToggleChildren.
class VDBTableItem : public VFieldListItem {
 public:
  struct Columns {
    bool allTypes = false;  // Otherwise memos, blobs and pictures are left out.
    bool added = false;     // The columns stand behind the table already.
  };
  VDBTableItem(RDFieldManager&, std::string text, std::string alias, Columns, Place place = Place::Report);
  std::unique_ptr<VFieldListItem> Clone() const override;  // closed

  const std::string& GetTableName() const { return alias_; }
  RDFieldManager& GetFieldManager() const { return fields_; }
  std::string GetCaption() const override { return alias_; }
  bool AreChildrenAdded() const override { return columns_.added; }
  ErrorCode ToggleChildren(FieldItems&, int32_t index, bool indent, int32_t& change) override;
  virtual ErrorCode AddChildren(FieldItems&, int32_t index, bool indent, int32_t& added);
  virtual int32_t RemoveChildren(FieldItems&, int32_t index);  // how many there were

 private:
  RDFieldManager& fields_;
  std::string alias_;
  Columns columns_;
};

// Adds the columns of each table that does not show them yet.
ErrorCode ExpandAllTableItems(FieldItems&);

}  // namespace vr
