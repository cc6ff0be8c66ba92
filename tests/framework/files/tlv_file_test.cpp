/*
 * Writes records of tag, length and data to a disk file and to a stream in a storage, reads them
 * back, and then feeds hand-made bytes to the readers. The disk and memory versions go through the
 * same checks and differ in what they call a header that is cut short. The position is asked for
 * after many calls, because a reader that fails must leave it at the start of the record.
 */
#include "framework/files/tlv_file.h"

#include <sys/stat.h>

#include "framework/base/error.h"
#include "framework/files/memory_file.h"
#include "platform/storage/storage.h"
#include "support/folder.h"

using namespace vr;
using namespace std::string_literals;

static std::unique_ptr<QMTLVFile> overMemory(std::string bytes) {
  std::unique_ptr<QMTLVFile> file;
  REQUIRE(!QMOpenMemoryTLVFile(std::move(bytes), file));
  return file;
}
// Puts the disk reader over bytes in memory, so that damaged records need no real file.
static std::unique_ptr<QMTLVFile> overFile(std::string bytes) {
  return std::make_unique<QMTLVDiskFile>(std::make_unique<QMMemFile>(std::move(bytes)));
}
// A seek by zero from the current place moves nothing and reports where the file stands.
static uint64_t positionOf(QMTLVFile& file) {
  uint64_t position = 0;
  CHECK(!file.Seek(0, CFile::current, position));
  return position;
}

TEST_CASE("Records are written and found again on disk and in reports") {
  TestFolder folder;
  std::string path = folder / "records";
  ComPtr<IStorage> storage;
  REQUIRE(StgCreateInMemory(storage) == S_OK);
  std::unique_ptr<QMTLVFile> file;
  for (bool onDisk : {true, false}) {
    REQUIRE(!(onDisk ? QMOpenDiskFile(path, CFile::modeReadWrite | CFile::modeCreate, file)
                     : QMCreateStreamTLVFile(*storage, "Records", file)));
    CHECK(!file->WriteRecord(1, "abc"));
    CHECK(!file->WriteRecord(0x1234, ""));
    CHECK(!file->WriteRecord(3, std::string(QMTLVFile::kMostData, 'x')));
    // One byte over the limit and a tag of zero are refused without leaving anything in the file:
    // the end position checked below counts three records.
    CHECK(file->WriteRecord(4, std::string(QMTLVFile::kMostData + 1, 'x')) == error::invalidTlvRecord);
    CHECK(file->WriteRecord(0, "") == error::invalidTlvRecord);
    CHECK(!QMCloseAndDelete(std::move(file)));

    REQUIRE(!(onDisk ? QMOpenDiskFile(path, CFile::modeRead, file)
                     : QMOpenStreamTLVFile(*storage, "Records", file)));
    uint16_t tag, length;
    std::string data;
    CHECK(!file->SkipToTag(0x1234));
    // The first record takes 4 bytes of header and 3 of data, so the second starts at 7. The
    // search stops before its header, where ReadRecord needs to begin.
    CHECK(positionOf(*file) == 7);
    CHECK(!file->ReadRecord(tag, data));
    CHECK(tag == 0x1234);
    CHECK(data == "");
    CHECK(!file->PeekRecordHeader(tag, length));
    CHECK(tag == 3);
    CHECK(length == QMTLVFile::kMostData);
    CHECK(!file->SkipRecord());
    CHECK(file->ReadRecord(tag, data) == error::endOfFile);
    CHECK(positionOf(*file) == 7 + 4 + 4 + QMTLVFile::kMostData);
    CHECK(!QMCloseAndDelete(std::move(file)));
  }
  // Tag and length take two bytes each, low byte first: 0x1234 is stored as 34 12.
  CHECK(readFile(path).substr(0, 12) == "\1\0\3\0abc\x34\x12\0\0\3"s);
  CHECK(QMOpenDiskFile(folder / "missing", CFile::modeRead, file) == error::fileNotFound);
  // Opening a pipe for reading normally waits for a writer; here it must come back with a refusal.
  REQUIRE(mkfifo((folder / "pipe").c_str(), 0600) == 0);
  CHECK(QMOpenDiskFile(folder / "pipe", CFile::modeRead, file) == error::accessDenied);
  CHECK(!file);
}

TEST_CASE("What is no record is refused, and the position stays") {
  const struct {
    std::string bytes;
    // A header of 1 to 3 bytes is the end of the file to the disk reader but a damaged record in
    // memory. The last case claims 0xFFF1 bytes and has 70000, so it is refused for its length and
    // not for missing data.
    ErrorCode inFile, inMemory;
  } cases[] = {
      {"", error::endOfFile, error::endOfFile},
      {"\1", error::endOfFile, error::invalidTlvRecord},
      {"\1\0\0"s, error::endOfFile, error::invalidTlvRecord},
      {"\1\0\0\0"s, {}, {}},
      {"\1\0\2\0"s, error::invalidTlvRecord, error::invalidTlvRecord},
      {"\1\0\2\0a"s, error::invalidTlvRecord, error::invalidTlvRecord},
      {"\1\0\2\0ab"s, {}, {}},
      {"\0\0\0\0"s, error::invalidTlvRecord, error::invalidTlvRecord},
      {"\1\0\xF1\xFF"s + std::string(70000, 'x'), error::invalidTlvRecord, error::invalidTlvRecord},
  };
  for (auto& c : cases) {
    CAPTURE(c.bytes.size());
    for (bool inMemory : {false, true}) {
      auto file = inMemory ? overMemory(c.bytes) : overFile(c.bytes);
      ErrorCode code = inMemory ? c.inMemory : c.inFile;
      uint16_t tag, length;
      std::string data;
      CHECK(file->PeekRecordHeader(tag, length) == code);
      CHECK(positionOf(*file) == 0);
      CHECK(file->SkipToTag(1) == code);
      CHECK(positionOf(*file) == 0);
      CHECK(file->ReadRecord(tag, data) == code);
      CHECK(positionOf(*file) == (code ? 0 : c.bytes.size()));
    }
  }
  auto file = overMemory("\1\0\0\0"s);
  CHECK(file->WriteRecord(1, "a") == error::notImplemented);
}

TEST_CASE("Records fill the places that their readers have") {
  const struct {
    uint16_t tag;
    size_t stored, room;
    // ReadFixedRecord needs at least as many bytes stored as there is room for; ReadVarRecord also
    // takes fewer. Both accept a record that is longer than the room.
    ErrorCode fixed, variable;
  } cases[] = {
      {5, 6, 4, {}, {}},
      {5, 3, 4, error::invalidTlvRecord, {}},
      {6, 4, 4, error::invalidTlvRecord, error::invalidTlvRecord},
      {5, 0, 0, {}, {}},
      {5, 0, 1, error::invalidTlvRecord, {}},
      {5, 25, 10, {}, {}},
  };
  for (auto& c : cases) {
    CAPTURE(c.stored);
    std::string data = std::string("abcdefghijklmnopqrstuvwxyz").substr(0, c.stored);
    std::string bytes = {char(c.tag), 0, char(c.stored), 0}, untouched(c.room, '-');
    for (bool fixed : {true, false}) {
      auto file = overMemory(bytes + data);
      std::string place = untouched;
      size_t length = c.stored;
      ErrorCode expected = fixed ? c.fixed : c.variable;
      CHECK((fixed ? file->ReadFixedRecord(5, place.data(), c.room)
                   : file->ReadVarRecord(5, place.data(), c.room, length)) == expected);
      CHECK(length == c.stored);
      std::string filled = data.substr(0, c.room);
      // With 3 bytes stored and room for 4, the variable reader leaves abc and one dash; a refused
      // read leaves the dashes as they were.
      CHECK(place == (expected ? untouched : filled + untouched.substr(filled.size())));
      // Bytes that did not fit are passed over too: 6 stored with room for 4 still move the
      // position by 10.
      CHECK(positionOf(*file) == (expected ? 0 : 4 + c.stored));
    }
  }
}
