// "Find Field Name", which the dialogs about members share.
#pragma once
#include "dialogs/report-fields.h"
#include "platform/window/script.h"

namespace vr {

inline void queueSearch(std::string text) {
  DialogScript(findFieldDialog::kTemplate)
      .setText(findFieldDialog::kText, std::move(text))
      .press(IDOK)
      .queue();
}

}  // namespace vr
