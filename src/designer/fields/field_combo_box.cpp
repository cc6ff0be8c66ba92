/*
 * Fills a drop-down list with rows for fields and keeps its selection on a row that can be chosen.
 * A row carries the pointer to its item as item data, so drawing, searching and selecting all go
 * from row number to item through GetItem. While the list is closed, arrow keys and the wheel are
 * handled here; a click on a table or heading is corrected before the notification is passed on.
 * The rows own no items: these belong to the caller's arrays or to `unlisted_`, and must live as
 * long as the rows.
 */
#include "designer/fields/field_combo_box.h"

#include "designer/fields/report_field_item.h"
#include "platform/window/application.h"
#include "report/fields/field_definition.h"

namespace vr {
namespace {

// NumericFields goes by the value type alone. NoFormulas refuses a report field that is a formula
// or whose item yields no field, and lets items of other kinds pass.
bool offers(FieldComboBox::Offer offer, VFieldListItem& item) {
  if (offer == FieldComboBox::Offer::NumericFields) return IsNumericType(item.GetValueType());
  if (offer == FieldComboBox::Offer::AllFields || !item.IsReportField()) return true;
  const RDFieldDefinition* field = item.GetField();
  return field && !field->IsFormulaField();
}

// Whether a key or the wheel moves the selection up, -1, or down. A wheel that turns sideways does neither.
int stepOf(const Msg& m) {
  if (m.id == WM_MOUSEWHEEL) {
    // The high word is a signed turn: 120 gives 0 - 1 = -1, up, and -120 gives 1, down.
    const auto turned = int16_t(m.wParam >> 16);
    return (turned < 0) - (turned > 0);
  }
  switch (m.id == WM_KEYDOWN ? m.wParam : 0) {
    case VK_UP:
    case VK_LEFT:
    case VK_PRIOR: return -1;
    case VK_DOWN:
    case VK_RIGHT:
    case VK_NEXT: return 1;
    default: return 0;
  }
}

}  // namespace

FieldComboBox::FieldComboBox(CWnd* owner, uint16_t id) : ControlObject(owner, id) {
  SetAutoExtent(true);
  SetRemeasure(true);
}

// ---- Rows

void FieldComboBox::addRow(VFieldListItem& item) {
  SetItemData(AddString(item.GetCaption()), reinterpret_cast<uintptr_t>(&item));
}

void FieldComboBox::FillFields(Offer offer, const FieldItems& items, const FieldItems* first) {
  ResetContent();
  // The rows go first, because they may still point at these items.
  unlisted_.DeleteAll();
  if (first)
    for (const auto& item : *first)
      if (item->GetKind() != VFieldListItem::Kind::Blank) addRow(*item);
  for (int32_t i = 0; i < items.GetSize(); ++i) {
    VFieldListItem& item = *items[i];
    const bool isField = item.IsDatabaseField() || item.IsReportField();
    // A heading gets a row only if a report field stands directly behind it, so a heading over
    // nothing is left out.
    const bool headsFields = item.GetKind() == VFieldListItem::Kind::ReportFieldsHeading &&
                             i + 1 < items.GetSize() && items[i + 1]->IsReportField();
    if (isField ? offers(offer, item) : item.IsTable() || headsFields) addRow(item);
  }
  RecalcExtent();
}

VFieldListItem* FieldComboBox::GetItem(int row) const {
  if (row < 0 || row >= GetCount()) return nullptr;
  return reinterpret_cast<VFieldListItem*>(GetItemData(row));
}

int FieldComboBox::FindField(const RDFieldDefinition& field) const {
  for (int row = 0; row < GetCount(); ++row)
    if (VFieldListItem* item = GetItem(row); item && item->IsFieldItem() && item->StandsFor(field))
      return row;
  return -1;
}

// ---- The selection

bool FieldComboBox::isChoice(int row) const {
  const VFieldListItem* item = GetItem(row);
  if (!item) return lastRowIsChoice && row == GetCount() - 1;
  return item->IsSelectable();
}

// Tests `row` itself before it steps. With a table in row 0 and a field in row 1, nextChoice(0, 1)
// gives 1 and nextChoice(0, -1) gives -1.
int FieldComboBox::nextChoice(int row, int step) const {
  for (; row >= 0 && row < GetCount(); row += step)
    if (isChoice(row)) return row;
  return -1;
}

void FieldComboBox::SelectField(RDFieldDefinition* field) {
  int row = field ? FindField(*field) : nextChoice(0, 1);
  if (field && row < 0) {
    // `unlisted_` keeps the new item alive for its row until the next FillFields.
    VFieldListItem& added =
        unlisted_.Add(std::make_unique<VReportFieldListItem>(field->GetFormulaName(), field));
    row = InsertString(0, added.GetCaption());
    SetItemData(row, reinterpret_cast<uintptr_t>(&added));
    RecalcExtent();
  }
  SetCurSel(row);
}

VFieldListItem* FieldComboBox::NormalizeSelection(bool forward) {
  // Without a selection GetCurSel is negative, and the search begins at row 0. If rows 0 to 2 are
  // table, field, table and row 2 is selected, going forward finds nothing and going back gives
  // row 1.
  const int selected = std::max(GetCurSel(), 0), step = forward ? 1 : -1;
  int row = nextChoice(selected, step);
  if (row < 0) row = nextChoice(selected, -step);
  SetCurSel(row);
  return GetItem(row);
}

void FieldComboBox::move(int step) {
  // The search begins behind the selected row and does not wrap. At either end, or without a
  // selection, nothing moves and onMove is not called.
  const int selected = GetCurSel(), target = selected < 0 ? -1 : nextChoice(selected + step, step);
  if (target < 0) return;
  VFieldListItem* before = GetItem(selected);
  SetCurSel(target);
  if (onMove) onMove(GetItem(target), before);
}

// While the list is open, the user moves through it as through any other.
intptr_t FieldComboBox::OnMessage(const Msg& m) {
  const int step = stepOf(m);
  // A step is used up here even when no row lies that way, so the control's own handling cannot
  // select a table.
  if (!step || GetDroppedState()) return ControlObject::OnMessage(m);
  move(step);
  return 0;
}

// A click in the list can hit a table.
bool FieldComboBox::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id == WM_COMMAND && m.code() == CBN_SELCHANGE && !isChoice(GetCurSel())) NormalizeSelection(true);
  return ControlObject::OnChildNotify(m, answer);
}

// ---- Drawing

void FieldComboBox::OnDropDown() {
  ControlObject::OnDropDown();
  const int widest = int(SendMessage(CB_GETHORIZONTALEXTENT));
  // The scroll bar's width is added so that it does not cover the widest text. On a screen 1920
  // pixels wide the list gets at most 960.
  SetDroppedWidth(std::min(widest + GetSystemMetrics(SM_CXVSCROLL), GetSystemMetrics(SM_CXSCREEN) / 2));
}

int FieldComboBox::GetItemTextWidth(int row) const {
  // The painter puts the text behind a picture, so that indentation counts towards the row's
  // width.
  return QMComboBox::GetItemTextWidth(row) + painter_.GetTextIndent(GetItem(row));
}

bool FieldComboBox::MeasureItem(MEASUREITEMSTRUCT& item) {
  FieldRowPainter::Measure(item, *this);
  return true;
}

bool FieldComboBox::DrawItem(DRAWITEMSTRUCT& draw) {
  painter_.Draw(draw, GetItem(draw.item), GetLBText(draw.item), GetFont());
  return true;
}

}  // namespace vr
