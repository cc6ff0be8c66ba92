// A font gives each of its glyphs one character. Where that does not tell the text, the glyphs stand in a
// span that does. Readers take the characters of a line from left to right and turn those of right-to-left
// scripts around, so everything is written from left to right, also within a span.
#include "platform/print/pdf_glyphs.h"

#include <algorithm>
#include <cmath>

#include "platform/base/text.h"
#include "platform/print/pdf_writer.h"

namespace vr {
namespace {

// Characters that look alike and share a glyph; a search means the plain one.
char32_t searchedAs(char32_t c) {
  constexpr char32_t kHardSpace = 0xA0, kSoftHyphen = 0xAD;
  return c == kHardSpace ? ' ' : c == kSoftHyphen ? '-' : c;
}

class GlyphWriter {
 public:
  GlyphWriter(std::string& content, PdfFont& font, const GlyphRun& run, int dpi)
      : content_(content),
        font_(font),
        run_(run),
        unit_(1000 / (run.size * run.stretch)),
        tolerance_(dpi / 1440.0 * unit_) {}

  void writePlain() {
    const size_t start = content_.size();
    // Readers put letters together by lines and columns; those of a slanted text come apart.
    bool readable = run_.direction.x == 0 || run_.direction.y == 0;
    content_ += "[(";
    for (size_t i = 0; i < run_.glyphs.size(); ++i)
      readable &= appendGlyph(i, searchedAs(run_.characters[i]));
    content_ += ")]TJ ";
    if (!readable) makeSpan(start, run_.characters);
  }

  // Marks come last and say nothing: between the letters, their places would make readers part the word.
  void writeShaped() {
    std::vector<size_t> marks;
    for (const GlyphCluster& cluster : run_.clusters) {
      std::vector<size_t> letters;
      for (size_t i = cluster.firstGlyph; i < cluster.firstGlyph + cluster.glyphCount; ++i) {
        // A cluster keeps at least one letter, which stands for its characters.
        const bool isLastChance = letters.empty() && i + 1 == cluster.firstGlyph + cluster.glyphCount;
        (run_.face->advance(run_.glyphs[i]) || isLastChance ? letters : marks).push_back(i);
      }
      writeCluster(letters, run_.characters.subspan(cluster.firstCharacter, cluster.characterCount));
    }
    if (marks.empty()) return;
    const size_t start = content_.size();
    for (size_t mark : marks) showAlone(mark, 0);
    makeSpan(start, {});
  }

 private:
  // Answers whether the font has the glyph for this character. Always inlined, because it runs for each
  // letter of a report.
  [[gnu::always_inline]] bool appendGlyph(size_t i, char32_t character) {
    const PdfFont::Glyph& glyph = font_.use(run_.glyphs[i], character);
    const double wanted = run_.positions[i] * unit_;
    if (std::abs(wanted - pen_) > tolerance_) {
      content_ += ')';
      appendNumber(content_, pen_ - wanted, 0);  // TJ moves back by this number
      content_ += '(';
      pen_ = wanted;
    }
    content_.append(glyph.escaped, glyph.length);
    pen_ += glyph.width;
    return glyph.character == character;
  }

  bool showAlone(size_t i, char32_t character) {
    const double rise = run_.riseOf(i);
    if (rise) {
      appendNumber(content_, rise, 1);
      content_ += " Ts ";
    }
    content_ += "[(";
    const bool readable = appendGlyph(i, character);
    content_ += rise ? ")]TJ 0 Ts " : ")]TJ ";
    return readable;
  }

  void writeCluster(const std::vector<size_t>& letters, std::span<const char32_t> characters) {
    const size_t start = content_.size();
    if (letters.size() == 1) {
      if (showAlone(letters[0], characters[0]) && characters.size() == 1) return;
    } else {
      for (size_t letter : letters) showAlone(letter, 0);
    }
    std::vector<char32_t> fromLeft(characters.begin(), characters.end());
    if (run_.rightToLeft) std::ranges::reverse(fromLeft);
    makeSpan(start, fromLeft);
  }

  // Lets all that was written from `start` on stand for the characters.
  void makeSpan(size_t start, std::span<const char32_t> characters) {
    std::string text;
    for (char32_t character : characters) appendCharacter(text, searchedAs(character));
    content_.insert(start, "/Span<</ActualText" + pdfText(text) + ">>BDC ");
    content_ += "EMC ";
  }

  std::string& content_;
  PdfFont& font_;
  const GlyphRun& run_;
  const double unit_, tolerance_;  // A device unit, and a twip, in thousandths of an em.
  double pen_ = 0;
};

}  // namespace

void appendGlyphs(std::string& content, PdfFont& font, const GlyphRun& run, int dpi) {
  GlyphWriter writer(content, font, run, dpi);
  if (run.clusters.empty())
    writer.writePlain();
  else
    writer.writeShaped();
}

}  // namespace vr
