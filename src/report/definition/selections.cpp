// By what a report definition sorts and selects, and new names for its fields.
#include <unordered_set>

#include "platform/system/stack.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/definition/selection_text.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"
#include "report/needs/grids.h"
#include "report/objects/report_object.h"

namespace vr {

namespace {

bool has(const QMOwnerArray<RDSortField>& list, int32_t index) {
  return index >= 0 && index < list.GetSize();
}

RDGroupAreaPair* groupOf(const RDSortField& sort) {
  auto* summary = dynamic_cast<RDSummaryFieldDefinition*>(sort.GetField());
  return summary ? dynamic_cast<RDGroupAreaPair*>(summary->GetAreaPair()) : nullptr;
}

template <class F>
void forEachGroupOptions(const RDReportDefinition& report, F&& visit) {
  for (uint16_t n = 0; RDGroupAreaPair* group = report.GetGroupAreaPair(n); ++n)
    visit(group->GetGroupOptions());
  for (RDReportObject* object : report.GetCrossTabs()) {
    auto& crossTab = dynamic_cast<CrossTabContents&>(*object);
    for (size_t i = 0; i < crossTab.GetGroupCount(); ++i) visit(*crossTab.GetGroup(i));
  }
}

bool belongsToGroup(const RDFieldDefinition& field) {
  return field.IsSummaryField() || field.IsGroupNameField();
}

// Whether a field has one value wherever the others are evaluated.
struct ConstancyCheck {
  const RDReportDefinition& report;
  std::span<RDFieldDefinition* const> others;
  std::unordered_set<const RDFieldDefinition*> formulasMet;

  bool holdsFor(const RDFieldDefinition& field) {
    if (field.IsSpecialVarField()) return false;
    if (field.IsEvaluatedBeforeReadingRecords()) return true;
    if (auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(&field))
      return holdsForFormula(*formula);
    if (field.IsEvaluatedWhileReadingRecords())
      return std::ranges::all_of(others, [&](RDFieldDefinition* other) {
        return other->IsEvaluatedWhileReadingRecords() || report.IsGroupedOn(*other, field);
      });
    return belongsToGroup(field) && std::ranges::all_of(others, [&](RDFieldDefinition* other) {
             return belongsToGroup(*other) || report.IsGroupedOn(field, *other);
           });
  }

  bool holdsForFormula(const RDFormulaFieldDefinition& formula) {
    if (!formulasMet.insert(&formula).second) return true;
    if (isStackNearlyFull()) return false;
    const FLProperties& properties = formula.GetProperties();
    if (formula.IsEvaluatedWhilePrintingRecords() || properties.AssignsGlobalOrShared ||
        properties.AssignsShared)
      return false;
    return std::ranges::all_of(formula.GetReferencedFields(), [&](auto* named) { return holdsFor(*named); });
  }
};

}  // namespace

// ---- Sort fields

RDSortField* RDReportDefinition::GetRecordSortField(int32_t index) const {
  return has(recordSorts_, index) ? recordSorts_[index] : nullptr;
}

RDSortField* RDReportDefinition::GetGroupSortField(int32_t index) const {
  return has(groupSorts_, index) ? groupSorts_[index] : nullptr;
}

std::unique_ptr<RDSortField> RDReportDefinition::takeSortField(QMOwnerArray<RDSortField>& list,
                                                               int32_t index) {
  if (!has(list, index)) return nullptr;
  list[index]->RemoveDependent(this);
  MarkModified();
  return list.RemoveAt(index);
}

bool RDReportDefinition::setSortField(QMOwnerArray<RDSortField>& list, int32_t index,
                                      std::unique_ptr<RDSortField> sort) {
  if (!sort || index < 0 || index > list.GetSize()) return false;
  const std::unique_ptr<RDSortField> old = takeSortField(list, index);
  sort->AddDependent(this);
  list.InsertAt(At{index}, std::move(sort));
  MarkModified();
  return true;
}

// The copies come first: the given ones may be the list's own, and the last that use a summary.
void RDReportDefinition::setSortFields(QMOwnerArray<RDSortField>& list,
                                       std::span<const RDSortField* const> sorts) {
  QMOwnerArray<RDSortField> other;
  for (const RDSortField* sort : sorts) other.Add(std::make_unique<RDSortField>(*sort));
  for (auto& old : list) old->RemoveDependent(this);
  std::swap(list, other);
  for (auto& sort : list) sort->AddDependent(this);
  MarkModified();
}

bool RDReportDefinition::SetRecordSortField(int32_t index, std::unique_ptr<RDSortField> sort) {
  return setSortField(recordSorts_, index, std::move(sort));
}

bool RDReportDefinition::SetGroupSortField(int32_t index, std::unique_ptr<RDSortField> sort) {
  return setSortField(groupSorts_, index, std::move(sort));
}

void RDReportDefinition::SetRecordSortFields(std::span<const RDSortField* const> sorts) {
  setSortFields(recordSorts_, sorts);
}

void RDReportDefinition::SetGroupSortFields(std::span<const RDSortField* const> sorts) {
  setSortFields(groupSorts_, sorts);
}

bool RDReportDefinition::RemoveRecordSortField(int32_t index) {
  return takeSortField(recordSorts_, index) != nullptr;
}

bool RDReportDefinition::RemoveGroupSortField(int32_t index, bool resetTopN) {
  const std::unique_ptr<RDSortField> sort = takeSortField(groupSorts_, index);
  if (!sort) return false;
  RDGroupAreaPair* group = resetTopN ? groupOf(*sort) : nullptr;
  if (group && std::ranges::none_of(groupSorts_, [&](auto& other) { return groupOf(*other) == group; })) {
    RDGroupOptions options = group->GetGroupOptions();
    options.SetTopOrBottomN(0, false);
    group->SetGroupCondition(options);
  }
  return true;
}

bool RDReportDefinition::SwapRecordSortFields(int32_t i, int32_t j) {
  if (i == j) return true;
  if (!has(recordSorts_, i) || !has(recordSorts_, j)) return false;
  auto first = recordSorts_.SetAt(At{i}, nullptr);
  static_cast<void>(recordSorts_.SetAt(At{i}, recordSorts_.SetAt(At{j}, std::move(first))));
  MarkModified();
  return true;
}

// ---- Selections

FormulaReference* RDReportDefinition::builtInFormula(FLFormulaKind kind) {
  switch (kind) {
    case FLFormulaKind::RecordSelection: return &recordSelection_;
    case FLFormulaKind::GroupSelection: return &groupSelection_;
    case FLFormulaKind::SupplementarySelection: return &supplementarySelection_;
    case FLFormulaKind::RecordSearch: return &recordSearch_;
    case FLFormulaKind::GroupSearch: return &groupSearch_;
    default: return nullptr;
  }
}

RDFormulaFieldDefinition* RDReportDefinition::GetBuiltInFormula(FLFormulaKind kind) const {
  const FormulaReference* formula = const_cast<RDReportDefinition*>(this)->builtInFormula(kind);
  return formula ? formula->get() : nullptr;
}

RDFormulaFieldDefinition* RDReportDefinition::GetRecordSelectionFormula() const {
  return recordSelection_.get();
}
RDFormulaFieldDefinition* RDReportDefinition::GetGroupSelectionFormula() const {
  return groupSelection_.get();
}
RDFormulaFieldDefinition* RDReportDefinition::GetSupplementarySelectionFormula() const {
  return supplementarySelection_.get();
}
RDFormulaFieldDefinition* RDReportDefinition::GetRecordSearchFormula() const {
  return recordSearch_.get();
}
RDFormulaFieldDefinition* RDReportDefinition::GetGroupSearchFormula() const {
  return groupSearch_.get();
}

ErrorCode RDReportDefinition::SetSelectionFormula(RDFormulaFieldDefinition& formula, std::string text,
                                                  FLSyntax syntax) {
  FieldTextNotice notice(formula, formula.GetFormulaText());
  formula.SetFormulaTextAndSyntax(std::move(text), syntax);
  const ErrorCode compiled = formula.Compile();
  const QMErrorInfoPtr failure = compiled ? QMMakeCurrentError(compiled) : QMErrorInfoPtr();
  const FLFormulaKind kind = formula.GetFormulaKind();
  if (!isMainReport() &&
      (kind == FLFormulaKind::SupplementarySelection || kind == FLFormulaKind::GroupSelection))
    document_->MarkSavedDataStale();
  Changed(ChangeFormulaText, &notice);
  return compiled ? QMSetCurrentError(failure) : 0;
}

// Both texts are kept whether they compile or not.
RDReportDefinition::WholeSelection::WholeSelection(RDReportDefinition& report) {
  RDFormulaFieldDefinition* own = report.GetRecordSelectionFormula();
  const RDFormulaFieldDefinition* added = report.GetSupplementarySelectionFormula();
  if (!added || !added->HasText()) {
    formula_.Set(own);
    return;
  }
  RDFormulaFieldDefinition* whole = nullptr;
  QMThrowError(report.GetFieldManager().AddFormulaField({}, {FLFormulaKind::RecordSelection}, whole));
  if (own && own->HasText())
    whole->SetFormulaTextAndSyntax(
        parenthesized(own->GetFormulaText()) + " AND " + parenthesized(added->GetFormulaText()),
        own->GetSyntax());
  else
    whole->SetFormulaTextAndSyntax(added->GetFormulaText(), added->GetSyntax());
  formula_.Set(whole);
  temporary_ = true;
}

RDReportDefinition::WholeSelection::~WholeSelection() {
  RDFormulaFieldDefinition* formula = formula_.get();
  formula_.Set(nullptr);
  if (temporary_ && formula) formula->GetOwner()->RemoveField(*formula);
}

RDFormulaFieldDefinition* RDReportDefinition::WholeSelection::get() const {
  return formula_.get();
}

// ---- Names

// Nothing compiles while some texts have the new name and the field still has the old one.
void RDReportDefinition::renameField(RDFieldDefinition& field, std::string name, ChangeCode code) {
  FieldTextNotice notice(field, field.GetName());
  {
    const BusyScope busy(*this);
    fields_->RenameInAllFormulas(notice.before, name, field.GetStorageKind());
    field.SetName(std::move(name));
    // The formulas by which groups are ordered name the field as it is called now.
    forEachGroupOptions(*this, [](RDGroupOptions& group) { group.Refresh(); });
  }
  static_cast<void>(CompileSelectionFormulas());  // those that were faulty before stay so
  Changed(code, &notice);
}

void RDReportDefinition::RenameFormulaField(RDFormulaFieldDefinition& field, std::string name) {
  renameField(field, std::move(name), ChangeFormulaName);
}

void RDReportDefinition::RenameRunningTotalField(RDRunningTotalFieldDefinition& field, std::string name) {
  renameField(field, std::move(name), ChangeRunningTotalName);
}

void RDReportDefinition::RenameParameterField(RDPromptingVarFieldDefinition& field, std::string name) {
  renameField(field, std::move(name), ChangeParameterName);
}

void RDReportDefinition::RenameSQLExpressionField(RDSQLExpressionFieldDefinition& field, std::string name) {
  renameField(field, std::move(name), ChangeSQLExpressionName);
}

void RDReportDefinition::SetSQLExpressionText(RDSQLExpressionFieldDefinition& field, std::string text) {
  FieldTextNotice notice(field, field.GetExpressionText());
  field.SetExpressionText(std::move(text));
  static_cast<void>(field.Check());  // It may still be faulty.
  Changed(ChangeSQLExpressionText, &notice);
}

void RDReportDefinition::RenameFieldInGroupOrders(std::string_view oldName, std::string_view newName,
                                                  FieldKind kind) {
  forEachGroupOptions(*this,
                      [&](RDGroupOptions& group) { group.RenameInConditions(oldName, newName, kind); });
}

void RDReportDefinition::RenameInGroupOrders(std::string_view table, std::string_view oldColumn,
                                             std::string_view newColumn) {
  forEachGroupOptions(
      *this, [&](RDGroupOptions& group) { group.RenameColumnInConditions(table, oldColumn, newColumn); });
}

// ---- Which fields can be evaluated together

int32_t groupLevelOf(const RDFieldDefinition& field) {
  if (auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field))
    return std::max<int32_t>(summary->GetGroupNumber(), 0);
  auto* name = dynamic_cast<const RDGroupNameFieldDefinition*>(&field);
  if (!name) return -1;
  return name->GetGroupKind() == GroupOwner::Report ? name->GetGroupNumber() + 1 : 0;
}

bool RDReportDefinition::IsGroupedOn(const RDFieldDefinition& total, const RDFieldDefinition& field) const {
  if (total.IsEvaluatedBeforeReadingRecords() || field.IsEvaluatedBeforeReadingRecords()) return true;
  if (!field.IsEvaluatedWhileReadingRecords()) return false;
  for (int32_t level = std::min<int32_t>(groupLevelOf(total), GetNumberOfGroups()); level > 0; --level)
    if (GetGroupAreaPair(uint16_t(level - 1))->GetGroupOptions().GetConditionField() == &field) return true;
  return false;
}

bool RDReportDefinition::CanEvaluateWithFields(const RDFieldDefinition& field,
                                               std::span<RDFieldDefinition* const> others) const {
  return ConstancyCheck{*this, others}.holdsFor(field);
}

bool RDReportDefinition::CanEvaluateLinkedFormula(const RDFieldDefinition& field,
                                                  const RDFormulaFieldDefinition& formula) const {
  const RDFormulaFieldDefinition* linked = formula.GetLinkedFormula();
  return !linked || CanEvaluateWithFields(field, linked->GetReferencedFields());
}

}  // namespace vr
