// Opens a format sheet, and plays the user on its pages.
//
//   VTextPropertySheet sheet(nullptr, text);
//   playSheet(sheet, {fontPage().select(kSize, "12").step("look", looksRight())});
#pragma once
#include "dialogs/format-pages.h"
#include "dialogs/text-font-format.h"
#include "support/format_pages.h"
#include "support/test_pch.h"
#include "text_ids.h"

namespace vr {

// clang-format off
// clang-format on

inline DialogScript fontPage() {
  return DialogScript(textFontPage::kTemplate);
}
inline DialogScript paragraphPage() {
  return DialogScript(paragraphFormatPage::kTemplate);
}

// Each page comes to the front for its steps. What they fail in is the test's failure.
inline void playSheet(CPropertySheet& sheet, const std::vector<DialogScript>& pages, int button = IDOK,
                      uint16_t caption = textId::formatEditor) {
  DialogScript script(caption);
  for (const DialogScript& page : pages) script.step("page", onPage(page));
  script.press(uint16_t(button)).queue();
  CHECK(sheet.DoModal() == button);
  CHECK(DialogScript::failures() == "");
}

}  // namespace vr
