// The rows of list boxes and combo boxes: what both do with them, and how they are drawn.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "platform/window/controls.h"

class QAbstractItemView;
class QModelIndex;
class QStandardItemModel;
class QString;

namespace vr {

struct Peer;

int compareTexts(const QString&, const QString&);  // as sorted controls do: in the user's order, without case

// What LB_ and CB_ messages have in common.
enum class RowMessage : uint8_t {
  Add,
  Insert,
  Delete,
  Reset,
  Count,
  Text,
  TextLength,
  Data,
  SetData,
  Find,
  FindExact
};

class Rows {
 public:
  // `type` is ODT_LISTBOX or ODT_COMBOBOX, for messages about single rows.
  Rows(Peer& control, uint32_t type, bool sorted) : control_(control), type_(type), sorted_(sorted) {}
  QStandardItemModel* model = nullptr;  // the widget's
  std::vector<int> tabs;                // in dialog units
  int extent = 0;                       // the width that a program wants for the rows
  int height = 0;      // The height that the program has set or measured; 0 takes the font's.
  bool drawn = false;  // The program draws the rows itself.

  int count() const;
  // The next row behind `after` with this text, or one that begins with it unless `whole`; after the last row
  // it goes on with the first. -1: none.
  int find(std::string_view, int after, bool whole) const;
  intptr_t answer(RowMessage, const Msg&);
  void showIn(QAbstractItemView*);  // draws the rows there
  void deleted(int row);            // sends WM_DELETEITEM if the row has data, which the program may free
  void allDeleted();
  int measured(int row);            // what `height` says; the program is asked first if it draws the rows
  DRAWITEMSTRUCT item(int row, uint32_t state) const;

 private:
  Peer& control_;
  uint32_t type_;
  bool sorted_;
};

}  // namespace vr
