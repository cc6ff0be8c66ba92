/*
 * Tests the reader of older saved records by itself, on blocks that OlderRecords makes in memory.
 * The calls have a fixed order: formulas are announced with AddEarlyFormula, ReadBlocks takes in
 * the stored blocks, Load fits them to a report definition, and then ReadRecord gives single
 * records by their number in the order of reading. ReadBlocks and Load report errors separately,
 * so the cases state a code for each.
 */
#include "engine/older/record_reader.h"

#include "framework/files/memory_file.h"
#include "platform/ole/byte_reader.h"
#include "support/older_records.h"

using namespace vr;

namespace {

using Reader = std::unique_ptr<SROldFormatRecordReader>;

// The first column of each record is the place at which it is stored, so idAt can tell which
// record came.
OlderRecords numbered(size_t count) {
  std::vector<OlderRecords::Row> rows;
  for (size_t i = 0; i < count; ++i) rows.push_back({double(i), "c", {}, "memo " + std::to_string(i)});
  return OlderRecords(rows);
}

// The file ends with this call, so what Load and ReadRecord need must be in the reader by then.
// The error is returned, not thrown, because some cases expect one.
ErrorCode readBlocks(SROldFormatRecordReader& reader, std::string blocks) {
  std::unique_ptr<QMTLVFile> file;
  must(QMOpenMemoryTLVFile(std::move(blocks), file));
  return reader.ReadBlocks(*file);
}

double idAt(SROldFormatRecordReader& reader, uint32_t number) {
  std::string_view record;
  must(reader.ReadRecord(number, record));
  // One byte stands before the first column. Numbers are stored multiplied by kNumberScale, so 3
  // is found as 3 * kNumberScale.
  return ByteReader(record.substr(1)).number<double>() / kNumberScale;
}

}  // namespace

TEST_CASE("Records come in the order of reading, wherever they are stored") {
  const KeptReport report;
  constexpr uint32_t kCount = 20'000;  // more than are read at once, and than a part of the order has
  OlderRecords saved = numbered(kCount);
  // The function turns the number of a record in reading order into its stored place. In runs of 7
  // there are 2857 whole runs, read from the last to the first: 0 gives 2856 * 7 = 19992, 8 gives
  // 2855 * 7 + 1 = 19986, and 19999, which is in no whole run, stays where it is.
  const struct {
    const char* order;
    uint32_t (*stored)(uint32_t);
  } cases[] = {
      {"as stored", nullptr},
      {"backwards",
       [](uint32_t i) {
         return kCount - 1 - i;
       }},
      {"in runs of 7",
       [](uint32_t i) {
         return i < kCount / 7 * 7 ? (kCount / 7 - 1 - i / 7) * 7 + i % 7 : i;
       }},
  };
  for (auto& c : cases) {
    CAPTURE(c.order);
    std::vector<uint32_t> order;
    // Without a function the order stays empty, which stands for records read as they are stored.
    for (uint32_t i = 0; c.stored && i < kCount; ++i) order.push_back(c.stored(i));
    saved.setOrder(order);
    const Reader reader = saved.reader(report);
    must(readBlocks(*reader, saved.blocks()));
    must(reader->Load(report.definition()));
    // Counting the wrong ones gives a single check in place of 20000.
    uint32_t wrong = 0;
    for (uint32_t i = 0; i < kCount; ++i) wrong += idAt(*reader, i) != (c.stored ? c.stored(i) : i);
    CHECK(wrong == 0);
    // After the last record the first is asked for again, so the reader must be able to go back.
    CHECK(idAt(*reader, 0) == (c.stored ? c.stored(0) : 0));  // once more
    std::string_view none;
    // Numbers run from 0 to kCount - 1, so this is the first one that has no record.
    CHECK(reader->ReadRecord(kCount, none) == error::savedRecordsNotRead);
  }
}

TEST_CASE("The header has room for the values of formulas, whose texts may be widened") {
  // Each text takes either its own length or 255 bytes. Two texts of 20 and 30 with one byte of
  // bits can take 51, 286, 276 or 511 bytes; 1 + 20 + 31 is none of these and is refused. The 500
  // texts would need 63 bytes for their bits alone, so 10 cannot do.
  const struct {
    std::vector<uint16_t> texts;  // their lengths
    size_t room;                  // that their values take, with a bit for each
    ErrorCode expected;
  } cases[] = {
      {{}, 0, 0},
      {{20, 30}, 1 + 20 + 30, 0},
      {{20, 30}, 1 + 20 + 255, 0},
      {{20, 30}, 1 + 255 + 30, 0},
      {{20, 30}, 1 + 255 + 255, 0},
      {{20, 30}, 1 + 20 + 31, error::notSupported},
      {std::vector<uint16_t>(60, 200), 8 + 30 * 200 + 30 * 255, 0},  // There are 2^60 ways.
      {std::vector<uint16_t>(500, 200), 10, error::notSupported},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    KeptReport report;
    OlderRecords saved = numbered(1009);
    // The room is made behind the first byte of the header, in front of the records, so each
    // record moves back by that much.
    saved.records.insert(1, c.room, '\xFF');
    const Reader reader = saved.reader(report);
    std::vector<FieldReference> uses;
    for (size_t i = 0; i < c.texts.size(); ++i) {
      RDFieldDefinition& formula = report.addFormula("Early" + std::to_string(i), "'text'");
      uses.emplace_back(nullptr, &formula);
      // The formulas must be known before Load, which compares the room in the header with their
      // lengths.
      reader->AddEarlyFormula(formula, FieldType::String, c.texts[i]);
    }
    must(readBlocks(*reader, saved.blocks()));
    CHECK(reader->Load(report.definition()) == c.expected);
    // The last record has the right ID only if the reader found where the header ends.
    if (!c.expected) CHECK(idAt(*reader, 1008) == 1008);
  }
}

TEST_CASE("Saved data that do not fit their report are refused") {
  const struct {
    const char* what;
    void (*change)(OlderRecords&);
    // The codes expected from ReadBlocks and from Load. Much of the damage shows only when Load
    // compares the sizes, so the first is often 0.
    ErrorCode read, loaded;
  } cases[] = {
      {"whole", [](OlderRecords&) {}, 0, 0},
      {"no records", [](OlderRecords& s) { s = numbered(0), s.header.hasMemos = false; }, 0, 0},
      {"a record is cut short", [](OlderRecords& s) { s.records.pop_back(); }, 0, error::notSupported},
      {"too few records", [](OlderRecords& s) { s.header.records = 4'000'000'000; }, 0, error::notSupported},
      {"records are too short", [](OlderRecords& s) { s.header.recordLength = 28; }, 0, error::notSupported},
      {"columns lie behind the record", [](OlderRecords& s) { s.header.recordLength = 18; }, 0,
       error::notSupported},
      {"a header without an end", [](OlderRecords& s) { s.header.headerLength = 65535; }, 0,
       error::notSupported},
      {"the order lacks a record",
       [](OlderRecords& s) {
         s.setOrder({0, 1});
       },
       0, error::notSupported},
      {"there are no records", [](OlderRecords& s) { s.records.clear(); }, error::endOfFile,
       error::notSupported},
      {"there are no memos", [](OlderRecords& s) { s.memos.clear(); }, error::endOfFile, error::notSupported},
      {"there is no order", [](OlderRecords& s) { s.header.orderSize = 12; }, error::systemResourcesLow,
       error::notSupported},
  };
  const KeptReport report;
  for (auto& c : cases) {
    CAPTURE(c.what);
    // Three sound records for each case, so that an order of two or a record length of 18
    // contradicts them.
    OlderRecords saved = numbered(3);
    c.change(saved);
    const Reader reader = saved.reader(report);
    CHECK(readBlocks(*reader, saved.blocks()) == c.read);
    // Load is called even where ReadBlocks has failed, and must then refuse and not use half-read
    // blocks.
    CHECK(reader->Load(report.definition()) == c.loaded);
  }

  OlderRecords saved = numbered(3);
  std::string damaged = saved.blocks();
  damaged[4] = '\7';  // no way to store literals
  CHECK(readBlocks(*saved.reader(report), damaged) == error::systemResourcesLow);
  // This reader is made from the header alone, so nobody has told it of any column; the blocks
  // themselves are sound and are read.
  const Reader without = std::make_unique<SROldFormatRecordReader>(saved.header);
  must(readBlocks(*without, saved.blocks()));
  CHECK(without->Load(report.definition()) == error::notSupported);  // It lacks the columns in use.
}
