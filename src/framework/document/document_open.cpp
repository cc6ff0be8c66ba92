// How a document gets its storage, and lets go of it.
#include <thread>

#include "framework/base/path.h"
#include "framework/choosers/links_update_dialog.h"
#include "framework/document/document.h"
#include "framework/document/patient_open.h"
#include "platform/storage/edited_root.h"

namespace vr {
namespace {

constexpr uint32_t kReadMode = STGM_TRANSACTED | STGM_SHARE_DENY_NONE | STGM_READ;
constexpr uint32_t kLockedMode = STGM_TRANSACTED | STGM_SHARE_DENY_WRITE | STGM_READ;
// The storage's file is deleted with its last release, so neither a private copy nor a new
// document that was never saved leaves one behind.
constexpr uint32_t kTemporaryMode = STGM_DELETEONRELEASE | STGM_SHARE_EXCLUSIVE | STGM_READWRITE;
constexpr int kLockedTries = 10;
constexpr int kDeepestSubdocument = 32;  // a forged file must not fill the stack

// Copies the file into a temporary storage. The priority mode keeps others from committing changes
// while the copy runs, and `file` is released on return, which frees the original. `out` is set
// only when the whole copy has succeeded, so after a failure openFile can still use it for the
// file itself.
HRESULT openPrivateCopy(const std::string& path, ComPtr<IStorage>& out) {
  ComPtr<IStorage> file, copy;
  HRESULT status = StgCreateDocfile({}, kTemporaryMode, copy);
  if (succeeded(status))
    status = StgOpenStorage(path, STGM_PRIORITY | STGM_SHARE_DENY_NONE | STGM_READ, file);
  if (succeeded(status)) status = file->CopyTo(*copy);
  if (succeeded(status)) out = std::move(copy);
  return status;
}

// A plain file, which is no compound file, becomes the stream "CONTENTS" of a storage. What cannot be edited
// is opened for reading, and a file of which no copy can be made is read itself, unless it is to be locked.
HRESULT openFile(const std::string& path, QMDoc::OpenMode mode, bool privateCopy, ComPtr<IStorage>& out) {
  const bool plain = StgIsStorageFile(path) == S_FALSE;
  // Picks the call by the kind of file and the mode; the caller gives only the access. In
  // OpenToEdit the second attempt, with kReadMode, goes through StgOpenToEdit too.
  auto open = [&](uint32_t access) {
    if (plain) return StgCreateDocfile(path, access | STGM_CONVERT, out);
    return mode == QMDoc::OpenToEdit ? StgOpenToEdit(path, access, out) : StgOpenStorage(path, access, out);
  };
  if (mode == QMDoc::OpenToEdit) {
    if (succeeded(open(QMDoc::kEditMode))) return S_OK;
  } else if (!plain && privateCopy) {
    HRESULT status = openPrivateCopy(path, out);
    if (succeeded(status) || mode == QMDoc::OpenLocked) return status;
  } else if (!plain && mode == QMDoc::OpenLocked) {
    // No fallback to kReadMode here: that mode would let others write, and the caller has asked
    // for a lock.
    return QMOpenStorageWhenFree(path, kLockedMode, out);
  }
  return open(kReadMode);
}

// Loading a subdocument is no change to the documents around it.
struct StateAround {
  // One entry for each document above the given one, the parent first. The number of entries is
  // thus the depth: 0 for the root, 1 for its direct subdocuments.
  QMDoc* document;
  bool modified;
  DateTime date;
};
std::vector<StateAround> statesAround(const QMDoc& document) {
  std::vector<StateAround> states;
  for (QMDoc* around = document.GetParentDocument(); around; around = around->GetParentDocument())
    states.push_back({around, around->IsModified(), around->modificationDate});
  return states;
}

}  // namespace

HRESULT QMOpenStorageWhenFree(const std::string& path, uint32_t mode, ComPtr<IStorage>& out) {
  // Tries up to ten times, giving way to other threads in between. Only a denied access or a lock
  // violation is tried again; success or another status returns at once, and the tenth status is
  // returned whatever it is.
  for (int tries = 1;; ++tries) {
    HRESULT status = StgOpenStorage(path, mode, out);
    if (tries == kLockedTries || (status != STG_E_ACCESSDENIED && status != STG_E_LOCKVIOLATION))
      return status;
    std::this_thread::yield();
  }
}

// ---- New documents

bool QMDoc::OnNewDocument() {
  return StartNewDocument() && InitNewContents();
}

// Only a root document with no host gets a new temporary storage. A subdocument returns before
// that and keeps the storage it has, and so does an embedded document, whose storage is the
// host's.
bool QMDoc::StartNewDocument() {
  renewSummary();
  keepCommands(0);
  DeleteContents();
  SetModified(false);
  if (!IsRootDocument()) return true;
  path_.clear();
  if (embedded_) return true;
  // The qualified call goes round overrides in derived documents. It also empties rootStorage
  // before the next line fills it.
  QMDoc::ReleaseStorage();
  return succeeded(StgCreateDocfile({}, kTemporaryMode | STGM_TRANSACTED | STGM_CREATE, rootStorage));
}

// ---- Files

void QMDoc::attach(ComPtr<IStorage> storage) {
  // The order matters: a host's save is ended and commands and contents are dropped while the old
  // storage is still there. ReleaseStorage clears rootStorage, so the new storage can only be put
  // in afterwards. With null the document is left without one.
  endHostsSave();
  keepCommands(0);
  DeleteContents();
  QMDoc::ReleaseStorage();
  rootStorage = std::move(storage);
}

// Shared by files, host storages and subdocuments. `openStorage` runs only if no storage is
// attached yet, which is how OnOpenEmbedding gets its storage read without opening a file. A
// failure leaves the document empty, without a storage and still marked as modified.
ErrorCode QMDoc::load(const std::function<HRESULT()>& openStorage, bool withoutData) {
  std::vector<StateAround> around = statesAround(*this);
  ErrorCode e = guarded([&] {
    SetModified(true);  // until all is there
    if (HRESULT status = rootStorage ? S_OK : openStorage(); failed(status)) throw COleException(status);
    LoadContents(withoutData);
    SetModified(false);
  });
  if (e) {
    // Emptying the document can itself change the current error, so the cause is kept and set
    // again.
    QMErrorInfoPtr cause = QMGetCurrentError();
    attach(nullptr);
    e = QMSetCurrentError(cause);
  }
  for (auto& [document, modified, date] : around) {
    // The fields are set directly, because SetModified would pass the change on to the parents and
    // touch the dates that are being restored.
    document->modified_ = modified;
    document->modificationDate = date;
  }
  return e;
}

// With a path, the old storage is let go first, so load has to open the file. Without one, the
// attached storage stays and load reads that.
ErrorCode QMDoc::OpenDocumentFile(const std::string& path, OpenMode mode, bool privateCopy) {
  renewSummary();
  if (!path.empty()) {
    SetPathName(path, false);
    attach(nullptr);
    embedded_ = false;
  }
  // Taken from path_, not from the argument, since SetPathName is virtual and decides what is
  // kept.
  const std::string file = path.empty() ? path : path_;
  ErrorCode e = load([&] { return openFile(file, mode, privateCopy, rootStorage); }, mode == OpenWithoutData);
  return e && !file.empty() ? reportFailure(file, e, /*saving=*/false) : e;
}

ErrorCode QMDoc::OpenDocumentEx(const std::string& path, OpenMode mode, bool privateCopy) {
  if (auto e = OpenDocumentFile(path, mode, privateCopy)) return e;
  if (!path.empty()) SetPathName(path);  // again: only an opened file belongs among the recent ones
  UpdateLinksOnce();
  return 0;
}

void QMDoc::UpdateLinksOnce() {
  // The flag is set before any dialog opens, so a call that arrives while one is open returns at
  // once. A call on a subdocument returns before it touches the flag; the root's call covers the
  // whole tree.
  if (!IsRootDocument() || std::exchange(linksUpdated_, true)) return;
  forEachDocument([](QMDoc& document) {
    if (document.HasLinksToUpdate()) LinksUpdateDialog(document).DoModal();
  });
}

bool QMDoc::IsReadOnly() const {
  // STGM_READ is 0 and cannot be tested for, so the absence of both writing bits tells it. A
  // document without a storage, or whose Stat fails, does not count as read-only.
  StorageStat stat;
  return rootStorage && succeeded(rootStorage->Stat(stat)) && !(stat.mode & (STGM_WRITE | STGM_READWRITE));
}

// ---- Subdocuments

ErrorCode QMDoc::loadSubdocument(bool withoutData) {
  // A subdocument 32 levels below the root still loads, one at level 33 is refused. Loading
  // contents can lead back here through LoadSubdocuments, so the depth is checked before each
  // further level.
  if (statesAround(*this).size() > kDeepestSubdocument) return QMSetError(error::notSupported);
  return load([&] { return openInParent(); }, withoutData);
}

HRESULT QMDoc::openInParent() {
  QMDoc* parent = GetParentDocument();
  if (!parent || !parent->rootStorage) return E_UNEXPECTED;
  return parent->rootStorage->OpenStorage(GetSubdocumentStorageName(), kSubdocumentMode, rootStorage);
}

HRESULT QMDoc::createInParent(ComPtr<IStorage>& out) const {
  QMDoc* parent = GetParentDocument();
  if (!parent || !parent->rootStorage) return E_UNEXPECTED;
  // STGM_CREATE replaces an element that already has this name. The new storage goes to `out`, so
  // the document's own rootStorage stays until the caller changes it.
  return parent->rootStorage->CreateStorage(GetSubdocumentStorageName(), kSubdocumentMode | STGM_CREATE, out);
}

ErrorCode QMDoc::LoadSubdocuments(bool withoutData) {
  for (size_t i = 0; i < subdocuments_.size(); ++i)
    if (auto e = subdocuments_[i]->loadSubdocument(withoutData)) return e;
  return 0;
}

// ---- A host's storage

ErrorCode QMDoc::OnNewEmbedding(ComPtr<IStorage> storage) {
  ErrorCode e = guarded([&] {
    attach(std::move(storage));
    path_.clear();
    // This must be set before OnNewDocument: StartNewDocument would otherwise release the host's
    // storage and make a temporary one.
    embedded_ = true;
    if (!OnNewDocument()) throw std::bad_alloc();
  });
  SetModified(true);  // the host's storage is still empty
  tellViews(nullptr, 0, nullptr);
  return e;
}

ErrorCode QMDoc::OnOpenEmbedding(ComPtr<IStorage> storage) {
  ErrorCode e = guarded([&] {
    attach(std::move(storage));
    // The empty path makes load use the storage just attached, and keeps a failure from being
    // shown to the user.
    return OpenDocumentEx({}, OpenToEdit);
  });
  if (!e) {
    path_.clear();
    embedded_ = true;
  }
  // After a failure too, since load then leaves the mark set.
  SetModified(false);
  tellViews(nullptr, 0, nullptr);
  return e;
}

void QMDoc::ReleaseStorage() {
  // From the bottom up: subdocuments' storages are opened inside this one, and become unusable
  // once it is released.
  for (auto& subdocument : subdocuments_) subdocument->ReleaseStorage();
  ReleaseItemStorages();
  rootStorage = nextStorage_ = nullptr;
}

// Works from the top down, the reverse of ReleaseStorage, because a subdocument can only open its
// storage in its parent's. A storage that is still open is kept. The first failure ends the work
// and leaves open what was opened so far.
ErrorCode QMDoc::ReopenStorage() {
  if (!rootStorage) {
    HRESULT status = IsRootDocument() ? StgOpenToEdit(path_, kEditMode, rootStorage) : openInParent();
    if (status == STG_E_FILENOTFOUND && !IsRootDocument())
      status = createInParent(rootStorage);  // never saved
    if (auto e = QMSetOleError(status)) return e;
  }
  for (auto& subdocument : subdocuments_)
    if (auto e = subdocument->ReopenStorage()) return e;
  return guarded([&] { ReopenItemStorages(); });
}

}  // namespace vr
