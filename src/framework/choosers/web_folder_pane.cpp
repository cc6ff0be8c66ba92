/*
 * Lists the mounted web folders over the list of a file dialog. The pane creates the list and a
 * disabled combo box, and swaps both with the dialog's own controls. The list points to the
 * current node of a tree that starts at root_. Moves go through Navigate, which reads the folder
 * anew, fills the rows and sets the button for going up. A row keeps the index of its child, so
 * the rows must be filled again whenever the children change.
 */
#include "framework/choosers/web_folder_pane.h"

#include "framework/app/message.h"
#include "platform/base/text.h"
#include "platform/window/application.h"
#include "platform/window/tool_bar.h"
#include "platform/window/wait_cursor.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr int kNameWidth = 130, kAddressWidth = 230;
// The values are positions in the image list, so they follow the order of kWebIcons.
enum WebImage { kWebFolderImage, kWebEntryImage };
constexpr std::string_view kWebIcons[] = {"16844", "16841"};

// Each pixel is the mean of four, weighted by how opaque they are.
Bitmap halved(const Bitmap& icon) {
  // Rounding down keeps 2 * x + 1 and 2 * y + 1 inside the icon. An odd last row or column is left
  // out.
  Bitmap small(icon.width() / 2, icon.height() / 2);
  for (int y = 0; y < small.height(); ++y) {
    for (int x = 0; x < small.width(); ++x) {
      const uint32_t four[] = {icon.row(2 * y)[2 * x], icon.row(2 * y)[2 * x + 1], icon.row(2 * y + 1)[2 * x],
                               icon.row(2 * y + 1)[2 * x + 1]};
      uint32_t opacity = 0;
      for (uint32_t pixel : four) opacity += pixel >> 24;
      // Two opaque pixels and two clear ones add up to 510, which gives an opacity of 127. If both
      // opaque ones have a red of 200, the sum is 102000, and divided by 510 it is 200 again:
      // clear pixels do not darken the edge. With four clear ones the division is skipped.
      uint32_t mean = opacity / 4 << 24;
      for (int shift : {0, 8, 16}) {
        uint32_t sum = 0;
        for (uint32_t pixel : four) sum += (pixel >> shift & 0xFF) * (pixel >> 24);
        if (opacity) mean |= sum / opacity << shift;
      }
      small.row(y)[x] = mean;
    }
  }
  return small;
}

}  // namespace

bool QMWebFolderList::CreateList(CFileDialog& owner, uint32_t viewStyle) {
  owner_ = &owner;
  const uint32_t style = viewStyle | WS_CHILD | WS_TABSTOP | WS_HSCROLL | LVS_SINGLESEL | LVS_SHOWSELALWAYS;
  if (!CreateEx(WS_EX_CLIENTEDGE, windowClass(), {}, style, {}, &owner, kId)) return false;
  SetExtendedStyle(LVS_EX_HEADERDRAGDROP);
  loadImages();
  InsertColumn(0, resourceText(textId::nameColumn), HDF_LEFT, kNameWidth);
  InsertColumn(1, resourceText(textId::internetAddressColumn), HDF_LEFT, kAddressWidth);
  // For a new list this is the root. It comes after the images and columns, which the rows use.
  Navigate(*current_);
  return true;
}

void QMWebFolderList::loadImages() {
  CImageList images(Size{16, 16});
  for (std::string_view name : kWebIcons)
    if (auto icon = LoadBitmap(name, FileKind::Icon)) images.Add(halved(*icon));
  SetImageList(images, LVSIL_SMALL);
}

void QMWebFolderList::fitAddresses() {  // They take what the names and a scroll bar leave.
  // A list 400 wide with a scroll bar of 16 and edges of 2 has room for 380, so names of 130 leave
  // 250 for the addresses. In a narrower one they keep 230.
  const int room = GetWindowRect().width() - GetSystemMetrics(SM_CXVSCROLL) - 2 * GetSystemMetrics(SM_CXEDGE);
  SetColumnWidth(1, std::max(room - GetColumnWidth(0), kAddressWidth));
}

// ---- What is listed

void QMWebFolderList::SetFilters(std::vector<std::string> patterns, int index) {
  // Unlike SetFilterIndex this does not fill the rows, as the pane calls it before the list has
  // its window.
  patterns_ = std::move(patterns);
  filterIndex_ = index;
}

void QMWebFolderList::SetFilterIndex(int index) {
  filterIndex_ = index;
  fill();
}

bool QMWebFolderList::matchesFilter(std::string_view name) const {
  // A negative index becomes a huge size_t, and so it lies outside too.
  return size_t(filterIndex_) >= patterns_.size() || matchesAnyPattern(name, patterns_[size_t(filterIndex_)]);
}

void QMWebFolderList::fill() {
  DeleteAllItems();
  for (size_t i = 0; i < current_->children.size(); ++i) {
    const QMShellFolderNode& child = *current_->children[i];
    // Folders are listed whatever the filter is, or the files below them could not be reached.
    if (!child.isFolder && !matchesFilter(child.name)) continue;
    const int row =
        InsertItem(GetItemCount(), repairText(child.name), child.isFolder ? kWebFolderImage : kWebEntryImage);
    SetItemText(row, 1, repairText(child.address));
    // Rows and children drift apart when the filter leaves something out: if child 1 of three is
    // hidden, row 1 stands for child 2. GetSelectedEntry reads this index back.
    SetItemData(row, i);
  }
}

// ---- Going about

void QMWebFolderList::ShowRoot() {
  Navigate(root_);
}

bool QMWebFolderList::Navigate(QMShellFolderNode& folder) {
  CWaitCursor waiting;
  // On failure nothing has changed yet. On success the folder has new children, and when going up
  // the node in current_ was one of the old ones and is gone. So current_ must be set before
  // anything reads it.
  if (failed(folder.Enumerate())) return false;
  current_ = &folder;
  fill();
  owner_->item<CToolBarCtrl>(CFileDialog::kTools)->EnableButton(CFileDialog::kUp, folder.parent != nullptr);
  return true;
}

bool QMWebFolderList::UpOneLevel() {
  return current_->parent && Navigate(*current_->parent);
}

bool QMWebFolderList::OpenFolder(std::string_view name) {
  if (name.ends_with('/') || name.ends_with('\\')) name.remove_suffix(1);
  const int child = current_->FindChild(name);
  // A file of that name is refused as well, because Enumerate fails for it.
  return child >= 0 && Navigate(*current_->children[size_t(child)]);
}

std::string QMWebFolderList::GetCurrentPath() const {
  return current_->parent ? current_->path + "/" : "";
}

// ---- What the user does

QMShellFolderNode* QMWebFolderList::GetSelectedEntry() const {
  const int row = GetNextItem(-1, LVNI_SELECTED);
  // While fill clears the rows, they still carry indexes into the earlier children, so the index
  // is checked. The node belongs to the tree, and the pointer is good until its parent is read
  // again.
  return row >= 0 && GetItemData(row) < current_->children.size() ? current_->children[GetItemData(row)].get()
                                                                  : nullptr;
}

QMShellFolderNode* QMWebFolderList::FindEntry(std::string_view shownName) const {
  // Two names can look alike once repaired, and FindChild might give the one that is not selected.
  if (QMShellFolderNode* selected = GetSelectedEntry(); selected && repairText(selected->name) == shownName)
    return selected;
  const int child = current_->FindChild(shownName);
  return child < 0 ? nullptr : current_->children[size_t(child)].get();
}

intptr_t QMWebFolderList::OnMessage(const Msg& m) {
  if (m.id == WM_SIZE) fitAddresses();
  return m.id == WM_CONTEXTMENU ? 0 : CListCtrl::OnMessage(m);
}

bool QMWebFolderList::OnChildNotify(const Msg& m, intptr_t& answer) {
  switch (m.key()) {
    case notify(kId, LVN_ITEMCHANGED): OnItemChanged(); return true;
    case notify(kId, NM_DBLCLK): OnDblClk(); return true;
  }
  return CListCtrl::OnChildNotify(m, answer);
}

void QMWebFolderList::OnItemChanged() {
  const QMShellFolderNode* entry = GetSelectedEntry();
  // Selecting a folder, or losing the selection, leaves a typed name as it is.
  if (entry && !entry->isFolder)
    owner_->GetDlgItem(CFileDialog::kName)->SetWindowText(repairText(entry->name));
}

void QMWebFolderList::OnDblClk() {
  QMShellFolderNode* entry = GetSelectedEntry();
  if (!entry) return;
  if (entry->isFolder) {
    Navigate(*entry);
  } else {
    // The field may have been edited since the entry was selected. The click on OK reads it, so
    // the name is put back first.
    OnItemChanged();
    owner_->GetDlgItem(IDOK)->SendMessage(BM_CLICK);
  }
}

// ---- The pane

bool QMWebFolderPane::Create(CFileDialog& owner, std::vector<std::string> patterns, int filterIndex) {
  constexpr uint16_t kViewName = 4353;
  owner_ = &owner;
  list_.SetFilters(std::move(patterns), filterIndex);
  if (!viewName_.CreateEx(0, viewName_.windowClass(), {}, WS_CHILD | WS_DISABLED | CBS_DROPDOWNLIST, {},
                          &owner, kViewName) ||
      !list_.CreateList(owner, viewStyle_))
    return false;
  viewName_.SetCurSel(viewName_.AddString(resourceText(textId::webFolders)));
  owner.PlaceOver(CFileDialog::kLookIn, viewName_);
  owner.PlaceOver(CFileDialog::kList, list_);
  Show(false);
  return true;
}

void QMWebFolderPane::setViewStyle(uint32_t style) {
  // Kept for a list that has yet to be created, which gets it from Create.
  viewStyle_ = style;
  list_.ModifyStyle(LVS_TYPEMASK, style);
}

void QMWebFolderPane::Show(bool shown) {
  viewName_.ShowWindow(shown);
  list_.ShowWindow(shown);
  // The focus moves before the dialog's own list is hidden, so it does not stay on a hidden
  // window.
  if (shown) list_.SetFocus();
  for (uint16_t id : {CFileDialog::kLookIn, CFileDialog::kList}) owner_->GetDlgItem(id)->ShowWindow(!shown);
}

void QMWebFolderPane::DisableToolBarButtons() {
  CToolBarCtrl& tools = *owner_->item<CToolBarCtrl>(CFileDialog::kTools);
  TBBUTTON button;
  // The button for going up is disabled too, until Navigate sets it again. GetButton answers false
  // after the last button and so ends the loop.
  for (int i = 0; tools.GetButton(i, button); ++i)
    if (button.command != CFileDialog::kAsList && button.command != CFileDialog::kDetails)
      tools.EnableButton(button.command, false);
}

}  // namespace vr
