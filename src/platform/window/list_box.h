// A list, by itself or as the drop-down list of a combo box.
#pragma once
#include "platform/window/internal.h"
#include "platform/window/rows.h"

class QListView;
class QModelIndex;

namespace vr {

struct ListPeer : Peer {
  QListView* list;
  Rows ownRows;
  Rows& rows;
  int anchor = 0;  // It is only kept for LB_GETANCHORINDEX.

  ListPeer(const Creation&, Rows* ofCombo);  // null: a list by itself
  intptr_t answer(const Msg&) override;
  void act(const Msg&, Event&) override;
  void focusChanged(bool has) override;
  bool choose(int row) override;
  // A drop-down list leaves the keyboard to its combo box.
  Peer* keyboardOf() override { return &rows == &ownRows ? this : parent()->keyboardOf(); }
  int rowOf(std::string_view text) const override;
  Rect spot(int row, Spot) override;
  uint32_t colorKind() const override { return CTLCOLOR_LISTBOX; }

 private:
  static std::optional<RowMessage> rowMessage(uint32_t id);
  intptr_t answerList(const Msg&);
  void listen();
  bool multiple() const;
  QModelIndex index(int row) const;
  bool selected(int row) const;
  std::vector<int> selectedRows() const;
  int current() const;
  void select(int first, int last, bool on);
  void setCurrent(int row);
};

// The notifications about rows that a class of lists may answer itself.
template <class List>
bool ownItem(List& l, const Msg& m) {
  switch (m.id) {
    case WM_DRAWITEM: return l.DrawItem(*reinterpret_cast<DRAWITEMSTRUCT*>(m.lParam));
    case WM_MEASUREITEM: return l.MeasureItem(*reinterpret_cast<MEASUREITEMSTRUCT*>(m.lParam));
    case WM_DELETEITEM: return l.DeleteItem(*reinterpret_cast<DELETEITEMSTRUCT*>(m.lParam));
  }
  return false;
}

}  // namespace vr
