/*
 * Checks that files packed into tagged, compressed records come back whole, and that damage,
 * bounds and failing files are reported as errors. The helpers work in memory: recordsOf packs
 * sources and returns the raw bytes, which a test may cut or alter before opened turns them into a
 * readable record file. Reading goes forward from the current record, so the order of calls
 * matters.
 */
#include "framework/compressed_records.h"

#include "framework/base/error.h"
#include "framework/files/memory_file.h"
#include "support/limited_file.h"

using namespace vr;
using namespace std::string_literals;

namespace {

// The squares written one after another give data that is the same in each run but not a plain
// repetition. The loop may overshoot, so the end is trimmed.
std::string patterned(size_t size) {
  std::string bytes;
  for (uint32_t i = 0; bytes.size() < size; ++i) bytes += std::to_string(i * i);
  bytes.resize(size);
  return bytes;
}

std::string recordsOf(std::initializer_list<std::pair<uint16_t, std::string>> files) {
  auto memory = std::make_unique<QMMemFile>();
  // The reference is taken before the pointer is moved away. It stays valid because records owns
  // the file until the function returns, and the bytes are copied out before that.
  QMMemFile& written = *memory;
  QMTLVDiskFile records(std::move(memory));
  for (const auto& [tag, bytes] : files) {
    QMMemFile source(bytes);
    REQUIRE(!CompressToRecords(records, tag, source));
  }
  return written.GetBytes();
}

std::unique_ptr<QMTLVFile> opened(std::string bytes) {
  std::unique_ptr<QMTLVFile> records;
  REQUIRE(!QMOpenMemoryTLVFile(std::move(bytes), records));
  return records;
}

}  // namespace

TEST_CASE("Files of any length follow each other in one record file") {
  // A piece has 32760 bytes.
  for (size_t size : {1, 32759, 32760, 32761, 65520, 200000}) {
    const std::string first = patterned(size);
    auto records = opened(recordsOf({{7, first}, {8, "second"}}));
    int count = 0;
    // Peeking leaves the record in place, so SkipRecord is what moves on. The loop ends at the
    // record with tag 8.
    for (uint16_t tag, length; !records->PeekRecordHeader(tag, length) && tag == 7; ++count)
      CHECK(!records->SkipRecord());
    // This is the size divided by 32760 and rounded up: 32760 bytes need one record, 32761 need
    // two.
    CHECK(count == int((size + 32759) / 32760));
    // Counting has moved past the first file, so the position must go back to the start.
    uint64_t position;
    REQUIRE(!records->Seek(0, CFile::begin, position));

    QMMemFile target, next;
    // The failed call must neither consume a record nor write to the target, because the next line
    // uses both.
    CHECK(DecompressRecordsToFile(*records, 8, target) == error::endOfFile);  // Another file comes first.
    CHECK(!DecompressRecordsToFile(*records, 7, target));
    CHECK(target.GetBytes() == first);
    CHECK(!DecompressRecordsToFile(*records, 8, next));
    CHECK(next.GetBytes() == "second");
  }
  // A source without bytes leaves no record at all, not an empty one.
  CHECK(recordsOf({{7, ""}}).empty());
}

TEST_CASE("A file in records that is cut, damaged or too long is an error") {
  const std::string whole = recordsOf({{7, patterned(40000)}});
  // A record starts with a header of four bytes, whose last two hold the length with the low byte
  // first. The 40000 bytes make two records, of 32760 and 7240 bytes before compression.
  const size_t secondRecord = 4 + uint8_t(whole[2]) + 256 * uint8_t(whole[3]);
  std::string damaged = whole;
  damaged[secondRecord + 4] = 9;  // no way to store literals
  const struct {
    std::string bytes;
    uint64_t mostBytes;
    ErrorCode expected;
  } cases[] = {
      {whole, 40000, 0},
      {whole, 39999, error::memoryFull},
      {damaged, 40000, error::memoryFull},
      {whole.substr(0, whole.size() - 1), 40000, error::invalidTlvRecord},
      {whole.substr(0, secondRecord + 2), 40000, error::invalidTlvRecord},
      {whole.substr(0, secondRecord), 40000, 0},                // The length is not stored.
      {whole.substr(0, secondRecord) + "\7\0\0\0"s, 40000, 0},  // A record without data ends the file.
      {"\7\0\0\0"s, 40000, error::endOfFile},
      {"", 40000, error::endOfFile},
  };
  // A cut inside a header or inside the data is noticed, but a cut exactly between two records
  // looks like a shorter file and succeeds. Damaged data gives the same error as a file that
  // exceeds its bound by one byte.
  for (const auto& c : cases) {
    QMMemFile target;
    CHECK(DecompressRecordsToFile(*opened(c.bytes), 7, target, {.mostBytes = c.mostBytes}) == c.expected);
  }
  // The target has far less room than the 40000 bytes need, and its write error must reach the
  // caller.
  LimitedFile fullDisk(1000);
  CHECK(DecompressRecordsToFile(*opened(whole), 7, fullDisk) == error::diskFull);
}

TEST_CASE("A source that cannot be read gives no file that looks complete") {
  struct Failing : QMMemFile {
    using QMMemFile::QMMemFile;
    // The error has to come back from CompressToRecords as it is, and must not be mistaken for the
    // end of the source.
    ErrorCode Read(void*, size_t, size_t&) override { return QMSetError(error::diskFull); }
  } source("data");
  QMTLVDiskFile records(std::make_unique<QMMemFile>());
  CHECK(CompressToRecords(records, 7, source) == error::diskFull);
}

TEST_CASE("One record expands into a buffer, up to a bound") {
  const std::string records = recordsOf({{7, "some text"}});
  const struct {
    uint16_t tag;
    size_t mostBytes;
    ErrorCode expected;
    std::string bytes;
  } cases[] = {{7, 9, 0, "some text"}, {7, 8, error::memoryFull, ""}, {8, 9, error::endOfFile, ""}};
  for (const auto& c : cases) {
    // The buffer starts with other contents to show that they are replaced on success and cleared
    // on failure. "some text" has nine bytes, so a bound of nine is just enough and eight is not.
    std::string bytes = "before";
    CHECK(DecompressRecordToBuffer(*opened(records), c.tag, bytes, c.mostBytes) == c.expected);
    CHECK(bytes == c.bytes);
  }
}
