#include "report/definition/format_styles.h"

#include "framework/document/summary_info.h"
#include "output/print/pdf_pages.h"
#include "report/commands/objects/commands_report.h"
#include "report/fields/special_fields.h"
#include "support/folder.h"
#include "support/orders_pages.h"

using namespace vr;

namespace {

void apply(RDReportDefinition& report, int32_t style) {
  report.settings.formatStyle = style;
  ApplyReportFormatStyle(report);
}

std::vector<std::string> amountsOf(OpenReport& report, const std::string& pdf) {
  report.printTo(pdf);
  std::vector<std::string> amounts;
  for (const std::vector<std::string>& page : linesOfPdf(pdf))
    for (const std::string& line : page) {
      std::istringstream words(line);
      for (std::string word; words >> word;)
        if (word.starts_with("$")) amounts.push_back(word);
    }
  std::ranges::sort(amounts);
  return amounts;
}

// Kind and place of each object.
using Places = std::vector<std::tuple<const RDSection*, uint16_t, Rect>>;
Places placesOf(const RDReportDefinition& report) {
  Places places;
  for (const RDSection* section : report.GetSections())
    for (auto& object : section->GetObjects())
      places.push_back({section, object->GetKind(), object->GetContentRect()});
  return places;
}

void checkObjectsApart(const RDSection& section) {
  const auto& objects = section.GetObjects();
  for (int32_t i = 0; i < objects.GetSize(); ++i) {
    const Rect rect = objects[i]->GetContentRect();
    CAPTURE(section.GetShortDescription());
    CAPTURE(i);
    CHECK((rect.left >= 0 && rect.right <= section.GetWidth()));
    CHECK(rect.bottom <= section.GetHeight());
    for (int32_t j = 0; j < i && !objects[i]->IsDrawingObject(); ++j) {
      const Rect other = objects[j]->GetContentRect();
      const bool apart = rect.left >= other.right || other.left >= rect.right || rect.top >= other.bottom ||
                         other.top >= rect.bottom;
      CHECK((apart || objects[j]->IsDrawingObject()));
    }
  }
}

// Two groups with a total each, and one of the whole report.
struct StyledTotals : CommandsReport {
  StyledTotals() {
    addField(field("Orders.Amount"));
    addGroup(field("Customers.Country"));
    addGroup(field("Customers.Name"));
    for (uint16_t level : {0, 1, 2}) totals.push_back(&addTotal(level));
  }
  RDFieldObject& addTotal(uint16_t level) {
    RDSection& footer = *definition().GetAreaPairForLevel(level)->GetFooterArea().GetSections()[0];
    auto& object = static_cast<RDFieldObject&>(footer.AddObject(
        std::make_unique<RDFieldObject>(&footer, &summary(field("Orders.Amount"), level), font())));
    object.SetRect({100, 0, 1600, 220});
    return object;
  }
  RDReportObject* labelOfTotal() const { return reportFooter().FindTextObjectByText("Grand Total:"); }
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

TEST_CASE("Each style shows the same amounts, side by side on the page, and is complete at the first time") {
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 60);
  saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
  OpenReport plain(folder / "orders.rpt");
  const std::vector<std::string> amounts = amountsOf(plain, folder / "plain.pdf");
  REQUIRE(amounts.size() > 120);
  for (int32_t style = 0; style < kFormatStyleCount; ++style) {
    CAPTURE(style);
    OpenReport report(folder / "orders.rpt");
    RDReportDefinition& definition = *report.document().GetReportDefinition();
    apply(definition, style);
    for (const RDSection* section : definition.GetSections()) checkObjectsApart(*section);
    const Places places = placesOf(definition);
    apply(definition, style);
    CHECK(placesOf(definition) == places);
    CHECK(amountsOf(report, folder / "styled.pdf") == amounts);
  }
}

TEST_CASE("The borders and the colours of totals") {
  constexpr VRLineStyle kNone = vrLSNoLine, kLine = vrLSSingleLine, kTwice = vrLSDoubleLine;
  constexpr Color kBlack{}, kNavy{0x800000}, kTeal{0x808000}, kMaroon{0x000080};
  struct Look {
    VRLineStyle top, bottom, left;
    Color font, border;
    bool operator==(const Look&) const = default;
  };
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
    apply(report.definition(), row.style);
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

TEST_CASE("Shaded totals, and the label of the report's total") {
  StyledTotals report;
  apply(report.definition(), vrRFShadingStyle);
  const BorderValues& border = **report.totals[2]->GetAdornment();
  CHECK((border.dropShadow && border.backColour == Color{0xC0C0C0}));
  REQUIRE(report.labelOfTotal());
  for (int32_t style :
       {vrRFTrailingBreakStyle, vrRFTableStyle, vrRFDropTableStyle, vrRFExecutiveTrailingBreakStyle}) {
    apply(report.definition(), vrRFStandardStyle);
    CHECK(report.labelOfTotal());
    apply(report.definition(), style);
    CHECK(!report.labelOfTotal());
  }
  must(report.definition().RemoveObject(*report.totals[0]));
  apply(report.definition(), vrRFStandardStyle);
  CHECK(!report.labelOfTotal());
}

TEST_CASE("The page's header shows the report's title while it has one") {
  StyledTotals report;
  report.document().GetSummaryInfo()->SetTitle("Sales");
  apply(report.definition(), vrRFStandardStyle);
  const RDReportObject* title = report.findTitle();
  REQUIRE(title);
  CHECK(title->GetFont()->GetKey().size == 320);
  CHECK(title->GetWidth() == title->GetFont()->GetAdvances().width("Sales "));
  report.document().GetSummaryInfo()->SetTitle("");
  apply(report.definition(), vrRFStandardStyle);
  CHECK(!report.findTitle());
}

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
    apply(report.definition(), vrRFStandardStyle);
    CHECK(footer.GetSectionOptions()->backColor == (stays ? back : kNoColour));
  }
}

TEST_CASE("A report's own labels and page number serve a style as well") {
  StyledTotals report;
  const auto addTo = [&](RDSection& section, RDFieldDefinition& field) -> RDFieldObject& {
    auto& object = static_cast<RDFieldObject&>(
        section.AddObject(std::make_unique<RDFieldObject>(&section, &field, report.font())));
    object.SetRect({2000, 0, 6000, 220});
    return object;
  };
  RDSection &inner = report.section(AreaKind::Group, false, 1), &page = report.section(AreaKind::Page, false);
  addTo(inner, report.addFormula("Label", "\"All of \" + {Customers.Name}"));
  addTo(report.reportFooter(), report.addFormula("Sum", "\"Sum\""));
  RDSpecialVarFieldDefinition* pages = nullptr;
  must(report.fields().GetSpecialVarField(vrSVTPageNofM, pages));
  addTo(page, *pages);
  apply(report.definition(), vrRFStandardStyle);
  for (const RDSection* section : {&inner, &report.reportFooter()})
    CHECK(section->GetObjects().GetSize() == 2);
  CHECK(page.GetObjects().GetSize() == 1);
}

TEST_CASE("A picture below a group's name stays below it, and no rule goes through it") {
  for (int32_t style = 0; style < kFormatStyleCount; ++style) {
    CAPTURE(style);
    StyledTotals report;
    RDSection& header = report.section(AreaKind::Group, true);
    RDFieldDefinition& country =
        *report.definition().GetGroupAreaPair(0)->GetGroupOptions().GetConditionField();
    RDReportObject& name =
        header.AddObject(std::make_unique<RDFieldObject>(&header, &country, report.font()));
    name.SetRect({0, 0, 2000, 220});
    OwnedOleItem item(new RDOleItem(report.document()));
    REQUIRE(item->CreateStaticFromDib(Design::picture()));
    RDReportObject& picture = header.AddObject(std::make_unique<RDOleObject>(&header, std::move(item)));
    picture.SetRect({0, 240, 3000, 1500});
    header.SetHeight(1600);
    apply(report.definition(), style);
    checkObjectsApart(header);
    std::vector<RDDrawingObject*> rules;
    report.definition().CollectLines(rules);
    const Rect rect = picture.GetContentRect();
    for (const RDDrawingObject* rule : rules)
      CHECK((rule->GetSection() != &header || rule->GetPosition().y <= rect.top ||
             rule->GetPosition().y >= rect.bottom));
  }
}

TEST_CASE("The lines of a report go with a new style, those of labels stay") {
  for (const ReportKind kind : {ReportKind::Columnar, ReportKind::Labels}) {
    StyledTotals report;
    report.definition().settings.kind = kind;
    RDSection& details = report.details();
    report.add(
        std::make_unique<RDLineObject>(DrawingSpan{&details, {0, 100}, &details, {900, 100}}, DrawingPen{}));
    report.changes.clear();
    apply(report.definition(), vrRFStandardStyle);
    CHECK(report.sent(ChangeFormatStyle));
    std::vector<RDDrawingObject*> lines;
    report.definition().CollectLines(lines);
    CHECK(lines.size() == (kind == ReportKind::Labels));
  }
}

TEST_CASE("The report's header and footer show while they have objects") {
  StyledTotals report;
  RDReportDefinition& definition = report.definition();
  FitReportAreas(definition);
  CHECK(!definition.GetSection(AreaKind::Report)->IsVisible());
  CHECK(report.reportFooter().IsVisible());
  must(definition.RemoveObject(*report.totals[0]));
  definition.ToggleSectionSuppress(*definition.GetSection(AreaKind::Report));
  FitReportAreas(definition);
  CHECK(!definition.GetSection(AreaKind::Report)->IsVisible());
  CHECK(!report.reportFooter().IsVisible());
}
