/*
 * Checks how long a sample text sampleLengthOf allows for a column, and for summaries of that
 * column.
 */
#include "report/fields/sample_length.h"

#include "manager_tools.h"

using namespace vr;

TEST_CASE("A driver's own word counts as the characters of a text only where the length agrees") {
  // One is taken off the length for the end of the text: (45 - 1) / 11 is 4 bytes for each
  // character, so the sample is 11 + 1 = 12. With 31 and 12 the division leaves a rest, so the
  // length stands.
  const struct {
    uint16_t length, word;
    uint32_t sample;
  } kColumns[] = {
      {45, 11, 12},  // four bytes for each character
      {31, 10, 11},  // three
      {11, 10, 11},  // one
      {31, 0, 31},   // The driver does not tell.
      {31, 12, 31},  // It means something else.
      {5, 1, 5},     // It may.
  };
  for (const auto& [length, word, sample] : kColumns) {
    CAPTURE(length);
    CAPTURE(word);
    TestReport report;
    report.database().changeColumn("Customers.Name", [&](FieldDescription& column) {
      column.length = length;
      column.driverWord1 = word;
    });
    RDFieldDefinition& name = report.field("Customers.Name");
    CHECK(name.GetLength() == length);
    CHECK(sampleLengthOf(name) == sample);
    CHECK(sampleLengthOf(report.summary(name, 0, vrSTMaximum)) == sample);
    CHECK(sampleLengthOf(report.summary(name, 0, vrSTCount)) == 4);
  }
}
