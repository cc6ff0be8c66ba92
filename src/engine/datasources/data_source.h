// A data source with records of its own, whose totaller says how they are grouped and in which order they
// print. A kind of it says where the records come from and how they are kept.
#pragma once
#include "engine/analysis/layout_numbers.h"
#include "engine/datasources/reading_state.h"
#include "engine/datasources/record_feed.h"
#include "engine/datasources/source_file.h"
#include "engine/totals/totaller.h"
#include "framework/base/date.h"
#include "report/saved/data_view.h"
#include "report/saved/record_store.h"
#include "report/sources/data_source_base.h"
#include "report/sources/record_reader.h"

namespace vr {

class DSReportAnalysis;

class DSDataSource : public DSDataSourceBase {
 public:
  DSDataSource(RDFormattedReport&, const DSDataSourceParameters&);
  ~DSDataSource() override;

  // ---- A run. It drops what the changes have made useless, and prepares to read what is missing.
  ErrorCode ApplyAnalysis(DSReportAnalysis&, const AnalysisRequest&);
  const LayoutNumbers& GetLayoutNumbers() const { return layout_; }
  const ReadingState& GetReadingState() const { return state_; }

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

  // ---- Totals, which may wait in a stream
  DSTotallerBase* EnsureTotaller();  // Loads them; null if there are none.
  ErrorCode LoadSavedRecords(DSReadProgressListener*);
  // The group tree for viewers; without a path, all of it.
  ErrorCode ExportTotaller(const GroupTreeWindow&, QMTSLVStream&);

 protected:
  Ref<FLVariableValueSet> variables_, finalVariables_;
  std::unique_ptr<DSTotallerBase> totaller_;
  Ref<DSRecordStore> current_, beforeReading_;  // current_ is the record that is being read.
  Ref<DSRecordReader> reader_;                  // It stands on current_.
  DateTime dataDateTime_;

  LayoutNumbers layout_;
  ReadingState state_;
  std::unique_ptr<RecordFeed> feed_;  // while records are read
  Ref<SRSavedRecords> saved_;         // A source of raised alerts shares those of another one.
  DSDataView view_{*this};
  SourceFile file_;
  std::optional<uint32_t> appliedRun_;  // of the analysis

  ErrorCode DiscardRecords(bool restart);
  ErrorCode DiscardTotals();
  ErrorCode ResetForSavedRecords();  // The formulas of reading time are evaluated again.

  // Evaluates the formulas of reading time for the current record, and has it selected, totalled and tested
  // for alerts. Both loops use it: that over a feed, and that over saved records.
  struct RecordWork {
    bool formulas = true, selection = true, totals = true;
  };
  ErrorCode takeRecord(const RecordWork&, bool& passes);

  ErrorCode readSorted(uint32_t number, DSRecordStore&);
  ErrorCode readSelected(uint32_t number, DSRecordStore&, const RecordRequest&);
  Ref<DSRecordReader> readerOver(DSRecordStore&);
  ErrorCode computeForGroup(RDFieldDefinition&, const DSRecordStore&, Ref<DSDataValue>&);
};

}  // namespace vr
