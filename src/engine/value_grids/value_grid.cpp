/*
 * Keeps the rows and columns of a grid object as nodes in source order, and the filled cells in
 * their rows, sorted by column place. A new order of columns therefore changes the cells of every
 * row, while one of rows leaves them alone. BuildTrees derives parents, children and display order
 * from the levels of the nodes; it must run again after nodes are added or reordered, because its
 * lists are plain pointers. AddGroupValues follows those parents outwards to give formulas the
 * values of the groups.
 */
#include "engine/value_grids/value_grid.h"

#include <algorithm>

#include "engine/grids/grid_group.h"
#include "engine/grids/group_names.h"
#include "engine/grids/object/grid_object.h"
#include "engine/totals/group_name.h"
#include "report/fields/field_data_value.h"
#include "report/fields/field_definition.h"

namespace vr {
namespace {

constexpr uint32_t kNoPlace = UINT32_MAX;

constexpr auto columnOfCell = [](const std::unique_ptr<DSGridCell>& cell) {
  return cell->GetColumn();
};

// A period is known by the date in its heading: that of a record depends on which one was read first.
// Headings of days have no time, but formulas need one to tell how far another moment is.
ErrorCode periodForFormulas(const RDCrossTabGroup& group, FieldType type, Ref<DSDataValue>& value) {
  if (auto e = GetGroupNameValue(group.GetGroupOptions(), {value}, /*isOthers=*/false, value); e || !value)
    return e;
  const void* bytes = nullptr;
  if (auto e = value->GetValuePtr(bytes); e || !bytes || type != FieldType::DateTime) return e;
  // Negative seconds become 0, which is midnight, and a real time stays: -1 gives 0, 3600 stays
  // 3600.
  const auto [day, seconds] = valueAs<DateTime>(bytes);
  value = makeRef<DSCachedDataValue>(value->GetField(), ValueBytes::Of(DateTime{day, std::max(seconds, 0)}));
  return 0;
}

// Formulas know one type for all values of a group: text in specified order, otherwise that of the field.
ErrorCode valueForFormulas(const DSGridNode& node, Ref<DSDataValue>& value) {
  const RDGridGroup& group = node.GetGroup();
  value = node.values[0];
  if (!group.IsSpecifiedOrder() && !node.isOthers) {
    const auto* inCrossTab = dynamic_cast<const RDCrossTabGroup*>(&group);
    const FieldType type = GetTypeInFormulas(group).value_or(FieldType::String);
    return inCrossTab && value && IsMomentType(type) ? periodForFormulas(*inCrossTab, type, value) : 0;
  }
  if (auto e = group.MakeLabelValue(node, value); e || !value) return e;
  const RDFieldDefinition* field = value->GetField();
  // A name without a field is a text, which does not have the type of the group.
  if (!group.IsSpecifiedOrder() && !field) value = nullptr;
  if (!group.IsSpecifiedOrder() || !field || IsStringOrMemoType(field->GetValueType())) return 0;
  // What is left is a label in specified order that is not a text yet, such as a number. It is
  // formatted, so that all values of the group have one type.
  std::string text;
  const void* bytes;
  if (auto e = value->GetValuePtr(bytes)) return e;
  if (auto e = FormatGroupValue(field->GetValueType(), bytes, {}, text)) return e;
  value = makeRef<DSCachedDataValue>(nullptr, ValueBytes::OfText(text));
  return 0;
}

}  // namespace

// ---- One row or column

DSGridNode::~DSGridNode() = default;

RDGridGroup& DSGridNode::GetGroup() const {
  return *grid_.GetGridObject().GetDefinition().GetAt(axis_, level_);
}

DSGridNode* DSGridNode::GetAncestorAtLevel(uint16_t level) const {
  // Levels fall on the way up, but one may lack its total. From level 3 with a parent on level 1,
  // asking for level 2 gives null.
  DSGridNode* node = parent_;
  while (node && node->level_ > level) node = node->parent_;
  return node && node->level_ == level ? node : nullptr;
}

DSGridCell* DSGridNode::FindCell(uint32_t column) const {
  const auto at = std::ranges::lower_bound(cells_, column, {}, columnOfCell);
  return at != cells_.end() && (*at)->column_ == column ? at->get() : nullptr;
}

void DSGridNode::SetCell(std::unique_ptr<DSGridCell> cell) {
  const uint32_t column = cell->column_;
  // A column beyond the last goes to the end without a search, so a row filled from left to right
  // needs none. FindCell relies on the order kept here.
  const bool isLast = cells_.empty() || cells_.back()->column_ < column;
  const auto at = isLast ? cells_.end() : std::ranges::lower_bound(cells_, column, {}, columnOfCell);
  cell->row_ = this;
  if (at != cells_.end() && (*at)->column_ == column)
    *at = std::move(cell);
  else
    cells_.insert(at, std::move(cell));
}

ErrorCode DSGridNode::MergeCells(DSGridNode& other) {
  for (std::unique_ptr<DSGridCell>& cell : std::exchange(other.cells_, {})) {
    DSGridCell* own = FindCell(cell->column_);
    if (!own)
      SetCell(std::move(cell));
    else if (auto e = own->Merge(*cell))
      return e;
  }
  return 0;
}

DSGridNode& DSGridCell::GetColumnNode() const {
  return row_->GetGrid().GetNode(Axis::Columns, column_);
}

bool DSGridCell::IsBlank() const {
  // The blank cell is never put into a row's list, so the search finds null or another cell.
  return row_->FindCell(column_) != this;
}

// ---- Rows and columns

DSValueGrid::~DSValueGrid() = default;

DSGridNode& DSValueGrid::GetNode(Axis axis, uint32_t place, GridOrder order) const {
  // Until BuildTrees has run there is no display order, and source order is answered instead.
  const bool totalsFirst =
      order == GridOrder::Display && !display_[axis].empty() && object_.GetStyle().options.totalsFirst[axis];
  return totalsFirst ? *display_[axis][place] : *nodes_[axis][place];
}

DSGridNode& DSValueGrid::AppendNode(Axis axis, uint16_t level, std::array<Ref<DSDataValue>, 3> values,
                                    bool spanning) {
  // The count is taken before the node is added, so it is the node's own place. The reference
  // stays valid while more nodes are appended, as the list holds pointers.
  DSGridNode& node =
      *nodes_[axis].emplace_back(std::make_unique<DSGridNode>(*this, axis, level, GetCount(axis)));
  node.values = std::move(values);
  node.isSpanning = spanning;
  return node;
}

void DSValueGrid::reorder(Axis axis, const std::vector<uint32_t>& places) {
  auto& nodes = nodes_[axis];
  std::vector<std::unique_ptr<DSGridNode>> ordered;
  ordered.reserve(places.size());
  for (uint32_t place : places) ordered.push_back(std::move(nodes[place]));
  // For three columns and places 2 0, the new places are 1, none, 0: cells of column 1 are
  // deleted. No place may occur twice, since its node is moved out the first time.
  std::vector<uint32_t> newPlaces(nodes.size(), kNoPlace);
  nodes = std::move(ordered);
  for (uint32_t i = 0; i < nodes.size(); ++i) {
    newPlaces[places[i]] = i;
    nodes[i]->index_ = i;
  }
  if (axis == Axis::Rows) return;
  for (const std::unique_ptr<DSGridNode>& row : nodes_.rows) {
    auto& cells = row->cells_;
    for (const std::unique_ptr<DSGridCell>& cell : cells) cell->column_ = newPlaces[cell->column_];
    std::erase_if(cells, [](auto& cell) { return cell->column_ == kNoPlace; });
    std::ranges::sort(cells, {}, columnOfCell);
  }
}

// The place must not be among the parts, for its own cells are gone before the parts are read.
// Parts keep their cells: these are merged into new ones.
ErrorCode DSValueGrid::mergeFrom(Axis axis, uint32_t place, const std::vector<uint32_t>& parts) {
  const auto add = [&](DSGridNode& row, uint32_t column, DSGridCell& part) {
    if (!row.FindCell(column)) row.SetCell(CreateCell(&row, column));
    return row.FindCell(column)->Merge(part);
  };
  if (axis == Axis::Rows) {
    DSGridNode& own = *nodes_.rows[place];
    own.cells_.clear();
    for (uint32_t part : parts)
      for (const std::unique_ptr<DSGridCell>& cell : nodes_.rows[part]->cells_)
        if (auto e = add(own, cell->column_, *cell)) return e;
    return 0;
  }
  for (const std::unique_ptr<DSGridNode>& row : nodes_.rows) {
    std::erase_if(row->cells_, [&](auto& cell) { return cell->column_ == place; });
    for (uint32_t part : parts)
      if (DSGridCell* cell = row->FindCell(part))
        if (auto e = add(*row, place, *cell)) return e;
  }
  return 0;
}

// ---- Cells

DSGridCell& DSValueGrid::GetCell(uint32_t row, uint32_t column, GridOrder order) {
  DSGridNode& rowNode = GetNode(Axis::Rows, row, order);
  // Cells are stored by source place, so a place in display order is translated through its node.
  const uint32_t at = GetNode(Axis::Columns, column, order).GetIndex();
  if (DSGridCell* cell = rowNode.FindCell(at)) return *cell;
  if (!blankCell_) blankCell_ = CreateCell(nullptr, 0);
  blankCell_->row_ = &rowNode;
  blankCell_->column_ = at;
  return *blankCell_;
}

// ---- Trees

void DSValueGrid::BuildTrees() {
  for (Axis axis : kAxes) {
    findParents(axis);
    display_[axis].clear();
    display_[axis].reserve(nodes_[axis].size());
    for (DSGridNode* root : roots_[axis]) addToDisplay(*root);
  }
}

// The total of a row is the next one of a lower level, but for levels that lack it.
void DSValueGrid::findParents(Axis axis) {
  auto& nodes = nodes_[axis];
  // The walk goes from the last node backwards, and open holds those that can still be a total,
  // with levels rising towards its end. For levels 2 2 1 0, both nodes of level 2 find the one of
  // level 1, and that one finds the last.
  std::vector<DSGridNode*> totals(nodes.size()), open;
  for (size_t i = nodes.size(); i--;) {
    const uint32_t level = nodes[i]->level_;
    while (!open.empty() && open.back()->level_ >= level) open.pop_back();
    // With level 2 and one missing total, an open node of level 1 is passed over, as 1 + 1 is not
    // below 2, and level 0 is taken.
    auto total = open.rbegin();
    while (total != open.rend() && (*total)->level_ + nodes[i]->missingTotals >= level) ++total;
    totals[i] = total == open.rend() ? nullptr : *total;
    open.push_back(nodes[i].get());
    nodes[i]->sameDimensionChildren_.clear();
    nodes[i]->otherChildren_.clear();
  }
  const RDGridObjectDefinition& definition = object_.GetDefinition();
  roots_[axis].clear();
  // Forwards, so that children stay in source order. Below a grand total the parent is null, yet
  // the node is still listed among the total's children, from which the display order is made.
  for (size_t i = 0; i < nodes.size(); ++i) {
    DSGridNode &node = *nodes[i], *total = totals[i];
    node.parent_ = total && !IsGrandTotalLevel(total->level_) ? total : nullptr;
    auto isSameDimension = [&] {
      return definition.GetDimensionOf(axis, total->level_) == definition.GetDimensionOf(axis, node.level_);
    };
    (!total              ? roots_[axis]
     : isSameDimension() ? total->sameDimensionChildren_
                         : total->otherChildren_)
        .push_back(&node);
  }
}

// A node goes before its children, so levels 2 2 1 0 are displayed as places 3, 2, 0, 1.
void DSValueGrid::addToDisplay(DSGridNode& node) {
  display_[node.axis_].push_back(&node);
  for (auto* children : {&node.otherChildren_, &node.sameDimensionChildren_})
    for (DSGridNode* child : *children) addToDisplay(*child);
}

// ---- For formulas

ErrorCode DSValueGrid::AddGroupValues(const DSGridNode& innermost, GroupValueList& list) {
  for (const DSGridNode* node = &innermost; node; node = node->GetParent()) {
    if (node->GetGrid().IsGrandTotalLevel(node->GetLevel())) break;
    // Groups of one field may share their name, which has the type of the first one.
    std::string name = GetNameInFormulas(node->GetGroup());
    if (node->GetGroup().GetDefinition()->FindGroupValueType(name) != GetTypeInFormulas(node->GetGroup()))
      continue;
    Ref<DSDataValue> value;
    if (auto e = valueForFormulas(*node, value)) return e;
    // This is a bare pointer; the Ref in owned keeps the value alive and must last as long. A null
    // value is listed too.
    list.values.push_back({std::move(name), value.get()});
    list.owned.push_back(std::move(value));
  }
  return 0;
}

}  // namespace vr
