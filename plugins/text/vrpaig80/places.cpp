// Where a caret can stand, and what a word is.
#include <algorithm>

#include "platform/base/text.h"
#include "platform/draw/line_breaks.h"
#include "platform/draw/scripts.h"
#include "platform/system/locale.h"
#include "plugins/text/vrpaig80/text.h"

namespace vr::textEngine {
namespace {

// Moves offsets to places where a caret can stand, and grows a word from such a place.
// caretPlace() first leaves an embed through outOfEmbed(), then looks for a cluster around the
// offset, unless the letters beside it are plain. wordAt() takes every step through caretPlace(),
// so a range that it grows doesn't end inside a cluster or an embed; the kind of a cluster is that
// of its first character.
enum class LetterKind { Word, Blank, Single };

LetterKind kindOf(char32_t c) {
  if (isTextSpace(c)) return LetterKind::Blank;
  return !breaksAnywhere(c) && (IsCharAlphaNumeric(c) || c == '_') ? LetterKind::Word : LetterKind::Single;
}

// Characters of ASCII, and embeds, belong to no letter beside them. The offset is not within an embed.
bool isBetweenPlainLetters(const Paragraph& paragraph, int32_t offset) {
  bool isPlainBefore = true;
  for (const Run& run : paragraph.runs) {
    // As many bytes as characters means that each takes one byte, which in UTF-8 is ASCII.
    const bool isPlain = run.embed || run.text.size() == size_t(run.characters);
    // At the begin of a run, the run before it counts too: between "abc" and "é" the answer is
    // false, as an accent might belong to the letter before it.
    if (offset < run.characters) return isPlain && (offset || isPlainBefore);
    offset -= run.characters;
    isPlainBefore = isPlain;
  }
  return true;
}

}  // namespace

int32_t Text::outOfEmbed(int32_t offset, bool forwards) const {
  offset = std::clamp(offset, 0, size_);
  const Place place = placeOf(offset);
  int32_t end = offset - place.offset;
  for (const Run& run : paragraphs_[place.paragraph].runs) {
    if (end >= offset) break;
    end += run.characters;
    // Only an offset strictly inside moves. For an embed from 4 to 7, 5 becomes 7 or 4, while 4
    // and 7 stay.
    if (run.embed && end > offset) return forwards ? end : end - run.characters;
  }
  return offset;
}

int32_t Text::caretPlace(int32_t given, bool forwards) const {
  const int32_t offset = outOfEmbed(given, forwards);
  const Place place = placeOf(offset);
  if (isBetweenPlainLetters(paragraphs_[place.paragraph], place.offset)) return offset;
  std::string text;  // from the last embed before the offset to the next one behind it
  int32_t begin = offset - place.offset, at = begin;
  for (const Run& run : paragraphs_[place.paragraph].runs) {
    const int32_t end = at + run.characters;
    // Runs are joined because a cluster may go on behind a change of style. An embed ends it on
    // either side.
    if (run.embed && at >= offset) break;
    if (run.embed) {
      text.clear();
      begin = end;
    } else {
      text += run.text;
    }
    at = end;
  }

  size_t before = 0;
  for (int32_t i = begin; i < offset && before < text.size(); ++i) nextCharacter(text, before);
  if (!before || before >= text.size()) return offset;
  // A blank begins a cluster in any case, so it is enough to look from there.
  const size_t blank = text.rfind(' ', before - 1);
  size_t start = blank == std::string::npos ? 0 : blank;
  while (start < before) {
    const size_t end = clusterEnd(text, start);
    // The offset is inside the cluster [start, end). Between "e" and a combining accent, offset 1
    // becomes 2 forwards and 0 backwards.
    if (end > before)
      return forwards
                 ? offset + int32_t(characterCount(std::string_view(text).substr(before, end - before)))
                 : offset - int32_t(characterCount(std::string_view(text).substr(start, before - start)));
    start = end;
  }
  return offset;
}

Range Text::wordAt(int32_t offset) const {
  const Range paragraph = rangeOf(placeOf(offset).paragraph);
  const auto before = [this](int32_t at) {
    return caretPlace(at - 1, false);
  };
  const auto kindAt = [this](int32_t at) {
    return kindOf(characterAt(at));
  };

  int32_t begin = caretPlace(offset, false);
  // Right behind a word, that word is meant: in "ab, c", offset 2 is at the comma but answers [0,
  // 2).
  if (begin > paragraph.begin && kindAt(begin) != LetterKind::Word &&
      kindAt(before(begin)) == LetterKind::Word)
    begin = before(begin);
  if (begin == size_ || characterAt(begin) == '\r') return {begin, begin};
  const LetterKind kind = kindAt(begin);
  int32_t end = caretPlace(begin + 1, true);
  // Equal signs are not joined: in "!!" each is a range of its own.
  if (kind == LetterKind::Single) return {begin, end};
  while (begin > paragraph.begin && kindAt(before(begin)) == kind) begin = before(begin);
  while (end < paragraph.end && kindAt(end) == kind) end = caretPlace(end + 1, true);
  return {begin, end};
}

}  // namespace vr::textEngine
