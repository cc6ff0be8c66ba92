// Dialogs that the tests of this folder open, beside those of the resource folder.
#pragma once
#include <functional>

#include "platform/window/script_steps.h"

namespace test_dialogs {

enum : uint16_t { kValues = 1, kAnchored, kItems, kFirstPage, kSecondPage, kHost, kPanel, kEmpty };
enum : uint16_t {
  kName = 100,
  kEnabled,
  kCount,
  kSpin,
  kSize,
  kSmall,
  kLarge,
  kReal,
  kList,
  kCombo,
  kButton,
  kScroll
};
enum : uint16_t { kTextSmall = 1, kTextLarge, kTextHuge };

void use();

// A step that looks at the dialog by CHECKs.
inline std::function<bool(vr::CDialog&)> look(std::function<void()> checks) {
  return [checks](vr::CDialog&) {
    checks();
    return true;
  };
}

}  // namespace test_dialogs
