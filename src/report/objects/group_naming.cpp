/*
 * Decides whether a formula or the value of the field names a group, and fits formats to the
 * answer. NamingFormulaOf is the common test behind HasLastingNames and ShowsNumbers. For names
 * that are dates or times, fittedTo applies a group condition to a copy of a format and showsSame
 * compares the outcome; FitFormatToPeriod and KeepsFormatInNewPeriod both rest on this pair.
 * TakeFormatOfNewType handles the other changes of type.
 */
#include "report/objects/group_naming.h"

#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/whole_numbers.h"
#include "report/formats/default_formats.h"
#include "report/formats/system_formats.h"
#include "report/formats/value_formatting.h"
#include "report/objects/group_options.h"
#include "values/value_order.h"

namespace vr {

RDFormulaFieldDefinition* NamingFormulaOf(const RDGroupOptions& options) {
  RDFormulaFieldDefinition* formula = options.GetGroupNameFormula();
  // A name from another field is a formula, too.
  const int32_t source = options.groupNameSource;
  // Any source from 1 up to kNameFromFormula counts, but it takes a formula with text as well.
  // Otherwise the answer is null and the value itself is the name.
  const bool names = source > 0 && source <= RDGroupOptions::kNameFromFormula && formula;
  return names && formula->HasText() ? formula : nullptr;
}

bool HasLastingNames(const RDGroupOptions& options) {
  const RDFieldDefinition* field = options.GetConditionField();
  return field && IsStringOrMemoType(field->GetValueType()) && !NamingFormulaOf(options);
}

bool ShowsNumbers(const RDFieldDefinition& field) {
  if (!field.IsNumeric()) return false;
  const auto* name = dynamic_cast<const RDGroupNameFieldDefinition*>(&field);
  if (!name || name->GetGroupKind() != GroupOwner::Report) return true;
  const RDReportDefinition* report = field.GetReportDefinition();
  const RDGroupAreaPair* group = report ? report->GetGroupAreaPair(name->GetGroupNumber()) : nullptr;
  // If the group cannot be found, no formula is known to replace the number, so it counts as one.
  return !group || !NamingFormulaOf(group->GetGroupOptions());
}

// The format with the parts that a group with this condition shows. It is the same for any value.
static RDFieldFormat fittedTo(int32_t condition, FieldType type, const RDFieldFormat& format) {
  constexpr DateTime kAny{};
  RDFieldFormat fitted = format;
  // The call is made for what it does to the format in its last argument; the name it returns is
  // dropped.
  FLValue::GroupValueForCondition(&kAny, type, condition, false, &fitted);
  return fitted;
}

// The part that the type does not use may still be that of a former field.
static bool showsSame(const RDFieldFormat& a, const RDFieldFormat& b, FieldType type) {
  // For a Date only the date parts are compared, for a Time only the time parts, and for a
  // DateTime both must agree.
  return (type == FieldType::Time || *a.date == *b.date) && (type == FieldType::Date || *a.time == *b.time);
}

void FitFormatToPeriod(RDFieldFormat& format, const RDFieldDefinition& field) {
  const auto* name = dynamic_cast<const RDGroupNameFieldDefinition*>(&field);
  const RDGroupOptions* group =
      name && name->GetGroupKind() == GroupOwner::Report ? name->FindGroup() : nullptr;
  const FieldType type = field.GetValueType();
  if (!group || !IsMomentType(type)) return;
  RDFieldFormat fitted = fittedTo(group->GetCondition(), type, format);
  // A format that already fits stays untouched, and with it the setting that it follows the
  // system.
  if (showsSame(fitted, format, type)) return;
  fitted.common.edit().useSystemDefaults = false;  // These show whole dates.
  format = fitted;
}

bool KeepsFormatInNewPeriod(const RDFieldFormat& format, const RDFieldDefinition& field, FieldType before) {
  // The conditions are numbered in one row, with the half day last, hence the + 1 for the loop's
  // upper bound.
  constexpr int32_t kConditions = kDateTimeBySecond + int32_t(TimePeriod::HalfDay) + 1;
  const FieldType type = field.GetValueType();
  if (type != before || !field.IsGroupNameField() || !IsMomentType(type)) return false;
  RDFieldFormat usual;
  RDDefaultFieldFormats::GetInstance().CopyDefaultInto(usual, type);
  // One match with the usual format of any period is enough to say that nobody chose this one.
  for (int32_t condition = 0; condition < kConditions; ++condition)
    if (showsSame(format, fittedTo(condition, type, usual), type)) return false;
  return true;
}

// Conditions that ask for the value may not understand the new ones. They would stop the report.
static void dropFaultyConditions(RDFieldFormat& format, RDFieldDefinition& field) {
  // Each part is checked by itself, so a condition that fails in one leaves the formulas of the
  // other three in place. The error is cleared because it has been dealt with here.
  const auto check = [&](RDFormatOptionsBase& part) {
    if (!part.SetCurrentFieldValueSource(&field)) return;
    QMClearError();
    part.RemoveFormulas();
  };
  check(format.common);
  check(format.number);
  check(format.date);
  check(format.time);
}

bool TakeFormatOfNewType(RDFieldFormat& format, RDFieldDefinition& field, FieldType before) {
  const FieldType type = formatTypeOf(field);
  if (field.GetValueType() == before || (field.IsGroupNameField() && IsMomentType(type))) return false;
  // The format follows the new type first; the conditions that are left are then tried against the
  // field.
  followNewType(format, before, type);
  dropFaultyConditions(format, field);
  return true;
}

}  // namespace vr
