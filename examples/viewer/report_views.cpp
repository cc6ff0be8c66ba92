#include "viewer/report_views.h"

#include <algorithm>
#include <charconv>

#include "client/Database.h"
#include "client/DatabaseTables.h"
#include "client/PrintingStatus.h"
#include "client/ReportObject.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/viewer/found_text.h"
#include "platform/base/text.h"
#include "platform/system/locale.h"
#include "platform/system/program.h"
#include "platform/window/accelerators.h"
#include "platform/window/application.h"
#include "platform/window/command_ui.h"
#include "platform/window/message_box.h"
#include "platform/window/message_watch.h"
#include "platform/window/modal.h"
#include "viewer/cancelled.h"
#include "viewer/has_records.h"
#include "viewer/keys.h"

using namespace vr;

static constexpr int kZoomStep = 25;                              // percent
static constexpr uint32_t kProgress = 1, kTimeBetweenNews = 500;  // a timer; milliseconds

// ---- The windows

void ReportViews::addButton(uint16_t command, const char* text, const char* key) {
  tools_.AddButton({.command = command, .text = text, .tip = std::string(text) + " (" + key + ")"});
  addKeys(keys_, key, command);
}

void ReportViews::Create(CWnd& parentOfPages) {
  constexpr uint32_t kChild = WS_CHILD | WS_VISIBLE;

  pages_.CreateEx(0, pages_.windowClass(), "", client::PagePane::kStyle | WS_TABSTOP, {}, &parentOfPages,
                  kPages);
  pages_.onDoubleClick = [this](Point place) {
    attempt([&] { openAt(place); });
  };
  pages_.onLink = [this](const std::string& link) {
    follow(link);
  };
  pages_.onTurn = [this](int step) {
    if (!tabs_.empty()) attempt([&] { turnPage(step); });
  };
  pages_.opens = [this](Point place) {
    if (tabs_.empty()) return false;
    const client::ReportViewName& view = tab().view;
    const bool hasGroups = view.subreport.empty() && !tree_.groups.empty();  // The tree is the main report's.
    return client::PageSource::MayOpenAt(view, pages_.GetPage(), place, hasGroups);
  };
  groups_.CreateEx(0, groups_.windowClass(), "Groups", kChild | TVS_HASBUTTONS | TVS_LINESATROOT, {}, &frame_,
                   kGroups);
  tabBar_.CreateEx(0, tabBar_.windowClass(), "Views", kChild, {}, &frame_, kTabs);
  tools_.CreateEx(0, tools_.windowClass(), "Commands", kChild, {}, &frame_, kTools);
  addButton(kFirst, "First", "Home");
  addButton(kPrevious, "Previous", "Ctrl+PageUp");
  tools_.AddBox(pageNumber_, kPageNumber, 50, ES_NUMBER);
  addButton(kNext, "Next", "Ctrl+PageDown");
  addButton(kLast, "Last", "End");
  addButton(kZoomIn, "Zoom in", "Ctrl++");
  addButton(kZoomOut, "Zoom out", "Ctrl+-");
  addButton(kShowGroups, "Groups", "Ctrl+G");
  addButton(kRefresh, "Refresh", "F5");
  addButton(kPrint, "Print", "Ctrl+P");
  addButton(kExport, "Export", "Ctrl+E");
  addButton(kClose, "Close tab", "Ctrl+W");
  tools_.AddBox(search_, kSearch, 140);
  addButton(kFind, "Find", "F3");
  addKeys(keys_, "Ctrl+Home", kFirst);
  addKeys(keys_, "Ctrl+End", kLast);
  addKeys(keys_, "Ctrl+F", kEnterSearch);
  addKeys(keys_, "Ctrl+Tab", kNextTab);
  addKeys(keys_, "Ctrl+Shift+Tab", kPreviousTab);
  frame_.DockControlBar(tools_, DockSide::Top);
  frame_.DockControlBar(groups_, DockSide::Left, 200);
  frame_.DockControlBar(tabBar_, DockSide::Bottom);
  ShowBars(true);
}

// Records without a country, for instance, make a group too. One must see it to choose it.
static std::string visible(const std::string& nameOfGroup) {
  return nameOfGroup.find_first_not_of(' ') == std::string::npos ? "–" : nameOfGroup;
}

// The row of tabs is there when it has a choice.
void ReportViews::ShowBars(bool show) {
  frame_.ShowControlBar(tools_, show);
  frame_.ShowControlBar(groups_, show);
  frame_.ShowControlBar(tabBar_, show && tabs_.size() > 1);
}

// What fails is told, and leaves the page that is shown. Who has cancelled knows it, and so does who has read
// the database's own message. While a report reads it serves the windows, but no second request.
template <class Work>
void ReportViews::attempt(Work work) {
  if (tabAtWork_) return;
  const MessageWatch watch;
  tabAtWork_ = tabBar_.GetCurSel();
  deliversPages_ = hasAsked_ = hasStopped_ = false;
  searchedPage_ = 0;
  try {
    work();
  } catch (const client::Failure& failure) {
    // Who has closed the window wants no messages, but for those of a print or an export.
    const bool isWanted = deliversPages_ || !hasModalDialogEnded();
    if (!wasCancelled(report_, failure) && !watch.HasShown(failure.what()) && isWanted)
      MessageBox(&frame_, failure.what(), frame_.GetWindowText(), MB_ICONEXCLAMATION);
  }
  tabAtWork_.reset();
  if (!tabs_.empty()) tabBar_.SetCurSel(shownTab_);  // Another one may have been chosen in vain.
  if (!hasAsked_ && isOpen()) return;
  frame_.KillTimer(kProgress);
  if (onNews && !hasModalDialogEnded()) onNews(News());
  alerts.Tell(frame_, report_);
}

void ReportViews::StopReading() {
  if (tabAtWork_ && !deliversPages_) Cancel();
}

void ReportViews::Cancel() {
  if (!tabAtWork_) return;
  isCancelled_ = true;
  hasStopped_ |= !source_->HasAllRecords();
  report_.CancelPrinting();
}

// Who has closed the window has cancelled one request, and wants none that would follow.
client::PageSource& ReportViews::source() {
  if (hasModalDialogEnded()) throw client::Failure(E_ABORT, "");
  isCancelled_ = false;
  if (!std::exchange(hasAsked_, true)) frame_.SetTimer(kProgress, kTimeBetweenNews);
  return *source_;
}

// ---- What the user reads meanwhile

static std::string withSeparators(int32_t number) {
  std::string digits = std::to_string(number);
  const std::string separator = GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_STHOUSAND).value_or(",");
  for (size_t at = digits.size(); at > 3;) digits.insert(at -= 3, separator);
  return digits;
}

void ReportViews::showProgress() {
  if (isCancelled_) report_.CancelPrinting();  // It comes to nothing between two steps of a request.
  if (!onNews || deliversPages_) return;       // A dialog says what happens.
  const bool isAsking = !frame_.IsWindowEnabled();
  onNews(isAsking ? "" : progress());
}

std::string ReportViews::progress() {
  if (isCancelled_) return "Stopping...";
  const client::PrintingStatus status = report_.PrintingStatus();
  const int32_t read = status.NumberOfRecordRead(), printed = status.NumberOfRecordPrinted();
  const std::string records = withSeparators(read) + (read == 1 ? " record" : " records");
  std::string what;
  if (searchedPage_ && printed) {
    const PageContent& shown = pages_.GetPage();
    what = "Searching page " + withSeparators(searchedPage_);
    if (shown.lastIsKnown) what += " of " + withSeparators(int32_t(shown.pagesSoFar));
  } else if (printed) {
    what = "Making pages: " + withSeparators(printed) + " of " + records;
  } else {
    what = read ? "Reading: " + records : "Waiting for the database";
  }
  return what + ". Escape stops it.";
}

// Whether the report has an OLAP grid. Its records do not count then, for the grid reads its cube by itself.
static bool showsCube(const client::Report& report) {
  for (const client::Section& section : report.Sections())
    for (const client::Object& object : section.ReportObjects())
      if (object.as<client::ReportObject>().Kind() == vrOlapGridObject) return true;
  return false;
}

std::string ReportViews::News() try {
  if (!source_) return {};
  if (tabs_.empty()) return "The report was not read. Refresh (F5) reads it.";
  const std::string moment = source_->GetReadingMoment();
  const bool isEmpty = !report_.PrintingStatus().NumberOfRecordSelected() &&
                       report_.Database().Tables().Count() && !showsCube(report_);
  const std::string lack = isEmpty      ? "No records were found. "
                           : isPartial_ ? "Only the first records were read. Refresh (F5) reads all. "
                                        : "";
  return lack + (moment.empty() ? "" : "Data of " + moment);
} catch (const client::Failure&) {  // such as while a subreport is printed
  return {};
}

std::optional<intptr_t> ReportViews::answerAtWork(const Msg& m) {
  if (m.id == WM_TIMER && m.wParam == kProgress) {
    showProgress();
    return 0;
  }
  if (m.key() == notify(kTabs, TCN_SELCHANGE)) tabBar_.SetCurSel(*tabAtWork_);
  if (m.id != WM_COMMAND || m.control() < kFirst || m.control() > kLastCommand) return {};
  if (m.code() == CN_UPDATE_COMMAND_UI) commandUi(m).Enable(false);
  return 1;
}

// The report has no page, as the user was told. There is only another try.
std::optional<intptr_t> ReportViews::answerWithoutPages(const Msg& m) {
  if (m.id == WM_COMMAND && m.code() == CN_UPDATE_COMMAND_UI && m.control() >= kFirst &&
      m.control() <= kLastCommand) {
    commandUi(m).Enable(m.control() == kRefresh);
    return 1;
  }
  if (m.key() != command(kRefresh)) return {};
  attempt([&] {
    if (beforeRefresh) beforeRefresh();
    isPartial_ = false;
    source().Refresh();  // It also asks for the values of parameters again.
    alerts.Forget();
    showReport();
  });
  return 0;
}

std::optional<intptr_t> ReportViews::Answer(const Msg& m) {
  if (!source_) return {};
  if (m.key() == notify(kGroups, TVN_ITEMEXPANDING)) {
    openGroup(reinterpret_cast<const NMTREEVIEW*>(m.lParam)->newItem.item);
    return 0;
  }
  if (tabAtWork_) return answerAtWork(m);
  if (tabs_.empty()) return answerWithoutPages(m);
  switch (m.key()) {
    case update(kFirst):
    case update(kPrevious): commandUi(m).Enable(tab().page > 1); return 1;
    case update(kNext):
    case update(kLast): commandUi(m).Enable(!pages_.GetPage().isLast); return 1;
    case update(kPrint):
    case update(kExport): commandUi(m).Enable(client::PageSource::CanPrint(tab().view)); return 1;
    case update(kShowGroups): commandUi(m).SetCheck(frame_.IsBarVisible(groups_)); [[fallthrough]];
    case update(kZoomIn):
    case update(kZoomOut):
    case update(kRefresh):
    case update(kFind): commandUi(m).Enable(true); return 1;  // They were off while the report was read.
    case update(kClose): commandUi(m).Enable(tabs_.size() > 1); return 1;
  }
  bool known = true;
  attempt([&] { known = run(m.key()); });
  return known ? std::optional<intptr_t>(0) : std::nullopt;
}

bool ReportViews::run(uint64_t message) {
  switch (message) {
    case command(kFirst): goTo(1); break;
    case command(kPrevious): goTo(tab().page - 1); break;
    case command(kNext): goTo(tab().page + 1); break;
    case command(kLast):
      if (const int32_t last = source().GetLastPageNumber(tab().view)) goTo(last);
      break;
    case command(kZoomIn): pages_.SetZoom((pages_.GetZoom() / kZoomStep + 1) * kZoomStep); break;
    case command(kZoomOut): pages_.SetZoom((pages_.GetZoom() - 1) / kZoomStep * kZoomStep); break;
    case command(kShowGroups): frame_.ShowControlBar(groups_, !frame_.IsBarVisible(groups_)); break;
    case command(kRefresh): refresh(); break;
    case command(kPrint):
      deliversPages_ = true;
      source().Print(tab().view, frame_.handle());
      break;
    case command(kExport):
      deliversPages_ = true;
      source().Export(tab().view, frame_.handle());
      afterExport(report_);
      break;
    case command(kClose): closeTab(); break;
    case command(kFind): search(); break;
    case command(kEnterSearch): enterSearch(); break;
    case command(kNextTab): showTab(tabBar_.GetCurSel() + 1); break;
    case command(kPreviousTab): showTab(tabBar_.GetCurSel() - 1); break;
    case notify(kTabs, TCN_SELCHANGE): goTo(tab().page); break;
    case notify(kGroups, TVN_SELCHANGED):
      if (const HTREEITEM item = groups_.GetSelectedItem())
        goToGroup(tree_.groups[groups_.GetItemData(item)].path);
      break;
    default: return false;
  }
  return true;
}

bool ReportViews::TranslateKey(const Msg& m) {
  if (m.id != WM_KEYDOWN) return false;
  if (m.wParam == VK_ESCAPE && tabAtWork_) {
    Cancel();
    return true;
  }
  const bool isOnPages = m.window == pages_.handle();
  const bool leadsToEnd = m.wParam == VK_HOME || m.wParam == VK_END;
  if (leadsToEnd && !isOnPages) return false;                      // It moves in a text or in the tree.
  if (TranslateAccelerator(frame_, keys_, m)) return !leadsToEnd;  // The page scrolls to that end, too.
  if (m.wParam == VK_TAB && isOnPages) {                           // All others move on by themselves.
    CWnd& next = frame_.IsBarVisible(groups_) ? static_cast<CWnd&>(groups_) : pageNumber_;
    (GetKeyState(VK_SHIFT) < 0 ? search_ : next).SetFocus();
    return true;
  }
  if (m.wParam != VK_RETURN || tabs_.empty()) return false;
  if (m.window == search_.handle()) {
    attempt([&] { search(); });
  } else if (m.window == pageNumber_.handle()) {
    const std::string text = pageNumber_.GetWindowText();
    int32_t page = 1;
    std::from_chars(text.data(), text.data() + text.size(), page);
    attempt([&] { goTo(page); });
  } else if (m.window == groups_.handle()) {
    attempt([&] { openSelectedGroup(); });
  } else {
    return false;
  }
  return true;
}

// ---- Views

void ReportViews::Open(IUnknown* report, const client::Value& parameterValues) {
  Close();
  isPartial_ = false;
  report_ = client::Report(ComPtr<IUnknown>(report).as<IReport>());
  if (!hasRecords(report_)) alerts.Forget();
  attempt([&] {
    source_.emplace(report, parameterValues);
    if (beforeOpen) beforeOpen();
    showReport();
  });
}

void ReportViews::showReport() {
  openTab({}, title());
  fillTree();
}

void ReportViews::Close() {
  tabs_.clear();
  tabBar_.DeleteAllItems();
  groups_.DeleteAllItems();
  tree_ = {};
  pages_.ShowPage({});
  source_.reset();
  report_ = {};
}

std::string ReportViews::title() const {
  const std::string given = source_->GetTitle();
  return given.empty() ? "Untitled" : given;
}

void ReportViews::openTab(const client::ReportViewName& view, const std::string& title) {
  PageContent first = source().GetPage(view, 1);  // What cannot be shown gets no tab.
  tabs_.push_back({view});
  tabBar_.SetCurSel(tabBar_.InsertItem(tabBar_.GetItemCount(), visible(title)));
  frame_.ShowControlBar(tabBar_, tabs_.size() > 1);
  showPage(std::move(first));
}

void ReportViews::closeTab() {
  const int closed = tabBar_.GetCurSel();
  if (closed == 0) return;  // The whole report stays.
  showTab(closed - 1);
  tabs_.erase(tabs_.begin() + closed);
  tabBar_.DeleteItem(closed);
  frame_.ShowControlBar(tabBar_, tabs_.size() > 1);
}

// What is asked next is for that tab, wherever the user clicks meanwhile.
void ReportViews::chooseTab(int index) {
  tabBar_.SetCurSel(index);
  tabAtWork_ = index;
}

void ReportViews::showTab(int index) {
  const int count = int(tabs_.size());
  chooseTab((index + count) % count);
  goTo(tab().page);
}

void ReportViews::openAt(Point place) {
  if (const auto opened = source().GetViewAt(tab().view, pages_.GetPage(), place)) show(*opened);
}

// The keyboard's way to what a double click opens.
void ReportViews::openSelectedGroup() {
  const HTREEITEM item = groups_.GetSelectedItem();
  if (!item) return;
  show(client::ViewOf(tree_.groups[groups_.GetItemData(item)]));
}

void ReportViews::show(const client::OpenableView& opened) {
  const auto there = std::ranges::find(tabs_, opened.name, &Tab::view);
  if (there == tabs_.end()) return openNew(opened);
  showTab(int(there - tabs_.begin()));
}

// Where the server has made the groups, their records are read when one is opened, also under saved data.
// Then it may be the first time that the report needs a password.
void ReportViews::openNew(const client::OpenableView& view) {
  try {
    return openTab(view.name, view.title);
  } catch (const client::Failure& failure) {
    if (!beforeRefresh || !report_.PerformGroupingOnServer() || wasCancelled(report_, failure)) throw;
  }
  beforeRefresh();
  openTab(view.name, view.title);
}

// A report may come from anybody: who clicks learns first which file would open.
void ReportViews::follow(const std::string& link) {
  std::string target;
  if (isInternetAddress(link)) {
    for (const char c : link) target += c == ' ' ? "%20" : std::string(1, c);  // Fields' values have blanks.
  } else {
    std::string_view path = link;
    dropBeginning(path, "file://");  // The designer writes it before the path, which stays as it is.
    target = path;
    if (MessageBox(&frame_, "Open \"" + target + "\"?", "Viewer",
                   MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) != IDYES)
      return;
  }
  if (!openDocument(target))
    MessageBox(&frame_, "\"" + link + "\" can't be opened.", "Viewer", MB_ICONEXCLAMATION);
}

// ---- Pages

void ReportViews::goTo(int32_t number) {
  showPage(source().GetPage(tab().view, std::max(number, 1)));
}

// From the end of a page to the next one, and from its beginning back to the end of the one before.
void ReportViews::turnPage(int step) {
  const PageContent& shown = pages_.GetPage();
  if (step > 0 ? shown.isLast : shown.number <= 1) return;
  goTo(tab().page + step);
  if (step < 0) pages_.ScrollToEnd();
}

void ReportViews::showPage(PageContent page) {
  isPartial_ |= hasStopped_;
  tab().page = int32_t(page.number);
  shownTab_ = tabBar_.GetCurSel();
  const std::string shown = std::to_string(page.number);
  const std::string last = page.isLast        ? " of " + shown
                           : page.lastIsKnown ? " of " + std::to_string(page.pagesSoFar)
                                              : "";  // until somebody goes there
  if (onPage) onPage(title() + ", page " + shown + last);
  pageNumber_.SetWindowText(shown);
  foundText_.clear();
  pages_.ShowPage(std::move(page));
}

void ReportViews::goToGroup(const std::vector<int32_t>& path) {
  chooseTab(0);  // The tree is that of the whole report.
  const int32_t page = source().FindGroup(tab().view, path);
  if (!page) return;
  goTo(page);
  if (const auto place = client::PlaceOfGroup(pages_.GetPage(), path)) pages_.ScrollTo(*place);
}

void ReportViews::enterSearch() {
  search_.SetFocus();
  search_.SetSel(0, -1);
}

// The search goes from place to place and page to page, and from the last page to the first.
void ReportViews::search() {
  const std::string text = search_.GetWindowText();
  if (text.empty()) return enterSearch();
  const bool goesOn = text == foundText_;
  if (goesOn && markPlace(foundPlace_ + 1)) return;
  // A search that goes on is done with the page that is shown, and begins with the next one.
  const int32_t first = goesOn && pages_.GetPage().isLast ? 1 : tab().page + goesOn;
  int32_t page = findFrom(first, text);
  if (!page && first > 1) page = findFrom(1, text);
  if (!page) {
    MessageBox(&frame_, "There is no \"" + text + "\" in this report.", "Viewer", MB_ICONINFORMATION);
    return;
  }
  if (page != tab().page) goTo(page);
  foundText_ = text;
  markPlace(0);
}

int32_t ReportViews::findFrom(int32_t page, const std::string& text) {
  searchedPage_ = page;
  const client::Listening toPages =
      report_.onBeforeFormatPage([this](int32_t next) { searchedPage_ = next; });
  return source().FindText(tab().view, text, page);
}

// False: the page has no more.
bool ReportViews::markPlace(size_t number) {
  const std::vector<client::TextPlace> places = client::FindOnPage(pages_.GetPage(), foundText_);
  if (number >= places.size()) return false;
  foundPlace_ = number;
  pages_.Mark(places[number]);
  return true;
}

// Groups may have come or gone: only the whole report stays open.
void ReportViews::refresh() {
  if (beforeRefresh) beforeRefresh();
  source().Refresh();
  alerts.Forget();
  isPartial_ = false;
  while (tabs_.size() > 1) {
    tabs_.pop_back();
    tabBar_.DeleteItem(int(tabs_.size()));
  }
  chooseTab(0);
  frame_.ShowControlBar(tabBar_, false);
  if (std::exchange(shownTab_, 0)) pages_.ShowPage({});  // What a group had is not the whole report.
  goTo(1);
  fillTree();
}

// ---- Groups

void ReportViews::fillTree() {
  groups_.DeleteAllItems();
  tree_ = source().GetGroupTree({});  // of the whole report
  addGroups(tree_.roots, TVI_ROOT);
}

void ReportViews::addGroups(const std::vector<size_t>& groups, HTREEITEM parent) {
  for (const size_t index : groups) {
    const TreeGroup& group = tree_.groups[index];
    groups_.InsertItem({.parent = parent,
                        .item = {.mask = TVIF_TEXT | TVIF_CHILDREN | TVIF_PARAM,
                                 .text = visible(group.name),
                                 .children = !group.children.empty(),
                                 .data = index}});
  }
}

// There may be millions of groups, of which a user opens a few.
void ReportViews::openGroup(HTREEITEM item) {
  if (!groups_.GetChildItem(item)) addGroups(tree_.groups[groups_.GetItemData(item)].children, item);
}
