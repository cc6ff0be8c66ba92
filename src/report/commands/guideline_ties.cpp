/*
 * Records which guidelines an object hangs on and ties it to them again. Each tie holds indexes
 * instead of pointers, so it can be applied to an object that was made anew, provided that the
 * guidelines have kept their order.
 */
#include "report/commands/guideline_ties.h"

#include <algorithm>

#include "report/bands/rulers.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/objects/report_object.h"

namespace vr {

GuidelineTies::GuidelineTies(const RDReportObject& object) {
  // A connection without a guideline is left out, for Tie reads everything through that pointer.
  for (const RDGuidelineConnection* connection : object.GetConnections())
    if (connection->guideline) ties_.emplace_back(*connection);
}

ErrorCode GuidelineTies::restore(RDReportObject& object) const {
  // All guidelines are looked up before the first tie is cut, so that a missing one leaves the
  // object as it was.
  if (!std::ranges::all_of(ties_, [&](const Tie& tie) { return tie.findGuideline(object) != nullptr; }))
    return QMSetError(error::notSupported);
  object.DetachHorizontalGuidelines();
  object.DetachVerticalGuidelines();
  for (const Tie& tie : ties_) tie.insert(*tie.findGuideline(object), object);
  return 0;
}

// Both indexes are looked up now, so the connection must still be in its guideline's list.
GuidelineTies::Tie::Tie(const RDGuidelineConnection& connection)
    : vertical(connection.guideline->IsVertical()),
      guidelineIndex(connection.guideline->GetOwner()->GetGuidelines().Find(connection.guideline)),
      place(connection.guideline->GetConnections().Find(&connection)),
      horizontalEdge(connection.horizontalEdge),
      verticalEdge(connection.verticalEdge),
      firstValue(connection.firstValue),
      secondValue(connection.secondValue) {}

RDGuideline* GuidelineTies::Tie::findGuideline(const RDReportObject& object) const {
  const RDReportDefinition* report = object.GetReportDefinition();
  if (!report) return nullptr;
  // Vertical guidelines belong to the report and horizontal ones to the section, so the index
  // means nothing without the direction.
  return vertical ? report->GetGuideline(guidelineIndex) : object.GetSection()->GetGuideline(guidelineIndex);
}

void GuidelineTies::Tie::insert(RDGuideline& guideline, RDReportObject& object) const {
  auto connection = std::make_unique<RDGuidelineConnection>();
  connection->object = &object;
  connection->horizontalEdge = horizontalEdge;
  connection->verticalEdge = verticalEdge;
  connection->firstValue = firstValue;
  connection->secondValue = secondValue;
  // The guideline takes over the connection, at its former place in the list.
  guideline.InsertConnection(std::move(connection), place);
}

}  // namespace vr
