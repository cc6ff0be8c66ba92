/*
 * Builds single element records byte by byte, reads them back through the older format's readers
 * and compares what comes out. For numbers, dates and times the comparison is made on finished
 * text: the element is applied to a field format, which then formats a fixed value. Records come
 * in a longer and a shorter form with different offsets, and a flag for files before version 2
 * changes how some of them are read. Lengths off by one and unknown codes are covered too.
 */
#include "engine/older/field_element.h"

#include "engine/older/records.h"
#include "framework/base/date.h"
#include "support/stored.h"
#include "values/format.h"

using namespace vr;
using namespace vr::older;

namespace {

constexpr size_t kNewForm = 80, kOlderForm = 64;

// An element record with these words and bytes, and zeros elsewhere.
struct Bytes {
  size_t length = kNewForm;
  std::vector<std::pair<size_t, uint16_t>> words = {};
  std::vector<std::pair<size_t, std::string>> texts = {};

  std::string data() const {
    std::string data(length, '\0');
    // Words are written low byte first, in the order listed, and may overlap. A word at 20 also
    // clears byte 21, so the rounding at 21 has to come after the decimal places: {20, 2}, {21, 9}
    // leaves 02 09 00.
    for (const auto& [offset, word] : words) data.replace(offset, 2, {char(word), char(word >> 8)});
    for (const auto& [offset, text] : texts) data.replace(offset, text.size(), text);
    return data;
  }
};

template <class Read>
ErrorCode readFrom(uint16_t tag, std::string_view data, Read read) {
  // The record's head is its tag and the length of its data, each as two bytes with the low one
  // first. A length of 80 becomes 50 00.
  std::string record{char(tag), char(tag >> 8), char(data.size()), char(data.size() >> 8)};
  std::unique_ptr<QMTLVFile> file;
  REQUIRE_FALSE(QMOpenMemoryTLVFile(record.append(data), file));
  return read(*file);
}

FieldElement elementOf(const Bytes& bytes, bool beforeVersion2 = false) {
  FieldElement element;
  REQUIRE_FALSE(readFrom(kFieldElement, bytes.data(), [&](QMTLVFile& file) {
    return readFieldElement(file, kFieldElement, beforeVersion2, element);
  }));
  return element;
}

// Joins the five pieces of the formatted value in reading order, so signs, symbols and fill
// characters around the digits are compared as well.
std::string shown(const FieldElement& element, FieldType type, const void* value) {
  RDFieldFormat format;
  element.ApplyTo(format, type);
  FLValueFormat text;
  REQUIRE_FALSE(FLValue::FormatPlain(text, type, value, *format.values()));
  text.Merge();
  return text.LeadingFixed + text.Leading + text.Text + text.Trailing + text.TrailingFixed;
}

}  // namespace

TEST_CASE("A number keeps the format of its element") {
  // Added to the symbol type at 23. With it a number shows as 1235 and a currency amount as $1235.
  constexpr uint16_t kOnlyForCurrency = 0x8000;
  // Thousands separators are at 16, decimal places at 20, the rounding at 21, the type of the symbol at 23,
  // its flags at 29 and 31, and the symbols from 33 on.
  const std::vector<std::pair<size_t, std::string>> kSymbols = {{33, ","}, {34, "."}, {35, "$"}};
  const struct {
    Bytes element;
    FieldType type;
    const char* text;
    // Makes a record of the new length ignore its rounding as the older form does: with two
    // decimals and a rounding of 0 the result is still 1234.57.
    bool beforeVersion2 = false;
  } cases[] = {
      {{kNewForm, {{16, 1}, {20, 2}, {21, 9}}, kSymbols}, FieldType::Number, "1,234.57"},
      {{kNewForm, {{20, 3}, {21, 10}}, kSymbols}, FieldType::Number, "1234.568"},
      {{kNewForm, {{20, 0}, {21, 4}}, kSymbols}, FieldType::Number, "1200"},
      {{kOlderForm, {{20, 2}}, kSymbols},
       FieldType::Number,
       "1234.57"},  // The rounding follows the decimals.
      {{kNewForm, {{20, 2}}, kSymbols}, FieldType::Number, "1234.57", true},
      {{kNewForm, {{20, 0}, {21, 2}, {23, 2}, {29, 1}, {31, 1}}, kSymbols}, FieldType::Number, "$1235"},
      {{kNewForm, {{20, 0}, {21, 2}, {23, kOnlyForCurrency | 2}, {29, 1}}, kSymbols},
       FieldType::Number,
       "1235"},
      {{kNewForm, {{20, 0}, {21, 2}, {23, kOnlyForCurrency | 2}, {29, 1}}, kSymbols},
       FieldType::Currency,
       "$1235"},
      {{kNewForm, {{20, 0}, {21, 2}, {23, 2}}, {{35, "\x80"}}}, FieldType::Number, "1235€"},
      {{kOlderForm, {{20, 0}, {21, 2}, {23, 2}, {29, 1}}, kSymbols}, FieldType::Currency, "$1235"},
      {{kOlderForm, {{20, 0}, {21, 2}, {23, 2}, {29, 1}}, kSymbols}, FieldType::Number, "1235"},
  };
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    // All cases format the same value, so the text shows what the element did: rounding 4 gives
    // 1200, 2 gives 1235 and 10, with three decimals, gives 1234.568. With the flag at 29 the
    // symbol stands in front; without it, behind.
    const double value = 1234.5678 * kNumberScale;
    CHECK(shown(elementOf(c.element, c.beforeVersion2), c.type, &value) == c.text);
  }
}

TEST_CASE("Dates and times keep their parts in both forms") {
  // The older form has order, day, month and year from 38 on instead of 42, and its separators one
  // byte apart at 46 and 47 instead of at 50 and 56.
  const struct {
    Bytes element;
    const char *date, *time;
  } cases[] = {
      // Order, day, month, year; the separators; 24 hours, hour and minute with leading zeros
      {{kNewForm,
        {{42, 1}, {44, 1}, {46, 2}, {48, 1}, {66, 1}, {68, 1}, {70, 1}, {72, 1}},
        {{50, ". "}, {56, " "}}},
       "03. Feb 2001",
       "04:05:06"},
      {{kOlderForm, {{38, 2}, {40, 0}, {42, 0}, {44, 0}, {52, 1}, {58, 1}}, {{46, "/"}, {47, "-"}}},
       "2/3-01",
       " 4: 5 AM"},
  };
  // The time is in seconds since midnight: 04:05:06 is 245 minutes and 6 seconds, or 14706.
  const int32_t date = QMDateToDayNumber(2001, 2, 3), time = (4 * 60 + 5) * 60 + 6;
  for (const auto& c : cases) {
    CHECK(shown(elementOf(c.element), FieldType::Date, &date) == c.date);
    CHECK(shown(elementOf(c.element), FieldType::Time, &time) == c.time);
  }
}

TEST_CASE("An element of another length, and lines that nobody knows") {
  // Nothing at all, and one byte either side of the two valid lengths, 64 and 80.
  for (size_t length : {0, 63, 65, 79, 81}) {
    FieldElement element;
    CHECK(readFrom(kFieldElement, Bytes{length}.data(), [&](QMTLVFile& file) {
            return readFieldElement(file, kFieldElement, false, element);
          }) == error::invalidTlvRecord);
  }
  CHECK(elementOf({kNewForm, {{76, 2}, {78, 5}}}).mostLines == 5);
  // The count of 5 means something only together with a known code at 76. With the unknown code 3
  // both fall back to their defaults.
  const FieldElement unknown = elementOf({kNewForm, {{76, 3}, {78, 5}}});
  CHECK(unknown.lines == TextLines::Default);
  CHECK(unknown.mostLines == 0);
}

TEST_CASE("The border of an element takes room beside it") {
  // The two last words put the bytes FF FF FF 00 at offset 18, which is the white expected below.
  // Files before version 2 must give no colour for the same bytes.
  const Bytes bytes{22, {{0, 2}, {2, 1}, {12, 1}, {18, 0xFFFF}, {20, 0x00FF}}};
  for (bool beforeVersion2 : {true, false}) {
    std::optional<ElementBorder> border;
    REQUIRE_FALSE(readFrom(kElementExtension, bytes.data(),
                           [&](QMTLVFile& file) { return readElementBorder(file, beforeVersion2, border); }));
    REQUIRE(border);
    CHECK(border->GetLeftWidth() == 80);
    CHECK(border->GetRightWidth() == 40 + 60);
    CHECK(border->backColour == (beforeVersion2 ? kNoColour : Color(0xFFFFFF)));  // white
  }
  // A record of only 20 bytes, two fewer than above and all zero, is no error but leaves the
  // border unset.
  std::optional<ElementBorder> border;
  CHECK_FALSE(readFrom(kElementExtension, std::string(20, '\0'),
                       [&](QMTLVFile& file) { return readElementBorder(file, false, border); }));
  CHECK_FALSE(border);
}
