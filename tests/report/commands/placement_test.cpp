// Where objects land.
#include "report/commands/placement.h"

#include "report/bands/bands_report.h"
#include "report/commands/guideline_ties.h"

namespace vr {

// A column advances by width and gap, here 3300, so 7000 less two columns is 400. For labels, 3100
// lies between 3000 and 3300, in the gap, and goes to 0. A gap of -3000 makes the advance 0, and
// the object stays where it was asked for, as it does in a report without columns.
TEST_CASE("an object is brought into the first column") {
  const struct {
    ReportKind kind;
    int32_t gap, asked, lands;
  } cases[] = {
      {ReportKind::MultipleColumns, 300, 7000, 400},
      {ReportKind::MultipleColumns, 300, 2999, 2999},
      {ReportKind::Labels, 300, 3100, 0},       // It was dropped in the gap.
      {ReportKind::Labels, -3000, 7000, 7000},  // Such columns do not advance.
      {ReportKind::Columnar, 300, 7000, 7000},
  };
  BandsReport report;
  const PlainObject object(report.details(), {});
  for (const auto& one : cases) {
    CAPTURE(one.asked);
    report->settings.kind = one.kind;
    report->settings.layout = {.width = 3000, .horizontalGap = one.gap};
    const Placement placement =
        planPlacement(object, report.details(), {.rect = {one.asked, 0, one.asked + 500, 100}});
    CHECK(placement.rect == Rect{one.lands, 0, one.lands + 500, 100});
  }
}

// The border lies outside the asked rectangle, so its top is above the section. A moved object
// keeps that place; a new one is shifted until the border begins at 0, 0, with its size unchanged.
TEST_CASE("only a new object makes room for its border") {
  BandsReport report;
  report.details().SetHeight(200);
  PlainObject object(report.details(), {});
  RDAdornmentType border = *object.GetAdornment();
  border.edit().SetLineStyles(VRLineStyle(1));
  must(object.SetAdornment(border));
  const Rect asked{0, 0, 500, 200};

  const Placement moved = planPlacement(object, report.details(), {Arrival::Moved, asked});
  CHECK(moved.rect == asked);
  // Without a border that sticks out, the checks below would prove nothing.
  REQUIRE(moved.outerRect.top < 0);
  const Placement inserted = planPlacement(object, report.details(), {Arrival::Inserted, asked});
  CHECK(inserted.outerRect.topLeft() == Point{});
  CHECK(inserted.rect.size() == asked.size());
  // Both outer rectangles are equally high, and the new one starts at 0, so this height is what
  // the section needs.
  CHECK(inserted.sectionHeight == moved.outerRect.height());
}

TEST_CASE("lines and boxes grow their sections") {
  BandsReport report;
  RDSection &details = report.details(), &footer = *report->GetSection(AreaKind::Report, 0, 0, false);
  details.SetHeight(200);
  footer.SetHeight(5);
  const RDBoxObject box({&details, {}, &details, {50, 50}}, {}, kNoColour);
  const RDLineObject upright({&details, {}, &details, {0, 50}}, {});
  const Rect low{100, 300, 400, 900}, high{100, 50, 400, 150}, narrow{100, 300, 100, 900};
  // The details are 200 high and the footer 5. A box that starts at 300 and ends in the footer
  // needs 320 in the details, its start and 20 more. A moved box has its end at 10 put to 20, and
  // the footer grows to that; a new box's end at 3 stays. The upright line changes no height, even
  // when both its ends lie below their sections.
  const struct {
    const char* what;
    const RDReportObject& object;
    PlacementRequest request;
    std::optional<int32_t> height, endHeight;
    int32_t endY;
  } cases[] = {
      {"a new box that fits", box, {Arrival::Inserted, high, nullptr, {400, 150}}, {}, {}, 150},
      {"a new box", box, {Arrival::Inserted, low, nullptr, {400, 900}}, 900, {}, 900},
      {"a new box across sections", box, {Arrival::Inserted, low, &footer, {400, 3}}, 320, {}, 3},
      {"a moved box", box, {Arrival::Moved, low, &footer, {400, 10}}, 320, 20, 20},
      {"a moved upright line", upright, {Arrival::Moved, narrow, &footer, {100, 10}}, {}, {}, 10},
  };
  for (const auto& one : cases) {
    INFO(std::string(one.what));
    const Placement placement = planPlacement(one.object, details, one.request);
    CHECK(placement.sectionHeight == one.height);
    CHECK(placement.endSectionHeight == one.endHeight);
    CHECK(placement.end.y == one.endY);
  }

  report->settings.kind = ReportKind::Labels;
  report->settings.layout.width = 3000;
  const Rect inSecondColumn = high.moved({3000, 0});
  // The end of a new box comes into the first column with its start, 3400 less 3000; a moved box
  // keeps its end.
  CHECK(planPlacement(box, details, {Arrival::Inserted, inSecondColumn, nullptr, {3400, 150}}).end.x == 400);
  CHECK(planPlacement(box, details, {Arrival::Moved, inSecondColumn, nullptr, {3400, 150}}).end.x == 3400);
}

TEST_CASE("an object follows the guidelines at its edges, and gets its old ties back") {
  using Objects = std::vector<RDReportObject*>;
  BandsReport report;
  RDGuideline &left = report->AddGuideline(100), &right = report->AddGuideline(900);
  RDGuideline& baseline = report.details().AddGuideline(160, false);
  PlainObject& first = report.addText(report.details(), {100, 0, 500, 200}, 160);
  PlainObject& second = report.addObject(report.details(), {100, 0, 300, 100});
  followGuidelines(first);
  followGuidelines(second);
  // Taken while the object is still tied to the left guideline and the baseline, because restore()
  // brings back this state.
  const GuidelineTies ties(first);

  // The text now reaches from 500 to 900: it has left the guideline at 100, and its right edge
  // lies on the one at 900. Without attach it only lets go of the old one; the next call ties it
  // to the new one.
  first.SetLeft(500);
  followGuidelines(first, {.attach = false});
  CHECK(left.GetObjects() == Objects{&second});
  CHECK(right.GetObjects().empty());
  followGuidelines(first);
  CHECK(right.GetObjects() == Objects{&first});
  CHECK(first.FindGuidelineConnection() == &baseline);

  must(ties.restore(first));
  // The order counts as well: the first object gets its old place before the second and is not
  // added at the end.
  CHECK(left.GetObjects() == Objects{&first, &second});
  CHECK(right.GetObjects().empty());
  CHECK(first.FindGuidelineConnection() == &baseline);
}

}  // namespace vr
