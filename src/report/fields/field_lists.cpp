/*
 * Answers questions about a report's fields from lists of pointers, one list per kind, and makes
 * no field itself. Searches by name pass through findByName, which a derived manager can replace
 * and which compares with what lookupName gives; the other searches and the filtered counts scan
 * one list with nthWhere or countWhere. Requests that may have to make a field are refused by the
 * base class until a derived class overrides them. Saving and reading exchange the sort flag and
 * eight counts in the row order of kFieldKinds, so the two must change together.
 */
#include "report/fields/field_lists.h"

#include "database/definition/database_definition.h"
#include "formula/variables/variable.h"
#include "report/bands/areas.h"
#include "report/definition/formula_interface.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"
#include "report/fields/stored_fields.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

constexpr uint16_t kCountsTag = 110;
// SaveTSLV and ReadTSLVBody both stop after this many rows. Another number, or another order of
// those rows, changes the layout of the record.
constexpr size_t kCountedKinds = 8;  // the first rows of kFieldKinds

// Clears the caller's pointer along with the error, so that no stale field is left in it. The
// deduced parameter type lets one helper serve the different field classes.
ErrorCode notHere(auto*& field) {
  field = nullptr;
  return error::notImplemented;
}

// The flag is captured by value because the test outlives this call. Counting and access by index
// share the test, so an index below the count finds a formula.
auto namedFormulas(bool withTyped) {
  return [=](const RDFormulaFieldDefinition& formula) {
    const FLFormulaKind kind = formula.GetFormulaKind();
    return kind == FLFormulaKind::Named || (withTyped && kind == FLFormulaKind::AnonymousTyped);
  };
}

bool isUsed(const RDFieldDefinition& field) {
  return field.IsUsed();
}

bool isAnonymous(const RDFieldDefinition& field) {
  // The kind must be tested before the cast, which holds just for formula fields.
  return field.IsFormulaField() &&
         isAnonymousFormulaKind(static_cast<const RDFormulaFieldDefinition&>(field).GetFormulaKind());
}

}  // namespace

// ---- What every owner answers

ErrorCode RDFieldManagerBase::FindFieldByName(std::string_view, RDFieldDefinition*& field) {
  return notHere(field);
}

ErrorCode RDFieldManagerBase::GetSpecialVarField(VRSpecialVarType, RDSpecialVarFieldDefinition*& field) {
  return notHere(field);
}

ErrorCode RDFieldManagerBase::GetSummaryField(RDReportObject*, const SummaryOperands&,
                                              RDSummaryFieldDefinition*& field) {
  return notHere(field);
}

ErrorCode RDFieldManagerBase::GetGroupSummaryField(RDAreaPair*, const SummaryOperands&,
                                                   RDSummaryFieldDefinition*& field) {
  return notHere(field);
}

ErrorCode RDFieldManagerBase::AddFormulaField(std::string, const FormulaRole&,
                                              RDFormulaFieldDefinition*& field) {
  return notHere(field);
}

ErrorCode RDFieldManagerBase::SerializeEx(QMArchive& archive) {
  return beginOlderForm(archive);
}

// ---- The lists

DBDatabaseDefinition* RDFieldManagerInterface::GetDatabaseDefinition() const {
  return report_ ? &report_->GetDatabaseDefinition() : nullptr;
}

FLFormulaInterface* RDFieldManagerInterface::GetFormulaInterface() const {
  // Either link can be missing, the manager's definition or the definition's document. Both cases
  // give null.
  RDReportDocument* document = report_ ? report_->GetDocument() : nullptr;
  return document ? document->GetFormulaInterface() : nullptr;
}

bool RDFieldManagerInterface::walk(FieldKind kind,
                                   const std::function<bool(RDFieldDefinition&)>& visit) const {
  const std::vector<RDFieldDefinition*>& list = GetFields(kind);
  // The size is read again after each visit, because `visit` may remove more than the field it was
  // given. With five fields, if the visit to index 4 removes three of them, `left` becomes min(4,
  // 2) = 2 and index 1 is next. An empty list counts as walked to its end.
  for (size_t left = list.size(); left > 0; left = std::min(left - 1, list.size()))
    if (!visit(*list[left - 1])) return false;
  return true;
}

bool RDFieldManagerInterface::ForEachField(FieldKind kind,
                                           const std::function<bool(RDFieldDefinition&)>& visit) const {
  if (kind == FieldKind::Formula || kind == FieldKind::Parameter) return walk(kind, visit);
  // An unused field answers true without a visit, since false would end the whole walk.
  return walk(kind, [&](RDFieldDefinition& field) { return !field.IsUsed() || visit(field); });
}

size_t RDFieldManagerInterface::GetFormulaFieldCount(FormulaFilter filter) const {
  return filter.namedOnly ? countWhere<RDFormulaFieldDefinition>(namedFormulas(filter.withTyped))
                          : GetFields(FieldKind::Formula).size();
}

RDFormulaFieldDefinition* RDFieldManagerInterface::GetFormulaField(uint16_t index,
                                                                   FormulaFilter filter) const {
  // Tested before the rest, so that "no index" is taken neither for a position nor for a built-in
  // formula.
  if (index == kNoIndex) return nullptr;
  // Here the index counts just the formulas that pass the filter, and its high bit has no special
  // meaning.
  if (filter.namedOnly) return nthWhere<RDFormulaFieldDefinition>(index, namedFormulas(filter.withTyped));
  // Without the mark the index is a position in the list: 0x0003 is the fourth formula. With it,
  // 0x8003 asks the definition for the built-in formula of kind 3.
  if (!(index & kBuiltInFormula)) return GetFieldAt<RDFormulaFieldDefinition>(index);
  return report_ ? report_->GetBuiltInFormula(FLFormulaKind(index - kBuiltInFormula)) : nullptr;
}

size_t RDFieldManagerInterface::GetParameterFieldCount(bool usedOnly) const {
  return usedOnly ? countWhere<RDPromptingVarFieldDefinition>(isUsed)
                  : GetFields(FieldKind::Parameter).size();
}

// With `usedOnly` the index counts used parameters alone, so it belongs with a count taken with
// the same flag.
RDPromptingVarFieldDefinition* RDFieldManagerInterface::GetParameterField(size_t index, bool usedOnly) const {
  return usedOnly ? nthWhere<RDPromptingVarFieldDefinition>(index, isUsed)
                  : GetFieldAt<RDPromptingVarFieldDefinition>(index);
}

size_t RDFieldManagerInterface::CountUsedGroupSummaries() const {
  return countWhere<RDSummaryFieldDefinition>([](auto& summary) {
    return summary.IsUsed() && summary.GetAreaPair() && summary.GetAreaPair()->IsGroupPair();
  });
}

int32_t RDFieldManagerInterface::IndexOfDatabaseField(const RDFieldDefinition* field) const {
  const std::vector<RDFieldDefinition*>& list = GetFields(FieldKind::Database);
  // Compares addresses and looks into no field, so the pointer asked for need not be in the list
  // or even be valid.
  const auto found = std::ranges::find(list, field);
  return found == list.end() ? kNotFound : int32_t(found - list.begin());
}

// A formula's usage flags tell the scopes of its variables. The first one stands for shared variables.
bool RDFieldManagerInterface::AnyUsedFormulaHasFirstUsageFlag() const {
  // The search ends at the first formula that fits. Its address, turned into a bool, is the
  // answer.
  return nthWhere<RDFormulaFieldDefinition>(0, [](auto& formula) {
    return formula.GetFormulaKind() == FLFormulaKind::Named && formula.IsUsed() &&
           std::ranges::any_of(formula.GetCompiled().variables,
                               [](auto& variable) { return variable->GetScope() == FLScope::Shared; });
  });
}

// ---- Looking up

// The name by which a field is found. Conditional formulas have none: thousands share the same few names, and
// no formula can name one of them.
std::optional<std::string> RDFieldManagerInterface::lookupName(const RDFieldDefinition& field) {
  const FieldKind kind = field.GetStorageKind();
  // Columns are found by their formula name, which is what findColumnField puts together from
  // table and column.
  if (kind == FieldKind::Database) return field.GetFormulaName();
  if (kind == FieldKind::Formula &&
      static_cast<const RDFormulaFieldDefinition&>(field).GetFormulaKind() == FLFormulaKind::Format)
    return {};
  // Kinds without a prefix cannot be found by name. The storage kind must have a row in the table,
  // as the row is used unchecked.
  return fieldKindRow(kind)->prefix ? std::optional(field.GetName()) : std::nullopt;
}

RDFieldDefinition* RDFieldManagerInterface::findByName(FieldKind kind, std::string_view name) const {
  // A named formula ends the search at once, while the first anonymous one is kept as a fallback.
  // If an anonymous "Total" stands before a named "total", a search for "TOTAL" gives the named
  // one.
  RDFieldDefinition* anonymous = nullptr;
  for (RDFieldDefinition* field : GetFields(kind)) {
    const std::optional<std::string> own = lookupName(*field);
    if (!own || !sameFieldName(*own, name)) continue;
    if (!isAnonymous(*field)) return field;
    if (!anonymous) anonymous = field;
  }
  return anonymous;
}

RDFormulaFieldDefinition* RDFieldManagerInterface::FindFormulaFieldByName(std::string_view name) const {
  return static_cast<RDFormulaFieldDefinition*>(findByName(FieldKind::Formula, name));
}

RDPromptingVarFieldDefinition* RDFieldManagerInterface::FindParameterFieldByName(std::string_view name,
                                                                                 bool prefixed) const {
  // With `prefixed`, "?Region" is sought as "Region", "&Region" is sought whole, and a bare
  // "Region" finds nothing. Without it the name is taken as it stands.
  if (prefixed && !name.starts_with('&')) {
    if (!name.starts_with('?')) return nullptr;
    name.remove_prefix(1);
  }
  return static_cast<RDPromptingVarFieldDefinition*>(findByName(FieldKind::Parameter, name));
}

RDPromptingVarFieldDefinition* RDFieldManagerInterface::FindParameterFieldById(
    uint16_t sequenceNumber) const {
  return nthWhere<RDPromptingVarFieldDefinition>(
      0, [&](auto& parameter) { return parameter.GetSequenceNumber() == sequenceNumber; });
}

RDRunningTotalFieldDefinition* RDFieldManagerInterface::FindRunningTotalFieldByName(
    std::string_view name) const {
  auto* first = static_cast<RDRunningTotalFieldDefinition*>(findByName(FieldKind::RunningTotal, name));
  // findByName ignores letter case, so its hit may be spelled differently. If "Total" stands
  // before "TOTAL", a request for "TOTAL" first meets the former and needs the exact scan. No hit
  // in any letter case means that there is no exact one either.
  if (!first || first->GetName() == name) return first;
  return nthWhere<RDRunningTotalFieldDefinition>(0, [&](auto& total) { return total.GetName() == name; });
}

RDSQLExpressionFieldDefinition* RDFieldManagerInterface::FindSQLExpressionFieldByName(
    std::string_view name) const {
  return static_cast<RDSQLExpressionFieldDefinition*>(findByName(FieldKind::SQLExpression, name));
}

RDDatabaseFieldDefinition* RDFieldManagerInterface::findColumnField(std::string_view table,
                                                                    std::string_view column) const {
  // The parts are compared as well as the joined name, since table "a.b" with column "c" and table
  // "a" with column "b.c" both join to "a.b.c".
  auto matches = [&](const RDDatabaseFieldDefinition& field) {
    return field.GetName() == column && field.GetTableAlias() == table;
  };
  auto* first = static_cast<RDDatabaseFieldDefinition*>(
      findByName(FieldKind::Database, std::string(table).append(".").append(column)));
  return !first || matches(*first) ? first : nthWhere<RDDatabaseFieldDefinition>(0, matches);
}

RDDatabaseFieldDefinition* RDFieldManagerInterface::FindDatabaseFieldByAnyName(std::string_view name) const {
  // Short names are unknown to findByName, so the whole list is scanned. The first field that fits
  // by either name wins, even if a later one fits by its full name.
  return nthWhere<RDDatabaseFieldDefinition>(0, [&](auto& field) {
    return sameFieldName(field.GetShortName(), name) || sameFieldName(field.GetFormulaName(), name);
  });
}

RDSpecialVarFieldDefinition* RDFieldManagerInterface::FindSpecialVarField(VRSpecialVarType type) const {
  return nthWhere<RDSpecialVarFieldDefinition>(0,
                                               [&](auto& field) { return field.GetSpecialType() == type; });
}

RDSummaryFieldDefinition* RDFieldManagerInterface::FindSummaryField(const RDAreaPair* pair,
                                                                    const RDReportObject* crossTab,
                                                                    const SummaryOperands& operands) const {
  // Null is a value to match here, not a wildcard: a null pair finds just summaries that have no
  // area pair.
  return nthWhere<RDSummaryFieldDefinition>(0, [&](auto& summary) {
    return summary.GetAreaPair() == pair && summary.GetCrossTab() == crossTab &&
           summary.GetOperands() == operands;
  });
}

RDGroupNameFieldDefinition* RDFieldManagerInterface::FindGroupNameField(GroupOwner owner,
                                                                        uint16_t number) const {
  return nthWhere<RDGroupNameFieldDefinition>(
      0, [&](auto& field) { return field.GetGroupKind() == owner && field.GetGroupNumber() == number; });
}

// ---- The counts

ErrorCode RDFieldManagerInterface::SaveTSLV(QMTSLVStream& stream) {
  // The indexes of further formulas would be taken for those of the definition's own.
  if (GetFormulaFieldCount() > kBuiltInFormula) return QMSetError(error::notSupported);
  FieldSink sink(stream, true);
  if (auto e = sink.Begin(kCountsTag, kRecordVersion, 1)) return e;
  if (auto e = stream.WriteShort(sortParameters)) return e;
  for (const FieldKindRow& row : std::span(kFieldKinds).first(kCountedKinds)) {
    // Fields that IsStoredField refuses are left out, so a count may be lower than the length of
    // its list.
    int64_t count =
        std::ranges::count_if(GetFields(row.kind), [](auto* field) { return IsStoredField(*field); });
    if (auto e = sink.Count(As::Word, count)) return e;
  }
  return sink.End();
}

ErrorCode RDFieldManagerInterface::ReadTSLVBody(QMTSLVStream& stream, FieldCounts& counts) {
  if (auto e = enterRecord(stream, kCountsTag)) return e;
  // A manager that already has its definition keeps it; otherwise the stream supplies one.
  if (!report_) report_ = definitionOf(stream);
  int16_t sorted;
  if (auto e = stream.ReadShort(sorted)) return e;
  // Any number but zero means sorted. The flag is set at once, so it stays changed even if a count
  // after it cannot be read.
  sortParameters = sorted;
  // Fills the counts of the first eight rows alone. The entries of the other kinds keep what the
  // caller put there.
  for (const FieldKindRow& row : std::span(kFieldKinds).first(kCountedKinds))
    if (auto e = stream.ReadWord(counts[size_t(row.kind)])) return e;
  return stream.EndReadRecord();
}

}  // namespace vr
