// What a design host does with the fields of a report. Renaming and deleting are alike for all that have a
// name of their own.
#include <algorithm>

#include "designer/common/browse_field.h"
#include "designer/fields/name_dialog.h"
#include "designer/formula/editor.h"
#include "designer/host/fields/field_design.h"
#include "designer/sorting/running_total_expert.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "report/bands/areas.h"
#include "report/commands/fields/formula_commands.h"
#include "report/commands/fields/parameter_commands.h"
#include "report/commands/fields/running_total_commands.h"
#include "report/commands/fields/sql_expression_commands.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_walk.h"
#include "report/fields/formula_field.h"
#include "report/text/field_element.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

using CommandPtr = std::unique_ptr<QMCommand>;

// Each command class yields a plain function of one and the same signature, so its address fits
// the rename column of kNamedFields. It only builds the command; nothing in the report changes
// until submit takes it.
template <class Command>
CommandPtr renaming(RDReportDocument& report, std::string oldName, std::string newName) {
  return std::make_unique<Command>(report, std::move(oldName), std::move(newName));
}
template <class Command>
CommandPtr deleting(RDReportDocument& report, std::string name) {
  return std::make_unique<Command>(report, std::move(name));
}

// One row ties a kind of field to the commands that rename and delete it. The kinds differ in
// nothing else here, so a further kind with a name of its own needs a row and no new code in
// rename or remove.
struct NamedFields {
  FieldKind kind;
  CommandPtr (*rename)(RDReportDocument&, std::string oldName, std::string newName);
  CommandPtr (*remove)(RDReportDocument&, std::string name);
};
constexpr NamedFields kNamedFields[] = {
    {FieldKind::Formula, renaming<RenameFormulaCommand>, deleting<DeleteFormulaCommand>},
    {FieldKind::Parameter, renaming<RenameParameterCommand>, deleting<DeleteParameterCommand>},
    {FieldKind::RunningTotal, renaming<RenameRunningTotalCommand>, deleting<DeleteRunningTotalCommand>},
    {FieldKind::SQLExpression, renaming<RenameSQLExpressionCommand>, deleting<DeleteSQLExpressionCommand>},
};
// For fields of the four kinds in the table only. The search result is dereferenced at once, so a
// field of another kind, such as a database field, must not come here.
const NamedFields& kindOf(const RDFieldDefinition& field) {
  return *std::ranges::find(kNamedFields, field.GetStorageKind(), &NamedFields::kind);
}

// Null: the user has cancelled.
CommandPtr askForRenaming(CWnd* parent, const RDFieldDefinition& field) {
  RDReportDefinition& report = *field.GetReportDefinition();
  const NamedFields& fields = kindOf(field);
  // A copy, so that the command gets the name the field had when the dialog opened, whatever
  // happens while the user types.
  const std::string before = field.GetName();
  const std::optional<std::string> name =
      askForFieldName(parent, report.GetFieldManager(), fields.kind, before);
  return name ? fields.rename(*report.GetDocument(), before, *name) : nullptr;
}

// Fields are compared by address, so the very same definition must be shown. A text is asked for
// the fields placed in it and not for a field of its own: one with two fields among its words
// shows both.
bool shows(const RDReportObject& object, const RDFieldDefinition& field) {
  if (!object.IsTextObject()) return object.GetFieldDefinition() == &field;
  const std::vector<RDFieldElement*> elements = static_cast<const RDTextObject&>(object).GetFieldElements();
  return std::ranges::find(elements, &field, &RDFieldElement::GetFieldDefinition) != elements.end();
}

// All that goes with the field: objects that show it, and its places in texts. Their own formats go too.
void collectFieldsOfPlaces(const RDFieldDefinition& field, FieldCollector& fields) {
  // A whole object counts if it shows the field, but of a text only the places of this field do.
  // What other fields in the same text use is left out, because those places are not what the
  // collector is for.
  for (const RDSection* section : field.GetReportDefinition()->GetSections())
    for (const auto& object : section->GetObjects())
      if (!object->IsTextObject()) {
        if (shows(*object, field)) object->GetUsedFields(fields, kAllFields);
      } else {
        for (const RDFieldElement* place : static_cast<const RDTextObject&>(*object).GetFieldElements())
          if (place->GetFieldDefinition() == &field) place->GetUsedFields(fields, kAllFields);
      }
}

// What only shows a field lets go of it. Groups, orders, selections, charts, the formats of what stays and
// the fields that rest on it do not.
bool isNeeded(const RDFieldDefinition& field) {
  const RDReportDefinition& report = *field.GetReportDefinition();
  // Two sets: needed takes what is used by everything that would stay, ofPlaces what is used by
  // the places that would go. The second must be full before goesToo is first asked.
  FieldCollector needed, ofPlaces;
  collectFieldsOfPlaces(field, ofPlaces);
  // A format formula found at a place of the field vanishes with that place, so it is no reason to
  // keep the field. If the field's own object is coloured by a formula that reads the field, that
  // formula is passed over. An ordinary formula in the same set still counts.
  const auto goesToo = [&](const RDFieldDefinition& other) {
    return other.IsFormulaField() && ofPlaces.Contains(&other) &&
           static_cast<const RDFormulaFieldDefinition&>(other).GetFormulaKind() == FLFormulaKind::Format;
  };
  // The sections are left out here, as their objects are gone through one by one in the last loop,
  // where those that show the field can be skipped.
  for (int32_t i = 0; i < report.GetNumberOfGroups(); ++i)
    report.GetGroupAreaPair(i)->VisitUsedFields(needed, kAllFields, /*withSections=*/false);
  for (const auto* sorts : {&report.GetRecordSortFields(), &report.GetGroupSortFields()})
    for (const auto& sort : *sorts)
      if (sort->GetField()) sort->GetField()->EnumerateFields(needed, kAllFields);
  for (RDFormulaFieldDefinition* selection :
       {report.GetRecordSelectionFormula(), report.GetGroupSelectionFormula()})
    if (selection) selection->EnumerateFields(needed, kAllFields);
  // Only fields in use hold others. A formula that reads the field makes it needed while something
  // uses that formula; with no use of its own it does not. The field itself is passed over, or it
  // could seem to need itself.
  for (FieldKind kind : {FieldKind::Formula, FieldKind::Summary, FieldKind::RunningTotal})
    for (RDFieldDefinition* other : report.GetFieldManager().GetFields(kind))
      if (other != &field && other->IsUsed() && !goesToo(*other)) other->EnumerateFields(needed, kAllFields);
  // An object that shows the field is skipped as a whole, and so is a text that has other fields
  // beside it.
  for (const RDSection* section : report.GetSections())
    for (const auto& object : section->GetObjects())
      if (!shows(*object, field)) object->GetUsedFields(needed, kAllFields);
  return needed.Contains(&field);
}

}  // namespace

template <class Field>
Status NamedFieldDesign<Field>::rename(HostWindow parent) {
  // After a cancel, submit is handed a null command.
  return this->submit(askForRenaming(parent, this->object()));
}

// A field that is used leaves the report first, if the user agrees. That cannot be undone, so it is not begun
// where the field would stay all the same.
template <class Field>
Status NamedFieldDesign<Field>::remove() {
  RDFieldDefinition& field = this->object();
  // Counted, it would seem to be used, and its deletion could not be undone.
  const FieldReference watched(nullptr, &field, CountedAs::Nothing);
  RDReportDocument& report = *field.GetReportDefinition()->GetDocument();
  // Copied for the messages, because the last of them may be shown after a command has changed the
  // report.
  const std::string fullName = field.GetFormulaName();
  const auto tell = [&](uint32_t text, uint32_t style) {
    return applicationMessageBox(QMFormatMessage(text, fullName).value_or(""), style);
  };
  // The user has been told, so the host gets an empty status and no failure.
  const auto refuse = [&] {
    tell(textId::fieldNotDeleted, MB_OK | MB_ICONEXCLAMATION);
    return Status{};
  };
  if (isNeeded(field)) return refuse();
  // With a use count of 0 there is no question and a single command. With two objects showing the
  // field, the user is asked, the first command takes the uses away, and the count is read anew
  // before the field is deleted.
  if (field.GetUseCount()) {
    // No is the default button, so pressing Enter by habit deletes nothing.
    if (tell(textId::askDeleteUsedField, MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) != IDYES) return {};
    if (!watched) return E_POINTER;  // It has gone meanwhile.
    // A status that tests true is a failure, and the second command is then not tried. On success
    // the field may have gone along with its last use; watched shows that, and field must not be
    // touched before it has been asked.
    if (Status failure = this->submit(std::make_unique<FieldDefinitionCommand>(report, field)))
      return failure;
    if (!watched) return {};
  }
  // Uses that outlast the first command still prevent the deletion.
  return field.GetUseCount() ? refuse() : this->submit(kindOf(field).remove(report, field.GetName()));
}

std::string FieldDesign::getFieldFullName() const {
  return object().GetFormulaName();
}

Status DatabaseFieldDesign::browseData(HostWindow parent) {
  // Counted as a use, unlike the reference in remove, to hold the field while the user browses its
  // data.
  const FieldReference held(nullptr, &object(), CountedAs::Hold);
  BrowseFieldData(parent, object());
  return {};
}

// ---- Formulas. The editor makes the command, and may go on to other formulas.

Status FormulaDesign::editFormula(Ready, HostWindow parent) {
  EditNamedFormula(parent, object());
  return {};
}
Status FormulaDesign::renameFormula(Ready, HostWindow parent) {
  return rename(parent);
}
Status FormulaDesign::deleteFormula(Ready) {
  return remove();
}

Status SQLExpressionDesign::editSQLExpressionField(Ready, HostWindow parent) {
  EditSQLExpression(parent, object());
  return {};
}
Status SQLExpressionDesign::renameSQLExpressionField(Ready, HostWindow parent) {
  return rename(parent);
}
Status SQLExpressionDesign::deleteSQLExpressionField(Ready) {
  return remove();
}

// ---- Running totals and parameters

Status RunningTotalDesign::editRunningTotalField(Ready, HostWindow parent) {
  RunningTotalExpert expert(parent, object());
  if (expert.DoModal() != IDOK) return {};
  // OK submits the request without comparing it with the present running total.
  return submit<EditRunningTotalCommand>(object().GetName(), expert.GetRequest());
}
Status RunningTotalDesign::renameRunningTotalField(Ready, HostWindow parent) {
  return rename(parent);
}
Status RunningTotalDesign::deleteRunningTotalField(Ready) {
  return remove();
}

Status ParameterDesign::editParameterField(Ready, HostWindow parent) {
  CommandPtr command;
  // The command comes back through the last argument. An error is returned before submit sees it;
  // otherwise whatever the dialog left there is passed on, null included.
  if (auto e = RunEditParameterField(parent, *document(), object(), command)) return e;
  return submit(std::move(command));
}
Status ParameterDesign::renameParameterField(Ready, HostWindow parent) {
  return rename(parent);
}
Status ParameterDesign::deleteParameterField(Ready) {
  return remove();
}

}  // namespace vr
