// The controls of one condition: an operator, and what a field is compared with. The Select Expert, the
// expert's page and the dialog of named groups have them under the same ids; some lack the last ones.
//
//   ConditionControls condition_{*this};
//
//   condition_.ShowCurrent(editor);
//   if (condition_.SaveTo(editor)) EndDialog(IDOK);
#pragma once
#include "designer/common/field_browse_list.h"
#include "dialogs/select-expert.h"
#include "report/definition/selection_editor.h"
#include "report/definition/selection_operators.h"

namespace vr {

// To a dialog with these controls: the user has chosen a value in another window. lParam points to its text,
// a std::string.
inline constexpr uint32_t VM_VALUE_CHOSEN = 2583;

// An edit changes line ends. A text that the user left alone comes back as it was.
class ShownText {
 public:
  void Show(CWnd& edit, std::string text);
  std::string Read(const CWnd& edit) const;

 private:
  std::string text_, shown_;
};

// Conditions of a named group are never formula text, its list has only what was added, and a range of texts
// may be open.
enum class ConditionsOf { Selection, NamedGroup };

class ConditionControls {
 public:
  using enum selectExpert::Id;

  explicit ConditionControls(CWnd& dialog);
  void Setup();  // For a dialog that is no TDialog, when it opens.

  // Shows the editor's current condition, or nothing without one.
  void ShowCurrent(const SelectionEditor&, ConditionsOf = ConditionsOf::Selection);
  // False: the user was told what is wrong, and has the focus where it can be mended.
  bool SaveTo(SelectionEditor&);

  // Of a selection, what was typed but not added counts as one of the list's values.
  ConditionEntry Read();
  bool IsComplete() const;  // whether there is something to read
  void FocusValue();
  bool CanBrowse() const;
  void Browse();  // The value that the user chooses goes where the focus was last.
  // Hands over what the dialog hears. True: the condition has changed.
  bool OnMessage(const Msg&);

 private:
  CWnd* find(uint16_t id) const { return dialog_.GetDlgItem(id); }
  void show(uint16_t id, bool on) const;
  std::string textOf(uint16_t id) const;
  RangeKind chosenKind() const;
  Operands operands() const { return isShown_ ? OperatorOf(chosenKind()).operands : Operands::None; }
  bool hasList() const { return operands() == Operands::List || operands() == Operands::Patterns; }
  CComboBox& operators() const { return dynamic_cast<CComboBox&>(*find(kOperator)); }
  CComboBox& periods() const { return dynamic_cast<CComboBox&>(*find(kPeriod)); }

  void hide();
  void putValue(std::string_view text);
  bool isOfText() const;  // The field is a string.
  void fillOperators(const RDFieldDefinition&);
  void fillPeriods();
  void fillValues();
  void chooseOperator();
  void copyRow();
  void showControls();

  CWnd& dialog_;
  VFieldBrowseList values_{/*withParameters=*/true};
  VFieldBrowseListBox first_, second_;
  VListBoxEx list_;
  VButtonEx add_, remove_;
  ShownText text_;
  std::vector<OfferedOperator> offered_;
  ConditionEntry loaded_;                    // The operator may be none of those that are offered.
  Operands shownOperands_ = Operands::None;  // for which the controls are filled
  ConditionsOf owner_ = ConditionsOf::Selection;
  uint16_t target_ = 0;  // of a browsed value: the value control that had the focus last
  bool isShown_ = false, isEditable_ = true;
};

}  // namespace vr
