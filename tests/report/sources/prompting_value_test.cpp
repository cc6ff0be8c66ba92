/*
 * Checks a single prompted value without a report around it, on fields that are built for the
 * test. The field decides what its value accepts, whether null will do as an answer, and, by
 * changing or ending, when the value has to let go of it.
 */
#include "report/sources/prompting_value.h"

#include "database/drivers/sql_params.h"

namespace vr {

TEST_CASE("A prompted value replaces the one before unless its field allows several") {
  RDPromptingVarFieldDefinition one(nullptr, "one", FieldType::String);
  RDPromptingVarFieldDefinition many(nullptr, "many", FieldType::String, {.multipleValues = true});
  DSPromptingVarValue single(one, "a"), several(many, "a");
  single.AddValue("b");
  several.AddValue("b");
  CHECK(single.GetDiscreteCount() == 1);
  CHECK(valueText(single.GetDiscreteValue(0)) == "b");
  CHECK(valueText(several.GetDiscreteValue(1)) == "b");
  CHECK(several.GetDiscreteValue(2) == nullptr);
  CHECK(single.AddRange("a", "z", 0) == error::notSupported);
  CHECK_FALSE(single.IsSameValues(several));
  CHECK(DSPromptingVarValue(several).IsSameValues(several));
}

TEST_CASE("Prompted ranges go to the database and come back") {
  RDPromptingVarFieldDefinition field(nullptr, "f", FieldType::String,
                                      {.multipleValues = true, .rangeValues = true});
  DSPromptingVarValue value(field, "m");
  REQUIRE(value.AddRange("a", nullptr, vrRangeNoUpperBound) == 0);
  // A plain value is kept as a range whose two ends are the same, so GetRange works for it too.
  CHECK(*value.GetRange(0) ==
        DSPromptingVarValue::Range{ValueBytes::OfText("m"), ValueBytes::OfText("m"), 3});

  REQUIRE(value.AddRange(nullptr, "b", vrRangeIncludeUpperBound) == 0);
  CHECK(value.GetRange(2)->info == (vrRangeNoLowerBound | vrRangeIncludeUpperBound));
  const std::vector<PhysDbParamValue> list = value.BuildDriverValues();
  REQUIRE(list.size() == 3);
  // On the way to the database the plain value is told apart from the real ranges again.
  CHECK_FALSE(list[0].isRange);
  CHECK(list[1].isRange);
  DSPromptingVarValue back(&field);
  back.SetFromDriverValues(list);
  CHECK(back.IsSameValues(value));
}

TEST_CASE("Null is a complete answer where the field allows it") {
  RDPromptingVarFieldDefinition field(nullptr, "f", FieldType::Number);
  DSPromptingVarValue value(&field);
  CHECK_FALSE(value.IsComplete(false));
  // A reference makes the field count as used; without one even the lenient check fails.
  const FieldReference use(nullptr, &field);
  CHECK(value.IsComplete(false));
  // The strict check wants a value that was given, and null counts only once it has been set.
  CHECK_FALSE(value.IsComplete(true));
  value.SetSingleValue(nullptr);
  CHECK(value.IsNullValue());
  CHECK(value.IsComplete(true));
  field.SetNullAllowed(false);
  CHECK_FALSE(value.IsComplete(true));
}

TEST_CASE("A prompted value lets go when its field changes its kind or ends") {
  auto field = std::make_unique<RDPromptingVarFieldDefinition>(nullptr, "f", FieldType::String);
  DSPromptingVarValue value(*field, "a");
  const uint16_t id = field->GetSequenceNumber();
  CHECK(value.RefersTo(&id));
  SUBCASE("ranges") {
    field->SetDiscreteOrRangeKind(vrRangeValue);
  }
  SUBCASE("type") {
    field->SetValueType(FieldType::Date);
  }
  SUBCASE("end") {
    // The value outlives its field here, so it must end up with no field and not with a pointer to
    // a destroyed one.
    field.reset();
  }
  CHECK(value.GetField() == nullptr);
  CHECK(value.BuildDriverValues().empty());
}

}  // namespace vr
