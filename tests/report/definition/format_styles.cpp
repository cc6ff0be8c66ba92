/*
 * Applies format styles to reports and checks what becomes of the objects, borders, lines and
 * section visibility. The first test prints a saved report to PDF and compares the amounts on
 * paper; the others build a StyledTotals in memory, put objects where a style may trip over them,
 * call ChangeReportFormatStyle and inspect the same definition afterwards. The last test calls
 * FitReportAreas instead. A style works on whatever the former one left behind, so tests that loop
 * over styles build a new report per round, unless the sequence of styles is itself the subject.
 */
#include "report/definition/format_styles.h"

#include "framework/document/summary_info.h"
#include "output/print/pdf_pages.h"
#include "report/bands/layout_edits.h"
#include "report/bands/placed_objects.h"
#include "report/commands/objects/commands_report.h"
#include "report/definition/free_objects.h"
#include "report/fields/special_fields.h"
#include "support/folder.h"
#include "support/orders_pages.h"

using namespace vr;

namespace {

// Prints the report and returns the words of the PDF that start with a dollar sign. A line such as
// "Miller $12.00" yields "$12.00", while "-$5.00" would be passed over. Duplicates are kept, so an
// amount that is lost or printed twice changes the result.
std::vector<std::string> amountsOf(OpenReport& report, const std::string& pdf) {
  report.printTo(pdf);
  std::vector<std::string> amounts;
  for (const std::vector<std::string>& page : linesOfPdf(pdf))
    for (const std::string& line : page) {
      std::istringstream words(line);
      for (std::string word; words >> word;)
        if (word.starts_with("$")) amounts.push_back(word);
    }
  // Styles may move columns and totals, so the order on the page differs from style to style.
  // Sorting makes two lists equal whenever they hold the same amounts equally often.
  std::ranges::sort(amounts);
  return amounts;
}

// Kind and place of each object.
using Places = std::vector<std::tuple<const RDSection*, uint16_t, Rect>>;
// The section is recorded by its address, so two lists can be compared only when both come from
// the same definition. A replaced section or a changed order of objects counts as a difference,
// not just a moved rectangle.
Places placesOf(const RDReportDefinition& report) {
  Places places;
  for (const RDSection* section : report.GetSections())
    for (auto& object : section->GetObjects())
      places.push_back({section, object->GetKind(), object->GetContentRect()});
  return places;
}

// Checks that the objects lie within their section and that no two of them overlap. Lines and
// other drawing objects must lie inside too, but may touch or cross the rest.
void checkObjectsApart(const RDSection& section) {
  const auto& objects = section.GetObjects();
  for (int32_t i = 0; i < objects.GetSize(); ++i) {
    const Rect rect = objects[i]->GetContentRect();
    CAPTURE(section.GetShortDescription());
    CAPTURE(i);
    CHECK((rect.left >= 0 && rect.right <= section.GetWidth()));
    CHECK(rect.bottom <= section.GetHeight());
    // With j below i each pair is compared once. A drawing object at i skips the inner loop
    // altogether; one at j is let through by the second half of the check.
    for (int32_t j = 0; j < i && !objects[i]->IsDrawingObject(); ++j) {
      const Rect other = objects[j]->GetContentRect();
      // Shared edges count as apart: an object that ends at 1600 and one that starts at 1600 pass,
      // while a start at 1599 fails if their heights overlap too.
      const bool apart = rect.left >= other.right || other.left >= rect.right || rect.top >= other.bottom ||
                         other.top >= rect.bottom;
      CHECK((apart || objects[j]->IsDrawingObject()));
    }
  }
}

// Two groups with a total each, and one of the whole report.
struct StyledTotals : CommandsReport {
  // The groups must exist before the totals, because addTotal looks up the footer by level. The
  // levels are added in the order 0, 1, 2, so an index into totals is also the level of that
  // total.
  StyledTotals() {
    addField(field("Orders.Amount"));
    addGroup(field("Customers.Country"));
    addGroup(field("Customers.Name"));
    for (uint16_t level : {0, 1, 2}) totals.push_back(&addTotal(level));
  }
  // Puts the sum of the amounts at this level into the first section of the level's footer. The
  // section takes over the object; the cast back holds because an RDFieldObject was handed in.
  RDFieldObject& addTotal(uint16_t level) {
    RDSection& footer = *definition().GetAreaPairForLevel(level)->GetFooterArea().GetSections()[0];
    auto& object = static_cast<RDFieldObject&>(footer.AddObject(
        std::make_unique<RDFieldObject>(&footer, &summary(field("Orders.Amount"), level), font())));
    object.SetRect({100, 0, 1600, 220});
    return object;
  }
  // The object starts at 2000, to the right of a total that ends at 1600, so both fit side by side
  // in one footer. Tests that need another place call SetRect on the result.
  RDFieldObject& addTo(RDSection& section, RDFieldDefinition& field) {
    auto& object = static_cast<RDFieldObject&>(
        section.AddObject(std::make_unique<RDFieldObject>(&section, &field, font())));
    object.SetRect({2000, 0, 6000, 220});
    return object;
  }
  void addPicture(RDSection& section, const Rect& rect) {
    OwnedOleItem item(new RDOleItem(document()));
    REQUIRE(item->CreateStaticFromDib(Design::picture()));
    section.AddObject(std::make_unique<RDOleObject>(&section, std::move(item))).SetRect(rect);
    // The section grows to hold the picture and never shrinks: after a picture down to 4000, one
    // down to 3000 leaves the height at 4000.
    section.SetHeight(std::max(section.GetHeight(), rect.bottom));
  }
  // Answers how high they stand.
  std::vector<int32_t> rulesApartFromPictures(const RDSection& section) const {
    // Gathers the lines of the whole definition, keeps those of this section, and checks that none
    // runs through an object that is neither a drawing nor on a row. The heights come back sorted,
    // the topmost first.
    std::vector<RDDrawingObject*> rules;
    CollectLines(definition(), rules);
    std::vector<int32_t> heights;
    for (const RDDrawingObject* rule : rules)
      if (rule->GetSection() == &section) heights.push_back(rule->GetPosition().y);
    for (auto& object : section.GetObjects()) {
      const Rect rect = object->GetContentRect();
      // Only heights are compared, so a rule between the top and bottom of a picture fails even if
      // it ends beside it. A rule exactly on the upper or lower edge passes.
      for (const int32_t y : heights)
        CHECK((object->IsDrawingObject() || isOnRow(*object) || y <= rect.top || y >= rect.bottom));
    }
    std::ranges::sort(heights);
    return heights;
  }
  // Null when the footer has no such text, which the tests use as the sign that the style left the
  // label out.
  RDReportObject* labelOfTotal() const { return reportFooter().FindTextObjectByText("Grand Total:"); }
  // Recognises the title by the kind of its field, not by its text. The cast gives null for
  // objects without a field or with another kind of field, so those are skipped.
  RDReportObject* findTitle() const {
    for (auto& object : definition().GetSection(AreaKind::Page)->GetObjects()) {
      const auto* shown = dynamic_cast<const RDSpecialVarFieldDefinition*>(object->GetFieldDefinition());
      if (shown && shown->GetSpecialType() == vrSVTReportTitle) return object.get();
    }
    return nullptr;
  }

  std::vector<RDFieldObject*> totals;  // the report's, that of the outermost group, that of the inner one
};

}  // namespace

// Moving things about must neither lose nor repeat an amount, and a second application of a style
// must find nothing left to do.
TEST_CASE("Each style shows the same amounts, side by side on the page, and is complete at the first time") {
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 60);
  saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
  OpenReport plain(folder / "orders.rpt");
  const std::vector<std::string> amounts = amountsOf(plain, folder / "plain.pdf");
  // Two empty lists would be equal as well, so the plain report has to show plenty of amounts
  // before the comparison means anything.
  REQUIRE(amounts.size() > 120);
  for (int32_t style = 0; style < kFormatStyleCount; ++style) {
    CAPTURE(style);
    // Opened anew for each style, so that it starts from the saved design and not from the result
    // of the former style.
    OpenReport report(folder / "orders.rpt");
    RDReportDefinition& definition = *report.document().GetReportDefinition();
    ChangeReportFormatStyle(definition, style);
    for (const RDSection* section : definition.GetSections()) checkObjectsApart(*section);
    // Taken after the first application and compared after the second. A style that needed two
    // passes to settle, or that added its objects again, would show here.
    const Places places = placesOf(definition);
    ChangeReportFormatStyle(definition, style);
    CHECK(placesOf(definition) == places);
    CHECK(amountsOf(report, folder / "styled.pdf") == amounts);
  }
}

// Compares the totals of all three levels with a table of expected looks, one row per style.
TEST_CASE("The borders and the colours of totals") {
  constexpr VRLineStyle kNone = vrLSNoLine, kLine = vrLSSingleLine, kTwice = vrLSDoubleLine;
  // Red is in the lowest byte and blue in the highest of the three: 0x000080 is maroon, 0x800000
  // navy.
  constexpr Color kBlack{}, kNavy{0x800000}, kTeal{0x808000}, kMaroon{0x000080};
  // The right side is not part of the comparison. A mismatch in one member fails the whole look.
  struct Look {
    VRLineStyle top, bottom, left;
    Color font, border;
    bool operator==(const Look&) const = default;
  };
  // The looks stand in the order of StyledTotals::totals. In the first row the report's total has
  // a double line below it, the outer group's a single line above and below, and the inner group's
  // a single line above.
  const struct {
    VRReportFormatStyle style;
    Look report, outer, inner;
  } kLooks[] = {
      {vrRFStandardStyle,
       {kNone, kTwice, kNone, kBlack, kBlack},
       {kLine, kLine, kNone, kBlack, kBlack},
       {kLine, kNone, kNone, kBlack, kBlack}},
      {vrRFLeadingBreakStyle,
       {kLine, kTwice, kNone, kBlack, kBlack},
       {kNone, kLine, kNone, kBlack, kBlack},
       {kLine, kNone, kNone, kBlack, kBlack}},
      {vrRFTrailingBreakStyle,
       {kNone, kTwice, kNone, kBlack, kBlack},
       {kNone, kLine, kNone, kBlack, kBlack},
       {kLine, kNone, kNone, kBlack, kBlack}},
      {vrRFTableStyle,
       {kNone, kNone, kNone, kBlack, kBlack},
       {kNone, kNone, kNone, kBlack, kBlack},
       {kNone, kNone, kNone, kBlack, kBlack}},
      {vrRFExecutiveTrailingBreakStyle,
       {kTwice, kTwice, kTwice, kBlack, kBlack},
       {kLine, kLine, kLine, kBlack, kBlack},
       {kLine, kLine, kLine, kBlack, kBlack}},
      {vrRFRedBlueBorderStyle,
       {kLine, kTwice, kNone, kBlack, kBlack},
       {kNone, kLine, kNone, kNavy, kNavy},
       {kLine, kNone, kNone, kBlack, kBlack}},
      {vrRFMartoonTealBoxStyle,
       {kTwice, kTwice, kTwice, kNavy, kMaroon},
       {kLine, kLine, kLine, kNavy, kTeal},
       {kLine, kLine, kLine, kTeal, kNavy}},
  };
  for (auto& row : kLooks) {
    CAPTURE(row.style);
    StyledTotals report;
    ChangeReportFormatStyle(report.definition(), row.style);
    // Reads the object anew after the style was applied and returns plain values, so the result
    // does not depend on the adornment staying in place.
    const auto lookOf = [&](size_t total) -> Look {
      const RDFieldObject& object = *report.totals[total];
      const BorderValues& border = **object.GetAdornment();
      return {border.topLineStyle, border.bottomLineStyle, border.leftLineStyle,
              object.GetFontColour()->GetColour(), border.borderColour};
    };
    CHECK(lookOf(0) == row.report);
    CHECK(lookOf(1) == row.outer);
    CHECK(lookOf(2) == row.inner);
    CHECK(report.totals[1]->GetFont()->GetWeight() == kBoldFontWeight);
  }
}

// The label "Grand Total:" comes and goes with the style, and needs a total to stand beside.
TEST_CASE("Shaded totals, and the label of the report's total") {
  StyledTotals report;
  ChangeReportFormatStyle(report.definition(), vrRFShadingStyle);
  // Read before any further style is applied, as a later one may replace the adornment that this
  // refers to.
  const BorderValues& border = **report.totals[2]->GetAdornment();
  CHECK((border.dropShadow && border.backColour == Color{0xC0C0C0}));
  REQUIRE(report.labelOfTotal());
  for (int32_t style :
       {vrRFTrailingBreakStyle, vrRFTableStyle, vrRFDropTableStyle, vrRFExecutiveTrailingBreakStyle}) {
    // The standard style brings the label back before each round. Without this step its absence
    // could be left over from the round before.
    ChangeReportFormatStyle(report.definition(), vrRFStandardStyle);
    CHECK(report.labelOfTotal());
    ChangeReportFormatStyle(report.definition(), style);
    CHECK(!report.labelOfTotal());
  }
  // The last style of the loop has taken the label away, so the standard style would have to add a
  // new one. With no total in the report's footer it adds none.
  must(RemoveObject(report.definition(), *report.totals[0]));
  ChangeReportFormatStyle(report.definition(), vrRFStandardStyle);
  CHECK(!report.labelOfTotal());
}

// The same report is styled twice, so the second pass has to take away the title that the first
// one placed.
TEST_CASE("The page's header shows the report's title while it has one") {
  StyledTotals report;
  report.document().GetSummaryInfo()->SetTitle("Sales");
  ChangeReportFormatStyle(report.definition(), vrRFStandardStyle);
  const RDReportObject* title = report.findTitle();
  REQUIRE(title);
  CHECK(title->GetFont()->GetKey().size == 320);
  // One space wider than the text itself, measured in the font that the title has after the style
  // was applied.
  CHECK(title->GetWidth() == title->GetFont()->GetAdvances().width("Sales "));
  // An empty title counts as none: the object goes, rather than staying as a blank one.
  report.document().GetSummaryInfo()->SetTitle("");
  ChangeReportFormatStyle(report.definition(), vrRFStandardStyle);
  CHECK(!report.findTitle());
}

// A dark background is taken away, a light one is the user's to keep: (0, 70, 140) ends as
// kNoColour, (225, 235, 245) is still there after the style.
TEST_CASE("A style's texts can be read on the backgrounds that the report keeps") {
  const struct {
    Color back;
    bool stays;
  } kBacks[] = {{rgb(0, 70, 140), false}, {rgb(225, 235, 245), true}};
  for (auto& [back, stays] : kBacks) {
    StyledTotals report;
    RDSection& footer = report.section(AreaKind::Group, false);
    RDSectionOptions options;
    options.edit().backColor = back;
    footer.SetSectionOptions(options);
    ChangeReportFormatStyle(report.definition(), vrRFStandardStyle);
    CHECK(footer.GetSectionOptions()->backColor == (stays ? back : kNoColour));
  }
}

// Here isLabelled tells whether the style adds its own label. The fixed text "All orders" already
// serves as one, so nothing is added; the second formula prints a count, which is a figure of its
// own, and the total still gets its label.
TEST_CASE("The report's total gets a label unless it has one") {
  const struct {
    std::string text;  // beside the total
    bool isLabelled;
  } kCases[] = {{"\"All orders\"", false}, {"\"Orders: \" + ToText (Count ({Orders.Amount}), 0)", true}};
  for (auto& [text, isLabelled] : kCases) {
    CAPTURE(text);
    StyledTotals report;
    report.addTo(report.reportFooter(), report.addFormula("Beside", text));
    ChangeReportFormatStyle(report.definition(), vrRFStandardStyle);
    CHECK(bool(report.labelOfTotal()) == isLabelled);
  }
  // The sum is gone, but the footer holds another summary of the whole report, the greatest
  // customer name. That is enough for a label, unlike the footer without any summary in the test
  // of shaded totals.
  StyledTotals report;
  must(RemoveObject(report.definition(), *report.totals[0]));
  report.addTo(report.reportFooter(), report.summary(report.field("Customers.Name"), 0, vrSTMaximum));
  ChangeReportFormatStyle(report.definition(), vrRFStandardStyle);
  CHECK(report.labelOfTotal());
}

// The formula mentions {Customers.Name}, the field of the inner group, and so stands for the
// group's name.
TEST_CASE("A formula that names the group serves a style as its name") {
  StyledTotals report;
  RDSection& footer = report.section(AreaKind::Group, false, 1);
  report.addTo(footer, report.addFormula("Label", "\"All of \" + {Customers.Name}"));
  ChangeReportFormatStyle(report.definition(), vrRFStandardStyle);
  // The total and the formula. A third object would be a name that the style added although the
  // formula already shows it.
  CHECK(footer.GetObjects().GetSize() == 2);
}

// The first column is just 500 wide, too narrow for the label, and the total starts at 1800. The
// label has to use the free space between them instead of wrapping within the column.
TEST_CASE("The label of the report's total stands on one line, though its column is narrow") {
  StyledTotals report;
  report.addField(report.field("Orders.Date")).SetWidth(500);
  for (RDReportObject* object : {&report.first<RDFieldObject>(), report.totals[0]}) object->SetLeft(1800);
  ChangeReportFormatStyle(report.definition(), vrRFStandardStyle);
  REQUIRE(report.labelOfTotal());
  // Less than two lines of the report's font means that the text did not wrap.
  CHECK(report.labelOfTotal()->GetHeight() < 2 * report.font()->GetMetrics().height);
}

// The totals start at 1800, close to the date's column at the left. The name that the style adds
// must find its place before them.
TEST_CASE("A group's total does not stand before its name") {
  StyledTotals report;
  report.addField(report.field("Orders.Date"));
  for (RDReportObject* object : {&report.first<RDFieldObject>(), report.totals[1], report.totals[2]})
    object->SetLeft(1800);
  ChangeReportFormatStyle(report.definition(), vrRFStandardStyle);
  const RDSection& footer = report.section(AreaKind::Group, false, 1);
  // The total from StyledTotals and the name added by the style. The loop below skips the total
  // and compares the other one with it.
  REQUIRE(footer.GetObjects().GetSize() == 2);
  for (auto& object : footer.GetObjects())
    if (object.get() != report.totals[2]) CHECK(object->GetPosition().x < report.totals[2]->GetPosition().x);
}

// The inner group's field has a column at 4000, so its name belongs there. The outer group's field
// has no column, so its name goes to the leftmost one, that of the date.
TEST_CASE("Each style names every group: in the column of its field, or else at the left") {
  for (int32_t style = 0; style < kFormatStyleCount; ++style) {
    CAPTURE(style);
    StyledTotals report;
    const RDReportObject& date = report.addField(report.field("Orders.Date"));
    RDReportObject& name = report.addField(report.field("Customers.Name"));
    name.SetLeft(4000);
    // Moves the amounts out of the way to 8000, so that a name at 4000 has room before the total
    // in its footer.
    for (RDReportObject* object : std::initializer_list<RDReportObject*>{&report.first<RDFieldObject>(),
                                                                         report.totals[1], report.totals[2]})
      object->SetLeft(8000);
    ChangeReportFormatStyle(report.definition(), style);
    // Indexed by group. The positions are read after the style was applied, so the columns
    // themselves may have moved.
    const RDReportObject* const columns[] = {&date, &name};
    for (uint16_t group = 0; group < 2; ++group) {
      const RDGroupOptions& options = report.definition().GetGroupAreaPair(group)->GetGroupOptions();
      const RDReportObject* shown =
          report.section(AreaKind::Group, false, group).FindFieldObject(*options.GetGroupNameField());
      REQUIRE(shown);
      CHECK(shown->GetPosition().x == columns[group]->GetPosition().x);
    }
  }
}

// A narrow and a wide first column, showing the group's own field or another one, are combined
// with every style and the one after it. The label and the name are the same two objects
// throughout; a style may move them but not swap them.
TEST_CASE("Whichever styles follow each other, a group's label stands before its name") {
  for (const int32_t width : {900, 2500})
    for (const char* first : {"Orders.Date", "Customers.Name"})
      for (int32_t style = 0; style < kFormatStyleCount; ++style) {
        CAPTURE(width);
        CAPTURE(first);
        CAPTURE(style);
        StyledTotals report;
        report.addField(report.field(first)).SetRect({0, 0, width, 220});
        // Keeps a gap of 100 after the first column: the next one starts at 1000 or at 2600.
        report.first<RDFieldObject>().SetLeft(width + 100);
        RDSection& header = report.section(AreaKind::Group, true, 1);
        RDReportObject& label =
            header.AddObject(RDTextObject::CreateWithText(&header, "Customer:", report.font()));
        label.SetRect({0, 0, 900, 220});
        const RDGroupOptions& group = report.definition().GetGroupAreaPair(1)->GetGroupOptions();
        RDReportObject& name = report.addTo(header, *group.GetGroupNameField());
        name.SetRect({1000, 0, 3000, 220});
        // Goes to the next style and back again, since an error may show only when a style meets
        // what another one left. The remainder makes the last style continue with style 0.
        for (const int32_t next : {style, (style + 1) % kFormatStyleCount, style}) {
          ChangeReportFormatStyle(report.definition(), next);
          CHECK(label.GetPosition().x < name.GetPosition().x);
        }
      }
}

// A table hides the header of the outer group itself, whereas both areas of the inner group were
// hidden by the user beforehand. The next style may bring back the first kind only.
TEST_CASE("The headers that a table hides come back with the next style, but not those of a drill-down") {
  StyledTotals report;
  const auto group = [&](uint16_t number, bool header) -> RDArea& {
    return report.definition().GetGroupAreaPair(number)->GetArea(header);
  };
  for (const bool header : {true, false}) ToggleAreaHideForDrillDown(report.definition(), group(1, header));
  // The table style comes twice on purpose: the second pass finds the header already hidden and
  // must still know that a style did it, or the standard style would leave it hidden.
  for (const int32_t style : {vrRFTableStyle, vrRFTableStyle, vrRFStandardStyle}) {
    ChangeReportFormatStyle(report.definition(), style);
    CHECK(group(0, true).IsDrillDownVisible() == (style != vrRFTableStyle));
    CHECK(group(0, false).IsDrillDownVisible());
    for (const bool header : {true, false}) CHECK_FALSE(group(1, header).IsDrillDownVisible());
  }
}

// The field with the page and the number of pages is there before the style. Two objects after the
// first pass mean that one was added beside it, and two after the second that it was not added
// again.
TEST_CASE("A style numbers the pages, also of a report that counts them") {
  StyledTotals report;
  RDSection& footer = report.section(AreaKind::Page, false);
  RDSpecialVarFieldDefinition* pages = nullptr;
  must(report.fields().GetSpecialVarField(vrSVTPageNofM, pages));
  report.addTo(footer, *pages);
  for (int times = 0; times < 2; ++times) {
    ChangeReportFormatStyle(report.definition(), vrRFStandardStyle);
    CHECK(footer.GetObjects().GetSize() == 2);
  }
}

// The picture starts at 240, just below the name that ends at 220, which leaves hardly any room
// for a rule or a taller name.
TEST_CASE("A picture below a group's name stays below it, and no rule goes through it") {
  for (int32_t style = 0; style < kFormatStyleCount; ++style) {
    CAPTURE(style);
    StyledTotals report;
    RDSection& header = report.section(AreaKind::Group, true);
    report.addTo(header, report.field("Customers.Country")).SetRect({0, 0, 2000, 220});
    report.addPicture(header, {0, 240, 3000, 1500});
    ChangeReportFormatStyle(report.definition(), style);
    checkObjectsApart(header);
    // The heights are not needed here; what counts are the checks made on the way.
    report.rulesApartFromPictures(header);
  }
}

// The name already stands in the first section of the header, so the one below must not be taken
// for a header that lacks it.
TEST_CASE("A section of a group's header that only holds a picture gets no second name") {
  for (int32_t style = 0; style < kFormatStyleCount; ++style) {
    CAPTURE(style);
    StyledTotals report;
    RDSection& header = report.section(AreaKind::Group, true);
    const RDGroupOptions& group = report.definition().GetGroupAreaPair(0)->GetGroupOptions();
    report.addTo(header, *group.GetGroupNameField());
    // Inserted as the second section of the same header area, behind the one with the name.
    RDSection& below = report.definition().InsertSection(header.CreateSection(1));
    report.addPicture(below, {0, 0, 3000, 1500});
    ChangeReportFormatStyle(report.definition(), style);
    CHECK(!below.FindFieldObject(*group.GetGroupNameField()));
    checkObjectsApart(below);
  }
}

// If nothing moved, the upper rule could stand only at 0, since the second picture reaches from 0
// to 3000 and the heading starts at 900. The lower one could not stand at 3000 either, because the
// first picture reaches from 2500 to 4000; it would have to be at 4000 or further down.
TEST_CASE("Beside tall pictures, one rule stands above the headings and one below them") {
  for (const int32_t style : {vrRFLeadingBreakStyle, vrRFShadingStyle, vrRFRedBlueBorderStyle}) {
    CAPTURE(style);
    StyledTotals report;
    RDSection& header = report.section(AreaKind::Page, true);
    RDReportObject& heading =
        header.AddObject(RDTextObject::CreateWithText(&header, "Amount", report.font()));
    heading.SetRect({0, 900, 2000, 1120});
    report.addPicture(header, {5000, 2500, 6500, 4000});  // only in the way of a rule below the other one
    report.addPicture(header, {7000, 0, 9000, 3000});
    ChangeReportFormatStyle(report.definition(), style);
    const std::vector<int32_t> heights = report.rulesApartFromPictures(header);
    // Exactly two, so a style may not split a rule into pieces or give it up when pictures are in
    // its way. Being sorted, the first is the upper one.
    REQUIRE(heights.size() == 2);
    CHECK(heights[0] <= heading.GetContentRect().top);
    CHECK(heights[1] >= heading.GetContentRect().bottom);
  }
}

// A section grows when a text in it wraps. A rule at the very top has to stay there, while one
// further down must follow the section's lower edge or it would cut through the text.
TEST_CASE("The rule below a record of a table moves down when a text takes more lines") {
  for (const int32_t style : {vrRFTableStyle, vrRFDropTableStyle}) {
    CAPTURE(style);
    StyledTotals report;
    ChangeReportFormatStyle(report.definition(), style);
    std::vector<RDDrawingObject*> rules;
    CollectLines(report.definition(), rules);
    std::erase_if(rules, [&](auto* rule) { return rule->GetSection() != &report.details(); });
    // Without any rule in the details the loop below would pass without checking anything.
    REQUIRE(!rules.empty());
    for (const RDDrawingObject* rule : rules)
      CHECK(rule->extendToBottomOfSection == (rule->GetPosition().y > 0));
  }
}

// The line is drawn by hand in the details. In a columnar report a style clears it away; on labels
// it is taken as part of the design.
TEST_CASE("The lines of a report go with a new style, those of labels stay") {
  for (const ReportKind kind : {ReportKind::Columnar, ReportKind::Labels}) {
    StyledTotals report;
    report.definition().settings.kind = kind;
    RDSection& details = report.details();
    report.add(
        std::make_unique<RDLineObject>(DrawingSpan{&details, {0, 100}, &details, {900, 100}}, DrawingPen{}));
    // Forgets what building the report has sent, so that the check below sees messages of the
    // style alone.
    report.changes.clear();
    ChangeReportFormatStyle(report.definition(), vrRFStandardStyle);
    CHECK(report.sent(ChangeFormatStyle));
    std::vector<RDDrawingObject*> lines;
    CollectLines(report.definition(), lines);
    // The comparison turns the kind into a number: one line for labels, none for the columnar
    // report.
    CHECK(lines.size() == (kind == ReportKind::Labels));
  }
}

// The header starts without objects and is hidden, the footer shows because of the report's total.
TEST_CASE("The report's header and footer show while they have objects") {
  StyledTotals report;
  RDReportDefinition& definition = report.definition();
  FitReportAreas(definition);
  CHECK(!definition.GetSection(AreaKind::Report)->IsVisible());
  CHECK(report.reportFooter().IsVisible());
  must(RemoveObject(definition, *report.totals[0]));
  // The first call has hidden the header, so toggling shows it again. The second call must hide it
  // once more, along with the footer that has just lost its total.
  ToggleSectionSuppress(definition, *definition.GetSection(AreaKind::Report));
  FitReportAreas(definition);
  CHECK(!definition.GetSection(AreaKind::Report)->IsVisible());
  CHECK(!report.reportFooter().IsVisible());
}
