/*
 * Draws and runs a push button whose text in the dialog carries its settings. Set-up splits that
 * text into flags, image strip, picture name and label, then loads the picture, which in turn lays
 * the button out. Painting uses the places worked out by the last layout, so a change of picture,
 * strip or size has to lead through Layout again. Mouse and Space stay with the system's button
 * unless OwnClicks is set, in which case this class presses, releases and notifies the parent
 * itself.
 */
#include "framework/controls/image_button.h"

#include "framework/base/text.h"
#include "framework/controls/image_button_layout.h"
#include "framework/draw/button_colours.h"
#include "platform/base/ascii.h"
#include "platform/draw/dc.h"
#include "platform/window/image_list.h"
#include "platform/window/message_box.h"
#include "platform/window/notifications.h"

namespace vr {

QMImageButton::QMImageButton(uint32_t flags, const ButtonColours* colours) {
  // Within a constructor a virtual call would not reach a derived class, so the call names the
  // class outright.
  QMImageButton::SetColours(flags, colours);
}

void QMImageButton::SetColours(uint32_t flags, const ButtonColours* colours) {
  flags_ = flags;
  colours_ = colours ? std::optional(*colours) : std::nullopt;
}

// ---- The text

// Takes what stands before the first semicolon, and that too, off the text.
static std::string takeCaptionPart(std::string& text) {
  // Without a semicolon, find gives npos and the part is the whole text; erase stops at the end,
  // so the text is then empty. From "IZ;NAME" the part is "IZ", three characters go, and "NAME" is
  // left for the next call.
  std::string part = text.substr(0, text.find(';'));
  text.erase(0, part.size() + 1);
  QMString::Trim(part);
  return part;
}

// Reads the numbers after the first P. Digits extend the current value and a comma starts the
// next, so "ILP1,16,15,0" gives 1, 16, 15, 0 and leaves the fifth at 0. With fewer than four
// numbers there is no strip, and the caller keeps the one it has.
static std::optional<ImageStrip> stripInCaption(std::string_view letters) {
  constexpr size_t kLeast = 4, kMost = 5;
  size_t start = letters.find('P');
  if (start == letters.npos) return {};
  uint16_t values[kMost] = {};
  size_t count = 1;
  for (char c : letters.substr(start + 1)) {
    if (isAsciiDigit(c))
      values[count - 1] = uint16_t(values[count - 1] * 10 + (c - '0'));
    else if (c == ',' && count < kMost)
      ++count;
    else
      break;
  }
  if (count < kLeast) return {};
  return ImageStrip{ImageStrip::Kind(values[0]), values[1], values[2], values[3], values[4]};
}

void QMImageButton::takeLetters(std::string_view letters) {
  constexpr std::pair<char, Flag> kLetters[] = {
      {'L', ImageLeft},     {'R', ImageRight}, {'T', ImageAbove}, {'B', ImageBelow}, {'D', LabelKeepsSpaces},
      {'U', FaceHugsImage}, {'X', OneLook},    {'A', OwnClicks},  {'C', InsetEdge},  {'W', WideFace},
      {'S', Spare},         {'N', NoEdge},     {'F', NoFill},     {'O', Framed}};
  auto has = [&](char letter) {
    return letters.find(letter) != letters.npos;
  };
  if (has('I')) mappedImage_ = true;
  // Tested after I, so M wins where both are given.
  if (has('M')) mappedImage_ = false;
  if (has('Z')) flags_ &= ~KeepSize;
  for (auto [letter, flag] : kLetters)
    if (has(letter)) flags_ |= flag;
  strip_ = stripInCaption(letters).value_or(strip_);
}

bool QMImageButton::Init(uint16_t id, CWnd* parent, uint32_t flags, const ButtonColours* colours) {
  SetColours(flags, colours);
  return SubclassAndSetup(id, parent);
}

bool QMImageButton::SubclassAndSetup(uint16_t id, CWnd* parent) {
  if (parent && !SubclassDlgItem(id, *parent)) return false;
  const uint32_t style = GetStyle();
  if (style & BS_ICON) mappedImage_ = true;
  if (style & BS_BITMAP) mappedImage_ = false;
  // This must precede the letters: it may bring in KeepSize, which a Z then clears. The whole set
  // is replaced, so other flags passed in without an edge go too.
  if (!(flags_ & EdgeMask)) flags_ = style & BS_FLAT ? uint32_t(FlatEdge) : StandardEdge | KeepSize;
  // The button types are numbers in a shared field, not separate bits, so the entire field is
  // cleared before the new type goes in.
  ModifyStyle(BS_TYPEMASK, BS_OWNERDRAW);

  std::string text = GetWindowText();
  // Raised to capitals are the letters alone; picture name and label keep their case.
  takeLetters(upperText(takeCaptionPart(text)));
  std::string name = takeCaptionPart(text);
  if (!(flags_ & LabelKeepsSpaces)) QMString::Trim(text);
  // The label has to be in place before the picture loads, because the layout at the end of
  // LoadImage measures it.
  label_ = text;
  return LoadImage(name);
}

// ---- The picture

bool QMImageButton::LoadImage(std::string_view name) {
  constexpr uint16_t kCouldNotLoadBitmap = 61720;
  // The old picture goes first, so each failure below leaves the button without one. The places
  // are not worked out anew in that case.
  image_.reset();
  Invalidate();
  if (!resources().file(FileKind::Picture, name)) return false;
  image_ = LoadBitmap(name);
  imageName_ = name;
  if (!image_) {
    MessageBox(nullptr, imageName_, LoadString(kCouldNotLoadBitmap).value_or(""), MB_OK);
    return false;
  }
  Layout();
  return true;
}

void QMImageButton::SetImageStrip(ImageStrip strip) {
  strip_ = strip;
  // Without a picture the strip is merely kept; the next successful LoadImage lays out with it.
  if (image_) Layout();
}

void QMImageButton::Layout() {
  // This painter has no device context: it serves only to work out the size of one cell of the
  // strip.
  ButtonFacePainter painter(nullptr);
  painter.SetImageStrip(strip_);
  Rect image = image_ ? painter.GetImageRect(*image_, ButtonFacePainter::ImagePart::CellAtOrigin) : Rect{};
  Rect label;
  if (!label_.empty()) {
    CDC dc = CDC::forMeasuring();
    dc.SelectFont(GetFont());
    // DT_CALCRECT draws nothing; it stretches the empty rectangle to the size of the text.
    dc.DrawText(label_, label, DT_SINGLELINE | DT_CALCRECT);
  }
  places_ = layOutImageButton(flags_, GetExStyle(), GetClientRect().size(), image.size(), label.size());
  // The window's place may start left of and above the origin because of a system border. With a
  // corner at (-2, -2) and the window at (100, 50) in its parent, the move is by (102, 52), which
  // ends at (100, 50) again.
  if (!(flags_ & KeepSize))  // The window's top left corner stays.
    MoveWindow(places_.window.moved(GetWindowRectInParent().topLeft() - places_.window.topLeft()));
  Invalidate();
}

void QMImageButton::SetCheckStyle(bool on) {
  checkStyle_ = on;
  Invalidate();
}

void QMImageButton::SetChecked(bool on) {
  checked_ = on;
  Invalidate();
}

// ---- Drawing

bool QMImageButton::DrawItem(DRAWITEMSTRUCT& item) {
  // With OneLook the state is dropped here, so the tests below see neither pressed, disabled nor
  // focused.
  uint32_t look = flags_ & OneLook ? 0 : item.state;
  const Point origin = item.box.topLeft();
  const Point shift = look & ODS_SELECTED && !(flags_ & NoShift) ? Point{1, 1} : Point{};
  // A checked button looks pressed, but picture and label move only while it really is.
  if (checkStyle_ && checked_ && !(flags_ & OneLook)) look |= ODS_SELECTED;

  ButtonFacePainter painter(item.dc, colours_ ? &*colours_ : nullptr);
  painter.SetImageStrip(strip_);
  if (item.action & (ODA_DRAWENTIRE | ODA_SELECT)) drawFace(painter, origin, shift, look);
  if (places_.label.width())
    drawLabel(*item.dc, places_.label.moved(origin + shift), painter.GetColours(), look & ODS_DISABLED);
  if (look & ODS_FOCUS && !(flags_ & NoFocusRect) && (checkStyle_ || !(look & ODS_SELECTED)))
    item.dc->DrawFocusRect(places_.focus.moved(origin));
  return true;
}

// The order matters: the fill covers the whole window, the picture goes on top of it, and the edge
// comes last so that neither covers it. Only the picture is shifted; fill and edge stay.
void QMImageButton::drawFace(ButtonFacePainter& painter, Point origin, Point shift, uint32_t look) {
  using Painter = ButtonFacePainter;
  const bool pressed = look & ODS_SELECTED;
  Rect window = places_.window.moved(origin), face = places_.face.moved(origin);
  if (!(flags_ & NoFill))
    painter.DrawEdge(window, 0, pressed ? Painter::EdgePressedFill : Painter::EdgeFaceFill);

  const Point at = places_.image.topLeft() + origin + shift;
  // A disabled picture is drawn with its transparent colour even if mappedImage_ is off. The last
  // branch is the one that exchanges the picture's colours for the button's beforehand.
  if (image_ && look & ODS_DISABLED)
    painter.DrawImage(at, *image_, Painter::ImageMapped | Painter::ImageDisabled);
  else if (image_ && mappedImage_)
    painter.DrawImage(at, *image_, Painter::ImageMapped);
  else if (image_)
    painter.DrawImage(at, withButtonColours(*image_), Painter::ImagePlain);

  if (flags_ & NoEdge) return;
  // With the standard edge both lines agree: raised at rest, sunken when pressed. With FlatEdge
  // they are opposed: at rest raised outside and sunken inside, pressed the other way round.
  const bool innerIsSunken = pressed != ((flags_ & EdgeMask) == FlatEdge);
  uint32_t edge = Painter::EdgeAllSides;
  if (flags_ & InsetEdge) edge |= Painter::EdgeInset;
  if (flags_ & Framed) edge |= Painter::EdgeFrame;
  painter.DrawEdge(face,
                   (pressed ? Painter::SunkenOuter : Painter::RaisedOuter) |
                       (innerIsSunken ? Painter::SunkenInner : Painter::RaisedInner),
                   edge);
}

void QMImageButton::drawLabel(CDC& dc, Rect place, const ButtonColours& colours, bool disabled) {
  auto draw = [&](Rect box, ButtonColour colour) {
    dc.SetTextColor(colours[colour]);
    dc.DrawText(label_, box, DT_SINGLELINE | DT_NOCLIP);
  };
  // The caller draws the focus rectangle with the same context afterwards, so font, text colour
  // and background mode are put back.
  const int saved = dc.SaveDC();
  dc.SelectFont(GetFont());
  dc.SetBkOpaque(false);
  // The light copy lies one pixel right and down and must come first; the dark text over it then
  // looks engraved.
  if (disabled) draw(place.moved({1, 1}), ButtonOuterLight);
  draw(place, disabled ? ButtonInnerDark : ButtonText);
  dc.RestoreDC(saved);
}

// ---- Keys and mouse

bool QMImageButton::PreTranslateMessage(const Msg& m) {
  // With the check style, Return goes the ordinary way. Otherwise it clicks here and is reported
  // as dealt with.
  if (m.id != WM_KEYDOWN || m.wParam != VK_RETURN || checkStyle_) return CButton::PreTranslateMessage(m);
  click();
  return true;
}

intptr_t QMImageButton::OnMessage(const Msg& m) {
  // Only a button of fixed size follows its window. In the other case Layout itself moves the
  // window, and answering that WM_SIZE would call Layout from within Layout.
  if (m.id == WM_SIZE && image_ && flags_ & KeepSize) Layout();
  if (!(flags_ & OwnClicks)) return CButton::OnMessage(m);
  switch (m.id) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: OnLButtonDown(); return 0;
    case WM_LBUTTONUP: OnLButtonUp(m.wParam, m.point()); return 0;
    case WM_KEYDOWN:
    case WM_KEYUP:
      if (m.wParam != VK_SPACE) break;
      // Space presses on the way down and clicks on the way up. Both messages end here, so the
      // system's button does not click a second time.
      SetState(m.id == WM_KEYDOWN);
      if (m.id == WM_KEYUP) click();
      return 0;
  }
  return CButton::OnMessage(m);
}

void QMImageButton::OnLButtonDown() {
  SetState(true);
  if (checkStyle_) SetCapture();
}

// With the check style the button has captured the mouse, so its parent would miss a release outside. It is
// told, in its own coordinates.
void QMImageButton::OnLButtonUp(uintptr_t keys, Point at) {
  if (GetCapture() == this) ReleaseCapture();
  SetState(false);
  // The parent is told last, after capture and pressed look are gone; nothing here touches the
  // button after that.
  if (GetClientRect().contains(at)) return click();
  if (CWnd* parent = GetParent(); parent && checkStyle_) {
    Point there = parent->ScreenToClient(ClientToScreen(at));
    // Each coordinate takes 16 bits. The cast keeps the sign of a negative x out of the upper
    // half: (-3, 20) is sent as 0xFFFD below and 20 above.
    parent->SendMessage(WM_LBUTTONUP, keys, uint16_t(there.x) | intptr_t(uint16_t(there.y)) << 16);
  }
}

void QMImageButton::click() {
  NotifyParent(*this, BN_CLICKED);
}

}  // namespace vr
