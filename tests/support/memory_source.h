// A data source over rows in memory. Make it when the report's design is finished; the report's manager then
// hands it to whoever asks for the report's records.
//
//   DataSourceUse source;
//   must(MemorySource::Create(document, rows, source));
//   auto reader = makeRef<DSRecordReader>(*source);
//   must(reader->Open({}));
//
// Blobs and SQL expressions are null; parameters and alerts it does not know.
#pragma once
#include "support/memory_source_base.h"
#include "support/memory_records.h"
#include "support/memory_rows.h"

namespace vr {

class MemorySource : public MemorySourceBase {
 public:
  // Registers it, and reads, selects, totals and sorts all rows. It ends with its last use.
  static ErrorCode Create(RDReportDocument&, MemoryRows, DataSourceUse&, DSReadProgressListener* = nullptr);
  MemorySource(RDFormattedReport&, MemoryRows);  // has read nothing
  ~MemorySource() override;

  bool IsComplete() const override { return complete_; }
  ErrorCode ReadAllRecords(DSReadProgressListener*) override;  // after a cancel or a failure it has none
  uint32_t GetRecordCount() const override { return fetched_; }
  uint32_t GetSelectedRecordCount() const override { return records_.size(); }
  ErrorCode ReadStoredRecord(uint32_t readingPosition, DSRecordStore&) override;
  ErrorCode RefreshSpecialFields() override;
  ErrorCode EvaluateSectionFormulas(const RDSection&, DSRecordReader&) override;

  // For those who feed a totaller themselves: after LayOut, values can be described, and rows put in records.
  ErrorCode LayOut();
  void FillRecord(std::span<const void* const> row, DSRecordStore&);
  ErrorCode DescribeValue(const RDFieldDefinition&, ValueDescription&) override;
  std::optional<FieldPlace> GetGroupNumberPlace(uint16_t level) const override;
  const RecordLayout& layout(RecordKind kind) const override {
    return records_.layout(kind == RecordKind::Formula);
  }

  bool HasSavedData() const override { return false; }
  void DiscardSavedData() override;  // the next reading begins anew
  ErrorCode LoadTSLV(QMTSLVStream&, bool) override { return error::notSupported; }

 private:
  using Formulas = std::vector<RDFormulaFieldDefinition*>;
  struct Value {
    FieldReference field{nullptr, CountedAs::Nothing};
    ValueDescription description;
  };
  struct Column {
    size_t index;  // in a row
    const Value* value;
  };

  RDReportDefinition& definition() const;
  Value& addValue(RDFieldDefinition&);
  ErrorCode place(Value&, bool inFormulaRecord);
  void planSections();
  void addSortKeys(const DSTotallerInfo&);
  ErrorCode read(DSReadProgressListener*);
  ErrorCode takeRow(std::span<const void* const>);
  ErrorCode select(bool& passes);
  ErrorCode evaluate(RDFormulaFieldDefinition&, DSRecordReader&, DSRecordStore&, ErrorCode whenItFails);
  void forgetPlainFormulas(DSRecordStore&) const;

  MemoryRows rows_;
  MemoryRecords records_;
  std::unordered_map<const RDFieldDefinition*, Value> values_;
  uint16_t valueCount_ = 0, memoCount_ = 0;
  std::vector<Column> columns_;
  std::unordered_map<uint16_t, FieldPlace> groupNumbers_;  // by level
  std::vector<FieldPlace> orderKeys_;                      // one for each group in specified order
  Formulas beforeReadingFormulas_, whileReadingFormulas_;  // each behind those that it uses
  std::unordered_map<const RDSection*, std::vector<const Value*>> sectionFormulas_;
  std::vector<uint16_t> plainFormulas_;  // indexes of the print-time formulas that keep no state
  uint32_t fetched_ = 0;
  bool complete_ = false, jobStarted_ = false;
};

}  // namespace vr
