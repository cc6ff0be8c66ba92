// The toolkit's side of headers, for list controls.
#pragma once
#include <QHeaderView>

#include "platform/window/header_control.h"
#include "platform/window/internal.h"
#include "platform/window/table_model.h"

namespace vr {

struct HeaderPeer : Peer {
  Hosted<QHeaderView>* header;
  TableModel* model;

  explicit HeaderPeer(const Creation& c) : HeaderPeer(c, nullptr) {}
  HeaderPeer(const Creation&, TableModel* ofList);
  intptr_t answer(const Msg&) override;

  int insert(int at, const HDITEM&);
  void set(int column, const HDITEM&);
  bool remove(int column);
  int fittingWidth(int column) const;  // of the title
};

}  // namespace vr
