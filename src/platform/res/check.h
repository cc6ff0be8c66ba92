// Faults that show only when everything is read: for tests, not for the running system.
#pragma once
#include "platform/res/resource.h"

namespace vr {

// Controls that overlap or leave their dialog or frame, one line each. Those that share a place may overlap.
std::vector<std::string> misplacedControls(const DialogTemplate&);
// One line for each picture that the dialog names and the resources lack.
std::vector<std::string> picturesMissingFor(const DialogTemplate&, const Resources&);
// What is wrong with a text's placeholders, or nothing.
std::string placeholderFault(std::string_view text, TextForm);

}  // namespace vr
