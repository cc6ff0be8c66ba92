/*
 * Tests a buffered file against a plain one by doing the same random steps to both and comparing
 * place, length and bytes. The file behind the buffer can be told to fail one call, and the step
 * is then repeated, which must lose and double nothing. Sweeping that failure over the calls of a
 * run covers the points where the buffer touches its file. Shorter cases then fix the rules for
 * changing the file or size and for copying.
 */
#include "framework/files/file_buffer.h"

#include <random>

#include "framework/base/error.h"
#include "framework/files/memory_file.h"
#include "read_some.h"

using namespace vr;

namespace {

// Meets a full disk once: the call after so many others fails, and if it writes, after half of the bytes.
class FailingFile : public QMMemFile {
 public:
  using QMMemFile::Seek;
  int callsLeft = -1;  // negative: none fails

  ErrorCode Read(void* to, size_t count, size_t& got) override {
    got = 0;
    return fails() ? error::hardwareError : QMMemFile::Read(to, count, got);
  }
  ErrorCode Write(const void* from, size_t count) override {
    if (!fails()) return QMMemFile::Write(from, count);
    // Half of the bytes get through and move the file's place, so the buffer cannot take a failed
    // write as one that did nothing.
    CHECK(!QMMemFile::Write(from, count / 2));
    return error::diskFull;
  }
  ErrorCode Seek(int64_t offset, int origin, uint64_t& position) override {
    return fails() ? error::hardwareError : QMMemFile::Seek(offset, origin, position);
  }
  ErrorCode GetLength(uint64_t& length) override {
    return fails() ? error::hardwareError : QMMemFile::GetLength(length);
  }

 private:
  // Counts down to one failure and then stays at -1: with 2, two calls pass, the third fails and
  // later ones pass again.
  bool fails() { return callsLeft >= 0 && callsLeft-- == 0; }
};

// Does the same to a plain file and to one behind a buffer, and compares all that can be seen. Whatever fails
// is done once more.
class Comparison {
 public:
  Comparison(size_t bufferSize, uint32_t seed) : random_(seed), buffer_(file, bufferSize) {}

  void run(int steps) {
    for (int i = 0; i < steps; ++i) {
      switch (below(8)) {
        case 0:
        case 1:
        // Mostly under 12 bytes and at times up to 79, so that pieces fall both below and above
        // the small buffer sizes.
        case 2: write(below(below(8) ? 12 : 80)); break;
        case 3:
        case 4: read(below(below(8) ? 12 : 80)); break;
        case 5: seek(int64_t(below(200)), CFile::begin); break;
        case 6: seek(int64_t(below(40)) - 20, below(2) ? CFile::current : CFile::end); break;
        case 7: twice([&] { return buffer_.Flush(); }); break;
      }
      uint64_t position = 0, plainPosition = 0, length = 0, plainLength = 0;
      // This has no second try, so the buffer must know its place without a file call that may
      // fail.
      CHECK(!buffer_.GetPosition(position));
      CHECK(!plain_.GetPosition(plainPosition));
      twice([&] { return buffer_.GetLength(length); });
      CHECK(!plain_.GetLength(plainLength));
      REQUIRE(position == plainPosition);
      REQUIRE(length == plainLength);
    }
    // Close writes what is still held, so the bytes can be compared only after it.
    twice([&] { return buffer_.Close(); });
    REQUIRE(file.GetBytes() == plain_.GetBytes());
  }

  // Must be declared before buffer_, which is built on it and has to be destroyed first.
  FailingFile file;

 private:
  size_t below(size_t end) { return random_() % end; }
  template <class F>
  void twice(F work) {
    // One failure is armed at most, so the second try has to succeed. A step that fails twice has
    // not recovered.
    if (work()) REQUIRE(!work());
  }
  void write(size_t count) {
    std::string bytes(count, 0);
    for (char& c : bytes) c = char('a' + below(26));
    CHECK(!plain_.Write(bytes.data(), count));
    twice([&] { return buffer_.Write(bytes.data(), count); });
  }
  void read(size_t count) {
    std::string expected(count, 0), bytes(count, 0);
    size_t got = 0, done = 0;
    ErrorCode e = plain_.Read(expected.data(), count, got);
    // The plain file may answer endOfFile for a short read. The buffer may not: its read runs
    // through twice, where a repeated error would fail the test.
    CHECK((!e || e == error::endOfFile));
    twice([&] {
      size_t some;
      ErrorCode failed = buffer_.Read(&bytes[done], count - done, some);
      // A failed read may already have delivered something, so the second try goes on behind it.
      // Starting over would shift the data.
      done += some;
      return failed;
    });
    REQUIRE(done == got);
    REQUIRE(bytes == expected);
  }
  void seek(int64_t offset, int origin) {
    uint64_t expected = 0, position = 0;
    bool possible = !plain_.Seek(offset, origin, expected);
    if (!possible) {
      // An impossible seek must be refused here too, and run() then checks that the place did not
      // move.
      CHECK(buffer_.Seek(offset, origin));
      return;
    }
    twice([&] { return buffer_.Seek(offset, origin, position); });
    REQUIRE(position == expected);
  }

  std::minstd_rand random_;
  QMMemFile plain_;
  QMFileBuffer buffer_;
};

constexpr size_t kSizes[] = {0, 1, 2, 7, 16, 50, 1000};

}  // namespace

TEST_CASE("A buffered file is like a plain one") {
  for (size_t size : kSizes) {
    for (uint32_t seed = 1; seed <= 20; ++seed) {
      CAPTURE(size);
      CAPTURE(seed);
      Comparison(size, seed).run(1000);
    }
  }
}

TEST_CASE("A buffer loses nothing when one call on its file fails") {
  for (size_t size : kSizes) {
    int step = 0;
    for (bool failed = true; failed; ++step) {
      CAPTURE(size);
      CAPTURE(step);
      Comparison files(size, 7);
      files.file.callsLeft = step;
      files.run(200);
      // A count that was not used up means that the run made fewer calls than step, so all its
      // calls have had their turn. The seed is fixed, so up to the failure each run makes the same
      // calls.
      failed = files.file.callsLeft < 0;
    }
    // Guards against a sweep that ended early and so tested little.
    CHECK(step > 200);
  }
}

TEST_CASE("A buffer changes its file, its size and lets go without losing bytes or its place") {
  QMMemFile one("0123456789"), other("abcdef");
  CHECK(!one.Seek(2));
  QMFileBuffer buffer(one, 4);  // begins where the file stands
  CHECK(!buffer.Write("x", 1));
  // The held "x" must survive the change of size, and "y" must follow it at offset 3.
  CHECK(!buffer.SetBufferSize(8));
  CHECK(!buffer.Write("y", 1));
  CHECK(readSome(buffer, 3) == "456");
  // The buffer may have read ahead of "456"; without buffering, reading must still go on at 7.
  CHECK(!buffer.SetBufferSize(0));
  CHECK(readSome(buffer, 10) == "789");
  CHECK(readSome(buffer, 10) == "");
  CHECK(!buffer.Write("z", 1));
  // Changing the file writes the held "z" to the old one first, and attaching null does the same
  // for "w".
  CHECK(!buffer.Attach(&other));
  CHECK(one.GetBytes() == "01xy456789z");
  CHECK(!buffer.Write("w", 1));
  CHECK(!buffer.Attach(nullptr));
  CHECK(other.GetBytes() == "wbcdef");
  CHECK(buffer.Write("w", 1) == error::invalidFileHandle);
  CHECK(buffer.SetLength(0) == error::notImplemented);
}

TEST_CASE("A buffer copies from its place to that of another file") {
  const struct {
    size_t size;
    uint64_t count;
    const char* copied;
    ErrorCode code;
  } cases[] = {{3, 4, "ab2345", {}}, {0, 8, "ab23456789", {}}, {3, 20, "ab23456789", error::endOfFile}};
  for (auto& c : cases) {
    QMMemFile file("0123456789"), target("abcdef");
    CHECK(!target.Seek(2));
    QMFileBuffer from(file, c.size);
    CHECK(!from.Seek(2));
    CHECK(from.CopyTo(target, c.count) == c.code);
    CHECK(target.GetBytes() == c.copied);
    // The buffer's place moves by what was copied: from 2, four bytes lead to "6", while the other
    // counts lead to the end.
    CHECK(readSome(from, 1) == (c.count == 4 ? "6" : ""));
  }
}
