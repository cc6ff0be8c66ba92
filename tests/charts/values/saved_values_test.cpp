/*
 * Builds reports with several kinds of charts, turns the charts' values into one text and compares
 * such texts. The first three tests take the same path: a report is designed, its records are read
 * into a data source, it is saved and opened anew, and the text of the opened one must equal that
 * of a report that was read directly. What changes in between is the database, the selection or
 * the region. The last test opens reports whose saved drawings have been altered.
 */
#include "charts/values/charted.h"
#include "report/formats/default_formats.h"
#include "support/cross_tab.h"
#include "support/damaged_drawings.h"
#include "support/kept_report.h"
#include "support/region.h"

using namespace vr;

namespace {

// The records go into the caller's source first and the reader is made over that same source, so
// the two steps cannot change places.
std::string readValues(KeptReport& report, DataSourceUse& source) {
  report.readRecords(source);
  auto reader = makeRef<DSRecordReader>(*source);
  must(reader->Open({}));
  return valuesOf(*reader);
}

// The groups are added before the charts, since the first chart refers to them by number.
void insertCharts(KeptReport& report) {
  report.addGroup(report.field("O.Country"));
  report.addGroup(report.field("O.City"));
  insertChart(report.definition(), 0, ofGroups(report.definition(), 0, 2));
  auto records = ofDetails(report.definition(), report.field("O.Amount"));
  records->SetForEachRecord(true);
  insertChart(report.definition(), 1, std::move(records));
  auto cities = ofDetails(report.definition(), report.field("O.Amount"), vrSTMaximum);
  addCondition(report.definition(), *cities, "O.City", vrDescendingOrder);
  insertChart(report.definition(), 1, std::move(cities), false);
  insertChart(report.definition(), 0, ofCrossTab(report.definition(), GridLayout::Rows, true), false);
}

// A program that was started in another region.
class ProgramIn {
 public:
  // region_ is set before this body runs, so the default formats are dropped when the region has
  // already changed, and formats made later follow it.
  explicit ProgramIn(const char* region) : region_(region) { RDDefaultFieldFormats::ReleaseInstance(); }
  // The body runs before region_ is destroyed; formats made for this region do not outlive it.
  ~ProgramIn() { RDDefaultFieldFormats::ReleaseInstance(); }

 private:
  const UserRegion region_;
};

}  // namespace

TEST_CASE("Charts of a report that is saved with its data need no database") {
  KeptReport report;
  insertCharts(report);
  DataSourceUse source;
  report.readRecords(source);
  auto savedBefore = std::make_unique<KeptReport>(report.save());  // before anybody has asked for a chart
  const std::string values = readValues(report, source);
  // Two empty texts would be equal as well, so the comparisons below need a text that is known to
  // be long.
  CHECK(std::ranges::count(values, '\n') > 40);
  // From here on, equal values must come from what was saved.
  report.emptyDatabase();
  CHECK(readValues(*savedBefore, *std::make_unique<DataSourceUse>()) == values);
  savedBefore = nullptr;
  report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
    CAPTURE(form);
    DataSourceUse saved;
    CHECK(readValues(opened, saved) == values);
  });
}

TEST_CASE("Saved charts follow another selection, also where the file has no totals") {
  constexpr const char* kFewer = "{O.Amount} < 10";
  KeptReport fresh;
  insertCharts(fresh);
  fresh.select(kFewer);
  DataSourceUse ofFresh;
  const std::string expected = readValues(fresh, ofFresh);
  // The report is saved without a selection, so totals in its file cover all the amounts and must
  // not show through once only those below 10 count.
  for (const bool withTotals : {true, false}) {
    CAPTURE(withTotals);
    KeptReport report;
    insertCharts(report);
    DataSourceUse source, saved;
    readValues(report, source);
    KeptReport opened(report.save(FileFormat::Current, withTotals));
    opened.select(kFewer);
    CHECK(readValues(opened, saved) == expected);
  }
}

TEST_CASE("Saved charts of groups name them as the reader's region writes dates and numbers") {
  const auto design = [](KeptReport& report) {
    report.addGroup(report.field("O.Amount"));
    insertChart(report.definition(), 0, ofGroups(report.definition(), 0, 1));
    auto records = ofDetails(report.definition(), report.field("O.Amount"));
    addCondition(report.definition(), *records, "O.Amount", vrAscendingOrder);
    insertChart(report.definition(), 0, std::move(records));
    RDSection& footer = *report.definition().GetAreaPairForLevel(0)->GetFooterArea().GetSections()[0];
    RDCrossTabObject& crossTab = addCrossTab(footer, {{{"O.Amount"}}, {}, {{"O.Amount"}}});
    insertChart(report.definition(), 0,
                std::make_unique<RDCrossTabValueGridDefinition>(report.definition(), crossTab, 0,
                                                                GridLayout::Rows, false),
                false);
  };
  KeptReport report;
  DataSourceUse source, ofFresh, saved;
  std::string path, american;
  {
    // The block ends this region before the German one begins; path and american are declared
    // outside it to outlast it.
    const ProgramIn america("en_US");
    design(report);
    american = readValues(report, source);
    path = report.save();
  }
  const ProgramIn germany("de_DE");
  KeptReport fresh, opened(path);
  design(fresh);
  const std::string german = readValues(fresh, ofFresh);
  // If both regions wrote alike, a file that kept its American names would pass the last check
  // too.
  CHECK(german != american);
  CHECK(readValues(opened, saved) == german);
}

TEST_CASE("A report opens and prints whatever has become of its saved drawings") {
  // The places run 0, 5 and so on to 245, and the loop ends at 250, which still fits into the
  // byte: 2 streams, 50 places and 3 values make 300 openings.
  for (uint8_t stream : {0, 1})
    for (uint8_t at = 0; at < 250; at += 5)
      for (uint8_t value : {0x00, 0x7F, 0xFF}) {
        const uint8_t changes[] = {stream, 0, at, value, 1, at, value};
        openDamagedDrawings(changes, sizeof changes);
      }
}
