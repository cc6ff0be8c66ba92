/*
 * Adds check boxes to the list box's peer: each row's state lives in its model item, and answer
 * handles the CLB_ messages itself and leaves the rest to ListPeer. A change of an item reaches
 * the parent as CLBN_CHKCHANGE, and the messages change items inside quietly.
 */
#include "platform/window/check_list.h"

#include <QListView>
#include <QStandardItemModel>

#include "platform/window/list_box.h"

namespace vr {

namespace {
struct CheckListPeer : ListPeer {
  explicit CheckListPeer(const Creation& c) : ListPeer(c, nullptr) {
    QObject::connect(rows.model, &QStandardItemModel::itemChanged, list,
                     [this] { notifyParent(CLBN_CHKCHANGE); });
  }
  intptr_t answer(const Msg& m) override {
    // Null for a number that is no row, so the CLB_ cases test it. The two adding messages look up
    // the new row instead.
    QStandardItem* row = rows.model->item(int(m.wParam));
    switch (m.id) {
      case LB_ADDSTRING:
      case LB_INSERTSTRING: {
        intptr_t at = ListPeer::answer(m);
        // A negative answer has no item, so nothing is made checkable then.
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

}  // namespace vr
