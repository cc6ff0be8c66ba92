/*
 * Keeps a row of tabs and a list of views in step, so that one index serves both. A click on a tab
 * and a call of Show() both end in showChosen(), which hides the other views, lays out the chosen
 * one and calls onChange.
 */
#include "designer/tabbed_views.h"

#include <algorithm>

#include "platform/window/style.h"

using namespace vr;

void TabbedViews::Insert(size_t at, const std::string& title, CWnd& view) {
  // The row is made with the first view; until then shown() is null and layOut() does nothing.
  if (!tabs_) tabs_.CreateEx(0, tabs_.windowClass(), "", WS_CHILD | WS_VISIBLE, {}, this, kTabs);
  views_.insert(views_.begin() + ptrdiff_t(at), &view);
  tabs_.InsertItem(int(at), title);
  view.ShowWindow(SW_HIDE);
}

void TabbedViews::Remove(const CWnd& view) {
  const int index = indexOf(view);
  if (index < 0) return;
  // This must be asked before the erasure, while tab and view indices still match.
  const bool wasShown = shown() == &view;
  views_.erase(views_.begin() + index);
  tabs_.DeleteItem(index);
  // The left neighbour follows: after index 2 comes 1, after 0 the new 0. When the last view goes,
  // onChange is not called.
  if (wasShown && !views_.empty()) Show(*views_[size_t(std::max(index - 1, 0))]);
}

void TabbedViews::Rename(const CWnd& view, const std::string& title) {
  tabs_.SetItem(indexOf(view), {.mask = TCIF_TEXT, .text = title});
}

void TabbedViews::Show(CWnd& view) {
  tabs_.SetCurSel(indexOf(view));
  // Selecting a tab by code sends no TCN_SELCHANGE, so the views are switched here.
  showChosen();
}

CWnd* TabbedViews::shown() const {
  const int index = tabs_ ? tabs_.GetCurSel() : -1;
  return index >= 0 && size_t(index) < views_.size() ? views_[size_t(index)] : nullptr;
}

int TabbedViews::indexOf(const CWnd& view) const {
  const auto found = std::ranges::find(views_, &view);
  return found == views_.end() ? -1 : int(found - views_.begin());
}

void TabbedViews::showChosen() {
  for (CWnd* view : views_) view->ShowWindow(view == shown() ? SW_SHOW : SW_HIDE);
  layOut();
  if (onChange) onChange();
}

void TabbedViews::layOut() {
  if (!tabs_) return;
  const Rect client = GetClientRect();
  Rect page = client;
  tabs_.MoveWindow(client);
  tabs_.AdjustRect(false, page);  // what the row of tabs leaves of it
  if (CWnd* view = shown()) {
    view->MoveWindow(page);
    // The tab control fills the whole client area, so the view has to lie above it.
    view->BringWindowToTop();
  }
}

intptr_t TabbedViews::OnMessage(const Msg& m) {
  switch (m.key()) {
    case notify(kTabs, TCN_SELCHANGE): showChosen(); return 0;
  }
  if (m.id == WM_SIZE) layOut();
  return CWnd::OnMessage(m);
}
