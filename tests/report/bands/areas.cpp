/*
 * Checks the areas and sections of a report's design: heights, visibility, names, widths, page
 * breaks, and where charts may stand. Most tests walk a table of cases and build a new report for
 * each, or change one report step by step. Options are written as short strings of letters that
 * setOptions turns into flags and formulas, and pageFooterOf builds a page footer out of such
 * bands.
 */
#include "bands_report.h"
#include "report/bands/design_limits.h"
#include "report/bands/layout_edits.h"

using namespace vr;

namespace {

// "S": suppressed, "U": an underlay, "H": hidden for drill-down. In lower case: by a formula.
void setOptions(BandsReport& report, RDSectionOptions& options, std::string_view letters) {
  // Flags whose letter is absent are set to false. Formulas are just added, so one set earlier
  // stays.
  options.edit().suppress = letters.find('S') != letters.npos;
  options.edit().underlaySection = letters.find('U') != letters.npos;
  options.edit().hideForDrillDown = letters.find('H') != letters.npos;
  for (auto [letter, option] : {std::pair('s', SectionOption::Suppress),
                                {'u', SectionOption::UnderlaySection},
                                {'h', SectionOption::HideForDrillDown}})
    if (letters.find(letter) != letters.npos)
      options.SetFormula(option, report.conditional(kFlagAttribute, "true"));
}

struct Band {
  int32_t height;
  const char* options = "";
};

RDArea& pageFooterOf(BandsReport& report, const char* options, const std::vector<Band>& bands) {
  RDArea& area = report->GetPageAreaPair()->GetFooterArea();
  // The section that the footer starts with goes first, so the area holds exactly the given bands,
  // or none for an empty list.
  report->RemoveSection(*area.GetSections()[0], true);
  setOptions(report, area.GetOptions(), options);
  for (const Band& band : bands)
    setOptions(report, report.addSection(area, band.height).GetDesignOptions(), band.options);
  return area;
}

}  // namespace

TEST_CASE("The height of an area") {
  const struct {
    const char* area;
    std::vector<Band> sections;
    // The first number is the height without what formulas leave open, the second the height it
    // may reach, and the third that of the tallest section that counts.
    int32_t fixed, full, tallest;
  } cases[] = {
      {"", {{300}, {500}}, 800, 800, 500},
      {"", {{200, "U"}, {300}, {100}}, 400, 400, 300},
      {"", {{200, "U"}, {300}, {100}, {500, "U"}}, 900, 900, 500},
      {"", {{200, "U"}, {600, "U"}, {100}}, 600, 600, 600},
      {"", {{200, "u"}, {300}}, 300, 500, 300},
      {"", {{900, "S"}, {300, "Ss"}, {100}}, 400, 400, 300},
      {"s", {{300}}, 0, 300, 300},
      {"S", {{300}}, 0, 0, 0},
      {"", {{INT32_MAX}, {1}}, kLongestDesignLength + 1, kLongestDesignLength + 1, kLongestDesignLength},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    BandsReport report;
    RDArea& area = pageFooterOf(report, c.area, c.sections);
    CHECK(area.GetFixedHeight() == c.fixed);
    CHECK(area.GetFullHeight() == c.full);
    // This option changes the answer of GetFullHeight from the sum to the tallest section, so it
    // is set after the first two checks.
    area.GetOptions().edit().reserveMinimumPageFooter = true;
    CHECK(area.GetFullHeight() == c.tallest);
  }
}

TEST_CASE("Whether an area shows") {
  const struct {
    const char* area;
    std::vector<Band> sections;
    // An area is hidden by its own flag, or when it has no section that may show. A formula takes
    // over from the flag, so "Ss" isn't hidden. The last column holds for an area hidden by "H"
    // alone: a suppress flag beside it, as in "HS", makes it false.
    bool hidden, drillDownVisible, onlyForDrillDown;
  } cases[] = {
      {"", {{1}}, false, true, false},           {"", {}, true, true, false},
      {"S", {{1}}, true, true, false},           {"Ss", {{1}}, false, true, false},
      {"", {{1, "S"}}, true, true, false},       {"", {{1, "S"}, {1, "Ss"}}, false, true, false},
      {"H", {{1, "S"}, {1}}, true, false, true}, {"H", {{1, "s"}}, true, false, false},
      {"HS", {{1}}, true, false, false},         {"Hh", {{1}}, false, false, false},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    BandsReport report;
    const RDArea& area = pageFooterOf(report, c.area, c.sections);
    CHECK(area.IsHidden() == c.hidden);
    CHECK(area.IsDrillDownVisible() == c.drillDownVisible);
    CHECK(area.IsHiddenForDrillDownOnly() == c.onlyForDrillDown);
  }
}

TEST_CASE("Whether a pair shows") {
  const struct {
    const char *header, *footer;
    // A pair is hidden when both of its areas are. An "H" in either one is enough to make it not
    // visible for drill-down, even while the other area shows.
    bool hidden, drillDownVisible, onlyForDrillDown;
  } cases[] = {
      {"", "", false, true, false},  {"H", "", false, false, false}, {"H", "S", true, false, true},
      {"S", "H", true, false, true}, {"S", "S", true, true, false},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    BandsReport report;
    RDAreaPair& pair = *report->GetReportAreaPair();
    setOptions(report, pair.GetHeaderArea().GetOptions(), c.header);
    setOptions(report, pair.GetFooterArea().GetOptions(), c.footer);
    CHECK(pair.IsHidden() == c.hidden);
    CHECK(pair.IsDrillDownVisible() == c.drillDownVisible);
    CHECK(pair.IsHiddenForDrillDownOnly() == c.onlyForDrillDown);
  }
}

TEST_CASE("The last section of an area hands over its page breaks, and the area keeps its own") {
  BandsReport report;
  RDArea& area = *report.details().GetArea();
  RDSection& last = report.addSection(area);
  area.GetOptions().edit().newPageBefore = true;
  last.GetDesignOptions().edit().newPageAfter = true;
  last.GetDesignOptions().SetFormula(SectionOption::PrintAtBottomOfPage,
                                     report.conditional(kFlagAttribute, "true"));

  // Removing the first section leaves the other alone in its area. Its settings are added to those
  // of the area, so newPageBefore stays although the section didn't have it, and the section ends
  // up without them.
  report->RemoveSection(*area.GetSections()[0], true);
  CHECK(last.GetIdentifier().index == 0);
  CHECK((area.GetOptions()->newPageBefore && area.GetOptions()->newPageAfter));
  CHECK(area.GetOptions().HasFormula(SectionOption::PrintAtBottomOfPage));
  CHECK_FALSE(last.GetSectionOptions()->newPageAfter);
  CHECK_FALSE(last.GetSectionOptions().HasFormulas());
}

TEST_CASE("Names of pairs, areas and sections") {
  BandsReport report;
  RDGroupAreaPair& group = report.addGroup(report.field("Orders.Date"), 4, vrDescendingOrder);
  const struct {
    RDAreaPair* pair;
    int16_t number;
    const char *name, *abbreviation, *header, *footer;
  } cases[] = {
      {report->GetPageAreaPair(), -1, "Page Area", "P", "Page Head", "Page Footer"},
      {report->GetReportAreaPair(), 0, "Report Area", "R", "Report Head", "Report Footer"},
      {&group, 1, "Group #1: Orders.Date () - D", "G 1", "Group Header #1", "Group Footer #1"},
      {report->GetDetailArea(), -1, "Detail", "D", "Details", ""},
  };
  // This is asked before the loop gives the area a second section: the text here ends in a blank,
  // the one in the table doesn't.
  CHECK(report.details().GetArea()->GetDescription() == "Details ");
  for (auto& c : cases) {
    report.addSection(c.pair->GetHeaderArea());
    // An empty footer name marks the pair whose footer has no section to take away.
    if (*c.footer) report->RemoveSection(*c.pair->GetFooterArea().GetSections()[0], true);
    CHECK(c.pair->GetGroupNumber() == c.number);
    CHECK(c.pair->GetLongDescription() == c.name);
    CHECK(c.pair->GetAbbreviation() == c.abbreviation);
    CHECK(c.pair->GetHeaderArea().GetDescription() == c.header);
    CHECK(c.pair->GetFooterArea().GetDescription() == c.footer);
  }
  CHECK(report.section("RHb").GetDescription() == "Report Header b");
  CHECK(report.section("GH1b").GetLongDescription() == "Group Header #1b: Orders.Date () - D");
  CHECK(report.section("GH1b").GetShortDescription() == "Group Header #1b: Orders.Date - D");
  CHECK(report.section("PHa").GetName() == "Section1");
  CHECK(report.section("PHa").GetArea()->GetName() == "Area1");

  // Fresh group options have no field, which the title shows as "?", and sort ascending, shown as
  // "A".
  group.SetGroupCondition(RDGroupOptions());
  CHECK(group.GetGroupTitle() == "Group #1: ? - A");
  // No sort direction has the value 9. The title is then empty, and so is the description of the
  // group's section.
  group.GetGroupOptions().SetSortDirection(VRSortDirection(9));
  CHECK(group.GetGroupTitle() == "");
  CHECK(report.section("GH1b").GetDescription() == "");

  // The letters count like columns of a spreadsheet, with no zero digit: 26 is 26 / 26 - 1 = 0 and
  // remainder 0, so "aa", and 701 is 25 and 25, so "zz". One more needs a third letter.
  for (auto [index, suffix] :
       {std::pair(0, "a"), {25, "z"}, {26, "aa"}, {27, "ab"}, {52, "ba"}, {701, "zz"}, {702, "aaa"}})
    CHECK(RDSection::MakeLetterSuffix(index) == suffix);
  CHECK(RDSection::MakeLetterSuffix(27, true) == "AB");
}

TEST_CASE("What is set during the format event lasts for one printing") {
  BandsReport report;
  RDSection& section = report.details();
  RDDrawingObject& box = report.addBox(section, {0, 0}, section, {100, 100});
  const std::string design = report.save();
  {
    const RDSection::FormatEventScope event(section);
    ToggleSectionSuppress(report.definition(), section);
    section.SetHeight(1000);
    // Reading the notices also empties them, so the check below sees just what the move adds. A
    // move during the event must tell nobody.
    report.told();
    REQUIRE_FALSE(MoveObject(report.definition(), box, {50, 50, 150, 150}));
    CHECK(report.told().empty());
  }
  // The end of the scope ends the event but not the printing: the changed values stay in force
  // until LeaveFormatting, while a saved report already has the design's values.
  CHECK(section.GetState() == SectionState::Formatting);
  CHECK((section.GetHeight() == 1000 && section.GetSectionOptions()->suppress && box.GetPosition().x == 50));
  CHECK(report.save() == design);
  section.LeaveFormatting();
  CHECK((section.GetHeight() == 220 && !section.GetSectionOptions()->suppress && box.GetPosition().x == 0));
}

TEST_CASE("Sections in columns have the width of a column") {
  BandsReport report;
  report.addGroup(report.field("Customers.Country"));
  report->SetPageMargins({1000, 500, 0, 0});
  // The left margin of 1000 and the right one of 500 are taken off the paper's width.
  const int32_t page = report->GetPrinter()->GetPaperSize().cx - 1500;
  const struct {
    ReportKind kind;
    int32_t width;
    bool groupsToo;
    int32_t details, group;
  } cases[] = {
      {ReportKind::Columnar, 2000, true, page, page},
      {ReportKind::Labels, 2000, true, 2000, page},
      {ReportKind::MultipleColumns, 2000, false, 2000, page},
      {ReportKind::MultipleColumns, 2000, true, 2000, 2000},
      {ReportKind::MultipleColumns, 0, true, page, page},
  };
  for (auto& c : cases) {
    report->settings = {.kind = c.kind, .layout = {.width = c.width, .formatGroups = c.groupsToo}};
    CHECK(report.details().GetWidth() == c.details);
    CHECK(report.section("GF1").GetWidth() == c.group);
    CHECK(report.section("RH").GetWidth() == page);
  }
}

TEST_CASE("Where charts may stand") {
  BandsReport report;
  report.addGroup(report.field("Customers.Country"));
  report.addGroup(report.field("Customers.Name"));
  const struct {
    const char* section;
    VRGraphDataType data;
    int16_t group;
    bool allowed;
  } cases[] = {
      {"PH", vrGroupGraph, 0, false},    {"D", vrGroupGraph, 0, false},    {"RF", vrGroupGraph, 2, true},
      {"GH1", vrDetailGraph, 2, true},   {"GH2", vrDetailGraph, 1, false}, {"GH2", vrDetailGraph, 2, true},
      {"GF1", vrCrossTabGraph, 1, true}, {"GF1", vrOlapGraph, 0, false},
  };
  for (auto& c : cases) CHECK(report.section(c.section).CanInsertChart(c.data, c.group) == c.allowed);

  BandsReport withOneGroup;
  withOneGroup.addGroup(withOneGroup.field("Customers.Country"));
  CHECK(withOneGroup.section("RH").CanInsertChart(vrDetailGraph, 1));
}
