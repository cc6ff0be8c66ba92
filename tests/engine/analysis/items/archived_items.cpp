/*
 * Reads association items from the archive form, written out here as lists of 16-bit words. One
 * list is complete and is checked value by value, one stands for no item, and the others are each
 * damaged in one place and must fail with the error for that place.
 */
#include "stored_items.h"

using namespace vr;

namespace {

// Reads an item from 16-bit numbers.
ErrorCode readArchived(const TestReport& report, std::vector<uint16_t> words,
                       std::unique_ptr<DSAssociationItem>& item) {
  // Two bytes for each word, in the machine's own byte order. The archive gets the report's
  // document because items name their fields by index.
  QMMemFile file(std::string(reinterpret_cast<const char*>(words.data()), 2 * words.size()));
  QMArchive archive(file, CArchive::load, &report.document());
  return DSAssociationItem::ReadFromArchive(archive, item);
}

}  // namespace

TEST_CASE("Older reports have their items in an archive") {
  TestReport report;
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  const FieldReference use(nullptr, &net);
  const uint16_t formula = report.fields().GetFieldIndex(&net);
  std::unique_ptr<DSAssociationItem> item;
  // The words carry the field's index, then 0x102 as the record offset and 3 as the null bit. The
  // evaluation level is not among them; the item has to get it otherwise.
  must(readArchived(report, {0, 5, 1280, 0, 1, formula, 1280, 0x102, 3, 1280}, item));
  const auto& read = dynamic_cast<DSFormulaAssociationItem&>(*item);
  CHECK(read.GetField() == &net);
  CHECK(read.recordOffset == 0x102);
  CHECK(read.nullBitIndex == 3);
  CHECK(read.evaluationLevel == EvaluationLevel::WhileReading);
  CHECK(read.compiledCopy.Matches(&net));

  // A leading 1 is a valid way to store no item: reading succeeds, and the item left from above is
  // cleared.
  must(readArchived(report, {1}, item));
  CHECK_FALSE(item);
  // Against the good list, the first two change the kind of item, the third the number after it.
  // The fourth asks for a column but names a formula, and the last has an index that the report
  // does not have.
  const struct {
    std::vector<uint16_t> words;
    ErrorCode failure;
  } damaged[] = {
      {{0, 7}, error::memoryFull},
      {{0, 0}, error::memoryFull},
      {{0, 5, 1281, 0, 1, formula, 1280, 0, 0, 1280}, error::formulaItemNotLoaded},
      {{0, 3, 1280, 0, 1, formula, 1280, 0, 0, 1280}, error::databaseFieldItemNotLoaded},  // not a column
      {{0, 2, 1280, 0, 1, 9999}, error::fieldPositionNotLoaded},
  };
  for (auto& [words, failure] : damaged) CHECK(readArchived(report, words, item) == failure);
}
