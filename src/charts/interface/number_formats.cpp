// The number formats that reports know, as the chart engine's records, and back.
#include <algorithm>
#include <cstring>

#include "charts/interface/graph_look.h"
#include "framework/app/message.h"

namespace vr {
namespace {

constexpr uint32_t kThousandText = 22653, kMillionText = 22654;  // "1K", "1M"

// A row is used in both directions. Kind, decimals and divisor together must therefore stay
// unique, or ReadNumberFormat would answer with the earlier of two rows.
struct NumberFormatRow {
  VRNumberFormat format;
  ChartNumberKind kind;
  int32_t decimals;
  double divisor = 0;  // 0: none
  uint32_t suffixText = 0;
};
constexpr NumberFormatRow kNumberFormats[] = {
    {vrNoDecimal, ChartNumberKind::Number, 0},
    {vrOneDecimal, ChartNumberKind::Number, 1},
    {vrTwoDecimal, ChartNumberKind::Number, 2},
    {vrCurrencyNoDecimal, ChartNumberKind::Currency, 0},
    {vrCurrencyTwoDecimal, ChartNumberKind::Currency, 2},
    {vrPercentNoDecimal, ChartNumberKind::Percent, 0},
    {vrPercentOneDecimal, ChartNumberKind::Percent, 1},
    {vrPercentTwoDecimal, ChartNumberKind::Percent, 2},
    {vrThousandsNoDecimal, ChartNumberKind::Number, 0, 1e3, kThousandText},
    {vrMillionsNoDecimal, ChartNumberKind::Number, 0, 1e6, kMillionText},
    {vrCurrencyThousands, ChartNumberKind::Currency, 0, 1e3, kThousandText},
    {vrCurrencyMillions, ChartNumberKind::Currency, 0, 1e6, kMillionText},
};

ChartNumberFormat newNumberFormat() {
  ChartNumberFormat record{};
  chartBridge::InitAdvFormat(&record);
  return record;
}

}  // namespace

// Begins with the engine's own record and overwrites only what the row tells, so that all other
// fields keep the engine's defaults.
ChartNumberFormat BuildNumberFormat(VRNumberFormat format) {
  ChartNumberFormat record = newNumberFormat();
  const auto row = std::ranges::find(kNumberFormats, format, &NumberFormatRow::format);
  if (row == std::end(kNumberFormats)) return record;
  record.kind = row->kind;
  // Currency has its own count of decimals in the record; the other count stays as the engine set
  // it. ReadNumberFormat has to pick the same one.
  if (row->kind == ChartNumberKind::Currency)
    record.currencyDecimals = row->decimals;
  else
    record.decimals = row->decimals;
  if (!row->suffixText) return record;
  record.divisor = row->divisor;
  // The suffix is the text without its first character: "K" of "1K".
  const std::string text = resourceText(row->suffixText);
  // The minimum keeps substr from throwing on an empty text, which gives an empty suffix. A long
  // suffix is cut to leave room for the final 0, which goes where copy_n stopped.
  const std::string_view suffix = std::string_view(text).substr(std::min<size_t>(1, text.size()));
  *std::copy_n(suffix.data(), std::min(suffix.size(), sizeof record.suffix - 1), record.suffix) = 0;
  return record;
}

// The order of the list decides when several formats have a currency; without one the result is
// empty.
std::optional<ChartNumberFormat> FindCurrencyFormat(const GraphLook& graph) {
  for (const auto& values : {chartAttribute::ValueFormat, chartAttribute::SliceValueFormat,
                             chartAttribute::DataFormat, chartAttribute::SecondDataFormat})
    if (const ChartNumberFormat format = graph.get(values); format.kind == ChartNumberKind::Currency)
      return format;
  return {};
}

VRNumberFormat ReadNumberFormat(const ChartNumberFormat& record) {
  const bool isPlain = record.kind == ChartNumberKind::Automatic || record.kind == ChartNumberKind::General;
  const bool isCurrency = record.kind == ChartNumberKind::Currency;
  // A report's format cannot name a currency text, so one that differs from the engine's default
  // makes the format custom, whatever its decimals are.
  if (isCurrency &&
      std::memcmp(record.currencyText, newNumberFormat().currencyText, sizeof record.currencyText))
    return vrCustomNumberFormat;
  const ChartNumberKind kind = isPlain ? ChartNumberKind::Number : record.kind;
  const int32_t decimals = isCurrency ? record.currencyDecimals : record.decimals;
  // The table writes 0 for no divisor, so 1 is turned into 0 to match. Automatic and general
  // formats count as plain numbers and their divisor is ignored.
  const double divisor = isPlain || record.divisor == 1 ? 0 : record.divisor;
  // The divisors can be compared exactly, as 1e3 and 1e6 have exact doubles. A number with 0
  // decimals and divisor 1000 gives vrThousandsNoDecimal; a currency with 1 decimal has no row and
  // ends as custom. The suffix is not compared.
  for (const NumberFormatRow& row : kNumberFormats)
    if (row.kind == kind && row.decimals == decimals && row.divisor == divisor) return row.format;
  return vrCustomNumberFormat;
}

}  // namespace vr
