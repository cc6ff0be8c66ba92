#include "viewer/keys.h"

#include <string>

#include "platform/window/message.h"

using namespace vr;

static constexpr uint16_t kPlus = 0xBB, kMinus = 0xBD;  // beside the letters, not on the number pad
static constexpr struct {
  std::string_view name;
  uint16_t code;
  bool shift = false;
} kNamed[] = {{"Del", VK_DELETE}, {"Enter", VK_RETURN},  {"Tab", VK_TAB},      {"Home", VK_HOME},
              {"End", VK_END},    {"PageDown", VK_NEXT}, {"PageUp", VK_PRIOR}, {"+", kPlus},
              {"+", kPlus, true}, {"+", VK_ADD},         {"-", kMinus},        {"-", VK_SUBTRACT}};

// Reads the held keys up to the last "+"; a "+" that stands alone at the end is the key itself.
void addKeys(std::vector<Accelerator>& keys, std::string_view name, uint16_t command) {
  Accelerator key{.command = command};
  for (size_t plus; name.size() > 1 && (plus = name.find('+')) != name.npos; name.remove_prefix(plus + 1)) {
    const std::string_view held = name.substr(0, plus);
    (held == "Ctrl" ? key.control : held == "Shift" ? key.shift : key.alt) = true;
  }
  const size_t before = keys.size();
  for (const auto& named : kNamed) {
    if (named.name != name) continue;
    keys.push_back(key);
    keys.back().key = named.code;
    keys.back().shift |= named.shift;
  }
  if (keys.size() > before) return;
  const bool isFunction = name.size() > 1;  // "F5"
  key.key = isFunction ? uint16_t(VK_F1 + std::stoi(std::string(name.substr(1))) - 1) : uint16_t(name[0]);
  keys.push_back(key);
}
