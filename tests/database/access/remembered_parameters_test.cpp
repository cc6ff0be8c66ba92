#include "database/access/remembered_parameters.h"

#include "database/access/database_dialogs.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"

namespace vr {
namespace {

DBParamDesc integerParam(std::string name, const char* value = nullptr) {
  DBParamDesc param{
      .sqlType = SQLDataType::Integer, .name = std::move(name), .nullAllowed = true, .isNull = true};
  param.SetValueKind();
  if (value) param.ParseValueText(value);
  return param;
}

std::string valueTextsOf(const DBParamList& params) {
  std::string text;
  for (const DBParamDesc& param : params)
    text += (text.empty() ? "" : " ") + param.FormatValueText().value_or("?");
  return text;
}

PhysDbParamValue amountValue(double units) {
  const double hundredths = units * kNumberScale;
  return {.value = std::string(reinterpret_cast<const char*>(&hundredths), sizeof hundredths)};
}

// The procedure "p" has been opened once, with a = 1 and b = 2.
struct RememberingReport : DatabaseDialogs {
  RememberingReport() { REQUIRE(sync({integerParam("a", "1"), integerParam("b", "2")}) == "1 2"); }
  ~RememberingReport() override { SetDatabaseDialogs(before); }

  // The user sets the last parameter to 9, and then answers.
  ErrorCode EnterParameterValues(const std::vector<DSPromptingVarValue*>& values) override {
    prompts++;
    lastPrompt = values.back()->GetField()->settings().prompt;
    values.back()->SetSingleValue(amountValue(9).value.data());
    return answer;
  }

  std::string sync(DBParamList params, const DBParameterSync& how = {}) {
    result = SyncStoredProcParams(connection, "p", params, how);
    return valueTextsOf(params);
  }
  std::string remembered() { return sync({integerParam("a"), integerParam("b")}); }

  DBConnectionRecord connection;
  ErrorCode answer = 0, result = 0;
  int prompts = 0;
  std::string lastPrompt;
  DatabaseDialogs* const before = SetDatabaseDialogs(this);
};

}  // namespace

TEST_CASE_FIXTURE(RememberingReport,
                  "Parameters keep their values by name, and those that are gone lose them") {
  CHECK(sync({integerParam("b"), integerParam("c", "3")}) == "2 3");
  CHECK(remembered() == "VRWNull 2");
  CHECK(sync({integerParam("a", "5"), integerParam("b")}, {.useDriverValues = true}) == "5 VRWNull");
  CHECK(remembered() == "5 VRWNull");

  const DBParamList given = {integerParam("b", "7")};
  CHECK(sync({integerParam("a"), integerParam("b")}, {.mayPrompt = true, .callerValues = &given}) == "5 7");
  CHECK(prompts == 0);
}

TEST_CASE_FIXTURE(RememberingReport,
                  "A further procedure has the others' value for what its caller leaves out") {
  const DBParamList given = {integerParam("c", "3")};
  DBParamList params = {integerParam("a"), integerParam("c"), integerParam("d")};
  REQUIRE(SyncStoredProcParams(connection, "q", params, {.mayPrompt = true, .callerValues = &given}) == 0);
  CHECK(valueTextsOf(params) == "1 3 VRWNull");
  CHECK(prompts == 0);
}

TEST_CASE_FIXTURE(RememberingReport,
                  "Kept values are asked for only beside a new parameter, and a cancel changes nothing") {
  connection.changeKind = DBChangeKind::ValuesKept;
  CHECK(sync({integerParam("a"), integerParam("b")}, {.mayPrompt = true}) == "1 2");
  CHECK(prompts == 0);

  answer = error::userCancelled;
  CHECK(sync({integerParam("c"), integerParam("a")}, {.mayPrompt = true}) == "VRWNull VRWNull");
  CHECK(result == error::userCancelled);
  CHECK(remembered() == "1 2");

  answer = 0;
  CHECK(sync({integerParam("a"), integerParam("c")}, {.mayPrompt = true}) == "1 9");
}

TEST_CASE_FIXTURE(RememberingReport,
                  "A parameter without a value gets a default, and an exact one keeps its digits") {
  DBParamDesc required = integerParam("required");
  required.nullAllowed = false;
  DBParamDesc exact{.sqlType = SQLDataType::Numeric, .name = "exact", .valueKind = FieldType::Number};
  exact.ParseValueText("12345678901234567.50");
  CHECK(sync({required, exact}) == "0 12345678901234567.50");
}

TEST_CASE_FIXTURE(RememberingReport,
                  "A type that reports lack is refused, and one that cannot be asked for is not remembered") {
  DBParamDesc odd = integerParam("odd");
  odd.valueKind = FieldType::Blob;
  DialogScript::answer("not supported as a parameter data type", IDOK);
  sync({odd});
  CHECK(result == error::notImplemented);
  CHECK(DialogScript::failures() == "");
  CHECK(remembered() == "1 2");

  odd.valueKind = FieldType::Unknown;
  DBParamList params = {odd};
  CHECK(SyncStoredProcParams(connection, "q", params, {.mayPrompt = true}) == 0);
  CHECK(connection.parameterSets.size() == 1);
}

TEST_CASE_FIXTURE(RememberingReport, "Values that cannot be read are refused, and the set keeps its own") {
  DBParamDesc damaged = integerParam("a");
  damaged.SetValues("x");  // An integer has four bytes.
  sync({damaged, integerParam("b")}, {.useDriverValues = true});
  CHECK(result == error::invalidParameterValues);
  const DBParamList given = {damaged};
  sync({integerParam("a"), integerParam("b")}, {.callerValues = &given});
  CHECK(result == error::invalidParameterValues);
  CHECK(remembered() == "1 2");
}

TEST_CASE_FIXTURE(RememberingReport, "The values of a parameter field reach the set and the tables") {
  DBTableRecord& table = connection.Append({.kind = TableKind::StoredProcedure});
  table.parameters = DBParamList{integerParam("a", "100"), integerParam("b", "200")};
  bool changed = true;
  REQUIRE(ApplyParamFieldValues(connection, "a", std::array{amountValue(1)}, changed) == 0);
  CHECK_FALSE(changed);
  CHECK(valueTextsOf(*table.parameters) == "100 200");

  REQUIRE(ApplyParamFieldValues(connection, "a", std::array{amountValue(4)}, changed) == 0);
  CHECK(changed);
  REQUIRE(ApplyParamFieldValues(connection, "b", {}, changed) == 0);
  CHECK(valueTextsOf(*table.parameters) == "4 VRWNull");
  CHECK(ApplyParamFieldValues(connection, "a", std::array{amountValue(1e20)}, changed) ==
        error::invalidParameterValues);
  CHECK(remembered() == "4 VRWNull");

  SetStoredProcParamValue(connection, "a", "p", nullptr);
  SetStoredProcParamValue(connection, "b", "p", amountValue(6).value.data());
  CHECK(remembered() == "VRWNull 6");
}

TEST_CASE_FIXTURE(RememberingReport, "A value never reaches a parameter of that name with another type") {
  DBParamDesc text{.sqlType = SQLDataType::LongVarChar, .name = "a", .valueKind = FieldType::String};
  text.ParseValueText("north");
  DBTableRecord& table = connection.Append({.kind = TableKind::StoredProcedure});
  table.parameters = DBParamList{text};
  REQUIRE(SyncStoredProcParams(connection, "other", *table.parameters) == 0);
  for (const bool isNew : {true, false}) {
    bool changed = !isNew;
    CHECK(ApplyParamFieldValues(connection, "a", std::array{amountValue(4)}, changed) == 0);
    CHECK(changed == isNew);
    CHECK(valueTextsOf(*table.parameters) == "north");
  }
}

TEST_CASE_FIXTURE(RememberingReport,
                  "A parameter is asked for as the report's field says, until its set is pruned") {
  const RDPromptingVarFieldDefinition source(nullptr, "b", FieldType::Number,
                                             {.prompt = "How many?", .multipleValues = true});
  UpdateStoredProcParamFields(connection, "b", source);
  CHECK(remembered() == "1 2");
  sync({integerParam("a"), integerParam("b")}, {.mayPrompt = true});
  CHECK(lastPrompt == "How many?");

  PruneStoredProcParamSets(connection, std::array{std::string("p")});
  CHECK(remembered() == "1 9");
  PruneStoredProcParamSets(connection, std::array{std::string("P")});
  CHECK(remembered() == "VRWNull VRWNull");
}

TEST_CASE_FIXTURE(RememberingReport, "A parameter's name alone means the first procedure that has it") {
  DBParamList ofOther = {integerParam("b", "5"), integerParam("c", "6")};
  REQUIRE(SyncStoredProcParams(connection, "other", ofOther) == 0);
  REQUIRE(FindParamField(connection, "c"));
  CHECK(FindParamField(connection, "c")->GetValueType() == FieldType::Number);
  CHECK(!FindParamField(connection, "C"));
  CHECK(!CheckParamValues(connection, "C"));

  SetParamFieldValue(connection, "b", amountValue(7).value.data());
  CHECK(CheckParamValues(connection, "b").value().at(0).value == amountValue(7).value);
  SetParamFieldValue(connection, "a", nullptr);
  CHECK(remembered() == "VRWNull 7");
  REQUIRE(SyncStoredProcParams(connection, "other", ofOther) == 0);
  CHECK(valueTextsOf(ofOther) == "5 6");
}

}  // namespace vr
