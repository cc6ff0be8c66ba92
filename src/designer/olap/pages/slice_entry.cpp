#include "designer/olap/pages/slice_entry.h"

namespace vr {

// A member that the cube does not know, or a cube that does not open, leaves the unique name.
void OLAPSliceEntry::SetMember(std::string uniqueName) {
  member_ = std::move(uniqueName);
  label_ = slice_->GetDimensionName();
  if (member_.empty()) return;
  std::string shown;
  const QMErrorInfoPtr earlier = QMGetCurrentError();
  if (GetDimensionField().GetMemberDisplayName(member_, useAliases_, shown)) {
    static_cast<void>(QMSetCurrentError(earlier));
    shown = member_;
  }
  label_ += " = " + shown;
}

}  // namespace vr
