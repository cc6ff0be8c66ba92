// The dialogs that the system itself never describes: those of files, colours and printers, and the buttons
// of sheets. They stand in res/dialogs/common-dialogs.res.
#pragma once
#include "dialogs/common-dialogs.h"
#include "platform/res/resource.h"

namespace vr {

inline constexpr uint16_t kFileDialog = fileDialog::kTemplate, kFolderDialog = folderDialog::kTemplate;
inline constexpr uint16_t kColorDialog = 1539, kFontDialog = 1540;  // The toolkit's own have no template.

// The loaded resources' own template, or else that of the resource folder.
const DialogTemplate& standardDialog(uint16_t id);
// Adds controls of a program's own to a standard dialog. The standard ones take the place of its control
// `place`, or stand above them when there is none.
DialogTemplate withControls(const DialogTemplate& standard, const DialogTemplate& own, uint16_t place);

}  // namespace vr
