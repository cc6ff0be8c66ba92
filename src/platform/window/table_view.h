// How a list control looks: rows under a header, or cells of one size that flow down or across.
#pragma once
#include "platform/window/header_peer.h"
#include "platform/window/item_view.h"

class QAbstractItemView;

namespace vr {

class TableView;

enum class TableFlow : uint8_t { Rows, Down, Across };
struct TableLook {
  TableFlow flow = TableFlow::Rows;
  bool showsHeader = true;
  bool wholeRows = false;    // the other columns belong to the item too
  bool imagesAbove = false;  // Pictures stand above the texts.
  int cellWidth = 0;         // The width that a program wants for cells; 0 takes the widest text's.
};

struct TableViewPeer : ItemViewPeer {
  explicit TableViewPeer(const Creation&);
  void made() override;

  QAbstractItemView* view;
  TableItems* items;
  HeaderPeer* head = nullptr;
  TableLook shape;
  void layOut();  // after a change of these

  int rowAt(QPoint) const;     // in any column; -1: none
  int columnAt(QPoint) const;  // -1: beside them
  int widestText(int column) const;
  bool editLabel(int row);

  virtual void clicked(int32_t code, QPoint) = 0;  // NM_: after the view has seen to it
  virtual bool checked(QPoint) = 0;                // a click there; true: it was on a check box
  virtual void spacePressed() = 0;

 private:
  TableView* table_;
};

}  // namespace vr
