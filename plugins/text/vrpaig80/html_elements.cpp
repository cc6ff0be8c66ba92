/*
 * Turns an element's name and attributes into changes to an HtmlLevel, which holds the look,
 * format and flags in force inside that element. HtmlReader makes the level from its parent's and
 * then calls enterElement, so what is not changed here stays inherited. The element's own entry is
 * applied first and the attributes after it, in the order written, so that they can override it. A
 * style attribute is split by applyStyle into declarations, which are looked up in a table of
 * setters much as the attributes are.
 */
#include "plugins/text/vrpaig80/html_elements.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

#include "platform/base/units.h"
#include "platform/system/names.h"
#include "plugins/text/vrpaig80/html_values.h"

namespace vr::textEngine {
namespace {

constexpr int32_t kBlockIndent = 600;                          // twips
constexpr double kTypeSizes[] = {15, 20, 24, 27, 36, 48, 72};  // half points, for the sizes 1 to 7
constexpr int kMediumSize = 3;

using Value = std::string_view;

// ---- What attributes and styles change

void setSize(HtmlLevel& level, double halfPoints) {
  level.look.change().halfPoints = importedHalfPoints(halfPoints);
}

template <bool CharacterStyle::*member>
void turnOn(HtmlLevel& level) {
  level.look.change().*member = true;
}

template <int percent>
void scale(HtmlLevel& level) {
  // Works from the size in force, so nested elements multiply: at 120 percent, 20 half points
  // become 24. Dividing by 100.0 keeps the fraction for importedHalfPoints.
  setSize(level, level.look->halfPoints * percent / 100.0);
}

template <int percent>
void makeHeading(HtmlLevel& level) {
  scale<percent>(level);
  turnOn<&CharacterStyle::bold>(level);
}

template <EngineJustification justification>
void align(HtmlLevel& level) {
  level.format.change().justification = justification;
}

void indent(HtmlLevel& level) {
  int32_t& left = level.format.change().leftIndent;
  left = importedLength(left + kBlockIndent);
}

void useTypewriter(HtmlLevel& level) {
  level.look.change().face = "Courier New";
}

void keepBlanks(HtmlLevel& level) {
  level.keepsBlanks = true;
}

void makeTyped(HtmlLevel& level) {
  useTypewriter(level);
  keepBlanks(level);
}

void beginNumbers(HtmlLevel& level) {
  // Set per level, because items read it from their own: after a list of marks inside a numbered
  // one, the outer items are numbered again.
  level.isNumbered = true;
  indent(level);
}
void beginMarks(HtmlLevel& level) {
  level.isNumbered = false;
  indent(level);
}

void setFace(HtmlLevel& level, Value names) {
  constexpr std::string_view kGeneral[][2] = {
      {"serif", "Times New Roman"}, {"sans-serif", "Arial"}, {"monospace", "Courier New"}};
  // Of several names the first counts: "'Courier New', monospace" is cut at the comma and then
  // loses its quotes. A name that is empty or has nothing but quotes ends up empty and leaves the
  // face alone.
  Value name = withoutBlanks(names.substr(0, names.find(',')));
  name.remove_prefix(std::min(name.find_first_not_of("'\""), name.size()));
  name = name.substr(0, name.find_first_of("'\""));
  for (const auto& [general, face] : kGeneral)
    if (equalNames(general, name)) name = face;
  if (!name.empty() && !equalNames(name, "inherit")) level.look.change().face = importedFace(name);
}

// 1 to 7, or so many steps from the normal size.
void setFontSize(HtmlLevel& level, Value value) {
  value = withoutBlanks(value);
  const bool isRelative = value.starts_with('+') || value.starts_with('-');
  const auto number = htmlLength(value, 0);
  if (!number) return;
  // htmlLength takes a bare number for pixels, which the division takes back.
  const double steps = *number / *htmlLength("1", 0) + (isRelative ? kMediumSize : 0);
  // Clamping comes before the conversion to an index, so a negative or huge number still lands on
  // one of the seven sizes. "5" gives 36 half points; "+1" is 1 + 3 = 4 steps and gives 27.
  const double size = kTypeSizes[size_t(std::clamp(steps, 1.0, double(std::size(kTypeSizes)))) - 1];
  // A relative size is a share of normalSize, not of the current size, so nested steps do not add
  // up: with a normal size of 20, "+1" is 20 * 27 / 24 = 22.5 half points at any depth.
  setSize(level, isRelative ? level.normalSize * size / kTypeSizes[kMediumSize - 1] : size);
}

void setTextColour(HtmlLevel& level, Value value) {
  if (const auto colour = htmlColour(value)) level.look.change().textColour = *colour;
}

void setAlignment(HtmlLevel& level, Value value) {
  using enum EngineJustification;
  constexpr std::pair<std::string_view, EngineJustification> kNames[] = {
      {"left", Left},   {"start", Left}, {"center", Centre},    {"middle", Centre},
      {"right", Right}, {"end", Right},  {"justify", Justified}};
  for (const auto& [name, justification] : kNames)
    if (equalNames(name, withoutBlanks(value))) level.format.change().justification = justification;
}

void setNextNumber(HtmlLevel& level, Value value) {
  // from_chars leaves the number alone when it can read none, so the 1 from enterElement stands.
  std::from_chars(value.data(), value.data() + value.size(), level.nextNumber);
}

void setStyleSize(HtmlLevel& level, Value value) {
  constexpr std::string_view kNames[] = {"x-small", "small",    "medium",   "large",
                                         "x-large", "xx-large", "xxx-large"};
  for (size_t i = 0; i < std::size(kNames); ++i)
    if (equalNames(kNames[i], value)) return setSize(level, kTypeSizes[i]);
  constexpr int kTwips = 10;  // in half a point
  // A part is taken of the size in force, in twips: at 24 half points, "150%" is 240 * 1.5 = 360
  // twips, or 36 half points.
  const auto size = htmlLength(value, level.look->halfPoints * kTwips);
  if (size && *size > 0) setSize(level, *size / kTwips);
}

void setWeight(HtmlLevel& level, Value value) {
  // The words set a starting weight, and from_chars replaces it if the value is a number. "bolder"
  // gives 700, "lighter" 400, and "500" stays below the 600 that counts as bold.
  int weight = value.starts_with("bold") ? 700 : 400;
  std::from_chars(value.data(), value.data() + value.size(), weight);
  level.look.change().bold = weight >= 600;
}

void setSlant(HtmlLevel& level, Value value) {
  level.look.change().italic = value.starts_with("italic") || value.starts_with("oblique");
}

void setLines(HtmlLevel& level, Value value) {
  CharacterStyle& look = level.look.change();
  // Both flags are written each time, so "none", which contains neither word, also clears what was
  // inherited.
  look.underline = value.find("underline") != value.npos;
  look.strikeOut = value.find("line-through") != value.npos;
}

template <int32_t ParagraphStyle::*member>
void setIndent(HtmlLevel& level, Value value) {
  if (const auto length = htmlLength(value, 0)) level.format.change().*member = importedLength(*length);
}

template <int32_t ParagraphStyle::*member>
void addIndent(HtmlLevel& level, Value value) {
  // Margins of nested elements add up, while setIndent replaces the value: 300 twips inside an
  // indent of 600 give 900. A part is taken of 0 here and so changes nothing.
  const auto length = htmlLength(value, 0);
  if (length && *length) level.format.change().*member = importedLength(*length + (*level.format).*member);
}

// A number or a part is a multiple, a length is exact.
void setLineHeight(HtmlLevel& level, Value value) {
  constexpr double kMost = 100, kMostTwips = 22 * kTwipsPerInch;
  const auto inTwips = htmlLength(value, 0);  // 0 for a part, such as "150%"
  const auto relative = htmlLength(value, 1);
  if (!inTwips || *relative <= 0) return;
  const bool isNumber = value.find_first_not_of("0123456789.") == value.npos;
  // "1.5" is a bare number, read as pixels and divided back to 1.5; "150%" is 0 twips, so relative
  // gives 1.5; "18pt" is a length of 360 twips, so multiple becomes 0 to mark it as exact.
  const double multiple = isNumber ? *inTwips / *htmlLength("1", 0) : *inTwips ? 0 : *relative;
  ParagraphStyle& format = level.format.change();
  // A multiple of 1.5 is stored as 0x18000 in 16.16 with no exact spacing; a length goes into
  // exactSpacing, beside a multiple of 1. The limits are applied before the conversions to keep
  // the results within int32_t.
  format.lineSpacing = multiple ? int32_t(std::min(multiple, kMost) * 0x10000) : 0x10000;
  format.exactSpacing = multiple ? 0 : int32_t(std::clamp(*inTwips, 1.0, kMostTwips));
}

Value takeWord(Value& words) {
  const Value word = words.substr(0, words.find(' '));
  words = withoutBlanks(words.substr(word.size()));
  return word;
}

// "italic bold 12pt/1.5 Arial, sans-serif". What is not named is normal.
void setFont(HtmlLevel& level, Value value) {
  // An empty value switches both off, so a font declaration also ends inherited italics and bold.
  setSlant(level, "");
  setWeight(level, "");
  while (!value.empty()) {
    const Value word = takeWord(value), size = word.substr(0, word.find('/'));
    const bool beginsWithDigit = size.find_first_of(".0123456789") == 0;
    // The unit tells a size from a weight: "700" is all digits and goes to setWeight, while
    // "12pt/1.5" is split at the slash into size and line height. Whatever follows the size is the
    // face, hence the return.
    if (beginsWithDigit && size.find_first_not_of(".0123456789") != size.npos) {  // A weight has no unit.
      setStyleSize(level, size);
      if (size.size() < word.size()) setLineHeight(level, word.substr(size.size() + 1));
      return setFace(level, value);
    }
    if (word.starts_with("italic") || word.starts_with("oblique")) setSlant(level, word);
    if (word.starts_with("bold") || beginsWithDigit) setWeight(level, word);
  }
}

// One to four lengths: at the top, the right, the bottom and the left.
void addMargins(HtmlLevel& level, Value value) {
  Value sides[4];
  size_t count = 0;
  while (count < std::size(sides) && !value.empty()) sides[count++] = takeWord(value);
  // Top and bottom are not used. "10pt 20pt" puts 20pt on both sides; a single length serves for
  // both, and with four the last is the left.
  const Value right = sides[count > 1 ? 1 : 0];
  addIndent<&ParagraphStyle::rightIndent>(level, right);
  addIndent<&ParagraphStyle::leftIndent>(level, count == 4 ? sides[3] : right);
}

void setDisplay(HtmlLevel& level, Value value) {
  // Hiding is never taken back here: "visible" or "block" inside a hidden element leaves the
  // inherited flag set.
  if (value == "none" || value == "hidden") level.isHidden = true;
}

void setBlanks(HtmlLevel& level, Value value) {
  // Any other value, such as "normal", also ends the keeping of blanks that a surrounding element
  // began.
  level.keepsBlanks = value.starts_with("pre");
}

using Change = void (*)(HtmlLevel&, Value);

constexpr std::pair<std::string_view, Change> kStyles[] = {
    {"font", setFont},
    {"margin", addMargins},
    {"font-family", setFace},
    {"font-size", setStyleSize},
    {"font-weight", setWeight},
    {"font-style", setSlant},
    {"text-decoration", setLines},
    {"text-decoration-line", setLines},
    {"color", setTextColour},
    {"text-align", setAlignment},
    {"margin-left", addIndent<&ParagraphStyle::leftIndent>},
    {"margin-right", addIndent<&ParagraphStyle::rightIndent>},
    {"text-indent", setIndent<&ParagraphStyle::firstLineIndent>},
    {"line-height", setLineHeight},
    {"display", setDisplay},
    {"visibility", setDisplay},
    {"white-space", setBlanks},
};

void applyStyle(HtmlLevel& level, Value styles) {
  while (!styles.empty()) {
    const Value style = styles.substr(0, styles.find(';'));
    styles.remove_prefix(std::min(style.size() + 1, styles.size()));
    const size_t colon = style.find(':');
    if (colon == style.npos) continue;
    const Value name = withoutBlanks(style.substr(0, colon));
    Value value = style.substr(colon + 1);
    value = withoutBlanks(value.substr(0, value.find('!')));  // "!important"
    // Declarations take effect in the order written, so "font: 12pt Arial; font-weight: bold" ends
    // bold, while the reverse order does not, since setFont resets the weight.
    for (const auto& [known, change] : kStyles)
      if (equalNames(known, name)) change(level, value);
  }
}

struct HtmlAttribute {
  std::string_view element;  // empty: any
  std::string_view name;
  Change change;
};
constexpr HtmlAttribute kAttributes[] = {
    {"", "style", applyStyle},
    {"", "align", setAlignment},
    {"", "hidden",
     [](HtmlLevel& level, Value) {
       level.isHidden = true;
     }},
    {"font", "face", setFace},
    {"font", "size", setFontSize},
    {"font", "color", setTextColour},
    {"ol", "start", setNextNumber},
};

// ---- Elements. Others stand in a line and change nothing.

struct HtmlElement {
  Stands stands = Stands::InLine;
  void (*change)(HtmlLevel&) = nullptr;
};

const HtmlElement& elementOf(std::string_view name) {
  using enum Stands;
  constexpr auto bold = turnOn<&CharacterStyle::bold>, italic = turnOn<&CharacterStyle::italic>,
                 underline = turnOn<&CharacterStyle::underline>,
                 strikeOut = turnOn<&CharacterStyle::strikeOut>;
  constexpr auto centre = align<EngineJustification::Centre>;
  // Built at the first call and never destroyed, so the references given out stay good until the
  // program ends. The keys are literals, which last as long.
  static const auto& elements = *new std::unordered_map<std::string_view, HtmlElement>{
      {"b", {InLine, bold}},
      {"strong", {InLine, bold}},
      {"i", {InLine, italic}},
      {"em", {InLine, italic}},
      {"cite", {InLine, italic}},
      {"dfn", {InLine, italic}},
      {"var", {InLine, italic}},
      {"u", {InLine, underline}},
      {"ins", {InLine, underline}},
      {"s", {InLine, strikeOut}},
      {"strike", {InLine, strikeOut}},
      {"del", {InLine, strikeOut}},
      {"big", {InLine, scale<120>}},
      {"small", {InLine, scale<83>}},
      {"tt", {InLine, useTypewriter}},
      {"code", {InLine, useTypewriter}},
      {"kbd", {InLine, useTypewriter}},
      {"samp", {InLine, useTypewriter}},
      {"br", {AsBreak}},

      {"p", {AsBlock}},
      {"div", {AsBlock}},
      {"center", {AsBlock, centre}},
      {"h1", {AsBlock, makeHeading<200>}},
      {"h2", {AsBlock, makeHeading<150>}},
      {"h3", {AsBlock, makeHeading<117>}},
      {"h4", {AsBlock, makeHeading<100>}},
      {"h5", {AsBlock, makeHeading<83>}},
      {"h6", {AsBlock, makeHeading<67>}},
      {"blockquote", {AsBlock, indent}},
      {"pre", {AsBlock, makeTyped}},
      {"address", {AsBlock, italic}},
      {"hr", {AsBlock}},
      {"dl", {AsBlock}},
      {"dt", {AsBlock}},
      {"dd", {AsBlock, indent}},
      {"form", {AsBlock}},
      {"fieldset", {AsBlock}},
      {"legend", {AsBlock}},
      {"section", {AsBlock}},
      {"article", {AsBlock}},
      {"aside", {AsBlock}},
      {"main", {AsBlock}},
      {"nav", {AsBlock}},
      {"header", {AsBlock}},
      {"footer", {AsBlock}},
      {"figure", {AsBlock}},
      {"figcaption", {AsBlock}},

      {"ul", {AsList, beginMarks}},
      {"menu", {AsList, beginMarks}},
      {"dir", {AsList, beginMarks}},
      {"ol", {AsList, beginNumbers}},
      {"li", {AsItem}},
      {"table", {AsBlock}},
      {"caption", {AsBlock}},
      {"tr", {AsRow}},
      {"td", {AsCell}},
      {"th", {AsCell, bold}},

      {"head", {Nowhere}},
      {"title", {Nowhere}},
      {"style", {Nowhere}},
      {"script", {Nowhere}},
      {"template", {Nowhere}},
      {"object", {Nowhere}},
      {"applet", {Nowhere}},
      {"iframe", {Nowhere}},
      {"svg", {Nowhere}},
      {"xml", {Nowhere}},
      {"audio", {Nowhere}},
      {"video", {Nowhere}},
      {"canvas", {Nowhere}},
  };
  static constexpr HtmlElement kOther;
  const auto found = elements.find(name);
  return found == elements.end() ? kOther : found->second;
}

}  // namespace

void enterElement(HtmlLevel& level, std::string_view name, const char* const* attributes) {
  const HtmlElement& element = elementOf(name);
  level.stands = element.stands;
  if (element.stands == Stands::Nowhere) level.isHidden = true;
  // A list counts anew instead of going on from the number inherited from an outer list. This must
  // come before the attributes, or a start value would be overwritten.
  if (element.stands == Stands::AsList) level.nextNumber = 1;
  if (element.change) element.change(level);
  // attributes is null or a run of name and value pairs closed by a null name; an attribute
  // without a value has null there, which becomes empty text. libxml2 gives HTML names in lower
  // case, so they are compared exactly.
  for (; attributes && *attributes; attributes += 2)
    for (const HtmlAttribute& known : kAttributes)
      if (known.name == attributes[0] && (known.element.empty() || known.element == name))
        known.change(level, attributes[1] ? attributes[1] : "");
}

}  // namespace vr::textEngine
