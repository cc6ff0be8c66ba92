// A text as a plain list of letters, with which tests compare an editor. The caret stands between two of
// them.
#pragma once
#include <algorithm>
#include <string>
#include <vector>

#include "platform/base/text.h"
#include "report/text/editor/engine_api.h"

namespace vr {

struct PlainText {
  static constexpr std::string_view kField = "[";  // the letter that stands for a field

  std::vector<std::string> letters;
  size_t anchor = 0, caret = 0;
  bool operator==(const PlainText&) const = default;

  size_t first() const { return std::min(anchor, caret); }
  size_t last() const { return std::max(anchor, caret); }
  void erase(size_t from, size_t to) {
    letters.erase(letters.begin() + std::ptrdiff_t(from), letters.begin() + std::ptrdiff_t(to));
    anchor = caret = from;
  }
  void type(const std::string& letter) {
    erase(first(), last());
    letters.insert(letters.begin() + std::ptrdiff_t(caret), letter);
    anchor = ++caret;
  }
  void moveTo(size_t place, bool extend) {
    caret = place;
    if (!extend) anchor = place;
  }
  void press(char32_t key, bool shift) {
    const bool selected = anchor != caret;
    const size_t before = caret ? caret - 1 : 0, behind = std::min(caret + 1, letters.size());
    if (key == kEngineKeys.backspace) return selected ? erase(first(), last()) : erase(before, caret);
    if (key == kEngineKeys.forwardDelete) return selected ? erase(first(), last()) : erase(caret, behind);
    if (key == kEngineKeys.left) moveTo(shift || !selected ? before : first(), shift);
    if (key == kEngineKeys.right) moveTo(shift || !selected ? behind : last(), shift);
  }

  // Of the paragraph in which the place lies.
  size_t paragraphBegin(size_t place) const {
    while (place > 0 && letters[place - 1] != "\r") --place;
    return place;
  }
  size_t paragraphEnd(size_t place) const {
    while (place < letters.size() && letters[place] != "\r") ++place;
    return place;
  }

  std::string text() const {  // Fields leave nothing.
    std::string all;
    for (const std::string& letter : letters) all += letter == kField ? "" : letter;
    return all;
  }
  // In the editor's text, where a field takes two characters.
  int32_t offsetOf(size_t place) const {
    int32_t offset = 0;
    for (size_t i = 0; i < place; ++i)
      offset += letters[i] == kField ? 2 : int32_t(characterCount(letters[i]));
    return offset;
  }
};

}  // namespace vr
