// Texts are std::string; what the system calls QMString stands here as functions over them. Positions and
// counts are characters, not bytes, and texts are cut only between characters.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "framework/base/array.h"

namespace vr {

namespace QMString {  // all searches answer kNotFound when there is nothing
int32_t GetLength(std::string_view);
char32_t CharAt(std::string_view, int32_t position);       // 0 past the end
void SetCharAt(std::string&, int32_t position, char32_t);  // right behind the end it appends
void DeleteCharAt(std::string&, int32_t position);
void DeleteChars(std::string&, size_t byteOffset, size_t byteCount);  // both ends move back to a character
std::string Mid(std::string_view, int32_t start, int32_t count);
std::string MidToEnd(std::string_view, int32_t start);
std::string Left(std::string_view, int32_t count);
std::string Right(std::string_view, int32_t count);
void TrimLeftSpaces(std::string&);
void TrimRightSpaces(std::string&);
void Trim(std::string&);
int32_t FindOneOf(std::string_view, std::string_view characters);
int32_t FindChar(std::string_view, char32_t);
int32_t ReverseFind(std::string_view, char32_t);
int32_t Find(std::string_view, std::string_view sought);
int32_t FindFrom(std::string_view, std::string_view sought, int32_t start);
int32_t FindNoCase(std::string_view, std::string_view sought);
void MakeUpper(std::string&);
void MakeLower(std::string&);
int32_t Replace(std::string&, std::string_view old, std::string_view with);  // answers how often
}  // namespace QMString

// The beginning of the text, as far as whole characters fit.
std::string_view cutText(std::string_view, size_t mostBytes);
// Fills a buffer of an outside library with what fits whole, and a zero. Null without a buffer or a size.
char* QMStrCpyN(char* to, std::string_view, size_t size);
std::string upperText(std::string_view);
std::string lowerText(std::string_view);
bool equalInAnyCase(std::string_view a, std::string_view b);

struct TextMatch {
  bool caseSensitive = false;
  bool wholeWord = false;
};

// Compares texts as the user's region sorts them: below 0, 0 or above 0.
int QMStrCmp(std::string_view a, std::string_view b);
int QMStrCmpI(std::string_view a, std::string_view b);  // whatever the letter case
// The first letters as a number, for sorting. A text with a lower number comes first by QMStrCmp and by
// QMStrCmpI; equal numbers say nothing. The numbers follow the region: they are never stored.
uint64_t QMStrSortPrefix(std::string_view);
bool QMStrStartsWith(std::string_view, std::string_view prefix, bool caseSensitive);
bool QMStrEndsWith(std::string_view, std::string_view suffix, bool caseSensitive);
// The byte at which the first match begins, or npos. A whole word has no letter right before or after it.
size_t QMStrFindLocale(std::string_view, std::string_view sought, TextMatch);
// "*" stands for any text, "?" for one character, "\" takes the next one as it is. The whole text must match.
bool QMMatchWildcard(std::string_view, std::string_view pattern, bool caseSensitive);

bool QMIsWhiteSpace(char32_t);  // blank, tab, no-break space, ideographic space
bool QMIsAllWhiteSpace(std::string_view);
constexpr bool QMIsTab(char32_t c) {
  return c == '\t';
}
bool QMIsPrintable(char32_t);
bool QMIsLineBreak(std::string_view rest);        // whether one begins here
size_t QMLineBreakLength(std::string_view rest);  // in bytes; 0: none begins here

enum class TextFormat { RichText, Html, Plain };
TextFormat QMDetectTextFormat(std::string_view);

}  // namespace vr
