// What the combo boxes for the size of a font refuse, wherever they stand.
#pragma once
#include <string>

namespace vr {

class QMFontSizeCombo;

// Answers the message for a size that no font can have; empty if one can.
std::string FontSizeFault(const QMFontSizeCombo&);

}  // namespace vr
