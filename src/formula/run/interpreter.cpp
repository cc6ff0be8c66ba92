// Runs byte code. Run itself does what most formulas spend their time on, with the top of the stack in a
// register; every other instruction is a Step.
#include <cmath>

#include "formula/builtins/builtin.h"
#include "formula/run/frame.h"
#include "formula/values/amount.h"
#include "platform/system/stack.h"

namespace vr {
namespace {

using Op = FLOpcode;
constexpr FLRunKind kNumber = FLRunKind::Number, kCurrency = FLRunKind::Currency;

// Reads the operand at `at` and moves `at` behind it. Each instruction must take just the operands
// that belong to it, in their exact types, or the next opcode is read from the wrong byte.
template <class Operand>
Operand take(const uint8_t*& at) {
  const auto operand = valueAs<Operand>(at);
  at += sizeof operand;
  return operand;
}

// Formulas that name few others don't pay for a look at the stack.
bool nestsTooDeep(size_t depth) {
  constexpr size_t kHarmlessDepth = 4;
  // The frame's constructor has already counted it, so the outermost evaluation has depth 1. Up to
  // depth 4 neither limit is looked at; from 5 on both hold.
  return depth > kHarmlessDepth && (depth > kFLMaxNesting || isStackNearlyFull());
}

}  // namespace

// Answers true at End and false as soon as an instruction fails. What a failed run leaves on the
// stack is dropped by the frame's destructor.
[[gnu::flatten]] bool FLFrame::Run() {
  if (nestsTooDeep(evaluator_.depth_)) return Fail(error::formulaTooComplex);
  const uint8_t *const start = code_.bytes.data(), *at = start;
  const FLRunValue *const constants = code_.constants.data(), *const full = std::end(room_.stack);
  FLRunValue* top = top_;
  // Counted for this run alone: an evaluation started from within has a count of its own.
  uint32_t loopPasses = 0;

  // The frame must know the top whenever anything happens outside this loop.
  const auto outside = [&](auto operation) {
    // Written back before and read again after, since the operation may push and pop.
    top_ = top;
    const bool ok = operation();
    top = top_;
    return ok;
  };
  const auto fail = [&](ErrorCode code) {
    return outside([&] { return Fail(code); });
  };
  const auto step = [&](Op opcode) {
    const uint8_t* operands = at;
    const bool ok = outside([&] { return Step(opcode, operands); });
    // Step has moved past the operands it took. Without this the loop would read them as opcodes.
    at = operands;
    return ok;
  };
  const auto push = [&](const FLRunValue& value) {
    if (top == full) return fail(error::formulaTooComplex);
    // Constructed, not assigned: a free place holds no blocks that would have to be released.
    std::construct_at(top++, value);
    return true;
  };
  const auto left = [&] {
    return top[-2].scaled();
  };
  const auto right = [&] {
    return top[-1].scaled();
  };
  // What a formula computes keeps a bit that its field loses. They must be equal all the same.
  const auto named = amountInFormulas;
  const auto give = [&](FLRunValue result) {  // in place of two values without blocks
    // Lowers the top by one and writes over the left operand, which is then the top. Neither old
    // value is destroyed, hence the condition that they have no blocks.
    std::construct_at(--top - 1, std::move(result));
    return true;
  };
  const auto amount = [&](double scaled, FLRunKind kind) {
    return std::isfinite(scaled) ? give(FLRunValue::Exact(scaled, kind)) : fail(error::numericOverflow);
  };
  const auto sum = [&](double scaled, FLRunKind kind) {
    // The larger operand goes along because the error of a sum grows with the operands, not with
    // the result: 1000000.1 - 1000000 leaves about 0.1, with an error of the size usual for a
    // million.
    return amount(FLComputedAmount(scaled, std::max(std::fabs(left()), std::fabs(right()))), kind);
  };
  const auto quotient = [&](FLRunKind kind) {
    return right() == 0 ? fail(error::divisionByZero) : amount(FLQuotient(left(), right()), kind);
  };
  // Percentages are shown, and hardly compared with a field: FLQuotient would take several times as long.
  const auto percentage = [&] {
    // The scale of the two operands cancels out, so it is multiplied in once for the result: 50 of
    // 200 gives 25, scaled.
    return right() == 0 ? fail(error::divisionByZero)
                        : amount(FLComputedAmount(kNumberScale * 100 * left() / right()), kNumber);
  };
  const auto jumpUnless = [&](bool condition) {
    // Taken even if there is no jump, to get past the operand. The target counts from the start of
    // the code, not from here.
    const uint32_t target = take<uint32_t>(at);
    if (!condition) at = start + target;
  };
  const auto countLoopPass = [&] {
    // Pass 30000 still goes on, and the next one fails.
    return ++loopPasses <= FLEvaluator::kMaxLoopPasses || fail(error::tooManyLoops);
  };
  const auto place = [&](const FLRunValue& reference) -> FLRunValue& {
    // The top is not read back afterwards, so placeOf must leave the height of the stack as it is.
    top_ = top;
    return placeOf(reference);
  };

  for (bool ok = true; ok;) {
    // clang-format off
    switch (const Op opcode = take<Op>(at)) {
      // Hands the top to the frame, whose values() then shows what the code has left.
      case Op::End: top_ = top; return true;

      case Op::PushNumber: case Op::PushInteger: case Op::PushBoolean: case Op::PushDate: case Op::PushTime:
      case Op::PushDateTime: case Op::PushString: case Op::PushNumberRange: case Op::PushStringRange:
      case Op::PushIntegerRange: case Op::PushDateRange: case Op::PushTimeRange: case Op::PushDateTimeRange:
        ok = push(constants[take<uint32_t>(at)]); break;
      case Op::PushFieldValue:
        ok = outside([&] { return pushField(code_.fields[take<uint32_t>(at)], Record::Current); }); break;
      case Op::CallFunction: ok = outside([&] { return CallFunction(take<FLCallOperand>(at)); }); break;
      // Assigned and not just passed over: the value may be a text or an array, and its blocks
      // must not stay above the top.
      case Op::Pop: *--top = {}; break;

      // Variables that hold an amount are read and assigned here, the others in a Step.
      case Op::PushReference: {
        const FLRunValue reference = FLRunValue::Reference(take<uint32_t>(at));
        // Looks ahead without moving: a reference that is loaded at once need not go onto the
        // stack. If the variable holds no amount, the reference is pushed after all and
        // LoadVariable runs as an instruction of its own.
        const FLRunValue* held = Op(*at) == Op::LoadVariable ? &place(reference) : nullptr;
        if (held && held->isNumeric()) {
          ++at;  // over the LoadVariable, which is done with this
          ok = push(*held);
        } else {
          ok = push(reference);
        }
        break;
      }
      case Op::Assign: {
        const FLValueType type = typeOf(top[-2]);
        // Both sides count: the value must be an amount, and the variable one for numbers or
        // currency. Anything else goes to assign().
        if (!top[-1].isNumeric() || (type != FLValueType::Number && type != FLValueType::Currency)) {
          ok = step(opcode);
          break;
        }
        // The variable's type decides the kind, so a number assigned to a currency variable is
        // held there as currency.
        place(top[-2]) = FLRunValue::Amount(right(), type == FLValueType::Number ? kNumber : kCurrency);
        // An assignment has a value itself: what was assigned takes the place of the reference, in
        // its own kind and not in the variable's.
        give(std::move(top[-1]));
        break;
      }

      case Op::AddNumber: ok = sum(left() + right(), kNumber); break;
      case Op::AddCurrency: ok = sum(left() + right(), kCurrency); break;
      case Op::SubtractNumber: ok = sum(left() - right(), kNumber); break;
      case Op::SubtractCurrency: ok = sum(left() - right(), kCurrency); break;
      // Both operands are scaled, so their product carries the scale twice and one must be divided
      // out. In hundredths, 2 times 3 is 200 * 300 / 100 = 600.
      case Op::MultiplyNumber: ok = amount(FLComputedAmount(left() * right() / kNumberScale), kNumber); break;
      case Op::MultiplyCurrency: ok = amount(FLComputedAmount(left() * right() / kNumberScale), kCurrency); break;
      // A currency divided by a currency is a plain number; divided by a number, as in the next
      // case, it stays currency.
      case Op::DivideNumber: case Op::DivideCurrencies: ok = quotient(kNumber); break;
      case Op::DivideCurrencyNumber: ok = quotient(kCurrency); break;
      case Op::PercentNumber: case Op::PercentCurrency: ok = percentage(); break;

      case Op::EqualNumber: case Op::EqualCurrency: give(FLRunValue::Boolean(named(left()) == named(right()))); break;
      case Op::LessNumber: case Op::LessCurrency: give(FLRunValue::Boolean(named(left()) < named(right()))); break;
      case Op::GreaterNumber: case Op::GreaterCurrency: give(FLRunValue::Boolean(named(left()) > named(right()))); break;
      // One operand gives one result, so the top doesn't move.
      case Op::Not: std::construct_at(top - 1, FLRunValue::Boolean(!top[-1].boolean())); break;

      case Op::Jump: case Op::LoopJump: jumpUnless(false); break;
      case Op::JumpIfFalse: jumpUnless((--top)->boolean()); break;
      // The test that ends a loop counts as a pass too. The jump back, LoopJump, doesn't count, or
      // each pass would be counted twice. The condition is a boolean without blocks, so lowering
      // the top is enough to remove it.
      case Op::LoopJumpIfFalse: ok = countLoopPass(); jumpUnless((--top)->boolean()); break;
      case Op::ForTest: {  // on the stack: a copy of the counter, end, step
        const double counter = top[-3].scaled();
        ok = countLoopPass();
        // The sign of the step tells which way to compare: from 10 to 1 by -3 the counter passes
        // at 10, 7, 4 and 1, and -2 leaves the loop. A step of 0 goes on while the counter is not
        // above the end, until the limit of passes stops it. The three values stay on the stack
        // for the next test.
        jumpUnless(right() >= 0 ? counter <= left() : counter >= left());
        break;
      }
      case Op::ForStep: {  // the body may have changed the counter itself
        // On top lies the reference to the counter's variable, and below it the three values of
        // ForTest. Once it is taken off, right() is the step.
        FLRunValue& counter = place(*--top);
        const double next = FLComputedAmount((counter ? counter.scaled() : 0) + right());
        // Checked before the variable is written, which so keeps its last value after an overflow.
        if (!std::isfinite(next)) return fail(error::numericOverflow);
        counter = FLRunValue::Number(next);
        // Renews the copy below end and step, since ForTest compares that and not the variable.
        std::construct_at(top - 3, FLRunValue::Exact(next));
        break;
      }

      // Opcodes unknown here go to Step too, which fails on those it doesn't know either.
      default: ok = step(opcode);
    }
    // clang-format on
  }
  // A failure need not have an error code: a field without a value also ends the run here, with
  // the code still 0.
  return false;
}

// Must not be inlined, or "flatten" would take this whole switch into the loop of Run. Cases that
// end in a break go on to the `return true` at the end; the others answer for themselves.
[[gnu::noinline]] bool FLFrame::Step(FLOpcode opcode, const uint8_t*& at) {
  const auto field = [&]() -> const FLCode::Field& {
    return code_.fields[take<uint32_t>(at)];
  };
  const auto alert = [&]() -> const FLAlert& {
    return *code_.alerts[take<uint32_t>(at)];
  };
  // clang-format off
  switch (opcode) {
    // ---- Values
    case Op::MakeRange: return MakeRange(take<uint8_t>(at));
    case Op::MakeArray: {
      const uint16_t count = take<uint16_t>(at);
      // Relies on the order of FLOpcode: whatever lies from InNumberArray to InStringRangeArray is
      // taken for a search and skipped. An opcode of another meaning must not be put between them.
      if (Op(*at) < Op::InNumberArray || Op(*at) > Op::InStringRangeArray) return MakeArray(count);
      ++at;  // a list that is only searched need not become an array
      // The value sought lies below the candidates. For one value and a list of three, four places
      // are replaced by one boolean.
      return compareWithAny(FLComparison::Equal, values().last(count), count);
    }
    case Op::PopN: drop(take<uint8_t>(at)); break;

    // ---- Fields and alerts
    case Op::PushPreviousFieldValue: return pushField(field(), Record::Previous);
    case Op::PushNextFieldValue: return pushField(field(), Record::Next);
    case Op::PreviousIsNull: return pushIsNull(field(), Record::Previous);
    case Op::IsNull: return pushIsNull(field(), Record::Current);
    case Op::NextIsNull: return pushIsNull(field(), Record::Next);
    // The field was only named. Looking it up moves `at` behind the operand.
    case Op::EvaluateAfterMark: field(); return PushValue(FLRunValue::Number(0));
    case Op::IsAlertEnabled: return PushValue(FLRunValue::Boolean(alert().IsEnabled()));
    case Op::IsAlertTriggered: return pushIsTriggered(alert());
    case Op::AlertMessage: return pushAlertMessage(alert());

    // ---- Variables
    case Op::LoadVariable: return loadVariable();
    case Op::Assign: return assign();
    case Op::AssignElement: return assignElement();
    case Op::ReDim: return reDim(false);
    case Op::ReDimPreserve: return reDim(true);

    // ---- Conversions
    case Op::ValueToRange: case Op::ArrayToRangeArray:
      FLConvertToRange(top()); break;
    case Op::NumberToCurrency: case Op::NumberRangeToCurrencyRange: case Op::NumberArrayToCurrencyArray:
    case Op::NumberRangeArrayToCurrencyRangeArray:
      // The function gets nothing but the value, and must see from it whether to convert a single
      // one, a range or an array.
      FLConvertToCurrency(top()); break;
    case Op::DateToDateTimeStart: case Op::DateRangeToDateTimeRange: case Op::DateArrayToDateTimeArray:
    case Op::DateRangeArrayToDateTimeRangeArray:
      FLConvertToDateTime(top()); break;
    // The last second of the day, 23:59:59, so that no time of that day lies after it.
    case Op::DateToDateTimeEnd: top() = FLRunValue::DateTime({top().day(), kSecondsPerDay - 1}); break;

    // ---- Arithmetic
    case Op::NegateNumber: top() = FLRunValue::Exact(-top().scaled(), kNumber); break;
    case Op::NegateCurrency: top() = FLRunValue::Exact(-top().scaled(), kCurrency); break;
    // Works on the amounts themselves, since a scaled base and exponent would give another power:
    // 2 to the 3rd is 8, which is scaled only then. SetTopNumber fails if the result is not
    // finite.
    case Op::Power: return SetTopNumber(FLValueScale(std::pow(top(1).amount(), top().amount())), kNumber);
    case Op::IntDivideNumber: case Op::IntDivideCurrencies: return divideWholeNumbers(kNumber);
    case Op::IntDivideCurrencyNumber: return divideWholeNumbers(kCurrency);
    case Op::ModNumber: return modulo(kNumber);
    case Op::ModCurrencies: case Op::ModCurrencyNumber: return modulo(kCurrency);

    // ---- Dates and times
    case Op::AddDateTime: replace(2, FLRunValue::DateTime({top(1).day(), top().seconds()})); break;
    case Op::AddDateNumber: return addDays(1);
    case Op::AddTimeNumber: return addSeconds(1);
    case Op::AddDateTimeNumber: return addDaysToDateTime(1);
    case Op::SubtractDateNumber: return addDays(-1);
    case Op::SubtractTimeNumber: return addSeconds(-1);
    case Op::SubtractDateTimeNumber: return addDaysToDateTime(-1);
    case Op::SubtractDates: return subtractDates();
    case Op::SubtractTimes: return subtractTimes();
    case Op::SubtractDateTimes: return subtractDateTimes();

    // ---- Texts and arrays
    case Op::ConcatString: return concatStrings();
    case Op::ConcatText: return concatAsTexts();
    case Op::ConcatArray: return concatArrays();
    case Op::StringElement: case Op::StringSlice: return selectFromText();
    case Op::ArrayElement: case Op::ArraySlice: return selectFromArray();
    case Op::VariableStringElement: case Op::VariableStringSlice:
      // The variable's value must lie below the index before anything can be selected, so a failed
      // load ends it here.
      return loadSubscripted() && selectFromText();
    case Op::VariableArrayElement: case Op::VariableArraySlice:
      return loadSubscripted() && selectFromArray();

    // ---- Comparisons
    case Op::EqualBoolean: case Op::EqualDate: case Op::EqualTime: case Op::EqualDateTime:
    case Op::EqualString: case Op::InNumberRange: case Op::InCurrencyRange: case Op::InDateRange:
    case Op::InTimeRange: case Op::InDateTimeRange: case Op::InStringRange:
      return compare(FLComparison::Equal);
    case Op::LessDate: case Op::LessTime: case Op::LessDateTime: case Op::LessString:
    case Op::LessNumberRange: case Op::LessCurrencyRange: case Op::LessDateRange: case Op::LessTimeRange:
    case Op::LessDateTimeRange: case Op::LessStringRange:
      return compare(FLComparison::Less);
    case Op::GreaterDate: case Op::GreaterTime: case Op::GreaterDateTime: case Op::GreaterString:
    case Op::GreaterNumberRange: case Op::GreaterCurrencyRange: case Op::GreaterDateRange:
    case Op::GreaterTimeRange: case Op::GreaterDateTimeRange: case Op::GreaterStringRange:
      return compare(FLComparison::Greater);
    case Op::InNumberArray: case Op::InCurrencyArray: case Op::InBooleanArray: case Op::InDateArray:
    case Op::InTimeArray: case Op::InDateTimeArray: case Op::InStringArray:
    case Op::InNumberRangeArray: case Op::InCurrencyRangeArray: case Op::InDateRangeArray:
    case Op::InTimeRangeArray: case Op::InDateTimeRangeArray: case Op::InStringRangeArray:
      // The array is a single value on the stack, however many elements it has, unlike the loose
      // candidates after MakeArray.
      return compareWithElements(FLComparison::Equal);
    case Op::InString: return containsText();
    case Op::LikeString: return compare(FLComparison::Like);
    case Op::LikeStringArray: return compareWithElements(FLComparison::Like);
    case Op::StartsWithString: return compare(FLComparison::StartsWith);
    case Op::StartsWithStringArray: return compareWithElements(FLComparison::StartsWith);
    // Only the data source knows these attributes, and has selected by them: either way the record passes.
    case Op::UdaString: case Op::UdaStringArray:
      // A text gives true, and so does an array with at least one element; an empty array gives
      // false.
      replace(2, FLRunValue::Boolean(top().is(FLRunKind::String) || !top().items().empty()));
      // Skips a negation that follows, which would turn the true into false and drop records that
      // the data source has selected.
      if (Op(*at) == Op::Not) ++at;
      break;

    default: return Fail(error::badFormulaInstruction);
  }
  // clang-format on
  return true;
}

bool FLFrame::MakeRange(uint8_t flags) {
  // The upper limit was pushed last and comes off first. An open end has no value on the stack:
  // with RangeNoUpper the only pop is that of the lower limit.
  FLRunValue upper = flags & RangeNoUpper ? FLRunValue() : pop();
  FLRunValue lower = flags & RangeNoLower ? FLRunValue() : pop();
  FLRunValue range = FLMakeRange(std::move(lower), std::move(upper), flags);
  // Limits that make no range come back as null, which counts as a bad instruction.
  return range ? PushValue(std::move(range)) : Fail(error::badFormulaInstruction);
}

bool FLFrame::MakeArray(size_t count) {
  FLRunValue array = FLRunValue::Array({top_ - count, count});
  // Lowered without a drop, so Array must have taken the elements out of their places. With a
  // count of 0 nothing is given up, and the empty array needs a free place, which PushValue
  // checks.
  top_ -= count;
  return PushValue(std::move(array));
}

[[gnu::noinline]] bool FLFrame::CallFunction(FLCallOperand operand) {
  const FLBuiltin* function = FLFindBuiltin(operand.function);
  if (!function || !function->run) return Fail(error::badFormulaInstruction);
  // The result goes where the first argument lies. A function without arguments has no such place,
  // so a null is pushed to make one.
  if (!operand.count && !PushValue({})) return false;  // the place of its result
  const size_t places = std::max<size_t>(operand.count, 1);
  FLCall call(*this, operand.function, operand.userFunction, top_ - places, operand.count);
  if (!function->run(call)) return false;
  // Leaves the lowest place, which now holds the result: after three arguments two are dropped,
  // after one or none nothing is.
  drop(places - 1);
  return true;
}

}  // namespace vr
