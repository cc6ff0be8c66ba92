// A row of tabs within a window, which scrolls when they do not fit. The owner passes the clicks of the two
// scroll buttons on to ScrollLeft and ScrollRight, and hears QM_TAB_SELECTED and QM_TAB_ACTIVATED
// (framework/dialogs/private_messages.h). Lengths are pixels, and places are in the owner's client area.
// No dialog has such a strip yet.
#pragma once
#include <memory>
#include <vector>

#include "designer/controls/tab_button.h"

namespace vr {

class VTabButtonStrip {
 public:
  struct Setup {
    CWnd* leftButton = nullptr;  // All three are children of the owner, and may be missing.
    CWnd* rightButton = nullptr;
    CWnd* stripWindow = nullptr;  // The tabs lie over it.
    int availableWidth = 0;
    bool notify = true;  // for NotifySelected
    bool buttonsOnlyWhenNeeded = false;
  };
  VTabButtonStrip(CWnd& owner, const Setup&);
  VTabButtonStrip(const VTabButtonStrip&) = delete;
  virtual ~VTabButtonStrip() = default;
  CWnd& GetOwner() const { return owner_; }

  // ---- Tabs. Changes are seen after the next Layout.
  VTabButton* AddTab(std::string_view label) { return InsertTab(label, GetCount()); }
  VTabButton* InsertTab(std::string_view label, int index);  // null: the index is above the count
  void RemoveTab(int index);
  int GetCount() const { return int(tabs_.size()); }
  VTabButton* GetTab(int index) const;                   // null: there is none
  static int MeasureLabelWidth(std::string_view label);  // of such a tab, but at least 50

  // ---- Selecting. The selected tab is scrolled into sight.
  void SelectTab(VTabButton&, bool notify);
  void SelectAndNotify(VTabButton& tab) { SelectTab(tab, true); }
  void SelectQuietly(VTabButton& tab) { SelectTab(tab, false); }
  void ActivateTab(int index);  // as SelectAndNotify
  void DeselectOthers(const VTabButton&);
  int GetSelectedIndex() const;                   // 0 when none is selected
  bool IsAfterSelected(const VTabButton&) const;  // The tab's left neighbour is selected, and in sight.
  void NotifySelected(const VTabButton&);
  void NotifyActivated(const VTabButton&);

  // ---- Layout
  enum class Scrolling { Keep, ToSelected };
  void Layout(Scrolling);
  void ScrollLeft();
  void ScrollRight();
  // The next three functions answer the tab that should be the first one in sight, and change nothing.
  int EnsureVisible(int index) const;
  int ScrollToSelected() const;
  int FindFirstVisible() const;  // so that no room stays free behind the last tab
  void SetAvailableWidth(int width) { availableWidth_ = width; }
  void PositionScrollButtons();  // at the right end of the strip's window; the tabs get what is left

  int GetStripWindowLeft() const { return stripPlace().left; }
  int GetStripLeft() const { return GetStripWindowLeft() + 2; }
  int GetStripRight() const { return GetStripLeft() + availableWidth_; }
  int GetStripTop() const { return stripPlace().top; }
  int GetTabLeft(int index) const { return GetStripLeft() + widthOfTabs(firstVisible_, index); }
  int AddTabWidth(int sum, int index) const;     // with the gap behind it
  int GetVisibleWidth(const VTabButton&) const;  // 0 when it is out of sight
  bool IsNextTabVisible(const VTabButton&) const;
  bool IsPointOnTab(Point onScreen, int index) const;

  // A flag for the owner, which means nothing to the strip.
  bool GetOwnerFlag() const { return ownerFlag_; }
  void SetOwnerFlag() { ownerFlag_ = true; }
  void ClearOwnerFlag() { ownerFlag_ = false; }

 private:
  int indexOf(const VTabButton&) const;
  bool isInSight(int index) const { return index >= firstVisible_ && index < endVisible_; }
  int widthOfTabs(int first, int end) const;
  Rect stripPlace() const;
  bool placeTabs();
  void updateScrollButtons(bool moreAtRight);
  void tellOwner(uint32_t message, const VTabButton&);

  CWnd& owner_;
  HWND leftButton_, rightButton_, stripWindow_;
  int availableWidth_;
  bool notify_, buttonsOnlyWhenNeeded_;
  bool ownerFlag_ = false;
  std::vector<std::unique_ptr<VTabButton>> tabs_;
  int firstVisible_ = 0, endVisible_ = 0;
};

}  // namespace vr
