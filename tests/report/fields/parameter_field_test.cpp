/*
 * Pins down how a prompting parameter keeps its settings consistent through its setters, its
 * stored record, copies and numbering. One set of unusual settings feeds the tests on type
 * changes, records and copies, so that a value lost or wrongly kept shows when whole settings are
 * compared. Two of the setter tests also check which hints a listener hears, and that a repeated
 * call adds none. The record test lets one record grow group by group, reads each stage into the
 * same parameter and finally saves it back.
 */
#include "field_tools.h"

using namespace vr;
using namespace vr::fieldTest;

namespace {

// Differs from a new parameter's in all that is stored.
ParameterSettings unusualSettings() {
  // The initializers must keep the order in which ParameterSettings declares its members, as C++
  // demands. The small numbers run from 1 to 11 without a repeat, so two numeric values that
  // change places in reading or copying make the comparison fail.
  return {.prompt = "How many?",
          .limits = {true, 100, 900, 1, 2, 3, 4, {5, 6}, {7, 8}},
          .editMask = "##",
          .defaults = {{ValueBytes::Of(300.0), "three"}, {{}, "none"}},
          .parameterType = vrQueryParameter,
          .nullAllowed = false,
          .optionWord = 9,
          .optionFlag = 10,
          .linkedFieldName = "Orders.Quantity",
          .disallowEditing = true,
          .multipleValues = true,
          .discreteValues = false,
          .rangeValues = true,
          .discreteAndRangeValues = true,
          .placeInGroup = true,
          .groupNumber = 11,
          .exclusiveGroup = false,
          .showDescriptionOnly = true,
          .sortOnDescription = true,
          .sortMethod = vrNumericDescending,
          .creationName = "First"};
}

}  // namespace

TEST_CASE("A new type drops what belonged to the old one") {
  RDPromptingVarFieldDefinition parameter(nullptr, "P", FieldType::Number, unusualSettings());
  parameter.SetValueType(FieldType::Boolean);
  CHECK(parameter.GetLength() == 2);
  CHECK(parameter.settings().defaults.empty());
  CHECK(parameter.settings().linkedFieldName.empty());
  CHECK_FALSE(parameter.AllowsMultipleValues());
  CHECK(parameter.GetDiscreteOrRangeKind() == vrDiscreteValue);
  // The group outlives the change to Boolean and is lost only with the next change, from Boolean
  // to String, where the number falls back to 0 and the group is exclusive again.
  CHECK(parameter.settings().groupNumber == 11);

  parameter.SetValueType(FieldType::String);
  CHECK(parameter.GetLength() == 255);
  CHECK_FALSE(parameter.settings().placeInGroup);
  CHECK(parameter.settings().groupNumber == 0);
  CHECK(parameter.settings().exclusiveGroup);

  // The listener comes after the earlier changes and so hears nothing of them. Setting Date a
  // second time changes nothing, which is why two calls give just one pair of hints.
  Listener listener(parameter);
  parameter.SetValueType(FieldType::Date);
  parameter.SetValueType(FieldType::Date);
  CHECK(listener.heard() == Hints{HintValueTypeChanged, HintNameChanged});
}

TEST_CASE("Discrete values and ranges") {
  RDPromptingVarFieldDefinition parameter(nullptr, "P", FieldType::Number);
  Listener listener(parameter);
  const struct {
    VRDiscreteOrRangeKind kind;
    bool discrete, range;
  } cases[] = {
      {vrRangeValue, false, true}, {vrDiscreteAndRangeValue, false, true}, {vrDiscreteValue, true, false}};
  // Each kind differs from the one before it, so the first call of a round has something to change
  // and the second has not; one hint per round is right only in such an order. The first two kinds
  // give the same pair of answers, so only GetDiscreteOrRangeKind tells them apart.
  for (const auto& [kind, discrete, range] : cases) {
    parameter.SetDiscreteOrRangeKind(kind);
    parameter.SetDiscreteOrRangeKind(kind);
    CHECK(parameter.GetDiscreteOrRangeKind() == kind);
    CHECK(parameter.AllowsDiscreteValues() == discrete);
    CHECK(parameter.AllowsRangeValues() == range);
    CHECK(listener.heard() == Hints{HintParameterOptionsChanged});
  }
}

TEST_CASE("Edit masks") {
  const struct {
    FieldType type;
    std::string mask;
    bool taken, stillSeveral;
  } cases[] = {
      {FieldType::String, "000", true, true},       {FieldType::String, "*", true, false},
      {FieldType::String, "passWORD", true, false}, {FieldType::Number, "*", false, true},
      {FieldType::Number, "", true, true},
  };
  // Every parameter starts with several values allowed. On a String, "*" and "passWORD" (in any
  // case of letters) are taken but end that permission, while "000" leaves it. A Number refuses
  // "*" and stays as it was, yet takes an empty mask.
  for (const auto& c : cases) {
    CAPTURE(c.mask);
    RDPromptingVarFieldDefinition parameter(nullptr, "P", c.type, {.multipleValues = true});
    CHECK(parameter.SetEditMask(c.mask) == c.taken);
    CHECK(parameter.AllowsMultipleValues() == c.stillSeveral);
  }
}

TEST_CASE("Default values keep their descriptions") {
  RDPromptingVarFieldDefinition parameter(nullptr, "P", FieldType::String);
  for (const char* name : {"a", "b", "c"}) parameter.AddDefaultValue(ValueBytes::OfText(name), name);
  // An empty value removes the entry, so "b" and "c" move down to 0 and 1. The next call therefore
  // meets "c" and replaces only its value: "z" keeps the description "c".
  CHECK(parameter.SetNthDefaultValue(0, {}));
  CHECK(parameter.SetNthDefaultValue(1, ValueBytes::OfText("z")));
  CHECK(parameter.settings().defaults ==
        std::vector<ParameterDefault>{{ValueBytes::OfText("b"), "b"}, {ValueBytes::OfText("z"), "c"}});
  // Two entries are left, so index 2 is just past the end. The text starts as "old" to show that a
  // failed query clears it instead of leaving it alone.
  std::string described = "old";
  CHECK_FALSE(parameter.GetNthValueDescription(2, described));
  CHECK(described == "");
  CHECK_FALSE(parameter.SetNthDefaultValue(2, ValueBytes::OfText("z")));
  CHECK(parameter.GetNthDefaultValue(2) == nullptr);
}

TEST_CASE("The order of a pick list") {
  const struct {
    VRParameterPicklistSortMethod method;
    bool onDescription;
    std::string order;
  } cases[] = {
      {vrNoSort, false, "2 30 1"},
      {vrNumericAscending, false, "2 1 30"},
      {vrNumericDescending, false, "30 1 2"},
      {vrNumericAscending, true, "1 2 30"},
      {vrAlphanumericAscending, false, "30 2 1"},  // "10" comes before "3"
      {vrAlphanumericDescending, true, "30 2 1"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.method);
    // Numbers are held in hundredths: 300, 1000 and 700 mean 3, 10 and 7. Ascending by value is
    // thus 3, 7, 10, which the descriptions show as "2 1 30"; ascending by description it is "1 2
    // 30".
    RDPromptingVarFieldDefinition parameter(
        nullptr, "P", FieldType::Number,
        {.defaults = {
             {ValueBytes::Of(300.0), "2"}, {ValueBytes::Of(1000.0), "30"}, {ValueBytes::Of(700.0), "1"}}});
    parameter.SetPicklistSortMethod(c.method, c.onDescription, true);
    std::string order;
    for (const ParameterDefault& entry : parameter.settings().defaults) order += " " + entry.description;
    CHECK(order.substr(1) == c.order);
  }
}

TEST_CASE("A parameter's record may end after any group of values") {
  TestReport report;
  // Kept for the whole test, as every record below refers to this field by name and kind.
  const FieldReference linked = use(report.field("Orders.Quantity"));
  const ParameterSettings whole = unusualSettings();
  const Value first = all({head("P", FieldType::Number, 8), word(77), text("How many?"), word(10),
                           reference("Orders.Quantity", FieldKind::Database, 0), compact(FieldType::Number),
                           word(2), word(8), real(300), word(0)});
  using S = ParameterSettings;
  // Each entry pairs the values that the record gains with the settings that they bring. The order
  // is that of the stored record and can't be changed. The first group ends with the default
  // values: their count, 2, then each behind its size in bytes, where 0 stands for an entry
  // without a value.
  const std::pair<Values, std::function<void(S&)>> groups[] = {
      {{first},
       [](S&) {
       }},
      {{word(1), real(900), real(100), text("##"), longWord(1), longWord(2), longWord(3), longWord(4),
        longWord(5), longWord(6), longWord(7), longWord(8)},
       [&](S& s) {
         // The record holds the upper limit, 900, before the lower one, 100, the reverse of their
         // order in the settings.
         s.limits = whole.limits;
         s.editMask = "##";
       }},
      {{compact(1), word(0)},
       [](S& s) {
         s.parameterType = vrQueryParameter;
         s.nullAllowed = false;
       }},
      {{word(1)},
       [](S& s) {
         s.disallowEditing = true;
       }},
      {{word(1), word(0), word(1)},
       [](S& s) {
         s.multipleValues = s.rangeValues = true;
         s.discreteValues = false;
       }},
      {{word(1), word(11), word(0)},
       [](S& s) {
         s.placeInGroup = true;
         s.groupNumber = 11;
         s.exclusiveGroup = false;
       }},
      {{text("First")},
       [](S& s) {
         s.creationName = "First";
       }},
      {{word(1)},
       [](S& s) {
         s.discreteAndRangeValues = true;
       }},
      {{compact(9)},
       [](S& s) {
         s.optionWord = 9;
       }},
      {{word(1), compact(4), word(1)},
       [](S& s) {
         // The sort method lies between the two flags in the record.
         s.showDescriptionOnly = s.sortOnDescription = true;
         s.sortMethod = vrNumericDescending;
       }},
      {{text("three")},
       [](S& s) {
         // Descriptions come at the very end, one for each default value and each a group of its
         // own, so a record may stop after the first and leave the second entry without one.
         s.defaults[0].description = "three";
       }},
      {{text("none")},
       [](S& s) {
         s.defaults[1].description = "none";
       }},
  };
  // What the shortest record must give. It has no creation name yet, so the parameter's own name,
  // "P", takes that place until a later group brings "First".
  S expected{.prompt = "How many?",
             .defaults = {{ValueBytes::Of(300.0)}, {}},
             .optionFlag = 10,
             .linkedFieldName = "Orders.Quantity",
             .creationName = "P"};
  Values values;
  // Starts with another name, another type and all the unusual settings, so whatever a short
  // record leaves out must be reset to its default; a value merely left standing would fail the
  // first comparison.
  RDPromptingVarFieldDefinition read(&report.fields(), "Other", FieldType::Date, whole);
  for (const auto& [more, brings] : groups) {
    CAPTURE(values.size());
    values.push_back(all(more));
    brings(expected);
    REQUIRE_FALSE(readInto(report, read, record(122, 4, values)));
    CHECK(read.settings() == expected);
  }
  CHECK(isSavedAs(report, read, record(122, 4, values)));

  // A record may end between groups but not inside one: here the limits begin with their flag and
  // break off. The reader's own error is reported along with that of the field.
  CHECK(readInto(report, read, record(122, 4, {first, word(1)})) == error::parameterFieldNotStored);
  CHECK(QMGetCurrentError()->HasCode(error::readPastEndOfRecord));
}

TEST_CASE("More default values than a record can count are refused") {
  TestReport report;
  // The count of default values is stored in 16 bits, so 65535 is the most that fits and 65536 is
  // the first number to be refused.
  auto& parameter =
      report.addParameter("P", FieldType::Number, {.defaults = std::vector<ParameterDefault>(65536)});
  std::string bytes;
  CHECK(report.write(bytes, [&](QMTSLVStream& to) { return parameter.SaveTSLV(to); }) ==
        error::parameterFieldNotStored);
  CHECK(QMGetCurrentError()->HasCode(error::notSupported));
}

TEST_CASE("Copies and descriptions carry all of a parameter but its number") {
  TestReport from, to;
  auto& parameter = from.addParameter("P", FieldType::Number, unusualSettings());
  const RDPromptingVarFieldDefinition copy(parameter, &to.fields());
  // The copy made by the constructor and the one pasted from a description must pass the same
  // checks. Both belong to another report and get numbers of their own.
  for (auto* other : {&copy, dynamic_cast<const RDPromptingVarFieldDefinition*>(&pasted(parameter, to))}) {
    CHECK(other->GetName() == "P");
    CHECK(other->GetValueType() == FieldType::Number);
    CHECK(other->settings() == unusualSettings());
    CHECK(other->GetSequenceNumber() != parameter.GetSequenceNumber());
  }
}

TEST_CASE("When the sequence numbers come round, those of the report are passed over") {
  TestReport report;
  // Every temporary parameter draws the next number and belongs to no report. The loop stops once
  // the number before `taken` has been drawn, so the next in line is the one that "First" still
  // holds. If that is 5, the temporaries draw 6 and onwards, come round, and stop at 4; "Second"
  // must then get 6.
  const uint16_t taken = report.addParameter("First", FieldType::Number).GetSequenceNumber();
  while (RDPromptingVarFieldDefinition().GetSequenceNumber() != uint16_t(taken - 1)) continue;
  // The sum is an int, so the cast is needed for it to wrap as the 16-bit number does.
  CHECK(report.addParameter("Second", FieldType::Number).GetSequenceNumber() == uint16_t(taken + 1));
}
