/*
 * Checks how values that a client hands over through COM are turned into the report's own bytes,
 * and how sets of such values become the parameter list of a stored procedure, which fails as a
 * whole when one value does not fit.
 */
#include "database/access/server/param_value_items.h"

#include "framework/base/date.h"
#include "model/IParameterValue.h"
#include "platform/com/object.h"

namespace vr {
namespace {

// Plays the client's object. The setters refuse, as the conversion has only to read.
struct ClientValue final : Parts<CCmdTarget, Dual<IParameterValue>> {
  ClientValue(Variant start, Variant end = {}, bool isRange = false)
      : start(start), end(end), isRange(isRange) {}
  HRESULT get_StartValue(VARIANT* result) override { return VariantCopy(result, &start); }
  HRESULT get_EndValue(VARIANT* result) override { return VariantCopy(result, &end); }
  HRESULT get_RangeValue(VARIANT_BOOL* result) override {
    *result = isRange ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
  }
  // The flag is given even for a single value, so the reader must ask get_RangeValue first.
  HRESULT get_rangeInfo(VRRangeInfo* result) override {
    *result = vrRangeIncludeLowerBound;
    return S_OK;
  }
  HRESULT put_StartValue(VARIANT) override { return E_NOTIMPL; }
  HRESULT put_EndValue(VARIANT) override { return E_NOTIMPL; }
  HRESULT put_RangeValue(VARIANT_BOOL) override { return E_NOTIMPL; }
  HRESULT put_rangeInfo(VRRangeInfo) override { return E_NOTIMPL; }
  Variant start, end;
  bool isRange;
};

}  // namespace

// Numbers are held in hundredths, so 2.5 becomes 250. A variant date counts days with the time as
// a fraction: 36526.5 is noon on 1 January 2000, 43200 seconds into the day.
TEST_CASE("A client's variant becomes a value of the report") {
  const std::pair<Variant, ValueBytes> cases[] = {
      {int32_t(12), ValueBytes::Of(1200.0)},
      {2.5, ValueBytes::Of(250.0)},
      {Variant(), ValueBytes::Of(0.0)},
      {Variant::missing(), ValueBytes::Of(0.0)},
      {"Zoë", ValueBytes::OfText("Zoë")},
      {true, ValueBytes::Of(uint16_t(1))},
      {Variant::date(36526.5), ValueBytes::Of(DateTime{QMDateToDayNumber(2000, 1, 1), 43200})},
      {Variant::date(0.25), ValueBytes::Of(DateTime{0, 21600})},
      {Variant::null(), {}},
  };
  for (const auto& [variant, expected] : cases)
    CHECK(DBConvertParamVariant(variant).value_or(DBConvertedValue()).bytes == expected);
}

TEST_CASE("A client's values become the caller's values of a procedure") {
  // The client's object dies when the lambda returns, so the item must have read everything by
  // then.
  const auto itemOf = [](Variant start, Variant end = {}, bool isRange = false) {
    ClientValue value(start, end, isRange);
    return DBParamValueItem(value);
  };
  // This value is no range, so its end and its inclusion flag are dropped.
  const DBParamValueItem discrete = itemOf(int32_t(1), int32_t(2));
  CHECK_FALSE(discrete.end);
  CHECK(discrete.rangeInfo == 0);

  std::vector<DBParamValueItemSet> sets = {DBParamValueItemSet("size"), DBParamValueItemSet("none")};
  sets[0].SetItems({itemOf(1.5), itemOf(int32_t(2), int32_t(3), true)});
  sets[1].SetItems({itemOf(Variant::null())});
  const DBParamList params = DBParamListFrom(sets).value();
  CHECK(params[0].FormatValueText() == "1.5");
  CHECK(params[0].values.at(1).inclusion == vrRangeIncludeLowerBound);
  CHECK(params[1].IsNull());

  // A number and a text cannot share one parameter.
  sets[0].SetItems({itemOf(1.5), itemOf("text")});
  CHECK_FALSE(DBParamListFrom(sets));
}

}  // namespace vr
