// Graphs in the streams of a report.
#include "charts/interface/chart_report.h"
#include "framework/compressed_records.h"
#include "framework/files/memory_file.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("a stored graph comes back, and a damaged one changes nothing") {
  ChartReport report;
  report.style.settings.direction = vrHorizontalGraph;
  report.style.ApplyToGraph();
  const std::string stored = report.stored();
  constexpr uint32_t kNumber = 77;
  QMDocBase& document = report.document();
  REQUIRE(report.engine.SaveStoredGraph(document, kNumber, false) == 0);
  // The graph in memory now differs from the stored one, so a load that fails must leave pies and
  // one that succeeds must bring back bars.
  report.begin(typesOf(ChartSubtype::Pies));
  const std::string pies = report.stored();
  // Nothing was saved under 78, the number after it.
  CHECK_FALSE(report.engine.LoadStoredGraph(document, kNumber + 1, true));

  auto stream = document.OpenStreamFile(kNumber, CFile::modeReadWrite | CFile::shareExclusive, "CHART");
  // Keeps the first 16 bytes, more than the 7 that are overwritten below, so that the stream can
  // be made whole again.
  std::string bytes(16, ' ');
  must(stream->ReadAll(bytes.data(), bytes.size()));
  // Reading has moved the position to 16; without this the damage would begin there and not at the
  // start.
  must(stream->SeekToBegin());
  must(stream->Write("damaged", 7));
  // The stream is open for this holder alone, so it has to be closed before the engine can open
  // it.
  stream = nullptr;
  CHECK_FALSE(report.engine.LoadStoredGraph(document, kNumber, true));
  CHECK_FALSE(report.engine.LoadStoredGraph(document, kNumber, false));
  CHECK(report.stored() == pies);

  stream = document.OpenStreamFile(kNumber, CFile::modeReadWrite | CFile::shareExclusive, "CHART");
  must(stream->Write(bytes.data(), bytes.size()));
  stream = nullptr;
  REQUIRE(report.engine.LoadStoredGraph(document, kNumber, true));
  CHECK(report.engine.GetChartType() == typesOf(ChartSubtype::Bars));
  ChartStyleSettings read = report.style.settings;
  report.engine.ReadChartStyle(read);
  CHECK(read.direction == vrHorizontalGraph);
}

TEST_CASE("a graph in the records of an older report is read if the engine knows it") {
  ChartReport report;
  report.begin(typesOf(ChartSubtype::Pies));
  const std::string known = report.stored();
  // The size is what the caller claims, apart from the bytes that are really there: the second row
  // claims one too many. The last row has a good graph under a tag that is not accepted.
  const struct {
    uint16_t tag;
    std::string bytes;
    size_t size;
    ErrorCode code;
  } cases[] = {
      {0x103C, known, known.size(), 0},
      {0x103C, known, known.size() + 1, error::invalidTlvRecord},
      {0x103C, std::string(100, 'x'), 100, error::invalidTlvRecord},  // of another engine
      {0x103B, known, known.size(), error::invalidTlvRecord},
  };
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    QMTLVDiskFile records(std::make_unique<QMMemFile>());
    QMMemFile source(c.bytes);
    uint64_t position;
    must(CompressToRecords(records, c.tag, source));
    // Writing leaves the position behind the records; reading has to begin at the first.
    must(records.Seek(0, CFile::begin, position));
    // Each case starts from bars, so pies can only come from the record, and an error must leave
    // the bars in place.
    report.begin(typesOf(ChartSubtype::Bars));
    CHECK(report.engine.LoadGraphFromRecord(uint32_t(c.size), records) == c.code);
    CHECK(report.engine.GetChartType() == typesOf(c.code ? ChartSubtype::Bars : ChartSubtype::Pies));
  }
}

TEST_CASE("black and white charts have a template of their own") {
  ChartReport report;
  must(report.engine.SetDataFromChartObject(*report.chart));
  const std::string coloured = report.picture();
  CHECK(report.engine.LoadTemplate(typesOf(ChartSubtype::Bars), vrBlackAndWhiteGraph));
  // The data are set again after the template was loaded, so both pictures show the same values
  // and differ in their look alone.
  must(report.engine.SetDataFromChartObject(*report.chart));
  CHECK(report.picture() != coloured);
  // A template is also found for a type whose subtype is not listed.
  CHECK(report.engine.LoadTemplate({ChartType(11), ChartSubtype::Unlisted}, vrColorGraph));
}
