// An open dialog around the controls of a test, which notes what they tell it.
#pragma once
#include <functional>
#include <string>

#include "framework/dialogs/control_dialog.h"
#include "platform/window/script_steps.h"

namespace vr {

inline constexpr uint16_t kStage = 9, kTested = 100;

class Stage : public TDialog {
 public:
  // The rows of its template. Pictures are those of the resource folder, and those that `more` names.
  explicit Stage(std::string_view rows, std::string_view more = {});
  void open();
  void play(const DialogScript&);  // The script's failures are the test's.
  // What `describe` has said of the messages since the last call, with blanks between. Posted ones too.
  std::string takeHeard();

  std::function<std::string(const Msg&)> describe;  // Empty texts are not noted.
  std::string refused;  // Messages whose description begins so are answered with 1.

 protected:
  intptr_t OnMessage(const Msg&) override;

 private:
  std::string heard_;
};

// The user's steps in words, with blanks between: "Pear" is a click on that row of the tested control, also
// with "Shift+", "Ctrl+", "Right+", "Twice+" or "Check+" before it. "Open+" and "Close+" click on its button.
// Keys stand in braces.
DialogScript userSteps(std::string_view words);

void addWord(std::string& to, std::string_view word);
Point middleOf(Rect);
bool pumpUntil(const std::function<bool()>&);  // false: it did not come true within seconds

}  // namespace vr
