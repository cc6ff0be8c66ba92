/*
 * Parses an edit mask into positions, each either a literal or an input with a rule and a letter
 * case, and then checks caret places, typed characters and whole texts against them. A text has
 * two forms: raw, with the input characters alone, and shown, with the literals too. FormatText
 * goes from raw to shown and StripLiterals back. Positions count characters, while the offsets
 * into a text are moved on by nextCharacter.
 */
#include "designer/parameters/values/edit_mask.h"

#include <algorithm>

#include "designer/parameters/values/value_text.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "platform/base/text.h"
#include "platform/system/locale.h"
#include "text_ids.h"

namespace vr {

struct MaskInput {
  char32_t symbol;
  bool (*accepts)(char32_t);
  bool required;
  uint32_t refusal;  // the message when another character is typed
};

namespace {

bool isDigit(char32_t c) {
  return IsCharAlphaNumeric(c) && !IsCharAlpha(c);
}
bool isDigitOrBlank(char32_t c) {
  return isDigit(c) || c == ' ';
}
bool isDigitBlankOrSign(char32_t c) {
  return isDigitOrBlank(c) || c == '+' || c == '-';
}

constexpr MaskInput kMaskInputs[] = {
    {'0', isDigit, true, textId::digitExpected},
    {'9', isDigitOrBlank, false, textId::digitOrSpaceExpected},
    {'#', isDigitBlankOrSign, false, textId::digitSpaceOrSignExpected},
    {'L', IsCharAlpha, true, textId::letterExpected},
    {'?', IsCharAlpha, false, textId::letterExpected},
    {'A', IsCharAlphaNumeric, true, textId::letterOrDigitExpected},
    {'a', IsCharAlphaNumeric, false, textId::letterOrDigitExpected},
    {'&', QMIsPrintable, true, textId::valueMissing},
    {'C', QMIsPrintable, false, textId::valueMissing},
};

std::string oneCharacter(char32_t c) {
  std::string text;
  appendCharacter(text, c);
  return text;
}

}  // namespace

EditMask::EditMask(std::string_view mask) : text_(mask) {
  LetterCase letterCase = LetterCase::Any;
  for (size_t next = 0; next < mask.size();) {
    char32_t c = nextCharacter(mask, next);
    if (c == '>' || c == '<') {
      // A case mark takes no position of its own and holds until the next one: >LL-00 gives five
      // positions, two capitals, a literal hyphen and two digits.
      letterCase = c == '>' ? LetterCase::Upper : LetterCase::Lower;
      continue;
    }
    const bool isEscaped = c == '\\';
    // A backslash at the very end has nothing to escape and is dropped. Before a symbol it makes a
    // literal, so \0 stands for the character 0 itself.
    if (isEscaped && next == mask.size()) break;
    if (isEscaped) c = nextCharacter(mask, next);
    const auto input = std::ranges::find(kMaskInputs, c, &MaskInput::symbol);
    const bool isLiteral = isEscaped || input == std::end(kMaskInputs);
    positions_.push_back({isLiteral ? nullptr : input, c, letterCase});
  }
}

// ---- Places

bool EditMask::IsLiteral(int32_t position) const {
  return position >= 0 && position < GetPositionCount() && !positions_[size_t(position)].input;
}

int32_t EditMask::NextInput(int32_t position) const {
  position = std::clamp(position, 0, GetPositionCount());
  while (IsLiteral(position)) ++position;
  return position;
}

int32_t EditMask::PreviousInput(int32_t position) const {
  int32_t found = std::min(position, GetPositionCount() - 1);
  while (IsLiteral(found)) --found;
  // With nothing but literals up to the position, the first input behind them is taken. If the
  // mask has no input at all, the result is the number of positions.
  return found < 0 ? NextInput(position) : found;
}

int32_t EditMask::FindLiteral(int32_t from, char32_t sought) const {
  while (from < GetPositionCount() && !IsLiteral(from)) ++from;
  // Only the next literal is looked at: in 00/00-00, from 0, a slash gives 2 but a hyphen gives
  // kNotFound.
  return IsLiteral(from) && positions_[size_t(from)].literal == sought ? from : kNotFound;
}

// ---- Texts

std::optional<char32_t> EditMask::Typed(int32_t position, char32_t c) const {
  if (position < 0 || position >= GetPositionCount() || IsLiteral(position)) return {};
  const Position& place = positions_[size_t(position)];
  if (!place.input->accepts(c)) return {};
  if (place.letterCase == LetterCase::Any) return c;
  const std::string typed = oneCharacter(c);
  return QMString::CharAt(place.letterCase == LetterCase::Upper ? upperText(typed) : lowerText(typed), 0);
}

std::string EditMask::FormatText(std::string_view raw, char32_t fill) const {
  std::string shown;
  // Literals take nothing from raw: AB12 in the mask LL-00 becomes AB-12, and AB becomes AB- with
  // two fill characters behind it.
  size_t next = 0;
  for (const Position& place : positions_)
    appendCharacter(shown, !place.input        ? place.literal
                           : next < raw.size() ? nextCharacter(raw, next)
                                               : fill);
  return shown;
}

std::string EditMask::StripLiterals(std::string_view shown) const {
  std::string raw;
  int32_t position = 0;
  for (size_t next = 0; next < shown.size(); ++position) {
    const char32_t c = nextCharacter(shown, next);
    // Placeholders become blanks so that the characters after them keep their places; only blanks
    // at the end are trimmed.
    if (!IsLiteral(position)) appendCharacter(raw, c == kMaskPlaceholder ? U' ' : c);
  }
  QMString::TrimRightSpaces(raw);
  return raw;
}

std::string EditMask::AlignToMask(std::string_view text, char32_t fill) const {
  std::string shown;
  size_t next = 0;
  for (const Position& place : positions_) {
    // Unlike in FormatText, a literal uses up a character of the text too, whatever it is. AB 1 in
    // the mask LL-00 becomes AB-1 and one fill character.
    const char32_t c = next < text.size() ? nextCharacter(text, next) : U' ';
    appendCharacter(shown, !place.input ? place.literal : c == ' ' ? fill : c);
  }
  return shown;
}

std::string EditMask::ClearPositions(std::string_view shown, int32_t start, int32_t count) const {
  const std::string empty = FormatText({}, kMaskPlaceholder);
  return QMString::Left(shown, start) + QMString::Mid(empty, start, count) +
         QMString::MidToEnd(shown, start + count);
}

std::string EditMask::InsertText(std::string_view shown, std::string_view pasted, int32_t& position) const {
  std::string result = QMString::Left(shown, position);
  for (size_t next = 0; next < pasted.size() && position < GetPositionCount(); ++position) {
    const Position& place = positions_[size_t(position)];
    size_t behind = next;
    const char32_t c = nextCharacter(pasted, behind);
    // A pasted character is skipped at a literal only if it is the same one, so both AB12 and
    // AB-12 give AB-12 in the mask LL-00. A character that an input refuses leaves a placeholder.
    // position ends behind the last place written.
    if (place.input || c == place.literal) next = behind;
    appendCharacter(result, place.input ? Typed(position, c).value_or(kMaskPlaceholder) : place.literal);
  }
  return result + QMString::MidToEnd(shown, position);
}

// ---- Checking

std::optional<ValueFault> EditMask::Check(std::string_view text, bool required) const {
  size_t next = 0;
  for (int32_t position = 0; position < GetPositionCount(); ++position) {
    const Position& place = positions_[size_t(position)];
    // A text that is too short is checked as if blanks followed.
    const char32_t c = next < text.size() ? nextCharacter(text, next) : U' ';
    if (!place.input) {
      if (c != place.literal) return ValueFault{position, resourceText(textId::maskedCharacterExpected)};
      continue;
    }
    const bool mayBeEmpty = !required || !place.input->required;
    if (mayBeEmpty && (c == ' ' || c == kMaskPlaceholder)) continue;
    // Where any character may stand, the case only changes what is typed.
    const bool isInCase = place.input->accepts == QMIsPrintable || Typed(position, c) == c;
    // In the mask >L an a is refused, because Typed would have made it A.
    if (c == kMaskPlaceholder || !place.input->accepts(c) || !isInCase)
      return ValueFault{position, resourceText(place.input->refusal)};
  }
  return {};
}

}  // namespace vr
