#include "framework/controls/bitmap_button.h"

#include "platform/window/client_dc.h"
#include "platform/window/image_list.h"

namespace vr {

static bool hasLowResolution(const CDC& dc) {
  return dc.GetDeviceCaps(LOGPIXELSY) < dc.GetDeviceCaps(LOGPIXELSX);
}

std::optional<Bitmap> TBitmapButton::LoadStateBitmap(Look wanted, bool lowResolution) const {
  constexpr int kIdsOfALook = 1000, kLowResolutionIds = 3000;
  const int normal = GetControlId() % kIdsOfALook + kIdsOfALook + (lowResolution ? kLowResolutionIds : 0);
  for (Look look : {wanted, Look::Normal, Look::Pressed, Look::Disabled})
    if (auto picture = LoadBitmap(std::to_string(normal + int(look) * kIdsOfALook))) return picture;
  return lowResolution ? LoadStateBitmap(wanted, false) : std::nullopt;
}

void TBitmapButton::SetupWindow() {
  ModifyStyle(BS_TYPEMASK, BS_OWNERDRAW);
  std::optional<Bitmap> picture = LoadStateBitmap(Look::Normal, hasLowResolution(CClientDC(*this)));
  if (!picture) return;
  Rect place = GetWindowRectInParent(), client = GetClientRect();
  place.right += picture->width() - client.width();
  place.bottom += picture->height() - client.height();
  MoveWindow(place);
}

bool TBitmapButton::DrawItem(DRAWITEMSTRUCT& item) {
  DrawBitmap(item);
  return true;
}

void TBitmapButton::DrawBitmap(const DRAWITEMSTRUCT& item) {
  if (item.type != ODT_BUTTON || !(item.action & (ODA_DRAWENTIRE | ODA_SELECT))) return;
  Look look = item.state & ODS_SELECTED   ? Look::Pressed
              : item.state & ODS_DISABLED ? Look::Disabled
                                          : Look::Normal;
  std::optional<Bitmap> picture = LoadStateBitmap(look, hasLowResolution(*item.dc));
  if (!picture) return;
  // The pixel more makes no difference: the button is as large as its normal picture.
  Rect part = Rect{0, 0, item.box.width() + 1, item.box.height() + 1}.intersected(
      {0, 0, picture->width(), picture->height()});
  item.dc->DrawBitmap(*picture, part.moved(item.box.topLeft()), part);
}

// ---- Radio buttons

void TRadioGroupBox::MemberSelected(TBitmapRadioButton& chosen) {
  for (TBitmapRadioButton* member : members_)
    if (member != &chosen) member->SetState(false);
}

TBitmapRadioButton::TBitmapRadioButton(CWnd* owner, uint16_t id, TRadioGroupBox& group, uint32_t flags)
    : TBitmapButton(owner, id, flags), group_(group) {
  group_.AddMember(*this);
}

TBitmapRadioButton::~TBitmapRadioButton() {
  group_.RemoveMember(*this);
}

void TBitmapRadioButton::SetState(bool checked) {
  if (checked == checked_) return;
  if (checked && IsWindowVisible()) group_.MemberSelected(*this);
  checked_ = checked;
  Invalidate();
}

bool TBitmapRadioButton::OnClicked() {
  Check();
  return false;
}

void TBitmapRadioButton::DrawBitmap(const DRAWITEMSTRUCT& item) {
  DRAWITEMSTRUCT shown = item;
  shown.state = checked_ ? item.state | ODS_SELECTED : item.state & ~ODS_SELECTED;
  TBitmapButton::DrawBitmap(shown);
}

TLabelledBitmapRadioButton::TLabelledBitmapRadioButton(CWnd* owner, uint16_t id, uint16_t textId,
                                                       TRadioGroupBox& group, uint32_t flags)
    : TBitmapRadioButton(owner, id, group, flags), text_(owner, textId, flags) {}

void TLabelledBitmapRadioButton::SetupWindow() {
  TBitmapRadioButton::SetupWindow();
  showText();
}

void TLabelledBitmapRadioButton::SetState(bool checked) {
  TBitmapRadioButton::SetState(checked);
  showText();
}

// The text's own object gets its window only after the button has.
void TLabelledBitmapRadioButton::showText() {
  if (CWnd* text = GetParent() ? GetParent()->GetDlgItem(text_.GetControlId()) : nullptr)
    text->ShowWindow(GetState() ? SW_SHOWNA : SW_HIDE);
}

}  // namespace vr
