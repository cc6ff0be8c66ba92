// A user who tries everything that a dialog or a page offers, and cancels it later.
#pragma once
#include <functional>

namespace vr {

class CDialog;

// A step for DialogScript: changes each control, but for buttons that open something.
std::function<bool(CDialog&)> changesEverything();

}  // namespace vr
