/*
 * Checks how characters become literals, field names, words and line ends in both syntaxes. The
 * lexer is not called directly: each text is parsed whole, and its tokens show through the tree or
 * the error. The last two cases turn to the word tables, comparing the keyword lists an editor
 * gets and the way from a function's id to its name and back.
 */
#include "tree_text.h"

using namespace vr;
using namespace vr::trees;

// Texts, dates and field names hold at most 254 characters, not bytes. The 255th "ä" is refused at
// 509, which is 1 byte for the quote plus 254 times 2. A number too large is an error, but one too
// small becomes 0. A date without a day prints "-", which keeps it apart from 12/30/1899.
TEST_CASE("Literals and fields") {
  // clang-format off
  check(FLSyntax::Vantrel, {
      {"2.50", "2.5"},
      {"1.", "1"},
      {".5", "0.5"},
      {"0." + repeated("0", 400) + "1", "0"},
      {"1.2.3", "29138 at 3"},
      {"1e5", "29138 at 1"},
      {".", "29138 at 0"},
      {"²", "29138 at 0"},
      {"1 + " + repeated("9", 400), "29126 at 4"},
      {"YES or no", "(or true false)"},

      {"'it''s'", "<it's>"},
      {"\"it's \"\"so\"\"\"", "<it's \"so\">"},
      {"''", "<>"},
      {"'a // b'", "<a // b>"},
      {"'open", "29121 at 5"},
      {"\"open\r\n\"", "29122 at 5"},
      {"'" + repeated("ä", 254) + "'", "<" + repeated("ä", 254) + ">"},
      {"'" + repeated("ä", 255) + "'", "29124 at 509"},

      {"#3/15/2001 2:05:30 PM#", "#2001-03-15 14:05:30#"},
      {"#March 15, 2001#", "#2001-03-15 0:00:00#"},
      {"#14:05#", "#- 14:05:00#"},
      {"#12/30/1899#", "#1899-12-30 0:00:00#"},
      {"1 + #2/30/2001#", "29141 at 4"},
      {"##", "29141 at 0"},
      {"#1/1/2001##", "29142 at 11"},
      {"#" + repeated(" ", 255) + "#", "29140 at 255"},

      {"{a.b} + { größe }", "(+ {a.b} { größe })"},
      {"1 + {größe}", "29134 at 4"},  // blanks count
      {"{a.b}}", "29138 at 5"},
      {"{a.b\n}", "29123 at 4"},
      {"{" + repeated("x", 255) + "}", "29125 at 255"},
  });
  // clang-format on
}

// Letter case is ignored beyond ASCII too, and the first spelling is kept. An alias prints as the
// main name of its function, so fIX gives Truncate; Next has no such name and prints as f5.
TEST_CASE("Words") {
  // clang-format off
  check(FLSyntax::Vantrel, {
      {"NUMBERVAR Größe_m²; GRÖßE_M²", "(; Größe_m² Größe_m²)"},
      {"numberVar " + repeated("é", 254), repeated("é", 254)},
      {"numberVar " + repeated("é", 255), "29127 at 518"},
      {"fIX(1)", "(call Truncate 1)"},
      {"Date", "(call CDate)"},
      {"Next", "(call f5)"},
      {"Black", "(call vrBlack)"},
      {"PreviousValue", "29138 at 0"},
      {"Bold", "29138 at 0"},  // only as vrBold
      {"numberVar Sum", "29137 at 10"},
  });
  // Words of the other syntax are unknown here, so Date fails as an operand.
  check(FLSyntax::Basic, {
      {"formula = PreviousValue", "(; (:= Formula (call f4)) Formula)"},
      {"formula = Array(1)", "(; (:= Formula (call MakeArray 1)) Formula)"},
      {"formula = Date", "29133 at 10"},
      {"formula = Black", "29133 at 10"},
  });
  // clang-format on
}

// The text limit is 65535 characters: 2 slashes, 65532 letters and the line end just fit. Error
// positions may exceed that, since they count bytes: 2 + 80000 + 1 = 80003.
TEST_CASE("Positions are bytes, whatever ends the lines") {
  // clang-format off
  check(FLSyntax::Vantrel, {
      {"1 +\r\n\r\n)", "29133 at 7"},
      {"'ä' +\n", "29133 at 7"},
      {"1 // one\r+ // two\n\r2", "(+ 1 2)"},
      {repeated("//\n", 20000) + "1", "1"},
      {"// only this", "_"},
      {"//" + repeated("ä", 65532) + "\n", "_"},
      {"//" + repeated("ä", 65533) + "\n", "29153 at 0"},
      {"//" + repeated("ä", 40000) + "\n)", "29138 at 80003"},
  });
  // An underscore joins lines only after a blank, and it also carries a comment on to the next
  // line. CR LF and LF CR are one line end, but CR CR is two, so the second one, at 16, breaks the
  // expression.
  check(FLSyntax::Basic, {
      {"formula = 1 + _ \t\r\n   2", "(; (:= Formula (+ 1 2)) Formula)"},
      {"formula = 1 + _\n\r2", "(; (:= Formula (+ 1 2)) Formula)"},
      {"formula = 1 + _\r\r2", "29133 at 16"},  // two line ends
      {"formula = 1 +_\n2", "29133 at 13"},     // no blank
      {"formula = 1 _ + 2", "29138 at 12"},
      {"formula = 1 ' a comment _\nthat goes on", "(; (:= Formula 1) Formula)"},
      {"Rem it's {not \"read\nformula = 1", "(; (:= Formula 1) Formula)"},
      {"formula = 4 // 2", "29133 at 13"},
      {"formula := 1", "29145 at 8"},
      {"formula = 1;", "29138 at 11"},
      {"formula = $1", "29133 at 10"},
      {"formula = 1 % 2", "29138 at 12"},
      {"formula = [1]", "29133 at 10"},
  });
  // clang-format on
}

TEST_CASE("An editor gets the words of its syntax") {
  const std::string vantrel = FLFormulaObject::BuildKeywordList(FLSyntax::Vantrel);
  const std::string basic = FLFormulaObject::BuildKeywordList(FLSyntax::Basic);
  // A value that is neither syntax yields just the shared words, with which both full lists begin.
  const std::string common = FLFormulaObject::BuildKeywordList(FLSyntax(2));
  CHECK(common.starts_with("shared global local range not to _to "));
  CHECK(common.find(" uda True False Yes No BeforeReadingRecords ") != common.npos);
  CHECK(common.ends_with(" CurrentFieldValue GridRowColumnValue "));
  CHECK(vantrel.starts_with(common + "numberVar "));
  CHECK(vantrel.find(" default Date Time DateTime Previous Next Black Maroon ") != vantrel.npos);
  CHECK(
      vantrel.ends_with(" TrailingDayOfWeek ShortEra LongEra NoEra GregorianCalendar "
                        "GregorianEnglishCalendar JapaneseCalendar "));
  CHECK(basic.starts_with(common + "dim as "));
  CHECK(basic.ends_with(" call Array PreviousValue NextValue  formula"));
}

TEST_CASE("A function's name leads back to it") {
  for (int number = 0; number < kFLFunctionIds; ++number) {
    const auto id = FLFunctionId(number);
    CAPTURE(number);
    const char* name = FLFunctionNameFromId(id);
    // Just these three ids have no name, so callers must expect null for them.
    CHECK(!name ==
          (id == FLFunctionId::Previous || id == FLFunctionId::Next || id == FLFunctionId::UserFunction));
    for (FLSyntax syntax : {FLSyntax::Vantrel, FLSyntax::Basic})
      if (name) CHECK(FLLookupFunction(name, syntax).value().id == id);
  }
}
