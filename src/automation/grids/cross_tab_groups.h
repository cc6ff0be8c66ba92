// The row groups of a cross-tab, or its column groups, outermost first. The grand total is none of them.
#pragma once
#include "automation/served/collection.h"
#include "automation/served/field_argument.h"
#include "engine/grids/object/cross_tab_object.h"
#include "served/ICrossTabGroup.h"
#include "served/ICrossTabGroups.h"

namespace vr {

// The group at a position, from 1: after an earlier one is deleted, the next. Past the end all members answer
// DISP_E_BADINDEX.
class CMCrossTabGroup : public Faces<CMCrossTabGroup, ServedWrapper, ICrossTabGroup> {
 public:
  CMCrossTabGroup(RDCrossTabObject& crossTab, Axis axis, int32_t position)
      : Faces(crossTab), axis_(axis), position_(position) {}

  RDFieldDefinition* Field() const { return options().GetConditionField(); }
  Status SetField(Ready, const FieldArgument&);
  // Fields without conditions take any, and always answer 0.
  VRGroupCondition Condition() const;
  Status SetCondition(Ready, VRGroupCondition);
  VRSortDirection SortDirection() const { return options().GetSortDirection(); }
  Status SetSortDirection(Ready, VRSortDirection);
  uint32_t BackColor() const { return uint32_t(group().colour); }  // Any number is kept as it is.
  void SetBackColor(Ready, uint32_t);
  bool EnableSuppressSubtotal() const { return options().groupFlags[kSuppressSubtotalFlag]; }
  void SetEnableSuppressSubtotal(Ready, bool on) { setFlag(kSuppressSubtotalFlag, on); }
  bool EnableSuppressLabel() const { return options().groupFlags[kSuppressLabelFlag]; }
  void SetEnableSuppressLabel(Ready, bool on) { setFlag(kSuppressLabelFlag, on); }
  // As of a report's group: an array of names and conditions. error::notSpecifiedOrder in another order.
  Result<Variant> SpecifiedGroups() const;
  Status SetSpecifiedGroups(Ready, const VARIANT&);

 private:
  RDCrossTabGroup& group() const;
  const RDGroupOptions& options() const { return group().GetGroupOptions(); }
  void change(const RDGroupOptions&);
  void setFlag(size_t flag, bool on);

  Axis axis_;
  int32_t position_;
};

class CMCrossTabGroups : public Collection<CMCrossTabGroups, ICrossTabGroups> {
 public:
  CMCrossTabGroups(RDCrossTabObject& crossTab, Axis axis) : Collection(crossTab), axis_(axis) {}

  int32_t Count() const;
  Result<Kept<CMCrossTabGroup>> Item(int32_t index);
  Result<Kept<CMCrossTabGroup>> Add(Ready, const FieldArgument&);  // as the innermost
  Status Delete(Ready, int32_t index);

 private:
  RDCrossTabObject& crossTab() const { return about<RDCrossTabObject>(); }

  Axis axis_;
};

}  // namespace vr
