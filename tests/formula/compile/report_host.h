// A host with groups, that makes summaries, group names and special fields. Their names tell what was asked:
//
//   summary 0 of n in region      summary 10 of n, c in report      summary 15 #3 of n in d/4
//   name of region                special 7
#pragma once
#include <doctest/doctest.h>

#include "formula/error.h"
#include "framework/base/text.h"
#include "model/enums.h"
#include "support/formula_host.h"

namespace vr {

// A field that stands for a summary, running total, special field or group name. The kind given at
// construction decides which of the Is... questions it answers with yes.
struct MadeField : TestField {
  enum Kind { Summary, RunningTotal, Special, GroupName };
  MadeField(std::string name, FieldType type, Kind kind) : TestField(std::move(name), type), kind(kind) {
    // Set in the body because level belongs to the base class and cannot stand in the initializer
    // list.
    level = WhilePrinting;
  }
  bool IsSummaryField() const override { return kind == Summary; }
  bool IsRunningTotalField() const override { return kind == RunningTotal; }
  bool IsSpecialVarField() const override { return kind == Special; }
  bool IsGroupNameField() const override { return kind == GroupName; }
  // Recognized by the name that CreateSpecialVarField() builds, so the two must be kept in step.
  bool IsTotalPageCount() const override { return name == "special " + std::to_string(vrSVTTotalPageCount); }
  FLField* GetSummarizedField() const override { return summarized; }
  // One flag answers for every formula, which lets a test feign a circular dependence without
  // building one.
  bool DependsOnFormula(FLFormula&) const override { return dependsOnAll; }

  Kind kind;
  FLField* summarized = nullptr;
  bool dependsOnAll = false;
};

// Makes fields on demand and names them after the request, so that a test can check the whole
// request by comparing one string. A repeated request gives the same field again, and changes that
// a test makes to it last.
class ReportHost : public TestHost {
 public:
  // Must agree with the "/4" in the name of the third group, since FindGroupCondition() looks
  // groups up by field name and condition number.
  static constexpr int32_t kMonthly = 4;

  ReportHost() {
    // Numbers and currencies are given in hundredths: 700 is the value 7.
    addField("n", FLRunValue::Number(700));
    addField("c", FLRunValue::Currency(250));
    addField("s", FLRunValue::String("abc")).length = 30;
    addField("region", FieldType::String);
    addField("d", FieldType::Date);
    addField("memo", FieldType::PersistentMemo);
    addField("?p", FLRunValue::Number(300));
    add<MadeField>("#total", FieldType::Number, MadeField::RunningTotal).summarized = &field("n");
    addAlert("high");
  }

  // An unknown name ends the test here. The cast is unchecked, so it relies on every field in the
  // host being a TestField.
  TestField& field(std::string_view name) {
    FLField* found = nullptr;
    REQUIRE((!LookupField(name, found) && found));
    return static_cast<TestField&>(*found);
  }
  TestFormula& addFormulaOfKind(FLFormulaKind kind, std::string text) {
    return addFormula(std::move(text), FLSyntax::Vantrel, kind);
  }

  // The name asked for is put into lower case first, so 'HIGH' finds the alert "high".
  FLAlert* FindAlert(std::string_view name) override { return TestHost::FindAlert(lowerText(name)); }
  FLAreaPair* FindAreaPair(int32_t) override { return &groups_[0]; }
  // Field d with condition 4 gives "d/4", the third group; region with condition 0 gives "region",
  // the second. A field without such a group, like s, gives null.
  FLAreaPair* FindGroupCondition(FLField& by, int32_t condition, bool) override {
    const auto found = std::ranges::find(
        groups_, nameOf(by) + (condition ? "/" + std::to_string(condition) : ""), &Group::name);
    return found == std::end(groups_) ? nullptr : found;
  }
  std::optional<int32_t> LookupDateGroupCondition(std::string_view name) override {
    return name == "monthly" ? std::optional(kMonthly) : std::nullopt;
  }

  ErrorCode GetSummaryField(FLAreaPair* group, FLField& summarized, int32_t operation, FLField* second,
                            int32_t number, FLField*& result) override {
    // Operation 14 with number 100 over n in the report gives "summary 14 #100 of n in report". A
    // number of 0 and a missing second field are left out of the name. The group must not be null,
    // because its name is read.
    MadeField& summary =
        made("summary " + std::to_string(operation) + (number ? " #" + std::to_string(number) : "") + " of " +
                 nameOf(summarized) + (second ? ", " + nameOf(*second) : "") + " in " +
                 static_cast<Group*>(group)->name,
             FieldType::Number, MadeField::Summary);
    summary.summarized = &summarized;
    result = &summary;
    // The result is set even when the request is refused, so callers have to go by the returned
    // code.
    return answer();
  }
  ErrorCode CreateSpecialVarField(int32_t kind, FLField*& result) override {
    result = &made("special " + std::to_string(kind), FieldType::Number, MadeField::Special);
    return answer();
  }
  ErrorCode CreateGroupNameField(int32_t, FLAreaPair& group, FLField*& result) override {
    result = &made("name of " + static_cast<Group&>(group).name, FieldType::String, MadeField::GroupName);
    return answer();
  }

  // This and the next answer are the same for any field and formula; a test sets them before it
  // compiles.
  bool IsFieldConstantOverGroup(FLField&, FLFormula&, std::span<FLField* const>) override {
    return constantOverGroup;
  }
  bool IsFieldConstantForLevel(FLField&, FLFormula&) override { return constantForLevel; }

  static const std::string& nameOf(FLField& field) { return static_cast<TestField&>(field).name; }

  // While it is empty, nothing is refused.
  ErrorCode refusal;  // of all that it is asked to make
  bool constantOverGroup = true, constantForLevel = true;

 private:
  struct Group : FLAreaPair {
    Group(std::string name, int32_t level) : name(std::move(name)), level(level) {}
    int32_t GetGroupLevel() const override { return level; }
    std::string name;
    int32_t level;
  };

  // QMSetError() also makes the refusal the current error, where outcome() can find it as a cause.
  ErrorCode answer() const { return refusal ? QMSetError(refusal) : 0; }

  // Looks the name up before adding, so equal requests share a field. The cast holds as long as no
  // plain field bears a name of this form.
  MadeField& made(std::string name, FieldType type, MadeField::Kind kind) {
    FLField* known = nullptr;
    if (!LookupField(name, known) && known) return static_cast<MadeField&>(*known);
    return add<MadeField>(std::move(name), type, kind);
  }

  // The whole report has to stay first, because FindAreaPair() answers with the first entry for
  // any number.
  Group groups_[3] = {{"report", 0}, {"region", 1}, {"d/4", 2}};
};

// "ok", or the current error with its place and causes: "29214 at 4, 29207".
inline std::string outcome(ErrorCode code) {
  if (!code) return "ok";
  const QMErrorInfoPtr chain = QMGetCurrentError();
  const auto* told = dynamic_cast<const FLFormulaErrorInfo*>(chain.get());
  // The outermost error must come from the formula compiler and carry the returned code; anything
  // else ends the test.
  REQUIRE((told && told->code() == code));
  std::string text = std::to_string(code.value) + " at " + std::to_string(told->position());
  // Causes follow from the outside in and only with their codes, as their places are not shown.
  for (QMErrorInfoPtr cause = chain->cause(); cause; cause = cause->cause())
    text += ", " + std::to_string(cause.code().value);
  return text;
}

}  // namespace vr
