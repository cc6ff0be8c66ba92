// A slice as lists show it, with the member that the user chooses for it: "Region = Germany".
#pragma once
#include "olap/cubes/slice_condition.h"

namespace vr {

class OLAPSliceEntry {
 public:
  // With `useAliases` the label calls the member by its alias.
  OLAPSliceEntry(RDOlapGridQualifyDimCondition& slice, bool useAliases)
      : slice_(&slice), useAliases_(useAliases) {
    SetMember(slice.GetMemberName());
  }

  RDOlapGridQualifyDimCondition& GetSlice() const { return *slice_; }
  RDOlapDimensionFieldDefinition& GetDimensionField() const { return *slice_->GetDimensionField(); }
  const std::string& GetMember() const { return member_; }  // its unique name; empty: the default one
  void SetMember(std::string uniqueName);
  const std::string& GetLabel() const { return label_; }

  // Gives the slice its member, if that is another one.
  void Apply() const {
    if (member_ != slice_->GetMemberName()) slice_->SetMemberName(member_);
  }

 private:
  RDOlapGridQualifyDimCondition* slice_;
  bool useAliases_;
  std::string member_, label_;
};

}  // namespace vr
