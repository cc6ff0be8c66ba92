/*
 * Writes the archive of an older report's data source word by word and reads it back through
 * readArchivedSource. The fixture groups and loads the orders first, because the reader is handed
 * the formatted report and the analysis of that loaded source. Each test supplies the part that
 * comes after the children, while readBack puts the header before it and a mark behind it.
 */
#include "engine/datasources/source_file.h"
#include "orders.h"
#include "report/definition/formatted_report.h"

using namespace vr;

namespace {

constexpr uint16_t kNothingBehind = 4711;  // Whoever has read all of a data source stands at it.

struct ArchivedOrders : Orders {
  ArchivedOrders() {
    groupByCountryAndCity();
    must(load());
  }

  template <class Write>
  std::unique_ptr<DSDataSourceBase> readBack(SourceKind kind, const DSDataSourceParameters& parameters,
                                             Write writeState) {
    QMMemFile file;
    QMArchive out(file, QMArchive::store, &document());
    writeWords(out, {0, uint16_t(kind), 1281});
    write(out, parameters);
    writeWords(out, {0});  // children
    writeState(out);
    writeWords(out, {kNothingBehind});
    // Closed before the file is read, so that all words written are in it.
    must(out.Close());

    must(file.SeekToBegin());
    QMArchive in(file, QMArchive::load, &document());
    std::unique_ptr<DSDataSourceBase> source;
    must(readArchivedSource(in, use->GetFormattedReport(), *use->GetAnalysis(), source));
    uint16_t behind = 0;
    must(in.ReadWord(behind));
    // A reader that takes a word too few or too many does not find the mark here, so each layout
    // that can be read is checked to its last word.
    CHECK(behind == kNothingBehind);
    return source;
  }
  static void writeWords(QMArchive& archive, std::initializer_list<uint16_t> words) {
    for (uint16_t word : words) must(archive.WriteWord(word));
  }
  static void writeState(QMArchive& archive, bool hasRecords) {
    // The words carry no names, so their order and width are the format: one left out shifts all
    // that follow. The first test finds the 3 again as the other columns, the 40 as the record
    // length, and 730000 and 3600 as the date and time of the data.
    writeWords(archive, {1282, 1280, 2});   // version; the analysis's
    writeWords(archive, {3, 0, 0, 0});      // counts: other columns, memos, formulas; unused
    writeWords(archive, {0, 0, 0});         // print-time formulas; unused
    writeWords(archive, {0, 2, 40, 0, 0});  // special fields and their length, record and formula length
    must(archive.WriteLong(7));             // records
    writeWords(archive, {0});
    for (int32_t when : {730000, 3600}) must(archive.WriteLong(when));
    writeWords(archive,
               {0, 0, 0, 0, 1, 1, 0, 0, 0, 0});  // lists of items, of which the selections are missing
    writeWords(archive, {hasRecords, 0, 0, 1});  // has records, all are read, has totals, index is complete
    writeWords(archive, {0, 0, 0, 0, 0, 0});     // formulas before reading, their length and stream
  }
  static void write(QMArchive& archive, const DSDataSourceParameters& parameters) {
    writeWords(archive, {0, 1});
    // Serialises a copy, which leaves the caller's parameters as they were.
    must(DSDataSourceParameters(parameters).SerializeEx(archive));
  }
};

}  // namespace

TEST_CASE_FIXTURE(ArchivedOrders,
                  "A data source of an older report lies in its archive, around its analysis") {
  // Without records the state is the end of the source, and the mark comes right behind it.
  const auto source = readBack(SourceKind::Main, DSDataSourceParameters(&document()),
                               [](QMArchive& archive) { writeState(archive, false); });
  const auto& read = static_cast<DSDataSource&>(*source);
  CHECK(read.GetDataDate() == 730000);
  CHECK(read.GetDataTime() == 3600);
  CHECK(read.GetLayoutNumbers().otherColumns == 3);
  CHECK(read.GetLayoutNumbers().recordLength == 40);
  CHECK_FALSE(read.HasSavedData());
}

TEST_CASE_FIXTURE(ArchivedOrders, "Archived records must be there, and as long as their data source says") {
  const struct {
    bool exist;
    uint16_t length;
    bool fit;
  } kRecords[] = {{true, 40, true}, {true, 39, false}, {false, 40, false}};
  // The state says 40 for the record length, so records of 40 fit and those of 39 are refused.
  // Refused too is a state that claims records when none follow.
  for (const auto& records : kRecords) {
    CAPTURE(records.exist);
    CAPTURE(records.length);
    // A lambda, so that the reading happens inside the check that expects it to throw.
    auto read = [&] {
      return readBack(SourceKind::Main, DSDataSourceParameters(&document()), [&](QMArchive& archive) {
        writeState(archive, true);
        // The word is 0 where records follow and 1 where they are missing, and then nothing more
        // is written.
        writeWords(archive, {!records.exist});
        if (!records.exist) return;
        writeWords(archive, {1, 1280, records.length, 0, 0, 0});  // new, version; the lengths
        writeWords(archive, {0, 0, 1, 0, 0, 1, 1, 0, 0});         // count; unsorted ... finished ...
        writeWords(archive, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});   // streams; has an index
      });
    };
    if (records.fit)
      CHECK(static_cast<DSDataSource&>(*read()).HasSavedData());
    else
      CHECK_THROWS(read());
  }
}

TEST_CASE_FIXTURE(ArchivedOrders, "A drill-down of an older report finds its parent") {
  DSDataSource::DrillDown chile;
  // Indices count from 0, so this is the second country, which has four records.
  must(use->AskGroupNodeByPath({1, {1}}, chile));
  const auto source = readBack(SourceKind::DrillDown, DSDataSourceParameters(&document(), std::move(chile)),
                               [&](QMArchive& archive) {
                                 writeWords(archive, {1280});
                                 // These are the parameters of the loaded source, which makes it
                                 // the parent to be found. The check compares pointers, so another
                                 // source with equal parameters would not do.
                                 write(archive, use->GetParameters());
                               });
  CHECK(source->GetAttachedSource() == use.get());
  CHECK(source->GetSelectedRecordCount() == 4);
}
