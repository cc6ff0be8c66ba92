/*
 * Lets the user set the font, size, tab width and colours of the formula editor and shows the
 * result in a sample. Choices in the lists go straight from OnMessage into options_, while the tab
 * width and the check of a typed size wait for DoDataExchange. The colour boxes serve one element
 * at a time: the row selected in the list picks an entry of kElementColours, which tells the
 * options to read and write. UpdateControls draws the sample from the same options. Sizes are
 * stored in twips but shown in whole points, so the two may differ slightly.
 */
#include "designer/options/editor_page.h"

#include <utility>

#include "dialogs/editor-options.h"
#include "framework/app/message.h"
#include "framework/draw/font_key.h"
#include "framework/draw/shared_gdi.h"
#include "platform/draw/dc.h"
#include "platform/window/application.h"
#include "platform/window/controls.h"
#include "platform/window/message_box.h"
#include "platform/window/style.h"
#include "text_ids.h"

namespace vr {

namespace editor_page {
using Options = FormulaEditorOptions;

using enum editorOptionsPage::Id;

// Pointers to members let one piece of code read and write the colours of whichever element is
// selected.
struct Element {  // in the order of their names
  Color Options::*text, Options::*background;
  int systemText = -1, systemBackground = -1;  // -1: it has colours of its own only
};
// The index of an entry is also its row in the list box and its distance from
// textId::colorElements. A new entry needs its text at the same place, and kPlainText must still
// point to the entry for Text.
constexpr Element kElementColours[] = {
    {&Options::Comment, &Options::CommentBackground},
    {&Options::Keyword, &Options::KeywordBackground},
    {&Options::Text, &Options::Background, COLOR_WINDOWTEXT, COLOR_WINDOW},
    {&Options::Selection, &Options::SelectionBackground, COLOR_HIGHLIGHTTEXT, COLOR_HIGHLIGHT},
};
constexpr int kPlainText = 2;

const Element& selectedElement(const CDialog& page) {
  // With no row selected, GetCurSel gives -1, which becomes a huge size_t, fails the comparison
  // and leads to the first element.
  const auto row = size_t(page.item<CListBox>(kElements)->GetCurSel());
  return kElementColours[row < std::size(kElementColours) ? row : 0];
}
// The editors have fonts of whole points.
int32_t shownPoints(const Options& options) {
  // Adding half a point rounds to the nearest one. With 20 twips to the point, 190 gives 200 / 20
  // = 10 and 189 gives 199 / 20 = 9.
  return (options.FontSize + kTwipsPerPoint / 2) / kTwipsPerPoint;
}
}  // namespace editor_page

// ---- The sample

void VFileOptEditorPage::Sample::Open(CDialog& page, uint16_t place) {
  CreateEx(0, windowClass(), {}, WS_CHILD | WS_VISIBLE | WS_BORDER, {}, &page, 0);
  page.PlaceOver(place, *this);
}

void VFileOptEditorPage::Sample::Show(const LOGFONT& font, const Colours& colours) {
  font_ = font;
  colours_ = colours;
  Invalidate();
}

void VFileOptEditorPage::Sample::OnPaint(CDC& dc) {
  const std::string text = resourceText(textId::fontSample);
  const Rect room = GetClientRect();
  // The font must be selected before the text is measured, or the centring would use the extent of
  // another font.
  dc.SelectFont(font_);
  dc.SetTextColor(colours_.text);
  dc.SetBkColor(colours_.background);
  const Size size = dc.GetTextExtent(text);
  // ETO_OPAQUE fills the whole room with the background colour, not just the area behind the text.
  // Text wider than the room starts left of it, and ETO_CLIPPED cuts both ends: 300 in a room of
  // 200 starts at -50.
  dc.ExtTextOut({room.left + (room.width() - size.cx) / 2, room.top + (room.height() - size.cy) / 2},
                ETO_OPAQUE | ETO_CLIPPED, &room, text);
}

// ---- The page

VFileOptEditorPage::VFileOptEditorPage()
    : OptionsPage(editor_page::kTemplate), options_(AddOptions(GetFormulaEditorOptions)) {
  // Set here because FillFontNames in OnInitDialog already needs them.
  faces_.fixedPitchOnly = faces_.oneEntryPerName = true;
}

bool VFileOptEditorPage::OnInitDialog() {
  using namespace editor_page;
  for (VColorComboBox* colours : {&text_, &background_}) {
    colours->SubclassDlgItem(colours == &text_ ? kText : kBackground, *this);
    colours->AddStandardColors();
  }
  auto& elements = control<CListBox>(kElements);
  for (size_t i = 0; i < std::size(kElementColours); ++i)
    elements.AddString(resourceText(uint32_t(textId::colorElements + i)));
  elements.SetCurSel(kPlainText);
  sample_.Open(*this, kSample);

  CDC device = CDC::forMeasuring();
  faces_.SubclassDlgItem(kFace, *this);
  faces_.FillFontNames(device, DEFAULT_CHARSET);
  faces_.SelectOrSetText(options_.Font, /*exact=*/false);
  // This changes what the box shows, not options_.Font: selecting by code sends no CBN_SELCHANGE,
  // so the stored name survives until the user picks a face.
  if (!faces_.GetSelectedFace()) faces_.SetCurSel(0);  // The stored one is not installed here.
  sizes_.SubclassDlgItem(kSize, *this);
  // The sizes are those of the shown face, so a face has to be selected first.
  sizes_.FillSizes(device, shownFace());
  // A page whose window is created anew gives the list of elements the focus once more.
  wasShown_ = false;
  return OptionsPage::OnInitDialog();
}

// The user begins with the elements.
bool VFileOptEditorPage::OnSetActive() {
  const bool accepts = OptionsPage::OnSetActive();
  if (!std::exchange(wasShown_, true)) control(editor_page::kElements).SetFocus();
  return accepts;
}

void VFileOptEditorPage::DoDataExchange(CDataExchange& x) {
  using namespace editor_page;
  OptionsPage::DoDataExchange(x);
  // Numbers that were stored otherwise are refused only when the user changes them.
  if (!x.save || text(kTabSize) != std::to_string(options_.TabSize))
    DDX_Number(x, kTabSize, options_.TabSize, 1, 100);
  // Nothing is copied when saving, since OnMessage has already stored each good size. A faulty one
  // only has to stop the user here.
  if (x.save) {
    x.control(kSize);  // Fail leads the user there.
    if (const std::string fault = sizeFault(); !fault.empty()) x.Fail(fault);
    return;
  }
  // The box gets the rounded size while the option keeps its own: a stored 190 twips is shown as
  // 200.
  sizes_.SetSize(shownPoints(options_) * kTwipsPerPoint);
  setChecked(kUseSystemColours, options_.UseWindowsColor);
  showElement();
}

void VFileOptEditorPage::UpdateControls() {
  using namespace editor_page;
  OptionsPage::UpdateControls();
  enable(kUseSystemColours, selectedElement(*this).systemText >= 0);
  enable({kText, kBackground}, !usesSystemColours());

  // A negative height asks for the height of the characters rather than of the whole cell, which
  // is how point sizes are meant.
  LOGFONT font{.height = -TwipsToPixels({0, shownPoints(options_) * kTwipsPerPoint}).y};
  font.faceName = shownFace();
  sample_.Show(font, shownColours());
}

intptr_t VFileOptEditorPage::OnMessage(const Msg& m) {
  using namespace editor_page;
  switch (m.key()) {
    case command(kFace, CBN_SELCHANGE): options_.Font = shownFace(); return 0;
    case command(kSize, CBN_SELCHANGE):
    case command(kSize, CBN_EDITCHANGE):
      // While a faulty size is being typed, the option keeps the last good one, to which openSizes
      // can return.
      if (sizes_.GetFault().empty()) options_.FontSize = sizes_.GetSize();
      return 0;
    case command(kSize, CBN_DROPDOWN): openSizes(); return 0;
    case command(kText, CBN_SELCHANGE): options_.*selectedElement(*this).text = text_.GetColor(); return 0;
    case command(kBackground, CBN_SELCHANGE):
      options_.*selectedElement(*this).background = background_.GetColor();
      return 0;
    case command(kUseSystemColours):
      options_.UseWindowsColor = isChecked(kUseSystemColours);
      showElement();
      return 0;
    case command(kElements, LBN_SELCHANGE):
    // The boxes may be showing system colours, which have just changed, so they are read again.
    case WM_SYSCOLORCHANGE: showElement(); return 0;
    case command(kReset): resetAll(); return 0;
  }
  return OptionsPage::OnMessage(m);
}

// The option alone is not enough: comments and keywords have no system colours and keep their own
// while it is on.
bool VFileOptEditorPage::usesSystemColours() const {
  using namespace editor_page;
  return options_.UseWindowsColor && selectedElement(*this).systemText >= 0;
}

VFileOptEditorPage::Colours VFileOptEditorPage::shownColours() const {
  using namespace editor_page;
  const Element& element = selectedElement(*this);
  if (usesSystemColours()) return {GetSysColor(element.systemText), GetSysColor(element.systemBackground)};
  return {options_.*element.text, options_.*element.background};
}

// The boxes may show system colours here; the user's own stay untouched in options_.
void VFileOptEditorPage::showElement() {
  const Colours colours = shownColours();
  text_.SelectColor(colours.text);
  background_.SelectColor(colours.background);
}

std::string VFileOptEditorPage::shownFace() const {
  const FontCharFormat* face = faces_.GetSelectedFace();
  return face ? face->faceName : options_.Font;
}

// What is wrong with the size that is typed. The stored size is none of the user's faults.
std::string VFileOptEditorPage::sizeFault() const {
  // The size that the page itself put into the box is accepted without asking the box. A stored
  // 190 appears as 200, and as long as 200 stands there, no fault is told.
  const int32_t shown = editor_page::shownPoints(options_) * kTwipsPerPoint;
  return sizes_.GetSize() == shown ? "" : sizes_.GetFault();
}

// Before the list of sizes opens, a faulty size is told and replaced by the last good one.
void VFileOptEditorPage::openSizes() {
  const std::string fault = sizeFault();
  if (fault.empty()) return;
  applicationMessageBox(fault, MB_ICONINFORMATION, this);
  sizes_.SetSize(editor_page::shownPoints(options_) * kTwipsPerPoint);
}

// The user's own colours for text and selection stay, for when the system's are no longer used.
void VFileOptEditorPage::resetAll() {
  const FormulaEditorOptions usual;
  options_.UseWindowsColor = true;
  options_.Keyword = usual.Keyword;
  options_.KeywordBackground = usual.KeywordBackground;
  options_.Comment = usual.Comment;
  options_.CommentBackground = usual.CommentBackground;
  options_.TabSize = usual.TabSize;
  options_.FontSize = usual.FontSize;
  // The face becomes the first in the list, and its name must be stored by hand, as this selection
  // sends no message.
  faces_.SetCurSel(0);
  options_.Font = shownFace();
  control<CListBox>(editor_page::kElements).SetCurSel(editor_page::kPlainText);
  // Comes last, because it fills the controls from options_ and the colour boxes from the element
  // just selected.
  UpdateData(false);
}

}  // namespace vr
