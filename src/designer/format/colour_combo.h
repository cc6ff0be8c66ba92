// A combo box of named colours. Its template says `droplist ... ownerdraw`.
//
// When the user chooses "Custom", it asks for the colour itself, before its dialog hears of the choice. Who
// cancels that keeps the colour that was chosen before.
#pragma once
#include <string_view>

#include "framework/controls/combo_boxes.h"

namespace vr {

inline constexpr Color kSilver{0xC0C0C0};  // what an object's background becomes when it first gets one

class VColorComboBox : public QMToolTipComboBox {
 public:
  void AddStandardColors();                    // the sixteen, and "Custom"
  int AddColor(Color, std::string_view name);  // Answers its row.
  int FindColor(Color) const;                  // Answers the first row with the colour, or -1.
  // A colour that no row has becomes that of "Custom". Without such a row, the first one is selected.
  void SelectColor(Color);
  void SetCurSel(int row);
  Color GetColor() const;  // kNoColour while no row is selected

 protected:
  bool OnChildNotify(const Msg&, intptr_t& answer) override;
  bool MeasureItem(MEASUREITEMSTRUCT&) override;
  bool DrawItem(DRAWITEMSTRUCT&) override;

 private:
  int customRow() const;
  bool askForCustomColour();

  int chosen_ = -1;  // the row, before the user opens the list
};

}  // namespace vr
