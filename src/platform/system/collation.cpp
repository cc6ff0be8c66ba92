// Comparing texts as the user's language orders them, and the letters' case.
#include <unicode/uchar.h>
#include <unicode/ucol.h>
#include <unicode/unorm2.h>
#include <unicode/uset.h>

#include <bitset>

#include "platform/base/text.h"
#include "platform/system/region.h"

namespace vr {

// Blanks and signs are characters like others. Thai collators pass over them: "1.5" would be "15".
static UCollator* openCollator(const std::string& collation) {
  UErrorCode status = U_ZERO_ERROR;
  UCollator* collator = ucol_open(collation.c_str(), &status);
  if (U_FAILURE(status)) return nullptr;
  ucol_setAttribute(collator, UCOL_ALTERNATE_HANDLING, UCOL_NON_IGNORABLE, &status);
  return collator;
}

Region::~Region() {
  for (UCollator* collator : collators_)
    if (collator) ucol_close(collator);
}

const UCollator* Region::collator(bool withCase) const {
  auto& made = collators_[withCase];
  if (UCollator* collator = made.load(std::memory_order_acquire)) return collator;
  std::lock_guard lock(opening_);
  if (made) return made;
  UCollator* collator = openCollator(collation);
  if (!collator) return nullptr;
  // The fourth strength tells the kinds of kana apart in Japanese.
  ucol_setStrength(collator, withCase ? UCOL_QUATERNARY : UCOL_SECONDARY);
  return made = collator;
}

namespace {

constexpr char16_t kAsciiEnd = 0x80;

// Marks that count only between texts that are equal without them.
bool isLightMark(char c) {
  return c == '-' || c == '\'';
}

// The ASCII characters that count as several letters, or as one with the next: the c of the Czech "ch".
std::bitset<kAsciiEnd> irregularCharacters(const UCollator* collator) {
  icu::LocalUSetPointer joined(uset_openEmpty()), expanded(uset_openEmpty());
  UErrorCode status = U_ZERO_ERROR;
  ucol_getContractionsAndExpansions(collator, joined.getAlias(), expanded.getAlias(), true, &status);
  std::bitset<kAsciiEnd> irregular;
  for (char16_t c = 0; c < kAsciiEnd; ++c) irregular[c] = uset_contains(expanded.getAlias(), c);
  for (int32_t i = 0; i < uset_getItemCount(joined.getAlias()); ++i) {
    char16_t letters[64];
    int32_t length =
        uset_getItem(joined.getAlias(), i, nullptr, nullptr, letters, std::size(letters), &status);
    for (int32_t at = 1; at < length && U_SUCCESS(status); ++at)
      if (letters[at - 1] < kAsciiEnd && letters[at] < kAsciiEnd) irregular.set(letters[at - 1]);
  }
  return U_FAILURE(status) ? irregular.set() : irregular;
}

Region::Ranks rankCharacters(const std::string& collation) {
  Region::Ranks ranks = {};
  const icu::LocalUCollatorPointer collator(openCollator(collation));
  if (collator.isNull()) return ranks;
  ucol_setStrength(collator.getAlias(), UCOL_PRIMARY);
  auto before = [&](std::u16string_view a, std::u16string_view b) {
    return ucol_strcoll(collator.getAlias(), a.data(), int32_t(a.size()), b.data(), int32_t(b.size())) < 0;
  };
  auto irregular = irregularCharacters(collator.getAlias());
  std::vector<std::u16string> characters;
  for (char16_t c = 0; c < kAsciiEnd; ++c)
    if (!irregular[c] && !isLightMark(char(c))) characters.push_back({c});
  std::ranges::sort(characters, before);
  uint8_t rank = 0;  // stays 0 for those that do not count at all, which come first
  std::u16string_view last;
  for (auto& character : characters) {
    rank += before(last, character);
    ranks[character[0]] = rank;
    last = character;
  }
  return ranks;
}

}  // namespace

const Region::Ranks& Region::plainRanks() const {
  std::call_once(ranking_, [this] { ranks_ = rankCharacters(collation); });
  return ranks_;
}

namespace {

// Kana, and full or half width forms, begin with these bytes. Their kinds and widths are told apart only
// where case is too, so texts that hold them are compared once more with all differences after letter case is
// gone.
bool mayHaveForms(std::string_view text) {
  return std::any_of(text.begin(), text.end(),
                     [](char c) { return uint8_t(c) == 0xE3 || uint8_t(c) == 0xEF; });
}

std::string withoutWidths(std::string_view text) {
  std::u16string result;
  UErrorCode status = U_ZERO_ERROR;
  const UNormalizer2* normalizer = unorm2_getNFKCInstance(&status);
  std::u16string wide = toUtf16(text);
  auto isForm = [](char16_t c) {
    return c >= 0xFF00 || c == 0x3000;
  };
  for (size_t at = 0; at < wide.size();) {
    size_t end = at;
    while (end < wide.size() && isForm(wide[end]) == isForm(wide[at])) ++end;
    if (isForm(wide[at])) {  // together, since a half-width voice mark joins the letter before it
      std::u16string narrow((end - at) * 4, u'\0');
      int32_t length = unorm2_normalize(normalizer, &wide[at], int32_t(end - at), narrow.data(),
                                        int32_t(narrow.size()), &status);
      result.append(narrow, 0, U_FAILURE(status) ? 0 : size_t(length));
    } else {
      result.append(wide, at, end - at);
    }
    at = end;
  }
  return fromUtf16(result);
}

std::string withoutKinds(std::string_view text) {  // Katakana becomes Hiragana
  std::string result;
  for (size_t at = 0; at < text.size();) {
    char32_t c = nextCharacter(text, at);
    appendCharacter(result, c >= 0x30A1 && c <= 0x30F6 ? c - 0x60 : c);
  }
  return result;
}

std::string prepared(std::string_view text, uint32_t flags) {
  std::string result(text);
  if (flags & NORM_IGNOREWIDTH) result = withoutWidths(result);
  if (flags & NORM_IGNOREKANATYPE) result = withoutKinds(result);
  return result;
}

// Texts and keys are compared in these steps, each only if the one before it finds no difference.
//   1  letters and accents; with case, also case and forms
//   2  without case: kana kinds and widths; a text without any comes first
class Comparer {
 public:
  Comparer(const Region& region, uint32_t flags)
      : main_(region.collator(!(flags & NORM_IGNORECASE))),
        all_(region.collator(true)),
        ignoresCase_(flags & NORM_IGNORECASE) {}

  int compare(std::string_view a, std::string_view b) const {
    int order = collate(main_, a, b);
    if (order || !ignoresCase_) return order;
    bool first = mayHaveForms(a), second = mayHaveForms(b);
    return first && second ? collate(all_, toLower(a), toLower(b)) : first - second;
  }
  std::string key(std::string_view text) const {
    std::string result = collationKey(main_, text);
    return ignoresCase_ && mayHaveForms(text) ? result + collationKey(all_, toLower(text)) : result;
  }

 private:
  static int collate(const UCollator* collator, std::string_view a, std::string_view b) {
    if (!collator) return a.compare(b);
    UErrorCode status = U_ZERO_ERROR;
    return ucol_strcollUTF8(collator, a.data(), int32_t(a.size()), b.data(), int32_t(b.size()), &status);
  }
  static std::string collationKey(const UCollator* collator, std::string_view text) {
    if (!collator) return std::string(text) + '\0';
    std::u16string wide = toUtf16(text);
    std::string key(text.size() * 3 + 16, '\0');
    for (;;) {
      int32_t length = ucol_getSortKey(collator, wide.data(), int32_t(wide.size()),
                                       reinterpret_cast<uint8_t*>(key.data()), int32_t(key.size()));
      bool fits = size_t(length) <= key.size();
      key.resize(size_t(length));
      if (fits) return key;  // with the zero byte that ends it
    }
  }

  const UCollator *main_, *all_;
  bool ignoresCase_;
};

bool hasLightMarks(std::string_view text) {
  for (char c : text)
    if (isLightMark(c)) return true;
  return false;
}
std::string withoutLightMarks(std::string_view text) {
  std::string result(text);
  std::erase_if(result, isLightMark);
  return result;
}

// Most texts first differ in a plain letter, and that decides. 0: it is not as simple.
int orderOfPlainLetters(const Region::Ranks& ranks, std::string_view a, std::string_view b) {
  size_t at = size_t(std::ranges::mismatch(a, b).in1 - a.begin());
  size_t letter = at;
  while (letter && isLightMark(a[letter - 1])) --letter;
  if (letter && !ranks[uint8_t(a[letter - 1])]) return 0;  // it may be one letter with what follows

  auto next = [](std::string_view text, size_t& at) -> int {  // -1 at the end
    while (at < text.size() && isLightMark(text[at])) ++at;
    return at < text.size() ? uint8_t(text[at++]) : -1;
  };
  for (size_t i = at, j = at;;) {
    int x = next(a, i), y = next(b, j);
    int first = x < 0 ? x : ranks[size_t(x)], second = y < 0 ? y : ranks[size_t(y)];
    if (!first || !second || (x < 0 && y < 0)) return 0;
    if (first == second) continue;
    bool mayBeJoined = next(a, i) >= kAsciiEnd || next(b, j) >= kAsciiEnd;  // a and a ring are the Swedish å
    return mayBeJoined ? 0 : first < second ? -1 : 1;
  }
}

// Sorting compares the same way millions of times, so each thread keeps the region that it used last.
struct RegionInUse {
  LCID id = UINT32_MAX;
  uint32_t version = 0;
  std::shared_ptr<const Region> region;
  const Region::Ranks* ranks = nullptr;
  uint32_t comparisons = 0;

  // Null for the first comparisons: to rank the letters takes as long as thousands of them, and a program
  // that prints a small report needs few.
  const Region::Ranks* ranksForMany() {
    constexpr uint32_t kFew = 4000;
    if (!ranks && ++comparisons > kFew) ranks = &region->plainRanks();
    return ranks;
  }
};
RegionInUse& regionForTexts(LCID id) {
  thread_local RegionInUse last;
  uint32_t version = regionVersion();
  if (last.id == id && last.version == version) return last;
  auto region = regionOf(id);
  if (!region) region = regionOf(LOCALE_USER_DEFAULT);
  return last = {id, version, region};
}

}  // namespace

int CompareString(LCID id, uint32_t flags, std::string_view a, std::string_view b) {
  if (a == b) return 0;
  RegionInUse& inUse = regionForTexts(id);
  if (const Region::Ranks* ranks = inUse.ranksForMany())
    if (int order = orderOfPlainLetters(*ranks, a, b)) return order;
  if (flags & (NORM_IGNOREWIDTH | NORM_IGNOREKANATYPE) && (mayHaveForms(a) || mayHaveForms(b)))
    return CompareString(id, flags & NORM_IGNORECASE, prepared(a, flags), prepared(b, flags));
  Comparer comparer(*inUse.region, flags);
  bool first = hasLightMarks(a), second = hasLightMarks(b);
  if (!first && !second) return comparer.compare(a, b);
  int order = comparer.compare(withoutLightMarks(a), withoutLightMarks(b));
  return order ? order : first && second ? comparer.compare(a, b) : first - second;
}

std::string sortKey(LCID id, uint32_t flags, std::string_view text) {
  if (flags & (NORM_IGNOREWIDTH | NORM_IGNOREKANATYPE) && mayHaveForms(text))
    return sortKey(id, flags & NORM_IGNORECASE, prepared(text, flags));
  Comparer comparer(*regionForTexts(id).region, flags);
  if (!hasLightMarks(text)) return comparer.key(text);
  return comparer.key(withoutLightMarks(text)) + comparer.key(text);
}

uint64_t sortKeyPrefix(LCID id, std::string_view text) {
  if (hasLightMarks(text)) return sortKeyPrefix(id, withoutLightMarks(text));
  const UCollator* collator = regionForTexts(id).region->collator(false);
  if (!collator || text.empty()) return 0;
  UCharIterator characters;
  uiter_setUTF8(&characters, text.data(), int32_t(text.size()));
  uint32_t state[2] = {};
  uint8_t key[8] = {};
  UErrorCode status = U_ZERO_ERROR;
  ucol_nextSortKeyPart(collator, &characters, state, key, sizeof key, &status);
  constexpr uint8_t kEndOfLetters = 1;  // accents and case follow
  std::fill(std::find(std::begin(key), std::end(key), kEndOfLetters), std::end(key), 0);
  uint64_t prefix = 0;
  for (uint8_t byte : key) prefix = prefix << 8 | byte;
  return prefix;
}

template <class Change>
static std::string changed(std::string_view text, Change change) {
  std::string result(text);
  size_t at = 0;
  for (; at < text.size() && uint8_t(text[at]) < 0x80; ++at) result[at] = char(change(char32_t(text[at])));
  result.resize(at);  // the rest may change its length
  while (at < text.size()) appendCharacter(result, char32_t(change(nextCharacter(text, at))));
  return result;
}

std::string toUpper(std::string_view text) {
  return changed(text, [](char32_t c) {
    return c < 0x80 ? (c >= 'a' && c <= 'z' ? c - 32 : c) : char32_t(u_toupper(UChar32(c)));
  });
}
std::string toLower(std::string_view text) {
  return changed(text, [](char32_t c) {
    return c < 0x80 ? (c >= 'A' && c <= 'Z' ? c + 32 : c) : char32_t(u_tolower(UChar32(c)));
  });
}
bool IsCharAlpha(char32_t c) {
  return u_isalpha(UChar32(c));
}
bool IsCharAlphaNumeric(char32_t c) {
  return u_isalnum(UChar32(c));
}

}  // namespace vr
