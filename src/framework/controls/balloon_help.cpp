#include "framework/controls/balloon_help.h"

#include "framework/base/user_language.h"
#include "framework/controls/main_window.h"
#include "framework/dialogs/private_messages.h"
#include "framework/draw/shared_gdi.h"
#include "platform/window/client_dc.h"

namespace vr {

static constexpr uint32_t kBalloonTextFormat =
    DT_WORDBREAK | DT_EXPANDTABS | DT_EXTERNALLEADING | DT_NOPREFIX;

static LOGFONT balloonFont() {
  constexpr int kEightPoints = 160;
  constexpr uint8_t kJapaneseCharacters = 128, kVariableRoman = 0x12, kVariableSwiss = 0x22;
  const int height = -TwipsToPixels({0, kEightPoints}).y;
  if (isUserLanguageJapanese())
    return {.height = height,
            .charSet = kJapaneseCharacters,
            .pitchAndFamily = kVariableRoman,
            .faceName = "ＭＳ 明朝"};
  return {.height = height, .pitchAndFamily = kVariableSwiss, .faceName = "Arial"};
}

BalloonHelpWnd::BalloonHelpWnd(CWnd& owner, std::string_view text)
    : TWindowObject(&owner), font_(balloonFont()), text_(text) {
  attributes_.style = WS_POPUP | WS_BORDER;
  ShowCursor(false);
}

BalloonHelpWnd::~BalloonHelpWnd() {
  ShowCursor(true);
}

std::unique_ptr<BalloonHelpWnd> BalloonHelpWnd::Show(CWnd& owner, std::string_view text) {
  auto balloon = std::make_unique<BalloonHelpWnd>(owner, text);
  if (!balloon->Create()) return nullptr;
  balloon->ShowWindow(SW_SHOWNOACTIVATE);
  balloon->SetCapture();
  return balloon;
}

bool BalloonHelpWnd::Dismiss(std::unique_ptr<BalloonHelpWnd>& balloon) {
  if (balloon && GetCapture() == balloon.get()) ReleaseCapture();
  balloon.reset();
  return true;
}

// The balloon opens to the right and downwards, unless it would leave the main window there.
void BalloonHelpWnd::Layout() {
  constexpr int kBordersAround = 6;
  Rect text{0, 0, 300, 3000};  // The text is broken at 300 pixels, and takes the height that it needs.
  CClientDC dc(*this);
  dc.SelectFont(font_);
  dc.DrawText(text_, text, kBalloonTextFormat | DT_CALCRECT);
  const int width = text.width() + kBordersAround * GetSystemMetrics(SM_CXBORDER);
  const int height = text.height() + kBordersAround * GetSystemMetrics(SM_CYBORDER);

  cursor_ = GetCursorPos();
  const Rect room = GetMainWindow()
                        ? GetMainWindow()->GetWindowRect()
                        : Rect{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
  // The mouse stands just within a corner.
  const int left = cursor_.x + width > room.right ? cursor_.x - width + 1 : cursor_.x - 1;
  const int top = cursor_.y + height > room.bottom ? cursor_.y - height + 1 : cursor_.y - 1;
  MoveWindow({left, top, left + width, top + height});
}

void BalloonHelpWnd::Paint(CDC& dc, Rect) {
  Rect text =
      GetClientRect().inflated(-2 * GetSystemMetrics(SM_CXBORDER), -2 * GetSystemMetrics(SM_CYBORDER));
  dc.SelectFont(font_);
  dc.SetTextColor(GetSysColor(COLOR_WINDOWTEXT));
  dc.SetBkOpaque(false);
  dc.DrawText(text_, text, kBalloonTextFormat);
}

bool BalloonHelpWnd::hasMouseLeft(Point inClient) const {
  Point way = ClientToScreen(inClient) - cursor_;
  return std::abs(way.x) + std::abs(way.y) >= 2;
}

intptr_t BalloonHelpWnd::OnMessage(const Msg& m) {
  bool dismisses =
      m.id == WM_KEYDOWN || m.id == WM_CLOSE || (m.id == WM_MOUSEMOVE && hasMouseLeft(m.point()));
  if (!dismisses || !GetParent()) return TWindowObject::OnMessage(m);
  GetParent()->SendMessage(QM_DISMISS_BALLOON);
  return 0;
}

}  // namespace vr
