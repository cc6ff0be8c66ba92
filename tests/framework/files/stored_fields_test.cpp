/*
 * Reads and writes a small struct through one table of fields, whose stored form has grown from 2
 * to 4 to 10 bytes. A shorter record leaves the later fields at their defaults, and writing gives
 * the full 10 bytes.
 */
#include "framework/files/stored_fields.h"

using namespace vr;
using namespace std::string_literals;

namespace {

enum class Mode : uint8_t { Plain, Special };
struct Grown {
  uint16_t count = 9;
  Mode mode = Mode::Special;
  uint8_t letter = 'a';
  std::string name = "none";
  auto operator<=>(const Grown&) const = default;
};
constexpr StoredFields kGrown{{2, 4, 10},
                              {storedAt<&Grown::count>(0), storedAt<&Grown::mode>(2),
                               storedAt<&Grown::letter>(4), storedAt<&Grown::name>(6, 4)}};

}  // namespace

TEST_CASE("A record that grew is read in each of its lengths") {
  const struct {
    std::string bytes;
    Grown expected;
  } cases[] = {
      {"\1\2"s, {.count = 0x201}},
      {"\1\0\0\0"s, {1, Mode::Plain}},
      {"\1\0\1\0b\0M\xFC\0x"s, {1, Mode::Special, 'b', "Mü"}},
      {"\1\0\1\0b\0full and more"s, {1, Mode::Special, 'b', "full"}},
  };
  for (const auto& c : cases) {
    Grown record;
    CHECK(!kGrown.read(c.bytes, record));
    CHECK(record == c.expected);
  }
  // Lengths between the known ones are refused, and the record keeps what it had: count stays 5.
  for (size_t length : {0, 1, 3, 5, 9}) {
    Grown record{.count = 5};
    CHECK(kGrown.read(std::string(length, '\1'), record) == error::invalidTlvRecord);
    CHECK(record.count == 5);
  }
}

TEST_CASE("A record that grew is written in its newest length, and a long text keeps its zero") {
  CHECK(kGrown.write({1, Mode::Special, 'b', "Mü"}) == "\1\0\1\0b\0M\xFC\0\0"s);
  // The text has four bytes at offset 6, one of them kept for the zero, so longer is cut to lon.
  CHECK(kGrown.write({1, Mode::Plain, 'b', "longer"}) == "\1\0\0\0b\0lon\0"s);
}
