// A field for a combination of keys: it shows what the user presses. Each change tells EN_CHANGE.
#pragma once
#include "platform/window/window.h"

namespace vr {

inline constexpr uint32_t HKM_SETHOTKEY = 0x0401, HKM_GETHOTKEY = 0x0402;
inline constexpr uint16_t HOTKEYF_SHIFT = 1, HOTKEYF_CONTROL = 2, HOTKEYF_ALT = 4;

class CHotKeyCtrl : public CWnd {
 public:
  std::string_view windowClass() const override { return "msctls_hotkey32"; }
  void SetHotKey(uint16_t key, uint16_t modifiers) {
    SendMessage(HKM_SETHOTKEY, uintptr_t(key | modifiers << 8));
  }
  void GetHotKey(uint16_t& key, uint16_t& modifiers) const {  // 0: none
    auto both = const_cast<CHotKeyCtrl*>(this)->SendMessage(HKM_GETHOTKEY);
    key = both & 0xFF;
    modifiers = both >> 8 & 0xFF;
  }
};

}  // namespace vr
