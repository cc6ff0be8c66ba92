// What each control word of RTF does. A word that is missing here changes nothing.
#include "platform/base/text.h"
#include "plugins/text/vrpaig80/rtf_reader.h"

namespace vr::textEngine {
namespace {

template <Holds kind>
constexpr RtfWord kGroup{[](RtfReader& r, RtfArgument) { r.hold(kind); }, /*beginsGroup=*/true};

template <auto member, auto value>
constexpr RtfWord kSet{[](RtfReader& r, RtfArgument) {
  // ownerOf() finds the object from the member's class, and so decides how long the value lasts.
  // Members of the look, the format and the group end with the innermost group; those of the
  // reader and of a font stay. A number behind the word is ignored.
  r.ownerOf(member).*member = value;
}};

template <auto member>
constexpr RtfWord kSwitch{[](RtfReader& r, RtfArgument a) {
  // A missing number is not 0, and so switches on: \b and \b1 are bold, \b0 is not.
  r.ownerOf(member).*member = a.isOn();
}};

template <auto member>
constexpr RtfWord kNumber{[](RtfReader& r, RtfArgument a) {
  auto& number = r.ownerOf(member).*member;
  // A missing or negative number becomes 0. The cast then fits it to the member, and a byte keeps
  // only the low 8 bits: \fcharset204 gives 204, but 300 would give 44. For \red, 0 counts as
  // given, unlike the -1 that it starts with.
  number = std::remove_reference_t<decltype(number)>(std::max(a.orElse(0), 0));
}};

template <auto member>
constexpr RtfWord kIndent{[](RtfReader& r, RtfArgument a) {
  // Unlike in kNumber, the sign is passed on, as a hanging first line has a negative \fi.
  r.format().*member = importedLength(a.orElse(0));
}};

template <char32_t character>
constexpr RtfWord kCharacter{[](RtfReader& r, RtfArgument) {
  std::string text;
  appendCharacter(text, character);
  // This goes past take(), so a character in a font table doesn't get into a font's name; insert()
  // drops it there, and in hidden text.
  r.insert(text);
}};

// The function may take the number.
template <auto function>
constexpr RtfWord kCall{[](RtfReader& r, RtfArgument a) {
  if constexpr (std::is_invocable_v<decltype(function), RtfReader&>)
    (r.*function)();
  else
    (r.*function)(a.orElse(0));
}};
// Breaks of lines, pages, columns and sections are not told apart: each ends the paragraph in the
// group's present format.
constexpr RtfWord kBreak = kCall<&RtfReader::endParagraph>;

}  // namespace

const RtfWord* rtfWord(std::string_view name) {
  using enum Holds;
  // Built at the first call and never destroyed, so the pointers that are handed out stay valid to
  // the end of the program. The keys are views of literals, which live as long. If a name stood
  // here twice, the first entry would count. Names of one sign, such as "~" or a line end, are
  // what readWord() cuts off when no letter follows the backslash.
  static const auto& words = *new std::unordered_map<std::string_view, RtfWord>{
      // Groups that hold no text of the document
      {"fonttbl", kGroup<Fonts>},
      {"colortbl", kGroup<Colours>},
      {"stylesheet", kGroup<Nothing>},
      {"info", kGroup<Nothing>},
      {"listoverridetable", kGroup<Nothing>},
      {"filetbl", kGroup<Nothing>},
      {"pict", kGroup<Nothing>},
      {"nonshppict", kGroup<Nothing>},
      {"objdata", kGroup<Nothing>},
      {"fldinst", kGroup<Nothing>},
      {"header", kGroup<Nothing>},
      {"headerl", kGroup<Nothing>},
      {"headerr", kGroup<Nothing>},
      {"headerf", kGroup<Nothing>},
      {"footer", kGroup<Nothing>},
      {"footerl", kGroup<Nothing>},
      {"footerr", kGroup<Nothing>},
      {"footerf", kGroup<Nothing>},
      {"ftnsep", kGroup<Nothing>},
      {"ftnsepc", kGroup<Nothing>},
      {"aftnsep", kGroup<Nothing>},
      {"aftnsepc", kGroup<Nothing>},
      {"xe", kGroup<Nothing>},  // entries of an index and of a table of contents
      {"tc", kGroup<Nothing>},
      {"tcn", kGroup<Nothing>},
      {"nonesttables", kGroup<Nothing>},
      // Groups that hold text, or end a row. A shape tells its text once more for old readers.
      {"listtext", kGroup<ListMark>},
      {"pntext", kGroup<ListMark>},
      {"upr", kGroup<Alternatives>},
      {"ud", kGroup<Text>},
      {"footnote", kGroup<Text>},
      {"nesttableprops", kGroup<Text>},
      {"shpinst", kGroup<Text>},
      {"sp", kGroup<Nothing>},
      {"shprslt", kGroup<Nothing>},

      // The file and its fonts and colours
      {"ansi", kSet<&RtfReader::codePage, 1252>},
      {"mac", kSet<&RtfReader::codePage, 10000>},
      {"pc", kSet<&RtfReader::codePage, 437>},
      {"pca", kSet<&RtfReader::codePage, 850>},
      {"ansicpg", kNumber<&RtfReader::codePage>},
      {"deff", kNumber<&RtfReader::defaultFont>},
      {"fcharset", kNumber<&RtfFont::charSet>},
      {"cpg", kNumber<&RtfFont::codePage>},
      {"fprq", kNumber<&RtfFont::pitch>},
      // Families count as in LOGFONT::pitchAndFamily.
      {"froman", kSet<&RtfFont::family, 0x10>},
      {"fswiss", kSet<&RtfFont::family, 0x20>},
      {"fmodern", kSet<&RtfFont::family, 0x30>},
      {"fscript", kSet<&RtfFont::family, 0x40>},
      {"fdecor", kSet<&RtfFont::family, 0x50>},
      {"red", kNumber<&RtfReader::red>},
      {"green", kNumber<&RtfReader::green>},
      {"blue", kNumber<&RtfReader::blue>},

      // Characters
      {"plain", kCall<&RtfReader::setPlain>},
      {"f", kCall<&RtfReader::setFont>},
      {"fs", {[](RtfReader& r, RtfArgument a) {
         // Without a number the size is 24 half points, which is 12 points.
         r.look().halfPoints = importedHalfPoints(a.orElse(24));
       }}},
      {"cf", kCall<&RtfReader::setColour>},
      {"b", kSwitch<&CharacterStyle::bold>},
      {"i", kSwitch<&CharacterStyle::italic>},
      {"strike", kSwitch<&CharacterStyle::strikeOut>},
      {"striked", kSwitch<&CharacterStyle::strikeOut>},
      {"ul", kSwitch<&CharacterStyle::underline>},
      {"uld", kSwitch<&CharacterStyle::underline>},
      {"uldb", kSwitch<&CharacterStyle::underline>},
      {"uldash", kSwitch<&CharacterStyle::underline>},
      {"uldashd", kSwitch<&CharacterStyle::underline>},
      {"uldashdd", kSwitch<&CharacterStyle::underline>},
      {"ulhwave", kSwitch<&CharacterStyle::underline>},
      {"ulldash", kSwitch<&CharacterStyle::underline>},
      {"ulth", kSwitch<&CharacterStyle::underline>},
      {"ulthd", kSwitch<&CharacterStyle::underline>},
      {"ulthdash", kSwitch<&CharacterStyle::underline>},
      {"ulthdashd", kSwitch<&CharacterStyle::underline>},
      {"ulthdashdd", kSwitch<&CharacterStyle::underline>},
      {"ulthldash", kSwitch<&CharacterStyle::underline>},
      {"ululdbwave", kSwitch<&CharacterStyle::underline>},
      {"ulw", kSwitch<&CharacterStyle::underline>},
      {"ulwave", kSwitch<&CharacterStyle::underline>},
      {"ulnone", kSet<&CharacterStyle::underline, false>},
      {"v", kSwitch<&RtfGroup::isHidden>},
      {"deleted", kSwitch<&RtfGroup::isHidden>},

      // Paragraphs
      {"pard", {[](RtfReader& r, RtfArgument) {
         // Drops alignment, indents, tabs and line spacing together; the look of the characters
         // stays.
         r.format() = {};
       }}},
      {"ql", kSet<&ParagraphStyle::justification, EngineJustification::Left>},
      {"qc", kSet<&ParagraphStyle::justification, EngineJustification::Centre>},
      {"qr", kSet<&ParagraphStyle::justification, EngineJustification::Right>},
      {"qj", kSet<&ParagraphStyle::justification, EngineJustification::Justified>},
      {"li", kIndent<&ParagraphStyle::leftIndent>},
      {"ri", kIndent<&ParagraphStyle::rightIndent>},
      {"fi", kIndent<&ParagraphStyle::firstLineIndent>},
      {"sl", {[](RtfReader& r, RtfArgument a) {
         // Until \slmult says otherwise, the number is a height and no multiple.
         r.setSpacing(a.orElse(0), /*isMultiple=*/false);
       }}},
      {"slmult", {[](RtfReader& r, RtfArgument a) {
         // Reads the number that \sl left in the group once more, so it has to come behind \sl.
         // \sl360\slmult1 gives 360 * 0x10000 / 240 = 98304, which is one and a half lines.
         r.setSpacing(r.group().spacing, a.orElse(0) == 1);
       }}},
      {"tqc", kSet<&RtfReader::nextTab, EngineTabKind::Centre>},
      {"tqr", kSet<&RtfReader::nextTab, EngineTabKind::Right>},
      {"tqdec", kSet<&RtfReader::nextTab, EngineTabKind::Decimal>},
      {"tx", kCall<&RtfReader::addTab>},

      // Text
      {"par", kBreak},
      {"line", kBreak},
      {"page", kBreak},
      {"column", kBreak},
      {"sect", kBreak},
      {"row", kCall<&RtfReader::endRow>},
      {"nestrow", kCall<&RtfReader::endRow>},
      {"\n", kBreak},
      {"\r", kBreak},
      {"cell", kCharacter<U'\t'>},
      {"nestcell", kCharacter<U'\t'>},
      {"tab", kCharacter<U'\t'>},
      {"uc", {[](RtfReader& r, RtfArgument a) {
         r.group().standIns = std::max(a.orElse(1), 0);
       }}},
      {"u", kCall<&RtfReader::addUnit>},
      {"\\", kCharacter<U'\\'>},
      {"{", kCharacter<U'{'>},
      {"}", kCharacter<U'}'>},
      {"~", kCharacter<U'\u00A0'>},
      {"_", kCharacter<U'\u2011'>},
      {"emspace", kCharacter<U'\u2003'>},
      {"enspace", kCharacter<U'\u2002'>},
      {"emdash", kCharacter<U'\u2014'>},
      {"endash", kCharacter<U'\u2013'>},
      {"bullet", kCharacter<U'\u2022'>},
      {"lquote", kCharacter<U'\u2018'>},
      {"rquote", kCharacter<U'\u2019'>},
      {"ldblquote", kCharacter<U'\u201C'>},
      {"rdblquote", kCharacter<U'\u201D'>},
      {"zwj", kCharacter<U'\u200D'>},
      {"zwnj", kCharacter<U'\u200C'>},
      {"ltrmark", kCharacter<U'\u200E'>},
      {"rtlmark", kCharacter<U'\u200F'>},
  };
  const auto found = words.find(name);
  // On null the reader runs no action, but the word and its number are already consumed and don't
  // show up as text.
  return found == words.end() ? nullptr : &found->second;
}

}  // namespace vr::textEngine
