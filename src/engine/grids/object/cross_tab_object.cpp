/*
 * Makes the cross-tab a report object: it creates one with its two grand totals, answers for its
 * groups and summaries, removes those whose fields go, and measures label bands and grid lines.
 * Groups and summaries live in the definition, which each constructor creates. Two ways of
 * counting meet here: places in a side's list start with the grand total, while group indexes
 * leave it out, so group i stands at place i + 1.
 */
#include "engine/grids/object/cross_tab_object.h"

#include "model/library.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/summary_field.h"
#include "report/objects/object_records.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr Axis axisOf(GroupOwner owner) {
  return owner == GroupOwner::Row ? Axis::Rows : Axis::Columns;
}

// The cast relies on the groups of a cross-tab having conditions of this kind.
RDGroupOptions& optionsOf(const RDGridGroup& group) {
  return static_cast<RDCrossTabGroupCondition&>(group.GetCondition()).GetGroupOptions();
}

// The kinds that draw only the line beside a grand total, with how far they reach out of its row or column to
// meet the borders. In the labels they end at the borders.
struct TotalLine {
  GridLineKind kind;
  GridLineKind atBegin, atEnd;
};
constexpr TotalLine kTotalLines[] = {
    {GridLineKind::RowLabelsTotalHorizontal, GridLineKind::RowLabelsLeft, GridLineKind::RowLabelsRight},
    {GridLineKind::CellsTotalHorizontal, GridLineKind::RowLabelsRight, GridLineKind::ColumnLabelsRight},
    {GridLineKind::ColumnLabelsTotalVertical, GridLineKind::ColumnLabelsTop, GridLineKind::RowLabelsTop},
    {GridLineKind::CellsTotalVertical, GridLineKind::RowLabelsTop, GridLineKind::CellsBottom},
};

}  // namespace

const ObjectKind kCrossTabObjectKind{
    .kind = 8,
    .kindClass = 1,
    .exportKind = 38,
    .recordTag = 185,
    .endTag = 186,
    .lengthSize = 2,
    .name = textId::crossTabKind,
    .toolTip = textId::crossTabObject,
    .coclass = &typeCrossTabObject,
    .traits = ObjectTrait::CrossTab | ObjectTrait::CanCopy,
    .make = makeObject<RDCrossTabObject>,
};

RDCrossTabObject::RDCrossTabObject() {
  definition_ = std::make_unique<RDCrossTabDefinition>(*this);
}

RDCrossTabObject::RDCrossTabObject(RDSection& section, std::unique_ptr<RDCrossTabStyle> style)
    : RDGridObjectOf(&section) {
  definition_ = std::make_unique<RDCrossTabDefinition>(*this, std::move(style));
  SetCanGrow(true);
}

std::unique_ptr<RDCrossTabObject> RDCrossTabObject::CreateDefault(RDSection& section) {
  return CreateFromExpert(section, std::make_unique<RDCrossTabStyle>());
}

std::unique_ptr<RDCrossTabObject> RDCrossTabObject::CreateFromExpert(RDSection& section,
                                                                     std::unique_ptr<RDCrossTabStyle> style) {
  if (!style) return nullptr;
  std::unique_ptr<RDCrossTabObject> object(new RDCrossTabObject(section, std::move(style)));
  // A nonzero answer from joinReport or AddGrandTotal is an error: the half-made object is
  // destroyed and the caller gets null. Both sides get their grand total here, so place 0 is taken
  // from the start.
  if (object->joinReport(Numbered::Anew)) return nullptr;
  object->MakeDefaultName();
  for (Axis axis : kAxes)
    if (object->GetDefinition().AddGrandTotal(axis)) return nullptr;
  return object;
}

// Dependents still ask what kind of object this is.
RDCrossTabObject::~RDCrossTabObject() {
  // This cannot wait for the base destructor: by then virtual calls no longer reach this class.
  NotifyDependents(HintDeleted);
}

Color RDCrossTabObject::GetGrandTotalColour(Axis axis) const {
  const RDGridGroup* total = definition_->GetAt(axis, 0);
  return total ? total->colour : kNoColour;
}

void RDCrossTabObject::SetGrandTotalColour(Axis axis, Color colour) {
  if (RDGridGroup* total = definition_->GetAt(axis, 0)) total->colour = colour;
}

// ---- What the report asks of its cross-tabs

// 1 if a row or column has a specified order: that has formulas, which the groups of the report then need
// too.
size_t RDCrossTabObject::GetDataKindCount() const {
  return definition_->HasSpecifiedOrderGroup();
}

ErrorCode RDCrossTabObject::RemoveEmptyGroups() {
  // Both loops count down, so that a deletion moves just what has been visited already. The test
  // comes before the decrement, so a count of 0 ends at once although size_t has no negative
  // values.
  for (Axis axis : kAxes)
    for (size_t i = GetDefinition().GetGroupCount(axis); i-- > 0;)
      if (!GetDefinition().GetGroup(axis, i)->GetCondition().GetConditionField())
        definition_->Delete(axis, i + 1);  // The grand total has place 0.
  for (size_t i = definition_->GetSummaryCount(); i-- > 0;)
    if (!definition_->GetSummaryField(i)) definition_->RemoveSummary(i);
  return 0;
}

bool RDCrossTabObject::RemoveField(const RDFieldDefinition* field) {
  for (Axis axis : kAxes)
    for (size_t i = GetDefinition().GetGroupCount(axis); i-- > 0;)
      if (GetDefinition().GetGroup(axis, i)->GetCondition().GetConditionField() == field)
        definition_->Delete(axis, i + 1);  // as above
  for (size_t i = definition_->GetSummaryCount(); i-- > 0;) {
    // A summary goes if it uses the field in either of its two roles; summary fields of another
    // class are left alone. The answer below is whether at least one group and one summary remain.
    const auto* summary = dynamic_cast<RDSummaryFieldDefinition*>(definition_->GetSummaryField(i));
    if (summary &&
        (summary->GetSummarizedField() == field || summary->GetSecondarySummarizedField() == field))
      definition_->RemoveSummary(i);
  }
  return GetGroupCount() > 0 && definition_->GetSummaryCount() > 0;
}

void RDCrossTabObject::CollectValueGridFields(FieldCollector& fields) const {
  std::vector<RDFieldDefinition*> formulas;
  CollectOrderFields(formulas, /*customOrder=*/false);
  for (RDFieldDefinition* formula : formulas) fields.Add(formula);
}

size_t RDCrossTabObject::GetGroupCount() const {
  return GetDefinition().GetGroupCount(Axis::Rows) + GetDefinition().GetGroupCount(Axis::Columns);
}

RDGroupOptions* RDCrossTabObject::GetGroup(size_t index) {
  // Rows come first, then columns: with 2 row groups and 1 column group, index 2 means the first
  // column group. Grand totals are not counted.
  const size_t rows = GetDefinition().GetGroupCount(Axis::Rows);
  const RDGridGroup* group = index < rows ? GetDefinition().GetGroup(Axis::Rows, index)
                                          : GetDefinition().GetGroup(Axis::Columns, index - rows);
  return group ? &optionsOf(*group) : nullptr;
}

RDGroupOptions* RDCrossTabObject::FindGroup(GroupOwner rowOrColumn, uint8_t index) {
  const RDGridGroup* group = GetDefinition().GetGroup(axisOf(rowOrColumn), index);
  return group ? &optionsOf(*group) : nullptr;
}

RDFieldDefinition* RDCrossTabObject::GetRankingSummary(const RDGroupOptions& options) const {
  // Without a top or bottom N the index in rankingSummary is ignored, whatever it holds.
  return options.GetTopOrBottomN() ? definition_->GetSummaryField(options.rankingSummary) : nullptr;
}

// A row and a column that order by one formula each need their own again.
void RDCrossTabObject::Refresh() {
  if (!GetDefinition().SharesOrderField()) return;
  GetDefinition().NotifyOrderFields();
  CountLabels();
}

void RDCrossTabObject::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  RDGridObject::GetUsedFields(fields, walk);
  for (Axis axis : kAxes)
    for (size_t i = 0; i < GetDefinition().GetGroupCount(axis); ++i)
      GetDefinition().GetGroupOptions(axis, i)->EnumerateFields(fields, walk, /*withNameFormula=*/true);
}

// ---- Layout

int32_t RDCrossTabObject::GetGridLineWidth(GridLineKind kind) const {
  const int32_t width = RDGridObject::GetGridLineWidth(kind);
  const GridPlace place = rowOf(kind).place;
  if (place != GridPlace::BetweenRows && place != GridPlace::BetweenColumns) return width;
  if (!GetStyle().HidesGrandTotal(partedBy(kind))) return width;
  // Without the grand total there is no line beside it: one of those between all others must be drawn.
  const GridBand labels = place == GridPlace::BetweenRows ? GridBand::RowLabels : GridBand::ColumnLabels;
  // Both bands are asked, whichever the kind belongs to, so labels and cells stay in step: the
  // width counts if either line is drawn and is 0 if neither is.
  const bool anyDrawn = IsGridLineDrawn(*findGridLineKind(labels, place)) ||
                        IsGridLineDrawn(*findGridLineKind(GridBand::Cells, place));
  return anyDrawn ? width : 0;
}

// The length of the band of labels, without those of outer groups that are suppressed.
int32_t RDCrossTabObject::shownLabels(Axis axis, int32_t band, GridLineKind betweenLevels) const {
  const RDCrossTabDefinition& definition = GetDefinition();
  // The i + 1 leaves out the innermost group, and also copes with no groups at all. With a band of
  // 3000, a suppressed outer label of 900 and a line of 20, 2080 remain.
  for (size_t i = 0; i + 1 < definition.GetGroupCount(axis); ++i) {
    const RDGridGroup& group = *definition.GetGroup(axis, i);
    const Size label = group.GetLabelSize();
    if (group.GetCondition().IsLabelSuppressed())
      band -= across(axis, label) + GetGridLineWidth(betweenLevels);
  }
  return band;
}

int32_t RDCrossTabObject::GetRowLabelBandWidth() const {
  const GridOptions& options = GetStyle().options;
  if (!options.indentRowLabels)
    return shownLabels(Axis::Rows, GetOrigin().x, GridLineKind::RowLabelsVertical);
  // Indented labels share one column, so the widest counts, not the sum. With an indent of 200, a
  // grand total 700 wide and groups of 900 and 800, the reach is 700, 1100 and 1200; the band is
  // 1200 plus both border lines.
  int32_t widest = 0, indent = 0;
  for (size_t i = 0; i < definition_->GetCount(Axis::Rows); ++i) {
    const RDGridGroup& row = *definition_->GetAt(Axis::Rows, i);
    // A suppressed row adds no indent either, so the levels below it move left. A row without a
    // label adds no width but does indent.
    if (row.IsSuppressed()) continue;
    const int32_t width = i ? row.GetLabelSize().cx : row.GetTotalSize().cx;
    if (width > 0) widest = std::max(widest, indent + width);
    indent += options.rowLabelIndent;
  }
  return widest + GetGridLineWidth(GridLineKind::RowLabelsRight) +
         GetGridLineWidth(GridLineKind::RowLabelsLeft);
}

int32_t RDCrossTabObject::GetColumnLabelBandHeight() const {
  return shownLabels(Axis::Columns, GetOrigin().y, GridLineKind::ColumnLabelsHorizontal);
}

void RDCrossTabObject::listLines(std::vector<GridLine>& lines) const {
  RDGridObject::listLines(lines);
  const GridOptions& options = GetStyle().options;
  if (!options.showGridLines) return;
  const Rect grid = GetContentRect();
  const Point cells = grid.topLeft() + GetOrigin();
  for (const TotalLine& line : kTotalLines) {
    const Axis axis = partedBy(line.kind);
    const RDGridGroup* total = definition_->GetAt(axis, 0);
    if (!total || !options.lines.IsLineDrawn(line.kind) || GetStyle().HidesGrandTotal(axis)) continue;
    const int32_t width = GetGridLineWidth(line.kind);
    const int32_t before = GetGridLineWidth(line.atBegin), after = GetGridLineWidth(line.atEnd);
    // The line ends where the grand total begins; if that comes first, the line lies behind it.
    Rect rect = total->GetRect();
    // The edges and ends refer into rect, so assigning to them shapes the line. The end is set
    // first because begin is derived from it. For a total from 500 to 800 and a width of 20, the
    // line runs from 480 to 500, or from 800 to 820 with totals first.
    const AxisEdges<int32_t> edges = along(axis, rect);
    edges.end = options.totalsFirst[axis] ? edges.end + width : edges.begin;
    edges.begin = edges.end - width;
    const AxisEdges<int32_t> ends = across(axis, rect);
    // Among the cells the line reaches over the borders: 1000 to 4000 with borders of 20 becomes
    // 980 to 4020. Among the labels it stays inside them: with the grid at 0 and the cells at
    // 1000, it runs from 20 to 980.
    if (rowOf(line.kind).band == GridBand::Cells) {
      ends.begin -= before;
      ends.end += after;
    } else {
      ends.begin = across(axis, std::as_const(grid)).begin + before;
      ends.end = across(axis, cells) - after;
    }
    lines.push_back({.kind = line.kind, .rect = rect});
  }
}

}  // namespace vr
