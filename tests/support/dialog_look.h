// Whether a dialog looks right. Every dialog's test ends with it:
//
//   DialogScript(alertDialog::kTemplate)
//       .setText(alertDialog::kName, "Late orders")
//       .step("look", looksRight())
//       .press(IDOK)
//       .queue();
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "platform/window/window.h"

namespace vr {

// One line for each pair of visible controls that overlap, each control that leaves its dialog and each text
// that is cut, also in the pages and panels that are shown.
std::vector<std::string> layoutFaults(const CDialog&);
// One line for each picture that the templates of the dialog and its pages name and the resources lack.
std::vector<std::string> missingPictures(const CDialog&);
// Writes looks/NAME.png beside the test programs. The name is the template's id unless one is given.
void writeLook(const CDialog&, const std::string& name = {});
void writeLook(const Bitmap&, const std::string& name);

// A step for DialogScript that writes the picture, and fails the test with each of those lines.
std::function<bool(CDialog&)> looksRight(std::string name = {});

}  // namespace vr
