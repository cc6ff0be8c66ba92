// What the commands on formulas, parameters, running totals and SQL expressions have in common. All find
// their field by its name each time that they run.
#pragma once
#include "report/commands/command_steps.h"
#include "report/commands/fields/field_followers.h"
#include "report/commands/fields/formula_texts.h"
#include "report/commands/fields/kept_field.h"
#include "report/definition/change.h"

namespace vr {

class NamedFieldCommand : public ReportCommand {
 public:
  NamedFieldCommand(RDReportDocument& report, int32_t nameId, FieldKind kind, std::string name)
      : ReportCommand(report, nameId), kind_(kind), name_(std::move(name)) {}

 protected:
  // Answers error::notSupported if there is no such field.
  template <class T = RDFieldDefinition>
  ErrorCode findField(T*& field) const {
    field = dynamic_cast<T*>(findNamedField(GetReportDefinition(), kind_, name_));
    return field ? 0 : QMSetError(error::notSupported);
  }

  FieldKind kind_;
  std::string name_;
};

class NewFieldCommand : public NamedFieldCommand {
 public:
  // The document hears `added` after the field has come, also when it comes again by Redo, and `deleted`
  // after an undo. Most commands give the same code for both; ChangeFormulaDeleted, for one, would also end a
  // read that is under way.
  NewFieldCommand(RDReportDocument&, int32_t nameId, FieldKind, std::string name, ChangeCode added,
                  ChangeCode deleted);

  ErrorCode Check() override;  // Refuses a name that is taken.
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override;

 private:
  virtual ErrorCode make() = 0;  // Makes the field. After a failure there is none.

  ChangeCode added_, deleted_;
  KeptField kept_;
  FieldFollowers followers_;
};

// A field that the report still uses goes too, but then that cannot be undone: its users have let it go.
class DeleteFieldCommand : public NamedFieldCommand {
 public:
  // The document hears the code after the field has gone, and also after an undo.
  DeleteFieldCommand(RDReportDocument&, int32_t nameId, FieldKind, std::string name, ChangeCode);

  bool CanUndo() const override { return canUndo_; }  // Known once it is done.
  bool BlocksUndo() const override { return false; }  // Who deletes a used field has asked already.
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  ErrorCode removeLinks(const RDFieldDefinition&);

  ChangeCode change_;
  bool canUndo_ = true;
  // Links of a subreport go with the parameter that they feed, or with the field that they compare.
  CommandSteps links_;
  KeptField kept_;
  FaultyFormulas naming_;  // the formulas that name it
};

class RenameFieldCommand : public NamedFieldCommand {
 public:
  RenameFieldCommand(RDReportDocument&, int32_t nameId, FieldKind, std::string oldName, std::string newName);

  ErrorCode Check() override;  // Refuses a name that another field has.
  bool CanUndo() const override { return true; }
  ErrorCode Do() override;
  ErrorCode Undo() override;

 private:
  ErrorCode rename(std::string);

  std::string oldName_, newName_;
  FormulaTexts texts_;
  FieldFollowers followers_;
};

// Empties the history, and tells the field's users to let go of it. Hosts submit it before they delete a
// field that is used.
class FieldDefinitionCommand : public ReportCommand {
 public:
  FieldDefinitionCommand(RDReportDocument&, RDFieldDefinition&);
  bool BlocksUndo() const override { return false; }
  ErrorCode Do() override;

 private:
  FieldReference field_;
};

}  // namespace vr
