#include "designer/design_window.h"

#include <algorithm>

#include "client/Area.h"
#include "client/PrintingStatus.h"
#include "client/Section.h"
#include "client/SubreportObject.h"
#include "designer/commands.h"
#include "designer/looks.h"
#include "designer/surface/user_unit.h"
#include "platform/window/command_ui.h"
#include "platform/window/message_box.h"
#include "platform/window/message_watch.h"
#include "viewer/cancelled.h"
#include "viewer/has_records.h"
#include "viewer/log_on.h"
#include "viewer/window_size.h"

using namespace vr;

// Sets a flag while it lives.
class Raised {
 public:
  explicit Raised(bool& flag) : flag_(flag), before_(std::exchange(flag, true)) {}
  Raised(const Raised&) = delete;
  ~Raised() { flag_ = before_; }

 private:
  bool& flag_;
  const bool before_;
};

DesignWindow::DesignWindow(std::string path) : CFrameWnd(kFrame), path_(std::move(path)) {}

DesignWindow::~DesignWindow() = default;

// ---- The window

bool DesignWindow::OnInitDialog() {
  SetMenu(makeMenu());

  tools_.Create(*this);
  tools_.onFontName = [this](const std::string& name) {
    run([&] { setFontName(*this, name); });
    surface()->SetFocus();  // Whoever was typing goes on.
  };
  tools_.onFontSize = [this](int points) {
    run([&] { setFontSize(*this, points); });
    surface()->SetFocus();
  };
  DockControlBar(tools_, DockSide::Top);

  fields_.CreateEx(
      0, fields_.windowClass(), "Fields",
      WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS, {}, this,
      kFields);
  fields_.SetImageList(CImageList("16470", 16, Color(0xFFFFFF)), TVSIL_NORMAL);
  fields_.onInsert = [this](const DraggedField& field) {
    run([&] { insertField(*surface(), field); });
  };
  DockControlBar(fields_, DockSide::Left, 200);

  views_.CreateEx(0, views_.windowClass(), "", WS_CHILD | WS_VISIBLE, {}, this, kViews);
  preview_.Create(views_);
  preview_.ShowBars(false);
  preview_.onPage = [this](const std::string& titleAndPage) {
    pageShown_ = titleAndPage.substr(titleAndPage.rfind("page "));
  };
  preview_.onNews = [this](const std::string& news) {
    if (!surface()) tell(news);
  };
  preview_.beforeOpen = [this] {
    prepareRun();
  };
  preview_.beforeRefresh = [this] {
    return logOn(file_->report());
  };
  views_.Insert(0, "Preview", preview_.pages());
  views_.onChange = [this] {
    onTab();
  };
  SetClient(views_);
  status_.CreateEx(0, status_.windowClass(), "", WS_CHILD | WS_VISIBLE, {}, this, kStatus);
  status_.SetPanes({0, 330});
  DockControlBar(status_, DockSide::Bottom);
  openCentered(*this, {1100, 800});

  open(newFile());  // It stays if the file cannot be opened.
  followFieldOption();
  if (!path_.empty()) run([&] { open(newFile(path_)); });
  if (beginsWithGallery) PostMessage(WM_COMMAND, kFirstCommand);  // File, New
  return false;
}

intptr_t DesignWindow::OnMessage(const Msg& m) {
  if (!surface())
    if (const auto answer = preview_.Answer(m)) return *answer;
  if (m.id == WM_KICKIDLE) onIdle();
  const Command* const command = m.id == WM_COMMAND ? commandOf(m.control()) : nullptr;
  if (!command) return CFrameWnd::OnMessage(m);
  const bool can = canRun(*this, *command);
  if (m.code() != CN_UPDATE_COMMAND_UI) {
    if (can && !(command->contexts & (OfText | KeepsText))) endEditing();
    if (can) tell(surface() ? "" : preview_.News());
    if (can) run([&] { command->run(*this); });
    return 0;
  }
  CCmdUI& ui = commandUi(m);
  ui.Enable(can);
  if (command->isChecked) ui.SetCheck(can && command->isChecked(*this));
  if (command->nameNow) ui.SetText(textOf(*command, can ? command->nameNow(*this) : ""));
  return 1;
}

std::string DesignWindow::placeShown() {
  if (!surface()) return pageShown_;
  const size_t selected = surface()->selection.all().size();
  if (selected != 1) return selected ? std::to_string(selected) + " objects" : "";
  const client::ReportObject object = surface()->selection.only();
  const UserUnit unit = UserUnit::now();
  const auto text = [&](int32_t one, const char* between, int32_t other) {
    return unit.text(one) + between + unit.text(other) + ' ' + unit.name;
  };
  return text(object.Width(), " × ", object.Height()) + " at " + text(object.Left(), "; ", object.Top());
}

// What the report cannot say now, such as while it prints, is shown the next time.
void DesignWindow::onIdle() try {
  showTitle();
  status_.SetPaneText(1, placeShown(), false);
  tools_.ShowFont(selectedFont(*this));
  if (surface() && showsFields()) fields_.Update();
} catch (const client::Failure&) {
}

// The contexts whose commands have no keys while another window has the focus: in a box, keys such as Ctrl+C
// or Del edit the box's own text, and in the tree Del deletes a field.
static uint8_t contextsElsewhere() {
  const CWnd* const focus = CWnd::GetFocus();
  if (dynamic_cast<const FieldTree*>(focus)) return OfObjects;
  const bool isBox = focus && (focus->GetClassName() == "EDIT" || focus->GetClassName() == "COMBOBOX");
  return isBox ? OfObjects | OfText : NoContext;
}

bool DesignWindow::PreTranslateMessage(const Msg& m) {
  if (!surface() && preview_.TranslateKey(m)) return true;
  if (m.id == WM_KEYDOWN) keys = makeAccelerators(contextsElsewhere());
  return CFrameWnd::PreTranslateMessage(m);
}

void DesignWindow::endEditing() {
  for (const Design& design : designs_) design.surface->endEditing();
}

void DesignWindow::OnCancel() {
  endEditing();
  run([&] {
    if (!file().mayClose(*this)) return;
    preview_.StopReading();
    EndDialog(IDCANCEL);
  });
}

bool DesignWindow::run(const std::function<void()>& work) {
  const MessageWatch watch;
  try {
    const Raised running(isRunning_);
    work();
    return true;
  } catch (const client::Failure& failure) {
    // The library has shown some failures itself, and the user knows that he has cancelled.
    if ((!file_ || !wasCancelled(file_->report(), failure)) && !watch.HasShown(failure.what()))
      MessageBox(this, failure.what(), "Designer", MB_ICONEXCLAMATION);
    return false;
  }
}

void DesignWindow::showContextMenu(Point onScreen) {
  if (!surface()) return;
  const Context context = surface()->text                      ? OfText
                          : surface()->selection.all().empty() ? OfSection
                                                               : OfObjects;
  makeContextMenu(*this, context).TrackPopupMenu(onScreen, *this);
}

// ---- The report

std::unique_ptr<ReportFile> DesignWindow::newFile(std::string path) const {
  return std::make_unique<ReportFile>(application_, std::move(path));
}

void DesignWindow::open(std::unique_ptr<ReportFile> file) {
  // The former report lives until all that shows it is closed.
  const std::unique_ptr<ReportFile> before = std::exchange(file_, nullptr);
  mainChanges_.reset();
  fieldsChanges_.reset();
  fields_.Show({});
  while (!designs_.empty()) closeDesign(designs_.size() - 1);
  preview_.Close();
  preview_.pages().ForgetZoom();
  preview_.alerts.Forget();
  file_ = std::move(file);
  const client::Report report = file_->report();
  report.SetDialogParentWindow(int32_t(handle()));
  records_ = std::make_unique<ReadRecords>(report);
  mainChanges_ = std::make_unique<Changes>(report, [this](const Change& change) { onMainChange(change); });
  addDesign(report, {}, "Main Report");
  showTitle();
}

void DesignWindow::showTitle() {
  const std::string title = (file_->isChanged() ? "*" : "") + file_->title() + " - Designer";
  if (GetWindowText() != title) SetWindowText(title);
}

void DesignWindow::tell(const std::string& news) {
  status_.SetPaneText(0, news);
}

void DesignWindow::tellAlerts() {
  preview_.alerts.Tell(*this, file_->report());
}

client::Report DesignWindow::report() {
  Surface* const shown = surface();
  return shown ? shown->report() : file_->report();
}

client::DReport DesignWindow::design() {
  return report().as<client::DReport>();
}

void DesignWindow::readAgain() {
  fields_.ReadAgain();
  for (const Design& design : designs_) design.surface->readAgain();
  followFieldOption();
}

// The option decides only when it has changed: View, Fields shows and hides the tree without changing it.
void DesignWindow::followFieldOption() {
  const bool before = std::exchange(optionShowsFields_, optionsOf(file_->report()).showsFields);
  if (optionShowsFields_ == before) return;
  showsFields_ = optionShowsFields_;
  if (surface()) showFields(showsFields_);
}

// ---- Tabs

Surface* DesignWindow::surface() {
  return dynamic_cast<Surface*>(views_.shown());
}

void DesignWindow::addDesign(const client::Report& report, const client::SubreportObject& subreport,
                             const std::string& title) {
  auto surface = std::make_unique<Surface>(*this, report);
  surface->CreateEx(0, surface->windowClass(), "", Surface::kStyle, {}, &views_, kSurface);
  auto drops = std::make_unique<FieldDrops>(*surface,
                                            [this](const DataObject& data) { return fields_.fieldOf(data); });
  designs_.push_back({subreport, std::move(surface), std::move(drops)});
  views_.Insert(designs_.size() - 1, title, *designs_.back().surface);
  views_.Show(*designs_.back().surface);
}

void DesignWindow::closeDesign(size_t index) {
  views_.Remove(*designs_[index].surface);
  designs_.erase(designs_.begin() + ptrdiff_t(index));
}

void DesignWindow::openSubreport(const client::SubreportObject& subreport) {
  run([&] {
    const auto open = std::ranges::find(designs_, subreport, &Design::subreport);
    if (open != designs_.end()) return views_.Show(*open->surface);
    addDesign(subreport.OpenSubreport(), subreport, subreport.SubreportName());
  });
}

// Listens to the main report and to all subreports, open or not: a step of the history may change any of
// them.
void DesignWindow::followChange(const std::function<void()>& work) {
  constexpr int32_t kInSubreport = 3;  // The main report passes it on.
  std::vector<client::SubreportObject> changed;
  std::vector<std::unique_ptr<Changes>> heard;
  const auto listen = [&](const client::Report& report, const client::SubreportObject& place) {
    heard.push_back(std::make_unique<Changes>(report, [&changed, place](const Change& change) {
      if (change.code != kInSubreport) changed.push_back(place);
    }));
  };
  listen(file_->report(), {});
  for (const client::Section& section : file_->report().Sections())
    for (const client::Object& object : section.ReportObjects())
      if (const auto subreport = object.as<client::SubreportObject>())
        listen(subreport.OpenSubreport(), subreport);
  work();
  const auto shown = std::ranges::find(designs_, designed_, [](const Design& d) { return d.surface.get(); });
  const bool isSeen = shown != designs_.end() && std::ranges::count(changed, shown->subreport);
  if (changed.empty() || isSeen) return;
  if (std::ranges::count(changed, client::SubreportObject()))
    showMainReport();
  else
    openSubreport(changed.front());
}

void DesignWindow::closeSubreport() {
  for (size_t i = 1; i < designs_.size(); ++i)  // The first design is the main report's.
    if (designs_[i].surface.get() == surface()) return closeDesign(i);
}

void DesignWindow::switchPreview() {
  if (surface()) return views_.Show(preview_.pages());
  const auto before =
      std::ranges::find(designs_, designed_, [](const Design& design) { return design.surface.get(); });
  views_.Show(*(before == designs_.end() ? designs_.front() : *before).surface);
}

bool isOfGroup(const client::Section& section) {
  const VRAreaKind kind = section.Parent().Kind();
  return kind == vrGroupHeader || kind == vrGroupFooter;
}

// `shown` is what its tab shows.
static bool isGoing(const client::SubreportObject& subreport, const client::Report& shown,
                    const Change& change) {
  const client::Section section = subreport.Parent().as<client::Section>();
  switch (change.code) {
    case Change::ObjectRemoved: return change.object.as<client::SubreportObject>() == subreport;
    case Change::ObjectContent: return subreport.OpenSubreport() != shown;  // It was imported again.
    case Change::SectionRemoved: return change.section == section;
    case Change::GroupRemoved: return isOfGroup(section);  // Nobody says of which.
    default: return false;
  }
}

// A report without records reads them when the preview makes its pages. Only one that had some must be
// refreshed.
void DesignWindow::refreshPreview() {
  const bool hadRecords = hasRecords(file_->report());
  if (surface()) switchPreview();
  if (hadRecords && !surface()) SendMessage(WM_COMMAND, ReportViews::kRefresh);
}

void DesignWindow::showFields(bool show) {
  ShowControlBar(fields_, show);
}

void DesignWindow::showMainReport() {
  views_.Show(*designs_.front().surface);
}

// A changed report may need more than the records that it has. These stay until others have been read.
void DesignWindow::prepareRun() {
  // The run makes pages, after which nothing tells that the preview's are those of an earlier design.
  if (surface() && file_->report().NeedUpdatePages()) preview_.Close();
  records_->follow(*this);
  const client::Report& report = file_->report();
  if (!hasRecords(report)) preview_.alerts.Forget();
  if (!hasRecords(report) || !file_->isChanged()) return logOnToRead(report);
  logOnWithRecords(report);
}

void DesignWindow::onTab() {
  endEditing();
  const bool isPreview = !surface();
  // A visible tool bar says that a design was shown until now. The user may have closed the fields beside it.
  if (IsBarVisible(tools_)) showsFields_ = showsFields();
  preview_.ShowBars(isPreview);
  ShowControlBar(tools_, !isPreview);
  ShowControlBar(fields_, !isPreview && showsFields_);
  views_.shown()->SetFocus();
  if (!isPreview) {
    designed_ = surface();
    fields_.Show(report());
    fieldsChanges_ =
        std::make_unique<Changes>(report(), [this](const Change& change) { fields_.onChange(change); });
  }
  tell(isPreview ? preview_.News() : "");
  followReport();
}

void DesignWindow::followReport() {
  if (surface() || !file_ || preview_.isAtWork()) return;  // It shows the pages once they are there.
  run([&] {
    if (preview_.isOpen() && !file_->report().NeedUpdatePages()) return;
    if (file_->report().PrintingStatus().Progress() == vrPrintingInProgress)
      throw client::Failure(E_ACCESSDENIED,
                            "The preview can be shown when the report has been printed or exported.");
    preview_.Open(file_->report().get());
  });
  if (!preview_.isOpen()) showMainReport();  // There the user can mend what the message told.
}

// A subreport's tab closes before its object goes.
void DesignWindow::onMainChange(const Change& change) {
  for (size_t i = designs_.size(); i-- > 1;) {
    const client::SubreportObject& subreport = designs_[i].subreport;
    if (change.code == Change::SubreportName) views_.Rename(*designs_[i].surface, subreport.SubreportName());
    if (isGoing(subreport, designs_[i].surface->report(), change)) closeDesign(i);
  }
}
