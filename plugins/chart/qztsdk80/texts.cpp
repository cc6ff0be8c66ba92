/*
 * Measures texts, cuts or wraps them to a width, and reads the fonts of chart objects. The widths
 * come from measure(), which keeps the advances of known typefaces, so that a device context is
 * needed only for a new one. The shorten() functions return a text unchanged if it fits and
 * otherwise cut it, down to nothing if need be; wrap() passes its lines through the same cutting.
 * Given the other names, they try to keep what tells apart names that begin alike.
 */
#include "plugins/chart/qztsdk80/texts.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "platform/base/text.h"
#include "platform/draw/advances.h"
#include "platform/draw/scripts.h"
#include "platform/system/locale.h"
#include "plugins/chart/qztsdk80/data.h"

namespace vr::chartEngine {
namespace {

namespace attribute = chartAttribute;

constexpr int kMeasuringUnits = 20;                                       // of a point
// A stored size of 480 or -480 comes out of fontOf() as 12 points.
constexpr double kSmallestSize = 1, kLargestSize = 400, kFontUnits = 40;  // points; virtual units of a point
constexpr std::string_view kEllipsis = "…";

struct MeasuredFont {
  FontSpec font;
  Advances advances;
  double ascent = 0, descent = 0;
};

// The answer stays good until the next call.
const MeasuredFont& measuredFont(const FontSpec& font) {
  constexpr size_t kMost = 64;
  static std::vector<MeasuredFont> known;
  for (const MeasuredFont& one : known)
    if (isSameTypeface(one.font, font)) return one;
  // Clearing, like growing, invalidates the references given out before, so callers must not hold
  // one across another call.
  if (known.size() >= kMost) known.clear();
  // 1440 units to the inch make one unit a twentieth of a point, the same as in the logical font
  // selected next.
  CDC dc = CDC::forMeasuring(72 * kMeasuringUnits);
  dc.SelectFont(logicalFont(font, kMeasuringUnits));
  const TEXTMETRIC metrics = dc.GetTextMetrics();
  known.push_back({font, dc.GetAdvances(), double(metrics.ascent) / kMeasuringUnits,
                   double(metrics.descent) / kMeasuringUnits});
  return known.back();
}

// Where a word ends that begins at `from`.
size_t endOfWord(std::string_view text, size_t from) {
  return std::min(text.find_first_of(" \t\r\n", from), text.size());
}

// The beginning that fits, in whole letters, without blanks at its end.
std::string_view beginningWithin(std::string_view text, const FontSpec& font, double width) {
  const std::string_view kept = text.substr(
      0, fittingBeginning(text, [&](std::string_view part) { return measure(part, font).width <= width; }));
  // If only blanks are left, npos + 1 is 0 and nothing is kept.
  return kept.substr(0, kept.find_last_not_of(' ') + 1);
}

// A text of which others have the first bytes too. It keeps the word in which it differs, or what differs
// there.
std::string shortenAlike(std::string_view text, const FontSpec& font, double width, size_t sameBytes) {
  std::string cut = shorten(text, font, width);
  // The plain cut will do if it shows more than the shared bytes, because the difference is then
  // in sight.
  if (!sameBytes || cut == text || cut.size() > sameBytes + kEllipsis.size()) return cut;
  const double room = width - measure(kEllipsis, font).width;
  // If others share the 14 bytes "Region alpha 4" of "Region alpha 417", the word begins at 13 and
  // the letter at 14. The first form is like "Reg…417", the second like "4…17". A text that is
  // wholly the beginning of another one has no byte at sameBytes, hence the limit.
  const size_t word = text.find_last_of(' ', sameBytes) + 1,  // 0 without a blank
      letter = characterStart(text, std::min(sameBytes, text.size() - 1));
  // What lies from `begin` to `end` is shortened, and all from `end` on stays: first the whole word that
  // differs, and if that is too long, only what differs in it.
  for (const auto& [begin, end] : {std::pair{size_t(0), word}, {std::min(word, letter), letter}}) {
    const double before = room - measure(text.substr(end), font).width;
    if (before >= 0)
      return std::string(beginningWithin(text.substr(begin, end - begin), font, before))
          .append(kEllipsis)
          .append(text.substr(end));
  }
  // Even the differing end is too long, so it is cut at its own end as well. If nothing of it
  // fits, the plain cut has to do.
  const std::string rest = shorten(text.substr(letter), font, room);
  return rest.empty() ? cut : std::string(kEllipsis) + rest;
}

double widestWord(std::string_view text, const FontSpec& font) {
  double widest = 0;
  for (size_t at = 0; at < text.size();) {
    const size_t end = std::min(text.find_first_of(" \n", at), text.size());
    widest = std::max(widest, measure(text.substr(at, end - at), font).width);
    at = end + 1;
  }
  return widest;
}

}  // namespace

bool isSameTypeface(const FontSpec& a, const FontSpec& b) {
  FontSpec other = b;
  other.colour = a.colour;
  return a == other;
}

LOGFONT logicalFont(const FontSpec& font, double unitsPerPoint) {
  LOGFONT result;
  // A negative height asks for the size of the letters without the internal leading: 10 points at
  // 20 units give -200.
  result.height = -int32_t(std::lround(font.size * unitsPerPoint));
  result.weight = font.style & kChartBold ? 700 : 400;
  result.italic = font.style & kChartItalic;
  result.underline = font.style & kChartUnderline;
  result.strikeOut = font.style & kChartStrikeOut;
  result.charSet = font.charSet;
  result.pitchAndFamily = font.pitchAndFamily;
  result.faceName = font.face;
  return result;
}

TextSize measure(std::string_view text, const FontSpec& font) {
  const MeasuredFont& measured = measuredFont(font);
  // Ascent and descent are those of the font, so the height doesn't depend on the letters.
  return {measured.advances.exactWidth(measured.advances.sumOf(text)) / kMeasuringUnits, measured.ascent,
          measured.descent};
}

std::string shorten(std::string_view text, const FontSpec& font, double width) {
  if (measure(text, font).width <= width) return std::string(text);
  const double room = width - measure(kEllipsis, font).width;
  if (room < 0) return {};
  const std::string_view kept = beginningWithin(text, font, room);
  return kept.empty() ? std::string() : std::string(kept) += kEllipsis;
}

std::string shorten(std::string_view name, const FontSpec& font, double width, const ShownData& names) {
  if (measure(name, font).width <= width) return std::string(name);
  return shortenAlike(name, font, width, names.sameBeginning(name));
}

std::string shorten(const LabelText& text, const FontSpec& font, double width, const ShownData& names) {
  if (measure(text.text(), font).width <= width) return text.text();
  // The number stays whole and the name gives way: if the number and its gap take 20 of 50 points,
  // the name gets 30. If no name is left and the number alone is too wide, the result is empty.
  const double room = width - (text.number.empty() ? 0 : measure(LabelText::kGap + text.number, font).width);
  const LabelText shown{room > 0 ? shorten(text.name, font, room, names) : std::string(), text.number};
  return shown.name.empty() && measure(text.number, font).width > width ? std::string() : shown.text();
}

std::vector<std::string> wrap(std::string_view text, const FontSpec& font, double width, size_t mostLines,
                              const ShownData* names) {
  std::vector<std::string> lines;
  const double blank = measure(" ", font).width;
  size_t at = 0;
  while (lines.size() < mostLines) {
    // A line break is not skipped here, so an empty line in the text stays one in the result.
    at = std::min(text.find_first_not_of(" \t\r", at), text.size());
    if (at >= text.size()) break;
    const size_t begin = at;
    size_t end = begin;
    double used = 0;
    while (at < text.size() && text[at] != '\n') {
      const size_t word = endOfWord(text, at);
      const double more = measure(text.substr(at, word - at), font).width + (end > begin ? blank : 0);
      // The first word of a line is taken even if it is too wide, or the loop would never get past
      // it; it is shortened below.
      if (end > begin && used + more > width) break;
      used += more;
      end = word;
      at = std::min(text.find_first_not_of(" \t\r", word), text.size());
    }
    if (at < text.size() && text[at] == '\n') ++at;
    const bool isLast = lines.size() + 1 == mostLines;
    // The last line gets all that remains, so that cutting it shows that something is missing.
    const std::string_view line = text.substr(begin, isLast ? text.size() - begin : end - begin);
    if (names && isLast && measure(line, font).width > width) {
      // The shared bytes count from the start of the text, but the line starts at begin: 20 shared
      // bytes and a line from 12 leave 8. If the difference lies before the line, it is cut
      // plainly.
      const size_t same = names->sameBeginning(text);
      lines.push_back(shortenAlike(line, font, width, same > begin ? same - begin : 0));
    } else {
      lines.push_back(shorten(line, font, width));
    }
    if (isLast) std::replace(lines.back().begin(), lines.back().end(), '\n', ' ');
  }
  return lines;
}

bool fitsWrapped(std::string_view text, const FontSpec& font, double width, size_t mostLines) {
  // One line more than allowed is asked for: with 2 allowed, a third one shows that the text is
  // too long. Words wider than the line are ruled out first, because wrap() would shorten them.
  return widestWord(text, font) <= width && wrap(text, font, width, mostLines + 1).size() <= mostLines;
}

FontSpec fontOf(const ChartGraph& graph, ChartObject object) {
  constexpr LCID kPrimaryLanguage = 0x3FF, kJapanese = 0x11;
  // The Japanese font counts only if the user's primary language, the low 10 bits of the locale,
  // is Japanese and the graph has an entry for this object.
  const bool isJapanese =
      (userLocale() & kPrimaryLanguage) == kJapanese && graph.find(attribute::JapaneseFont.number, {object});
  const ChartFont stored = graph.get(isJapanese ? attribute::JapaneseFont : attribute::Font, {object});
  FontSpec font;
  // The stored name may fill its array without a final zero, so the length is bounded.
  font.face = repairText({stored.face, strnlen(stored.face, sizeof stored.face)});
  if (font.face.empty()) font.face = "Arial";
  font.pitchAndFamily = stored.pitchAndFamily;
  font.charSet = stored.charSet;
  // All that read FontSize ignore its sign.
  font.size = std::clamp(std::abs(double(graph.get(attribute::FontSize, {object}))) / kFontUnits,
                         kSmallestSize, kLargestSize);
  font.style = graph.get(attribute::FontStyle, {object});
  font.colour = graph.get(attribute::Colour, {object});
  return font;
}

}  // namespace vr::chartEngine
