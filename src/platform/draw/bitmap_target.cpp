// Draws on the pixels of a bitmap. Works without a display and in any thread.
#include <cmath>

#include "platform/draw/bitmap.h"
#include "platform/draw/glyph_masks.h"
#include "platform/draw/pixel.h"
#include "platform/draw/raster.h"
#include "platform/draw/region.h"
#include "platform/draw/target.h"

namespace vr {
namespace {

constexpr uint32_t kOpaque = 0xFF000000;

constexpr double limited(double v, double low, double high) {  // what is no number becomes low
  // The order of the arguments matters: std::min(v, high) hands on a NaN, and std::max(low, NaN)
  // compares false and keeps low. The casts to int that follow therefore get a number within the
  // limits.
  return std::max(low, std::min(v, high));
}

constexpr uint32_t mixed(uint32_t below, uint32_t above, uint32_t amount) {  // amount: 0 to 255
  if (amount == 255) return above;
  // Red and blue are mixed at once, and so are alpha and green. `a` counts 256ths, the amount 255ths.
  uint32_t a = amount + (amount >> 7), b = 256 - a;
  // The weights add up to 256, so a channel that is equal in both colours stays as it is, and
  // opaque on opaque stays opaque. A channel's sum is at most 255 * 256, which fits 16 bits and
  // does not spill into its neighbour. White over black with amount 128 has a = 129 and gives 255
  // * 129 >> 8 = 128.
  uint32_t redBlue = ((above & 0xFF00FF) * a + (below & 0xFF00FF) * b) >> 8 & 0xFF00FF;
  uint32_t green = ((above >> 8 & 0xFF00FF) * a + (below >> 8 & 0xFF00FF) * b) & 0xFF00FF00;
  return redBlue | green;
}

// A raster operation's table has a bit for each combination of brush * 4 + picture * 2 + present; without a
// picture, of brush * 2 + present. SRCCOPY and its like have the table in the bits from 16 on; an R2 code is
// the table's number and 1.
template <int Inputs>
uint32_t combined(uint32_t table, uint32_t brush, uint32_t picture, uint32_t present) {
  // Each set bit of the table adds the bits for which its combination holds. R2_XORPEN is 7, so
  // its table is 6, binary 0110: row 1 adds ~brush & present, row 2 adds brush & ~present, and
  // together they are the exclusive or.
  uint32_t result = 0;
  for (uint32_t row = 0; row < 1u << Inputs; ++row) {
    if (!(table >> row & 1)) continue;
    uint32_t bits = row & 1 ? present : ~present;
    if (Inputs == 3) bits &= row & 2 ? picture : ~picture;
    bits &= row & (Inputs == 3 ? 4 : 2) ? brush : ~brush;
    result |= bits;
  }
  // The complements turn the alpha bits around as well, so alpha is set anew.
  return result | kOpaque;
}

// Other operations than copying cannot be done to a part of a pixel.
Raster::Mode modeFor(int operation) {
  return operation == R2_COPYPEN ? Raster::Smooth : Raster::Whole;
}

// Coordinates arrive in pixels. Two things limit what is drawn: boxes_ cuts areas before a pixel
// is touched, and mask_ weakens the coverage pixel by pixel. Rectangles on whole pixels and
// unscaled pictures have short ways that write without a raster, for which mask_ must be empty.
// Other areas go through a Raster for each box, whose runs of coverage are then mixed into the
// rows.
class BitmapTarget : public DrawTarget {
 public:
  explicit BitmapTarget(std::shared_ptr<Bitmap> bitmap) : bitmap_(std::move(bitmap)) {
    info_.dpiX = bitmap_->dpiX;
    info_.dpiY = bitmap_->dpiY;
    info_.size = {bitmap_->width(), bitmap_->height()};
    // Opens the whole bitmap for drawing; with no boxes nothing would appear.
    BitmapTarget::setClip(nullptr);
  }
  BitmapTarget(std::shared_ptr<Bitmap> bitmap, Size size, const Transform& toPixels)
      : BitmapTarget(std::move(bitmap)) {
    // These tell callers how the device's units relate to the pixels. The area that can be drawn
    // on is still that of the bitmap.
    info_.size = size;
    info_.toPixels = toPixels;
  }
  const DeviceInfo& device() const override { return info_; }

  void setClip(const Clip* clip) override {
    const Rect all = everything();
    // Cutting the boxes to the bitmap here lets the drawing loops address rows and columns without
    // a test of their own.
    boxes_ = clip ? intersected(clip->boxes, all) : Boxes{all};
    mask_.clear();
    if (clip && !clip->paths.empty() && !boxes_.empty()) makeMask(clip->paths);
  }

  void fill(const Path& area, const Fill& f) override {
    // A rectangle on whole pixels has no partly covered edge, so its colour can be written
    // straight into the rows. Patterns, other operations and a mask need a decision for each pixel
    // and take the general way.
    if (RectF r; f.solid && f.operation == R2_COPYPEN && mask_.empty() && area.isRect(r) && isWhole(r))
      return fillRect(r, f);
    RectF around = area.bounds();
    paint(
        around, modeFor(f.operation), f.evenOdd, [&](Raster& raster) { raster.add(area); }, f);
  }

  void stroke(const Path& line, const Stroke& s) override {
    if (RectF r; s.dashes.empty() && s.join == Stroke::Miter && s.operation == R2_COPYPEN && mask_.empty() &&
                 line.isRect(r) && frame(r, s))
      return;
    RectF around = line.bounds();
    // Pointed corners stick out beyond the bounds of the path, and paint() cuts off what lies
    // outside the box it is given. A width of 2 with a miter limit of 10 widens the box by 21
    // pixels on each side.
    double margin = s.width * std::max(1.0, s.miterLimit) + 1;
    around = {around.left - margin, around.top - margin, around.right + margin, around.bottom + margin};
    Fill f;
    f.color = s.color;
    f.operation = s.operation;
    paint(
        around, modeFor(s.operation), false, [&](Raster& raster) { raster.addStroke(line, s); }, f);
  }

  void text(const GlyphRun& run) override {
    // Small upright glyphs come from masks that are kept; others are drawn from their outlines each time.
    constexpr double kLargestKept = 64;  // pixels an em
    if (run.direction == PointF{1, 0} && run.size <= kLargestKept && run.stretch < 4)
      return textFromMasks(run);
    // Glyphs reach above, below and beyond the line from the origin to the end of the run, in
    // whatever direction it goes. The box around both ends therefore grows by two ems: 200 pixels
    // for a size of 100, more if the run is stretched.
    double reach = run.size * 2 * std::max(1.0, run.stretch);
    PointF end = run.origin + run.direction * run.width;
    RectF around{std::min(run.origin.x, end.x) - reach, std::min(run.origin.y, end.y) - reach,
                 std::max(run.origin.x, end.x) + reach, std::max(run.origin.y, end.y) + reach};
    Fill f;
    f.color = run.color;
    paint(
        around, Raster::Smooth, false,
        [&](Raster& raster) {
          for (size_t i = 0; i < run.glyphs.size(); ++i) addGlyph(raster, run, placedOutline(run, i));
        },
        f);
  }

  void picture(const Bitmap&, Rect from, const Transform& to, uint32_t operation) override;

  std::optional<Color> pixel(Point p) const override {
    // The clip does not matter here, only the edge of the bitmap does. The alpha of the pixel is
    // left out of the answer.
    if (!everything().contains(p)) return {};
    uint32_t c = bitmap_->row(p.y)[p.x];
    return rgb(uint8_t(c >> 16), uint8_t(c >> 8), uint8_t(c));
  }

 private:
  Rect everything() const { return {0, 0, bitmap_->width(), bitmap_->height()}; }
  static bool isWhole(const RectF& r) {
    return r.left == std::floor(r.left) && r.top == std::floor(r.top) && r.right == std::floor(r.right) &&
           r.bottom == std::floor(r.bottom);
  }
  // Takes in the pixels that are covered in part: 1.2 to 3.1 becomes 1 to 4. Without the limit,
  // casting a huge coordinate to int32_t would be undefined.
  static Rect outwards(const RectF& r) {
    auto whole = [](double v) {
      return int32_t(limited(v, -1e9, 1e9));
    };
    return {whole(std::floor(r.left)), whole(std::floor(r.top)), whole(std::ceil(r.right)),
            whole(std::ceil(r.bottom))};
  }

  // A frame whose sides cover whole pixels.
  bool frame(const RectF& r, const Stroke& s) {
    double half = s.width / 2;
    RectF outer{r.left - half, r.top - half, r.right + half, r.bottom + half};
    RectF inner{r.left + half, r.top + half, r.right - half, r.bottom - half};
    // This must be decided before the first side is drawn, since after `false` stroke() draws the
    // whole line the general way. A line of width 1 around 0.5 to 10.5 passes: its outer edge is 0
    // to 11, its inner edge 1 to 10.
    if (!isWhole(outer) || !isWhole(inner) || inner.right < inner.left || inner.bottom < inner.top)
      return false;
    Fill f;
    f.color = s.color;
    fillRect({outer.left, outer.top, outer.right, inner.top}, f);
    fillRect({outer.left, inner.bottom, outer.right, outer.bottom}, f);
    fillRect({outer.left, inner.top, inner.left, inner.bottom}, f);
    fillRect({inner.right, inner.top, outer.right, inner.bottom}, f);
    return true;
  }

  // Mixes nothing and ignores mask_: callers come here only with a solid colour, plain copying,
  // whole pixels and no clip paths.
  void fillRect(const RectF& r, const Fill& f) {
    for (const Rect& box : intersected(boxes_, outwards(r)))
      for (int y = box.top; y < box.bottom; ++y)
        std::fill(bitmap_->row(y) + box.left, bitmap_->row(y) + box.right, pixelOf(f.color));
  }

  void textFromMasks(const GlyphRun& run) {
    constexpr double kSteps = 4;  // places within a pixel
    Fill f;
    f.color = run.color;
    for (size_t i = 0; i < run.glyphs.size(); ++i) {
      PointF at = run.placeOf(i);
      at = {limited(at.x, -1e8, 1e8), limited(at.y, -1e8, 1e8)};
      // Rounding to quarters of a pixel leaves four places across and four down, so that few masks
      // serve a glyph wherever it stands. 10.3 becomes 10.25, which is pixel 10 and the rest 0.25;
      // 10.9 becomes 11 with no rest.
      at = {std::floor(at.x * kSteps + 0.5) / kSteps, std::floor(at.y * kSteps + 0.5) / kSteps};
      Point pixel{int32_t(std::floor(at.x)), int32_t(std::floor(at.y))};
      const GlyphMask& mask = glyphMask(run, i, {at.x - pixel.x, at.y - pixel.y});
      Rect place = mask.box.moved(pixel);
      for (const Rect& box : boxes_) {
        // The mask's rows are as long as `place` is wide. The index below skips the rows above the
        // visible part and the columns to the left of it.
        Rect seen = box.intersected(place);
        for (int y = seen.top; y < seen.bottom; ++y)
          paintRun(
              y, seen.left, seen.width(),
              &mask.coverage[size_t(y - place.top) * size_t(place.width()) + size_t(seen.left - place.left)],
              f);
      }
    }
  }

  void copy(const Bitmap& picture, const Rect& from, Point to) {  // pixel by pixel
    // Added to a pixel of the target, this gives the pixel of the picture: if `from` starts at (5,
    // 5) and goes to (20, 30), it is (-15, -25), and row 30 reads row 5.
    Point back = from.topLeft() - to;
    for (const Rect& box : intersected(boxes_, from.moved(to - from.topLeft())))
      for (int y = box.top; y < box.bottom; ++y) {
        uint32_t* row = bitmap_->row(y);
        const uint32_t* above = picture.row(y + back.y) + back.x;
        // The picture's alpha is already the amount, so the colour itself is taken as opaque;
        // otherwise alpha would count twice.
        for (int x = box.left; x < box.right; ++x) row[x] = mixed(row[x], above[x] | kOpaque, above[x] >> 24);
      }
  }

  void makeMask(const std::vector<Path>& paths) {
    const Rect all = everything();
    mask_.assign(size_t(all.right) * size_t(all.bottom), 255);
    for (const Path& path : paths) {
      // Starts at 0, so whatever the sweep does not report is hidden. Covered pixels multiply what
      // earlier paths left: two paths that each cover a pixel by 128 leave 128 * 128 / 255 = 64.
      std::vector<uint8_t> inside(mask_.size());
      Raster raster(all);
      raster.add(path);
      raster.sweep(false, Raster::Smooth, [&](int y, int x, int count, const uint8_t* coverage) {
        size_t at = size_t(y) * size_t(all.right) + size_t(x);
        for (int i = 0; i < count; ++i)
          inside[at + size_t(i)] = uint8_t(mask_[at + size_t(i)] * coverage[i] / 255);
      });
      mask_ = std::move(inside);
    }
  }
  uint32_t visible(int y, int x, uint32_t coverage) const {
    return mask_.empty() ? coverage
                         : coverage * mask_[size_t(y) * size_t(bitmap_->width()) + size_t(x)] / 255;
  }

  template <class Draw>
  void paint(const RectF& around, Raster::Mode mode, bool evenOdd, Draw draw, const Fill& f) {
    for (const Rect& box : intersected(boxes_, outwards(around))) {
      Raster raster(box);
      // Called once for each box with a fresh raster, so `draw` must be able to add the same shape
      // repeatedly.
      draw(raster);
      raster.sweep(evenOdd, mode, [&](int y, int x, int count, const uint8_t* coverage) {
        paintRun(y, x, count, coverage, f);
      });
    }
  }

  void paintRun(int y, int x, int count, const uint8_t* coverage, const Fill& f) {
    uint32_t* row = bitmap_->row(y);
    uint32_t color = pixelOf(f.color), back = pixelOf(f.back);
    if (f.solid && f.operation == R2_COPYPEN && mask_.empty()) {
      // Fills a stretch of fully covered pixels at once, then mixes the single pixel that ended
      // it. For the coverage 255, 255, 128, 0 the first round fills two pixels and mixes the
      // third, and the second round mixes the last with 0, which leaves it unchanged.
      for (int i = 0, end; i < count; i = end) {
        for (end = i; end < count && coverage[end] == 255;) ++end;
        std::fill(row + x + i, row + x + end, color);
        if (end < count) {
          row[x + end] = mixed(row[x + end], color, coverage[end]);
          ++end;
        }
      }
      return;
    }
    auto cell = [&](double distance) {
      // Cells to the left of or above the origin go on with the pattern: -1 becomes 4294967295 as
      // unsigned, and the remainder by 8 is 7. A plain signed remainder would be -1.
      return unsigned(int64_t(std::floor(distance / f.cell))) % 8;
    };
    uint8_t pattern = f.solid ? 0xFF : f.pattern[cell(y + 0.5 - f.origin.y)];
    for (int i = 0; i < count; ++i) {
      uint32_t& at = row[x + i];
      // The highest bit is the leftmost cell, so the pattern 0x80 sets cell 0 of each eight. Half
      // a pixel is added to test the pixel's middle.
      bool set = f.solid || pattern >> (7 - cell(x + i + 0.5 - f.origin.x)) & 1;
      if (!set && !f.opaque) continue;
      uint32_t above = set ? color : back;
      if (f.operation != R2_COPYPEN) above = combined<2>(uint32_t(f.operation - 1), above, 0, at);
      at = mixed(at, above, visible(y, x + i, coverage[i]));
    }
  }

  std::shared_ptr<Bitmap> bitmap_;
  DeviceInfo info_;
  Boxes boxes_;
  std::vector<uint8_t> mask_;  // What clip paths leave visible, a byte a pixel. Empty without clip paths.
};

// Reads a picture where a pixel of the target falls: the nearest pixel, or the average of those that one
// covers. On a fine screen a pixel between two of an enlarged picture is a mixture of both.
class Sampler {
 public:
  Sampler(const Bitmap& bitmap, const Rect& from, const Transform& to, bool isFine)
      : bitmap_(bitmap), from_(from) {
    Transform unit = to.inverse();
    // `to` maps the unit square onto the target, so its inverse, stretched to `from`, leads from a
    // pixel of the target into the picture.
    back_ =
        unit.then({double(from.width()), 0, 0, double(from.height()), double(from.left), double(from.top)});
    // The farthest that one step right or down on the target moves within the picture. Both count
    // because a quarter turn has a = 0 and moves along x through c alone. For 100 columns drawn on
    // 50 pixels the step is 2, and at() averages.
    stepX_ = std::max(std::abs(back_.a), std::abs(back_.c));
    stepY_ = std::max(std::abs(back_.b), std::abs(back_.d));
    mixes_ = isFine && stepX_ <= 1 && stepY_ <= 1;
  }
  uint32_t at(int x, int y) const {
    PointF p = back_({x + 0.5, y + 0.5});
    if (mixes_) return mixedAt(p);
    if (stepX_ <= 1 && stepY_ <= 1) return bitmap_.row(row(p.y))[column(p.x)];
    // An area that ends on an edge between two pixels does not take the next one.
    int left = column(p.x - stepX_ / 2), right = column(p.x + stepX_ / 2 - 1e-6);
    int top = row(p.y - stepY_ / 2), bottom = row(p.y + stepY_ / 2 - 1e-6);
    // A picture that shrinks to a few points needs no more than a sample of what each one covers.
    int skipX = 1 + (right - left) / kMostSamples, skipY = 1 + (bottom - top) / kMostSamples;
    uint64_t sum[4] = {}, count = 0;
    // At most 16 rows and 16 columns are read: 160 columns have right - left = 159, so the step is
    // 1 + 159 / 16 = 10 and columns 0, 10 and so on to 150 are taken.
    for (int sy = top; sy <= bottom; sy += skipY)
      for (int sx = left; sx <= right; sx += skipX, ++count) {
        uint32_t c = bitmap_.row(sy)[sx];
        for (int i = 0; i < 4; ++i) sum[i] += c >> (8 * i) & 0xFF;
      }
    uint32_t result = 0;
    for (int i = 0; i < 4; ++i) result |= uint32_t((sum[i] + count / 2) / count) << (8 * i);
    return result;
  }

 private:
  // The square that the target's pixel covers reaches over one edge between the picture's at most.
  uint32_t mixedAt(PointF p) const {
    const double left = p.x - stepX_ / 2, right = p.x + stepX_ / 2, top = p.y - stepY_ / 2,
                 bottom = p.y + stepY_ / 2;
    // Where the edge cuts the square, it divides the shares: from 2.7 to 3.2 it is 3, with 0.3
    // before it and 0.2 after. From 3.1 to 3.6 floor gives 3, which is clamped to 3.1, so the left
    // parts get a share of 0.
    const double edgeX = std::clamp(std::floor(right), left, right),
                 edgeY = std::clamp(std::floor(bottom), top, bottom);
    const struct {
      double x, y, share;
    } parts[] = {{left, top, (edgeX - left) * (edgeY - top)},
                 {right, top, (right - edgeX) * (edgeY - top)},
                 {left, bottom, (edgeX - left) * (bottom - edgeY)},
                 {right, bottom, (right - edgeX) * (bottom - edgeY)}};
    double alpha = 0, colors[3] = {}, whole = stepX_ * stepY_;
    for (const auto& part : parts) {
      const uint32_t c = bitmap_.row(row(part.y))[column(part.x)];
      // Colours are weighted by alpha as well as by area, so the hidden colour of a transparent
      // pixel does not tint its neighbours. They are divided by the summed alpha again below.
      const double opaque = part.share * (c >> 24);
      alpha += opaque;
      for (int i = 0; i < 3; ++i) colors[i] += opaque * (c >> (8 * i) & 0xFF);
    }
    // With nothing opaque there is no colour, and the division below would be by zero.
    if (alpha <= 0) return 0;
    uint32_t result = uint32_t(std::min(alpha / whole + 0.5, 255.0)) << 24;
    for (int i = 0; i < 3; ++i) result |= uint32_t(std::min(colors[i] / alpha + 0.5, 255.0)) << (8 * i);
    return result;
  }

  static constexpr int kMostSamples = 16;
  // Clamping to `from_` and not to the bitmap keeps pixels beside the chosen part from being mixed
  // into its edges.
  int column(double x) const { return int(limited(std::floor(x), from_.left, from_.right - 1)); }
  int row(double y) const { return int(limited(std::floor(y), from_.top, from_.bottom - 1)); }
  // Only referred to, so the bitmap must outlive the sampler.
  const Bitmap& bitmap_;
  Rect from_;
  Transform back_;
  double stepX_, stepY_;
  bool mixes_;
};

void BitmapTarget::picture(const Bitmap& picture, Rect from, const Transform& to, uint32_t operation) {
  if (&picture == bitmap_.get()) {  // a copy within itself must not read what it wrote
    Bitmap copy = picture;
    return this->picture(copy, from, to, operation);
  }
  // An upright picture at its own size, placed on whole pixels, matches the target pixel for pixel
  // and needs no sampling.
  if (operation == SRCCOPY && mask_.empty() &&
      to == Transform{double(from.width()), 0, 0, double(from.height()), to.e, to.f} &&
      isWhole({to.e, to.f, to.e, to.f}))
    return copy(picture, from, outwards({to.e, to.f, to.e, to.f}).topLeft());
  Path unit, area;
  unit.addRect({0, 0, 1, 1});
  area.add(unit, to);
  // A target whose units are not its pixels counts as a fine screen.
  Sampler sampler(picture, from, to, !(info_.toPixels == Transform{}));
  for (const Rect& box : intersected(boxes_, outwards(area.bounds()))) {
    Raster raster(box);
    raster.add(area);
    raster.sweep(false, operation == SRCCOPY ? Raster::Smooth : Raster::Whole,
                 [&](int y, int x, int count, const uint8_t* coverage) {
                   uint32_t* row = bitmap_->row(y);
                   for (int i = x; i < x + count; ++i) {
                     uint32_t above = sampler.at(i, y), alpha = above >> 24;
                     // SRCAND is 0x8800C6, so its table is 0x88: rows 3 and 7 are set, and the
                     // result is picture & present whatever the brush is.
                     if (operation != SRCCOPY) {
                       // The brush counts as black.
                       above = combined<3>(operation >> 16, kOpaque, above, row[i]);
                       alpha = 255;
                     }
                     uint32_t amount = visible(y, i, coverage[i - x]) * alpha / 255;
                     row[i] = mixed(row[i], above | kOpaque, amount);
                   }
                 });
  }
}

}  // namespace

Bitmap enlarged(const Bitmap& picture, double times) {
  const auto pixels = [&](int side) {
    return std::max(int(std::floor(side * times + 0.5)), 1);
  };
  // A side of 10 enlarged 1.25 times is 12.5 and becomes 13. The transform below uses the rounded
  // sides, so the picture fills the result to its edges.
  Bitmap result(pixels(picture.width()), pixels(picture.height()));
  const Sampler sampler(picture, {0, 0, picture.width(), picture.height()},
                        {double(result.width()), 0, 0, double(result.height()), 0, 0}, true);
  for (int y = 0; y < result.height(); ++y)
    for (int x = 0; x < result.width(); ++x) result.row(y)[x] = sampler.at(x, y);
  return result;
}

std::shared_ptr<DrawTarget> bitmapTarget(std::shared_ptr<Bitmap> bitmap) {
  return std::make_shared<BitmapTarget>(std::move(bitmap));
}
std::shared_ptr<DrawTarget> bitmapTarget(std::shared_ptr<Bitmap> bitmap, Size size,
                                         const Transform& toPixels) {
  return std::make_shared<BitmapTarget>(std::move(bitmap), size, toPixels);
}

}  // namespace vr
