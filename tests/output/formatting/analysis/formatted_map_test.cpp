/*
 * Formats maps and checks their tips, their way into groups, their printed texts and what is saved
 * for viewers. The fixture builds its map either over a report's groups or over a cube, and both
 * ways end in the same step, which puts the map into the report's header. Formatting happens only
 * when a test asks for the map or the pages, so settings changed before that still count. As with
 * the charts, answers are collected at a grid of points over the map.
 */
#include "output/formatting/analysis/formatted_map.h"

#include "charts/data/group_value_grid.h"
#include "charts/data/olap_value_grid.h"
#include "charts/maps/map_renderer.h"
#include "framework/files/memory_file.h"
#include "output/content/page_content_stream.h"
#include "output/content/page_reader_api.h"
#include "output/formatting/formatter.h"
#include "support/kept_report.h"
#include "support/olap_grid.h"
#include "support/read_report.h"

using namespace vr;

namespace {

struct MapPages : KeptReport {
  // Orders of three countries and a place that no map has, shown in the report's header.
  MapPages() : KeptReport(6) {
    // The formula gives the test's countries names that a map knows. Whatever is not A, B or C
    // becomes "Atlantis", which is how the tests get a value without a place.
    addGroup(addFormula("Region",
                        "Select {O.Country} Case \"A\": \"France\" Case \"B\": \"Chile\" "
                        "Case \"C\": \"Brazil\" Default: \"Atlantis\""));
    auto grid = std::make_unique<RDGroupValueGridDefinition>(definition());
    // The grid takes the options of the report's own group, so that a country on the map has a
    // group to lead into.
    grid->AddConditionOptions(definition().GetGroupAreaPair(0)->GetGroupOptions());
    grid->AddSummaryField(summary(field("O.Amount"), 1));
    addMap(std::move(grid));
  }
  // The total of a cube, without any records.
  explicit MapPages(const Star& star) : KeptReport(Bare()) {
    RDOlapGridObject& sales =
        addOlapGrid(details(), star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 1}}});
    sales.GetDefinition().SetUseAliases(false);
    auto grid = std::make_unique<RDOlapValueGridDefinition>(definition(), sales, GridLayout::Rows, false);
    must(grid->BuildDimensionConditions());
    addMap(std::move(grid));
  }
  void addMap(std::unique_ptr<RDValueGridDefinitionBase> grid) {
    RDSection& header = *definition().GetSection(AreaKind::Report, 0);
    // The header must be higher than the map, which is 4500.
    header.SetHeight(4600);
    auto made = std::make_unique<RDMapObject>(
        header, makeRef<RDMapDefinition>(definition(), std::move(grid), nullptr, makeRef<RDMapStyle>()));
    made->SetRect({0, 0, 9000, 4500});
    // The section owns the map from here on. The member only points to it, for tests that change
    // its style.
    map = &static_cast<RDMapObject&>(header.AddObject(std::move(made)));
  }
  // The result is a reference into the page held by page_. A further call replaces that page, so
  // do not keep an earlier result beyond it.
  PFFormattedMapObject& shown() {
    must(readReport(document(), source_));
    PFReportFormatter* formatter = nullptr;
    must(PFReportFormatter::FindOrCreate(*source_, nullptr, formatter));
    uint32_t first = 1;
    must(PFPageBuilder(*formatter, PageMargins{}, words.context()).FormatUpToPage(first, PageWords::kPaper));
    page_ = formatter->GetCachedPage(1);
    for (auto& section : page_->GetSections())
      for (auto& object : section->GetObjects())
        if (auto* found = dynamic_cast<PFFormattedMapObject*>(object.get())) return *found;
    throw std::out_of_range("no map");
  }
  // Saves the page and reads it back, so a test sees what is stored, not the object in memory. The
  // stream must be flushed before the file's bytes are taken, or the end could be missing.
  PageObject shownToViewers() {
    shown();
    QMMemFile file;
    PFPageContentStream stream(&file);
    must(page_->Save(stream));
    must(stream.Flush());
    PageContent content;
    must(readPage(file.GetBytes(), content));
    for (const PageSection& section : content.sections)
      for (const PageObject& object : section.objects)
        if (object.kind == PageObject::Kind::Map) return object;
    throw std::out_of_range("no map");
  }
  RDMapObject* map;

 private:
  DataSourceUse source_;
  Ref<PFFormattedPage> page_;
};

// Each text that `ask` answers for a point of the map, with one of its points.
template <class F>
std::map<std::string, Point> pointsOfAnswers(const PFFormattedMapObject& map, F&& ask) {
  // emplace keeps the first point found for a text and ignores later ones. The map's order makes
  // the texts alphabetical.
  std::map<std::string, Point> all;
  const Rect box = map.GetRect().moved(map.GetSectionOrigin());
  for (int32_t y = box.top; y < box.bottom; y += 60)
    for (int32_t x = box.left; x < box.right; x += 60)
      if (const std::string answer = ask(Point{x, y}); !answer.empty()) all.emplace(answer, Point{x, y});
  return all;
}

std::map<std::string, Point> tipsOf(PFFormattedMapObject& map) {
  return pointsOfAnswers(map, [&](Point point) {
    std::string text;
    bool changed;
    must(map.GetTipTextAt(point, text, changed));
    return text;
  });
}

}  // namespace

TEST_CASE("A map tells the values of countries, and leads into their groups") {
  MapPages report;
  PFFormattedMapObject& shown = report.shown();
  const auto tips = tipsOf(shown);
  // Peru is on the map but has no group, so its tip is the bare name without a value.
  for (const char* tip : {"France : 6", "Chile : 4", "Brazil : 9", "Peru"}) {
    CAPTURE(std::string(tip));
    CHECK(tips.contains(tip));
  }
  const auto parameters = makeRef<DSReportParameters>(&report.document());
  const auto groups = pointsOfAnswers(shown, [&](Point point) {
    GroupPath path;
    std::string name;
    must(shown.GetDrillDownPath(*parameters, point, path, name));
    return name.empty() ? name : name + " " + std::to_string(path.entry[0]);
  });
  std::string names;
  for (const auto& [name, point] : groups) names += name + ", ";
  // The numbers follow the sorted groups: Atlantis is 0, Brazil 1, Chile 2 and France 3. Atlantis
  // is missing here because no point of the map belongs to it.
  CHECK(names == "Brazil 1, Chile 2, France 3, ");
}

TEST_CASE("A map shows the total of a cube as all its countries together") {
  const Star star;
  MapPages report(star);
  const auto tips = tipsOf(report.shown());
  const auto total = std::ranges::find_if(tips, [](auto& tip) { return tip.first.starts_with("Region : "); });
  REQUIRE(total != tips.end());
  // The expected total comes straight from the cube's database. The cast is needed because the
  // star is const and query is not.
  const std::string amount =
      const_cast<SqliteDatabase&>(star.database).query("SELECT round(sum(amount), 2) FROM sales")[0][0];
  // "Region : " has nine characters, so the number starts at position 9. Approx allows for small
  // differences between the two sums.
  CHECK(std::stod(total->first.substr(9)) == doctest::Approx(std::stod(amount)));
}

TEST_CASE("A map prints its title, its legend and the names that it has not found as texts") {
  MapPages report;
  // The title is set after the map was added, but before pages() formats it. The words come back
  // without spaces.
  report.map->GetMapStyle()->settings.title = "Sales by country";
  const std::string pages = report.pages();
  for (const char* text : {"Salesbycountry", "SumofAmount", "Notonthemap:Atlantis"}) {
    CAPTURE(pages);
    CHECK(pages.find(text) != std::string::npos);
  }
}

TEST_CASE("Viewers get a map's name and its picture") {
  MapPages report;
  const PageObject map = report.shownToViewers();
  CHECK(map.name == report.map->GetName());
  CHECK(map.picture == 0);
}

TEST_CASE(
    "Over groups of one kind, with a single value each, a map of pies shows ranges and keeps its type") {
  // Two equal reports differ only in the map's type. With a single value for each country the pies
  // give way to ranges, so both must read the same.
  MapPages pies, ranges;
  MapStyleSettings& style = pies.map->GetMapStyle()->settings;
  style.type = MapType::Pies;
  ranges.map->GetMapStyle()->settings.type = MapType::Ranges;
  CHECK(pies.pages() == ranges.pages());
  // The change of type is for the output only; formatting must not write it back into the design.
  CHECK(style.type == MapType::Pies);
}

TEST_CASE("Without data a map is not there") {
  MapPages report;
  // No record passes this selection. "SumofAmount" is a text that the map prints when it has data,
  // so its absence shows that the map is gone.
  report.select("{O.Id} > 100");
  CHECK(report.pages().find("SumofAmount") == std::string::npos);
}
