// The texts of the utility library: SString in UTF-8 and SWideString in UTF-16. Indexes and counts are in
// characters, and a character is a code point. What lies past the end is cut to the end; a count below 1
// selects nothing. No operation fails: misuse is logged as an assertion.
#pragma once
#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>

#include "mxlib/text/character.h"

namespace vr {

// The code page of narrow texts, which is UTF-8. Other values are those of platform/base/text.h.
inline constexpr int32_t userDefaultCodePage = -1;

template <class Unit>
class SBasicString;

// A position in a string, which must outlive it. After a change it is valid only if the change went through
// it.
template <class Unit>
class SBasicIterator {
 public:
  explicit SBasicIterator(const SBasicString<Unit>& string) : string_(&string) {}  // at the start
  bool operator==(const SBasicIterator&) const = default;

  SBasicChar<Unit> operator*() const;  // 0 at the end
  bool isAtEnd() const;
  SBasicIterator& operator++();        // At the end it stays, and logs an assertion.
  SBasicIterator& advance(int count);  // The iterator stops at the end.
  // Finding moves to the next occurrence at or after this position, or else to the end.
  SBasicIterator& find(SBasicChar<Unit>);
  SBasicIterator& find(const SBasicString<Unit>&);

 private:
  friend class SBasicString<Unit>;
  const SBasicString<Unit>* string_;
  size_t offset_ = 0;  // native characters
};

template <class Unit>
class SBasicString {
 public:
  using Char = SBasicChar<Unit>;
  using Iterator = SBasicIterator<Unit>;
  using Native = std::basic_string<Unit>;

  SBasicString() = default;
  SBasicString(const Unit* text) : text_(text ? Native(text) : Native()) {}  // Null is the empty text.
  SBasicString(Native text) : text_(std::move(text)) {}
  explicit SBasicString(Char c) : text_(c.nativeChars()) {}
  SBasicString(const Unit* text, int nativeChars);  // A shorter text is filled up with zeros.

  SBasicString& operator=(Char c) { return *this = SBasicString(c); }
  SBasicString& operator+=(Char c) { return *this += SBasicString(c); }
  SBasicString& operator+=(const SBasicString&);
  SBasicString operator+(const SBasicString& other) const { return text_ + other.text_; }
  bool operator==(const SBasicString&) const = default;

  const Unit* c_str() const { return text_.c_str(); }
  const Native& native() const { return text_; }
  int nativeCharsUsed() const { return int(text_.size()); }
  bool isEmpty() const { return text_.empty(); }
  int getNChars() const;

  // ---- characters

  Char getAt(int index) const { return *at(index); }
  // For a position that is not one of this string it logs an assertion and answers the number of characters.
  int getIndex(const Iterator&) const;
  // Sets a character; at the end it is appended. The character 0 removes the one that stood there.
  void setAt(int index, Char);
  void setAt(Iterator&, Char);

  // ---- searching: the position, or the end

  Iterator find(Char c) const { return Iterator(*this).find(c); }
  Iterator find(const SBasicString& text) const { return Iterator(*this).find(text); }
  Iterator findLast(Char) const;

  // ---- parts

  SBasicString getLeft(int count) const { return getLeft(at(count)); }
  SBasicString getLeft(const Iterator& end) const { return getSubString(Iterator(*this), end); }
  SBasicString getRight(int count) const;
  SBasicString getRight(const Iterator& from) const { return text_.substr(offsetOf(from)); }
  SBasicString getMid(int start) const { return getRight(at(start)); }
  SBasicString getMid(int start, int count) const { return getSubString(at(start), count); }
  SBasicString getSubString(const Iterator& from, const Iterator& to) const;  // empty if `to` lies before
  SBasicString getSubString(const Iterator& from, int count) const;

  // ---- changes. An iterator stays where it is: on what was inserted, or on what followed the removed.

  void insert(int index, Char c) { insert(index, SBasicString(c)); }
  void insert(Iterator& position, Char c) { insert(position, SBasicString(c)); }
  void insert(int index, const SBasicString&);
  void insert(Iterator&, const SBasicString&);
  void remove(int index, int count = 1);
  void remove(Iterator&, int count = 1);
  void trimLeft();
  void trimRight();
  void trim();
  void makeUpper();
  void makeLower();

  // ---- the two forms. Sizes count the terminator. They are bytes, but units for a wide string's own form.
  //
  // A string's own form takes only userDefaultCodePage, and is not copied into a buffer that is too small:
  // the answer is -1. The other form is cut to the buffer, with an assertion. Otherwise the answer is the
  // size.

  int getMultiByteSize(int32_t codePage) const;
  int getMultiByte(int32_t codePage, char* buffer, int bufferSize) const;
  int getWideSize() const;
  int getWide(int32_t codePage, char16_t* buffer, int bufferSize) const;
  // Characters that the code page lacks become "?", so these answer true. A null text of the string's own
  // form empties it, with an assertion; one of the other form changes nothing.
  bool setMultiByte(int32_t codePage, const char* text);
  bool setWide(int32_t codePage, const char16_t* text);
  // A null text changes nothing.
  bool set(const char* text) { return !text || setMultiByte(userDefaultCodePage, text); }
  bool set(const char16_t* text) { return !text || setWide(userDefaultCodePage, text); }

 private:
  Iterator at(int index) const { return Iterator(*this).advance(index); }
  size_t offsetOf(const Iterator& position) const { return std::min(position.offset_, text_.size()); }
  void replace(Iterator&, int count, const Native& replacement);

  Native text_;
};

using SString = SBasicString<char>;
using SStringIterator = SBasicIterator<char>;
using SWideString = SBasicString<char16_t>;
using SWideStringIterator = SBasicIterator<char16_t>;

}  // namespace vr
