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

// The context menus that have the command too. All but those of a text end its editing first.
enum Context : uint8_t {
  NoContext,
  OfObjects = 1,
  OfSection = 2,
  OfText = 4,
  KeepsText = 8,  // in no menu, but the text is edited on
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
const Command* commandOf(uint16_t id);  // null: it is none of the table
bool canRun(DesignWindow&, const Command&);
std::string textOf(const Command&, const std::string& nameNow = {});  // as its menu shows it

vr::CMenu makeMenu();
vr::CMenu makeContextMenu(DesignWindow&, Context);                           // what can be done now
std::vector<vr::Accelerator> makeAccelerators(uint8_t without = NoContext);  // commands of these contexts
void addButtons(vr::CToolBarCtrl&, ToolPicture first, ToolPicture last);
