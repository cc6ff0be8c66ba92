#pragma once

namespace vr {

struct KeyModifiers {
  bool shift = false, ctrl = false, alt = false;
  bool operator==(const KeyModifiers&) const = default;
};

KeyModifiers GetHeldModifiers();  // as GetKeyState tells

}  // namespace vr
