/*
 * Works on texts by characters although they are stored as bytes. skipCharacters turns a position
 * into a byte offset by walking from the front, and positionOf turns the byte that a search found
 * back into a position, so both take time in proportion to the text. Plain searches compare bytes,
 * while QMStrCmp, the prefix and suffix tests and QMStrFindLocale ask CompareString for the order
 * of the user's region. Nothing is kept between calls.
 */
#include "framework/base/text.h"

#include <algorithm>

#include "platform/base/ascii.h"
#include "platform/base/text.h"
#include "platform/draw/line_breaks.h"
#include "platform/system/locale.h"

namespace vr {
namespace {

constexpr size_t npos = std::string_view::npos;

// The byte behind `count` characters from the byte `from` on, or the end of the text.
size_t skipCharacters(std::string_view text, int64_t count, size_t from = 0) {
  // A count of 0 or below leaves `from` where it is, and the walk stops at the end, so callers may
  // pass positions that are negative or too large.
  for (; count > 0 && from < text.size(); --count) nextCharacter(text, from);
  return from;
}

int32_t positionOf(std::string_view text, size_t byte) {
  return byte == npos ? kNotFound : QMString::GetLength(text.substr(0, byte));
}

std::string textOf(char32_t c) {
  std::string text;
  appendCharacter(text, c);
  return text;
}

char32_t firstCharacter(std::string_view text) {
  size_t at = 0;
  return text.empty() ? 0 : nextCharacter(text, at);
}

size_t leadingSpaceBytes(std::string_view text) {
  size_t end = 0;
  // `end` follows only once a character has proved to be a space, while `at` is already behind the
  // one under test. For two blanks and "a", `at` ends at 3 and the answer is 2.
  for (size_t at = 0; at < text.size() && QMIsWhiteSpace(nextCharacter(text, at));) end = at;
  return end;
}

uint32_t compareFlags(bool caseSensitive) {
  return caseSensitive ? 0 : uint32_t(NORM_IGNORECASE);
}

bool equalTexts(std::string_view a, std::string_view b, bool caseSensitive) {
  return CompareString(LOCALE_USER_DEFAULT, compareFlags(caseSensitive), a, b) == 0;
}

// Only the last "*" is ever tried again, so no pattern takes longer than its length times the text's.
bool matchesWildcards(std::string_view text, std::string_view pattern) {
  // `behindStar` is the pattern byte after the last "*", and `starEnd` the text byte up to which
  // that star reaches so far. With "*bd" on "abcbd" the star first takes nothing, then grows to
  // "a", "ab" and "abc", behind which "bd" fits.
  size_t t = 0, p = 0, behindStar = npos, starEnd = 0;
  while (t < text.size()) {
    if (p < pattern.size()) {
      char32_t wanted = nextCharacter(pattern, p);
      if (wanted == '*') {
        if (p == pattern.size()) return true;
        behindStar = p;
        starEnd = t;
        continue;
      }
      // Decided before the backslash is resolved, so "\?" asks for a real question mark. The star
      // was handled above, so "\*" likewise means the character itself. A backslash at the end of
      // the pattern stands for itself.
      bool any = wanted == '?';
      if (wanted == '\\' && p < pattern.size()) wanted = nextCharacter(pattern, p);
      if (nextCharacter(text, t) == wanted || any) continue;
    }
    if (behindStar == npos) return false;
    // The star takes one character more, and the pattern behind it is tried anew from there.
    // `starEnd` grows at every such step, so the loop must end.
    t = starEnd = skipCharacters(text, 1, starEnd);
    p = behindStar;
  }
  return pattern.find_first_not_of('*', p) == npos;
}

}  // namespace

// ---- Characters by position

int32_t QMString::GetLength(std::string_view text) {
  int32_t count = 0;
  for (size_t at = 0; at < text.size(); ++count) nextCharacter(text, at);
  return count;
}

char32_t QMString::CharAt(std::string_view text, int32_t position) {
  return position < 0 ? 0 : firstCharacter(text.substr(skipCharacters(text, position)));
}

void QMString::SetCharAt(std::string& text, int32_t position, char32_t c) {
  // A position equal to the length passes: both offsets are then the end, and replace inserts
  // there.
  if (position < 0 || position > GetLength(text)) return;
  size_t at = skipCharacters(text, position);
  text.replace(at, skipCharacters(text, 1, at) - at, textOf(c));
}

void QMString::DeleteCharAt(std::string& text, int32_t position) {
  if (position < 0) return;
  size_t at = skipCharacters(text, position);
  text.erase(at, skipCharacters(text, 1, at) - at);
}

void QMString::DeleteChars(std::string& text, size_t byteOffset, size_t byteCount) {
  if (byteOffset >= text.size()) return;
  size_t from = characterStart(text, byteOffset);
  // Limiting the count keeps the sum from overflowing when a caller passes npos. In "aéb", offset
  // 1 and count 1 end inside "é", so nothing is removed; count 2 removes it.
  size_t to = characterStart(text, byteOffset + std::min(byteCount, text.size()));
  text.erase(from, to - from);
}

std::string QMString::Mid(std::string_view text, int32_t start, int32_t count) {
  // A negative start counts as 0 and does not shorten the count: start -1 and count 2 give "ab"
  // from "abc".
  size_t from = skipCharacters(text, start);
  return std::string(text.substr(from, skipCharacters(text, count, from) - from));
}

std::string QMString::MidToEnd(std::string_view text, int32_t start) {
  return std::string(text.substr(skipCharacters(text, start)));
}

std::string QMString::Left(std::string_view text, int32_t count) {
  return Mid(text, 0, count);
}

std::string QMString::Right(std::string_view text, int32_t count) {
  return MidToEnd(text, GetLength(text) - std::max(count, 0));
}

std::string_view cutText(std::string_view text, size_t mostBytes) {
  return text.substr(0, characterStart(text, mostBytes));
}

char* QMStrCpyN(char* to, std::string_view text, size_t size) {
  if (!to || !size) return nullptr;
  // copy answers the number of bytes written, which is the place of the zero. One byte is held
  // back for it, so size 1 gives an empty string.
  to[cutText(text, size - 1).copy(to, size - 1)] = 0;
  return to;
}

// ---- White space and line breaks

bool QMIsWhiteSpace(char32_t c) {
  return isTextSpace(c);
}

bool QMIsAllWhiteSpace(std::string_view text) {
  return leadingSpaceBytes(text) == text.size();
}

void QMString::TrimLeftSpaces(std::string& text) {
  text.erase(0, leadingSpaceBytes(text));
}

void QMString::TrimRightSpaces(std::string& text) {
  while (!text.empty()) {
    size_t last = characterStart(text, text.size() - 1);
    if (!QMIsAllWhiteSpace(std::string_view(text).substr(last))) return;
    text.resize(last);
  }
}

void QMString::Trim(std::string& text) {
  TrimRightSpaces(text);
  TrimLeftSpaces(text);
}

bool QMIsPrintable(char32_t c) {
  return c >= ' ' && c != 0x7F;
}

bool QMIsLineBreak(std::string_view rest) {
  return QMLineBreakLength(rest) != 0;
}

size_t QMLineBreakLength(std::string_view rest) {
  return lineBreakLength(rest);
}

// ---- Searching

int32_t QMString::FindOneOf(std::string_view text, std::string_view characters) {
  int32_t position = 0;
  for (size_t at = 0; at < text.size(); ++position)
    if (FindChar(characters, nextCharacter(text, at)) != kNotFound) return position;
  return kNotFound;
}

int32_t QMString::FindChar(std::string_view text, char32_t c) {
  return Find(text, textOf(c));
}

int32_t QMString::ReverseFind(std::string_view text, char32_t c) {
  return positionOf(text, text.rfind(textOf(c)));
}

int32_t QMString::Find(std::string_view text, std::string_view sought) {
  return positionOf(text, text.find(sought));
}

int32_t QMString::FindFrom(std::string_view text, std::string_view sought, int32_t start) {
  int32_t found = positionOf(text, text.find(sought, skipCharacters(text, start)));
  return found < start ? kNotFound : found;  // an empty text is found at the end, but not behind it
}

int32_t QMString::FindNoCase(std::string_view text, std::string_view sought) {
  return positionOf(text, QMStrFindLocale(text, sought, {}));
}

int32_t QMString::Replace(std::string& text, std::string_view old, std::string_view with) {
  // An empty `old` is found everywhere without moving `from` on, so the loop would not end.
  if (old.empty()) return 0;
  std::string result;
  int32_t count = 0;
  size_t from = 0;
  // The search goes on behind the piece that was replaced, not in the inserted text: "aa" to "b"
  // turns "aaa" into "ba" and answers 1.
  for (size_t at; (at = text.find(old, from)) != npos; from = at + old.size(), ++count)
    result.append(text, from, at - from).append(with);
  if (count) text = std::move(result.append(text, from));
  return count;
}

// A window of as many characters as are sought moves over the text: the two cases of a letter may differ in
// their bytes.
size_t QMStrFindLocale(std::string_view text, std::string_view sought, TextMatch match) {
  int32_t length = QMString::GetLength(sought);
  int32_t lastStart = QMString::GetLength(text) - length;
  // [from, to) is the window and `before` the character in front of it, 0 at the beginning. "ab"
  // in "xAb" is compared with "xA", then with "Ab", and the answer is byte 1.
  size_t from = 0, to = skipCharacters(text, length);
  char32_t before = 0;
  for (int32_t start = 0; start <= lastStart; ++start) {
    bool mayMatch =
        !match.wholeWord || (!IsCharAlpha(before) && !IsCharAlpha(firstCharacter(text.substr(to))));
    if (mayMatch && equalTexts(text.substr(from, to - from), sought, match.caseSensitive)) return from;
    // With nothing sought, the last window stands at the end of the text, where no character is
    // left to read.
    if (from < text.size()) before = nextCharacter(text, from);
    to = skipCharacters(text, 1, to);
  }
  return npos;
}

bool QMMatchWildcard(std::string_view text, std::string_view pattern, bool caseSensitive) {
  return caseSensitive ? matchesWildcards(text, pattern) : matchesWildcards(toUpper(text), toUpper(pattern));
}

// ---- Letter case and order

std::string upperText(std::string_view text) {
  return toUpper(text);
}

std::string lowerText(std::string_view text) {
  return toLower(text);
}

bool equalInAnyCase(std::string_view a, std::string_view b) {
  return a == b || lowerText(a) == lowerText(b);
}

void QMString::MakeUpper(std::string& text) {
  text = toUpper(text);
}

void QMString::MakeLower(std::string& text) {
  text = toLower(text);
}

int QMStrCmp(std::string_view a, std::string_view b) {
  return CompareString(LOCALE_USER_DEFAULT, 0, a, b);
}

int QMStrCmpI(std::string_view a, std::string_view b) {
  return CompareString(LOCALE_USER_DEFAULT, NORM_IGNORECASE, a, b);
}

uint64_t QMStrSortPrefix(std::string_view text) {
  return sortKeyPrefix(LOCALE_USER_DEFAULT, text);
}

bool QMStrStartsWith(std::string_view text, std::string_view prefix, bool caseSensitive) {
  int32_t length = QMString::GetLength(prefix);
  std::string_view head = text.substr(0, skipCharacters(text, length));
  return QMString::GetLength(head) == length && equalTexts(head, prefix, caseSensitive);
}

bool QMStrEndsWith(std::string_view text, std::string_view suffix, bool caseSensitive) {
  int32_t start = QMString::GetLength(text) - QMString::GetLength(suffix);
  return start >= 0 && equalTexts(text.substr(skipCharacters(text, start)), suffix, caseSensitive);
}

// What stands behind the first "<" decides. "<ann@example.org>" and "a < b > c" are no HTML, whose reader
// would drop them.
TextFormat QMDetectTextFormat(std::string_view text) {
  // A text that opens with a brace is RTF or plain, not HTML, whatever tags follow.
  if (text.starts_with('{')) return text.starts_with("{\\rtf") ? TextFormat::RichText : TextFormat::Plain;
  // Without a "<" the offset is limited to the size, as substr throws beyond it; `tag` is then
  // empty and the answer is Plain.
  std::string_view tag = text.substr(std::min(text.find('<'), text.size()));
  if (tag.starts_with("<!--")) return TextFormat::Html;
  if (tag.find('>') == npos) return TextFormat::Plain;
  tag.remove_prefix(1);
  if (tag[0] == '/' || tag[0] == '!' || tag[0] == '?') tag.remove_prefix(1);
  // "</p>" gives "p" and "<br/>" gives "br". An address fails at its "@", and in "a < b > c" the
  // blank comes first, so the name is empty.
  const std::string_view name = tag.substr(0, tag.find_first_of(" \t\r\n/>"));
  const bool isElement = !name.empty() && isAsciiLetter(name[0]) && std::ranges::all_of(name, [](char c) {
    return isAsciiLetter(c) || isAsciiDigit(c) || c == ':' || c == '-';
  });
  return isElement ? TextFormat::Html : TextFormat::Plain;
}

}  // namespace vr
