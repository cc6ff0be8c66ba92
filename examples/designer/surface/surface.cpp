#include "designer/surface/surface.h"

#include <algorithm>

#include "client/FieldObject.h"
#include "client/SubreportObject.h"
#include "client/TextObject.h"
#include "designer/surface/dragging.h"
#include "designer/surface/rubber_band.h"
#include "platform/window/application.h"
#include "platform/window/scroll.h"

using namespace vr;
using client::ReportObject;
using client::Section;

namespace {

constexpr uint32_t kSettle = WM_APP + 1;   // a message of its own: see onChange
constexpr int kGutter = 150, kRuler = 18;  // pixels
constexpr int kAround = 16;                // what can be scrolled to below and beside the sections
constexpr int kLine = 24;                  // a step of scrolling
constexpr uint16_t kTip = 1;
constexpr uint32_t kScrollTimer = 1, kScrollMilliseconds = 60;

// What people know an object by.
std::string fieldOf(const ReportObject& object) {
  const auto shown = object.as<client::FieldObject>();
  const client::Object field = shown ? shown.Field() : client::Object();
  return field ? field.get("Name").text() : "";
}

std::string textOf(const ReportObject& object) {
  if (const auto text = object.as<client::TextObject>()) return text.Text();
  if (const auto subreport = object.as<client::SubreportObject>()) return subreport.SubreportName();
  return "";
}

}  // namespace

Surface::Surface(DesignHost& host, client::Report report)
    : host(host),
      selection([this](const ReportObject& object) {
        if (bands_) repaint(bands_->boxOf(object));
      }),
      report_(std::move(report)),
      scroller_(*this, {1, 1}, {0, 0}),
      changes_(std::make_unique<Changes>(report_, [this](const Change& change) { onChange(change); })) {
  setZoom(100);
}

// ---- The report

const Bands& Surface::bands() {
  if (!bands_) bands_.emplace(report_);
  return *bands_;
}

void Surface::readAgain() {
  giveUp();
  bands_.reset();
  isOutdated_ = true;
  settle();
}

// The editor lets go before its text does.
static bool endsEditing(const Change& change, const TextEditing& text) {
  switch (change.code) {
    case Change::ObjectRemoved: return change.object == text.object() || change.object == text.drawnBy();
    case Change::SectionRemoved:
    case Change::GroupRemoved:
    case Change::Found: return true;
    default: return false;
  }
}

void Surface::onChange(const Change& change) {
  if (text && endsEditing(change, *text)) endEditing();
  if (change.code == Change::Found && !change.found.empty()) {
    selection.set(change.found);
    return show(change.found.front());
  }
  if (change.code == Change::ObjectInserted && inserted_) inserted_->push_back(change.object);
  if (change.code == Change::ObjectRemoved) selection.drop(change.object);
  if (!bands_) return;
  const std::optional<std::vector<Rect>> areas = bands_->apply(change);
  if (!areas) {  // The report is read again when it is done with the change.
    bands_.reset();
    isOutdated_ = true;
  }
  if (areas && areas->empty()) return;
  giveUp();
  if (areas)
    for (const Rect& area : *areas) repaint(area);
  // The rest waits for a message, which comes when the report is done with all its changes.
  if (*this && !std::exchange(isSettling_, true)) PostMessage(kSettle);
}

void Surface::settle() {
  isSettling_ = false;
  if (!*this) return;
  selectShown(
      {selection.all().begin(), selection.all().end()});  // A cross-tab takes what stands in it along.
  if (std::exchange(isOutdated_, false)) Invalidate();
  fit();
}

void Surface::insert(const std::function<void()>& work) {
  endEditing();
  std::vector<ReportObject> inserted;
  inserted_ = &inserted;
  const bool isDone = host.run(work);
  inserted_ = nullptr;
  if (isDone && !inserted.empty()) selectShown(std::move(inserted));
}

// Selects those of the objects that are still there.
void Surface::selectShown(std::vector<ReportObject> objects) {
  std::erase_if(objects, [&](const ReportObject& object) { return !bands().bandOf(object); });
  selection.set(std::move(objects));
}

// Before the first click this is the first section that is printed, where what is placed will be seen.
Section Surface::section() {
  if (bands().bandOf(section_)) return section_;
  section_ = {};
  lastClick_ = {};
  const std::span<const Band> all = bands().all();
  const auto printed = std::ranges::find(all, false, &Band::isHidden);
  if (printed != all.end()) return printed->section;
  return all.empty() ? Section() : all.front().section;
}

// ---- The view

Point Surface::origin() const {
  const Size heading = scroller_.heading;
  return {heading.cx - scroller_.x.position * scroller_.x.unit,
          heading.cy - scroller_.y.position * scroller_.y.unit};
}

void Surface::setZoom(int percent) {
  const int before = scale_.denominator;
  scale_ = Scale::of(std::clamp((percent + kZoomStep / 2) / kZoomStep * kZoomStep, kLeastZoom, kMostZoom));
  // All that stands still and each step of scrolling are whole numbers of twips, so that what is drawn anew
  // fits to what is there.
  for (WindowScroller::Axis* axis : {&scroller_.x, &scroller_.y}) {
    axis->unit = scale_.numerator;
    axis->line = std::max(kLine / axis->unit, 1);
    axis->position = axis->position * before / scale_.denominator;  // A unit is 15 * denominator twips.
  }
  if (!*this) return;
  fit();
  Invalidate();
}

void Surface::fit() {
  if (!*this) return;
  const Size content = bands().reach();
  scroller_.heading = {scale_.whole(kGutter), bands().options().showsRuler ? scale_.whole(kRuler) : 0};
  const Rect inside = GetClientRect();
  const auto range = [&](int32_t twips, int heading, int visible) {
    return std::max(scale_.whole(heading + scale_.toPixels(twips) + kAround - visible) / scale_.numerator, 0);
  };
  scroller_.UpdateBarFlags();
  scroller_.x.range = range(content.cx, scroller_.heading.cx, inside.width());
  scroller_.y.range = range(content.cy, scroller_.heading.cy, inside.height());
  scroller_.ScrollTo(scroller_.x.position, scroller_.y.position);
  scroller_.SetPageSize();
  scroller_.SetBarRange();
}

void Surface::show(const ReportObject& object) {
  const Rect box = pixelsOf(bands().boxOf(object));
  const Rect inside = GetClientRect();
  // The way in scroll units that brings from..to into first..last. What is too long shows its beginning.
  const auto step = [&](int from, int to, int first, int last) {
    const int pixels = from < first ? from - first : to > last ? std::min(to - last, from - first) : 0;
    return pixels < 0 ? -scale_.whole(-pixels) / scale_.numerator : scale_.whole(pixels) / scale_.numerator;
  };
  scroller_.ScrollBy(step(box.left, box.right, scroller_.heading.cx, inside.right),
                     step(box.top, box.bottom, scroller_.heading.cy, inside.bottom));
}

void Surface::repaint(const Rect& twips) {
  constexpr int kFrame = 8;  // handles and corners lie around an object
  Rect area = pixelsOf(twips).inflated(kFrame, kFrame);
  if (twips.right >= Bands::kFar) area.left = 0;  // with the gutter
  if (*this && twips != Rect()) InvalidateRect(area.intersected(GetClientRect()));
}

CRectTracker Surface::frameOf(const ReportObject& object) {
  const bool isEdited = text && text->object() == object;
  const bool canResize = !isEdited && object.as<client::DReportObject>().canResize();
  const uint32_t around = canResize ? CRectTracker::resizeOutside : CRectTracker::hatchedBorder;
  return {pixelsOf(bands().boxOf(object)), CRectTracker::solidLine | around};
}

Point Surface::snapped(Point at) {
  const Band* band = bands().bandAt(at.y);
  return band ? snapped(at, *band) : at;
}

Point Surface::snapped(Point at, const Band& band) {
  const int32_t grid = bands().options().gridSize;
  if (!bands().options().snaps || grid <= 0) return at;
  const auto nearest = [grid](int32_t twips) {
    return std::max((twips + grid / 2) / grid * grid, 0);
  };
  return {nearest(at.x), band.top + nearest(at.y - band.top)};
}

Point Surface::cornerFor(Size size, Point at) {
  return snapped({std::max(std::min(at.x, bands().size().cx - size.cx), 0), std::max(at.y, 0)});
}

std::optional<Rect> Surface::find(std::string_view text) {
  for (const Band& band : bands().all())
    if (text == band.description || text == band.shortDescription)
      return pixelsOf({0, band.top, bands().size().cx, band.bottom()});
  const Rect everything{0, 0, Bands::kFar, Bands::kFar};
  for (const PlacedObject* placed : bands().objectsIn({&everything, 1}))
    if (text == placed->object.Name() || text == textOf(placed->object) || text == fieldOf(placed->object) ||
        text == placed->design.getToolTipText())
      return pixelsOf(bands().boxOf(placed->object));
  return {};
}

// ---- Text in place

void Surface::editText(const ReportObject& object, Point pixel) {
  endEditing();
  selection.set({object});
  host.run([&] { text = std::make_unique<TextEditing>(*this, object, pixel); });
  repaint(bands().boxOf(object));
}

void Surface::endEditing() {
  if (!text) return;
  const ReportObject ended = text->object();
  text.reset();
  if (bands_) repaint(bands_->boxOf(ended));
}

// ---- Gestures

bool Surface::isOnPaper(Point pixel) const {
  return pixel.x >= scroller_.heading.cx && pixel.y >= scroller_.heading.cy;
}

void Surface::begin(std::unique_ptr<Gesture> gesture) {
  giveUp();
  gesture_ = std::move(gesture);
  if (!gesture_) return;
  if (*gesture_->hint()) host.tell(gesture_->hint());
  SetFocus();
  InvalidateRect(gesture_->bounds());
  SetTimer(kScrollTimer, kScrollMilliseconds);
}

void Surface::giveUp() {
  held_.reset();
  const auto gesture = std::exchange(gesture_, nullptr);
  if (!gesture) return;
  if (*this) {
    InvalidateRect(gesture->bounds());
    if (*gesture->hint()) host.tell("");
  }
  gesture->cancel();
}

// ---- The mouse

void Surface::noteClick(Point pixel) {
  if (const std::optional<Place> place = bands().placeAt(twipsAt(pixel))) notePlace(*place);
}

void Surface::notePlace(const Place& place) {
  const Section before = section();
  section_ = place.section;
  lastClick_ = {std::max(place.at.x, 0), std::max(place.at.y, 0)};
  if (section_ == before) return;
  for (const Section& marked : {before, section_})
    if (const Band* band = bands().bandOf(marked)) repaint({0, band->top, Bands::kFar, band->bottom()});
}

void Surface::onPress(Point pixel, uintptr_t keys) {
  SetFocus();
  tips_.Pop();
  if (gesture_) return gesture_->press(twipsAt(pixel), keys);
  endEditing();
  noteClick(pixel);
  pressed_ = pixel;
  held_ = dragHandle(*this, pixel);
  if (held_ || !isOnPaper(pixel)) return;
  const ReportObject under = bands().objectAt(twipsAt(pixel));
  const bool adds = keys & (MK_SHIFT | MK_CONTROL);
  if (!under) return begin(selectByRubberBand(*this, twipsAt(pixel), adds));
  if (adds) return selection.toggle(under);
  if (selection.contains(under))
    clicked_ = under;
  else
    selection.set({under});
  held_ = moveSelection(*this, under, twipsAt(pixel));
}

// A hand that clicks may tremble.
void Surface::beginHeld(Point pixel) {
  constexpr int kTremble = 3;  // pixels
  const Point by = pixel - pressed_;
  if (std::max(std::abs(by.x), std::abs(by.y)) < kTremble) return;
  clicked_ = {};
  begin(std::move(held_));
}

void Surface::onMove(Point pixel, uintptr_t keys) {
  if (held_ && keys & MK_LBUTTON) beginHeld(pixel);
  if (!gesture_) return;
  if (keys & MK_LBUTTON) scrollTowards(pixel);
  const Rect before = gesture_->bounds();
  gesture_->moveTo(twipsAt(pixel), keys);
  InvalidateRect(before);
  InvalidateRect(gesture_->bounds());
}

// The surface scrolls for as long as something is dragged outside.
void Surface::onTimer() {
  if (!gesture_) return KillTimer(kScrollTimer);
  const Point pixel = ScreenToClient(GetCursorPos());
  if (GetKeyState(VK_LBUTTON) < 0 && !GetClientRect().contains(pixel)) onMove(pixel, MK_LBUTTON);
}

void Surface::onRelease(Point pixel, uintptr_t keys) {
  // Of several selected objects one that is only clicked stays selected.
  held_.reset();
  if (const ReportObject clicked = std::exchange(clicked_, {}); clicked && !gesture_)
    selection.set({clicked});
  if (!gesture_) return;
  onMove(pixel, keys);
  finishGesture();
}

void Surface::finishGesture() {
  const std::unique_ptr<Gesture> gesture = std::move(gesture_);
  InvalidateRect(gesture->bounds());
  if (*gesture->hint()) host.tell("");
  gesture->finish();
}

// Texts in a cross-tab can be edited. Those in a cube's grid cannot: they show the names of the cube's
// members.
bool Surface::canEdit(const ReportObject& object) {
  const auto text = object.as<client::DTextObject>();
  return text && (text.isTextObjectInCrossTab() || bands().drawerOf(object) == object);
}

void Surface::onDoubleClick(Point pixel) {
  if (!isOnPaper(pixel)) return;
  const ReportObject under = bands().objectAt(twipsAt(pixel));
  if (const auto subreport = under.as<client::SubreportObject>())
    host.openSubreport(subreport);
  else if (canEdit(under))
    editText(under, pixel);
  else if (under)
    host.run([&] { under.as<client::DReportObject>().formatObject(int32_t(GetTopLevelParent()->handle())); });
}

// The context menu is that of the object under the mouse.
void Surface::onContextMenu(Point onScreen) {
  giveUp();
  tips_.Pop();
  constexpr Point kByKeyboard{-1, -1};
  if (onScreen == kByKeyboard)
    return host.showContextMenu(ClientToScreen(pixelsOf(bands().boxOf(selection.only())).topLeft()));
  const Point pixel = ScreenToClient(onScreen);
  if (text && !text->contains(pixel)) endEditing();
  noteClick(pixel);
  const ReportObject under = bands().objectAt(twipsAt(pixel));
  if (!selection.contains(under)) selection.set({under});
  host.showContextMenu(onScreen);
}

// The next object as one reads, or the one before. False: there is none, and the keyboard goes to the next
// window.
bool Surface::selectNeighbour(bool before) {
  const Rect everything{0, 0, Bands::kFar, Bands::kFar};
  std::vector<const PlacedObject*> objects = bands().objectsIn({&everything, 1});
  std::ranges::stable_sort(objects, {}, [](const PlacedObject* placed) {
    return std::tuple(placed->band, placed->box.top, placed->box.left);
  });
  if (before) std::ranges::reverse(objects);
  auto next = objects.begin();
  if (!selection.all().empty()) {
    const ReportObject last = selection.all().back();
    next = std::ranges::find(objects, last, &PlacedObject::object);
    if (next != objects.end()) ++next;
  }
  if (next == objects.end()) return false;
  const ReportObject chosen = (*next)->object;
  selection.set({chosen});
  show(chosen);
  // The band is not found by the object's pixel, which may begin in the section above.
  if (const Band* band = bands().bandOf(chosen))
    notePlace({band->section, bands().boxOf(chosen).topLeft() - Point{0, band->top}});
  return true;
}

// Enter places a new object where the last click was, or at the object that was chosen since.
bool Surface::placeByKeyboard() {
  const Band* band = bands().bandOf(section());
  if (!gesture_ || !band || GetKeyState(VK_LBUTTON) < 0) return false;
  InvalidateRect(gesture_->bounds());
  gesture_->place(lastClick_ + Point{0, band->top});
  finishGesture();
  return true;
}

bool Surface::onKey(uintptr_t key) {
  const bool withShift = GetKeyState(VK_SHIFT) < 0;
  const auto nudge = [&](Point direction) {
    if (!gesture_) nudgeSelection(*this, direction, withShift ? Nudge::Resize : Nudge::Move);
    return true;
  };
  switch (key) {
    case VK_TAB: return !gesture_ && selectNeighbour(withShift);
    case VK_ESCAPE:
      if (!gesture_) endEditing();
      giveUp();
      return true;
    case VK_LEFT: return nudge({-1, 0});
    case VK_RIGHT: return nudge({1, 0});
    case VK_UP: return nudge({0, -1});
    case VK_DOWN: return nudge({0, 1});
  }
  return false;
}

void Surface::updateTip(const Msg& move) {
  const Point pixel = move.point();
  const Point at = twipsAt(pixel);
  std::string tip;
  Rect box;
  if (pixel.x < scroller_.heading.cx) {
    if (const Band* band = bands().bandAt(at.y)) {
      tip = band->description;
      box = {0, pixelsOf({0, band->top, 0, 0}).top, scroller_.heading.cx,
             pixelsOf({0, band->bottom(), 0, 0}).top};
    }
  } else if (const ReportObject under = bands().objectAt(at)) {
    tip = under.as<client::DReportObject>().getToolTipText();
    box = pixelsOf(bands().boxOf(under));
  }
  if (!tips_) tips_.Create(this);
  if (tip != tip_ || box != tipBox_) {  // What it tells of may have another place now.
    tip_ = tip;
    tipBox_ = box;
    tips_.DelTool(handle(), kTip);
    if (!tip.empty()) tips_.AddTool({.window = handle(), .id = kTip, .box = box, .text = tip});
  }
  tips_.RelayEvent(move);
}

void Surface::onWheel(int turned, bool zooms) {
  tips_.Pop();
  if (zooms) return setZoom(zoom() + (turned > 0 ? kZoomStep : -kZoomStep));
  scroller_.ScrollBy(0, -turned / 2 / scroller_.y.unit);  // 60 pixels for a notch, which is 120
}

// What the report refuses while it is busy is left undone.
intptr_t Surface::OnMessage(const Msg& m) try {
  if (text && !gesture_ && text->handle(m)) return 0;
  switch (m.key()) {
    case WM_SIZE: fit(); return 0;
    case kSettle: settle(); return 0;
    case WM_HSCROLL: scroller_.HScroll(uint16_t(m.wParam), GetScrollInfo(SB_HORZ).trackPos); return 0;
    case WM_VSCROLL: scroller_.VScroll(uint16_t(m.wParam), GetScrollInfo(SB_VERT).trackPos); return 0;
    case WM_MOUSEWHEEL: onWheel(int16_t(m.wParam >> 16), m.wParam & MK_CONTROL); return 0;
    case WM_LBUTTONDOWN: onPress(m.point(), m.wParam); return 0;
    case WM_MOUSEMOVE:
      onMove(m.point(), m.wParam);
      if (gesture_ || held_) return 0;
      showCursorAt(*this, m.point());
      // The tip must know the window, which `m` lacks here.
      updateTip({WM_MOUSEMOVE, m.wParam, m.lParam, nullptr, handle()});
      return 0;
    case WM_MOUSELEAVE: tips_.Pop(); return 0;
    case WM_TIMER: onTimer(); return 0;
    case WM_LBUTTONUP: onRelease(m.point(), m.wParam); return 0;
    case WM_LBUTTONDBLCLK: onDoubleClick(m.point()); return 0;
    case WM_CONTEXTMENU: onContextMenu(m.point()); return 0;
    case WM_KEYDOWN:
      if (onKey(m.wParam)) return 0;
      break;
    case WM_CHAR:  // Not when the key goes down: a new text would begin with the character.
      if (m.wParam == '\r' && placeByKeyboard()) return 0;
      break;
  }
  return CWnd::OnMessage(m);
} catch (const client::Failure&) {
  return 0;
}
