#include "designer/database/location/server_lines.h"

#include "dialogs/database-location.h"
#include "platform/window/window.h"

namespace vr {

void ShowServerLines(CDialog& dialog, const DBLogOnTexts* logOn) {
  std::array<DBLabelledText, 4> lines;
  if (logOn) lines = DBDescribeLogOn(*logOn);
  // Each line is a label and a text, which follow each other. All these dialogs have the same ids.
  uint16_t control = setLocationDialog::kServerTypeLabel;
  for (const DBLabelledText& line : lines)
    for (const std::string* text : {&line.label, &line.text})
      dialog.GetDlgItem(control++)->SetWindowText(*text);
}

}  // namespace vr
