/*
 * Turns a line into words, clusters and glyphs from left to right, then measures, respaces and
 * draws them. The constructor takes the directed runs in visual order and cuts each into pieces in
 * reading order, which are reversed where the run goes from right to left. Plain pieces get a
 * single glyph from the plain font path, the others go through HarfBuzz with a face that covers
 * them. Words refer to ranges of clusters, and clusters to ranges of glyphs and of bytes in the
 * text. Spacing and given advances change only the widths of clusters, so they must be set before
 * measuring or drawing.
 */
#include "platform/draw/shaped_line.h"

#include <hb.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>

#include "platform/base/text.h"
#include "platform/draw/plain_glyph.h"

namespace vr {
namespace {

char32_t firstCharacterOf(std::string_view text) {
  size_t at = 0;
  return nextCharacter(text, at);
}

// Answers the script of the first character that belongs to one.
hb_script_t scriptOf(std::string_view text) {
  for (size_t at = 0; at < text.size();) {
    const hb_script_t script = hb_unicode_script(hb_unicode_funcs_get_default(), nextCharacter(text, at));
    // Punctuation, digits and accents are shared between scripts and decide nothing, so the search
    // goes on behind them.
    if (script != HB_SCRIPT_COMMON && script != HB_SCRIPT_INHERITED) return script;
  }
  return HB_SCRIPT_COMMON;
}

// Tells whether the cluster is shaped together with its neighbours. A Latin letter with accents is not.
bool joinsNeighbours(std::string_view cluster) {
  const char32_t base = firstCharacterOf(cluster);
  // Only the base counts: "e" with an accent needs shaping as a cluster, but its "e" does not, so
  // it stays a word of its own.
  return needsShaping(base) && !isInvisible(base);
}

// Answers where the word ends that begins there: behind one cluster, or behind all that join in one script.
size_t wordEnd(std::string_view text, size_t start) {
  size_t end = clusterEnd(text, start);
  if (!joinsNeighbours(text.substr(start))) return end;
  hb_script_t script = scriptOf(text.substr(start, end - start));
  while (end < text.size() && joinsNeighbours(text.substr(end))) {
    const size_t next = clusterEnd(text, end);
    const hb_script_t own = scriptOf(text.substr(end, next - end));
    // A word that began with shared characters takes the script of the first cluster that has one.
    // From then on another script ends the word, since a buffer is shaped with one script.
    if (script == HB_SCRIPT_COMMON) script = own;
    if (own != HB_SCRIPT_COMMON && own != script) break;
    end = next;
  }
  return end;
}

// Answers the characters that a face needs for the word. Letters and accents are composed where they can be,
// as shaping will do: many fonts have accented letters but no accents.
std::u32string neededCharacters(std::string_view word) {
  UErrorCode status = U_ZERO_ERROR;
  icu::UnicodeString text = icu::UnicodeString::fromUTF8(word);
  // If the composer is not available, the characters are checked uncomposed. Otherwise "e" and
  // U+0301 become U+00E9, and a face with only that letter will do.
  if (const auto* composer = icu::Normalizer2::getNFCInstance(status))
    text = composer->normalize(text, status);
  std::u32string needed;
  // Steps by whole characters, as those beyond U+FFFF take two units. Ignorable ones such as
  // joiners are left out, so that a face is not refused for lacking them.
  for (int32_t i = 0; i < text.length(); i = text.moveIndex32(i, 1))
    if (!u_hasBinaryProperty(text.char32At(i), UCHAR_DEFAULT_IGNORABLE_CODE_POINT))
      needed += char32_t(text.char32At(i));
  return needed;
}

// Answers a face that has the whole word, the wanted one if it does; null if none is found.
const FontFace* faceForWord(const FontFace& wanted, std::string_view word) {
  const std::u32string needed = neededCharacters(word);
  auto hasAll = [&](const FontFace& face) {
    return std::ranges::all_of(needed, [&](char32_t c) { return face.letter(c).glyph != 0; });
  };
  if (hasAll(wanted)) return &wanted;
  // The null entry makes the search pass over characters without a fallback. The others keep a
  // face that failed from being tested again.
  std::vector<const FontFace*> tried{nullptr};
  for (char32_t c : needed) {
    const FontFace* other = fallbackFace(c, wanted);
    if (std::ranges::count(tried, other)) continue;
    if (hasAll(*other)) return other;
    tried.push_back(other);
  }
  return nullptr;
}

// A cluster that no face has whole takes the face of its base.
const FontFace& faceForCluster(const FontFace& wanted, std::string_view cluster) {
  const FontFace* face = faceForWord(wanted, cluster);
  if (!face) face = plainGlyphOf(wanted, firstCharacterOf(cluster)).face;
  return face ? *face : wanted;
}

using ShapingBuffer = std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)>;

// Answers the glyphs from left to right, in the face's units. Each names the first byte of its cluster.
// No language is set: the glyphs must not follow the process's locale.
ShapingBuffer shapeWord(const FontFace& face, std::string_view line, const DirectedRun& word) {
  ShapingBuffer buffer(hb_buffer_create(), hb_buffer_destroy);
  hb_buffer_t* raw = buffer.get();
  // The buffer gets the whole line with the word's range, so HarfBuzz sees the characters around
  // the word as context, and cluster numbers are byte offsets in the line rather than in the word.
  hb_buffer_add_utf8(raw, line.data(), int(line.size()), unsigned(word.from), int(word.to - word.from));
  hb_buffer_set_direction(raw,
                          word.direction == TextDirection::RightToLeft ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
  hb_buffer_set_script(raw, scriptOf(line.substr(word.from, word.to - word.from)));
  hb_buffer_set_flags(raw, HB_BUFFER_FLAG_REMOVE_DEFAULT_IGNORABLES);

  // Shaping may merge our clusters, but must not part them.
  size_t start = word.from, end = word.from;
  for (hb_glyph_info_t& character :
       std::span(hb_buffer_get_glyph_infos(raw, nullptr), hb_buffer_get_length(raw))) {
    // Before shaping the characters are still in reading order, so their offsets ascend. Each
    // takes the offset where its cluster begins: a base at 4 and its accent at 6 both get 4.
    if (character.cluster >= end) {
      start = character.cluster;
      end = clusterEnd(line, start);
    }
    character.cluster = uint32_t(start);
  }

  // No scale is set, so HarfBuzz uses the units per em of the face, by which addShaped divides.
  const std::unique_ptr<hb_font_t, decltype(&hb_font_destroy)> font(hb_font_create(face.harfbuzz()),
                                                                    hb_font_destroy);
  hb_shape(font.get(), raw, nullptr, 0);
  // Without memory the word stays invisible, with no width.
  if (!hb_buffer_allocation_successful(raw)) hb_buffer_clear_contents(raw);
  return buffer;
}

}  // namespace

ShapedLine::ShapedLine(const FontFace& face, std::string_view text, double em)
    : face_(face), text_(text), em_(em) {
  // The runs come from left to right, and each is appended behind the one before, which gives the
  // three lists their order.
  for (const DirectedRun& run : visualRuns(text)) addRun(run);
}

void ShapedLine::addRun(const DirectedRun& run) {
  const bool backwards = run.direction == TextDirection::RightToLeft;
  // The text is cut at the end of the run but not at its start: no word or cluster can reach into
  // the next run, and offsets still count from the start of the line.
  const std::string_view text = text_.substr(0, run.to);
  struct Piece {
    size_t from, to;
    const FontFace* face;  // null: it is plain
  };
  std::vector<Piece> pieces;
  for (size_t from = run.from; from < run.to; from = pieces.back().to) {
    const size_t to = wordEnd(text, from);
    const std::string_view word = text.substr(from, to - from);
    // A bracket in a run from right to left is shaped although it is otherwise plain, because
    // shaping swaps in the mirrored glyph: "(" must look like ")" there. A plain piece is a single
    // character.
    if (!needsShaping(word) && !(backwards && u_isMirrored(UChar32(firstCharacterOf(word))))) {
      pieces.push_back({from, to, nullptr});
    } else if (const FontFace* face = faceForWord(face_, word)) {
      pieces.push_back({from, to, face});
    } else {
      // No face has the whole word, so each cluster finds its own face and is shaped by itself.
      for (size_t at = from; at < to; at = pieces.back().to) {
        const size_t end = clusterEnd(text, at);
        pieces.push_back({at, end, &faceForCluster(face_, text.substr(at, end - at))});
      }
    }
  }
  // Pieces were collected in reading order, but the lists need the last one read at the left.
  if (backwards) std::ranges::reverse(pieces);
  for (const Piece& piece : pieces) {
    if (piece.face)
      addShaped({piece.from, piece.to, run.direction}, *piece.face);
    else
      addPlain(piece.from, piece.to);
  }
}

void ShapedLine::addPlain(size_t from, size_t to) {
  const PlainGlyph plain = plainGlyphOf(face_, firstCharacterOf(text_.substr(from)));
  // The indexes are the sizes of the lists before the new entries are pushed, so the word, its
  // cluster and its glyph must be added in step.
  words_.push_back({plain.face, clusters_.size(), 1});
  clusters_.push_back({from, to, glyphs_.size(), 1, plain.advance * em_});
  glyphs_.push_back({plain.glyph, 0, 0});
}

void ShapedLine::addShaped(const DirectedRun& word, const FontFace& face) {
  const ShapingBuffer buffer = shapeWord(face, text_, word);
  unsigned count = 0;
  const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
  const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
  const double unit = 1.0 / face.unitsPerEm;
  const size_t first = clusters_.size();
  // A word without glyphs, such as one of ignorable characters alone, still gets a cluster of no
  // width, so that its bytes stay accounted for.
  if (!count) clusters_.push_back({word.from, word.to, glyphs_.size(), 0, 0});
  for (unsigned i = 0; i < count; ++i) {
    // A new cluster starts where the number changes. Its end is provisional and is corrected
    // below.
    if (!i || glyphs[i].cluster != glyphs[i - 1].cluster)
      clusters_.push_back({glyphs[i].cluster, word.to, glyphs_.size(), 0, 0});
    Cluster& cluster = clusters_.back();
    // The offset is added to the advances of the glyphs before it in the cluster. With 1000 units
    // per em and an em of 20, an advance of 500 is 10. The rise stays in ems until drawing.
    glyphs_.push_back(
        {glyphs[i].codepoint, cluster.width + places[i].x_offset * unit * em_, places[i].y_offset * unit});
    cluster.width += places[i].x_advance * unit * em_;
    ++cluster.glyphCount;
  }

  // A cluster ends where the one begins that is read next.
  const bool backwards = word.direction == TextDirection::RightToLeft;
  // The cluster read first is the rightmost one in a word from right to left. It is stretched back
  // to the word's start in case the characters there left no glyph.
  clusters_[backwards ? clusters_.size() - 1 : first].from = word.from;
  // For a word of bytes 0 to 6 from right to left, clusters beginning at 4, 2 and 0 get the ends
  // 6, 4 and 2. The cluster read last keeps the end of the word.
  for (size_t i = first; i + 1 < clusters_.size(); ++i) {
    if (backwards)
      clusters_[i + 1].to = clusters_[i].from;
    else
      clusters_[i].to = clusters_[i + 1].from;
  }
  words_.push_back({count ? &face : nullptr, first, clusters_.size() - first, true, word.direction});
}

void ShapedLine::addSpacing(double afterCluster, double afterSpace) {
  // Clusters without glyphs get no spacing, or invisible characters would leave gaps.
  for (Cluster& cluster : clusters_)
    if (cluster.glyphCount) cluster.width += afterCluster + (text_[cluster.from] == ' ' ? afterSpace : 0);
}

void ShapedLine::setAdvances(const int32_t* advances, double scale) {
  for (const Word& word : words_) {
    const std::span<Cluster> clusters = std::span(clusters_).subspan(word.firstCluster, word.clusterCount);
    double natural = 0, given = 0;
    for (const Cluster& cluster : clusters) {
      natural += cluster.width;
      // There is an advance for each byte, but only the one at the first byte of a character is
      // read.
      for (size_t at = cluster.from; at < cluster.to; nextCharacter(text_, at)) given += advances[at] * scale;
    }
    // Natural widths of 6 and 2 with a given sum of 12 become 9 and 3. Without any natural width
    // the sum is shared equally.
    for (Cluster& cluster : clusters)
      cluster.width = given * (natural > 0 ? cluster.width / natural : 1.0 / double(clusters.size()));
  }
}

double ShapedLine::width() const {
  double sum = 0;
  for (const Cluster& cluster : clusters_) sum += cluster.width;
  return sum;
}

std::vector<double> ShapedLine::ends() const {
  std::vector<double> ends(text_.size());
  // The width is put at the cluster's first byte and the others stay 0, so the running sum repeats
  // over its bytes: widths 5 for bytes 0 to 2 and 4 for byte 2 give 5, 5, 9.
  for (const Cluster& cluster : clusters_) ends[cluster.from] += cluster.width;
  for (size_t i = 1; i < ends.size(); ++i) ends[i] += ends[i - 1];
  return ends;
}

void ShapedLine::draw(const GlyphRun& look, DrawTarget& target) const {
  GlyphRun run = look;
  for (size_t from = 0, to = 0; from < words_.size(); from = to) {
    // Neighbouring plain words of the same face are gathered into one run, while a shaped word is
    // drawn by itself.
    const Word& first = words_[to++];
    while (!first.shaped && to < words_.size() && !words_[to].shaped && words_[to].face == first.face) ++to;
    // The origin moves along the baseline by the width drawn. drawWords fills in a copy of the
    // run, so the clusters and rises of a shaped word do not carry over to the next.
    run.origin =
        run.origin + run.direction * drawWords(std::span(words_).subspan(from, to - from), run, target);
  }
}

// Draws a shaped word, or plain ones of one face, as one run. Answers its width.
double ShapedLine::drawWords(std::span<const Word> words, GlyphRun run, DrawTarget& target) const {
  const Word& first = words.front();
  std::vector<uint32_t> glyphs;
  std::vector<double> positions, rises;
  std::vector<char32_t> characters;
  std::vector<GlyphCluster> clusters;
  run.width = 0;
  for (const Word& word : words)
    for (const Cluster& cluster : clustersOf(word)) {
      const size_t firstCharacter = characters.size();
      for (size_t at = cluster.from; at < cluster.to;) characters.push_back(nextCharacter(text_, at));
      clusters.push_back({glyphs.size(), cluster.glyphCount, firstCharacter,
                          characters.size() - firstCharacter, cluster.width});
      for (const Glyph& glyph : std::span(glyphs_).subspan(cluster.firstGlyph, cluster.glyphCount)) {
        glyphs.push_back(glyph.number);
        // Positions count from the start of the run, not of the cluster.
        positions.push_back(run.width + glyph.x);
        rises.push_back(glyph.rise * run.size);
      }
      run.width += cluster.width;
    }
  run.face = first.face;
  run.glyphs = glyphs;
  run.positions = positions;
  run.characters = characters;
  // Plain words have one glyph for each character in order, so they need neither clusters nor
  // rises.
  if (first.shaped) {
    run.rises = rises;
    run.clusters = clusters;
    run.rightToLeft = first.direction == TextDirection::RightToLeft;
  }
  // Without a face nothing is drawn, but the width is still answered so that what follows keeps
  // its place.
  if (run.face) target.text(run);
  return run.width;
}

}  // namespace vr
