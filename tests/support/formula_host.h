// Stands in for a report: fields with the values of three records, formulas that are fields too, and alerts.
//
//   TestHost host;
//   host.addField("orders.net", FLRunValue::Currency(125050));
//   TestFormula& doubled = host.addFormula("{orders.net} * 2");
//   REQUIRE(!doubled.Compile());
//   REQUIRE(!doubled.evaluate());   // now see doubled.GetResult()
#pragma once
#include <algorithm>
#include <string>

#include "formula/compile/compile_service.h"
#include "formula/host.h"
#include "formula/run/evaluator.h"
#include "formula/ufl/libraries.h"
#include "formula/variables/variable.h"

namespace vr {

class TestValue : public DSDataValue {
 public:
  explicit TestValue(ValueBytes value = {}) : own(std::move(value)), bytes(own.data()) {}
  TestValue(FieldType type, const FLRunValue& value)
      : TestValue(ValueBytes::Copy(type, value ? value.data() : nullptr)) {}
  ErrorCode GetValuePtr(const void*& out) const override;

  ValueBytes own;
  const void* bytes;  // its own, or those of a record
  ErrorCode failure;
};

class TestField : public FLField {
 public:
  enum Record { Previous, Current, Next };
  enum Level { BeforeReading, WhileReading, WhilePrinting };

  TestField(std::string name, FieldType type)
      : name(std::move(name)), type(type), length(FixedSizeOf(type) ? FixedSizeOf(type) : kFLAnyTextLength) {}
  virtual ~TestField() = default;

  // None is null. Ranges and arrays make it a field that holds such.
  void set(const FLRunValue& value, Record record = Current);

  FieldType GetValueType() const override { return type; }
  uint32_t GetLength() const override { return length; }
  bool IsEvaluatedBeforeReadingRecords() const override { return level == BeforeReading; }
  bool IsEvaluatedWhileReadingRecords() const override { return level == WhileReading; }
  bool IsEvaluatedWhilePrintingRecords() const override { return level == WhilePrinting; }
  bool IsPromptingVarField() const override { return name.starts_with('?'); }
  bool AllowsMultipleValues() const override { return hasSeveralValues; }
  bool AllowsRangeValues() const override { return hasRanges; }
  void AddUse() override { ++uses; }
  void ReleaseUse() override { --uses; }
  void AddHold() override { ++holds; }
  void ReleaseHold() override { --holds; }

  std::string name;
  FieldType type;
  uint32_t length;
  Level level = IsPromptingVarField() ? BeforeReading : WhileReading;
  bool hasSeveralValues = false, hasRanges = false;
  int uses = 0, holds = 0;
  FLFormulaInterface::Values values[3];  // by record
  FLFormulaInterface::RangeFlags rangeFlags[3];

 private:
  void add(const FLRunValue& value, Record record);
};

// It is always in use, and compiles only when it is told to.
class TestFormula : public TestField, public FLFormula {
 public:
  TestFormula(FLFormulaInterface& host, std::string name, std::string text, FLSyntax syntax,
              FLFormulaKind kind)
      : TestField(std::move(name),
                  kind == FLFormulaKind::AlertCondition ? FieldType::Boolean : FieldType::String),
        host(host),
        text(std::move(text)),
        syntax(syntax),
        kind(kind) {}
  ~TestFormula() override { count(compiled, false); }

  ErrorCode evaluate(const FLSources& sources = {});

  FLFormula* AsFormula() override { return this; }
  FLField& GetField() override { return *this; }
  const std::string& GetFormulaText() const override { return text; }
  FLSyntax GetSyntax() const override { return syntax; }
  FLFormulaKind GetFormulaKind() const override { return kind; }
  void SetFormulaTextAndSyntax(std::string newText, FLSyntax newSyntax) override;
  FLField* GetCurrentFieldValueSource() const override { return formattedField; }

  ErrorCode Compile() override;
  bool IsCompiled() const override { return isCompiled; }
  const FLCompiled& GetCompiled() const override { return compiled; }
  void SetCompiled(FLCompiled next) override;
  void MarkStale() override;

  FLFormulaInterface& host;
  std::string text;
  FLSyntax syntax;
  FLFormulaKind kind;
  FLField* formattedField = nullptr;
  FLCompiled compiled;
  bool isCompiled = false;

 private:
  static Level levelOf(const FLProperties& p);
  void count(const FLCompiled& what, bool add);
};

class TestAlert final : public RefCounted, public FLAlert {
 public:
  void AddRef() const override { RefCounted::AddRef(); }
  void Release() const override { RefCounted::Release(); }
  const std::string& GetName() const override { return name; }
  bool IsEnabled() const override { return enabled; }
  const std::string& GetDefaultMessage() const override { return defaultMessage; }
  FLFormula* GetAlertCondition() const override { return condition; }
  FLFormula* GetAlertMessage() const override { return message; }

  std::string name, defaultMessage;
  bool enabled = true;
  TestFormula *condition = nullptr, *message = nullptr;
};

// It prints on 2001-03-15 at 14:05:30.
class TestHost : public FLFormulaInterface {
 public:
  TestHost();

  template <class Field = TestField, class... Arguments>
  Field& add(Arguments&&... arguments) {
    fields.push_back(std::make_unique<Field>(std::forward<Arguments>(arguments)...));
    return static_cast<Field&>(*fields.back());
  }
  TestField& addField(std::string name, FieldType type) { return add(std::move(name), type); }  // null
  TestField& addField(std::string name, const FLRunValue& value);
  // Other formulas call it by its name, which begins with "@".
  TestFormula& addFormula(std::string text, FLSyntax syntax = FLSyntax::Vantrel,
                          FLFormulaKind kind = FLFormulaKind::Named, std::string name = "@");
  TestFormula& addNamedFormula(std::string name, std::string text);
  TestAlert& addAlert(std::string name);

  bool ForEachField(const std::function<bool(FLField&)>& visit) override;
  ErrorCode LookupField(std::string_view name, FLField*& field) override;
  FLAlert* FindAlert(std::string_view name) override;
  bool IsFieldConstantOverGroup(FLField&, FLFormula&, std::span<FLField* const>) override { return true; }
  bool IsFieldConstantForLevel(FLField&, FLFormula&) override { return true; }
  bool IsRecordDataOnly() override { return caseSensitive; }
  bool AreFieldValuesAvailable(bool) override { return valuesAvailable; }
  FLVariableValueSet* GetRecordSourceState() override { return valueSet; }

  ErrorCode GetPreviousFieldData(FLField& f, FLDataValue& v) override;
  ErrorCode GetFieldData(FLField& f, FLDataValue& v) override { return read(f, TestField::Current, v); }
  ErrorCode GetNextFieldData(FLField& f, FLDataValue& v) override { return read(f, TestField::Next, v); }
  ErrorCode GetPreviousFieldValue(FLField& f, Values& v, RangeFlags& r) override;
  ErrorCode GetFieldValue(FLField& f, Values& v, RangeFlags& r) override;
  ErrorCode GetNextFieldValue(FLField& f, Values& v, RangeFlags& r) override;

  std::vector<Ref<TestAlert>> alerts;
  std::vector<std::unique_ptr<TestField>> fields;
  bool caseSensitive = true;
  bool valuesAvailable = false;  // for folding
  FLVariableValueSet* valueSet = nullptr;

 private:
  // A formula is evaluated whenever it is read.
  static ErrorCode read(FLField& named, TestField::Record record, FLDataValue& value);
  static ErrorCode read(FLField& named, TestField::Record record, Values& values, RangeFlags& flags);
};

}  // namespace vr
