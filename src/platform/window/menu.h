// Menus: from resources or made by the program. A popup menu's resource is the popup itself.
//
//   CMenu menu;
//   if (menu.LoadMenu(17539)) menu.TrackPopupMenu(m.point(), *this);
//
// Before a menu opens, and each popup in it, its owner gets WM_INITMENUPOPUP: wParam is the CMenu, lParam its
// position in the menu around it. The chosen command comes as a WM_COMMAND that is posted, so that it may end
// the window.
//
// In tests DialogScript::answer(partOfText, command) chooses in the next menu that offers a command with this
// text.
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/window/window.h"

namespace vr {

struct MenuItem;

inline constexpr uint32_t MF_BYCOMMAND = 0, MF_BYPOSITION = 0x400;
inline constexpr uint32_t MF_STRING = 0, MF_GRAYED = 1, MF_CHECKED = 8, MF_POPUP = 0x10, MF_SEPARATOR = 0x800;

class CMenu {
 public:
  CMenu() = default;
  explicit CMenu(const std::vector<MenuItem>&);
  CMenu(CMenu&&) noexcept = default;
  CMenu& operator=(CMenu&&) noexcept = default;
  bool LoadMenu(uint16_t resource);  // Answers false if there is no such menu.

  int GetMenuItemCount() const { return int(items_.size()); }
  CMenu* GetSubMenu(int position);  // null: it is no popup
  // An item is a position or a command, which is also looked for in the popups.
  std::string GetMenuString(int item, uint32_t by) const;
  int GetMenuState(int item, uint32_t by) const;  // MF_; -1: there is none

  void AppendMenu(uint32_t flags, uint16_t command = 0, std::string_view text = {});
  CMenu& AppendPopup(std::string_view text);
  // `flags` also say what `before` is: MF_BYCOMMAND or MF_BYPOSITION.
  bool InsertMenu(int before, uint32_t flags, uint16_t command = 0, std::string_view text = {});
  bool EnableMenuItem(int item, uint32_t flags);  // MF_GRAYED or not

  void UpdateCommands(CWnd& target);  // asks for each command (window/command_ui.h)
  bool TrackPopupMenu(Point onScreen,
                      CWnd& owner);  // {-1, -1}: at the owner's corner. True when a command was chosen

  struct Item {
    uint32_t state;  // MF_
    uint16_t command;
    std::string text;  // with access key, and behind a tab the key that does the same
    std::unique_ptr<CMenu> popup;
  };
  const std::vector<Item>& items() const { return items_; }

 private:
  struct Place {
    CMenu* menu;
    size_t position;
  };
  Place find(int item, uint32_t by);
  Item* at(int item, uint32_t by);
  const Item* at(int item, uint32_t by) const { return const_cast<CMenu*>(this)->at(item, by); }
  std::vector<Item> items_;
};

}  // namespace vr
