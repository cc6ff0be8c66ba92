// Which parts of a formula's line are comments, texts, fields and keywords.
//
// A line is read as the formula language's lexer reads it, but for what is not finished yet: a quote or a
// brace without its other half is plain text.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

namespace vr {

enum class FLSyntax : int32_t;

struct FormulaVocabulary {
  FLSyntax syntax{};
  std::unordered_set<std::string> keywords;  // in upper case
  bool ignoreFieldBraces = false;            // Braces are plain text, as in SQL expressions.
};
std::unordered_set<std::string> KeywordSet(std::string_view list);  // of words with blanks between

enum class FormulaTextKind : uint8_t { Keyword, Comment, String, Field };
struct FormulaTextSpan {
  size_t start, length;  // bytes; a text is what stands between its quotes
  FormulaTextKind kind;
  bool operator==(const FormulaTextSpan&) const = default;
};

// How a line begins. Only Basic has lines that go on in the next one.
enum class FormulaLineStart : uint8_t { Statement, WithinStatement, Comment };

// Appends the spans of the line, in their order, and answers how the next line begins.
FormulaLineStart ColourFormulaLine(std::string_view line, const FormulaVocabulary&, FormulaLineStart,
                                   std::vector<FormulaTextSpan>&);

}  // namespace vr
