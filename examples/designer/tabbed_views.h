// Views in tabs: one of them is shown, below the row of tabs. They are children of this window.
#pragma once
#include <functional>
#include <vector>

#include "platform/window/tab.h"

class TabbedViews : public vr::CWnd {
 public:
  static constexpr uint16_t kTabs = 1;

  void Insert(size_t at, const std::string& title, vr::CWnd& view);
  void Remove(const vr::CWnd& view);  // Only the tab goes; the caller destroys the view.
  void Rename(const vr::CWnd& view, const std::string& title);
  void Show(vr::CWnd& view);
  vr::CWnd* shown() const;         // null: there is no view
  std::function<void()> onChange;  // another one is shown, whoever chose it

 protected:
  intptr_t OnMessage(const vr::Msg&) override;

 private:
  int indexOf(const vr::CWnd& view) const;
  void showChosen();
  void layOut();

  vr::CTabCtrl tabs_;
  std::vector<vr::CWnd*> views_;
};
