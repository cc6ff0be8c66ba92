// Byte code for a stack machine. It lives only in memory. An instruction is its opcode and its operands,
// little-endian and without alignment; the last one is End.
//
//   constant, field, alert, variable   4 bytes: an index into the code's list of them
//   target                             4 bytes: the position of an instruction
//
// Operands of operators lie on the stack, the right one on top. a <= b is Greater and Not, and so on.
//
//   a and b    a  JumpIfFalse X  b  Jump E  X: PushBoolean false  E:
//   a or b     a  JumpIfFalse X  PushBoolean true  Jump E  X: b  E:
//   if         condition  JumpIfFalse X  then  Jump E  X: else  E:
//   while      T: condition  LoopJumpIfFalse E  body  Pop  LoopJump T  E: PushBoolean true
//   do         T: body  Pop  condition  Not  LoopJumpIfFalse T  PushBoolean true
//   for        i := start  end  step  T: ForTest E  body  Pop  PushReference i  ForStep  LoopJump T
//              E: PopN 3  PushBoolean true
#pragma once
#include <vector>

#include "formula/builtins/function_id.h"
#include "formula/host.h"

namespace vr {

// clang-format off
enum class FLOpcode : uint8_t {
  End = 0,
  PushReference = 1,  // operand: variable
  PushNumber = 2, PushInteger, PushBoolean, PushDate, PushTime, PushDateTime, PushString, PushNumberRange,
  PushStringRange, PushIntegerRange, PushDateRange, PushTimeRange, PushDateTimeRange,  // operand: constant
  PushPreviousFieldValue = 15, PushFieldValue, PushNextFieldValue,  // operand: field
  Pop = 18, Assign, AssignElement, LoadVariable,
  EvaluateAfterMark = 22, PreviousIsNull, IsNull, NextIsNull,  // operand: field
  IsAlertEnabled = 26, IsAlertTriggered, AlertMessage,  // operand: alert
  // Conversions
  ValueToRange = 29, ArrayToRangeArray, NumberToCurrency, NumberRangeToCurrencyRange,
  NumberArrayToCurrencyArray, NumberRangeArrayToCurrencyRangeArray, DateToDateTimeStart, DateToDateTimeEnd,
  DateRangeToDateTimeRange, DateArrayToDateTimeArray, DateRangeArrayToDateTimeRangeArray,
  // Arithmetic
  NegateNumber = 40, NegateCurrency, AddNumber, AddCurrency, AddDateNumber, AddDateTime, AddTimeNumber,
  AddDateTimeNumber, ConcatString, ConcatArray, SubtractNumber, SubtractCurrency, SubtractDates,
  SubtractTimes, SubtractDateTimes, SubtractDateNumber, SubtractTimeNumber, SubtractDateTimeNumber,
  MultiplyNumber = 59, MultiplyCurrency, DivideNumber, DivideCurrencies, DivideCurrencyNumber, Power,
  IntDivideNumber, IntDivideCurrencies, IntDivideCurrencyNumber, ModNumber, ModCurrencies, ModCurrencyNumber,
  ConcatText, PercentNumber, PercentCurrency,
  // Comparisons
  EqualNumber = 74, EqualCurrency, EqualBoolean, EqualDate, EqualTime, EqualDateTime, LikeString,
  LikeStringArray, StartsWithString, StartsWithStringArray, EqualString,
  LessNumber = 85, LessNumberRange, LessCurrency, LessCurrencyRange, LessDate, LessTime, LessDateTime,
  LessDateRange, LessTimeRange, LessDateTimeRange, LessString, LessStringRange,
  GreaterNumber = 97, GreaterNumberRange, GreaterCurrency, GreaterCurrencyRange, GreaterDate, GreaterTime,
  GreaterDateTime, GreaterDateRange, GreaterTimeRange, GreaterDateTimeRange, GreaterString,
  GreaterStringRange,
  InString = 109, InNumberRange, InCurrencyRange, InDateRange, InTimeRange, InDateTimeRange, InStringRange,
  InNumberArray, InCurrencyArray, InBooleanArray, InDateArray, InTimeArray, InDateTimeArray, InStringArray,
  InNumberRangeArray, InCurrencyRangeArray, InDateRangeArray, InTimeRangeArray, InDateTimeRangeArray,
  InStringRangeArray,
  MakeRange = 129,  // operand: FLRangeFlags, 1 byte
  Not = 130,
  CallFunction = 131,  // operands: function, count of arguments, user function; 2 bytes each
  // Subscripts
  StringElement = 132, StringSlice, ArrayElement, ArraySlice, VariableStringElement, VariableStringSlice,
  VariableArrayElement, VariableArraySlice,
  MakeArray = 140,  // operand: count, 2 bytes
  JumpIfFalse = 141, Jump, LoopJumpIfFalse, ForTest,  // operand: target
  ForStep = 145,
  PopN = 146,  // operand: count, 1 byte
  LoopJump = 147,  // operand: target. Runs as Jump does: passes are counted where a loop is tested.
  ReDim = 148, ReDimPreserve,
  // True for any text; a Not right behind them does nothing
  UdaString = 150, UdaStringArray,
};
// clang-format on

// One instruction with its operands looked up; those that it lacks are null or 0.
struct FLInstruction {
  FLOpcode opcode = FLOpcode::End;
  uint32_t next = 0;  // the position behind it
  const FLRunValue* constant = nullptr;
  FLField* field = nullptr;  // also null when it was deleted
  FLAlert* alert = nullptr;
  FLFormulaVariable* variable = nullptr;
  uint32_t target = 0;
  uint16_t count = 0;  // The count of arguments, of elements, or of values to drop.
  uint8_t flags = 0;   // The operand of MakeRange.
  FLFunctionId function{};
  uint16_t userFunction = 0;
};

enum class FLOperand { None, Constant, Field, Alert, Variable, Target, Flags, SmallCount, Count, Call };
FLOperand FLOperandOf(FLOpcode);
uint32_t FLOperandSize(FLOperand);

// Operands are copied as they lie in memory.
static_assert(std::endian::native == std::endian::little);
struct FLCallOperand {
  FLFunctionId function;
  uint16_t count, userFunction;
};

class FLCode {
 public:
  uint32_t size() const { return uint32_t(bytes.size()); }
  // for (uint32_t at = 0; at < code.size(); at = instruction.next) instruction = code.Decode(at);
  FLInstruction Decode(uint32_t position) const;

  // Type and shape are as they were when the code was made, which relies on them.
  struct Field {
    FLFieldHold field;
    FieldType type;
    bool hasSeveralValues, hasRanges;
  };

  struct Variable {
    std::shared_ptr<FLFormulaVariable> variable;
    FLValueType type;
    bool isLocal;
  };

  std::vector<uint8_t> bytes;
  std::vector<FLRunValue> constants;
  std::vector<Field> fields;
  std::vector<FLAlertRef> alerts;
  std::vector<Variable> variables;
};

}  // namespace vr
