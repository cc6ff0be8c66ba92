// What both kinds of metafiles have in common when they are written: the pen, brush, font and modes that a
// primitive needs are recorded when they change.
#pragma once
#include "platform/draw/target.h"

namespace vr {

class RecordingTarget : public DrawTarget {
 public:
  const DeviceInfo& device() const override { return info_; }
  void fill(const Path&, const Fill&) override;
  void stroke(const Path&, const Stroke&) override;
  void text(const GlyphRun&) override;

 protected:
  struct PenRecord {
    PenStyle style = PenStyle::Null;
    double width = 0;  // device units
    Color color{};
    PenEnd end = PenEnd::Round;
    PenJoin join = PenJoin::Round;
    bool operator==(const PenRecord&) const = default;
  };
  struct FontRecord {
    LOGFONT font;
    double em = 0, width = 0;  // device units; width: of the average character, 0: its natural one
    int escapement = 0;        // tenths of a degree
    bool operator==(const FontRecord&) const = default;
  };
  enum Mode { RasterOperation, Filling, Background, TextColor, BackColor, ModeCount };
  enum : uint32_t { EvenOdd = 1, WindingNumber = 2, Transparent = 1, Opaque = 2 };
  using Points = std::vector<PointF>;

  // A pen, brush or font takes the place of the one before.
  virtual void writePen(const PenRecord&) = 0;
  virtual void writeBrush(const Brush&) = 0;
  virtual void writeFont(const FontRecord&) = 0;
  virtual void writeMode(Mode, uint32_t value) = 0;
  virtual void writePolygons(const std::vector<Points>&) = 0;
  virtual void writeLine(const Points&) = 0;
  virtual void writeText(const GlyphRun&) = 0;
  // Records the font and the text. The run has a position for each character, and its glyphs do not count.
  virtual void recordCharacters(const GlyphRun&);

  static std::string patternDib(const Brush&);   // 8 x 8 pixels of 1 bit
  static std::string fontBytes(const LOGFONT&);  // what follows the weight: eight fields of a byte each

  void setMode(Mode, uint32_t value);
  void forget();  // nothing of what was selected holds any more

  DeviceInfo info_;

 private:
  void setPen(const PenRecord&);
  void setBrush(const Brush&);
  std::optional<PenRecord> pen_;
  std::optional<Brush> brush_;
  std::optional<FontRecord> font_;
  std::optional<uint32_t> modes_[ModeCount];
};

// The outlines of a path as points.
struct Outline {
  std::vector<PointF> points;
  bool closed = false;
};
std::vector<Outline> outlinesOf(const Path&, double tolerance);

}  // namespace vr
