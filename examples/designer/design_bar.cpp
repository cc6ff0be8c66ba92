#include "designer/design_bar.h"

#include <charconv>

#include "designer/commands.h"
#include "platform/draw/font.h"

using namespace vr;

static std::string pointsOf(const FONTDESC& font) {
  constexpr double kUnitsOfPoint = 10000;  // in a CURRENCY
  char points[32];
  return {points, std::to_chars(points, std::end(points), double(font.size.value) / kUnitsOfPoint).ptr};
}

void DesignBar::Create(CWnd& frame) {
  CreateEx(0, windowClass(), "Tools", WS_CHILD | WS_VISIBLE, {}, &frame, kBar);
  SetImageList(toolPictures());
  addButtons(*this, ToolPicture::New, ToolPicture::Redo);
  AddButton({.style = TBSTYLE_SEP});
  AddBox(names_, kFontName, 160, WS_VSCROLL | CBS_DROPDOWNLIST);
  AddBox(sizes_, kFontSize, 60, WS_VSCROLL | CBS_DROPDOWN);
  addButtons(*this, ToolPicture::Bold, ToolPicture::Justify);
  for (const FontFamily& family : fontFamilies()) names_.AddString(family.name);
  for (const int size : {6, 7, 8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 28, 36, 48, 72})
    sizes_.AddString(std::to_string(size));
  ShowFont({});
}

void DesignBar::ShowFont(const std::optional<FONTDESC>& font) {
  // At first nothing is shown, but the boxes are still enabled.
  if (font == shown_ && names_.IsWindowEnabled() == font.has_value()) return;
  shown_ = font;
  names_.EnableWindow(font.has_value());
  sizes_.EnableWindow(font.has_value());
  int name = font ? names_.FindStringExact(-1, font->name) : -1;
  if (font && name < 0) name = names_.InsertString(0, font->name);  // from another machine
  names_.SetCurSel(name);
  const std::string size = font ? pointsOf(*font) : "";
  sizes_.SetCurSel(font ? sizes_.FindStringExact(-1, size) : -1);  // where its list opens
  sizes_.SetWindowText(size);
}

// Takes the size that was typed. The next ShowFont writes the font's size again, which replaces what was no
// size or was refused.
void DesignBar::takeTypedSize() {
  const std::string text = sizes_.GetWindowText();
  const char* const end = text.data() + text.size();
  int16_t points = 0;
  const auto [read, failure] = std::from_chars(text.data(), end, points);
  shown_.reset();
  // Else the box would choose this row itself when it loses the focus, and the font would change twice.
  sizes_.SetCurSel(sizes_.FindStringExact(-1, text));
  if (failure == std::errc() && read == end && points > 0 && onFontSize) onFontSize(points);
}

bool DesignBar::PreTranslateMessage(const Msg& m) {
  const bool takes = m.id == WM_KEYDOWN && m.wParam == VK_RETURN && GetFocus() == sizes_.edit();
  if (takes) takeTypedSize();
  return takes || BarWithBoxes::PreTranslateMessage(m);
}

intptr_t DesignBar::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kFontName, CBN_SELCHANGE):
      if (onFontName) onFontName(names_.GetLBText(names_.GetCurSel()));
      return 0;
    case command(kFontSize, CBN_SELCHANGE):
      if (onFontSize) onFontSize(std::stoi(sizes_.GetLBText(sizes_.GetCurSel())));
      return 0;
  }
  return BarWithBoxes::OnMessage(m);
}
