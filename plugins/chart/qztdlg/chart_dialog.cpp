#include "plugins/chart/qztdlg/chart_dialog.h"

#include "platform/window/tab.h"

namespace vr::chartDialogs {

bool ChartDialog::OnInitDialog() {
  chart_.onChanged = [this] {
    preview_.Invalidate();
  };
  auto& tabs = control<CTabCtrl>(kTabs);
  for (const auto& page : pages_) {
    tabs.InsertItem(tabs.GetItemCount(), page->caption());
    page->CreateChild(this);
    PlaceOver(kTabs, *page);
    page->ShowWindow(SW_HIDE);
  }
  preview_.Create(this, {}, 0);
  PlaceOver(kPreview, preview_);
  preview_.ShowWindow();
  const bool focusFree = QMDialog::OnInitDialog();
  showPage(0);
  return focusFree;
}

void ChartDialog::showPage(size_t index) {
  pages_[shown_]->ShowWindow(SW_HIDE);
  shown_ = index;
  pages_[shown_]->UpdateData(false);  // Another page may have changed what it shows.
  pages_[shown_]->ShowWindow();
}

intptr_t ChartDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    // An answer other than 0 keeps the page, here because of a number that is not valid.
    case notify(kTabs, TCN_SELCHANGING): return !pages_[shown_]->UpdateData(true);
    case notify(kTabs, TCN_SELCHANGE): showPage(size_t(control<CTabCtrl>(kTabs).GetCurSel())); return 0;
  }
  return QMDialog::OnMessage(m);
}

void ChartDialog::OnOK() {
  if (pages_[shown_]->UpdateData(true)) EndDialog(IDOK);
}

}  // namespace vr::chartDialogs
