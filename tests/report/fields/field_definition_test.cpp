/*
 * Exercises what field definitions of different kinds have in common: counting uses and holds,
 * telling dependents about changes, deriving names and headings, and writing records and
 * descriptors. Fields come from a test report, which collects the change notices, or are built
 * directly where a test needs one by itself. Listeners gather the hints that a field sends, so
 * they are attached before the step under test. The bursting-field cases at the end wrap another
 * field and follow its fate.
 */
#include "field_tools.h"
#include "report/definition/change.h"
#include "report/fields/bursting_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"

using namespace vr;
using namespace vr::fieldTest;

TEST_CASE("A field that is of no kind is a string without a level, a name or a reference") {
  RDFieldDefinition field;
  CHECK(field.GetValueType() == FieldType::String);
  CHECK(field.GetLength() == 255);
  CHECK(field.GetEvaluationLevel() == EvaluationLevel::None);
  CHECK(field.GetFormulaReference() == "");
}

TEST_CASE("The document hears of a field's first use and of its last") {
  TestReport report;
  RDFieldDefinition& amount = report.field("Orders.Amount");
  FieldReference first = use(amount), second = use(amount), held(nullptr, &amount, CountedAs::Hold);
  // Dropping one of two uses is not announced. The hold, which lasts through the test, does not
  // keep the field in use, so ChangeFieldUnused follows the second release.
  first.Set(nullptr);
  CHECK(report.changes == std::vector<int32_t>{ChangeFieldUsed});
  second.Set(nullptr);
  CHECK(report.changes == std::vector<int32_t>{ChangeFieldUsed, ChangeFieldUnused});
}

TEST_CASE("Uses are counted beyond 65,535") {
  RDFieldDefinition field;
  // A 16-bit counter would be back at 0 after 65,536 uses, and the field would pass for unused.
  for (int i = 0; i < 65536; ++i) field.AddUse();
  CHECK(field.IsUsed());
}

TEST_CASE("A field that ends tells its dependents, and all references to it become null") {
  auto field = std::make_unique<RDFieldDefinition>();
  Listener listener(*field);
  FieldReference held(nullptr, field.get(), CountedAs::Hold);
  // The references outlive the field. They have to be null by then, or their own end would release
  // a field that no longer exists.
  field.reset();
  CHECK(listener.heard() == Hints{HintDeleted});
  CHECK_FALSE(listener.field);
  CHECK_FALSE(held);
}

TEST_CASE("Names of each kind") {
  TestReport report;
  RDSQLExpressionFieldDefinition expression(&report.fields(), "Upper");
  RDRunningTotalFieldDefinition total(&report.fields(), {}, "Total", nullptr, nullptr);
  RDSpecialVarFieldDefinition pages(&report.fields(), vrSVTTotalPageCount);
  // A sign before the name tells the kind and is left out of the heading. A parameter beginning
  // with & is the exception: the sign belongs to its name, replaces the question mark and stays in
  // the heading. The special field is referred to without braces or spaces.
  const struct {
    const RDFieldDefinition& field;
    std::string formulaName, shortName, reference, heading;
  } cases[] = {
      {report.field("Orders.Amount"), "Orders.Amount", "Amount", "{Orders.Amount}", "Amount"},
      {report.addFormula("Net", "1"), "@Net", "@Net", "{@Net}", "Net"},
      {report.addParameter("Since", FieldType::Date), "?Since", "?Since", "{?Since}", "Since"},
      {report.addParameter("&Latest", FieldType::String), "&Latest", "&Latest", "{&Latest}", "&Latest"},
      {total, "#Total", "#Total", "{#Total}", "Total"},
      {expression, "%Upper", "%Upper", "{%Upper}", "Upper"},
      {pages, "Total Page Count", "Total Page Count", "TotalPageCount", "Total Page Count"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.formulaName);
    CHECK(c.field.GetFormulaName() == c.formulaName);
    CHECK(c.field.GetShortName() == c.shortName);
    CHECK(c.field.GetFormulaReference() == c.reference);
    CHECK(c.field.GetColumnHeading() == c.heading);
  }
}

TEST_CASE("A heading that is the default follows a new name; another one stays") {
  TestReport report;
  // The comparison with the name heeds case: net is not Net, so it counts as a heading of its own
  // and survives the renaming.
  for (auto [heading, afterwards] : {std::pair{"Net", "Gross"}, {"net", "net"}}) {
    RDFormulaFieldDefinition formula(&report.fields(), "Net", {});
    formula.SetColumnHeading(heading);
    Listener listener(formula, CountedAs::Nothing);
    formula.SetName("Gross");
    // Setting the same name again changes nothing and sends no second hint.
    formula.SetName("Gross");
    CHECK(formula.GetColumnHeading() == afterwards);
    CHECK(listener.heard() == Hints{HintNameChanged});
  }
}

TEST_CASE("A stored heading that equals the name is no heading") {
  TestReport report;
  RDFieldDefinition field;
  REQUIRE_FALSE(readInto(report, field, head("Net", FieldType::Currency, 8, "Net")));
  CHECK(isSavedAs(report, field, head("Net", FieldType::Currency, 8)));
  CHECK(readInto(report, field, record(113, 2, {}, 0x701)) == error::unsupportedVersion);
  CHECK(readInto(report, field, record(114, 2, {})) == error::recordNotFound);
}

TEST_CASE("Descriptors") {
  TestReport report;
  report.database().table("Customers").kind =
      TableKind::Flat;  // The columns of a flat table are known early.
  report.database().verifyUnnoticed();
  const FieldReference id = use(report.field("Customers.Id"));
  const FieldReference net = use(report.addFormula("Net", "{Orders.Amount}"));
  RDGroupNameFieldDefinition group(&report.fields(), GroupOwner::Report, 2);
  RDSpecialVarFieldDefinition date(&report.fields(), vrSVTDataDate);
  RDSQLExpressionFieldDefinition expression(&report.fields(), "E");
  auto body = [](std::string name, std::string shortName, FieldType type, int length, std::string heading) {
    return all({text(name), text(shortName), compact(type), compact(length), text(heading)});
  };
  auto descriptor = [](uint16_t tag, Values values) {
    return record(tag, 2, values, 1360);
  };
  // The group index counts from zero, so index 2 reads Group #3 in the name, while the descriptor
  // stores the 2 itself.
  const std::string groupName = "Group #3 Name";
  // The formula takes its type and length from Orders.Amount, which it refers to. The SQL
  // expression is written as a bare body without a record around it.
  const std::pair<const RDFieldDefinition&, Value> cases[] = {
      {*id,
       descriptor(600, {body("Customers.Id", "Id", FieldType::Int32s, 4, "Id"), text("Customers"), byte(3)})},
      {*net, descriptor(603, {body("@Net", "@Net", FieldType::Currency, 8, "Net"), compact(0), compact(0),
                              byte(3)})},
      {date,
       descriptor(605, {body("DataDate", "DataDate", FieldType::Date, 4, "DataDate"), compact(4), byte(0)})},
      {group, descriptor(606, {body(groupName, groupName, FieldType::String, 255, groupName), compact(0),
                               compact(2), text(""), byte(0)})},
      {report.addParameter("P", FieldType::Time),
       descriptor(607, {body("?P", "?P", FieldType::Time, 4, "P"), byte(0)})},
      {expression, body("%E", "%E", FieldType::String, 255, "E")},
  };
  for (const auto& c : cases) {
    CAPTURE(c.first.GetFormulaName());
    CHECK(written(report, [&](QMTSLVStream& to) { return c.first.SaveDescriptorTSLV(to); }) ==
          recordBytes(report, c.second));
  }
}

TEST_CASE("A bursting field compares date-times exactly, and goes with its field") {
  TestReport report;
  RDBurstingField bursting, other;
  bursting.SetField(&report.field("Orders.Stamp"));
  CHECK(bursting.GetOption() == 8);
  bursting.SetField(&report.field("Customers.Name"));
  CHECK(bursting.GetOption() == 0);
  CHECK_FALSE(bursting.IsEqual(&other));
  other.SetField(bursting.GetField());
  CHECK(bursting.IsEqual(&other));
  CHECK_FALSE(bursting.IsEqual(bursting.GetField()));

  // The listener needs some field to start from, and this one stays silent. The hint it hears
  // comes from the bursting field, which passes on the end of the field it wraps.
  RDFieldDefinition nothing;
  Listener listener(nothing);
  bursting.AddDependent(&listener);
  report.database().dropColumn("Customers.Name");
  CHECK(bursting.GetField() == nullptr);
  CHECK(listener.heard() == Hints{HintDeleted});
}

TEST_CASE("A bursting field is stored in records and in archives") {
  TestReport report;
  RDBurstingField bursting;
  bursting.SetField(&report.field("Orders.Stamp"));
  CHECK(isSavedAs(report, bursting,
                  record(332, 1, {reference("Orders.Stamp", FieldKind::Database, 0)}, 0x701)));

  // The cases are a date-time, no field at all, and a parameter whose name of 300 characters
  // exceeds what a single length byte can count. Both ways of loading must find the report's
  // existing field, not build a copy, and the option is 8 for the date-time alone.
  RDFieldDefinition* fields[] = {bursting.GetField(), nullptr,
                                 &report.addParameter(std::string(300, 'p'), FieldType::Date)};
  for (RDFieldDefinition* field : fields) {
    bursting.SetField(field);
    std::unique_ptr<RDBurstingField> read, copied;
    REQUIRE_FALSE(report.read(written(report, [&](QMTSLVStream& to) { return bursting.SaveTSLV(to); }),
                              [&](QMTSLVStream& from) { return RDBurstingField::LoadTSLV(from, read); }));
    REQUIRE_FALSE(stored::fromArchive(
        stored::asArchive([&](QMArchive& to) { return bursting.WriteArchive(to); }),
        [&](QMArchive& from) { return RDBurstingField::ReadArchive(from, report.fields(), copied); }));
    CHECK(read->GetField() == field);
    CHECK(copied->GetField() == field);
    CHECK(read->GetOption() == (field == fields[0] ? 8 : 0));
  }
}
