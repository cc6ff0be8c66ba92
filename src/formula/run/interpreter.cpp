// Runs byte code, one instruction after the other.
#include <cmath>

#include "formula/builtins/builtin.h"
#include "formula/run/frame.h"

namespace vr {
namespace {

template <class Operand>
Operand take(const uint8_t*& at) {
  const auto operand = valueAs<Operand>(at);
  at += sizeof operand;
  return operand;
}

}  // namespace

inline bool FLFrame::countLoopPass() {
  return ++loopPasses_ <= FLEvaluator::kMaxLoopPasses || Fail(error::tooManyLoops);
}

bool FLFrame::Run() {
  if (evaluator_.depth_ > kFLMaxNesting) return Fail(error::formulaTooComplex);

  constexpr FLRunKind kNumber = FLRunKind::Number, kCurrency = FLRunKind::Currency;
  const uint8_t* const start = code_.bytes.data();
  const uint8_t* at = start;
  const auto left = [&] {
    return top(1).scaled();
  };
  const auto right = [&] {
    return top().scaled();
  };
  const auto divide = [&](double dividend, FLRunKind kind) {
    return right() == 0 ? Fail(error::divisionByZero) : SetTopNumber(kNumberScale * dividend / right(), kind);
  };
  const auto answer = [&](bool truth) {
    return replace(2, FLRunValue::Boolean(truth));
  };
  const auto jumpUnless = [&](bool condition) {
    const uint32_t target = take<uint32_t>(at);
    if (!condition) at = start + target;
  };
  const auto field = [&]() -> const FLCode::Field& {
    return code_.fields[take<uint32_t>(at)];
  };
  const auto alert = [&]() -> const FLAlert& {
    return *code_.alerts[take<uint32_t>(at)];
  };

  for (bool ok = true; ok;) {
    // clang-format off
    switch (take<FLOpcode>(at)) {
      using Op = FLOpcode;
      case Op::End: return true;

      // ---- Values
      case Op::PushNumber: case Op::PushInteger: case Op::PushBoolean: case Op::PushDate: case Op::PushTime:
      case Op::PushDateTime: case Op::PushString: case Op::PushNumberRange: case Op::PushStringRange:
      case Op::PushIntegerRange: case Op::PushDateRange: case Op::PushTimeRange: case Op::PushDateTimeRange:
        ok = PushValue(code_.constants[take<uint32_t>(at)]); break;
      case Op::MakeRange: ok = MakeRange(take<uint8_t>(at)); break;
      case Op::MakeArray: ok = MakeArray(take<uint16_t>(at)); break;
      case Op::CallFunction: ok = CallFunction(take<FLCallOperand>(at)); break;
      case Op::Pop: drop(1); break;
      case Op::PopN: drop(take<uint8_t>(at)); break;

      // ---- Fields and alerts
      case Op::PushPreviousFieldValue: ok = pushField(field(), Record::Previous); break;
      case Op::PushFieldValue: ok = pushField(field(), Record::Current); break;
      case Op::PushNextFieldValue: ok = pushField(field(), Record::Next); break;
      case Op::PreviousIsNull: ok = pushIsNull(field(), Record::Previous); break;
      case Op::IsNull: ok = pushIsNull(field(), Record::Current); break;
      case Op::NextIsNull: ok = pushIsNull(field(), Record::Next); break;
      case Op::EvaluateAfterMark: field(); ok = PushValue(FLRunValue::Number(0)); break;
      case Op::IsAlertEnabled: ok = PushValue(FLRunValue::Boolean(alert().IsEnabled())); break;
      case Op::IsAlertTriggered: ok = pushIsTriggered(alert()); break;
      case Op::AlertMessage: ok = pushAlertMessage(alert()); break;

      // ---- Variables
      case Op::PushReference: ok = PushValue(FLRunValue::Reference(take<uint32_t>(at))); break;
      case Op::LoadVariable: ok = loadVariable(); break;
      case Op::Assign: ok = assign(); break;
      case Op::AssignElement: ok = assignElement(); break;
      case Op::ReDim: ok = reDim(false); break;
      case Op::ReDimPreserve: ok = reDim(true); break;

      // ---- Conversions
      case Op::ValueToRange: case Op::ArrayToRangeArray:
        FLConvertToRange(top()); break;
      case Op::NumberToCurrency: case Op::NumberRangeToCurrencyRange: case Op::NumberArrayToCurrencyArray:
      case Op::NumberRangeArrayToCurrencyRangeArray:
        FLConvertToCurrency(top()); break;
      case Op::DateToDateTimeStart: case Op::DateRangeToDateTimeRange: case Op::DateArrayToDateTimeArray:
      case Op::DateRangeArrayToDateTimeRangeArray:
        FLConvertToDateTime(top()); break;
      case Op::DateToDateTimeEnd: top() = FLRunValue::DateTime({top().day(), kSecondsPerDay - 1}); break;

      // ---- Arithmetic
      case Op::NegateNumber: top() = FLRunValue::Exact(-right(), kNumber); break;
      case Op::NegateCurrency: top() = FLRunValue::Exact(-right(), kCurrency); break;
      case Op::AddNumber: ok = SetTopNumber(left() + right(), kNumber); break;
      case Op::AddCurrency: ok = SetTopNumber(left() + right(), kCurrency); break;
      case Op::SubtractNumber: ok = SetTopNumber(left() - right(), kNumber); break;
      case Op::SubtractCurrency: ok = SetTopNumber(left() - right(), kCurrency); break;
      case Op::MultiplyNumber: ok = SetTopNumber(left() * right() / kNumberScale, kNumber); break;
      case Op::MultiplyCurrency: ok = SetTopNumber(left() * right() / kNumberScale, kCurrency); break;
      case Op::DivideNumber: case Op::DivideCurrencies: ok = divide(left(), kNumber); break;
      case Op::DivideCurrencyNumber: ok = divide(left(), kCurrency); break;
      case Op::PercentNumber: case Op::PercentCurrency: ok = divide(100 * left(), kNumber); break;
      case Op::Power: ok = SetTopNumber(FLValueScale(std::pow(top(1).amount(), top().amount())), kNumber); break;
      case Op::IntDivideNumber: case Op::IntDivideCurrencies: ok = divideWholeNumbers(kNumber); break;
      case Op::IntDivideCurrencyNumber: ok = divideWholeNumbers(kCurrency); break;
      case Op::ModNumber: ok = modulo(kNumber); break;
      case Op::ModCurrencies: case Op::ModCurrencyNumber: ok = modulo(kCurrency); break;

      // ---- Dates and times
      case Op::AddDateTime: replace(2, FLRunValue::DateTime({top(1).day(), top().seconds()})); break;
      case Op::AddDateNumber: ok = addDays(1); break;
      case Op::AddTimeNumber: ok = addSeconds(1); break;
      case Op::AddDateTimeNumber: ok = addDaysToDateTime(1); break;
      case Op::SubtractDateNumber: ok = addDays(-1); break;
      case Op::SubtractTimeNumber: ok = addSeconds(-1); break;
      case Op::SubtractDateTimeNumber: ok = addDaysToDateTime(-1); break;
      case Op::SubtractDates: ok = subtractDates(); break;
      case Op::SubtractTimes: ok = subtractTimes(); break;
      case Op::SubtractDateTimes: ok = subtractDateTimes(); break;

      // ---- Texts and arrays
      case Op::ConcatString: ok = concatStrings(); break;
      case Op::ConcatText: ok = concatAsTexts(); break;
      case Op::ConcatArray: ok = concatArrays(); break;
      case Op::StringElement: case Op::StringSlice: ok = selectFromText(); break;
      case Op::ArrayElement: case Op::ArraySlice: ok = selectFromArray(); break;
      case Op::VariableStringElement: case Op::VariableStringSlice:
        ok = loadSubscripted() && selectFromText(); break;
      case Op::VariableArrayElement: case Op::VariableArraySlice:
        ok = loadSubscripted() && selectFromArray(); break;

      // ---- Comparisons
      case Op::Not: top() = FLRunValue::Boolean(!top().boolean()); break;
      case Op::EqualNumber: case Op::EqualCurrency: answer(left() == right()); break;
      case Op::LessNumber: case Op::LessCurrency: answer(left() < right()); break;
      case Op::GreaterNumber: case Op::GreaterCurrency: answer(left() > right()); break;
      case Op::EqualBoolean: case Op::EqualDate: case Op::EqualTime: case Op::EqualDateTime: case Op::EqualString:
      case Op::InNumberRange: case Op::InCurrencyRange: case Op::InDateRange: case Op::InTimeRange:
      case Op::InDateTimeRange: case Op::InStringRange:
        ok = compare(FLComparison::Equal); break;
      case Op::LessDate: case Op::LessTime: case Op::LessDateTime: case Op::LessString:
      case Op::LessNumberRange: case Op::LessCurrencyRange: case Op::LessDateRange: case Op::LessTimeRange:
      case Op::LessDateTimeRange: case Op::LessStringRange:
        ok = compare(FLComparison::Less); break;
      case Op::GreaterDate: case Op::GreaterTime: case Op::GreaterDateTime: case Op::GreaterString:
      case Op::GreaterNumberRange: case Op::GreaterCurrencyRange: case Op::GreaterDateRange:
      case Op::GreaterTimeRange: case Op::GreaterDateTimeRange: case Op::GreaterStringRange:
        ok = compare(FLComparison::Greater); break;
      case Op::InNumberArray: case Op::InCurrencyArray: case Op::InBooleanArray: case Op::InDateArray:
      case Op::InTimeArray: case Op::InDateTimeArray: case Op::InStringArray:
      case Op::InNumberRangeArray: case Op::InCurrencyRangeArray: case Op::InDateRangeArray:
      case Op::InTimeRangeArray: case Op::InDateTimeRangeArray: case Op::InStringRangeArray:
        ok = compareWithElements(FLComparison::Equal); break;
      case Op::InString: ok = containsText(); break;
      case Op::LikeString: ok = compare(FLComparison::Like); break;
      case Op::LikeStringArray: ok = compareWithElements(FLComparison::Like); break;
      case Op::StartsWithString: ok = compare(FLComparison::StartsWith); break;
      case Op::StartsWithStringArray: ok = compareWithElements(FLComparison::StartsWith); break;
      // Only the data source knows these attributes, and has selected by them: either way the record passes.
      case Op::UdaString: case Op::UdaStringArray:
        answer(top().is(FLRunKind::String) || !top().items().empty());
        if (Op(*at) == Op::Not) ++at;
        break;

      // ---- Jumps
      case Op::Jump: case Op::LoopJump: jumpUnless(false); break;
      case Op::JumpIfFalse: jumpUnless((--top_)->boolean()); break;
      case Op::LoopJumpIfFalse: ok = countLoopPass(); jumpUnless((--top_)->boolean()); break;
      case Op::ForStep: ok = forStep(); break;
      case Op::ForTest: {
        const double counter = top(2).scaled(), end = left(), step = right();
        ok = countLoopPass();
        jumpUnless(step >= 0 ? counter <= end : counter >= end);
        break;
      }

      default: return Fail(error::badFormulaInstruction);
    }
    // clang-format on
  }
  return false;
}

bool FLFrame::MakeRange(uint8_t flags) {
  FLRunValue upper = flags & RangeNoUpper ? FLRunValue() : pop();
  FLRunValue lower = flags & RangeNoLower ? FLRunValue() : pop();
  FLRunValue range = FLMakeRange(std::move(lower), std::move(upper), flags);
  return range ? PushValue(std::move(range)) : Fail(error::badFormulaInstruction);
}

bool FLFrame::MakeArray(size_t count) {
  FLRunValue array = FLRunValue::Array({top_ - count, count});
  top_ -= count;
  return PushValue(std::move(array));
}

bool FLFrame::CallFunction(FLCallOperand operand) {
  const FLBuiltin* function = FLFindBuiltin(operand.function);
  if (!function || !function->run) return Fail(error::badFormulaInstruction);
  if (!operand.count && !PushValue({})) return false;  // the place of its result
  const size_t places = std::max<size_t>(operand.count, 1);
  FLCall call(*this, operand.function, operand.userFunction, top_ - places, operand.count);
  if (!function->run(call)) return false;
  drop(places - 1);
  return true;
}

}  // namespace vr
