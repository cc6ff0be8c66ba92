/*
 * Checks how one part of a key turns from the type and length of one field into those of another,
 * and how parts are put together into a key for a driver. The first two tests ask
 * DBFindKeyConverter for a pair of shapes: without a converter the pair makes no key, and a
 * converter that is found may still refuse a single value. The last test builds one DBLookupKey
 * several times and changes the null flags between the builds.
 */
#include "database/access/read/key_conversion.h"

#include <doctest/doctest.h>

#include <optional>

#include "database/access/read/lookup_key.h"
#include "framework/base/date.h"
#include "values/value_bytes.h"

using namespace vr;

namespace {

struct KeyValue {
  FieldType type;
  ValueBytes bytes;
  DBValueShape shape() const { return {type, uint16_t(bytes.size())}; }
};
KeyValue keyShort(int16_t value) {
  return {FieldType::Int16s, ValueBytes::Of(value)};
}
KeyValue keyLong(int32_t value) {
  return {FieldType::Int32s, ValueBytes::Of(value)};
}
// The value counts hundredths: 700 is the number 7, and 250 is 2.5, for which there is no integer.
KeyValue keyHundredths(double value) {
  return {FieldType::Number, ValueBytes::Of(value)};
}
// The slot is filled up with zeros, and a text needs one of them as its end: "1000000" takes up
// exactly the 8 bytes, while "abcd" would need 5.
KeyValue keyText(std::string text, size_t length = 8) {
  text.resize(length);
  return {FieldType::String, {text.data(), length}};
}
KeyValue keyDate(int32_t day) {
  return {FieldType::Date, ValueBytes::Of(day)};
}
KeyValue keyDateTime(int32_t day, int32_t seconds) {
  return {FieldType::DateTime, ValueBytes::Of(DateTime{day, seconds})};
}

}  // namespace

TEST_CASE("a key part takes the type and length of the field in which it is looked up") {
  const struct {
    const char* name;
    KeyValue from, to;
    bool equal = true;
  } cases[] = {
      {"integer to number", keyLong(7), keyHundredths(700)},
      {"number to integer", keyHundredths(-700), keyShort(-7)},
      {"a fraction is no integer", keyHundredths(250), keyLong(0), false},
      {"too large for 16 bits", keyLong(70000), keyShort(0), false},
      {"a shorter slot", keyText("abc", 20), keyText("abc", 4)},
      {"a text is never cut", keyText("abcd"), keyText("", 4), false},
      {"number to text", keyHundredths(100000000), keyText("1000000")},
      {"the point moves without rounding", keyText(" 0.29 "), keyHundredths(29)},
      {"no number", keyText("12a"), keyLong(0), false},
      {"the empty text is not 0", keyText(""), keyLong(0), false},
      {"a date is its midnight", keyDate(2451545), keyDateTime(2451545, 0)},
      {"midnight is a date", keyDateTime(2451545, 0), keyDate(2451545)},
      {"noon is not", keyDateTime(2451545, 43200), keyDate(0), false},
  };
  for (const auto& c : cases) {
    CAPTURE(c.name);
    const DBKeyConverter convert = DBFindKeyConverter(c.from.shape(), c.to.shape());
    REQUIRE(bool(convert));
    std::string key(c.to.bytes.size(), '\0');
    CHECK(convert(static_cast<const char*>(c.from.bytes.data()), c.from.shape(), key.data(), c.to.shape()) ==
          c.equal);
    // After a refusal there is nothing to compare, since c.to then gives only the type and length
    // that were asked for.
    if (c.equal) CHECK(ValueBytes(key.data(), key.size()) == c.to.bytes);
  }
}

TEST_CASE("dates and texts, and memos, make no keys") {
  CHECK((DBFindKeyConverter({FieldType::Date, 4}, {FieldType::String, 20}) == nullptr));
  CHECK((DBFindKeyConverter({FieldType::PersistentMemo, 8}, {FieldType::PersistentMemo, 8}) == nullptr));
}

TEST_CASE("a null part of a key keeps nothing of the key before") {
  constexpr DBValueShape kWord = {FieldType::Int16s, 2};
  const int16_t values[] = {3, 4};
  DriverFlag nulls[] = {0, 0};
  DBLookupKey key;
  for (const size_t part : {0, 1})
    REQUIRE(key.AddPart(reinterpret_cast<const std::byte*>(&values[part]), nulls[part], kWord, kWord));
  REQUIRE(key.Build());
  // The key refers to this flag, so the next Build sees the change without another AddPart. Zeros
  // must replace the 3, and the 4 stays at offset 2.
  nulls[0] = 1;
  REQUIRE(key.Build());
  const auto& [bytes, flags, partCount, first] = key.ForDriver(true);
  CHECK((valueAs<int16_t>(bytes) == 0 && valueAs<int16_t>(bytes + 2) == 4 && flags[0] && !flags[1]));
  // With both parts null there is nothing left to look up.
  nulls[1] = 1;
  CHECK_FALSE(key.Build());
}
