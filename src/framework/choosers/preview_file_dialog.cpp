/*
 * Extends the common file dialog with a bar of places, a preview pane that shares the list's room,
 * and a second view for web folders. DoModal resets the state and picks the template, OnInitDone
 * then adds the controls, and OnMessage handles their commands before the base class gets the
 * rest. The flags previewOn_ and webViewOn_ say what is shown, and opening the web folders ends
 * the preview. While webViewOn_ is set, OK and "up one level" go to the web pane, and path_ is put
 * together from the pane's folder and the name field.
 */
#include "framework/choosers/preview_file_dialog.h"

#include <algorithm>

#include "dialogs/files.h"
#include "framework/app/message.h"
#include "platform/draw/dc.h"
#include "platform/system/file.h"
#include "platform/system/program.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "platform/window/picture.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kWebFoldersCommand = 10006;
constexpr Size kPlaceIcon{32, 32}, kLeastPlaceButton{83, 52};
constexpr int kAroundPlaceLabel = 8;  // pixels

struct FilePlace {
  uint32_t bit;
  uint16_t command;
  uint32_t label;
  std::string_view icon;
  std::optional<SpecialFolder> folder;  // The web folders have none.

  bool isOffered(uint32_t places) const {
    // The bit is tested first: with places 15 the web folders, bit 16, drop out before anything
    // looks for mounts.
    return places & bit && (folder ? !specialFolder(*folder).empty() : WebFoldersAvailable());
  }
};
// The buttons follow this order. The commands must differ, because OnPlace finds the place by its
// command.
constexpr FilePlace kFilePlaces[] = {
    {QMPreviewFileDialog::kHistory, 10002, textId::historyFolder, "16842", SpecialFolder::Recent},
    {QMPreviewFileDialog::kDesktop, 10003, textId::desktopFolder, "16839", SpecialFolder::Desktop},
    {QMPreviewFileDialog::kDocuments, 10004, textId::myDocumentsFolder, "16843", SpecialFolder::Documents},
    {QMPreviewFileDialog::kFavorites, 10005, textId::favoritesFolder, "16840", SpecialFolder::Favorites},
    {QMPreviewFileDialog::kWebFolders, kWebFoldersCommand, textId::webFolders, "16844", std::nullopt},
};

struct PreviewButton {
  uint16_t command;
  std::string_view picture;
  uint32_t tip;
};
constexpr PreviewButton kPreviewButtons[] = {
    {QMPreviewFileDialog::kViewProperties, "4363", textId::showProperties},
    {QMPreviewFileDialog::kViewPreview, "4364", textId::showPreview},
};

// Whether the name says itself where the file lies, and so leads out of the web folders.
bool namesOwnPlace(std::string_view name) {
  return name.starts_with('/') || name == "~" || name.starts_with("~/");
}

}  // namespace

QMPreviewFileDialog::QMPreviewFileDialog(bool open, std::string_view extension, std::string_view fileName,
                                         uint32_t flags, std::string_view filter, CWnd* parent,
                                         uint32_t places)
    : CFileDialog(open, extension, fileName, flags | OFN_FILEMUSTEXIST | OFN_PATHMUSTEXIST, filter, parent),
      places_(places) {}

int QMPreviewFileDialog::DoModal() {
  const bool hasPlaces =
      std::ranges::any_of(kFilePlaces, [&](auto& place) { return place.isOffered(places_); });
  // With 0 no template of its own is asked for, so the methods test GetDlgItem(kPlacesBar) before
  // they use the bar.
  templateOfOwn = hasPlaces ? filePlaces::kTemplate : 0;
  // The same object can be run again, so what the last run left is cleared. Without a pane,
  // OpenWebFolder makes a new one for the new window.
  currentPlace_ = 0;
  previewOn_ = false;
  webViewOn_ = false;
  webPane_.reset();
  return CFileDialog::DoModal();
}

void QMPreviewFileDialog::OnInitDone() {
  preview_.Create(WS_CHILD, {}, this, kPreviewPane);
  preview_.ShowWindow(SW_HIDE);
  addPreviewButtons();
  if (GetDlgItem(kPlacesBar)) AddPlaces();
  OnBeforeLayout();
}

intptr_t QMPreviewFileDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kUp):
      // False means that the dialog's own folders are shown, and then the base class has to go up.
      if (OnUpOneLevel()) return 0;
      break;
    // List and details do not return, so the base class gets these commands as well.
    case command(kAsList): OnViewList(); break;
    case command(kDetails): OnViewDetails(); break;
    case command(kViewProperties): OnViewProperties(); return 0;
    case command(kViewPreview): OnViewPreview(); return 0;
    case notify(kPlacesBar, NM_CUSTOMDRAW): return drawPlacesBar(*reinterpret_cast<NMCUSTOMDRAW*>(m.lParam));
    case WM_SHOWWINDOW: fitPlaceButtons(); break;
  }
  // The comparison holds for a click on any button.
  if (m.key() == command(uint16_t(m.wParam)) && OnPlace(m.control())) return 0;
  return CFileDialog::OnMessage(m);
}

void QMPreviewFileDialog::OnFolderChange() {
  // The name is then handled as changed too, because the same name now stands for another path.
  markPlaceOfFolder();
  OnFileNameChange();
}

void QMPreviewFileDialog::OnFileNameChange() {
  // The pane's path ends with a slash: a folder at /m/sub and the name x.rpt give "/m/sub/x.rpt".
  // At the root it is empty, and path_ is the bare name.
  if (webViewOn_) path_ = webPane_->GetList().GetCurrentPath() + GetDlgItem(kName)->GetWindowText();
  if (previewOn_) preview_.SetFile(GetPathName());
}

void QMPreviewFileDialog::OnTypeChange() {
  // filterIndex counts from 1 and the list from 0. A filterIndex of 0 becomes -1, which the list
  // takes as no filter.
  if (webPane_) webPane_->GetList().SetFilterIndex(filterIndex - 1);
}

void QMPreviewFileDialog::OnOK() {
  if (!OnParentOK()) CFileDialog::OnOK();
}

// ---- The bar of places

void QMPreviewFileDialog::AddPlaces() {
  CToolBarCtrl& places = bar(kPlacesBar);
  CImageList icons(kPlaceIcon);
  Size button = kLeastPlaceButton;
  for (const FilePlace& place : kFilePlaces) {
    if (!place.isOffered(places_)) continue;
    const std::optional<Bitmap> icon = LoadBitmap(place.icon, FileKind::Icon);
    const std::string label = resourceText(place.label);
    places.AddButton({.image = icon ? icons.Add(*icon) : -1,
                      .command = place.command,
                      .state = TBSTATE_ENABLED | TBSTATE_WRAP,
                      .text = label});
    // The widest label decides for the whole bar: 90 pixels make the buttons 98 wide, while 60
    // make 68 and leave the least width of 83.
    button.cx = std::max(button.cx, textWidthIn(places, label) + kAroundPlaceLabel);
  }
  places.SetImageList(icons);
  // The greatest size covers the whole column, so its height is divided by the number of buttons:
  // 300 for 5 gives 60. The lower bound of 1 avoids a division by zero on an empty bar.
  button.cy = std::max(button.cy, places.GetMaxSize().cy / std::max(places.GetButtonCount(), 1));
  places.SetButtonSize(button);
}

// The layout has made the bar at least as wide as its buttons.
void QMPreviewFileDialog::fitPlaceButtons() {
  Rect button;
  // The height that AddPlaces settled is read back from the first button, and just the width
  // changes.
  if (GetDlgItem(kPlacesBar) && bar(kPlacesBar).GetItemRect(0, button))
    bar(kPlacesBar).SetButtonSize({bar(kPlacesBar).GetClientRect().width(), button.height()});
}

intptr_t QMPreviewFileDialog::drawPlacesBar(NMCUSTOMDRAW& draw) {
  if (draw.drawStage == CDDS_PREPAINT) {
    draw.dc->FillSolidRect(draw.box, GetSysColor(COLOR_BTNSHADOW));
    // This answer makes the bar ask again for each button, and those later calls set the white
    // text. CDRF_NEWFONT tells the bar to use the changed colour.
    return CDRF_NOTIFYITEMDRAW;
  }
  draw.text = rgb(255, 255, 255);
  return CDRF_NEWFONT;
}

// False: the command is none of a place.
bool QMPreviewFileDialog::OnPlace(uint16_t command) {
  auto place = std::ranges::find(kFilePlaces, command, &FilePlace::command);
  if (place == std::end(kFilePlaces) || !GetDlgItem(kPlacesBar)) return false;
  if (!place->folder) {
    // There is no comparison with the current place here, so a click while the web folders are
    // shown leads back to their root.
    OpenWebFolder();
  } else if (command != currentPlace_) {
    // A click on the place that is already marked does not get here, but still counts as handled.
    // The mark moves only if the folder could be opened.
    leaveWebFolders();
    if (OpenFolder(specialFolder(*place->folder))) SetCurrentPlace(command);
  }
  return true;
}

void QMPreviewFileDialog::SetCurrentPlace(uint16_t command) {
  if (!GetDlgItem(kPlacesBar)) return;
  // The old mark goes before the new one is set, so marking the same place twice leaves it
  // checked. The command 0 belongs to none of the places, and then just the old mark goes.
  bar(kPlacesBar).CheckButton(std::exchange(currentPlace_, command), false);
  bar(kPlacesBar).CheckButton(command);
}

void QMPreviewFileDialog::markPlaceOfFolder() {
  // The web folders are passed over, as they have no folder to compare. If two places share a
  // folder, the first in the table gets the mark.
  auto place = std::ranges::find_if(kFilePlaces, [&](const FilePlace& p) {
    return p.folder && p.isOffered(places_) && sameFile(specialFolder(*p.folder), GetFolderPath());
  });
  SetCurrentPlace(place == std::end(kFilePlaces) ? 0 : place->command);
}

// ---- The preview

// The buttons for previews are one choice with those for list and details.
void QMPreviewFileDialog::addPreviewButtons() {
  CImageList images = bar(kTools).GetImageList();
  for (const PreviewButton& button : kPreviewButtons) {
    const std::optional<Bitmap> picture = LoadBitmap(button.picture);
    bar(kTools).AddButton({.image = picture ? images.Add(*picture) : -1,
                           .command = button.command,
                           .style = TBSTYLE_CHECKGROUP,
                           .tip = resourceText(button.tip)});
  }
}

void QMPreviewFileDialog::OnViewList() {
  if (webPane_) webPane_->SetListStyle();
  hidePreview();
}

void QMPreviewFileDialog::OnViewDetails() {
  if (webPane_) webPane_->SetDetailsStyle();
  hidePreview();
}

void QMPreviewFileDialog::showPreview(QMFilePreview::Mode mode) {
  // UpdateListLayout reads this flag, so it is set before that call.
  previewOn_ = true;
  bar(kTools).CheckButton(mode == QMFilePreview::Mode::Properties ? kViewProperties : kViewPreview);
  GetDlgItem(kList)->ModifyStyle(LVS_TYPEMASK, LVS_LIST);  // Half the room is too little for columns.
  UpdateListLayout();
  preview_.SetMode(mode);
  preview_.SetFile(GetPathName());
}

void QMPreviewFileDialog::hidePreview() {
  previewOn_ = false;
  UpdateListLayout();
  // From here on OnFileNameChange passes no names to the pane, which would otherwise keep the last
  // one.
  preview_.SetFile({});
}

void QMPreviewFileDialog::UpdateListLayout() {
  ShareListWith(previewOn_ ? &preview_ : nullptr);
  preview_.ShowWindow(previewOn_ ? SW_SHOWNA : SW_HIDE);
}

// ---- Web folders

void QMPreviewFileDialog::OpenWebFolder() {
  // Checking the list button and calling OnViewList does what a click on it would, so a pane made
  // after a preview starts as a list.
  if (previewOn_) {
    bar(kTools).CheckButton(kAsList);
    OnViewList();
  }
  if (webPane_) {
    webPane_->GetList().ShowRoot();
  } else {
    auto pane = std::make_unique<QMWebFolderPane>();
    // Create hands the style on to the new list, so it is chosen before.
    if (bar(kTools).GetState(kDetails) & TBSTATE_CHECKED) pane->SetDetailsStyle();
    // On failure the dialog's own view stays. webPane_ is set after success, because other methods
    // take a pane that is there for a finished one.
    if (!pane->Create(*this, patternsOfFilters(), filterIndex - 1)) return;
    webPane_ = std::move(pane);
  }
  webViewOn_ = true;
  SetCurrentPlace(kWebFoldersCommand);
  ShowFolderView();
}

void QMPreviewFileDialog::leaveWebFolders() {
  // Outside the web view this does nothing. The flag is cleared first because ShowFolderView reads
  // it.
  if (!std::exchange(webViewOn_, false)) return;
  ShowFolderView();
  markPlaceOfFolder();
}

void QMPreviewFileDialog::ShowFolderView() {
  // The buttons are enabled as the dialog's own folders need them, and in the web view
  // DisableToolBarButtons then takes most of them back. The order matters.
  for (uint16_t button : std::initializer_list<uint16_t>{kNewFolder, kViewProperties, kViewPreview})
    bar(kTools).EnableButton(button);
  bar(kTools).EnableButton(kUp, GetFolderPath() != "/");
  if (webPane_) webPane_->Show(webViewOn_);
  if (webViewOn_) webPane_->DisableToolBarButtons();
}

bool QMPreviewFileDialog::OnUpOneLevel() {
  if (webViewOn_) webPane_->UpOneLevel();
  // True even at the root of the web folders, where there is nowhere to go, so the base class does
  // not move its hidden list instead.
  return webViewOn_;
}

bool QMPreviewFileDialog::OnParentOK() {
  if (!webViewOn_) return false;
  QMWebFolderList& list = webPane_->GetList();
  const std::string typed = GetDlgItem(kName)->GetWindowText();
  QMShellFolderNode* selected = list.GetSelectedEntry();
  // A selected folder is opened if the name field is empty or the list has the focus. Otherwise
  // the typed name counts.
  if (selected && selected->isFolder && (typed.empty() || GetFocus() == &list)) {
    list.Navigate(*selected);
    return true;
  }
  if (namesOwnPlace(typed) && !list.FindEntry(typed)) {
    leaveWebFolders();
    return false;
  }
  takeWebName(typed);
  // True even if the name was refused, so the base class does not try it and the user can correct
  // it.
  return true;
}

bool QMPreviewFileDialog::goToWebFolder(std::string_view name) {
  // An empty name and "." stay where they are and count as success, so "a//b" and "a/./b" lead to
  // the same folder as "a/b". At the root ".." succeeds without moving.
  if (name == "..") webPane_->UpOneLevel();
  return name.empty() || name == "." || name == ".." || webPane_->OpenFolder(name);
}

// Goes through the folders that the name begins with. What is left names the file. Entries that are there may
// have any character in their names.
void QMPreviewFileDialog::takeWebName(const std::string& typed) {
  CWnd& field = *GetDlgItem(kName);
  const QMWebFolderList& list = webPane_->GetList();
  std::string name = typed;
  // "a/b/x.rpt" opens a and leaves "b/x.rpt", then opens b and leaves "x.rpt". If b cannot be
  // opened, a stays open and the field keeps "b/x.rpt", while the message names the whole path.
  for (size_t end; !list.FindEntry(name) && (end = name.find_first_of("/\\")) != name.npos;) {
    if (!goToWebFolder(name.substr(0, end))) return refusePath(typed);
    name.erase(0, end + 1);
    field.SetWindowText(name);
  }
  // The rest can be a folder too, or empty after a slash at the end. Then the field is cleared and
  // no file is chosen.
  if (goToWebFolder(name)) return field.SetWindowText("");

  const QMShellFolderNode& folder = list.GetCurrentFolder();
  const QMShellFolderNode* entry = list.FindEntry(name);
  // The root holds mounts and no files, so a file cannot be named there. An entry that is a folder
  // gets here when OpenFolder did not manage to open that name.
  if (!folder.parent || (entry && entry->isFolder)) return refusePath(typed);
  if (!entry && name.find('*') != name.npos) return MessageBeep();
  // An entry gives its own path, because the typed name may be just the repaired form of the real
  // one.
  choose({entry ? entry->path : folder.path + "/" + name});
}

void QMPreviewFileDialog::refusePath(const std::string& name) {
  ask(textId::namedPathNotFound, name, MB_ICONEXCLAMATION);
}

}  // namespace vr
