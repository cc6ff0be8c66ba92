/*
 * Reads font files with HarfBuzz and keeps what drawing and measuring need from each face.
 * FontFace::open() makes one object for each usable face of a file, and its constructor reads the
 * names and measures from the tables and the glyphs of the first kCommon characters. Outlines are
 * fetched on first request and then kept, which is the one change after construction and needs the
 * lock. The HarfBuzz objects are made immutable, so they can be read from several threads.
 */
#include "platform/draw/font_face.h"

#include <hb-ot.h>
#include <hb.h>

#include <numeric>

#include "platform/draw/font_catalog.h"

namespace vr {
namespace {

// A table of a font file: big-endian numbers, 0 beyond its end.
class Table {
 public:
  // The table holds a reference to its blob, and bytes_ points into it. A missing table is an
  // empty blob, so all its numbers read as 0.
  Table(hb_face_t* face, hb_tag_t tag) : blob_(hb_face_reference_table(face, tag)) {
    unsigned length = 0;
    const char* data = hb_blob_get_data(blob_, &length);
    bytes_ = {data, length};
  }
  ~Table() { hb_blob_destroy(blob_); }
  // Two copies would both give back the one reference.
  Table(const Table&) = delete;
  int u8(size_t at) const { return at < bytes_.size() ? uint8_t(bytes_[at]) : 0; }
  // The high byte comes first: 0x01 0x90 is 400.
  int u16(size_t at) const { return u8(at) << 8 | u8(at + 1); }
  int i16(size_t at) const { return int16_t(u16(at)); }
  uint32_t u32(size_t at) const { return uint32_t(u16(at)) << 16 | uint32_t(u16(at + 2)); }
  bool empty() const { return bytes_.empty(); }

 private:
  hb_blob_t* blob_;
  std::string_view bytes_;
};

// HarfBuzz hands over an outline piece by piece; quadratic curves come as cubic ones.
hb_draw_funcs_t* drawFunctions() {
  // Made once, on first use, and shared by all faces. It has no state of its own: the path to fill
  // is passed with each call and arrives as "to".
  static hb_draw_funcs_t* const functions = [] {
    hb_draw_funcs_t* f = hb_draw_funcs_create();
    hb_draw_funcs_set_move_to_func(
        f,
        [](auto*, void* to, auto*, float x, float y, void*) {
          static_cast<Path*>(to)->moveTo({x, y});
        },
        nullptr, nullptr);
    hb_draw_funcs_set_line_to_func(
        f,
        [](auto*, void* to, auto*, float x, float y, void*) {
          static_cast<Path*>(to)->lineTo({x, y});
        },
        nullptr, nullptr);
    hb_draw_funcs_set_cubic_to_func(
        f,
        [](auto*, void* to, auto*, float ax, float ay, float bx, float by, float x, float y, void*) {
          static_cast<Path*>(to)->curveTo({ax, ay}, {bx, by}, {x, y});
        },
        nullptr, nullptr);
    hb_draw_funcs_set_close_path_func(
        f, [](auto*, void* to, auto*, void*) { static_cast<Path*>(to)->close(); }, nullptr, nullptr);
    hb_draw_funcs_make_immutable(f);
    return f;
  }();
  return functions;
}

// The same as FontFace::letter for each character from the blank on, but in a fraction of the time. Programs
// wait for it when they start.
void readLetters(hb_font_t* font, std::vector<FontFace::Letter>& letters) {
  constexpr unsigned kStep = sizeof(hb_codepoint_t);
  const auto count = unsigned(letters.size());
  std::vector<hb_codepoint_t> characters(count), glyphs(count);
  std::iota(characters.begin(), characters.end(), 0);
  // The call answers how many characters it found before the first one missing. Starting at 32
  // with 95 found, c becomes 127, the missing one, and ++c goes on at 128.
  for (unsigned c = ' '; c < count; ++c)  // Each call ends at a character that is missing.
    c += hb_font_get_nominal_glyphs(font, count - c, &characters[c], kStep, &glyphs[c], kStep);
  std::vector<hb_position_t> advances(count);
  hb_font_get_glyph_h_advances(font, count, glyphs.data(), kStep, advances.data(), sizeof(hb_position_t));
  for (unsigned c = ' '; c < count; ++c)
    if (glyphs[c] && glyphs[c] <= UINT16_MAX)
      letters[c] = {uint16_t(glyphs[c]), uint16_t(std::clamp(advances[c], 0, int(UINT16_MAX)))};
}

}  // namespace

void FontFace::Free::operator()(hb_face_t* face) const {
  hb_face_destroy(face);
}
void FontFace::Free::operator()(hb_font_t* font) const {
  hb_font_destroy(font);
}

std::vector<std::unique_ptr<FontFace>> FontFace::open(const std::string& path) {
  std::vector<std::unique_ptr<FontFace>> faces;
  hb_blob_t* blob = hb_blob_create_from_file_or_fail(path.c_str());
  if (!blob) return faces;
  hb_blob_make_immutable(blob);
  unsigned count = std::min(hb_face_count(blob), 64u);
  for (unsigned i = 0; i < count; ++i) {
    std::unique_ptr<hb_face_t, Free> face(hb_face_create(blob, i));
    Table trueType(face.get(), HB_TAG('g', 'l', 'y', 'f')),
        postScript(face.get(), HB_TAG('C', 'F', 'F', ' '));
    // Faces without glyphs or without a table of outlines are passed over, such as those that hold
    // only bitmaps. The list may thus be empty for a file that could be read.
    if (hb_face_get_glyph_count(face.get()) && !(trueType.empty() && postScript.empty()))
      faces.emplace_back(new FontFace(std::move(face)));
  }
  // Each face holds its own reference to the blob, so the file's data lives on with them.
  hb_blob_destroy(blob);
  return faces;
}

FontFace::FontFace(std::unique_ptr<hb_face_t, Free> face) : face_(std::move(face)) {
  hb_face_make_immutable(face_.get());
  font_.reset(hb_font_create(face_.get()));  // at the font's own units
  hb_font_make_immutable(font_.get());
  readTables();
  // One empty slot for each glyph. The size does not change later, so outline() can test a glyph
  // against it.
  outlines_.resize(hb_face_get_glyph_count(face_.get()));
  // Must be sized first, because readLetters() takes the number of characters from it.
  common_.resize(kCommon);
  readLetters(font_.get(), common_);
}

// Numbers such as 62 are places in a font file's tables. Most of what these lack is guessed from the em.
void FontFace::readTables() {
  Table os2(face_.get(), HB_TAG('O', 'S', '/', '2')), hhea(face_.get(), HB_TAG('h', 'h', 'e', 'a')),
      head(face_.get(), HB_TAG('h', 'e', 'a', 'd')), post(face_.get(), HB_TAG('p', 'o', 's', 't'));
  enum { Italic = 1, Bold = 0x20, FamilyClassSymbols = 12, PanoseText = 2, PanoseFixedPitch = 9 };
  family = name(HB_OT_NAME_ID_FONT_FAMILY);
  styleName = name(HB_OT_NAME_ID_FONT_SUBFAMILY);
  postScriptName = name(HB_OT_NAME_ID_POSTSCRIPT_NAME);
  unitsPerEm = int(hb_face_get_upem(face_.get()));
  weight = std::clamp(os2.u16(4) ? os2.u16(4) : 400, 100, 900);
  // The bold flag outranks a light number: 400 with the flag set becomes 700, so closest() can
  // tell the two styles apart.
  if (os2.u16(62) & Bold && weight < kBoldWeight) weight = 700;  // Some Noto families call both styles 400.
  italic = os2.u16(62) & Italic || head.u16(44) & 2;
  fixedPitch = post.u32(12) != 0 || (os2.u8(32) == PanoseText && os2.u8(35) == PanoseFixedPitch);
  int familyClass = os2.u8(30);
  serif = (familyClass >= 1 && familyClass <= 7) || (!familyClass && os2.u8(33) >= 2 && os2.u8(33) <= 10);
  symbols = familyClass == FamilyClassSymbols || os2.u32(78) >> 31;
  // The hhea table stores the descent as a negative number, so its sign is turned: -431 becomes
  // 431.
  ascent = os2.empty() ? hhea.i16(4) : os2.u16(74);
  descent = os2.empty() ? -hhea.i16(6) : os2.u16(76);
  typographicAscent = hhea.i16(4);
  typographicDescent = -hhea.i16(6);
  lineGap = hhea.i16(8);
  // The height of capitals is there only from version 2 of the table on. Otherwise 7/10 of the em
  // is taken, 700 of 1000.
  capitalHeight = os2.u16(0) >= 2 ? os2.i16(88) : unitsPerEm * 7 / 10;
  averageWidth = os2.i16(2) > 0 ? os2.i16(2) : unitsPerEm / 2;
  maximumWidth = hhea.u16(10);
  underlineThickness = post.i16(10) > 0 ? post.i16(10) : unitsPerEm / 20;
  // Liberation Sans Bold has its line right at the baseline, where it would touch the letters.
  underlinePosition = std::min<int>(post.i16(8), -underlineThickness * 2 / 5);
  strikeOutPosition = os2.i16(28) > 0 ? os2.i16(28) : unitsPerEm / 4;
  strikeOutThickness = os2.i16(26) > 0 ? os2.i16(26) : underlineThickness;
  // A fixed-point number with 16 bits for the fraction: 0xFFF40000 is -12 degrees.
  italicAngle = int32_t(post.u32(4)) / 65536.0;
  // In a font y grows upwards, so the top is the larger number.
  box = {double(head.i16(36)), double(head.i16(42)), double(head.i16(40)), double(head.i16(38))};
  // Both words become one number, in which describe() tests the bits of kCharSets; bit 32 is the
  // lowest of the second word.
  codePages = os2.u32(78) | uint64_t(os2.u32(82)) << 32;
  // Keeps the height of a line above 0 for fonts with useless numbers: an em of 1000 gives 800 and
  // 200.
  if (ascent + descent <= 0) {
    ascent = unitsPerEm * 4 / 5;
    descent = unitsPerEm / 5;
  }
}

std::string FontFace::name(unsigned id) const {
  char text[256];
  unsigned size = sizeof text;
  // HarfBuzz sets size to the length it wrote. A name that is missing comes back empty, one longer
  // than the buffer is cut.
  hb_ot_name_get_utf8(face_.get(), hb_ot_name_id_t(id), HB_LANGUAGE_INVALID, &size, text);
  return {text, size};
}

// These are the bytes of the whole file. In a collection indexInFile() tells which face is meant.
// The view is good as long as this object lives.
std::string_view FontFace::file() const {
  hb_blob_t* blob = hb_face_reference_blob(face_.get());
  unsigned length = 0;
  const char* data = hb_blob_get_data(blob, &length);
  hb_blob_destroy(blob);  // the face keeps it
  return {data, length};
}

unsigned FontFace::indexInFile() const {
  return hb_face_get_index(face_.get());
}

FontFace::Letter FontFace::find(char32_t c) const {
  hb_codepoint_t glyph = 0;
  if (!hb_font_get_nominal_glyph(font_.get(), c, &glyph) || !glyph || glyph > UINT16_MAX) return {};
  return {uint16_t(glyph), uint16_t(advance(glyph))};
}

// Negative advances count as 0, and the upper limit is what a Letter can hold.
int FontFace::advance(uint32_t glyph) const {
  return std::clamp(hb_font_get_glyph_h_advance(font_.get(), glyph), 0, int(UINT16_MAX));
}

const Path& FontFace::outline(uint32_t glyph) const {
  static const Path none;
  std::lock_guard guard(lock_);
  if (glyph >= outlines_.size()) return none;
  auto& kept = outlines_[glyph];
  // A blank has an empty path but still fills its slot, so it is not fetched again. A path is
  // never replaced once it is there, so the reference stays good after the lock is released.
  if (!kept) {
    auto path = std::make_unique<Path>();
    hb_font_get_glyph_shape(font_.get(), glyph, drawFunctions(), path.get());
    kept = std::move(path);
  }
  return *kept;
}

}  // namespace vr
