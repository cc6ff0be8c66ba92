/*
 * Runs a row of column titles over a QHeaderView, on the columns of a list's TableItems or on its
 * own. Titles and formats live in items->columns, widths in the toolkit's header, so a column is
 * read from both. Requests come as HDM_ messages to answer(), which makes changes under quietly();
 * the user's clicks and resizes go out as notifications to the parent.
 */
#include "platform/window/header_control.h"

#include <QHeaderView>

#include "platform/window/header_peer.h"

namespace vr {

HeaderPeer::HeaderPeer(const Creation& c, TableItems* ofList) : Peer(c), items(ofList) {
  header = attach<QHeaderView>(c, Qt::Horizontal);
  if (!items) items = TableItems::make(header, 0);  // A header alone begins without columns.
  header->setModel(items->model());
  header->setSectionsClickable(true);
  header->setHighlightSections(false);
  header->setStretchLastSection(false);
  // Lets the user drag a column down to nothing; the toolkit's own minimum would stop the drag
  // earlier.
  header->setMinimumSectionSize(0);
  header->setTextElideMode(Qt::ElideRight);
  auto tell = [this](int code) {
    return [this, code](int item) {
      NMHEADER n{{}, item};
      notifyParent(n, code);
    };
  };
  QObject::connect(header, &QHeaderView::sectionClicked, header, tell(HDN_ITEMCLICK));
  // The signal also comes when HDM_SETITEM sets a width; the quiet count that answer() raises
  // holds that notification back.
  QObject::connect(header, &QHeaderView::sectionResized, header, tell(HDN_ITEMCHANGED));
}

void HeaderPeer::set(int column, const HDITEM& i) {
  auto& c = items->columns[size_t(column)];
  if (i.mask & HDI_TEXT) c.title = i.text;
  if (i.mask & HDI_FORMAT) c.format = i.format;
  items->columnChanged(column);
  if (i.mask & HDI_WIDTH) header->resizeSection(column, i.width);
}
int HeaderPeer::insert(int at, const HDITEM& i) {
  // With 3 columns, 9 becomes 3 and -1 becomes 0. The column must be in items before set() indexes
  // it.
  int column = std::clamp(at, 0, int(items->columns.size()));
  items->insertColumn(column);
  set(column, i);
  return column;
}
bool HeaderPeer::remove(int column) {
  bool there = column >= 0 && column < int(items->columns.size());
  if (there) items->removeColumn(column);
  return there;
}

intptr_t HeaderPeer::answer(const Msg& m) {
  // A negative index survives the way through uintptr_t, and the next line refuses it.
  int item = int(m.wParam);
  bool there = item >= 0 && item < int(items->columns.size());
  switch (m.id) {
    case HDM_GETITEMCOUNT: return intptr_t(items->columns.size());
    case HDM_INSERTITEM:
      return quietly(*this, [&] { return insert(item, *reinterpret_cast<const HDITEM*>(m.lParam)); });
    case HDM_DELETEITEM: return quietly(*this, [&] { return remove(item); });
    case HDM_SETITEM:
      if (there) quietly(*this, [&] { set(item, *reinterpret_cast<const HDITEM*>(m.lParam)); });
      return there;
    case HDM_GETITEM: {
      if (!there) return 0;
      auto& c = items->columns[size_t(item)];
      auto& to = *reinterpret_cast<HDITEM*>(m.lParam);
      to.width = header->sectionSize(item);
      to.text = c.title;
      to.format = c.format;
      return 1;
    }
    case HDM_GETITEMRECT:
      if (there)
        *reinterpret_cast<Rect*>(m.lParam) = rectOf(
            QRect(header->sectionViewportPosition(item), 0, header->sectionSize(item), header->height()));
      return there;
  }
  return Peer::answer(m);
}

// Without extern, a const at this level would be local to this .cpp.
extern const ControlClass kHeaderClass{"SysHeader32", makePeer<HeaderPeer>, makeObject<CHeaderCtrl>};

}  // namespace vr
