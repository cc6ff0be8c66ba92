// Texts in quotes, and lists of the form  name="value";other="a ""quoted"" word"
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace vr {

// The views that it answers lie within the text that it was given.
class QuotedStringCodec {
 public:
  explicit QuotedStringCodec(char quote = '"') : quote_(quote) {}

  size_t CountQuoteChars(std::string_view) const;
  std::string QuoteString(std::string_view) const;  // Quotes within it are doubled.
  // Nothing unless the text begins and ends with the quote. A quote within it that is not doubled is kept.
  std::optional<std::string> UnquoteString(std::string_view) const;

  // The position behind the closing quote. Nothing unless the text begins with a quote that is closed.
  std::optional<size_t> FindQuotedEnd(std::string_view) const;
  struct Split {
    std::string_view head, rest;
  };
  std::optional<Split> ExtractQuotedToken(std::string_view) const;  // The head has both its quotes.
  static std::optional<Split> SplitAtEquals(std::string_view);      // at the first "="; nothing without one

  struct Assignment {
    std::string_view name, value;  // The value is still quoted.
    std::string_view next;         // the rest of the list, behind the semicolon
  };
  std::optional<Assignment> ParseQuotedAssignment(std::string_view) const;

 private:
  char quote_;
};

}  // namespace vr
