// Sets and conditions as a person would write them: "11 [3 5) (5 7]" is the kind and its intervals.
#pragma once
#include <doctest/doctest.h>

#include "formula/values/run_value.h"
#include "report/selection/range_tree.h"
#include "support/test_report.h"

namespace vr {

// Texts and date-times are read straight from the bytes, the latter as day and seconds,
// "2451911+0". The rest pass through a run value, where int() cuts fractions off: 1.5 would read
// as 1.
inline std::string textOf(const FieldValue& value) {
  if (value.type == FieldType::String) return std::string(valueText(value.bytes.data()));
  if (value.type == FieldType::DateTime) {
    const auto moment = valueAs<DateTime>(value.bytes.data());
    return std::to_string(moment.day) + "+" + std::to_string(moment.seconds);
  }
  const FLRunValue read = FLValueOfFieldData(value.type, value.bytes.data());
  return std::to_string(read.isNumeric() ? int(read.amount()) : read.integer());
}

// Bounds come in pairs, the even index opening and the odd one closing an interval. A lone bound
// or a OneOf list is written value by value, with "!" after one that is not included: "4 10!". A
// missing bound is "*" and counts as not included.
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

// Inner nodes are put in braces, whatever their number of children, so that the nesting shows in
// the text.
inline std::string textOf(const SelectionRangeNode& node) {
  if (node.kind == SelectionRangeNode::Ranges) return textOf(node.ranges);
  std::string all;
  for (const SelectionRangeNode& child : node.children)
    all += (all.empty() ? "" : node.kind == SelectionRangeNode::And ? " and " : " or ") + textOf(child);
  return "{" + all + "}";
}

inline FLRunValue unanswered(const RDPromptingVarFieldDefinition&) {
  return {};
}

// Puts the text into the report as its record selection, replacing the former one, and analyses it
// at once. The tree points to fields of the report, which must therefore live longer.
struct Analysed {
  Analysed(TestReport& report, std::string text, const ParameterContext& parameters = unanswered,
           bool keepFormulas = false) {
    RDFormulaFieldDefinition* formula = report.definition().GetRecordSelectionFormula();
    REQUIRE(report.definition().SetSelectionFormula(*formula, std::move(text), FLSyntax::Vantrel) == 0);
    REQUIRE(AnalyseSelectionFormula(formula, parameters, tree, analysable, keepFormulas) == 0);
  }

  // What the tree does not say is "?".
  std::string text() const {
    // A root of True is left out, giving four outcomes: "", "?", the conditions alone, or the
    // conditions followed by " and ?".
    const bool restricts = tree.GetRoot().kind != SelectionRangeNode::True;
    return (restricts ? textOf(tree.GetRoot()) : "") + (analysable ? "" : restricts ? " and ?" : "?");
  }

  ServerSelectionRangeTree tree;
  bool analysable = false;
};

// Columns with short names: {T.N} a number, {T.I} a long, {T.B} a byte, {T.S} four characters, {T.D} a date,
// {T.T} a time, {T.W} a date-time, {T.Y} a boolean, {T.M} a memo.
struct SelectionReport : TestReport {
  SelectionReport() {
    using enum FieldType;
    for (auto [name, type] : {std::pair{"N", Number},
                              {"I", Int32s},
                              {"B", Int8u},
                              {"D", Date},
                              {"T", Time},
                              {"Y", Boolean},
                              {"W", DateTime}})
      database().add("T", name, type, {});
    database().add("T", "S", String, {}, 5);
    database().add("T", "M", PersistentMemo, {}, 255);
  }
};

}  // namespace vr
