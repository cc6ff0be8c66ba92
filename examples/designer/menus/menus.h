// The commands of each menu, and the shapes that most of them have.
#pragma once
#include "designer/commands.h"
#include "designer/design_window.h"
#include "designer/member_owner.h"

std::span<const Command> fileCommands();
std::span<const Command> editCommands();
std::span<const Command> viewCommands();
std::span<const Command> insertCommands();
std::span<const Command> formatCommands();
std::span<const Command> databaseCommands();
std::span<const Command> reportCommands();

// ---- When they can be chosen

inline bool always(DesignWindow&) {
  return true;
}
// What concerns the whole report waits while it is read, printed or exported.
inline bool isFree(DesignWindow& w) {
  return !w.isAtWork();
}
inline bool showsMainReport(DesignWindow& w) {
  return w.surface() && !w.report().Parent();
}
inline bool showsSubreport(DesignWindow& w) {
  return w.surface() && w.report().Parent();
}
inline bool hasTables(DesignWindow& w) {
  return w.surface() && w.report().Database().Tables().Count() > 0;
}
inline bool hasGroups(DesignWindow& w) {
  return w.surface() && w.report().NumberOfGroup() > 0;
}
inline bool anySelected(DesignWindow& w) {
  return w.surface() && !w.surface()->selection.all().empty();
}

// ---- The text that is edited in place

inline TextEditing* editedText(DesignWindow& w) {
  return w.surface() ? w.surface()->text.get() : nullptr;
}
inline bool isTextEdited(DesignWindow& w) {
  return editedText(w) != nullptr;
}
inline vr::client::DTextObject designOfText(DesignWindow& w) {
  return editedText(w)->object().as<vr::client::DTextObject>();
}
template <auto member>
void dialogOfText(DesignWindow& w) {
  (designOfText(w).*member)(int32_t(w.handle()));
}

// ---- Commands that are a member of the design: `call` a member without arguments, `dialog` one that takes
// the parent of its dialog, `dialogWithTables` one that also takes the project in which it looks for tables.
// `is` asks a member for an answer.

template <auto member>
void call(DesignWindow& w) {
  (w.design().*member)();
}
template <auto member>
void dialog(DesignWindow& w) {
  (w.design().*member)(int32_t(w.handle()));
}
template <auto member>
void dialogWithTables(DesignWindow& w) {
  (w.design().*member)(int32_t(w.handle()), w.file().project());
}
template <auto member>
bool is(DesignWindow& w) {
  return w.surface() && (w.design().*member)();
}

// ---- Members of the one object that is selected

template <auto member>
auto selectedWith(DesignWindow& w) {  // by the interface that has the member
  return w.selected<OwnerOf<member>>();
}

template <auto member>
void callSelected(DesignWindow& w) {
  (selectedWith<member>(w).*member)();
}
template <auto member>
void dialogOfSelected(DesignWindow& w) {
  (selectedWith<member>(w).*member)(int32_t(w.handle()));
}
template <auto member>
bool isSelected(DesignWindow& w) {
  const auto object = selectedWith<member>(w);
  return object && (object.*member)();
}
