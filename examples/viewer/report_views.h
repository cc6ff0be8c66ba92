// A report's pages with their bars, in a frame: pages in tabs, one for each view that the user has opened,
// beside the tree of groups.
//
//   bool Frame::OnInitDialog() {
//     views_.Create(*this);
//     SetClient(views_.pages());
//     views_.Open(report.get());
//   intptr_t Frame::OnMessage(const Msg& m) {
//     if (const auto answer = views_.Answer(m)) return *answer;
#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "client/Report.h"
#include "client/viewer/page_pane.h"
#include "client/viewer/page_source.h"
#include "platform/window/controls.h"
#include "platform/window/frame.h"
#include "platform/window/tab.h"
#include "platform/window/tree.h"
#include "viewer/bar_with_boxes.h"
#include "viewer/raised_alerts.h"

class ReportViews {
 public:
  enum Id : uint16_t {
    kPages = 1001,
    kTabs,
    kGroups,  // Enter opens the chosen one in a tab
    kTools,
    kPageNumber,  // Enter goes to the page
    kSearch,      // Enter looks for the text, and then for the next place that has it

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
    kFind,
    kEnterSearch,  // From here on, commands have keys, but no menu item.
    kNextTab,
    kPreviousTab,
    kLastCommand = kPreviousTab
  };
  explicit ReportViews(vr::CFrameWnd& frame) : frame_(frame) {}

  void Create(vr::CWnd& parentOfPages);  // and the bars, in the frame
  void ShowBars(bool);
  vr::client::PagePane& pages() { return pages_; }
  std::function<void(const std::string& title)> onPage;  // "orders.rpt, page 2 of 7"
  // Says what is going on, or what there is to know of the pages: "Data of 12/29/2026, 9:46 PM".
  std::function<void(const std::string& news)> onNews;

  std::function<void()> beforeOpen;     // logs on, where the report lacks records
  std::function<void()> beforeRefresh;  // logs on
  RaisedAlerts alerts;                  // which each run of the pages tells

  // A report that cannot be shown is told, and has no page. `parameterValues` is a ParameterValueInfos, such
  // as proposedValues answers: nobody is asked for these values, until a refresh.
  void Open(vr::IUnknown* report, const vr::client::Value& parameterValues = {});
  std::string News();                             // of the pages that are shown; see onNews
  void Close();                                   // lets go of the report
  bool isOpen() const { return !tabs_.empty(); }  // and has a page
  // The report reads or makes pages, and serves the windows meanwhile. It must not be closed then.
  bool isAtWork() const { return tabAtWork_.has_value(); }
  void StopReading();  // for who closes the window; what is printed or exported is finished
  void Cancel();       // for who presses Escape

  // Handles the messages that the frame's OnMessage and PreTranslateMessage hand over. Nothing: they are not
  // for the views.
  std::optional<intptr_t> Answer(const vr::Msg&);
  bool TranslateKey(const vr::Msg&);

 private:
  struct Tab {
    vr::client::ReportViewName view;
    int32_t page = 1;
  };
  Tab& tab() { return tabs_[size_t(tabBar_.GetCurSel())]; }
  void addButton(uint16_t command, const char* text, const char* key);
  bool run(uint64_t command);
  std::string title() const;
  void openTab(const vr::client::ReportViewName&, const std::string& title);
  void closeTab();
  void chooseTab(int);
  void showTab(int);
  void openAt(vr::Point);
  void openSelectedGroup();
  void show(const vr::client::OpenableView&);
  void openNew(const vr::client::OpenableView&);
  void follow(const std::string& link);
  void goTo(int32_t page);
  void turnPage(int step);
  void goToGroup(const std::vector<int32_t>& path);
  void enterSearch();
  void search();
  int32_t findFrom(int32_t page, const std::string& text);
  bool markPlace(size_t number);
  vr::client::PageSource& source();
  std::optional<intptr_t> answerAtWork(const vr::Msg&);
  std::optional<intptr_t> answerWithoutPages(const vr::Msg&);
  void showReport();
  void showPage(vr::PageContent);
  void showProgress();
  std::string progress();
  void refresh();
  void fillTree();
  void addGroups(const std::vector<size_t>& groups, vr::HTREEITEM parent);
  void openGroup(vr::HTREEITEM);
  template <class Work>
  void attempt(Work);

  vr::CFrameWnd& frame_;
  vr::client::Report report_;
  std::optional<vr::client::PageSource> source_;
  std::vector<Tab> tabs_;
  vr::GroupTree tree_;            // The data of the tree's items are places in it.
  int shownTab_ = 0;              // the tab whose page is shown
  std::optional<int> tabAtWork_;  // while a request runs, the tab that it is for
  bool deliversPages_ = false;    // to a printer or a file
  int32_t searchedPage_ = 0;      // by a search that goes on
  bool hasAsked_ = false;         // a request was made
  bool isCancelled_ = false;      // the latest one
  bool hasStopped_ = false;       // a request was cancelled before all records were there
  bool isPartial_ = false;        // The pages lack the records that were not read then.
  std::string foundText_;         // on the page that is shown
  size_t foundPlace_ = 0;         // which of its places there is marked

  vr::client::PagePane pages_;
  vr::CTabCtrl tabBar_;
  vr::CTreeCtrl groups_;
  BarWithBoxes tools_;
  vr::CEdit pageNumber_, search_;
  std::vector<vr::Accelerator> keys_;
};
