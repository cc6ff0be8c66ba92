/*
 * Tests how record sets go into the streams of a storage and come back, in the current and the
 * older format. A set writes its description to a header and its records, memos and index to
 * streams; a Report opened on such a File reads them again, and readAll or firstBytes checks the
 * result. A save takes effect for the sets once its SaveScope is adopted; otherwise they go on
 * with the streams they had. Some files are put together or damaged byte by byte, to pin down the
 * layout and the errors.
 */
#include <doctest/doctest.h>

#include "framework/files/deflate.h"
#include "framework/files/implode.h"
#include "report/saved/record_compressor.h"
#include "saved_report.h"
#include "support/stored.h"

using namespace vr;
using namespace vr::sample;

namespace {

// A new Report opens the file, so nothing that the saving one still holds in memory can help.
std::vector<uint32_t> reread(const File& file) {
  Report report;
  must(report.open(file));
  return readAll(*report.sets[0]);
}

std::string streamOf(const File& file, const std::string& name) {
  QMOleStreamFile stream;
  must(stream.OpenStream(*file.storage, name, CFile::shareExclusive));
  uint64_t length;
  must(stream.GetLength(length));
  std::string bytes(length, '\0');
  must(stream.ReadAll(bytes.data(), length));
  return bytes;
}

void setStream(File& file, const std::string& name, const std::string& bytes) {
  QMOleStreamFile stream;
  must(
      stream.CreateStream(*file.storage, name, CFile::modeCreate | CFile::modeWrite | CFile::shareExclusive));
  must(stream.Write(bytes.data(), bytes.size()));
}

template <class Codec>
std::string through(Codec codec, std::string_view input) {
  std::string output;
  must(codec(
      [&](void* to, size_t room, size_t& got) {
        // copy stops at what is left, so after the last byte got becomes 0, which tells the codec
        // that the input has ended.
        input.remove_prefix(got = input.copy(static_cast<char*>(to), room));
        return ErrorCode();
      },
      [&](const void* bytes, size_t count) {
        output.append(static_cast<const char*>(bytes), count);
        return ErrorCode();
      }));
  return output;
}

// Three zeros and one byte form the length, high byte first, so a value may have at most 255
// bytes. "0700" gives 00 00 00 02 07 00 after the header.
std::string recordOf(std::string_view header, std::string_view value) {  // with a length of 4 bytes
  const std::string bytes = bytesOfHex(value);
  return bytesOfHex(header) + std::string(3, '\0') + char(bytes.size()) + bytes;
}
std::string headerWith(std::string_view fields) {
  return bytesOfHex("70 2C 07 01 02 00 00") + recordOf("F0 2D 07 01", fields) + bytesOfHex("30 2E 07 01");
}

// Three records of 5 bytes as an old program left them, in streams 3 and 4, with an index that says 2, 0, 1.
File oldFile() {
  File file{{}, nullptr, OlderFormat};
  file.storage = newStorage();
  // The first bytes 0A, 0B and 0C tell the records apart, and they lie in two blocks with a
  // foreign one between. Through the index 2, 0, 1 firstBytes gives 0C 0A 0B, and in natural order
  // 0A 0B 0C.
  const std::string records = bytesOfHex(
      "0200 02000000 05000000 E8030000 00000000 00000000 0A00000000 0B01000000"
      "0600 01000000 01000000 E8030000 00000000 0000 FF"  // of no array here
      "0200 01000000 05000000 E8030000 00000000 0000 0C02000000");
  const std::string index =
      bytesOfHex("0100 03000000 04000000 E8030000 00000000 000000000000 01000000 00000000 00000100");
  auto imploded = [](const ByteSource& from, const ByteSink& to) {
    return implode(from, to);
  };
  setStream(file, "SavedRecordsStream 3l", through(imploded, records));
  setStream(file, "IndexStream 4l", through(deflateAll, index));
  file.header = headerWith(
      "0005 0000 0000 00000003 0000 0000 0001 0001 0001 0000"
      "00000003 0700 00000000 0700 00000000 0700 00000004 0700 0001");
  return file;
}

std::string firstBytes(SRSavedRecords& set, bool naturalOrder) {
  std::string bytes;
  DSRecordStore record;
  for (uint32_t i = 0; i < set.GetRecordCount(); ++i) {
    must(set.ReadRecord(i, record, SRSavedRecords::AllParts, naturalOrder));
    bytes += char(record.record[0]);
  }
  return hexOf(bytes);
}

}  // namespace

TEST_CASE("Records come back through any chain of formats, read in between or not") {
  const std::vector<uint16_t> chains[] = {{CurrentFormat, CurrentFormat, OlderFormat, OlderFormat},
                                          {OlderFormat, CurrentFormat, CurrentFormat}};
  Report first;
  SRSavedRecords& set = first.addFinished(kFull, 2300, byNameAndAmount());
  const auto expected = readAll(set);
  for (auto& chain : chains)
    for (bool readFirst : {false, true}) {
      // Copy leaves first on its own storage, so it can start the other chains too.
      File file = first.saveSets(chain[0], Saving::Copy);
      for (uint16_t format : std::span(chain).subspan(1)) {
        Report report;
        REQUIRE(report.open(file) == 0);
        CHECK(report.sets[0]->GetSortFields() == byNameAndAmount());
        if (readFirst) CHECK(readAll(*report.sets[0]) == expected);
        // This has to be worked out before file is replaced. A set that was not read goes into the
        // same format without being loaded; another format, or an earlier read, leaves it loaded.
        const bool same = format == file.format;
        file = report.saveSets(format);
        CHECK(report.sets[0]->IsLoaded() == (readFirst || !same));
        CHECK(report.sets[0]->GetVersion() == format);
        CHECK(readAll(*report.sets[0]) == expected);
        // After a move the file shares its storage with the report, and a set that ends takes its
        // streams along, so the file needs a copy to outlast this turn of the loop.
        file = file.copy();
      }
      CHECK(reread(file) == expected);
    }
}

TEST_CASE("Many pages are deflated side by side, and stay in order") {
  Report report;
  // Records of 500 bytes lie 1000 to a page, which makes 30 pages.
  report.addFinished({500}, 30000);
  const auto numbers = reread(report.saveSets());
  CHECK(numbers.size() == 30000);
  CHECK(std::ranges::is_sorted(numbers));
}

TEST_CASE("The bytes of a small set") {
  Report report;
  SRSavedRecords& set = report.add({5, 0, 1});
  DSRecordStore record;
  record.record = {std::byte{7}, {}, {}, {}, {}};
  record.memos.emplace_back().SetText("hi");
  REQUIRE(set.AppendRecord(record) == 0);
  REQUIRE(set.FinishReading() == 0);
  report.document().nextStreamId = 1;

  const File file = report.saveSets(OlderFormat);
  const std::string records = streamOf(file, "SavedRecordsStream 1l"),
                    memos = streamOf(file, "MemoValuesStream 2l");
  CHECK(hexOf(through(inflateAll, records)) ==
        hexOf(bytesOfHex("0200 01000000 05000000 E8030000 00000000 0000 0700000000"
                         "0300 01000000 0C000000 55030000 00000000 0000 0D00 0000 00000000 03000000")));
  // The length 3 counts the closing zero of "hi"; it takes 4 bytes, low byte first.
  CHECK(hexOf(through(inflateAll, memos)) == "03 00 00 00 68 69 00");
  // The lengths are taken from the streams as written, so the test does not depend on how well
  // they were compressed. One byte of the four is filled in, so a stream must stay below 256
  // bytes.
  auto lengthOf = [](const std::string& stream) {
    return "000000" + hexOf(std::string(1, char(stream.size())));
  };
  CHECK(hexOf(file.header)
            .starts_with(hexOf(headerWith("0005 0001 0000 00000001 0001 0000 0001 0001 0000 0000 00000001 "
                                          "0700 00000002 0700 00000000 0700"
                                          "00000000 0700 0000 00000000" +
                                          lengthOf(records) + "00000000 00000000 00000000 00000000 00000000" +
                                          lengthOf(memos) + "00000000 00000000"))));
}

TEST_CASE("A set without records has no streams") {
  Report report;
  report.addFinished(kFull, 0);
  const File file = report.saveSets();
  CHECK(file.streams().empty());
  CHECK(reread(file).empty());
}

TEST_CASE("Sets share their streams, and move up when one goes") {
  Report first, second;
  first.addFinished(kFull, 1200);
  first.addFinished({600, 9, 2}, 1000);
  const File both = first.saveSets();
  CHECK(both.streams().size() == 3);
  REQUIRE(second.open(both, 2) == 0);
  second.sets.erase(second.sets.begin());
  const File one = second.saveSets();
  CHECK(readAll(*second.sets[0]).size() == 1000);
  CHECK(reread(one).size() == 1000);
  // Since the move, one shares its storage with the document, so the streams that go with the last
  // set are gone from it too.
  second.sets.clear();
  CHECK(one.streams().empty());
}

TEST_CASE("In its own storage only what has changed is written, and what it replaces goes") {
  Report report;
  SRSavedRecords& set = report.add(kFull, byNameAndAmount());
  append(set, 1500);
  // The copy is a snapshot, as the saves that follow work on this very storage.
  const File first = report.saveSets().copy();
  const File same = report.saveSets(CurrentFormat, Saving::InPlace).copy();
  CHECK(same.header == first.header);
  CHECK(same.streams() == first.streams());

  append(set, 700);
  const File longer = report.saveSets(CurrentFormat, Saving::InPlace);
  CHECK(longer.streams().size() == 3);
  // The longer set went under new stream names, and the count of three shows that the streams it
  // replaced did not stay behind.
  CHECK(longer.streams() != first.streams());
  CHECK(reread(longer) == readAll(set));
}

TEST_CASE("After a copy, and after a failed save, the set reads its old streams") {
  Report first, report;
  const auto expected = readAll(first.addFinished(kFull, 1500, byNameAndAmount()));
  REQUIRE(report.open(first.saveSets()) == 0);
  const File copy = report.saveSets(CurrentFormat, Saving::Copy);
  {
    // Without a storage the save fails, and saveInto still puts the document's own storage back.
    File nowhere;
    SaveScope scope;
    CHECK(report.saveInto(nowhere, scope) == error::savedDataTransferFailed);
  }
  {
    File abandoned;  // something fails after the records were written
    abandoned.storage = newStorage();
    // This scope ends without adopt, so the set must go back to the streams it had, although the
    // save itself succeeded.
    SaveScope scope;
    REQUIRE(report.saveInto(abandoned, scope) == 0);
  }
  CHECK_FALSE(report.sets[0]->IsLoaded());
  CHECK(readAll(*report.sets[0]) == expected);
  CHECK(reread(copy) == expected);
  CHECK(reread(report.saveSets()) == expected);
}

TEST_CASE("A set may be reset, or end, before the save does") {
  Report report;
  SRSavedRecords& reset = report.addFinished(kFull, 10);
  report.addFinished(kFull, 10);
  File file{{}, report.document().rootStorage};
  SaveScope scope;
  REQUIRE(report.saveInto(file, scope) == 0);
  report.sets.pop_back();
  REQUIRE(reset.ResetSavedRecords(kPlain) == 0);
  append(reset, 10);
  // By now one set has ended and the other holds new records, so neither has a use for the streams
  // just written, and adopt must leave none behind.
  scope.adopt();
  CHECK(file.streams().empty());
  CHECK(reread(report.saveSets()).size() == 10);
}

TEST_CASE("A subreport may go before a host ends the save") {
  for (const bool adopted : {false, true}) {
    TestReport report;
    RDReportDefinition& lines = addSubreport(report.document());
    lines.GetDocument()->rootStorage = newStorage();
    // Declared outside the block, the scope outlives the set, its source and its view, and is
    // ended after the subreport's document was closed. Both adopt and revert must cope with that.
    SaveScope scope;
    {
      const auto view = makeRef<RDFormattedReport>(lines);
      Source source(*view, DSDataSourceParameters(lines.GetDocument()));
      const Ref<SRSavedRecords> set(CreateSavedRecords(kPlain, source));
      append(*set, 10);
      REQUIRE(set->FinishReading() == 0);
      std::string header;
      REQUIRE(report.write(header, [&](QMTSLVStream& stream) { return set->Save(stream, scope); }) == 0);
    }
    REQUIRE(report.document().CloseSubdocument(*lines.GetDocument()));
    adopted ? scope.adopt() : scope.revert();
  }
}

TEST_CASE("A set that has let its streams go keeps its records, if it loads them first") {
  Report first, report;
  first.addFinished(kFull, 1500);
  REQUIRE(report.open(first.saveSets()) == 0);
  REQUIRE(report.sets[0]->ReleaseStreams(true) == 0);
  CHECK(File{{}, report.document().rootStorage}.streams().empty());
  CHECK(reread(report.saveSets()).size() == 1500);
}

TEST_CASE("Formula records that were not complete when it was saved are asked for again") {
  Report first, report;
  SRSavedRecords& set = first.addFinished(kWithFormulas, 1500);
  REQUIRE(set.ResetFormulaRecords(9) == 0);
  DSRecordStore record;
  fill(record, 0, kWithFormulas);
  REQUIRE(set.AppendFormulaRecord(record) == 0);
  REQUIRE(report.open(first.saveSets()) == 0);
  REQUIRE(report.sets[0]->Load() == 0);
  CHECK(report.sets[0]->NeedsFormulaRecords());
}

TEST_CASE("An old report has streams to itself, and an index") {
  Report report;
  File file = oldFile();
  // doctest runs the case once for each SUBCASE, so the checks below apply to a set read from a
  // header and to one read from an archive.
  SUBCASE("in records") {
    REQUIRE(report.open(file) == 0);
  }
  SUBCASE("in an archive") {
    report.document().rootStorage = file.storage;
    const std::string bytes = bytesOfHex(
        "0000 0100 0005 0500 0000 0000 0000 03000000 0000 0000 0000 0100 0100 0100"
        "0000 03000000 00000000 00000000 09000000 04000000 0100");
    REQUIRE(stored::fromArchive(bytes, [&](auto& archive) {
              return SRSavedRecords::LoadFromArchive(archive, report.source, report.sets.emplace_back());
            }) == 0);
  }
  SRSavedRecords& set = *report.sets[0];
  // The file uses streams 3 and 4, so numbering must go on at 5.
  CHECK(report.document().nextStreamId == 5);
  CHECK(firstBytes(set, false) == "0C 0A 0B");
  CHECK(firstBytes(set, true) == "0A 0B 0C");
  // The records are in memory after being read, and their old streams have left the storage.
  CHECK(File{{}, report.document().rootStorage}.streams().empty());

  Report older, copy;
  REQUIRE(older.open(report.saveSets(OlderFormat)) == 0);
  REQUIRE(copy.open(older.saveSets(OlderFormat, Saving::Copy)) == 0);  // of what nobody has read yet
  CHECK(firstBytes(*copy.sets[0], false) == "0C 0A 0B");
  CHECK(firstBytes(*older.sets[0], false) == "0C 0A 0B");
  // A copy in the current format has one stream, with no index stream beside it, and leaves the
  // set as it was. The move below drops the index from the set as well.
  CHECK(report.saveSets(CurrentFormat, Saving::Copy).streams().size() == 1);
  CHECK(set.HasIndex());
  report.saveSets(CurrentFormat);
  CHECK_FALSE(set.HasIndex());
}

TEST_CASE("Without its index stream an old report still has its records") {
  Report report;
  File file = oldFile();
  mustSucceed(file.storage->DestroyElement("IndexStream 4l"));
  REQUIRE(report.open(file) == 0);
  CHECK(firstBytes(*report.sets[0], true) == "0A 0B 0C");
  CHECK_FALSE(report.sets[0]->HasIndex());
}

TEST_CASE("Whole data in a current report, which has no blocks for them") {
  Report first, report;
  first.addFinished(kWithFormulas, 1100);
  File file = first.saveSets(OlderFormat);
  file.format = CurrentFormat;
  // A match that was changed is not found again, so the search moves on. When nothing is left,
  // find gives npos, which is far above 60 and ends the loop too.
  for (size_t at = 0; (at = file.header.find(bytesOfHex("07 00"), at)) < 60;) file.header[at] = 8;
  CHECK(reread(file).size() == 1100);
}

TEST_CASE("Damaged saved data") {
  // headerWith shows the same start: 7 bytes of the first record, then 4 of header and 4 of
  // length.
  constexpr size_t kFields = 15;  // where those of record 45 begin
  constexpr size_t kFirstBlock = kFields + 96 + 8;
  struct {
    const char* what;
    size_t at;
    const char* bytes;
    // An empty opening means that the report opens and the damage comes out when record 0 is read.
    // If opening fails, reading is not looked at.
    ErrorCode opening, reading;
  } cases[] = {
      {"a newer header", 9, "07 02", error::unsupportedVersion, {}},
      {"a newer stream", kFields + 26, "09 00", {}, error::savedDataRecordNotFound},
      {"another record length", kFields, "00 41", error::savedDataTransferFailed, {}},
      {"more records than its blocks", kFields + 6, "00 01", error::savedDataTransferFailed, {}},
      {"a stream that is not there", kFields + 22, "00 01", {}, error::savedDataRecordNotRead},
      {"no pages of memo entries", kFields + 94, "00 00", error::savedDataTransferFailed, {}},
      {"a block outside its piece", kFirstBlock + 8, "00 10", error::recordPagesNotLoaded, {}},
      {"a block that begins elsewhere", kFirstBlock + 11, "01", {}, error::savedDataRecordNotRead},
      {"a block that is cut off", kFirstBlock + 12, "00 00 00 09", {}, error::savedDataRecordNotRead},
      {"a plan that leaves the record", kFirstBlock + 18, "7F", error::savedDataTransferFailed, {}},
  };
  Report first;
  first.addFinished(kFull, 1100);
  const File good = first.saveSets();
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    File file = good;
    // The replacement is as long as what it covers, so the other offsets stay right. file shares
    // its storage with good, but open works on a copy and here just the header differs.
    file.header.replace(c.at, bytesOfHex(c.bytes).size(), bytesOfHex(c.bytes));
    Report report;
    CHECK(report.open(file).value == c.opening.value);
    DSRecordStore record;
    if (!c.opening) CHECK(report.sets[0]->ReadRecord(0, record).value == c.reading.value);
  }
}

TEST_CASE("Nothing is written that offsets and counts could not tell") {
  QMMemFile target;
  PiecePlace piece;
  // Five more bytes reach the largest 32-bit offset, so the compressed bytes would end beyond it.
  piece.where.start = UINT32_MAX - 5;
  RecordCompressor compressor(target, piece);
  CHECK(compressor.CompressBytes(RecordBytes(100)) == error::diskFull);
  // The piece now has kMostPages blocks, so a further page must be refused.
  piece.blocks.resize(kMostPages);
  CHECK(compressor.CompressPages(1, {}) == error::notSupported);
}
