// What a test's user does in the next dialogs, with or without a screen.
//
//   DialogScript(16867).setText(17706, "Late orders").press(IDOK).queue();
//   run();                                  // opens the dialog
//   CHECK(DialogScript::failures() == "");
//
// Once a script was queued, every dialog needs one: others are failures and are cancelled.
#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/window/window.h"

namespace vr {

class DialogScript {
 public:
  explicit DialogScript(uint16_t templateId) : id_(templateId) {}
  DialogScript& setText(uint16_t control,
                        std::string);  // in place of what stands there; a date as "2000-02-29"
  // A row of a list, combo box, table or tree, a tab, a tool bar's button, as a click does. Of a slider or
  // scroll bar the position; of a spin control its upper arrow, 0, or the lower one, 1.
  DialogScript& select(uint16_t control, int row);
  DialogScript& select(uint16_t control, std::string text);
  // Rows of lists, tables and trees. Those of a tree stand in open branches.
  DialogScript& click(uint16_t control, std::string row,
                      uintptr_t keys = 0);  // MK_SHIFT, MK_CONTROL, MK_RBUTTON
  DialogScript& doubleClick(uint16_t control, std::string row);
  DialogScript& clickCheck(uint16_t control, std::string row);             // its check box or state image
  DialogScript& expand(uint16_t tree, std::string row, bool open = true);  // unless it is so already
  DialogScript& check(uint16_t control, bool on = true);  // by a click, unless it is so already
  DialogScript& press(uint16_t control);                  // a disabled or hidden one is a failure
  DialogScript& keys(std::string_view);  // to the focus: "abc{Tab}{Shift+Tab}{Ctrl+A}{Enter}"
  DialogScript& resize(Size pixels);
  DialogScript& expect(std::function<bool(CDialog&)>);
  DialogScript& step(std::string whatItDoes, std::function<bool(CDialog&)>);  // false: a failure
  uint16_t templateId() const { return id_; }
  void run(CDialog&) const;  // at once, in an open modeless dialog
  void queue();

  // Message boxes: the button that the user chooses in the next one whose text holds this part.
  static void answer(std::string partOfText, int button);
  // The button at this place, whatever the box calls it. The last one stands for those that it lacks.
  static constexpr int buttonAt(int place) { return -1 - place; }
  // Looks at each dialog that has no script, before that is cancelled. It is no failure then.
  static void whenUnexpected(std::function<void(CDialog&)>);
  // One line for each thing that went wrong and each script that was never used; begins anew afterwards.
  static std::string failures();

 private:
  struct Step {
    std::string name;
    std::function<bool(CDialog&)> run;
  };
  uint16_t id_;
  std::vector<Step> steps_;
};

}  // namespace vr
