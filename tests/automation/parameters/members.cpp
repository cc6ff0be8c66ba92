/*
 * Drives a report's parameter fields by member name, as a script does, and compares the returned
 * statuses and the state left behind. Asked holds a fresh report with its parameter list, and its
 * add() returns a client for a new parameter, on which the tests put properties and call methods.
 * Several refused calls are followed by reads of values, type or counts, which shows what a
 * refusal leaves alone. Some tables start a new report for a row, while the one about values and
 * ranges sends a single parameter through its steps, so there the order of rows matters.
 */
#include "automation/parameters/parameter_fields.h"
#include "dates.h"
#include "framework/objects/automation_error.h"
#include "output/print/print_export_job.h"
#include "report/definition/change.h"
#include "support/client.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Members are initialised in this order: the list is made from the report's document and the
// client from the list, so they can't be swapped.
struct Asked {
  TestReport report;
  Kept<CMParameterFieldDefinitions> list = makeKept<CMParameterFieldDefinitions>(report.document());
  NamedClient parameters{*list};

  NamedClient add(const char* name, VRFieldValueType type) const {
    return NamedClient(parameters("Add", {name, int32_t(type)}));
  }
};

// Reads the defaults by an index that starts at 1 and joins them with single spaces: 1 and 6 give
// "1 6", none gives an empty string.
std::string defaultsOf(const NamedClient& parameter) {
  std::string texts;
  for (int32_t i = 1; i <= parameter("NumberOfDefaultValues").iVal; ++i)
    texts += (i > 1 ? " " : "") + parameter("GetNthDefaultValue", {i}).text();
  return texts;
}

const HRESULT kOutOfRange = automationStatus(error::parameterOutOfRange),
              kWrongOrder = automationStatus(error::parameterMinimumAboveMaximum),
              kExists = automationStatus(error::parameterValueExists);

}  // namespace

TEST_CASE("A parameter takes what fits its type and its limits") {
  // An empty Variant has a vt of 0, which the loop below takes as "set no limit".
  const Variant none;
  // Limits are inclusive: 10 passes a maximum of 10, while 3601 seconds fail one of 3600. For
  // strings they bound the length, so "abcde" with 5 characters fails a maximum of 4. Types are
  // strict as well: true is no number, 1 is no boolean, and a date field refuses a day that
  // carries 60 seconds.
  const struct {
    VRFieldValueType type;
    Variant minimum, maximum, value;
    HRESULT status;
  } kCases[] = {
      {vrNumberField, none, none, 35, S_OK},
      {vrNumberField, none, none, 0.35, S_OK},
      {vrNumberField, none, none, 0.056, S_OK},  // 5.6 / 100 is less
      {vrNumberField, none, none, "abc", DISP_E_TYPEMISMATCH},
      {vrNumberField, none, none, true, DISP_E_TYPEMISMATCH},
      {vrNumberField, 1, 10, 10, S_OK},
      {vrNumberField, 0.007, 1.007, 1.007, S_OK},  // 1.007 * 100 / 100 is more than that
      {vrNumberField, 0.007, 1.007, 0.007, S_OK},
      {vrCurrencyField, 1, 10, 10.5, kOutOfRange},
      {vrBooleanField, none, none, true, S_OK},
      {vrBooleanField, none, none, 1, DISP_E_TYPEMISMATCH},
      {vrStringField, 2, 4, "Zoë!", S_OK},  // four characters
      {vrStringField, 2, 4, "abcde", kOutOfRange},
      {vrDateField, none, none, day(2001, 2, 28), S_OK},
      {vrDateField, none, none, moment(2001, 2, 28, 60), DISP_E_TYPEMISMATCH},
      {vrDateField, day(2001, 1, 1), none, day(2000, 12, 31), kOutOfRange},
      {vrTimeField, none, TimeToVariant(3600), TimeToVariant(3601), kOutOfRange},
      {vrTimeField, none, TimeToVariant(3600), TimeToVariant(3600), S_OK},
      {vrDateTimeField, none, day(2001, 1, 1), day(2001, 1, 1), S_OK},
      {vrDateTimeField, none, day(2001, 1, 1), moment(2001, 1, 1, 1), kOutOfRange},
  };
  for (auto& c : kCases) {
    CAPTURE(&c - kCases);
    const Asked asked;
    const NamedClient parameter = asked.add("P", c.type);
    // The maximum goes in first, because a number parameter without one refuses a positive minimum
    // as being above its maximum; the next test shows that with 7.
    if (c.maximum.vt) REQUIRE(parameter.put("MaximumValue", c.maximum) == S_OK);
    if (c.minimum.vt) REQUIRE(parameter.put("MinimumValue", c.minimum) == S_OK);
    CHECK(parameter.call("SetCurrentValue", {c.value}) == c.status);
    const Variant held = parameter("CurrentValue");
    // A refused value leaves the new parameter without a current value, which reads as empty text.
    CHECK(held.text() == (c.status == S_OK ? c.value.text() : ""));
    // Text could hide a rounding error in the last digits, so values given as doubles must come
    // back exactly equal.
    if (c.status == S_OK && c.value.vt == VT_R8) CHECK(held.dblVal == c.value.dblVal);
  }
}

TEST_CASE("A new limit drops the default values beyond it, and a refused one nothing") {
  const Asked asked;
  const NamedClient parameter = asked.add("P", vrNumberField);
  // Default values may repeat, unlike current values, where a second 3 is refused further down.
  for (int32_t value : {1, 6, 9, 1}) CHECK(parameter.call("AddDefaultValue", {value}) == S_OK);
  // The values 1 and 6 lie below 7, yet they stay and the range limit stays off, because the
  // minimum itself is refused.
  CHECK(parameter.put("MinimumValue", 7) == kWrongOrder);
  CHECK(defaultsOf(parameter) == "1 6 9 1");
  CHECK(!parameter("EnableRangeLimit").boolVal);
  // A maximum of 5 drops 6 and 9, keeps both 1s and switches the range limit on.
  CHECK(parameter.put("MaximumValue", 5) == S_OK);
  CHECK(defaultsOf(parameter) == "1 1");
  CHECK(parameter("EnableRangeLimit").boolVal);
}

TEST_CASE("A client's value may change the type, but only when it is taken") {
  const Asked asked;
  const NamedClient parameter = asked.add("P", vrStringField);
  CHECK(parameter.call("SetDefaultValue", {"north"}) == S_OK);
  // The second argument asks for another type. "x" is no number, and a blob type is refused too,
  // so the type and the default "north" survive both calls.
  CHECK(parameter.call("SetCurrentValue", {"x", int32_t(vrNumberField)}) == DISP_E_TYPEMISMATCH);
  CHECK(parameter.call("SetCurrentValue", {"x", int32_t(vrBlobField)}) == DISP_E_TYPEMISMATCH);
  CHECK(parameter("ValueType").lVal == vrStringField);
  CHECK(defaultsOf(parameter) == "north");
  // 5 fits the requested number type, so the type changes with it and the string default is
  // dropped.
  CHECK(parameter.call("SetCurrentValue", {5, int32_t(vrNumberField)}) == S_OK);
  CHECK(parameter("ValueType").lVal == vrNumberField);
  CHECK(defaultsOf(parameter).empty());
  CHECK(parameter("CurrentValue").text() == "5");
}

TEST_CASE("A parameter holds values, or ranges") {
  const Asked asked;
  const NamedClient parameter = asked.add("P", vrNumberField);
  const HRESULT notDiscrete = automationStatus(error::parameterNotDiscrete),
                notRange = automationStatus(error::parameterNotRange);
  // One parameter goes through these steps, so a row starts from the state that the row above
  // left. SetCurrentValue replaces the values 3 and 4 by 5 alone; putting kind 0 keeps that 5,
  // putting kind 1 drops it. The ranges 3 to 8 with flags 3 and with flags 2 count as different,
  // but the same flags again give kExists.
  const struct {
    const char* call;
    // The lists point to arrays that live as long as kSteps, so a row copied out must not outlive
    // the table.
    std::initializer_list<Variant> arguments;
    HRESULT status;
    int values, ranges;
  } kSteps[] = {
      {"EnableMultipleValues", {true}, S_OK, 0, 0},
      {"AddCurrentValue", {3}, S_OK, 1, 0},
      {"AddCurrentValue", {3}, kExists, 1, 0},
      {"AddCurrentValue", {4}, S_OK, 2, 0},
      {"SetCurrentValue", {5}, S_OK, 1, 0},
      {"AddCurrentRange", {1, 2, 3}, notDiscrete, 1, 0},
      {"GetNthCurrentValue", {2}, DISP_E_BADINDEX, 1, 0},
      {"DiscreteOrRangeKind", {3}, E_INVALIDARG, 1, 0},
      {"DiscreteOrRangeKind", {0}, S_OK, 1, 0},
      {"DiscreteOrRangeKind", {1}, S_OK, 0, 0},
      {"AddCurrentValue", {3}, notRange, 0, 0},
      {"AddCurrentRange", {8, 3, 3}, kWrongOrder, 0, 0},
      {"AddCurrentRange", {3, 8.5, 3}, DISP_E_TYPEMISMATCH, 0, 0},
      {"AddCurrentRange", {3, 8, 12}, E_INVALIDARG, 0, 0},  // Open at both ends
      {"AddCurrentRange", {3, 8, 10}, E_INVALIDARG, 0, 0},
      {"AddCurrentRange", {3, 8, 5}, E_INVALIDARG, 0, 0},
      {"AddCurrentRange", {3, 8, 3}, S_OK, 0, 1},
      {"AddCurrentRange", {3, 8, 3}, kExists, 0, 1},
      {"AddCurrentRange", {3, 8, 2}, S_OK, 0, 2},
      {"ClearCurrentValueAndRange", {}, S_OK, 0, 0},
      {"MaximumValue", {10}, S_OK, 0, 0},
      {"AddCurrentRange", {12, 11, 3}, kOutOfRange, 0, 0},  // The start is checked first.
      {"AddCurrentRange", {9, 11, 3}, kOutOfRange, 0, 0},
  };
  for (auto& step : kSteps) {
    CAPTURE(&step - kSteps);
    // A single argument and a name without "Current" mean a property: MaximumValue with 10 is put,
    // while AddCurrentValue with 3 is called. A new row has to fit this rule.
    const bool isPut =
        step.arguments.size() == 1 && std::string_view(step.call).find("Current") == std::string_view::npos;
    CHECK((isPut ? parameter.put(step.call, *step.arguments.begin())
                 : parameter.call(step.call, step.arguments)) == step.status);
    CHECK(parameter("NumberOfCurrentValues").iVal == step.values);
    CHECK(parameter("NumberOfCurrentRanges").iVal == step.ranges);
    // Ranges count as a current value too, so one range without any value is enough.
    CHECK(bool(parameter("IsCurrentValueSet").boolVal) == (step.values + step.ranges > 0));
  }
}

TEST_CASE("A range is handed out with its flags, and an open end as the other one") {
  const Asked asked;
  const NamedClient parameter = asked.add("P", vrNumberField);
  REQUIRE(parameter.put("DiscreteOrRangeKind", int32_t(vrRangeValue)) == S_OK);
  REQUIRE(parameter.call("AddCurrentRange", {3, 8, int32_t(vrRangeNoUpperBound)}) == S_OK);
  VARIANT start = Variant(), end = Variant();
  VRRangeInfo info{};
  const auto proxy = ComPtr<IDispatch>(parameter.get()).as<IParameterFieldDefinition>();
  CHECK(proxy->GetNthCurrentRange(2, &start, &end, &info) == DISP_E_BADINDEX);
  CHECK(proxy->GetNthCurrentRange(1, &start, &end, nullptr) == E_POINTER);
  CHECK(proxy->GetNthCurrentRange(1, &start, &end, &info) == S_OK);
  // The range was added as 3 to 8 without an upper bound, so the 8 is not handed out: the end
  // repeats the start.
  CHECK((start.dblVal == 3 && end.dblVal == 3 && info == vrRangeNoUpperBound));

  // A script's variable lets go of what it held.
  Variant variable = parameter.get(), filled;
  // A reference to a Variant is how a script passes a variable that the call is to fill.
  filled.vt = VT_BYREF | VT_VARIANT;
  filled.pvarVal = &variable;
  // AddRef followed by Release leaves the count as it was and returns it.
  const auto holders = [&] {
    parameter.get()->AddRef();
    return parameter.get()->Release();
  };
  const uint32_t before = holders();
  // The other two outputs are plain empty Variants rather than references, and the call still
  // succeeds.
  CHECK(parameter.call("GetNthCurrentRange", {1, filled, Variant(), Variant()}) == S_OK);
  CHECK(variable.dblVal == 3);
  // The variable held one reference to the parameter. Overwriting it with 3 has to release that
  // one, or the count would stay at its old value.
  CHECK(holders() == before - 1);
}

TEST_CASE("The group of a parameter is saved with the report, and no host hears of it") {
  Asked asked;
  const NamedClient parameter = asked.add("P", vrBooleanField);
  // Adding the parameter has already sent a change, so both records are reset before the group is
  // put.
  asked.report.document().SetModified(false);
  asked.report.changes.clear();
  CHECK(parameter.put("GroupNumber", -1) == E_INVALIDARG);
  CHECK(!asked.report.document().IsModified());
  CHECK(parameter.put("GroupNumber", 3) == S_OK);
  CHECK(asked.report.document().IsModified());
  CHECK(asked.report.changes.empty());
}

TEST_CASE("Parameters are added, found and deleted by name") {
  const Asked asked;
  const NamedClient& parameters = asked.parameters;
  const HRESULT invalidName = automationStatus(error::invalidName);
  asked.add("Since", vrDateField);
  CHECK(asked.report.sent(ChangeParameterAdded));
  CHECK(parameters.call("Add", {"", int32_t(vrDateField)}) == E_INVALIDARG);
  CHECK(parameters.call("Add", {"since", int32_t(vrDateField)}) == invalidName);
  // Lookup ignores case, which is also why "since" clashes with "Since" above. A subreport name
  // that matches nothing doesn't hinder it.
  CHECK(NamedClient(parameters("GetItemByName", {"SINCE", "no such subreport"}))("Name").text() ==
        "{?Since}");
  CHECK(parameters.call("GetItemByName", {"Until"}) == invalidName);
  CHECK(parameters.call("Item", {2}) == DISP_E_BADINDEX);
  {
    // The reference counts as a use of the field, so Delete is refused until this scope ends.
    const FieldReference use(nullptr, &asked.report.field("?Since"));
    CHECK(parameters.call("Delete", {1}) == automationStatus(error::fieldInUse));
  }
  // An index past the end is an invalid name for Delete, but a bad index for Item.
  CHECK(parameters.call("Delete", {2}) == invalidName);
  CHECK(parameters.call("Delete", {"Since"}) == S_OK);
  CHECK(parameters("Count").lVal == 0);
}

TEST_CASE("A parameter keeps its value until something uses it, whatever is done before") {
  // Things that may happen while nothing uses the parameter yet: nothing at all, or a reading of
  // the report's parameters.
  const std::function<void(PrintExportJob&)> kBefore[] = {
      [](PrintExportJob&) {},
      [](PrintExportJob& job) {  // as a run does, and whoever reads the query
        DSReportParameters* parameters = nullptr;
        must(job.GetReportParameters(parameters, false));
      },
  };
  for (auto& before : kBefore) {
    CAPTURE(&before - kBefore);
    Asked asked;
    const NamedClient least = asked.add("Least", vrNumberField);
    CHECK(least.call("SetCurrentValue", {5}) == S_OK);
    PrintExportJob* job = nullptr;
    must(asked.report.document().GetPrintExportJob(job));
    before(*job);
    CHECK(least("NumberOfCurrentValues").iVal == 1);

    // Only now does a formula use Least, and the reference keeps that formula in use; the value 5
    // given earlier must still be there.
    const FieldReference used(nullptr, &asked.report.addFormula("Twice", "2 * {?Least}"));
    DSReportParameters* parameters = nullptr;
    CHECK(job->GetReportParameters(parameters, true) == 0);
    CHECK(least("CurrentValue").text() == "5");
  }
}
