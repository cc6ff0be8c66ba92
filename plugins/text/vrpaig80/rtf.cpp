// Reads RTF.
//
//   {                 a group: what is set in it ends with it
//   \word-12          a control word, with or without a number; one blank behind it belongs to it
//   \'e9              a byte, in the code page of the font
//   \u281 ?           a UTF-16 unit, and what older readers show instead: as many bytes or words as \uc said
//   \bin5 .....       bytes that are no text
//   {\fonttbl ...}    a group whose first word says that it holds something else than text
//   {\*\word ...}     such a group that is left out by those who don't know the word
//
// Line ends mean nothing. Other bytes are text: UTF-8 if the whole input is that, else in the code page.
#include <algorithm>
#include <charconv>

#include "platform/base/ascii.h"
#include "platform/base/text.h"
#include "platform/base/units.h"
#include "platform/draw/font.h"
#include "plugins/text/vrpaig80/rtf_reader.h"

namespace vr::textEngine {
namespace {

// A document nests a few groups. Reading ends where there are more than this.
constexpr size_t kMostGroups = 10'000;
constexpr size_t kMostTabs = 64;
constexpr uint8_t kSymbolCharSet = 2;

bool isAscii(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return uint8_t(c) < 0x80; });
}

}  // namespace

// ---- Bytes, words and groups

Piece RtfReader::read() {
  while (!rest_.empty() && !groups_.empty()) {
    switch (rest_[0]) {
      case '{': open(); break;
      case '}': close(); break;
      case '\\': readControl(); break;
      case '\r':
      case '\n': rest_.remove_prefix(1); break;
      default: readText();
    }
  }
  flush();
  if (!text_.isAtStart()) text_.setFormat(group().look, group().format);
  return text_.finish(group().look, group().format);
}

void RtfReader::open() {
  flush();
  standInsLeft_ = 0;
  mayBeUnknown_ = false;
  rest_.remove_prefix(1);
  if (groups_.size() < kMostGroups)
    groups_.push_back(group());
  else
    rest_ = {};
}

// The document ends with its first group.
void RtfReader::close() {
  flush();
  standInsLeft_ = 0;
  mayBeUnknown_ = false;
  rest_.remove_prefix(1);
  if (groups_.size() <= 2) {  // The first entry has the defaults, and is no group of the input.
    rest_ = {};
    return;
  }
  const bool hadFonts = group().holds == Holds::Fonts;
  groups_.pop_back();
  if (hadFonts && group().holds == Holds::Text) setPlain();  // Only now the default font is known.
}

void RtfReader::readControl() {
  rest_.remove_prefix(1);
  if (rest_.starts_with('\''))
    readByte();
  else
    readWord();
}

void RtfReader::readByte() {
  const std::string_view digits = rest_.substr(1, 2);
  rest_.remove_prefix(1 + digits.size());
  uint8_t byte = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), byte, 16);
  if (isStandIn() || error != std::errc() || end != digits.data() + 2) return;
  if (!units_.empty()) flush();
  bytes_ += char(byte);
}

void RtfReader::readWord() {
  const size_t letters = size_t(std::ranges::find_if_not(rest_, isAsciiLetter) - rest_.begin());
  const std::string_view name = rest_.substr(0, std::max<size_t>(letters, 1));
  rest_.remove_prefix(name.size());
  RtfArgument argument;
  if (letters) {
    const size_t sign = rest_.starts_with('-');
    const auto end =
        std::find_if_not(rest_.begin() + std::min(sign, rest_.size()), rest_.end(), isAsciiDigit);
    const size_t length = size_t(end - rest_.begin());
    if (length > sign) {
      int32_t number = 0;
      const auto [_, error] = std::from_chars(rest_.data(), rest_.data() + length, number);
      argument.number = error == std::errc() ? number : sign ? INT32_MIN : INT32_MAX;
      rest_.remove_prefix(length);
    }
    if (rest_.starts_with(' ')) rest_.remove_prefix(1);
  }

  if (name == "bin") rest_.remove_prefix(std::min(rest_.size(), size_t(std::max(argument.orElse(0), 0))));
  if (isStandIn()) return;
  if (name == "*") {
    mayBeUnknown_ = true;
    return;
  }
  const RtfWord* word = rtfWord(name);
  if (std::exchange(mayBeUnknown_, false) && !(word && word->beginsGroup)) hold(Holds::Nothing);
  if (!word || group().holds == Holds::Nothing) return;
  if (name != "u" && name != "uc") flush();  // A pair of surrogates may have \uc between them.
  word->act(*this, argument);
}

void RtfReader::readText() {
  std::string_view text = rest_.substr(0, rest_.find_first_of("{}\\\r\n"));
  rest_.remove_prefix(text.size());
  // A word may have taken only the first bytes of a character.
  while (isText_ && !text.empty() && !characterCount(text.substr(0, 1))) text.remove_prefix(1);
  while (!text.empty() && isStandIn()) {
    size_t end = 0;
    if (isText_) nextCharacter(text, end);
    text.remove_prefix(std::max<size_t>(end, 1));
  }
  if (text.empty() || group().holds == Holds::Nothing) return;
  const bool isReady = isText_ && !isAscii(text);
  if (!units_.empty() || isReady) flush();
  if (isReady)
    take(text);
  else
    bytes_ += text;  // It may be the second half of a character.
}

bool RtfReader::isStandIn() {
  if (!standInsLeft_) return false;
  --standInsLeft_;
  return true;
}

void RtfReader::addUnit(int32_t unit) {
  if (!bytes_.empty()) flush();
  units_ += char16_t(unit);
  standInsLeft_ = group().standIns;
}

void RtfReader::flush() {
  if (!units_.empty()) take(fromUtf16(std::exchange(units_, {})));
  if (bytes_.empty()) return;
  const std::string bytes = std::exchange(bytes_, {});
  if (isAscii(bytes)) return take(bytes);
  uint32_t page = group().codePage;
  if (group().holds == Holds::Fonts) {
    const RtfFont& font = definedFont();
    page = font.codePage ? font.codePage : codePageOf(font.charSet);
  }
  take(fromCodePage(bytes, page ? page : codePage));
}

void RtfReader::take(std::string_view text) {
  switch (group().holds) {
    case Holds::Fonts: {
      std::string& name = definedFont().name;
      name += text.substr(0, text.find(';'));
      break;
    }
    case Holds::Colours:
      for (auto ends = std::ranges::count(text, ';'); ends; --ends) {
        const bool isGiven = red >= 0 || green >= 0 || blue >= 0;
        colours_.push_back(isGiven ? std::optional(rgb(uint8_t(std::max(red, 0)), uint8_t(std::max(green, 0)),
                                                       uint8_t(std::max(blue, 0))))
                                   : std::nullopt);
        red = green = blue = -1;
      }
      break;
    default: insert(text);
  }
}

// ---- What words do

void RtfReader::hold(Holds kind) {
  if (group().holds != Holds::Nothing) group().holds = kind;
}

bool RtfReader::isShown() const {
  const RtfGroup& now = groups_.back();
  return !now.isHidden && (now.holds == Holds::Text || now.holds == Holds::ListMark);
}

void RtfReader::insert(std::string_view text) {
  if (!isShown()) return;
  if (group().hasSymbols && text.find_first_not_of("\t ") != text.npos) text = "\u2022";
  text_.append(text, group().look, group().format);
}

void RtfReader::endParagraph() {
  if (!isShown()) return;
  text_.setFormat(group().look, group().format);
  text_.endParagraph();
}

// The cells of a row are one paragraph here, so none of them can align it.
void RtfReader::endRow() {
  if (!isShown()) return;
  text_.setFormat(group().look, InheritedFormat(ParagraphStyle{}));
  text_.endParagraph();
}

void RtfReader::setPlain() {
  look() = defaultLook_;
  group().isHidden = false;
  group().codePage = 0;
  if (defaultFont >= 0) setFont(defaultFont);
}

void RtfReader::setFont(int32_t number) {
  if (group().holds == Holds::Fonts) {
    definedFont_ = number;
    fonts_[number] = {};
    return;
  }
  const auto found = fonts_.find(number);
  if (found == fonts_.end()) return;
  const RtfFont& font = found->second;
  group().hasSymbols = group().holds == Holds::ListMark && font.charSet == kSymbolCharSet;
  if (group().hasSymbols) return;
  // Character set 1 is the default one, and leaves the code page to the file.
  group().codePage = font.codePage ? font.codePage : font.charSet == 1 ? 0 : codePageOf(font.charSet);
  if (!font.name.empty()) look().face = importedFace(font.name);
  look().pitchAndFamily = uint8_t(font.family | (font.pitch & 3));
  look().charSet = font.charSet;
}

void RtfReader::setColour(int32_t number) {
  const bool isKnown = number >= 0 && size_t(number) < colours_.size();
  look().textColour = (isKnown ? colours_[size_t(number)] : std::nullopt).value_or(defaultLook_.textColour);
}

// Above 0 and no multiple, it is only the least height of a line.
void RtfReader::setSpacing(int32_t spacing, bool isMultiple) {
  constexpr int32_t kSingle = 240, kMost = 22 * kTwipsPerInch;
  group().spacing = spacing = std::clamp(spacing, -kMost, kMost);
  format().lineSpacing = isMultiple && spacing > 0 ? spacing * 0x10000 / kSingle : 0x10000;
  format().exactSpacing = isMultiple || spacing >= 0 ? 0 : -spacing;
}

void RtfReader::addTab(int32_t position) {
  std::vector<EngineTab>& tabs = format().tabs;
  const EngineTab tab{std::exchange(nextTab, EngineTabKind::Left), importedLength(position)};
  const auto place = std::ranges::lower_bound(tabs, tab.position, {}, &EngineTab::position);
  if (place != tabs.end() && place->position == tab.position)
    *place = tab;
  else if (tabs.size() < kMostTabs)
    tabs.insert(place, tab);
}

Piece readRtf(std::string_view rtf, const CharacterStyle& look) {
  return RtfReader(rtf, look).read();
}

}  // namespace vr::textEngine
