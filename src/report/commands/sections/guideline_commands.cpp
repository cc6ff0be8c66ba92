/*
 * Adds a guideline to the report, or moves one in its section along with the objects on it. Both
 * commands remember the guideline by its index and look it up when needed. A move works out the
 * new rectangles while the guideline is still at its old position, then moves it, and only then
 * resizes the objects through steps_. Undo takes those steps back before it restores the kept
 * layout.
 */
#include "report/commands/sections/guideline_commands.h"

#include "report/bands/section.h"
#include "report/commands/objects/move_resize.h"
#include "report/definition/report_definition.h"
#include "report/objects/guideline.h"
#include "text_ids.h"

namespace vr {
namespace {

// What hangs on other guidelines too stretches, but is not turned over.
Rect stretched(const RDReportObject& object, int32_t from, int32_t to) {
  using enum GuidelinePositions::Edge;
  // For a move from 100 to 130, an object held at 100 by its top and at 200 by its bottom gets the
  // top 130 and keeps its bottom. For a move to 250 its top stops at 200, which leaves no height.
  // An object held at one edge only keeps its size and shifts by to - from.
  GuidelinePositions held;
  object.GetGuidelineSnapPositions(held);
  Rect rect = object.GetContentRect();
  if (held.at[Top] == from && held.at[Bottom] != kNoPosition)
    rect.top = std::min(to, rect.bottom);
  else if (held.at[Bottom] == from && held.at[Top] != kNoPosition)
    rect.bottom = std::max(to, rect.top);
  else
    rect = rect.moved({0, to - from});
  return rect;
}

}  // namespace

AddGuidelineCommand::AddGuidelineCommand(RDReportDocument& report, int32_t position)
    : ReportCommand(report, textId::addGuideline), position_(position) {}

ErrorCode AddGuidelineCommand::Do() {
  RDReportDefinition& report = GetReportDefinition();
  // The first time the report chooses the index (-1). When the command is done again, it is the same.
  index_ = report.GetGuidelineIndex(&report.AddGuideline(position_, index_));
  return 0;
}

ErrorCode AddGuidelineCommand::Undo() {
  // The index is valid only while the guidelines are as Do left them; if none is found there,
  // nothing is deleted.
  RDGuideline* added = GetReportDefinition().GetGuideline(index_);
  if (!added) return QMSetError(error::notSupported);
  GetReportDefinition().DeleteGuideline(*added);
  return 0;
}

MoveGuidelineCommand::MoveGuidelineCommand(RDReportDocument& report, const RDSection& section,
                                           const RDGuideline& guideline, const GuidelineMove& move)
    : SectionCommand(report, textId::moveGuideline, section),
      index_(section.IndexOfGuideline(&guideline)),
      move_(move),
      steps_(document) {}

ErrorCode MoveGuidelineCommand::Do() {
  RDSection* section = nullptr;
  if (auto e = findSection(section)) return e;
  RDGuideline* guideline = section->GetGuideline(index_);
  if (!guideline) return QMSetError(error::notSupported);
  // Must come before the move, since a failure below goes through Undo, which restores this
  // layout.
  if (auto e = before_.keep(*section)) return e;
  const ErrorCode failure = guarded([&] { return move(*section, *guideline); });
  return failure ? recoverFrom(failure, document, [&] { return Undo(); }) : 0;
}

ErrorCode MoveGuidelineCommand::move(RDSection& section, RDGuideline& guideline) {
  const int32_t from = guideline.GetPosition(), to = move_.position;
  // The rectangles are gathered before the guideline moves: stretched compares the held edges with
  // the old position and would no longer find them there afterwards.
  std::vector<std::pair<RDReportObject*, Rect>> moved;
  for (RDReportObject* object : guideline.GetObjects())
    if (move_.objects == GuidelineMove::Objects::Stay)
      object->DetachFromGuideline(guideline);
    else if (!object->IsDrawingObject())
      moved.emplace_back(object, move_.objects == GuidelineMove::Objects::Follow
                                     ? stretched(*object, from, to)
                                     : object->GetContentRect().moved({0, to - from}));

  section.MoveGuideline(guideline, to);
  for (const auto& [object, rect] : moved)
    if (auto e = steps_.run(
            std::make_unique<MoveResizeCommand>(GetDocument(), *object, MoveResizeRequest{.rect = rect})))
      return e;
  // Comes last, so that the arranging sees the objects in their new sizes. As one of the steps it
  // is undone with them.
  return move_.arrange ? steps_.run(std::make_unique<ObjectsStateCommand>(GetDocument(), section)) : 0;
}

ErrorCode MoveGuidelineCommand::Undo() {
  RDSection* section = nullptr;
  if (auto e = findSection(section)) return e;
  // The steps ran on the moved guideline, so they are undone first. The move itself and the
  // detaching are no steps; for them Undo relies on the kept layout.
  if (auto e = steps_.undo()) return e;
  return before_.restore(*section, 0);  // without a tag for the notices
}

}  // namespace vr
