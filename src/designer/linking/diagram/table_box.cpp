// The parts of a table's box: the title is a button, the fields are a list, and the box around them shows
// only its frame, by which it is sized.
#include "designer/linking/diagram/table_box.h"

#include <algorithm>

#include "database/access/read/field_services.h"
#include "designer/fields/database_items.h"
#include "designer/linking/diagram/link_colours.h"
#include "designer/linking/diagram/link_diagram.h"
#include "designer/linking/dialogs/table_description.h"
#include "framework/dialogs/private_messages.h"
#include "platform/draw/dc.h"
#include "platform/draw/scripts.h"
#include "platform/window/application.h"
#include "platform/window/menu.h"
#include "platform/window/pointer.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

// Builds a table's box from a title button and a list of fields, and passes what the user does
// with them to the diagram. A row number means the same in the LinkBox, in items_ and in the list,
// so the three must keep the same order; SetupDialog() fills them that way. The box holds the
// highlight, which both parts read when they draw. In the other direction, painting the list tells
// the LinkBox which row is on top, and the diagram then redraws its lines.
constexpr std::string_view kLinkPointer = "LinkCursor";
constexpr Color kBlack = rgb(0, 0, 0), kWhite = rgb(255, 255, 255), kHighlightedText = rgb(0, 0, 128),
                kSelectedRow = rgb(128, 128, 128);
constexpr int kTitleMargin = 2, kRowMargin = 13;  // pixels in front of a text, or around it

void drawEdge(CDC& dc, const Rect& box, Color topLeft, Color bottomRight) {
  const int right = box.right - 1, bottom = box.bottom - 1;
  dc.FillSolidRect({box.left, box.top, box.right, box.top + 1}, topLeft);
  dc.FillSolidRect({box.left, box.top, box.left + 1, box.bottom}, topLeft);
  // The right and bottom edges come last, so they own the two corners that they share with the
  // others.
  dc.FillSolidRect({right, box.top, box.right, box.bottom}, bottomRight);
  dc.FillSolidRect({box.left, bottom, box.right, box.bottom}, bottomRight);
}

void drawFrame(const DRAWITEMSTRUCT& draw) {
  draw.dc->FillSolidRect(draw.box, GetSysColor(COLOR_BTNFACE));
  drawEdge(*draw.dc, draw.box, GetSysColor(COLOR_BTNHIGHLIGHT), GetSysColor(COLOR_3DDKSHADOW));
}

// The text that the list box keeps for a row. A long one would make the list scroll sideways, so it gets only
// the beginning of the name; what it draws is the whole name.
std::string beginningOf(std::string_view name) {
  // A plain cut after ten bytes could split a character that takes several, so fittingBeginning()
  // finds where to stop.
  constexpr size_t kMostBytes = 10;
  return std::string(name.substr(
      0, fittingBeginning(name, [](std::string_view part) { return part.size() <= kMostBytes; })));
}

int textWidth(const CWnd& window, std::string_view text) {
  CDC dc = CDC::forMeasuring();
  // Without this the text would be measured in the default font of the device context, not in the
  // one the window draws with.
  dc.SelectFont(window.GetFont());
  return dc.GetTextExtent(text).cx;
}

}  // namespace

// ---- The title

VLinkBoxTitleButton::VLinkBoxTitleButton(VLinkTableBox& box)
    : ControlObject(&box, VLinkTableBox::kTitle), box_(box) {}

int VLinkBoxTitleButton::MeasureText() const {
  return textWidth(*this, box_.GetLinkBox().GetName()) + kTitleMargin;
}

bool VLinkBoxTitleButton::DrawItem(DRAWITEMSTRUCT& draw) {
  CDC& dc = *draw.dc;
  const bool isPushed = draw.state & ODS_SELECTED;
  const int width = MeasureText() - kTitleMargin;
  // GetTip() makes the same comparison, so a title has a tip when it is too long for its button.
  const bool fits = width + kTitleMargin <= draw.box.width();
  dc.FillSolidRect(draw.box, kDiagramGround);
  dc.SelectFont(GetFont());
  dc.SetBkOpaque(false);
  dc.SetTextColor(box_.IsHighlighted() ? kHighlightedText : kBlack);
  // A name that fits is centred: 60 pixels in a box of 100 start at 20. A longer one starts at the
  // margin, so that its beginning stays readable.
  dc.TextOut({draw.box.left + (fits ? (draw.box.width() - width) / 2 : kTitleMargin), draw.box.top + 1},
             box_.GetLinkBox().GetName());
  drawEdge(dc, draw.box, isPushed ? kBlack : kWhite, isPushed ? kWhite : kBlack);
  return true;
}

intptr_t VLinkBoxTitleButton::OnMessage(const Msg& m) {
  switch (m.id) {
    // The drag runs inside this call until the button is released. The press does not reach the
    // button control, so it is ShowBoxMenu() that makes the title look pushed.
    case WM_LBUTTONDOWN: box_.GetDiagram().MoveBox(box_, ClientToScreen(m.point())); return 0;
    case WM_RBUTTONDOWN: box_.BringWindowToTop(); return 0;
    case WM_LBUTTONDBLCLK: return 0;
  }
  return ControlObject::OnMessage(m);
}

// ---- The fields

VLinkFieldListBox::VLinkFieldListBox(VLinkTableBox& box, FieldItems& items)
    : DragManagerListBox(&box, VLinkTableBox::kFields, items, {}), box_(box) {
  ShowIndexMarkers(true);
  // Rows must not be deleted by the user, or those below would no longer match the fields of the
  // LinkBox.
  SetDeleteFilter([](VFieldListItem&) { return false; });
}

Color VLinkFieldListBox::GetMarkerColor(uint16_t marker) const {
  // Below kSeveralMarkers a marker is an index number and has that index's colour; a field of
  // several indexes is white.
  return marker < kSeveralMarkers ? colourOfIndex(marker) : kNoIndexColour;
}

VLinkFieldListBox::RowColors VLinkFieldListBox::GetRowColors(bool selected) const {
  if (selected) return {kSelectedRow, kWhite};
  return {kDiagramGround, box_.IsHighlighted() ? kHighlightedText : kBlack};
}

int VLinkFieldListBox::OnToolHitTest(Point, TOOLINFO&) const {
  // Tells the framework that there is no tool here, so the list shows no tips of its own beside
  // the diagram's.
  return -1;
}

bool VLinkFieldListBox::OnEntryDblClk() {
  if (GetCurrentIndex() >= 0) box_.GetDiagram().ShowTableDescription(box_.GetLinkBox(), GetCurrentIndex());
  return true;
}

intptr_t VLinkFieldListBox::OnMessage(const Msg& m) {
  // Kept in a local variable, because serving the message can destroy this object; afterwards only
  // the handle can tell whether members may still be used.
  const HWND window = handle();
  switch (m.id) {
    case LB_SETHORIZONTALEXTENT: return 0;  // Long names show in tips.
    case WM_LBUTTONDOWN:
      box_.BringWindowToTop();
      // This comes before the base class selects the pressed row. Clearing the diagram's selection
      // also clears the row selection in the boxes, and later it would undo the press.
      box_.GetDiagram().ClearSelection();
      SetFocus();
      break;
    case WM_RBUTTONDOWN:
      box_.BringWindowToTop();
      box_.GetDiagram().ClearSelection();
      SetFocus();
      // The base class does not see this press, so the row is selected by hand; the menu's
      // commands work on the current row.
      SelectEntry(ItemFromPoint(m.point()));
      box_.ShowBoxMenu(ClientToScreen(m.point()));
      return 0;
    case WM_KILLFOCUS:
      // A list keeps its chosen row only while it has the focus, except during a drag, which holds
      // the capture and still needs the row.
      if (GetCapture() != this) SelectEntry(-1);
      break;
  }
  const intptr_t answer = DragManagerListBox::OnMessage(m);
  if (!windowFrom(window)) return answer;  // Serving the message has closed this list.
  if (m.id == WM_MOUSEMOVE && GetCapture() == this) {
    box_.GetDiagram().AutoScroll();
    // The base class has just set its own pointer for the drag, so the link pointer can replace it
    // only now.
    if (pointerOf(*this) == dragPointer::Drop) setPointer(*this, kLinkPointer);
  }
  if (m.id == WM_PAINT) box_.OnListPainted();
  return answer;
}

// ---- The box

VLinkTableBox::VLinkTableBox(VLinkDiagramWnd& diagram, LinkBox& table)
    : DialogWithHelp(&diagram, kTemplate),
      diagram_(diagram),
      table_(table),
      title_(*this),
      fields_(*this, items_) {}

void VLinkTableBox::SetupDialog() {
  DialogWithHelp::SetupDialog();
  RDFieldManager& manager = diagram_.GetReport().GetFieldManager();
  for (uint16_t row = 0; row < table_.GetFieldCount(); ++row) {
    // Each item is made in the order of the LinkBox's fields. The list must be filled before the
    // markers are set, as those are set by row.
    const auto& column = static_cast<DBFieldItem&>(*table_.GetField(row));
    items_.Add(std::make_unique<VDBFieldItem>(manager, beginningOf(column.GetName()),
                                              DBDescribeColumn({&column.GetTable(), column.GetNumber()})));
  }
  fields_.RefillEntries();
  fields_.SetItemHeight(0, diagram_.GetLinks().look.rowHeight);
  ShowIndexFields({});
  placeControls();
}

VFieldListItem* VLinkTableBox::ItemAt(int row) const {
  // Callers pass the current row unchecked, and -1, for no row, gives null here.
  return row >= 0 && row < items_.GetSize() ? items_[row] : nullptr;
}

std::optional<uint16_t> VLinkTableBox::FindRow(const VFieldListItem& item) const {
  const int32_t row = items_.Find(&item);
  // Tested before the number is narrowed, which would make it look like a real row. An item of
  // another box gives no row.
  if (row == kNotFound) return {};
  return uint16_t(row);
}

void VLinkTableBox::SetHighlight(bool on) {
  if (highlighted_ == on) return;
  highlighted_ = on;
  title_.Invalidate();
  fields_.Invalidate();
}

void VLinkTableBox::ShowIndexFields(std::optional<uint16_t> shown) {
  constexpr uint16_t kNone = VLinkFieldListBox::kNoMarker, kSeveral = VLinkFieldListBox::kSeveralMarkers;
  std::vector<uint16_t> markers(table_.GetFieldCount(), kNone);
  std::vector<DBTableItemIndex> indexes;
  // A box without a table, or with a server table, has no indexes to show, and its rows get no
  // marker.
  if (table_.GetTable() && !table_.GetTable()->IsServerTable()) indexes = table_.GetTable()->BuildIndexList();
  for (uint16_t number = 0; number < indexes.size(); ++number) {
    if (shown && *shown != number) continue;
    for (const DBFieldItemBase* field : indexes[number].keyFields)
      if (const auto row = table_.FindRowByField(*field))
        markers[*row] = markers[*row] == kNone ? number : kSeveral;
  }
  // Rows without an index are written too, which removes the markers of an earlier call.
  for (size_t row = 0; row < markers.size(); ++row) fields_.SetMarker(markers[row], int(row));
  fields_.Invalidate();
}

std::string VLinkTableBox::GetTip(Point onScreen) const {
  // No tip while the list holds the mouse for a press or a drag.
  if (fields_.GetCapture() == &fields_) return {};
  if (title_.GetWindowRect().contains(onScreen))
    return title_.MeasureText() > title_.GetClientRect().width() ? table_.GetName() : "";
  if (!fields_.GetWindowRect().contains(onScreen)) return {};
  VFieldListItem* item = ItemAt(fields_.ItemFromPoint(fields_.ScreenToClient(onScreen)));
  if (!item) return {};
  const std::string text = item->GetDisplayText(/*fullName=*/false);
  // A name gets a tip only if it is cut off: one of 90 pixels needs 103 with its margin, too much
  // for a list 100 wide.
  return textWidth(fields_, text) + kRowMargin > fields_.GetClientRect().width() ? text : "";
}

void VLinkTableBox::OnListPainted() {
  const auto first = uint16_t(fields_.GetTopIndex());
  // Lines end at rows, so they move when the list scrolls. The diagram is redrawn only if the top
  // row has changed, not after each painting of the list.
  if (std::exchange(table_.firstRow, first) != first) diagram_.Invalidate();
}

void VLinkTableBox::placeControls() {
  const LinkBoxLook& look = diagram_.GetLinks().look;
  const Rect all = GetClientRect(), inside = all.inflated(-look.frame.cx, -look.frame.cy);
  // With a frame of 4 and a title height of 17, the title runs from 4 to 21 and the list takes the
  // rest.
  const int split = inside.top + look.titleHeight;
  control(kFrame).MoveWindow(all);
  title_.MoveWindow({inside.left, inside.top, inside.right, split});
  fields_.MoveWindow({inside.left, split, inside.right, inside.bottom});
}

void VLinkTableBox::ShowBoxMenu(Point onScreen) {
  constexpr uint16_t kMenu = 50050;
  CMenu menu;
  if (!menu.LoadMenu(kMenu)) return;
  VFieldListItem* item = ItemAt(fields_.GetCurrentIndex());
  DBTableItemBase* table = table_.GetTable();
  menu.EnableMenuItem(kBrowseField, item && HasBrowsableValues(item->GetValueType()) ? 0 : MF_GRAYED);
  menu.EnableMenuItem(kAddIndex,
                      table && diagram_.GetLinks().GetContext().CanAttachIndex(*table) ? 0 : MF_GRAYED);
  // The title looks pushed while the menu is open, to show which table it belongs to.
  title_.SetState(true);
  menu.TrackPopupMenu(onScreen, *this);
  title_.SetState(false);
}

void VLinkTableBox::onDrop(const VFieldListItem& field) {
  // The target is the list's current row; without one the drop does nothing.
  const int row = fields_.GetCurrentIndex();
  if (row >= 0) diagram_.LinkDroppedField(field, table_, uint16_t(row));
}

intptr_t VLinkTableBox::OnMessage(const Msg& m) {
  switch (m.key()) {
    case WM_SIZE: placeControls(); return 0;
    case WM_SETFOCUS: fields_.SetFocus(); return 0;
    case WM_LBUTTONDOWN: diagram_.SizeBox(*this, ClientToScreen(m.point())); return 0;  // on the frame
    // The frame control fills the client area, so the box's own point is also the point in the
    // frame. The base class gets the message as well.
    case WM_MOUSEMOVE: diagram_.ShowSizingPointer(control(kFrame), m.point()); break;
    case WM_DRAWITEM:
      // Only the frame is drawn here; other controls, such as the title, are left to the base
      // class.
      if (m.control() != kFrame) break;
      drawFrame(*reinterpret_cast<DRAWITEMSTRUCT*>(m.lParam));
      return 1;
    case WM_CTLCOLOR:  // The list's ground below its last row.
      reinterpret_cast<ControlColors*>(m.lParam)->background = kDiagramGround;
      return 0;
    case DM_ITEM_DROPPED: onDrop(droppedItem(m)); return 0;
    case command(kBrowseField): diagram_.BrowseField(table_, fields_.GetCurrentIndex()); return 0;
    case command(kAddIndex): diagram_.AddIndexToBox(table_); return 0;
    case command(kDescription):
      // The description can be opened without a chosen row and then starts from the first.
      diagram_.ShowTableDescription(table_, std::max(fields_.GetCurrentIndex(), 0));
      return 0;
  }
  return DialogWithHelp::OnMessage(m);
}

}  // namespace vr
