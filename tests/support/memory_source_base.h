// A data source with records of its own, whose totaller says how they are grouped and in which order they
// print. A kind of it says where the records come from and how they are kept.
#pragma once
#include "engine/totals/totaller.h"
#include "framework/base/date.h"
#include "report/saved/record_store.h"
#include "report/sources/data_source_base.h"
#include "report/sources/record_reader.h"

namespace vr {

class MemorySourceBase : public DSDataSourceBase {
 public:
  ~MemorySourceBase() override;

  // ---- Records, by their place in the report
  ErrorCode ReadRecord(uint32_t number, DSRecordStore&, const RecordRequest&) override;
  ErrorCode EvaluateRecordFormula(DSRecordStore&, bool& passes);  // Evaluates the group selection.
  DSRecordStore* GetBeforeReadingRecord() override { return beforeReading_.get(); }
  // Computes summaries and group names; formulas are evaluated for the record.
  ErrorCode ComputeValue(RDFieldDefinition&, DSRecordStore&, Ref<DSDataValue>&) override;
  ErrorCode CreateRunningTotals(std::shared_ptr<SharedValueArray>&) override;
  // When the records were read; kNoDate before that.
  int32_t GetDataDate() const { return dataDateTime_.day; }
  int32_t GetDataTime() const { return dataDateTime_.seconds; }

  FLVariableValueSet* GetVariableValues() override { return variables_.get(); }
  const FLVariableValueSet* GetFinalVariableValues() const override { return finalVariables_.get(); }

  // ---- Groups. Without a totaller: error::notSupported. Without records there are none, and that is no
  // error.
  DSTotallerBase* GetTotaller() override { return totaller_.get(); }
  ErrorCode GetGroupOfRecord(uint16_t level, uint32_t record, SubtotalHandle&) override;
  ErrorCode GetGroupByPath(const GroupPath&, SubtotalHandle&) override;
  bool GetGroupPathOfRecord(uint16_t level, uint32_t record, GroupPath&,
                            std::string* groupName = nullptr) override;
  uint32_t GetTotalGroupCount() const override;
  uint32_t GetGroupCountAtLevel(uint16_t level) const override;

 protected:
  MemorySourceBase(RDFormattedReport&, const DSDataSourceParameters&);

  Ref<FLVariableValueSet> variables_, finalVariables_;
  std::unique_ptr<DSTotallerBase> totaller_;
  Ref<DSRecordStore> current_, beforeReading_;  // current_ is the record that is being read.
  Ref<DSRecordReader> reader_;                  // It stands on current_.
  DateTime dataDateTime_;

 private:
  ErrorCode readSorted(uint32_t number, DSRecordStore&);
  ErrorCode readSelected(uint32_t number, DSRecordStore&, const RecordRequest&);
  Ref<DSRecordReader> readerOver(DSRecordStore&);
  ErrorCode computeForGroup(RDFieldDefinition&, const DSRecordStore&, Ref<DSDataValue>&);
};

}  // namespace vr
