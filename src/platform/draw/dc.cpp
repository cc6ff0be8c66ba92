/*
 * Holds the state of a device context and turns logical coordinates into pixels for a drawing
 * target. Origins, extents, mode and world transform are folded into one transform, which must be
 * renewed after each change of them, also when a saved state comes back. Clips are kept in pixels,
 * so a later change of the mapping does not move them, and they reach the target when out() finds
 * that they differ from what was last sent. A table under a lock leads from a handle back to its
 * context.
 */
#include "platform/draw/dc.h"

#include <cmath>
#include <mutex>

#include "platform/draw/bitmap.h"
#include "platform/draw/dc_state.h"

namespace vr {
namespace {

// Logical units an inch of the modes that fix them; their y axis points upwards.
constexpr struct {
  int mode, unitsPerInch;
} kFixedModes[] = {
    {MM_LOMETRIC, 254}, {MM_HIMETRIC, 2540}, {MM_LOENGLISH, 100}, {MM_HIENGLISH, 1000}, {MM_TWIPS, 1440}};

// Measures only.
struct NoTarget : DrawTarget {
  explicit NoTarget(const DeviceInfo& info) : info_(info) {}
  const DeviceInfo& device() const override { return info_; }
  void setClip(const Clip*) override {}
  void fill(const Path&, const Fill&) override {}
  void stroke(const Path&, const Stroke&) override {}
  void text(const GlyphRun&) override {}
  void picture(const Bitmap&, Rect, const Transform&, uint32_t) override {}
  DeviceInfo info_;
};

// The pointers are not owned: a context enters itself, corrects its address when it is moved and
// leaves when it ends. Handles count from 1, so 0 does not name a context. The lock guards the
// table, not the contexts that from() hands out.
struct Handles {
  std::mutex lock;
  std::unordered_map<HDC, CDC*> contexts;
  HDC last = 0;
  static Handles& the() {
    static Handles& handles = *new Handles;  // never destroyed: contexts may end while the program does
    return handles;
  }
};

// Halves count upwards, also those that the factors of a mapping miss by a hair.
double wholeUnit(double v) {
  // Rounding by floor treats both sides of zero alike: 2.5 becomes 3 and -2.5 becomes -2, where
  // std::round would give -3. The small addition lifts 2.49999995 to 3.
  return std::floor(v + 0.5 + 1e-7);
}
int32_t rounded(double v) {
  return int32_t(std::clamp(wholeUnit(v), double(INT32_MIN), double(INT32_MAX)));
}

// Converts a rectangle from units to the pixels of a screen, or back. Neighbours stay neighbours.
Rect placed(const Rect& r, const Transform& to) {
  // The corners are rounded, not the size. At a scale of 1.5 the spans 0 to 1 and 1 to 2 become 0
  // to 2 and 2 to 3: unequal, but without a gap.
  const PointF corner = to({double(r.left), double(r.top)}), end = to({double(r.right), double(r.bottom)});
  return {rounded(corner.x), rounded(corner.y), rounded(end.x), rounded(end.y)};
}

}  // namespace

std::shared_ptr<DrawTarget> measuringTarget(const DeviceInfo& device) {
  return std::make_shared<NoTarget>(device);
}

CDC::CDC(std::shared_ptr<DrawTarget> target) : s_(std::make_unique<State>()) {
  // The device must be read before the target is moved away in the next line.
  s_->info = target->device();
  s_->target = std::move(target);
  s_->v.dpiX = s_->info.dpiX;
  s_->v.dpiY = s_->info.dpiY;
  s_->v.place = s_->info.toPixels;
  s_->mappingChanged();
}

CDC::CDC(CDC&& other) noexcept : s_(std::move(other.s_)) {
  // The context moved from is left without state, so its destructor does not touch the entry that
  // now points here.
  if (!s_ || !s_->handle) return;
  std::lock_guard guard(Handles::the().lock);
  Handles::the().contexts[s_->handle] = this;
}

CDC::~CDC() {
  if (!s_ || !s_->handle) return;
  std::lock_guard guard(Handles::the().lock);
  Handles::the().contexts.erase(s_->handle);
}

CDC CDC::onBitmap(std::shared_ptr<Bitmap> bitmap) {
  return CDC(bitmapTarget(std::move(bitmap)));
}
CDC CDC::forMeasuring(int dpi) {
  return CDC(measuringTarget({.dpiX = dpi, .dpiY = dpi, .size = {1920, 1080}}));
}

HDC CDC::handle() {
  // A number is given out at the first request; a context that was not asked for one does not
  // enter the table.
  if (s_->handle) return s_->handle;
  Handles& handles = Handles::the();
  std::lock_guard guard(handles.lock);
  s_->handle = ++handles.last;
  handles.contexts[s_->handle] = this;
  return s_->handle;
}
CDC* CDC::from(HDC handle) {
  Handles& handles = Handles::the();
  std::lock_guard guard(handles.lock);
  auto found = handles.contexts.find(handle);
  return found == handles.contexts.end() ? nullptr : found->second;
}

DrawTarget& CDC::target() const {
  return *s_->target;
}

void CDC::setTarget(std::shared_ptr<DrawTarget> target) {
  s_->target = std::move(target);
  // The new target has not seen the clip yet, even if the clip is the same as before. The device
  // information stays that of the target given to the constructor.
  s_->clipIsSent = false;
}

int CDC::GetDeviceCaps(int index) const {
  constexpr int kRasterCaps = 0x7E99;  // copies, stretches and takes device-independent bitmaps
  const DeviceInfo& d = s_->info;
  auto millimetres = [](int units, int dpi) {
    // 1920 pixels at 96 dpi are 1920 * 25.4 / 96 = 508 millimetres.
    return rounded(units * 25.4 / dpi);
  };
  switch (index) {
    case TECHNOLOGY: return d.technology;
    case HORZSIZE: return millimetres(d.size.cx, d.dpiX);
    case VERTSIZE: return millimetres(d.size.cy, d.dpiY);
    case HORZRES: return d.size.cx;
    case VERTRES: return d.size.cy;
    case BITSPIXEL: return d.bitsPerPixel;
    case PLANES: return 1;
    case NUMCOLORS: return d.bitsPerPixel > 8 ? -1 : 1 << d.bitsPerPixel;
    case RASTERCAPS: return kRasterCaps;
    case LOGPIXELSX: return d.dpiX;
    case LOGPIXELSY: return d.dpiY;
    case PHYSICALWIDTH: return d.paper.cx;
    case PHYSICALHEIGHT: return d.paper.cy;
    case PHYSICALOFFSETX: return d.margin.x;
    case PHYSICALOFFSETY: return d.margin.y;
  }
  return 0;
}

// Mapping

void CDC::State::mappingChanged() {
  double x = double(v.viewportExt.cx) / v.windowExt.cx, y = double(v.viewportExt.cy) / v.windowExt.cy;
  // The window's origin lands on the viewport's: with extents 100 and 200 the factor is 2, and
  // with origins 10 and 5 the offset is 5 - 10 * 2 = -15, so 10 goes to 5. The window's extents
  // are divisors and must not be 0.
  Transform page{x, 0, 0, y, v.viewportOrg.x - v.windowOrg.x * x, v.viewportOrg.y - v.windowOrg.y * y};
  toDevice = v.world.then(page).then(v.place);
  scaleX = std::hypot(toDevice.a, toDevice.b);
  scaleY = std::hypot(toDevice.c, toDevice.d);
  // The font was made for the old scale.
  deviceFont.reset();
}

PointF CDC::State::wholeUnits(PointF p) {
  return {wholeUnit(p.x), wholeUnit(p.y)};
}

RectF CDC::State::device(const Rect& r) const {
  // Where an axis points the other way, as y does in the metric modes, the corners change places;
  // the smaller and larger values put them in order again.
  PointF a = onUnit(device(r.topLeft())), b = onUnit(device(Point{r.right, r.bottom}));
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

Rect CDC::State::logical(const Rect& r) const {
  if (!toDevice.determinant()) return {};
  Transform back = toDevice.inverse();
  // All four corners are converted, since under a rotation two opposite ones would not give the
  // bounds.
  Path corners;
  corners.addRect({double(r.left), double(r.top), double(r.right), double(r.bottom)});
  Path result;
  result.add(corners, back);
  RectF box = result.bounds();
  return {rounded(box.left), rounded(box.top), rounded(box.right), rounded(box.bottom)};
}

int CDC::SetMapMode(int mode) {
  auto& v = s_->v;
  int previous = std::exchange(v.mapMode, mode);
  // The isotropic and anisotropic modes match neither this nor the table and keep the extents they
  // find.
  if (mode == MM_TEXT) v.windowExt = v.viewportExt = {1, 1};
  for (auto& row : kFixedModes) {
    if (row.mode != mode) continue;
    v.windowExt = {row.unitsPerInch, row.unitsPerInch};
    // In MM_TWIPS at 96 dpi, 1440 units become 96 pixels, and the negative height turns the y axis
    // upwards.
    v.viewportExt = {v.dpiX, -v.dpiY};
  }
  s_->mappingChanged();
  return previous;
}
int CDC::GetMapMode() const {
  return s_->v.mapMode;
}

Point CDC::SetWindowOrg(Point p) {
  std::swap(s_->v.windowOrg, p);
  s_->mappingChanged();
  return p;
}
Point CDC::SetViewportOrg(Point p) {
  std::swap(s_->v.viewportOrg, p);
  s_->mappingChanged();
  return p;
}

// In the isotropic mode a logical unit is as high as it is wide: the larger side of the viewport gives way.
static void keepSquare(CDC::State::Values& v) {
  if (v.mapMode != MM_ISOTROPIC) return;
  // Compares the sizes of a unit in inches. At equal resolutions, a window of 100 x 100 in a
  // viewport of 200 x 100 has x twice as large as y, so the viewport's width becomes 200 * 1 / 2 =
  // 100. Its sign is kept, and it is at least 1, because 0 would leave the mapping without an
  // inverse.
  double x = std::abs(double(v.viewportExt.cx) / v.windowExt.cx / v.dpiX),
         y = std::abs(double(v.viewportExt.cy) / v.windowExt.cy / v.dpiY);
  if (x > y) {
    int32_t side = std::max(1, rounded(std::abs(v.viewportExt.cx) * y / x));
    v.viewportExt.cx = v.viewportExt.cx < 0 ? -side : side;
  } else if (y > x) {
    int32_t side = std::max(1, rounded(std::abs(v.viewportExt.cy) * x / y));
    v.viewportExt.cy = v.viewportExt.cy < 0 ? -side : side;
  }
}

static Size setExtent(CDC::State& s, Size CDC::State::Values::*which, Size size) {
  Size previous = s.v.*which;
  // An extent of 0 is refused as well, as the mapping divides by the window's.
  if (s.v.mapMode < MM_ISOTROPIC || !size.cx || !size.cy) return previous;  // fixed modes keep their scale
  s.v.*which = size;
  keepSquare(s.v);
  s.mappingChanged();
  return previous;
}
Size CDC::SetWindowExt(Size size) {
  return setExtent(*s_, &State::Values::windowExt, size);
}
Size CDC::SetViewportExt(Size size) {
  return setExtent(*s_, &State::Values::viewportExt, size);
}
Transform CDC::SetWorldTransform(const Transform& world) {
  Transform previous = std::exchange(s_->v.world, world);
  s_->mappingChanged();
  return previous;
}

Point CDC::State::logical(PointF p) const {
  if (toDevice.determinant()) p = toDevice.inverse()(p);
  return {rounded(p.x), rounded(p.y)};
}
Point CDC::LPtoDP(Point p) const {
  // device() gives pixels, and the inverse leads back from them to the units of the device, which
  // differ on a target with a transform of its own.
  PointF d = s_->info.toPixels.inverse()(s_->device(p));
  return {rounded(d.x), rounded(d.y)};
}
Point CDC::DPtoLP(Point p) const {
  return s_->logical(s_->info.toPixels({double(p.x), double(p.y)}));
}

int CDC::SaveDC() {
  s_->saved.push_back(s_->v);
  return int(s_->saved.size());
}
bool CDC::RestoreDC(int saved) {
  // Positive numbers are those that SaveDC returned, negative ones count from the latest: of three
  // states, 1 is index 0 and -1 is index 2. 0 gives -1 and fails.
  int count = int(s_->saved.size()), index = saved < 0 ? count + saved : saved - 1;
  if (index < 0 || index >= count) return false;
  s_->v = std::move(s_->saved[size_t(index)]);
  // Drops the restored state and those saved after it.
  s_->saved.resize(size_t(index));
  s_->mappingChanged();
  return true;
}

// What is selected

Pen CDC::SelectPen(const Pen& pen) {
  return std::exchange(s_->v.pen, pen);
}
const Pen& CDC::GetPen() const {
  return s_->v.pen;
}
Brush CDC::SelectBrush(const Brush& brush) {
  return std::exchange(s_->v.brush, brush);
}
const Brush& CDC::GetBrush() const {
  return s_->v.brush;
}
Color CDC::SetTextColor(Color c) {
  return std::exchange(s_->v.textColor, c);
}
Color CDC::GetTextColor() const {
  return s_->v.textColor;
}
Color CDC::SetBkColor(Color c) {
  return std::exchange(s_->v.backColor, c);
}
bool CDC::SetBkOpaque(bool opaque) {
  return std::exchange(s_->v.opaque, opaque);
}
int CDC::SetROP2(int operation) {
  // The operation less 1 is used as a table of four bits, so it must stay between 1 and 16.
  return std::exchange(s_->v.rop2, std::clamp<int>(operation, R2_BLACK, R2_WHITE));
}
bool CDC::SetWindingFill(bool winding) {
  return std::exchange(s_->v.winding, winding);
}
Point CDC::SetBrushOrg(Point p) {
  const Transform& toPixels = s_->info.toPixels;
  const PointF at = toPixels({double(p.x), double(p.y)});
  // Kept in pixels, so the former origin is converted back to units before it is returned.
  const Point before = std::exchange(s_->v.brushOrg, {rounded(at.x), rounded(at.y)});
  const PointF units = toPixels.inverse()({double(before.x), double(before.y)});
  return {rounded(units.x), rounded(units.y)};
}

// Clipping

Boxes CDC::State::boxesOf(const Clip* clip) const {
  return clip ? clip->boxes : Boxes{everything()};
}
Rect CDC::State::everything() const {
  constexpr int32_t kFar = 1 << 28;
  // A recording has no edges of its own, so a far but finite rectangle stands for them.
  if (info.technology == DeviceInfo::Recording) return {-kFar, -kFar, kFar, kFar};
  return placed({-info.margin.x, -info.margin.y, std::max(info.size.cx, info.paper.cx),
                 std::max(info.size.cy, info.paper.cy)},
                info.toPixels);
}
Boxes CDC::State::visible() const {
  // Clip paths are not considered: what is reported as visible may still be hidden by one.
  return intersected(boxesOf(v.clip.get()), placed({0, 0, info.size.cx, info.size.cy}, info.toPixels));
}
void CDC::State::clipTo(Boxes boxes) {
  // Changes a copy, because saved states share the clip, and out() notices a change by comparing
  // pointers.
  auto clip = v.clip ? std::make_shared<Clip>(*v.clip) : std::make_shared<Clip>();
  clip->boxes = std::move(boxes);
  if (clip->boxes.empty()) clip->paths.clear();
  v.clip = std::move(clip);
}
DrawTarget& CDC::State::out() {
  if (!clipIsSent || sentClip != v.clip) {
    target->setClip(v.clip.get());
    // Holding on to the clip that was sent keeps its address from being used for a new one, which
    // would look unchanged.
    sentClip = v.clip;
    clipIsSent = true;
  }
  return *target;
}

static Rect wholeUnits(const RectF& r) {
  return {rounded(r.left), rounded(r.top), rounded(r.right), rounded(r.bottom)};
}

void CDC::IntersectClipRect(Rect r) {
  // A turned rectangle cannot be expressed in boxes and becomes a clip path.
  if (!s_->isUpright()) {
    Path path;
    path.addRect({double(r.left), double(r.top), double(r.right), double(r.bottom)});
    return IntersectClipPath(path);
  }
  s_->clipTo(intersected(s_->boxesOf(s_->v.clip.get()), wholeUnits(s_->device(r))));
}
void CDC::ExcludeClipRect(Rect r) {
  s_->clipTo(without(s_->boxesOf(s_->v.clip.get()), wholeUnits(s_->device(r))));
}
void CDC::IntersectClipPath(const Path& path) {
  auto clip =
      s_->v.clip ? std::make_shared<Clip>(*s_->v.clip) : std::make_shared<Clip>(Clip{{s_->everything()}, {}});
  // Paths add up, and each of them narrows what is visible; the boxes stay as they were.
  clip->paths.push_back(s_->device(path));
  s_->v.clip = std::move(clip);
}
void CDC::SelectClipRects(const std::vector<Rect>& rects) {
  std::vector<Rect> pixels;
  for (const Rect& r : rects) pixels.push_back(placed(r, s_->info.toPixels));
  // An empty list lifts the clip instead of hiding everything. Otherwise the new clip replaces
  // boxes and paths alike.
  s_->v.clip = rects.empty() ? nullptr : std::make_shared<Clip>(Clip{regionOf(pixels), {}});
}
std::vector<Rect> CDC::GetClipRects() const {
  Boxes boxes = s_->visible();
  for (Rect& box : boxes) box = placed(box, s_->info.toPixels.inverse());
  return boxes;
}
Rect CDC::GetClipBox() const {
  Rect box = boundsOf(s_->visible());
  return box.empty() ? Rect{} : s_->logical(box);
}
bool CDC::RectVisible(Rect r) const {
  return !intersected(s_->visible(), wholeUnits(s_->device(r))).empty();
}

}  // namespace vr
