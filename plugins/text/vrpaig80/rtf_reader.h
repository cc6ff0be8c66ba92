// Reads an RTF document (rtf.cpp). What its words do is a table (rtf_words.cpp).
#pragma once
#include <optional>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "plugins/text/vrpaig80/import_text.h"

namespace vr::textEngine {

enum class Holds : uint8_t {
  Text,
  ListMark,
  Fonts,
  Colours,
  Alternatives,  // The same text for old readers, and in a group of its own for us.
  Nothing,
};

struct RtfFont {
  std::string name;
  uint8_t family = 0, pitch = 0, charSet = 0;
  uint32_t codePage = 0;  // 0: that of the character set
};

struct RtfGroup {
  InheritedLook look;
  InheritedFormat format;
  Holds holds = Holds::Text;
  bool isHidden = false;
  bool hasSymbols = false;  // A list's mark is a letter of a font of symbols, and becomes a bullet.
  uint32_t codePage = 0;    // of the font; 0: that of the file
  int32_t standIns = 1;     // how many bytes or words for older readers follow each \u
  int32_t spacing = 0;      // as \sl has it
};

struct RtfArgument {
  std::optional<int32_t> number;
  bool isOn() const { return number != 0; }
  int32_t orElse(int32_t missing) const { return number.value_or(missing); }
};

class RtfReader {
 public:
  RtfReader(std::string_view rtf, const CharacterStyle& look)
      : rest_(rtf),
        isText_(isValidText(rtf)),
        defaultLook_(look),
        groups_{RtfGroup{InheritedLook(look), InheritedFormat({})}} {}
  Piece read();

  // ---- What words do
  void hold(Holds);
  void insert(std::string_view text);
  void endParagraph();
  void endRow();
  void setPlain();
  void setFont(int32_t number);
  void setColour(int32_t number);
  void setSpacing(int32_t spacing, bool isMultiple);
  void addTab(int32_t position);
  void addUnit(int32_t unit);
  RtfGroup& group() { return groups_.back(); }
  CharacterStyle& look() { return group().look.change(); }
  ParagraphStyle& format() { return group().format.change(); }
  RtfFont& definedFont() { return fonts_[definedFont_]; }
  // What a word changes: the present one of the member's class.
  template <class Owner, class Member>
  Owner& ownerOf(Member Owner::*) {
    if constexpr (std::is_same_v<Owner, CharacterStyle>)
      return look();
    else if constexpr (std::is_same_v<Owner, ParagraphStyle>)
      return format();
    else if constexpr (std::is_same_v<Owner, RtfFont>)
      return definedFont();
    else if constexpr (std::is_same_v<Owner, RtfGroup>)
      return group();
    else
      return *this;
  }

  uint32_t codePage = 1252;  // of the file
  int32_t defaultFont = -1;
  int32_t red = -1, green = -1, blue = -1;  // of the colour that is being defined; -1: none was given
  EngineTabKind nextTab = EngineTabKind::Left;

 private:
  bool isShown() const;
  void open();
  void close();
  void readControl();
  void readWord();
  void readByte();
  void readText();
  bool isStandIn();  // The next byte or word is one, and counts.
  void flush();
  void take(std::string_view text);

  std::string_view rest_;
  const bool isText_;  // The whole input is UTF-8.
  const CharacterStyle defaultLook_;
  std::vector<RtfGroup> groups_;
  std::unordered_map<int32_t, RtfFont> fonts_;
  int32_t definedFont_ = 0;
  std::vector<std::optional<Color>> colours_;
  int32_t standInsLeft_ = 0;
  bool mayBeUnknown_ = false;  // behind \*
  // Text that is not converted yet; only one of them has any.
  std::string bytes_;
  std::u16string units_;
  ImportedText text_;
};

struct RtfWord {
  void (*act)(RtfReader&, RtfArgument);
  bool beginsGroup = false;
};
const RtfWord* rtfWord(std::string_view name);  // null for those that we don't know

}  // namespace vr::textEngine
