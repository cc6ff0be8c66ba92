/*
 * Reads and changes how a picture is cropped and scaled. Both properties work alike: put checks
 * the new value, changes one member in a copy of the picture's PictureScale and hands the copy to
 * apply, which records the change, resizes the picture and tells of the move. A refused value
 * therefore leaves the picture as it was.
 */
#include "automation/pictures/graphic_object_proxy.h"

#include <cmath>

#include "framework/base/ref.h"
#include "framework/document/running_command.h"
#include "report/bands/section.h"
#include "report/definition/change.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

constexpr int32_t kLeastLeft = 10;  // twips of a picture that a cropping must leave
constexpr double kLeastPercent = 1, kMostPercent = 10000;

constexpr int32_t PictureScale::*scaleOf(RDGraphicObjectProxy::Axis axis) {
  return axis == RDGraphicObjectProxy::Axis::Horizontal ? &PictureScale::scaleX : &PictureScale::scaleY;
}

}  // namespace

// The section grows with a picture that gets higher, and with its frame.
Status RDGraphicObjectProxy::apply(const PictureScale& scale, Axis changed) {
  RDGraphicObject& picture = object();
  RDSection& section = *picture.GetSection();
  RecordChange();
  const RunningCommand steps(*document());
  // The notice takes the old rectangle, so it must be built before ComputeCropScale changes it.
  ObjectSectionNotice notice(picture, &section, picture.GetFullRect(), picture.HasVariableLook(),
                             /*flags=*/1);
  picture.ComputeCropScale(scale);
  tellObjectMoved(notice);
  if (changed == Axis::Vertical) section.GrowTo(picture.GetFullRect().bottom);
  return {};
}

int32_t RDGraphicObjectProxy::Cropping::get(const RDGraphicObjectProxy& proxy) const {
  return proxy.object().GetCropScale().crop.*side;
}

// A negative cropping adds a margin, which does not let the other side be cut further.
Status RDGraphicObjectProxy::Cropping::put(RDGraphicObjectProxy& proxy, int32_t twips) const {
  if (twips < -kLongestDesignLength) return QMSetError(error::invalidCropping);
  PictureScale scale = proxy.object().GetCropScale();
  // A picture without a natural size has its whole worked back from its present size and scale.
  const Size whole = proxy.object().GetNaturalSize().value_or(scale.UnscaleSize(proxy.object().GetSize()));
  const int64_t extent = axis == Axis::Horizontal ? whole.cx : whole.cy;
  // With a width of 1000 twips and 300 cut on the right, 690 on the left is accepted and 691
  // refused, as 10 must remain. The sum is made in 64 bits so that two large croppings cannot
  // overflow. A cut of 0 passes even for a picture smaller than the least rest.
  const int64_t cut = int64_t(std::max(twips, 0)) + std::max(scale.crop.*opposite, 0);
  if (cut > 0 && cut > extent - kLeastLeft) return QMSetError(error::invalidCropping);
  scale.crop.*side = twips;
  return proxy.apply(scale, axis);
}

double RDGraphicObjectProxy::Scaling::get(const RDGraphicObjectProxy& proxy) const {
  return proxy.object().GetCropScale().*scaleOf(axis) / double(PictureScale::kFullSize);
}

Status RDGraphicObjectProxy::Scaling::put(RDGraphicObjectProxy& proxy, double factor) const {
  const double percent = factor * 100;
  // Put as a negated range so that NaN is refused too. Factors from 0.01 to 100 pass.
  if (!(percent >= kLeastPercent && percent <= kMostPercent)) return QMSetError(error::invalidScaling);
  PictureScale scale = proxy.object().GetCropScale();
  scale.*scaleOf(axis) = int32_t(std::lround(factor * PictureScale::kFullSize));
  return proxy.apply(scale, axis);
}

}  // namespace vr
