// Shows the records of one group of another data source as if they were a whole report. It has no records of
// its own: nearly all it answers is that one's, with the numbers of records counted from the group's first.
//
//   54   52 { base part, count of the stored list, the list 4 each }   its parameters   its parent's   53
//
// A drill-down may stand on another one. Their groups lie in the records of the same data source.
#pragma once
#include <functional>

#include "report/sources/data_source_base.h"

namespace vr {

class FieldSink;

class DSDrillDownDataSource : public DSDataSourceBase {
 public:
  DSDrillDownDataSource(DSDataSourceBase& parent, const DSDataSourceParameters&);
  explicit DSDrillDownDataSource(RDFormattedReport&);  // LoadTSLV or SerializeEx follows.
  // Answers error::notSupported without a parent.
  static ErrorCode Create(DSDataSourceBase* parent, const DSDataSourceParameters&,
                          std::unique_ptr<DSDataSourceBase>&);

  SourceKind GetSourceKind() const override { return SourceKind::DrillDown; }
  DSDataSourceBase* GetEffectiveSource() override { return GetAttachedSource() ? GetAttachedSource() : this; }
  DSDataSourceBase* GetSelf() override { return records() ? records()->GetSelf() : this; }
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  // Finds the group again after the records were read anew. The next reading of a record does it too.
  ErrorCode RefreshGroupRange();

  // ---- Records
  ErrorCode ReadRecord(uint32_t number, DSRecordStore&, const RecordRequest&) override;
  uint32_t GetRecordCount() const override {
    return std::max(range().count, ask(&DSDataSourceBase::GetRecordCount));
  }
  uint32_t GetSelectedRecordCount() const override { return range().count; }
  uint32_t MapRecordNumber(uint32_t number) const override { return number + range().first; }
  DSRecordStore* GetBeforeReadingRecord() override { return ask(&DSDataSourceBase::GetBeforeReadingRecord); }
  ErrorCode DescribeValue(const RDFieldDefinition& field, ValueDescription& description) override {
    return ask(&DSDataSourceBase::DescribeValue, field, description);
  }
  ErrorCode ComputeValue(RDFieldDefinition& field, DSRecordStore& record, Ref<DSDataValue>& value) override {
    return ask(&DSDataSourceBase::ComputeValue, field, record, value);
  }
  ErrorCode EvaluateSectionFormulas(const RDSection& section, DSRecordReader& reader) override {
    return ask(&DSDataSourceBase::EvaluateSectionFormulas, section, reader);
  }
  ErrorCode CreateRunningTotals(std::shared_ptr<SharedValueArray>& totals) override {
    return ask(&DSDataSourceBase::CreateRunningTotals, totals);
  }
  ErrorCode RefreshSpecialFields() override { return ask(&DSDataSourceBase::RefreshSpecialFields); }
  FLVariableValueSet* GetVariableValues() override { return ask(&DSDataSourceBase::GetVariableValues); }
  const FLVariableValueSet* GetFinalVariableValues() const override {
    return ask(&DSDataSourceBase::GetFinalVariableValues);
  }

  // ---- Groups
  DSTotallerBase* GetTotaller() override { return ask(&DSDataSourceBase::GetTotaller); }
  ErrorCode GetGroupOfRecord(uint16_t level, uint32_t record, std::unique_ptr<DSSubtotalHandle>&) override;
  ErrorCode GetGroupByPath(const GroupPath&, std::unique_ptr<DSSubtotalHandle>&) override;
  // Of a group around its own, this data source finds only its own records.
  ErrorCode LocateGroupOfRecord(uint16_t level, uint32_t record, GroupPlace&) override;
  // The place counts in the data source that has the records. This one then knows where its own group lies.
  ErrorCode QueryGroupByPath(const GroupPath&, GroupPlace&) override;
  // What stands behind the last record is in the last one's groups, as where the group selection refuses all.
  bool GetGroupPathOfRecord(uint16_t level, uint32_t record, GroupPath& path,
                            std::string* groupName = nullptr) override {
    const uint32_t last = std::max(range().count, 1u) - 1;
    return ask(&DSDataSourceBase::GetGroupPathOfRecord, level, MapRecordNumber(std::min(record, last)), path,
               groupName);
  }
  uint32_t GetTotalGroupCount() const override { return ask(&DSDataSourceBase::GetTotalGroupCount); }
  uint32_t GetGroupCountAtLevel(uint16_t level) const override {
    return ask(&DSDataSourceBase::GetGroupCountAtLevel, level);
  }

  // ---- Reading
  bool IsComplete() const override { return ask(&DSDataSourceBase::IsComplete); }
  bool IsReadingComplete() const override { return ask(&DSDataSourceBase::IsReadingComplete); }
  bool ReadsAllFirst() const override { return ask(&DSDataSourceBase::ReadsAllFirst); }
  ErrorCode ReadAllRecords(DSReadProgressListener* listener) override {
    return ask(&DSDataSourceBase::ReadAllRecords, listener);
  }
  void MarkForRefresh() override { ask(&DSDataSourceBase::MarkForRefresh); }
  bool IsCancelled() const override { return ask(&DSDataSourceBase::IsCancelled); }
  bool IsStopRequested() const override { return ask(&DSDataSourceBase::IsStopRequested); }
  void SetCancelled(bool, CancelScope) override;
  void SetStopRequested(bool) override;
  void DropCutRecords() override { ask(&DSDataSourceBase::DropCutRecords); }
  void SetCancelEndsReading(bool) override;
  bool CanBeReentered() const override { return ask(&DSDataSourceBase::CanBeReentered); }
  bool GetAskBeforeStop() const override { return ask(&DSDataSourceBase::GetAskBeforeStop); }
  void SetAskBeforeStop(bool) override;
  void ReleaseCaches() override { ask(&DSDataSourceBase::ReleaseCaches); }

  // ---- Saved data
  SRSavedRecords* GetSavedRecords(bool load) override {
    return ask(&DSDataSourceBase::GetSavedRecords, load);
  }
  bool HasSavedData() const override { return ask(&DSDataSourceBase::HasSavedData); }
  bool HasUsableRecords() const override { return ask(&DSDataSourceBase::HasUsableRecords); }
  ErrorCode BuildObjectInstances(DSReportParameters&, bool&, bool, bool) override {
    return 0;  // The data source whose records it shows has them.
  }
  void DiscardSavedData() override { ask(&DSDataSourceBase::DiscardSavedData); }
  ErrorCode ExportTotaller(const GroupTreeWindow& window, QMFileBase& file) override {
    return ask(&DSDataSourceBase::ExportTotaller, window, file);
  }
  ErrorCode ForgetSavedDataStreams() override { return ask(&DSDataSourceBase::ForgetSavedDataStreams); }
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&, bool hasAlerts) override;
  ErrorCode SerializeEx(QMArchive&) override;  // Reads the older form, which is never written.

 private:
  struct Range {  // of records in the data source that has them
    uint32_t first = 0, count = 0;
  };
  Range range() const;
  DSDataSourceBase* records() const;  // the data source that has them; null once it is gone
  // Asks the data source above; without it the answer is 0, false or null.
  template <class Member, class... Arguments>
  std::invoke_result_t<Member, DSDataSourceBase&, Arguments...> ask(Member member,
                                                                    Arguments&&... arguments) const {
    DSDataSourceBase* source = records();
    if (!source) return std::invoke_result_t<Member, DSDataSourceBase&, Arguments...>();
    return std::invoke(member, *source, std::forward<Arguments>(arguments)...);
  }
  ErrorCode findGroup(DSReadProgressListener*);
  ErrorCode transferState(FieldSink);  // record 52

  std::vector<uint32_t> storedList_;  // read from a file, and written again; nothing else uses it
  bool groupIsStale_ = false;
};

}  // namespace vr
