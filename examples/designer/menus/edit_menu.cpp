/*
 * Builds the table of editing commands and the functions behind it. Undo and redo go through
 * templates that take the design's asking and performing methods as arguments, so that both
 * directions share one code path. Clipboard commands first look for a text that is being edited
 * and act on it, and only otherwise on the selected objects. The functions that run a command
 * mostly do not repeat the checks of its condition, so they must be called only when that
 * condition holds.
 */
#include "client/DDatabaseFieldDefinition.h"
#include "designer/menus/menus.h"
#include "designer/surface/copying.h"
#include "platform/com/safe_array.h"

using namespace vr;
using client::DReport;

// ---- The history

using OneStep = void (DReport::*)(bool& can, std::string& name) const;
using AllSteps = void (DReport::*)(bool& can, client::Value& names) const;

// Asks the design through `ask`, which fills both arguments. Without a surface the design is not
// asked, `can` stays false and the name is empty.
template <OneStep ask>
static std::string nameOfStep(DesignWindow& w) {  // "Move Objects"
  bool can = false;
  std::string name;
  if (w.surface()) (w.design().*ask)(can, name);
  // A name counts only together with `can`, so one that is filled in for an impossible step is
  // dropped.
  return can ? name : "";
}
template <OneStep ask>
static bool hasStep(DesignWindow& w) {
  // Relies on an empty name meaning no step: a step that is possible but has no name would count
  // as missing.
  return !nameOfStep<ask>(w).empty();
}

// All designs share one history, so a step may change one that is not shown.
template <void (DReport::*perform)() const>
static void performStep(DesignWindow& w) {
  // The change runs inside followChange, so that the window can follow it to whichever design it
  // touched.
  w.followChange([&] { (w.design().*perform)(); });
}

// Undoes or redoes as many steps as `ask` names.
template <AllSteps ask, void (DReport::*perform)(int32_t count) const>
static void performAll(DesignWindow& w) {
  bool can = false;
  client::Value names;
  (w.design().*ask)(can, names);
  // The start value means nothing to do. It stays when `can` is false, and an empty array also has
  // -1 as its upper bound.
  int32_t last = -1;
  if (can) client::check(SafeArrayGetUBound(names.parray, 1, &last));
  // The array starts at 0, so the number of steps is its upper bound plus one: names at 0, 1 and 2
  // give last = 2 and a count of 3.
  if (last >= 0) w.followChange([&] { (w.design().*perform)(last + 1); });
}

// ---- The clipboard: of the text that is being edited, or else of the selected objects

static bool canCopy(DesignWindow& w) {
  // While a text is edited only its own selection counts. With just a caret in it nothing can be
  // copied, even if objects are selected.
  const TextEditing* const text = editedText(w);
  return text ? text->hasSelection() : anySelected(w);
}
static void copy(DesignWindow& w) {
  // Leaves here for a text, so the selection of objects is not touched while one is edited.
  if (TextEditing* const text = editedText(w)) return text->copy();
  copySelection(*w.surface());
}
static void remove(DesignWindow& w) {
  if (TextEditing* const text = editedText(w)) return text->remove();
  // The whole selection goes to the design in one call, not object by object.
  w.design().deleteReportObjects(w.surface()->selection.list());
}
static void cut(DesignWindow& w) {
  copy(w);  // Throws where it fails: then nothing is removed.
  remove(w);
}
static bool canPaste(DesignWindow& w) {
  // A text takes only Unicode text from the clipboard. The call without arguments is another
  // overload, which answers for objects, and it is asked only when there is a surface to paste
  // them on.
  return editedText(w) ? clipboard()->has(CF_UNICODETEXT) : w.surface() && canPaste();
}
static void paste(DesignWindow& w) {
  if (TextEditing* const text = editedText(w)) return text->paste();
  pasteObjects(*w.surface());
}

static void selectAll(DesignWindow& w) {
  if (TextEditing* const text = editedText(w)) return text->selectAll();
  // Gathers the objects of all bands first and then replaces the selection in one step, so what
  // was selected before is not kept apart.
  std::vector<client::ReportObject> all;
  for (const Band& band : w.surface()->bands().all())
    for (const client::Object& object : band.section.ReportObjects())
      all.push_back(object.as<client::ReportObject>());
  w.surface()->selection.set(std::move(all));
}

// Searches in the design or on the pages, whichever is shown.
static void find(DesignWindow& w) {
  // Without a surface the pages are shown, so their view gets the command that opens its search.
  if (!w.surface()) return void(w.SendMessage(WM_COMMAND, ReportViews::kEnterSearch));
  w.design().findTextInDesigner(w.selected<client::ReportObject>(), int32_t(w.handle()));
}
static bool canFind(DesignWindow& w) {
  return !w.surface() || w.design().canFindTextInDesigner();
}

// Empty when no field object is selected. Browse Data is enabled only while this is not empty, and
// its run function calls browseData without another check.
static client::DDatabaseFieldDefinition databaseField(DesignWindow& w) {
  const auto object = w.selected<client::FieldObject>();
  return object ? object.Field().as<client::DDatabaseFieldDefinition>() : client::DDatabaseFieldDefinition();
}

std::span<const Command> editCommands() {
  // Undo and Redo have `nameNow` besides their fixed text. It uses the same question as `can`, so
  // the name and the enabling agree.
  static const Command kCommands[] = {
      {.text = "&Undo",
       .run = performStep<&DReport::performUndo>,
       .can = hasStep<&DReport::canUndo>,
       .contexts = OfText,
       .key = "Ctrl+Z",
       .picture = ToolPicture::Undo,
       .nameNow = nameOfStep<&DReport::canUndo>},
      {.text = "&Redo",
       .run = performStep<&DReport::performRedo>,
       .can = hasStep<&DReport::canRedo>,
       .contexts = OfText,
       .key = "Ctrl+Y",
       .picture = ToolPicture::Redo,
       .nameNow = nameOfStep<&DReport::canRedo>},
      {.text = "Undo All",
       .run = performAll<&DReport::canUndoEx, &DReport::performUndoEx>,
       .can = hasStep<&DReport::canUndo>},
      {.text = "Redo All",
       .run = performAll<&DReport::canRedoEx, &DReport::performRedoEx>,
       .can = hasStep<&DReport::canRedo>},
      {""},
      {.text = "Cu&t",
       .run = cut,
       .can = canCopy,
       .contexts = OfObjects | OfText,
       .key = "Ctrl+X",
       .picture = ToolPicture::Cut},
      {.text = "&Copy",
       .run = copy,
       .can = canCopy,
       .contexts = OfObjects | OfText,
       .key = "Ctrl+C",
       .picture = ToolPicture::Copy},
      {.text = "&Paste",
       .run = paste,
       .can = canPaste,
       .contexts = OfObjects | OfSection | OfText,
       .key = "Ctrl+V",
       .picture = ToolPicture::Paste},
      {.text = "&Delete", .run = remove, .can = anySelected, .contexts = OfObjects | OfText, .key = "Del"},
      {.text = "Select &All", .run = selectAll, .contexts = OfText, .key = "Ctrl+A"},
      {""},
      {.text = "&Find...", .run = find, .can = canFind, .key = "Ctrl+F"},
      {.text = "&Browse Data...",
       .run = [](DesignWindow& w) { databaseField(w).browseData(int32_t(w.handle())); },
       .can = [](DesignWindow& w) { return bool(databaseField(w)); },
       .contexts = OfObjects},
  };
  return kCommands;
}
