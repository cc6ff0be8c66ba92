/*
 * Keeps a menu as a tree of items, finds and changes them by position or command, and shows the
 * tree as a popup from which one command is chosen. find() is the common way to an item. On the
 * screen a QMenu is filled from the tree, and the popups inside it are filled again whenever they
 * are about to open, after the owner got WM_INITMENUPOPUP. TrackPopupMenu() takes its choice from
 * a test's script or from an event loop that runs until the menu hides, and posts it to the owner.
 */
#include "platform/window/menu.h"

#include <QApplication>
#include <QEventLoop>
#include <QMenu>
#include <QPointer>

#include "platform/window/command_ui.h"
#include "platform/window/internal.h"
#include "platform/window/menu_view.h"
#include "platform/window/owner_draw.h"
#include "platform/window/script_run.h"

namespace vr {

// ---- the menu

CMenu::CMenu(const std::vector<MenuItem>& items) {
  for (auto& i : items) {
    // An entry without items of its own is a command, or a separator if it has no text either.
    // Others become popups, built by the same constructor.
    if (i.items.empty()) {
      AppendMenu(i.text.empty() ? MF_SEPARATOR : MF_STRING, i.command, i.text);
    } else {
      AppendPopup(i.text) = CMenu(i.items);
    }
  }
}
bool CMenu::LoadMenu(uint16_t resource) {
  const MenuTemplate* t = resources().menu(resource);
  // Replaces all items, so pointers to the old ones and their popups are no longer valid. If there
  // is no such resource the menu stays as it was.
  if (t) *this = CMenu(t->items);
  return t != nullptr;
}

// A position counts in this menu only, while a command is searched depth first through the popups.
// The answer names the menu that holds the item, which may be an inner one, or null if there is
// none.
CMenu::Place CMenu::find(int item, uint32_t by) {
  if (by & MF_BYPOSITION) return {item >= 0 && item < GetMenuItemCount() ? this : nullptr, size_t(item)};
  for (size_t i = 0; i < items_.size(); ++i) {
    if (items_[i].popup) {
      if (Place inside = items_[i].popup->find(item, by); inside.menu) return inside;
    } else if (items_[i].command == item && !(items_[i].state & MF_SEPARATOR)) {
      return {this, i};
    }
  }
  return {};
}
CMenu::Item* CMenu::at(int item, uint32_t by) {
  Place p = find(item, by);
  return p.menu ? &p.menu->items_[p.position] : nullptr;
}

CMenu* CMenu::GetSubMenu(int position) {
  Item* i = at(position, MF_BYPOSITION);
  return i ? i->popup.get() : nullptr;
}
std::string CMenu::GetMenuString(int item, uint32_t by) const {
  const Item* i = at(item, by);
  return i ? i->text : std::string();
}
int CMenu::GetMenuState(int item, uint32_t by) const {
  const Item* i = at(item, by);
  return i ? int(i->state) : -1;
}

void CMenu::AppendMenu(uint32_t flags, uint16_t command, std::string_view text) {
  InsertMenu(GetMenuItemCount(), flags | MF_BYPOSITION, command, text);
}
CMenu& CMenu::AppendPopup(std::string_view text) {
  items_.push_back({MF_POPUP, 0, std::string(text), std::make_unique<CMenu>()});
  // The popup lives on the heap, so this reference stays good when `items_` grows, unlike a
  // pointer to an Item.
  return *items_.back().popup;
}
bool CMenu::InsertMenu(int before, uint32_t flags, uint16_t command, std::string_view text) {
  // find() knows no place behind the last item, so appending is handled apart.
  Place p = before == GetMenuItemCount() ? Place{this, items_.size()} : find(before, flags);
  if (!p.menu) return false;
  // Other bits, such as MF_BYPOSITION, say how to search and are not kept in the item.
  uint32_t state = flags & (MF_GRAYED | MF_CHECKED | MF_SEPARATOR);
  p.menu->items_.insert(
      p.menu->items_.begin() + ptrdiff_t(p.position),
      Item{state, state & MF_SEPARATOR ? uint16_t(0) : command, std::string(text), nullptr});
  return true;
}
bool CMenu::EnableMenuItem(int item, uint32_t flags) {
  Item* i = at(item, flags);
  if (i) i->state = (i->state & ~MF_GRAYED) | (flags & MF_GRAYED);
  return i != nullptr;
}

void CMenu::UpdateCommands(CWnd& target) {
  for (auto& i : items_) {
    // Command 0 marks separators and popups. The items inside a popup are not asked here.
    if (!i.command) continue;
    CCmdUI ui{i.command, !(i.state & MF_GRAYED), (i.state & MF_CHECKED) != 0, i.text};
    // If the question finds no answer, the item keeps its state and text.
    if (!ui.AskWindow(target)) continue;
    i.state =
        (i.state & ~(MF_GRAYED | MF_CHECKED)) | (ui.enabled ? 0 : MF_GRAYED) | (ui.checked ? MF_CHECKED : 0);
    i.text = ui.text;
  }
}

// ---- on the screen

static void fill(QMenu& view, CMenu& menu, HWND owner, const std::function<void(uint16_t)>& chosen) {
  // clear() removes the actions but leaves the inner QMenu objects, which would pile up with each
  // filling.
  qDeleteAll(view.findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
  view.clear();
  for (int position = 0; auto& i : menu.items()) {
    QAction* a;
    if (i.popup) {
      QMenu* inner = view.addMenu(qt(i.text));
      showPopup(*inner, *i.popup, position, owner, chosen);
      a = inner->menuAction();
    } else if (i.state & MF_SEPARATOR) {
      a = view.addSeparator();
    } else {
      // The command is copied, because the menu's items may be replaced before the action is
      // triggered.
      a = view.addAction(qt(i.text), &view, [chosen, command = i.command] { chosen(command); });
    }
    a->setEnabled(!(i.state & MF_GRAYED));
    // The toolkit would show an empty box for an item that is checkable but not checked.
    a->setCheckable(i.state & MF_CHECKED);
    a->setChecked(i.state & MF_CHECKED);
    // Separators count too, so this is the position that the owner gets as lParam.
    ++position;
  }
}
// `menu` is held by reference and must outlive the view without moving. The owner is held as a
// handle and looked up at each opening, so a window that has gone is passed over.
void showPopup(QMenu& view, CMenu& menu, int position, HWND owner, std::function<void(uint16_t)> chosen) {
  fill(view, menu, owner, chosen);
  QObject::connect(&view, &QMenu::aboutToShow, &view, [&view, &menu, position, owner, chosen] {
    if (Peer* p = Peer::of(owner)) p->send(WM_INITMENUPOPUP, uintptr_t(&menu), position);
    fill(view, menu, owner, chosen);
  });
}

static uint16_t choose(CMenu& menu, Point at, CWnd& owner) {
  Peer* p = Peer::of(&owner);
  // Becomes null if the view is destroyed together with its parent widget while the loop runs.
  QPointer<QMenu> view(new QMenu(p->widget));
  uint16_t chosen = 0;
  fill(*view, menu, owner.handle(), [&](uint16_t command) { chosen = command; });
  QEventLoop loop;
  // quit() lets the event in hand finish, so a command triggered by the same click still reaches
  // `chosen`.
  QObject::connect(view, &QMenu::aboutToHide, &loop, &QEventLoop::quit);
  QObject::connect(view, &QObject::destroyed, &loop, &QEventLoop::quit);  // with its owner
  struct Close {
    QPointer<QMenu>& view;
    ~Close() {
      if (view) view->deleteLater();
    }
  } close{view};
  QPoint where = at == Point{-1, -1} ? p->client->mapToGlobal(QPoint(0, 0)) : QPoint(at.x, at.y);
  throughToolkit([&] { view->popup(where); });
  // popup() returns at once. If the view did not open, no signal would end the loop.
  if (view && view->isVisible()) runLoop(loop);
  return chosen;
}

// What a person could read, a line each.
static std::string offered(const CMenu& menu) {
  std::string lines;
  for (auto& i : menu.items())
    lines += i.popup ? offered(*i.popup) : i.state & MF_GRAYED ? "" : withoutMarks(i.text) + "\n";
  return lines;
}
static void openPopups(CMenu& menu, CWnd& owner) {
  // The count is read anew each time and the outer popup is told before its inner ones, as the
  // owner may add items while it is told.
  for (int i = 0; i < menu.GetMenuItemCount(); ++i) {
    CMenu* popup = menu.GetSubMenu(i);
    if (!popup) continue;
    owner.SendMessage(WM_INITMENUPOPUP, uintptr_t(popup), i);
    openPopups(*popup, owner);
  }
}

bool CMenu::TrackPopupMenu(Point onScreen, CWnd& owner) {
  if (!owner) return false;
  // Taken before the first message, since its handler may end the window; hence also the second
  // check.
  HWND to = owner.handle();
  owner.SendMessage(WM_INITMENUPOPUP, uintptr_t(this));
  if (!owner) return false;
  uint16_t chosen;
  if (auto answer = ScriptRun::answerTo(offered(*this))) {
    // The script's text was matched before this, but whether the command can be chosen is judged
    // by what the owner makes of the popups now.
    openPopups(*this, owner);
    chosen = uint16_t(*answer);
    bool can = (GetMenuState(chosen, MF_BYCOMMAND) & MF_GRAYED) == 0;  // -1 for no such item has all bits
    // IDCANCEL that the menu does not offer closes it without a choice. Any other such command
    // makes the test fail.
    if (!can && chosen != IDCANCEL)
      throw CResourceException("the menu does not offer " + std::to_string(chosen));
    if (!can) chosen = 0;
  } else {
    chosen = choose(*this, onScreen, owner);
  }
  // 0 means that nothing was chosen, so an item with command 0 is never reported.
  if (chosen) vr::PostMessage(to, WM_COMMAND, chosen);
  return chosen != 0;
}

}  // namespace vr
