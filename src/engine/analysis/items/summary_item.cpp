/*
 * Keeps a copy of what a summary or running total adds up, and later compares the live field with
 * it to tell whether anything has changed. The operands come from the field, a record or an
 * archive; for a summary, followOperands must run after that, because it captures the expression
 * texts and nested running totals from the operands just set. The deletion of one operand clears
 * both. Percentages in charts take a detour: SaveForGrid writes the field of the summary beneath,
 * and BindToGrid puts the percentage's own operands back.
 */
#include "engine/analysis/items/summary_item.h"

#include "engine/analysis/changed_formulas.h"
#include "engine/analysis/items/item_records.h"
#include "report/bands/bands.h"
#include "report/definition/report_definition.h"
#include "report/fields/special_fields.h"

namespace vr {
namespace {

// Gives -1 if the summary has no report or no area pair, which is also the initial value of
// areaPairIndex_.
int16_t indexOfPair(const RDSummaryFieldDefinition& summary) {
  const RDReportDefinition* report = summary.GetReportDefinition();
  return report && summary.GetAreaPair() ? int16_t(report->GetAreaPairIndex(summary.GetAreaPair())) : -1;
}

// The item of a running total that is summarized itself.
std::unique_ptr<DSRunningTotalAssociationItem> itemOfTotal(const FieldReference& field) {
  // The cast below relies on this test. A null item means that the operand is no running total,
  // and hasChanged then reports no change for it.
  if (!field || !field->IsRunningTotalField()) return nullptr;
  return std::make_unique<DSRunningTotalAssociationItem>(
      static_cast<RDRunningTotalFieldDefinition*>(field.get()));
}

// A total whose field has gone counts as changed; testing that first also keeps the dereference
// valid.
bool hasChanged(const std::unique_ptr<DSRunningTotalAssociationItem>& total, const ChangedFormulas& changed) {
  return total && (!total->GetField() || total->IsChanged(*total->GetField(), changed));
}

// The line break after each text keeps two expressions apart from one: \"a\" and \"b\" give
// \"a\\nb\\n\", while a single \"ab\" gives \"ab\\n\". The result doesn't tell which operand a
// text came from, but HasOtherOperands compares the operands as well.
std::string expressionsIn(const SummaryOperands& operands) {
  std::string texts;
  for (const RDFieldDefinition* field : {operands.field, operands.second})
    if (field && field->IsSQLExpressionField())
      texts += static_cast<const RDSQLExpressionFieldDefinition*>(field)->GetExpressionText() + '\n';
  return texts;
}

// A formula takes precedence over a field; with neither, the result is null.
RDFieldDefinition* watchedBy(const RDRunningTotalCondition& condition) {
  if (RDFormulaFieldDefinition* formula = condition.GetConditionFormula()) return formula;
  return condition.GetConditionField();
}

}  // namespace

// ---- What summaries and running totals add up

SummaryItem::SummaryItem(RDSummaryFieldDefinitionBase* summary) : DSFieldAssociationItem(summary) {
  // Without a field the members keep their defaults until a record or an archive fills them.
  if (!summary) return;
  const SummaryOperands operands = summary->GetOperands();
  summarized_.Set(operands.field);
  second_.Set(operands.second);
  operation_ = operands.operation;
  parameter_ = operands.parameter;
  hierarchical_ = operands.hierarchical;
  rememberExpressions();
}

void SummaryItem::rememberExpressions() {
  expressions_ = expressionsIn(GetOperands());
}

// Compares the remembered texts with the present texts of the same operands. It gives false once
// the target or the summarized field has gone, or while the target isn't in use.
bool SummaryItem::HasOtherExpressions() const {
  return GetTarget() && GetTarget()->IsUsed() && summarized_ && expressions_ != expressionsIn(GetOperands());
}

void SummaryItem::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  DSFieldAssociationItem::OnDependencyChanged(source, hint, value);
  if (hint != HintDeleted || (!summarized_.Is(source) && !second_.Is(source))) return;
  // With one of them left, it could pass for a summary that has only this operand.
  summarized_.Set(nullptr);
  second_.Set(nullptr);
}

// Three things are compared: which fields are added up and how, the texts of SQL expressions, and
// whether a changed formula affects an operand. The texts are needed because an expression field
// can be edited while it remains the same object.
bool SummaryItem::HasOtherOperands(const RDSummaryFieldDefinitionBase& summary,
                                   const ChangedFormulas& changed) const {
  const SummaryOperands operands = summary.GetOperands();
  return GetOperands() != operands || expressions_ != expressionsIn(operands) ||
         changed.Affect(summarized_.get()) || changed.Affect(second_.get());
}

// ---- Running totals

DSRunningTotalAssociationItem::DSRunningTotalAssociationItem(RDRunningTotalFieldDefinition* total)
    : SummaryItem(total) {
  if (!total) return;
  // The order matters: IsChanged takes the first condition for evaluating and the second for
  // resetting.
  for (const RDRunningTotalCondition* condition :
       {&total->GetEvaluateCondition(), &total->GetResetCondition()})
    conditions_.emplace_back(this, *condition);
}

DSRunningTotalAssociationItem::Condition::Condition(QMObject* owner, const RDRunningTotalCondition& condition)
    : kind(condition.GetConditionKind()),
      watched(owner, watchedBy(condition), CountedAs::Hold),
      group(condition.GetGroupNumber()) {}

// The watched object is compared by identity, and a formula that is still the same object counts
// as changed if the changed formulas affect it.
bool DSRunningTotalAssociationItem::Condition::IsChanged(const RDRunningTotalCondition& condition,
                                                         const ChangedFormulas& changed) const {
  return kind != condition.GetConditionKind() || group != condition.GetGroupNumber() ||
         watched.get() != watchedBy(condition) || changed.Affect(watched.get());
}

RDRunningTotalFieldDefinition* DSRunningTotalAssociationItem::GetField() const {
  return static_cast<RDRunningTotalFieldDefinition*>(GetTarget());
}

bool DSRunningTotalAssociationItem::IsChanged(const RDRunningTotalFieldDefinition& total,
                                              const ChangedFormulas& changed) const {
  // An item made without a field has no conditions, so it counts as changed, and the indices 0 and
  // 1 are reached only when both exist.
  return conditions_.empty() || HasOtherOperands(total, changed) ||
         conditions_[0].IsChanged(total.GetEvaluateCondition(), changed) ||
         conditions_[1].IsChanged(total.GetResetCondition(), changed);
}

// ---- Summaries

DSSummaryAssociationItem::DSSummaryAssociationItem(RDSummaryFieldDefinition* summary) : SummaryItem(summary) {
  if (!summary) return;
  areaPairIndex_ = indexOfPair(*summary);
  crossTab_ = summary->GetCrossTab();
  followOperands();
}

RDSummaryFieldDefinition* DSSummaryAssociationItem::GetField() const {
  return static_cast<RDSummaryFieldDefinition*>(GetTarget());
}

// The total items are made anew from the present state of the running totals, so calling this
// later than at reading or construction would hide changes made in between.
void DSSummaryAssociationItem::followOperands() {
  rememberExpressions();
  summarizedTotal_ = itemOfTotal(summarized_);
  secondTotal_ = itemOfTotal(second_);
}

bool DSSummaryAssociationItem::IsChanged(const RDSummaryFieldDefinition& summary,
                                         const ChangedFormulas& changed) const {
  return areaPairIndex_ != indexOfPair(summary) || crossTab_ != summary.GetCrossTab() ||
         HasOtherOperands(summary, changed) || hasChanged(summarizedTotal_, changed) ||
         hasChanged(secondTotal_, changed);
}

// One list of steps serves for both storing and reading, so their order is the layout of the
// record. The steps with a group number form its later parts.
ErrorCode DSSummaryAssociationItem::transferRecord(FieldSink& sink) {
  using Item = DSSummaryAssociationItem;
  static constexpr Step<Item> kSteps[] = {
      call<transferPlace>(),
      field<&Item::areaPairIndex_>(As::Short),
      call<[](FieldSink& sink, Item& item) {
        return item.transferCrossTab(sink);
      }>(),
      call<[](FieldSink& sink, Item& item) {
        return transferFieldReference(sink, item.summarized_);
      }>(),
      field<&Item::operation_>(As::Compact),
      constant<0>(As::Compact),
      call<[](FieldSink& sink, Item& item) {
        return transferFieldReference(sink, item.second_);
      }>({.group = 1}),
      field<&Item::parameter_>(As::Word, {.group = 1}),
      field<&Item::secondIndex>(As::Word, {.group = 2}),
      field<&Item::hierarchical_>(As::Compact, {.group = 3}),
  };
  if (auto e = transferItemRecord(sink, *this, 20, kSteps)) return e;
  // The steps set only the operands; what is derived from them isn't in the record and must be
  // made here.
  if (!sink.IsStoring()) followOperands();
  return 0;
}

// A cross-tab is stored by its place among the report's. A flag stands before that: in records it says that
// there is a cross-tab, in archives that there is none.
ErrorCode DSSummaryAssociationItem::transferCrossTab(FieldSink& sink) {
  // Without the report there is no list in which to look up a cross-tab, in either direction.
  const RDReportDefinition* report = reportOf(sink);
  if (!report) return QMSetError(error::notSupported);
  const std::vector<RDReportObject*>& crossTabs = report->GetCrossTabs();
  int32_t index = indexIn(crossTabs, crossTab_);
  const bool archived = sink.Archive();
  // With a cross-tab at index 2, a record gets true and an archive false. With none, the index is
  // negative and the flag equals archived, so the test below ends the transfer without an index.
  // When reading, the transferred flag replaces this one.
  bool flag = (index >= 0) != archived;
  if (auto e = TransferValue(sink, flag, As::Short)) return e;
  if (flag == archived) return 0;
  if (auto e = TransferValue(sink, index, As::Word)) return e;
  if (!sink.IsStoring()) crossTab_ = itemAt(crossTabs, index);
  return 0;
}

ErrorCode DSSummaryAssociationItem::SaveForGrid(QMTSLVStream& stream) {
  const RDSummaryFieldDefinition* summary = GetField();
  if (!summary || !summary->IsPercentage()) return SaveWithoutTarget(stream);
  // The summary beneath is looked up before the operands are set aside, since it is reached
  // through summarized_. Its own field then stands in the record in place of that summary.
  const auto* base = dynamic_cast<const RDSummaryFieldDefinitionBase*>(summarized_.get());
  const SetAside field(summarized_), second(second_);
  if (base) summarized_.Set(base->GetSummarizedField());
  return SaveWithoutTarget(stream);
}

// Reading ran followOperands on the field of the summary beneath. For a percentage, the operands
// are therefore replaced and the expression texts taken again, or HasOtherOperands would compare
// against the wrong ones.
void DSSummaryAssociationItem::BindToGrid(RDSummaryFieldDefinition& summary) {
  SetTarget(&summary);
  if (!summary.IsPercentage()) return;
  summarized_.Set(summary.GetSummarizedField());
  second_.Set(summary.GetSecondarySummarizedField());
  rememberExpressions();
}

// The base part is read first, as an argument, and the rest in the order of the archive. No second
// field or parameter is read here, so those members keep what they had. The last word is read only
// to get past it.
ErrorCode DSSummaryAssociationItem::SerializeEx(QMArchive& archive) {
  return readArchivedPart(archive, error::summaryItemNotLoaded, DSFieldAssociationItem::SerializeEx(archive),
                          [&]() -> ErrorCode {
                            uint16_t unused = 0;
                            FieldSink sink(archive);
                            if (auto e = archive.ReadShort(areaPairIndex_)) return e;
                            if (auto e = transferCrossTab(sink)) return e;
                            if (auto e = transferFieldReference(sink, summarized_)) return e;
                            if (auto e = TransferValue(sink, operation_, As::Word)) return e;
                            followOperands();
                            return archive.ReadWord(unused);
                          });
}

}  // namespace vr
