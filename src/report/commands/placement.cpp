#include "report/commands/placement.h"

#include <algorithm>
#include <vector>

#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/formats/border.h"
#include "report/objects/drawing_object.h"
#include "report/objects/guideline.h"

namespace vr {
namespace {

// What lies in the gap before a column lands at the first column's left edge.
int32_t leftInFirstColumn(const RDSection& section, int32_t left) {
  if (!section.GetArea()->IsMultiColumn()) return left;
  const int64_t width = section.GetWidth();
  const int64_t pitch = width + section.GetReportDefinition()->settings.layout.horizontalGap;
  if (left < width || pitch <= 0) return left;
  const int64_t columns = (left - width) / pitch + 1;
  return int32_t(std::max<int64_t>(left - columns * pitch, 0));
}

Rect outerRectOf(const RDReportObject& object, const Rect& content) {
  return (*object.GetAdornment())->GetOuterRect(content);
}

// Answers how far the object lands from where it was asked for.
Point displacement(const RDReportObject& object, const RDSection& section, const PlacementRequest& request) {
  const bool inserted = request.arrival == Arrival::Inserted;
  if (!inserted && object.IsDrawingObject()) return {};
  const Point wrap{leftInFirstColumn(section, request.rect.left) - request.rect.left, 0};
  if (!inserted) return wrap;
  const Rect outer = outerRectOf(object, request.rect.moved(wrap));
  return {wrap.x - std::min(outer.left, 0), -std::min(outer.top, 0)};
}

// Answers the height that a line or a box needs of the section in which it begins.
int32_t heightForDrawing(const RDDrawingObject& drawing, const Rect& outer, Arrival arrival, bool endsThere) {
  const auto* line = dynamic_cast<const RDLineObject*>(&drawing);
  const bool upright = line && !line->IsHorizontal();
  const int32_t thickness = drawing.GetLineThickness();
  if (arrival == Arrival::Inserted) return endsThere ? outer.bottom : outer.top + (upright ? 0 : thickness);
  if (upright) return 0;  // Its ends are brought back into their sections afterwards (UpdateAfterChange).
  // A box needs room for its upper line, unless it is so flat that its two lines fill it.
  return !line && outer.height() > 2 * thickness ? outer.top + thickness : outer.bottom;
}

// A line stays level or upright, whatever is asked for: a file could not keep it otherwise.
void keepStraight(const RDLineObject& line, Rect& rect, Point& end) {
  if (line.IsHorizontal())
    end.y = rect.bottom = rect.top;
  else
    end.x = rect.right = rect.left;
}

// A corner may be dragged past the opposite one. What was the end is then the start.
void orderCorners(const RDDrawingObject& drawing, Rect& rect, Point& end, bool endsThere) {
  const auto* line = dynamic_cast<const RDLineObject*>(&drawing);
  if (end.x < rect.left && (!line || line->IsHorizontal())) {
    std::swap(end.x, rect.left);
    rect.right = end.x;
  }
  if (endsThere && end.y < rect.top && (!line || !line->IsHorizontal())) {
    std::swap(end.y, rect.top);
    rect.bottom = end.y;
  }
}

std::optional<int32_t> growthTo(int32_t height, const RDSection& section) {
  return height > section.GetHeight() ? std::optional(height) : std::nullopt;
}

}  // namespace

// ---- A free place

RoomBeside::RoomBeside(const RDReportObject& object) : right(object.GetSection()->GetWidth()) {
  const Rect rect = object.GetFullRect();
  for (const auto& other : object.GetSection()->GetObjects()) {
    const Rect beside = other->GetFullRect();
    if (beside.top >= rect.bottom || beside.bottom <= rect.top) continue;
    if (beside.left >= rect.right) right = std::min(right, beside.left);
    if (beside.right <= rect.left) left = std::max(left, beside.right);
  }
}

// What may stand around or beside a new object does not count: boxes and upright lines.
static std::vector<Rect> placesTaken(const RDSection& section) {
  std::vector<Rect> taken;
  for (auto& object : section.GetObjects()) {
    const auto* line = dynamic_cast<const RDLineObject*>(object.get());
    if (!object->IsDrawingObject() || (line && line->IsHorizontal())) taken.push_back(object->GetFullRect());
  }
  return taken;
}

Rect findFreePlace(const RDReportObject& object, const RDSection& section, const Rect& wanted,
                   FreePlace sought) {
  constexpr int32_t kBeside = 240;  // twips between two objects
  if (sought == FreePlace::NotSought) return wanted;
  const bool beside = sought == FreePlace::Beside;
  std::vector<Rect> taken = placesTaken(section);
  std::ranges::sort(taken, {}, beside ? &Rect::left : &Rect::top);
  Point shift;
  for (const Rect& other : taken) {
    const Rect outer = outerRectOf(object, wanted.moved(shift));
    if (outer.intersected(other).empty()) continue;
    if (beside)
      shift.x += other.right + kBeside - outer.left;
    else
      shift.y += other.bottom - outer.top;
  }
  if (beside && outerRectOf(object, wanted.moved(shift)).right > section.GetWidth())
    return findFreePlace(object, section, wanted, FreePlace::Below);
  return wanted.moved(shift);
}

RDSection* sectionForChart(RDSection& section) {
  if (section.GetAreaKind() != AreaKind::Page) return &section;
  const RDAreaPair& report = *section.GetReportDefinition()->GetReportAreaPair();
  return report.GetArea(section.IsHeader()).GetLastSection();
}

Placement planPlacement(const RDReportObject& object, const RDSection& section,
                        const PlacementRequest& request) {
  const Point shift = displacement(object, section, request);
  Placement placement{.rect = request.rect.moved(shift)};
  placement.outerRect = outerRectOf(object, placement.rect);
  const auto* drawing = dynamic_cast<const RDDrawingObject*>(&object);
  if (!drawing) {
    placement.sectionHeight = growthTo(placement.outerRect.bottom, section);
    return placement;
  }

  const RDSection& endSection = request.endSection ? *request.endSection : section;
  const bool endsThere = &endSection == &section;
  placement.end = {request.end.x + shift.x, request.end.y + (endsThere ? shift.y : 0)};
  if (const auto* line = dynamic_cast<const RDLineObject*>(drawing))
    keepStraight(*line, placement.rect, placement.end);
  if (request.endSection) orderCorners(*drawing, placement.rect, placement.end, endsThere);
  placement.outerRect = outerRectOf(object, placement.rect);
  placement.sectionHeight =
      growthTo(heightForDrawing(*drawing, placement.outerRect, request.arrival, endsThere), section);
  // The bottom line of a box lies inside it, and must find room in the section in which the box ends.
  const int32_t thickness = drawing->GetLineThickness();
  if (request.arrival == Arrival::Moved && object.IsBoxObject() && placement.end.y < thickness) {
    placement.end.y = thickness;
    placement.endSectionHeight = growthTo(thickness, endSection);
  }
  return placement;
}

void followGuidelines(RDReportObject& object, const GuidelineFollowing& following) {
  if (object.GetOwningGridObject()) return;  // The grid alone decides where it stands.
  GuidelinePositions held;
  object.GetGuidelineSnapPositions(held);
  const GuidelinePositions reached =
      GetGuidelineSnapPositions(*object.GetReportDefinition(), object.GetContentRect(),
                                following.baseline ? following.baseline : object.GetBaseline(), object);
  object.UpdateGuidelineConnections(RDReportObject::DiffGuidelinePositions(held, reached, false));
  if (following.attach) object.UpdateGuidelinesOfSection(reached);
}

}  // namespace vr
