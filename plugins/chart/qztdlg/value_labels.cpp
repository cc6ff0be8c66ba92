#include "plugins/chart/qztdlg/value_labels.h"

#include <algorithm>

namespace vr::chartDialogs {
namespace {

namespace attribute = chartAttribute;

constexpr ChartElement kSlices{ChartObject::SliceLabel};
constexpr int16_t kChoices = kLabelValue | kLabelName;

}  // namespace

// Labels are read from the first series: all series are taken to have what the first one has.
int16_t ValueLabels::shown() const {
  const int16_t series = std::max<int16_t>(series_, 0);
  if (IsPie(look_.type())) return look_.getIndexed(attribute::SliceLabel, series, kSlices) & kChoices;
  if (!look_.getIndexed(attribute::ShowValueLabels, series)) return kLabelNone;
  return look_.get(attribute::ValueLabel, {ChartObject::None, series}) & kChoices;
}

void ValueLabels::show(ChartValueLabel what, bool on) const {
  const int16_t others = shown() & ~what;
  write(on ? others | what : others);
}

void ValueLabels::write(int16_t labels) const {
  const ChartTypeCode type = look_.type();
  const bool hasValues = labels & kLabelValue;
  if (IsPie(type)) {
    if (hasValues && look_.get(attribute::SliceValueFormat).kind == ChartNumberKind::Percent)
      labels |= kLabelPercent;
    look_.set(attribute::SliceLabel, {series_, labels}, kSlices);
    if (labels & kLabelName) look_.set(attribute::SliceNamePlace, kLabelsOutside);
    if (hasValues) look_.set(attribute::SliceValuePlace, kLabelsOutside);
    return;
  }
  const int16_t kinds = hasValues && HasSizes(type) ? labels | kLabelSize : labels;
  // `kLabelOn` is always set: ShowValueLabels decides whether there are labels.
  look_.set(attribute::ValueLabel, kinds | kLabelOn, {ChartObject::None, series_});
  look_.set(attribute::ShowValueLabels, {series_, labels != kLabelNone});
}

}  // namespace vr::chartDialogs
