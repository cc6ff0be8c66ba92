#include "viewer/viewer_frame.h"

#include <charconv>

#include "platform/window/command_ui.h"
#include "platform/window/message_box.h"

using namespace vr;

// ---- The window

bool ViewerFrame::OnInitDialog() {
  constexpr struct {
    uint16_t command;
    const char* text;
  } kButtons[] = {{kFirst, "First"},       {kPrevious, "Previous"}, {kNext, "Next"},
                  {kLast, "Last"},         {kZoomIn, "Zoom in"},    {kZoomOut, "Zoom out"},
                  {kShowGroups, "Groups"}, {kRefresh, "Refresh"},   {kPrint, "Print"},
                  {kExport, "Export"},     {kClose, "Close tab"}};
  constexpr uint32_t kChild = WS_CHILD | WS_VISIBLE;

  pages_.CreateEx(0, pages_.windowClass(), "", client::PagePane::kStyle, {}, this, kPages);
  pages_.onDoubleClick = [this](Point place) {
    attempt([&] { openAt(place); });
  };
  tools_.CreateEx(0, tools_.windowClass(), "Commands", kChild, {}, this, kTools);
  for (auto& button : kButtons) tools_.AddButton({.command = button.command, .text = button.text});
  pageNumber_.CreateEx(0, pageNumber_.windowClass(), "Go to page", kChild | ES_NUMBER, {}, this, kPageNumber);
  search_.CreateEx(0, search_.windowClass(), "Search", kChild, {}, this, kSearch);
  groups_.CreateEx(0, groups_.windowClass(), "Groups", kChild | TVS_HASBUTTONS | TVS_LINESATROOT, {}, this,
                   kGroups);
  tabBar_.CreateEx(0, tabBar_.windowClass(), "Views", kChild, {}, this, kTabs);
  DockControlBar(tools_, DockSide::Top);
  DockControlBar(pageNumber_, DockSide::Top);
  DockControlBar(search_, DockSide::Top);
  DockControlBar(groups_, DockSide::Left, 200);
  DockControlBar(tabBar_, DockSide::Bottom);
  search_.SetWindowText("");  // Its title is above it now.
  SetClient(pages_);
  MoveWindow({0, 0, 1000, 900});
  CenterWindow();
  pages_.SetFocus();

  attempt([&] {
    openTab({}, source_.GetTitle());
    fillTree();
  });
  return false;
}

// What fails is told, and leaves the page that is shown.
template <class Work>
void ViewerFrame::attempt(Work work) {
  try {
    work();
  } catch (const client::Failure& failure) {
    MessageBox(this, failure.what(), "Viewer", MB_ICONEXCLAMATION);
  }
}

intptr_t ViewerFrame::OnMessage(const Msg& m) {
  switch (tabs_.empty() ? 0 : m.key()) {
    case update(kFirst):
    case update(kPrevious): commandUi(m).Enable(tab().page > 1); return 1;
    case update(kNext):
    case update(kLast): commandUi(m).Enable(!pages_.GetPage().isLast); return 1;
    case update(kPrint):
    case update(kExport): commandUi(m).Enable(client::PageSource::CanPrint(tab().view)); return 1;
    case update(kShowGroups): commandUi(m).SetCheck(IsBarVisible(groups_)); return 1;
    case update(kClose): commandUi(m).Enable(tabs_.size() > 1); return 1;
  }
  bool known = true;
  attempt([&] { known = run(m.key()); });
  return known ? 0 : CFrameWnd::OnMessage(m);
}

bool ViewerFrame::run(uint64_t message) {
  if (tabs_.empty()) return false;  // The report has no page, as the user was told.
  switch (message) {
    case command(kFirst): goTo(1); break;
    case command(kPrevious): goTo(tab().page - 1); break;
    case command(kNext): goTo(tab().page + 1); break;
    case command(kLast): goTo(source_.GetLastPageNumber(tab().view)); break;
    case command(kZoomIn): pages_.SetZoom(pages_.GetZoom() + 25); break;
    case command(kZoomOut): pages_.SetZoom(pages_.GetZoom() - 25); break;
    case command(kShowGroups): ShowControlBar(groups_, !IsBarVisible(groups_)); break;
    case command(kRefresh): refresh(); break;
    case command(kPrint): source_.Print(tab().view, handle()); break;
    case command(kExport): source_.Export(tab().view, handle()); break;
    case command(kClose): closeTab(); break;
    case notify(kTabs, TCN_SELCHANGE): goTo(tab().page); break;
    case notify(kGroups, TVN_SELCHANGED):
      if (const HTREEITEM item = groups_.GetSelectedItem()) goToGroup(groupPaths_[groups_.GetItemData(item)]);
      break;
    default: return false;
  }
  return true;
}

bool ViewerFrame::PreTranslateMessage(const Msg& m) {
  if (m.id != WM_KEYDOWN || m.wParam != VK_RETURN) return CFrameWnd::PreTranslateMessage(m);
  if (m.window == search_.handle()) {
    attempt([&] { search(); });
  } else if (m.window == pageNumber_.handle()) {
    const std::string text = pageNumber_.GetWindowText();
    int32_t page = 1;
    std::from_chars(text.data(), text.data() + text.size(), page);
    attempt([&] { goTo(page); });
  } else {
    return CFrameWnd::PreTranslateMessage(m);
  }
  return true;
}

// ---- Views

void ViewerFrame::openTab(const client::ReportViewName& view, const std::string& title) {
  const PageContent first = source_.GetPage(view, 1);  // What cannot be shown gets no tab.
  tabs_.push_back({view});
  tabBar_.SetCurSel(tabBar_.InsertItem(tabBar_.GetItemCount(), title));
  goTo(int32_t(first.number));
}

void ViewerFrame::closeTab() {
  const int closed = tabBar_.GetCurSel();
  if (closed == 0) return;
  tabs_.erase(tabs_.begin() + closed);
  tabBar_.DeleteItem(closed);
  tabBar_.SetCurSel(closed - 1);
  goTo(tab().page);
}

void ViewerFrame::openAt(Point place) {
  if (const auto opened = source_.GetViewAt(tab().view, pages_.GetPage(), place))
    openTab(opened->name, opened->title);
}

// ---- Pages

void ViewerFrame::goTo(int32_t number) {
  PageContent page = source_.GetPage(tab().view, std::max(number, 1));
  tab().page = int32_t(page.number);
  const std::string shown = std::to_string(page.number);
  const std::string last = page.isLast ? shown : page.lastIsKnown ? std::to_string(page.pagesSoFar) : "?";
  SetWindowText(source_.GetTitle() + ", page " + shown + " of " + last);
  pageNumber_.SetWindowText(shown);
  foundText_.clear();
  pages_.ShowPage(std::move(page));
}

void ViewerFrame::goToGroup(const std::vector<int32_t>& path) {
  tabBar_.SetCurSel(0);  // The tree is that of the whole report.
  const int32_t page = source_.FindGroup(tab().view, path);
  if (!page) return;
  goTo(page);
  if (const auto place = client::PlaceOfGroup(pages_.GetPage(), path)) pages_.ScrollTo(*place);
}

void ViewerFrame::search() {
  const std::string text = search_.GetWindowText();
  const bool again = text == foundText_;
  const int32_t page = text.empty() ? 0 : source_.FindText(tab().view, text, tab().page + again);
  if (!page) {
    MessageBox(this, "There is no \"" + text + "\" from here on.", "Viewer", MB_ICONINFORMATION);
    return;
  }
  goTo(page);
  if (const auto place = client::PlaceOfText(pages_.GetPage(), text)) pages_.ScrollTo(*place);
  foundText_ = text;
}

// Groups may have come or gone: only the whole report stays open.
void ViewerFrame::refresh() {
  source_.Refresh();
  while (tabs_.size() > 1) {
    tabs_.pop_back();
    tabBar_.DeleteItem(int(tabs_.size()));
  }
  tabBar_.SetCurSel(0);
  goTo(1);
  fillTree();
}

// ---- Groups

void ViewerFrame::fillTree() {
  groups_.DeleteAllItems();
  groupPaths_.clear();
  const GroupTree tree = source_.GetGroupTree({});
  addGroups(tree, tree.roots, TVI_ROOT);
}

void ViewerFrame::addGroups(const GroupTree& tree, const std::vector<size_t>& groups, HTREEITEM parent) {
  for (const size_t index : groups) {
    const TreeGroup& group = tree.groups[index];
    const HTREEITEM item = groups_.InsertItem(group.name, parent);
    groups_.SetItemData(item, groupPaths_.size());
    groupPaths_.push_back(group.path);
    addGroups(tree, group.children, item);
  }
}
