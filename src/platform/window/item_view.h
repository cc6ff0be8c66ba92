// What trees and tables have in common: pictures before the texts, check boxes, texts that are edited in
// place, and scrolling by messages.
#pragma once
#include "platform/window/image_list.h"
#include "platform/window/internal.h"

class QAbstractItemView;
class QModelIndex;
class QPixmap;
class QPoint;
class QScrollBar;

namespace vr {

struct ItemLook {
  int image = -1, stateImage = 0;
  bool bold = false, pale = false;
  bool selected = false;  // whatever the view says
  bool target = false;    // something may be dropped there
  bool whole = false;     // a selection covers the whole row
};
enum class ItemPart : uint8_t { None, State, Image, Text };

class ItemDelegate;
struct ItemViewPeer : Peer {
  using Peer::Peer;
  CImageList images, stateImages;
  bool checkBoxes = false;  // state image 1 is an empty check box, 2 a ticked one; a click changes them
  bool alwaysShowsSelection = true;
  int rowHeight = 0;           // The height that a program wants; 0 takes the font's.
  std::weak_ptr<Peer> editor;  // the field over the text that is edited

  void show(QAbstractItemView*);  // once it has its model
  virtual ItemLook look(const QModelIndex&) const = 0;
  // Whether the user may edit the item's text. `editor` is there already, so that the program can set it up.
  virtual bool mayEdit(const QModelIndex&) = 0;
  // The text is null if the edit was given up.
  virtual void edited(const QModelIndex&, const std::string*) = 0;
  HWND editControl() const;  // 0: nothing is edited
  void endEditing();         // takes the text, as another click does

  ItemPart partAt(const QModelIndex&, QPoint) const;
  QRect placeOf(const QModelIndex&, ItemPart) const;

  intptr_t answer(const Msg&) override;
  void focusChanged(bool has) override;

 private:
  friend class ItemDelegate;
  QPixmap picture(const ItemLook&) const;
  Size pictureSize(const ItemLook&, bool state) const;
  QAbstractItemView* view_ = nullptr;
  ItemDelegate* delegate_ = nullptr;
};

}  // namespace vr
