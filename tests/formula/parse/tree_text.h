// Trees as text: "1 + 2 * 3" is (+ 1 (* 2 3)). A missing left child is "_"; a refused text is "ID at BYTE".
#pragma once
#include <doctest/doctest.h>

#include <map>

#include "formula/error.h"
#include "formula/parse/formula_object.h"
#include "formula/parse/names.h"
#include "framework/base/number_text.h"
#include "support/formula_host.h"

namespace vr::trees {

using N = FLNodeKind;

// Marks keep kinds apart that would otherwise look alike: 3i is a whole number, 3 an amount, <3> a
// text. A range shows its bounds but not whether they are included.
inline std::string textOf(const FLRunValue& value) {
  const auto date = [&] {
    // A value without a date has no calendar day to convert.
    if (value.day() == kNoDate) return std::string("-");
    const CalendarDate d = QMDayNumberToDate(value.day());
    return formatPadded(d.year) + "-" + formatPadded(d.month, true, 2) + "-" + formatPadded(d.day, true, 2);
  };
  const auto time = [&] {
    const TimeOfDay t = QMSecondsToTime(value.seconds());
    return formatPadded(t.hour) + ":" + formatPadded(t.minute, true, 2) + ":" +
           formatPadded(t.second, true, 2);
  };
  switch (value.kind()) {
    case FLRunKind::Integer: return formatPadded(value.integer()) + "i";
    case FLRunKind::Boolean: return value.boolean() ? "true" : "false";
    case FLRunKind::String: return "<" + std::string(value.text()) + ">";
    case FLRunKind::Date: return "#" + date() + "#";
    case FLRunKind::Time: return "#" + time() + "#";
    case FLRunKind::DateTime: return "#" + date() + " " + time() + "#";
    case FLRunKind::Range: return textOf(value.lower()) + ".." + textOf(value.upper());
    default: return formatNumber(value.amount(), 12, false);
  }
}

// Prints the tree in prefix form by recursion, so it suits small trees, not the very long chains.
inline std::string textOf(const FLParseNode* node) {
  // clang-format off
  static const std::map<N, std::string> kNames = {
      {N::Assign, ":="}, {N::Sequence, ";"}, {N::List, ","}, {N::Percent, "%"}, {N::Not, "not"},
      {N::Multiply, "*"}, {N::Divide, "/"}, {N::Power, "^"}, {N::IntDivide, "\\"}, {N::Mod, "mod"},
      {N::ConcatText, "&"}, {N::Add, "+"}, {N::Subtract, "-"}, {N::ToCurrency, "$"}, {N::To, "to"},
      {N::ToWithoutLower, "_to"}, {N::ToWithoutUpper, "to_"}, {N::ToWithoutBoth, "_to_"}, {N::UpTo, "upTo"},
      {N::UpToWithoutUpper, "upTo_"}, {N::UpFrom, "upFrom"}, {N::UpFromWithoutLower, "upFrom_"}, {N::In, "in"},
      {N::Less, "<"}, {N::Greater, ">"}, {N::Equal, "="}, {N::And, "and"}, {N::Or, "or"}, {N::Xor, "xor"},
      {N::Eqv, "eqv"}, {N::Imp, "imp"}, {N::If, "if"}, {N::ThenElse, "then"}, {N::For, "for"},
      {N::Like, "like"}, {N::StartsWith, "startsWith"}, {N::Uda, "uda"}, {N::ReDim, "redim"},
      {N::ReDimPreserve, "preserve"}, {N::ArrayLiteral, "array"}, {N::FunctionCall, "call"},
      {N::Subscript, "[]"}, {N::VariableSubscript, "var[]"}, {N::AssignElement, "[]:="}, {N::UnaryPlus, "plus"},
      {N::UnaryMinus, "minus"}, {N::WhileLoop, "while"}, {N::WendLoop, "wend"}, {N::DoLoop, "do"},
      {N::ExitWhile, "exitWhile"}, {N::ExitFor, "exitFor"}, {N::ForAssign, "from"},
  };
  // clang-format on
  if (!node) return "_";
  if (node->IsConstant()) return textOf(node->value());
  // The cast holds because these trees are parsed against a TestHost, whose fields are TestField
  // objects.
  if (node->is(N::Field)) return "{" + static_cast<TestField&>(node->field()).name + "}";
  if (node->is(N::Variable)) return node->variable().name;
  if (node->is(N::FunctionName)) {
    const char* name = FLFunctionNameFromId(node->function().id);
    // Some functions have no name to print; their id stands in, as in f5.
    return name ? name : "f" + formatPadded(int(node->function().id));
  }
  // A leaf such as exitFor goes without parentheses. A kind that is not in the table makes at()
  // throw, so a new node kind needs an entry before a test can print it.
  if (!node->left && !node->right) return kNames.at(node->kind);
  // The left child is printed even when null, since a loop without a body would otherwise look
  // like one without a condition: (do _ (not 1)).
  return "(" + kNames.at(node->kind) + " " + textOf(node->left.get()) +
         (node->right ? " " + textOf(node->right.get()) : "") + ")";
}

// With the word that its message names.
inline std::string currentErrorText() {
  const QMErrorInfoPtr chain = QMGetCurrentError();
  const FLFormulaErrorInfo* record = FLFormulaErrorInfo::FindInChain(chain);
  // Stops the test here if no formula error was recorded, before the record is read.
  REQUIRE(record);
  return formatPadded(record->code().value) + " at " + formatPadded(record->position()) +
         (record->text().empty() ? "" : " " + record->text());
}

// Parses one text and keeps the outcome with the host it refers to.
struct Parsed {
  Parsed(std::string text, FLSyntax syntax = FLSyntax::Vantrel) {
    host.addField("a.b", FieldType::Number);
    host.addField(" größe ", FieldType::Number);
    code = FLFormulaObject(host).Parse(host.addFormula(std::move(text), syntax), tree);
  }
  // A refusal is read from the current error, not from this object, so ask before anything else
  // sets or clears that error.
  std::string text() const { return code ? currentErrorText() : textOf(tree.get()); }

  // Must stay declared before tree: members are destroyed in reverse order, and the nodes have to
  // release their fields while the host still exists.
  TestHost host;
  FLNodePtr tree;
  ErrorCode code;
};

struct Case {
  std::string text, expected;
};
inline void check(FLSyntax syntax, std::initializer_list<Case> cases) {
  for (const auto& [text, expected] : cases) {
    // Some texts run to tens of thousands of characters; a failure shows just the beginning.
    const std::string shown = text.substr(0, 100);
    CAPTURE(shown);
    CHECK(Parsed(text, syntax).text() == expected);
  }
}

inline std::string repeated(std::string_view text, size_t times) {
  std::string all;
  while (times--) all += text;
  return all;
}

}  // namespace vr::trees
