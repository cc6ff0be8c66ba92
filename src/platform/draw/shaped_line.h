// A line of text that is not plain (scripts.h), in its order on the page and with its glyphs.
//
// It is shaped word by word. Spaces, digits, punctuation and Latin letters between the words keep the glyphs
// and widths that they have in plain text, so a line is as wide as its words are when measured one by one.
// The line's direction is that of its first letter.
#pragma once
#include "platform/draw/scripts.h"
#include "platform/draw/target.h"

namespace vr {

class ShapedLine {
 public:
  // The text must outlive the line. `em` is the width of an em, in the unit of all other lengths.
  ShapedLine(const FontFace&, std::string_view text, double em);

  // Widens every cluster, and spaces by some more.
  void addSpacing(double afterCluster, double afterSpace);
  // Sets the widths as CDC::ExtTextOut takes them, times `scale`. A shaped word gets the sum for its
  // characters and keeps its proportions, so that rounded advances do not tear joined letters apart.
  void setAdvances(const int32_t* advances, double scale);

  double width() const;
  // Answers for each byte the width of the text up to the end of its cluster, in the order of reading.
  std::vector<double> ends() const;
  // Draws from the left. `look` has the line's origin, and all of a run that does not depend on the text.
  void draw(const GlyphRun& look, DrawTarget&) const;

 private:
  struct Glyph {
    uint32_t number;
    double x;     // from the left edge of its cluster
    double rise;  // ems
  };
  struct Cluster {
    size_t from, to;  // bytes
    size_t firstGlyph, glyphCount;
    double width;
  };
  // Clusters that were shaped together, or a single plain one.
  struct Word {
    const FontFace* face;  // null: nothing to draw
    size_t firstCluster, clusterCount;
    bool shaped = false;
    TextDirection direction = TextDirection::LeftToRight;
  };

  void addRun(const DirectedRun&);
  void addPlain(size_t from, size_t to);
  void addShaped(const DirectedRun& word, const FontFace&);
  std::span<const Cluster> clustersOf(const Word& word) const {
    return std::span(clusters_).subspan(word.firstCluster, word.clusterCount);
  }
  double drawWords(std::span<const Word>, GlyphRun, DrawTarget&) const;

  const FontFace& face_;
  std::string_view text_;
  double em_;
  // The three lists are ordered from left to right.
  std::vector<Word> words_;
  std::vector<Cluster> clusters_;
  std::vector<Glyph> glyphs_;
};

}  // namespace vr
