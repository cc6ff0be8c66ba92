/*
 * Gives each field kind one row with its numbers, its error and the function that loads a stored
 * field, so that callers can work from the kind alone: fieldKindRow finds the row, and its loader
 * reads the record. Field names are compared without regard to case. The key for an index and the
 * direct comparison rest on the same upper case and must go on agreeing. The classes of archived
 * fields are registered by name, which has to happen before an archive that names them is read.
 */
#include "report/fields/field_kinds.h"

#include "framework/base/text.h"
#include "platform/base/ascii.h"
#include "platform/base/enum_size.h"
#include "report/fields/bursting_field.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"

namespace vr {
namespace {

// The table needs a plain function for each row. With the kind as a template argument, the OLAP
// kinds share this code and still get one each.
template <FieldKind Kind>
ErrorCode loadOlap(QMTSLVStream& stream, RDFieldManager& owner, DeferredFieldReferences* deferred,
                   std::unique_ptr<RDFieldDefinition>& field) {
  return readField(makeOlapField(Kind, owner), stream, deferred, field);
}

}  // namespace

// clang-format off
constinit const std::array<FieldKindRow, kFieldKindCount> kFieldKinds = std::to_array<FieldKindRow>({
    {FieldKind::Database,        0,   115, 600, error::databaseFieldNotCreated,
     RDDatabaseFieldDefinition::CreateFromTSLV},
    {FieldKind::Formula,         '@', 119, 603, error::formulaFieldNotCreated,
     loadField<RDFormulaFieldDefinition>},
    {FieldKind::SpecialVar,      0,   120, 605, error::specialFieldNotCreated,
     loadField<RDSpecialVarFieldDefinition>},
    {FieldKind::Summary,         0,   127, 604, error::summaryFieldNotCreated,
     loadField<RDSummaryFieldDefinition>},
    {FieldKind::GroupName,       0,   121, 606, error::groupNameFieldNotCreated,
     loadField<RDGroupNameFieldDefinition>},
    {FieldKind::Parameter,       '?', 122, 607, error::parameterFieldNotCreated,
     loadField<RDPromptingVarFieldDefinition>},
    {FieldKind::RunningTotal,    '#', 128, 610, error::runningTotalNotCreated,
     loadField<RDRunningTotalFieldDefinition>},
    {FieldKind::SQLExpression,   '%', 129, 0,   error::sqlExpressionNotCreated,
     loadField<RDSQLExpressionFieldDefinition>},
    {FieldKind::OlapDimension,   0,   123, 0,   error::olapFieldNotCreated,
     loadOlap<FieldKind::OlapDimension>},
    {FieldKind::OlapGeneration,  0,   124, 0,   error::olapFieldNotCreated,
     loadOlap<FieldKind::OlapGeneration>},
    {FieldKind::OlapGridSummary, 0,   125, 0,   error::olapFieldNotCreated,
     loadOlap<FieldKind::OlapGridSummary>},
});
// clang-format on
static_assert(kFieldKindCount == enumSize<FieldKind>());

// The rows do not stand in the order of FieldKind: row 2 is SpecialVar, while 2 means Summary. So
// the row is searched for, not indexed. None and unknown numbers give null.
const FieldKindRow* fieldKindRow(FieldKind kind) {
  const auto row = std::ranges::find(kFieldKinds, kind, &FieldKindRow::kind);
  return row == kFieldKinds.end() ? nullptr : &*row;
}

std::string fieldNameKey(std::string_view name) {
  return upperText(name);
}

bool sameFieldName(std::string_view a, std::string_view b) {
  for (size_t i = 0; i < a.size() && i < b.size(); ++i) {
    // ASCII letters are compared without building strings. From the first byte above 127 in either
    // name, the rest goes through fieldNameKey; what stands before is already equal.
    if ((a[i] | b[i]) & 0x80) return fieldNameKey(a.substr(i)) == fieldNameKey(b.substr(i));
    if (upperLetter(a[i]) != upperLetter(b[i])) return false;
  }
  // "Net" and "Net 2" agree for three bytes and differ only here.
  return a.size() == b.size();
}

// A kind that is missing here counts as named, so descriptions of it are looked up by name and
// readRunningTotal does not remove it.
bool isAnonymousFormulaKind(FLFormulaKind kind) {
  using enum FLFormulaKind;
  return kind == AnonymousNumber || kind == Format || kind == RunningTotalCondition ||
         kind == AnonymousTyped || kind == AlertCondition || kind == AlertMessage;
}

void registerFieldClasses() {
  // The texts are the names that archives know the classes by, so renaming a class in the code
  // must leave its text alone.
  static const ArchivedClass kClasses[] = {
      archived<RDFieldManager>("RDFieldManager"),
      archived<RDFieldDefinition>("RDFieldDefinition"),
      archived<RDDatabaseFieldDefinition>("RDDatabaseFieldDefinition"),
      archived<RDOLAPDatabaseFieldDefinition>("RDOLAPDatabaseFieldDefinition"),
      archived<RDOLAPCrossTabFieldDefinition>("RDOLAPCrossTabFieldDefinition"),
      archived<RDFormulaFieldDefinition>("RDFormulaFieldDefinition"),
      archived<RDPromptingVarFieldDefinition>("RDPromptingVarFieldDefinition"),
      archived<RDSpecialVarFieldDefinition>("RDSpecialVarFieldDefinition"),
      archived<RDGroupNameFieldDefinition>("RDGroupNameFieldDefinition"),
      archived<RDSummaryFieldDefinition>("RDSummaryFieldDefinition"),
      archived<RDBurstingField>("RDBurstingField"),
  };
  registerArchivedClasses(kClasses);
}

}  // namespace vr
