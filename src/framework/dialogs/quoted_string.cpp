#include "framework/dialogs/quoted_string.h"

#include <algorithm>

namespace vr {

size_t QuotedStringCodec::CountQuoteChars(std::string_view text) const {
  return size_t(std::ranges::count(text, quote_));
}

std::string QuotedStringCodec::QuoteString(std::string_view text) const {
  std::string quoted(1, quote_);
  for (char c : text) quoted.append(c == quote_ ? 2 : 1, c);
  return quoted + quote_;
}

std::optional<std::string> QuotedStringCodec::UnquoteString(std::string_view text) const {
  if (text.size() < 2 || text.front() != quote_ || text.back() != quote_) return {};
  text = text.substr(1, text.size() - 2);
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    plain += text[i];
    if (text[i] == quote_ && text.substr(i + 1).starts_with(quote_)) ++i;
  }
  return plain;
}

std::optional<size_t> QuotedStringCodec::FindQuotedEnd(std::string_view text) const {
  if (!text.starts_with(quote_)) return {};
  for (size_t at = text.find(quote_, 1); at != text.npos; at = text.find(quote_, at + 2))
    if (!text.substr(at + 1).starts_with(quote_)) return at + 1;
  return {};
}

auto QuotedStringCodec::ExtractQuotedToken(std::string_view text) const -> std::optional<Split> {
  auto end = FindQuotedEnd(text);
  if (!end) return {};
  return Split{text.substr(0, *end), text.substr(*end)};
}

auto QuotedStringCodec::SplitAtEquals(std::string_view text) -> std::optional<Split> {
  size_t equals = text.find('=');
  if (equals == text.npos) return {};
  return Split{text.substr(0, equals), text.substr(equals + 1)};
}

auto QuotedStringCodec::ParseQuotedAssignment(std::string_view text) const -> std::optional<Assignment> {
  auto name = SplitAtEquals(text);
  auto value = name ? ExtractQuotedToken(name->rest) : std::nullopt;
  if (!value) return {};
  return Assignment{name->head, value->head, value->rest.substr(value->rest.starts_with(';') ? 1 : 0)};
}

}  // namespace vr
