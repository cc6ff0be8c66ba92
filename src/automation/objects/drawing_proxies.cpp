/*
 * Moves, sizes and styles lines and boxes for clients. A setter of one side checks its bound and
 * passes the wanted start and end to span(), which alone changes the geometry; place() does so for
 * a whole rectangle. The start counts from the top of its section and the end from that of the end
 * section, so their heights are compared only when both lie in one. Line styles, thickness and
 * corners go through the border, other switches through setOption().
 */
#include "automation/objects/drawing_proxies.h"

#include "framework/document/running_command.h"
#include "report/bands/design_limits.h"
#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/formats/line_pen.h"

namespace vr {
namespace {

constexpr auto kThickness =
    border<&BorderValues::lineWidth>(BorderAttribute::LineWidth).within(0, kLongestDesignLength);

}  // namespace

// ---- What lines and boxes share

// A section that is deleted leaves its lines without an end section.
RDSection& DrawingProxy::endSection() const {
  return object().GetEndSection() ? *object().GetEndSection() : *object().GetSection();
}

// The report lets the end follow a move as far as the sections reach, so the wanted end is set again.
Status DrawingProxy::span(Point start, Point end) {
  RDDrawingObject& drawing = object();
  RDSection &first = *drawing.GetSection(), &last = endSection();
  // Limiting a point must leave it as it is. The test comes before RecordChange(), so a refused
  // point leaves no trace.
  if (start != limitedPoint(start) || end != limitedPoint(end)) return E_INVALIDARG;
  RecordChange();
  const RunningCommand steps(*document());
  first.GrowTo(start.y);
  last.GrowTo(end.y);
  // The drawing's height adds up over its sections, which may have grown.
  drawing.RecomputeSpan(&first, drawing.GetPosition());
  // end.y counts within the end section, but the bottom runs over all sections, so the bottom
  // shifts by the difference of the ends. With bottom 1500 and endPoint.y 300, an end.y of 500
  // gives 1700. endPoint must still be the old one here.
  const Rect rect{start.x, start.y, end.x, drawing.GetContentRect().bottom + end.y - drawing.endPoint.y};
  if (auto e = MoveObject(*first.GetReportDefinition(), drawing, rect)) return e;
  if (drawing.GetContentRect() != rect) return E_INVALIDARG;  // In a label or a column there is less room.
  drawing.SetEndSection(&last);
  drawing.endPoint = end;
  return {};
}

// Both ends follow, each in its section, and a line stays horizontal or vertical.
Status DrawingProxy::place(const Rect& content) {
  // The setters get a Ready from their caller; this has none and asks for itself.
  refuse(admits(Need::Ready));
  const Rect before = object().GetContentRect();
  const Point from = content.topLeft(),
              to{end().x + content.right - before.right, end().y + content.bottom - before.bottom};
  const auto* line = dynamic_cast<const RDLineObject*>(&object());
  if (line && (line->IsHorizontal() ? to.y != from.y : to.x != from.x)) return E_INVALIDARG;
  const bool getsLower = content.height() < before.height();
  // Only an object that gets lower must keep kLeastLength. One that is already flat, such as a
  // horizontal line of height 0, can thus still be moved.
  if (to.y < (endsElsewhere() ? 0 : from.y + (getsLower ? kLeastLength : 0))) return E_INVALIDARG;
  return span(from, to);
}

Status DrawingProxy::SetLineThickness(Ready, int32_t twips) {
  // A broken line has thickness 0. This refuses any other, and thinFor() sets 0 when the style
  // becomes a broken one.
  if (IsBrokenLine(VRLineStyle(object().GetLineStyle())) && twips) return E_INVALIDARG;
  return kThickness.put(*this, twips);
}

Status DrawingProxy::thinFor(VRLineStyle style) {
  return IsBrokenLine(style) ? kThickness.put(*this, 0) : Status();
}

// `option` is a member of the object itself. The change is recorded and told even if the value
// stays the same, so a caller that does not want this compares first, as SetCloseAtPageBreak()
// does.
void DrawingProxy::setOption(bool& option, bool on) {
  RecordChange();
  option = on;
  ObjectFormatNotice notice(object(), object().HasConditionalFormulas());
  object().GetReportDefinition()->Changed(ChangeObjectFormat, &notice);
}

void DrawingProxy::SetExtendToBottomOfSection(Ready, bool extend) {
  setOption(object().extendToBottomOfSection, extend);
}

// ---- Lines

Status RDLineObjectProxy::SetLeft(Ready, int32_t left) {
  if (left < 0 || (object().IsHorizontal() && left > end().x - kLeastLength)) return E_INVALIDARG;
  // A line moves whole: from 100 to 500, a left of 200 gives 200 to 600. A vertical line has width
  // 0, so both its ends get the new x.
  const int32_t width = end().x - start().x;
  return span({left, start().y}, {left + width, end().y});
}

Status RDLineObjectProxy::SetTop(Ready, int32_t top) {
  const bool isHorizontal = object().IsHorizontal();
  if (top < 0 || (!isHorizontal && !endsElsewhere() && top > end().y - kLeastLength)) return E_INVALIDARG;
  // A horizontal line moves whole; a vertical one keeps its end and changes its length.
  return span({start().x, top}, {end().x, isHorizontal ? top : end().y});
}

Status RDLineObjectProxy::SetRight(Ready, int32_t right) {
  const bool isHorizontal = object().IsHorizontal();
  if (right > object().GetSection()->GetWidth()) return E_INVALIDARG;
  if (right < (isHorizontal ? start().x + kLeastLength : 0)) return E_INVALIDARG;
  return span({isHorizontal ? start().x : right, start().y}, {right, end().y});
}

Status RDLineObjectProxy::SetBottom(Ready, int32_t bottom) {
  const bool isHorizontal = object().IsHorizontal();
  if (bottom < (isHorizontal || endsElsewhere() ? 0 : start().y + kLeastLength)) return E_INVALIDARG;
  return span({start().x, isHorizontal ? bottom : start().y}, {end().x, bottom});
}

Status RDLineObjectProxy::SetLineStyle(Ready, VRLineStyle style) {
  if (style == vrLSNoLine || style == vrLSDoubleLine) return E_INVALIDARG;
  if (auto s = thinFor(style)) return s;
  // A line is drawn as one edge of its border.
  return object().IsHorizontal() ? BottomLineStyle.put(*this, style) : LeftLineStyle.put(*this, style);
}

// ---- Boxes

Status RDBoxObjectProxy::SetLeft(Ready, int32_t left) {
  if (left < 0 || left > end().x) return E_INVALIDARG;
  return span({left, start().y}, end());
}

Status RDBoxObjectProxy::SetTop(Ready, int32_t top) {
  if (top < 0) return QMSetError(error::invalidNegativeValue);
  if (!endsElsewhere() && top > end().y) return E_INVALIDARG;
  return span({start().x, top}, end());
}

Status RDBoxObjectProxy::SetRight(Ready, int32_t right) {
  if (right < start().x || right > endSection().GetWidth()) return E_INVALIDARG;
  return span(start(), {right, end().y});
}

Status RDBoxObjectProxy::SetBottom(Ready, int32_t bottom) {
  if (bottom < (endsElsewhere() ? 0 : start().y + kLeastLength)) return E_INVALIDARG;
  return span(start(), {end().x, bottom});
}

// Unlike a line, a box may have vrLSNoLine. All four edges get the same style.
Status RDBoxObjectProxy::SetLineStyle(Ready, VRLineStyle style) {
  if (style == vrLSDoubleLine) return E_INVALIDARG;
  if (auto s = thinFor(style)) return s;
  if (auto s = LeftLineStyle.put(*this, style)) return s;
  if (auto s = RightLineStyle.put(*this, style)) return s;
  if (auto s = TopLineStyle.put(*this, style)) return s;
  return BottomLineStyle.put(*this, style);
}

Status RDBoxObjectProxy::SetHasDropShadow(Ready, bool on) {
  if (on && isRounded()) return QMSetError(error::roundedBoxDropShadow);
  return PlainObjectProxy::HasDropShadow.put(*this, on);
}

Status RDBoxObjectProxy::SetCloseAtPageBreak(bool on) {
  refuse(admits(Need::Ready));
  if (!on && isRounded()) return QMSetError(error::roundedBoxMustClose);
  if (on != object().closeAtPageBreak) setOption(object().closeAtPageBreak, on);
  return {};
}

Status RDBoxObjectProxy::setCorner(int32_t Size::*side, int32_t twips) {
  if (twips < 0) return E_INVALIDARG;
  if (corner().*side == twips) return {};
  RDAdornmentType border = *object().GetAdornment();
  border.edit().corner.*side = twips;
  // A rounded box has no drop shadow and closes at page breaks; the setters above refuse to break
  // this. The shadow's formula goes too, as it could bring the shadow back. Setting a corner to 0
  // restores none of it.
  if (twips) {
    border.edit().dropShadow = false;
    border.SetFormula(BorderAttribute::DropShadow, nullptr);
    if (auto s = SetCloseAtPageBreak(true)) return s;
  }
  return ApplyAdornment(border);
}

}  // namespace vr
