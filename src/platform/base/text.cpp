/*
 * Converts between UTF-8, UTF-16 and code pages. Nearly everything rests on two functions:
 * nextCharacter decodes one code point and appendCharacter encodes one, and the loops elsewhere
 * join them. Code page 1252 is handled by a small table and UTF-8 directly, while other code pages
 * go through UTF-16 and an ICU converter. Damage in UTF-8 input does not stop a conversion but
 * shows up as U+FFFD.
 */
#include "platform/base/text.h"

#include <unicode/ucnv.h>

namespace vr {
namespace {

// Also a character that a text may rightly contain, so a caller that looks for damage has to
// compare the bytes as well.
constexpr char32_t kDamaged = 0xFFFD;
constexpr bool isTail(char c) {
  return (c & 0xC0) == 0x80;
}

// 1252 is what nearly all stored bytes are in; 0x80 to 0x9F differ from Latin-1. The five unused bytes stay
// as they are, so that every byte survives a round trip.
constexpr uint16_t k1252[32] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};

// Latin-1 is read as 1252, since nobody means its control characters, and written as what it is.
constexpr uint32_t kLatin1 = 28591;

// The converters of other code pages are named by their numbers.
constexpr struct {
  uint32_t codePage;
  const char* name;
} kNamedConverters[] = {{20127, "US-ASCII"},    {kLatin1, "ISO-8859-1"}, {28600, "ISO-8859-10"},
                        {28601, "ISO-8859-11"}, {28604, "ISO-8859-14"},  {51932, "EUC-JP"},
                        {65001, "UTF-8"}};

// Owns an ICU converter for one code page. get() answers null when ICU knows it under none of the
// names tried, and callers then fall back to 1252.
class Converter {
 public:
  explicit Converter(uint32_t codePage) {
    UErrorCode status = U_ZERO_ERROR;
    std::string name = "windows-" + std::to_string(codePage);
    for (const auto& named : kNamedConverters)
      if (named.codePage == codePage) name = named.name;
    converter_ = ucnv_open(name.c_str(), &status);
    if (U_FAILURE(status)) {
      // ICU functions do nothing when they are handed a failed status, so it is reset before the
      // second try.
      status = U_ZERO_ERROR;
      converter_ = ucnv_open(("ibm-" + std::to_string(codePage)).c_str(), &status);
    }
    if (U_FAILURE(status)) {
      converter_ = nullptr;
      return;
    }
    // Replaces ICU's own substitute, so that lacking characters look the same as in the 1252
    // branch of toCodePage.
    ucnv_setSubstChars(converter_, "?", 1, &status);
  }
  ~Converter() {
    if (converter_) ucnv_close(converter_);
  }
  UConverter* get() const { return converter_; }

 private:
  UConverter* converter_;
};

}  // namespace

// The position must lie inside the text. It moves past the lead byte at once and past the tails
// only when the whole character is good, so after damage the next call starts at the very next
// byte. Example: E2 82 AC has two tails; the lead gives 2, then 0x82, then 0x20AC.
char32_t nextCharacter(std::string_view text, size_t& position) {
  uint8_t lead = uint8_t(text[position++]);
  if (lead < 0x80) return lead;
  // Bytes 0x80 to 0xC1 and those from 0xF5 cannot begin a character: they are tails, forms that
  // are too long, or beyond U+10FFFF.
  int tails = lead >= 0xF0 && lead < 0xF5   ? 3
              : lead >= 0xE0 && lead < 0xF0 ? 2
              : lead >= 0xC2 && lead < 0xE0 ? 1
                                            : 0;
  if (!tails || position + tails > text.size()) return kDamaged;
  // The mask keeps the lead's own bits: 0x1F for one tail, 0x0F for two, 0x07 for three.
  char32_t c = lead & (0x3F >> tails);
  for (int i = 0; i < tails; ++i) {
    if (!isTail(text[position + i])) return kDamaged;
    c = c << 6 | (uint8_t(text[position + i]) & 0x3F);
  }
  // A character that takes more bytes than it needs is damaged, and so is half of a UTF-16 pair.
  constexpr char32_t kSmallest[] = {0, 0x80, 0x800, 0x10000};
  // E0 80 80, for example, yields 0, which is below the 0x800 that two tails require.
  if (c < kSmallest[tails] || c > 0x10FFFF || (c >= 0xD800 && c < 0xE000)) return kDamaged;
  position += tails;
  return c;
}

// Uses the fewest bytes that hold the character. Halves of UTF-16 pairs and numbers above 0x10FFFF
// are written as U+FFFD, so what is appended is always valid UTF-8.
void appendCharacter(std::string& to, char32_t c) {
  if (c < 0x80) {
    to += char(c);
  } else if (c < 0x800) {
    to += {char(0xC0 | c >> 6), char(0x80 | (c & 0x3F))};
  } else if (c < 0x10000) {
    if (c >= 0xD800 && c < 0xE000) c = kDamaged;
    to += {char(0xE0 | c >> 12), char(0x80 | (c >> 6 & 0x3F)), char(0x80 | (c & 0x3F))};
  } else if (c <= 0x10FFFF) {
    to += {char(0xF0 | c >> 18), char(0x80 | (c >> 12 & 0x3F)), char(0x80 | (c >> 6 & 0x3F)),
           char(0x80 | (c & 0x3F))};
  } else {
    appendCharacter(to, kDamaged);
  }
}

// Counts the bytes that are not tails. In damaged text this can differ from the number of
// nextCharacter calls, since a stray tail is not counted here but yields a U+FFFD there.
size_t characterCount(std::string_view text) {
  return size_t(std::count_if(text.begin(), text.end(), [](char c) { return !isTail(c); }));
}

size_t characterStart(std::string_view text, size_t position) {
  // A position at or behind the end gives the end. Otherwise the search goes back over tails and
  // stops at 0 at the latest, even if the text begins with a tail.
  if (position >= text.size()) return text.size();
  while (position && isTail(text[position])) --position;
  return position;
}

bool isValidText(std::string_view text) {
  for (size_t at = 0; at < text.size();) {
    if (uint8_t(text[at]) < 0x80) {  // Most characters are ASCII.
      ++at;
      continue;
    }
    size_t start = at;
    // A U+FFFD that is really written in the text, as EF BF BD, is no damage.
    if (nextCharacter(text, at) == kDamaged && text.substr(start, 3) != "\xEF\xBF\xBD") return false;
  }
  return true;
}

std::string repairText(std::string_view text) {
  std::string result;
  result.reserve(text.size());
  for (size_t at = 0; at < text.size();) appendCharacter(result, nextCharacter(text, at));
  return result;
}

std::u16string toUtf16(std::string_view text) {
  std::u16string result;
  result.reserve(text.size());
  for (size_t at = 0; at < text.size();) {
    char32_t c = nextCharacter(text, at);
    if (c >= 0x10000) {
      // U+1F600 gives 0xD7C0 + 0x7D = 0xD83D here and 0xDE00 below.
      result += char16_t(0xD7C0 + (c >> 10));  // 0xD800 + (c - 0x10000 >> 10)
      result += char16_t(0xDC00 | (c & 0x3FF));
    } else {
      result += char16_t(c);
    }
  }
  return result;
}

std::string fromUtf16(std::u16string_view text) {
  std::string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    char32_t c = text[i];
    // A pair is joined only if the second half really follows; the increment inside the next line
    // then skips that half.
    if (c >= 0xD800 && c < 0xDC00 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00)
      c = 0x10000 + ((c & 0x3FF) << 10) + (text[++i] & 0x3FF);
    appendCharacter(result, c);  // a lone half becomes U+FFFD
  }
  return result;
}

std::string fromCodePage(std::string_view bytes, uint32_t codePage) {
  if (!codePage || codePage == 1252 || codePage == kLatin1) {
    std::string result;
    result.reserve(bytes.size());
    for (char b : bytes) {
      uint8_t c = uint8_t(b);
      // Outside 0x80 to 0x9F, a 1252 byte equals its code point: 0xE9 stays U+00E9, while 0x80
      // becomes U+20AC.
      appendCharacter(result, c >= 0x80 && c < 0xA0 ? k1252[c - 0x80] : c);
    }
    return result;
  }
  if (codePage == 65001) return repairText(bytes);
  Converter converter(codePage);
  // The default code page is 1252, which returns above, so this calls itself only once.
  if (!converter.get()) return fromCodePage(bytes);
  std::u16string wide(bytes.size() * 2 + 2, 0);  // A byte becomes two units at most.
  UErrorCode status = U_ZERO_ERROR;
  int32_t length = ucnv_toUChars(converter.get(), wide.data(), int32_t(wide.size()), bytes.data(),
                                 int32_t(bytes.size()), &status);
  // A failed conversion gives an empty text, not a partial one.
  wide.resize(U_FAILURE(status) ? 0 : size_t(length));
  return fromUtf16(wide);
}

std::string toCodePage(std::string_view text, uint32_t codePage) {
  if (!codePage || codePage == 1252) {
    std::string result;
    result.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
      char32_t c = nextCharacter(text, at);
      // The range 0x80 to 0x9F is looked up too, because only the five unused bytes stand for
      // themselves: U+0081 is found at index 1 and becomes 0x81, but U+0080 becomes "?".
      if (c >= 0x80 && (c < 0xA0 || c > 0xFF)) {
        auto found = std::find(std::begin(k1252), std::end(k1252), c);
        c = found == std::end(k1252) ? '?' : char32_t(0x80 + (found - k1252));
      }
      result += char(c);
    }
    return result;
  }
  // Unlike fromCodePage, this passes damaged bytes on unchanged.
  if (codePage == 65001) return std::string(text);
  Converter converter(codePage);
  if (!converter.get()) return toCodePage(text);
  std::u16string wide = toUtf16(text);
  std::string result(wide.size() * 4 + 4, 0);  // No code page needs more than four bytes for a unit.
  UErrorCode status = U_ZERO_ERROR;
  int32_t length = ucnv_fromUChars(converter.get(), result.data(), int32_t(result.size()), wide.data(),
                                   int32_t(wide.size()), &status);
  result.resize(U_FAILURE(status) ? 0 : size_t(length));
  return result;
}

bool isUtf16File(std::string_view bytes) {
  return bytes.starts_with("\xFF\xFE") || bytes.starts_with("\xFE\xFF");
}

std::string textOfFile(std::string_view bytes) {
  if (isUtf16File(bytes)) {
    // After FF FE the low byte comes first, so 41 00 reads as 0x0041. An odd byte at the end is
    // dropped.
    const size_t high = bytes[0] == '\xFF';  // which byte of a unit
    std::u16string units;
    for (size_t i = 2; i + 1 < bytes.size(); i += 2)
      units += char16_t(uint8_t(bytes[i + high]) << 8 | uint8_t(bytes[i + 1 - high]));
    return fromUtf16(units);
  }
  // UTF-8 is tried before 1252 because 1252 accepts any bytes. A lone 0xE9 is not valid UTF-8 and
  // is therefore read as 1252.
  if (!isValidText(bytes)) return fromCodePage(bytes);
  dropBeginning(bytes, kByteOrderMark);
  return std::string(bytes);
}

}  // namespace vr
