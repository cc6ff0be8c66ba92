// A sheet with one page of the user's options, in which a script plays the user.
#pragma once
#include "designer/options/options_page.h"
#include "framework/options/options_store.h"
#include "platform/window/script_steps.h"
#include "support/dialog_look.h"
#include "text_ids.h"

namespace vr {

// Answers whether the sheet was confirmed. `within` are the dialogs that the page opens, in turn.
template <class Page>
bool editPage(DialogScript onThePage, uint16_t button, std::vector<DialogScript> within = {}) {
  DialogScript(textId::defaultSettings).step("page", onPage(std::move(onThePage))).press(button).queue();
  for (DialogScript& inner : within) inner.queue();
  Page page;
  const bool isConfirmed = ChangeOptions(nullptr, {&page});
  CHECK(DialogScript::failures() == "");
  return isConfirmed;
}

}  // namespace vr
