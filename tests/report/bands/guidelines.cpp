/*
 * Tests how guidelines and the objects hanging on them move together, and how section heights
 * follow. Each test places texts, boxes or guidelines at known positions, runs one operation on
 * the section or the report, and compares positions worked out by hand. A text hangs by its
 * baseline, so its top plus its baseline equals the guideline's position. Guidelines keep an index
 * that is separate from their order by position.
 */
#include "bands_report.h"
#include "report/bands/placed_objects.h"
#include "report/definition/change.h"

using namespace vr;
using Positions = std::vector<int32_t>;

TEST_CASE("A ruler finds its guidelines by position") {
  RDVerticalRulerDefinition ruler;
  CHECK_FALSE(ruler.GetGuidelineByOrder(1));
  for (int32_t position : {100, 400, 250}) ruler.AddGuideline(position, false);
  // Here -1 stands for no guideline. Order counts from 0 by position, not by adding: 100, 250,
  // 400, so 1 gives 250, and 7, past the end, gives the last.
  const std::pair<RDGuideline*, int32_t> cases[] = {
      {ruler.GetFirstGuideline(), 100},       {ruler.GetLastGuideline(), 400},
      {ruler.GetPreviousGuideline(250), 100}, {ruler.GetNextGuideline(250), 400},
      {ruler.GetPreviousGuideline(100), -1},  {ruler.GetNextGuideline(400), -1},
      {ruler.GetGuidelineByOrder(1), 250},    {ruler.GetGuidelineByOrder(7), 400},
  };
  for (auto [found, position] : cases) CHECK((found ? found->GetPosition() : -1) == position);
  CHECK(ruler.InsertGuideline(-1).GetPosition() == 401);  // without a section nothing makes room for it
  // Takes index 0 and lies at 1, above the one at 100 that held that index before.
  ruler.InsertGuideline(0);
  CHECK(ruler.GetGuideline(0)->GetPosition() == 1);
}

TEST_CASE("An inserted guideline pushes down what hangs below it") {
  BandsReport report;
  RDSection& section = report.details();
  // Its baseline lies at 0 + 150, right on the guideline it is attached to next, so attaching need
  // not move it.
  PlainObject& text = report.addText(section, {0, 0, 500, 200}, 150);
  RDGuideline& holding = section.AddGuideline(150, false);
  REQUIRE(text.AttachToGuidelines(holding));

  const RDGuideline& inserted = section.InsertGuideline(0);
  CHECK(inserted.GetPosition() == inserted.GetSpaceAbove());
  CHECK(holding.GetPosition() > inserted.GetPosition());
  // The text has moved with its guideline, and its baseline still lies on it.
  CHECK(text.GetPosition().y + 150 == holding.GetPosition());
  CHECK(section.GetHeight() == text.GetFullRect().bottom);
  CHECK(section.GetGuidelineWithMostObjects() == &holding);
}

TEST_CASE("Which objects move to make room") {
  // Only what lies strictly below y moves: with tops at 100, 99 moves them and 100 does not. By
  // baseline the texts count as lying at 180, so 150 moves them but not the boxes, which have
  // none. The last row leaves just the text on a guideline. The end of the tall box stays at 200
  // throughout, because it lies in another section.
  const struct {
    int32_t y;
    bool byBaseline, connectedOnly;
    int32_t hanging, loose, box, boxEnd, tallEnd;  // afterwards; all begin at 100, the boxes end at 200
  } cases[] = {
      {99, false, false, 600, 600, 600, 700, 200},
      {100, false, false, 100, 100, 100, 200, 200},
      {150, true, false, 600, 600, 100, 200, 200},
      {99, true, true, 600, 100, 100, 200, 200},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    BandsReport report;
    RDSection& section = report.details();
    PlainObject& hanging = report.addText(section, {0, 100, 500, 200}, 80);
    PlainObject& loose = report.addText(section, {0, 100, 500, 200}, 80);
    RDDrawingObject& box = report.addBox(section, {0, 100}, section, {500, 200});
    RDDrawingObject& tall = report.addBox(section, {0, 100}, report.section("RF"), {500, 200});
    hanging.AttachToGuidelines(section.AddGuideline(180, false));

    section.MoveObjectsBelow(c.y, 500, c.byBaseline, c.connectedOnly);
    CHECK(Positions{hanging.GetPosition().y, loose.GetPosition().y, box.GetPosition().y, box.endPoint.y,
                    tall.endPoint.y} == Positions{c.hanging, c.loose, c.box, c.boxEnd, c.tallEnd});
    // A moved text ends at 600 + 100 = 700 and stretches the section to that; otherwise 220 is
    // kept.
    CHECK(section.GetHeight() == std::max(220, hanging.GetFullRect().bottom));
  }
}

TEST_CASE("Fitting a section to its contents") {
  BandsReport report;
  RDSection& section = report.section("RH");
  section.SetHeight(3000);
  report.addObject(section, {0, 0, 100, 500});
  // Added out of order on purpose: their indexes 0, 1 and 2 stand for 900, 100 and 700.
  for (int32_t position : {900, 100, 700}) section.AddGuideline(position, false).fixedSpaceBelow = 40;

  CHECK(section.FitToContents(true).empty());
  // With the guidelines kept, the lowest one decides: 900 plus its 40 below.
  CHECK(section.GetHeight() == 940);
  const auto removed = section.FitToContents(false);
  // The two below the object's end at 500 go, and the one at 100 stays. The indexes are those from
  // before the removal, so 700 is still 2.
  REQUIRE(removed.size() == 2);
  CHECK(Positions{removed[0].index, removed[0].position, removed[1].index, removed[1].position} ==
        Positions{0, 900, 2, 700});
  CHECK(section.GetHeight() == section.GetObjects()[0]->GetFullRect().bottom);

  report.told();
  report.details().FitToContents(false);
  // A section without objects keeps its height instead of shrinking to nothing.
  CHECK(report.details().GetHeight() == 220);
  CHECK(report.told() == Codes{ChangeGuidelines});
}

TEST_CASE("Filling with guidelines ends at the bottom, or where they need no room") {
  BandsReport report;
  RDSection& section = report.section("RH");
  section.SetHeight(2000);
  section.FillWithGuidelines(0, false);
  const Positions filled = guidelinePositions(section);
  REQUIRE(filled.size() > 3);
  CHECK(filled[2] - filled[1] == section.GetGuideline(0)->GetMinimumSpacing());
  // The last guideline lies within 80 of the bottom and not past it.
  CHECK((filled.back() <= 2000 && filled.back() + 80 >= 2000));

  section.RemoveUnusedGuidelines(false);
  CHECK_FALSE(section.GetRuler());
  RDHorizontalGuideline& tight = section.AddGuideline(100, false);
  // The space below cancels the space above, so the guideline needs no room. Steps of that size
  // would not get nearer to the bottom, so filling has to stop with this one.
  tight.fixedSpaceBelow = -tight.GetSpaceAbove();
  section.FillWithGuidelines(100, true);
  CHECK(guidelinePositions(section) == Positions{100});
}

TEST_CASE("Texts of about one height come to hang on one guideline") {
  BandsReport report;
  RDSection& section = report.section("RH");
  section.SetHeight(3000);
  // The baselines lie at 480 + 250 = 730, 560 + 150 = 710 and 2000 + 150 = 2150. The first two are
  // close enough to share a guideline.
  PlainObject& large = report.addText(section, {0, 480, 500, 780}, 250);
  PlainObject& small = report.addText(section, {600, 560, 900, 760}, 150);
  PlainObject& lower = report.addText(section, {0, 2000, 500, 2200}, 150);
  // Its bottom lies at 730 as well, but it has no baseline and so is not attached.
  PlainObject& picture = report.addObject(section, {1000, 0, 2000, 730});

  section.AttachObjectsToGuidelines({});
  CHECK(guidelinePositions(section) == Positions{730, 2150});
  // Moved down by 20, so that 580 + 150 meets the shared guideline at 730.
  CHECK(small.GetPosition().y == 580);
  CHECK(small.FindGuidelineConnection() == large.FindGuidelineConnection());
  CHECK(picture.GetConnections().IsEmpty());

  section.AttachObjectsToGuidelines({.fill = true});
  Positions filled = guidelinePositions(section);
  // Indexes do not follow position once guidelines are filled in between, and the gaps below need
  // neighbours.
  std::ranges::sort(filled);
  CHECK(lower.FindGuidelineConnection()->GetPosition() == 2150);
  CHECK((filled.front() < 480 && filled.back() + 80 >= 3000));
  // A gap of twice the minimum spacing or more would have had room for another guideline.
  for (size_t i = 1; i < filled.size(); ++i)
    CHECK(filled[i] - filled[i - 1] < 2 * section.GetGuideline(0)->GetMinimumSpacing());
}

TEST_CASE("The report's guidelines, and the edges that lie on them") {
  BandsReport report;
  PlainObject& object = report.addObject(report.details(), {100, 0, 300, 200});
  for (int32_t x : {100, 200, 999}) report->AddGuideline(x);
  for (int32_t y : {100, 200}) report.details().AddGuideline(y, false);
  constexpr int32_t no = kNoPosition;
  // In the first row the edges run from 100 to 300, so left and centre meet 100 and 200, and the
  // right edge at 300 meets nothing. In the second the baseline lies at 100 + 100 = 200.
  const struct {
    Rect rect;
    std::optional<int32_t> baseline;
    std::array<int32_t, 8> positions;  // left, centre, -, right, top, middle, baseline, bottom
  } cases[] = {
      {{100, 0, 300, 200}, {}, {100, 200, no, no, no, 100, no, 200}},
      {{0, 100, 200, 300}, 100, {no, 100, no, 200, 100, no, 200, no}},
      {{200, 0, 200, 1}, {}, {200, no, no, no, no, no, no, no}},  // an edge goes before the centre
  };
  for (auto& c : cases)
    CHECK(GetGuidelineSnapPositions(report.definition(), c.rect, c.baseline, object).at == c.positions);

  // The second argument is the index the new guideline takes, whatever its position.
  CHECK(report->GetGuidelineIndex(&report->AddGuideline(5, 1)) == 1);
  report.told();
  while (RDGuideline* first = report->GetGuideline(0)) report->DeleteGuideline(*first);
  // Three guidelines and the one just added, with one code for each deletion.
  CHECK(report.told() == Codes(4, ChangeGuidelines));
  // The ruler goes with its last guideline.
  CHECK_FALSE(report->GetRuler());
}
