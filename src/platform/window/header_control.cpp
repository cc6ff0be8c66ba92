#include "platform/window/header_control.h"

#include <QMouseEvent>

#include "platform/window/header_peer.h"

namespace vr {

HeaderPeer::HeaderPeer(const Creation& c, TableModel* ofList) : Peer(c), model(ofList) {
  header = attach<QHeaderView>(c, Qt::Horizontal);
  if (!model) model = new TableModel(header);
  header->setModel(model);
  header->setSectionsClickable(true);
  header->setHighlightSections(false);
  header->setStretchLastSection(false);
  header->setMinimumSectionSize(0);
  header->setTextElideMode(Qt::ElideRight);
  auto tell = [this](int code) {
    return [this, code](int item) {
      NMHEADER n{{}, item};
      notifyParent(n, code);
    };
  };
  QObject::connect(header, &QHeaderView::sectionClicked, header, tell(HDN_ITEMCLICK));
  QObject::connect(header, &QHeaderView::sectionResized, header, tell(HDN_ITEMCHANGED));
}

void HeaderPeer::set(int column, const HDITEM& i) {
  auto& c = model->columns[size_t(column)];
  if (i.mask & HDI_TEXT) c.title = qt(i.text);
  if (i.mask & HDI_FORMAT)
    c.alignment = i.format == HDF_RIGHT    ? Qt::AlignRight
                  : i.format == HDF_CENTER ? Qt::AlignHCenter
                                           : Qt::AlignLeft;
  model->columnChanged(column);
  if (i.mask & HDI_WIDTH) header->resizeSection(column, i.width);
}
int HeaderPeer::insert(int at, const HDITEM& i) {
  int column = std::clamp(at, 0, int(model->columns.size()));
  model->insertColumn(column);
  set(column, i);
  return column;
}
bool HeaderPeer::remove(int column) {
  bool there = column >= 0 && column < int(model->columns.size());
  if (there) model->removeColumn(column);
  return there;
}
int HeaderPeer::fittingWidth(int column) const {
  return header->sectionSizeHint(column);
}

intptr_t HeaderPeer::answer(const Msg& m) {
  int item = int(m.wParam);
  bool there = item >= 0 && item < int(model->columns.size());
  switch (m.id) {
    case HDM_GETITEMCOUNT: return intptr_t(model->columns.size());
    case HDM_INSERTITEM:
      return quietly(*this, [&] { return insert(item, *reinterpret_cast<const HDITEM*>(m.lParam)); });
    case HDM_DELETEITEM: return quietly(*this, [&] { return remove(item); });
    case HDM_SETITEM:
      if (there) quietly(*this, [&] { set(item, *reinterpret_cast<const HDITEM*>(m.lParam)); });
      return there;
    case HDM_GETITEM: {
      if (!there) return 0;
      auto& c = model->columns[size_t(item)];
      auto& to = *reinterpret_cast<HDITEM*>(m.lParam);
      to.width = header->sectionSize(item);
      to.text = fromQt(c.title);
      to.format = c.alignment == Qt::AlignRight     ? HDF_RIGHT
                  : c.alignment == Qt::AlignHCenter ? HDF_CENTER
                                                    : HDF_LEFT;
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

extern const ControlClass kHeaderClass{"SysHeader32", makePeer<HeaderPeer>, makeObject<CHeaderCtrl>};

}  // namespace vr
