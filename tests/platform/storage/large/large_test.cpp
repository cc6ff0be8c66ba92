// Streams that do not fit into memory. They lie in a program of their own, because they take some seconds.
#include <sys/resource.h>

#include "platform/storage/storage.h"
#include "support/folder.h"

using namespace vr;

namespace {

constexpr uint64_t kGigabyte = uint64_t(1) << 30;
constexpr uint32_t kMode = STGM_READWRITE | STGM_SHARE_EXCLUSIVE | STGM_TRANSACTED;

// The peak does not fall again, so a later value minus an earlier one shows how far memory rose
// above the earlier peak.
size_t peakMemory() {  // in kB
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return size_t(usage.ru_maxrss);
}

// Writes its own position at each of them.
void mark(IStream& stream, std::initializer_list<uint64_t> positions) {
  for (uint64_t at : positions) {
    // Writing beyond the end makes the stream grow, so a huge stream costs only a few writes.
    REQUIRE(stream.Seek(int64_t(at), STREAM_SEEK_SET) == S_OK);
    // A mark is 8 bytes long, so positions must lie at least 8 apart.
    REQUIRE(stream.Write(&at, sizeof at) == S_OK);
  }
}
// As a mark holds its own position, bytes that come from another place show up.
void checkMarks(IStream& stream, std::initializer_list<uint64_t> positions) {
  for (uint64_t at : positions) {
    uint64_t found = 0;
    CHECK(stream.Seek(int64_t(at), STREAM_SEEK_SET) == S_OK);
    CHECK(stream.Read(&found, sizeof found) == S_OK);
    CHECK(found == at);
  }
}

}  // namespace

TEST_CASE("a stream of 1 GB is written, copied, committed and read in little memory") {
  TestFolder files;
  ComPtr<IStorage> root;
  ComPtr<IStream> stream, copy;
  // The mark at 65530 crosses the border at 65536, and the last one ends at exactly 1 GB, which
  // gives the stream its size.
  auto marks = {uint64_t(0), uint64_t(65530), kGigabyte / 2, kGigabyte - 8};
  size_t before = peakMemory();
  REQUIRE(StgCreateDocfile(files / "a", kMode | STGM_CREATE, root) == S_OK);
  REQUIRE(root->CreateStream("Large", kMode & ~STGM_TRANSACTED, stream) == S_OK);
  mark(*stream, marks);
  REQUIRE(root->CreateStream("Copy", kMode & ~STGM_TRANSACTED, copy) == S_OK);
  // mark leaves the position at the end, where CopyTo would find nothing to copy.
  REQUIRE(stream->Seek(0, STREAM_SEEK_SET) == S_OK);
  uint64_t written = 0;
  CHECK(stream->CopyTo(*copy, UINT64_MAX, nullptr, &written) == S_OK);
  CHECK(written == kGigabyte);
  REQUIRE(root->Commit() == S_OK);
  checkMarks(*stream, marks);
  checkMarks(*copy, marks);
  // The mode is exclusive, so the file must be let go before it can be opened again.
  root = nullptr;
  REQUIRE(StgOpenStorage(files / "a", kMode, root) == S_OK);
  REQUIRE(root->OpenStream("Copy", STGM_READ, copy) == S_OK);
  checkMarks(*copy, marks);
#ifndef __SANITIZE_ADDRESS__  // which keeps what was freed
  // The values are in kB, so the limit is 32 MB, against 2 GB of streams.
  CHECK(peakMemory() - before < 32 * 1024);
#endif
  MESSAGE("memory: ", (peakMemory() - before) / 1024, " MB");
  CHECK(outputOf({"gsf", "list", files / "a"}).find("1073741824 Large") != std::string::npos);
  // The last mark is 2^30 - 8 = 0x3FFFFFF8, stored with its lowest byte first. The length is given
  // because the text holds zeros.
  CHECK(outputOf({"sh", "-c", "gsf cat $0 Large | tail -c 8", files / "a"}) ==
        std::string("\xF8\xFF\xFF\x3F\0\0\0\0", 8));
}

TEST_CASE("a stream of 1 GB that gsf wrote") {
  TestFolder files;
  // 1073741820 bytes and the 4 of the word make exactly 1 GB.
  outputOf({"sh", "-c",
            "cd $0; truncate -s 1073741820 large; printf last >>large; gsf createole a large; rm large",
            files.path});
  ComPtr<IStorage> root;
  ComPtr<IStream> stream;
  REQUIRE(StgOpenStorage(files / "a", kMode, root) == S_OK);
  REQUIRE(root->OpenStream("large", STGM_READ, stream) == S_OK);
  char last[8] = {};
  uint32_t got = 0;
  CHECK(stream->Seek(-4, STREAM_SEEK_END) == S_OK);
  // Asks for 8 bytes where 4 are left; the read succeeds and got tells how many came.
  CHECK(stream->Read(last, sizeof last, &got) == S_OK);
  CHECK(std::string(last, got) == "last");
}

TEST_CASE("beyond 2 GB a file has larger sectors") {
  TestFolder files;
  ComPtr<IStorage> root;
  ComPtr<IStream> stream;
  // around the sector before 2 GB, which belongs to nobody
  auto marks = {
      uint64_t(0),       2 * kGigabyte - 12288 - 4, 2 * kGigabyte - 8192 - 4, 2 * kGigabyte - 4096 - 4,
      2 * kGigabyte - 4, 2 * kGigabyte + 100000};
  REQUIRE(StgCreateDocfile(files / "a", kMode | STGM_CREATE, root) == S_OK);
  REQUIRE(root->CreateStream("First", kMode & ~STGM_TRANSACTED, stream) == S_OK);
  // Four of the marks begin 4 bytes before a multiple of 4096 and so lie across two sectors. The
  // last ends at 2147483648 + 100000 + 8 = 2147583656, the size that the script prints.
  mark(*stream, marks);
  REQUIRE(root->CreateStream("Second", kMode & ~STGM_TRANSACTED, stream) == S_OK);
  mark(*stream, {0, 10000});
  REQUIRE(root->CreateStream("Small", kMode & ~STGM_TRANSACTED, stream) == S_OK);
  mark(*stream, {0, 100});
  REQUIRE(root->Commit() == S_OK);
  checkMarks(*stream, {0, 100});
  // The first round uses the root that has just committed, the second opens the file anew.
  for (bool again : {false, true}) {
    CAPTURE(again);
    stream = nullptr;
    if (again) REQUIRE(StgOpenStorage(files / "a", kMode, root) == S_OK);
    REQUIRE(root->OpenStream("First", STGM_READ, stream) == S_OK);
    checkMarks(*stream, marks);
    REQUIRE(root->OpenStream("Second", STGM_READ, stream) == S_OK);
    checkMarks(*stream, {0, 10000});
    REQUIRE(root->OpenStream("Small", STGM_READ, stream) == S_OK);
    checkMarks(*stream, {0, 100});
  }
  // Version 4 has sectors of 4096 bytes, and the header takes the place of one. Sector 524286
  // therefore begins at 524287 * 4096, just 4096 below 2 GB, and its FAT entry must end a chain.
  writeFile(files / "read.py", R"(
import olefile, sys
ole = olefile.OleFileIO(sys.argv[1], raise_defects=olefile.DEFECT_UNSURE)
assert ole.dll_version == 4 and not ole.parsing_issues, ole.parsing_issues
assert ole.fat[524286] == olefile.ENDOFCHAIN
print(ole.get_size('First'), ole.openstream('Second').read()[10000:], ole.openstream('Small').read()[100:])
)");
  // 10000 is 0x2710, stored as 0x10 and 0x27, which prints as an apostrophe; 100 prints as d.
  CHECK(outputOf({"/usr/bin/python3", files / "read.py", files / "a"}) ==
        "2147583656 b\"\\x10'\\x00\\x00\\x00\\x00\\x00\\x00\" b'd\\x00\\x00\\x00\\x00\\x00\\x00\\x00'\n");
}
