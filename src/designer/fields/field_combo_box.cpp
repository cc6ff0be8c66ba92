#include "designer/fields/field_combo_box.h"

#include "framework/draw/button_colours.h"
#include "platform/draw/dc.h"
#include "platform/window/application.h"
#include "platform/window/image_list.h"
#include "report/fields/field_definition.h"

namespace vr {
namespace {

using Kind = VFieldListItem::Kind;

constexpr std::string_view kKindPictures = "16470", kHeadingPicture = "16731";
constexpr Size kPicture{16, 15};
constexpr int kFieldIndent = 12, kTextIndent = 22;  // The text begins so far behind the picture's place.

struct RowLook {
  Kind kind;
  int cell;  // of the kind pictures; -1 for the heading's own
  int indent;
};
constexpr RowLook kLooks[] = {
    {Kind::ReportFieldsHeading, -1, 0},     {Kind::Table, 0, 0},
    {Kind::DatabaseField, 1, kFieldIndent}, {Kind::ReportField, 2, kFieldIndent},
    {Kind::ExistingGroup, 3, kFieldIndent},
};

const RowLook* lookOf(const VFieldListItem* item) {
  const auto look = item ? std::ranges::find(kLooks, item->GetKind(), &RowLook::kind) : std::end(kLooks);
  return look == std::end(kLooks) ? nullptr : look;
}

int textIndentOf(const VFieldListItem* item) {
  const RowLook* look = lookOf(item);
  return look ? look->indent + kTextIndent : 0;
}

bool offers(FieldComboBox::Offer offer, VFieldListItem& item) {
  if (offer == FieldComboBox::Offer::NumericFields) return IsNumericType(item.GetValueType());
  if (offer == FieldComboBox::Offer::AllFields || !item.IsReportField()) return true;
  const RDFieldDefinition* field = item.GetField();
  return field && !field->IsFormulaField();
}

}  // namespace

FieldComboBox::FieldComboBox(CWnd* owner, uint16_t id)
    : ControlObject(owner, id), kinds_(LoadBitmap(kKindPictures)), heading_(LoadBitmap(kHeadingPicture)) {
  SetAutoExtent(true);
  SetRemeasure(true);
}

// ---- Rows

void FieldComboBox::addRow(VFieldListItem& item) {
  SetItemData(AddString(item.GetCaption()), reinterpret_cast<uintptr_t>(&item));
}

void FieldComboBox::FillFields(Offer offer, const FieldItems& items, const FieldItems* first) {
  ResetContent();
  if (first)
    for (const auto& item : *first)
      if (item->GetKind() != Kind::Blank) addRow(*item);
  for (int32_t i = 0; i < items.GetSize(); ++i) {
    VFieldListItem& item = *items[i];
    const bool isField = item.IsDatabaseField() || item.IsReportField();
    const bool headsFields = item.GetKind() == Kind::ReportFieldsHeading && i + 1 < items.GetSize() &&
                             items[i + 1]->IsReportField();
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

int FieldComboBox::nextChoice(int row, int step) const {
  for (; row >= 0 && row < GetCount(); row += step)
    if (isChoice(row)) return row;
  return -1;
}

void FieldComboBox::SelectField(const RDFieldDefinition* field) {
  const int row = field ? FindField(*field) : -1;
  SetCurSel(row >= 0 ? row : nextChoice(0, 1));
}

VFieldListItem* FieldComboBox::NormalizeSelection(bool forward) {
  const int selected = std::max(GetCurSel(), 0), step = forward ? 1 : -1;
  int row = nextChoice(selected, step);
  if (row < 0) row = nextChoice(selected, -step);
  SetCurSel(row);
  return GetItem(row);
}

void FieldComboBox::move(int step) {
  const int selected = GetCurSel(), target = selected < 0 ? -1 : nextChoice(selected + step, step);
  if (target < 0) return;
  VFieldListItem* before = GetItem(selected);
  SetCurSel(target);
  if (onMove) onMove(GetItem(target), before);
}

intptr_t FieldComboBox::OnMessage(const Msg& m) {
  if (m.id != WM_KEYDOWN) return ControlObject::OnMessage(m);
  switch (m.wParam) {
    case VK_UP:
    case VK_LEFT: move(-1); return 0;
    case VK_DOWN:
    case VK_RIGHT: move(1); return 0;
  }
  return ControlObject::OnMessage(m);
}

// A click in the list can hit a table.
bool FieldComboBox::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id == WM_COMMAND && m.code() == CBN_SELCHANGE && !isChoice(GetCurSel())) NormalizeSelection(true);
  return ControlObject::OnChildNotify(m, answer);
}

// ---- Drawing

int FieldComboBox::GetItemTextWidth(int row) const {
  return QMComboBox::GetItemTextWidth(row) + textIndentOf(GetItem(row));
}

bool FieldComboBox::MeasureItem(MEASUREITEMSTRUCT& item) {
  item.width = GetWindowRect().width();
  item.height = std::max(item.height, kPicture.cy);
  return true;
}

bool FieldComboBox::DrawItem(DRAWITEMSTRUCT& draw) {
  CDC& dc = *draw.dc;
  const bool selected = draw.state & ODS_SELECTED, disabled = draw.state & ODS_DISABLED;
  const int saved = dc.SaveDC();
  dc.FillSolidRect(draw.box, GetSysColor(selected ? COLOR_HIGHLIGHT : COLOR_WINDOW));
  const VFieldListItem* item = GetItem(draw.item);
  if (const RowLook* look = lookOf(item)) {
    const std::optional<Bitmap>& from = look->cell < 0 ? heading_ : kinds_;
    const Rect cell = Rect{0, 0, kPicture.cx, kPicture.cy}.moved({std::max(look->cell, 0) * kPicture.cx, 0});
    const Point at{draw.box.left + look->indent, draw.box.top};
    if (from) (disabled ? DrawShadowBitmap : DrawSysColourBitmap)(*from, cell, dc, at);
  }
  dc.SelectFont(GetFont());
  dc.SetBkOpaque(false);
  dc.SetTextColor(GetSysColor(disabled ? COLOR_GRAYTEXT : selected ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
  Rect words = draw.box;
  words.left += textIndentOf(item);
  dc.DrawText(GetLBText(draw.item), words, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
  dc.RestoreDC(saved);
  if (draw.state & ODS_FOCUS) dc.DrawFocusRect(draw.box);
  return true;
}

}  // namespace vr
