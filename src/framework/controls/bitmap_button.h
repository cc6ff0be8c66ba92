// Buttons whose whole face is a picture of the resources, and radio groups of them.
//
// The last three digits of the control's id name the pictures: the button 1101 shows 1101, while it is
// pressed 2101, and disabled 3101. On a screen whose pixels are higher than wide 4101, 5101 and 6101 come
// first.
#pragma once
#include <optional>

#include "framework/dialogs/dialog_items.h"
#include "platform/draw/bitmap.h"

namespace vr {

class TBitmapButton : public TDialogItem {
 public:
  using TDialogItem::TDialogItem;
  enum class Look : uint8_t { Normal, Pressed, Disabled };

  // Another look's picture stands in for one that is missing. Nothing: it has none at all. `lowResolution` is
  // for a screen whose pixels are higher than wide.
  virtual std::optional<Bitmap> LoadStateBitmap(Look, bool lowResolution) const;
  virtual void DrawBitmap(const DRAWITEMSTRUCT&);
  bool DrawItem(DRAWITEMSTRUCT&) override;

 protected:
  void SetupWindow() override;  // The button takes the size of its normal picture.
};

class TBitmapRadioButton;

// The frame around a choice. It is declared before its members, which leave it when they go.
class TRadioGroupBox : public TDialogButton {
 public:
  using TDialogButton::TDialogButton;
  virtual void AddMember(TBitmapRadioButton& button) { members_.push_back(&button); }
  virtual void RemoveMember(TBitmapRadioButton& button) { std::erase(members_, &button); }
  virtual void MemberSelected(TBitmapRadioButton&);  // unchecks the others

 private:
  std::vector<TBitmapRadioButton*> members_;
};

// A button of a radio group: it looks pressed while it is checked, and a click checks it.
class TBitmapRadioButton : public TBitmapButton {
 public:
  TBitmapRadioButton(CWnd* owner, uint16_t id, TRadioGroupBox&, uint32_t flags = 0);
  ~TBitmapRadioButton() override;

  virtual void Check() { SetState(true); }
  virtual void SetState(bool checked);  // Checking unchecks the others of the group, once it is visible.
  virtual bool GetState() const { return checked_; }
  void DrawBitmap(const DRAWITEMSTRUCT&) override;

 protected:
  bool OnClicked() override;

 private:
  TRadioGroupBox& group_;
  bool checked_ = false;
};

// A text of the dialog is shown only while it is checked.
class TLabelledBitmapRadioButton : public TBitmapRadioButton {
 public:
  TLabelledBitmapRadioButton(CWnd* owner, uint16_t id, uint16_t textId, TRadioGroupBox&, uint32_t flags = 0);
  void SetState(bool checked) override;

 protected:
  void SetupWindow() override;

 private:
  void showText();

  TDialogTextItem text_;
};

}  // namespace vr
