// Opens a format sheet, and plays the user on its pages.
//
//   VTextPropertySheet sheet(nullptr, text);
//   playSheet(sheet, {fontPage().select(kSize, "12").step("look", looksRight())});
#pragma once
#include "support/format_pages.h"
#include "support/test_pch.h"
#include "text_ids.h"

namespace vr {

// clang-format off
enum : uint16_t { kFontPage = 16505, kFace = 16878, kStyle = 4131, kSize = 4129, kColour = 16880, kStrikeout = 4132,
                  kUnderline = 4133, kCharacterSpacing = 17643, kFaceFormula = 16711,
                  kParagraphPage = 16772, kFirstLine = 16791, kLeft = 16792, kRight = 16793, kSpacingType = 17645,
                  kSpacing = 17644, kSpacingUnit = 17694, kAlignment = 17014, kInterpretation = 17648 };
// clang-format on

inline DialogScript fontPage() {
  return DialogScript(kFontPage);
}
inline DialogScript paragraphPage() {
  return DialogScript(kParagraphPage);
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
