// How lists of items are stored: a record with their count, the items, and an empty record.
#pragma once
#include "engine/analysis/items/association_item.h"
#include "report/sources/source_records.h"

namespace vr {

struct ItemListTags {
  uint16_t count, end;
};

// Stores the items that the filter admits; without a filter, all.
template <class Item>
ErrorCode SaveItems(QMTSLVStream&, const ItemList<Item>&, ItemListTags,
                    const std::function<bool(const Item&)>& filter = {});
// Appends the items that it reads, and leaves out those that the filter refuses.
template <class Item>
ErrorCode LoadItems(QMTSLVStream&, ItemList<Item>&, ItemListTags,
                    const std::function<bool(const Item&)>& filter = {});

}  // namespace vr
