/*
 * Checks the descriptions by which structures are saved and loaded: a form gives a record's tag,
 * version, length size and steps, and Transfer runs the steps through a FieldSink in either
 * direction. One form serves both a tagged record stream and a plain archive, and transferIn hides
 * the difference. The cases first compare exact bytes, then load handmade ones to see what a
 * missing, newer or forged part does to the object.
 */
#include "framework/objects/record_form.h"

#include "framework/files/memory_file.h"
#include "support/hex.h"

using namespace vr;

namespace {

struct Guide {
  int32_t place = 0;
  bool operator==(const Guide&) const = default;
};
constexpr Step<Guide> kGuideSteps[] = {field<&Guide::place>(As::Compact)};
// Tag 2, version 0x700, one length byte. A place of 9 becomes 50 02 01 09 in these tests; the
// version is left out because it equals the stream's default.
constexpr RecordForm<Guide> kGuideForm{2, 0x700, 1, kGuideSteps};

enum class Side : int16_t { Left, Right };
struct Sheet {
  bool shown = false;
  Side side = Side::Left;
  int8_t tilt = 0;
  Color color{};
  float zoom = 0;
  Size size;
  Rect frame;
  std::string name;
  std::optional<std::string> note;
  Guide main;
  QMArray<Guide> guides;
  std::vector<std::string> tags;
  bool operator==(const Sheet&) const = default;
};
// The order of the steps is the order of the bytes, so moving one changes the format. The constant
// takes up a byte that belongs to no field.
constexpr Step<Sheet> kSheetSteps[] = {
    field<&Sheet::shown>(As::Compact),
    field<&Sheet::side>(As::Word),
    field<&Sheet::tilt>(As::Byte),
    constant<7>(As::Byte),
    field<&Sheet::color>(As::DWord),
    field<&Sheet::zoom>(As::Double),
    field<&Sheet::size>(As::CompactLong),
    field<&Sheet::frame>(As::Short),
    field<&Sheet::name>(As::Text),
    field<&Sheet::note>(As::Text),
    nested<&Sheet::main, kGuideForm>(),
    list<&Sheet::guides, kGuideForm>(As::Word),
    valueList<&Sheet::tags, As::Text>(As::Compact),
};
constexpr RecordForm<Sheet> kSheetForm{1, 0x701, 4, kSheetSteps, 0x700};

Sheet filledSheet() {
  // Several values sit at the edge of their form: 0x8000 is the smallest compact long that takes
  // four bytes, and 200 is beyond the 0x7F that one compact byte can hold. The note is absent,
  // which is not the same as empty.
  return {true, Side::Right, -1,  rgb(1, 2, 3), 2,    {5, 0x8000}, {-1, 2, 3, 4},
          "é",  {},          {9}, {{1}, {200}}, {"a"}};
}

enum Medium { Records, MaskedRecords, OlderRecords, Archive };

template <class V>
ErrorCode transferIn(Medium medium, bool storing, std::string& bytes, V& v, const RecordForm<V>& form) {
  QMMemFile file(bytes);
  if (medium == Archive) {
    QMArchive archive(file, storing ? CArchive::store : CArchive::load);
    FieldSink sink(archive);
    if (auto e = Transfer(sink, v, form)) return e;
    REQUIRE(!archive.Close());
  } else {
    // Records that carry no version are read as 0x700, the default given here.
    QMTSLVStream stream(&file, 0x700, medium == OlderRecords ? OlderFormat : CurrentFormat);
    stream.PrefixStrings = true;
    stream.MaskRecords = medium == MaskedRecords;
    FieldSink sink(stream, storing);
    if (auto e = Transfer(sink, v, form)) return e;
    REQUIRE(!stream.Flush());
  }
  bytes = file.GetBytes();
  return 0;
}
// Takes the object by value, because transferIn needs a changeable one even for saving.
template <class V>
std::string saved(Medium medium, V v, const RecordForm<V>& form) {
  std::string bytes;
  REQUIRE(!transferIn(medium, true, bytes, v, form));
  return bytes;
}
template <class V>
ErrorCode load(Medium medium, std::string bytes, V& v, const RecordForm<V>& form) {
  return transferIn(medium, false, bytes, v, form);
}

}  // namespace

TEST_CASE("Forms: one description gives the bytes of a record and of an archive") {
  // Records are big-endian. The header gives tag 1, version 0x701 and the length 0x40, and the
  // absent note is a count of 0.
  CHECK(
      hexOf(saved(Records, filledSheet(), kSheetForm)) ==
      "F0 01 07 01 00 00 00 40 01 00 01 FF 07 00 03 02 01 40 00 00 00 00 00 00 00 00 05 80 00 80 00 "
      "FF FF 00 02 00 03 00 04 00 00 00 03 C3 A9 00 00 00 00 00 50 02 01 09 00 02 50 02 01 01 50 02 02 80 C8 "
      "01 00 00 00 02 61 00");
  // The archive is little-endian and has versions, but no tags or lengths. Compact fields take a
  // whole word, as 01 00 for shown, and the absent note is 01 00, a text of one zero byte.
  CHECK(hexOf(saved(Archive, filledSheet(), kSheetForm)) ==
        "01 07 01 00 01 00 FF 07 01 02 03 00 00 00 00 00 00 00 00 40 05 00 00 00 00 80 00 00 "
        "FF FF 02 00 03 00 04 00 01 E9 01 00 00 07 09 00 02 00 00 07 01 00 00 07 C8 00 01 00 01 61");
}

TEST_CASE("Forms: what was saved replaces what was there, and a part of it answers an error") {
  for (Medium medium : {Records, MaskedRecords, Archive}) {
    const std::string bytes = saved(medium, filledSheet(), kSheetForm);
    // Starts with other contents, so that a load which appended to the lists or passed over the
    // absent note would fail the comparison.
    Sheet sheet{.note = "old", .guides = {{5}}, .tags = {"old"}};
    REQUIRE(!load(medium, bytes, sheet, kSheetForm));
    CHECK(sheet == filledSheet());
    for (size_t length = 0; length < bytes.size(); ++length)
      CHECK(load(medium, bytes.substr(0, length), sheet, kSheetForm) ==
            (medium == Archive ? error::archiveEndOfFile : error::endOfFile));
  }
}

TEST_CASE("Forms: saving leaves the object as it is") {
  // Writing to a constexpr object is undefined even through a const_cast, so no step may store
  // anything back while saving. The -5 is below the compact range and goes out as 0.
  static constexpr Guide kReadOnly{-5};
  std::string bytes;
  CHECK(!transferIn(Records, true, bytes, const_cast<Guide&>(kReadOnly), kGuideForm));
  CHECK(hexOf(bytes) == "50 02 01 00");
}

TEST_CASE("Forms: objects are copied and compared by their fields") {
  Sheet copy;
  CopyFields(copy, filledSheet(), kSheetSteps);
  CHECK(copy == filledSheet());
  CHECK(EqualFields(copy, filledSheet(), kSheetSteps));
  void (*changes[])(Sheet&) = {
      [](Sheet& s) { s.note = ""; },           [](Sheet& s) { s.main.place = 0; },
      [](Sheet& s) { s.guides[1].place = 0; }, [](Sheet& s) { s.guides.RemoveAt(1); },
      [](Sheet& s) { s.tags.clear(); },
  };
  for (auto change : changes) {
    // Each change starts from a full copy, so its single difference has to be found alone, be it
    // in a nested object, a list's size or an empty text against an absent one.
    change(copy = filledSheet());
    CHECK(!EqualFields(copy, filledSheet(), kSheetSteps));
  }
}

namespace {

// Fields that came with later versions.
struct Grown {
  // An untouched object reads 123456, and 923456 once a has been loaded as 9. Each value has to
  // stay below 10 to keep to its own digit.
  int a = 1, newer = 2, b = 3, c = 4, current = 5;
  Guide guide{6};
  std::string digits() const {
    return std::to_string(a * 100000 + newer * 10000 + b * 1000 + c * 100 + current * 10 + guide.place);
  }
};
// Data may end before a group, which then keeps its values, but not inside one. A step with since
// is passed over in older data: three value bytes in version 0x700 go to a, b and c and give
// 929956.
constexpr Step<Grown> kGrownSteps[] = {
    field<&Grown::a>(As::Byte),
    field<&Grown::newer>(As::Byte, {.since = 0x701}),
    field<&Grown::b>(As::Byte, {.group = 1}),
    field<&Grown::c>(As::Byte, {.group = 1}),
    nested<&Grown::guide, kGuideForm>({.group = 2}),
    field<&Grown::current>(As::Byte, {.group = 3, .formats = InCurrentFormat, .since = 0x701}),
};
// Loads versions 0x700 to 0x701. The cases below have 0x6FF and 0x702 refused before a field
// changes.
constexpr RecordForm<Grown> kGrownForm{1, 0x701, 4, kGrownSteps, 0x700};

}  // namespace

TEST_CASE("Forms: fields that a record lacks keep their values") {
  // Outer records with contents have four-byte lengths, which are exact; a one-byte length could
  // be taken for a wrapped one and read past. In the fifth case the nested guide is of version
  // 0x700, and current is read only because 0x701 applies again after it.
  const struct {
    Medium medium;
    const char* bytes;
    const char* digits;
    ErrorCode code;
  } cases[] = {
      {Records, "C0 01 00 00 00 01 09", "923456"},
      {Records, "E0 01 07 01 00 00 00 02 09 09", "993456"},
      {Records, "C0 01 00 00 00 03 09 09 09", "929956"},
      {Records, "C0 01 00 00 00 02 09 09", "929456", error::readPastEndOfRecord},  // half a group
      {Records, "E0 01 07 01 00 00 00 09 09 09 09 09 40 02 01 09 09", "999999"},   // its version comes back
      {Records, "C0 01 00 00 00 09 09 09 09 40 02 02 09 01 01", "929959"},  // unknown fields at both ends
      {Records, "C0 01 00 00 00 05 09 09 09 00 03", "929956", error::recordNotFound},
      {Records, "E0 01 07 02 00 00 00 00", "123456", error::unsupportedVersion},
      {Records, "00 65", "123456", error::recordNotFound},
      {Archive, "00 07 09", "923456"},
      {Archive, "01 07 09 09 09 09", "999956"},
      {Archive, "FF 06 09", "123456", error::unsupportedVersion},
      {Archive, "02 07 09", "123456", error::unsupportedVersion},
  };
  for (auto& c : cases) {
    CAPTURE(c.bytes);
    Grown grown;
    CHECK(load(c.medium, bytesOfHex(c.bytes), grown, kGrownForm) == c.code);
    CHECK(grown.digits() == c.digits);
  }
}

TEST_CASE("Forms: a step may belong to one save format") {
  static constexpr Step<Guide> kSteps[] = {
      constant<1>(As::Byte),
      constant<2>(As::Byte, {.formats = InOlderFormat}),
      constant<3>(As::Byte, {.formats = InCurrentFormat}),
      call<[](FieldSink& sink, Guide& guide) {
        return TransferValue(sink, guide.place, As::Byte);
      }>(),
  };
  constexpr RecordForm<Guide> form{1, 0x700, 1, kSteps};
  CHECK(hexOf(saved(Records, Guide{4}, form)) == "50 01 03 01 03 04");
  CHECK(hexOf(saved(OlderRecords, Guide{4}, form)) == "50 01 03 01 02 04");

  // The older format leaves current out, so the record ends before that group and the 0 set here
  // survives.
  Grown grown{.current = 0};
  CHECK(!load(Records, saved(OlderRecords, Grown{.a = 9}, kGrownForm), grown, kGrownForm));
  CHECK(grown.digits() == "923406");
}

TEST_CASE("Forms: a list that its count cannot hold is not saved") {
  const struct {
    As countAs;
    int32_t most;
  } cases[] = {{As::Byte, 255}, {As::Compact, 32767}, {As::Short, 32767}, {As::Word, 65535}};
  for (auto& c : cases)
    for (Medium medium : {Records, Archive}) {
      const Step<Sheet> steps[] = {list<&Sheet::guides, kGuideForm>(c.countAs)};
      const RecordForm<Sheet> form{1, 0x700, 4, steps};
      Sheet sheet, loaded;
      sheet.guides.SetSize(c.most);
      CHECK(!load(medium, saved(medium, sheet, form), loaded, form));
      CHECK(loaded.guides.GetSize() == c.most);
      // One item more than the count can express must be refused: 256 in a byte would come back as
      // 0.
      sheet.guides.Add({});
      std::string bytes;
      CHECK(transferIn(medium, true, bytes, sheet, form) == ErrorCode(14596));
    }
}

TEST_CASE("Forms: a forged count makes no more items than there are") {
  static constexpr Step<Sheet> kSteps[] = {list<&Sheet::guides, kGuideForm>(As::DWord)};
  Sheet sheet;
  // The eight bytes are a count of FF FF FF FF and one guide of 9. The list grows as guides are
  // found, so the search for a second one fails with a single item made.
  CHECK(load(Records, bytesOfHex("C0 01 00 00 00 08 FF FF FF FF 40 02 01 09"), sheet,
             {1, 0x700, 4, kSteps}) == error::recordNotFound);
  CHECK(sheet.guides == QMArray<Guide>{{9}});
}
