// Values into texts, and texts into numbers, by the default formats.
#include "formula/builtins/convert.h"

#include "formula/builtins/builtin.h"
#include "formula/builtins/call.h"
#include "formula/builtins/picture.h"
#include "formula/compile/calls.h"
#include "formula/compile/text_length.h"
#include "formula/currency.h"
#include "formula/ufl/number_to_words.h"
#include "framework/base/decimal.h"
#include "values/default_format.h"
#include "values/format_number.h"
#include "values/typed_text.h"

namespace vr {
namespace {

// Null: that of the reader's region.
const RDNumericFieldFormatInstance* currencyOfReport(FLFormulaInterface& host) {
  // A host that does not offer the currency interface is no error. The cast gives null, and the
  // caller falls back.
  auto* report = dynamic_cast<FLCurrencyHost*>(&host);
  return report ? report->GetCurrencyFormat() : nullptr;
}

// The report's format applies to currency alone. A plain number takes the default format even in a
// report that has a currency format.
const RDNumericFieldFormatInstance& defaultFormatOf(const FLRunValue& amount, FLFormulaInterface& host) {
  const bool isCurrency = amount.is(FLRunKind::Currency);
  const RDNumericFieldFormatInstance* ofReport = isCurrency ? currencyOfReport(host) : nullptr;
  return ofReport ? *ofReport : defaultAmountFormat(isCurrency);
}

// Reads what ToText writes, in the report's own currency too.
std::optional<double> amountIn(FLCall& call) {
  const RDNumericFieldFormatInstance* ofReport = currencyOfReport(call.evaluation.host);
  return FLParseAmount(call[0].text(), ofReport ? std::string_view(ofReport->currencySymbol) : "");
}

// Empty stands for a count that is not whole, is negative or exceeds kMostDecimals. The callers
// turn it into badDecimalPlaces.
std::optional<int> decimalsOf(const FLRunValue& argument) {
  const auto count = FLGetInteger(argument);
  return count && *count >= 0 && *count <= RDNumericFieldFormatInstance::kMostDecimals ? count : std::nullopt;
}

// Gives the usual text for an argument that was not written. The view borrows from the argument or
// from that text, so both must outlive its use.
std::string_view textOr(FLCall& call, int argument, std::string_view usual) {
  return argument < call.count ? call[argument].text() : usual;
}

// ---- ToText

// x, decimals [, thousands [, point]]
bool amountWithDecimals(FLCall& call) {
  const RDNumericFieldFormatInstance& format = defaultFormatOf(call[0], call.evaluation.host);
  const auto decimals = decimalsOf(call[1]);
  if (!decimals) return call.Fail(error::badDecimalPlaces);
  FLDigitStyle style(format);
  style.RoundToDecimals(*decimals);
  // A separator given as an argument is ignored when the format does not separate thousands at
  // all.
  if (format.thousandsSeparators) style.thousandSymbol = textOr(call, 2, style.thousandSymbol);
  style.decimalSymbol = textOr(call, 3, style.decimalSymbol);

  FLValueFormat value;
  if (auto e = FLFormatAmount(value, call[0].scaled(), format, style)) return call.Fail(e);
  return call.ReturnString(value.GetKeyText());
}

// x, picture [, decimals [, thousands [, point]]]
bool amountInPicture(FLCall& call) {
  const RDNumericFieldFormatInstance& format = defaultFormatOf(call[0], call.evaluation.host);
  FLDigitStyle plain(format);
  // The digits are first written without grouping and with a plain point. The picture step below
  // then puts in the separators that the caller asked for, which must not be there twice.
  plain.thousandSymbol = {};
  plain.decimalSymbol = ".";
  plain.replacesZero = false;
  // Without this argument the rounding of the default format stays in force.
  if (call.count > 2) {
    const auto decimals = decimalsOf(call[2]);
    if (!decimals) return call.Fail(error::badDecimalPlaces);
    plain.RoundToDecimals(*decimals);
  }

  FLValueFormat value;  // without an alignment, no decoration is merged into the digits
  if (auto e = FLFormatAmount(value, call[0].scaled(), format, plain)) return call.Fail(e);
  // The separators come from arguments 3 and 4, or else from the format. The sign and symbol in
  // Leading are handed over too, so that the picture can place them.
  if (!FLFormatNumberPicture(call[1].text(), textOr(call, 3, format.thousandSymbol),
                             textOr(call, 4, format.decimalSymbol), value.Text, value.Leading))
    return call.Fail(error::badNumberPicture);
  value.Leading.clear();  // The sign and the symbol stand in the text now.
  return call.ReturnString(value.GetKeyText());
}

// x, picture [, morning [, afternoon]]
bool momentInPicture(FLCall& call) {
  const FLRunValue& value = call[0];
  const std::string_view picture = call[1].text();
  const RDTimeFieldFormatInstance& time = *defaultFormatFor(FieldType::Time).time;
  // The markers for morning and afternoon default to those of the default time format, each on its
  // own.
  const FLDesignators designators{textOr(call, 2, time.amString), textOr(call, 3, time.pmString)};
  std::string text;
  // The formatting call is an argument of this lambda, so text is already filled when the body
  // runs. An empty picture fails even if the formatter accepts it.
  auto answer = [&](bool valid, ErrorCode otherwise) {
    return valid && !picture.empty() ? call.ReturnString(text) : call.Fail(otherwise);
  };
  switch (value.kind()) {
    case FLRunKind::Date:
      return answer(FLFormatDatePicture(value.day(), picture, text), error::badDatePicture);
    case FLRunKind::Time:
      return answer(FLFormatTimePicture(value.seconds(), picture, designators, text), error::badTimePicture);
    case FLRunKind::DateTime:
      return answer(FLFormatDateTimePicture(value.when(), picture, designators, text),
                    error::badDateTimePicture);
    default: return call.Fail(error::badFormulaInstruction);
  }
}

bool toText(FLCall& call) {
  if (call.count == 1) {
    // The conversion happens in the first argument, which is also where the result belongs, so
    // success needs no Return.
    const ErrorCode e = FLConvertToText(call[0], call.evaluation.host);
    return !e || call.Fail(e);
  }
  // This test comes first because a date or time takes a picture as its second argument as well.
  // Only for amounts does the type of that argument decide: a text is a picture, a number is a
  // count of decimals.
  if (!call[0].isNumeric()) return momentInPicture(call);
  return call[1].is(FLRunKind::String) ? amountInPicture(call) : amountWithDecimals(call);
}

// ---- The others

template <FLRunKind kKind>
bool toAmount(FLCall& call) {
  const FLRunValue& value = call[0];
  // An amount keeps its scaled value and changes nothing but its kind, so no rounding takes place.
  if (value.isNumeric()) return call.Return(FLRunValue::Amount(value.scaled(), kKind));
  // True becomes 1 and false 0, for the kind Number only. A Boolean turned into currency fails
  // below.
  if (value.is(FLRunKind::Boolean) && kKind == FLRunKind::Number) return call.ReturnNumber(value.boolean());
  if (!value.is(FLRunKind::String)) return call.Fail(error::badFormulaInstruction);
  const auto amount = amountIn(call);
  // The parser gives an unscaled amount, while Amount takes a scaled one: the text 12.5 is stored
  // as 1250 hundredths.
  return amount ? call.Return(FLRunValue::Amount(toHundredths(*amount), kKind))
                : call.Fail(error::stringNotNumeric);
}

bool isNumeric(FLCall& call) {
  // Uses the same reader as toAmount, so a text that passes here can also be converted to a number
  // or to currency.
  return call.ReturnBoolean(amountIn(call).has_value());
}

bool toBoolean(FLCall& call) {
  // The scaled value will do, since only its sign matters. A plain comparison with != 0 would make
  // NaN true.
  const double number = call[0].scaled();
  return call.ReturnBoolean(number < 0 || number > 0);  // what is not a number is false
}

bool toWords(FLCall& call) {
  // The library is loaded before the arguments are looked at, so its absence is reported first.
  // Two general library errors are exchanged for ones that speak of number words, and others pass
  // through.
  const ErrorCode e = LoadNumberToWordsLibrary();
  if (e == error::userFunctionLibraryNotFound) return call.Fail(error::numberWordsLibraryNotFound);
  if (e == error::userFunctionEntryMissing) return call.Fail(error::numberWordsLibraryDamaged);
  if (e) return call.Fail(e);
  if (!call[0].isNumeric()) return call.Fail(error::badFormulaInstruction);

  // Without a second argument the decimals come from the default format and skip the range check
  // of decimalsOf.
  const std::optional<int> decimals =
      call.count > 1 ? decimalsOf(call[1]) : defaultFormatOf(call[0], call.evaluation.host).decimalPlaces;
  if (!decimals) return call.Fail(error::badDecimalPlaces);
  const auto words = FLTranslateNumberToWords(call[0].amount(), *decimals);
  // When there are no words for the number, the result is null and no message is recorded.
  return words ? call.ReturnString(*words) : call.Fail();
}

using Id = FLFunctionId;
using Type = FLValueType;

// clang-format off
constexpr FLBuiltin kConvertFunctions[] = {
    {.id = Id::IsNumeric, .arguments = "S", .result = Type::Boolean, .folds = true, .run = isNumeric},
    {.id = Id::ToNumber, .arguments = "NCBS", .result = Type::Number, .folds = true,
     .run = toAmount<FLRunKind::Number>},
    {.id = Id::CCur, .arguments = "NCS", .result = Type::Currency, .folds = true,
     .run = toAmount<FLRunKind::Currency>},
    {.id = Id::ToText, .result = Type::String, .check = check::toText, .folds = true, .run = toText,
     .textLength = textLength::toText},
    {.id = Id::CBool, .arguments = "NC", .result = Type::Boolean, .folds = true, .run = toBoolean},
    {.id = Id::ToWords, .arguments = "NCn [Ni]", .result = Type::String, .sets = &FLProperties::UsesToWords,
     .folds = true, .run = toWords, .textLength = textLength::any},
};
// clang-format on

}  // namespace

// The value is replaced only at the end, so after an error the caller still has the original. A
// text returns at once, without a format.
ErrorCode FLConvertToText(FLRunValue& value, FLFormulaInterface& host) {
  if (value.is(FLRunKind::String)) return 0;
  FLValueFormat formatted;
  if (value.isNumeric()) {
    if (auto e = FLFormatAmount(formatted, value.scaled(), defaultFormatOf(value, host))) return e;
  } else {
    const FLValueType type = FLTypeOfValue(value);
    // This test must come before the type row is used, because arrays and ranges have no single
    // field type to format by.
    if (!FLIsScalar(type)) return error::badFormulaInstruction;
    const FieldType fieldType = FLTypeRowOf(type).fieldType;
    const RDFieldFormatInstance& format = defaultFormatFor(fieldType);
    if (auto e = FLValue::FormatPlain(formatted, fieldType, value.data(), format)) return e;
  }
  value = FLRunValue::String(formatted.GetKeyText());
  return 0;
}

std::span<const FLBuiltin> FLConversionFunctions() {
  return kConvertFunctions;
}

}  // namespace vr
