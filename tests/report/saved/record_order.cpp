/*
 * Tests how sort fields order records: the short key against the full comparison, the comparison
 * of whole records, and the saving of a field. A key is a shortcut that may settle a pair early
 * but must agree with the comparison whenever it does. Whole records go through their fields in
 * turn and fall back on the sequence number, so two different records do not tie.
 */
#include <doctest/doctest.h>

#include <cmath>

#include "framework/base/text.h"
#include "platform/base/block.h"
#include "saved_report.h"

using namespace vr;
using namespace vr::sample;

TEST_CASE("A sort key never contradicts the comparison") {
  auto of = [](auto... values) {
    // The leading empty value stands for null, so each type is tested with null against its other
    // values.
    return std::vector<ValueBytes>{{}, ValueBytes::Of(values)...};
  };
  auto texts = [](auto... values) {
    return std::vector<ValueBytes>{{}, ValueBytes::OfText(values)...};
  };
  struct {
    FieldType type;
    std::vector<ValueBytes> values;
    std::vector<uint16_t> conditions = {0};
  } cases[] = {
      {FieldType::Int8s, of(int8_t(-128), int8_t(0), int8_t(127))},
      {FieldType::Int16u, of(uint16_t(0), uint16_t(40000))},
      {FieldType::Int32u, of(0u, 1u, 0xFFFFFFFFu)},
      {FieldType::Number, of(-HUGE_VAL, -2.5, -0.0, 0.0, 1e-300, 7.0, HUGE_VAL)},
      {FieldType::Boolean, of(int16_t(0), int16_t(1))},
      {FieldType::Date, of(-1, 2451545, 2451546, 2451999), {0, 1, 4, 7}},
      {FieldType::Time, of(-1, 0, 59, 86399), {0, 1, 3}},
      {FieldType::DateTime,
       of(DateTime{}, DateTime{2451545, 9}, DateTime{2451545, 7}, DateTime{2451546, 0}),
       {0, 4, 8, 10}},
      {FieldType::String, texts("", "a", "A", "ä", "B", "a long one", "a long two")},
  };
  for (auto& c : cases)
    for (uint16_t condition : c.conditions)
      for (bool descending : {false, true}) {
        SortField field({0, 0, 0, c.type}, descending, condition);
        field.text = QMStrCmpI;
        CAPTURE(int(c.type));
        // Pairs are taken both ways round, so values that compare as equal must also have equal
        // keys. Equal keys prove nothing: the full comparison has to decide.
        for (auto& a : c.values)
          for (auto& b : c.values)
            if (field.key(a.data()) < field.key(b.data())) CHECK(field.order()(a.data(), b.data()) < 0);
      }
}

TEST_CASE("Records are compared field by field, then as they were read") {
  struct Row {
    std::optional<double> amount;
    const char* name;
  };
  enum Option { None, NullsAsZero, GroupFlag };
  struct {
    Row first, second;
    Option option;
    int order;
  } cases[] = {
      {{2, "a"}, {1, "b"}, None, 1},           {{1, "b"}, {1, "a"}, None, 1},
      {{1, "a"}, {1, "a"}, None, -1},          {{-5, "a"}, {{}, "a"}, None, 1},
      {{-5, "a"}, {{}, "a"}, NullsAsZero, -1}, {{0, "b"}, {{}, "a"}, NullsAsZero, 1},
      {{100, "b"}, {100, "a"}, GroupFlag, -1},  // within a named group the name does not count
      {{{}, "b"}, {{}, "a"}, GroupFlag, -1},    // nor where a group's condition meets an empty value
      {{200, "b"}, {200, "a"}, GroupFlag, 1},
  };
  for (auto& c : cases) {
    // The sequence number is 0 for the first record and 1 for the second, so -1 is the result when
    // no field decides. Null sorts below -5; taken as zero it sorts above -5 and ties with 0,
    // which leaves the name to decide.
    Report report;
    const_cast<DBReportOptions&>(report.definition().GetDatabaseOptions()).convertNullFieldToDefault =
        c.option == NullsAsZero;
    SortFieldList fields{SortField(kAmount), SortField(kName)};
    fields[0].namesGroup = c.option == GroupFlag;
    SRSavedRecords& set = report.add(kPlain, fields);
    // The buffer starts zeroed, so the one letter copied is already closed by a 0. Without an
    // amount nothing is put, and the field stays null.
    auto bytesOf = [](const Row& row, uint8_t sequence) {
      RecordBytes record(64);
      put(record, kName, row.name, 1);
      if (row.amount) put(record, kAmount, &*row.amount, 8);
      record[60] = std::byte(sequence);
      return record;
    };
    int order = 0;
    CHECK(set.CompareRecords({bytesOf(c.first, 0), {}}, {bytesOf(c.second, 1), {}}, order) == 0);
    CHECK(order == c.order);
  }
}

TEST_CASE("A sort field that lies outside the record is null") {
  Report report;
  SRSavedRecords& set =
      report.addFinished(kPlain, 3, {SortField({62, 0, 8, FieldType::Number}), SortField(kTriple, true)});
  CHECK(readAll(set) == std::vector<uint32_t>{0, 1, 2});
}

TEST_CASE("Sort fields are stored with their fields") {
  Report report;
  // The long formula name and the group flag take part in the round trip along with the direction
  // and condition.
  FieldReference used(nullptr, &report.addFormula(std::string(250, 'f'), "1"));
  SortField field(kTriple, true, 3, used.get()), read;
  field.namesGroup = true;
  std::string bytes;
  REQUIRE(report.write(bytes, [&](auto& stream) { return field.SaveTSLV(stream); }) == 0);
  CHECK(report.read(bytes, [&](auto& stream) { return read.ReadTSLV(stream); }) == 0);
  CHECK(read == field);
}
