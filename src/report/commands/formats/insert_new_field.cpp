/*
 * Makes a new field and places an object for it as two steps of one command, so that undo and redo
 * treat them as a unit. The base class holds the making command and the insertion request until Do
 * runs; the derived classes choose the making command and the kind and name under which the new
 * field is then found. The running total variant also tells the report after each successful call.
 */
#include "report/commands/formats/insert_new_field.h"

#include "framework/app/message.h"
#include "report/commands/fields/formula_commands.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

// Any value will do: it gives a new formula its type until the user has written something better.
std::string emptyValue(FieldType type) {
  switch (type) {
    case FieldType::Number: return "0.0";
    case FieldType::Currency: return "$0.0";
    case FieldType::Boolean: return "True";
    case FieldType::Date: return resourceText(textId::dateLiteral);
    case FieldType::Time: return resourceText(textId::timeLiteral);
    case FieldType::String: return resourceText(textId::stringLiteral);
    case FieldType::DateTime: return resourceText(textId::dateTimeLiteral);
    default: return {};
  }
}

}  // namespace

// For a Number the result is the resource text followed by 0.0; a type that falls to the default
// above gets the resource text alone.
std::string textOfNewFormula(FieldType type) {
  return resourceText(textId::newFormulaText) + emptyValue(type);
}

InsertNewFieldCommand::InsertNewFieldCommand(RDReportDocument& report, int32_t nameId,
                                             std::unique_ptr<QMCommand> makes, FieldKind kind,
                                             std::string name, const FieldInsertion& insertion)
    : ReportCommand(report, nameId),
      makes_(std::move(makes)),
      kind_(kind),
      name_(std::move(name)),
      section_(GetSectionIndex(&insertion.section)),
      rect_(insertion.rect),
      font_(insertion.font),
      withHeading_(insertion.withHeading),
      onFirstGuideline_(insertion.onFirstGuideline),
      sought_(insertion.sought),
      steps_(document) {}

ErrorCode InsertNewFieldCommand::Do() {
  const RDSection* section = GetSectionAt(section_);
  // Checked before makes_ is given away, so a section that no longer exists fails with no field
  // made.
  if (!section) return QMSetError(error::notSupported);
  // This empties makes_, so Do can run only once; Redo goes through steps_ instead.
  if (auto e = steps_.run(std::move(makes_))) return e;
  // The making command hands back no pointer, so its name and kind must match the ones kept here.
  const RDFieldDefinition* field = findNamedField(GetReportDefinition(), kind_, name_);
  // The first step has already run here, so the failure goes through abandon.
  if (!field) return steps_.abandon(QMSetError(error::notSupported));
  // Created only now because it needs the definition that the first step made.
  return steps_.run(std::make_unique<InsertFieldCommand>(
      GetDocument(), *field,
      FieldInsertion{*section, rect_, font_, withHeading_, onFirstGuideline_, sought_}));
}

// The name is copied into both arguments: their order of evaluation is not fixed, so moving it
// into one could leave the other empty.
InsertRunningTotalFieldCommand::InsertRunningTotalFieldCommand(RDReportDocument& report, std::string name,
                                                               const RunningTotalRequest& total,
                                                               const FieldInsertion& insertion)
    : InsertNewFieldCommand(report, textId::insertField,
                            std::make_unique<NewRunningTotalCommand>(report, name, total),
                            FieldKind::RunningTotal, name, insertion) {}

// Zero means success. A failed call passes its error on without a notification.
ErrorCode InsertRunningTotalFieldCommand::tell(ErrorCode result) {
  if (!result) GetReportDefinition().Changed(ChangeRunningTotalInserted);
  return result;
}

InsertFieldByNameCommand::InsertFieldByNameCommand(RDReportDocument& report, int32_t nameId,
                                                   const std::string& formula, FieldType type,
                                                   const FieldInsertion& insertion)
    : InsertNewFieldCommand(
          report, nameId,
          std::make_unique<NewFormulaCommand>(report, formula, FormulaText{textOfNewFormula(type)}),
          FieldKind::Formula, formula, insertion) {}

}  // namespace vr
