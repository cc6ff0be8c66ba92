/*
 * Sets, moves, resizes and stores runs of bits, mostly written as strings of digits with bit 0
 * first. Within a byte bit 0 is the lowest, so the digits run against the usual way of writing a
 * byte: 10000001 followed by zeros is 81 00, and 01 is the value 2.
 */
#include "framework/objects/bits.h"

#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"
#include "support/hex.h"

using namespace vr;

static QMBitArray bitsOf(std::string_view digits) {
  QMBitArray bits;
  bits.SetBitCount(int32_t(digits.size()));
  for (int32_t i = 0; char digit : digits) bits.SetBit(i++, digit == '1');
  return bits;
}
static std::string digitsOf(const QMBitArray& bits) {
  std::string digits;
  for (int32_t i = 0; i < bits.GetBitCount(); ++i) digits += bits.GetBit(i) ? '1' : '0';
  return digits;
}

TEST_CASE("Bits: a range is set with both its ends") {
  const struct {
    uint32_t first, last;
    // Bits 7 to 16 touch three bytes: the top bit of the first, the whole second and the lowest
    // bit of the third. A last bit before the first sets nothing.
    const char* bytes;
  } cases[] = {
      {0, 0, "01 00 00"}, {2, 5, "3C 00 00"}, {7, 16, "80 FF 01"}, {8, 23, "00 FF FF"}, {5, 2, "00 00 00"}};
  for (auto& c : cases) {
    uint8_t bytes[3] = {};
    QMSetBitRange(bytes, c.first, c.last);
    CHECK(hexOf({reinterpret_cast<char*>(bytes), 3}) == c.bytes);
  }
}

TEST_CASE("Bits: moves may overlap") {
  const struct {
    const char* before;
    int32_t from, to, count;
    const char* after;
  } cases[] = {
      {"11110000", 0, 2, 4, "11111100"},
      {"00111100", 2, 0, 4, "11111100"},
      {"1011001110", 0, 1, 9, "1101100111"},
      {"1011001110", 1, 0, 9, "0110011100"},
  };
  for (auto& c : cases) {
    QMBitArray bits = bitsOf(c.before);
    // Source and target overlap in these rows. Moving 9 bits up by one, singly and in ascending
    // order, would spread the first bit over the others.
    bits.MoveBits(c.from, c.to, c.count);
    CHECK(digitsOf(bits) == c.after);
  }
}

TEST_CASE("Bits: those that were cut off do not come back") {
  QMBitArray bits = bitsOf("111111111");
  CHECK(bits.GetBytes().GetSize() == 2);
  bits.SetBitCount(3);
  bits.SetBitCount(16);
  CHECK(digitsOf(bits) == "1110000000000000");
  // One byte for a count of 16: the count stays, and the other eight bits become zero.
  bits.SetBytes({0x81});
  CHECK(digitsOf(bits) == "1000000100000000");
  bits.SetBitCount(0);
  CHECK(bits.GetBytes().IsEmpty());
}

TEST_CASE("Bits: stored counts must fit each other and the bytes") {
  QMMemFile file;
  QMArchive storing(file, CArchive::store);
  CHECK((!bitsOf("100000001").Transfer(storing) && !storing.Close()));
  CHECK(hexOf(file.GetBytes()) == "09 00 00 00 02 00 00 00 01 01");
  const struct {
    const char *bytes, *digits;
    ErrorCode code;
  } cases[] = {
      {"09 00 00 00 02 00 00 00 01 01", "100000001"},
      {"02 00 00 00 02 00 00 00 02 FF", "01"},
      {"09 00 00 00 01 00 00 00 01", "11", error::archiveGenericError},
      {"FF FF FF FF 00 00 00 00", "11", error::archiveGenericError},
      {"09 00 00 00 FF FF FF 7F 01", "11", error::archiveEndOfFile},
  };
  for (auto& c : cases) {
    file.Attach(bytesOfHex(c.bytes));
    QMArchive loading(file, CArchive::load);
    // Starts as 11, so that a refused load can be seen to leave the array alone. More bytes than
    // the count needs are accepted: 2 bits in 2 bytes load as 01.
    QMBitArray bits = bitsOf("11");
    CHECK(bits.Transfer(loading) == c.code);
    CHECK(digitsOf(bits) == c.digits);
  }
}
