#include "platform/draw/scripts.h"

#include <unicode/ubidi.h>
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/utext.h>

#include <algorithm>
#include <cstring>

#include "platform/base/error.h"
#include "platform/base/text.h"

namespace vr {
namespace {

constexpr char32_t kFirstMark = 0x300;
constexpr uint8_t kFirstByteOfMarks = 0xCC;  // Every character before the marks has smaller bytes.

// Blocks that are judged as a whole. Of other characters their properties tell.
constexpr struct {
  char32_t first, last;
  bool shaped;
} kScriptBlocks[] = {
    {0x0370, 0x0482, false},   // Greek, Cyrillic
    {0x0590, 0x109F, true},    // Hebrew, Arabic, the scripts of India, Thai, Lao, Tibetan, Myanmar
    {0x1700, 0x1C4F, true},    // Khmer, Mongolian, the scripts of the Philippines and of Indonesia
    {0x1E00, 0x200B, false},   // Latin and Greek letters with their accents, spaces
    {0x200C, 0x200F, true},    // joiners, marks of direction
    {0x202A, 0x202E, true},    // embeddings, overrides
    {0x2066, 0x2069, true},    // isolates
    {0x3400, 0xA4CF, false},   // ideographs
    {0xA800, 0xAAFF, true},    // more scripts of South and South East Asia
    {0xAC00, 0xD7A3, false},   // whole Hangul syllables
    {0x11000, 0x11FFF, true},  // historic and small scripts of India
};

// Tests eight bytes at once.
bool beginsWithAsciiWord(std::string_view text) {
  constexpr uint64_t kHighBits = 0x8080808080808080;
  uint64_t word = kHighBits;
  if (text.size() >= sizeof word) std::memcpy(&word, text.data(), sizeof word);
  return !(word & kHighBits);
}

void requireUnicodeData(UErrorCode status) {
  if (U_FAILURE(status)) throw CResourceException(u_errorName(status));
}

size_t firstClusterLength(std::string_view text) {
  thread_local icu::LocalUBreakIteratorPointer breaks;
  UErrorCode status = U_ZERO_ERROR;
  if (breaks.isNull()) breaks.adoptInstead(ubrk_open(UBRK_CHARACTER, "", nullptr, 0, &status));
  UText bytes = UTEXT_INITIALIZER;
  utext_openUTF8(&bytes, text.data(), int64_t(text.size()), &status);
  requireUnicodeData(status);
  ubrk_setUText(breaks.getAlias(), &bytes, &status);
  utext_close(&bytes);  // The iterator has a copy.
  requireUnicodeData(status);
  return size_t(ubrk_next(breaks.getAlias()));
}

// Answers the greatest of the ascending lengths that passes, or 0. Widths of parts need not ascend strictly,
// so only a length that was tested is answered.
template <class Test>
size_t longestPassing(const std::vector<size_t>& lengths, Test passes) {
  size_t longest = 0;
  for (size_t from = 0, to = lengths.size(); from < to;) {
    const size_t middle = from + (to - from) / 2;
    if (passes(lengths[middle])) {
      longest = lengths[middle];
      from = middle + 1;
    } else {
      to = middle;
    }
  }
  return longest;
}

}  // namespace

bool needsShaping(char32_t c) {
  if (c < kFirstMark) return false;
  for (const auto& block : kScriptBlocks)
    if (c >= block.first && c <= block.last) return block.shaped;
  const UCharDirection direction = u_charDirection(UChar32(c));
  if (direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC || direction == U_ARABIC_NUMBER)
    return true;
  const int32_t inCluster = u_getIntPropertyValue(UChar32(c), UCHAR_GRAPHEME_CLUSTER_BREAK);
  return inCluster != U_GCB_OTHER && inCluster != U_GCB_CONTROL;
}

bool needsShaping(std::string_view text) {
  for (size_t at = 0; at < text.size();) {
    if (beginsWithAsciiWord(text.substr(at)))
      at += sizeof(uint64_t);
    else if (uint8_t(text[at]) < kFirstByteOfMarks)
      ++at;
    else if (needsShaping(nextCharacter(text, at)))
      return true;
  }
  return false;
}

size_t clusterEnd(std::string_view text, size_t start) {
  size_t end = start;
  const char32_t first = nextCharacter(text, end);
  if (end == text.size()) return end;
  size_t behindSecond = end;
  if (!needsShaping(first) && !needsShaping(nextCharacter(text, behindSecond))) return end;
  return start + firstClusterLength(text.substr(start));
}

std::vector<size_t> clusterEnds(std::string_view text) {
  std::vector<size_t> ends;
  for (size_t at = 0; at < text.size(); at = ends.back()) ends.push_back(clusterEnd(text, at));
  return ends;
}

int64_t columnsOf(std::string_view text) {
  int64_t columns = 0;
  for (size_t at = 0; at < text.size(); at = clusterEnd(text, at)) {
    size_t next = at;
    const int32_t width = u_getIntPropertyValue(UChar32(nextCharacter(text, next)), UCHAR_EAST_ASIAN_WIDTH);
    columns += width == U_EA_WIDE || width == U_EA_FULLWIDTH ? 2 : 1;
  }
  return columns;
}

size_t fittingBeginning(std::string_view text, const FitTest& fits) {
  return longestPassing(clusterEnds(text), [&](size_t length) { return fits(text.substr(0, length)); });
}

size_t fittingEnd(std::string_view text, const FitTest& fits) {
  std::vector<size_t> lengths;
  for (size_t at = 0; at < text.size(); at = clusterEnd(text, at)) lengths.push_back(text.size() - at);
  std::ranges::reverse(lengths);
  return longestPassing(lengths, [&](size_t length) { return fits(text.substr(text.size() - length)); });
}

std::optional<TextDirection> directionOf(std::string_view text) {
  for (size_t at = 0; at < text.size();) {
    const UCharDirection own = u_charDirection(UChar32(nextCharacter(text, at)));
    if (own == U_LEFT_TO_RIGHT) return TextDirection::LeftToRight;
    if (own == U_RIGHT_TO_LEFT || own == U_RIGHT_TO_LEFT_ARABIC) return TextDirection::RightToLeft;
  }
  return {};
}

std::string_view directionMark(TextDirection direction) {
  return direction == TextDirection::RightToLeft ? "\u200F" : "\u200E";
}

std::vector<DirectedRun> visualRuns(std::string_view line) {
  std::u16string units;
  std::vector<size_t> places;  // where the character of each unit begins
  for (size_t at = 0; at < line.size();) {
    const size_t start = at;
    const char32_t c = nextCharacter(line, at);
    if (U_IS_BMP(c))
      units += char16_t(c);
    else
      units += {char16_t(U16_LEAD(c)), char16_t(U16_TRAIL(c))};
    places.resize(units.size(), start);
  }
  places.push_back(line.size());

  UErrorCode status = U_ZERO_ERROR;
  const icu::LocalUBiDiPointer order(ubidi_open());
  ubidi_setPara(order.getAlias(), units.data(), int32_t(units.size()), UBIDI_DEFAULT_LTR, nullptr, &status);
  const int32_t count = ubidi_countRuns(order.getAlias(), &status);
  requireUnicodeData(status);
  std::vector<DirectedRun> runs;
  for (int32_t i = 0; i < count; ++i) {
    int32_t start = 0, length = 0;
    const bool backwards = ubidi_getVisualRun(order.getAlias(), i, &start, &length) == UBIDI_RTL;
    runs.push_back({places[size_t(start)], places[size_t(start + length)],
                    backwards ? TextDirection::RightToLeft : TextDirection::LeftToRight});
  }
  return runs;
}

}  // namespace vr
