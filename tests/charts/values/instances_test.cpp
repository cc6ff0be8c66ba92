#include "charts/values/charted.h"
#include "framework/objects/archive.h"
#include "report/sources/data_source_manager.h"
#include "support/kept_report.h"

using namespace vr;

namespace {

// A chart for each country.
struct CountryCharts {
  explicit CountryCharts(KeptReport& report) : report(report) { report.readRecords(source); }

  RDChartObject& chart() const {
    for (const RDSection* section : report.definition().GetSections())
      for (auto& object : section->GetObjects())
        if (object->IsChartObject()) return static_cast<RDChartObject&>(*object);
    throw std::logic_error("no chart");
  }
  std::vector<Ref<DSObjectInstance>> drawings() const {
    auto& instances = static_cast<DSObjectInstanceManager&>(
        report.document().GetDataSourceManager()->GetObjectInstanceManager());
    std::vector<Ref<DSObjectInstance>> found;
    auto reader = makeRef<DSRecordReader>(*source);
    for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNextForPage()))
      if (reader->StartsGroup()) must(instances.GetInstance(*reader, chart(), found.emplace_back()));
    return found;
  }
  // "A B C: 3": the names of the groups, and the first data range.
  std::string describe() const {
    std::string text;
    for (const Ref<DSObjectInstance>& drawing : drawings()) {
      const auto& range = static_cast<DSChartInstance&>(*drawing).dataRange;
      text += drawing->groupValues[0] + (range ? std::to_string((*range)[0]) : "") + " ";
    }
    return text;
  }

  KeptReport& report;
  DataSourceUse source;
};

struct Design : KeptReport {
  Design() {
    addGroup(field("O.Country"));
    insertChart(definition(), 1, ofDetails(definition(), field("O.Amount")));
  }
};

void change(DSObjectInstance& drawing, int16_t range) {
  static_cast<DSChartInstance&>(drawing).dataRange = {range, 1, 2, 3};
  drawing.customized = true;
}

}  // namespace

TEST_CASE("Each group has a drawing, which keeps what somebody has changed") {
  Design report;
  std::optional<CountryCharts> charts(report);
  CHECK(charts->describe() == "A B C D E ");
  CHECK(charts->drawings()[1].get() == charts->drawings()[1].get());
  change(*charts->drawings()[1], 7);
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
  SUBCASE("for undo") {
    QMMemFile file;
    QMArchive to(file, QMArchive::store, &report.document());
    must(charts->chart().SaveInstances(to));
    must(to.Close());
    change(*charts->drawings()[0], 9);
    QMMemFile copy(file.GetBytes());
    QMArchive from(copy, QMArchive::load, &report.document());
    must(charts->chart().LoadInstances(from));
    CHECK(charts->describe() == "A B7 C D E ");
  }
}

TEST_CASE("Above a megabyte, the oldest drawings lose their pictures") {
  struct Pictured : DSChartInstance {
    using DSChartInstance::DSChartInstance;
    size_t bytes = 0;
    size_t GetCacheBytes() const override { return bytes; }
    void ClearCache() override { bytes = 0; }
    void draw(size_t size) {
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
    drawings.back()->ShareCache(cache);
  }
  const auto kept = [&] {
    std::string text;
    for (const auto& drawing : drawings) text += drawing->bytes ? '+' : '-';
    return text;
  };
  for (const auto& drawing : drawings) drawing->draw(300'000);
  CHECK(kept() == "-+++");
  drawings[1]->draw(400'000);
  CHECK(kept() == "-+++");
  CHECK(cache->GetBytes() == 1'000'000);
  drawings[0]->draw(2'000'000);
  CHECK(kept() == "+---");
  drawings.clear();
  CHECK(cache->GetBytes() == 0);
}
