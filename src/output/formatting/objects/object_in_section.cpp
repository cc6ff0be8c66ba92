// What a formatted object knows only through the section that holds it.
#include <tuple>

#include "output/formatting/formatted_section.h"
#include "report/sources/parameters.h"

namespace vr {

Point PFFormattedObject::GetSectionOrigin() const {
  return GetSection() ? GetSection()->position : Point{};
}

// Objects are ordered by top edge, then by left edge, so one at x 50, y 10 comes before one at x
// 0, y 20. At equal positions their index in the section decides; an object without a section
// counts as index 0.
bool PFFormattedObject::IsBefore(const PFFormattedObject& other) const {
  const Point own = GetPosition(), others = other.GetPosition();
  if (own != others) return std::tie(own.y, own.x) < std::tie(others.y, others.x);
  auto indexOf = [](const PFFormattedObject& object) {
    return object.GetSection() ? object.GetSection()->IndexOf(&object) : 0;
  };
  return indexOf(*this) < indexOf(other);
}

ErrorCode PFFormattedObject::GetDrillDownPath(const DSReportParameters&, Point, GroupPath& path,
                                              std::string& text) const {
  // An object without a path is no failure: both outputs are emptied, so that nothing from an
  // earlier call or a failed lookup stays in them.
  if (HasDrillDownPath() && GetSection()->GetGroupPath(path, &text)) return 0;
  path = {};
  text.clear();
  return 0;
}

ErrorCode PFFormattedObject::GetDrillDownParameters(const DSReportParameters& parent,
                                                    DSDataSourceBase*& source,
                                                    Ref<DSReportParameters>& parameters) const {
  // The outputs are reset before the section is tested, so an object outside any section answers
  // success with neither source nor parameters.
  source = nullptr;
  parameters = nullptr;
  if (!GetSection()) return 0;
  source = GetSection()->GetDataSource();
  return guarded([&] { parameters = makeRef<DSReportParameters>(parent); });
}

}  // namespace vr
