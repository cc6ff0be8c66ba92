// A named condition that the report watches while it runs, with a message for when it holds.
//
//   336 { name, default message, message, enabled, 0, has condition, has message formula,
//         their indexes, level, 0, 0 }
#pragma once
#include "formula/host.h"
#include "framework/objects/proxy.h"
#include "report/fields/field_reference.h"

namespace vr {

class RDReportDefinition;

class RDReportAlert : public QMObjectWithProxy, public FLAlert, private RefCounted {
 public:
  explicit RDReportAlert(RDReportDefinition* owner) : owner_(owner) {}  // Make it with makeRef.
  ~RDReportAlert() override;
  void AddRef() const final { RefCounted::AddRef(); }
  void Release() const final { RefCounted::Release(); }
  using RefCounted::GetRefCount;
  RDReportDefinition* GetOwner() const { return owner_; }  // null when it has outlived its report
  QMDocBase* GetDocument() const override;

  const std::string& GetName() const final { return name_; }
  void SetName(std::string);
  bool IsEnabled() const final { return enabled_; }
  void SetEnabled(bool enabled) { enabled_ = enabled; }
  const std::string& GetDefaultMessage() const final { return defaultMessage_; }
  void SetDefaultMessage(std::string text) { defaultMessage_ = std::move(text); }
  // The message with which it was last raised.
  const std::string& GetRaisedMessage() const { return raisedMessage_; }
  void SetAlertMessage(std::string text) { raisedMessage_ = std::move(text); }
  void ClearAlertMessage() { raisedMessage_.clear(); }

  RDFormulaFieldDefinition* GetConditionFormula() const;
  RDFormulaFieldDefinition* GetMessageFormula() const;
  void SetConditionFormula(RDFormulaFieldDefinition*);
  void SetMessageFormula(RDFormulaFieldDefinition*);
  FLFormula* GetAlertCondition() const final;
  FLFormula* GetAlertMessage() const final;
  void VisitUsedFields(FieldCollector&, FieldWalk) const;

  // At level 0 the alert is checked once for the report, at 1 to n for each group of that level, at n + 1 for
  // each record.
  uint16_t GetEvaluationLevel() const { return level_; }
  void SetEvaluationLevel(uint16_t level) { level_ = level; }
  void ComputeEvaluationLevel();
  bool IsDetailLevel() const;
  bool IsGroupLevel() const { return !IsDetailLevel(); }
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);
  static ErrorCode Load(QMTSLVStream&, RDReportDefinition& owner, Ref<RDReportAlert>&);
  ErrorCode WriteArchive(QMArchive&) const;  // Writes it for undo, without the raised message and the level.
  ErrorCode ReadArchive(QMArchive&);

 protected:
  Kept<QMProxy> CreateProxy() override;

 private:
  friend class RDReportDefinition;

  RDReportDefinition* owner_;
  FormulaReference condition_{this}, message_{this};
  std::string name_, raisedMessage_, defaultMessage_;
  bool enabled_ = false;
  uint16_t level_ = 0;
};

}  // namespace vr
