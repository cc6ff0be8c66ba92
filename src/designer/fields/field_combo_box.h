// A drop-down list of fields, below the tables and headings that they belong to. The user never comes to rest
// on one of those. Its template says `droplist` and `ownerdraw`.
//
//   FieldComboBox field_{this, kField};
//   field_.onMove = [this](VFieldListItem* now, VFieldListItem* before) { ... };
#pragma once
#include <functional>

#include "designer/fields/field_row_painter.h"
#include "framework/controls/combo_boxes.h"
#include "framework/dialogs/control_object.h"

namespace vr {

class FieldComboBox : public ControlObject<QMComboBox> {
 public:
  FieldComboBox(CWnd* owner, uint16_t id);

  enum class Offer { AllFields, NumericFields, NoFormulas };
  // Shows the items, behind those of `first`. They stay the caller's, and outlive the rows.
  void FillFields(Offer, const FieldItems&, const FieldItems* first = nullptr);

  VFieldListItem* GetItem(int row) const;  // Null: there is no such row, or it has no item.
  VFieldListItem* GetSelectedItem() const { return GetItem(GetCurSel()); }
  int FindField(const RDFieldDefinition&) const;  // -1: it is not there
  // A field that is not there gets a row of its own. Null: the first field of the list.
  void SelectField(RDFieldDefinition*);
  // Moves a selection that is no field to the next that is one, forward or back, or else the other way.
  VFieldListItem* NormalizeSelection(bool forward);

  // The user has moved the selection by an arrow key or the wheel. The list's notifications tell of his other
  // ways.
  std::function<void(VFieldListItem* now, VFieldListItem* before)> onMove;
  bool lastRowIsChoice = false;  // The last row has no item, and can be chosen like a field.

  void OnDropDown() override;  // The list is as wide as its widest row needs.
  int GetItemTextWidth(int row) const override;
  bool DrawItem(DRAWITEMSTRUCT&) override;
  bool MeasureItem(MEASUREITEMSTRUCT&) override;

 protected:
  intptr_t OnMessage(const Msg&) override;
  bool OnChildNotify(const Msg&, intptr_t& answer) override;

 private:
  void addRow(VFieldListItem&);
  bool isChoice(int row) const;
  int nextChoice(int row, int step) const;  // -1: none that way
  void move(int step);

  const FieldRowPainter painter_{/*withHeadings=*/true};
  FieldItems unlisted_;  // those of the rows that SelectField has added
};

}  // namespace vr
