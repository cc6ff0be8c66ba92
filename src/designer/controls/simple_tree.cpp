/*
 * Turns the owner's error codes into the answers Windows expects: -1 from WM_CREATE makes the
 * creation of the window fail, and true from an expansion stops it.
 */
#include "designer/controls/simple_tree.h"

namespace vr {

intptr_t VSimpleTree::OnMessage(const Msg& m) {
  if (m.id != WM_CREATE) return QMTreeCtrl::OnMessage(m);
  if (QMTreeCtrl::OnMessage(m) == -1) return -1;
  const ErrorCode e = owner_.FillRoot(*this);
  if (e) QMReportError(e);
  return e ? -1 : 0;
}

// True keeps the branch as it is.
bool VSimpleTree::OnItemExpanding(HTREEITEM item, bool expanding) {
  if (!expanding) return QMTreeCtrl::OnItemExpanding(item, expanding);
  // A branch that has its children opens without asking the owner.
  if (!NeedsChildren(item)) return false;
  const ErrorCode e = owner_.FillChildren(*this, item);
  if (e) QMReportError(e, this);
  return bool(e);
}

}  // namespace vr
