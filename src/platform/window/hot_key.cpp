/*
 * Keeps one key combination and shows it in a read-only line edit. Key presses go to the peer's
 * handler and not to the edit; it stores code and modifiers with put(), then sends EN_CHANGE.
 * HKM_SETHOTKEY uses the same put() without that notification.
 */
#include "platform/window/hot_key.h"

#include <QKeyEvent>
#include <QKeySequence>
#include <QLineEdit>

#include "platform/window/internal.h"
#include "platform/window/keys.h"

namespace vr {

namespace {
class KeyField : public QLineEdit {
 public:
  using QLineEdit::QLineEdit;
  std::function<void(QKeyEvent&)> pressed;

 protected:
  void keyPressEvent(QKeyEvent* e) override { pressed(*e); }
};

struct HotKeyPeer : Peer {
  Hosted<KeyField>* field;
  uint16_t key = 0, modifiers = 0;

  explicit HotKeyPeer(const Creation& c) : Peer(c) {
    field = attach<KeyField>(c);
    field->setReadOnly(true);
    field->setContextMenuPolicy(Qt::NoContextMenu);
    field->pressed = [this](QKeyEvent& e) {
      uint16_t code = keyCode(e);
      // A modifier by itself, or a key without a code, leaves the last combination standing:
      // holding Ctrl on the way to Ctrl+K clears nothing.
      if (code == VK_SHIFT || code == VK_CONTROL || code == VK_MENU || !code) return;
      auto with = e.modifiers();
      put(code == VK_BACK || code == VK_DELETE ? 0 : code,
          (with & Qt::ShiftModifier ? HOTKEYF_SHIFT : 0) |
              (with & Qt::ControlModifier ? HOTKEYF_CONTROL : 0) |
              (with & Qt::AltModifier ? HOTKEYF_ALT : 0));
      notifyParent(EN_CHANGE);
    };
  }
  void put(uint16_t code, uint16_t with) {
    key = code;
    // No key means no modifiers either, so Ctrl+Delete empties the field and HKM_GETHOTKEY then
    // answers 0.
    modifiers = code ? with : 0;
    Qt::KeyboardModifiers m;
    if (with & HOTKEYF_SHIFT) m |= Qt::ShiftModifier;
    if (with & HOTKEYF_CONTROL) m |= Qt::ControlModifier;
    if (with & HOTKEYF_ALT) m |= Qt::AltModifier;
    field->setText(
        code ? QKeySequence(QKeyCombination(m, Qt::Key(toolkitKey(code)))).toString(QKeySequence::NativeText)
             : QString());
  }
  std::string text() const override { return fromQt(field->text()); }
  intptr_t answer(const Msg& m) override {
    switch (m.id) {
      // Without this the dialog would keep the arrow keys for itself.
      case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
      // The key is the low byte, the modifiers lie above it: 0x4B with HOTKEYF_CONTROL gives
      // 0x24B.
      case HKM_GETHOTKEY: return key | modifiers << 8;
      case HKM_SETHOTKEY: put(m.wParam & 0xFF, m.wParam >> 8 & 0xFF); return 0;
    }
    return Peer::answer(m);
  }
};
}  // namespace

extern const ControlClass kHotKeyClass{"msctls_hotkey32", makePeer<HotKeyPeer>, makeObject<CHotKeyCtrl>};

}  // namespace vr
