// Control objects that tell a listener what happens to them. A listener that answers true to a command keeps
// it from the dialog.
#pragma once
#include <functional>

#include "designer/controls/attachment.h"
#include "framework/dialogs/dialog_items.h"

namespace vr {

struct ListListener {
  std::function<bool(uint16_t code)> OnListNotify;                 // LBN_SELCHANGE ...
  std::function<void(const Msg&, intptr_t answer)> OnListMessage;  // after the list has seen to it
  std::function<void()> OnListAttached;                            // The object has got its window.
};

class VListBoxEx : public WithListener<TDialogListBoxBase, ListListener> {
 public:
  using WithListener::WithListener;
  bool caseSensitive = false;  // for FindStringExact

  int FindStringExact(int after, std::string_view) const;  // from the top again after the last; -1: none

 protected:
  void SetupWindow() override { tell(&Listener::OnListAttached); }
  intptr_t OnMessage(const Msg&) override;
  bool OnChildNotify(const Msg&, intptr_t& answer) override;
};

bool changesRowsOrSelection(uint32_t listMessage);

struct ButtonListener {
  std::function<bool(CWnd& button, uint16_t code)> OnButtonCommand;
  std::function<void(CWnd& button)> OnButtonAttached;
};

class VButtonEx : public WithListener<TDialogItem, ButtonListener> {
 public:
  using WithListener::WithListener;

 protected:
  void SetupWindow() override { tell(&Listener::OnButtonAttached, *this); }
  bool OnChildNotify(const Msg&, intptr_t& answer) override;
};

// A button of a VOrderedListBox. It adds nothing to its base.
class VOrderedListButton : public VButtonEx {
 public:
  using VButtonEx::VButtonEx;
};

struct CounterTextListener {
  std::function<void(CWnd& text)> OnCounterTextAttached;
};

class VCounterText : public WithListener<TDialogTextItem, CounterTextListener> {
 public:
  using WithListener::WithListener;

 protected:
  void SetupWindow() override { tell(&Listener::OnCounterTextAttached, *this); }
};

struct SpinListener {
  std::function<void()> OnSpinAttached;
  std::function<void()> OnSpinChanged;  // after each step, but not while the thumb is being dragged
};

class VSpinScrollBar : public WithListener<TDialogScrollBar, SpinListener> {
 public:
  using WithListener::WithListener;

 protected:
  void SetupWindow() override { tell(&Listener::OnSpinAttached); }
  bool OnChildNotify(const Msg&, intptr_t& answer) override;
};

}  // namespace vr
