// A font in a PDF: glyphs by their numbers in the font file, only those that are used, and the characters
// they stand for.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/draw/font_face.h"

struct FT_FaceRec_;

namespace vr {

class PdfWriter;

class PdfFont {
 public:
  struct Glyph {
    char32_t character = 0;
    uint16_t code = 0;   // The glyph's number; in fonts that number their characters themselves, that number.
    double width = 0;    // thousandths of an em
    char escaped[4];     // the code as it stands between brackets
    uint8_t length = 0;  // The length of `escaped`; 0 while the glyph is not used.
  };

  PdfFont(const FontFace&, int number);
  // The glyph for a character. It may stand for another one already: then the text must say its characters
  // itself. Character 0 is for a glyph that stands for none alone.
  const Glyph& use(uint32_t glyph, char32_t character) {
    return glyph < glyphs_.size() && glyphs_[glyph].character ? glyphs_[glyph] : add(glyph, character);
  }
  bool write(PdfWriter&) const;  // Answers false if the memory is full.

  const int number;  // The number of its object in the PDF.

 private:
  struct Close {
    void operator()(FT_FaceRec_*) const;
  };

  const Glyph& add(uint32_t glyph, char32_t character);
  std::string subset() const;
  std::string characterMap() const;

  const FontFace& face_;
  bool postScript_;  // cubic outlines in the format CFF, else TrueType
  std::unique_ptr<FT_FaceRec_, Close> ownNumbers_;  // null unless the font numbers its characters itself
  std::vector<Glyph> glyphs_;
};

}  // namespace vr
