/*
 * Checks how masks judge and format texts, and how a field with a mask reacts to keys, typing and
 * pasting. EditMask is tested alone first, then through MaskedField, which holds a text and a
 * selection. The field tests write both as one string with brackets around the selection:
 * fieldFrom reads such a string, the test acts on the field, and shownField writes it back for
 * comparison. An underscore is a position not yet filled.
 */
#include "designer/parameters/values/edit_mask.h"

#include "designer/parameters/values/masked_field.h"
#include "framework/base/text.h"
#include "platform/base/text.h"
#include "platform/window/message.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("A mask checks texts position by position") {
  enum { Optional, Required };
  const struct {
    const char *mask, *text;
    // Tells whether blank positions count as faults where the mask demands a character. The text
    // 1_/34 passes 00/00 when Optional, and fails at position 1 when Required.
    int required;
    // Counted from zero in the text, not in the mask. The last mask below has five characters but
    // three positions: a literal 0, a literal backslash and a digit. A text that is too short
    // fails at its first missing position, as 1 does at position 1 of the mask 00.
    int fault;  // its position; -1: none
    const char* message;
  } cases[] = {
      {"00/00", "12/34", Required, -1, ""},
      {"00/00", "1_/34", Optional, -1, ""},
      {"00/00", "1_/34", Required, 1, "This character should be a digit."},
      {"00/00", "12-34", Optional, 2, "This character should match the mask."},
      {"00", "1", Required, 1, "This character should be a digit."},
      {"99", "x", Optional, 0, "This character should be a digit or space."},
      {"##", "+x", Optional, 1, "This character should be a digit, space, or plus/minus sign."},
      {">LL", "AB", Required, -1, ""},
      {">LL", "ab", Required, 0, "This character should be a letter."},
      {">L<??", "Abc", Required, -1, ""},
      {">L<??", "Ab", Required, -1, ""},
      {">LL", "漢Ж", Required, -1, ""},  // letters of any script
      {">A&", "1b", Required, -1, ""},
      {"A", "-", Required, 0, "This character should be a letter or digit."},
      {"&", "_", Required, 0, "You must enter a value for this field."},
      {"C", "_", Required, -1, ""},
      {"\\0\\\\0", "0\\7", Required, -1, ""},
  };
  for (auto& c : cases) {
    CAPTURE(c.mask);
    CAPTURE(c.text);
    // Check does not change case, so small letters pass where the mask would make capitals of them
    // while typing.
    const auto fault = EditMask(c.mask).Check(c.text, c.required == Required);
    CHECK((fault ? fault->position : -1) == c.fault);
    CHECK((fault ? fault->message : "") == c.message);
  }
}

TEST_CASE("Texts get the literals of their mask, and lose them") {
  const struct {
    const char *mask, *raw, *shown;
  } cases[] = {
      {"00/00", "123", "12/3_"},
      {"00/00", "", "__/__"},
      {"(000) >LL", "555éa", "(555) éa"},
      {"\\0", "", "0"},
  };
  // Each pair must work in both directions. Stripping removes the fill characters too, so 12/3_
  // gives 123, and a literal digit from the mask must not come back as part of the raw text.
  for (auto& c : cases) {
    const EditMask mask(c.mask);
    CHECK(mask.FormatText(c.raw, '_') == c.shown);
    CHECK(mask.StripLiterals(c.shown) == c.raw);
  }
  // Characters beyond the end of the mask are dropped.
  CHECK(EditMask("00/00").FormatText("12345", '_') == "12/34");
  // Aligning goes by position, unlike formatting: the dot stands where the slash belongs and is
  // replaced by it. Below, the space in a digit position becomes a blank, and the missing last
  // digit is filled in.
  CHECK(EditMask("00/00").AlignToMask("12.45", '_') == "12/45");
  CHECK(EditMask("00/00").AlignToMask("1 /4", '_') == "1_/4_");
}

namespace {

// "12[/3]4": the selection stands in brackets.
std::string shownField(const MaskedField& field) {
  return QMString::Left(field.text, field.start) + "[" +
         QMString::Mid(field.text, field.start, field.end - field.start) + "]" +
         QMString::MidToEnd(field.text, field.end);
}

MaskedField fieldFrom(const EditMask& mask, std::string shown) {
  // The closing bracket comes after the opening one, which is erased later, hence the 1 taken off.
  // For 12[/3]4 the brackets are at 2 and 5, giving start 2 and end 4 in 12/34. Both must be found
  // before the erasing.
  const int32_t start = QMString::FindChar(shown, '['), end = QMString::FindChar(shown, ']') - 1;
  std::erase_if(shown, [](char c) { return c == '[' || c == ']'; });
  // The last value is the fixed end from which Shift extends the selection.
  return {mask, shown, start, end, start};
}

}  // namespace

TEST_CASE("Keys move through a mask and change it") {
  constexpr KeyModifiers kPlain, kShift{.shift = true};
  struct Key {
    uint16_t code;
    KeyModifiers held = {};
  };
  // Plain arrows skip literals, but with Shift the selection takes them in one by one. It turns
  // around the character it started from, which stays selected: from the 3 in 12/34, Shift+Home
  // selects 12/3 and Shift+End then selects 34. Deleting blanks the positions and leaves literals
  // in place, so 2/3 becomes _/_.
  const struct {
    const char *mask, *before;
    std::vector<Key> keys;
    const char* after;
  } cases[] = {
      {"00/00", "1[2]/34", {{VK_RIGHT}}, "12/[3]4"},
      {"00/00", "12/[3]4", {{VK_LEFT}}, "1[2]/34"},
      {"00/00", "[1]2/34", {{VK_LEFT}}, "[1]2/34"},
      {"00/00", "12/3[4]", {{VK_RIGHT}}, "12/34[]"},
      {"00/00", "12/[3]4", {{VK_BACK}}, "1[_]/34"},
      {"00/00", "[1]2/34", {{VK_BACK}}, "[1]2/34"},
      {"00/00", "12/34[]", {{VK_BACK}}, "12/3[_]"},
      {"00/00", "1[2]/34", {{VK_DELETE}}, "1[_]/34"},
      {"00/00", "1[2/3]4", {{VK_DELETE}}, "1[_]/_4"},
      {"00/00", "1[2]/34", {{VK_END}}, "12/34[]"},
      {"00/00", "12/[3]4", {{VK_HOME}}, "[1]2/34"},
      {"00/00", "1[2]/34", {{VK_RIGHT, kShift}, {VK_RIGHT, kShift}}, "1[2/3]4"},
      {"00/00", "1[2]/34", {{VK_RIGHT, kShift}, {VK_LEFT, kShift}, {VK_LEFT, kShift}}, "[12]/34"},
      {"00/00", "1[2]/34", {{VK_LEFT, kShift}, {VK_RIGHT, kShift}, {VK_RIGHT, kShift}}, "1[2/]34"},
      {"00/00", "12/34[]", {{VK_LEFT, kShift}, {VK_LEFT, kShift}}, "12/[34]"},
      {"00/00", "12/[3]4", {{VK_HOME, kShift}}, "[12/3]4"},
      {"00/00", "12/[3]4", {{VK_HOME, kShift}, {VK_END, kShift}}, "12/[34]"},
      {"0000", "[12]34", {{VK_RIGHT}}, "12[3]4"},
      {"00/00", "1[2]/34", {{VK_UP}, {VK_DOWN}, {'Z', {.ctrl = true}}}, "1[2]/34"},
  };
  for (auto& c : cases) {
    CAPTURE(c.before);
    CAPTURE(c.after);
    const EditMask mask(c.mask);
    MaskedField field = fieldFrom(mask, c.before);
    // Keys without effect, such as the arrows up and down, must also return Done.
    for (auto& key : c.keys) CHECK(field.Press(key.code, key.held) == KeyEffect::Done);
    CHECK(shownField(field) == c.after);
  }
  // Clipboard keys are only reported, as an effect for the caller to carry out. A plain C returns
  // Default, since characters arrive through Type.
  const EditMask mask("00");
  MaskedField field = fieldFrom(mask, "[1]2");
  CHECK(field.Press('C', {.ctrl = true}) == KeyEffect::Copy);
  CHECK(field.Press('C', kPlain) == KeyEffect::Default);
  CHECK(field.Press(VK_INSERT, kShift) == KeyEffect::Paste);
  CHECK(field.Press(VK_DELETE, kShift) == KeyEffect::Cut);
  CHECK(field.Press(VK_DELETE, {.alt = true}) == KeyEffect::Default);
}

TEST_CASE("Characters are typed over one position of a mask, or refused") {
  // A typed literal moves on to the position after it: /5 in an empty 00/00 puts the 5 at position
  // 3. Typing over a selection blanks it first, so 5 over 12/3 leaves 5_/_4.
  const struct {
    const char *mask, *before, *typed, *after;
  } cases[] = {
      {"00/00", "[_]_/__", "1234", "12/34[]"}, {"00/00", "[_]_/__", "/5", "__/5[_]"},
      {"00/00", "[12/3]4", "5", "5[_]/_4"},    {"00/00", "1[2]/34", "x", "1[2]/34"},
      {"00/00", "12/34[]", "5", "12/34[]"},    {">LL<LL", "[_]___", "abÉÉ", "ABéé[]"},
      {"(000)", "[(]___)", "12", "(12[_])"},  // Home leads to the literal.
      {"(000)", "[(]___)", "(1", "(1[_]_)"},
  };
  for (auto& c : cases) {
    CAPTURE(c.before);
    CAPTURE(c.typed);
    const EditMask mask(c.mask);
    MaskedField field = fieldFrom(mask, c.before);
    for (const char32_t typed : toUtf16(c.typed)) field.Type(typed);
    CHECK(shownField(field) == c.after);
  }
  const EditMask mask("00");
  MaskedField field = fieldFrom(mask, "[1]2");
  CHECK(field.Type('x') == KeyEffect::Refused);
  // A field that is read only answers Done, not Refused, and neither typing, clearing nor
  // inserting changes it.
  field.isReadOnly = true;
  CHECK(field.Type('3') == KeyEffect::Done);
  field.Clear();
  field.Insert("34");
  CHECK(shownField(field) == "[1]2");
}

TEST_CASE("What is pasted follows the mask") {
  // A character that does not fit still uses up its position: a1 leaves the first blank and puts 1
  // in the second. What exceeds the mask is dropped.
  const struct {
    const char *mask, *before, *pasted, *after;
  } cases[] = {
      {"00/00", "[_]_/__", "9876", "98/76[]"}, {"00/00", "[_]_/__", "98/7654", "98/76[]"},
      {"00/00", "[_]_/__", "a1", "_1/[_]_"},   {"00/00", "1[2/3]4", "5", "15/[_]4"},
      {"00/00", "12/34[]", "5", "12/34[]"},
  };
  for (auto& c : cases) {
    CAPTURE(c.pasted);
    const EditMask mask(c.mask);
    MaskedField field = fieldFrom(mask, c.before);
    field.Insert(c.pasted);
    CHECK(shownField(field) == c.after);
  }
}
