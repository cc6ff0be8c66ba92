#include "designer/fields/text_prompt.h"

#include "dialogs/input.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"
#include "text_ids.h"

namespace vr::text_prompt_test {

TEST_CASE("a text is asked for, up to a number of characters") {
  const struct {
    std::string typed;
    int most;
    std::optional<std::string> answer;
  } cases[] = {
      {"{End} 2{Enter}", 255, "Net 2"},
      {"{Ctrl+A}{Delete}{Enter}", 255, ""},
      {"{End} 2{Escape}", 255, std::nullopt},
      {"{Ctrl+A}€uros{Enter}", 3, "€ur"},
      {"{End} and everything else{Enter}", 0, "Net and everything else"},
  };
  for (const auto& one : cases) {
    INFO(one.typed);
    DialogScript(textPrompt::kTemplate).keys(one.typed).queue();
    CHECK(askForText(nullptr, "Fields", "Name:", "Net", one.most) == one.answer);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("the dialog for a text has the caller's caption and prompt") {
  DialogScript(textPrompt::kTemplate)
      .expect([](CDialog& dialog) {
        return dialog.GetWindowText() == "Rename Field" &&
               dialog.GetDlgItem(textPrompt::kPrompt)->GetWindowText() == "New name:";
      })
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  CHECK(askForText(nullptr, "Rename Field", "New name:", "Net") == "Net");
  CHECK(DialogScript::failures() == "");
  CHECK_FALSE(askForText(nullptr, uint32_t(textId::tableNameCaption), 65535u, "Net"));
}

}  // namespace vr::text_prompt_test
