// Menus and accelerators.
#include "platform/base/text.h"
#include "platform/res/reader.h"
#include "platform/window/message.h"

namespace vr {
namespace {

// Bounds the recursion of readItems. The top items have depth 1, so an item at depth 21 is
// refused.
constexpr int kDeepestMenu = 20;

// Takes lines as long as they are indented further than `indent`. The call for a submenu passes
// its own line's indent, so it uses up the deeper lines and the loop goes on with the next
// neighbour. A line "-" leaves the item as it was made, without text or command.
std::vector<MenuItem> readItems(Lines& lines, int indent, int depth) {
  std::vector<MenuItem> items;
  while (lines.below(indent)) {
    Line line = lines.take();
    if (depth > kDeepestMenu) fail(line.place, "menus within menus go too deep");
    MenuItem item;
    if (!line.takeWord("-")) {
      // An item that begins with its text has no command and must have items below it.
      bool submenu = line.peek().kind == Token::Text;
      if (!submenu) item.command = line.takeId();
      item.text = line.takeText();
      line.mustEnd();
      if (submenu) item.items = readItems(lines, line.indent, depth + 1);
      if (submenu && item.items.empty())
        fail(line.place, "the item has neither a command nor items below it");
    }
    line.mustEnd();
    items.push_back(std::move(item));
  }
  return items;
}

struct Key {
  std::string_view name;
  uint16_t code;
};
constexpr Key kKeys[] = {
    {"Backspace", VK_BACK}, {"Tab", VK_TAB},       {"Enter", VK_RETURN},  {"Esc", VK_ESCAPE},
    {"Space", VK_SPACE},    {"PageUp", VK_PRIOR},  {"PageDown", VK_NEXT}, {"End", VK_END},
    {"Home", VK_HOME},      {"Left", VK_LEFT},     {"Up", VK_UP},         {"Right", VK_RIGHT},
    {"Down", VK_DOWN},      {"Insert", VK_INSERT}, {"Delete", VK_DELETE},
};

// Names must match in case. Letters and digits are their own key codes. "F5" gives VK_F1 + 4; "F0"
// and "F25" give 0, which the caller reports as a fault. A lone "F" is taken as the letter before
// the function keys are tried.
uint16_t keyOf(std::string_view name) {
  for (auto& key : kKeys)
    if (key.name == name) return key.code;
  if (name.size() == 1 && ((name[0] >= 'A' && name[0] <= 'Z') || (name[0] >= '0' && name[0] <= '9')))
    return uint16_t(name[0]);
  uint32_t number = 0;
  if (name.starts_with('F') && readNumber(name.substr(1), number, 24) && number)
    return uint16_t(VK_F1 + number - 1);
  return 0;
}

}  // namespace

void read(Lines& lines, MenuTemplate& menu) {
  Line line = lines.take();
  line.take();
  menu.id = line.takeId();
  line.mustEnd();
  menu.items = readItems(lines, line.indent, 1);
}

void read(Lines& lines, std::vector<Accelerator>& accelerators) {
  Line head = lines.take();
  head.take();
  head.takeId();  // Resources keeps it.
  head.mustEnd();
  while (lines.below(head.indent)) {
    Line line = lines.take();
    // `key` loses its modifiers one by one, in whatever order they stand, while `keys` stays whole
    // for the message.
    std::string_view keys = line.take().chars, key = keys;
    Accelerator accelerator{};
    while (true) {
      if (dropBeginning(key, "Ctrl+"))
        accelerator.control = true;
      else if (dropBeginning(key, "Shift+"))
        accelerator.shift = true;
      else if (dropBeginning(key, "Alt+"))
        accelerator.alt = true;
      else
        break;
    }
    accelerator.key = keyOf(key);
    if (!accelerator.key) fail(line.place, "there is no key \"" + std::string(keys) + "\"");
    accelerator.command = line.takeId();
    line.mustEnd();
    accelerators.push_back(accelerator);
  }
}

}  // namespace vr
