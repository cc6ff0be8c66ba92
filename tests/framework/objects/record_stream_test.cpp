/*
 * Tests a stream of nested, tagged records byte by byte, in both directions. Writes are kept as
 * Action closures, so that tables can nest them; written runs one under given settings and returns
 * the bytes, and Reader takes bytes over and walks through them. Reading means entering or finding
 * a record, taking its value and ending it, which skips whatever was left unread. Later cases turn
 * to damaged data, large trees, failing files and the reuse of results for equal records.
 */
#include "framework/objects/record_stream.h"

#include <random>

#include "support/hex.h"
#include "support/limited_file.h"

using namespace vr;
using namespace std::string_literals;

namespace {

using Stream = QMTSLVStream;
// The four settings are separate bits and can be joined with |. AsInReports sets them all.
enum Settings { Plain = 0, Counted = 1, Versioned = 2, Masked = 4, LongLengths = 8, AsInReports = 15 };
using Action = std::function<ErrorCode(Stream&)>;

void apply(Stream& stream, int settings) {
  stream.PrefixStrings = settings & Counted;
  stream.ForceVersion = settings & Versioned;
  stream.MaskRecords = settings & Masked;
  // The bit works the other way round from the flag: when set, a length takes four bytes even
  // where one was asked for.
  stream.AllowShortLengths = !(settings & LongLengths);
}

// Settings have to be in place before the first header is written, and the flush has to come
// before the bytes are fetched, because the stream buffers them.
std::string written(int settings, const Action& write) {
  QMMemFile file;
  Stream stream(&file, 0x700);
  apply(stream, settings);
  REQUIRE(!write(stream));
  REQUIRE(!stream.Flush());
  return file.GetBytes();
}

// The closure holds copies of its arguments, so it can be stored and run repeatedly. The nested
// writes run between begin and end, from which the stream gets the length. The first error stops
// the rest and leaves the record open.
Action record(uint16_t tag, uint16_t version, int lengthSize, std::vector<Action> value = {}) {
  return [=](Stream& s) {
    if (auto e = s.BeginRecord(tag, version, lengthSize)) return e;
    for (auto& write : value)
      if (auto e = write(s)) return e;
    return s.EndRecord();
  };
}
// T comes from the method's parameter and v is converted to it, so the tables can use plain
// numbers.
template <class T, class U>
Action value(ErrorCode (Stream::*write)(T), U v) {
  return [=](Stream& s) {
    return (s.*write)(T(v));
  };
}
Action raw(std::string bytes) {
  return [=](Stream& s) {
    return s.WriteBytes(bytes.data(), bytes.size());
  };
}
Action text(std::string text, uint8_t charset = 1) {
  return [=](Stream& s) {
    return s.WriteStringInCharset(text, charset);
  };
}
ErrorCode noText(Stream& s) {
  return s.WriteStringOrNull(nullptr);
}

// Owns its file, passed on through TakeFile, and keeps the fields of the last header for the
// checks.
struct Reader : Stream {
  explicit Reader(std::string bytes, uint16_t defaultVersion = 0x700) : Stream(nullptr, defaultVersion) {
    REQUIRE(!TakeFile(std::make_unique<QMMemFile>(std::move(bytes))));
  }
  ErrorCode find(uint16_t wanted, uint16_t newest = 0x701) {
    // The version goes in as the newest one accepted and comes back as the record's own, so it is
    // set anew for each search.
    return FindRecord(wanted, version = newest, kEndOfContents, length);
  }
  ErrorCode enter() { return ReadRecordHeader(tag, version, length); }
  uint16_t tag = 0, version = 0;
  uint32_t length = 0;
};

}  // namespace

TEST_CASE("Records: values and headers have their bytes") {
  const int worked = Counted | Versioned | LongLengths;
  // A header begins with two bytes. The top two bits give the size of the length (0, 1, 2 or 4
  // bytes); the next ones stand for a version, counted texts, masking and a tag in a word of its
  // own. The last ten bits hold a tag up to 0x3FF. F1 23 therefore means four length bytes, a
  // version, counted texts and tag 0x123.
  const struct {
    int settings;
    // Compact forms mark their longer size with the top bit, so 0x1234 becomes 92 34. A number
    // that does not fit beside that bit, such as 0x8000 in a word, or a negative one, is written
    // as 0.
    Action write;
    // A text's count includes its closing 0: 3 for "ab" and 1 for "", which leaves 0 for a null
    // text. A 0 inside a text becomes an underscore, since reading would stop there.
    const char* bytes;
  } cases[] = {
      {Plain, value(&Stream::WriteShort, -2), "FF FE"},
      {Plain, value(&Stream::WriteDWord, 0x01020304), "01 02 03 04"},
      {Plain, value(&Stream::WriteDouble, -2.5), "C0 04 00 00 00 00 00 00"},
      {Plain, value(&Stream::WriteCompactWord, 0x7F), "7F"},
      {Plain, value(&Stream::WriteCompactWord, 0x80), "80 80"},
      {Plain, value(&Stream::WriteCompactWord, 0x1234), "92 34"},
      {Plain, value(&Stream::WriteCompactWord, 0x8000), "00"},
      {Plain, value(&Stream::WriteCompactShort, -5), "00"},
      {Plain, value(&Stream::WriteBool, 0x10003), "03"},
      {Plain, value(&Stream::WriteCompactLong, 5), "00 05"},
      {Plain, value(&Stream::WriteCompactLong, 0x8000), "80 00 80 00"},
      {Plain, value(&Stream::WriteCompactLong, 0x10000), "80 01 00 00"},
      {Plain, value(&Stream::WriteCompactLong, -1), "00 00"},
      {Plain, value(&Stream::WriteCompactULong, 0x80000000), "00 00"},
      {Plain, value(&Stream::WriteCompactRect, Rect{1, -2, 3, 0x8000}), "00 01 00 00 00 03 80 00 80 00"},
      {Counted, text("ab"), "00 00 00 03 61 62 00"},
      {Counted, text(""), "00 00 00 01 00"},
      {Plain, text("M\xFCll"), "4D EF BF BD 6C 6C 00"},  // only the bad byte changes
      {Counted, noText, "00 00 00 00"},
      {Plain, noText, ""},
      {Plain, text("a\0b"s), "61 5F 62 00"},
      {Counted, text("0123456789012345\0"s),
       "00 00 00 12 30 31 32 33 34 35 36 37 38 39 30 31 32 33 34 35 5F 00"},
      {Plain, text("é", 161), "C3 A9 00"},
      {Plain, text("\tA€", kSymbolCharset), "09 EF 81 81 EF 82 80 00"},
      {worked, record(0x65, 0x700, 0), "30 65 07 00"},
      {worked, record(0x123, 0x701, 4, {raw("\3")}), "F1 23 07 01 00 00 00 01 03"},
      {worked, record(1, 0x700, 1), "F0 01 07 00 00 00 00 00"},
      {Plain, record(0x3FF, 0x700, 0), "03 FF"},
      {Plain, record(0x400, 0x700, 0), "04 00 04 00"},
      {Plain, record(1, 0x701, 2, {raw("a")}), "A0 01 07 01 00 01 61"},
      {Masked, record(0x1A5, 0x700, 1, {raw("A")}), "49 A5 01 E4"},
      {Masked, record(0x200, 0x700, 1, {raw("A")}), "4A 00 01 41"},
      {Masked, record(0x210, 0x700, 1, {record(0x105, 0x700, 1, {raw("\0"s)}), raw("\0"s)}),
       "4A 10 05 59 15 11 15 10"},
  };
  // Masking XORs a value with the low byte of its record's tag, once for each masked record around
  // it. In the last case the inner 0 becomes 0 ^ 05 ^ 10 = 15, while the inner header takes only
  // the outer 10. The outermost header stays readable.
  for (auto& c : cases) CHECK(hexOf(written(c.settings, c.write)) == c.bytes);
}

TEST_CASE("Records: only those without a length refuse a value") {
  const struct {
    int lengthSize;
    size_t bytes;
    bool fits;
  } cases[] = {{0, 0, true},     {0, 1, false},    {1, 255, true},   {1, 256, true},
               {2, 65535, true}, {2, 65536, true}, {4, 65536, true}, {3, 0, false}};
  // The size asked for is only a minimum, so 256 bytes under a one-byte length are accepted. A
  // record without a length can hold nothing, and the header has no way to express a size of 3.
  for (auto& c : cases) {
    QMMemFile file;
    Stream stream(&file, 0x700);
    CHECK(record(1, 0x700, c.lengthSize, {raw(std::string(c.bytes, 'x'))})(stream) ==
          (c.fits ? 0 : error::notSupported));
    // After a finished record none is open, so a further end of either kind is refused.
    CHECK(stream.EndRecord() == error::notSupported);
    CHECK(stream.EndReadRecord() == error::notSupported);
  }
}

TEST_CASE("Records: a length grows with its value, and what follows moves on") {
  for (const int settings : {int(Plain), Masked | Versioned | Counted})
    for (const size_t size : {255, 256, 300, 65535, 65536, 200000})
      for (const int lengthSize : {1, 2}) {
        CAPTURE(settings);
        CAPTURE(size);
        const std::string value(size, 'x');
        // The outer length can outgrow its size before the inner one does. With plain settings,
        // one-byte lengths and 255 bytes, the inner record takes 7 + 255 and its neighbour 4, so
        // the outer value has 266 bytes and needs a longer length.
        const auto around =
            record(7, 0x700, lengthSize,
                   {record(0x401, 0x701, lengthSize, {raw(value)}), record(2, 0x700, 1, {raw("y")})});
        Reader reader(written(settings, [&](Stream& s) {
          if (auto e = around(s)) return e;
          return record(3, 0x700, 1, {raw("z")})(s);
        }));
        apply(reader, settings);
        std::string read(size, 0);
        char next = 0;
        REQUIRE(!reader.find(7));
        REQUIRE(!reader.find(0x401));
        CHECK(reader.length == size);
        CHECK(!reader.ReadBytes(read.data(), size));
        CHECK(read == value);
        CHECK(!reader.EndReadRecord());
        REQUIRE(!reader.find(2));
        CHECK((!reader.ReadBytes(&next, 1) && next == 'y'));
        CHECK(!reader.EndReadRecord());
        // Ends record 7. Without this the search for 3 would stay inside it and fail.
        CHECK(!reader.EndReadRecord());
        REQUIRE(!reader.find(3));
        CHECK((!reader.ReadBytes(&next, 1) && next == 'z'));
      }
}

TEST_CASE("Records: found by tag and version") {
  const std::string worked = bytesOfHex("F1 23 07 01 00 00 00 01 03");
  Reader reader(worked);
  uint16_t number = 0;
  // Before the first header there is no record to read from, so even a value that the file could
  // supply is refused.
  CHECK(reader.ReadCompactWord(number) == error::readPastEndOfRecord);
  REQUIRE(!reader.find(0x123));
  CHECK(reader.version == 0x701);
  CHECK(reader.length == 1);
  CHECK(!reader.ReadCompactWord(number));
  CHECK(number == 3);
  CHECK(!reader.EndReadRecord());
  CHECK(reader.find(0x123) == error::endOfFile);
  CHECK(Reader(worked).find(0x123, 0x700) == error::unsupportedVersion);

  for (uint16_t defaultVersion : {0x550, 0x700}) {
    // The bytes announce a tag in its own word and no version, so the stream's default has to come
    // back as the version.
    Reader without(bytesOfHex("04 00 12 34"), defaultVersion);
    CHECK(!without.find(0x1234));
    CHECK(without.version == defaultVersion);
  }
}

TEST_CASE("Records: a search ends before the stop tag, and with the record around it") {
  auto marker = [](uint16_t tag) {
    return record(tag, 0x700, 4, {raw("seven..")});
  };
  // Record 7 holds 140, 141, 101 and 139, and 142 follows after it. The search for 139 passes two
  // records and stops in front of 101 without consuming it, so enter can still read that header.
  Reader reader(
      written(AsInReports, record(7, 0x700, 4, {marker(140), marker(141), marker(101), marker(139)})) +
      written(AsInReports, marker(142)));
  REQUIRE(!reader.find(7));
  CHECK(reader.find(139) == error::recordNotFound);
  REQUIRE(!reader.enter());
  CHECK(reader.tag == 101);
  CHECK(reader.BytesLeftInRecord() == 7);
  CHECK(!reader.SkipBytes(3));
  CHECK(reader.BytesLeftInRecord() == 4);
  CHECK(!reader.EndReadRecord());
  // Record 142 exists, but outside record 7, whose end stops the search. It is found once record 7
  // has been ended.
  CHECK(reader.find(142) == error::recordNotFound);
  CHECK(!reader.EndReadRecord());
  CHECK(reader.BytesLeftInRecord() == 0);
  CHECK(!reader.find(142));
  CHECK(reader.SkipBytes(8) == error::endOfFile);
}

TEST_CASE("Records: short lengths may have wrapped, long ones hold") {
  // A length of one or two bytes may have lost its upper part, so reading beyond it adds 256 or
  // 65536 and goes on: 2C is 44, and 44 + 256 gives the 300 bytes of the first case. A four-byte
  // length is taken as it is, and without a length there is nothing to read.
  const struct {
    const char* header;
    size_t stored, read;
    ErrorCode reading;
  } cases[] = {
      {"40 01 2C", 300, 300},
      {"40 01 2C", 556, 301},  // the rest of the second wrap is skipped
      {"80 01 00 05", 65541, 65541},
      {"40 01 2C", 299, 300, error::endOfFile},
      {"C0 01 00 00 00 2C", 300, 300, error::readPastEndOfRecord},
      {"00 01", 300, 1, error::readPastEndOfRecord},
  };
  for (auto& c : cases) {
    Reader reader(bytesOfHex(c.header) + std::string(c.stored, 'x'));
    std::string bytes(c.read, 0);
    REQUIRE(!reader.enter());
    CHECK(reader.ReadBytes(bytes.data(), c.read) == c.reading);
    CHECK(!reader.EndReadRecord());
    // After a good read, ending the record has to use up the file. In the second case it skips 556
    // - 301 = 255 bytes.
    if (!c.reading) CHECK(reader.SkipBytes(1) == error::endOfFile);
  }
}

TEST_CASE("Records: forged lengths are refused before they are believed") {
  std::string text;
  // A four-byte length is compared with the rest of the file as soon as the header is read.
  CHECK(Reader(bytesOfHex("C0 01 FF FF FF FF 00")).enter() == error::endOfFile);
  // The same forged count gives two codes. Under the four-byte length the record's end is certain
  // and refuses it; the one-byte length may have wrapped, so only the end of the file does.
  for (auto [bytes, code] : {std::pair{"D0 01 00 00 00 04 FF FF FF FF", error::readPastEndOfRecord},
                             {"50 01 04 FF FF FF FF", error::endOfFile}}) {
    Reader reader(bytesOfHex(bytes));
    REQUIRE(!reader.enter());
    CHECK(reader.ReadString(text) == code);
    // The count must not have been used to reserve memory before it was checked.
    CHECK(text.capacity() < 100);
  }
  // The outer record claims 3 bytes, which the inner header alone fills, and the inner value adds
  // 2 more. The inner record ends well, and the overrun shows when the outer one is ended.
  Reader overlong(bytesOfHex("C0 01 00 00 00 03  40 02 02 00 00"));
  REQUIRE((!overlong.enter() && !overlong.enter() && !overlong.EndReadRecord()));
  CHECK(overlong.EndReadRecord() == error::unsupportedVersion);
}

TEST_CASE("Records: texts are read up to their 0, and repaired") {
  const struct {
    const char* record;
    std::optional<std::string> text;
  } cases[] = {
      {"50 01 04 00 00 00 00", std::nullopt},
      {"50 01 05 00 00 00 01 00", ""},
      {"50 01 06 00 00 00 02 61 62", "ab"},
      {"50 01 08 00 00 00 04 61 00 62 00", "a"},
      {"50 01 08 00 00 00 04 61 E2 82 00", "a"},
      {"40 01 04 61 C0 80 00", "a"},           // a 0 in disguise
      {"40 01 07 ED A0 BD ED B8 80 00", "😀"},  // the halves of a pair, each by itself
      {"40 01 04 ED A0 BD 00", "�"},
      {"40 01 03 C3 A9 00", "é"},
      {"40 01 0C 4D FC 6C 6C 65 72 2C 20 E9 20 43 00", "M�ller, � C"},  // bytes of a code page
      {"40 01 12 30 31 32 33 34 35 36 37 38 39 30 31 32 33 34 35 A9 00", "0123456789012345©"},
      {"48 61 03 00 03 61", "ab"},  // masked, so that the "a" is stored as 0
  };
  for (auto& c : cases) {
    Reader reader(bytesOfHex(c.record));
    // Both start with a text, so that an absent or empty result is seen to replace it.
    std::optional<std::string> optional = "before";
    std::string plain = "before";
    // The whole text has to be consumed even where it is cut short: "a" comes from four counted
    // bytes, 61 00 62 00, and none may be left over.
    CHECK((!reader.enter() && !reader.ReadOptionalString(optional) && !reader.BytesLeftInRecord()));
    CHECK((!reader.Rewind() && !reader.enter() && !reader.ReadString(plain)));
    CHECK(optional == c.text);
    CHECK(plain == c.text.value_or(""));
  }
  // Symbol text moves € to the place of its code page byte, 0x80, so the control character U+0080
  // has to stay distinct from it on the way back.
  CHECK(fromSymbolText(toSymbolText("\t ?ÿ€Ω\u0080")) == "\t ?ÿ€Ω\u0080");
}

TEST_CASE("Records: each has its own form of texts") {
  Action uncountedChild = [](Stream& s) {
    // The header of each record tells whether its texts are counted. The setting is switched back
    // after the inner record, so that the outer text is written in the form its own header has
    // announced.
    s.PrefixStrings = false;
    ErrorCode e = record(2, 0x700, 4, {text("inner")})(s);
    s.PrefixStrings = true;
    return e;
  };
  Reader reader(written(AsInReports, record(1, 0x700, 4, {uncountedChild, text("outer")})));
  std::string inner, outer;
  REQUIRE((!reader.find(1) && !reader.find(2) && !reader.ReadString(inner) && !reader.EndReadRecord()));
  CHECK(!reader.ReadString(outer));
  CHECK(inner + outer == "innerouter");
}

// A tree of all kinds of fields, which the same seed writes and reads. Some of its records are skipped.
static ErrorCode transferTree(Stream& s, bool storing, uint32_t seed, int depth, size_t longestText) {
  // Each call has a generator of its own, so a record skipped while reading does not disturb the
  // numbers of its siblings. The draws must stay in the same order for both directions.
  std::minstd_rand random(seed);
  // Tags run from 200 to 2247: above 101, the stop tag below, and on both sides of 0x3FF, where
  // the tag moves into a word of its own.
  const auto tag = uint16_t(random() % 0x800 + 200);
  const double real = double(random()) / 7;
  // The edges are never negative, because compact numbers would turn those into 0 and the
  // comparison would fail.
  const Rect rect{int32_t(random() % 0x10000), 0, int32_t(random()), 1};
  const auto word = uint16_t(random() % 0x100);
  std::string text = std::string(random() % longestText, 'x') + "ü";
  uint16_t version = 0x700;
  uint32_t length;
  if (auto e = storing ? s.BeginRecord(tag, version, 4) : s.FindRecord(tag, version, 101, length)) return e;
  // Only reading skips. The record was written in full, so ending it here has to pass over its
  // children too.
  if (!storing && seed % 7 == 0) return s.EndReadRecord();
  for (int i = 0; depth && i < 3; ++i)
    if (auto e = transferTree(s, storing, uint32_t(random()), depth - 1, longestText)) return e;
  double readReal = real;
  Rect readRect = rect;
  uint16_t readWord = word;
  std::string readText = text;
  // The variable is reset in the call itself, so a read that succeeds without storing a value is
  // caught by the comparison below.
  if (auto e = storing ? s.WriteDouble(real) : s.ReadDouble(readReal = 0)) return e;
  if (auto e = storing ? s.WriteStringOrNull(&text) : s.ReadString(readText = "")) return e;
  if (auto e = storing ? s.WriteCompactRect(rect) : s.ReadCompactRect(readRect = {})) return e;
  if (auto e = storing ? s.WriteCompactWord(word) : s.ReadCompactWord(readWord = 999)) return e;
  REQUIRE((readReal == real && readText == text && readRect == rect && readWord == word));
  return storing ? s.EndRecord() : s.EndReadRecord();
}

TEST_CASE("Records: trees far larger than the buffer come back") {
  // Depth 9 with three children each makes 29524 small records; depth 2 makes 13 records with
  // texts of up to 200000 letters.
  for (int settings : {AsInReports, Masked, Plain})
    for (auto [depth, longestText] : {std::pair<int, size_t>{9, 20}, {2, 200'000}}) {
      QMMemFile file("what the owner wrote before");
      REQUIRE(!file.SeekToEnd());
      Stream stream(&file, 0x700);
      apply(stream, settings);
      REQUIRE(!transferTree(stream, true, 1, depth, longestText));
      // Rewind goes to the start of the file, not to where this stream began to write, so the
      // owner's 27 bytes have to be skipped first.
      REQUIRE((!stream.Rewind() && !stream.SkipBytes(27)));
      CHECK(!transferTree(stream, false, 1, depth, longestText));
      uint64_t position = 0;
      // Flushing after a read must leave the file's own position at the place the stream has
      // reached, here the end, whatever was buffered.
      CHECK((!stream.Flush() && !file.GetPosition(position)));
      CHECK(position == file.GetBytes().size());
    }
}

TEST_CASE("Records: a masked file cut at any byte answers an error") {
  std::string whole = written(AsInReports, [](Stream& s) { return transferTree(s, true, 1, 2, 20); });
  for (size_t length = 0; length <= whole.size(); ++length) {
    Reader reader(whole.substr(0, length));
    // The root record spans the whole file, so a cut at any place makes it incomplete; only the
    // full length succeeds.
    CHECK(transferTree(reader, false, 1, 2, 20) == (length < whole.size() ? error::endOfFile : 0));
  }
}

TEST_CASE("Records: the file's failures are told, and files can be changed") {
  LimitedFile full(3), other;
  Stream stream(nullptr, 0x700);
  CHECK((!stream.Flush() && !stream.Rewind()));
  CHECK(stream.WriteByte(1) == error::invalidFileHandle);
  // Four bytes for a file that takes three: the write succeeds because it only fills the buffer,
  // and the flush reports the full disk.
  CHECK((!stream.AttachFile(&full) && !stream.WriteLong(1)));
  CHECK(stream.Flush() == error::diskFull);
  // Changing files writes out the old one first and passes on its failure, but the new file is
  // attached all the same. The pending bytes do not follow: other receives only "AB".
  CHECK(stream.AttachFile(&other) == error::diskFull);
  CHECK((!stream.WriteWord(0x4142) && !stream.AttachFile(nullptr)));
  CHECK(other.GetBytes() == "AB");
}

TEST_CASE("Records: what was made of some serves where equal ones follow") {
  // The second record is the same in every pair, so a pair can differ by the tag or the text of
  // its first record only.
  const auto pair = [](uint16_t tag, std::string letter) {
    return std::vector{record(tag, 0x700, 4, {text(letter)}), record(9, 0x700, 0)};
  };
  Reader reader(written(AsInReports, [&](Stream& s) -> ErrorCode {
    for (auto& writes : {pair(7, "a"), pair(7, "a"), pair(7, "b"), pair(8, "a"), pair(7, "a")})
      for (auto& write : writes)
        if (auto e = write(s)) return e;
    return 0;
  }));
  std::string found;
  for (int i = 0; i < 5; ++i) {
    // What was remembered is kept apart by type and by key, so neither of these calls may find
    // anything or move the reader, even where equal bytes follow.
    CHECK((!reader.SkipKnownRecords<int>() && !reader.SkipKnownRecords<std::string>(1)));
    if (const auto known = reader.SkipKnownRecords<std::string>()) {
      found += *known;
      continue;
    }
    // Taken before the first header, because the stretch to remember runs from here to the current
    // position and so covers both records.
    const uint64_t start = reader.GetPosition();
    std::string read;
    REQUIRE((!reader.enter() && !reader.ReadString(read) && !reader.EndReadRecord()));
    REQUIRE((!reader.find(9) && !reader.EndReadRecord()));
    reader.RememberRecords(start, std::make_shared<const std::string>(read));
    found += "-";
  }
  // A dash is a pair that had to be read, a letter one that was known. The second pair repeats the
  // first, the third differs in text and the fourth in tag, and the fifth matches the first again
  // although others came between.
  CHECK(found == "-a--a");
}
