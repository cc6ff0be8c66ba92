#include "automation/objects/report_object_proxy.h"
#include "framework/draw/font_manager.h"
#include "report/fields/field_manager.h"
#include "report/objects/field_object.h"
#include "support/client.h"
#include "support/test_report.h"

using namespace vr;

namespace {

constexpr auto kNegativeType =
    numeric<&NumberValues::negativeType>(NumericAttribute::NegativeType, Departs).within(0, 3);
constexpr auto kCurrencySymbol =
    numeric<&NumberValues::currencySymbol>(NumericAttribute::CurrencySymbol, DepartsForCurrency);
constexpr auto kDecimalPlaces = numeric<&NumberValues::decimalPlaces, &NumberValues::SetDecimalPlaces>(
    NumericAttribute::DecimalPlaces, Departs);

struct ShownField {
  TestReport report;
  RDFieldObject& object;
  RDReportObjectProxy& proxy = static_cast<RDReportObjectProxy&>(*object.GetProxy());

  explicit ShownField(std::string text)
      : object(static_cast<RDFieldObject&>(report.definition().InsertObject(
            std::make_unique<RDFieldObject>(&report.details(), &report.addFormula("Shown", std::move(text)),
                                            font(), Color{}),
            report.details(), {0, 0, 1000, 200}))) {}
  LogicalFont* font() {
    return report.definition().GetFontManager()->GetFont({.face = "Arial", .size = 200});
  }
  bool followsSystem() const { return object.GetFieldFormat()->common->useSystemDefaults; }
};

}  // namespace

TEST_CASE("A number and a currency have formats of their own, which depart from the system's") {
  for (const bool isCurrency : {false, true}) {
    CAPTURE(isCurrency);
    ShownField shown(isCurrency ? "$5" : "5");
    const RDFieldFormat& format = *shown.object.GetFieldFormat();
    const RDNumericFieldFormat& own = isCurrency ? format.currency : format.number;
    const RDNumericFieldFormat& other = isCurrency ? format.number : format.currency;
    const VRNegativeType before = other->negativeType;

    CHECK(!kCurrencySymbol.put(shown.proxy, "F"));
    CHECK(shown.followsSystem() == !isCurrency);
    CHECK(kNegativeType.put(shown.proxy, VRNegativeType(4)).platform == E_INVALIDARG);
    CHECK(!kNegativeType.put(shown.proxy, vrBracketed));
    CHECK(own->negativeType == vrBracketed);
    CHECK(other->negativeType == before);
    CHECK(!shown.followsSystem());
  }
}

TEST_CASE("Fewer decimals bring the rounding along") {
  ShownField shown("5");
  CHECK(!kDecimalPlaces.put(shown.proxy, 0));
  CHECK(shown.object.GetFieldFormat()->number->roundingType == vrRoundToUnit);
}

TEST_CASE("What a client changes in the font that it got changes the object") {
  ShownField shown("5");
  std::string applied;
  ConnectedFont font(shown.proxy, [&](LogicalFont& changed) {
    applied += std::to_string(changed.GetSize()) + " ";
    return Status();
  });
  const auto first = font.Get(shown.font());
  REQUIRE(!first.status);
  CHECK(font.Get(shown.font()).value == first.value);

  const NamedClient held(first.value.get());
  CHECK(held.put("Size", 12) == S_OK);
  CHECK(applied == "240 ");
  font.Refresh(shown.font());  // the object shows another font now
  CHECK(held.put("Size", 14) == S_OK);
  CHECK(applied == "240 ");
  CHECK(font.Get(shown.font()).value != first.value);
}
