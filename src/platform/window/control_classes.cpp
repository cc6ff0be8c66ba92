// Which control each name and each word of a dialog template means.
#include <cctype>
#include <deque>

#include "platform/window/controls.h"
#include "platform/window/date_time.h"
#include "platform/window/internal.h"
#include "platform/window/list_view.h"
#include "platform/window/range_controls.h"
#include "platform/window/tree.h"

namespace vr {

// Turns a control of a dialog template into the window class, style and extended style it is to
// have. styleOf starts from a visible child window, lets the kind choose a class and its usual
// bits from kKinds, then applies the template's words through kWords. The resulting name goes to
// findControlClass, which tries the built-in classes first and then those added by
// RegisterWindowClass. A program's class therefore has to be registered before a template that
// names it is looked up.
extern const ControlClass kPlainClass, kStaticClass, kEditClass, kCodeEditClass, kButtonClass, kListBoxClass,
    kComboBoxClass;
extern const ControlClass kTreeClass, kTableClass, kHeaderClass, kTabClass, kScrollBarClass, kSliderClass,
    kProgressClass, kSpinClass, kDateClass, kCheckListClass, kToolBarClass, kStatusBarClass, kToolTipClass;

// Searched before the registered classes, so a program cannot put a class of its own under one of
// these names.
static const ControlClass* const kClasses[] = {
    &kPlainClass,   &kStaticClass,    &kEditClass,    &kCodeEditClass,  &kButtonClass,
    &kListBoxClass, &kComboBoxClass,  &kTreeClass,    &kTableClass,     &kHeaderClass,
    &kTabClass,     &kScrollBarClass, &kSliderClass,  &kProgressClass,  &kSpinClass,
    &kDateClass,    &kCheckListClass, &kToolBarClass, &kStatusBarClass, &kToolTipClass,
};

namespace {
struct Kind {
  ControlKind kind;
  std::string_view windowClass;
  uint32_t style, exStyle;
};
// Kinds may share a class and differ in style alone: Text, Picture and Line are all STATIC. A kind
// without a row here keeps the class name that its template gives.
constexpr Kind kKinds[] = {
    {ControlKind::Text, "STATIC", SS_LEFT, 0},
    {ControlKind::Picture, "STATIC", SS_BITMAP, 0},
    {ControlKind::Line, "STATIC", SS_ETCHEDHORZ, 0},
    {ControlKind::Edit, "EDIT", ES_AUTOHSCROLL | WS_TABSTOP, WS_EX_CLIENTEDGE},
    {ControlKind::Button, "BUTTON", BS_PUSHBUTTON | WS_TABSTOP, 0},
    {ControlKind::Check, "BUTTON", BS_AUTOCHECKBOX | WS_TABSTOP, 0},
    {ControlKind::Radio, "BUTTON", BS_AUTORADIOBUTTON, 0},
    {ControlKind::Group, "BUTTON", BS_GROUPBOX, 0},
    {ControlKind::List, "LISTBOX", LBS_NOTIFY | WS_VSCROLL | WS_TABSTOP, WS_EX_CLIENTEDGE},
    {ControlKind::Combo, "COMBOBOX", CBS_DROPDOWN | CBS_AUTOHSCROLL | WS_VSCROLL | WS_TABSTOP, 0},
    {ControlKind::DropList, "COMBOBOX", CBS_DROPDOWNLIST | WS_VSCROLL | WS_TABSTOP, 0},
    {ControlKind::Tree, "SysTreeView32",
     TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS | WS_TABSTOP, WS_EX_CLIENTEDGE},
    {ControlKind::Table, "SysListView32", LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS | WS_TABSTOP,
     WS_EX_CLIENTEDGE},
    {ControlKind::Tab, "SysTabControl32", WS_TABSTOP, 0},
    {ControlKind::Scroll, "SCROLLBAR", SBS_HORZ, 0},
    {ControlKind::Slider, "msctls_trackbar32", WS_TABSTOP, 0},
    {ControlKind::Progress, "msctls_progress32", 0, 0},
    {ControlKind::Spin, "msctls_updown32", UDS_SETBUDDYINT | UDS_ARROWKEYS, 0},
    {ControlKind::Date, "SysDateTimePick32", DTS_SHORTDATEFORMAT | WS_TABSTOP, 0},
    {ControlKind::Time, "SysDateTimePick32", DTS_TIMEFORMAT | WS_TABSTOP, 0},
};

struct Word {  // what a word of a template adds to the style of a class; no class: to every one
  std::string_view windowClass;
  uint32_t word, add, remove;
};
// Rows apply from top to bottom, and a later one may clear what an earlier one added: a button
// with both StyleDefault and StyleOwnerDraw ends up as BS_OWNERDRAW, because BS_TYPEMASK takes the
// default type out first.
constexpr Word kWords[] = {
    {"", StyleDisabled, WS_DISABLED, 0},
    {"", StyleHidden, 0, WS_VISIBLE},
    {"", StyleNewGroup, WS_GROUP, 0},
    {"", StyleNoTab, 0, WS_TABSTOP},
    {"", StyleBorder, WS_BORDER, 0},
    {"STATIC", StyleRight, SS_RIGHT, 0},
    {"STATIC", StyleCenter, SS_CENTER, 0},
    {"STATIC", StyleOwnerDraw, SS_OWNERDRAW, SS_TYPEMASK},
    {"STATIC", StyleVertical, SS_ETCHEDVERT, SS_TYPEMASK},
    {"STATIC", StyleIcon, SS_ICON, SS_TYPEMASK},
    {"STATIC", StyleNoPrefix, SS_NOPREFIX, 0},
    {"EDIT", StyleReadOnly, ES_READONLY, 0},
    {"EDIT", StyleMultiline, ES_MULTILINE | ES_AUTOVSCROLL | ES_WANTRETURN | WS_VSCROLL, ES_AUTOHSCROLL},
    {"EDIT", StylePassword, ES_PASSWORD, 0},
    {"EDIT", StyleNumber, ES_NUMBER, 0},
    {"EDIT", StyleRight, ES_RIGHT, 0},
    {"EDIT", StyleCenter, ES_CENTER, 0},
    {"BUTTON", StyleDefault, BS_DEFPUSHBUTTON, 0},
    {"BUTTON", StyleThreeState, BS_AUTO3STATE, BS_TYPEMASK},
    {"BUTTON", StylePushLike, BS_PUSHLIKE, 0},
    {"BUTTON", StyleOwnerDraw, BS_OWNERDRAW, BS_TYPEMASK},
    {"LISTBOX", StyleSorted, LBS_SORT, 0},
    {"LISTBOX", StyleMultiselect, LBS_EXTENDEDSEL, 0},
    {"LISTBOX", StyleOwnerDraw, LBS_OWNERDRAWFIXED, 0},
    {"COMBOBOX", StyleSorted, CBS_SORT, 0},
    {"COMBOBOX", StyleOwnerDraw, CBS_OWNERDRAWFIXED, 0},
    {"SysTreeView32", StyleEditLabels, TVS_EDITLABELS, 0},
    {"SysTreeView32", StyleCheckItems, TVS_CHECKBOXES, 0},
    {"SCROLLBAR", StyleVertical, SBS_VERT, 0},
    {"msctls_trackbar32", StyleVertical, TBS_VERT, 0},
    {"msctls_updown32", StyleAutoSpin, UDS_AUTOBUDDY, 0},
    {"SysListView32", StyleMultiselect, 0, LVS_SINGLESEL},
    {"SysListView32", StyleSorted, LVS_SORTASCENDING, 0},
    {"SysListView32", StyleEditLabels, LVS_EDITLABELS, 0},
    {"SysListView32", StyleCheckItems, LVS_CHECKBOXES, 0},
};

bool sameName(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, {}, toupper, toupper);
}
}  // namespace

// Created at the first call, so classes can be registered while other static objects are still
// being set up. A deque does not move its elements when it grows at the end, which keeps the
// pointers from findControlClass valid.
static std::deque<ControlClass>& registered() {
  static std::deque<ControlClass> all;
  return all;
}
// A name that is already known, in whatever case, is left alone: the first registration wins. The
// new class behaves as a plain window and differs only in the object that `make` creates. `names`
// holds the text for the rest of the program, at an address that does not change.
void RegisterWindowClass(std::string_view name, std::unique_ptr<CWnd> (*make)()) {
  static std::deque<std::string> names;
  if (!findControlClass(name)) registered().push_back({names.emplace_back(name), kPlainClass.peer, make});
}
const ControlClass* findControlClass(std::string_view name) {
  for (auto* c : kClasses)
    if (sameName(c->name, name)) return c;
  for (auto& c : registered())
    if (sameName(c.name, name)) return &c;
  return nullptr;
}

// The answer's controlClass is null if there is no name at all or if nobody knows it; the caller
// has to check.
ControlMade styleOf(const ControlTemplate& t) {
  ControlMade made{nullptr, WS_CHILD | WS_VISIBLE, 0};
  std::string_view name = t.windowClass;
  for (auto& k : kKinds) {
    if (k.kind != t.kind) continue;
    name = k.windowClass;
    made.style |= k.style;
    made.exStyle |= k.exStyle;
  }
  // Bits are removed before others are added because a button's type is a number, not a set of
  // flags. A Check has type 3; StyleThreeState clears it to 0 and then sets 6. Adding alone would
  // give 3 | 6 = 7, a group box.
  for (auto& w : kWords)
    if (t.style & w.word && (w.windowClass.empty() || w.windowClass == name))
      made.style = (made.style & ~w.remove) | w.add;
  // Only now, after the words: the rows for LISTBOX compare with the name and would miss a check
  // list.
  if (t.kind == ControlKind::List && t.style & StyleCheckItems) name = "CHECKLISTBOX";
  made.controlClass = name.empty() ? nullptr : findControlClass(name);
  return made;
}

}  // namespace vr
