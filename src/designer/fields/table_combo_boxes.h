// A list of the report's tables, and one of the chosen table's fields, for dialogs that pick a field by both.
//
//   VTableFieldComboBox fields_{this, kField};
//   VTableComboBox tables_{this, kTable, fields_};
#pragma once
#include "designer/fields/database_items.h"
#include "framework/controls/combo_boxes.h"
#include "framework/dialogs/control_object.h"

namespace vr {

// Whether a field of one type can give its values to one of the other: both are the same, or plain numbers.
bool AreLinkCompatibleTypes(FieldType, FieldType);

// The fields of a table, behind an empty row.
class VTableFieldComboBox : public ControlObject<QMComboBox> {
 public:
  // With a type, only the fields that can be linked with it are shown. It applies to the next Fill.
  VTableFieldComboBox(CWnd* owner, uint16_t id, FieldType wanted = FieldType::Unknown)
      : ControlObject(owner, id), wantedType(wanted) {}
  FieldType wantedType;

  VDBTableItem* GetTable() const { return table_; }
  void SetTable(VDBTableItem*);  // null: none. The table outlives the list's use of it.
  void Fill();
  bool SelectField(const RDFieldDefinition*);  // False: it is not there, and nothing is selected.
  RDFieldDefinition* GetSelectedField() const;

 private:
  VDBTableItem* table_ = nullptr;
  bool changed_ = false;
  FieldItems fields_;
};

// The report's tables, behind an empty row.
class VTableComboBox : public ControlObject<QMComboBox> {
 public:
  VTableComboBox(CWnd* owner, uint16_t id, VTableFieldComboBox& fields)
      : ControlObject(owner, id), fields_(fields) {}

  ErrorCode LoadTables(RDFieldManager*);  // null: none
  void Fill();
  int FindHeading(std::string_view table) const;  // 0: there is none of this name
  void OnSelectionChange();                       // shows the fields of the selected table

 protected:
  bool OnChildNotify(const Msg&, intptr_t& answer) override;

 private:
  VTableFieldComboBox& fields_;
  FieldItems tables_;
};

}  // namespace vr
