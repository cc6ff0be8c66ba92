#include "mxlib/text/string.h"

#include <algorithm>

#include "mxlib/log/assertion.h"
#include "platform/system/locale.h"

namespace vr {
namespace {

// Reads the character at the position, which lies within the text, and moves past it.
char32_t takeCharacter(std::string_view text, size_t& position) {
  return nextCharacter(text, position);
}
char32_t takeCharacter(std::u16string_view text, size_t& position) {
  constexpr char32_t kHighHalf = 0xD800, kLowHalf = 0xDC00, kValueBits = 0x3FF;
  char32_t first = text[position++];
  char32_t second = position < text.size() ? text[position] : 0;
  if ((first & ~kValueBits) != kHighHalf || (second & ~kValueBits) != kLowHalf) return first;
  ++position;
  return 0x10000 + ((first & kValueBits) << 10) + (second & kValueBits);
}

using CaseChange = std::string(std::string_view);
std::string inCase(const std::string& text, CaseChange change) {
  return change(text);
}
std::u16string inCase(const std::u16string& text, CaseChange change) {
  return toUtf16(change(fromUtf16(text)));
}

uint32_t platformCodePage(int32_t codePage) {
  constexpr uint32_t kSystemDefault = 0, kUtf8 = 65001;
  return codePage == userDefaultCodePage || codePage == kSystemDefault ? kUtf8 : uint32_t(codePage);
}
std::string otherForm(std::u16string_view text, int32_t codePage) {
  return toCodePage(fromUtf16(text), platformCodePage(codePage));
}
std::u16string otherForm(std::string_view text, int32_t codePage) {
  return toUtf16(fromCodePage(text, platformCodePage(codePage)));
}

template <class Unit>
int bytesWithTerminator(const std::basic_string<Unit>& text) {
  return int((text.size() + 1) * sizeof(Unit));
}

void expectDefault(int32_t codePage) {
  SAssert(codePage == userDefaultCodePage, "codePage == userDefaultCodePage");
}

// Copies a text into a buffer of its own form, whose size is in native characters, or of the other form,
// whose size is in bytes.
template <class Unit, class Wanted>
int copyOut(const std::basic_string<Unit>& text, int32_t codePage, Wanted* buffer, int bufferSize) {
  if (!SAssert(buffer != nullptr, "outBuffer != 0")) return -1;
  if constexpr (std::is_same_v<Unit, Wanted>) {
    expectDefault(codePage);
    int size = int(text.size()) + 1;
    if (bufferSize < size) return -1;
    std::copy_n(text.c_str(), size, buffer);
    return size;
  } else {
    std::basic_string<Wanted> converted = otherForm(text, codePage);
    int bytes = bytesWithTerminator(converted);
    if (!SAssert(bufferSize >= bytes, "nBytesInBuffer >= nBytesUsed")) bytes = std::max(bufferSize, 0);
    std::copy_n(converted.c_str(), bytes / sizeof(Wanted), buffer);
    return bytes;
  }
}

template <class Unit, class Given>
void copyIn(std::basic_string<Unit>& text, int32_t codePage, const Given* input) {
  if constexpr (std::is_same_v<Unit, Given>) {
    expectDefault(codePage);
    if (SAssert(input != nullptr, "inBuffer != 0"))
      text = input;
    else
      text.clear();
  } else if (input) {
    text = otherForm(input, codePage);
  }
}

}  // namespace

// ---- positions

template <class Unit>
bool SBasicIterator<Unit>::isAtEnd() const {
  return offset_ >= string_->native().size() || !string_->native()[offset_];
}

template <class Unit>
SBasicChar<Unit> SBasicIterator<Unit>::operator*() const {
  size_t position = offset_;
  return isAtEnd() ? 0 : takeCharacter(string_->native(), position);
}

template <class Unit>
SBasicIterator<Unit>& SBasicIterator<Unit>::operator++() {
  SAssert(!isAtEnd(), "!isAtEnd ()");
  return advance(1);
}

template <class Unit>
SBasicIterator<Unit>& SBasicIterator<Unit>::advance(int count) {
  for (; count > 0 && !isAtEnd(); --count) takeCharacter(string_->native(), offset_);
  return *this;
}

template <class Unit>
SBasicIterator<Unit>& SBasicIterator<Unit>::find(SBasicChar<Unit> c) {
  while (!isAtEnd() && **this != c) advance(1);
  return *this;
}

template <class Unit>
SBasicIterator<Unit>& SBasicIterator<Unit>::find(const SBasicString<Unit>& sought) {
  std::basic_string_view<Unit> text = string_->c_str();
  offset_ = std::min(text.find(sought.c_str(), offset_), text.size());
  return *this;
}

// ---- strings

template <class Unit>
SBasicString<Unit>::SBasicString(const Unit* text, int nativeChars)
    : text_(std::max(nativeChars, 0), Unit()) {
  if (!SAssert(text || !nativeChars, "r!=0 || nNativeChars==0")) return;
  for (size_t i = 0; i < text_.size() && text[i]; ++i) text_[i] = text[i];
}

template <class Unit>
SBasicString<Unit>& SBasicString<Unit>::operator+=(const SBasicString& other) {
  text_ += other.text_;
  return *this;
}

template <class Unit>
int SBasicString<Unit>::getNChars() const {
  int count = 0;
  for (Iterator i(*this); !i.isAtEnd(); ++i) ++count;
  return count;
}

template <class Unit>
int SBasicString<Unit>::getIndex(const Iterator& position) const {
  int index = 0;
  Iterator walk(*this);
  for (; walk != position && !walk.isAtEnd(); ++walk) ++index;
  SAssert(walk == position, "iter2 == iter");
  return index;
}

template <class Unit>
SBasicIterator<Unit> SBasicString<Unit>::findLast(Char c) const {
  Iterator last = find(c);
  for (Iterator i = last; !i.isAtEnd(); i.advance(1).find(c)) last = i;
  return last;
}

template <class Unit>
SBasicString<Unit> SBasicString<Unit>::getRight(int count) const {
  return count < 1 ? SBasicString() : getMid(getNChars() - count);
}

template <class Unit>
SBasicString<Unit> SBasicString<Unit>::getSubString(const Iterator& from, const Iterator& to) const {
  size_t start = offsetOf(from);
  return text_.substr(start, std::max(offsetOf(to), start) - start);
}

template <class Unit>
SBasicString<Unit> SBasicString<Unit>::getSubString(const Iterator& from, int count) const {
  return getSubString(from, Iterator(from).advance(count));
}

template <class Unit>
void SBasicString<Unit>::replace(Iterator& position, int count, const Native& replacement) {
  position.string_ = this;  // It may have come from a copy of this string.
  size_t start = offsetOf(position);
  text_.replace(start, offsetOf(Iterator(position).advance(count)) - start, replacement);
}

template <class Unit>
void SBasicString<Unit>::setAt(Iterator& position, Char c) {
  position.string_ = this;
  if (*position != c) replace(position, 1, c.nativeChars());  // What is damaged stays as it is.
}

template <class Unit>
void SBasicString<Unit>::setAt(int index, Char c) {
  Iterator position = at(index);
  setAt(position, c);
}

template <class Unit>
void SBasicString<Unit>::insert(Iterator& position, const SBasicString& text) {
  replace(position, 0, text.text_);
}

template <class Unit>
void SBasicString<Unit>::insert(int index, const SBasicString& text) {
  Iterator position = at(index);
  insert(position, text);
}

template <class Unit>
void SBasicString<Unit>::remove(Iterator& position, int count) {
  replace(position, count, {});
}

template <class Unit>
void SBasicString<Unit>::remove(int index, int count) {
  Iterator position = at(index);
  remove(position, count);
}

template <class Unit>
void SBasicString<Unit>::trimLeft() {
  Iterator first(*this);
  while ((*first).isSpace()) ++first;
  text_.erase(0, first.offset_);
}

template <class Unit>
void SBasicString<Unit>::trimRight() {
  // All white space takes one native character, and no part of a longer character looks like it.
  while (!text_.empty() && Char(std::make_unsigned_t<Unit>(text_.back())).isSpace()) text_.pop_back();
}

template <class Unit>
void SBasicString<Unit>::trim() {
  trimLeft();
  trimRight();
}

template <class Unit>
void SBasicString<Unit>::makeUpper() {
  text_ = inCase(text_, toUpper);
}

template <class Unit>
void SBasicString<Unit>::makeLower() {
  text_ = inCase(text_, toLower);
}

// ---- the two forms

template <class Unit>
int SBasicString<Unit>::getMultiByteSize(int32_t codePage) const {
  if constexpr (Char::kIsWide) return bytesWithTerminator(otherForm(text_, codePage));
  expectDefault(codePage);
  return nativeCharsUsed() + 1;
}

template <class Unit>
int SBasicString<Unit>::getWideSize() const {
  return Char::kIsWide ? nativeCharsUsed() + 1 : bytesWithTerminator(otherForm(text_, userDefaultCodePage));
}

template <class Unit>
int SBasicString<Unit>::getMultiByte(int32_t codePage, char* buffer, int bufferSize) const {
  return copyOut(text_, codePage, buffer, bufferSize);
}

template <class Unit>
int SBasicString<Unit>::getWide(int32_t codePage, char16_t* buffer, int bufferSize) const {
  return copyOut(text_, codePage, buffer, bufferSize);
}

template <class Unit>
bool SBasicString<Unit>::setMultiByte(int32_t codePage, const char* text) {
  copyIn(text_, codePage, text);
  return true;
}

template <class Unit>
bool SBasicString<Unit>::setWide(int32_t codePage, const char16_t* text) {
  copyIn(text_, codePage, text);
  return true;
}

template class SBasicIterator<char>;
template class SBasicIterator<char16_t>;
template class SBasicString<char>;
template class SBasicString<char16_t>;

}  // namespace vr
