/*
 * Adds guidelines to the report and moves guidelines of a section, then checks what becomes of the
 * objects that hang on them. The objects are placed first, SectionsReport::hang attaches their
 * edges, and MoveGuidelineCommand moves the guideline under one of three rules for the objects.
 * Undo must bring back positions and attachments alike.
 */
#include "report/commands/sections/guideline_commands.h"

#include "report/bands/rulers.h"
#include "report/commands/sections/sections_report.h"
#include "report/definition/change.h"

namespace vr {

TEST_CASE("a new guideline runs through the report") {
  CommandsReport report;
  must(report.submit<AddGuidelineCommand>(500));
  must(report.submit<AddGuidelineCommand>(300));
  CHECK(report.changes == Codes{ChangeGuidelines});
  CHECK(report.undoNames() == Names{"Add Guideline", "Add Guideline"});
  // Guidelines are numbered in the order they were added, not by position: 500 is number 0 and 300
  // is number 1.
  CHECK(report.definition().GetGuideline(1)->GetPosition() == 300);
  must(report.document().Undo());
  must(report.document().Undo());
  // Undoing the first addition also removes the ruler that came with it.
  CHECK(report.definition().GetRuler() == nullptr);
  must(report.document().Redo());
  CHECK(report.definition().GetGuideline(0)->GetPosition() == 500);
}

TEST_CASE("objects follow a guideline of their section") {
  using enum GuidelineMove::Objects;
  const struct {
    GuidelineMove::Objects objects;
    int32_t guideline, position;  // there are two, at 200 and 600
    Rect top, both, line;         // objects that hang on the first, on both, and a line
  } cases[] = {
      {Follow, 0, 250, {0, 250, 100, 350}, {0, 250, 100, 600}, {0, 200, 100, 200}},
      {Follow, 1, 650, {0, 200, 100, 300}, {0, 200, 100, 650}, {0, 200, 100, 200}},
      {Follow, 0, 900, {0, 900, 100, 1000}, {0, 600, 100, 600}, {0, 200, 100, 200}},  // not turned over
      {MoveAlong, 0, 250, {0, 250, 100, 350}, {0, 250, 100, 650}, {0, 200, 100, 200}},
      {Stay, 0, 250, {0, 200, 100, 300}, {0, 200, 100, 600}, {0, 200, 100, 200}},
  };
  // Follow stretches the object held at both edges, from 200..600 to 250..600, and MoveAlong
  // shifts it whole to 250..650. At 900 its top would pass its bottom, so it ends flat at
  // 600..600.
  for (const auto& one : cases) {
    CAPTURE(one.position);
    SectionsReport report(1);
    RDSection& section = report.section(0);
    const auto addPicture = [&](const Rect& rect) -> RDReportObject& {
      auto& object = report.add(std::make_unique<RDBlobFieldObject>(&section, &report.field("Orders.Photo")));
      object.SetRect(rect);
      return object;
    };
    RDReportObject &top = addPicture({0, 200, 100, 300}), &both = addPicture({0, 200, 100, 600});
    RDDrawingObject& line = report.draw<RDLineObject>(0, {0, 200}, 0, {100, 200});
    // hang() attaches only objects already in the section, so it comes after them. The count is
    // kept because Stay empties the guideline and Undo has to fill it again.
    const size_t held = report.hang(section, 200).GetObjects().size();
    report.hang(section, 600);

    must(report.submit<MoveGuidelineCommand>(section, *section.GetGuideline(one.guideline),
                                             GuidelineMove{one.position, one.objects}));
    CHECK(report.undoNames() == Names{"Move Guideline"});
    CHECK(section.GetGuideline(one.guideline)->GetPosition() == one.position);
    CHECK(top.GetContentRect() == one.top);
    CHECK(both.GetContentRect() == one.both);
    CHECK(line.GetContentRect() == one.line);
    if (one.objects == Stay) CHECK(section.GetGuideline(0)->GetObjects().empty());

    must(report.document().Undo());
    CHECK(both.GetContentRect() == Rect{0, 200, 100, 600});
    CHECK(section.GetGuideline(0)->GetObjects().size() == held);
  }
}

}  // namespace vr
