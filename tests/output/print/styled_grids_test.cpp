// Each ready-made style on pages, of a cross-tab and of a cube grid with two dimensions on its rows.
#include "designer/grids/grid_styles.h"
#include "olap/commands/grid_commands.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_definition.h"
#include "output/formatting/page_builder.h"
#include "pdf_pages.h"
#include "support/cross_tab.h"
#include "support/dialog_look.h"
#include "support/kept_report.h"
#include "support/memory_rows.h"
#include "support/olap_grid.h"

using namespace vr;

namespace {

constexpr const char* kPlaces[][2] = {{"United Kingdom", "Northampton"},
                                      {"United Kingdom", "London"},
                                      {"Switzerland", "Geneva"},
                                      {"Switzerland", "Chur"}};
constexpr const char* kKinds[][2] = {
    {"Bicycles", "Touring frames"}, {"Bicycles", "Touring forks"}, {"Helmets", "Helmets"}};

// Each of the four places meets each of the three kinds, which makes twelve records. The counter
// rises once per record, so no two amounts are alike: the first is (123456789 + 1111) * 100, the
// last (123456789 + 13332) * 100. The values of a record must stand in the order of the columns
// named below.
MemoryRows sales() {
  std::vector<std::vector<ValueBytes>> rows;
  int n = 0;
  for (const auto& [country, city] : kPlaces)
    for (const auto& [family, product] : kKinds)
      rows.push_back({ValueBytes::OfText(country), ValueBytes::OfText(city), ValueBytes::OfText(family),
                      ValueBytes::OfText(product), ValueBytes::Of((123456789.0 + 1111 * ++n) * 100)});
  return makeRows({{"S", "Country", FieldType::String, 30},
                   {"S", "City", FieldType::String, 30},
                   {"S", "Family", FieldType::String, 30},
                   {"S", "Product", FieldType::String, 30},
                   {"S", "Amount", FieldType::Number, 8}},
                  std::move(rows));
}

}  // namespace

TEST_CASE("All styles of cross-tabs and cube grids on pages, as one picture") {
  constexpr Size kPlace{1150, 1250};
  // Six styles stand side by side, so the picture is 6 * 1150 = 6900 pixels wide. Its height comes
  // out in whole rows of 1250 as long as the number of styles is a multiple of six.
  constexpr int kAcross = 6, kTitle = 24;
  const auto all = std::make_shared<Bitmap>(kPlace.cx * kAcross, kPlace.cy * kGridStyleCount / kAcross);
  CDC dc = CDC::onBitmap(all);
  QMDrawContext context(dc);
  Star star;
  for (int style = 0; style < kGridStyleCount; ++style) {
    CAPTURE(nameOfGridStyle(style));
    // A new report for each style keeps the look of one from reaching the next.
    KeptReport report{KeptReport::Bare{}};
    const MemoryRows rows = sales();
    report.database().setColumns(rows);
    report.database().setRows(rows);
    RDSection& header = *report.definition().GetSection(AreaKind::Report, 0, 0, true);
    FontManager* fonts = report.definition().GetFontManager();

    const RDCrossTabObject& crossTab = addCrossTab(
        header,
        {.rows = {"S.Country", "S.City"}, .columns = {"S.Family", "S.Product"}, .summaries = {"S.Amount"}});
    // The description is filled from the cross-tab first, so that the style is laid over a
    // complete look before the command submits it.
    VCrossTabDescription look;
    crossTab.GetDefinition().Describe(look);
    applyGridStyle(style, fonts, look);
    must(report.document().SubmitCommand(
        std::make_unique<FormatCrossTabCommand>(report.document(), crossTab, look)));

    // The grid shares the header with the cross-tab and starts 4500 units down, which is 300
    // pixels at the 15 units to a pixel used for drawing below.
    const RDOlapGridObject& grid = addOlapGrid(header, star,
                                               {.rows = {{"Product", 1, 2}, {"Region", 1, 2}},
                                                .columns = {{"Date", 1, 2}},
                                                .slices = {{"Measures", "\\\\Orders"}},
                                                .heading = {"Measures"}},
                                               {0, 4500});
    OlapGridChoice choice = ReadOlapGridChoices(grid);
    applyGridStyle(style, fonts, choice.options);
    must(report.document().SubmitCommand(
        std::make_unique<RDOlapGridFormatCommand>(report.document(), grid, choice)));

    // Style 7, for example, goes to column 7 % 6 = 1 and row 7 / 6 = 1, so its name is written at
    // 1158, 1250.
    const Point at{style % kAcross * kPlace.cx + 8, style / kAcross * kPlace.cy};
    dc.SetTextColor({});
    dc.TextOut(at, nameOfGridStyle(style));
    DataSourceUse source;
    report.readRecords(source);
    PFReportFormatter* formatter = nullptr;
    must(PFReportFormatter::FindOrCreate(*source, nullptr, formatter));
    uint32_t number = 1;
    // At 15 units to a pixel, the height of 18000 is 1200 pixels, which fits with the 24 of the
    // title into a place of 1250.
    must(PFPageBuilder(*formatter, PageMargins{}, context).FormatUpToPage(number, {30000, 18000}));
    const Ref<PFFormattedPage> page = formatter->GetCachedPage(1);
    REQUIRE(page);
    // The spaces at both ends let the first and the last word match too. With a space on each side
    // of a label, "Region" is not found inside "RegionUnassigned".
    const std::string words = " " + report.words.of(*page) + " ";
    for (const char* label :
         {"Product", "Tools", "Toys", "RegionUnassigned", "Region", "USA", "Date", "2023", "2024",
          "UnitedKingdom", "Northampton", "Touringframes", "Touringforks", "Helmets"})
      CHECK_MESSAGE(words.find(" " + std::string(label) + " ") != words.npos, std::string(label));
    // The last region of each product and of their total.
    size_t regions = 0;
    // The search goes on one character after a hit, so the space that ends one label can begin the
    // next. Three hits are expected: Tools, Toys and the total.
    for (size_t at = 0; (at = words.find(" RegionUnassigned ", at)) != words.npos; ++at) ++regions;
    CHECK(regions == 3);
    // Sections keep their places on the page and are shifted by the place of the style, turned
    // from pixels into page units. The title's 24 pixels stay free above them.
    for (auto& placed : page->GetSections())
      for (auto& object : placed->GetObjects())
        object->Draw(context, {0, 0, 110000, 110000},
                     placed->position + Point{at.x * 15, (at.y + kTitle) * 15});
  }
  context.DetachDC();
  writeLook(*all, "styled-grids");
}

TEST_CASE("Members leave out what the heading above them says, where their names would be too long") {
  // The numbers after a dimension are its first and last level; for dates, 2 is the year, 3 the
  // quarter and 4 the month. Quarters on top keep their year, and months below them drop both.
  // Months alone have no heading to lean on and keep the whole name. The last case has years above
  // its quarters, yet these stay whole.
  const struct {
    OlapGridShape shape;
    std::string names;
  } cases[] = {
      {{.rows = {{"Product", 2, 2}}, .columns = {{"Date", 3, 4}}}, "2023 Q1 2023 Q2\nJanuary"},
      {{.rows = {{"Product", 2, 2}}, .columns = {{"Date", 3, 4}}}, "January February March Total April"},
      {{.rows = {{"Product", 2, 2}}, .columns = {{"Date", 4, 4}}}, "2023 Q1 January 2023 Q1 February"},
      {{.rows = {{"Product", 2, 2}}, .columns = {{"Date", 2, 3}}}, "2023 Q1 2023 Q2"},  // They fit.
  };
  Star star;
  for (auto& c : cases) {
    CAPTURE(c.names);
    KeptReport report{KeptReport::Bare{}};
    addOlapGrid(*report.definition().GetSection(AreaKind::Report, 0, 0, true), star, c.shape);
    std::string printed;
    // Each line ends in a line break, so an expected text can reach from one line into the next,
    // as "2023 Q2\nJanuary" does.
    for (const auto& page : printedLines(report))
      for (const std::string& line : page) printed += line + '\n';
    CAPTURE(printed);
    CHECK(printed.find(c.names) != printed.npos);
  }
}
