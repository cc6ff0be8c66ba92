// What a design host shows and offers for a section.
#include "designer/host/bands/section_design.h"

namespace vr {

// The text is fetched from the section at each call and not kept here.
std::string SectionDesign::getLongDescription() const {
  return object().GetLongDescription();
}
std::string SectionDesign::getShortDescription() const {
  return object().GetShortDescription();
}
std::string SectionDesign::getAbbreviation() const {
  return object().GetAbbreviation();
}

int32_t SectionDesign::getMinimumSectionHeight() const {
  return object().GetMinimumHeight();
}
One SectionDesign::canInsertSummaryField() const {
  return object().CanInsertSummaryField();
}
// Both arguments go to the section unchanged, so it alone decides which group numbers and chart
// types it accepts.
One SectionDesign::canInsertChart(VRGraphDataType type, int16_t groupNumber) const {
  return object().CanInsertChart(type, groupNumber);
}

}  // namespace vr
