// What a person can have the designer do. One table (menus/*.cpp) says it all: the menu bar, the context
// menus, the keys and the tool bar are made of it.
#pragma once
#include <cstdint>
#include <span>
#include <string>

#include "designer/tool_pictures.h"
#include "platform/res/resource.h"
#include "platform/window/menu.h"
#include "platform/window/tool_bar.h"

class DesignWindow;

// The context menus that have the command too; their sum is Command::contexts. While a text is edited in
// place, a command ends the editing before it runs, unless it has OfText or KeepsText.
enum Context : uint8_t {
  NoContext,
  OfObjects = 1,
  OfSection = 2,
  OfText = 4,
  KeepsText = 8,  // stands for no menu
};

struct Command {
  const char* text;  // "" begins a group; "&Chart|&Titles..." stands in a menu of its own
  void (*run)(DesignWindow&) = nullptr;
  bool (*can)(DesignWindow&) = nullptr;  // null: whenever a design is shown
  uint8_t contexts = NoContext;
  const char* key = "";  // "Ctrl+Shift+F5"
  ToolPicture picture = ToolPicture::None;
  bool (*isChecked)(DesignWindow&) = nullptr;
  std::string (*nameNow)(DesignWindow&) = nullptr;  // stands behind the text: "Undo Move Objects"
};

struct Menu {
  const char* text;
  std::span<const Command> commands;
};
std::span<const Menu> menus();

// Commands are numbered in the order of the table.
inline constexpr uint16_t kFirstCommand = 1200;
const Command* commandOf(uint16_t id);  // null: the table has no such command
bool canRun(DesignWindow&, const Command&);
std::string textOf(const Command&, const std::string& nameNow = {});  // as its menu shows it

vr::CMenu makeMenu();
vr::CMenu makeContextMenu(DesignWindow&, Context);  // only with what can be done now
// The keys of all commands but those of the contexts `without`, which may be a sum. So a window that has the
// focus can keep such keys for itself.
std::vector<vr::Accelerator> makeAccelerators(uint8_t without = NoContext);
// Adds a button for each command that has a picture from `first` to `last`, in the order of the pictures.
void addButtons(vr::CToolBarCtrl&, ToolPicture first, ToolPicture last);
