// Saving a tree of documents; document.h tells the order of things.
#include "framework/base/path.h"
#include "framework/base/switch_scope.h"
#include "framework/document/document.h"
#include "framework/document/final_folder.h"
#include "framework/document/summary_info.h"
#include "platform/ole/client_item.h"
#include "platform/storage/edited_root.h"
#include "platform/window/wait_cursor.h"

namespace vr {
namespace {

// Other programs keep properties of their own beside the summary, in streams whose names begin alike.
HRESULT copyForeignProperties(IStorage& from, IStorage& to) {
  std::vector<StorageStat> elements;
  if (failed(from.Elements(elements))) return S_OK;  // a host may have taken its storage back
  for (const StorageStat& element : elements) {
    if (!element.name.starts_with('\5') || element.name == SummaryInfo::kStreamName) continue;
    if (HRESULT status = from.MoveElementTo(element.name, to, element.name, true); failed(status))
      return status;
  }
  return S_OK;
}

bool isNamed(IStorage* storage, const std::string& name) {
  StorageStat stat;
  return storage && succeeded(storage->Stat(stat)) && stat.name == name;
}

// Whoever could only read a file, because others had it open, may write it once they have closed it, and have
// not changed it. The document may have moved to another path since it was opened.
HRESULT takeOwnFile(const QMDoc& document, const std::string& path) {
  StorageStat stat;
  if (!document.IsReadOnly() || failed(document.rootStorage->Stat(stat)) || !QMComparePaths(stat.name, path))
    return S_OK;
  const HRESULT taken = StgTakeFile(*document.rootStorage, path, STGC_ONLYIFCURRENT);
  return taken == STG_E_NOTCURRENT ? STG_E_LOCKVIOLATION : taken;
}

}  // namespace

// ---- One save

ErrorCode QMDoc::beginSave() {
  if (IsSaving()) return QMSetError(error::fileInUse);
  QMDoc& root = GetRootDocument();
  {
    // OnSaveEnd learns by it that the host may still complete the former save.
    const SwitchScope early(root.preparingSave, true);
    root.endHostsSave();
  }
  root.save_ = Save::Writing;
  root.OnSaveBegin();
  return 0;
}

// Writes the document into the storage, or without one into its own. The document stays where it is until the
// save ends.
ErrorCode QMDoc::writeInto(ComPtr<IStorage> storage, intptr_t argument) {
  if (!storage && !rootStorage) return QMSetOleError(E_UNEXPECTED);
  const bool elsewhere = bool(storage);
  nextStorage_ = storage;
  sameAsLoad = !elsewhere;
  if (elsewhere) std::swap(rootStorage, storage);
  ErrorCode e = guarded([&] {
    WriteContents(argument);
    if (elsewhere) KeepUnwrittenItems();
  });
  if (elsewhere) std::swap(rootStorage, storage);
  sameAsLoad = true;
  return e;
}

ErrorCode QMDoc::saveSubdocument(intptr_t argument) {
  const QMDoc& parent = *GetParentDocument();
  // A subdocument that was opened from a file must not be written into that.
  bool stays = parent.sameAsLoad && isNamed(rootStorage.get(), GetSubdocumentStorageName());
  ComPtr<IStorage> storage;
  if (auto e = QMSetOleError(stays ? S_OK : createInParent(storage))) return e;
  remember = parent.remember;
  ErrorCode e = writeInto(std::move(storage), argument);
  remember = true;
  return e;
}

ErrorCode QMDoc::SaveSubdocuments(intptr_t argument) {
  for (size_t i = 0; i < subdocuments_.size(); ++i)
    if (auto e = subdocuments_[i]->saveSubdocument(argument)) return e;
  return 0;
}

void QMDoc::endSave(bool adopt) {
  QMDoc& root = GetRootDocument();
  if (std::exchange(root.save_, Save::None) == Save::None) return;
  QMErrorInfoPtr failure = QMGetCurrentError();
  std::vector<ComPtr<IStorage>> left;
  root.forEachDocument([&](QMDoc& document) {
    ComPtr<IStorage>& other = left.emplace_back(std::move(document.nextStorage_));
    if (adopt && other) std::swap(document.rootStorage, other);
    document.CommitItems(adopt);
  });
  root.OnSaveEnd(adopt);
  static_cast<void>(QMSetCurrentError(failure));
}

void QMDoc::setAllUnmodified() {
  forEachDocument([](QMDoc& document) { document.SetModified(false); });
}

// ---- Files

ErrorCode QMDoc::writeFile(const std::string& path, intptr_t argument) {
  forEachDocument([&](QMDoc& document) {
    for (COleClientItem* item : document.items()) item->KeepWayToSource(QMFinalFolder::Of(path));
  });
  ComPtr<IStorage> storage;
  if (auto e = QMSetOleError(StgCreateToCommitAs(path, kEditMode | STGM_CREATE, storage))) return e;
  if (auto e = QMSetOleError(rootStorage ? copyForeignProperties(*rootStorage, *storage) : S_OK)) return e;
  if (auto e = writeInto(storage, argument)) return e;
  // The present storage hands the file over if it has the same one open.
  return QMSetOleError(StgCommitAs(*storage, path, remember ? rootStorage.get() : nullptr));
}

ErrorCode QMDoc::saveCore(const std::string& path, intptr_t argument) {
  if (!path.empty() && remember && !IsRootDocument()) return QMSetError(error::notSupported);
  if (auto e = beginSave()) return e;
  ErrorCode e = guarded([&] {
    if (summary_) summary_->RecordSave();
    return path.empty() ? writeInto(nullptr, argument) : writeFile(path, argument);
  });
  const bool adopt = !e && remember;
  if (adopt && !path.empty()) embedded_ = false;
  endSave(adopt);
  // A document saved without a path still counts as changed: its storage may belong to no file.
  if (adopt && !path.empty()) setAllUnmodified();
  return e;
}

ErrorCode QMDoc::SaveDocumentFile(const std::string& path, intptr_t argument) {
  if (IsSaving()) return QMSetError(error::fileInUse);
  const std::string file = path.empty() ? path : QMFullPath(path);
  const bool inPlace = isOwnFile(file);
  remember |= inPlace;  // a file cannot be a copy of itself
  const bool moves = remember && !inPlace && !file.empty();
  const std::string temporaryFile = moves && !substituteName_.empty() ? path_ : std::string();

  ErrorCode e = inPlace ? QMSetOleError(takeOwnFile(*this, file)) : 0;
  if (!e) e = saveCore(file, argument);
  remember = true;
  if (e) {
    if (!file.empty()) e = reportFailure(file, e, /*saving=*/true);
    if (inPlace) return e;
    QMErrorInfoPtr failure = QMMakeCurrentError(e);  // whoever shows it clears it
    ReportError(e);
    return QMSetCurrentError(failure);
  }
  if (!temporaryFile.empty()) static_cast<void>(QMRemoveFile(temporaryFile));
  if (moves) ClearSubstituteName();
  return 0;
}

bool QMDoc::isOwnFile(const std::string& path) const {
  return !path.empty() && !path_.empty() && QMComparePaths(path, path_);
}

ErrorCode QMDoc::DoSaveEx(const std::string& path, bool replace, intptr_t argument) {
  if (path.empty()) return QMSetError(error::notSupported);
  if (IsSaving()) return QMSetError(error::fileInUse);
  CWaitCursor waiting;
  if (HasSubstituteName() && path == path_) return SaveToSubstitute(argument);
  remember = replace;
  ErrorCode e = guarded([&] { return SaveDocumentFile(path, argument); });
  remember = true;
  if (!e && replace) SetPathName(path);
  return e;
}

ErrorCode QMDoc::SaveToSubstitute(intptr_t) {
  return QMSetError(error::notSupported);
}

ErrorCode QMDoc::SaveToPath(const std::string& path, intptr_t argument) {
  return withCause(error::fileInUse, guarded([&] { return DoSaveEx(path, isOwnFile(path), argument); }));
}

// Without a path DoSave fails, so a file that could only be read is not written.
ErrorCode QMDoc::DoFileSave() {
  return DoSave(IsReadOnly() ? std::string() : path_, true);
}

// ---- A host's storage

ErrorCode QMDoc::SaveEmbedding(IStorage& storage, bool same) {
  if (!IsRootDocument()) return QMSetError(error::notSupported);
  if (auto e = beginSave()) return e;
  remember = false;
  ErrorCode e = writeInto(same ? nullptr : ComPtr<IStorage>(&storage), 0);
  remember = true;
  if (e) {
    endSave(false);
    return e;
  }
  save_ = same ? Save::InHostsStorage : Save::ElsewhereForHost;
  if (same)
    setAllUnmodified();
  else  // the host may move or copy what was written before it completes the save
    forEachDocument([](QMDoc& document) {
      document.CloseWrittenItems();
      document.nextStorage_ = nullptr;
    });
  return 0;
}

// Ends a save by the host that has brought no new storage. Some hosts never complete a save: then it ends
// with whatever comes next.
void QMDoc::endHostsSave() {
  if (save_ == Save::InHostsStorage || save_ == Save::ElsewhereForHost)
    endSave(save_ == Save::InHostsStorage);
}

ErrorCode QMDoc::SaveCompleted(ComPtr<IStorage> storage) {
  if (!IsRootDocument()) return QMSetError(error::notSupported);
  if (IsSaving()) return QMSetError(error::fileInUse);
  if (!storage) {
    endHostsSave();
    return 0;
  }
  ReleaseStorage();
  rootStorage = std::move(storage);
  path_.clear();
  embedded_ = true;
  ErrorCode e = ReopenStorage();
  endSave(true);
  setAllUnmodified();
  return e;
}

}  // namespace vr
