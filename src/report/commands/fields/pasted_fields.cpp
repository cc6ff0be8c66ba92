/*
 * Finds out which named fields a paste has brought into a report, so that they can be taken out
 * and put back later. It compares the named fields before and after the reading and lists the new
 * ones by kind and name. Taking out walks that list backwards and fills the kept form of each
 * field; putting back walks it forwards and uses that form, so it has to come after a taking out.
 * The list itself stays as it is through both.
 */
#include "report/commands/fields/pasted_fields.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <unordered_set>

#include "report/commands/command_steps.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_descriptions.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/objects/home_report.h"

namespace vr {
namespace {

// The order of the rows is the order in which fields are visited, and so the order of fields_ too:
// new formulas stand before new parameters, whichever was read first.
constexpr struct {
  FieldKind kind;
  ChangeCode comes, goes;  // what the report's views hear
} kNamedKinds[] = {
    {FieldKind::Formula, ChangeFormulaAdded, ChangeFormulaAdded},
    {FieldKind::Parameter, ChangeParameterAdded, ChangeParameterAdded},
    {FieldKind::RunningTotal, ChangeRunningTotalAdded, ChangeRunningTotalDeleted},
    {FieldKind::SQLExpression, ChangeSQLExpressionAdded, ChangeSQLExpressionAdded},
};

// Leaves out formulas of formats and the like, which have only labels.
template <class Visit>
void forEachNamedField(const RDReportDefinition& report, Visit visit) {
  // A field counts only if a search for its name leads back to that very field.
  for (const auto& row : kNamedKinds)
    for (const RDFieldDefinition* field : report.GetFieldManager().GetFields(row.kind))
      if (findNamedField(report, row.kind, field->GetName()) == field) visit(row.kind, *field);
}

}  // namespace

ErrorCode PastedFields::gather(RDReportDefinition& report, const DataObject& data,
                               const std::function<ErrorCode()>& read) {
  // Fields are told apart by address, so a field that was there before does not count as new even
  // if the pasted data names it.
  std::unordered_set<const RDFieldDefinition*> before;
  forEachNamedField(report, [&](FieldKind, const RDFieldDefinition& field) { before.insert(&field); });
  const auto readAll = [&]() -> ErrorCode {
    std::optional<ForeignFields> foreign;
    // Lives until readAll returns, and so spans both the reading and the removal after a failure.
    if (!comeFrom(data, report)) foreign.emplace();
    // The failure is held back until the new fields are listed. If the reading brings two formulas
    // and then fails, both must be in fields_ for removeAll to find them.
    const ErrorCode failure = guarded(read);
    fields_.clear();
    forEachNamedField(report, [&](FieldKind kind, const RDFieldDefinition& field) {
      if (!before.contains(&field)) fields_.push_back({kind, field.GetName(), {}});
    });
    return failure ? recoverFrom(failure, *report.GetDocument(), [&] { return removeAll(report); }) : 0;
  };
  if (auto e = followers_.keepDuringArrival(report, readAll)) {
    // With an empty list, a later takeOut or putBack does nothing.
    fields_.clear();
    return e;
  }
  tell(report, Coming);
  return 0;
}

ErrorCode PastedFields::removeAll(const RDReportDefinition& report) {
  // The last to come is the first to go. A name that is not found is passed over, and the first
  // failure ends the walk.
  for (Field& field : std::views::reverse(fields_))
    if (RDFieldDefinition* found = findNamedField(report, field.kind, field.name))
      if (auto e = field.kept.takeOut(*found)) return e;
  return 0;
}

ErrorCode PastedFields::takeOut(RDReportDefinition& report) {
  if (fields_.empty()) return 0;
  if (auto e = removeAll(report)) return e;
  // The followers are restored only after the fields have gone.
  if (auto e = followers_.restore(report)) return e;
  tell(report, Going);
  return 0;
}

ErrorCode PastedFields::putBack(RDReportDefinition& report) {
  if (fields_.empty()) return 0;
  const auto putAllBack = [&]() -> ErrorCode {
    for (const Field& field : fields_)
      if (auto e = field.kept.putBack(report)) return e;
    return 0;
  };
  if (auto e = followers_.keepDuringArrival(report, putAllBack)) return e;
  tell(report, Coming);
  return 0;
}

void PastedFields::tell(RDReportDefinition& report, Moment moment) const {
  // Sends one change for each kind, however many fields it has: three formulas and a running total
  // give ChangeFormulaAdded once and ChangeRunningTotalAdded once.
  for (const auto& row : kNamedKinds)
    if (std::ranges::count(fields_, row.kind, &Field::kind))
      report.Changed(moment == Coming ? row.comes : row.goes);
}

}  // namespace vr
