// How an object hangs on guidelines, and follows them.
#include <numeric>

#include "framework/print/printer.h"
#include "report/bands/rulers.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/objects/guideline.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

using Edge = GuidelinePositions::Edge;

// Where guidelines want an object along one axis.
struct Extent {
  // Empty as long as no guideline holds that end.
  std::optional<int32_t> first, last;

  // Puts the middle at the position. With no end held, the length is kept; with one held, the
  // other is mirrored, so the object stretches: first 40 and position 100 give last 160. Ends that
  // are already set stay.
  void centreAt(int32_t position, int32_t length) {
    if (!first && !last) place(position - length / 2, length);
    if (!first) first = 2 * position - *last;
    if (!last) last = 2 * position - *first;
  }
  // Fills only the ends that are still open, so an edge held by a guideline wins over the
  // baseline.
  void hangAt(int32_t position, int32_t length) {
    if (!first) first = position;
    if (!last) last = *first + length;
  }
  // Within 0 and the limit. False: it had to leave its guidelines for that.
  bool settle(int32_t current, int32_t length, int32_t limit) {
    // An axis that no guideline holds keeps its place and length, and is not measured against the
    // limit.
    if (!first && !last) {
      place(current, length);
      return true;
    }
    const bool startHeld = first.has_value(), endHeld = last.has_value();
    // An end that is missing follows from the length: with only last at 500 and a length of 120,
    // the object starts at 380.
    const int32_t one = first.value_or(last.value_or(0) - length), other = last.value_or(one + length);
    // Moves the object back with its old length, so that it ends just before the limit. With first
    // 900, length 200 and limit 1000, it would end at 1100 and goes to 799 instead. One that is
    // too long for that starts at 0.
    if (startHeld && std::max(one, other) >= limit) {
      place(std::max(limit - 1 - length, 0), length);
      return false;
    }
    if (endHeld && std::min(one, other) < 0) {
      place(0, length);
      return false;
    }
    // The ends may have crossed when one guideline was dragged past the other: first 300 and last
    // 200 become 200 with a length of 100.
    place(std::min(one, other), std::abs(other - one));
    return true;
  }
  void place(int32_t at, int32_t length) {
    first = at;
    last = at + length;
  }
};

// Whether one of the edges that can hang on such a guideline has its position. GuidelinePositions lists the
// four edges for vertical guidelines first, then the four for horizontal ones.
bool holdsPosition(const GuidelinePositions& positions, const RDGuideline& guideline) {
  // Edge::Top serves twice, as the start of the second half and as the number of edges in each
  // half.
  auto edges = std::span(positions.at).subspan(guideline.IsVertical() ? Edge::Left : Edge::Top, Edge::Top);
  return std::ranges::count(edges, guideline.GetPosition()) > 0;
}

}  // namespace

// Connects only on an exact match of position. Otherwise it answers false, and the guideline is
// left as it was.
bool RDReportObject::AttachToGuidelines(RDGuideline& guideline) {
  const Rect box = GetContentRect();
  const int32_t at = guideline.GetPosition();
  // If the guideline runs through the middle, the edge fields keep their defaults, which stand for
  // the centre.
  auto connection = std::make_unique<RDGuidelineConnection>();
  if (guideline.IsVertical()) {
    if (at == box.left)
      connection->horizontalEdge = HorizontalEdge::Left;
    else if (at == box.right)
      connection->horizontalEdge = HorizontalEdge::Right;
    else if (at != std::midpoint(box.left, box.right))
      return false;
  } else {
    // The baseline is tried first, so it wins where it coincides with the top or bottom edge. An
    // object without a baseline has an empty value here, which equals no position.
    if (GetBaseline() == at - box.top)
      connection->verticalEdge = VerticalEdge::Baseline;
    else if (at == box.top)
      connection->verticalEdge = VerticalEdge::Top;
    else if (at == box.bottom)
      connection->verticalEdge = VerticalEdge::Bottom;
    else if (at != std::midpoint(box.top, box.bottom))
      return false;
  }
  // The guideline takes ownership of the connection; the object's own list holds plain pointers.
  connection->object = this;
  guideline.AddConnection(std::move(connection));
  return true;
}

RDGuidelineConnection* RDReportObject::FindConnectionToGuideline(const RDGuideline& guideline) const {
  for (RDGuidelineConnection* connection : connections_)
    if (connection->guideline == &guideline) return connection;
  return nullptr;
}

// Finds only the guideline that holds the baseline; connections of other edges do not count.
RDGuideline* RDReportObject::FindGuidelineConnection() const {
  for (RDGuidelineConnection* connection : connections_)
    if (connection->verticalEdge == VerticalEdge::Baseline) return connection->guideline;
  return nullptr;
}

void RDReportObject::detachWhere(const std::function<bool(const RDGuidelineConnection&)>& goes) {
  // Runs backwards, because RemoveAt moves up the entries behind the removed one, and these have
  // been visited already.
  for (int32_t i = connections_.GetSize(); i--;) {
    RDGuidelineConnection& connection = *connections_[i];
    // A connection without a guideline goes unasked, as the conditions passed in dereference the
    // guideline.
    if (connection.guideline && !goes(connection)) continue;
    // The object lets go first. The guideline owns the connection, so it is told last and the
    // reference is not used after that.
    connections_.RemoveAt(i);
    connection.object = nullptr;
    // While an archive is read, it owns the connections that no guideline has yet.
    if (connection.guideline) connection.guideline->RemoveConnection(connection);
  }
}

bool RDReportObject::DetachFromGuideline(const RDGuideline& guideline) {
  RDGuidelineConnection* connection = FindConnectionToGuideline(guideline);
  if (connection) connection->guideline->RemoveConnection(*connection);
  return connection != nullptr;
}

void RDReportObject::DetachHorizontalGuidelines() {
  detachWhere([](auto& connection) { return connection.guideline->IsHorizontal(); });
}

void RDReportObject::DetachVerticalGuidelines() {
  detachWhere([](auto& connection) { return connection.guideline->IsVertical(); });
}

// Writes only the edges that hang on a guideline; the caller's other entries stay as they are.
void RDReportObject::GetGuidelineSnapPositions(GuidelinePositions& positions) const {
  for (RDGuidelineConnection* connection : connections_)
    if (auto edge = connection->GetEdge()) positions.at[*edge] = connection->guideline->GetPosition();
}

// Keeps the new position of each edge that differs. With force, the edges from Top on, those for
// horizontal guidelines, are taken even when unchanged.
GuidelinePositions RDReportObject::DiffGuidelinePositions(const GuidelinePositions& now,
                                                          const GuidelinePositions& before, bool force) {
  GuidelinePositions changed;
  for (size_t edge = 0; edge < Edge::kEdges; ++edge)
    if (now.at[edge] != before.at[edge] || (force && edge >= Edge::Top)) changed.at[edge] = now.at[edge];
  return changed;
}

// Attaches the object to guidelines at the given positions, on the report's ruler as well as the
// section's. Those it already hangs on are passed over, so no guideline gets a second connection.
void RDReportObject::UpdateGuidelinesOfSection(const GuidelinePositions& positions) {
  RDReportDefinition* report = GetReportDefinition();
  if (!report) return;
  const RDRulerDefinition* rulers[] = {report->GetRuler(), GetSection()->GetRuler()};
  for (const RDRulerDefinition* ruler : rulers) {
    if (!ruler) continue;
    for (auto& guideline : ruler->GetGuidelines())
      if (holdsPosition(positions, *guideline) && !FindConnectionToGuideline(*guideline))
        AttachToGuidelines(*guideline);
  }
}

// Lets go of the guidelines that lie at one of the given positions; connections to others stay.
void RDReportObject::UpdateGuidelineConnections(const GuidelinePositions& positions) {
  detachWhere([&](auto& connection) { return holdsPosition(positions, *connection.guideline); });
}

// Gathers from the connections where each axis should begin and end, fits both into section and
// paper, and only then moves and resizes the object.
void RDReportObject::SnapToGuidelines() {
  const Size size = GetSize();
  Extent across, down;
  for (RDGuidelineConnection* connection : connections_) {
    const auto edge = connection->GetEdge();
    if (!edge) continue;
    const int32_t at = connection->guideline->GetPosition();
    switch (*edge) {
      case Edge::Left: across.first = at; break;
      case Edge::Right: across.last = at; break;
      case Edge::HorizontalCentre: across.centreAt(at, size.cx); break;
      case Edge::Top: down.first = at; break;
      case Edge::Bottom: down.last = at; break;
      case Edge::VerticalCentre: down.centreAt(at, size.cy); break;
      case Edge::Baseline:
        if (auto baseline = GetBaseline()) down.hangAt(at - *baseline, size.cy);
        break;
      default: break;
    }
  }
  RDReportDefinition* report = GetReportDefinition();
  // With nothing held on either axis, position and size are not even set again.
  if (!report || !(across.first || across.last || down.first || down.last)) return;

  Printer* printer = report->GetPrinter();
  const Point now = GetPosition();
  // The vertical extent hangs on horizontal guidelines and the other way round. An object that had
  // to leave its place drops all guidelines of that axis, which is possible only now that the loop
  // over connections_ is done. Without a printer the width has no practical limit.
  if (!down.settle(now.y, size.cy, GetSection()->GetHeight())) DetachHorizontalGuidelines();
  if (!across.settle(now.x, size.cx, printer ? printer->GetPaperSize().cx : INT32_MAX))
    DetachVerticalGuidelines();
  // Whatever settle answers, it has set both ends, so these can be read without a test.
  SetLeft(*across.first);
  SetTop(*down.first);
  SetWidth(*across.last - *across.first);
  SetHeight(*down.last - *down.first);
}

}  // namespace vr
