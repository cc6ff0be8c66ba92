// Edits selections condition by condition, for windows that only show it:
//
//   SelectionEditor editor(report);
//   editor.Select(*editor.AddField(country));
//   editor.Save({RangeKind::OneOf, {"US", "USA"}});      {Customers.Country} in ["US", "USA"]
//
// It works on copies of the formulas, so nothing of the report changes. Whoever made the editor takes the new
// texts from it. A condition that is saved as it was loaded keeps its text.
#pragma once
#include <string>

#include "report/definition/selection_text.h"
#include "report/fields/field_reference.h"

namespace vr {

class RDReportDefinition;

// One condition as a person sees and types it.
struct ConditionEntry {
  RangeKind kind = RangeKind::Any;
  std::vector<std::string> values;  // by the user's region; also "{?Since}", and the name of a period
  std::string text;                 // the formula text of the condition, for RangeKind::Formula
};

// Whether people can select records, or else groups, by the field.
bool IsSelectionField(const RDFieldDefinition&, bool selectsRecords);

class SelectionEditor {
 public:
  enum Selection : uint8_t { Records, Groups };

  // One condition for each field that the report selects by, and for each that is added. With `groupsOnly`,
  // all that are saved select groups, also those on fields by which records could be selected.
  explicit SelectionEditor(RDReportDefinition&, bool groupsOnly = false);
  // One condition for each alternative of a named group. All are about the field by which the report is
  // grouped. An empty text is true for every record.
  SelectionEditor(RDReportDefinition&, RDFieldDefinition& grouped, std::string text);
  SelectionEditor(const SelectionEditor&) = delete;
  ~SelectionEditor();

  // ---- The formulas. Those of named groups are Records.
  const std::string& GetText(Selection) const;
  std::string GetTextOfGroup() const;  // One alternative that is true for every record replaces all others.
  ErrorCode SetText(Selection, std::string);  // A failure changes nothing.
  // For others that edit the text. Call Reread afterwards, and also when fields of the report may have gone.
  RDFormulaFieldDefinition& GetFormula(Selection) const;
  void Reread();
  // False for a formula that must be edited as a whole: one that cannot be parsed, that also assigns
  // variables, or that is in Basic.
  bool HasConditions(Selection) const;
  Selection SelectionOf(const RDFieldDefinition&) const;  // where conditions on the field belong

  // ---- The conditions, which count from 0
  size_t GetCount() const { return fields_.size(); }
  RDFieldDefinition& GetField(size_t index) const { return *fields_[index]; }
  std::optional<size_t> AddField(RDFieldDefinition&);  // or finds it; nothing if people cannot select by it
  ErrorCode AddAlternative();  // The new alternative is true for every record, and becomes the current one.
  ErrorCode RemoveCurrent();   // Then none is current.

  void Select(std::optional<size_t> index);
  std::optional<size_t> GetCurrent() const { return current_; }
  const ConditionEntry& GetEntry() const { return entry_; }  // of the current condition
  // False when the condition is about other fields too, and can only be edited with the whole formula.
  bool IsEditable() const { return editable_; }
  // A failure says what does not compile, and changes nothing.
  ErrorCode Save(const ConditionEntry&);

 private:
  class Copy;
  struct Parsed;
  struct Terms;

  bool hasAlternatives() const { return joint_ == Joint::Or; }
  Parsed parse(Selection) const;
  Terms termsOf(const Parsed&, size_t index) const;
  void allowConditions();
  void collectFields();
  bool isUnchanged(const ConditionEntry&) const;
  FieldValue readValue(const RDFieldDefinition&, const std::string& text) const;
  SelectionRangeSet readEntry(const ConditionEntry&) const;
  ErrorCode makeJoinable(Selection, std::string& condition) const;
  ErrorCode replaceCurrent(Selection, const std::string& condition);

  RDReportDefinition& report_;
  const Joint joint_;
  const bool groupsOnly_ = false;
  std::vector<std::unique_ptr<Copy>> formulas_;  // by Selection
  std::vector<FieldReference> fields_;           // one for each condition
  std::optional<size_t> current_;
  ConditionEntry entry_;
  SelectionRangeSet condition_;  // the entry as it was loaded
  bool editable_ = true;
};

}  // namespace vr
