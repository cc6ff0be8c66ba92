/*
 * Shows a dialog built from a test's template rows, plays user steps on it and notes the messages
 * that the test describes. The constructor installs the resources, so it comes before open(), and
 * open() before play(). What OnMessage notes gathers in one text until takeHeard() empties it.
 */
#include "support/stage.h"

#include <doctest/doctest.h>

#include <chrono>
#include <sstream>
#include <thread>

#include "platform/res/resource.h"
#include "platform/window/application.h"

namespace vr {

Stage::Stage(std::string_view rows, std::string_view more) : TDialog(nullptr, kStage) {
  Resources own;
  // The 9 in the template has to equal kStage, the number by which the base class is given its
  // dialog.
  own.add("dialog 9 \"Stage\" resizable\n  " + std::string(rows) + "\n" + std::string(more),
          resourceFolder() + "/stage.res");
  own.fallBackTo(*loadResources(resourceFolder()));
  useResources(std::move(own));
}

void Stage::open() {
  REQUIRE(Create(nullptr));
  ShowWindow();
  children().front()->SetFocus();
  pumpUntil([this] { return IsChild(GetFocus()) || GetFocus() == this; });
}

void Stage::play(const DialogScript& script) {
  script.run(*this);
  CHECK(DialogScript::failures() == "");
}

// Pumping comes first so that messages still in the queue are noted too.
std::string Stage::takeHeard() {
  PumpMessages();
  return std::exchange(heard_, {});
}

// A described message is noted and does not reach TDialog. The test for an empty `refused` is
// needed because every text starts with the empty one.
intptr_t Stage::OnMessage(const Msg& m) {
  std::string what = describe ? describe(m) : "";
  if (what.empty()) return TDialog::OnMessage(m);
  addWord(heard_, what);
  return !refused.empty() && what.starts_with(refused);
}

DialogScript userSteps(std::string_view words) {
  DialogScript script(kStage);
  std::istringstream all{std::string(words)};
  for (std::string word; all >> word;) {
    // "Shift+Pear" splits into "Shift+" and "Pear". Without a plus, find() gives npos, and adding
    // 1 wraps to 0: `how` is empty and `row` is the whole word.
    std::string how = word.substr(0, word.find('+') + 1), row = word.substr(how.size());
    if (word[0] == '{')
      script.keys(word);
    else if (how == "Twice+")
      script.doubleClick(kTested, row);
    else if (how == "Check+")
      script.clickCheck(kTested, row);
    else if (how == "Open+" || how == "Close+")
      script.expand(kTested, row, how == "Open+");
    else
      script.click(kTested, row,
                   how == "Shift+"   ? MK_SHIFT
                   : how == "Ctrl+"  ? MK_CONTROL
                   : how == "Right+" ? MK_RBUTTON
                                     : 0);
    // Follows each word's step, so that messages posted by it are handled before the next step
    // begins.
    script.step("serve what is posted", [](CDialog&) {
      PumpMessages();
      return true;
    });
  }
  return script;
}

void addWord(std::string& to, std::string_view word) {
  if (!to.empty()) to += ' ';
  to += word;
}

Point middleOf(Rect box) {
  return {(box.left + box.right) / 2, (box.top + box.bottom) / 2};
}

// The condition is tested after each round of messages, up to 5000 times with a pause of at least
// 1 ms, so giving up takes five seconds or more.
bool pumpUntil(const std::function<bool()>& comesTrue) {
  for (int tries = 0; tries < 5000; ++tries) {
    PumpMessages();
    if (comesTrue()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return false;
}

}  // namespace vr
