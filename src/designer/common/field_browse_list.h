// The values of a field in the lists of dialogs, and the combo boxes that offer them.
//
//   VFieldBrowseList values_{/*withParameters=*/true};  // shared by both boxes
//   VFieldBrowseListBox from_{this, kFrom, &values_}, to_{this, kTo, &values_};
//
//   values_.SetOwner(field);
//   from_.ResetContent();  // It is filled when its list is first opened.
#pragma once
#include "designer/common/field_values.h"
#include "designer/controls/list_builder.h"
#include "report/fields/field_reference.h"

namespace vr {

enum class FieldBrowseKind {
  SingleValues,
  SeveralValues,   // Parameters with several values or ranges are offered too.
  UserAttributes,  // of a cube's dimension
};

class VFieldBrowseList {
 public:
  explicit VFieldBrowseList(bool withParameters = false) : withParameters_(withParameters) {}

  // The owner's values are read when they are first asked for. Null: there are none.
  void SetOwner(RDFieldDefinition*);
  RDFieldDefinition* GetField() const { return field_.get(); }
  bool SetKind(FieldBrowseKind);  // Answers whether that was a change, which takes the values away.
  FieldBrowseKind GetKind() const { return kind_; }

  const BrowsedValues& GetValues();  // those that can be read
  // Each replaces the control's rows. Those of a combo box have the places of their values as data; it
  // answers why the database did not give them.
  void FillListBox(CListBox&);
  ErrorCode FillComboBox(CComboBox&);
  // The value as formulas write it, or with `display` as people type it; a parameter's reference. Texts have
  // no quotes. Nothing: there is no such row.
  std::optional<std::string> GetValueText(int index, bool display);

 private:
  ErrorCode read();  // Unless they are there. After a failure they are asked for again the next time.
  void forget();

  FieldReference field_{nullptr, CountedAs::Nothing};
  BrowsedValues values_;
  bool withParameters_, isRead_ = false;
  FieldBrowseKind kind_ = FieldBrowseKind::SingleValues;
};

// The list is read and filled when it is opened while it is empty. The user is told what failed.
class VFieldBrowseListBox : public VFieldComboBox {
 public:
  VFieldBrowseListBox(CWnd* owner, uint16_t id, VFieldBrowseList* values, int textSize = 0,
                      uint32_t flags = 0)
      : VFieldComboBox(owner, id, textSize, flags), values_(values) {}

  VFieldBrowseList& GetBrowseList() const { return *values_; }
  void SetKind(FieldBrowseKind);  // A change empties the list.

 protected:
  void OnDropDown() override;

 private:
  VFieldBrowseList* const values_;
};

// A box with values of its own.
class VFieldBrowseDragListBox : public VFieldBrowseListBox {
 public:
  VFieldBrowseDragListBox(CWnd* owner, uint16_t id, int textSize = 0, uint32_t flags = 0)
      : VFieldBrowseListBox(owner, id, &own_, textSize, flags) {}
  void SetField(RDFieldDefinition*);  // empties the list

 private:
  VFieldBrowseList own_;
};

}  // namespace vr
