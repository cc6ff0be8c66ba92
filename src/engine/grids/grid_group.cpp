/*
 * Keeps one row or column of a grid: its label, its total, the room reserved for that total, and
 * the strip of cells it runs through. One body of code serves both sides by measuring along the
 * group's axis, which is height for a row and width for a column, or across it. The heading
 * borrows its margins and spacing from the cells. Layout depends on order: ComputeSize sets the
 * extent, SetPosition moves it, and only then can SetHeaderExtent and PositionObjects fit the
 * label and total to it.
 */
#include "engine/grids/grid_group.h"

#include "engine/grids/grand_total.h"
#include "engine/grids/grid_field_object.h"
#include "engine/grids/group_names.h"
#include "engine/grids/object/grid_object.h"
#include "engine/totals/group_name.h"
#include "engine/value_grids/value_grid.h"
#include "formula/rename.h"
#include "framework/app/message.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "platform/window/ole_color.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// 1440 twips are one inch.
constexpr int32_t kTotalWidth = 1440;  // twips

// The lines between the cells of a row stand beside each other, those of a column lie below each other.
constexpr PerAxis<GridLineKind> kLineBetweenCells{GridLineKind::CellsVertical,
                                                  GridLineKind::RowLabelsHorizontal};
// The line between the label of a group and that of the next inner one.
constexpr PerAxis<GridLineKind> kLineBetweenLevels{GridLineKind::RowLabelsVertical,
                                                   GridLineKind::ColumnLabelsHorizontal};

// Null when the grid belongs to no report or the report has no font manager, so callers must cope
// without a font.
LogicalFont* newObjectFont(const RDReportObject& grid, NewObjectFontSlot slot) {
  FontManager* fonts = grid.GetReportDefinition() ? grid.GetReportDefinition()->GetFontManager() : nullptr;
  return fonts ? GetNewObjectFont(*fonts, slot) : nullptr;
}

// A missing object takes no room at all, not even its margins.
Size withMargins(const RDReportObject* object, Size around) {
  if (!object) return {};
  return {object->GetWidth() + 2 * around.cx, object->GetHeight() + 2 * around.cy};
}

void setLength(RDReportObject& object, Axis direction, int32_t length) {
  direction == Axis::Rows ? object.SetHeight(length) : object.SetWidth(length);
}

}  // namespace

// The definition may be null: the questions about suppression, the alias and the margins allow for
// that. Making, sizing and placing the objects need one.
RDGridGroup::RDGridGroup(Axis axis, std::unique_ptr<RDGridGroupCondition> condition,
                         RDGridObjectDefinition* definition, uint8_t number)
    : axis_(axis), definition_(definition), condition_(std::move(condition)), number_(number) {}
RDGridGroup::~RDGridGroup() = default;

bool RDGridGroup::isInnermost() const {
  return definition_ && definition_->GetLast(axis_) == this;
}

// The innermost group ignores its own wish to be suppressed, but the group at place 0 still goes
// when the grand total is hidden, even if it is the only one and so innermost too.
bool RDGridGroup::IsSuppressed() const {
  if (condition_->IsSubtotalSuppressed() && !isInnermost()) return true;
  return definition_ && definition_->GetAt(axis_, 0) == this && HidesGrandTotal(*definition_, axis_);
}

bool RDGridGroup::IsLabelSuppressed() const {
  return condition_->IsLabelSuppressed() && !isInnermost();
}

void RDGridGroup::SetGroupNumber(uint8_t number) {
  // The number comes first, so that the condition is attached to a group that already bears it.
  number_ = number;
  condition_->Attach(*this);
}

// Only formulas of this grid mean the group, and none before it belongs there: another may have the same
// name. They compile again once the group has its new name.
void RDGridGroup::SetAlias(std::string alias) {
  // Taken before the alias changes, since both the old and the new name are asked of the group
  // itself.
  const std::string before = GetNameInFormulas(*this);
  alias_ = std::move(alias);
  const std::string now = GetNameInFormulas(*this);
  const RDGridObject* grid = definition_ ? &definition_->GetGridObject() : nullptr;
  const RDReportDefinition* report = grid ? grid->GetReportDefinition() : nullptr;
  // A group that is not yet in its definition's list has nothing to rename.
  if (!report || before.empty() || before == now || !definition_->GetIndexOf(*this)) return;
  const RDFieldManager& fields = report->GetFieldManager();
  FLRenameVisitor visitor(now, before, *fields.GetFormulaInterface());
  for (RDFieldDefinition* field : fields.GetFields(FieldKind::Formula)) {
    auto* formula = static_cast<RDFormulaFieldDefinition*>(field);
    const RDReportObject* owner = formula->GetOwnerObject();
    if (owner && grid->ContainsObject(*owner)) visitor.AddFormula(formula);
  }
  visitor.Run();
}

// Null means that no cell stands out: there are none, or all have the same length along the axis.
// Row heights of 300, 500 and 300 give the second cell, while 300 and 300 give null. Among equally
// large ones the first is taken.
RDGridCell* RDGridGroup::GetLargestCell() const {
  const auto length = [&](const RDGridCell* cell) {
    const Size size = cell->GetRect().size();
    return along(axis_, size);
  };
  if (cells_.empty()) return nullptr;
  RDGridCell* largest = *std::ranges::max_element(cells_, {}, length);
  const bool allAlike =
      std::ranges::all_of(cells_, [&](auto* cell) { return length(cell) == length(largest); });
  return allAlike ? nullptr : largest;
}

// ---- The objects

ErrorCode RDGridGroup::CreateLabelObject(const ObjectInGridFmtOptions* style) {
  RDFieldDefinition* field = condition_->GetGroupNameField();
  if (!field) return 0;
  // Reached only with a name field, so a group without one keeps its label. From here on the old
  // label is gone, and a failure leaves none.
  label_ = nullptr;
  RDGridObject& grid = definition_->GetGridObject();
  return makeFieldObjectInGrid(grid, *field, newObjectFont(grid, NewObjectFontSlot::Field), style, label_);
}

ErrorCode RDGridGroup::CreateTotalObject(const ObjectInGridFmtOptions* style) {
  total_ = nullptr;
  return guarded([&]() -> ErrorCode {
    RDGridObject& grid = definition_->GetGridObject();
    const std::string text = resourceText(textId::totalLabel);
    auto total = RDTextObjectInCrossTab::CreateInCrossTabCell(grid, text);
    if (!total) return QMSetError(error::memoryFull);
    if (style) {
      // A style without a font leaves that of new texts.
      total->ApplyCharFormat(style->font);
      total->SetTextColour(style->fontColour);
      total->SetHorAlignment(style->alignment);
      if (auto e = total->SetAdornment(RDAdornmentType(style->border))) return e;
    }
    total->SetCanGrow(false);
    // Must be in place before ResetObjectSizes, which works on the member. That call also brings
    // the label back to its natural size.
    total_ = std::move(total);
    ResetObjectSizes();
    // The room reserved in the heading starts out as the size of the total, without margins.
    header = total_->GetSize();
    return 0;
  });
}

void RDGridGroup::RebindLabel() {
  if (label_) condition_->BindLabelObject(*label_);
}

// The label takes the size it asks for, the total a fixed width and the height of the font for new
// headings. Without such a font the total's height stays as it is.
void RDGridGroup::ResetObjectSizes() {
  if (label_)
    if (const auto natural = label_->GetNaturalSize()) {
      label_->SetWidth(natural->cx);
      label_->SetHeight(natural->cy);
    }
  if (!total_) return;
  if (LogicalFont* font = newObjectFont(*total_, NewObjectFontSlot::FieldHeading))
    total_->SetHeight(font->GetMetrics().height);
  total_->SetWidth(kTotalWidth);
}

bool RDGridGroup::OwnsObject(const RDReportObject& object) const {
  return &object == label_.get() || &object == total_.get();
}

bool RDGridGroup::FindObject(const RDReportObject& object, ObjectLocation& location) const {
  if (!OwnsObject(object)) return false;
  // Written only for an object of this group; GetObject reads the same place to find it again.
  location.cell[kObjectInLocation] = &object == label_.get() ? kLabelPlace : kTotalPlace;
  return true;
}

RDReportObject* RDGridGroup::GetObject(const ObjectLocation& location) const {
  switch (location.cell[kObjectInLocation]) {
    case kTotalPlace: return total_.get();
    case kLabelPlace: return label_.get();
    default: return nullptr;
  }
}

// A number that means no colour is read as its red, green and blue.
Color RDGridGroup::GetFillColour() const {
  return OleTranslateColor(uint32_t(colour)).value_or(Color(uint32_t(colour) & 0xFFFFFF));
}

// ---- Where it stands among the cells

void RDGridGroup::SetPosition(Axis direction, int32_t position) {
  const auto edges = along(direction, rect_);
  // The end moves first, while the old beginning is still known: 100 to 400 moved to 250 becomes
  // 250 to 550.
  edges.end += position - edges.begin;
  edges.begin = position;
  // Across its axis only the group's own rectangle moves; the cells follow along the axis alone.
  if (direction != axis_) return;
  for (RDGridCell* cell : cells_) cell->SetPosition(direction, position);
}

// Cells lie side by side across the axis with a line between each two: widths of 1000, 1200 and
// 800 with lines of 20 make a row 3040 long. The beginning of the rectangle stays, so SetPosition
// can come later. Without cells both extents are zero.
void RDGridGroup::ComputeSize() {
  int32_t thickness = 0, length = 0;
  for (RDGridCell* cell : cells_) {
    cell->ComputeSize();
    const Size size = cell->GetRect().size();
    if (!thickness) thickness = along(axis_, size);  // UnifyCellSizes makes that of all cells the same.
    length += across(axis_, size);
  }
  if (length > 0)
    length +=
        int32_t(cells_.size() - 1) * definition_->GetGridObject().GetGridLineWidth(kLineBetweenCells[axis_]);
  const auto own = along(axis_, rect_), other = across(axis_, rect_);
  own.end = own.begin + thickness;
  other.end = other.begin + length;
}

// The cell that holds the object takes the new rectangle and reports the object's place; then
// every cell of the group adjusts that same place along the axis. False means that no cell here
// holds the object.
bool RDGridGroup::ResizeObject(const RDReportObject& object, const Rect& rect) {
  for (RDGridCell* holder : cells_) {
    const auto place = holder->ResizeObjectTo(object, rect);
    if (!place) continue;
    for (RDGridCell* cell : cells_) cell->ResizeObjects(axis_, rect, *place);
    return true;
  }
  return false;
}

// ---- The heading

// The group's first cell. One without cells is measured by the next one that has any.
const RDGridCell* RDGridGroup::measuringCell() const {
  if (!cells_.empty()) return cells_.front();
  if (!definition_) return nullptr;
  const auto place = definition_->GetIndexOf(*this);
  // Looks inwards only: from place 1 of 4 it tries 2, then 3. A group that is not in the list gets
  // no turn of the loop.
  for (size_t i = place ? *place + 1 : SIZE_MAX; place && i < definition_->GetCount(axis_); ++i)
    if (const RDGridCell* cell = definition_->GetAt(axis_, i)->GetCellAt(0)) return cell;
  return nullptr;
}

Size RDGridGroup::GetCellMargins() const {
  const RDGridCell* cell = measuringCell();
  return cell ? cell->margins : Size{RDGridCell::kMargin, RDGridCell::kMargin};
}

Size RDGridGroup::GetObjectSpacing() const {
  const RDGridCell* cell = measuringCell();
  return cell ? cell->GetObjectSpacing() : Size{};
}

// The room on one side of an object, which is why the sizes below add or take it twice.
Size RDGridGroup::roomAround() const {
  const Size margins = GetCellMargins(), spacing = GetObjectSpacing();
  return {margins.cx + spacing.cx, margins.cy + spacing.cy};
}

void RDGridGroup::SetObjectSpacing(Axis direction, int32_t spacing) {
  for (RDGridCell* cell : cells_) {
    Size both = cell->GetObjectSpacing();
    // Only this direction changes; the other is written back as it was read.
    along(direction, both) = spacing;
    cell->SetObjectSpacing(both);
  }
}

Size RDGridGroup::GetHeaderSize() const {
  const Size around = roomAround();
  return {header.cx + 2 * around.cx, header.cy + 2 * around.cy};
}

// The reverse of GetHeaderSize: with 50 of room on each side, a header of 1440 is reported as
// 1540, and setting 1540 stores 1440 again.
void RDGridGroup::SetHeaderSize(Size size) {
  const Size around = roomAround();
  header = {size.cx - 2 * around.cx, size.cy - 2 * around.cy};
}

Size RDGridGroup::GetLabelSize() const {
  return withMargins(label_.get(), roomAround());
}

Size RDGridGroup::GetTotalSize() const {
  return withMargins(total_.get(), roomAround());
}

void RDGridGroup::SetTotalSize(Size size) {
  if (!total_) return;
  const Size around = roomAround();
  total_->SetWidth(size.cx - 2 * around.cx);
  total_->SetHeight(size.cy - 2 * around.cy);
  total_->InvalidateLayout();
}

Rect RDGridGroup::GetLabelRect() const {
  const Size around = roomAround();
  return label_ ? label_->GetContentRect().inflated(around.cx, around.cy) : Rect{};
}

// Covers at least the reserved room, growing to the right and downwards: a total 1000 wide under a
// header of 1440 with 50 around it answers 1540.
Rect RDGridGroup::GetTotalRect() const {
  if (!total_) return {};
  const Size around = roomAround();
  Rect rect = total_->GetContentRect();
  rect.right = rect.left + std::max(rect.width(), header.cx);
  rect.bottom = rect.top + std::max(rect.height(), header.cy);
  rect = rect.inflated(around.cx, around.cy);
  return rect.width() && rect.height() ? rect : Rect{};
}

// The label gets the given length, while the total keeps to the group's own band. For a row 500
// high, a length of 1500 and 50 of room, the label becomes 1400 high, and the header and total
// 400.
void RDGridGroup::SetHeaderExtent(int32_t length) {
  const Size around = roomAround(), band = rect_.size();
  const int32_t margins = 2 * along(axis_, around), ownLength = along(axis_, band) - margins;
  if (label_) setLength(*label_, axis_, length - margins);
  along(axis_, header) = ownLength;  // What is reserved for the total must not reach into the next group.
  if (!total_) return;
  setLength(*total_, axis_, ownLength);
  if (axis_ == Axis::Columns) total_->InvalidateLayout();  // Another width breaks its lines otherwise.
}

// Works back from the inner edge of the heading. For a row with its end at 5000, 1540 reserved and
// 50 of room, the total starts at 3510. A label 1000 wide with its margins and a line of 20 then
// starts at 2490, or at 3490 if indented. Without a total nothing is reserved, and no line is
// counted.
void RDGridGroup::PositionObjects(Point end) {
  const RDGridObject& grid = definition_->GetGridObject();
  const Size around = roomAround(), label = GetLabelSize(), reserved = total_ ? GetHeaderSize() : Size{};
  // Indented labels stand where the totals do.
  const bool isIndented = axis_ == Axis::Rows && grid.GetStyle().options.indentRowLabels;
  const int32_t begin = across(axis_, end) - across(axis_, reserved) + across(axis_, around);
  const int32_t inBand = along(axis_, around), line = grid.GetGridLineWidth(kLineBetweenLevels[axis_]);
  if (label_) {
    const int32_t outside = (isIndented ? 0 : across(axis_, label)) + (across(axis_, reserved) ? line : 0);
    placeInGrid(*label_, pointOf(axis_, along(axis_, end) + inBand, begin - outside));
  }
  if (total_) placeInGrid(*total_, pointOf(axis_, along(axis_, rect_).begin + inBand, begin));
}

// Objects in a grid take their offset from its corner.
void RDGridGroup::placeInGrid(RDReportObject& object, Point inSection) const {
  object.SetPosition(inSection - definition_->GetGridObject().GetPosition());
}

// Takes the node's first value unchanged, so the node must have one.
ErrorCode RDGridGroup::MakeLabelValue(const DSGridNode& node, Ref<DSDataValue>& value) const {
  value = node.values[0];
  return 0;
}

// ---- Cross-tabs

RDCrossTabGroup::RDCrossTabGroup(Axis axis, RDGridObjectDefinition* definition, uint8_t number)
    : RDGridGroup(axis, std::make_unique<RDCrossTabGroupCondition>(), definition, number) {}

const RDGroupOptions& RDCrossTabGroup::GetGroupOptions() const {
  // The cast relies on the constructor, which gives every cross-tab group a condition of this
  // kind.
  return static_cast<RDCrossTabGroupCondition&>(GetCondition()).GetGroupOptions();
}

void RDCrossTabGroup::SetGroupOptions(const RDGroupOptions& options) {
  auto& condition = static_cast<RDCrossTabGroupCondition&>(GetCondition());
  condition.GetGroupOptions() = options;
  // Attached again after the change, so that the condition meets the group with the new options.
  condition.Attach(*this);
}

// The innermost group has none, because the cells beside it are its totals.
bool RDCrossTabGroup::HasTotalAt(size_t position) const {
  const size_t count = GetDefinition()->GetCount(GetAxis());
  return position + 1 < count || (position + 1 == count && GetDefinition()->GetGroupCount(GetAxis()) == 0);
}

// Unlike the plain form, this hands over all values and the mark for the others, and lets the
// group's options decide the name.
ErrorCode RDCrossTabGroup::MakeLabelValue(const DSGridNode& node, Ref<DSDataValue>& value) const {
  return GetGroupNameValue(GetGroupOptions(), node.values, node.isOthers, value);
}

}  // namespace vr
