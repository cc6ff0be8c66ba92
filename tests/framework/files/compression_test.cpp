/*
 * Runs data through the two compressed formats, implode and deflate, and back. Sources and sinks
 * are callbacks for the plain functions, while the stream and copier classes work on files. Test
 * data come from generators with fixed seeds, so a failure repeats. Besides the round trip, the
 * cases check damaged input, bounds on the output, full disks, progress and cancelling, and how a
 * writer reserves room in its file.
 */
#include <random>

#include "framework/files/deflate.h"
#include "framework/files/implode.h"
#include "support/hex.h"
#include "support/limited_file.h"

using namespace vr;

namespace {

// The callback keeps its own view and shortens it by what it handed out; got == 0 with code 0
// means the end. The bytes are not owned, so they must outlive the calls. A small piece forces
// short reads, whatever room the caller offers.
ByteSource sourceOver(std::string_view bytes, size_t piece = SIZE_MAX) {
  return [=](void* to, size_t room, size_t& got) mutable -> ErrorCode {
    bytes.remove_prefix(got = bytes.copy(static_cast<char*>(to), std::min(room, piece)));
    return 0;
  };
}
// Clears the string at once, when the sink is made, so one string can serve several runs. The sink
// refers to the caller's string, which must outlive it.
ByteSink sinkInto(std::string& bytes) {
  bytes.clear();
  return [&](const void* from, size_t count) -> ErrorCode {
    bytes.append(static_cast<const char*>(from), count);
    return 0;
  };
}

// Noise, and repetitions of all lengths from near and far.
std::string sample(size_t length) {
  std::minstd_rand random(1);
  std::string bytes;
  while (bytes.size() < length) {
    bytes += char(random());
    // Distances run from 1 to at most 8192, or to the start of the data, and so also beyond 4096,
    // the largest window used here. Copying byte by byte lets a run overlap itself: distance 1
    // repeats the last byte.
    const size_t distance = random() % std::min<size_t>(bytes.size(), 2 << random() % 13) + 1;
    for (size_t n = random() % (1 << random() % 11); n; --n) bytes += bytes[bytes.size() - distance];
  }
  return bytes.substr(0, length);
}
std::string noise(size_t length) {
  // The generator has its default seed, so equal lengths give equal bytes, and a shorter result is
  // the beginning of a longer one.
  std::string bytes(length, 0);
  std::generate(bytes.begin(), bytes.end(), std::mt19937());
  return bytes;
}

std::string deflated(std::string_view data) {
  std::string bytes;
  REQUIRE(!deflateAll(sourceOver(data), sinkInto(bytes)));
  return bytes;
}
std::string imploded(std::string_view data) {
  QMMemFile source{std::string(data)}, target;
  REQUIRE(!QMCompressedStream(&source, &target).Compress());
  return target.GetBytes();
}

}  // namespace

TEST_CASE("Implode: known data have their bytes, both ways") {
  const struct {
    const char* data;
    ImplodeLiterals literals;
    const char* bytes;
  } cases[] = {
      {"AIAIAIAIAIAIA", ImplodeLiterals::Plain, "00 04 82 24 25 8F 80 7F"},
      {"", ImplodeLiterals::Coded, "01 04 01 FF"},
      {"A", ImplodeLiterals::Coded, "01 04 E2 80 7F"},
      {"report", ImplodeLiterals::Coded, "01 04 9A 4D D2 35 25 E0 1F"},
  };
  for (auto& c : cases) {
    std::string result;
    // With 1024 as the window the second byte is 04, and the first is 00 for Plain and 01 for
    // Coded. The stream class, which is given neither, writes 00 06 below.
    CHECK(!implode(sourceOver(c.data), sinkInto(result), c.literals, 1024));
    CHECK(hexOf(result) == c.bytes);
    CHECK(!explode(sourceOver(bytesOfHex(c.bytes)), sinkInto(result)));
    CHECK(result == c.data);
  }
  CHECK(hexOf(imploded("")) == "00 06 01 FF");
}

TEST_CASE("Implode: long data come back with every window, from pieces of any size") {
  for (const std::string& data : {sample(300'000), noise(100'000), std::string(200'000, 0)})
    for (auto literals : {ImplodeLiterals::Plain, ImplodeLiterals::Coded})
      for (auto [window, piece] : {std::pair<int, size_t>{1024, 1}, {2048, 777}, {4096, SIZE_MAX}}) {
        std::string packed, result;
        REQUIRE(!implode(sourceOver(data, piece), sinkInto(packed), literals, window));
        REQUIRE(!explode(sourceOver(packed, piece), sinkInto(result)));
        // The inner parentheses make this a plain bool for the test framework, which would
        // otherwise print both long strings on a failure.
        CHECK((result == data));
      }
  const std::string window = noise(4096);
  // Noise hardly shrinks, so the second half can cost under 40 bytes only if it is copied from
  // exactly 4096 bytes back, the far edge of the window.
  CHECK(imploded(window + window).size() < imploded(window).size() + 40);
  std::string none;
  CHECK(implode(sourceOver(""), sinkInto(none), ImplodeLiterals::Plain, 3072) == error::notSupported);
}

TEST_CASE("Compressed data that are damaged or cut answer 14594") {
  std::vector<std::string> cases;
  for (auto hex :
       {"02 04 01 FF", "00 03 01 FF", "00 07 01 FF", "00 04 25 8F 80 7F" /* copies from nothing */})
    cases.push_back(bytesOfHex(hex));
  // Takes all proper beginnings of a good stream, the empty one included. The whole stream is left
  // out because it would succeed.
  for (const std::string& whole : {imploded(sample(2000)), deflated(sample(2000))})
    for (size_t length = 0; length < whole.size(); ++length) cases.push_back(whole.substr(0, length));
  for (auto& bytes : cases) {
    QMMemFile source(bytes), target;
    CHECK(QMCompressedStream().Decompress(&source, &target) == ErrorCode(14594));
  }
}

TEST_CASE("A compressed stream appends either format, up to a bound") {
  const std::string data = sample(200'000);
  for (const std::string& packed : {imploded(data), deflated(data)}) {
    for (size_t most : {data.size(), data.size() - 1}) {
      QMMemFile source("head" + packed), target("kept");
      REQUIRE(!source.Seek(4));
      // Null stands for the source given to the constructor, which is read from its place behind
      // "head". A bound equal to the data's length still succeeds; one byte less gives memoryFull,
      // but the bytes up to the bound are written.
      CHECK(QMCompressedStream(&source).Decompress(nullptr, &target, true, UINT32_MAX, most) ==
            (most < data.size() ? error::memoryFull : 0));
      CHECK((target.GetBytes() == "kept" + data.substr(0, most)));
    }
    QMMemFile source(packed);
    LimitedFile full(1000);
    CHECK(QMCompressedStream(&source, &full).Decompress() == error::diskFull);
  }
  QMMemFile source(data);
  LimitedFile full(10);
  // With no target the answer is invalidFileHandle, whereas a target that is too small answers
  // diskFull.
  CHECK(QMCompressedStream(&source).Compress() == error::invalidFileHandle);
  CHECK(QMCompressedStream(&source, &full).Compress() == error::diskFull);
}

TEST_CASE("Deflate: a stretch of a file goes into another and back") {
  CHECK(hexOf(deflated("")) == "78 5E 03 00 00 00 00 01");
  const std::string data = noise(100'000) + sample(200'000);
  // The stretch starts at 3, so the last length reaches exactly to the end of the data.
  for (size_t length : {size_t(0), size_t(1), QMDeflateCopier::kChunk, data.size() - 3}) {
    QMMemFile source(data), packed("xx"), target("kept");
    QMDeflateCopier copier;
    uint64_t packedLength;
    // The seek must come first, since the packed bytes are written at the file's place, behind
    // "xx". That is why the packed stretch starts at 2 below.
    REQUIRE((!packed.SeekToEnd() && !copier.Compress(&source, 3, length, packed, packedLength)));
    CHECK(packedLength + 2 == packed.GetBytes().size());
    CHECK(copier.GetDone() == length);
    CHECK(!copier.Decompress(&packed, 2, packedLength, target, UINT64_MAX));
    CHECK(copier.GetExpandedLength() == length);
    CHECK((target.GetBytes() == "kept" + data.substr(3, length)));
    // A packed stretch that is one byte short fails even though the bound on the output is large
    // enough.
    CHECK(copier.Decompress(&packed, 2, packedLength - 1, target, length) == error::memoryFull);
    // Asks for one byte more than the source still has from that offset.
    CHECK(copier.Compress(&source, data.size() - length, length + 1, packed, packedLength) ==
          error::memoryFull);
  }
}

TEST_CASE("Deflate: a derived copier gives the data, and may cancel") {
  struct Listener : DSReadProgressListener {
    void OnProgress(uint64_t done, uint64_t total, int32_t argument, int32_t) override {
      calls.push_back({done, total, uint64_t(argument)});
    }
    std::vector<std::array<uint64_t, 3>> calls;
  } listener;
  // Makes its own data when it has no source: Compress gets null, so ReadSource fills the room
  // with the filler 'z'. Decompress has a source and goes to the base class.
  struct Copier : QMDeflateCopier {
    using QMDeflateCopier::QMDeflateCopier;
    uint64_t GetSourceLength() override { return 1 << 20; }
    size_t ReadSource(void* to, size_t count, int32_t filler) override {
      if (HasSource()) return QMDeflateCopier::ReadSource(to, count, filler);
      memset(to, filler, count);
      return count;
    }
    // Says yes from the third question on. Nothing resets the count, so questions asked during
    // Compress would count for Decompress too.
    bool IsCancelled() override { return ++asked > 2; }
    int asked = 0;
  } copier(&listener, 42);
  QMMemFile packed, target;
  uint64_t length;
  REQUIRE(!copier.Compress(nullptr, 0, 0, packed, length, 'z'));
  CHECK(listener.calls.at(0) == std::array<uint64_t, 3>{64512, 1 << 20, 42});
  // A length of 1 << 20 makes 17 chunks of 64512 bytes, yet the listener hears fewer than ten
  // reports.
  CHECK(listener.calls.size() < 10);
  CHECK(copier.Decompress(&packed, 0, length, target, 1 << 20, true) == error::userCancelled);
  // What was expanded before the cancelling stays in the target.
  CHECK((target.GetBytes() == std::string(64512, 'z')));
}

TEST_CASE("A growing writer reserves in steps and leaves the true length") {
  const struct {
    QMGrowingFileWriter::Growth growth;
    size_t bytes;
    std::vector<uint64_t> lengths;
  } cases[] = {
      {{}, 10'000, {}},
      {{.first = 50'000}, 10'000, {50'000, 10'000}},
      {{.first = 50'000}, 0, {}},
      {{.step = 1, .growing = false}, 10'000, {4096, 8192, 12'288, 10'000}},
      {{.step = 131'072}, 400'000, {131'072, 327'680, 622'592, 400'000}},
      {{.step = 10'000, .cap = 12'000}, 30'000, {10'000, 22'000, 34'000, 30'000}},
  };
  for (auto& c : cases) {
    LimitedFile file;
    const std::string data = noise(c.bytes);
    QMGrowingFileWriter writer(file, 0, c.growth);
    for (size_t at = 0; at < c.bytes; at += 1000) REQUIRE(!writer.Write(&data[at], 1000));
    CHECK(!writer.Finish());
    // The file notes the lengths it was set to. A step of 1 is raised to 4096, and growing steps
    // rise by half: 131072, then 196608, then 294912. With a cap of 12000 the second step of 15000
    // is cut to 12000. Finish sets the true length last, and if nothing was reserved it sets none.
    CHECK(file.lengths == c.lengths);
    CHECK((file.GetBytes() == data));
  }
}

TEST_CASE("A growing writer keeps the order of small and large pieces, and tells what it could not write") {
  LimitedFile file(12);
  QMGrowingFileWriter writer(file, 4, {});
  for (std::string_view piece : {"ab", "cdefg", "hi", "jkl", "m"})
    CHECK(!writer.Write(piece.data(), piece.size()));
  // The pieces make 13 bytes and the file takes 12. The writes succeed because the last bytes are
  // still held; Finish has to write "jklm" and is the first to tell. Callers must therefore check
  // its answer.
  CHECK(writer.Finish() == error::diskFull);
  CHECK(file.GetBytes() == "abcdefghi");
}
