// The combo box that chooses among the styles of a face.
#pragma once
#include "framework/draw/char_format.h"
#include "platform/window/controls.h"

namespace vr {

// A face's styles go from light to heavy, and the upright style of a weight stands before the italic one.
class QMFontStyleCombo : public CComboBox {
 public:
  struct Style {
    int32_t weight = 400;
    bool italic = false;
    bool operator==(const Style&) const = default;
  };

  // A face that has only the plain style gets the four usual ones, and so does one whose type (the `reserved`
  // of its FontCharFormat) is not TRUETYPE_FONTTYPE. The device is not looked at: all have the same fonts.
  // The selection stays as near as it can.
  void FillStyles(CDC& device, std::string_view faceName, uint32_t fontType);
  // Selects the lightest style that is as heavy as the wanted one, or else the heaviest; with the wanted
  // slant, where that weight has it.
  void SelectStyle(Style);
  Style GetCurSelStyle() const;          // the plain one without a selection
  void GetStyle(FontCharFormat&) const;  // sets its weight and slant, and their bits of the mask
  void SetStyle(const FontCharFormat&);  // What its mask leaves out is plain.
  using CComboBox::GetStyle;

 protected:
  void addStyle(std::string name, Style);  // Without a name it gets the usual one.

 private:
  Style styleAt(int row) const;
};

}  // namespace vr
