// The toolkit's side of headers, for list controls.
#pragma once
#include "platform/window/header_control.h"
#include "platform/window/internal.h"
#include "platform/window/table_model.h"

class QHeaderView;

namespace vr {

struct HeaderPeer : Peer {
  QHeaderView* header;
  TableItems* items;  // those of the list, or its own for a header without one

  explicit HeaderPeer(const Creation& c) : HeaderPeer(c, nullptr) {}
  HeaderPeer(const Creation&, TableItems* ofList);
  intptr_t answer(const Msg&) override;

  int insert(int at, const HDITEM&);
  void set(int column, const HDITEM&);
  bool remove(int column);
};

}  // namespace vr
