// The page "Editors": the font and the colours of the formula editor, with a sample.
#pragma once
#include "designer/format/colour_combo.h"
#include "designer/options/options_page.h"
#include "framework/choosers/font_combos.h"
#include "framework/options/options_store.h"
#include "platform/draw/font.h"

namespace vr {

class VFileOptEditorPage : public OptionsPage {
 public:
  VFileOptEditorPage();

 private:
  struct Colours {
    Color text, background;
  };
  class Sample : public CWnd {
   public:
    void Open(CDialog& page, uint16_t place);
    void Show(const LOGFONT&, const Colours&);

   private:
    void OnPaint(CDC&) override;
    LOGFONT font_;
    Colours colours_{};
  };

  bool OnInitDialog() override;
  bool OnSetActive() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  bool usesSystemColours() const;  // the element that is selected
  Colours shownColours() const;
  void showElement();
  std::string shownFace() const;  // Until the user chooses it, another one may be stored.
  std::string sizeFault() const;
  void openSizes();
  void resetAll();

  FormulaEditorOptions& options_;
  QMFontNameCombo faces_;
  QMFontSizeCombo sizes_;
  VColorComboBox text_, background_;
  Sample sample_;
  bool wasShown_ = false;  // The first time, the focus goes to the list of elements.
};

}  // namespace vr
