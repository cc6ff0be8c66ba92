#include "engine/totals/group_key.h"

namespace vr {

// The conditions of a boolean field find boundaries between records; they are no order.
int compareGroups(const DSGroupSubtotalInfo& level, const GroupKey& a, const GroupKey& b) {
  ValueOrder order = level.GetOrder();
  if (order.type == FieldType::Boolean) order.condition = OnAnyChange;
  if (const int first = order(a.first.data(), b.first.data())) return first;
  return level.GetSecondOrder()(a.second.data(), b.second.data());
}

bool continuesGroup(const DSGroupSubtotalInfo& level, const GroupKey& last, const void* lastBoolean,
                    const GroupKey& key) {
  if (level.GetOrder().type == FieldType::Boolean)
    return level.GetOrder()(lastBoolean, key.first.data()) == 0;
  return (last.first == key.first && last.second == key.second) || compareGroups(level, last, key) == 0;
}

}  // namespace vr
