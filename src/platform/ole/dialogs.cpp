/*
 * Lets a person choose an object to insert, and brings a document's automatic links up to date.
 * The insert dialog moves its controls' state into members through DoDataExchange, and CreateItem
 * later makes the item from those members alone. The update dialog collects its links when it is
 * constructed and handles one for each posted message, so that its window stays responsive between
 * them. Both that message and the loop for the case without a window go through updateNext().
 */
#include "platform/ole/dialogs.h"

#include <QFileDialog>

#include "dialogs/other-programs.h"
#include "platform/com/class_factory.h"
#include "platform/system/registry.h"
#include "platform/window/controls.h"
#include "platform/window/data_exchange.h"
#include "platform/window/internal.h"
#include "platform/window/qt.h"
#include "platform/window/range_controls.h"

namespace vr {
namespace {

using insertObjectDialog::kBrowse, insertObjectDialog::kClasses, insertObjectDialog::kFromFile,
    insertObjectDialog::kLink, insertObjectDialog::kNewObject, insertObjectDialog::kPath;
using updateLinksDialog::kProgress, updateLinksDialog::kSource;
constexpr uint32_t kNextLink = WM_APP;

}  // namespace

std::vector<ObjectClass> insertableClasses() {
  std::vector<ObjectClass> all;
  for (const std::string& progId : registryKeys(HKEY_CLASSES_ROOT, "")) {
    if (!registryKeyExists(HKEY_CLASSES_ROOT, progId + "\\Insertable")) continue;
    // A class without a text of its own is listed under its progId.
    ObjectClass c{{}, registryText(HKEY_CLASSES_ROOT, progId, "").value_or(progId), progId};
    ComPtr<IClassFactory> factory;
    if (succeeded(CLSIDFromProgID(progId, &c.clsid)) &&
        succeeded(CoGetClassObject(c.clsid, IClassFactory::iid, factory.outVoid())))
      all.push_back(std::move(c));
  }
  return all;
}

COleInsertDialog::COleInsertDialog(CWnd* parent)
    : CDialog(insertObjectDialog::kTemplate, parent), classes_(insertableClasses()) {
  // 0 stands for the first radio button, kNewObject, and 1 for the file. Without classes the file
  // is the only choice left, for OnInitDialog disables the other button.
  fromFile_ = classes_.empty();
}

intptr_t COleInsertDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kNewObject):
    case command(kFromFile):
    case command(kPath, EN_CHANGE): enable(); return 0;
    case command(kBrowse): browse(); return 0;
    case command(kClasses, LBN_DBLCLK): OnOK(); return 0;
  }
  return CDialog::OnMessage(m);
}

bool COleInsertDialog::OnInitDialog() {
  // The list must keep the order of classes_, because CreateItem uses the chosen row as an index
  // into it.
  for (const ObjectClass& c : classes_) item<CListBox>(kClasses)->AddString(c.userType);
  GetDlgItem(kNewObject)->EnableWindow(!classes_.empty());
  bool focus = CDialog::OnInitDialog();
  enable();
  return focus;
}

void COleInsertDialog::DoDataExchange(CDataExchange& x) {
  DDX_Radio(x, kNewObject, fromFile_);
  DDX_LBIndex(x, kClasses, class_);
  DDX_Text(x, kPath, path_);
  DDX_Check(x, kLink, link_);
}

// Run at the start and whenever a radio button or the path changes. OK is open for a new object,
// but for a file only once the path is not empty.
void COleInsertDialog::enable() {
  bool file = item<CButton>(kFromFile)->GetCheck();
  GetDlgItem(kClasses)->EnableWindow(!file);
  for (uint16_t id : {kPath, kBrowse, kLink}) GetDlgItem(id)->EnableWindow(file);
  GetDlgItem(IDOK)->EnableWindow(!file || !GetDlgItem(kPath)->GetWindowText().empty());
}

void COleInsertDialog::browse() {
  QString path = QFileDialog::getOpenFileName(widgetOf(*this));
  if (!path.isEmpty()) GetDlgItem(kPath)->SetWindowText(fromQt(path));
}

bool COleInsertDialog::CreateItem(COleClientItem& to) const {
  if (fromFile_) return link_ ? to.CreateLinkFromFile(path_) : to.CreateFromFile(path_);
  // Without a valid row, such as -1 for no selection, the item is not touched and the answer is
  // false.
  return class_ >= 0 && size_t(class_) < classes_.size() && to.CreateNewItem(classes_[size_t(class_)].clsid);
}

COleUpdateDialog::COleUpdateDialog(COleDocument& document, CWnd* parent)
    : CDialog(updateLinksDialog::kTemplate, parent), document_(document) {
  for (COleClientItem* item : document.items())
    if (item->GetLink() && item->GetLink()->update == OLEUPDATE_ALWAYS) links_.push_back(item);
}

int COleUpdateDialog::DoModal() {
  if (links_.empty()) return IDOK;
  int result = CDialog::DoModal();
  // OnInitDialog sets opened_. If it never ran there was no window to receive kNextLink, so the
  // links are updated right here.
  if (opened_) return result;
  while (updateNext()) {  // nobody could be shown anything
  }
  return IDOK;
}

bool COleUpdateDialog::OnInitDialog() {
  opened_ = true;
  item<CProgressCtrl>(kProgress)->SetRange32(0, int(links_.size()));
  PostMessage(kNextLink);
  return CDialog::OnInitDialog();
}

intptr_t COleUpdateDialog::OnMessage(const Msg& m) {
  if (m.id != kNextLink) return CDialog::OnMessage(m);
  if (updateNext())
    PostMessage(kNextLink);  // between two links a person can stop it
  else
    EndDialog(IDOK);
  return 0;
}

// One step: takes the next link and moves done_ on before updating it, so a link that fails is not
// tried again. With three links it answers true three times, then false.
bool COleUpdateDialog::updateNext() {
  if (done_ == links_.size()) return false;
  COleClientItem* link = links_[done_++];
  const auto& items = document_.items();
  // The pointer may be stale, so it is only compared with the document's items until it is found
  // there.
  if (std::find(items.begin(), items.end(), link) == items.end()) return true;  // deleted meanwhile
  if (*this) {
    GetDlgItem(kSource)->SetWindowText(link->GetLink()->displayName());
    UpdateWindow();
  }
  static_cast<void>(UpdateLink(*link));
  // The window is tested again, since it may have gone while the link was updated.
  if (*this) item<CProgressCtrl>(kProgress)->SetPos(int(done_));
  return true;
}

HRESULT COleUpdateDialog::UpdateLink(COleClientItem& item) {
  item.UpdateLink();
  return item.GetLastStatus();
}

}  // namespace vr
