// Headings stand beside the rows and above the columns. Each group has one for its value, along all of its
// lines in the piece, and one for the title of its total, which fills the room of the inner groups:
//
//   +-------+-------+-----          indented, all stand below each other:
//   |       | Lyon  |
//   |France | Paris |                 Lyon
//   |       +-------+                 Paris
//   |       | Total |               France
//   +-------+-------+               Total
//   |     Total     |
//
// Each heading also has the lines that it covers in the table that is written with a page. They belong to the
// stored form of pages (grid_page_record.cpp); our own readers pass over them. Where totals come last, the
// value leaves out the total's line.
#include "engine/grids/object/grid_object.h"
#include "output/formatting/grids/formatted_grid.h"
#include "output/formatting/grids/heading_room.h"

namespace vr {
namespace {

TableLines linesOf(const RDGridObjectDefinition& definition, Axis axis, size_t firstLevel) {
  const size_t groups = definition.GetGroupCount(axis);
  return {uint16_t(firstLevel), uint16_t(groups ? groups - 1 : 0)};
}

}  // namespace

uint16_t PFFormattedGridObject::countHeadingLines(Axis axis) const {
  return uint16_t(GetGridObject().GetDefinition().GetGroupCount(other(axis)));
}

ErrorCode PFFormattedGridObject::addHeading(const DSGridNode& node, PFGridHeading::Kind kind,
                                            const FormatRequest& request, PFGridHeading*& made) {
  made = headings_.emplace_back(std::make_unique<PFGridHeading>(*this, node, kind)).get();
  return made->Format(request);
}

// ---- Side by side

ErrorCode PFFormattedGridObject::makeHeadings(Axis axis, const FormatRequest& request) {
  const RDGridObjectDefinition& definition = GetGridObject().GetDefinition();
  const bool totalsFirst = GetGridObject().GetStyle().options.totalsFirst[axis];
  const HeadingRoom room = MeasureHeadings(
      GetGridObject(), axis, axis == Axis::Rows ? room_->widerRowLabels : std::vector<int32_t>{});
  const size_t levels = definition.GetCount(axis);
  const std::vector<PFGridBand>& bands = bands_[axis];
  const size_t made = headings_.size();
  std::vector<PFGridHeading*> open(levels), openTotals(levels);  // those of the groups around the line

  auto add = [&](const DSGridNode& node, PFGridHeading::Kind kind, int32_t reach, int32_t length, size_t line,
                 PFGridHeading*& heading) -> ErrorCode {
    if (auto e = addHeading(node, kind, request, heading)) return e;
    const int32_t begin = across(axis, bands[line].rect).begin - reach;
    heading->rect = bands[line].rect;
    across(axis, heading->rect).begin = begin;
    across(axis, heading->rect).end = begin + length;
    const auto inTable = uint16_t(countHeadingLines(axis) + line);
    heading->lines[axis] = {inTable, inTable};
    return 0;
  };
  auto cover = [&](PFGridHeading& heading, size_t line) {
    const auto edges = along(axis, heading.rect);
    edges.begin = std::min(edges.begin, along(axis, bands[line].rect).begin);
    edges.end = std::max(edges.end, along(axis, bands[line].rect).end);
    TableLines& covered = heading.lines[axis];
    const auto inTable = uint16_t(countHeadingLines(axis) + line);
    covered = {std::min(covered.first, inTable), std::max(covered.last, inTable)};
  };

  for (size_t i = 0; i < bands.size(); ++i) {
    const size_t line = totalsFirst ? i : bands.size() - 1 - i;
    bool isTotal = true;  // If `node` has a total, it stands in this line.
    for (const DSGridNode* node = bands[line].node; node;) {
      const size_t level = node->GetLevel();
      if (open[level] && &open[level]->node == node) break;
      const RDGridGroup& group = node->GetGroup();
      auto addTotal = [&]() -> ErrorCode {
        if (!isTotal || !group.GetTotal() || !group.HasTotalAt(level)) return 0;
        // On top, the total of a group without a label has no title either, but keeps its place.
        const bool isTitled = !totalsFirst || !group.GetCondition().IsLabelSuppressed();
        PFGridHeading*& heading = openTotals[level];
        if (auto e = add(*node, isTitled ? PFGridHeading::Total : PFGridHeading::Background,
                         room.reach[std::min(level + 1, levels - 1)], room.total[level], line, heading))
          return e;
        // In a cube's grid the title begins where the group's value stands. In a cross-tab it begins one
        // place further in: level 0 is the grand total there, which has no value, so that of level 1 stands
        // at 0.
        heading->lines[other(axis)] = linesOf(definition, axis, level);
        return 0;
      };
      auto addValue = [&]() -> ErrorCode {
        if (!ShowsLabels(definition, axis, level)) return 0;
        PFGridHeading*& heading = open[level];
        if (auto e = add(*node, PFGridHeading::Value, room.reach[level], room.label[level], line, heading))
          return e;
        const size_t first = FirstGroupLevel(definition, axis);
        const auto place = uint16_t(level > first ? level - first : 0);
        heading->lines[other(axis)] = {place, place};
        return 0;
      };
      if (auto e = totalsFirst ? addValue() : addTotal()) return e;
      if (auto e = totalsFirst ? addTotal() : addValue()) return e;
      const DSGridNode* parent = node->GetParent();
      // Where a level in between has no total (DSGridNode::missingTotals), the parent's title stands here.
      isTotal = parent && parent->GetLevel() + 2u <= level;
      node = parent;
    }
    const DSGridNode* member = nullptr;
    for (const DSGridNode* node = bands[line].node; node; member = std::exchange(node, node->GetParent())) {
      PFGridHeading *value = open[node->GetLevel()], *total = openTotals[node->GetLevel()];
      if (value && &value->node == node) cover(*value, line);
      if (member && total && &total->node == node && StretchesTotalHeadings() &&
          (totalsFirst || SharesHeadingNode(*member, *node)))
        cover(*total, line);
    }
  }

  if (totalsFirst) return 0;
  // In the table, a value leaves the last line to the total. One that has no other line keeps it, and the
  // title of the total begins behind the value. In a cross-tab it always does, so the cell that the value
  // leaves belongs to no heading: stored pages have it so.
  for (size_t i = made; i + 1 < headings_.size(); ++i) {
    PFGridHeading &total = *headings_[i], &value = *headings_[i + 1];
    if (total.kind != PFGridHeading::Total || &total.node != &value.node) continue;
    TableLines &lines = value.lines[axis], &levelsOfTotal = total.lines[other(axis)];
    if (lines.first < lines.last)
      --lines.last;
    else
      levelsOfTotal.first = std::max(levelsOfTotal.first, uint16_t(value.lines[other(axis)].last + 1));
  }
  return 0;
}

// ---- Indented, in one label column for each dimension

ErrorCode PFFormattedGridObject::makeIndentedHeadings(const FormatRequest& request) {
  constexpr Axis kRows = Axis::Rows;
  const RDGridObjectDefinition& definition = GetGridObject().GetDefinition();
  const size_t levels = definition.GetCount(kRows), first = FirstGroupLevel(definition, kRows);
  const IndentedHeadingRoom room = MeasureIndentedHeadings(GetGridObject(), room_->widerRowLabels);
  struct Last {
    PFGridHeading *background = nullptr, *label = nullptr;
  };
  std::vector<Last> last(room.columns.size());
  for (size_t i = room.columns.size(); i-- > 1;)
    labelColumns_.push_back(getBody().left - room.columns[i].reach);

  auto add = [&](const DSGridNode& node, PFGridHeading::Kind kind, size_t row, int32_t reach, int32_t width,
                 PFGridHeading*& heading) -> ErrorCode {
    if (auto e = addHeading(node, kind, request, heading)) return e;
    const Rect& band = bands_.rows[row].rect;
    heading->rect = {band.left - reach, band.top, band.left - reach + width, band.bottom};
    const auto line = uint16_t(countHeadingLines(kRows) + row);
    const size_t level = node.GetLevel();
    heading->lines = {{line, line}, linesOf(definition, kRows, level > first ? level - first : 0)};
    return 0;
  };

  std::vector<const DSGridNode*> labelled(levels);
  for (size_t row = 0; row < bands_.rows.size(); ++row) {
    const DSGridNode& own = *bands_.rows[row].node;
    const DSGridNode* below = nullptr;
    for (const DSGridNode* node = &own; node && labelled[node->GetLevel()] != node;
         below = std::exchange(node, node->GetParent())) {
      const size_t level = node->GetLevel(), column = definition.GetDimensionOf(kRows, level);
      const RDGridGroup& group = node->GetGroup();
      // Outer groups of the same dimension have rows of their own.
      if (below && below->GetLevel() == level + 1 && definition.GetDimensionOf(kRows, level + 1) == column)
        continue;
      const bool isGrandTotal = level < first;
      if (!group.GetLabel() && !isGrandTotal) continue;
      if (auto e = add(*node, PFGridHeading::Background, row, room.columns[column].reach,
                       room.columns[column].width, last[column].background))
        return e;
      last[column].label = nullptr;
      if (!isGrandTotal || group.GetTotal())
        if (auto e = add(*node, isGrandTotal ? PFGridHeading::Total : PFGridHeading::Value, row,
                         room.reach[level], room.label[level], last[column].label))
          return e;
      labelled[level] = node;
    }
    for (const Last& column : last)  // Both reach down to the next label.
      for (PFGridHeading* heading : {column.background, column.label})
        if (heading) heading->rect.bottom = bands_.rows[row].rect.bottom;
  }
  return 0;
}

}  // namespace vr
