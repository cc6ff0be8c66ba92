// Measuring and drawing text.
#include <cmath>
#include <numbers>

#include "platform/base/text.h"
#include "platform/draw/advances.h"
#include "platform/draw/dc_state.h"
#include "platform/draw/plain_glyph.h"
#include "platform/draw/shaped_line.h"

namespace vr {
namespace {

constexpr double kDefaultCell = 16.0 / 96;  // inches; what a font without a height gets
constexpr double kSlant = 0.2126;           // A face that lacks an italic is slanted by 12 degrees.
constexpr double kBold = 1.0 / 32;          // ems that outlines of a face without a bold grow by
constexpr double kUnseen = 0.01;            // ems by which a line may stand out of its box

// What SetTextCharacterExtra and SetTextJustification add, in device units.
struct Spacing {
  double character, space;
  explicit Spacing(const CDC::State& s)
      : character(s.v.characterExtra * s.scaleX),
        space(s.v.justifiedSpaces ? double(s.v.spaceExtra) / s.v.justifiedSpaces * s.scaleX : 0) {}
  double after(char32_t c) const { return c == ' ' ? character + space : character; }
};

// Most characters are one byte.
inline char32_t characterAt(std::string_view text, size_t& at) {
  return uint8_t(text[at]) < 0x80 ? char32_t(text[at++]) : nextCharacter(text, at);
}

// Plain text pays nothing for shaping: its loops go on until they meet a character that ends them.
inline bool endsPlainText(char32_t c) {
  // Greek and Cyrillic letters need no shaping: scripts.cpp says the same, but takes longer.
  constexpr char32_t kFirstMark = 0x300, kGreek = 0x370, kCyrillicMarks = 0x483;
  return c >= kFirstMark && (c < kGreek || c >= kCyrillicMarks) && needsShaping(c);
}

// Shapes a text that is not plain, in device units. Advances that are given replace the context's spacing.
ShapedLine shapedLine(const CDC::State& s, const DeviceFont& font, std::string_view text,
                      const int32_t* advances = nullptr) {
  ShapedLine line(*font.choice.face, text, font.em * font.stretch);
  Spacing spacing(s);
  if (advances)
    line.setAdvances(advances, s.scaleX);
  else
    line.addSpacing(spacing.character, spacing.space);
  return line;
}

// Fills the context's buffers with the glyphs of a plain text and their places. Answers its width, or nothing
// if the text turns out not to be plain.
std::optional<double> placePlainText(CDC::State& s, const DeviceFont& font, std::string_view text,
                                     const int32_t* advances) {
  auto& t = s.text;
  t.glyphs.resize(text.size());
  t.positions.resize(text.size());
  t.characters.resize(text.size());
  t.faces.resize(text.size());
  size_t count = 0;
  double width = 0, scale = font.em * font.stretch;
  int64_t given = 0;
  Spacing spacing(s);
  for (size_t i = 0; i < text.size();) {
    size_t first = i;
    char32_t c = characterAt(text, i);
    if (endsPlainText(c)) return {};
    PlainGlyph g = plainGlyphOf(*font.choice.face, c);
    if (g.face) {
      t.glyphs[count] = g.glyph;
      t.positions[count] = width;
      t.characters[count] = c;
      t.faces[count] = g.face;
      ++count;
    }
    if (advances)
      width = double(given += advances[first]) * s.scaleX;
    else
      width += g.advance * scale + spacing.after(c);
  }
  t.faces.resize(count);
  return width;
}

// Draws what placePlainText has placed, a run for each face. The run comes with the origin of the text.
void drawPlainText(CDC::State& s, GlyphRun& run, double width) {
  auto& t = s.text;
  const PointF origin = run.origin;
  const size_t count = t.faces.size();
  for (size_t from = 0, to = 0; from < count; from = to) {
    while (to < count && t.faces[to] == t.faces[from]) ++to;
    double start = t.positions[from], end = to < count ? t.positions[to] : width;
    for (size_t i = from; i < to; ++i) t.positions[i] -= start;
    run.face = t.faces[from];
    run.origin = origin + run.direction * start;
    run.width = end - start;
    run.glyphs = {&t.glyphs[from], to - from};
    run.positions = {&t.positions[from], to - from};
    run.characters = {&t.characters[from], to - from};
    s.out().text(run);
  }
}

int32_t whole(double v) {
  return int32_t(std::clamp(std::floor(v + 0.5), -2e9, 2e9));
}

}  // namespace

void Advances::addRare(Sum& sum, char32_t c) const {
  if (!face_) return;
  if (FontFace::Letter letter = face_->letter(c); letter.glyph)
    sum.units += letter.advance;
  else
    sum.ems += plainGlyphOf(*face_, c).advance;
}

Advances::Sum Advances::sumOf(std::string_view text) const {
  Sum sum;
  for (size_t at = 0; at < text.size();) {
    const char32_t c = characterAt(text, at);
    if (endsPlainText(c) && face_) return {.ems = ShapedLine(*face_, text, 1).width()};
    add(sum, c);
  }
  return sum;
}

const DeviceFont& CDC::State::font() {
  if (deviceFont) return *deviceFont;
  DeviceFont f;
  f.choice = chooseFace(v.font);
  const FontFace& face = *f.choice.face;
  double units = face.unitsPerEm, cellUnits = face.ascent + face.descent;
  double pageX = std::abs(double(v.viewportExt.cx) / v.windowExt.cx),
         pageY = std::abs(double(v.viewportExt.cy) / v.windowExt.cy);
  double em = v.font.height < 0   ? -double(v.font.height) * pageY
              : v.font.height > 0 ? v.font.height * units / cellUnits * pageY
                                  : kDefaultCell * v.dpiY * units / cellUnits;
  // Text stands upright whatever way the axes of the page point; it turns with its own angle and the world.
  double mirrorX = double(v.viewportExt.cx) / v.windowExt.cx < 0 ? -1 : 1,
         mirrorY = double(v.viewportExt.cy) / v.windowExt.cy < 0 ? -1 : 1;
  auto turned = [&](PointF p) {
    PointF w = PointF{v.world.a * p.x * mirrorX + v.world.c * p.y * mirrorY,
                      v.world.b * p.x * mirrorX + v.world.d * p.y * mirrorY};
    w = {w.x * mirrorX, w.y * mirrorY};
    return PointF{v.place.a * w.x + v.place.c * w.y, v.place.b * w.x + v.place.d * w.y};
  };
  double angle = v.font.escapement * std::numbers::pi / 1800;
  PointF along = turned({std::cos(angle), -std::sin(angle)}),
         down = turned({std::sin(angle), std::cos(angle)});
  double length = std::hypot(along.x, along.y), height = std::hypot(down.x, down.y);
  if (length > 0 && height > 0) {
    f.along = along * (1 / length);
    f.down = down * (1 / height);
    f.stretch = length / height;
    em *= height;
  }
  if (v.font.width) {
    double natural = face.averageWidth / units * em / height;
    f.stretch *= std::abs(double(v.font.width)) * pageX / std::max(natural, 1e-9);
  }
  f.em = em;
  f.ascent = face.ascent / units * em;
  f.descent = face.descent / units * em;
  return deviceFont.emplace(f);
}

LOGFONT CDC::SelectFont(const LOGFONT& font) {
  if (font == s_->v.font) return font;
  s_->deviceFont.reset();
  return std::exchange(s_->v.font, font);
}
const LOGFONT& CDC::GetFont() const {
  return s_->v.font;
}
std::string CDC::GetTextFace() const {
  return faceNameFor(s_->v.font);
}
uint32_t CDC::SetTextAlign(uint32_t align) {
  return std::exchange(s_->v.align, align);
}
void CDC::SetTextJustification(int32_t extra, int32_t spaces) {
  s_->v.spaceExtra = extra;
  s_->v.justifiedSpaces = spaces;
}
int32_t CDC::SetTextCharacterExtra(int32_t extra) {
  return std::exchange(s_->v.characterExtra, extra);
}

static int32_t cellHeight(const CDC::State& s, const DeviceFont& font) {
  if (s.v.font.height > 0) return s.v.font.height;
  return whole(font.ascent / s.scaleY) + whole(font.descent / s.scaleY);
}

Size CDC::GetTextExtent(std::string_view text) const {
  if (const Spacing spacing(*s_); spacing.character || spacing.space) {
    std::vector<int32_t> ends;
    return GetTextExtentEx(text, ends);
  }
  const DeviceFont& font = s_->font();
  const Advances advances(*font.choice.face, font.em * font.stretch);
  return {whole(advances.exactWidth(advances.sumOf(text)) / s_->scaleX), cellHeight(*s_, font)};
}

Size CDC::GetTextExtentEx(std::string_view text, std::vector<int32_t>& ends) const {
  ends.resize(text.size());
  const double toLogical = 1 / s_->scaleX;
  const DeviceFont& font = s_->font();
  const Advances advances(*font.choice.face, font.em * font.stretch);
  const Spacing spacing(*s_);
  Advances::Sum sum;
  double extra = 0;
  for (size_t at = 0, filled = 0; at < text.size();) {
    const char32_t c = characterAt(text, at);
    if (endsPlainText(c)) {
      std::ranges::transform(shapedLine(*s_, font, text).ends(), ends.begin(),
                             [&](double end) { return whole(end * toLogical); });
      break;
    }
    advances.add(sum, c);
    extra += spacing.after(c);
    const int32_t end = whole((advances.exactWidth(sum) + extra) * toLogical);
    while (filled < at) ends[filled++] = end;
  }
  return {ends.empty() ? 0 : ends.back(), cellHeight(*s_, font)};
}

Advances CDC::GetAdvances() const {
  const DeviceFont& font = s_->font();
  return {*font.choice.face, font.em * font.stretch / s_->scaleX};
}

TEXTMETRIC CDC::GetTextMetrics() const {
  // Families in the high four bits; the low ones: 1 varying widths, 2 outlines, 4 TrueType.
  enum : uint8_t {
    Varying = 1,
    Outlines = 2,
    TrueType = 4,
    Roman = 0x10,
    Swiss = 0x20,
    Modern = 0x30,
    Decorative = 0x50
  };
  const DeviceFont& font = s_->font();
  const FontFace& face = *font.choice.face;
  const LOGFONT& wanted = s_->v.font;
  double unitY = font.em / face.unitsPerEm / s_->scaleY,
         unitX = font.em * font.stretch / face.unitsPerEm / s_->scaleX;
  TEXTMETRIC m;
  m.ascent = whole(face.ascent * unitY);
  m.height = cellHeight(*s_, font);
  m.descent = m.height - m.ascent;
  m.internalLeading = std::max(0, m.height - whole(face.unitsPerEm * unitY));
  int outside =
      face.lineGap - (face.ascent + face.descent - face.typographicAscent - face.typographicDescent);
  m.externalLeading = whole(std::max(0, outside) * unitY);
  m.aveCharWidth = whole(face.averageWidth * unitX);
  m.maxCharWidth = whole(face.maximumWidth * unitX);
  m.weight = font.choice.embolden ? 700 : face.weight;
  // These four are the same for every face, whatever characters it has.
  m.firstChar = 0x1E;
  m.lastChar = 0xFF;
  m.defaultChar = 0x1F;
  m.breakChar = ' ';
  m.italic = wanted.italic;
  m.underlined = wanted.underline;
  m.struckOut = wanted.strikeOut;
  m.charSet = wanted.charSet;
  m.pitchAndFamily = uint8_t(Outlines | TrueType | (face.fixedPitch ? 0 : Varying) |
                             (face.symbols      ? Decorative
                              : face.fixedPitch ? Modern
                              : face.serif      ? Roman
                                                : Swiss));
  return m;
}

bool CDC::ExtTextOut(Point at, uint32_t options, const Rect* box, std::string_view text,
                     const int32_t* advances) {
  State& s = *s_;
  const State::Values& v = s.v;
  const DeviceFont& font = s.font();
  if (box && options & ETO_OPAQUE) FillSolidRect(*box, v.backColor);
  if (text.empty()) return true;

  const std::optional<double> plain = placePlainText(s, font, text, advances);
  std::optional<ShapedLine> shaped;
  if (!plain) shaped.emplace(shapedLine(s, font, text, advances));
  const double width = plain ? *plain : shaped->width();

  // Where the baseline begins: the point given is a corner, a middle or an end of it.
  bool updates = v.align & TA_UPDATECP;
  if (updates) at = v.position;
  PointF origin = s.onUnit(s.device(at));
  double back = (v.align & TA_CENTER) == TA_CENTER ? width / 2 : v.align & TA_RIGHT ? width : 0;
  double ascent = s.onUnit({0, font.ascent}).y, descent = s.onUnit({0, font.descent}).y;
  double lower = (v.align & TA_BASELINE) == TA_BASELINE ? 0 : v.align & TA_BOTTOM ? -descent : ascent;
  origin = origin - font.along * back + font.down * lower;
  if (updates) {
    double moved = (v.align & TA_CENTER) == TA_CENTER ? 0 : v.align & TA_RIGHT ? -width : width;
    PointF end = s.device(at) + font.along * moved;
    s.v.position = s.logical(PointF{std::floor(end.x + 0.5), std::floor(end.y + 0.5)});
  }

  // A band along the text, from one height above the baseline to another.
  auto band = [&](double above, double below) {
    Path p;
    PointF a = origin - font.down * above, b = origin + font.down * below, end = font.along * width;
    p.moveTo(a);
    p.lineTo(a + end);
    p.lineTo(b + end);
    p.lineTo(b);
    p.close();
    return p;
  };
  // All four corners of the text. A box that was made for a line has its height in whole units, and may be
  // lower by a fraction. To clip each text for that would cost more than the text.
  auto inside = [&](const Rect& r) {
    const double spare = s.onUnit({0, font.em * kUnseen}).y;
    for (PointF end : {PointF{}, font.along * width})
      for (PointF side : {font.down * (spare - ascent), font.down * (descent - spare)}) {
        PointF p = origin + end + side;
        if (p.x < r.left || p.x > r.right || p.y < r.top || p.y > r.bottom) return false;
      }
    return true;
  };

  std::optional<std::shared_ptr<const Clip>> around;  // once the text has a clip of its own
  if (box && options & ETO_CLIPPED) {
    RectF b = s.device(*box);
    Rect edge{whole(b.left), whole(b.top), whole(b.right), whole(b.bottom)};
    if (!inside(edge)) {
      around = v.clip;
      s.clipTo(intersected(s.boxesOf(v.clip.get()), edge));
    }
  }
  if (v.opaque && width > 0) s.fill(band(ascent, descent), {BrushStyle::Solid, v.backColor}, R2_COPYPEN);

  GlyphRun run;
  run.size = font.em;
  run.stretch = font.stretch;
  run.direction = font.along;
  run.color = v.textColor;
  run.slant = font.choice.slant ? kSlant : 0;
  run.embolden = font.choice.embolden ? font.em * kBold : 0;
  run.font = &v.font;
  run.origin = origin;
  if (shaped)
    shaped->draw(run, s.out());
  else
    drawPlainText(s, run, width);

  const FontFace& face = *font.choice.face;
  // `position` is the line's upper edge above the baseline, in the font's units.
  auto line = [&](int position, int thickness) {
    double thick = std::max(1.0, s.onUnit({0, thickness * font.em / face.unitsPerEm}).y);
    double top = s.onUnit({0, -position * font.em / face.unitsPerEm}).y;
    constexpr double kThin = 1.0 / 48;  // inches
    if (s.info.technology == DeviceInfo::Recording && thick < s.info.dpiY * kThin) {
      // A thin area could vanish where the recording plays, a line cannot.
      Path middle;
      middle.moveTo(origin + font.down * (top + thick / 2));
      middle.lineTo(origin + font.down * (top + thick / 2) + font.along * width);
      s.out().stroke(middle, {.color = v.textColor, .width = thick});
      return;
    }
    s.fill(band(-top, top + thick), {BrushStyle::Solid, v.textColor}, R2_COPYPEN);
  };
  if (v.font.underline && width > 0) line(face.underlinePosition, face.underlineThickness);
  if (v.font.strikeOut && width > 0) line(face.strikeOutPosition, face.strikeOutThickness);
  if (around) s.v.clip = *around;
  return true;
}

}  // namespace vr
