#include "report/text/editor_units.h"

#include "framework/draw/draw_context.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

constexpr int32_t kFixedOne = 0x10000;
constexpr Indent kIndents[] = {Indent::FirstLine, Indent::Left, Indent::Right};

}  // namespace

int32_t EditorUnits::length(int32_t twips) const {
  return display_.GetScaler().ToDeviceWidth(twips);
}

int32_t EditorUnits::lineSpacing(int32_t value, VRLineSpacingType type) {
  return type == vrExactSpacing ? value / kTwipsPerPoint : value;
}

int32_t EditorUnits::characterSpacing(int32_t twips) {
  return toTwips(int64_t(twips) * kFixedOne / kTwipsPerPoint);
}

int32_t EditorUnits::characterSpacingInTwips(int32_t points) {
  return MulDiv(points, kTwipsPerPoint, kFixedOne);
}

ParagraphFormat EditorUnits::format(ParagraphFormat format) const {
  for (Indent which : kIndents) format.indent(which) = length(format.indent(which));
  for (RDTabStop& stop : format.tabStops) stop.position = length(stop.position);
  format.lineSpacing = lineSpacing(format.lineSpacing, format.lineSpacingType);
  if (format.alignment == vrDefaultAlign) format.alignment = vrLeftAlign;
  return format;
}

ParagraphFormat EditorUnits::formatInTwips(const ParagraphFormat& edited, const RDParagraphArray& before,
                                           int32_t index) const {
  const QMScaler& scaler = display_.GetScaler();
  ParagraphFormat result = edited;
  for (Indent which : kIndents) result.indent(which) = scaler.FromDeviceWidth(edited.indent(which));
  for (RDTabStop& stop : result.tabStops) stop.position = scaler.FromDeviceWidth(stop.position);
  if (edited.lineSpacingType == vrExactSpacing)
    result.lineSpacing = toTwips(int64_t(edited.lineSpacing) * kTwipsPerPoint);

  auto keepFrom = [&](const ParagraphFormat& old) {
    const ParagraphFormat given = format(old);
    for (Indent which : kIndents)
      if (given.indent(which) == edited.indent(which)) result.indent(which) = old.indent(which);
    if (given.lineSpacing == edited.lineSpacing && given.lineSpacingType == edited.lineSpacingType)
      result.lineSpacing = old.lineSpacing;
    if (given.alignment == edited.alignment) result.alignment = old.alignment;
    for (size_t i = 0; i < edited.tabStops.size(); ++i) {
      const auto same = std::ranges::find(given.tabStops, edited.tabStops[i].position, &RDTabStop::position);
      if (same != given.tabStops.end())
        result.tabStops[i].position = old.tabStops[size_t(same - given.tabStops.begin())].position;
    }
  };
  for (auto& paragraph : before) keepFrom(paragraph->GetFormat());
  if (index < before.GetSize()) keepFrom(before[index]->GetFormat());
  std::ranges::stable_sort(result.tabStops, {}, &RDTabStop::position);
  return result;
}

}  // namespace vr
