/*
 * Parses short Basic texts and compares the outcome with an expected string: the tree in prefix
 * form, or the error number with the byte where the parser stopped. The texts go through check,
 * which builds a new host for each, so no declaration carries over from one case to the next.
 * Statements, choices and loops each have a group of accepted and a group of refused texts, and
 * the end probes the nesting limit.
 */
#include "tree_text.h"

using namespace vr;
using namespace vr::trees;

namespace {

// The statements, without the reading of Formula that ends every tree.
void checkStatements(std::initializer_list<Case> cases) {
  // The parser closes a Basic tree by reading Formula, so "(:= Formula 5)" is compared as "(; (:=
  // Formula 5) Formula)".
  for (const auto& [text, expected] : cases) check(FLSyntax::Basic, {{text, "(; " + expected + " Formula)"}});
}

}  // namespace

// A text of blank lines and comments gives no tree at all, not even the reading of Formula, so it
// can't go through checkStatements. Statements nest to the left, while the names of one Dim nest
// to the right.
TEST_CASE("Statements of the Basic syntax") {
  check(FLSyntax::Basic, {{"", "_"}, {"\n: ' nothing\nRem at all", "_"}});
  // clang-format off
  checkStatements({
      {"FORMULA = 5", "(:= Formula 5)"},
      {"Let formula = 1 = 2", "(:= Formula (= 1 2))"},
      {"Rnd : Call Abs(1)\n\nRnd", "(; (; (call Rnd) (call Abs 1)) (call Rnd))"},
      {"Dim a, b(2) As String, c", "(; a (; (preserve b 2) c))"},
      {"Dim a() : a(1) = a(2)(3)", "(; a ([]:= (, a 1) ([] (var[] a 2) 3)))"},
      {"formula = (1 + 2) * {a.b}(1)", "(:= Formula (* (+ 1 2) ([] {a.b} 1)))"},
      {"Dim a() : ReDim a(1)", "(; a (redim a 1))"},
      {"Dim a() : ReDim Preserve a(1), a(2)", "(; a (; (preserve a 1) (preserve a 2)))"},
  });
  // A position is the start of the offending token, or the text length when the text ends too
  // soon: "formula" is refused at 7. A word after the position is the one the message names.
  check(FLSyntax::Basic, {
      {"x = 1", "29143 at 0"},
      {"1", "29143 at 0"},
      {"formula", "29145 at 7"},
      {"formula = 1 formula = 2", "29138 at 12"},
      {"formula = If 1 Then 2", "29133 at 10"},
      {"formula = (formula = 1 : 2)", "29131 at 23"},
      {"formula(1 = 2", "29131 at 13"},
      {"Let 1 = 2", "29137 at 4"},
      {"Call formula", "29144 at 5"},
      {"Dim 1", "29137 at 4"},
      {"Dim a, A", "29146 at 7"},
      {"Dim formula", "29146 at 4"},
      {"Dim a(5)", "29151 at 8"},
      {"Dim a(5 As Number", "29131 at 8"},
      {"Dim a As Integer", "29139 at 9 String"},
      {"Dim a As Boolean Range", "29135 at 17"},
      {"ReDim a(1)", "29137 at 6"},
      {"ReDim formula", "29129 at 13"},
      {"ReDim formula()", "29133 at 14"},
      {"Wend", "29138 at 0"},
  });
  // clang-format on
}

// A branch ends in true, so even an empty one has a value. Select Case becomes nested ifs: the
// first test stores the value in __selectExprVar1 and later tests read it, so it is evaluated
// once.
TEST_CASE("Choices of the Basic syntax") {
  // clang-format off
  checkStatements({
      {"If 1 Then Rnd : Timer Else Rnd\nTimer",
       "(; (if 1 (then (; (; (call Rnd) (call Timer)) true) (; (call Rnd) true))) (call Timer))"},
      {"If 1 Then Else", "(if 1 (then true true))"},
      {"If 1 Then ' why\nRnd\nEnd If", "(if 1 (then (; (call Rnd) true)))"},
      {"If 1 Then\nElseIf 2 Then\nElse\nRnd\nEND IF", "(if 1 (then true (if 2 (then true (; (call Rnd) true)))))"},
      {"Select Case 1\n\nCase 2, Is > 3\nRnd\nCase 4 To 5\nCase Else\nEnd Select",
       "(if (in (:= __selectExprVar1 1) (array (, 2 (upFrom_ 3)))) (then (; (call Rnd) true) "
       "(if (in __selectExprVar1 (array (to 4 5))) (then true true))))"},
      {"Select Case 1\nCase Else\nRnd\nEnd Select", "(; 1 (; (call Rnd) true))"},
      {"Select Case 1\nEnd Select", "(; 1 true)"},
  });
  // A block's header must end its line: in "Else Rnd" the error is at 15, where Rnd starts.
  check(FLSyntax::Basic, {
      {"If 1\n", "29128 at 4 Then"},
      {"If 1 Then\nRnd", "29128 at 13 End"},
      {"If 1 Then\nEnd", "29128 at 13 If"},
      {"If 1 Then\nElse Rnd\nEnd If", "29147 at 15"},
      {"If 1 Then\nElseIf 2 Then Rnd\nEnd If", "29147 at 24"},
      {"If 1 Then Rnd ElseIf 2 Then Rnd", "29138 at 14"},
      {"Select 1", "29128 at 7 Case"},
      {"Select Case 1 : Case 2", "29147 at 14"},
      {"Select Case 1\nCase\n", "29133 at 18"},
      {"Select Case 1\nCase 2 : Rnd", "29147 at 21"},
      {"Select Case 1\nCase Else\nCase 2\n", "29128 at 24 End"},
      {"Select Case 1\nEnd If", "29128 at 18 Select"},
  });
  // clang-format on
}

// Until is While with its condition under not. A step turns the upper bound into a list, (, 2 3).
TEST_CASE("Loops of the Basic syntax") {
  // clang-format off
  checkStatements({
      {"Do While 1\nExit Do\nLoop", "(while 1 exitWhile)"},
      {"Do Until 1\nLoop", "(while (not 1))"},
      {"Do\nRnd\nLoop While 1", "(do (call Rnd) 1)"},
      {"Do\nLoop Until 1", "(do _ (not 1))"},
      {"While 1\nRnd\nWend", "(wend 1 (call Rnd))"},
      {"Dim i\nFor i = 1 To 2\nExit For\nNext", "(; i (for (, (from i 1) 2) exitFor))"},
      {"Dim i\nFor i = 1 To 2 Step 3\nNext I", "(; i (for (, (from i 1) (, 2 3))))"},
  });
  // A colon separates statements but can't stand for the line end after a loop's header.
  check(FLSyntax::Basic, {
      {"Do Rnd", "29128 at 3 While"},
      {"Do\nLoop", "29128 at 7 While"},
      {"Do While 1 : Loop", "29147 at 11"},
      {"Do While 1\nWend", "29128 at 11 Loop"},
      {"While 1\nLoop", "29128 at 8 Wend"},
      {"Exit While", "29128 at 5 Do"},
      {"For i = 1 To 2\nNext", "29137 at 4"},
      {"Dim i\nFor i To 2", "29145 at 12"},
      {"Dim i\nFor i = 1\n", "29128 at 15 To"},
      {"Dim i\nFor i = 1 To 2 : Next", "29147 at 21"},
      {"Dim i\nFor i = 1 To 2\n", "29128 at 21 Next"},
      {"Dim i, j\nFor i = 1 To 2\nNext j", "29148 at 29"},
  });
  // clang-format on
}

TEST_CASE("Basic blocks nest 500 deep, and their chains have no limit") {
  const auto nestedBy = [](size_t depth) {
    return Parsed(repeated("While 1\n", depth) + "formula = 1\n" + repeated("Wend\n", depth), FLSyntax::Basic)
        .code;
  };
  CHECK(!nestedBy(500));
  CHECK(nestedBy(501) == error::formulaTooComplex);
  CHECK(Parsed(repeated("If 1 Then ", 6000), FLSyntax::Basic).code == error::formulaTooComplex);
  // The limit counts nesting, so 4600 ElseIf branches pass although each lies inside the one
  // before in the tree.
  CHECK(!Parsed("If 1 Then\n" + repeated("ElseIf 1 Then\n", 4600) + "End If", FLSyntax::Basic).code);
}
