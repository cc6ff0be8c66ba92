// What one run of a report is asked for: the values of its parameter fields, which group it drills into, and
// which alerts its records raised.
//
//   set          59 { serial, report, count, option }   its entries   60
//   entry        48 { report, count of values, has drill-down, path }   values   [50]
//                119 { alerts, count of waiting values }   these   51
//   drill-down   50 { level, first record, count, several values, field, value, field, value, path }
//   report       1: the stream's | 0, then the number of a subreport
//   path         count, 0, the entries
//
// The archives of older reports hold the same, each object after two words: 1 if it is missing, and its kind.
#pragma once
#include <atomic>
#include <memory>
#include <vector>

#include "framework/base/object.h"
#include "framework/base/pool.h"
#include "framework/base/ref.h"
#include "report/fields/field_reference.h"
#include "values/record_position.h"
#include "values/value_bytes.h"

namespace vr {

class DSPromptingVarValue;
class DSReportParameters;
class FLVariableValueSet;
class FieldSink;
class RDFieldManager;
class RDPromptingVarFieldDefinition;
class RDReportAlert;
class RDReportDocument;

inline constexpr uint16_t kParametersEntryEnd = 51;

// The group that a drill-down shows, as the totals of the parent describe it.
class DSDrillDownParameters : public QMObject {
 public:
  DSDrillDownParameters() = default;
  DSDrillDownParameters(const DSDrillDownParameters&);

  uint16_t groupLevel = 0xFFFF;
  int32_t firstRecord = -1, recordCount = -1;  // in the parent; -1: not known
  // A MergeKind: 0 for a group with a value of its own. Any other group gathers several; then the last entry
  // of the path is the number of groups that stand before it.
  int16_t severalValues = 0;
  GroupPath groupPath;

  // The field and the value that form the group. In specified order the condition is the number of a named
  // group, and the second is what forms groups among the others.
  RDFieldDefinition* GetConditionField() const { return conditionField_.get(); }
  RDFieldDefinition* GetSecondField() const { return secondField_.get(); }
  const ValueBytes& GetConditionValue() const { return conditionValue_; }
  const ValueBytes& GetSecondValue() const { return secondValue_; }
  void SetCondition(RDFieldDefinition*, const void* bytes);
  void SetSecond(RDFieldDefinition*, const void* bytes);

  bool IsEqual(const QMObject*) const override;  // Compares only the paths.
  bool IsSamePath(const DSDrillDownParameters&) const;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);
  // Writes or reads, with fields of that manager. Every failure is error::drillDownParametersFailed.
  ErrorCode TransferArchive(QMArchive&, RDFieldManager&);

 private:
  ErrorCode transfer(FieldSink&);
  static ErrorCode transferPlace(FieldSink&, DSDrillDownParameters&);
  static ErrorCode transferValues(FieldSink&, DSDrillDownParameters&);

  FieldReference conditionField_{this, CountedAs::Hold}, secondField_{this, CountedAs::Hold};
  ValueBytes conditionValue_, secondValue_;
};

struct ParameterComparing {
  bool noDrillDownExpected = false;
  bool noAlertsExpected = false;
};

struct ParameterMerging {
  bool useSubreportLinks = false;                         // Parameters that links fill get no value.
  std::vector<DSPromptingVarValue*>* toPrompt = nullptr;  // The values that the user has yet to give.
};

// The parameters of one report or subreport. A drill-down with an empty path is a subreport's share of
// records.
class DSDataSourceParameters : public QMAssociationItem, public Pooled<DSDataSourceParameters> {
 public:
  explicit DSDataSourceParameters(RDReportDocument* = nullptr, std::unique_ptr<DSDrillDownParameters> = {});
  DSDataSourceParameters(const DSDataSourceParameters&);
  ~DSDataSourceParameters() override;

  RDReportDocument* GetReport() const { return report_; }
  bool RefersTo(const void* report) const override { return report == report_; }
  DSDrillDownParameters* GetDrillDownParameters() const { return drillDown_.get(); }
  // The group path becomes theirs, or empty.
  void SetDrillDownParameters(std::unique_ptr<DSDrillDownParameters>);
  const GroupPath& GetGroupPath() const { return path_; }
  bool IsDrillDownWithoutPath() const { return drillDown_ && !path_.count; }

  // ---- The values of parameter fields, at most one for each. A field is named by its sequence number.
  using Values = std::vector<std::unique_ptr<DSPromptingVarValue>>;
  const Values& GetValues() const { return values_; }
  DSPromptingVarValue* FindPromptingValue(uint16_t parameter) const;  // null when there is none
  const void* GetFirstValueOf(uint16_t parameter) const;              // null also for a range
  void SetValue(std::unique_ptr<DSPromptingVarValue>);  // Takes the place of the one for the same field.
  void SetDefaultValues();                              // Each gets its field's first default value.
  // Where nobody was asked, a stored procedure runs with what its database has. The records stay with that
  // when the database gets another value for a further run.
  void KeepDatabaseValues();               // those that the database has now
  ErrorCode ReturnDatabaseValues() const;  // gives the kept ones back to it
  // Where nobody was asked, and the database has another value by now, it has that of `records` as a given
  // one.
  DSDataSourceParameters WithDatabaseValuesOf(const DSDataSourceParameters& records) const;
  // The kept one, or what the database has.
  const DSPromptingVarValue& GetDatabaseValue(RDPromptingVarFieldDefinition&) const;
  void TakeDatabaseValuesOf(DSDataSourceParameters& former);

  const std::vector<Ref<RDReportAlert>>& GetAlerts() const { return alerts_; }
  RDReportAlert* FindAlert(std::string_view name) const;
  void AddAlert(RDReportAlert&);
  void ReleaseAlerts();
  bool HasAlerts() const { return alertAdded_ || !alerts_.empty(); }

  // Brings the values in step with the report's parameter fields, taking what `earlier` and the database have
  // for them. What it lists in `toPrompt` stays its own.
  ErrorCode Merge(const ParameterMerging&, const DSReportParameters* earlier = nullptr);
  bool AreValuesComplete(bool valueRequired, bool useSubreportLinks) const;

  bool IsEqual(const QMObject*) const override;
  // What is not expected, `other` must lack, whatever this one has.
  bool IsEqual(const DSDataSourceParameters& other, ParameterComparing) const;

  size_t GetHashOfValues() const;  // Equal parameters have the same.

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  static ErrorCode CreateFromTSLV(QMTSLVStream&, std::unique_ptr<DSDataSourceParameters>&);
  ErrorCode SerializeEx(QMArchive&) override;
  // The archive may hold none; then the pointer is null.
  static ErrorCode ReadFromArchive(QMArchive&, std::unique_ptr<DSDataSourceParameters>&);

 private:
  friend class DSReportParameters;
  ErrorCode loadTSLV(QMTSLVStream&);
  ErrorCode loadAlerts(QMTSLVStream&);
  ErrorCode loadValues(QMTSLVStream&, uint16_t count, bool wait);
  ErrorCode transferArchive(FieldSink&);
  ErrorCode transferArchivedValues(FieldSink&);
  void takeOldDatabaseValues();
  std::vector<RDPromptingVarFieldDefinition*> fieldsToFill(bool useSubreportLinks) const;
  void mergeValue(RDPromptingVarFieldDefinition&, const DSDataSourceParameters* earlier);

  RDReportDocument* report_;
  Values values_;
  mutable Values databaseValues_;  // not stored
  std::unique_ptr<DSDrillDownParameters> drillDown_;
  GroupPath path_;
  std::vector<Ref<RDReportAlert>> alerts_;
  bool alertAdded_ = false;  // Stays when the alert itself is gone from the report that is loaded.
};

// The parameters of a main report and all its subreports. Make it with makeRef.
class DSReportParameters : public QMObjectWithDependencies, public RefCounted {
 public:
  explicit DSReportParameters(RDReportDocument* = nullptr);
  DSReportParameters(const DSReportParameters&);
  ~DSReportParameters() override;
  // Makes a set and fills it.
  static ErrorCode Create(RDReportDocument&, Ref<DSReportParameters>&, bool prompt);

  RDReportDocument* GetReport() const { return report_; }
  uint16_t GetSerial() const { return serial_; }
  // 0 in all sets that are made here. A file may hold others, which DropParameterSetsWithoutValues leaves.
  uint16_t optionWord = 0;
  // The shared variables with which a subreport begins that was opened from a page. Usually null; not stored.
  Ref<FLVariableValueSet> sharedAtStart;

  // Makes one entry for each report of the tree, and asks the user for the values that are missing. A
  // cancelled prompt answers error::userCancelled; the values then count as given.
  ErrorCode Fill(bool prompt);
  bool AreValuesComplete(bool valueRequired) const;
  const std::vector<std::unique_ptr<DSDataSourceParameters>>& GetEntries() const { return entries_; }
  DSDataSourceParameters* Find(const RDReportDocument&) const;  // Also called FindForSubreport.
  void AddCopy(const DSDataSourceParameters&);                  // Replaces the entry of the same report.
  void Remove(const RDReportDocument&);
  bool AnyHasAlerts() const;

  bool IsEqual(const QMObject*) const override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  static ErrorCode CreateFromTSLV(QMTSLVStream&, Ref<DSReportParameters>&);
  ErrorCode SerializeEx(QMArchive&) override;
  static ErrorCode ReadFromArchive(QMArchive&, Ref<DSReportParameters>&);  // null when the archive holds none

 private:
  friend class RDReportDocument;
  ErrorCode loadTSLV(QMTSLVStream&);
  void takeSerial(uint16_t stored);
  ErrorCode mergeEntries(std::vector<DSPromptingVarValue*>& toPrompt);

  RDReportDocument* report_;
  RDReportDocument* listedIn_ = nullptr;  // the document that lists this set, and hears of its end
  std::vector<std::unique_ptr<DSDataSourceParameters>> entries_;
  uint16_t serial_;
  static inline std::atomic<uint16_t> nextSerial_ = 0;
};

}  // namespace vr
