// A report's areas as its clients hold them. Those of a group are also the way to what forms and orders it.
#pragma once
#include "automation/served/collection.h"
#include "automation/served/field_argument.h"
#include "automation/structure/band_options.h"
#include "report/bands/areas.h"
#include "report/bands/section_layout.h"
#include "report/definition/change.h"
#include "report/fields/field_definition.h"
#include "served/IArea.h"
#include "served/IAreas.h"

namespace vr {

class RDSummaryFieldDefinition;

// How the instances of a group are ordered by one of their summaries, and how many of them are kept.
struct GroupRanking {
  VRTopBottomNGroupSortOrder order = vrAllGroupsUnsorted;
  int32_t count = 0;
  bool discardsOthers = false;
  RDSummaryFieldDefinition* by = nullptr;  // null when nobody has chosen one
  bool awaitsSummary = false;              // All groups are to be sorted once one is chosen.
  bool KeepsAll() const { return order == vrAllGroupsUnsorted || order == vrAllGroupsSorted; }
};

// What belongs to a group answers error::notGroupArea elsewhere, what belongs to the details
// error::notDetailArea.
class RDAreaProxy : public Faces<RDAreaProxy, ProxyOf<RDArea>, IArea>, public CommonBandOptions<RDAreaProxy> {
 public:
  using Faces::Faces;

  const std::string& Name() const { return object().GetName(); }
  Status SetName(Ready, const std::string&);
  VRAreaKind Kind() const;
  Kept<CCmdTarget> Sections() const;

  static constexpr auto HideForDrillDown =
      bandOption<RDAreaProxy, &BandOptions::hideForDrillDown>(SectionOption::HideForDrillDown);
  const RDSectionOptions& options() const { return object().GetOptions(); }
  Status ApplyOptions(const RDSectionOptions&, SectionOption changed);

  // ---- The details. Lengths are those of labels and columns, in twips.
  int16_t CopiesToPrint() const { return int16_t(details().copiesToPrint); }
  Status SetCopiesToPrint(Ready, int16_t);
  int32_t DetailWidth() const { return layout().width; }
  int32_t DetailHeight() const { return layout().height; }
  int32_t HorizontalGap() const { return layout().horizontalGap; }

  // ---- A group
  int16_t GroupNumber() const { return group().GetGroupNumber(); }  // from 1
  bool RepeatGroupHeader() const { return group().repeatGroupHeader; }
  void SetRepeatGroupHeader(Ready, bool on) { set(group().repeatGroupHeader, on); }
  bool KeepGroupTogether() const { return group().keepGroupTogether; }
  void SetKeepGroupTogether(Ready, bool on) { set(group().keepGroupTogether, on); }
  int32_t GroupIndent() const { return group().groupIndent; }
  void SetGroupIndent(Ready, int32_t twips) { set(group().groupIndent, twips); }

  VRGroupCondition GroupCondition() const;
  Status SetGroupCondition(Ready, VRGroupCondition);
  RDFieldDefinition* GroupConditionField() const { return groupOptions().GetConditionField(); }
  Status SetGroupConditionField(Ready, RDFieldDefinition&);
  VRSortDirection SortDirection() const { return groupOptions().GetSortDirection(); }
  Status SetSortDirection(Ready, VRSortDirection);
  // An array of 2 by n texts: names and conditions. Only for a specified order.
  Result<Variant> SpecifiedGroups(Idle) const;
  Status SetSpecifiedGroups(Ready, const VARIANT&);

  // ---- A group's ranking, in any order: what is chosen while all groups are kept waits for an order of N.
  VRTopBottomNGroupSortOrder TopOrBottomNGroupSortOrder() const { return ranking().order; }
  Status SetTopOrBottomNGroupSortOrder(Ready, VRTopBottomNGroupSortOrder);
  int16_t NumberOfTopOrBottomNGroups() const { return int16_t(ranking().count); }
  Status SetNumberOfTopOrBottomNGroups(Ready, int16_t);
  bool DiscardOtherGroups() const { return ranking().discardsOthers; }
  Status SetDiscardOtherGroups(Ready, bool);
  QMObjectWithProxy* TopOrBottomNSortField() const;
  Status SetTopOrBottomNSortField(Ready, ISummaryFieldDefinition*);  // A summary in the group's areas.

  // ---- A group as a tree: each record names itself and its parent.
  bool EnableHierarchicalGroupSorting() const { return groupOptions().hierarchical; }
  void SetEnableHierarchicalGroupSorting(Ready, bool);
  Result<RDFieldDefinition*> ParentIDField() const;
  Result<RDFieldDefinition*> InstanceIDField() const;
  Status SetParentIDField(Ready, const VARIANT& field);  // after the instance's, and of the same type
  Status SetInstanceIDField(Ready, const FieldArgument&);

 private:
  RDReportDefinition& report() const { return *object().GetReportDefinition(); }
  RDDetailArea& details() const;
  const SectionLayoutRecord& layout() const;
  RDGroupAreaPair& group() const;
  const RDGroupOptions& groupOptions() const { return group().GetGroupOptions(); }
  void changed(ChangeCode, QMChangeData* = nullptr) const;
  void changeGroup(const RDGroupOptions&) const;
  template <class T>
  void set(T& property, T value) {
    if (property == value) return;
    property = value;
    changed(ChangeGroups);
  }
  GroupRanking ranking() const;
  Status rank(GroupRanking) const;
  Status choose(const GroupRanking&) const;
  GroupRanking& waiting() const;

  GroupRanking waiting_;  // that of a group lies with its header
};

// The report header comes first, then the page's, those of the groups, the details, and the footers the other
// way round.
class CMAreas : public Collection<CMAreas, IAreas> {
 public:
  using Collection::Collection;
  int32_t Count() const;
  Result<RDArea*> Item(const VARIANT& index) const;  // By a position, or as "RH", "GF2" and the like.
};

}  // namespace vr
