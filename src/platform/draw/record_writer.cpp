/*
 * Turns drawing calls into records of pens, brushes, modes, fonts, polygons, lines and text, which
 * the write functions put down. Areas and strokes are first flattened into outlines of straight
 * lines. Each call then sets the state it needs and writes its shape last, since a record is drawn
 * with the state in force at that point. The setters remember what was written last and skip a
 * record that would change nothing, so that memory must match what the player of the records has.
 */
#include "platform/draw/record_writer.h"

#include <cmath>
#include <numbers>

#include "platform/base/enum_size.h"
#include "platform/base/text.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/scripts.h"

namespace vr {

std::vector<Outline> outlinesOf(const Path& path, double tolerance) {
  struct Sink : LineSink {
    std::vector<Outline> outlines;
    void moveTo(PointF p) override { outlines.push_back({{p}}); }
    void lineTo(PointF p) override {
      // A line after a close begins a new outline where the closed one started, as the path itself
      // goes on from there.
      if (outlines.empty() || outlines.back().closed) outlines.push_back({{start()}});
      outlines.back().points.push_back(p);
    }
    void close() override {
      if (!outlines.empty()) outlines.back().closed = true;
    }
    PointF start() const { return outlines.empty() ? PointF{} : outlines.back().points[0]; }
  } sink;
  flatten(path, {}, sink, tolerance);
  // A move without a line leaves a single point, which draws nothing. These go only now, because
  // start() may need them while the path is read.
  std::erase_if(sink.outlines, [](const Outline& o) { return o.points.size() < 2; });
  return std::move(sink.outlines);
}

std::string RecordingTarget::patternDib(const Brush& brush) {
  Bitmap pattern(8, 8);
  // The highest bit is the leftmost pixel: a row of 0x80 gives one white pixel at x = 0 and seven
  // black ones.
  for (int y = 0; y < 8; ++y)
    for (int x = 0; x < 8; ++x) pattern.row(y)[x] = brush.pattern[y] >> (7 - x) & 1 ? 0xFFFFFFFF : 0xFF000000;
  return writeDib(pattern, 1);
}

std::string RecordingTarget::fontBytes(const LOGFONT& f) {
  return {char(f.italic),       char(f.underline),     char(f.strikeOut), char(f.charSet),
          char(f.outPrecision), char(f.clipPrecision), char(f.quality),   char(f.pitchAndFamily)};
}

void RecordingTarget::setPen(const PenRecord& pen) {
  if (pen_ == pen) return;
  writePen(pen);
  pen_ = pen;
}
void RecordingTarget::setBrush(const Brush& brush) {
  if (brush_ == brush) return;
  writeBrush(brush);
  brush_ = brush;
}
void RecordingTarget::setMode(Mode mode, uint32_t value) {
  if (modes_[mode] == value) return;
  writeMode(mode, value);
  modes_[mode] = value;
}
// After this each setter writes its next record even if the value is the same as before.
void RecordingTarget::forget() {
  pen_.reset();
  brush_.reset();
  font_.reset();
  for (auto& mode : modes_) mode.reset();
}

static double toleranceFor(const DeviceInfo& info) {
  constexpr double kInches = 1.0 / 4800;  // finer than what printers show
  // In pixels: 0.125 at 600 dpi, 0.02 at 96 dpi.
  return info.dpiX * kInches;
}

void RecordingTarget::fill(const Path& area, const Fill& f) {
  std::vector<Points> polygons;
  for (auto& outline : outlinesOf(area, toleranceFor(info_))) polygons.push_back(std::move(outline.points));
  // Leaves before any state is set, so an empty area adds no records at all.
  if (polygons.empty()) return;
  Brush brush{BrushStyle::Solid, f.color};
  if (f.hatch >= 0) {
    brush.style = BrushStyle::Hatched;
    brush.hatch = uint8_t(f.hatch);
    setMode(Background, f.opaque ? Opaque : Transparent);
    if (f.opaque) setMode(BackColor, uint32_t(f.back));
  } else if (!f.solid) {
    brush = {BrushStyle::Pattern};
    // In a pattern of one bit, clear bits take the text colour and set bits the background colour.
    // The fill means its set bits to have its own colour, so a row of 0xF0 becomes 0x0F.
    std::transform(f.pattern, f.pattern + 8, brush.pattern, [](uint8_t row) { return uint8_t(~row); });
    setMode(TextColor, uint32_t(f.color));
    setMode(BackColor, uint32_t(f.back));
  }
  setPen({});
  setBrush(brush);
  setMode(Filling, f.evenOdd ? EvenOdd : WindingNumber);
  setMode(RasterOperation, uint32_t(f.operation));
  writePolygons(polygons);
}

void RecordingTarget::stroke(const Path& path, const Stroke& s) {
  // Indexed by the values of Stroke::End and Stroke::Join, so the order must follow those enums;
  // the assertion below checks only the counts.
  constexpr PenEnd kEnds[] = {PenEnd::Flat, PenEnd::Square, PenEnd::Round};
  constexpr PenJoin kJoins[] = {PenJoin::Miter, PenJoin::Bevel, PenJoin::Round};
  static_assert(std::size(kEnds) == enumSize<Stroke::End>() && std::size(kJoins) == enumSize<Stroke::Join>());
  setPen({s.style, s.width, s.color, kEnds[s.end], kJoins[s.join]});
  setMode(RasterOperation, uint32_t(s.operation));
  setMode(Background, Transparent);  // what lies between dashes comes as a line of its own
  for (auto& outline : outlinesOf(path, toleranceFor(info_))) {
    if (outline.closed) {
      // A polygon joins its last side to its first, where a line would show two ends. The null
      // brush keeps its inside unpainted.
      setBrush({BrushStyle::Null});
      writePolygons({outline.points});
    } else {
      writeLine(outline.points);
    }
  }
}

// A shaped word is recorded as its characters in the order of reading, and is shaped again where it plays.
void RecordingTarget::text(const GlyphRun& run) {
  if (run.clusters.empty()) return recordCharacters(run);
  std::vector<GlyphCluster> clusters(run.clusters.begin(), run.clusters.end());
  std::vector<char32_t> characters;
  std::vector<double> positions;
  if (run.rightToLeft) {
    // Clusters run from left to right as seen; reversed, they follow the order of reading.
    std::ranges::reverse(clusters);
    std::string first;
    appendCharacter(first, run.characters[clusters[0].firstCharacter]);
    if (directionOf(first) != TextDirection::RightToLeft) {  // A bracket does not tell that it is mirrored.
      constexpr char32_t kRightToLeftMark = 0x200F;
      characters.push_back(kRightToLeftMark);
      positions.push_back(0);
    }
  }
  double reached = 0;
  for (const GlyphCluster& cluster : clusters) {
    for (char32_t c : run.characters.subspan(cluster.firstCharacter, cluster.characterCount))
      characters.push_back(c);
    positions.push_back(reached);
    reached += cluster.width;
    // Further characters of a cluster stand at its end. If the first of two clusters has two
    // characters and widths are 5 and 3, the positions are 0, 5, 5.
    positions.resize(characters.size(), reached);
  }
  GlyphRun spelt = run;
  // The run only views these characters, so the vector must live until the call returns.
  spelt.characters = characters;
  spelt.positions = positions;
  recordCharacters(spelt);
}

void RecordingTarget::recordCharacters(const GlyphRun& run) {
  FontRecord font{*run.font, run.size};
  font.font.underline = font.font.strikeOut = false;  // they come as areas
  font.font.height = font.font.width = 0;
  // Tenths of a degree, counter-clockwise. As y grows downwards, a text that runs straight up has
  // the direction (0, -1) and gets 900.
  font.escapement = int(std::lround(std::atan2(-run.direction.y, run.direction.x) * 1800 / std::numbers::pi));
  font.font.escapement = font.font.orientation = 0;
  // The average width of a character at this size: 1000 of 2000 units at size 40, stretched by
  // 1.5, make 30. Smaller deviations count as rounding and leave the width unset.
  if (std::abs(run.stretch - 1) > 1e-3)
    font.width = run.face->averageWidth * run.size * run.stretch / run.face->unitsPerEm;
  if (font_ != font) {
    writeFont(font);
    font_ = font;
  }
  setMode(TextColor, uint32_t(run.color));
  setMode(Background, Transparent);
  writeText(run);
}

}  // namespace vr
