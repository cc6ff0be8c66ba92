// The fields that one run of a report needs, with those that they rest on. They stay the report manager's.
#pragma once
#include <unordered_map>

#include "report/fields/field_lists.h"

namespace vr {

// Which fields come and go together with a field.
struct FieldReach {
  bool withDependencies = false;  // the fields that it rests on
  bool throughSummaries = false;  // among them, what summaries summarize
};

class DSFieldManagerInterface : public RDFieldManagerInterface {
 public:
  explicit DSFieldManagerInterface(RDFieldManager& source);
  ~DSFieldManagerInterface() override;

  void AddUsedField(RDFieldDefinition*, FieldReach = {});  // A field without a use is not added.
  void RemoveUsedField(RDFieldDefinition*, FieldReach = {});
  void CopySpecialAndParameterFields();
  void RemoveGroupOrderAndGridFields();
  void OrderLikeSource();
  void ClearUsedFields();

  void AddExtraSummary(RDSummaryFieldDefinition&);  // The summary counts as used while it is listed.
  void ReleaseExtraSummaries(const std::function<bool(const RDSummaryFieldDefinition&)>& isIdle);
  bool HasExtraSummary(const RDSummaryFieldDefinition&) const;
  size_t GetAllSummaryFieldCount(bool withoutExtras = false) const;
  RDSummaryFieldDefinition* GetAllSummaryFieldAt(size_t index, bool withoutExtras = false) const;

  bool Contains(const RDFieldDefinition*) const;
  bool ContainsDatabaseField(const RDFieldDefinition*) const;
  bool ContainsSQLExpressionField(const RDFieldDefinition*) const;
  // The next three functions answer from the report's manager of fields.
  RDDatabaseFieldDefinition* GetDatabaseFieldAt(size_t index) const;
  int32_t IndexOfDatabaseField(const RDFieldDefinition*) const override;
  RDDatabaseFieldDefinition* GetUsedBinaryField(size_t n) const;

  void OnDependencyChanged(QMObject* source, int32_t hint,
                           intptr_t value) override;  // a deleted field leaves

 private:
  RDFieldManager& source_;
  std::unordered_map<const QMObject*, FieldReference> members_;
  std::vector<FieldReference> copied_;  // They are listed, but are not in members_.
  std::vector<FieldReferenceTo<RDSummaryFieldDefinition>> extraSummaries_;
};

}  // namespace vr
