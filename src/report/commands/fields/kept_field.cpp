/*
 * Turns a named field into something that outlives it, and makes it again from that. Formulas,
 * parameters and SQL expressions are saved as a stream of bytes in memory, with snapshots of the
 * fields they name, while a running total is kept as a snapshot alone. Taking a field out stores
 * everything first and deletes last. Putting it back makes an empty field, reads the record into
 * it and then moves it to its old place in the list.
 */
#include "report/commands/fields/kept_field.h"

#include <algorithm>

#include "formula/field_names.h"
#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"
#include "framework/objects/record_stream.h"
#include "platform/base/text.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"

namespace vr {
namespace {

constexpr uint16_t kKeptVersion = 0x700;  // The record's version. It never leaves memory.

// Formulas of formats, groups and the like stand in the same list as named ones.
bool hasName(const RDFieldDefinition* field) {
  // A field that is no formula counts as named.
  auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(field);
  return !formula || !isAnonymousFormulaKind(formula->GetFormulaKind());
}

// Makes just a shell: an empty text, or String as a parameter's type. The caller reads the kept
// record into it afterwards. Running totals must not come here, since whatever is neither formula
// nor SQL expression becomes a parameter.
ErrorCode makeNamedField(RDFieldManager& fields, FieldKind kind, const std::string& name,
                         RDFieldDefinition*& field) {
  if (kind == FieldKind::Formula) {
    RDFormulaFieldDefinition* formula = nullptr;
    const ErrorCode e = fields.AddFormulaField(name, {}, formula);
    field = formula;
    return e;
  }
  if (kind == FieldKind::SQLExpression) {
    RDSQLExpressionFieldDefinition* expression = nullptr;
    const ErrorCode e = fields.GetSQLExpressionField(name, expression);
    field = expression;
    return e;
  }
  RDPromptingVarFieldDefinition* parameter = nullptr;
  const ErrorCode e = fields.AddParameterField(name, FieldType::String, {}, parameter);
  field = parameter;
  return e;
}

// `place` counts only the fields that have names.
void putInPlace(RDFieldManager& fields, RDFieldDefinition& field, size_t place) {
  // Works on a copy of the list, from which the field is taken first, so that it does not count
  // itself.
  std::vector<RDFieldDefinition*> order = fields.GetFields(field.GetStorageKind());
  std::erase(order, &field);
  // `place` goes down only at fields with names. With place 1 and the list A, unnamed, B, it drops
  // to 0 at A, skips the unnamed one and stops at B, so the field lands before B. If fewer named
  // fields are left, it goes to the end.
  const auto next = std::ranges::find_if(order, [&](auto* other) { return hasName(other) && place-- == 0; });
  order.insert(next, &field);
  fields.SetFieldOrder(field.GetStorageKind(), std::move(order));
}

}  // namespace

RDFieldDefinition* findNamedField(const RDReportDefinition& report, FieldKind kind, std::string_view name) {
  const RDFieldManager& fields = report.GetFieldManager();
  RDFieldDefinition* field = nullptr;
  if (kind == FieldKind::Formula) field = fields.FindFormulaFieldByName(name);
  if (kind == FieldKind::Parameter) field = fields.FindParameterFieldByName(name);
  if (kind == FieldKind::RunningTotal) field = fields.FindRunningTotalFieldByName(name);
  if (kind == FieldKind::SQLExpression) field = fields.FindSQLExpressionFieldByName(name);
  // The search by name may also hit the label of an anonymous formula, which does not count. Other
  // kinds than these four answer null.
  return field && hasName(field) ? field : nullptr;
}

bool canStandInBraces(std::string_view name) {
  // A name of exactly the greatest length still passes.
  return characterCount(name) <= kLongestFieldName && std::ranges::none_of(name, endsFieldReference);
}

std::string nameForBraces(std::string name) {
  // The length stays as it is, so a name that is too long still fails canStandInBraces.
  std::ranges::replace_if(name, endsFieldReference, '_');
  return name;
}

void dropConditionFormula(RDFieldManager& fields, const FormulaReference& formula) {
  // An empty reference is let through, so callers need not check whether the condition had a
  // formula or whether it still exists. Formulas with names stay, even unused ones.
  if (formula && !formula->IsUsedOrHeld() && !hasName(formula.get())) fields.RemoveField(*formula);
}

void removeNamedField(RDFieldDefinition& field) {
  RDFieldManager& fields = *field.GetFieldManager();
  // The condition formulas are noted before the total goes, since afterwards it can no longer be
  // asked for them. They count as no use, or dropConditionFormula would find the formulas in use.
  FormulaReference conditions[] = {FormulaReference(nullptr, CountedAs::Nothing),
                                   FormulaReference(nullptr, CountedAs::Nothing)};
  if (auto* total = dynamic_cast<const RDRunningTotalFieldDefinition*>(&field)) {
    conditions[0].Set(total->GetEvaluateCondition().GetConditionFormula());
    conditions[1].Set(total->GetResetCondition().GetConditionFormula());
  }
  const FieldReference self(nullptr, &field, CountedAs::Nothing);
  field.NotifyDependents(HintDeleted);  // while the field is still whole
  if (self) fields.RemoveField(field);  // It may have gone with its last user.
  // Only now has the total let go of its formulas. For other fields both references are empty, and
  // nothing happens.
  for (const FormulaReference& formula : conditions) dropConditionFormula(fields, formula);
}

// ---- Records

ErrorCode FieldRecord::write(RDFieldDefinition& field) {
  const RDReportDefinition& report = *field.GetReportDefinition();
  // Everything is gathered in a local record and moved over at the end, so a failure leaves this
  // one as it was.
  FieldRecord record;
  QMMemFile file;
  QMTSLVStream stream(&file, kKeptVersion);
  stream.document = report.GetDocument();
  stream.PrefixStrings = true;  // Each record notes that its texts have counts, so readers need not be told.
  if (auto e = field.SaveTSLV(stream)) return e;
  if (auto e = stream.BeginRecord(QMTSLVStream::kEndOfContents, kKeptVersion, 0)) return e;
  if (auto e = stream.EndRecord()) return e;
  // The stream must hand over all its bytes before they are taken from the file.
  if (auto e = stream.Flush()) return e;
  record.bytes_ = file.Detach();

  std::vector<RDFieldDefinition*> named;
  if (auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(&field)) {
    named = formula->GetReferencedFields();
    record.isCompiled_ = formula->IsCompiled();
  }
  if (auto* expression = dynamic_cast<const RDSQLExpressionFieldDefinition*>(&field))
    named = expression->GetReferencedFields();
  // The snapshots keep the order in which the field names the others, and `read` makes its
  // references in that same order.
  for (const RDFieldDefinition* other : named)
    if (auto e = SnapshotField(report, *other, record.named_.emplace_back())) return e;
  if (auto* parameter = dynamic_cast<RDPromptingVarFieldDefinition*>(&field))
    record.linkedFieldName_ = parameter->settings().linkedFieldName;
  *this = std::move(record);
  return 0;
}

// The record refers to other fields by their places in the lists, which may have changed since. So these
// references are replaced by new ones, to the fields that the snapshots find.
ErrorCode FieldRecord::read(RDFieldDefinition& field) const {
  const RDReportDefinition& report = *field.GetReportDefinition();
  QMMemFile file(bytes_);
  QMTSLVStream stream(&file, kKeptVersion);
  stream.document = report.GetDocument();
  // ReadTSLV puts the stored references here instead of resolving them, so they can be exchanged
  // before any is followed.
  DeferredFieldReferences references;
  if (auto e = field.ReadTSLV(stream, &references)) return e;
  if (auto* parameter = dynamic_cast<RDPromptingVarFieldDefinition*>(&field))
    parameter->SetLinkedFieldName(linkedFieldName_);

  references.clear();
  std::vector<FieldReference> named;
  for (const Snapshot& snapshot : named_) {
    FieldReference& other = named.emplace_back(nullptr, CountedAs::Nothing);
    if (auto e = RestoreField(report, snapshot, other)) return e;
    // The place is looked up in today's list. If a named field stood at 2 and one before it has
    // been deleted since, the new reference says 1.
    const std::vector<RDFieldDefinition*>& list = report.GetFieldManager().GetFields(other->GetStorageKind());
    references.push_back(
        {&field, other->GetStorageKind(), uint16_t(std::ranges::find(list, other.get()) - list.begin())});
  }
  if (auto e = RDFieldManager::ResolveDeferredFieldReferences(references)) return e;
  // Compiles only after the references are resolved. The cast holds because `write` sets the flag
  // for formulas alone. The result is dropped: a formula that no longer compiles does not make the
  // reading fail.
  if (isCompiled_) static_cast<void>(static_cast<RDFormulaFieldDefinition&>(field).Compile());
  return 0;
}

// ---- Deleted fields

ErrorCode KeptField::takeOut(RDFieldDefinition& field) {
  const RDReportDefinition& report = *field.GetReportDefinition();
  KeptField kept;
  kept.kind_ = field.GetStorageKind();
  kept.name_ = field.GetName();
  const std::vector<RDFieldDefinition*>& list = report.GetFieldManager().GetFields(kept.kind_);
  // Counts the named fields that stand before this one. In the list A, unnamed, B, field B gets
  // place 1, which stays right if the unnamed formula disappears meanwhile.
  kept.place_ = size_t(std::count_if(list.begin(), std::ranges::find(list, &field), hasName));
  if (kept.kind_ == FieldKind::RunningTotal) {
    kept.totalHeading_ = field.GetColumnHeading();
    if (auto e = SnapshotField(report, field, kept.total_)) return e;
  } else if (auto e = kept.record_.write(field)) {
    return e;
  }
  *this = std::move(kept);
  // Comes last, since all steps that can fail are done and `field` may not be used after it.
  removeNamedField(field);
  return 0;
}

ErrorCode KeptField::putBack(RDReportDefinition& report) const {
  RDFieldManager& fields = report.GetFieldManager();
  // Another field may have taken the name. Nothing has been changed yet at this point.
  if (findNamedField(report, kind_, name_)) return QMSetError(error::notSupported);
  FieldReference field(nullptr, CountedAs::Nothing);
  if (kind_ == FieldKind::RunningTotal) {
    if (auto e = RestoreField(report, total_, field)) return e;
    field->SetColumnHeading(totalHeading_);
  } else {
    RDFieldDefinition* made = nullptr;
    if (auto e = makeNamedField(fields, kind_, name_, made)) return e;
    field.Set(made);
    if (auto e = record_.read(*made)) {
      // Removes the half-made shell, so that a failure leaves no field of that name behind.
      fields.RemoveField(*made);
      return e;
    }
  }
  // A field made anew does not stand in its old place by itself, so the order is set once it is
  // complete.
  putInPlace(fields, *field, place_);
  return 0;
}

}  // namespace vr
