// A report on the screen: pages in tabs, one for each view that the user has opened, beside the tree of
// groups.
#pragma once
#include <vector>

#include "client/viewer/page_pane.h"
#include "client/viewer/page_source.h"
#include "platform/window/controls.h"
#include "platform/window/frame.h"
#include "platform/window/tab.h"
#include "platform/window/tool_bar.h"
#include "platform/window/tree.h"

class ViewerFrame : public vr::CFrameWnd {
 public:
  enum Id : uint16_t {
    kFrame = 1000,
    kPages,
    kTabs,
    kGroups,
    kTools,
    kPageNumber,  // Enter goes to the page
    kSearch,      // Enter looks for the text, from the next page on when it was found on this one

    kFirst,
    kPrevious,
    kNext,
    kLast,
    kZoomIn,
    kZoomOut,
    kShowGroups,
    kClose,
    kRefresh,
    kPrint,
    kExport,
  };
  explicit ViewerFrame(vr::IUnknown* report, const vr::client::Value& parameterValues = {})
      : CFrameWnd(kFrame), source_(report, parameterValues) {}

  bool PreTranslateMessage(const vr::Msg&) override;

 protected:
  bool OnInitDialog() override;
  intptr_t OnMessage(const vr::Msg&) override;

 private:
  struct Tab {
    vr::client::ReportViewName view;
    int32_t page = 1;
  };
  Tab& tab() { return tabs_[size_t(tabBar_.GetCurSel())]; }
  bool run(uint64_t command);
  void openTab(const vr::client::ReportViewName&, const std::string& title);
  void closeTab();
  void openAt(vr::Point);
  void goTo(int32_t page);
  void goToGroup(const std::vector<int32_t>& path);
  void search();
  void refresh();
  void fillTree();
  void addGroups(const vr::GroupTree&, const std::vector<size_t>& groups, vr::HTREEITEM parent);
  template <class Work>
  void attempt(Work);

  vr::client::PageSource source_;
  std::vector<Tab> tabs_;
  std::vector<std::vector<int32_t>> groupPaths_;  // by the data of the tree's items
  std::string foundText_;                         // on the page that is shown

  vr::client::PagePane pages_;
  vr::CTabCtrl tabBar_;
  vr::CTreeCtrl groups_;
  vr::CToolBarCtrl tools_;
  vr::CEdit pageNumber_, search_;
};
