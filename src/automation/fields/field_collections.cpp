/*
 * Lists, adds and deletes a report's fields by kind for the collection objects. Positions refer to
 * a filtered view of the field manager's fields, built anew for each request. Named fields are
 * checked first, then made or removed, and only then announced through the report definition,
 * because listeners may react by changing fields. Summaries take their own path: adding may return
 * one that exists already, and deleting takes the summary out of the report while watching whether
 * it still lives.
 */
#include "automation/fields/field_collections.h"

#include "formula/compile/compile_service.h"
#include "framework/base/variant.h"
#include "report/bands/areas.h"
#include "report/commands/fields/kept_field.h"
#include "report/definition/change.h"
#include "report/definition/formula_interface.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_kinds.h"

namespace vr {
namespace {

// The casts are tried in turn, and a field that is no formula, group name or summary passes at the
// end. A summary must also be in the report, so one that has left it no longer takes up a
// position.
bool isListed(const RDFieldDefinition& field) {
  if (auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(&field))
    return formula->GetFormulaKind() == FLFormulaKind::Named;
  if (auto* name = dynamic_cast<const RDGroupNameFieldDefinition*>(&field))
    return name->GetGroupKind() == GroupOwner::Report;
  auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field);
  return !summary || (!summary->GetCrossTab() && summary->IsInReport());
}

RDFieldManager& fieldsOf(const RDReportDocument& report) {
  return report.GetReportDefinition()->GetFieldManager();
}

// Listeners may delete fields during this call, so a caller must be done with its field pointers
// or hold a reference that notices the loss.
void tellChange(const ServedBody& list, ChangeCode code) {
  list.RecordChange();
  list.document()->GetReportDefinition()->Changed(code);
}

// Whatever is neither a formula nor a running total counts as an SQL expression here; a further
// deletable kind needs its own branch.
ChangeCode deletionOf(FieldKind kind) {
  if (kind == FieldKind::Formula) return ChangeFormulaDeleted;
  return kind == FieldKind::RunningTotal ? ChangeRunningTotalDeleted : ChangeSQLExpressionDeleted;
}

Status checkNewName(const RDReportDocument& report, FieldKind kind, const std::string& name) {
  if (name.empty()) return E_INVALIDARG;
  const bool isTaken = findNamedField(*report.GetReportDefinition(), kind, name);
  return isTaken || !canStandInBraces(name) ? QMSetError(error::invalidName) : Status();
}

}  // namespace

std::vector<RDFieldDefinition*> listedFields(const RDReportDocument& report, FieldKind kind) {
  std::vector<RDFieldDefinition*> listed;
  // Positions count what passes the filter: if the second of three formulas is not a named one,
  // position 2 is the third. The pointers are not owned and hold only until the fields change.
  std::ranges::copy_if(fieldsOf(report).GetFields(kind), std::back_inserter(listed),
                       [](const RDFieldDefinition* field) { return isListed(*field); });
  return listed;
}

// ---- Fields with names

Result<RDFieldDefinition*> fieldOfName(const RDReportDocument& report, FieldKind kind,
                                       std::string_view name) {
  for (RDFieldDefinition* field : listedFields(report, kind))
    if (sameFieldName(field->GetName(), name)) return field;
  return QMSetError(error::invalidName);
}

Status deleteField(const ServedBody& list, FieldKind kind, const VARIANT& index) {
  const RDReportDocument& report = *list.document();
  RDFieldDefinition* field = nullptr;
  // An index that is neither integer nor string leaves the field null and so gets the same answer
  // as an unknown name.
  if (IsVariantInteger(index))
    field = itemOf(listedFields(report, kind), VariantToLong(index)).value;
  else if (IsVariantString(index))
    field = findNamedField(*report.GetReportDefinition(), kind, VariantToString(index));
  if (!field) return QMSetError(error::invalidName);
  if (field->IsUsed()) return QMSetError(error::fieldInUse);
  removeNamedField(*field);
  // The code is derived from the kind, since the field must not be touched after its removal.
  tellChange(list, deletionOf(kind));
  return {};
}

// Tells of a new field. A host that hears of it may delete it.
static Result<RDFieldDefinition*> tellNewField(const ServedBody& list, RDFieldDefinition& field,
                                               ChangeCode code) {
  // Must exist before the announcement, to notice if the field goes away during it. It counts as
  // no use, so it does not itself make the field look used.
  const FieldReference added(nullptr, &field, CountedAs::Nothing);
  tellChange(list, code);
  if (!added) return E_POINTER;
  return added.get();
}

Result<RDFieldDefinition*> CMFormulaFieldDefinitions::Add(Ready, const std::string& name,
                                                          const std::string& text) {
  // Both checks come before the field is made, so a refused call leaves nothing behind.
  if (text.empty()) return E_INVALIDARG;
  if (auto s = checkNewName(*document(), FieldKind::Formula, name)) return s;
  RDFormulaFieldDefinition* formula = nullptr;
  if (auto e = fieldsOf(*document()).AddFormulaField(name, {}, formula)) return e;
  formula->SetFormulaTextAndSyntax(text, document()->formulaSyntax);
  // The result is dropped on purpose: a text that does not compile still gives a field, which is
  // announced like others.
  static_cast<void>(formula->Compile());
  return tellNewField(*this, *formula, ChangeFormulaAdded);
}

Result<RDFieldDefinition*> CMSQLExpressionFieldDefinitions::Add(Ready, const std::string& name,
                                                                const std::string& text) {
  if (text.empty()) return E_INVALIDARG;
  if (auto s = checkNewName(*document(), FieldKind::SQLExpression, name)) return s;
  RDSQLExpressionFieldDefinition* expression = nullptr;
  if (auto e = fieldsOf(*document()).GetSQLExpressionField(name, expression)) return e;
  expression->SetExpressionText(text);
  // As with formulas, a failed check does not undo the addition.
  static_cast<void>(expression->Check());
  return tellNewField(*this, *expression, ChangeSQLExpressionAdded);
}

Result<RDFieldDefinition*> CMRunningTotalFieldDefinitions::Add(Ready, const std::string& name) {
  if (auto s = checkNewName(*document(), FieldKind::RunningTotal, name)) return s;
  RDRunningTotalFieldDefinition* total = nullptr;
  if (auto e = fieldsOf(*document()).GetRunningTotalField({}, name, {}, {}, total)) return e;
  return tellNewField(*this, *total, ChangeRunningTotalAdded);
}

// ---- Summaries

Result<RDFieldDefinition*> CMSummaryFieldDefinitions::Add(Ready, int32_t groupLevel,
                                                          const FieldArgument& field, VRSummaryType operation,
                                                          const VARIANT& second) {
  // Has to come first, because the operation is used to look up its kind below.
  if (!isSummaryOperation(operation)) return QMSetError(error::invalidSummaryType);
  RDReportDefinition& report = *document()->GetReportDefinition();
  RDFieldManager& fields = report.GetFieldManager();
  const int32_t groups = report.GetNumberOfGroups();
  const SummaryKind& kind = summaryKindOf(operation);
  const bool isPercentage = operation == vrSTDPercentage;
  const bool needsNumber = isPercentage || kind.argument == SummaryArgument::Parameter;
  // With two groups, levels 0 to 2 pass and 3 is refused. The second argument must be an integer
  // where it stands for a level or a parameter, since it is converted without another check.
  if (groupLevel < 0 || groupLevel > groups || (needsNumber && !IsVariantInteger(second)))
    return E_INVALIDARG;
  std::optional<FieldArgument> secondField;
  if (kind.hasSecondField()) secondField.emplace(*this, second);
  if (!canSummarize(operation, *field) || (secondField && !(*secondField)->IsNumeric()))
    return QMSetError(error::invalidSummaryType);
  if (!isPercentage && (isKnownToPagesOnly(*field) || (secondField && isKnownToPagesOnly(**secondField))))
    return QMSetError(error::fieldNotSummarizable);

  // Counted before anything is made, so that growth of the list shows below whether the manager
  // added a summary or found an equal one.
  const size_t before = fields.GetFields(FieldKind::Summary).size();
  RDAreaPair* const pair = report.GetAreaPairForLevel(uint16_t(groupLevel));
  SummaryOperands operands{field.get(), operation, secondField ? secondField->get() : nullptr};
  if (isPercentage) {
    const int32_t levelOfWhole = VariantToLong(second);
    // The whole must lie further out than the part: for group level 2, levels 0 and 1 pass. At
    // level 0 nothing passes, so a percentage needs a group.
    if (levelOfWhole < 0 || levelOfWhole >= groupLevel) return E_INVALIDARG;
    // canSummarize has refused all others.
    const auto& part = static_cast<const RDSummaryFieldDefinition&>(*field);
    RDSummaryFieldDefinition *numerator = nullptr, *whole = nullptr;
    if (auto e = fields.GetSummaryForGroup(part, pair, numerator)) return e;
    if (auto e = fields.GetSummaryForGroup(part, report.GetAreaPairForLevel(uint16_t(levelOfWhole)), whole))
      return e;
    // The percentage is taken of two summaries, so the field passed in gives way to its
    // counterpart at the chosen level, and the second operand is the one at the level of the
    // whole.
    operands.field = numerator;
    operands.second = whole;
  } else if (needsNumber) {
    const int32_t parameter = VariantToLong(second);
    // Refuses what 16 bits cannot hold: 65536 would become 0 and -1 would become 65535, and both
    // differ from the original.
    if (parameter != uint16_t(parameter)) return E_INVALIDARG;
    operands.parameter = uint16_t(parameter);
  }

  RDSummaryFieldDefinition* summary = nullptr;
  if (auto e = fields.GetGroupSummaryField(pair, operands, summary)) return e;
  // A summary that existed but had left the report also counts as new, because it comes back into
  // the list. One already there is returned without marking the report as modified.
  const bool isNew = fields.GetFields(FieldKind::Summary).size() != before || !summary->IsInReport();
  summary->StayUnused();
  if (isNew) {
    RecordChange();
    report.MarkModified();
  }
  return summary;
}

Status CMSummaryFieldDefinitions::Delete(Ready, const VARIANT& index) {
  // Taken before the text is looked up: a summary that the look-up itself makes is missing from
  // this list, and is refused below as an invalid name.
  const std::vector<RDFieldDefinition*> summaries = listedFields(*document(), FieldKind::Summary);
  RDSummaryFieldDefinition* found = nullptr;
  FLFieldRef named;  // The look-up makes what the text describes, and counts a use.
  if (IsVariantInteger(index)) {
    found = static_cast<RDSummaryFieldDefinition*>(itemOf(summaries, VariantToLong(index)).value);
  } else if (IsVariantString(index)) {
    FLFormulaHolder formulas(*document()->GetFormulaInterface());
    // A false result means success here. A text that resolves to a field of another type gives
    // null from the cast.
    if (!formulas.ResolveFieldExpression(VariantToString(index), named))
      found = dynamic_cast<RDSummaryFieldDefinition*>(static_cast<RDFieldDefinition*>(named.get()));
  }
  if (!found || std::ranges::find(summaries, found) == summaries.end()) return QMSetError(error::invalidName);
  // One use is the look-up's own if the summary was given as text. A count of 1 therefore passes
  // by text but means "in use" by position.
  if (found->GetUsesOfReport() > (named ? 1u : 0u)) return QMSetError(error::fieldInUse);

  // Set up before the look-up's reference is released, as the pointer alone could not tell whether
  // the summary survived that.
  const FieldReferenceTo summary(nullptr, found, CountedAs::Nothing);
  named = {};  // Losing its last use may have ended it.
  if (summary) summary->LeaveReport();
  // Recorded in both cases, whether the summary ended with its last use or had to be taken out.
  RecordChange();
  document()->GetReportDefinition()->MarkModified();
  return {};
}

}  // namespace vr
