// What a formula editor writes: the formulas of a report, or its SQL expressions. The editor's frame has the
// flows; a subject knows how each step is done.
#pragma once
#include <memory>
#include <optional>

#include "report/commands/fields/formula_commands.h"
#include "report/fields/field_reference.h"

namespace vr {

class ValueBytes;
class VFieldListItem;
class VFieldTreeFiller;
class VFormulaTreeSource;
struct FormulaEditorOptions;

struct FormulaEditorTexts {
  uint32_t askSave, askCreate, askKeepFaulty;  // questions; the last is whether to save a text with errors
  uint32_t barState;                           // names the section of the profile that keeps the bars
};

// Part of a text, in bytes.
struct FormulaTextRange {
  uint32_t start, end;
};

class FormulaEditorSubject {
 public:
  // `options` keep the window and what was sought.
  FormulaEditorSubject(RDFieldDefinition&, bool isDraft, const FormulaEditorTexts&,
                       FormulaEditorOptions& options);
  virtual ~FormulaEditorSubject() = default;
  FormulaEditorSubject(const FormulaEditorSubject&) = delete;

  const FormulaEditorTexts& texts;
  FormulaEditorOptions& options;

  // ---- The field that is edited. It may go meanwhile: then it has no name and no text, and is not saved.
  RDFieldDefinition* GetField() const { return field_.get(); }
  RDFieldManager& GetFieldManager() const { return fields_; }
  FieldKind GetKind() const { return kind_; }
  std::string GetName() const;
  virtual std::string GetTitle() const = 0;
  virtual FormulaText GetText() const = 0;

  // Answers what is wrong with the text, and leaves the report as it is.
  virtual ErrorCode Check(const FormulaText&) = 0;
  virtual ErrorCode Save(const FormulaText&);  // by a command; after a failure all is as before
  // The part of the text that an error is about; nothing if it is about another field.
  virtual std::optional<FormulaTextRange> FindError(const QMErrorInfoPtr&) const = 0;
  virtual std::string FindOtherName(const QMErrorInfoPtr&) const { return {}; }  // the field that it is about
  virtual void ShowError(const QMErrorInfoPtr&, CWnd* parent) const;

  // ---- Others. A draft is a new field, which stays only if it is saved before another one is edited.
  std::vector<std::string> GetNames() const;
  std::optional<std::string> FindName(std::string_view) const;  // whatever the case of its letters
  void Select(std::string_view name);
  ErrorCode CreateDraft(const std::string& name);  // fails for a name that it could not keep
  void DropDraft();
  bool IsDraft() const { return isDraft_; }
  virtual bool NeedsTextToBeSaved() const { return false; }  // Else a draft can be saved as it is.

  // ---- The language
  virtual std::string GetKeywords(FLSyntax) const = 0;
  virtual std::string WriteLiteral(FieldType, const ValueBytes&, FLSyntax) const = 0;
  virtual std::string WriteName(VFieldListItem&) const = 0;  // Empty: it cannot be inserted.

  // ---- The trees
  virtual VFieldTreeFiller& GetFieldSource() = 0;
  virtual VFormulaTreeSource& GetFunctionSource() = 0;
  virtual VFormulaTreeSource& GetOperatorSource() = 0;
  virtual void SetSyntax(FLSyntax) {}  // The trees are filled anew afterwards.

 protected:
  RDReportDefinition& report() const;
  RDReportDocument& document() const;
  bool isNamed(const RDFieldDefinition&) const;  // so that Select finds it

 private:
  virtual ErrorCode create(const std::string& name, RDFieldDefinition*&) = 0;
  virtual std::unique_ptr<QMCommand> makeNewCommand(const std::string& name, const FormulaText&) const = 0;
  virtual std::unique_ptr<QMCommand> makeEditCommand(const FormulaText&) const = 0;

  RDFieldManager& fields_;
  const FieldKind kind_;
  FieldReference field_{nullptr, CountedAs::Nothing};
  bool isDraft_;
};

}  // namespace vr
