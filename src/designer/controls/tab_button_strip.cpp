/*
 * Keeps the tabs in order in tabs_ and shows a run of them, from firstVisible_ up to but without
 * endVisible_. Scrolling and selecting change firstVisible_ and end in Layout, where placeTabs
 * moves, cuts or hides the windows, works out endVisible_ anew and says whether the rest fits,
 * which sets the scroll buttons. InsertTab and RemoveTab do not call Layout, so the caller does so
 * after its last change. The buttons and the strip's window are kept as handles and looked up at
 * each use, and the code copes with their absence.
 */
#include "designer/controls/tab_button_strip.h"

#include <algorithm>

#include "framework/dialogs/private_messages.h"

namespace vr {
namespace {

constexpr uint16_t kFirstTabId = 2000;
// A tab of which less than kNarrowestTab would be seen is hidden.
constexpr int kNarrowestTab = 5, kLeastLabelWidth = 50;

HWND handleOrNone(const CWnd* window) {
  return window ? window->handle() : 0;
}

}  // namespace

VTabButtonStrip::VTabButtonStrip(CWnd& owner, const Setup& setup)
    : owner_(owner),
      leftButton_(handleOrNone(setup.leftButton)),
      rightButton_(handleOrNone(setup.rightButton)),
      stripWindow_(handleOrNone(setup.stripWindow)),
      availableWidth_(setup.availableWidth),
      notify_(setup.notify),
      buttonsOnlyWhenNeeded_(setup.buttonsOnlyWhenNeeded) {}

// ---- Tabs

VTabButton* VTabButtonStrip::InsertTab(std::string_view label, int index) {
  if (index < 0 || index > GetCount()) return nullptr;
  auto tab = std::make_unique<VTabButton>(*this);
  tab->SetLabel(label);
  // The window is created with the size from GetDrawRect, so the label must be measured first.
  tab->Remeasure();
  if (!tab->CreateEx(0, tab->windowClass(), {}, WS_CHILD | BS_OWNERDRAW, tab->GetDrawRect(), &owner_,
                     uint16_t(kFirstTabId + GetCount())))
    return nullptr;
  // It lies at the owner's corner until Layout gives it a place.
  tab->ShowWindow(SW_HIDE);
  return tabs_.insert(tabs_.begin() + index, std::move(tab))->get();
}

void VTabButtonStrip::RemoveTab(int index) {
  if (!GetTab(index)) return;
  tabs_.erase(tabs_.begin() + index);
  // Keeps both ends within the list: with three tabs and only the last in sight (2 to 3), removing
  // it leaves 1 to 2. Without tabs both are 0.
  firstVisible_ = std::min(firstVisible_, std::max(GetCount() - 1, 0));
  endVisible_ = std::min(endVisible_, GetCount());
}

VTabButton* VTabButtonStrip::GetTab(int index) const {
  return index >= 0 && index < GetCount() ? tabs_[size_t(index)].get() : nullptr;
}

// A tab that is not in the strip gives GetCount().
int VTabButtonStrip::indexOf(const VTabButton& tab) const {
  return int(std::ranges::find_if(tabs_, [&](auto& own) { return own.get() == &tab; }) - tabs_.begin());
}

int VTabButtonStrip::MeasureLabelWidth(std::string_view label) {
  return std::max(VTabButton::Measure(label).tab.width(), kLeastLabelWidth);
}

// ---- Selecting

void VTabButtonStrip::SelectTab(VTabButton& tab, bool notify) {
  DeselectOthers(tab);
  tab.SetSelectedFlag(true);
  // SendMessage returns only when the owner has dealt with the message. It sees the new selection
  // but the old places, and the Layout below takes in what it changes.
  if (notify) tellOwner(QM_TAB_SELECTED, tab);
  Layout(Scrolling::ToSelected);
}

void VTabButtonStrip::ActivateTab(int index) {
  if (VTabButton* tab = GetTab(index)) SelectAndNotify(*tab);
}

void VTabButtonStrip::DeselectOthers(const VTabButton& kept) {
  for (auto& tab : tabs_)
    if (tab.get() != &kept) tab->SetSelectedFlag(false);
}

int VTabButtonStrip::GetSelectedIndex() const {
  auto selected = std::ranges::find_if(tabs_, &VTabButton::IsSelected);
  return selected == tabs_.end() ? 0 : int(selected - tabs_.begin());
}

bool VTabButtonStrip::IsAfterSelected(const VTabButton& tab) const {
  const int index = indexOf(tab);
  // The first test also keeps index - 1 from falling below 0, so GetTab finds a tab.
  return index > firstVisible_ && GetTab(index - 1)->IsSelected();
}

void VTabButtonStrip::NotifySelected(const VTabButton& tab) {
  // The setup's notify flag counts only here. SelectTab goes by its own argument.
  if (notify_) tellOwner(QM_TAB_SELECTED, tab);
}

void VTabButtonStrip::NotifyActivated(const VTabButton& tab) {
  tellOwner(QM_TAB_ACTIVATED, tab);
}

void VTabButtonStrip::tellOwner(uint32_t message, const VTabButton& tab) {
  // The owner gets the tab's position, and the strip's window to tell several strips apart.
  owner_.SendMessage(message, uintptr_t(indexOf(tab)), stripWindow_);
}

// ---- Scrolling

void VTabButtonStrip::ScrollLeft() {
  if (firstVisible_ > 0) --firstVisible_;
  Layout(Scrolling::Keep);
}

void VTabButtonStrip::ScrollRight() {
  // The last tab can become the first in sight, but no further. Without tabs the limit is -1, and
  // nothing moves.
  if (firstVisible_ < GetCount() - 1) ++firstVisible_;
  Layout(Scrolling::Keep);
}

int VTabButtonStrip::EnsureVisible(int index) const {
  if (!GetTab(index)) return firstVisible_;
  if (index >= firstVisible_ && widthOfTabs(firstVisible_, index + 1) < availableWidth_) return firstVisible_;
  // Starts with the tab alone and takes in tabs before it while they fit. With 61 pixels for each
  // tab and 200 available, tab 4 gives 122 with tab 3, 183 with tab 2 and 244 with tab 1, so the
  // answer is 2. A tab wider than the room is answered itself.
  int first = index;
  while (first > 0 && widthOfTabs(first - 1, index + 1) < availableWidth_) --first;
  return first;
}

int VTabButtonStrip::ScrollToSelected() const {
  const int selected = GetSelectedIndex();
  // A selected tab to the left of the view becomes the first in sight. EnsureVisible would put
  // earlier tabs before it.
  return selected < firstVisible_ ? selected : EnsureVisible(selected);
}

int VTabButtonStrip::FindFirstVisible() const {
  int first = firstVisible_;
  while (first > 0 && widthOfTabs(first - 1, GetCount()) < availableWidth_) --first;
  return first;
}

// ---- Layout

void VTabButtonStrip::Layout(Scrolling scrolling) {
  if (scrolling == Scrolling::ToSelected) {
    // FindFirstVisible starts from firstVisible_, so the first result must be stored before the
    // second call. It moves left only while all tabs to the end fit, and so keeps the selected one
    // in sight. Keep skips both, or the user's scrolling would be undone.
    firstVisible_ = ScrollToSelected();
    firstVisible_ = FindFirstVisible();
  }
  updateScrollButtons(!placeTabs());
}

// False: some of them are cut off or out of sight at the right.
bool VTabButtonStrip::placeTabs() {
  bool allFit = true;
  endVisible_ = firstVisible_;
  for (int index = 0, x = 0; index < GetCount(); ++index) {
    VTabButton& tab = *GetTab(index);
    const int room = availableWidth_ - x;
    // Uses allFit as the tabs before left it, so the first tab that does not fit is still shown,
    // cut off. With 150 available and tabs of 60, they start at 0, 61 and 122. The third has 28
    // pixels of room, is shown as partial, and those after it are hidden. With less than 5 pixels
    // of room it would be hidden too.
    const bool shown = index >= firstVisible_ && allFit && room >= kNarrowestTab;
    if (index >= firstVisible_ && tab.GetWidth() >= room) allFit = false;
    tab.SetPartial(shown && !allFit);
    if (shown) {
      // The extra pixel at the top is the one by which a selected tab rises.
      Rect place = tab.GetRectAt({GetStripLeft() + x, GetStripTop() + 1});
      place.right = std::min(place.right, GetStripRight());
      tab.MoveWindow(place);
      x = AddTabWidth(x, index);
      endVisible_ = index + 1;
    }
    tab.ShowWindow(shown ? SW_SHOWNA : SW_HIDE);
  }
  return allFit;
}

void VTabButtonStrip::updateScrollButtons(bool moreAtRight) {
  const bool moreAtLeft = firstVisible_ > 0;
  for (auto [handle, enabled] : {std::pair(leftButton_, moreAtLeft), std::pair(rightButton_, moreAtRight)}) {
    CWnd* button = windowFrom(handle);
    if (!button) continue;
    button->EnableWindow(enabled);
    // Both buttons come and go together, and the one with nothing on its side is disabled.
    if (buttonsOnlyWhenNeeded_) button->ShowWindow(moreAtLeft || moreAtRight ? SW_SHOWNA : SW_HIDE);
  }
}

void VTabButtonStrip::PositionScrollButtons() {
  CWnd* left = windowFrom(leftButton_);
  CWnd* right = windowFrom(rightButton_);
  if (!left || !right || !windowFrom(stripWindow_)) return;
  // Both buttons move by the same distance and keep the space between them. In a strip from 0 to
  // 300, with buttons at 264 to 280 and 280 to 296, they move by 4. The left one then starts at
  // 268, and 268 - 16 leaves 252 for the tabs.
  const Point way{stripPlace().right - right->GetWindowRectInParent().right, 0};
  for (CWnd* button : {left, right}) button->MoveWindow(button->GetWindowRectInParent().moved(way));
  const Rect leftPlace = left->GetWindowRectInParent();
  // A gap as wide as a button stays free before the buttons.
  availableWidth_ = leftPlace.left - leftPlace.width() - GetStripWindowLeft();
}

// ---- Places

Rect VTabButtonStrip::stripPlace() const {
  const CWnd* strip = windowFrom(stripWindow_);
  return strip ? strip->GetWindowRectInParent() : Rect();
}

// A selected tab is drawn one pixel wider, over the gap (VTabButton::GetRectAt).
int VTabButtonStrip::AddTabWidth(int sum, int index) const {
  const VTabButton* tab = GetTab(index);
  return tab ? sum + tab->GetWidth() + (tab->IsSelected() ? 0 : 1) : sum;
}

int VTabButtonStrip::widthOfTabs(int first, int end) const {
  int sum = 0;
  for (int index = first; index < end; ++index) sum = AddTabWidth(sum, index);
  return sum;
}

int VTabButtonStrip::GetVisibleWidth(const VTabButton& tab) const {
  const int index = indexOf(tab);
  // Only the last tab in sight can be cut, and for it the strip's right end sets the limit.
  return isInSight(index) ? std::min(tab.GetWidth(), GetStripRight() - GetTabLeft(index)) : 0;
}

bool VTabButtonStrip::IsNextTabVisible(const VTabButton& tab) const {
  return isInSight(indexOf(tab) + 1);
}

bool VTabButtonStrip::IsPointOnTab(Point onScreen, int index) const {
  const VTabButton* tab = GetTab(index);
  return tab && tab->IsWindowVisible() && tab->GetWindowRect().contains(onScreen);
}

}  // namespace vr
