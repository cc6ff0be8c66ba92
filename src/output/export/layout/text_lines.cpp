#include "output/export/layout/text_lines.h"

#include <algorithm>

namespace vr {
namespace {

// Items that overlap an earlier one follow it: all get the top of the highest such leader that they overlap.
std::vector<int32_t> lineTops(const std::vector<LineItem>& items) {
  std::vector<LineItem> leaders;
  std::vector<bool> isClaimed(items.size());
  for (size_t i = 0; i < items.size(); ++i) {
    if (isClaimed[i]) continue;
    leaders.push_back(items[i]);
    for (size_t j = i + 1; j < items.size(); ++j)
      if (items[j].overlaps(items[i])) isClaimed[j] = true;
  }
  std::ranges::stable_sort(leaders, {}, &LineItem::top);

  std::vector<int32_t> tops;
  for (const LineItem& item : items) {
    const auto leader = std::ranges::find_if(leaders, [&](auto& one) { return one.overlaps(item); });
    tops.push_back(leader == leaders.end() ? item.top : leader->top);
  }
  return tops;
}

}  // namespace

std::vector<std::vector<size_t>> CutIntoLines(const std::vector<LineItem>& items, int32_t pitch,
                                              uint32_t count) {
  const std::vector<int32_t> tops = lineTops(items);
  std::vector<std::vector<size_t>> lines(count);
  std::vector<bool> isPlaced(items.size());
  const auto take = [&](std::vector<size_t>& line, auto belongs) {
    for (size_t i = 0; i < items.size(); ++i)
      if (!isPlaced[i] && belongs(tops[i])) {
        isPlaced[i] = true;
        line.push_back(i);
      }
  };
  int64_t boundary = 0;
  for (std::vector<size_t>& line : lines) {
    boundary += pitch;
    take(line, [&](int64_t top) { return top < boundary; });
    // An empty line takes what lies in the upper half of the next one.
    if (line.empty()) take(line, [&](int64_t top) { return 2 * (top - boundary) <= pitch; });
  }
  return lines;
}

}  // namespace vr
