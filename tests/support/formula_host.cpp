/*
 * Stands in for a report towards the formula engine, with fields, formulas and alerts held in
 * memory. A field keeps values for the previous, current and next record, and the engine gets at
 * them through the host's lookup and read methods. A formula is a field too: compiling it settles
 * its type, length and level, and reading its current value as a single one evaluates it and
 * stores the result.
 */
#include "support/formula_host.h"

namespace vr {

// The bytes are handed out even when failure is set, so a test can make reading a value fail.
ErrorCode TestValue::GetValuePtr(const void*& out) const {
  out = bytes;
  return failure;
}

// Replaces what this record holds; an empty value leaves it without any. The length and the flags
// for several values and ranges are not set back, as they describe the field and not one record.
void TestField::set(const FLRunValue& value, Record record) {
  values[record].clear();
  rangeFlags[record].clear();
  if (value) add(value, record);
}

// Arrays and ranges are taken apart recursively until plain values remain. Each range adds one
// entry to rangeFlags before its items, so an array of two ranges leaves two entries there.
void TestField::add(const FLRunValue& value, Record record) {
  if (!value.is(FLRunKind::Array) && !value.is(FLRunKind::Range)) {
    // Keeps the longest string seen, plus one: a string of length 3 raises the length to at least
    // 4.
    if (value.is(FLRunKind::String)) length = std::max(length, value.length() + 1);
    return values[record].push_back(makeRef<TestValue>(type, value));
  }
  (value.is(FLRunKind::Array) ? hasSeveralValues : hasRanges) = true;
  if (value.is(FLRunKind::Range)) rangeFlags[record].push_back(value.flags());
  for (const FLRunValue& item : value.items()) add(item, record);
}

ErrorCode TestFormula::evaluate(const FLSources& sources) {
  return host.GetEvaluatorHolder().Evaluate(*this, host.IsRecordDataOnly(), sources);
}

// The old code no longer fits the new text, so the formula counts as not compiled until
// SetCompiled is called.
void TestFormula::SetFormulaTextAndSyntax(std::string newText, FLSyntax newSyntax) {
  text = std::move(newText);
  syntax = newSyntax;
  MarkStale();
}

// The kind decides how much the compiler is told. The first group is compiled without a given
// type, the second with the type this field has at the moment, and the rest as conditions.
ErrorCode TestFormula::Compile() {
  FLFormulaCompileService& service = host.GetCompileService();
  switch (kind) {
    case FLFormulaKind::Named:
    case FLFormulaKind::AnonymousNumber:
    case FLFormulaKind::RunningTotalCondition: return service.Compile(*this);
    case FLFormulaKind::Format:
    case FLFormulaKind::AnonymousTyped:
    case FLFormulaKind::AlertCondition:
    case FLFormulaKind::AlertMessage: return service.CompileWithValueType(*this, type);
    default: return service.CompileCondition(*this);
  }
}

// The new uses are counted before the old ones are taken back. A variable in both goes from 1 to 2
// and back to 1, and never drops to 0 in between, where it could be released.
void TestFormula::SetCompiled(FLCompiled next) {
  count(next, true);
  count(std::exchange(compiled, std::move(next)), false);
  type = compiled.type;
  length = compiled.length;
  level = levelOf(compiled.properties);
  isCompiled = true;
}

// Only the code and the result go. The variables and functions stay in compiled, so that the next
// SetCompiled can still take back their counts.
void TestFormula::MarkStale() {
  isCompiled = false;
  compiled.code = nullptr;
  SetResult({});
}

// The latest need wins: a formula that uses both record data and a summary is evaluated while
// printing.
TestField::Level TestFormula::levelOf(const FLProperties& p) {
  if (p.UsesSummaries || p.UsesRunningTotals || p.NeedsPrintTime) return WhilePrinting;
  return p.UsesRecordData ? WhileReading : BeforeReading;
}

// The level comes from the same properties on adding and on taking back, so both hit the same
// counter. The use is counted before the reference is released, since that release may be the
// variable's last.
void TestFormula::count(const FLCompiled& what, bool add) {
  for (auto& variable : what.variables) {
    variable->CountUse(levelOf(what.properties), add);
    add ? variable->AddReference() : variable->ReleaseReference();
  }
  FLUserFunctionLibraries& libraries = host.GetUserFunctionLibraries();
  for (uint16_t function : what.userFunctions)
    add ? libraries.AddFunctionUser(function) : libraries.RemoveFunctionUser(function);
  if (what.properties.UsesToWords) add ? libraries.AddUser() : libraries.RemoveUser();
}

// The engine must be initialized before formulas are compiled. The print time is fixed, so that
// results do not hang on the clock.
TestHost::TestHost() {
  QMThrowError(FLFormulaInterface::Initialize());
  SetPrintDateTime(QMDateToDayNumber(2001, 3, 15), QMTimeToSeconds(14, 5, 30));
}

// The field's type follows from the value, so it is created first and filled after.
TestField& TestHost::addField(std::string name, const FLRunValue& value) {
  TestField& field = addField(std::move(name), FLTypeRowOf(FLElementType(FLTypeOfValue(value))).fieldType);
  field.set(value);
  return field;
}

TestFormula& TestHost::addFormula(std::string text, FLSyntax syntax, FLFormulaKind kind, std::string name) {
  return add<TestFormula>(*this, std::move(name), std::move(text), syntax, kind);
}

TestFormula& TestHost::addNamedFormula(std::string name, std::string text) {
  return addFormula(std::move(text), FLSyntax::Vantrel, FLFormulaKind::Named, std::move(name));
}

TestAlert& TestHost::addAlert(std::string name) {
  alerts.push_back(makeRef<TestAlert>());
  alerts.back()->name = std::move(name);
  return *alerts.back();
}

// Stops at the first field for which visit answers false, and then answers false itself.
bool TestHost::ForEachField(const std::function<bool(FLField&)>& visit) {
  return std::ranges::all_of(fields, [&](auto& field) { return visit(*field); });
}

// An unknown name is no error: the result is 0 and the field null.
ErrorCode TestHost::LookupField(std::string_view name, FLField*& field) {
  const auto found = std::ranges::find(fields, name, &TestField::name);
  field = found == fields.end() ? nullptr : found->get();
  return 0;
}

FLAlert* TestHost::FindAlert(std::string_view name) {
  const auto found = std::ranges::find_if(alerts, [&](auto& alert) { return alert->name == name; });
  return found == alerts.end() ? nullptr : found->get();
}

ErrorCode TestHost::GetPreviousFieldData(FLField& f, FLDataValue& v) {
  return read(f, TestField::Previous, v);
}

ErrorCode TestHost::GetPreviousFieldValue(FLField& f, Values& v, RangeFlags& r) {
  return read(f, TestField::Previous, v, r);
}

ErrorCode TestHost::GetFieldValue(FLField& f, Values& v, RangeFlags& r) {
  return read(f, TestField::Current, v, r);
}

ErrorCode TestHost::GetNextFieldValue(FLField& f, Values& v, RangeFlags& r) {
  return read(f, TestField::Next, v, r);
}

ErrorCode TestHost::read(FLField& named, TestField::Record record, FLDataValue& value) {
  auto& field = static_cast<TestField&>(named);
  // Only the current record evaluates a formula; previous and next give what a test has stored. An
  // error from the evaluation comes back before anything is set.
  if (record == TestField::Current && field.AsFormula()) {
    auto& formula = static_cast<TestFormula&>(field);
    if (auto e = formula.evaluate()) return e;
    formula.set(formula.GetResult());
  }
  // Gives the first value only, or null when the record has none.
  value = field.values[record].empty() ? nullptr : field.values[record][0];
  return 0;
}

ErrorCode TestHost::read(FLField& named, TestField::Record record, Values& values, RangeFlags& flags) {
  // Copies all stored values with their range flags as they stand, without evaluating a formula
  // first.
  values = static_cast<TestField&>(named).values[record];
  flags = static_cast<TestField&>(named).rangeFlags[record];
  return 0;
}

}  // namespace vr
