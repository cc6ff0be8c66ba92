/*
 * Checks the fields that a report supplies by itself or computes on the database server: special
 * fields, group names and SQL expressions. Most checks compare a field with a hand-built record,
 * either by reading the record into a field or by saving the field and comparing the outcome. The
 * others follow references, because a field passes its own use on to the fields it rests on and
 * lets go of them when that use ends.
 */
#include "report/fields/special_fields.h"

#include "field_tools.h"

using namespace vr;
using namespace vr::fieldTest;

TEST_CASE("Special fields") {
  using enum EvaluationLevel;
  // Everything expected here follows from the type number. The number 18 has no names and no
  // evaluation level, yet reading it succeeds and its values count as strings.
  const struct {
    int type;
    std::string name, keyword;
    FieldType valueType;
    EvaluationLevel level;
  } cases[] = {
      {vrSVTPrintDate, "PrintDate", "PrintDate", FieldType::Date, BeforeReading},
      {vrSVTDataTime, "DataTime", "DataTime", FieldType::Time, BeforeReading},
      {vrSVTGroupNumber, "GroupNumber", "GroupNumber", FieldType::Int32u, WhilePrinting},
      {vrSVTFilename, "File Path and Name", "Filename", FieldType::String, BeforeReading},
      {vrSVTPageNofM, "Page N of M", "PageNofM", FieldType::String, WhilePrinting},
      {18, "", "", FieldType::String, None},
  };
  TestReport report;
  for (const auto& c : cases) {
    CAPTURE(c.type);
    RDSpecialVarFieldDefinition field;
    // The stored type of its values is wrong.
    REQUIRE_FALSE(readInto(report, field, record(120, 2, {head("", FieldType::Blob, 1), compact(c.type)})));
    CHECK(field.GetFormulaName() == c.name);
    CHECK(field.GetFormulaReference() == c.keyword);
    CHECK(field.GetValueType() == c.valueType);
    CHECK(field.GetEvaluationLevel() == c.level);
  }
}

TEST_CASE("Page N of M counts the two fields that it is made of") {
  TestReport report;
  auto special = [&](VRSpecialVarType type) {
    return report.fields().FindSpecialVarField(type);
  };
  for (CountedAs as : {CountedAs::Use, CountedAs::Hold}) {
    // Both references go to the same field, yet each part is counted once: the field takes hold of
    // its parts when it is first used itself, not again for a further reference.
    FieldReference first(nullptr, special(vrSVTPageNofM), as), second(nullptr, first.get(), as);
    for (VRSpecialVarType part : {vrSVTPageNumber, vrSVTTotalPageCount}) {
      CHECK(special(part)->GetUseCount() == (as == CountedAs::Use));
      CHECK(special(part)->GetHoldCount() == (as == CountedAs::Hold));
    }
  }
  // Both references ended with the loop body, so the parts must have been released as well.
  CHECK_FALSE(special(vrSVTPageNumber)->IsUsedOrHeld());
}

TEST_CASE("Group names") {
  TestReport report;
  report.addGroup(report.field("Customers.Country"));
  report.addGroup(report.field("Orders.Date"), *LookupGroupConditionName("monthly", FieldType::Date));
  // Numbers count from 0 and names from 1. The report has two groups, so number 2 finds none: its
  // name stops after the number and its reference has empty parentheses. Groups of columns and
  // rows have no formula reference at all.
  const struct {
    GroupOwner owner;
    uint16_t number;
    std::string name, reference;
    FieldType type = FieldType::String;
  } cases[] = {
      {GroupOwner::Report, 0, "Group #1 Name: Customers.Country", "GroupName ({Customers.Country})"},
      {GroupOwner::Report, 1, "Group #2 Name: Orders.Date", "GroupName ({Orders.Date}, \"monthly\")",
       FieldType::Date},
      {GroupOwner::Report, 2, "Group #3 Name", "GroupName ()"},
      {GroupOwner::Column, 0, "Column #1 Name", ""},
      {GroupOwner::Row, 1, "Row #2 Name", ""},
  };
  for (const auto& c : cases) {
    RDGroupNameFieldDefinition field(&report.fields(), c.owner, c.number);
    std::string name;
    CHECK(field.GetNameAndValueType(name) == c.type);
    CHECK(name == c.name);
    CHECK(field.GetFormulaReference() == c.reference);
    // The record says String and 255 even for the monthly group, whose values are dates; the type
    // comes from the group, not from the record.
    CHECK(isSavedAs(
        report, field,
        record(121, 2, {head("", FieldType::String, 255), compact(c.owner), word(c.number), text("")})));
  }
}

TEST_CASE("A group name ends with its last use") {
  TestReport report;
  RDGroupNameFieldDefinition* name = nullptr;
  REQUIRE_FALSE(report.fields().GetGroupNameField(GroupOwner::Report, 0, name));
  // The reference that use returns is a temporary, so it ends with this statement and takes the
  // field along. The pointer must not be followed afterwards.
  use(*name);
  CHECK(report.fields().GetFields(FieldKind::GroupName).empty());
}

TEST_CASE("An SQL expression that was stored as valid uses its columns, and follows them") {
  TestReport report;
  RDFieldDefinition& name = report.field("Customers.Name");
  const Value named = reference("Customers.Name", FieldKind::Database, 0);
  auto stored = [](const Value& field) {
    return record(129, 4,
                  {head("Upper", FieldType::String, 41), text("UPPER(Name)"), word(1), word(1), field});
  };
  RDSQLExpressionFieldDefinition expression(&report.fields());
  // A special field cannot be a column of the expression, so the record is refused. The same
  // object can then read a good record.
  CHECK(readInto(report, expression, stored(reference("", FieldKind::SpecialVar, 0))) ==
        error::unsupportedVersion);
  REQUIRE_FALSE(readInto(report, expression, stored(named)));
  CHECK(name.IsUsed());
  CHECK(isSavedAs(report, expression, stored(named)));

  const RDReportDefinition::BusyScope busy(report.definition());
  Listener listener(expression);
  CHECK(expression.IsValid());
  // A new length of the column may change the type of the expression, so its validity lapses.
  // Dependents hear that it is stale, not the hint that the column sent.
  name.NotifyDependents(HintValueLengthChanged);
  CHECK(listener.heard() == Hints{HintStale});
  CHECK_FALSE(expression.IsValid());
  CHECK(expression.changed);

  // The test case runs again from its top for each subcase, so both start with a fresh report and
  // a stale expression.
  SUBCASE("Its last use goes") {
    // The expression is a local and outlives its last use, so it must release its column at this
    // point and not just when it is destroyed.
    listener.field.Set(nullptr);
    CHECK_FALSE(name.IsUsed());
  }
  SUBCASE("The column goes") {
    report.database().dropColumn("Customers.Name");
    CHECK(expression.GetReferencedFields().empty());
  }
}

TEST_CASE("An SQL expression that does not compile stays invalid") {
  TestReport report;
  RDSQLExpressionFieldDefinition expression(&report.fields(), "Upper");
  Listener listener(expression);
  expression.SetExpressionText("UPPER(");
  // Setting the same text again is no change, so listeners hear one hint for the two calls.
  expression.SetExpressionText("UPPER(");
  CHECK(listener.heard() == Hints{HintTextChanged});
  CHECK(expression.Check() == error::sqlExpressionNotCompiled);
  CHECK_FALSE(expression.IsValid());
}
