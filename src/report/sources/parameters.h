// What one run of a report is asked for: which group it drills into, and which alerts its records raised.
//
//   set          59 { serial, report, count, option }   its entries   60
//   entry        48 { report, count of values, has drill-down, path }   values   [50]   119 { alerts }   51
//   drill-down   50 { level, first record, count, several values, field, value, field, value, path }
//   report       1: the stream's | 0, then the number of a subreport
//   path         count, 0, the entries
#pragma once
#include <memory>
#include <vector>

#include "framework/base/object.h"
#include "framework/base/ref.h"
#include "report/fields/field_reference.h"
#include "values/record_position.h"
#include "values/value_bytes.h"

namespace vr {

class DSReportParameters;
class FieldSink;
class RDReportAlert;
class RDReportDocument;

// The group that a drill-down shows, as the totals of the parent describe it.
class DSDrillDownParameters : public QMObject {
 public:
  DSDrillDownParameters() = default;
  DSDrillDownParameters(const DSDrillDownParameters&);

  uint16_t groupLevel = 0xFFFF;
  int32_t firstRecord = -1, recordCount = -1;  // in the parent
  // Set if it gathers several groups; the last entry of the path then counts them.
  int16_t severalValues = 0;
  GroupPath groupPath;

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

 private:
  ErrorCode transfer(FieldSink&);
  static ErrorCode transferValues(FieldSink&, DSDrillDownParameters&);

  FieldReference conditionField_{this, CountedAs::Hold}, secondField_{this, CountedAs::Hold};
  ValueBytes conditionValue_, secondValue_;
};

struct ParameterComparing {
  bool noDrillDownExpected = false;
  bool noAlertsExpected = false;
};

struct ParameterMerging {
  bool valueRequired = false;
  bool useSubreportLinks = false;  // Parameters that links fill need no value.
};

// The parameters of one report or subreport. A drill-down with an empty path is a subreport's share of
// records.
class DSDataSourceParameters : public QMAssociationItem {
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

  const std::vector<Ref<RDReportAlert>>& GetAlerts() const { return alerts_; }
  RDReportAlert* FindAlert(std::string_view name) const;
  void AddAlert(RDReportAlert&);
  void ReleaseAlerts();
  bool HasAlerts() const { return alertAdded_ || !alerts_.empty(); }

  // Brings the values in step with the report's parameter fields, taking what `earlier` has for them.
  ErrorCode Merge(ParameterMerging, const DSReportParameters* earlier = nullptr);
  bool AreValuesComplete(bool valueRequired, bool useSubreportLinks) const;

  bool IsEqual(const QMObject*) const override;
  // What is not expected, `other` must lack, whatever this one has.
  bool IsEqual(const DSDataSourceParameters& other, ParameterComparing) const;

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  static ErrorCode CreateFromTSLV(QMTSLVStream&, std::unique_ptr<DSDataSourceParameters>&);

 private:
  friend class DSReportParameters;
  ErrorCode loadTSLV(QMTSLVStream&);
  ErrorCode loadAlerts(QMTSLVStream&);
  bool needsValues(bool useSubreportLinks) const;
  ErrorCode mergeValues(bool valueRequired, bool useSubreportLinks, const DSReportParameters* earlier);
  ErrorCode loadValues(QMTSLVStream&, uint16_t count);

  RDReportDocument* report_;
  std::unique_ptr<DSDrillDownParameters> drillDown_;
  GroupPath path_;
  std::vector<Ref<RDReportAlert>> alerts_;
  bool alertAdded_ = false;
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
  uint16_t optionWord = 0;

  ErrorCode Fill(bool prompt);  // Makes one entry for each report of the tree.
  bool AreValuesComplete(bool valueRequired) const;
  const std::vector<std::unique_ptr<DSDataSourceParameters>>& GetEntries() const { return entries_; }
  DSDataSourceParameters* Find(const RDReportDocument&) const;  // Also called FindForSubreport.
  void AddCopy(const DSDataSourceParameters&);                  // Replaces the entry of the same report.
  void Remove(const RDReportDocument&);
  bool AnyHasAlerts() const;

  bool IsEqual(const QMObject*) const override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  static ErrorCode CreateFromTSLV(QMTSLVStream&, Ref<DSReportParameters>&);
  static ErrorCode ReadFromArchive(QMArchive&, Ref<DSReportParameters>&);

 private:
  friend class RDReportDocument;
  ErrorCode loadTSLV(QMTSLVStream&);

  RDReportDocument* report_;
  RDReportDocument* listedIn_ = nullptr;
  std::vector<std::unique_ptr<DSDataSourceParameters>> entries_;
  uint16_t serial_;
};

}  // namespace vr
