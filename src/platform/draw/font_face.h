// One face of a font file. Faces live as long as the program; any thread may use them.
#pragma once
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/path.h"

struct hb_face_t;
struct hb_font_t;

namespace vr {

class FontFace {
 public:
  FontFace(const FontFace&) = delete;
  std::string family;          // "Liberation Sans"
  std::string styleName;       // "Bold"
  std::string postScriptName;  // "LiberationSans-Bold"
  int weight = 400;
  bool italic = false, fixedPitch = false, serif = false, symbols = false;

  // In the font's own units, upwards. Descents are positive numbers below the baseline.
  int unitsPerEm = 1000;
  int ascent = 0, descent = 0;  // the cell, as the platform's text metrics have it
  int typographicAscent = 0, typographicDescent = 0, lineGap = 0;
  int capitalHeight = 0, averageWidth = 0, maximumWidth = 0;
  int underlinePosition = 0, underlineThickness = 0, strikeOutPosition = 0, strikeOutThickness = 0;
  double italicAngle = 0;  // degrees, negative leans to the right
  RectF box;               // around every glyph: top > bottom
  uint64_t codePages = 0;  // a bit for each Windows or OEM code page that it covers: OS/2 ulCodePageRange

  std::string_view file() const;                       // the whole font file
  unsigned indexInFile() const;                        // in a collection
  hb_face_t* harfbuzz() const { return face_.get(); }  // borrowed

  struct Letter {
    uint16_t glyph = 0;  // 0: the face lacks it
    uint16_t advance = 0;
  };
  Letter letter(char32_t c) const { return c < kCommon ? common_[c] : find(c); }
  std::span<const Letter> commonLetters() const { return common_; }  // by character, from 0
  int advance(uint32_t glyph) const;                                 // unhinted
  const Path& outline(uint32_t glyph) const;                         // y upwards

  // All faces in a file; those without outlines are left out.
  static std::vector<std::unique_ptr<FontFace>> open(const std::string& path);

 private:
  struct Free {
    void operator()(hb_face_t*) const;
    void operator()(hb_font_t*) const;
  };
  static constexpr char32_t kCommon = 0x500;  // Latin, Greek, Cyrillic
  explicit FontFace(std::unique_ptr<hb_face_t, Free>);
  void readTables();
  Letter find(char32_t) const;
  std::string name(unsigned id) const;

  std::unique_ptr<hb_face_t, Free> face_;
  std::unique_ptr<hb_font_t, Free> font_;
  std::vector<Letter> common_;
  mutable std::mutex lock_;
  mutable std::vector<std::unique_ptr<const Path>> outlines_;
};

}  // namespace vr
