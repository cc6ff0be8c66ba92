/*
 * Tests how the drawing that a chart or map has for a group is kept once somebody has changed it,
 * and how chart values, names and cached pictures are stored. Most tests follow one path: a
 * DataSourceUse takes the records, a DSRecordReader walks them, and the object instance manager
 * gives the drawing for the group at the reader. The test changes that drawing and sets its
 * customized flag, then sends it through a saved report, an archive or a TSLV stream, or drops the
 * data sources. The drawings are then asked for again and compared, often as a short text.
 */
#include "charts/maps/map_instance.h"
#include "charts/values/charted.h"
#include "engine/datasources/orders.h"
#include "framework/objects/archive.h"
#include "report/bands/layout_edits.h"
#include "report/sources/data_source_manager.h"
#include "support/kept_report.h"

using namespace vr;

namespace {

// A chart for each country.
struct CountryCharts {
  // The records are read at once, so the other methods can open readers on the source. Only a
  // reference to the report is held, so the report must outlive this object.
  explicit CountryCharts(KeptReport& report) : report(report) { report.readRecords(source); }

  // Takes the first chart in the order of the sections; IsChartObject is what makes the
  // static_cast valid.
  RDChartObject& chart() const {
    for (const RDSection* section : report.definition().GetSections())
      for (auto& object : section->GetObjects())
        if (object->IsChartObject()) return static_cast<RDChartObject&>(*object);
    throw std::logic_error("no chart");
  }
  // Walks all records and asks for a drawing only at those that start a group, so the index in the
  // result is the position of the group: 0 for A, 1 for B.
  std::vector<Ref<DSObjectInstance>> drawings() const {
    auto& instances = static_cast<DSObjectInstanceManager&>(
        report.document().GetDataSourceManager()->GetObjectInstanceManager());
    std::vector<Ref<DSObjectInstance>> found;
    // A new reader for each call, so that a second call begins at the first record again.
    auto reader = makeRef<DSRecordReader>(*source);
    for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNextForPage()))
      if (reader->StartsGroup()) must(instances.GetInstance(*reader, chart(), found.emplace_back()));
    return found;
  }
  // "A B C: 3": the names of the groups, and the first data range.
  std::string describe() const {
    std::string text;
    for (const Ref<DSObjectInstance>& drawing : drawings()) {
      // The range is optional. A drawing without one adds only its name, so B with {7, 1, 2, 3}
      // among untouched ones gives "A B7 C D E ".
      const auto& range = static_cast<DSChartInstance&>(*drawing).dataRange;
      text += drawing->groupValues[0] + (range ? std::to_string((*range)[0]) : "") + " ";
    }
    return text;
  }

  KeptReport& report;
  // Keeps the records in use as long as this object lives. Tests that call DropAll destroy the
  // object first and then read the records anew.
  DataSourceUse source;
};

// The group is added before the chart, because the chart goes to level 1, which is that of the
// group.
struct Design : KeptReport {
  Design() {
    addGroup(field("O.Country"));
    insertChart(definition(), 1, ofDetails(definition(), field("O.Amount")));
  }
};

// The flag is what makes the range last: a range that is set without it is gone after the next
// save or reading.
void change(DSObjectInstance& drawing, int16_t range) {
  static_cast<DSChartInstance&>(drawing).dataRange = {range, 1, 2, 3};
  drawing.customized = true;
}

}  // namespace

TEST_CASE("Each group has a drawing, which keeps what somebody has changed") {
  Design report;
  // Optional, so that a subcase can let go of the records before their source is dropped. The body
  // runs anew for each subcase, so none sees what another has done.
  std::optional<CountryCharts> charts(report);
  CHECK(charts->describe() == "A B C D E ");
  // The same object, not an equal copy; otherwise the changes below would be lost on a temporary
  // drawing.
  CHECK(charts->drawings()[1].get() == charts->drawings()[1].get());
  change(*charts->drawings()[1], 7);
  // C gets a range but no customized flag. The subcases therefore expect a plain C beside B7.
  static_cast<DSChartInstance&>(*charts->drawings()[2]).dataRange = {8, 1, 2, 3};

  SUBCASE("in the file") {
    KeptReport opened(report.save());
    CHECK(CountryCharts(opened).describe() == "A B7 C D E ");
  }
  SUBCASE("for the next reading of the records") {
    charts.reset();
    report.document().GetDataSourceManager()->DropAll();
    charts.emplace(report);
    CHECK(charts->describe() == "A B7 C D E ");
  }
  SUBCASE("in the file, if nobody has looked since the records were read again") {
    charts.reset();
    report.document().GetDataSourceManager()->DropAll();
    charts.emplace(report);
    // Saved before anything asks for a drawing, so the change to B must reach the file without a
    // call of GetInstance after the new reading.
    KeptReport opened(report.save());
    CHECK(CountryCharts(opened).describe() == "A B7 C D E ");
  }
  SUBCASE("for undo") {
    QMMemFile file;
    QMArchive to(file, QMArchive::store, &report.document());
    must(charts->chart().SaveInstances(to));
    must(to.Close());
    // Made after the drawings were stored, so loading must take the 9 away from A again as well as
    // bring back the 7 of B.
    change(*charts->drawings()[0], 9);
    QMMemFile copy(file.GetBytes());
    QMArchive from(copy, QMArchive::load, &report.document());
    must(charts->chart().LoadInstances(from));
    CHECK(charts->describe() == "A B7 C D E ");
  }
}

TEST_CASE("A drawing has the name of its group, also once that is one of the others") {
  Design report;
  // Asking for the drawings under the plain grouping first means that drawings named A to E exist
  // before the groups are ranked.
  const CountryCharts before(report);
  CHECK(before.describe() == "A B C D E ");
  // Ranks the countries by their summary of O.Amount, largest first; the next statement keeps one
  // of them and gathers the rest.
  report.definition().SetGroupSortField(
      0, std::make_unique<RDSortField>(&report.summary(report.field("O.Amount"), 1), vrDescendingOrder));
  report.definition().GetGroupAreaPair(0)->GetGroupOptions().SetTopOrBottomN(1, false);
  const std::string ranked = CountryCharts(report).describe();
  // The first character is the one-letter name of the leading country, which is left open here.
  // What remains shows that just one more drawing follows, named Others and not after a country.
  CHECK(ranked.substr(1) == " Others ");
}

TEST_CASE("The look of a pasted drawing has a stream of its own") {
  Design report;
  CountryCharts charts(report);
  const Ref<DSObjectInstance> original = charts.drawings()[1];
  const auto look = makeRef<RDChartStyle>(report.definition());
  static_cast<DSChartInstance&>(*original).SetOwnStyle(look);
  // Without the flag the drawing would not be stored, and its style would not come back.
  original->customized = true;
  QMMemFile file;
  QMArchive to(file, QMArchive::store, &report.document());
  must(charts.chart().SaveInstances(to));
  must(to.Close());
  QMMemFile copy(file.GetBytes());
  QMArchive from(copy, QMArchive::load, &report.document());
  must(charts.chart().LoadInstances(from));
  // Asked for again after loading, while original still holds the drawing from before.
  const Ref<DSObjectInstance> pasted = charts.drawings()[1];
  REQUIRE(static_cast<DSChartInstance&>(*pasted).HasOwnStyle());
  // Both styles are alive here, so equal ids would mean two styles under one id in the same
  // document.
  CHECK(static_cast<DSChartInstance&>(*pasted).GetChartStyle()->GetId() != look->GetId());
}

TEST_CASE("Saved drawings of a missing data source are left out") {
  Design report;
  KeptReport opened(report.save());
  std::optional<CountryCharts> charts(opened);
  change(*charts->drawings()[1], 7);
  DSDataSourceManager& sources = *opened.document().GetDataSourceManager();
  DrawingStore& instances = sources.GetObjectInstanceManager();
  std::string records;
  must(opened.write(records, [&](QMTSLVStream& to) { return instances.SaveTSLV(to); }));
  // Unlike in the tests above, the records are not read again after DropAll, so the stored
  // drawings refer to a source that is gone. Loading them must still succeed.
  charts.reset();
  sources.DropAll();
  must(opened.read(records, [&](QMTSLVStream& from) { return instances.LoadTSLV(from); }));
}

TEST_CASE("A drawing is stored under the value of its group") {
  // The text expected for each type of group field, all taken from the same order: a number
  // without decimals, an amount with two, a Boolean as a word and a date in the form of a formula.
  const struct {
    const char *field, *value;
  } rows[] = {{"O.Country", "Chile"},
              {"O.Id", "3"},
              {"O.Amount", "3.00"},
              {"O.Shipped", "True"},
              {"O.Day", "Date (2001, 01, 31)"}};
  for (const auto& [field, value] : rows) {
    Orders report;
    // One record leaves one group, so the first drawing is the only one and the count in the
    // archive must be 1.
    report.selectRecords("{O.Id} = 3");
    report.addGroup(report.field(field));
    RDChartObject& chart =
        insertChart(report.definition(), 1, ofDetails(report.definition(), report.field("O.Amount")));
    auto& instances = static_cast<DSObjectInstanceManager&>(
        report.document().GetDataSourceManager()->GetObjectInstanceManager());
    Ref<DSObjectInstance> drawing;
    must(instances.GetInstance(*report.open(), chart, drawing));
    drawing->customized = true;
    QMMemFile file;
    QMArchive to(file, QMArchive::store, &report.document());
    must(chart.SaveInstances(to));
    must(to.Close());

    QMMemFile copy(file.GetBytes());
    QMArchive from(copy, QMArchive::load, &report.document());
    // The archive is read by hand in the order in which it was written. The two inner counts are
    // not checked but must be read to reach what follows them.
    uint16_t instanceCount, numberCount, valueCount;
    int32_t kind, number;
    std::string text;
    must(from.ReadWord(instanceCount));
    must(from.ReadLong(kind));
    must(from.ReadWord(numberCount));
    must(from.ReadLong(number));
    must(from.ReadWord(valueCount));
    must(from.ReadString(text));
    CHECK(instanceCount == 1);
    CHECK(kind == 4);
    CHECK(number == 200);
    CHECK(text == value);
  }
}

TEST_CASE("A map's drawing keeps its look, its legend and the names that it found") {
  KeptReport report;
  RDReportDefinition& definition = report.definition();
  report.addGroup(report.field("O.Country"));
  RDSection& header = *definition.GetAreaPairForLevel(1)->GetHeaderArea().GetSections()[0];
  InsertObject(
      definition,
      std::make_unique<RDMapObject>(
          header, makeRef<RDMapDefinition>(definition, ofDetails(definition, report.field("O.Amount")),
                                           &report.field("O.Country"), makeRef<RDMapStyle>())),
      header, {0, 0, 1440, 1440}, -1);
  // The source belongs to the caller, so the records stay in use after the lambda returns. Open
  // puts the reader on the first record, so the drawing is that of the first country.
  auto firstDrawing = [](KeptReport& of, DataSourceUse& source) {
    of.readRecords(source);
    auto& object = *of.definition().GetAreaPairForLevel(1)->GetHeaderArea().GetSections()[0]->GetObjects()[0];
    auto& instances = static_cast<DSObjectInstanceManager&>(
        of.document().GetDataSourceManager()->GetObjectInstanceManager());
    auto reader = makeRef<DSRecordReader>(*source);
    Ref<DSObjectInstance> drawing;
    must(reader->Open({}));
    must(instances.GetInstance(*reader, static_cast<RDAnalysisObject&>(object), drawing));
    return Ref(static_cast<DSMapInstance*>(drawing.get()));
  };

  DataSourceUse source;
  const Ref<DSMapInstance> drawing = firstDrawing(report, source);
  auto own = makeRef<RDMapStyle>();
  own->settings.title = "Own";
  drawing->SetOwnStyle(own);
  drawing->otherNames = {{"A", "Andorra"}, {"B", "Brazil"}};
  drawing->legendShare = 0.5;
  drawing->firstCentre = {-3, 4};
  drawing->customized = true;

  KeptReport opened(report.save());
  DataSourceUse saved;
  const Ref<DSMapInstance> again = firstDrawing(opened, saved);
  CHECK(again->customized);
  CHECK(again->GetMapStyle()->settings == own->settings);
  CHECK(again->otherNames == drawing->otherNames);
  CHECK(again->legendShare == 0.5);
  CHECK(again->firstCentre == Point{-3, 4});

  RDMapStyle plain;
  auto& instances = static_cast<DSObjectInstanceManager&>(
      opened.document().GetDataSourceManager()->GetObjectInstanceManager());
  // Overwrites the style that the drawing has of its own, so the title "Own" must give way to the
  // settings of plain.
  instances.ApplyToOwnStyles(again->GetMapObject(), plain);
  CHECK(again->GetMapStyle()->settings == plain.settings);
}

TEST_CASE("The values of charts and maps come back from records") {
  TestReport report;
  RDReportDefinition& definition = report.definition();
  const RDChartObject chart(report.details(), makeRef<RDChartDefinition>(&definition));
  const RDMapObject map(report.details(), makeRef<RDMapDefinition>(&definition));
  // The casts give both pointers one type, which the braced list needs.
  for (const RDAnalysisObject* object :
       {static_cast<const RDAnalysisObject*>(&chart), static_cast<const RDAnalysisObject*>(&map)}) {
    DSAnalysisGrid grid(*object);
    // A name beyond ASCII, an empty one and one with trailing spaces. The last is found below as
    // "Chile", without the spaces.
    for (const char* name : {"Österreich", "", "Chile  "}) grid.AddGroup(name);
    // Two series of the same name must stay two and not be merged.
    for (const char* name : {"Sum", "Sum"}) grid.AddSeries(name);
    // Two numbers for one cell, then one far beyond the range of a float. The cells left without a
    // number are compared as well.
    grid.AddNumber(0, 0, 2);
    grid.AddNumber(0, 0, 3.25);
    grid.AddNumber(2, 1, -1e300);
    std::string bytes;
    Ref<DSAnalysisGrid> read;
    must(report.write(bytes, [&](QMTSLVStream& to) { return grid.SaveTSLV(to); }));
    must(report.read(bytes, [&](QMTSLVStream& from) { return DSAnalysisGrid::ReadFromStream(from, read); }));
    REQUIRE(read->GetGroupCount() == 3);
    REQUIRE(read->GetSeriesCount() == 2);
    CHECK(read->FindGroup("Chile") == 2);
    for (size_t group = 0; group < 3; ++group) {
      CHECK(read->GetGroupName(group) == grid.GetGroupName(group));
      for (size_t series = 0; series < 2; ++series)
        CHECK(read->GetValue(group, series) == grid.GetValue(group, series));
    }
    // Without its first two bytes the stream no longer starts at the beginning of a record, and
    // reading must report an error.
    CHECK(report.read(bytes.substr(2),
                      [&](QMTSLVStream& from) { return DSAnalysisGrid::ReadFromStream(from, read); }) != 0);
  }
}

TEST_CASE("Names of a damaged chart are texts all the same") {
  TestReport report;
  const RDChartObject chart(report.details(), makeRef<RDChartDefinition>(&report.definition()));
  DSAnalysisGrid grid(chart);
  // The byte D6 opens a two-byte sequence in UTF-8, but an s follows, so U+FFFD takes its place.
  // The length 10 is given because the constructor would otherwise stop at the zero; the name read
  // back ends there.
  for (const std::string& name : {std::string("\xD6sterreich"), std::string("Chile\0Peru", 10)})
    grid.AddGroup(name);
  std::string bytes;
  Ref<DSAnalysisGrid> read;
  must(report.write(bytes, [&](QMTSLVStream& to) { return grid.SaveTSLV(to); }));
  must(report.read(bytes, [&](QMTSLVStream& from) { return DSAnalysisGrid::ReadFromStream(from, read); }));
  CHECK(read->GetGroupName(0) == "\uFFFDsterreich");
  CHECK(read->GetGroupName(1) == "Chile");
}

TEST_CASE("Above a megabyte, the oldest drawings lose their pictures") {
  // Stands in for a drawn chart: its size is set by hand, so the limit can be tested without any
  // drawing.
  struct Pictured : DSChartInstance {
    using DSChartInstance::DSChartInstance;
    size_t bytes = 0;
    size_t GetCacheBytes() const override { return bytes; }
    void ClearCache() override { bytes = 0; }
    void draw(size_t size) {
      // Set before the call, so that GetCacheBytes already gives the new size when the cache is
      // told.
      bytes = size;
      NoteCacheBytes();
    }
  };
  Design report;
  CountryCharts charts(report);
  const auto cache = makeRef<DrawingCache>();
  std::vector<Ref<Pictured>> drawings;
  for (int i = 0; i < 4; ++i) {
    drawings.push_back(makeRef<Pictured>(charts.chart()));
    // The limit counts for all drawings that share a cache, not for each alone.
    drawings.back()->ShareCache(cache);
  }
  const auto kept = [&] {
    std::string text;
    for (const auto& drawing : drawings) text += drawing->bytes ? '+' : '-';
    return text;
  };
  for (const auto& drawing : drawings) drawing->draw(300'000);
  // Four times 300,000 is 1,200,000. Clearing the oldest leaves 900,000, so the other three stay.
  CHECK(kept() == "-+++");
  // The new size replaces the old one: 400,000 and twice 300,000 make 1,000,000, and nothing has
  // to go.
  drawings[1]->draw(400'000);
  CHECK(kept() == "-+++");
  CHECK(cache->GetBytes() == 1'000'000);
  drawings[0]->draw(2'000'000);
  // The picture just drawn stays although it is above the limit by itself; all the others are
  // cleared.
  CHECK(kept() == "+---");
  drawings.clear();
  // Drawings that are destroyed take their bytes out of the shared count.
  CHECK(cache->GetBytes() == 0);
}

// A subreport's records end with its pages, and are read anew for the file.
TEST_CASE("The drawings of a subreport are saved with its data") {
  // The first data range of the drawing beside each customer.
  const auto describe = [](RDReportDocument& report, DataSourceUse& source, int16_t change = 0) {
    Ref<DSReportParameters> parameters;
    must(DSReportParameters::Create(report, parameters, false));
    must(readReport(report, source));
    const auto& objects = report.GetReportDefinition()->GetSection(AreaKind::Detail)->GetObjects();
    RDSubreportObject& subreport = dynamic_cast<RDSubreportObject&>(*objects[1]);
    RDReportDefinition& lines = *subreport.GetSubreportDefinition();
    auto& chart = static_cast<RDChartObject&>(*lines.GetSection(AreaKind::Report, 0)->GetObjects()[0]);
    std::string text;
    auto reader = makeRef<DSRecordReader>(*source);
    for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNextForPage())) {
      DSDataSourceBase* ofLines = nullptr;
      must(BuildSubreportSource(subreport, *parameters, *reader, {}, ofLines));
      auto line = makeRef<DSRecordReader>(*ofLines);
      must(line->Open({}));
      Ref<DSObjectInstance> drawing;
      // The manager is that of the subreport's own document, not of the main report.
      must(static_cast<DSObjectInstanceManager&>(
               lines.GetDocument()->GetDataSourceManager()->GetObjectInstanceManager())
               .GetInstance(*line, chart, drawing));
      auto& shown = static_cast<DSChartInstance&>(*drawing);
      if (change) shown.dataRange = {int16_t(change++), 1, 2, 3}, shown.customized = true;
      // A drawing that has lost its range shows as "-", so a loss for one customer can be told
      // from a loss for both.
      text += shown.dataRange ? std::to_string((*shown.dataRange)[0]) : "-";
    }
    return text;
  };
  Customers customers({{"Ana", 3}, {"Bo", 1}});
  RDReportDefinition& lines = *customers.subreport->GetSubreportDefinition();
  auto data = ofDetails(lines, customers.field(lines, "O.Item"), vrSTCount);
  data->SetForAllRecords(true);
  insertChart(lines, 0, std::move(data));
  customers.fillTables();
  RDReportDocument& report = customers.report.document();
  Ref<DSReportParameters> parameters;
  must(DSReportParameters::Create(report, parameters, false));
  report.AddParameterSet(*parameters);
  DataSourceUse shown;  // A report is saved with the data that somebody shows.
  CHECK(describe(report, shown, 7) == "78");
  report.GetSubreport(0)->GetDataSourceManager()->DropAll();
  CHECK(describe(report, shown) == "78");
  // Dropped once more, so that the save starts without the subreport's records and the changes
  // must still reach the file.
  report.GetSubreport(0)->GetDataSourceManager()->DropAll();

  TestFolder folder;
  report.SetSaveDataWithReport(true);
  must(report.SaveToFile(folder / "kept.rpt", true));
  KeptReport opened(folder / "kept.rpt");
  DataSourceUse shownAgain;
  CHECK(describe(opened.document(), shownAgain) == "78");
  // Saves the opened report again, so the drawings must also survive when they came from a file
  // themselves.
  KeptReport savedTwice(opened.save());
  DataSourceUse shownLast;
  CHECK(describe(savedTwice.document(), shownLast) == "78");
}
