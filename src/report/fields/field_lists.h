// The owner as a field sees it, and a report's fields in lists by kind.
//
//   110 { parameters are sorted, eight counts }
#pragma once
#include <array>
#include <functional>

#include "model/enums.h"
#include "report/fields/field_kinds.h"
#include "report/fields/group_owner.h"

namespace vr {

class DBDatabaseDefinition;
class RDAreaPair;
class RDDatabaseFieldDefinition;
class RDGroupNameFieldDefinition;
class RDPromptingVarFieldDefinition;
class RDRunningTotalFieldDefinition;
class RDSpecialVarFieldDefinition;
class RDSQLExpressionFieldDefinition;
class RDSummaryFieldDefinition;
struct FormulaRole;
struct SummaryOperands;

// The base answers error::notImplemented and no field to every request.
class RDFieldManagerBase : public QMObject {
 public:
  virtual RDReportDefinition* GetReportDefinition() const { return nullptr; }
  virtual DBDatabaseDefinition* GetDatabaseDefinition() const { return nullptr; }
  virtual bool IsReportManager() const { return false; }
  // While the owner is busy, fields neither compile nor check nor end by themselves.
  virtual bool IsBusy() const { return false; }
  virtual FLFormulaInterface* GetFormulaInterface() const { return nullptr; }

  virtual ErrorCode FindFieldByName(std::string_view formulaName, RDFieldDefinition*&);
  virtual ErrorCode GetSpecialVarField(VRSpecialVarType, RDSpecialVarFieldDefinition*&);
  virtual ErrorCode GetSummaryField(RDReportObject* crossTab, const SummaryOperands&,
                                    RDSummaryFieldDefinition*&);
  virtual ErrorCode GetGroupSummaryField(RDAreaPair*, const SummaryOperands&, RDSummaryFieldDefinition*&);
  virtual ErrorCode AddFormulaField(std::string name, const FormulaRole&, RDFormulaFieldDefinition*&);
  // Deletes the field, whatever its counts. Stands for RemoveFormulaField, RemoveSummaryField and their kin.
  virtual void RemoveField(RDFieldDefinition&) {}
  virtual void OnFieldRenamed(RDFieldDefinition&) {}
  ErrorCode SerializeEx(QMArchive&) override;
};

// Which formulas count. By default all do.
struct FormulaFilter {
  bool namedOnly = false;
  bool withTyped = false;  // With namedOnly, anonymous formulas of a fixed type count too.
};

class RDFieldManagerInterface : public RDFieldManagerBase {
 public:
  // Marks an index that holds the kind of a built-in formula.
  static constexpr uint16_t kBuiltInFormula = 0x8000;

  RDReportDefinition* GetReportDefinition() const final { return report_; }
  DBDatabaseDefinition* GetDatabaseDefinition() const final;
  bool IsReportManager() const final { return true; }
  FLFormulaInterface* GetFormulaInterface() const final;

  // ---- The lists. The definition's own five formulas stand in none.
  const std::vector<RDFieldDefinition*>& GetFields(FieldKind kind) const { return lists_[size_t(kind)]; }
  template <class T>
  T* GetFieldAt(size_t index) const {  // Answers null past the end. Stands for GetSummaryFieldAt and its kin.
    auto& list = GetFields(T::kKind);
    return index < list.size() ? static_cast<T*>(list[index]) : nullptr;
  }
  // Visits the fields from the last to the first, while `visit` answers true; it may remove fields. Unused
  // fields are skipped, except formulas and parameters. Answers whether it came to the end.
  bool ForEachField(FieldKind, const std::function<bool(RDFieldDefinition&)>& visit) const;
  template <class T, class F>
  bool ForEach(F&& visit) const {  // Stands for ForEachFormulaField and its kin.
    return ForEachField(T::kKind, [&](RDFieldDefinition& field) { return visit(static_cast<T&>(field)); });
  }

  size_t GetFormulaFieldCount(FormulaFilter = {}) const;
  RDFormulaFieldDefinition* GetFormulaField(uint16_t index, FormulaFilter = {}) const;
  size_t GetParameterFieldCount(bool usedOnly = false) const;
  RDPromptingVarFieldDefinition* GetParameterField(size_t index, bool usedOnly = false) const;
  size_t CountUsedGroupSummaries() const;
  virtual int32_t IndexOfDatabaseField(const RDFieldDefinition*) const;  // Answers -1 if it is not there.
  // Whether a named formula that is in use has a shared variable.
  bool AnyUsedFormulaHasFirstUsageFlag() const;

  // ---- Looking up. Null when there is none; nothing is made.
  RDFormulaFieldDefinition* FindFormulaFieldByName(std::string_view) const;
  // A prefixed name begins with "?", which is no part of the parameter's name, or with "&", which is.
  RDPromptingVarFieldDefinition* FindParameterFieldByName(std::string_view, bool prefixed = false) const;
  RDPromptingVarFieldDefinition* FindParameterFieldById(uint16_t sequenceNumber) const;
  // The letter case must match.
  RDRunningTotalFieldDefinition* FindRunningTotalFieldByName(std::string_view) const;
  RDSQLExpressionFieldDefinition* FindSQLExpressionFieldByName(std::string_view) const;
  RDDatabaseFieldDefinition* FindDatabaseFieldByAnyName(std::string_view) const;
  RDSpecialVarFieldDefinition* FindSpecialVarField(VRSpecialVarType) const;
  RDSummaryFieldDefinition* FindSummaryField(const RDAreaPair*, const RDReportObject* crossTab,
                                             const SummaryOperands&) const;
  RDGroupNameFieldDefinition* FindGroupNameField(GroupOwner, uint16_t number) const;

  ErrorCode SaveTSLV(QMTSLVStream&) override;

  bool sortParameters = false;  // building their pick list sorts the parameters themselves

 protected:
  using FieldCounts = std::array<uint16_t, kFieldKindCount>;  // by kind

  explicit RDFieldManagerInterface(RDReportDefinition* report) : report_(report) {}
  ErrorCode ReadTSLVBody(QMTSLVStream&, FieldCounts&);

  // Finds the first field of that name in any letter case, but prefers a named formula to an anonymous one.
  virtual RDFieldDefinition* findByName(FieldKind, std::string_view) const;
  // Answers nothing for a field that no name finds.
  static std::optional<std::string> lookupName(const RDFieldDefinition&);
  // The names of table and column must match exactly.
  RDDatabaseFieldDefinition* findColumnField(std::string_view table, std::string_view column) const;

  // As ForEachField, but no field is skipped.
  bool walk(FieldKind, const std::function<bool(RDFieldDefinition&)>& visit) const;
  template <class T>
  T* nthWhere(size_t n, auto&& holds) const {
    for (RDFieldDefinition* field : GetFields(T::kKind))
      if (holds(static_cast<const T&>(*field)) && n-- == 0) return static_cast<T*>(field);
    return nullptr;
  }
  template <class T>
  size_t countWhere(auto&& holds) const {
    return size_t(std::count_if(GetFields(T::kKind).begin(), GetFields(T::kKind).end(),
                                [&](auto* field) { return holds(static_cast<const T&>(*field)); }));
  }
  std::vector<RDFieldDefinition*>& listOf(FieldKind kind) { return lists_[size_t(kind)]; }

  RDReportDefinition* report_;
  std::array<std::vector<RDFieldDefinition*>, kFieldKindCount> lists_;
};

}  // namespace vr
