#include "report/text/editor_units.h"

#include "report/text/line_runs.h"

namespace vr {
namespace {

constexpr int32_t kFixedOne = 0x10000;

}  // namespace

int32_t EditorUnits::lineSpacing(int32_t value, VRLineSpacingType type) {
  return type == vrExactSpacing ? value / kTwipsPerPoint : value;
}

int32_t EditorUnits::characterSpacing(int32_t twips) {
  return toTwips(int64_t(twips) * kFixedOne / kTwipsPerPoint);
}

int32_t EditorUnits::characterSpacingInTwips(int32_t points) {
  return MulDiv(points, kTwipsPerPoint, kFixedOne);
}

ParagraphFormat EditorUnits::format(ParagraphFormat format) {
  format.lineSpacing = lineSpacing(format.lineSpacing, format.lineSpacingType);
  return format;
}

ParagraphFormat EditorUnits::formatInTwips(const ParagraphFormat& edited, const RDParagraphArray& before,
                                           int32_t index) {
  ParagraphFormat result = edited;
  if (edited.lineSpacingType != vrExactSpacing) return result;
  result.lineSpacing = toTwips(int64_t(edited.lineSpacing) * kTwipsPerPoint);
  auto keepFrom = [&](const ParagraphFormat& old) {
    const ParagraphFormat given = format(old);
    if (given.lineSpacing == edited.lineSpacing && given.lineSpacingType == edited.lineSpacingType)
      result.lineSpacing = old.lineSpacing;
  };
  for (auto& paragraph : before) keepFrom(paragraph->GetFormat());
  if (index < before.GetSize()) keepFrom(before[index]->GetFormat());
  return result;
}

}  // namespace vr
