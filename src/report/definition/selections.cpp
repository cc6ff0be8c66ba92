// The fields and formulas by which a report sorts and selects its records.
#include "report/bands/areas.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/definition/selection_text.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"

namespace vr {
namespace {

// With two keys, 0 and 1 pass, while -1 and 2 do not. The getters, removals and swaps rest on this
// test, so a bad index answers null or false and does not reach the list.
bool has(const QMOwnerArray<RDSortField>& list, int32_t index) {
  return index >= 0 && index < list.GetSize();
}

// Answers null when the key's field is no summary, or when the summary's area pair is not a
// group's, as the casts then fail.
RDGroupAreaPair* groupOf(const RDSortField& sort) {
  auto* summary = dynamic_cast<RDSummaryFieldDefinition*>(sort.GetField());
  return summary ? dynamic_cast<RDGroupAreaPair*>(summary->GetAreaPair()) : nullptr;
}

}  // namespace

// ---- Sort fields

RDSortField* RDReportDefinition::GetRecordSortField(int32_t index) const {
  return has(recordSorts_, index) ? recordSorts_[index] : nullptr;
}

RDSortField* RDReportDefinition::GetGroupSortField(int32_t index) const {
  return has(groupSorts_, index) ? groupSorts_[index] : nullptr;
}

// Takes a key out of the list and hands its ownership to the caller. An index outside the list
// answers null and leaves the report unmarked.
std::unique_ptr<RDSortField> RDReportDefinition::takeSortField(QMOwnerArray<RDSortField>& list,
                                                               int32_t index) {
  if (!has(list, index)) return nullptr;
  // The report stops being a dependent while the key is still in the list. Otherwise a key that
  // lives on elsewhere would go on notifying this report.
  list[index]->RemoveDependent(this);
  MarkModified();
  return list.RemoveAt(index);
}

// Replaces the key at the index, or appends when the index equals the size: with two keys, 2 adds
// a third and 3 is refused. A null key is refused too, before anything changes.
bool RDReportDefinition::setSortField(QMOwnerArray<RDSortField>& list, int32_t index,
                                      std::unique_ptr<RDSortField> sort) {
  if (!sort || index < 0 || index > list.GetSize()) return false;
  // Answers null when appending. The old key lives until the function returns, so it is destroyed
  // only after the new one stands in its place.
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
  // After the swap `other` owns the old keys, which are destroyed on return, when the copies
  // already hold their own uses of the fields.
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

// Removes a group's sort key and, if asked, the group's top or bottom N, which goes only with the
// last key that sorts this group.
bool RDReportDefinition::RemoveGroupSortField(int32_t index, bool resetTopN) {
  const std::unique_ptr<RDSortField> sort = takeSortField(groupSorts_, index);
  if (!sort) return false;
  RDGroupAreaPair* group = resetTopN ? groupOf(*sort) : nullptr;
  // The removed key has already left the list, so only the remaining ones are compared. If two
  // keys sort the same group by different summaries, removing the first keeps its N and removing
  // the second resets it.
  if (group && std::ranges::none_of(groupSorts_, [&](auto& other) { return groupOf(*other) == group; })) {
    // The options are edited as a copy, so they take effect only through SetGroupCondition.
    RDGroupOptions options = group->GetGroupOptions();
    options.SetTopOrBottomN(0, false);
    group->SetGroupCondition(options);
  }
  return true;
}

bool RDReportDefinition::SwapRecordSortFields(int32_t i, int32_t j) {
  // Equal places need no change, so the report is not marked as modified.
  if (i == j) return true;
  if (!has(recordSorts_, i) || !has(recordSorts_, j)) return false;
  // Place i is emptied first, which hands out its key. The inner SetAt then puts that key at j and
  // gives back the one from j, which the outer SetAt puts at i. Both keys stay in the list, so the
  // report remains their dependent throughout.
  auto first = recordSorts_.SetAt(At{i}, nullptr);
  static_cast<void>(recordSorts_.SetAt(At{i}, recordSorts_.SetAt(At{j}, std::move(first))));
  MarkModified();
  return true;
}

// ---- Selections

FormulaReference* RDReportDefinition::builtInFormula(FLFormulaKind kind) {
  // Gives the reference itself and not the formula, so that a caller can also set it. Kinds that
  // the report has no member for answer null.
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
  // The cast lets the const getter share the one switch. Nothing is changed through the pointer.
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

// Sets the text, compiles it and tells the dependents. A text that does not compile is kept and
// announced all the same, and its error is the answer.
ErrorCode RDReportDefinition::SetSelectionFormula(RDFormulaFieldDefinition& formula, std::string text,
                                                  FLSyntax syntax) {
  // Made before the new text is set, since it takes the old one.
  FieldTextNotice notice(formula, formula.GetFormulaText());
  formula.SetFormulaTextAndSyntax(std::move(text), syntax);
  const ErrorCode compiled = formula.Compile();
  // The error is kept aside here because the calls below may set another one. The last line makes
  // it current again.
  const QMErrorInfoPtr failure = compiled ? QMMakeCurrentError(compiled) : QMErrorInfoPtr();
  const FLFormulaKind kind = formula.GetFormulaKind();
  // Changed marks the data as stale too, but only after its notice.
  if (!isMainReport() &&
      (kind == FLFormulaKind::SupplementarySelection || kind == FLFormulaKind::GroupSelection))
    document_->MarkSavedDataStale();
  Changed(ChangeFormulaText, &notice);
  return compiled ? QMSetCurrentError(failure) : 0;
}

// The texts of the two selection formulas are kept whether they compile or not.
RDReportDefinition::WholeSelection::WholeSelection(RDReportDefinition& report) {
  RDFormulaFieldDefinition* own = report.GetRecordSelectionFormula();
  const RDFormulaFieldDefinition* added = report.GetSupplementarySelectionFormula();
  // Without a supplementary text the report's own formula serves as it is. It may be missing, and
  // then get() answers null.
  if (!added || !added->HasText()) {
    formula_.Set(own);
    return;
  }
  RDFormulaFieldDefinition* whole = nullptr;
  QMThrowError(report.GetFieldManager().AddFormulaField({}, {FLFormulaKind::RecordSelection}, whole));
  // Each part has its own parentheses, so that an "or" in one cannot reach into the other: {A} > 1
  // with {B} = 2 or {B} = 3 becomes ({A} > 1) AND ({B} = 2 or {B} = 3).
  if (own && own->HasText())
    whole->SetFormulaTextAndSyntax(
        parenthesized(own->GetFormulaText()) + " AND " + parenthesized(added->GetFormulaText()),
        own->GetSyntax());
  else
    whole->SetFormulaTextAndSyntax(added->GetFormulaText(), added->GetSyntax());
  formula_.Set(whole);
  // Tells the destructor that this formula was added to the field manager here and has to leave it
  // again.
  temporary_ = true;
}

RDReportDefinition::WholeSelection::~WholeSelection() {
  RDFormulaFieldDefinition* formula = formula_.get();
  // The reference lets go before the field is removed, so it does not point to a field that is
  // gone. The report's own formula is only released.
  formula_.Set(nullptr);
  if (temporary_ && formula) formula->GetOwner()->RemoveField(*formula);
}

RDFormulaFieldDefinition* RDReportDefinition::WholeSelection::get() const {
  return formula_.get();
}

}  // namespace vr
