/*
 * Checks how a report keeps its list of sections in step with its areas and groups while these are
 * added, taken out, reordered or converted. order() writes the list as short names, where groups
 * count from 1 and a letter follows if an area has several sections. RemoveSection and
 * DeleteGroupAreaPair take a flag: with false they hand the part over to the caller, who may put
 * it back, and with true it is deleted for good. Codes are read with told(), which also clears
 * them, so the order of those calls matters.
 */
#include "bands_report.h"
#include "report/bands/layout_edits.h"
#include "report/definition/change.h"
#include "report/fields/constant_fields.h"

using namespace vr;

namespace {

// Records what a group tells its dependents, which is a separate path from the codes that the
// report tells.
struct Listener : QMObject {
  void OnDependencyChanged(QMObject*, int32_t hint, intptr_t value) override {
    heard.emplace_back(hint, value);
  }
  std::vector<std::pair<int32_t, intptr_t>> heard;
};

// The members are initialized in the order of their declaration, so country is group 1, name group
// 2 and date group 3.
struct ThreeGroups : BandsReport {
  RDGroupAreaPair& country = addGroup(field("Customers.Country"));
  RDGroupAreaPair& name = addGroup(field("Customers.Name"));
  RDGroupAreaPair& date = addGroup(field("Orders.Date"), 4);
};

}  // namespace

TEST_CASE("Groups nest between the page header and the report footer") {
  BandsReport report;
  CHECK(report.order() == "RH PH D RF PF");
  RDGroupAreaPair& outer = report.addGroup(report.field("Customers.Country"));
  RDGroupAreaPair& inner = report.addGroup(report.field("Orders.Date"), 4, vrDescendingOrder);
  CHECK(report.order() == "RH PH GH1 GH2 D GF2 GF1 RF PF");
  CHECK(report.sent(ChangeGroups));

  // Level 0 is the whole report, 1 and 2 are the groups from the outside in, and any level past
  // the last group gives the details.
  const std::vector<RDAreaPair*> levels = {report->GetReportAreaPair(), &outer, &inner,
                                           report->GetDetailArea(), report->GetDetailArea()};
  for (uint16_t level = 0; level < levels.size(); ++level)
    CHECK(report->GetAreaPairForLevel(level) == levels[level]);
  // The second argument picks the section within its area and the third the group, both from 0. So
  // 1 is the second group, and false asks for its footer.
  CHECK(report->GetSection(AreaKind::Group, 0, 1, false) == &report.section("GF2"));
  CHECK_FALSE(report->GetSection(AreaKind::Group, 0, 2));
  CHECK_FALSE(report->GetSection(AreaKind::Detail, 1));
  CHECK_FALSE(report->GetSection(AreaKind::None));

  // The group has condition 4 and descending order. Ignoring the order still requires the same
  // condition, while fieldOnly leaves both out of the comparison.
  const struct {
    int32_t condition;
    VRSortDirection direction;
    bool ignoreOrder, fieldOnly, found;
  } searches[] = {
      {4, vrDescendingOrder, false, false, true}, {4, vrAscendingOrder, false, false, false},
      {4, vrAscendingOrder, true, false, true},   {1, vrDescendingOrder, true, false, false},
      {1, vrAscendingOrder, false, true, true},
  };
  for (auto& s : searches) {
    const RDGroupOptions wanted(&report.field("Orders.Date"), s.condition, s.direction);
    CHECK(report->FindGroupAreaPair(wanted, s.ignoreOrder, s.fieldOnly) == (s.found ? &inner : nullptr));
  }
}

TEST_CASE("A report without page areas has no page sections") {
  BandsReport report;
  const RDReportDefinition& subreport = addSubreport(report.document());
  CHECK_FALSE(subreport.GetPageAreaPair());
  CHECK(BandsReport::abbreviations(subreport.GetSections()) == "RH D RF");
}

TEST_CASE("Any section that is taken out goes back to its place, also into an empty area") {
  ThreeGroups report;
  report.addSection(report.name.GetFooterArea());
  report.addSection(report->GetDetailArea()->GetHeaderArea());
  // A copy of the list, whose pointers stay good because a section that is taken out remains the
  // same object until it is put back.
  const std::vector<RDSection*> whole = report->GetSections();
  REQUIRE(report.order() == "RH PH GH1 GH2 GH3 Da Db GF3 GF2a GF2b GF1 RF PF");

  for (RDSection* section : whole) {
    report.told();
    auto taken = report->RemoveSection(*section, false);
    CHECK(report->GetSectionIndex(section) == -1);
    // No place is passed: the section itself must still know where it belongs, even if its area
    // has no other section left to go by.
    report->InsertSection(std::move(taken));
    CHECK(report->GetSections() == whole);
    CHECK(report.told() == Codes{ChangeSectionRemoved, ChangeSections});
  }
}

TEST_CASE("A deleted section takes its objects with it, and lets go of those that end in it") {
  BandsReport report;
  RDSection& second = report.addSection(*report.details().GetArea());
  report.addObject(second, {0, 0, 100, 100});
  // The box belongs to the page header and only ends in the second section, so it outlives that
  // section and merely loses its end.
  RDDrawingObject& box = report.addBox(report.section("PH"), {0, 0}, second, {500, 100});
  report.told();
  // With true nothing is handed back, so the result is null.
  CHECK_FALSE(report->RemoveSection(second, true));
  CHECK(report.told() == Codes{ChangeObjectRemoved, ChangeSectionRemoved});
  CHECK_FALSE(box.GetEndSection());
}

TEST_CASE("A section that was taken out may outlive its group") {
  ThreeGroups report;
  auto taken = report->RemoveSection(report.section("GH2"), false);
  report->DeleteGroupAreaPair(report.name, true);
  // The section must not reach the report through the group that is gone, so it answers null.
  CHECK_FALSE(taken->GetReportDefinition());
}

TEST_CASE("Only a group that is deleted for good renumbers those inside it") {
  // Each SUBCASE runs the test again from here, so both start with three groups.
  ThreeGroups report;
  RDReportAlert& alert = addAlert(report, "Refund", "{Orders.Amount} < 0");
  SUBCASE("for good") {
    const FieldReference total(nullptr, &report.summary(report.field("Orders.Amount"), 3));
    CHECK_FALSE(report->DeleteGroupAreaPair(report.country, true));
    // Date moves from group 3 to 2, and the summary's level follows. The group number of its name
    // field counts from 0, which makes it 1.
    CHECK(report.order() == "RH PH GH1 GH2 D GF2 GF1 RF PF");
    CHECK(groupLevelOf(*total) == 2);
    CHECK(report.date.GetGroupOptions().GetGroupNameField()->GetGroupNumber() == 1);
  }
  SUBCASE("for undo") {
    report.told();
    const auto taken = report->DeleteGroupAreaPair(report.country, false);
    CHECK(taken.get() == &report.country);
    // The numbers 2 and 3 stay, with a gap where country was, so that undo can put the group back
    // without renumbering.
    CHECK(report.order() == "RH PH GH2 GH3 D GF3 GF2 RF PF");
    CHECK(report.told() == Codes{ChangeGroupRemoved, ChangeGroups});
  }
  CHECK(alert.IsDetailLevel());
}

TEST_CASE("Reordered groups take their sections along and tell their old numbers") {
  ThreeGroups report;
  // With two sections in its header, country shows that the whole area moves: GH1a and GH1b become
  // GH3a and GH3b.
  report.addSection(report.country.GetHeaderArea());
  Listener moved, stayed;
  report.date.AddDependent(&moved);
  report.name.AddDependent(&stayed);

  report->ReorderGroups(std::array{&report.date, &report.name, &report.country});
  CHECK(report.order() == "RH PH GH1 GH2 GH3a GH3b D GF3 GF2 GF1 RF PF");
  // The value is the old number counted from 0: date was the third group. Name stays in the middle
  // and so hears nothing.
  CHECK(moved.heard == decltype(moved.heard){{HintGroupNumberChanged, 2}});
  CHECK(stayed.heard.empty());

  report.told();
  // Date is first already, so no number changes and no dependent hears anything, but the report
  // still tells that its groups changed.
  report->ReorderGroups(std::array{&report.date});  // the others stay as they are
  CHECK(moved.heard.size() == 1);
  CHECK(report.told() == Codes{ChangeGroups});
  CHECK(report->GetGroupAreaPair(2) == &report.country);
  // The listeners are destroyed before the report, which was declared first, so they must be
  // detached here.
  report.date.RemoveDependent(&moved);
  report.name.RemoveDependent(&stayed);
}

TEST_CASE("Toggling an option keeps the others") {
  BandsReport report;
  RDArea& details = *report.details().GetArea();
  details.GetOptions().edit().areaValue = 7;
  ToggleAreaHideForDrillDown(report.definition(), details);
  CHECK(report.told() == Codes{ChangeAreaOptions, ChangeGroups});
  CHECK((details.GetOptions()->hideForDrillDown && details.GetOptions()->areaValue == 7));

  RDArea& page = *report.section("PH").GetArea();
  ToggleAreaHideForDrillDown(report.definition(), page);
  CHECK(report.told() == Codes{ChangeAreaOptions});
  // An area of the page does not take this option: it tells a change of options, yet the option
  // stays off.
  CHECK_FALSE(page.GetOptions()->hideForDrillDown);

  for (bool visible : {false, true}) {
    ToggleSectionSuppress(report.definition(), report.details());
    CHECK(report.details().IsVisible() == visible);
    CHECK(report.told() == Codes{ChangeSectionVisibility, ChangeSections});
  }
}

TEST_CASE("Page sections become sections of the report's header and footer") {
  BandsReport report;
  RDSection& top = report.section("PH");
  top.SetHeight(900);
  top.GetDesignOptions().edit().backColor = rgb(1, 2, 3);
  RDReportObject& behind = report.addObject(top, {10, 20, 110, 220});
  // This box runs from the page header to the page footer, so both its start and its end must move
  // to new sections.
  RDDrawingObject& frame = report.addBox(top, {0, 0}, report.section("PF"), {5000, 300});

  REQUIRE_FALSE(report->ConvertPageAreasToReportAreas());
  CHECK(report.order() == "RHa RHb D RFa RFb");
  CHECK_FALSE(report->GetPageAreaPair());
  RDSection& header = report.section("RHb");
  CHECK(header.GetHeight() == 900);
  CHECK(header.GetSectionOptions()->backColor == rgb(1, 2, 3));
  CHECK(header.GetSectionOptions().Applies(SectionOption::NewPageAfter));
  // The objects keep their drawing order in the new section.
  CHECK((header.IndexOfObject(&behind) == 0 && header.IndexOfObject(&frame) == 1));
  CHECK(behind.GetContentRect() == Rect{10, 20, 110, 220});
  CHECK(frame.GetEndSection() == &report.section("RFb"));
  CHECK(frame.endPoint == Point{5000, 300});
}

TEST_CASE("Page sections show as before beside those of the report's header and footer") {
  // What hid a whole area must afterwards hide only the sections that came from it. With RH
  // hidden, RHa stays hidden while RHb, once the page header in an area of its own, still shows.
  const struct {
    const char* hidden;  // as a whole
    const char* shown;   // of the sections a of the report's header and footer, and b, which were the page's
  } kCases[] = {{"", "RHa RHb RFa RFb"}, {"PH", "RHa RFa RFb"}, {"RH", "RHb RFa RFb"}, {"PF", "RHa RHb RFa"}};
  for (auto& row : kCases)
    for (bool forDrillDown : {false, true}) {
      CAPTURE(row.hidden);
      // The row without a hidden area is skipped here too, since its first character is the
      // terminating zero. Only RH runs with both options.
      if (forDrillDown && *row.hidden != 'R') continue;  // A page's areas have no such option.
      BandsReport report;
      for (const char* name : {"RH", "PH", "RF", "PF"}) {
        // Clears the sections' own option, so that only the area decides what shows.
        report.section(name).GetDesignOptions().edit().suppress = false;
        RDSectionOptionsInstance& area = report.section(name).GetArea()->GetOptions().edit();
        if (std::string_view(name) == row.hidden)
          (forDrillDown ? area.hideForDrillDown : area.suppress) = true;
      }
      REQUIRE_FALSE(report->ConvertPageAreasToReportAreas());
      std::string shown;
      for (const char* name : {"RHa", "RHb", "RFa", "RFb"}) {
        const RDSection& section = report.section(name);
        if (section.IsVisible() && !section.GetArea()->GetOptions()->hideForDrillDown)
          shown += (shown.empty() ? "" : " ") + std::string(name);
      }
      CHECK(shown == row.shown);
    }
}

TEST_CASE("A box that ended in a deleted section is stored with its end in its own") {
  BandsReport report;
  RDSection& second = report.addSection(*report.details().GetArea());
  report.addBox(report.details(), {0, 20}, second, {500, 5000});
  report->RemoveSection(second, true);
  const std::unique_ptr<TestReport> read = report.reread();
  const auto& box = static_cast<const RDDrawingObject&>(*read->details().GetObjects()[0]);
  // The end has no section any more, so storing puts it at the bottom of the box's own section.
  // The x of 500 is kept, the y of 5000 is not.
  CHECK(box.endPoint == Point{500, report.details().GetHeight()});
}
