/*
 * Turns UTF-8 text into single bytes that mean the same in code pages 437 and 850. The table of
 * characters that both share serves twice: the constructor exempts them from transliteration, and
 * bytesOf looks up their bytes afterwards. Other characters beyond ASCII are first spelled in
 * ASCII as far as the rules can.
 */
#include "plugins/export/k7mwks/sheet_letters.h"

#include <unicode/uniset.h>

#include <algorithm>
#include <map>

#include "platform/base/text.h"

namespace vr {
namespace {

constexpr char kSpelling[] = "€ > EUR; ::Any-Latin; ::NFKD; ::Latin-ASCII;";

const std::map<char32_t, char>& lettersBeyondAscii() {
  static const std::map<char32_t, char> letters = [] {
    std::map<char32_t, char> shared;
    for (int byte = 0x80; byte <= 0xFF; ++byte) {
      const std::string stored(1, char(byte)), letter = fromCodePage(stored, 850);
      size_t at = 0;
      // 0x82 is é in both pages and gets in; 0x9B is ø in 850 but ¢ in 437, so it stays out.
      if (letter == fromCodePage(stored, 437)) shared.emplace(nextCharacter(letter, at), char(byte));
    }
    return shared;
  }();
  return letters;
}

}  // namespace

SheetLetters::SheetLetters() {
  UErrorCode status = U_ZERO_ERROR;
  UParseError place;
  speller_.reset(icu::Transliterator::createFromRules("letters", icu::UnicodeString::fromUTF8(kSpelling),
                                                      UTRANS_FORWARD, place, status));
  if (U_FAILURE(status) || !speller_) throw std::bad_alloc();
  auto spelled = std::make_unique<icu::UnicodeSet>(0x80, 0x10FFFF);
  // The filter holds what may be changed. If ó stayed in it, it would lose its accent before
  // bytesOf could find its byte.
  for (const auto& [letter, byte] : lettersBeyondAscii()) spelled->remove(UChar32(letter));
  speller_->adoptFilter(spelled.release());
}

std::string SheetLetters::bytesOf(std::string_view text) const {
  std::string spelled(text), bytes;
  if (std::ranges::any_of(text, [](char c) { return uint8_t(c) >= 0x80; })) {
    icu::UnicodeString letters = icu::UnicodeString::fromUTF8(spelled);
    speller_->transliterate(letters);
    spelled.clear();
    letters.toUTF8String(spelled);
  }
  // Goes by characters, not bytes, so one that has no spelling gives a single "?".
  for (size_t at = 0; at < spelled.size();) {
    const char32_t letter = nextCharacter(spelled, at);
    const auto beyond = lettersBeyondAscii().find(letter);
    if (beyond != lettersBeyondAscii().end())
      bytes += beyond->second;
    else
      bytes += letter < ' ' ? ' ' : letter < 0x80 ? char(letter) : '?';
  }
  return bytes;
}

}  // namespace vr
