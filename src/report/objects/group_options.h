// How one group of a report, or one row or column of a grid, is formed and ordered. While they are attached
// to a live group, the options keep its name field and the formula that orders its named groups in step.
//
//   229 { field, condition, direction, ... }
//   [231 { others mode, count }  233 { name, condition } ...  232]   230
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "framework/base/object.h"
#include "model/enums.h"
#include "report/fields/field_reference.h"
#include "report/fields/group_owner.h"
#include "values/field_type.h"

namespace vr {

class QMFileBase;
class RDGroupAreaPair;
class RDGroupNameFieldDefinition;
class RDReportDefinition;
class RDSection;
enum class FieldKind : int16_t;

struct RDValueRange {
  std::string name, condition;  // formula text
  bool operator==(const RDValueRange&) const = default;
};

// What becomes of values that no named group takes. The number is also their sort key.
enum class OthersMode : int32_t { Together, Discarded, OwnGroups };

struct RDValueRangeList {
  std::vector<RDValueRange> ranges;
  OthersMode othersMode = OthersMode::OwnGroups;
  bool operator==(const RDValueRangeList&) const = default;
};

// Conditions are numbered by the type of the field: see values/value_order.h.
std::string GetGroupConditionName(FieldType, int32_t condition);  // "monthly"; empty for those without one
std::optional<int32_t> LookupGroupConditionName(std::string_view, FieldType);
// Conditions on true and false need the records as they come: a group in another order would lose its
// condition with the next save.
constexpr bool ConditionNeedsOriginalOrder(FieldType type, int32_t condition) {
  return type == FieldType::Boolean && condition;
}

class RDGroupOptions : public QMObjectWithDependencies {
 public:
  static constexpr int32_t kNameFromFormula = 2;  // A value of groupNameSource.

  explicit RDGroupOptions(RDFieldDefinition* = nullptr, int32_t condition = 0,
                          VRSortDirection = vrAscendingOrder, CountedAs = CountedAs::Use);
  RDGroupOptions(const RDGroupOptions&);  // The copy is not attached.
  RDGroupOptions(const RDGroupOptions&, CountedAs);
  RDGroupOptions& operator=(const RDGroupOptions&);
  ~RDGroupOptions() override;

  // ---- Whose they are
  // Says whose group they form. Only attached options keep its name field and its order formula in step.
  void Attach(GroupOwner, uint16_t number, RDReportDefinition*, bool attached);
  void SetAttached(bool);
  // Says which pair of the report they form, whose number they follow. With null a report's group lets go of
  // its name field and its formulas.
  void SetLinkedOwner(RDGroupAreaPair*);
  GroupOwner GetOwnerKind() const { return ownerKind_; }
  uint16_t GetNumber() const { return number_; }  // from 0
  RDGroupAreaPair* GetLinkedOwner() const { return linkedGroup_; }
  RDReportDefinition* GetReportDefinition() const { return report_; }
  void Refresh();  // Brings the order formula up to date.

  // ---- Forming and ordering
  RDFieldDefinition* GetConditionField() const { return conditionField_.get(); }
  int32_t GetCondition() const { return condition_; }
  VRSortDirection GetSortDirection() const { return direction_; }
  bool NeedsOriginalOrder() const;  // for its condition
  void SetConditionField(RDFieldDefinition*);
  void SetCondition(int32_t);
  void SetSortDirection(VRSortDirection);

  const RDValueRangeList* GetSpecifiedGroups() const { return specified_ ? &*specified_ : nullptr; }
  const std::string& GetSpecifiedOthersName() const { return othersName_; }
  RDFormulaFieldDefinition* GetSpecifiedOrderFormula() const;
  void SetSpecifiedGroups(const RDValueRangeList*);
  void SetSpecifiedOthersName(std::string);
  void SetSpecifiedOrderFormula(RDFormulaFieldDefinition*);
  // Despite its name: true in specified order, if the others mode is Discarded.
  bool IsSpecifiedOrderWithOthersKept() const;
  // True in specified order, if the others mode is OwnGroups.
  bool IsSpecifiedOrderWithOthersGrouped() const;
  // Whether the order formula is needed: in specified order, to put all but the best N into one group, and
  // where a cross-tab is in specified order.
  bool HasCustomGroupOrder() const;
  ErrorCode CheckSpecifiedOrder() const;  // Fails in specified order without a named group.
  // Makes a formula that is true for the values of named groups. Nobody calls it.
  RDFormulaFieldDefinition* CreateNamedGroupSelection();  // null after a reported error

  uint16_t GetTopOrBottomN() const { return topOrBottomN_; }  // How many groups are kept; 0 keeps all.
  bool DiscardsOtherGroups() const { return discardOthers_; }
  const std::string& GetTopNOthersName() const { return topNOthersName_; }
  void SetTopOrBottomN(uint16_t groups, bool discardOthers);
  void SetTopNOthersName(std::string);
  uint16_t rankingSummary = 0;  // which of a cross-tab's summaries ranks its groups

  // Whether all groups are called by texts, all by other values, or all by names that the user has given.
  // None of these is true where some are and others are not. Nobody calls it.
  struct DerivedFlags {
    bool first = false, second = false, third = false;
  };
  DerivedFlags GetDerivedFlags() const;

  // ---- The name
  RDGroupNameFieldDefinition* GetGroupNameField() const;
  RDFormulaFieldDefinition* GetGroupNameFormula() const;
  void SetGroupNameField(RDGroupNameFieldDefinition*);
  void SetGroupNameFormula(RDFormulaFieldDefinition*);
  int32_t groupNameSource = 0;  // 0: the group's own value, 1: another field, 2: a formula

  // ---- Groups as a tree
  bool hierarchical = false;
  RDFieldDefinition* GetInstanceIdField() const { return instanceId_.get(); }
  RDFieldDefinition* GetParentIdField() const { return parentId_.get(); }
  void SetInstanceIdField(RDFieldDefinition*);  // Also called SetSecondFieldReference.
  void SetParentIdField(RDFieldDefinition*);    // Also called SetFieldReference.

  // Choices for the rows and columns of a grid, by kLastDateFlag (engine/totals/group_name.h) and by
  // kSuppressSubtotalFlag and kSuppressLabelFlag (engine/grids/grid_condition.h). Flag 1 is only stored.
  std::array<bool, 4> groupFlags{};

  void RenameInConditions(std::string_view oldName, std::string_view newName, FieldKind);
  void RenameColumnInConditions(std::string_view table, std::string_view oldName, std::string_view newName);
  // Also called OffsetFormulaPositions.
  void EnumerateFields(FieldCollector&, FieldWalk, bool withNameFormula) const;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  ErrorCode SaveToStream(QMTSLVStream&) const;
  ErrorCode LoadFromStream(QMTSLVStream&, RDGroupAreaPair* linkedGroup);
  ErrorCode SerializeEx(QMArchive&) override;  // Reads the older form, which is never written.
  // Writes or reads the same form with references to its fields, as the saved data of older reports have it.
  ErrorCode SerializeArchive(QMArchive&);
  // For undo and the clipboard: the fields are described, so that any report finds or makes them. The last
  // two do the same with a file of its own.
  ErrorCode StoreToMemoryArchive(QMArchive&) const;
  ErrorCode LoadFromMemoryArchive(QMArchive&, RDReportDefinition&, RDSection*);
  ErrorCode CopyToMemory(QMFileBase&) const;
  static ErrorCode CreateFromMemory(QMFileBase&, RDSection&, std::unique_ptr<RDGroupOptions>&);

 private:
  class Stored;
  bool isLive();  // True if attached to a group of a report; it then takes that group's number.
  void follow(RDGroupAreaPair*);
  void findNameField();
  void replaceConditionField(RDFieldDefinition*);
  void replaceCondition(int32_t);
  void replaceOwnField(FieldReference&, RDFieldDefinition*);
  void dropOwnFields();
  void onFieldDeleted(QMObject*);
  void normaliseCondition();
  std::string orderFormulaText() const;

  bool attached_ = false;
  GroupOwner ownerKind_ = GroupOwner::Report;
  uint16_t number_ = 0xFFFF;  // 0xFFFF: none yet
  RDReportDefinition* report_ = nullptr;
  RDGroupAreaPair* linkedGroup_ = nullptr;

  const CountedAs countedAs_;  // What a run keeps only holds the fields.
  FieldReference conditionField_{this, countedAs_}, instanceId_{this, countedAs_},
      parentId_{this, countedAs_};
  int32_t condition_ = 0;
  VRSortDirection direction_ = vrAscendingOrder;
  std::optional<RDValueRangeList> specified_;
  std::string othersName_, topNOthersName_;
  uint16_t topOrBottomN_ = 0;
  bool discardOthers_ = false;
  FieldReferenceTo<RDGroupNameFieldDefinition> nameField_{this, countedAs_};
  FormulaReference orderFormula_{this, countedAs_}, nameFormula_{this, countedAs_};
};

void registerGroupClasses();  // Makes these classes known to archives. Called once, at start.

}  // namespace vr
