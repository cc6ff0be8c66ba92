// Fields as the archives of older reports have them.
#include "field_tools.h"
#include "formula/builtins/business_calendar.h"

using namespace vr;
using namespace vr::fieldTest;
using stored::hex;
using stored::newClass;

namespace {

// Numbers go low byte first: "00 05" is version 0x0500, and the "01 05" further down is 0x0501.
const std::string kVersion = hex("00 05");

// The length goes in front as a single byte, so the texts have to stay short: "Amount" becomes 06
// and its six letters.
std::string counted(std::string text) {
  return char(text.size()) + text;
}

// A field's base, whose manager is the first object of the archive.
std::string base(std::string_view className, std::string name, std::string typeAndLength) {
  return newClass(className) + kVersion + counted(name) + hex(typeAndLength) + hex("01 00") + counted(name);
}

// The length counts the closing zero byte: for "Orders.Amount" it is 13 + 1 = 14, written as 0E
// 00. The high byte is fixed at 0, so a name can have at most 254 bytes.
std::string columnKey(const std::string& name) {
  return hex("08 10") + char(name.size() + 1) + '\0' + name + '\0';
}

const std::string kAmount = base("RDDatabaseFieldDefinition", "Amount", "07 00 08 00") + kVersion + kVersion +
                            columnKey("Orders.Amount");

ErrorCode readFields(TestReport& report, const std::string& bytes,
                     std::initializer_list<RDFieldDefinition**> fields) {
  return stored::fromArchive(bytes, [&](QMArchive& archive) -> ErrorCode {
    // The manager has to be entered before a field is read, because the base of a field refers to
    // it as an object the archive already knows.
    archive.MapObject(&report.fields());
    for (RDFieldDefinition** field : fields)
      if (auto e = RDFieldDefinition::ReadArchived(archive, *field)) return e;
    return 0;
  });
}

}  // namespace

TEST_CASE("Archived fields of each kind") {
  // `name` is what formulas call the field, not the name in its base: Amount becomes Orders.Amount
  // through its column key, and the special field with an empty name becomes DataDate.
  const struct {
    std::string bytes, name;
    FieldType type;
  } cases[] = {
      {kAmount, "Orders.Amount", FieldType::Currency},
      {base("RDOLAPDatabaseFieldDefinition", "Name", "0B 00 29 00") + kVersion + kVersion +
           columnKey("Customers.Name") + hex("01 05  01 00") + counted("m") + hex("01 00 04 00  01 00 01 00"),
       "Customers.Name", FieldType::String},
      {base("RDSpecialVarFieldDefinition", "", "09 00 04 00") + kVersion + hex("04 00"), "DataDate",
       FieldType::Date},
      {base("RDGroupNameFieldDefinition", "", "0B 00 FF 00") + kVersion + hex("02 00 03 00 00"),
       "Row #4 Name", FieldType::String},
      {base("RDSummaryFieldDefinition", "", "07 00 08 00") + kVersion + hex("00 00 00 00") + kAmount +
           hex("01 00 00 00"),
       "Avg of Orders.Amount", FieldType::Currency},
  };
  for (const auto& c : cases) {
    CAPTURE(c.name);
    TestReport report;
    RDFieldDefinition* field = nullptr;
    REQUIRE_FALSE(readFields(report, c.bytes, {&field}));
    CHECK(field->GetFormulaName() == c.name);
    CHECK(field->GetValueType() == c.type);
    // Every shorter beginning of the bytes, from none at all up to one byte less than the whole,
    // has to end in an error.
    for (size_t length = 0; length < c.bytes.size(); ++length)
      CHECK(readFields(report, c.bytes.substr(0, length), {&field}));
  }
}

TEST_CASE("An archived formula brings its fields along, and later references find them") {
  TestReport report;
  // The last two bytes refer to an object already read. Classes and objects share one count: the
  // manager is 1, the formula's class and object are 2 and 3, those of Amount 4 and 5.
  const std::string bytes =
      base("RDFormulaFieldDefinition", "Net", "07 00 08 00") + kVersion + counted("{Orders.Amount}") +
      hex("00 00 00 00  01 00 00 00 00 00 00 00 00 00  01 00 00 00") + kAmount + kVersion + hex("05 00");
  RDFieldDefinition *formula = nullptr, *amount = nullptr;
  REQUIRE_FALSE(readFields(report, bytes, {&formula, &amount}));
  CHECK(formula->GetEvaluationLevel() == EvaluationLevel::WhileReading);
  // Pointers are compared, so the formula must hold the very field that the second read returned,
  // not just an equal one.
  CHECK(dynamic_cast<RDFormulaFieldDefinition&>(*formula).GetReferencedFields() == std::vector{amount});
}

TEST_CASE("Archived parameters, by their version") {
  const std::string start = base("RDPromptingVarFieldDefinition", "P", "02 00 02 00");
  const std::string common = hex("09 00") + counted("Which?") + hex("00 00") + kAmount + hex("02 00");
  const std::string oneValue = hex("01 00  02 00 07 00");
  // Later versions add to the end: 0x0500 stops after the common part, 0x0501 brings default
  // values, and 0x0502 also says whether editing is disallowed.
  const struct {
    std::string bytes;
    size_t defaults;
    bool fixed;
  } cases[] = {
      {start + hex("00 05") + common, 0, false},
      {start + hex("01 05") + common + oneValue, 1, false},
      {start + hex("02 05") + common + oneValue + hex("01 00"), 1, true},
  };
  TestReport report;
  RDFieldDefinition* field = nullptr;
  for (const auto& c : cases) {
    REQUIRE_FALSE(readFields(report, c.bytes, {&field}));
    const ParameterSettings& settings = dynamic_cast<RDPromptingVarFieldDefinition&>(*field).settings();
    CHECK(settings.prompt == "Which?");
    CHECK(settings.linkedFieldName == "Orders.Amount");
    CHECK(settings.defaults.size() == c.defaults);
    CHECK(settings.disallowEditing == c.fixed);
  }
  // Version 0x0504 is refused with an error of its own, although the common part follows as usual.
  CHECK(readFields(report, start + hex("04 05") + common, {&field}) == error::parameterFieldNotStored);
}

TEST_CASE("Fields are not written as archived objects, nor read in other versions") {
  TestReport report;
  QMMemFile file;
  QMArchive archive(file, QMArchive::store);
  CHECK(report.field("Orders.Amount").SerializeEx(archive) == error::notSupported);
  RDFieldDefinition* field = nullptr;
  CHECK(readFields(report, newClass("RDFieldDefinition") + hex("01 05"), {&field}) ==
        error::unsupportedVersion);
}

TEST_CASE("A set of days in an archive") {
  const std::string bytes = hex("00 06  2A 00 00 00  07 00 00 00  04 00 00 00  01 00 00 00  09");
  RDBusinessCalendar days;
  // One function serves reading and writing, and the archive's direction decides which. So the
  // bytes written can be compared with those that were read.
  auto transfer = [&](QMArchive& archive) {
    return days.SerializeEx(archive);
  };
  REQUIRE_FALSE(stored::fromArchive(bytes, transfer));
  // With a negative second argument the list runs back from the start, so 10 comes before 7.
  CHECK(days.GetBusinessDays(10, -5) == std::vector{10, 7});
  CHECK(stored::asArchive(transfer) == bytes);
  CHECK(stored::fromArchive(hex("01 06"), transfer) == 14598);
}
