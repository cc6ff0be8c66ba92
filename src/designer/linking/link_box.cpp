/*
 * Holds the fields of one table as numbered rows, finds rows by field or name, and works out the
 * size of the box and where link lines meet it. Rows are numbered once, on construction, and are
 * emptied when the table goes.
 */
#include "designer/linking/link_box.h"

#include <algorithm>

namespace vr {

constexpr int32_t kLinkBoxWidth = 100, kLinkBoxMargin = 2;
constexpr size_t kMostPreferredRows = 10;

LinkBox::LinkBox(DBTableItemBase& table)
    : DBObserver(&table), name_(table.GetName()), isInUse_(table.LogOnForUse()) {
  const DBFieldItems fields = table.GetFieldList();
  // The keys of rowsByName_ point into these strings. Growing the vector would move them and leave
  // the keys dangling, so the room is reserved first.
  fieldNames_.reserve(fields.size());
  for (DBFieldItemBase* field : fields) {
    fields_.push_back(std::make_unique<DBFieldRef>(field));
    const auto row = uint16_t(fieldNames_.size());
    rowsByName_.emplace(fieldNames_.emplace_back(field->GetName()), row);
    rowsByField_.emplace(field, row);
  }
}

LinkBox::~LinkBox() {
  if (isInUse_ && GetTable()) GetTable()->ReleaseUse();
}

std::optional<uint16_t> LinkBox::FindRowByField(const DBFieldItemBase& field) const {
  const auto found = rowsByField_.find(&field);
  // The key is a mere address, which may outlive its field. Only a row that still refers to this
  // field counts.
  if (found == rowsByField_.end() || GetField(found->second) != &field) return {};
  return found->second;
}

std::optional<uint16_t> LinkBox::FindRowByName(std::string_view name) const {
  const auto found = rowsByName_.find(name);
  if (found == rowsByName_.end() || !GetField(found->second)) return {};
  return found->second;
}

Size LinkBox::GetPreferredSize(const LinkBoxLook& look) const {
  // With the default look, 25 fields count as 10 rows: 20 + 16 * 10 + 2 is 182 inside, and 192
  // with both frames and the margin.
  const auto rows = int32_t(std::clamp<size_t>(fields_.size(), 1, kMostPreferredRows));
  const Size inside = {kLinkBoxWidth, look.titleHeight + look.rowHeight * rows + kLinkBoxMargin};
  return {inside.cx + 2 * look.frame.cx + kLinkBoxMargin, inside.cy + 2 * look.frame.cy + kLinkBoxMargin};
}

void LinkBox::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  DBObserver::OnDependencyChanged(source, hint, value);
  // fieldNames_ is kept, so GetFieldName still answers for rows that links remember.
  if (GetTable()) return;
  fields_.clear();
  rowsByField_.clear();
  rowsByName_.clear();
}

LinkLineEnd LinkBox::lineEnd(uint16_t row, int32_t x, const LinkBoxLook& look) const {
  const int32_t top = place.top + look.frame.cy + look.titleHeight, bottom = place.bottom - look.frame.cy;
  // The difference is negative for rows scrolled out above. With top 74, rows 16 high and firstRow
  // 1, row 3 gives 114, while row 0 gives 66 and is held at 74.
  const int32_t middle = top + (row - firstRow) * look.rowHeight + look.rowHeight / 2;
  if (middle < top) return {{x, top}, false};
  if (middle > bottom) return {{x, bottom}, false};
  return {{x, middle}, true};
}

}  // namespace vr
