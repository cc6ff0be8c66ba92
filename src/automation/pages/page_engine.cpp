/*
 * Reads and sets the page options of the report's job and makes the generators of its views. The
 * engine keeps no copy of an option, so a getter tells what the job has now. Each put checks its
 * value before it touches the job, and a refused one leaves the old option in force.
 */
#include "automation/pages/page_engine.h"

#include "automation/pages/page_generator.h"
#include "automation/report/job.h"

namespace vr {

VRImageType CMPageEngine::ImageOptions() const {
  return VRImageType(jobOf(*this).GetImageOptions());
}
Status CMPageEngine::SetImageOptions(Idle, VRImageType type) {
  if (type != vrDIBImageType && type != vrJPEGImageType) return E_INVALIDARG;
  jobOf(*this).SetImageOptions(type);
  return {};
}

VRPlaceHolderType CMPageEngine::PlaceHolderOptions() const {
  return VRPlaceHolderType(jobOf(*this).GetPlaceHolderOptions());
}
Status CMPageEngine::SetPlaceHolderOptions(VRPlaceHolderType options) {
  // RenderHTML takes this flag away while it renders a page, and then puts it back.
  if (options < 0 || options > vrAllowPlaceHolders) return E_INVALIDARG;
  jobOf(*this).SetPlaceHolderOptions(options);
  return {};
}

VRValueFormatType CMPageEngine::ValueFormatOptions() const {
  return VRValueFormatType(jobOf(*this).GetValueFormatOptions());
}
Status CMPageEngine::SetValueFormatOptions(VRValueFormatType options) {
  if (options < 0 || options > vrAllowComplexFieldFormatting) return E_INVALIDARG;
  jobOf(*this).SetValueFormatOptions(options);
  return {};
}

Kept<CCmdTarget> CMPageEngine::CreatePageGenerator(const GroupPathArgument& group,
                                                   const DrillDownLevelArgument& drillDown) {
  // Only the group and the level are given. The rest of the view keeps its defaults.
  return makeKept<CMPageGenerator>(*this,
                                   ViewContext{.groupPath = group.path, .drillDownLevel = drillDown.level});
}

}  // namespace vr
