// Sets and conditions as a person would write them: "11 [3 5) (5 7]" is the kind and its intervals.
#pragma once
#include <doctest/doctest.h>

#include "formula/values/run_value.h"
#include "report/selection/selection_analysis.h"
#include "report/selection/selection_ranges.h"
#include "support/test_report.h"

namespace vr {

inline std::string textOf(const FieldValue& value) {
  if (value.type == FieldType::String) return std::string(valueText(value.bytes.data()));
  const FLRunValue read = FLValueOfFieldData(value.type, value.bytes.data());
  return std::to_string(read.isNumeric() ? int(read.amount()) : read.integer());
}

inline std::string textOf(const SelectionRangeSet& set) {
  std::string text = std::to_string(int(set.kind));
  const bool single = set.values.size() == 1 || set.kind == RangeKind::OneOf;
  for (size_t i = 0; i < set.values.size(); ++i) {
    const SelectionRangeSet::Bound& bound = set.values[i];
    const std::string value = bound ? textOf(*bound) : "*";
    const bool inclusive = bound && bound->inclusive;
    if (single)
      text += " " + value + (inclusive ? "" : "!");
    else
      text += i % 2 ? " " + value + (inclusive ? "]" : ")") : (inclusive ? " [" : " (") + value;
  }
  return text;
}

// A tree of sets, in which those of one field under one connective are combined where they can be.
struct Condition {
  SelectionItem::Kind kind = SelectionItem::Opaque;
  std::optional<SelectionRangeSet> set;
  std::vector<Condition> parts;

  Condition() = default;
  Condition(const SelectionItem& item, bool& analysable) : kind(item.kind) {
    if (item.operands.empty()) set = SelectionRangeSet::FromFormula(item, analysable);
    for (const SelectionItem& operand : item.operands) {
      Condition next(operand, analysable);
      const bool combined =
          next.set && std::ranges::any_of(parts, [&](Condition& part) {
            return part.set &&
                   (kind == SelectionItem::And ? part.set->Intersect(*next.set, {.keepOnFailure = true})
                                               : part.set->Union(*next.set, true));
          });
      if (!combined) parts.push_back(std::move(next));
    }
  }

  std::string text() const {
    if (parts.empty()) return set ? textOf(*set) : "?";
    std::string all;
    for (const Condition& part : parts)
      all += (all.empty() ? "" : kind == SelectionItem::And ? " and " : " or ") + part.text();
    return parts.size() == 1 ? all : "{" + all + "}";
  }

  bool admits(const TestReader& record) const {
    if (parts.empty()) return !set || set->Admits(record.values.at(set->field).data());
    auto admitted = [&](const Condition& part) {
      return part.admits(record);
    };
    return kind == SelectionItem::And ? std::ranges::all_of(parts, admitted)
                                      : std::ranges::any_of(parts, admitted);
  }
};

struct Analysed : SelectionAccumulator {
  Analysed(TestReport& report, std::string text, const ParameterContext& parameters = {},
           bool keepFormulas = false) {
    RDFormulaFieldDefinition* formula = report.definition().GetRecordSelectionFormula();
    REQUIRE(report.definition().SetSelectionFormula(*formula, std::move(text), FLSyntax::Vantrel) == 0);
    REQUIRE(AnalyseSelectionFormula(formula, parameters, *this, analysable, keepFormulas) == 0);
  }
  ErrorCode AddSelection(const SelectionItem& item, bool& whole) override {
    condition = Condition(item, whole);
    return 0;
  }

  Condition condition;
  bool analysable = false;
};

// Columns with short names: {T.N} a number, {T.I} a long, {T.B} a byte, {T.S} four characters, {T.D} a date,
// {T.T} a time, {T.Y} a boolean, {T.M} a memo.
struct SelectionReport : TestReport {
  SelectionReport() {
    using enum FieldType;
    for (auto [name, type] :
         {std::pair{"N", Number}, {"I", Int32s}, {"B", Int8u}, {"D", Date}, {"T", Time}, {"Y", Boolean}})
      database().add("T", name, type, {});
    database().add("T", "S", String, {}, 5);
    database().add("T", "M", PersistentMemo, {}, 255);
  }
};

}  // namespace vr
