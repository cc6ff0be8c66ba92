// The edit mask of a string parameter, which says what stands at each position of its text.
//
//   0   a digit                      L   a letter               &   any character
//   9   a digit or a blank           ?   a letter, or nothing   C   any character, or nothing
//   #   a digit, a blank, "+", "-"   A   a letter or a digit    a   a letter, a digit, or nothing
//   >   upper case from here         <   lower case from here   \   the next character is a literal
//
// Any other character is a literal, which is shown and never typed over. Positions count characters, without
// ">", "<" and "\". A field shows kMaskPlaceholder where nothing was typed yet.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vr {

struct MaskInput;  // what can be typed at a position

struct ValueFault {
  int32_t position = 0;  // the character at which the text is wrong
  std::string message;
};

class EditMask {
 public:
  EditMask() = default;
  explicit EditMask(std::string_view mask);
  const std::string& text() const { return text_; }
  explicit operator bool() const { return !positions_.empty(); }
  int32_t GetPositionCount() const { return int32_t(positions_.size()); }

  bool IsLiteral(int32_t position) const;         // false outside the mask
  int32_t NextInput(int32_t position) const;      // at or after it; the count of positions if there is none
  int32_t PreviousInput(int32_t position) const;  // at or before it, or else the next one
  int32_t FindLiteral(int32_t from, char32_t) const;  // the next literal, if it is this one; or kNotFound

  // The character as it appears when it is typed at a position; nothing where it is refused.
  std::optional<char32_t> Typed(int32_t position, char32_t) const;

  // Converts what was typed alone to the text with literals, and back. Here and in AlignToMask `fill` stands
  // where nothing was typed: kMaskPlaceholder in a field, a blank in a value.
  std::string FormatText(std::string_view raw, char32_t fill) const;
  std::string StripLiterals(std::string_view shown) const;
  // Makes a text that has its literals, or blanks in their place, as long as the mask.
  std::string AlignToMask(std::string_view, char32_t fill) const;

  std::string ClearPositions(std::string_view shown, int32_t start, int32_t count) const;
  // Puts a text over what is shown from a position on, also one without the literals. The position moves
  // behind it.
  std::string InsertText(std::string_view shown, std::string_view pasted, int32_t& position) const;

  // Required: positions that may not be left out are filled.
  std::optional<ValueFault> Check(std::string_view, bool required) const;

 private:
  enum class LetterCase : uint8_t { Any, Upper, Lower };
  struct Position {
    const MaskInput* input;  // null: a literal
    char32_t literal;
    LetterCase letterCase;
  };

  std::string text_;
  std::vector<Position> positions_;
};

}  // namespace vr
