/*
 * Makes the menu bar, context menus, keys and tool bar from one table of commands. No command
 * stores its id: it is the row's place in the table, counted from kFirstCommand through all menus.
 * Each walk over the table must therefore count every row, even those it leaves out, or a menu,
 * key or button would run another command. commandOf turns an id back into its row, and canRun
 * then says whether it may run.
 */
#include "designer/commands.h"

#include <algorithm>
#include <map>

#include "designer/menus/menus.h"
#include "viewer/keys.h"

using namespace vr;

std::span<const Menu> menus() {
  // The order here sets the ids. DesignWindow posts kFirstCommand to run File, New, so that
  // command must stay the first row of the first menu.
  static const Menu kMenus[] = {{"&File", fileCommands()},     {"&Edit", editCommands()},
                                {"&View", viewCommands()},     {"&Insert", insertCommands()},
                                {"F&ormat", formatCommands()}, {"&Database", databaseCommands()},
                                {"&Report", reportCommands()}};
  return kMenus;
}

// Calls `use` with each command and its id. The rows that begin a group count too, and have no `run`.
template <class Use>
static void forEachCommand(Use use) {
  uint16_t id = kFirstCommand;
  for (const Menu& menu : menus())
    for (const Command& command : menu.commands) use(command, id++);
}

// The row that begins a group gives null, just as an unknown id does.
const Command* commandOf(uint16_t id) {
  const Command* found = nullptr;
  forEachCommand([&](const Command& command, uint16_t each) {
    if (each == id && command.run) found = &command;
  });
  return found;
}

// Whether a command can run now. While the report cannot say, as when it prints, the answer is no.
bool canRun(DesignWindow& window, const Command& command) try {
  // A command without `can` needs a design in front, so one that should also work in the preview
  // must bring its own `can`.
  return command.can ? command.can(window) : window.surface() != nullptr;
} catch (const client::Failure&) {
  return false;
}

// ---- Menus

std::string textOf(const Command& command, const std::string& nameNow) {
  const std::string_view path = command.text;
  std::string text(path.substr(path.find('|') + 1));  // npos + 1 is 0
  if (!nameNow.empty()) text += ' ' + nameNow;
  return *command.key ? text + '\t' + command.key : text;
}

// Puts commands into a menu, with those that stand in menus of their own.
class MenuWriter {
 public:
  explicit MenuWriter(CMenu& menu) : menu_(menu) {}
  void add(const Command& command, uint16_t id) {
    // The separator is only noted here and drawn before the next entry. So a group whose commands
    // are all left out makes no doubled line, nor one at either end of the menu.
    if (!command.run) {
      groupEnds_ = menu_.GetMenuItemCount() > 0;
      return;
    }
    const std::string_view path = command.text;
    const size_t bar = path.find('|');
    CMenu& menu = bar == path.npos ? menu_ : popup(path.substr(0, bar));
    if (&menu == &menu_) endGroup();  // popup() ends it before a menu that is new.
    menu.AppendMenu(MF_STRING, id, textOf(command));
  }

 private:
  void endGroup() {
    if (std::exchange(groupEnds_, false)) menu_.AppendMenu(MF_SEPARATOR);
  }
  // Finds the menu by its exact text, '&' included, so rows that share one must spell it alike.
  // Adding to a menu already there leaves a noted separator waiting.
  CMenu& popup(std::string_view text) {
    for (int i = 0; i < menu_.GetMenuItemCount(); ++i)
      if (CMenu* there = menu_.GetSubMenu(i); there && menu_.GetMenuString(i, MF_BYPOSITION) == text)
        return *there;
    endGroup();
    return menu_.AppendPopup(text);
  }
  CMenu& menu_;
  bool groupEnds_ = false;
};

CMenu makeMenu() {
  CMenu bar;
  uint16_t id = kFirstCommand;
  for (const Menu& menu : menus()) {
    MenuWriter writer(bar.AppendPopup(menu.text));
    for (const Command& command : menu.commands) writer.add(command, id++);
  }
  return bar;
}

CMenu makeContextMenu(DesignWindow& window, Context context) {
  CMenu menu;
  MenuWriter writer(menu);
  forEachCommand([&](const Command& command, uint16_t id) {
    // Rows that begin a group pass too, as MenuWriter needs them for its separators.
    if (!command.run || (command.contexts & context && (!command.can || command.can(window))))
      writer.add(command, id);
  });
  return menu;
}

// ---- Keys

std::vector<Accelerator> makeAccelerators(uint8_t without) {
  std::vector<Accelerator> keys;
  forEachCommand([&](const Command& command, uint16_t id) {
    // One shared bit is enough to drop a key: OfObjects | OfText drops a command that has only
    // OfText. NoContext drops none.
    if (*command.key && !(command.contexts & without)) addKeys(keys, command.key, id);
  });
  return keys;
}

// ---- Buttons

static std::string tipOf(const Command& command) {
  // "&Open...\tCtrl+O" becomes "Open (Ctrl+O)". The tab and key are cut before the dots, which are
  // looked for only at the end.
  std::string tip = textOf(command);
  std::erase(tip, '&');
  tip.resize(tip.find('\t') == tip.npos ? tip.size() : tip.find('\t'));
  if (tip.ends_with("...")) tip.resize(tip.size() - 3);
  return *command.key ? tip + " (" + command.key + ")" : tip;
}

void addButtons(CToolBarCtrl& bar, ToolPicture first, ToolPicture last) {
  struct Button {
    const Menu* menu;
    const Command* command;
    uint16_t id;
  };
  std::map<ToolPicture, Button> buttons;  // Commands without a picture share one row, which no bar shows.
  uint16_t id = kFirstCommand;
  // If two commands have the same picture, the later one gets the button.
  for (const Menu& menu : menus())
    for (const Command& command : menu.commands) buttons[command.picture] = {&menu, &command, id++};

  const Menu* menu = nullptr;
  for (const auto& [picture, button] : buttons) {
    if (picture < first || picture > last) continue;
    // A separator stands where neighbours in picture order come from different menus, but not
    // before the first button.
    if (menu && menu != button.menu) bar.AddButton({.style = TBSTYLE_SEP});
    menu = button.menu;
    // The picture's number is also its index in the image list, so the two must keep the same
    // order.
    bar.AddButton({.image = int(picture),
                   .command = button.id,
                   .style = button.command->isChecked ? TBSTYLE_CHECK : TBSTYLE_BUTTON,
                   .tip = tipOf(*button.command)});
  }
}
