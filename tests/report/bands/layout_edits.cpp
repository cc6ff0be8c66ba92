/*
 * Runs the edits of a report's layout on a small BandsReport, and checks both the geometry that
 * results and the change codes that the report tells. Reading told() hands over the codes gathered
 * so far and starts afresh, so a bare call before an edit drops what the setup told. Edits such as
 * MoveObject and PlaceObject answer an error that is false on success, hence the CHECK_FALSE
 * around them. Some tables of cases build a new report for each row, others carry one report
 * through all rows.
 */
#include "report/bands/layout_edits.h"

#include "bands_report.h"
#include "report/bands/placed_objects.h"
#include "report/definition/change.h"
#include "report/definition/column_arranger.h"

using namespace vr;

TEST_CASE("A section is no lower than its contents unless it is forced") {
  BandsReport report;
  RDSection& section = report.section("RF");
  report.addBox(report.details(), {0, 0}, section, {100, 400});
  section.AddGuideline(500, false);
  CHECK(section.GetMinimumHeight(true) == 500);
  // The rows build on each other. The section is 600 high at first, so asking for 600 tells
  // nothing. Asking for 10 stops at 400, where the box ends: the guideline at 500 counts for
  // GetMinimumHeight(true) but does not hold the section open here. Asking for 20 gives 400 again,
  // so nothing is told, and only force gets below the contents.
  const struct {
    int32_t asked;
    bool force;
    int32_t height, before;  // -1: nothing is told
  } cases[] = {{600, false, 600, -1}, {10, false, 400, 600}, {20, false, 400, -1}, {10, true, 10, 400}};
  for (auto& c : cases) {
    int32_t before = -1;
    // Set anew in each pass, because it refers to that pass's own `before`. The cast holds only as
    // long as a change of height is all that is told here.
    report.onChange = [&](int32_t, QMChangeData* notice) {
      before = static_cast<SectionChangeNotice*>(notice)->previousHeight;
    };
    SetSectionHeight(report.definition(), section, c.asked, c.force);
    CHECK(section.GetHeight() == c.height);
    CHECK(before == c.before);
  }
}

TEST_CASE("The drawing order") {
  // Places count from 0, and a higher place is nearer the front. A `to` of -1 means that the
  // object is already as far as it can go: it keeps its place and nothing is told.
  const struct {
    int32_t from;
    ObjectOrder order;
    int32_t to;
  } cases[] = {
      {1, ObjectOrder::Forward, 2},  {3, ObjectOrder::Forward, -1}, {0, ObjectOrder::ToFront, 3},
      {3, ObjectOrder::ToFront, -1}, {2, ObjectOrder::Backward, 1}, {0, ObjectOrder::Backward, -1},
      {3, ObjectOrder::ToBack, 0},   {0, ObjectOrder::ToBack, -1},
  };
  BandsReport report;
  for (int i = 0; i < 4; ++i) report.addObject(report.details(), {});
  for (auto& c : cases) {
    RDReportObject& object = *report.details().GetObjects()[c.from];
    report.told();
    CHECK(ChangeObjectOrder(report.definition(), object, c.order) == c.to);
    CHECK(report.told().empty() == (c.to == -1));
    const uint16_t place = uint16_t(c.to == -1 ? c.from : c.to);
    // The details are section 2 in the order RH, PH, D, RF, PF.
    CHECK(GetObjectLocation(report.definition(), object) == ObjectLocation{2, place});
    CHECK(GetObjectAtLocation(report.definition(), {2, place}) == &object);
  }
  // A default location, a place after the last of the four objects and a section after the last of
  // the five all give null.
  for (ObjectLocation nowhere : {ObjectLocation{}, {2, 4}, {5, 0}})
    CHECK_FALSE(GetObjectAtLocation(report.definition(), nowhere));
}

TEST_CASE("A moved object makes room for itself and leaves its section's guidelines") {
  BandsReport report;
  RDSection& header = report.section("PH");
  PlainObject& object = report.addObject(header, {100, 50, 300, 250});
  // One guideline belongs to the section and runs along the object's top at 50, the other belongs
  // to the report and runs along its left edge at 100. Only the second can still hold the object
  // in another section.
  object.AttachToGuidelines(header.AddGuideline(50, false));
  object.AttachToGuidelines(report->AddGuideline(100));
  report.told();
  CHECK_FALSE(MoveObject(report.definition(), object, {100, 50, 300, 250}));
  CHECK(report.told().empty());

  // The type behind `data` depends on the code, so other codes must return before the cast. The
  // notice carries the section and rectangle that the object had before the move.
  report.onChange = [&](int32_t code, QMChangeData* data) {
    if (code != ChangeObjectMoved) return;
    auto& notice = static_cast<ObjectSectionNotice&>(*data);
    CHECK((notice.section == &header && notice.rect == Rect{100, 50, 300, 250} && notice.value == 1));
  };
  report.addObject(report.details(), {});
  report.told();
  // The object is 200 high, so a top of 400 needs 600, more than the details have. They grow
  // first, which is why the change of height is told before the move.
  CHECK_FALSE(PlaceObject(report.definition(), object, report.details(), {100, 400}, 0, 1));
  CHECK(report.told() == Codes{ChangeSectionHeight, ChangeObjectMoved, ChangeObjectInserted});
  // The details already had an object, so place 0 shows that the moved one was put before it.
  CHECK(report.details().IndexOfObject(&object) == 0);
  CHECK(report.details().GetHeight() == object.GetFullRect().bottom);
  CHECK(object.GetConnections().GetSize() == 1);

  CHECK_FALSE(RemoveObject(report.definition(), object));
  CHECK(report.told() == Codes{ChangeObjectRemoved});
  CHECK(report->GetGuideline(0)->GetConnections().IsEmpty());
}

TEST_CASE("Objects stay within a label; a move that cannot be made changes nothing") {
  enum Kind { Resizable, Rigid, Box, Unlisted };
  // The label is 2000 wide. A resizable object is cut at that edge, and one that would start
  // beyond it keeps a strip 2 wide, 1998 to 2000. A rigid one keeps its width of 1000 and shifts
  // left to 1000, but at 2001 wide it fits nowhere. No result means that the object stays as it
  // was.
  const struct {
    Kind kind;
    Rect wanted;
    std::optional<Rect> result;
  } cases[] = {
      {Resizable, {1500, 0, 2500, 900}, Rect{1500, 0, 2000, 900}},
      {Resizable, {2400, 0, 2500, 900}, Rect{1998, 0, 2000, 900}},
      {Rigid, {1500, 0, 2500, 900}, Rect{1000, 0, 2000, 900}},
      {Rigid, {0, 0, 2001, 900}, {}},
      {Box, {1500, 0, 2500, 900}, {}},
      {Unlisted, {0, 0, 100, 900}, {}},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    BandsReport report;
    report->settings = {.kind = ReportKind::Labels, .layout = {.width = 2000}};
    RDSection& header = report.section("PH");
    PlainObject& plain = report.addObject(header, {0, 0, 10, 10});
    plain.resizable = c.kind == Resizable;
    RDReportObject& box = report.addBox(header, {}, header, {10, 10});
    RDReportObject& object = c.kind == Box ? box : plain;
    // Holds the object that was taken out, so that `object` still refers to a living one during
    // the move.
    const auto unlisted = c.kind == Unlisted ? header.RemoveObject(plain) : nullptr;
    const Rect before = object.GetContentRect();
    report.told();

    const ErrorCode e = MoveObjectToSection(report.definition(), object, report.details(), c.wanted);
    // Only the unlisted object gives an error. A move that is refused for lack of room, or for a
    // box, ends without one, so the unchanged rectangle and the empty codes are what show it.
    CHECK(e == (unlisted ? error::notSupported : ErrorCode{}));
    CHECK(object.GetContentRect() == c.result.value_or(before));
    CHECK(object.GetSection() == (c.result ? &report.details() : &header));
    CHECK(report.told().empty() == !c.result);
  }
}

TEST_CASE("The end of a box follows its move") {
  // The end shifts as far as the top does, across section borders. From the header at 100 to 0 is
  // 100 up, so an end at 50 in the report footer lands 50 above it, at 220 - 50 = 170 in the
  // details. In the last row the box is 500 + 100 = 600 long, and from the footer's top it ends at
  // 600.
  const struct {
    const char* end;  // it begins in the page header, which is 600 high; the details have 220
    int32_t endY;
    const char* target;
    int32_t top;
    const char* newEnd;
    int32_t newEndY;
  } cases[] = {
      {"PH", 200, "PH", 300, "PH", 400}, {"PH", 200, "RF", 0, "RF", 100}, {"PH", 200, "RH", 50, "RH", 150},
      {"RF", 100, "PH", 150, "RF", 150}, {"RF", 100, "PH", 0, "RF", 0},   {"RF", 50, "PH", 0, "D", 170},
      {"D", 100, "RF", 0, "RF", 600},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    BandsReport report;
    RDDrawingObject& box =
        report.addBox(report.section("PH"), {100, 100}, report.section(c.end), {300, c.endY});
    REQUIRE_FALSE(PlaceObject(report.definition(), box, report.section(c.target), {1000, c.top}));
    CHECK(box.GetEndSection() == &report.section(c.newEnd));
    CHECK(box.endPoint == Point{1200, c.newEndY});
  }
}

TEST_CASE("What crosses a height of a section") {
  BandsReport report;
  report.addBox(report.section("PH"), {0, 0}, report.details(), {100, 100});
  report.addBox(report.details(), {0, 0}, report.section("RF"), {900, 0});
  report.addBox(report.details(), {0, 150}, report.details(), {100, 200});
  // The first box ends at 100 and still counts there, but not at 101. The third counts from its
  // top at 150 and is gone at 201, where only the second is left on its way to the footer. At 0
  // just one of the first two counts.
  for (auto [y, count] : {std::pair(0, 1u), {1, 2}, {100, 2}, {101, 1}, {150, 2}, {201, 1}})
    CHECK(CollectObjectsSpanning(report.definition(), report.details(), y).size() == count);
  CHECK(CollectObjectsSpanning(report.definition(), report.section("RH"), 0).empty());
}

TEST_CASE("Only charts go with the charts") {
  BandsReport report;
  report.addObject(report.section("RH"), {}, ObjectTrait::Chart);
  report.addObject(report.section("RH"), {}, ObjectTrait::Map);
  // The map between the two charts is not counted, so the second chart has index 1 although it is
  // the third object.
  CHECK(report.section("RH").IndexOfChart(report.addObject(report.section("RH"), {}, ObjectTrait::Chart)) ==
        1);
  REQUIRE_FALSE(DeleteChartObjects(report.definition()));
  REQUIRE(report.section("RH").GetObjects().GetSize() == 1);
  CHECK(report.section("RH").GetObjects()[0]->IsMapObject());
}

TEST_CASE("Labels are not arranged") {
  BandsReport report;
  report->settings.kind = ReportKind::Labels;
  CHECK_FALSE(AutoArrange(report.definition(), {}));
  CHECK(report.told().empty());
}
