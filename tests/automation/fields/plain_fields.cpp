/*
 * Checks which variants clients get for field values, first with raw bytes of many field types and
 * then through Value and PreviousValue of a field. Variants are compared as texts that begin with
 * their type number, so the right number in the wrong variant type fails too. A field gives a
 * value while an event reader is set and the field is in use; without either, Value is empty.
 */
#include "automation/fields/field_values.h"
#include "framework/base/variant.h"
#include "report/needs/automation.h"
#include "support/client.h"
#include "support/test_report.h"

using namespace vr;

namespace {

std::string written(Variant value) {  // "2: -1" is a VT_I2
  const std::string type = std::to_string(value.vt) + ": ";
  // If the conversion fails, the type alone is left.
  return value.changeType(VT_BSTR) == S_OK ? type + textOf(value.bstrVal) : type;
}

}  // namespace

TEST_CASE("Values of fields keep their meaning for clients") {
  constexpr int32_t kDay = 2461035;
  // Number and Currency bytes hold hundredths, so 35.0 is shown as 0.35. Unsigned values move to a
  // type that can hold them: 40'000 is too large for a signed 16-bit integer, and 3'000'000'000
  // for a signed 32-bit one. A string without bytes is empty, and so is a memo even though it has
  // text.
  const struct {
    FieldType type;
    ValueBytes value;
    Variant shown;
  } kValues[] = {
      {FieldType::Int8s, ValueBytes::Of<int8_t>(-1), int16_t(-1)},
      {FieldType::Int16s, ValueBytes::Of<int16_t>(-300), int16_t(-300)},
      {FieldType::Int16u, ValueBytes::Of<uint16_t>(40'000), 40'000},
      {FieldType::Int32u, ValueBytes::Of<uint32_t>(3'000'000'000), 3e9},
      {FieldType::Number, ValueBytes::Of(35.0), 0.35},
      {FieldType::Currency, ValueBytes::Of(12345.0), 123.45},
      {FieldType::Boolean, ValueBytes::Of<uint16_t>(1), true},
      {FieldType::Date, ValueBytes::Of(kDay), DateToVariant(kDay)},
      {FieldType::DateTime, ValueBytes::Of(DateTime{kDay, 60}), DateTimeToVariant(kDay, 60)},
      {FieldType::String, ValueBytes::OfText("Zoë"), "Zoë"},
      {FieldType::String, {}, {}},
      {FieldType::PersistentMemo, ValueBytes::OfText("Long"), {}},
  };
  for (auto& [type, value, shown] : kValues) {
    CAPTURE(int(type));
    CHECK(written(ValueToVariant(type, value.data())) == written(shown));
  }
}

TEST_CASE("A field has values while a client handles an event") {
  TestReport report;
  RDFieldDefinition& amount = report.field("Orders.Amount");
  const NamedClient client(amount);
  CHECK(written(client("Name")) == written("{Orders.Amount}"));
  CHECK(client("Value").vt == VT_EMPTY);

  const Ref<TestReader> reader = report.reader();
  reader->values[&amount] = ValueBytes::Of(12345.0);
  report.document().GetFaces().eventReader = reader.get();
  CHECK(client("Value").vt == VT_EMPTY);  // without a use it is not read
  {
    const FieldReference used(nullptr, &amount);
    CHECK(written(client("Value")) == written(123.45));
    CHECK(written(client("PreviousValue")) == written(123.45));
  }
  report.document().GetFaces().eventReader = nullptr;
  CHECK(client("Value").vt == VT_EMPTY);
}
