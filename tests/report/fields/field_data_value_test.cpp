/*
 * Checks how field values are stored, read back, compared and owned. The helpers write one typed
 * value either into a tagged record or into an archive, and give the test cases the bytes or the
 * value read back. The later cases build value objects on a report's fields and compare those that
 * borrow their bytes, copy them or load them on demand. The store supplies spilled bytes and
 * counts its reads, which makes the moment of loading visible.
 */
#include "platform/base/block.h"
#include "support/stored.h"
#include "support/test_report.h"
#include "values/data_value.h"

using namespace vr;
using namespace stored;
using enum FieldType;

namespace {

constexpr uint16_t kTag = 5;
constexpr auto textValue = ValueBytes::OfText;

// The value with a word behind it, which shows whether a reader has stopped at the right place.
std::string recordOf(FieldType type, const ValueBytes& value) {
  return asRecords([&](QMTSLVStream& stream) {
    must(stream.BeginRecord(kTag, kDefaultVersion, 4));
    must(DSDataValue::WriteTyped(type, value.data(), stream));
    must(stream.WriteWord(0xCAFE));
    return stream.EndRecord();
  });
}

ValueBytes throughRecord(FieldType type, const ValueBytes& value) {
  // Starts out filled, so a reader that leaves its result alone for a null value is caught.
  ValueBytes read = textValue("left over");
  uint16_t word = 0;
  REQUIRE_FALSE(fromRecords(recordOf(type, value), [&](QMTSLVStream& stream) {
    uint32_t length;
    uint16_t version = kDefaultVersion;
    must(stream.FindRecord(kTag, version, 0, length));
    must(DSDataValue::ReadTyped(type, read, stream));
    return stream.ReadWord(word);
  }));
  CHECK(word == 0xCAFE);
  return read;
}

std::string archiveOf(FieldType type, const ValueBytes& value) {
  return asArchive(
      [&](QMArchive& archive) { return DSDataValue::WriteTypedArchive(type, value.data(), archive); });
}

const void* bytesOf(const DSDataValue& value) {
  const void* bytes = nullptr;
  must(value.GetValuePtr(bytes));
  return bytes;
}

struct Store final : DSSpillStore {
  ErrorCode ReadSpilled(uint32_t position, void* to, uint32_t length) override {
    ++reads;
    // The store holds eight bytes: four from position 2 are rush, while four from position 7 would
    // end at 11 and are refused. The read is counted either way.
    if (position + length > bytes.size()) return QMSetError(error::notSupported);
    bytes.copy(static_cast<char*>(to), length, position);
    return 0;
  }
  std::string bytes = "..rush..";
  int reads = 0;
};

}  // namespace

TEST_CASE("A typed value is its length, then itself") {
  // Records put the high byte first, archives the low byte: -3 is 00 02 FF FD in the one and 02 00
  // FD FF in the other. A null is a length of zero with nothing behind it. A date-time is turned
  // round as two halves of four bytes, whereas a currency value is turned as one number of eight.
  const struct {
    FieldType type;
    ValueBytes value;
    std::string_view inRecord, inArchive;
  } cases[] = {
      {Number, {}, "00 00", "00 00"},
      {Int8s, ValueBytes::Of<int8_t>(-2), "00 01 FE", "01 00 FE"},
      {Int16s, ValueBytes::Of<int16_t>(-3), "00 02 FF FD", "02 00 FD FF"},
      {Boolean, ValueBytes::Of<int16_t>(1), "00 02 00 01", "02 00 01 00"},
      {Int32u, ValueBytes::Of(0xF0000001), "00 04 F0 00 00 01", "04 00 01 00 00 F0"},
      {Date, ValueBytes::Of(-1), "00 04 FF FF FF FF", "04 00 FF FF FF FF"},
      {Currency, ValueBytes::Of(2.0), "00 08 40 00 00 00 00 00 00 00", "08 00 00 00 00 00 00 00 00 40"},
      {FieldType::DateTime, ValueBytes::Of(vr::DateTime{0x250000, 2}), "00 08 00 25 00 00 00 00 00 02",
       "08 00 00 00 25 00 02 00 00 00"},
  };
  for (auto& c : cases) {
    CAPTURE(c.inRecord);
    CHECK(hexOf(recordOf(c.type, c.value)).ends_with(std::string(c.inRecord) + " CA FE"));
    CHECK(throughRecord(c.type, c.value) == c.value);
    CHECK(hexOf(archiveOf(c.type, c.value)) == c.inArchive);
    ValueBytes read;
    CHECK(fromArchive(hex(c.inArchive),
                      [&](QMArchive& a) { return DSDataValue::ReadTypedArchive(c.type, read, a); }) == 0);
    CHECK(read == c.value);
  }
}

TEST_CASE("Typed texts") {
  CHECK(hexOf(archiveOf(String, textValue("abc"))).starts_with("04 00"));
  for (auto sample : {"", "abc", "Björn à 5 €"})
    CHECK(throughRecord(String, textValue(sample)) == textValue(sample));

  SUBCASE("one whose length would wrap is refused, not cut") {
    // The length is a word and counts the closing zero: 65532 letters, two bytes for the ö and the
    // zero make 65535, the most it can hold. One letter more would wrap to 0. The refusal has to
    // come before anything is written, hence the check for position 0.
    const std::string longest = std::string(65532, 'a') + "ö";
    CHECK(throughRecord(String, textValue(longest)) == textValue(longest));
    QMMemFile file;
    QMTSLVStream stream(&file, kDefaultVersion);
    CHECK(DSDataValue::WriteTyped(String, textValue(longest + "a").data(), stream));
    CHECK(stream.GetPosition() == 0);
  }
  SUBCASE("archives hold texts of any length, and all characters of one that grows by its conversion") {
    ValueBytes read;
    auto readText = [&](QMArchive& archive) {
      return DSDataValue::ReadTypedArchive(String, read, archive);
    };
    const ValueBytes longText = textValue(std::string(70000, 'a'));
    CHECK(fromArchive(archiveOf(String, longText), readText) == 0);
    CHECK(read == longText);
    // Archived characters take one byte each here: after the word 3 come the count 2 and two
    // characters, which grow to five bytes once read. The next sample announces eight characters
    // but holds one, and has to fail.
    CHECK(fromArchive(hex("03 00 02 80 F6"), readText) == 0);
    CHECK(read == textValue("€ö"));
    CHECK(fromArchive(hex("09 00 08 41"), readText) != 0);
  }
  SUBCASE("memos and blobs are written as null, so that what follows them is read right") {
    for (FieldType type : {TransientMemo, PersistentMemo, Blob})
      CHECK(throughRecord(type, textValue("x")).IsNull());
  }
}

TEST_CASE("The number of a value counts hundredths") {
  // Whole numbers are multiplied by 100, while currency already counts hundredths and passes
  // unchanged. The largest 32-bit value gives 429496729500, so the product must not be formed in
  // 32 bits. Dates, texts and nulls give 0.
  const std::tuple<FieldType, ValueBytes, double> cases[] = {
      {Int8s, ValueBytes::Of<int8_t>(-1), -100},
      {Int8u, ValueBytes::Of<uint8_t>(255), 25500},
      {Int16s, ValueBytes::Of<int16_t>(-3), -300},
      {Int16u, ValueBytes::Of<uint16_t>(65535), 6553500},
      {Int32u, ValueBytes::Of(UINT32_MAX), 429496729500.0},
      {Currency, ValueBytes::Of(29.5), 29.5},
      {Date, ValueBytes::Of(5), 0},
      {String, textValue("12"), 0},
      {Number, {}, 0},
  };
  for (auto& [type, value, expected] : cases) CHECK(DSDataValue::ToDouble(type, value.data()) == expected);
}

TEST_CASE("Values of fields") {
  TestReport report;
  RDFieldDefinition &name = report.field("Customers.Name"), &notes = report.field("Orders.Notes");

  SUBCASE("one borrows its bytes, the other owns them") {
    char bytes[] = "Ana";
    auto borrowed = makeRef<DSFieldDataValue>(&name, bytes);
    auto owned = makeRef<DSCachedDataValue>(&name, bytes);
    CHECK(borrowed->IsEqualValue(*owned));
    bytes[0] = 'U';
    CHECK(borrowed->IsGreaterValue(*owned));
    CHECK(owned->IsLessValue(*borrowed));
    CHECK(owned->IsEqual(borrowed.get()));  // They belong to the same field.
    // The new bytes are the value's own, so SetValue has to copy them before it gives up its old
    // storage.
    owned->SetValue(bytesOf(*owned));
    CHECK(valueText(bytesOf(*owned)) == "Ana");
    owned->SetValue(nullptr);
    CHECK(bytesOf(*owned) == nullptr);
  }
  SUBCASE("a memo is copied up to its end, whatever the length of its field") {
    const std::string longer(1000, 'x');
    CHECK(DSFieldDataValue::CopyBytes(std::string("a").c_str(), notes) == textValue("a"));
    CHECK(DSFieldDataValue::CopyBytes(longer.c_str(), notes) == textValue(longer));
  }
  SUBCASE("texts compare as their report says, date-times by the second") {
    const DSFieldDataValue small(&name, "ana"), capital(&name, "ANA");
    // Both values exist before the setting changes, so the comparison must look it up each time
    // instead of keeping it.
    for (bool ignoreCase : {true, false}) {
      report.definition().SetCaseInsensitiveCompare(ignoreCase);
      CHECK(small.IsEqualValue(capital) == ignoreCase);
    }
    const vr::DateTime noon{2450000, 43200}, later{2450000, 43201};
    RDFieldDefinition& stamp = report.field("Orders.Stamp");
    CHECK(DSFieldDataValue(&stamp, &noon).IsLessValue(DSFieldDataValue(&stamp, &later)));
  }
  SUBCASE("a spilled one is read when it is wanted, and again after it was unloaded") {
    Store store;
    DSSpilledDataValue memo(&notes, &store, 4, 2);
    CHECK(store.reads == 0);
    CHECK(memo.IsEqualValue(DSFieldDataValue(&notes, "rush")));
    CHECK(valueText(bytesOf(memo)) == "rush");
    CHECK(store.reads == 1);
    memo.Unload();
    CHECK(valueText(bytesOf(memo)) == "rush");
    CHECK(store.reads == 2);

    const DSSpilledDataValue number(&report.field("Orders.Amount"), &store, 8, 0);
    CHECK_FALSE(number.IsEqualValue(number));
  }
  SUBCASE("one that cannot be read is reported, and compares as equal") {
    Store store;
    // Reading fails here because the four bytes would reach beyond the end of the store. A
    // comparison returns no error code, so it answers 0 and the failure shows up among the
    // report's errors.
    const DSSpilledDataValue lost(&notes, &store, 4, 7);
    CHECK(lost.CompareValue(DSFieldDataValue(&notes, "rush")) == 0);
    CHECK(report.errors == std::vector{error::storedValueNotRead});
  }
  SUBCASE("in an archive") {
    const FieldReference used(nullptr, &name);
    auto transfer = [&](DSDataValue& value, QMMemFile& file, auto mode) {
      QMArchive archive(file, mode, &report.document());
      if (auto e = value.SerializeEx(archive)) return e;
      return archive.Close();
    };
    DSCachedDataValue written(&name, "Björn"), read;
    QMMemFile file;
    must(transfer(written, file, QMArchive::store));
    std::string bytes = file.GetBytes();
    CHECK(hexOf(bytes).starts_with("00 05 00 05 00 05"));
    // Replacing alters bytes itself, so the good file has to be built first. The changed byte goes
    // from 5 to 6, and loading then refuses the version.
    QMMemFile good(bytes), newer(bytes.replace(3, 1, "\6"));
    must(transfer(read, good, QMArchive::load));
    CHECK(read.GetField() == &name);
    CHECK(valueText(bytesOf(read)) == "Björn");
    CHECK(transfer(read, newer, QMArchive::load) == error::unsupportedVersion);
  }
}
