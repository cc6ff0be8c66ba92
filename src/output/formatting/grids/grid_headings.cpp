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
// In the table that is written with a page, the value leaves the total's line out if that comes last.
#include "engine/grids/object/grid_object.h"
#include "output/formatting/grids/formatted_grid.h"

namespace vr {
namespace {

constexpr PerAxis<GridLineKind> kBesideCells{GridLineKind::RowLabelsRight, GridLineKind::ColumnLabelsBottom};
constexpr PerAxis<GridLineKind> kBetweenLevels{GridLineKind::RowLabelsVertical,
                                               GridLineKind::ColumnLabelsHorizontal};

bool showsLabel(const RDGridObjectDefinition& definition, Axis axis, size_t level) {
  const RDGridGroup& group = *definition.GetAt(axis, level);
  return group.GetLabel() &&
         (level + 1 == definition.GetCount(axis) || !group.GetCondition().IsLabelSuppressed());
}

size_t firstGroup(const RDGridObjectDefinition& definition, Axis axis) {  // behind the grand total
  return definition.GetCount(axis) - definition.GetGroupCount(axis);
}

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

// By level; lengths are widths for rows, and heights for columns.
struct PFFormattedGridObject::HeadingSizes {
  std::vector<int32_t> reach;  // from the beginning of its labels to the cells
  std::vector<int32_t> total;  // of the title of its total
};

PFFormattedGridObject::HeadingSizes PFFormattedGridObject::measureHeadings(Axis axis) const {
  const RDGridObjectDefinition& definition = GetGridObject().GetDefinition();
  const size_t count = definition.GetCount(axis);
  const int32_t besideCells = lineWidth(kBesideCells[axis]), betweenLevels = lineWidth(kBetweenLevels[axis]);
  HeadingSizes sizes{std::vector<int32_t>(count), std::vector<int32_t>(count)};
  int32_t reach = besideCells, totalEnd = besideCells;
  for (size_t level = count; level-- > 0;) {
    const RDGridGroup& group = *definition.GetAt(axis, level);
    const Size label = group.GetLabelSize(), total = group.GetTotalSize();
    if (count == 1) {
      reach += across(axis, firstGroup(definition, axis) ? total : label);
      sizes.total[level] = reach - besideCells;
    } else if (level + 1 < count && group.HasTotalAt(level)) {
      sizes.total[level] = reach - totalEnd;
    } else if (level + 1 < count) {
      totalEnd = reach + betweenLevels;
    }
    if (count > 1 && showsLabel(definition, axis, level))
      reach += across(axis, label) + (level + 1 < count ? betweenLevels : 0);
    sizes.reach[level] = reach;
  }
  return sizes;
}

ErrorCode PFFormattedGridObject::makeHeadings(Axis axis, const FormatRequest& request) {
  const RDGridObjectDefinition& definition = GetGridObject().GetDefinition();
  const bool totalsFirst = GetGridObject().GetStyle().options.totalsFirst[axis];
  const HeadingSizes sizes = measureHeadings(axis);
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
    bool isTotal = true;  // The line is the total of the node, as far as it is one at all.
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
                         sizes.reach[std::min(level + 1, levels - 1)], sizes.total[level], line, heading))
          return e;
        heading->lines[other(axis)] = linesOf(definition, axis, level);
        return 0;
      };
      auto addValue = [&]() -> ErrorCode {
        if (!showsLabel(definition, axis, level)) return 0;
        PFGridHeading*& heading = open[level];
        const Size size = group.GetLabelSize();
        if (auto e = add(*node, PFGridHeading::Value, sizes.reach[level], across(axis, size), line, heading))
          return e;
        const size_t first = firstGroup(definition, axis);
        const auto place = uint16_t(level > first ? level - first : 0);
        heading->lines[other(axis)] = {place, place};
        return 0;
      };
      if (auto e = totalsFirst ? addValue() : addTotal()) return e;
      if (auto e = totalsFirst ? addTotal() : addValue()) return e;
      const DSGridNode* parent = node->GetParent();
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
  const int32_t step = GetGridObject().GetStyle().options.rowLabelIndent;
  const size_t levels = definition.GetCount(kRows), first = firstGroup(definition, kRows);
  auto isGrandTotal = [&](size_t level) {
    return level < first;
  };
  auto isShown = [&](size_t level) {
    return isGrandTotal(level) ? !GetGridObject().GetStyle().HidesGrandTotal(kRows)
                               : level + 1 == levels ||
                                     !definition.GetAt(kRows, level)->GetCondition().IsSubtotalSuppressed();
  };
  auto widthOf = [&](size_t level) {
    const RDGridGroup& group = *definition.GetAt(kRows, level);
    return (isGrandTotal(level) ? group.GetTotalSize() : group.GetLabelSize()).cx;
  };

  struct LabelColumn {
    int32_t reach = 0, width = 0;
    PFGridHeading *background = nullptr, *label = nullptr;  // the last ones
  };
  std::vector<LabelColumn> columns(definition.GetDimensionCount(kRows));
  std::vector<int32_t> reach(levels);
  int32_t edge = lineWidth(GridLineKind::RowLabelsRight);
  for (size_t i = columns.size(); i-- > 0;) {
    const size_t begin = definition.GetDimensionFirst(kRows, i);
    const size_t end = begin + definition.GetDimensionSize(kRows, i);
    int32_t indent = 0;
    for (size_t level = begin; level < end; ++level) {
      reach[level] = -indent;
      if (!isShown(level)) continue;
      columns[i].width = std::max(columns[i].width, widthOf(level) + indent);
      indent += step;
    }
    edge += columns[i].width;
    columns[i].reach = edge;
    if (i) labelColumns_.push_back(getBody().left - edge);
    for (size_t level = begin; level < end; ++level) reach[level] += edge;
    edge += lineWidth(GridLineKind::RowLabelsVertical);
  }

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
      // The other groups around the row have rows of their own.
      if (below && below->GetLevel() == level + 1 && definition.GetDimensionOf(kRows, level + 1) == column)
        continue;
      if (!group.GetLabel() && !isGrandTotal(level)) continue;
      if (auto e = add(*node, PFGridHeading::Background, row, columns[column].reach, columns[column].width,
                       columns[column].background))
        return e;
      columns[column].label = nullptr;
      if (isGrandTotal(level) ? group.GetTotal() != nullptr : true)
        if (auto e = add(*node, isGrandTotal(level) ? PFGridHeading::Total : PFGridHeading::Value, row,
                         reach[level], widthOf(level), columns[column].label))
          return e;
      labelled[level] = node;
    }
    for (const LabelColumn& column : columns)  // Both reach down to the next label.
      for (PFGridHeading* heading : {column.background, column.label})
        if (heading) heading->rect.bottom = bands_.rows[row].rect.bottom;
  }
  return 0;
}

}  // namespace vr
