// The fields that a report lists by their names: formulas, parameters, running totals and SQL expressions.
#pragma once
#include "report/commands/report_command.h"
#include "report/commands/snapshot.h"
#include "report/fields/field_lists.h"

namespace vr {

// Answers null if there is none. Formulas of formats, groups and the like have only labels, and are not
// found.
RDFieldDefinition* findNamedField(const RDReportDefinition&, FieldKind, std::string_view name);

// Whether formulas can name a field so: a brace or a line end would end the reference.
bool canStandInBraces(std::string_view name);
// The name with "_" for each sign that cannot stand there.
std::string nameForBraces(std::string name);

// Deletes the formula of a running total's condition once nobody uses it: no purge would take it.
void dropConditionFormula(RDFieldManager&, const FormulaReference&);

// Deletes a field that has a name, even one that is in use, and the formulas of a running total's conditions.
void removeNamedField(RDFieldDefinition&);

// What a field's own record holds, so that the field can be made as it was.
class FieldRecord {
 public:
  ErrorCode write(RDFieldDefinition&);
  // The field must be of the same kind. Its dependents hear nothing.
  ErrorCode read(RDFieldDefinition&) const;

 private:
  std::string bytes_;
  std::vector<Snapshot> named_;  // the fields that a formula or an SQL expression names
  bool isCompiled_ = false;      // A compiled formula holds its columns, even without a use.
  std::string linkedFieldName_;  // of a parameter
};

// A field that a command deletes and brings back. It gets its old place in the list, and a parameter its
// old number, by which links know it.
class KeptField {
 public:
  // Keeps the field and deletes it; its users let it go. After a failure it is still there.
  ErrorCode takeOut(RDFieldDefinition&);
  ErrorCode putBack(RDReportDefinition&) const;

 private:
  FieldKind kind_ = FieldKind::None;
  std::string name_;
  size_t place_ = 0;  // among the fields with names
  FieldRecord record_;
  Snapshot total_;            // A running total has this in place of a record, since its conditions need it.
  std::string totalHeading_;  // which the snapshot lacks
};

}  // namespace vr
