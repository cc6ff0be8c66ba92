// Random expressions. In their shortest text they mean what they do with all parentheses, whatever they are
// made of, and in both syntaxes.
#include "support/formula_outcome.h"
#include "support/seeds.h"
#include "support/test_report.h"
#include "together/chance.h"

using namespace vr;

namespace {

enum Kind { Number, Truth, Text };

struct Operator {
  const char* word;
  int level;  // A higher one binds tighter.
  Kind result, operands;
  bool inBasic = true;
};
constexpr int kEquality = 6, kOrder = 7, kPrefix = 14, kOperand = 17;
// A word stands here once for each kind of operands it is tried with, as "=" does for numbers and
// for truths. Result and operand kinds keep a random tree well typed, and the levels must agree
// with the formula language, as text() leaves out parentheses by them.
constexpr Operator kOperators[] = {
    {"Imp", 1, Truth, Truth},         {"Eqv", 2, Truth, Truth},         {"Xor", 3, Truth, Truth},
    {"Or", 4, Truth, Truth},          {"And", 5, Truth, Truth},         {"=", kEquality, Truth, Number},
    {"<>", kEquality, Truth, Text},   {"=", kEquality, Truth, Truth},   {"StartsWith", 6, Truth, Text},
    {"Like", kEquality, Truth, Text}, {"In", kEquality, Truth, Text},   {"<", kOrder, Truth, Number},
    {">=", kOrder, Truth, Number},    {"<=", kOrder, Truth, Text},      {"&", 8, Text, Text},
    {"+", 10, Number, Number},        {"-", 10, Number, Number},        {"+", 10, Text, Text},
    {"Mod", 11, Number, Number},      {"\\", 12, Number, Number},       {"*", 13, Number, Number},
    {"/", 13, Number, Number},        {"%", 13, Number, Number, false}, {"^", 15, Number, Number},
};
constexpr Operator kPrefixes[] = {{"-", kPrefix, Number, Number}, {"Not ", kPrefix, Truth, Truth}};

constexpr const char* kValues[][4] = {
    {"3", "2", "7", "0.5"}, {"True", "False", "True", "False"}, {"\"a\"", "\"ab\"", "\"B\"", "\"a*\""}};

struct Expression {
  const Operator* op = nullptr;
  Kind kind;
  int value = 0;                     // of an operand
  std::vector<Expression> operands;  // one behind a prefix

  // Builds a tree whose root yields the given kind. Operands get one level less, and at depth 0
  // only a plain value is left, so the recursion ends.
  Expression(Chance& chance, Kind kind, int depth) : kind(kind) {
    if (!depth || chance.oneIn(5)) {
      value = int(chance.below(4));
      return;
    }
    // No prefix yields a text, so the draw below would never end if a text were allowed one.
    const bool hasPrefix = kind != Text && chance.oneIn(6);
    do op = hasPrefix ? &chance.any(kPrefixes) : &chance.any(kOperators);
    while (op->result != kind);
    for (int left = hasPrefix ? 1 : 2; left; --left) operands.emplace_back(chance, op->operands, depth - 1);
  }

  int level() const { return op ? op->level : kOperand; }
  bool isInBasic() const {
    return (!op || op->inBasic) && std::ranges::all_of(operands, &Expression::isInBasic);
  }

  struct Form {
    bool allParentheses = false, fields = false;
  };
  std::string text(Form form) const {
    // A field is named by its kind and its place in the row: "{01}" holds the second number, 2.
    // The function outcomeOf adds the fields under the same names.
    if (!op)
      return form.fields ? "{" + std::to_string(kind) + std::to_string(value) + "}" : kValues[kind][value];
    // Puts an operand in parentheses if it binds looser than its place demands, or if all are
    // wanted. Plain values never get them.
    const auto side = [&](const Expression& operand, int least) {
      const std::string inner = operand.text(form);
      return operand.level() < least || (form.allParentheses && operand.op) ? "(" + inner + ")" : inner;
    };
    if (operands.size() == 1) return op->word + side(operands[0], kPrefix);
    // Operators group from the left, so a left operand may have the same level but a right one
    // must bind tighter: "3 - 2 - 7" against "3 - (2 - 7)". Comparisons don't chain, so there the
    // left one needs a higher level as well.
    const bool standsAlone = op->level == kEquality || op->level == kOrder;
    return side(operands[0], op->level + standsAlone) + " " + op->word + " " +
           side(operands[1], op->level + 1);
  }
};

std::string outcomeOf(const Expression& expression, Expression::Form form, FLSyntax syntax) {
  TestHost host;
  // Each field gets the value that its constant has as a formula, so both forms of an expression
  // compute with the same operands.
  for (const Kind kind : {Number, Truth, Text})
    for (int i = 0; i < 4; ++i) {
      FLRunValue value;
      must(runExpression(host.addFormula(kValues[kind][i]), value));
      host.addField(std::to_string(kind) + std::to_string(i), value);
    }
  const bool isBasic = syntax == FLSyntax::Basic;
  return vr::outcomeOf(host.addFormula((isBasic ? "formula = " : "") + expression.text(form), syntax));
}

}  // namespace

TEST_CASE("An expression needs no more parentheses than its operators ask for") {
  forEachSeed(seedsUpTo(1500), [](uint32_t seed) {
    Chance chance(seed);
    const Expression expression(chance, Kind(chance.below(3)), 4);
    // With every parenthesis written, the levels of the operators play no part, so this outcome
    // can judge the shorter texts. Where the computation fails, they must fail in the same way.
    const std::string expected =
        outcomeOf(expression, {.allParentheses = true, .fields = true}, FLSyntax::Vantrel);
    CAPTURE(expression.text({.allParentheses = true}));
    // One operator in the tree that Basic lacks, such as "%", rules out the Basic text of the
    // whole expression.
    for (const FLSyntax syntax : {FLSyntax::Vantrel, FLSyntax::Basic})
      for (const bool fields : {false, true})
        if (syntax == FLSyntax::Vantrel || expression.isInBasic())
          CHECK(outcomeOf(expression, {.fields = fields}, syntax) == expected);
  });
}
