// Items that go through their stored form. What fails here throws.
#pragma once
#include "engine/analysis/changed_formulas.h"
#include "engine/analysis/items/summary_item.h"
#include "platform/base/block.h"
#include "report/bands/section_layout.h"
#include "support/full_report.h"
#include "support/hex.h"

namespace vr {

// An empty set, for comparisons in which only the item itself may differ.
inline const ChangedFormulas kNothingChanged;

inline std::string bytesOf(const TestReport& report, QMObject& item) {
  std::string bytes;
  must(report.write(bytes, [&](QMTSLVStream& stream) { return item.SaveTSLV(stream); }));
  return bytes;
}

// Returns the error instead of throwing, so that tests can check how faulty bytes are refused.
template <class Item>
ErrorCode load(const TestReport& report, std::string bytes, Item& item) {
  return report.read(std::move(bytes), [&](QMTSLVStream& stream) { return item.LoadTSLV(stream); });
}

// Item needs a default constructor. The copy is read against the same report, so its references
// can lead to that report's own objects.
template <class Item>
std::unique_ptr<Item> reread(const TestReport& report, Item& item) {
  auto copy = std::make_unique<Item>();
  must(load(report, bytesOf(report, item), *copy));
  return copy;
}

}  // namespace vr
