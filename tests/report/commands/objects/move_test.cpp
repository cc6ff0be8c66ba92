// Moves and new sizes: what they drag along, and what they tell.
#include "report/bands/layout_edits.h"
#include "report/bands/rulers.h"
#include "report/commands/command_groups.h"
#include "report/commands/objects/commands_report.h"
#include "report/commands/objects/guided_move.h"
#include "report/commands/objects/insert_commands.h"
#include "report/commands/objects/move_resize.h"
#include "report/definition/change.h"
#include "support/cross_tab.h"
#include "text_ids.h"

namespace vr {

// The object and its section both end at 220. Ten up leaves the height alone, though the top is
// then at -10; a hundred down ends at 320, so the section grows before the object moves. A move by
// nothing tells nothing when done, yet it is still a step in the history, and its undo does tell
// of a move.
TEST_CASE("a move tells what it changes, and so does its undo") {
  CommandsReport report;
  RDFieldObject& object = report.addField(report.field("Orders.Id"));  // 0 to 220
  report.details().SetHeight(220);
  const struct {
    const char* what;
    int32_t down;
    Codes done, undone;
  } cases[] = {
      {"nothing", 0, {}, {ChangeObjectMoved}},
      {"within the section", -10, {ChangeObjectMoved}, {ChangeObjectMoved}},
      {"below its bottom",
       100,
       {ChangeSectionHeight, ChangeObjectMoved},
       {ChangeObjectMoved, ChangeSectionHeight}},
  };
  for (const auto& one : cases) {
    INFO(std::string(one.what));
    const Rect before = object.GetContentRect();
    must(report.submit<MoveResizeCommand>(object, MoveResizeRequest{.rect = before.moved({0, one.down})}));
    CHECK(report.changes == one.done);
    CHECK(object.GetContentRect() == before.moved({0, one.down}));
    CHECK(report.undoNames() == Names{"Move/Resize"});
    report.changes.clear();
    must(report.document().Undo());
    CHECK(report.changes == one.undone);
    // The undo must give back the height as well, or the next row would start from a higher
    // section.
    CHECK(report.details().GetHeight() == 220);
  }
}

// The same rule has to hold for a paste and for a move. The details and the page header refuse the
// cross-tab with invalidSection, and the header of the group takes it.
TEST_CASE("a cross-tab is neither moved nor pasted to where pages would not show it") {
  CommandsReport report;
  report.addGroup(report.field("Customers.Country"));
  RDSection& header = report.section(AreaKind::Report, true);
  RDCrossTabObject& grid = addCrossTab(header, {{"Customers.Name"}, {}, {"Orders.Amount"}});
  const auto copy = std::make_shared<COleDataSource>();
  must(grid.CopyToDataSource(*copy, {}));
  // The place that is allowed comes last, because the grid leaves the report header there; the
  // refused rows check that it is still in it.
  const std::pair<AreaKind, bool> places[] = {
      {AreaKind::Detail, false}, {AreaKind::Page, false}, {AreaKind::Group, true}};
  for (const auto& [kind, shown] : places) {
    CAPTURE(int(kind));
    RDSection& section = report.section(kind, true);
    const auto before = section.GetObjects().GetSize();
    const ErrorCode expected = shown ? ErrorCode() : error::invalidSection;
    CHECK(report.submit<InsertObjectsCommand>(copy, section, Rect{0, 0, 900, 900}) == expected);
    CHECK(report.submit<MoveResizeGuidedCommand>(grid, GuidedMoveRequest{.section = section}) == expected);
    // Two more where it is allowed: the pasted copy and the grid that was moved in. A refused
    // command must leave the count as it was.
    CHECK(section.GetObjects().GetSize() == before + (shown ? 2 : 0));
    CHECK(grid.GetSection() == (shown ? &section : &header));
  }
}

TEST_CASE("the notice of a move has the caller's flags and tag") {
  CommandsReport report;
  RDFieldObject& object = report.addField(report.field("Orders.Id"));
  std::vector<std::pair<uint16_t, uint16_t>> told;
  // Other changes are left out before the cast, which is right only for the data that comes with a
  // moved object.
  report.onChange = [&](int32_t code, QMChangeData* data) {
    if (code != ChangeObjectMoved) return;
    const auto& notice = static_cast<ObjectSectionNotice&>(*data);
    told.emplace_back(notice.value, notice.tag);
  };
  must(report.submit<MoveResizeCommand>(object, MoveResizeRequest{.rect = {0, 0, 50, 50}, .notice = {3, 7}}));
  must(report.document().Undo());
  // Two equal entries, one from the move and one from its undo: the command has to keep the
  // caller's values for later.
  CHECK(told == std::vector<std::pair<uint16_t, uint16_t>>(2, {3, 7}));
}

// An indent stays as long as the width is not smaller than it: at 300 the indent of 300 is kept,
// at 299 it becomes 0. The text shows the same with a right indent of 400 and a width of 399.
TEST_CASE("a text that gets too narrow loses its indents") {
  CommandsReport report;
  report.fill();
  RDFieldObject& name = report.addField(report.field("Customers.Name"));
  RDFieldFormat format = *name.GetFieldFormat();
  format.string.edit().leftIndent = 300;
  must(name.SetFieldFormat(format));
  RDTextObject& text = report.first<RDTextObject>();
  text.SetParagraphIndent(Indent::Right, 400);

  const struct {
    RDReportObject& object;
    int32_t width;
    int32_t name, text;
  } cases[] = {{name, 300, 300, 400}, {name, 299, 0, 400}, {text, 399, 300, 0}};
  for (const auto& one : cases) {
    CAPTURE(one.width);
    // Position and height stay the same, so the width alone can be the reason for a lost indent.
    const Rect rect = Rect{0, 0, one.width, one.object.GetHeight()}.moved(one.object.GetPosition());
    must(report.submit<MoveResizeCommand>(one.object, MoveResizeRequest{.rect = rect}));
    // Both objects are checked in each row, so that a change to one is seen not to touch the
    // other's indent.
    CHECK((*name.GetFieldFormat()->string).leftIndent == one.name);
    CHECK(text.GetIndentValue(Indent::Right) == one.text);
    // The undo has to restore the indents too, not just the size, and the next row needs them.
    must(report.document().Undo());
    CHECK((*name.GetFieldFormat()->string).leftIndent == 300);
    CHECK(text.GetIndentValue(Indent::Right) == 400);
  }
}

// The end is asked for at 10 in a footer that is 5 high. It is put at 20, the least that the box's
// line needs there, and the footer grows to the same 20.
TEST_CASE("a box ends where it is told, and at least its line within a section") {
  CommandsReport report;
  RDSection& footer = report.reportFooter();
  RDBoxObject& box = report.add(std::make_unique<RDBoxObject>(
      DrawingSpan{&report.details(), {100, 50}, &report.details(), {500, 90}}, DrawingPen{}, kNoColour));
  footer.SetHeight(5);
  must(report.submit<MoveResizeCommand>(
      box, MoveResizeRequest{.rect = {100, 50, 600, 400}, .endSection = &footer, .end = {600, 10}}));
  CHECK(box.GetEndSection() == &footer);
  CHECK(box.endPoint == Point{600, 20});
  CHECK(footer.GetHeight() == 20);

  // Without an end, it comes along.
  must(report.submit<MoveResizeGuidedCommand>(
      box, GuidedMoveRequest{.section = report.section(AreaKind::Page, true), .position = {200, 0}}));
  CHECK(box.GetSection() == &report.section(AreaKind::Page, true));
  // The box went from 100 to 600, so it is 500 wide; with its start moved to 200 it ends at 700.
  CHECK(box.endPoint.x == 700);
  must(report.document().Undo());
  CHECK(box.endPoint == Point{600, 20});
}

// The start is asked for at 700, 300 and the end to the left of it. Within one section the smaller
// values become the start, so 100, 40 and 700, 300 change places. With the end in the footer, only
// the horizontal values do: heights are counted from the top of each section, and the start must
// stay in the upper one.
TEST_CASE("a corner dragged past the opposite one becomes the start") {
  CommandsReport report;
  RDSection &details = report.details(), &footer = report.reportFooter();
  details.SetHeight(500);
  const DrawingSpan span{&details, {100, 50}, &details, {500, 50}};
  RDDrawingObject& box = report.add(std::make_unique<RDBoxObject>(span, DrawingPen{}, kNoColour));
  RDDrawingObject& line = report.add(std::make_unique<RDLineObject>(span, DrawingPen{}));
  const struct {
    RDDrawingObject& drawing;
    RDSection& endSection;
    Point end, wantedStart, wantedEnd;
  } cases[] = {
      {box, details, {100, 40}, {100, 40}, {700, 300}},
      {box, footer, {100, 40}, {100, 300}, {700, 40}},
      {line, details, {100, 300}, {100, 300}, {700, 300}},
  };
  for (const auto& one : cases) {
    CAPTURE(one.wantedStart.y);
    must(report.submit<MoveResizeCommand>(
        one.drawing,
        MoveResizeRequest{.rect = {700, 300, 800, 400}, .endSection = &one.endSection, .end = one.end}));
    CHECK(one.drawing.GetPosition() == one.wantedStart);
    CHECK(one.drawing.endPoint == one.wantedEnd);
    // 700 less 100: the width is the distance between the two ends, whichever was dragged.
    CHECK(one.drawing.GetWidth() == 600);
    must(report.document().Undo());
  }
}

// The upper text becomes 500 higher and would cover the lower one. As placement is not free, the
// guideline of the lower text moves down and takes the text with it.
TEST_CASE("where placement is not free, the guideline of a text makes room for it") {
  CommandsReport report;
  RDFieldObject& upper = report.addField(report.field("Orders.Id"));
  RDFieldObject& lower = report.addField(report.field("Orders.Amount"));
  lower.SetTop(400);
  RDSection& details = report.details();
  details.SetHeight(700);
  // The texts need their guidelines before the resize, since it is by these that the lower one is
  // pushed.
  details.AttachObjectsToGuidelines({.fill = false});
  details.GetDesignOptions().edit().freeFormPlacement = false;
  const int32_t distance = lower.GetPosition().y - upper.GetPosition().y, baseline = *upper.GetBaseline();

  const Rect higher = upper.GetContentRect();
  // The baseline is the same before and after, so the growth has to be noticed from the height:
  // the request brings the old outer height along for that.
  must(report.submit<MoveResizeCommand>(
      upper, MoveResizeRequest{.rect = {higher.left, higher.top, higher.right, higher.bottom + 500},
                               .arrange = true,
                               .newBaseline = baseline,
                               .oldBaseline = baseline,
                               .oldOuterHeight = upper.GetFullRect().height()}));
  CHECK(upper.GetHeight() == higher.height() + 500);
  CHECK(lower.GetPosition().y >= upper.GetContentRect().bottom);
  // The top of the text plus its baseline is where the second guideline lies, which shows that the
  // text has moved with its guideline and not away from it.
  CHECK(*lower.GetBaseline() + lower.GetPosition().y == details.GetGuideline(1)->GetPosition());
  must(report.document().Undo());
  CHECK(lower.GetPosition().y - upper.GetPosition().y == distance);
}

// All commands are made before the first one runs. The first step takes the object at index 0 out
// of the details, so the other one slips from index 1 to 0; the second step must still find it.
TEST_CASE("objects of one gesture are found when their turn comes") {
  CommandsReport report;
  RDFieldObject& object = report.addField(report.field("Orders.Id"));
  RDFieldObject& other = report.addField(report.field("Orders.Amount"));
  RDSection& footer = report.reportFooter();
  auto group = std::make_unique<QMStepwiseGroupCommand>(report.document(), textId::moveObjects);
  group->Add(std::make_unique<MoveOneGuidedObjectCommand>(
      report.document(), object, GuidedMoveRequest{.section = footer, .position = {0, 0}}));
  group->Add(std::make_unique<MoveOneObjectCommand>(report.document(), other,
                                                    MoveResizeRequest{.rect = {300, 0, 400, 100}}));
  // Made while the object is in the report but submitted after its removal. It has to look for its
  // object when it runs, and to refuse if there is none.
  auto late =
      std::make_unique<MoveOneObjectCommand>(report.document(), object, MoveResizeRequest{.rect = {}});
  must(report.document().SubmitCommand(std::move(group)));
  CHECK(footer.IndexOfObject(&object) == footer.GetObjects().GetSize() - 1);
  CHECK(other.GetPosition().x == 300);
  must(report.document().Undo());
  // The undo brings the object back to its old place in front of the other, not to the end of the
  // list.
  CHECK(report.details().IndexOfObject(&object) == 0);

  must(RemoveObject(report.definition(), object));
  CHECK(report.document().SubmitCommand(std::move(late)) == error::notSupported);
}

}  // namespace vr
