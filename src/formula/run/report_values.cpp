// What a formula reads from its report: fields and alerts.
#include "formula/run/frame.h"

namespace vr {

// ---- Fields

// Answers null data for a null value. A failure keeps the host's error, whose message may need its text.
bool FLFrame::readData(const FLDataValue& value, const void*& data) {
  data = nullptr;
  const ErrorCode e = value ? value->GetValuePtr(data) : 0;
  return !e || failForHost(e);
}

// Code that outlived a field, or its type, must not read it.
FLField* FLFrame::fieldOf(const FLCode::Field& named) {
  FLField* field = named.field.get();
  if (field && field->GetValueType() == named.type) return field;
  Fail(error::badFormulaInstruction);
  return nullptr;
}

bool FLFrame::readField(const FLCode::Field& named, Record record, FLDataValue& value) {
  FLField* field = fieldOf(named);
  if (!field) return false;
  const ErrorCode e = record == Record::Current    ? host.GetFieldData(*field, value)
                      : record == Record::Previous ? host.GetPreviousFieldData(*field, value)
                                                   : host.GetNextFieldData(*field, value);
  return !e || failForHost(e);
}

bool FLFrame::readField(const FLCode::Field& named, Record record, FLFormulaInterface::Values& values,
                        FLFormulaInterface::RangeFlags& flags) {
  FLField* field = fieldOf(named);
  if (!field) return false;
  const ErrorCode e = record == Record::Current    ? host.GetFieldValue(*field, values, flags)
                      : record == Record::Previous ? host.GetPreviousFieldValue(*field, values, flags)
                                                   : host.GetNextFieldValue(*field, values, flags);
  return !e || failForHost(e);
}

bool FLFrame::PushFieldData(FieldType type, const FLDataValue& source) {
  const void* data = nullptr;
  if (!readData(source, data)) return false;
  if (!data) return EndWithoutValue();
  if (type == FieldType::Number) return PushValue(FLRunValue::Number(valueAs<double>(data)));
  if (type == FieldType::Currency) return PushValue(FLRunValue::Currency(valueAs<double>(data)));
  FLRunValue value = FLValueOfFieldData(type, data);
  return value ? PushValue(std::move(value)) : Fail(error::badFormulaInstruction);
}

[[gnu::flatten]] bool FLFrame::pushField(const FLCode::Field& field, Record record) {
  if (field.hasSeveralValues || field.hasRanges) return pushFieldList(field, record);
  FLDataValue value;
  return readField(field, record, value) && PushFieldData(field.type, value);
}

[[gnu::noinline]] bool FLFrame::pushFieldList(const FLCode::Field& field, Record record) {
  FLFormulaInterface::Values values;
  FLFormulaInterface::RangeFlags flags;
  if (!readField(field, record, values, flags)) return false;
  if (values.empty()) return EndWithoutValue();

  const size_t given = field.hasRanges ? values.size() / 2 : values.size();
  if (!given || (field.hasRanges && flags.size() < given)) return Fail(error::badFormulaInstruction);
  const size_t count = field.hasSeveralValues ? given : 1;
  constexpr uint8_t kOpen = RangeNoLower | RangeNoUpper;
  // Only tells of which type a range without bounds is.
  const FLRunValue any = FLDefaultValue(FLTypeOfField(field.type));
  const auto pushRange = [&](size_t i) {
    if ((flags[i] & kOpen) == kOpen) return PushValue(FLMakeRange(any, any, flags[i]));
    return (flags[i] & RangeNoLower || PushFieldData(field.type, values[2 * i])) &&
           (flags[i] & RangeNoUpper || PushFieldData(field.type, values[2 * i + 1])) && MakeRange(flags[i]);
  };
  // A program may give a parameter more values than the stack has room for.
  std::vector<FLRunValue> elements;
  for (size_t i = 0; i < count; ++i) {
    if (!(field.hasRanges ? pushRange(i) : PushFieldData(field.type, values[i]))) return false;
    if (field.hasSeveralValues) elements.push_back(pop());
  }
  return !field.hasSeveralValues || PushValue(FLRunValue::Array(elements));
}

bool FLFrame::pushIsNull(const FLCode::Field& field, Record record) {
  if (field.hasSeveralValues || field.hasRanges) {
    FLFormulaInterface::Values values;
    FLFormulaInterface::RangeFlags flags;
    return readField(field, record, values, flags) && PushValue(FLRunValue::Boolean(values.empty()));
  }
  FLDataValue value;
  const void* data = nullptr;
  return readField(field, record, value) && readData(value, data) && PushValue(FLRunValue::Boolean(!data));
}

// ---- Alerts

// An error stays that of the other formula, where it can be mended.
bool FLFrame::evaluateNested(FLFormula* other, const FLSources& itsSources, FLRunValue& result) {
  if (!other) return true;
  if (!other->IsCompiled()) error.code = other->Compile();
  if (!error.code) error.code = evaluator_.Evaluate(*other, caseSensitive, itsSources);
  result = other->GetResult();
  return !error.code;
}

bool FLFrame::isTriggered(const FLAlert& alert, bool& triggered) {
  FLRunValue condition;
  if (alert.IsEnabled() && !evaluateNested(alert.GetAlertCondition(), {}, condition)) return false;
  triggered = condition.is(FLRunKind::Boolean) && condition.boolean();
  return true;
}

bool FLFrame::pushIsTriggered(const FLAlert& alert) {
  bool triggered = false;
  return isTriggered(alert, triggered) && PushValue(FLRunValue::Boolean(triggered));
}

bool FLFrame::pushAlertMessage(const FLAlert& alert) {
  bool triggered = false;
  if (!isTriggered(alert, triggered)) return false;
  if (!triggered) return PushValue(FLRunValue::String({}));
  const FLSources usual{FLRunValue::String(alert.GetDefaultMessage())};
  FLRunValue message;
  return evaluateNested(alert.GetAlertMessage(), usual, message) &&
         PushValue(message.is(FLRunKind::String) ? message : usual.defaultAttribute);
}

}  // namespace vr
