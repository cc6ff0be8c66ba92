// What the rows of the pages "Options" and "Axes" share: lists of values that charts store by other numbers.
#pragma once
#include <algorithm>

#include "designer/format/format_rows.h"
#include "model/enums.h"
#include "platform/window/controls.h"
#include "text_ids.h"

namespace vr {

// The texts follow each other in the resources, and so do the values here. Any other value counts as one more
// row.
template <auto Member, const auto& values>
constexpr auto listed(uint16_t id, ChoiceTexts texts) {
  using V = decltype(format_rows::classOf(Member));
  return format_rows::choice<Member>(id, texts).through(
      [](const V& v) -> RowValue {
        return int32_t(std::ranges::find(values, v.*Member) - std::begin(values));
      },
      [](V& v, const RowValue& row) { v.*Member = values[size_t(std::get<int32_t>(row))]; });
}

inline constexpr VRNumberFormat kChartNumberFormats[] = {
    vrNoDecimal,         vrOneDecimal,        vrTwoDecimal,         vrThousandsNoDecimal,
    vrMillionsNoDecimal, vrCurrencyNoDecimal, vrCurrencyTwoDecimal, vrCurrencyThousands,
    vrCurrencyMillions,  vrPercentNoDecimal,  vrPercentOneDecimal,  vrPercentTwoDecimal,
};
inline constexpr ChoiceTexts kChartNumberFormatTexts{textId::chartNumberFormats,
                                                     std::size(kChartNumberFormats)};

// The text behind the others, "Custom", is only offered while it is chosen. Call it after the rows are shown.
void offerCustomChoice(CComboBox&, ChoiceTexts);

}  // namespace vr
