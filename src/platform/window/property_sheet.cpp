/*
 * Shows pages behind tabs in a dialog, with a row of buttons below when it is modal. A page gets
 * its window when it is first shown, so a page in the list may have none, and much of the code
 * asks for that first. Changing pages takes two steps: the old page is asked whether it can be
 * left, then the new one is shown and may refuse in turn. The list holds bare pointers, so the
 * pages belong to the caller and must outlive their stay in it.
 */
#include "platform/window/property_sheet.h"

#include <QWidget>

#include "platform/window/application.h"
#include "platform/window/dialog_places.h"
#include "platform/window/standard_dialogs.h"
#include "platform/window/style.h"
#include "platform/window/tab.h"

namespace vr {

constexpr uint16_t kButtons[] = {IDOK, IDCANCEL, ID_APPLY_NOW, IDHELP};
constexpr int kMargin = 7, kGap = 4;  // dialog units

// ---- pages

std::string CPropertyPage::GetCaption() const {
  if (caption_) return LoadString(caption_).value_or("");
  auto* t = resources().dialog(templateId());
  return t ? t->caption : std::string();
}
void CPropertyPage::SetModified(bool on) {
  modified_ = on;
  // Where the parent is no sheet only the mark is kept. makeControls looks at the marks again, so
  // the Apply button still follows.
  if (auto* sheet = dynamic_cast<CPropertySheet*>(GetParent())) sheet->pageChanged();
}
bool CPropertyPage::OnSetActive() {
  // The first call after the window was made only notes the visit. Later ones fill the controls
  // from the members again, and a failure there refuses the page.
  return !std::exchange(shownBefore_, true) || UpdateData(false);
}
bool CPropertyPage::OnKillActive() {
  return UpdateData(true);
}
bool CPropertyPage::OnApply() {
  OnOK();
  return true;
}

// ---- the sheet's window

static DialogTemplate emptyDialog(uint16_t id, std::string_view caption) {
  DialogTemplate t;
  t.id = id;
  t.caption = caption;
  return t;
}
CPropertySheet::CPropertySheet(uint16_t caption, CWnd* parent, int selectPage)
    : CDialog(emptyDialog(caption, LoadString(caption).value_or("")), parent), active_(selectPage) {}
CPropertySheet::CPropertySheet(std::string_view caption, CWnd* parent, int selectPage)
    : CDialog(emptyDialog(0, caption), parent), active_(selectPage) {}

CTabCtrl* CPropertySheet::GetTabControl() const {
  return item<CTabCtrl>(AFX_IDC_TAB_CONTROL);
}

void CPropertySheet::makeControls() {
  for (auto& t : standardDialog(sheetButtons::kTemplate).controls) {
    auto [k, style, exStyle] = styleOf(t);
    createControl(*k, {Peer::of(this)->client, t.id, t.text, style, exStyle});
    GetDlgItem(t.id)->MoveWindow(MapDialogRect(t.units));
  }
  // Unwanted buttons are hidden and not left out, because arrange and makeRoom use all four
  // without a check. A sheet that is not modal shows none of them.
  for (uint16_t b : kButtons)
    GetDlgItem(b)->ShowWindow(modal_ && !(b == ID_APPLY_NOW && flags & PSH_NOAPPLYNOW));
  SetDefID(modal_ ? IDOK : 0);
  for (auto* p : pages_) GetTabControl()->InsertItem(GetPageIndex(*p), p->GetCaption());
  pageChanged();
}

// The buttons stand in a row that ends where the tabs do.
void CPropertySheet::arrange() {
  // In pixels: left and top are the margins, the width and the height are the gap.
  Rect space = MapDialogRect({kMargin, kMargin, kMargin + kGap, kMargin + kGap});
  Size page;
  for (auto* p : pages_)
    if (auto* t = resources().dialog(p->templateId())) {
      Rect r = MapDialogRect({0, 0, t->units.cx, t->units.cy});
      page = {std::max(page.cx, r.right), std::max(page.cy, r.bottom)};
    }
  Rect tabs{0, 0, page.cx, page.cy};
  GetTabControl()->AdjustRect(true, tabs);
  // Three buttons of 75 with gaps of 6 give -6 + 3 * 81 = 237. Without a visible button row stays
  // below zero and high stays 0, so neither makes the sheet larger.
  int row = -space.width(), high = 0;  // no gap before the first button
  for (uint16_t b : kButtons)
    if (CWnd* w = GetDlgItem(b); w->GetStyle() & WS_VISIBLE) {
      row += w->GetWindowRectInParent().width() + space.width();
      high = space.top + w->GetWindowRectInParent().height();
    }
  tabs = {space.left, space.top, space.left + std::max({tabs.width(), row, widthOfTabs()}),
          space.top + tabs.height()};
  GetTabControl()->MoveWindow(tabs);
  int x = tabs.right - row, y = tabs.bottom + space.top;
  for (uint16_t b : kButtons) {
    CWnd* w = GetDlgItem(b);
    Size s = w->GetWindowRectInParent().size();
    w->MoveWindow({x, y, x + s.cx, y + s.cy});
    // A hidden button gets a place too but does not move x on, so the visible ones leave no hole.
    if (w->GetStyle() & WS_VISIBLE) x += s.cx + space.width();
  }
  Rect all = GetWindowRectInParent();
  MoveWindow(
      {all.left, all.top, all.left + tabs.right + space.left, all.top + tabs.bottom + high + space.top});
}

// A page that needs more room than its template says gets it.
void CPropertySheet::makeRoom(Size more) {
  if (!more.cx && !more.cy) return;
  auto change = [more](CWnd& w, bool grows) {
    Rect r = w.GetWindowRectInParent();
    Point by{more.cx, more.cy};
    w.MoveWindow(grows ? Rect{r.left, r.top, r.right + by.x, r.bottom + by.y} : r.moved(by));
  };
  // The tabs and the sheet grow at their right and bottom edges and the buttons move by as much,
  // so the margins stay. Callers pass no negative size: the sheet never shrinks here.
  change(*GetTabControl(), true);
  for (uint16_t b : kButtons) change(*GetDlgItem(b), false);
  change(*this, true);
}

// All tabs are in sight, as far as the screen allows.
int CPropertySheet::widthOfTabs() const {
  int width = GetSystemMetrics(SM_CXEDGE);
  Rect tab;
  for (int i = 0; GetTabControl()->GetItemRect(i, tab); ++i) width += tab.width();
  return std::min(width, GetSystemMetrics(SM_CXFULLSCREEN) * 9 / 10);
}

Rect CPropertySheet::placeOfPages() const {
  Rect r = GetTabControl()->GetWindowRectInParent();
  GetTabControl()->AdjustRect(false, r);
  return r;
}

// ---- showing pages

void CPropertySheet::show(int index) {
  CPropertyPage& page = *pages_[size_t(index)];
  for (auto* p : pages_)
    if (p != &page && *p) p->ShowWindow(SW_HIDE);
  int before = std::exchange(active_, index);
  GetTabControl()->SetCurSel(index);
  if (!page) {
    // A new window counts as a first visit for OnSetActive.
    page.shownBefore_ = false;
    if (!page.CreateChild(this)) return;
    continueTabOrder(Peer::of(GetTabControl())->widget, Peer::of(&page)->widget);
    // A page of 320 by 200 in a room of 300 by 220 asks for 20 more in width and nothing in
    // height.
    Size needed = page.GetWindowRectInParent().size(), room = placeOfPages().size();
    makeRoom({std::max(0, needed.cx - room.cx), std::max(0, needed.cy - room.cy)});
  }
  page.MoveWindow(placeOfPages());
  page.ShowWindow();
  page.BringWindowToTop();
  // A page that refuses sends the sheet back to the one before. At the first show both numbers are
  // the same, so there is nowhere to go back to and the page stays.
  if (!page.OnSetActive() && before != index && GetPage(before)) show(before);
}

// The program may have moved the tabs. One begins in the page, not on its tab.
void CPropertySheet::begin() {
  CPropertyPage& page = *GetActivePage();
  page.MoveWindow(placeOfPages());
  if (!page) return;
  QWidget* tabs = Peer::of(GetTabControl())->widget;
  QWidget* first = continueTabOrder(tabs, Peer::of(&page)->widget);
  // The focus moves only if it is still on the tabs; one that was set elsewhere is kept.
  if (first && Peer::of(this)->widget->focusWidget() == tabs) first->setFocus(Qt::TabFocusReason);
}

void CPropertySheet::AddPage(CPropertyPage& p) {
  if (GetPageIndex(p) >= 0) return;
  pages_.push_back(&p);
  CTabCtrl* tabs = GetTabControl();
  // Without a window the list is enough, since makeControls makes a tab for each page in it.
  if (!tabs) return;
  tabs->InsertItem(GetPageCount() - 1, p.GetCaption());
  makeRoom({std::max(0, widthOfTabs() - tabs->GetWindowRectInParent().width()), 0});
  if (CPropertyPage* shown = GetActivePage()) shown->MoveWindow(placeOfPages());
}
void CPropertySheet::RemovePage(int index) {
  CPropertyPage* p = GetPage(index);
  if (!p) return;
  bool shown = index == active_;
  pages_.erase(pages_.begin() + index);
  // The number follows its page: with page 2 active, removing page 0 makes it 1. If the active
  // page itself goes, the next one takes its number, or the one before if it was the last. With no
  // page left it is -1.
  if (active_ > index || active_ == GetPageCount()) --active_;
  if (!GetTabControl()) return;
  GetTabControl()->DeleteItem(index);
  p->DestroyWindow();
  if (shown && active_ >= 0) show(active_);
}
CPropertyPage* CPropertySheet::GetPage(int index) const {
  return index >= 0 && index < GetPageCount() ? pages_[size_t(index)] : nullptr;
}
int CPropertySheet::GetPageIndex(const CPropertyPage& p) const {
  auto found = std::ranges::find(pages_, &p);
  return found == pages_.end() ? -1 : int(found - pages_.begin());
}

bool CPropertySheet::leave() {
  CPropertyPage* p = GetActivePage();
  return !p || !*p || p->OnKillActive();
}
bool CPropertySheet::SetActivePage(int index) {
  if (!GetPage(index)) return false;
  // Before the window exists no page has to be left; OnInitDialog shows the one with this number.
  if (!GetTabControl()) {
    active_ = index;
  } else if (index != active_) {
    if (!leave()) return false;
    show(index);
  }
  return true;
}

// ---- buttons

void CPropertySheet::pageChanged() {
  if (CWnd* b = GetDlgItem(ID_APPLY_NOW))
    b->EnableWindow(std::ranges::any_of(pages_, [](auto* p) { return p->modified_; }));
}

bool CPropertySheet::apply() {
  if (!leave()) return false;
  for (auto* p : std::vector(pages_)) {  // a copy, since a page may add or remove others
    // Pages that were never shown have no window and nothing to apply. The first one that refuses
    // is brought to the front.
    if (!*p || p->OnApply()) continue;
    if (p != GetActivePage()) show(GetPageIndex(*p));
    return false;
  }
  // The marks go only when all pages have agreed. After a refusal even those already applied keep
  // theirs, and are applied again next time.
  for (auto* p : pages_) p->modified_ = false;
  pageChanged();
  return true;
}
void CPropertySheet::OnOK() {
  if (apply()) EndDialog(IDOK);
}
void CPropertySheet::OnCancel() {
  for (auto* p : std::vector(pages_))
    if (*p) p->OnReset();
  EndDialog(IDCANCEL);
}

int CPropertySheet::DoModal() {
  // It must be set before the dialog runs, because makeControls decides by it which buttons are
  // shown.
  modal_ = true;
  int result = CDialog::DoModal();
  modal_ = false;
  return result;
}
bool CPropertySheet::OnInitDialog() {
  // The order matters: arrange measures the controls and tabs, and show places the page by the
  // tabs.
  makeControls();
  arrange();
  if (GetStyle() & WS_POPUP) CenterWindow();  // It has its size only now.
  if (!GetActivePage()) active_ = 0;
  if (GetPageCount()) show(active_);
  return CDialog::OnInitDialog();
}

// Ctrl+Tab and Ctrl+Page Down go to the next page, with Shift or Page Up to the one before.
bool CPropertySheet::PreTranslateMessage(const Msg& m) {
  bool turns = m.wParam == VK_TAB || m.wParam == VK_NEXT || m.wParam == VK_PRIOR;
  if (m.id != WM_KEYDOWN || !turns || GetKeyState(VK_CONTROL) >= 0 || GetPageCount() < 2)
    return CDialog::PreTranslateMessage(m);
  bool back = m.wParam == VK_PRIOR || GetKeyState(VK_SHIFT) < 0;
  // Going back adds the count less one, so that the sum is never negative: from page 0 of 4 it is
  // 3 % 4, the last page. The key is used up even if the page cannot be left.
  SetActivePage((active_ + (back ? GetPageCount() - 1 : 1)) % GetPageCount());
  return true;
}

intptr_t CPropertySheet::OnMessage(const Msg& m) {
  switch (m.key()) {
    case notify(AFX_IDC_TAB_CONTROL, TCN_SELCHANGING): return !leave();
    // The page before has already agreed in TCN_SELCHANGING, where a nonzero answer stops the
    // change. SetActivePage would ask a second time, so show is called directly.
    case notify(AFX_IDC_TAB_CONTROL, TCN_SELCHANGE): show(GetTabControl()->GetCurSel()); return 0;
    case command(ID_APPLY_NOW): apply(); return 0;
    case command(IDHELP):
      if (CWnd* p = GetActivePage()) p->SendMessage(WM_COMMANDHELP);
      return 0;
    case WM_SHOWWINDOW:
      if (m.wParam && GetActivePage()) begin();
      break;
  }
  return CDialog::OnMessage(m);
}

}  // namespace vr
