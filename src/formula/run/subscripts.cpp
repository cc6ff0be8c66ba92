// Characters of texts and elements of arrays. Positions count from 1, negative ones from the end. Those of a
// text may lie behind its end, up to 255.
#include "formula/run/frame.h"
#include "framework/base/text.h"

namespace vr {
namespace {

struct Selection {
  uint32_t first, count;  // from 0; it lies within the length
};

// `limit` is the last position that may be asked for. Nothing: the index lies outside.
std::optional<Selection> select(const FLRunValue& index, int64_t length, int64_t limit) {
  const auto position = [&](const FLRunValue& number) {
    const int64_t whole = FLRoundToWhole(number);
    return whole < 0 ? whole + 1 + length : whole;
  };
  int64_t lower = 1, upper = std::max<int64_t>(length, 1);  // An empty text has nothing from any place on.
  bool lowerExcluded = false, upperExcluded = false, bothGiven = true;
  if (index.is(FLRunKind::Range)) {
    if (index.hasLower()) lower = position(index.lower());
    if (index.hasUpper()) upper = position(index.upper());
    lowerExcluded = index.hasLower() && !(index.flags() & RangeLowerIncluded);
    upperExcluded = index.hasUpper() && !(index.flags() & RangeUpperIncluded);
    bothGiven = index.hasLower() && index.hasUpper();
  } else {
    lower = upper = position(index);
  }
  if (std::min(lower, upper) < 1 || std::max(lower, upper) > limit) return {};

  if (lower > upper && bothGiven) {  // "6 to 3" is "3 to 6"
    std::swap(lower, upper);
    std::swap(lowerExcluded, upperExcluded);
  }
  const int64_t last = std::min(std::max(lower, upper) - upperExcluded, length);
  const int64_t first = std::min(lower + lowerExcluded, last + 1);
  return Selection{uint32_t(first - 1), uint32_t(last + 1 - first)};
}

}  // namespace

std::optional<uint32_t> FLFrame::elementIndex(const FLRunValue& index, const FLRunValue& array) {
  const auto size = int64_t(array.items().size());
  if (const auto selection = select(index, size, size)) return selection->first;
  Fail(error::arraySubscriptOutOfRange);
  return {};
}

bool FLFrame::selectFromText() {
  const FLRunValue& text = top(1);
  const auto selection = select(top(), text.length(), kFLAnyTextLength);
  if (!selection) return Fail(error::stringSubscriptOutOfRange);
  const auto [first, count] = *selection;
  if (text.isAscii()) return replace(2, FLRunValue::String(text.text().substr(first, count)));
  return replace(2, FLRunValue::String(QMString::Mid(text.text(), int32_t(first), int32_t(count))));
}

bool FLFrame::selectFromArray() {
  const auto elements = top(1).items();
  const auto selection = select(top(), int64_t(elements.size()), int64_t(elements.size()));
  if (!selection || !selection->count) return Fail(error::arraySubscriptOutOfRange);
  const auto selected = elements.subspan(selection->first, selection->count);
  if (!top().is(FLRunKind::Range)) return replace(2, selected[0]);
  std::vector<FLRunValue> slice(selected.begin(), selected.end());
  return replace(2, FLRunValue::Array(slice));
}

}  // namespace vr
