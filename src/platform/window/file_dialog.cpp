/*
 * Runs the dialogs for choosing files or a folder on top of a standard template, into which a
 * program's own controls can be merged. OnInitDialog fills the controls and calls OpenFolder,
 * which sets folder_ and reads the directory into entries_; row i of the list is entries_[i], and
 * the selection, renaming and name lookup rely on that. Edits of the name field and selections in
 * the list flow into path_ through OnMessage. OnOK opens a folder, applies a typed pattern, or
 * hands full paths to choose, which checks them and ends the dialog.
 */
#include "platform/window/file_dialog.h"

#include <QApplication>
#include <QStyle>
#include <filesystem>
#include <fstream>

#include "dialogs/files.h"
#include "platform/base/ascii.h"
#include "platform/base/text.h"
#include "platform/system/file.h"
#include "platform/system/locale.h"
#include "platform/system/program.h"
#include "platform/system/registry.h"
#include "platform/window/application.h"
#include "platform/window/internal.h"
#include "platform/window/list_view.h"
#include "platform/window/message_box.h"
#include "platform/window/standard_dialogs.h"
#include "platform/window/tool_bar.h"
#include "text_ids.h"

namespace fs = std::filesystem;

namespace vr {

namespace {
struct Tool {
  uint16_t command;
  uint32_t tip;
  QStyle::StandardPixmap icon;
  uint8_t style;
};
// The place of a row here is also the index of its image, because fillTools builds the image list
// in the same order.
constexpr Tool kToolButtons[] = {
    {CFileDialog::kUp, textId::upOneLevel, QStyle::SP_FileDialogToParent, TBSTYLE_BUTTON},
    {CFileDialog::kNewFolder, textId::createNewFolder, QStyle::SP_FileDialogNewFolder, TBSTYLE_BUTTON},
    {CFileDialog::kAsList, textId::showAsList, QStyle::SP_FileDialogListView, TBSTYLE_CHECKGROUP},
    {CFileDialog::kDetails, textId::showDetails, QStyle::SP_FileDialogDetailedView, TBSTYLE_CHECKGROUP},
};

std::string text(uint32_t id) {
  return LoadString(id).value_or("");
}
template <class Icons>
CImageList iconsOf(const Icons& icons) {
  CImageList list(Size{16, 16});
  for (auto i : icons)
    list.Add(fromQt(QApplication::style()->standardIcon(i).pixmap(QSize(16, 16), 1.0).toImage()));
  return list;
}

// Where a file was chosen last, in whichever of the user's programs.
constexpr std::string_view kSettings = "File Dialogs", kLastFolder = "Last Folder";
// A value that was never written reads as empty, which begin() passes over.
std::string lastFolder() {
  return registryText(HKEY_CURRENT_USER, kSettings, kLastFolder).value_or("");
}
// Writes only when the folder has changed. A registry that refuses the write must not spoil a
// choice already made, so the exception ends here.
void keepLastFolder(const std::string& folder) try {
  if (folder != lastFolder()) setRegistryValue(HKEY_CURRENT_USER, kSettings, kLastFolder, folder);
} catch (const CFileException&) {  // The next dialog begins elsewhere.
}

bool isFolder(const std::string& path) {
  auto s = fileStatus(path);
  return s && s->isFolder;
}
// Who saves may well call a new file "Why?".
bool isPattern(std::string_view name, bool opens) {
  // "Why?" is a pattern when opening but a plain name when saving; "*.db" is a pattern in both.
  return name.find_first_of(opens ? "*?" : "*") != name.npos;
}

// The end of "Sales 08.2026" or "Sales by Dr. Smith" belongs to the name.
bool hasExtension(const std::string& path) {
  // "Sales 08.2026" ends in ".2026", which has no letter, and "Sales by Dr. Smith" in ". Smith",
  // which has a space, so neither counts. "a.db" does.
  const std::string end = fs::path(path).extension();
  return end.find(' ') == end.npos && std::ranges::any_of(end, isAsciiLetter);
}

// Several names stand between quotes: "a.db" "b.db".
std::string quotedNames(const std::vector<std::string>& names) {
  std::string text;
  for (const std::string& name : names) text += (text.empty() ? "\"" : " \"") + repairText(name) + "\"";
  return text;
}
std::vector<std::string> splitQuotedNames(std::string_view text) {
  std::vector<std::string> names;
  while (text.starts_with('"')) {
    // In "a.db" "b.db" the closing quote is at 5, so characters 1 to 4 are the name, and the
    // search from 6 finds the next opening quote at 7. Without a closing quote the rest of the
    // text is the name. An empty pair of quotes yields nothing.
    const size_t end = std::min(text.find('"', 1), text.size());
    if (end > 1) names.emplace_back(text.substr(1, end - 1));
    text.remove_prefix(std::min(text.find('"', end + 1), text.size()));
  }
  return names;
}
std::string firstOf(const std::vector<std::string>& several, std::string alone) {
  return several.empty() ? std::move(alone) : several.front();
}
}  // namespace

// Tries the parts between semicolons one by one. Spaces before a part are dropped, so "*.mdb;
// *.db" works, and empty parts match nothing. "*.*" takes names without a dot too.
bool matchesAnyPattern(std::string_view name, std::string_view patterns) {
  while (true) {
    size_t end = patterns.find(';');
    std::string_view one = patterns.substr(0, end);
    one.remove_prefix(std::min(one.find_first_not_of(' '), one.size()));
    if (!one.empty() && (one == "*.*" || matchesPattern(name, one))) return true;
    if (end == patterns.npos) return false;
    patterns.remove_prefix(end + 1);
  }
}

// ---- the window

CFileDialog::CFileDialog(uint16_t standardTemplate, CWnd* parent)
    : CDialog(standardTemplate, parent), template_(standardTemplate) {}
// Cuts the filter at each bar into pairs. "Reports (*.rpt)|*.rpt|All Files|*||" gives two: after
// the second pair a single bar is left, and a bar in front, which is an empty name, ends the loop
// just as the end of the text does.
CFileDialog::CFileDialog(bool open, std::string_view extension, std::string_view fileName, uint32_t flags,
                         std::string_view filter, CWnd* parent)
    : CFileDialog(kFileDialog, parent) {
  open_ = open;
  path_ = fileName;
  flags_ = flags;
  extension_ = extension;
  auto next = [&] {
    size_t end = filter.find('|');
    std::string_view one = filter.substr(0, end);
    filter.remove_prefix(end == filter.npos ? filter.size() : end + 1);
    return std::string(one);
  };
  while (!filter.empty() && filter[0] != '|') {
    std::string name = next();
    filters_.push_back({name, next()});
  }
}

std::shared_ptr<Peer> CFileDialog::makeWindow(CWnd* parent) {
  // A plain dialog makes the window from the combined template. Then this object takes the window over.
  struct Form : CDialog {
    using CDialog::CDialog;
    using CDialog::makeWindow;
  };
  // templateOfOwn is read here, so it must be set before the window is made. With zero, or when no
  // such template is found, the standard dialog is used alone.
  const DialogTemplate* own = templateOfOwn ? resources().dialog(templateOfOwn) : nullptr;
  const DialogTemplate& standard = standardDialog(template_);
  Form form(own ? withControls(standard, *own, filePlaces::kStandardControls) : standard, parent);
  auto window = form.makeWindow(parent);
  SubclassWindow(form);
  return window;
}

bool CFileDialog::OnInitDialog() {
  // While folder_ is empty the EN_CHANGE handler does nothing, so putting the first name into its
  // field below does not touch path_. The handle is cleared because it could belong to a window of
  // an earlier run.
  folder_.clear();
  besideList_ = 0;
  if (title.empty() && template_ == kFileDialog) title = text(open_ ? textId::openFile : textId::saveAs);
  if (!title.empty()) SetWindowText(title);
  if (!open_) GetDlgItem(IDOK)->SetWindowText(text(textId::saveButton));
  fillTools();
  makeColumns();
  if (auto* type = item<CComboBox>(kType)) {
    for (auto& f : filters_) type->AddString(f.name);
    // filterIndex counts from 1, the combo box from 0.
    type->SetCurSel(filterIndex - 1);
    for (uint16_t id : {kType, fileDialog::kTypeLabel}) GetDlgItem(id)->ShowWindow(!filters_.empty());
  }
  // Both are taken from path_ now, since OpenFolder writes path_ anew.
  std::string folder = begin(), name = GetFileName();
  // A given name such as "*.mdb;*.db" becomes the pattern of the first listing, unless a file
  // really has that name.
  if (isPattern(name, open_) && !fileStatus(path_)) pattern_ = name;
  if (CWnd* w = GetDlgItem(kName)) w->SetWindowText(name);
  bool focusFree = CDialog::OnInitDialog();
  // Comes before OpenFolder so that a derived class has its controls ready when OnFolderChange is
  // called for the first time.
  OnInitDone();
  OpenFolder(folder);
  if (CWnd* w = GetDlgItem(kName)) {
    w->SetFocus();
    // False tells the caller that the focus has been set here and should stay.
    return false;
  }
  return focusFree;
}
std::string CFileDialog::begin() {
  const std::string named = fs::path(path_).parent_path();
  // A folder dialog begins in the folder that is set now, not where a file was chosen last.
  const std::string last = template_ == kFileDialog ? lastFolder() : "";
  // The first of these that exists wins: the folder in the given name, the last one used,
  // initialFolder, then Documents. A relative folder is made absolute, so that showFolders can
  // list the way down from the root.
  for (auto& f : {named, last, initialFolder, specialFolder(SpecialFolder::Documents)})
    if (!f.empty() && isFolder(f)) return fs::absolute(f);
  return homeFolder();
}
void CFileDialog::fillTools() {
  auto* bar = item<CToolBarCtrl>(kTools);
  std::vector<QStyle::StandardPixmap> icons;
  for (auto& t : kToolButtons) icons.push_back(t.icon);
  bar->SetImageList(iconsOf(icons));
  for (int i = 0; auto& t : kToolButtons) {
    uint8_t state = TBSTATE_ENABLED | (t.command == kDetails ? TBSTATE_CHECKED : 0);
    bar->AddButton({.image = i, .command = t.command, .state = state, .style = t.style, .tip = text(t.tip)});
    ++i;
  }
}
void CFileDialog::makeColumns() {
  auto* list = item<CListCtrl>(kList);
  // The list allows one selected row unless this style is taken away.
  if (flags_ & OFN_ALLOWMULTISELECT) list->ModifyStyle(LVS_SINGLESEL, 0);
  // Image 0 is the folder and 1 the file; showFiles passes !isFolder as the index.
  list->SetImageList(iconsOf(std::array{QStyle::SP_DirIcon, QStyle::SP_FileIcon}), LVSIL_SMALL);
  list->InsertColumn(0, text(textId::nameColumn));
  if (template_ == kFileDialog) {
    list->InsertColumn(1, text(textId::sizeColumn), HDF_RIGHT, 70);
    list->InsertColumn(2, text(textId::modifiedColumn), HDF_LEFT, 150);
  }
}
void CFileDialog::fitColumns() {  // names take what the others and a scroll bar leave
  auto* list = item<CListCtrl>(kList);
  if (!list) return;
  // With a list 500 wide, a scroll bar of 16 and edges of 2, the room is 480. The columns of 70
  // and 150 leave 260 for names. Names get at least 120, even if the columns then exceed the list.
  int room = list->GetWindowRect().width() - GetSystemMetrics(SM_CXVSCROLL) - 2 * GetSystemMetrics(SM_CXEDGE);
  list->SetColumnWidth(0, std::max(room - list->GetColumnWidth(1) - list->GetColumnWidth(2), 120));
}

void CFileDialog::ShareListWith(CWnd* pane) {
  // The list must have its full width back before it is measured again; otherwise a second call
  // would halve the half.
  widenList();
  besideList_ = pane ? pane->handle() : 0;
  narrowList();
  fitColumns();
}
// The layout moves only a control that stands where it has put it, so the list has its whole room while the
// dialog is laid out.
void CFileDialog::widenList() {
  // wholeList_ means something only while besideList_ is set, as narrowList fills it then.
  if (besideList_) GetDlgItem(kList)->MoveWindow(wholeList_);
}
void CFileDialog::narrowList() {
  constexpr int kGap = 8;
  if (!besideList_) return;
  wholeList_ = GetDlgItem(kList)->GetWindowRectInParent();
  Rect left = wholeList_, right = wholeList_;
  // A list from 10 to 418 is 408 wide: it keeps 10 to 210, and the pane gets 218 to 418.
  left.right = left.left + (wholeList_.width() - kGap) / 2;
  right.left = left.right + kGap;
  GetDlgItem(kList)->MoveWindow(left);
  if (CWnd* pane = windowFrom(besideList_)) pane->MoveWindow(right);
}

// ---- folders and files

std::vector<std::string> CFileDialog::patternsOfFilters() const {
  std::vector<std::string> all;
  for (auto& filter : filters_) all.push_back(filter.patterns);
  return all;
}

std::string CFileDialog::GetFileName() const {
  return fs::path(path_).filename();
}

// A name that is no proper text is shown repaired. Several may look alike then, and the selected one is
// meant.
const CFileDialog::Entry* CFileDialog::entryShownAs(std::string_view name) const {
  const auto isShownSo = [&](const Entry& entry) {
    return repairText(entry.name) == name;
  };
  if (const Entry* entry = selected(); entry && isShownSo(*entry)) return entry;
  const auto found = std::ranges::find_if(entries_, isShownSo);
  // The pointer leads into entries_ and is good only until showFiles fills them again.
  return found == entries_.end() ? nullptr : &*found;
}

std::string CFileDialog::fullPath(std::string name) const {
  // The shown text may be a repaired one, so the name on the disk is taken from the entry.
  if (const Entry* entry = entryShownAs(name)) return fs::path(folder_) / entry->name;
  // "~/x" becomes an absolute path, and joining an absolute path to folder_ drops folder_.
  if (name == "~" || name.starts_with("~/")) name.replace(0, 1, homeFolder());
  // From "/srv/data", ".." normalizes to "/srv/", whose last slash is then removed by taking the
  // parent. An empty name gives the shown folder itself in the same way. The root keeps its slash.
  fs::path p = (fs::path(folder_) / name).lexically_normal();
  return p.has_filename() || p == p.root_path() ? p : p.parent_path();
}

bool CFileDialog::OpenFolder(std::string_view folder) {
  // Worked out first, as a copy: the argument may be a view of a name in entries_ or places_,
  // which are refilled below. If the path is no folder, nothing has changed yet.
  std::string path = fullPath(std::string(folder));
  if (!isFolder(path)) return false;
  folder_ = path;
  showFolders();
  showFiles();
  // The name in the field now means a file in the new folder: "a.rpt" moves from "/srv/x/a.rpt" to
  // "/srv/y/a.rpt".
  if (CWnd* w = GetDlgItem(kName)) path_ = firstOf(namedFiles(), fullPath(w->GetWindowText()));
  OnFolderChange();
  return true;
}

// To the nearest folder that is still there.
void CFileDialog::goUp() {
  fs::path folder = folder_;
  do {
    // If "/a/b" has gone while "/a/b/c" was shown, it fails and "/a" is tried next. The root has
    // no relative part, so the loop ends there even if it can't be opened.
    folder = folder.parent_path();
  } while (!OpenFolder(folder.string()) && folder.has_relative_path());
}

// The folders down to the one that is shown, and the user's own places.
void CFileDialog::showFolders() {
  places_.clear();
  // "/srv/data" gives "/", "/srv", "/srv/data", the shown folder last.
  for (fs::path p = folder_;; p = p.parent_path()) {
    places_.insert(places_.begin(), p);
    if (p == p.root_path()) break;
  }
  // Taken before the user's own places are appended, so it marks the shown folder. It is 0 at the
  // root, where the Up button is disabled.
  int current = int(places_.size()) - 1;
  for (auto& f :
       {homeFolder(), specialFolder(SpecialFolder::Desktop), specialFolder(SpecialFolder::Documents)})
    if (isFolder(f) && std::ranges::find(places_, f) == places_.end()) places_.push_back(f);
  auto* list = item<CComboBox>(kLookIn);
  list->ResetContent();
  for (auto& p : places_) list->AddString(repairText(p));
  list->SetCurSel(current);
  item<CToolBarCtrl>(kTools)->EnableButton(kUp, current > 0);
}

// A pattern may also tell how a file begins, whatever its name is: "*.db;begins:SQLite format 3".
static bool beginsAsPatternSays(const fs::path& file, std::string_view patterns) {
  constexpr std::string_view kMark = "begins:";
  const size_t mark = patterns.find(kMark);
  std::error_code error;
  if (mark == patterns.npos || !fs::is_regular_file(file, error)) return false;  // Nobody waits for a pipe.
  // In "*.db;begins:SQLite format 3" the mark is at 5 and the bytes run from 12 to the next
  // semicolon or the end. A file shorter than that fails the read and does not match.
  std::string_view beginning = patterns.substr(mark + kMark.size());
  beginning = beginning.substr(0, beginning.find(';'));
  std::string bytes(beginning.size(), 0);
  return std::ifstream(file, std::ios::binary).read(bytes.data(), std::streamsize(bytes.size())) &&
         bytes == beginning;
}

void CFileDialog::showFiles() {
  // A filterIndex of 0 or less counts as the first filter; one past the last shows everything, as
  // does a dialog without filters.
  size_t type = size_t(std::max(0, filterIndex - 1));
  std::string patterns = !pattern_.empty()        ? pattern_
                         : type < filters_.size() ? filters_[type].patterns
                                                  : "*";
  entries_.clear();
  for (auto& name : filesIn(folder_, "*")) {
    const fs::path path = fs::path(folder_) / name;
    // Names with a leading dot are left out, and so are those whose status can't be read. A folder
    // dialog lists folders only.
    auto s = name[0] == '.' ? std::nullopt : fileStatus(path.string());
    if (s && (s->isFolder || (template_ == kFileDialog &&
                              (matchesAnyPattern(name, patterns) || beginsAsPatternSays(path, patterns)))))
      entries_.push_back({name, s->isFolder, s->size, s->modified});
  }
  // Folders come first, then names in the user's language without regard to case. Names that
  // compare equal keep the order in which they were read.
  std::ranges::stable_sort(entries_, [](const Entry& a, const Entry& b) {
    if (a.isFolder != b.isFolder) return a.isFolder;
    return CompareString(LOCALE_USER_DEFAULT, NORM_IGNORECASE, a.name, b.name) < 0;
  });
  auto* list = item<CListCtrl>(kList);
  list->SetRedraw(false);
  list->DeleteAllItems();
  for (int i = 0; auto& e : entries_) {
    list->InsertItem(i, repairText(e.name), !e.isFolder);
    // Rounds up: 1 byte shows as 1 KB, 1024 as 1 KB, 1025 as 2 KB, and an empty file as 0 KB.
    if (!e.isFolder) list->SetItemText(i, 1, std::to_string((e.size + 1023) / 1024) + " KB");
    if (auto t = localTime(FILETIME(e.modified)); t && template_ == kFileDialog)
      list->SetItemText(i, 2,
                        GetDateFormat(LOCALE_USER_DEFAULT, *t).value_or("") + " " +
                            GetTimeFormat(LOCALE_USER_DEFAULT, *t).value_or(""));
    ++i;
  }
  list->SetRedraw(true);
}

// With several rows selected this is the first. Null means that none is.
const CFileDialog::Entry* CFileDialog::selected() const {
  int row = item<CListCtrl>(kList)->GetNextItem(-1, LVNI_SELECTED);
  return row >= 0 && row < int(entries_.size()) ? &entries_[size_t(row)] : nullptr;
}

std::vector<std::string> CFileDialog::selectedFiles() const {
  std::vector<std::string> names;
  const auto* list = item<CListCtrl>(kList);
  for (int row = -1; (row = list->GetNextItem(row, LVNI_SELECTED)) >= 0 && row < int(entries_.size());)
    if (!entries_[size_t(row)].isFolder) names.push_back(entries_[size_t(row)].name);
  return names;
}

// The full paths when the name field holds names between quotes; otherwise none. A selected name may itself
// hold a quote.
std::vector<std::string> CFileDialog::namedFiles() const {
  const std::string text = GetDlgItem(kName)->GetWindowText();
  if (!(flags_ & OFN_ALLOWMULTISELECT) || !text.starts_with('"')) return {};
  std::vector<std::string> names = selectedFiles();
  // If the field still holds what nameSelected wrote, the selected names are used as they are,
  // because splitting would cut a name that contains a quote. Text typed by hand is split.
  if (text != quotedNames(names)) names = splitQuotedNames(text);
  for (std::string& name : names) name = fullPath(name);
  return names;
}

void CFileDialog::nameSelected() {
  CWnd* const field = GetDlgItem(kName);
  // Folders are not counted, so selecting one leaves the typed name alone. The changed field then
  // updates path_ through EN_CHANGE.
  const std::vector<std::string> names = selectedFiles();
  if (field && !names.empty())
    field->SetWindowText(names.size() == 1 ? repairText(names.front()) : quotedNames(names));
}

void CFileDialog::makeFolder() {
  std::string name = text(textId::newFolder), free = name;
  // If the plain name is taken, " 2" is appended, then " 3", until nothing has that name.
  for (int i = 2; fileExists(fullPath(free)) || isFolder(fullPath(free)); ++i)
    free = name + " " + std::to_string(i);
  std::error_code error;
  if (!fs::create_directory(fullPath(free), error)) return MessageBeep();
  showFiles();
  // The row is looked up after the refill, since sorting decides where the new folder stands. The
  // edited label comes back through rename.
  auto row = std::ranges::find(entries_, free, &Entry::name);
  if (row == entries_.end()) return;
  item<CListCtrl>(kList)->SetFocus();
  item<CListCtrl>(kList)->EditLabel(int(row - entries_.begin()));
}
// The answer to LVN_ENDLABELEDIT.
intptr_t CFileDialog::rename(int row, const std::string& name) {
  // Returns 1 to accept the new label and 0 to refuse it. A slash would move the file to another
  // folder.
  if (row < 0 || row >= int(entries_.size()) || name.empty() || name.find('/') != name.npos) return 0;
  std::string to = fullPath(name), from = (fs::path(folder_) / entries_[size_t(row)].name).string();
  if (to == from) return 1;
  std::error_code error;
  // Renaming onto an existing file could replace it, so it is not tried then.
  if (!fileStatus(to)) fs::rename(from, to, error);
  // The file still has its old name: the new one is taken, or the system has refused it.
  if (fileStatus(from)) {
    ask(textId::nameRefused, name, MB_ICONEXCLAMATION);
    return 0;
  }
  CWnd* const field = GetDlgItem(kName);
  // Must be asked before the entry changes, as it compares the field with the old name.
  const bool wasNamed = field && field->GetWindowText() == repairText(entries_[size_t(row)].name);
  entries_[size_t(row)].name = name;
  if (wasNamed) field->SetWindowText(name);
  return 1;
}

// ---- the choice

int CFileDialog::ask(uint32_t id, const std::string& path, uint32_t style) {
  // Without the text, the message is the path alone.
  std::string message = LoadString(id).value_or("%s");
  if (size_t at = message.find("%s"); at != message.npos) message.replace(at, 2, repairText(path));
  return MessageBox(this, message, GetWindowText(), style);
}
bool CFileDialog::mayTake(const std::string& path) {
  if (!fileStatus(path)) {
    // Either flag demands an existing folder for a new name. The file itself must exist only when
    // opening.
    if (flags_ & (OFN_PATHMUSTEXIST | OFN_FILEMUSTEXIST) && !isFolder(fs::path(path).parent_path())) {
      ask(textId::namedPathNotFound, path, MB_ICONEXCLAMATION);
      return false;
    }
    if (open_ && flags_ & OFN_FILEMUSTEXIST) {
      ask(textId::namedFileNotFound, path, MB_ICONEXCLAMATION);
      return false;
    }
    return true;
  }
  // An existing file needs a question only when saving with OFN_OVERWRITEPROMPT, and No is the
  // default button.
  return open_ || !(flags_ & OFN_OVERWRITEPROMPT) ||
         ask(textId::askReplaceFile, path, MB_YESNO | MB_DEFBUTTON2 | MB_ICONEXCLAMATION) == IDYES;
}

void CFileDialog::OnOK() {
  CWnd* field = GetDlgItem(kName);
  std::string name = field->GetWindowText();
  const Entry* entry = selected();
  // A selected folder is opened when no name was typed or the list has the focus. Otherwise the
  // typed name counts.
  if (entry && entry->isFolder && (name.empty() || GetFocus() == GetDlgItem(kList)))
    return void(OpenFolder(entry->name));
  if (name.empty()) return field->SetFocus();
  if (const std::vector<std::string> several = namedFiles(); !several.empty()) return choose(several);
  if (isPattern(name, open_) && !fileStatus(fullPath(name))) {  // "Why?.txt" may also be a file's name.
    pattern_ = name;
    showFiles();
    // The whole pattern is selected, so the next key replaces it.
    return void(field->SendMessage(EM_SETSEL, 0, -1));
  }
  if (OpenFolder(name)) return field->SetWindowText("");
  choose({fullPath(name)});
}

void CFileDialog::choose(std::vector<std::string> paths) {
  for (std::string& path : paths) {
    // With the extension "rpt", a new "Sales 08.2026" becomes "Sales 08.2026.rpt". An existing
    // file keeps its name as it is. This precedes mayTake so that the final name is the one
    // checked.
    if (!extension_.empty() && !hasExtension(path) && !fileStatus(path)) path += "." + extension_;
    // One refusal keeps the dialog open, with path_ and paths_ as they were.
    if (!mayTake(path)) return;
  }
  // Set before OnFileNameOK, whose handler may read GetPathName.
  path_ = paths.front();
  paths_ = std::move(paths);
  if (OnFileNameOK() || !*this) return;  // The handler may have closed the dialog.
  keepLastFolder(fs::path(path_).parent_path());
  EndDialog(IDOK);
}

intptr_t CFileDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case WM_SIZE:
    case WM_SHOWWINDOW:
      // The layout runs between the two steps, and the columns are fitted last because they depend
      // on the list's final width.
      widenList();
      CDialog::OnMessage(m);
      narrowList();
      fitColumns();
      return 0;
    case command(kUp): goUp(); return 0;
    case command(kNewFolder): makeFolder(); return 0;
    case command(kAsList): GetDlgItem(kList)->ModifyStyle(LVS_TYPEMASK, LVS_LIST); return 0;
    case command(kDetails): GetDlgItem(kList)->ModifyStyle(LVS_TYPEMASK, LVS_REPORT); return 0;
    case command(kLookIn, CBN_SELCHANGE):
      // If the chosen place has gone, refilling the box selects the shown folder again.
      if (!OpenFolder(places_[size_t(item<CComboBox>(kLookIn)->GetCurSel())])) showFolders();
      return 0;
    case command(kType, CBN_SELCHANGE):
      filterIndex = item<CComboBox>(kType)->GetCurSel() + 1;
      // A typed pattern would go before the filter just chosen.
      pattern_.clear();
      showFiles();
      OnTypeChange();
      return 0;
    case command(kName, EN_CHANGE):
      if (folder_.empty()) return 0;  // the dialog itself, at the start
      path_ = firstOf(namedFiles(), fullPath(GetDlgItem(kName)->GetWindowText()));
      OnFileNameChange();
      return 0;
    case notify(kList, LVN_ITEMCHANGED): nameSelected(); return 0;
    case notify(kList, NM_DBLCLK):
      if (auto* e = selected(); e && e->isFolder) {
        OpenFolder(e->name);
      } else if (e) {  // Another name may have been typed since it was selected.
        GetDlgItem(kName)->SetWindowText(repairText(e->name));
        OnOK();
      }
      return 0;
    case notify(kList, LVN_ENDLABELEDIT): {
      auto* label = reinterpret_cast<NMLVDISPINFO*>(m.lParam);
      // A cancelled edit and a refused name both answer 0, and the old label stays.
      return label->cancelled ? 0 : rename(label->item.item, label->item.text);
    }
  }
  return CDialog::OnMessage(m);
}

// ---- folders

CFolderDialog::CFolderDialog(std::string_view initial, CWnd* parent) : CFileDialog(kFolderDialog, parent) {
  // path_ is empty and the last folder is not consulted here, so begin() tries this one first.
  initialFolder = initial;
}
void CFolderDialog::OnOK() {
  const Entry* e = selected();
  // Without a selection the shown folder is the answer. Joining an empty name adds the slash:
  // "/srv/data" becomes "/srv/data/". choose is not involved, so the last folder for files is not
  // changed.
  path_ = (fs::path(folder_) / (e ? e->name : "") / "").string();
  if (!OnFileNameOK()) EndDialog(IDOK);
}

}  // namespace vr
