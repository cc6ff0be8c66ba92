/*
 * Parses texts in the Vantrel syntax and compares trees, error positions, variable types and the
 * stretch of text each node covers. The first cases go through check with expected strings; later
 * ones look into the nodes themselves or only at the returned code. Length and depth are tested
 * apart, because a long chain has to pass where deep nesting is refused. The last case covers the
 * smaller grammar of field expressions, which has its own parser class.
 */
#include "tree_text.h"

using namespace vr;
using namespace vr::trees;

// The first text runs from the loosest operator, imp, to the tightest, ^, and the second runs
// back, so each operator meets its neighbours from both sides. Equal rank groups to the left: 2 ^
// 3 ^ 2 is (2 ^ 3) ^ 2. There are no nodes for <>, <= and >= between values; they become not over
// =, > and <. Comparisons of one rank can't be chained, but = may join two of them, since it binds
// more loosely.
TEST_CASE("Operators") {
  // clang-format off
  check(FLSyntax::Vantrel, {
      {"1 imp 2 eqv 3 xor 4 or 5 and 6 = 7 < 8 & 9 to 10 + 11 mod 12 \\ 13 * -14 ^ 15",
       "(imp 1 (eqv 2 (xor 3 (or 4 (and 5 (= 6 (< 7 (& 8 (to 9 (+ 10 (mod 11 (\\ 12 (* 13 "
       "(minus (^ 14 15)))))))))))))))"},
      {"-1 ^ 2 % 3 \\ 4 mod 5 - 6 _to_ 7 & 8 > 9 in 10 and 11 or 12 xor 13 eqv 14 imp 15",
       "(imp (eqv (xor (or (and (in (> (& (_to_ (- (mod (\\ (% (minus (^ 1 2)) 3) 4) 5) 6) 7) 8) 9) 10) 11) 12) "
       "13) 14) 15)"},
      {"2 ^ 3 ^ 2", "(^ (^ 2 3) 2)"},
      {"1 - 2 + 3", "(+ (- 1 2) 3)"},
      {"1 <> 2", "(not (= 1 2))"},
      {"1 >= 2 = 3 <= 4", "(= (not (< 1 2)) (not (> 3 4)))"},
      {"not 1 = 2", "(= (not 1) 2)"},
      {"- - +$1", "(minus (minus (plus ($ 1))))"},
      {"1 like 2 or 1 startsWith 2 or 1 uda 2", "(or (or (like 1 2) (startsWith 1 2)) (uda 1 2))"},
      {"[is < 1, is <= 2, is > 3, is >= 4]", "(array (, (upTo_ 1) (, (upTo 2) (, (upFrom_ 3) (upFrom 4)))))"},
      {"upFrom_ 1 + 2", "(+ (upFrom_ 1) 2)"},

      {"1 < 2 < 3", "29138 at 6"},
      {"1 = 2 <> 3", "29138 at 6"},
      {"0 or 1 to 2 to 3", "29138 at 12"},
      {"(1 < 2 < 3)", "29131 at 7"},
      {"2 ^ -1", "29133 at 4"},
      {"is = 1", "29152 at 3"},
      {"not", "29133 at 3"},
      {"1 + ()", "29133 at 6"},
      {"1 + 'open", "29121 at 9"},  // the first error counts
  });
  // clang-format on
}

// Empty statements leave no node. Parentheses leave none either, so (x)[1] is still a subscript of
// the variable, while a second subscript applies to a value. Assignments group to the right.
// Declaring a variable again is accepted with the same type and refused with another, and a use
// before the declaration is an error.
TEST_CASE("Operands of the Vantrel syntax") {
  // clang-format off
  check(FLSyntax::Vantrel, {
      {"", "_"},
      {";;(;);", "_"},
      {";1;;2;3;", "(; (; 1 2) 3)"},
      {"Rnd + Rnd()", "(+ (call Rnd) (call Rnd))"},
      {"Mid('a', 1, 2)[1]", "([] (call Mid (, <a> (, 1 2))) 1)"},
      {"stringVar array x; x[1][2]", "(; x ([] (var[] x 1) 2))"},
      {"stringVar x; (x)[1]", "(; x (var[] x 1))"},
      {"numberVar x := x := 1", "(:= x (:= x 1))"},
      {"numberVar array x; x[1] := 2", "(; x ([]:= (, x 1) 2))"},
      {"numberVar array x; redim x[2]; redim preserve x[3]", "(; (; x (redim x 2)) (preserve x 3))"},
      {"numberVar x; numberVar x", "(; x x)"},

      {"Abs(1", "29131 at 5"},
      {"Abs(1,)", "29133 at 6"},
      {"Abs(Sine (1))", "29144 at 4"},
      {"[]", "29133 at 1"},
      {"[1", "29132 at 2"},
      {"'a'[1", "29132 at 5"},
      {"()[1]", "29138 at 2"},
      {"x; numberVar x", "29138 at 0"},
      {"numberVar x; stringVar x", "29136 at 23"},
      {"numberVar x; numberVar array x", "29136 at 29"},
      {"numberVar x :=", "29133 at 14"},
      {"numberVar 1", "29137 at 10"},
      {"shared x", "29139 at 7 numberVar"},
      {"booleanVar range x", "29135 at 11"},
      {"redim x[1]", "29137 at 6"},
      {"numberVar array x; redim x(1)", "29130 at 26"},
  });
  // clang-format on
}

// An else belongs to the nearest if. After "exit for", which takes no operand, an operator applies
// to the whole if before it. Each select gets a variable of its own number, even when an earlier
// one had no cases and used none, and a formula can't name that variable itself. A loop body is
// one expression, so "do 1; 2 while 3" fails at the semicolon and needs parentheses.
TEST_CASE("Choices and loops of the Vantrel syntax") {
  // clang-format off
  check(FLSyntax::Vantrel, {
      {"if 1 then 2", "(if 1 (then 2))"},
      {"if 1 then 2 else 3 + 4", "(if 1 (then 2 (+ 3 4)))"},
      {"if 1 then if 2 then 3 else 4", "(if 1 (then (if 2 (then 3 4))))"},
      {"if 1 then 2 else if 3 then 4 else 5", "(if 1 (then 2 (if 3 (then 4 5))))"},
      {"if 1 then 2 else if 3 then exit for and 4", "(if 1 (then 2 (and (if 3 (then exitFor)) 4)))"},
      {"select 1 case 2, 3: 4 case 5: 6 default: 7; 8",
       "(; (if (in (:= __selectExprVar1 1) (array (, 2 3))) (then 4 (if (in __selectExprVar1 (array 5)) "
       "(then 6 7)))) 8)"},
      {"select 1; select 2 case 3: 4", "(; (; 1 true) (if (in (:= __selectExprVar2 2) (array 3)) (then 4)))"},
      {"select 1 default: 2", "(; 1 2)"},
      {"while 1 do exit while", "(while 1 exitWhile)"},
      {"do (1; 2) while 3", "(do (; 1 2) 3)"},
      {"numberVar i; for i := 1 to 2 + 3 do 4", "(; i (for (, (from i 1) (+ 2 3)) 4))"},
      {"numberVar i; for i := 1 to 2 step -1 do 4", "(; i (for (, (from i 1) (, 2 (minus 1))) 4))"},

      {"if 1 else 2", "29128 at 5 then"},
      {"if 1 then else 2", "29133 at 10"},
      {"if 1 then 2 else", "29133 at 16"},
      {"select 1 case 2 3", "29150 at 16"},
      {"select 1 case : 3", "29133 at 14"},
      {"select 1 default 3", "29150 at 17"},
      {"select 1; __selectExprVar1", "29138 at 10"},
      {"while 1 2", "29128 at 8 do"},
      {"do 1; 2 while 3", "29128 at 4 while"},
      {"exit do", "29128 at 5 while"},
      {"for i := 1 to 2 do 3", "29137 at 4"},
      {"numberVar i; for i = 1 to 2 do 3", "29149 at 19"},
      {"numberVar i; for i := 1 do 3", "29128 at 24 to"},
      {"numberVar i; for i := 1 to 2 < 3 do 4", "29128 at 29 do"},
  });
  // clang-format on
}

// Without a scope word a Vantrel variable is global, but one from Dim is local.
TEST_CASE("Declarations give a type and a scope") {
  const struct {
    FLSyntax syntax;
    const char* text;
    FLValueType type;
    FLScope scope;
  } cases[] = {
      {FLSyntax::Vantrel, "currencyVar x", FLValueType::Currency, FLScope::Global},
      {FLSyntax::Vantrel, "shared dateTimeVar range x", FLValueType::DateTimeRange, FLScope::Shared},
      {FLSyntax::Vantrel, "local booleanVar array x", FLValueType::BooleanArray, FLScope::Local},
      {FLSyntax::Vantrel, "global stringVar range array x", FLValueType::StringRangeArray, FLScope::Global},
      {FLSyntax::Basic, "Dim x", FLValueType::Untyped, FLScope::Local},
      {FLSyntax::Basic, "Local x()", FLValueType::UntypedArray, FLScope::Local},
      {FLSyntax::Basic, "Global x As Double", FLValueType::Number, FLScope::Global},
      {FLSyntax::Basic, "Shared x() As Time Range", FLValueType::TimeRangeArray, FLScope::Shared},
  };
  for (const auto& c : cases) {
    CAPTURE(c.text);
    const Parsed parsed(c.text, c.syntax);
    REQUIRE(!parsed.code);
    // In Basic the top node is the sequence that ends in Formula, so the variable is its left
    // child.
    const FLParseNode& variable = c.syntax == FLSyntax::Basic ? *parsed.tree->left : *parsed.tree;
    CHECK(variable.type == c.type);
    CHECK(variable.variable().scope == c.scope);
  }
}

// Start and end are byte offsets, the end being one past the last token. A node includes
// parentheses around it but no outer blanks, comments or semicolons. A then node starts at its
// keyword, and a later case at the word case.
TEST_CASE("A node spans its tokens") {
  const struct {
    std::string text;
    const char* path;  // from the top: l and r
    const char* span;
  } cases[] = {
      {" 'ä' <> (1 + 2) // c", "", "'ä' <> (1 + 2)"},
      {" 'ä' <> (1 + 2) // c", "lr", "(1 + 2)"},
      {"Mid('a',\r\n1, 2 ) ", "r", "'a',\r\n1, 2"},
      {"Mid('a',\r\n1, 2 )[3] ", "l", "Mid('a',\r\n1, 2 )"},
      {"1; is >= 5 ;", "r", "is >= 5"},
      {"local numberVar x := 1 ", "l", "local numberVar x"},
      {"if 1 then 2 else if 3 then 4 ; 5", "lr", "then 2 else if 3 then 4"},
      {"select 1 case 2: 3 case 4: 5 default: 6 ", "rr", "case 4: 5 default: 6"},
      {"do 1 while 2 ; 3", "l", "do 1 while 2"},
  };
  for (const auto& c : cases) {
    const Parsed parsed(c.text);
    const FLParseNode* node = parsed.tree.get();
    // Follows the path one child per letter; "lr" is the right child of the left child.
    for (const char* step = c.path; *step; ++step) node = (*step == 'l' ? node->left : node->right).get();
    CHECK(c.text.substr(node->start, node->end - node->start) == c.span);
  }
}

TEST_CASE("Chains may be as long as the text, but nothing nests more than 500 deep") {
  // These texts come close to the length limit. Their trees are tens of thousands of levels deep
  // in places, and the temporary Parsed also destroys them, so neither parsing nor release may use
  // a stack frame per level.
  for (const std::string& text :
       {"1" + repeated(";1", 32000), "1" + repeated("+1", 32000), "[1" + repeated(",1", 32000) + "]",
        "1" + repeated("[1]", 20000), repeated("if 1 then 1 else ", 3800) + "1",
        "select 1" + repeated(" case 1:1", 7000)})
    CHECK(!Parsed(text).code);

  // Each form adds one level per repetition. The one that climbs through the operators before its
  // parenthesis checks that ranks of precedence don't count as levels.
  const struct {
    const char *before, *after;
  } forms[] = {{"(", ")"},
               {"Abs(", ")"},
               {"[", "]"},
               {"-", ""},
               {"if 1 then ", ""},
               {"while 1 do ", ""},
               {"x := ", ""},
               {"for x := 1 to 2 do ", ""},
               {"1 or 1 = 1 & 1 + 1 * 1 ^ (", ")"},
               {"select 1 default: ", ""}};
  for (const auto& form : forms) {
    CAPTURE(form.before);
    const auto nestedBy = [&](size_t depth) {
      // The declaration comes first because the forms with := and for need a known x.
      return Parsed("numberVar x;" + repeated(form.before, depth) + "1" + repeated(form.after, depth)).code;
    };
    CHECK(!nestedBy(500));
    CHECK(nestedBy(501) == error::formulaTooComplex);
  }
  // An else-if chain is free, but here each second if becomes the left operand of a +, so the rest
  // nests inside operators and counts.
  CHECK(Parsed(repeated("if 1 then 1 else if 1 then exit for + ", 1700)).code == error::formulaTooComplex);
}

TEST_CASE("Any syntax but Basic is the Vantrel syntax") {
  // Basic would refuse the semicolon and add a reading of Formula at the end.
  check(FLSyntax(2), {{"1; 2", "(; 1 2)"}});
}

// Arguments may be fields or literals but not calls, so Sum(Abs(1)) fails at 4. Signs, true and
// date literals are refused as well.
TEST_CASE("A field expression is a literal, a field, or a call of such") {
  const Case cases[] = {
      {"", "_"},
      {"{a.b}", "{a.b}"},
      {"'a'", "<a>"},
      {"PageNumber", "(call PageNumber)"},
      {"PageNumber()", "(call PageNumber)"},
      {"Sum({a.b}, 'daily', 2)", "(call Sum (, {a.b} (, <daily> 2)))"},
      {"true", "29133 at 0"},
      {"#1:00#", "29133 at 0"},
      {"-1", "29133 at 0"},
      {"Sum(Abs(1))", "29133 at 4"},
      {"Sum(1,)", "29133 at 6"},
      {"Sum(1 + 2)", "29131 at 6"},
      {"1 + 2", "29138 at 2"},
  };
  // Outlives the trees of the loop, whose nodes refer to its fields.
  TestHost host;
  host.addField("a.b", FieldType::Number);
  for (const auto& c : cases) {
    FLNodePtr tree;
    // Takes the text itself, without a formula object to hold it.
    const ErrorCode code = FLCallFormulaObject(host).Parse(c.text, tree);
    CHECK((code ? currentErrorText() : textOf(tree.get())) == c.expected);
  }
}
