// The settings of a running total, as the commands keep them:
//
//   summarized field    none, [description]
//   second field        none, [description]
//   operation           2 bytes
//   parameter           2 bytes
//   two conditions      as running totals describe them
#include "report/commands/fields/running_total_commands.h"

#include "framework/objects/archive.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/whole_numbers.h"
#include "report/objects/formatted_fields.h"
#include "report/objects/object_records.h"
#include "text_ids.h"

namespace vr {
namespace {

// What a snapshot becomes when it is read back: actual fields and conditions of the report. The
// defaults stand for no field, a sum and no condition, until readSettings fills them in.
struct RunningTotalSettings {
  FieldReference field{nullptr, CountedAs::Hold}, second{nullptr, CountedAs::Hold};
  VRSummaryType operation = vrSTSum;
  uint16_t parameter = 0;
  Ref<RDRunningTotalCondition> evaluate, reset;

  // Hands out plain pointers taken from the references, so use the result while this object is
  // alive.
  SummaryOperands operands() const { return {field.get(), operation, second.get(), parameter}; }
};

// Writes the parts in exactly the order in which readSettings takes them: field, second field,
// operation, parameter, evaluate, reset. Nothing in the data marks where a part begins, so a
// change here needs the same change there.
ErrorCode keepSettings(const RDReportDefinition& report, const RunningTotalRequest& request,
                       Snapshot& snapshot) {
  return snapshot.write(report, [&](QMArchive& archive) -> ErrorCode {
    if (auto e = writeFieldOrNone(archive, request.operands.field)) return e;
    if (auto e = writeFieldOrNone(archive, request.operands.second)) return e;
    // The operation is narrowed to 16 bits here and cast back on reading, so its values have to
    // fit into them.
    if (auto e = archive.WriteWord(uint16_t(request.operands.operation))) return e;
    if (auto e = archive.WriteWord(request.operands.parameter)) return e;
    if (auto e = request.evaluate.WriteEmbeddedDescription(archive)) return e;
    return request.reset.WriteEmbeddedDescription(archive);
  });
}

// The constructors call this while they initialize their bases and members, where no error code
// can be returned; a failure therefore leaves as an exception, and no command comes into being.
Snapshot keepNewSettings(const RDReportDocument& document, const RunningTotalRequest& request) {
  Snapshot kept;
  QMThrowError(keepSettings(*document.GetReportDefinition(), request, kept));
  return kept;
}

// After a failure the settings may be filled only in part. Both callers then return at once and
// drop them.
ErrorCode readSettings(const RDReportDefinition& report, const Snapshot& snapshot,
                       RunningTotalSettings& settings) {
  RDFieldManager& fields = report.GetFieldManager();
  return snapshot.read(report, [&](QMArchive& archive) -> ErrorCode {
    uint16_t operation = 0;
    if (auto e = readFieldOrNone(archive, fields, nullptr, settings.field)) return e;
    if (auto e = readFieldOrNone(archive, fields, nullptr, settings.second)) return e;
    if (auto e = archive.ReadWord(operation)) return e;
    settings.operation = VRSummaryType(operation);
    if (auto e = archive.ReadWord(settings.parameter)) return e;
    if (auto e = fields.ReadConditionArchive(settings.evaluate, archive)) return e;
    return fields.ReadConditionArchive(settings.reset, archive);
  });
}

// Whether the total would rest on itself if it got these settings. A formula that has not compiled yet tells
// so when it does.
bool restsOn(const RunningTotalRequest& request, const RDFieldDefinition& total) {
  // Collects the fields that the two operands and the two conditions lead to, leaving out those
  // that are null. If the summarized field is a formula that uses the total, the collector
  // contains the total and the answer is true.
  FieldCollector fields;
  for (RDFieldDefinition* field : std::initializer_list<RDFieldDefinition*>{
           request.operands.field, request.operands.second, request.evaluate.GetConditionField(),
           request.evaluate.GetConditionFormula(), request.reset.GetConditionField(),
           request.reset.GetConditionFormula()})
    if (field) field->EnumerateFields(fields, kAllFields);
  return fields.Contains(&total);
}

// Lets the total's condition say what `other` says. Its former formula goes.
void replaceCondition(RDFieldManager& fields, RDRunningTotalCondition& condition,
                      const RDRunningTotalCondition& other) {
  // Takes hold of the former formula before the setters below overwrite it. It can be dropped only
  // at the end, when the condition has stopped pointing to it.
  const FormulaReference old(nullptr, condition.GetConditionFormula(), CountedAs::Nothing);
  condition.SetConditionKind(other.GetConditionKind());
  condition.SetConditionField(other.GetConditionField());
  condition.SetGroupArea(other.GetGroupArea());
  condition.SetConditionFormula(other.GetConditionFormula());
  dropConditionFormula(fields, old);
}

}  // namespace

// ---- New and renamed ones

NewRunningTotalCommand::NewRunningTotalCommand(RDReportDocument& report, std::string name,
                                               const RunningTotalRequest& request)
    : NewFieldCommand(report, textId::newRunningTotal, FieldKind::RunningTotal, std::move(name),
                      ChangeRunningTotalAdded, ChangeRunningTotalDeleted),
      settings_(keepNewSettings(report, request)) {}

// Works from the snapshot alone, since the caller's conditions may be gone by now. The fields are
// looked up again at each call, so no pointer is carried over from the constructor.
ErrorCode NewRunningTotalCommand::make() {
  const RDReportDefinition& report = GetReportDefinition();
  RunningTotalSettings settings;
  if (auto e = readSettings(report, settings_, settings)) return e;
  RDRunningTotalFieldDefinition* total = nullptr;
  return report.GetFieldManager().GetRunningTotalField(settings.operands(), name_, settings.evaluate,
                                                       settings.reset, total);
}

DeleteRunningTotalCommand::DeleteRunningTotalCommand(RDReportDocument& report, std::string name)
    : DeleteFieldCommand(report, textId::deleteRunningTotal, FieldKind::RunningTotal, std::move(name),
                         ChangeRunningTotalDeleted) {}

RenameRunningTotalCommand::RenameRunningTotalCommand(RDReportDocument& report, std::string oldName,
                                                     std::string newName)
    : RenameFieldCommand(report, textId::renameRunningTotal, FieldKind::RunningTotal, std::move(oldName),
                         std::move(newName)) {}

// ---- Edits

EditRunningTotalCommand::EditRunningTotalCommand(RDReportDocument& report, std::string name,
                                                 const RunningTotalRequest& request)
    : ValueCommand(keepNewSettings(report, request), report, textId::editRunningTotal,
                   FieldKind::RunningTotal, std::move(name)) {
  // The question is settled here because the request, with its conditions, is at hand only in the
  // constructor; Check just reports the answer. A name that belongs to no running total also gives
  // false, so Check refuses that with the same error.
  const RDFieldDefinition* total = findNamedField(GetReportDefinition(), kind_, name_);
  isPossible_ = total && !restsOn(request, *total);
}

ErrorCode EditRunningTotalCommand::Check() {
  return isPossible_ ? 0 : QMSetError(error::notSupported);
}

ErrorCode EditRunningTotalCommand::Do() {
  RDFieldDefinition* total = nullptr;
  if (auto e = findField(total)) return e;
  // The base class does the actual change by way of get and set. It runs inside keepDuring so that
  // followers_ has what Undo later restores.
  return followers_.keepDuring(*total, [&] { return ValueCommand::Do(); });
}

ErrorCode EditRunningTotalCommand::Undo() {
  // The total gets its former settings first and the followers come after it. If the first step
  // fails, the followers are not touched.
  if (auto e = ValueCommand::Undo()) return e;
  return followers_.restore(GetReportDefinition());
}

// Describes the total as it is now in the same form as the constructor's snapshot, so set can take
// either one.
ErrorCode EditRunningTotalCommand::get(Snapshot& snapshot) const {
  RDRunningTotalFieldDefinition* total = nullptr;
  if (auto e = findField(total)) return e;
  return keepSettings(GetReportDefinition(),
                      {total->GetOperands(), total->GetEvaluateCondition(), total->GetResetCondition()},
                      snapshot);
}

// Puts a whole snapshot into the total, be it the new settings or the former ones. Everything is
// read before the first setter runs, so a snapshot that cannot be read leaves the total as it was.
ErrorCode EditRunningTotalCommand::set(const Snapshot& snapshot) {
  RDReportDefinition& report = GetReportDefinition();
  RDRunningTotalFieldDefinition* total = nullptr;
  if (auto e = findField(total)) return e;
  RunningTotalSettings settings;
  if (auto e = readSettings(report, snapshot, settings)) return e;

  // Must be asked before the setters run: FitFormatsOf needs the type from before the change, and
  // afterwards the total no longer tells it.
  const FieldType formatBefore = formatTypeOf(*total);
  total->SetSummarizedField(settings.field.get());
  total->SetSummaryOperation(settings.operation, false);  // The type follows when all is set.
  replaceCondition(report.GetFieldManager(), total->GetEvaluateCondition(), *settings.evaluate);
  replaceCondition(report.GetFieldManager(), total->GetResetCondition(), *settings.reset);
  total->SetSecondarySummarizedField(settings.second.get());
  total->SetOperationParameter(settings.parameter);
  // Both conditions must have their new contents before they are attached.
  if (auto e = total->AttachConditions()) return e;
  // The value type is worked out only now, when operation, both fields and parameter are in place;
  // a type taken halfway would mix old and new settings. The formats are fitted after it, as they
  // depend on the new type.
  total->UpdateValueTypeAndNotify();
  FitFormatsOf(*total, formatBefore);
  report.Changed(ChangeRunningTotalEdited);
  return 0;
}

}  // namespace vr
