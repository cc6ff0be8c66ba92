// Running totals: summaries that are counted and reset record by record, under conditions. The reader of the
// records and those who show the values share them.
#pragma once
#include <memory>
#include <span>

#include "framework/base/object.h"

namespace vr {

class DSDataValue;
template <class T>
class Ref;

// One running total, as the report defines it.
class RunningTotal {
 public:
  // With None, a total is never reset, or always counted.
  enum class When : uint8_t { None, FieldChanges, GroupChanges, FormulaHolds };
  struct Condition {
    When when = When::None;
    const QMObject* object = nullptr;  // the field or formula
    int group = 0;                     // from 1, the outermost
  };
  virtual Condition ResetsWhen() const = 0;
  virtual Condition CountsWhen() const = 0;

 protected:
  ~RunningTotal() = default;
};

// The record that is being read, and the one before it.
class RunningTotalRecord {
 public:
  virtual ErrorCode GetValue(const QMObject& field, Ref<DSDataValue>&) = 0;
  // Also true if only one of the two records has a value.
  virtual bool HasChanged(const QMObject& field) = 0;
  virtual bool BeginsGroup(int& level) = 0;         // the outermost group that begins here
  virtual bool Holds(const QMObject& formula) = 0;  // Answers false if the formula fails.

 protected:
  ~RunningTotalRecord() = default;
};

// The summaries that do the counting. They keep their own list of the totals that they are given.
class RunningTotalResults {
 public:
  virtual ~RunningTotalResults() = default;
  // Init makes results for these totals, and begins to count. SetInfos only lists the totals, for a copy that
  // has no results.
  virtual ErrorCode Init(std::span<RunningTotal* const>) = 0;
  virtual void SetInfos(std::span<RunningTotal* const>) = 0;
  virtual bool HasResults() const = 0;
  virtual int32_t GetSize() const = 0;
  virtual RunningTotal* GetOperation(int32_t index) const = 0;
  virtual void BeginRecord() {}
  virtual ErrorCode AddRecord(int32_t index, RunningTotalRecord&) = 0;
  virtual ErrorCode ResetSummary(const RunningTotal&) = 0;
  // The value is good until the next record. With `previous` it is the value from before the current record.
  virtual ErrorCode GetResult(const RunningTotal&, DSDataValue*& value, bool previous) = 0;
  virtual std::unique_ptr<RunningTotalResults> CreateEmpty() const = 0;
  virtual std::unique_ptr<RunningTotalResults> Clone() const = 0;
};

// The running totals of one pass through the records, with their values so far. Held by std::shared_ptr.
class SharedValueArray : public QMObject {
 public:
  explicit SharedValueArray(std::unique_ptr<RunningTotalResults>);
  SharedValueArray(const SharedValueArray&);        // Copies the totals without their values.
  std::shared_ptr<SharedValueArray> Clone() const;  // Copies the totals with their values.
  virtual ErrorCode Init(std::span<RunningTotal* const>);
  virtual void SetInfos(std::span<RunningTotal* const>);
  // The value is null while there are no results.
  ErrorCode Lookup(const RunningTotal&, DSDataValue*& value, bool previous = false);
  RunningTotal* GetOperation(int32_t index) const { return results_->GetOperation(index); }
  ErrorCode MatchAll(RunningTotalRecord&);  // Call it once for each record.

 private:
  std::unique_ptr<RunningTotalResults> results_;
  bool ready_ = false;
};

}  // namespace vr
