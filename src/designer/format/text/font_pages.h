// The Font pages of the format dialogs: that of fields and texts, and that of other objects. They choose a
// font and its colour in the same way, and change of the sample's font only what the user changes.
#pragma once
#include "designer/format/colour_combo.h"
#include "designer/format/format_page.h"
#include "dialogs/font-format.h"
#include "dialogs/text-font-format.h"
#include "framework/choosers/font_combos.h"
#include "framework/choosers/font_style_combo.h"

namespace vr {

class FontManager;

// The controls that both pages have bear the same ids in both templates, so those of one serve here.
class FontPickerPage : public VFormatPage {
 public:
  FontPickerPage(uint16_t templateId, FontManager& fonts) : VFormatPage(templateId), fonts_(fonts) {}

 protected:
  using enum objectFontPage::Id;
  std::string kindHint() const { return faces_.GetKindHint(); }

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  intptr_t OnMessage(const Msg&) override;

 private:
  FontKey font() const;
  void change(const FontCharFormat&);
  void choose(const FontCharFormat&);  // what the user has named
  void showFont();
  const FontCharFormat* chosenFace() const { return faces_.GetSelectedFace(); }
  void refillStyles();
  void chooseFace();
  void takeTypedFace();
  FontCharFormat selectedStyle() const;
  std::string sizeFault() const;
  void chooseSize();
  void openSizes();

  FontManager& fonts_;
  QMFontDialogNameCombo faces_;
  QMFontStyleCombo styles_;
  QMFontDialogSizeCombo sizes_;
  VColorComboBox colours_;
};

// The font page of fields, which offers formulas for everything, and of texts, which have no formulas.
class VTextFontPage : public FontPickerPage {
 public:
  explicit VTextFontPage(FontManager& fonts) : FontPickerPage(kTemplate, fonts) {}
  void Init(FormatSample&, const FormulaOwner&) override;

 private:
  using enum textFontPage::Id;
  intptr_t OnMessage(const Msg&) override;
  void DoDataExchange(CDataExchange&) override;
};

// A font page on which only the colour has a formula.
class VObjectFontPage : public FontPickerPage {
 public:
  explicit VObjectFontPage(FontManager& fonts) : FontPickerPage(kTemplate, fonts) {}
  void Init(FormatSample&, const FormulaOwner&) override;

 private:
  using enum objectFontPage::Id;
  void UpdateControls() override;
};

}  // namespace vr
