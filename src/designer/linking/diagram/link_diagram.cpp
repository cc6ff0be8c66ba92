// What the window shows, and how it follows the mouse.
#include "designer/linking/diagram/link_diagram.h"

#include <algorithm>

#include "database/definition/database_definition.h"
#include "designer/linking/diagram/link_colours.h"
#include "designer/linking/join_types.h"
#include "framework/app/message.h"
#include "framework/dialogs/private_messages.h"
#include "platform/draw/dc.h"
#include "platform/window/application.h"
#include "platform/window/menu.h"
#include "platform/window/pointer.h"
#include "platform/window/tracker.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

// Draws the link lines beneath the table boxes, turns mouse, key and timer messages into work on
// the LinkSet, and keeps the box windows in step with it. A box's place is in diagram coordinates,
// and scrolledBy() is the distance between these and the client's, so mouse points and window
// positions are converted with it. When the set has changed, showAll() fits the scroll ranges
// first, which can shift the boxes, and then places the windows. The selection is held as a pair
// of boxes and rows, and its link is looked up anew when needed. Tips, the blink and the flash
// share onTimer().
constexpr int kScrollUnit = 10;  // pixels
constexpr uint32_t kTipTimer = 1, kBlinkTimer = 2, kFlashTimer = 3;
constexpr uint32_t kTipMilliseconds = 1000, kBlinkMilliseconds = 150;
// An odd number of looks makes the flash begin and end with the coloured one.
constexpr int kFlashLooks = 3, kFlashMargin = 5;
constexpr Pen kPlainLine = {};
constexpr Color kMarkers = rgb(0, 0, 0);

Pen penOf(Color colour) {
  return {.width = 2, .color = colour};
}

// Scrolls by one unit for each step of a drag that has left the window, however far outside the mouse is.
class DiagramScroller final : public WindowScroller {
 public:
  DiagramScroller(CWnd& diagram, std::function<void()> onScroll)
      : WindowScroller(diagram, {kScrollUnit, kScrollUnit}, {}),
        diagram_(diagram),
        onScroll_(std::move(onScroll)) {}

  // The prompt belongs in the middle of the view, not of the diagram, so it is placed again after
  // each scroll.
  void ScrollTo(int xPosition, int yPosition) override {
    WindowScroller::ScrollTo(xPosition, yPosition);
    onScroll_();
  }

  void AutoScroll(Point mouse) override {
    const Rect client = diagram_.GetClientRect();
    if (autoMode) ScrollBy(stepTowards(mouse.x, client.right), stepTowards(mouse.y, client.bottom));
  }

 private:
  // The end itself is outside: with a client 400 wide, 399 gives 0, 400 gives 1 and -1 gives -1.
  static int stepTowards(int mouse, int end) { return mouse < 0 ? -1 : mouse >= end ? 1 : 0; }

  CWnd& diagram_;
  const std::function<void()> onScroll_;
};

// The user can scroll to everything and a little further. Answers how far all boxes move, so that none
// stands at a negative place.
int fitRange(WindowScroller::Axis& axis, int least, int greatest, int client) {
  constexpr int kRoomBefore = 4, kRoomBehind = 5;  // units
  axis.page = client / 2 / axis.unit + 1;
  // Units, not pixels: boxes reaching to 900 in a client of 600 give 30 + 5 = 35.
  const int behind = greatest > client ? (greatest - client) / axis.unit + kRoomBehind : 0;
  // Division rounds towards zero, and the spare room makes up for it: with units of 10, a box at
  // -25 gives 4 + 2 = 6 units, and so ends at 35; one at -9 gives 4 and ends at 31.
  const int before = least < 0 ? kRoomBefore - least / axis.unit : 0;
  // The position counts as well, so that the place now shown stays inside the range even if the
  // boxes no longer reach so far.
  axis.range = std::max(behind, axis.position) + (before ? before + 1 : 0);
  // The view moves on by as much as the caller moves the boxes, so nothing seems to move on the
  // screen.
  axis.position += before;
  return before * axis.unit;
}

void drawLine(CDC& dc, const LinkLine& line, const Pen& pen, Color markers) {
  dc.SelectPen(pen);
  dc.SelectBrush({.color = markers});
  const std::array<Point, 4> corners = line.GetCorners();
  dc.MoveTo(corners[0]);
  for (size_t i = 1; i < corners.size(); ++i) dc.LineTo(corners[i]);
  const Point from = line.start.at, to = line.end.at;
  // A marker stands only at a row that can be seen in its list. The start gets a small block, the
  // end an arrowhead whose tip touches the box.
  if (line.start.isRowVisible) dc.Rectangle({from.x, from.y - 2, from.x + 3, from.y + 3});
  if (line.end.isRowVisible) dc.Polygon({to, {to.x - 3, to.y - 3}, {to.x - 3, to.y + 3}});
}

// The box itself follows the mouse.
class BoxTracker final : public CRectTracker {
 public:
  BoxTracker(Rect place, uint32_t style, const LinkBoxLook& look, std::function<void(Rect)> follow)
      : CRectTracker(place, style), frame_(look.frame.cx), follow_(std::move(follow)) {
    handleSize = 2 * frame_;
    // Below the title there is always room for one row.
    least = {100 + 2 * look.frame.cx, look.titleHeight + look.rowHeight + look.frame.cy + 1};
  }

  // The frame can be taken anywhere, but a handle stands only in the middle of each edge and in the corners.
  Point OnHandle(Point p) const {
    // A point that already hits a handle, or misses the box, stays as it is. Others on the frame
    // slide along their edge to its middle handle: with a frame of 4 and a box 200 by 100 at the
    // origin, {2, 30} becomes {2, 50}, which sizes the left edge.
    if (HitTest(p) != hitMiddle) return p;
    const Point middle{(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    if (p.x < rect.left + frame_ || p.x >= rect.right - frame_) return {p.x, middle.y};
    if (p.y < rect.top + frame_ || p.y >= rect.bottom - frame_) return {middle.x, p.y};
    return p;
  }

 private:
  void DrawTrackerRect(Rect place, CDC&, CWnd&) const override { follow_(place); }

  const int frame_;
  const std::function<void(Rect)> follow_;
};

}  // namespace

VLinkDiagramWnd::VLinkDiagramWnd(CWnd& host, RDReportDefinition& report, std::function<void()> onChange)
    : TWindowObject(&host),
      host_(host),
      report_(report),
      onChange_(std::move(onChange)),
      links_(std::make_unique<ReportLinkContext>(report.GetDatabaseDefinition().GetOpenedDatabase())) {
  attributes_.style |= WS_BORDER | WS_HSCROLL | WS_VSCROLL | WS_TABSTOP;
  scroller_ = std::make_unique<DiagramScroller>(*this, [this] { prompt_.Recentre(); });
  // While the set tries a link, it calls back here, so the user sees the line in question before
  // the try is over.
  links_.onTrying = [this](std::optional<LinkPairPosition> tried) {
    selectTried(tried);
  };
}

VLinkDiagramWnd::~VLinkDiagramWnd() = default;

// The heights follow the font: text 13 high gives a title of 17 and rows of 16. This has to come
// before the first box is created, since a box sets its row height only once, in SetupDialog().
void VLinkDiagramWnd::SetupWindow() {
  CDC dc = CDC::forMeasuring();
  dc.SelectFont(GetFont());
  const int text = dc.GetTextMetrics().height;
  links_.look.titleHeight = text + 4;
  links_.look.rowHeight = text + 3;
}

bool VLinkDiagramWnd::AnyServerTable() const {
  return std::ranges::any_of(
      links_.GetBoxes(), [](const auto& box) { return box->GetTable() && box->GetTable()->IsServerTable(); });
}

// ---- The boxes

VLinkTableBox* VLinkDiagramWnd::FindWindow(const LinkBox* box) const {
  // Boxes are compared by address. The answer is null for a box that has no window yet, so callers
  // test it.
  const auto found = std::ranges::find_if(boxes_, [&](const auto& one) { return &one->GetLinkBox() == box; });
  return found == boxes_.end() ? nullptr : found->get();
}

Point VLinkDiagramWnd::scrolledBy() const {
  return {scroller_->x.position * scroller_->x.unit, scroller_->y.position * scroller_->y.unit};
}

void VLinkDiagramWnd::showBoxes() {
  // A flash keeps a pointer to its box and hides the other windows. It must end before boxes are
  // dropped, or the next painting could use a box that is gone.
  endFlash();
  std::erase_if(boxes_, [&](const auto& window) {
    return std::ranges::none_of(links_.GetBoxes(),
                                [&](const auto& box) { return box.get() == &window->GetLinkBox(); });
  });
  const Point scrolled = scrolledBy();
  for (const auto& box : links_.GetBoxes()) {
    VLinkTableBox* window = FindWindow(box.get());
    if (!window) {
      window = boxes_.emplace_back(std::make_unique<VLinkTableBox>(*this, *box)).get();
      window->CreateChild(this);
    }
    window->MoveWindow(box->place.moved({-scrolled.x, -scrolled.y}));
    // Shown without being activated, so the focus stays where the user has it.
    window->ShowWindow(SW_SHOWNA);
  }
}

void VLinkDiagramWnd::showAll() {
  updateScrollRanges();
  showBoxes();
  Invalidate();
  onChange_();
}

void VLinkDiagramWnd::updateScrollRanges() {
  const Size client = GetClientRect().size();
  const Rect extents = links_.GetExtents();
  const Point moved{fitRange(scroller_->x, extents.left, extents.right, client.cx),
                    fitRange(scroller_->y, extents.top, extents.bottom, client.cy)};
  // The windows need no move here: fitRange() has raised the scroll position by the same distance,
  // and place minus scroll position is unchanged.
  if (!(moved == Point{})) links_.MoveAllBoxes(moved);
  scroller_->SetBarRange();
}

void VLinkDiagramWnd::track(VLinkTableBox& box, Point pressed, uint32_t style) {
  box.BringWindowToTop();
  LinkBox& table = box.GetLinkBox();
  // Window and place change together at each step of the drag, so the lines follow the box. With
  // the view scrolled by 50, a window at 20 has its place at 70.
  const auto follow = [&](Rect place) {
    box.MoveWindow(place);
    table.place = place.moved(scrolledBy());
    Invalidate();
  };
  BoxTracker tracker(box.GetWindowRectInParent(), style, links_.look, follow);
  SetCapture();
  tracker.Track(*this, tracker.OnHandle(ScreenToClient(pressed)));
  // The capture can have gone to another window during the drag, and then it is not ours to
  // release.
  if (GetCapture() == this) ReleaseCapture();
  follow(tracker.rect);
  // The extents must be renewed first, because updateScrollRanges() reads them; a box dragged to a
  // negative place is brought back there.
  links_.UpdateExtents();
  updateScrollRanges();
}

void VLinkDiagramWnd::MoveBox(VLinkTableBox& box, Point pressed) {
  track(box, pressed, 0);
}

void VLinkDiagramWnd::SizeBox(VLinkTableBox& box, Point pressed) {
  track(box, pressed, CRectTracker::resizeInside);
}

void VLinkDiagramWnd::ShowSizingPointer(CWnd& frame, Point at) {
  // This tracker only chooses the pointer and is never dragged, so it has no function to follow
  // with.
  const BoxTracker tracker(frame.GetClientRect(), CRectTracker::resizeInside, links_.look, {});
  tracker.SetCursor(frame, tracker.OnHandle(at));
}

void VLinkDiagramWnd::AutoScroll() {
  scroller_->AutoScroll(ScreenToClient(GetCursorPos()));
}

// ---- The selected link

const BoxLink* VLinkDiagramWnd::selectedLink() const {
  return selected_ ? links_.FindLink(*selected_->from, *selected_->to) : nullptr;
}

void VLinkDiagramWnd::highlight(bool on) {
  if (!selected_) return;
  for (const LinkBox* box : {selected_->from, selected_->to})
    if (VLinkTableBox* window = FindWindow(box)) window->SetHighlight(on);
  const BoxLink* link = selectedLink();
  // With the highlight on, the target table marks only the fields of the link's index. With it
  // off, or for a link without an index, it goes back to marking those of all its indexes.
  if (VLinkTableBox* window = FindWindow(selected_->to))
    window->ShowIndexFields(on && link ? link->index : std::nullopt);
}

void VLinkDiagramWnd::setSelection(std::optional<FieldPair> pair) {
  if (pair == selected_) return;
  for (const auto& box : boxes_) box->ClearRowSelection();
  // The old highlight is taken off while selected_ still names the old boxes; after the assignment
  // they could no longer be found.
  highlight(false);
  selected_ = pair;
  highlight(true);
  if (pair) {
    if (VLinkTableBox* from = FindWindow(pair->from)) from->SelectRow(pair->fromRow);
    if (VLinkTableBox* to = FindWindow(pair->to)) to->SelectRow(pair->toRow);
  }
  Invalidate();
  onChange_();
}

void VLinkDiagramWnd::SelectPair(const FieldPair& pair) {
  if (links_.FindPair(pair)) setSelection(pair);
}

// The position must be valid in the present set. The pair holds boxes and rows instead of indexes
// into the links, so it still fits when other links come or go.
static FieldPair pairAt(const LinkSet& set, LinkPairPosition at) {
  const BoxLink& link = set.GetLinks()[at.link];
  const LinkedRows& rows = link.pairs[at.pair];
  return {link.from, rows.fromRow, link.to, rows.toRow};
}

void VLinkDiagramWnd::selectTried(std::optional<LinkPairPosition> tried) {
  setSelection(tried ? std::optional(pairAt(links_, *tried)) : std::nullopt);
  // setSelection() returns early for an unchanged pair, so the repaint is asked for here too.
  // UpdateWindow() paints at once, as the set is still at work and the message loop may have no
  // turn before the user is asked.
  Invalidate();
  UpdateWindow();
}

std::optional<LinkPairPosition> VLinkDiagramWnd::lineAt(Point inClient) const {
  return links_.HitTest(inClient + scrolledBy());
}

// ---- Painting

void VLinkDiagramWnd::Paint(CDC& dc, Rect) {
  // Plain lines come first and the selected one is drawn over its own, so it is not hidden where
  // lines cross. Of a link with several pairs only the selected pair is coloured.
  for (const BoxLink& link : links_.GetLinks())
    for (const LinkedRows& rows : link.pairs) drawLine(dc, links_.GetLine(link, rows), kPlainLine, kMarkers);
  if (const BoxLink* link = selectedLink(); link && !blinks_) {
    const Color colour = colourOfIndex(link->index);
    drawLine(dc, links_.GetLine(*link, {selected_->fromRow, selected_->toRow}), penOf(colour), colour);
  }
  if (flash_.box) drawFlash(dc);
}

void VLinkDiagramWnd::blink() {
  // The selected line is left plain until the timer fires, once, after 150 milliseconds.
  blinks_ = true;
  SetTimer(kBlinkTimer, kBlinkMilliseconds);
  Invalidate();
}

void VLinkDiagramWnd::drawFlash(CDC& dc) const {
  // Looks count down from 3: coloured, white, coloured. At 0 the flash is over, after about 450
  // milliseconds.
  const bool isColoured = flash_.looksLeft % 2;
  dc.SelectPen(isColoured ? penOf(kIndexColours[0]) : kPlainLine);
  dc.SelectBrush({.color = isColoured ? kIndexColours[0] : kNoIndexColour});
  const Rect frame = flash_.box->place.inflated(kFlashMargin, kFlashMargin);
  dc.Rectangle({frame.left, frame.top, frame.right + 1, frame.bottom + 1});
}

void VLinkDiagramWnd::endFlash() {
  // Clears the state before the windows are shown again. Without a flash it does nothing, so
  // callers need not ask first.
  if (!std::exchange(flash_, {}).box) return;
  KillTimer(kFlashTimer);
  for (const auto& box : boxes_) box->ShowWindow(SW_SHOWNA);
  Invalidate();
}

void VLinkDiagramWnd::LocateBox(LinkBox& box, bool flash) {
  const Size client = GetClientRect().size();
  const Rect& place = box.place;
  // Puts the middle of the box in the middle of the view: a box from 500 to 600 in a client 400
  // wide gives (1100 - 400) / 2 / 10 = 35 units, so the view runs from 350 to 750.
  scroller_->ScrollTo((place.left + place.right - client.cx) / 2 / kScrollUnit,
                      (place.top + place.bottom - client.cy) / 2 / kScrollUnit);
  VLinkTableBox* window = FindWindow(&box);
  if (!window) return;
  window->BringWindowToTop();
  if (!flash) return;
  // An earlier flash is ended before the new one is set, since endFlash() clears flash_ and shows
  // the windows that are hidden next.
  endFlash();
  flash_ = {&box, kFlashLooks};
  for (const auto& other : boxes_)
    if (other.get() != window) other->ShowWindow(SW_HIDE);
  SetTimer(kFlashTimer, kBlinkMilliseconds);
  Invalidate();
}

void VLinkDiagramWnd::onTimer(uint32_t timer) {
  switch (timer) {
    case kTipTimer:
      KillTimer(timer);
      showTip();
      break;
    case kBlinkTimer:
      KillTimer(timer);
      blinks_ = false;
      Invalidate();
      break;
    case kFlashTimer:
      if (--flash_.looksLeft <= 0) return endFlash();
      Invalidate();
      break;
  }
}

// ---- Tips

std::string VLinkDiagramWnd::GetTip(Point onScreen) const {
  // The mouse is usually over a title or list, so the search climbs from there to the box. A box
  // with nothing to say still ends it, and a line behind the box gives no tip.
  for (CWnd* window = windowFromPoint(onScreen); window && window != this; window = window->GetParent())
    if (const auto* box = dynamic_cast<VLinkTableBox*>(window)) return box->GetTip(onScreen);
  const auto line = lineAt(ScreenToClient(onScreen));
  if (!line) return {};
  const auto type =
      std::ranges::find(kLinkJoinTypes, links_.GetLinks()[line->link].joinType, &LinkJoinType::type);
  return type == std::end(kLinkJoinTypes) ? "" : resourceText(type->name);
}

void VLinkDiagramWnd::showTip() {
  const CWnd* focus = GetFocus();
  const bool isInFront = focus && focus->GetTopLevelParent() == GetTopLevelParent();
  const Point mouse = GetCursorPos();
  // No tip while one is up, while another top-level window has the focus, during a press or drag,
  // or with the mouse outside. GetKeyState() is negative while a button is down.
  if (tip_ || !isInFront || GetKeyState(VK_LBUTTON) < 0 || GetKeyState(VK_RBUTTON) < 0 ||
      !GetClientRect().contains(ScreenToClient(mouse)))
    return;
  if (const std::string text = GetTip(mouse); !text.empty()) tip_ = BalloonHelpWnd::Show(*this, text);
}

void VLinkDiagramWnd::restartTipTimer() {
  BalloonHelpWnd::Dismiss(tip_);
  SetTimer(kTipTimer, kTipMilliseconds);
}

// Whatever the user does in the diagram or a box comes by here and puts off the next tip, but for messages of
// the tip itself.
bool VLinkDiagramWnd::PreTranslateMessage(const Msg& m) {
  if (!tip_ || m.window != tip_->handle()) restartTipTimer();
  return TWindowObject::PreTranslateMessage(m);
}

// ---- Messages

void VLinkDiagramWnd::onPress(Point at) {
  SetFocus();
  const auto line = lineAt(at);
  // A press beside the lines clears the selection. The right button comes here too, so showMenu()
  // offers the menu that suits what was hit.
  setSelection(line ? std::optional(pairAt(links_, *line)) : std::nullopt);
}

bool VLinkDiagramWnd::onKey(uint16_t key) {
  switch (key) {
    // Delete takes away one pair of fields, Ctrl+Delete the whole link with its pairs.
    case VK_DELETE: GetKeyState(VK_CONTROL) < 0 ? RemoveSelectedLink() : DeleteSelectedPair(); return true;
    case 'O': EditLinkOptions(); return true;
    case 'R': ReverseSelectedLink(); return true;
    case 'S': DescribeFromTable(); return true;
    case 'T': DescribeToTable(); return true;
  }
  return false;
}

void VLinkDiagramWnd::showMenu(Point inClient) {
  constexpr uint16_t kLinkMenu = 50048, kTableMenu = 50049;
  CMenu menu;
  if (!menu.LoadMenu(HasSelection() ? kLinkMenu : kTableMenu)) return;
  if (!HasBoxes())
    for (const uint16_t command : {kLocate, kRearrange}) menu.EnableMenuItem(command, MF_GRAYED);
  menu.TrackPopupMenu(ClientToScreen(inClient), *this);
}

intptr_t VLinkDiagramWnd::OnMessage(const Msg& m) {
  switch (m.key()) {
    case WM_ERASEBKGND:
      reinterpret_cast<CDC*>(m.wParam)->FillSolidRect(GetClientRect(), kDiagramGround);
      return 1;
    case WM_SIZE: {
      // The base class serves the new size first; the ranges and the prompt are then fitted to it.
      const intptr_t answer = TWindowObject::OnMessage(m);
      updateScrollRanges();
      prompt_.Recentre();
      return answer;
    }
    case WM_TIMER: onTimer(uint32_t(m.wParam)); return 0;
    case QM_DISMISS_BALLOON: return BalloonHelpWnd::Dismiss(tip_);
    case WM_LBUTTONDOWN: onPress(m.point()); break;
    // The first press of the double click has already been through onPress(), so a selection here
    // means that a line was hit.
    case WM_LBUTTONDBLCLK: HasSelection() ? EditLinkOptions() : ChooseTables(); return 0;
    case WM_RBUTTONDOWN:
      onPress(m.point());
      showMenu(m.point());
      return 0;
    case WM_KEYDOWN:
      if (onKey(uint16_t(m.wParam))) return 0;
      break;
    case WM_CHAR: return 0;  // WM_KEYDOWN has served the key.
  }
  if (m.id == WM_COMMAND && onCommand(m.control())) return 0;
  return TWindowObject::OnMessage(m);
}

}  // namespace vr
