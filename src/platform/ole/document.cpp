/*
 * Passes each stage of a document's life on to its items: loading, saving, committing, and letting
 * go of storages and opening them again. Items enter items_ themselves, and the destructor deletes
 * those still there. KeepUnwrittenItems and ReopenItemStorages throw at the first failure, so the
 * items after it have not been handled then.
 */
#include "platform/ole/document.h"

#include "platform/object/archive.h"
#include "platform/ole/client_item.h"

namespace vr {

COleDocument::~COleDocument() {
  while (!items_.empty()) {
    COleClientItem* item = items_.back();
    // The item leaves the list and loses its document before Delete(), which thus finds no
    // document to turn to. The loop reads the list afresh each time.
    items_.pop_back();
    item->document_ = nullptr;  // the document takes its storage along whole
    item->Delete();
  }
}

void COleDocument::Serialize(CArchive& ar) {
  if (ar.IsStoring()) {
    ar.WriteCount(uint32_t(items_.size()));
    for (const COleClientItem* item : items_) ar.WriteObject(item);
  } else {
    for (uint32_t left = ar.ReadCount(); left; --left)
      ar.ReadObject<COleClientItem>();  // each enters the list itself
  }
}

bool COleDocument::HasLinksToUpdate() const {
  return std::any_of(items_.begin(), items_.end(), [](const COleClientItem* item) {
    const LinkSource* link = item->GetLink();
    return link && link->update == OLEUPDATE_ALWAYS;
  });
}

void COleDocument::KeepUnwrittenItems() {
  for (COleClientItem* item : items_)
    if (HRESULT status = item->keepIfUnwritten(); failed(status)) throw COleException(status);
}

void COleDocument::CloseWrittenItems() {
  for (COleClientItem* item : items_) item->CloseWritten();
}

void COleDocument::CommitItems(bool success) {
  for (COleClientItem* item : items_) item->CommitItem(success);
}

void COleDocument::ReleaseItemStorages() {
  for (COleClientItem* item : items_) item->ReleaseStorage();
}

void COleDocument::ReopenItemStorages() {
  for (COleClientItem* item : items_)
    if (HRESULT status = item->ReopenStorage(); failed(status)) throw COleException(status);
}

}  // namespace vr
