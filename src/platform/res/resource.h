// Texts, dialogs, menus, accelerators and pictures of one language, read from resource scripts
// (docs/resources.md).
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

namespace vr {

enum class ControlKind : uint8_t {
  Text,
  Edit,
  Button,
  Check,
  Radio,
  Group,
  List,
  Combo,
  DropList,
  Spin,
  Tree,
  Table,
  Tab,
  Slider,
  Progress,
  Picture,
  Scroll,
  Custom,
  Date,
  Time,
  Line
};
struct ControlTemplate {
  ControlKind kind = ControlKind::Text;
  uint16_t id = 0xFFFF;     // 0xFFFF: never asked for
  std::string text;         // For a picture, its id or name.
  Rect units;               // dialog units: a quarter of a letter's average width, an eighth of its height
  uint32_t style = 0;       // see ControlStyle
  std::string windowClass;  // The class of a custom control.
  // An open dialog notes here what the program has put into the control, and lays itself out again.
  Size content;        // the room that it needs at least
  int32_t widest = 0;  // a field whose text has a short limit needs no more than this; 0: no limit
};
enum ControlStyle : uint32_t {
  StyleDefault = 1,
  StyleDisabled = 2,
  StyleHidden = 4,
  StyleReadOnly = 8,
  StyleMultiline = 0x10,
  StylePassword = 0x20,
  StyleNumber = 0x40,
  StyleSorted = 0x80,
  StyleMultiselect = 0x100,
  StyleNewGroup = 0x200,
  StyleNoTab = 0x400,
  StyleRight = 0x800,
  StyleCenter = 0x1000,
  StyleOwnerDraw = 0x2000,
  StyleThreeState = 0x4000,
  StyleNoPrefix = 0x8000,
  StyleEditLabels = 0x10000,
  StyleCheckItems = 0x20000,
  StyleAutoSpin = 0x40000,
  StyleVertical = 0x80000,
  StyleFillWidth = 0x100000,
  StyleFillHeight = 0x200000,  // grows with the dialog
  StyleBorder = 0x400000,
  StyleIcon = 0x800000,  // the picture is one of the icons
  StylePushLike = 0x1000000,
  StyleSquare = 0x2000000  // as many pixels wide as high
};
// The name of the picture that a button's text such as "IZ;FFNEWFORMULA" asks for. Empty for other texts.
std::string_view pictureNameOf(std::string_view buttonText);
struct LayoutRules;  // how a dialog's controls share its room
struct DialogTemplate {
  uint16_t id = 0;
  std::string caption;
  Size units;
  bool resizable = false;
  std::vector<ControlTemplate> controls;     // in tab order
  std::shared_ptr<const LayoutRules> rules;  // none: the controls stay where they are
};

// The width of one line of text in dialog units. The text comes without the marks of its access key.
using MeasureText = std::function<int32_t(std::string_view)>;
int32_t estimatedTextWidth(std::string_view);  // at 8 points, rather too wide

struct DialogLayout {
  Size units;                  // at least what was asked for, more when the texts need it
  std::vector<Rect> controls;  // as in the template
  bool growsDown = false;      // something in it has a use for more height
};
// Lays a dialog out again: with the measured widths of its present texts, or for another size. Lists and what
// fills its row take the room. {}: as large as its contents ask for.
DialogLayout layoutDialog(const DialogTemplate&, Size units, const MeasureText& = estimatedTextWidth);

struct MenuItem {
  std::string text;  // empty: a separator
  uint16_t command = 0;
  std::vector<MenuItem> items;  // a submenu's
};
struct MenuTemplate {
  uint16_t id = 0;
  std::vector<MenuItem> items;
};
struct Accelerator {
  uint16_t key;  // as in WM_KEYDOWN
  bool control, shift, alt;
  uint16_t command;
};

enum class TextForm : uint8_t { Numbered, C, Plain };  // placeholders %1s, %s, none
struct TextEntry {
  uint16_t id;
  std::string_view name;  // The name of its error constant, or empty.
  std::string_view text;
  TextForm form;
  bool own;  // a text of our own invention ("!" in its script); only a note for people
};
enum class FileKind : uint8_t { Picture, Icon, Cursor, Data };

// One language's resources. The loaded library comes first, its fallback after it.
// They are filled by one thread; afterwards any thread reads. What is answered lives as long as they do.
class Resources {
 public:
  void add(std::string_view script, std::string_view fileName);  // throws CResourceException "file:line: ..."
  void addFolder(const std::string& folder);  // every .res below it, but for other languages'
  void fallBackTo(const Resources&);          // for what is missing here

  const DialogTemplate* dialog(uint16_t id) const;
  const MenuTemplate* menu(uint16_t id) const;
  const std::vector<Accelerator>* accelerators(uint16_t id) const;
  std::optional<std::string> text(uint32_t id) const;                  // "no text" is not the empty text
  std::optional<std::string_view> textView(uint32_t id) const;         // Like text(), without a copy.
  const std::string* picture(uint16_t id) const;                       // a picture file's bytes
  const std::string* file(FileKind, std::string_view idOrName) const;  // "16470", "FFNEWFORMULA"
  uint32_t version() const;  // version 8.5.0.1 is 0x08050001; 0: none

  std::vector<TextEntry> texts() const;    // by id, without the fallback's
  std::vector<std::string> check() const;  // reads everything; one line a fault

  Resources();
  ~Resources();
  Resources(Resources&&) noexcept;
  Resources& operator=(Resources&&) noexcept;

 private:
  struct Data;
  std::shared_ptr<Data> data_;
};

std::string resourceFolder();  // "res" beside this library
// The scripts of the folder, before them those of its subfolder for the language ("de", "pt-BR") if one is
// named. None when there is no such subfolder.
std::optional<Resources> loadResources(const std::string& folder, std::string_view language = {});

Resources& resources();  // The resources in force; at first those of the resource folder.
// Other threads may be reading: the resources that were in force stay as they are until the program ends.
void useResources(Resources);
std::optional<std::string> LoadString(uint32_t id);

}  // namespace vr
