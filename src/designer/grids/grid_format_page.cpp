/*
 * Runs the page on which a style is picked from a list and seen in a preview. The row selected in
 * the list is itself the number of the style, and it goes through UpdateData in both directions:
 * into the list from the expert's GridStyleChoice, and back through applySelectedStyle, which lets
 * the derived page change its grid.
 */
#include "designer/grids/grid_format_page.h"

#include <cmath>

#include "designer/grids/grid_style_sample.h"
#include "framework/app/message.h"
#include "platform/window/controls.h"
#include "platform/window/message_box.h"
#include "platform/window/screen_pixels.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {

VGridFmtPage::VGridFmtPage(CWnd* expert, GridStyleChoice& choice)
    : VWizardPageDialog(kTemplate, expert), choice_(choice) {}

void VGridFmtPage::SetReportFromObject(const RDReportDefinition* report) {
  if (report) fonts_ = report->GetFontManager();
}

// WM_SIZE may arrive before OnInitDialog has created the preview, so its existence is tested
// first. A hidden preview is not redrawn either; UpdateControls does that when it shows it again.
intptr_t VGridFmtPage::OnMessage(const Msg& m) {
  const intptr_t answer = VWizardPageDialog::OnMessage(m);
  if (m.id == WM_SHOWWINDOW && m.wParam) control(kStyles).SetFocus();
  if (m.id == WM_SIZE && preview_ && preview_.IsWindowVisible()) showPreview();
  return answer;
}

bool VGridFmtPage::OnInitDialog() {
  auto& styles = control<CListBox>(kStyles);
  // Runs up to and including kCustomGridStyle, which thereby gets a row of its own.
  for (int style = 0; style <= kCustomGridStyle; ++style) styles.AddString(nameOfGridStyle(style));
  preview_.Create(WS_CHILD, {}, this, 0);
  PlaceOver(kFrame, preview_);
  return VWizardPageDialog::OnInitDialog();
}

bool VCrossTabGridFmtPage::OnInitDialog() {
  const bool focusFree = VGridFmtPage::OnInitDialog();
  // Has to follow the base's OnInitDialog, which fills the list from which Apply reads the style.
  if (StartsWithStyle()) Apply();
  return focusFree;
}

void VGridFmtPage::DoDataExchange(CDataExchange& exchange) {
  if (exchange.save)
    applySelectedStyle();
  else
    control<CListBox>(kStyles).SetCurSel(choice_.style);
}

void VGridFmtPage::UpdateControls() {
  const bool isCustom = selectedRow(kStyles) == kCustomGridStyle;
  show({kFrame, kCustomText}, isCustom);
  preview_.ShowWindow(isCustom ? SW_HIDE : SW_SHOWNA);
  if (!isCustom) showPreview();
}

void VGridFmtPage::showPreview() {
  const int style = selectedRow(kStyles);
  const double pixelsPerUnit = PixelsPerUnit(preview_);
  const auto pixels = [&](int32_t units) {
    return int32_t(std::lround(units * pixelsPerUnit));
  };
  const Rect inside = preview_.GetClientRect();
  const Size room{pixels(inside.width()), pixels(inside.height())};
  const std::optional<Bitmap>& shown = preview_.GetBitmap();
  // A new picture means building a whole report, so the old one stays while style and size are the
  // same.
  if (shown && previewed_ == style && Size{shown->width(), shown->height()} == room) return;
  const std::shared_ptr<Bitmap> picture = pictureOfGridStyle(style, room, pixels(96));  // 96 units an inch
  preview_.SetBitmap(picture ? std::optional(*picture) : std::nullopt);
  previewed_ = style;
}

void VGridFmtPage::applySelectedStyle() {
  const int style = selectedRow(kStyles);
  // Asks only on the way from a custom style to another. Unless the answer is Yes, the list goes
  // back to the custom row, and neither the grid nor choice_ changes.
  if (choice_.style == kCustomGridStyle && style != kCustomGridStyle) {
    const std::string expert = GetParent() ? GetParent()->GetWindowText() : "";
    if (QMMessageBox(this, resourceText(textId::askLoseCustomStyle), expert,
                     MB_YESNO | MB_ICONEXCLAMATION | MB_DEFBUTTON2) != IDYES) {
      control<CListBox>(kStyles).SetCurSel(kCustomGridStyle);
      return;
    }
  }
  ApplyStyle(style, fonts_);
  choice_ = {style, true};
}

void VGridFmtPage::OnCancel() {
  if (!expertMode_) VWizardPageDialog::OnCancel();
}

}  // namespace vr
