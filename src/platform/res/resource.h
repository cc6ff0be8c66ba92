// Texts, dialogs, menus, accelerators and pictures of one language, read from resource scripts (docs/resources.md).
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

namespace vr {

enum class ControlKind : uint8_t {
  Text, Edit, Button, Check, Radio, Group, List, Combo, DropList, Spin, Tree, Table, Tab, Slider, Progress, Picture,
  Scroll, Custom
};
struct ControlTemplate {
  ControlKind kind = ControlKind::Text;
  uint16_t id = 0xFFFF;        // 0xFFFF: never asked for
  std::string text;
  Rect units;                  // dialog units: a quarter of the average width, an eighth of the height
  uint32_t style = 0;          // see ControlStyle
  std::string windowClass;     // of a custom control
};
enum ControlStyle : uint32_t {
  StyleDefault = 1, StyleDisabled = 2, StyleHidden = 4, StyleReadOnly = 8, StyleMultiline = 0x10,
  StylePassword = 0x20, StyleNumber = 0x40, StyleSorted = 0x80, StyleMultiselect = 0x100, StyleNewGroup = 0x200,
  StyleNoTab = 0x400, StyleRight = 0x800, StyleCenter = 0x1000, StyleOwnerDraw = 0x2000, StyleThreeState = 0x4000,
  StyleNoPrefix = 0x8000, StyleEditLabels = 0x10000, StyleCheckItems = 0x20000, StyleAutoSpin = 0x40000,
  StyleVertical = 0x80000, StyleFillWidth = 0x100000, StyleFillHeight = 0x200000  // grows with the dialog
};
struct DialogTemplate {
  uint16_t id = 0;
  std::string caption;
  Size units;
  bool resizable = false;
  std::vector<ControlTemplate> controls;  // in tab order
};
struct MenuItem {
  std::string text;            // empty: a separator
  uint16_t command = 0;
  std::vector<MenuItem> items; // a submenu's
};
struct MenuTemplate {
  uint16_t id = 0;
  std::vector<MenuItem> items;
};
struct Accelerator {
  uint16_t key;                // as in WM_KEYDOWN
  bool control, shift, alt;
  uint16_t command;
};

// One language's resources. The loaded library comes first, its fallback after it.
class Resources {
 public:
  void add(std::string_view script, std::string_view fileName);  // throws CResourceException "file:line: ..."
  void addFolder(const std::string& folder);                     // every .res below it
  const DialogTemplate* dialog(uint16_t id) const;
  const MenuTemplate* menu(uint16_t id) const;
  const std::vector<Accelerator>* accelerators(uint16_t id) const;
  std::optional<std::string> text(uint32_t id) const;            // "no text" is not the empty text
  const std::string* picture(uint16_t id) const;                 // a picture file's bytes
  Resources();
  ~Resources();
  Resources(Resources&&) noexcept;
  Resources& operator=(Resources&&) noexcept;

 private:
  struct Data;
  std::unique_ptr<Data> data_;
};
Resources& resources();                       // those in force
void useResources(Resources);
std::optional<std::string> LoadString(uint32_t id);

}  // namespace vr
