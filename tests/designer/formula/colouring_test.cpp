/*
 * Checks how formula text is coloured for display, line by line, in two ways. Tables of formulas
 * with a letter under each byte cover the rules of each syntax, with a small list of keywords. A
 * second reading builds the same letters from the lexer's tokens and compares them over the
 * formulas in the test folder. Both sides leave the quotes of a text and the closing brace of a
 * field blank, so a change to one convention has to be made in both.
 */
#include "designer/formula/colouring.h"

#include <filesystem>

#include "formula/parse/formula_object.h"
#include "formula/parse/lexer.h"
#include "framework/base/text.h"
#include "support/folder.h"
#include "support/formula_host.h"

using namespace vr;

namespace {

// A letter for each byte: k for keywords, c for comments, s for texts, f for fields.
std::string coloured(std::string_view text, const FormulaVocabulary& vocabulary) {
  std::string result;
  FormulaLineStart start{};
  // Steps over the line and its break. The limit matters on a last line without a break, where end
  // + 1 would be one past what is left.
  for (size_t end; !text.empty(); text.remove_prefix(std::min(end + 1, text.size()))) {
    end = std::min(text.find('\n'), text.size());
    std::string line(end, ' ');
    std::vector<FormulaTextSpan> spans;
    // The state returned for one line is the start of the next, so lines must be coloured in
    // order; a Basic comment can run on.
    start = ColourFormulaLine(text.substr(0, end), vocabulary, start, spans);
    // The letter is picked by the kind's number, so "kcsf" must follow the order of the
    // enumeration.
    for (const FormulaTextSpan& span : spans)
      line.replace(span.start, span.length, span.length, "kcsf"[int(span.kind)]);
    result += line + '\n';
  }
  return result;
}

struct Row {
  const char *text, *colours;
};
void check(FormulaVocabulary vocabulary, std::initializer_list<Row> rows) {
  // Rem is not in the list, since its colour comes from the syntax. The blanks at the end must not
  // add an empty keyword.
  vocabulary.keywords = KeywordSet("If Then Else Date Mid  ");
  for (const Row& row : rows) {
    CAPTURE(std::string(row.text));
    CHECK(coloured(row.text, vocabulary) == std::string(row.colours) + '\n');
  }
}

}  // namespace

// Columns count bytes: ö and ß take two each, so the keyword in "2date" starts at 23. A quote or
// brace that is never closed colours nothing, and the comment after it is still found.
TEST_CASE("Lines in the Vantrel syntax") {
  // clang-format off
  check({.syntax = FLSyntax::Vantrel}, {
      {R"(if {a.if} = 'then' THEN 1 // else)",
       R"(kk fffff     ssss  kkkk   ccccccc)"},
      {R"("a // b" + '//' + {//} // "c")",
       R"( ssssss     ss    fff  cccccc)"},
      {R"("C:\" + "date" + Date)",
       R"( sss     ssss    kkkk)"},  // A backslash hides no quote.
      {R"("a ""date"" b" + 'it''s // x')",
       R"( ssssssssssss     ssssssssss )"},
      {R"("" + '"' + date)",
       R"(      s    kkkk)"},
      {R"({Customer's Name} & Date & {Clerk's Date})",
       R"(ffffffffffffffff    kkkk   fffffffffffff )"},
      {R"(#1/2/2001 date# + Date)",
       R"(                  kkkk)"},
      {"größedate + dates + 2date",
       "                       kkkk"},
      {R"(it's // open)",
       R"(     ccccccc)"},
      {R"({Orders.Date // open)",
       R"(             ccccccc)"},
      {R"(' a comment // b)",
       R"(            cccc)"},
      {"// one _\ndate",
       "cccccccc\nkkkk"},
  });
  // clang-format on
}

// Rem opens a comment only where a statement starts, as after a colon or Then. A comment runs on
// if its line ends in a blank and an underscore, even with blanks behind; "one_" does not
// continue.
TEST_CASE("Lines in the Basic syntax") {
  // clang-format off
  check({.syntax = FLSyntax::Basic}, {
      {R"(x = "it's" ' date)",
       R"(     ssss  cccccc)"},
      {R"({it's} // 'b)",
       R"(fffff     cc)"},
      {"Rem date\n  REM date\nrem\nremark date",
       "cccccccc\n  cccccccc\nccc\n       kkkk"},
      {"x = 1 Rem date",
       "          kkkk"},
      {"x = 1 : Rem date",
       "        cccccccc"},
      {"if x then rem date",
       "kk   kkkk cccccccc"},
      {"' one _\n two _ \t\n three\ndate",
       "ccccccc\ncccccccc\ncccccc\nkkkk"},
      {"' one_\ndate",
       "cccccc\nkkkk"},
      {"' one _\n\ndate",
       "ccccccc\n\nkkkk"},
      {"x = _\n rem date",
       "     \n     kkkk"},  // The second line is no statement of its own.
      {"x = 1 : _\n rem date",
       "         \n cccccccc"},
      {"x = \"' _\" & date",
       "     sss    kkkk"},
  });
  // clang-format on
}

TEST_CASE("Braces have no meaning in SQL expressions") {
  // clang-format off
  check({.ignoreFieldBraces = true}, {
      {R"({fn date('date')} // b)",
       R"(    kkkk  ssss    cccc)"},
  });
  // clang-format on
}

TEST_CASE("All words of a syntax are keywords") {
  const auto basic = KeywordSet(FLFormulaObject::BuildKeywordList(FLSyntax::Basic));
  const auto vantrel = KeywordSet(FLFormulaObject::BuildKeywordList(FLSyntax::Vantrel));
  for (const char* word : {"IF", "FORMULA", "ELSEIF", "VRBLACK"}) CHECK(basic.contains(word));
  for (const char* word : {"IF", "NUMBERVAR", "BLACK"}) CHECK(vantrel.contains(word));
  CHECK(!basic.contains("NUMBERVAR"));
  CHECK(!basic.contains(""));
}

namespace {

// Finds the same number field for every name, so formulas can name fields that no report has. The
// lexer gets a pointer to the member, so the host must outlive it.
struct AnyField : TestHost {
  ErrorCode LookupField(std::string_view, FLField*& field) override {
    field = &any;
    return 0;
  }
  TestField any{"any", FieldType::Number};
};

// The same letters from the lexer's tokens, up to the first error. Comments are what stands between tokens.
std::string read(std::string_view text, FLSyntax syntax) {
  std::string result(text.size(), ' ');
  const auto mark = [&](size_t from, size_t to, char letter) {
    for (size_t at = from; at < to; ++at)
      if (text[at] != '\n') result[at] = letter;
  };
  AnyField host;
  FLLexer lexer(host, syntax);
  lexer.Start(text, nullptr);
  for (size_t end = 0;; lexer.NextToken()) {
    const FLParseNode& token = lexer.token();
    const size_t start = std::min<size_t>(token.start, text.size());
    // The gap between two tokens holds blanks and comments. A Basic comment is marked up to the
    // next token, as it may span lines; in the other syntax it ends with its line, and the search
    // goes on.
    for (size_t at = end; at < start; ++at) {
      if (text[at] != '/' && text[at] != '\'') continue;
      const size_t lineEnd = syntax == FLSyntax::Basic ? start : std::min(text.find('\n', at), start);
      mark(at, lineEnd, 'c');
      at = lineEnd;
    }
    // The text is cut at the token that failed, and the caller compares just that much of the
    // colours.
    if (lexer.GetError() || lexer.at(FLNodeKind::EndOfText) || lexer.at(FLNodeKind::Invalid))
      return result.substr(0, start);
    end = token.end;
    if (lexer.at(FLNodeKind::StringLiteral)) mark(start + 1, end - 1, 's');
    if (lexer.at(FLNodeKind::Field)) mark(start, end - 1, 'f');
    if (lexer.at(FLNodeKind::Rem)) {
      lexer.SkipLine();
      lexer.NextToken();
      end = std::min<size_t>(lexer.token().start, text.size());
      mark(start, end, 'c');
    }
  }
}

}  // namespace

TEST_CASE("Colours agree with the lexer over many formulas") {
  int formulas = 0, characters = 0;
  for (const auto& file : std::filesystem::directory_iterator(sourceFolder() + "/tests/formula")) {
    if (file.path().extension() != ".cases") continue;
    const std::string cases = readFile(file.path());
    // The keywords stay empty because the letters from the lexer have no k. The syntax holds from
    // its line onwards and starts afresh in each file.
    FormulaVocabulary vocabulary;
    for (size_t at = 0, end; at < cases.size(); at = end + 1) {
      end = std::min(cases.find('\n', at), cases.size());
      std::string line = cases.substr(at, end - at);
      if (line.starts_with("syntax "))
        vocabulary.syntax = line == "syntax basic" ? FLSyntax::Basic : FLSyntax::Vantrel;
      if (!line.starts_with("formula ")) continue;
      line.erase(0, line.find(' ') + 1);
      QMString::Replace(line, "\\n", "\n");
      const std::string expected = read(line, vocabulary.syntax);
      std::string colours = coloured(line, vocabulary).substr(0, expected.size());
      std::ranges::replace(colours, '\n', ' ');
      CAPTURE(line);
      CHECK(colours == expected);
      ++formulas;
      characters += int(std::ranges::count_if(expected, [](char c) { return c != ' '; }));
    }
  }
  // Without these limits the test would pass if no formulas were found, or if the lexer gave up
  // early on each.
  CHECK(formulas > 500);
  CHECK(characters > 1000);
}
