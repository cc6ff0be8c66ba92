// What the formulas of one report see of it: its fields, groups and alerts, and the records of the reader
// that is attached. Without a reader all values are null.
//
//   276   the variables   277      (the stored form)
#pragma once
#include <optional>

#include "formula/currency.h"
#include "formula/host.h"
#include "report/sources/record_reader.h"
#include "values/format_values.h"

namespace vr {

class RDReportDefinition;

class RDReportFormulaInterface : public FLFormulaInterface, public FLCurrencyHost {
 public:
  explicit RDReportFormulaInterface(RDReportDefinition* = nullptr);
  ~RDReportFormulaInterface() override;

  DSRecordReader* GetRecordReader() const { return reader_.get(); }
  void SetRecordReader(DSRecordReader*);
  // Attaches a reader for as long as it lives, and then the one from before again.
  class ReaderScope {
   public:
    ReaderScope(RDReportFormulaInterface& host, DSRecordReader* reader) : host_(host), before_(host.reader_) {
      host_.SetRecordReader(reader);
    }
    ReaderScope(const ReaderScope&) = delete;
    ~ReaderScope() { host_.SetRecordReader(before_.get()); }

   private:
    RDReportFormulaInterface& host_;
    Ref<DSRecordReader> before_;
  };

  // For a subreport, while it is formatted in its place: the reader of the report around it, whose shared
  // variables are its own.
  class WithinReport {
   public:
    WithinReport(RDReportFormulaInterface& host, DSRecordReader& around)
        : host_(host), before_(std::exchange(host.around_, &around)) {}
    WithinReport(const WithinReport&) = delete;
    ~WithinReport() { host_.around_ = before_; }

   private:
    RDReportFormulaInterface& host_;
    DSRecordReader* before_;
  };

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  static ErrorCode LoadTSLV(QMTSLVStream&, std::unique_ptr<RDReportFormulaInterface>&);
  ErrorCode SerializeEx(QMArchive&) override;

  FLFormulaVariableManager* GetMainReportVariableManager() override;
  FLVariableValueSet* GetRecordSourceState() override;
  FLVariableValueSet* GetMainReportValueSet() override;

  bool ForEachField(const std::function<bool(FLField&)>& visit) override;
  ErrorCode LookupField(std::string_view name, FLField*&) override;
  FLAlert* FindAlert(std::string_view name) override;
  ErrorCode GetSummaryField(FLAreaPair*, FLField& summarized, int32_t operation, FLField* second,
                            int32_t number, FLField*&) override;
  ErrorCode CreateSpecialVarField(int32_t kind, FLField*&) override;
  ErrorCode CreateGroupNameField(int32_t ownerKind, FLAreaPair&, FLField*&) override;
  FLAreaPair* FindAreaPair(int32_t kind) override;
  FLAreaPair* FindGroupCondition(FLField&, int32_t condition, bool exact) override;
  bool IsFieldConstantOverGroup(FLField&, FLFormula&, std::span<FLField* const> used) override;
  bool IsFieldConstantForLevel(FLField&, FLFormula&) override;
  std::optional<int32_t> LookupDateGroupCondition(std::string_view) override;
  std::optional<int32_t> LookupTimeGroupCondition(std::string_view) override;
  std::optional<int32_t> LookupDateTimeGroupCondition(std::string_view) override;
  std::optional<int32_t> LookupBooleanGroupCondition(std::string_view) override;
  bool IsRecordDataOnly() override;
  bool AreFieldValuesAvailable(bool evenInSubreport) override;

  ErrorCode GetPreviousFieldValue(FLField&, Values&, RangeFlags&) override;
  ErrorCode GetPreviousFieldData(FLField&, FLDataValue&) override;
  ErrorCode GetFieldValue(FLField&, Values&, RangeFlags&) override;
  ErrorCode GetFieldData(FLField&, FLDataValue&) override;
  ErrorCode GetNextFieldValue(FLField&, Values&, RangeFlags&) override;
  ErrorCode GetNextFieldData(FLField&, FLDataValue&) override;
  bool IsInRepeatedGroupHeader() override;
  bool IsOnFirstRecord() override;
  bool IsOnLastRecord() override;
  void* GetUserFunctionState() override;
  std::optional<FieldType> GetObjectValueType(RDReportObject*, std::string_view name) override;
  DSDataValue* FindNamedItem(const FLNamedValues*, std::string_view name) override;
  const RDNumericFieldFormatInstance* GetCurrencyFormat() override;

 private:
  ErrorCode readValue(FLField&, RecordSlot, FLDataValue&);
  ErrorCode readValues(FLField&, RecordSlot, Values&, RangeFlags&);

  RDReportDefinition* report_;
  Ref<DSRecordReader> reader_;
  DSRecordReader* around_ = nullptr;
  std::optional<RDNumericFieldFormatInstance> currency_;
  bool isCurrencyKnown_ = false;  // Only then `currency_` stays as it is: see GetCurrencyFormat.
};

}  // namespace vr
