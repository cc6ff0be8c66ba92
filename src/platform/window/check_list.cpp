#include "platform/window/check_list.h"

#include <QListView>
#include <QStandardItemModel>
#include <cstdlib>

#include "platform/window/application.h"
#include "platform/window/list_box.h"

namespace vr {

// ---- check boxes

namespace {
struct CheckListPeer : ListPeer {
  explicit CheckListPeer(const Creation& c) : ListPeer(c, nullptr) {
    QObject::connect(rows.model, &QStandardItemModel::itemChanged, list,
                     [this] { notifyParent(CLBN_CHKCHANGE); });
  }
  intptr_t answer(const Msg& m) override {
    QStandardItem* row = rows.model->item(int(m.wParam));
    switch (m.id) {
      case LB_ADDSTRING:
      case LB_INSERTSTRING: {
        intptr_t at = ListPeer::answer(m);
        if (QStandardItem* made = rows.model->item(int(at)))
          quietly(*this, [&] { made->setCheckable(true); });
        return at;
      }
      case CLB_GETCHECK:
        return row ? int(row->checkState()) == Qt::Checked ? BST_CHECKED
                     : row->checkState()                   ? BST_INDETERMINATE
                                                           : 0
                   : LB_ERR;
      case CLB_SETCHECK:
        return quietly(*this, [&] {
          if (row)
            row->setCheckState(m.lParam == BST_INDETERMINATE ? Qt::PartiallyChecked
                               : m.lParam                    ? Qt::Checked
                                                             : Qt::Unchecked);
        });
      case CLB_ISENABLED: return row && row->isEnabled();
      case CLB_ENABLE:
        return quietly(*this, [&] {
          if (row) row->setEnabled(m.lParam);
        });
    }
    return ListPeer::answer(m);
  }
};
}  // namespace

extern const ControlClass kCheckListClass{"CHECKLISTBOX", makePeer<CheckListPeer>, makeObject<CCheckListBox>};

// ---- rows that are dragged

int CDragListBox::ItemFromPt(Point p) const {
  bool outside = false;
  int row = ItemFromPoint(p, outside);
  return outside ? -1 : row;
}
void CDragListBox::Dropped(int from, Point to) {
  int at = ItemFromPt(to);
  if (at < 0 || at == from) return;
  std::string text = GetText(from);
  uintptr_t data = GetItemData(from);
  SetItemData(from, 0);  // it goes on: nobody frees it
  DeleteString(from);
  SetItemData(InsertString(at, text), data);
  SetCurSel(at);
}
void CDragListBox::endDrag(Point at, bool drop) {
  bool was = std::exchange(dragging_, false);
  int from = std::exchange(pressed_, -1);
  if (!was) return;
  ReleaseCapture();
  SetCursor(CursorKind::Arrow);
  drop ? Dropped(from, at) : CancelDrag(at);
}

intptr_t CDragListBox::OnMessage(const Msg& m) {
  switch (m.id) {
    case WM_LBUTTONDOWN: {
      intptr_t answer = CListBox::OnMessage(m);
      pressed_ = ItemFromPt(pressPoint_ = m.point());
      return answer;
    }
    case WM_MOUSEMOVE: {
      if (pressed_ < 0) break;
      Point moved = m.point() - pressPoint_;
      bool far =
          std::abs(moved.x) > GetSystemMetrics(SM_CXDRAG) || std::abs(moved.y) > GetSystemMetrics(SM_CYDRAG);
      if (!dragging_ && far) {
        if (!BeginDrag(pressPoint_)) {
          pressed_ = -1;
          return 0;
        }
        dragging_ = true;
        SetCapture();
      }
      if (dragging_) SetCursor(Dragging(m.point()));
      return 0;  // the toolkit would select the rows that the mouse passes
    }
    case WM_LBUTTONUP: endDrag(m.point(), true); break;
    case WM_RBUTTONDOWN: endDrag(m.point(), false); break;
    case WM_KEYDOWN:
      if (dragging_ && m.wParam == VK_ESCAPE) {
        endDrag(pressPoint_, false);
        return 0;
      }
      break;
  }
  return CListBox::OnMessage(m);
}

}  // namespace vr
