// The part of a document that keeps objects of other programs. Each has a storage "Embedding N" in the
// document's.
//
// A save to a new place puts its storage here, clears sameAsLoad, writes the items, and then commits them:
// with `remember` they live in the new place from then on, else where they did.
#pragma once
#include <string>
#include <vector>

#include "platform/com/object.h"
#include "platform/storage/storage.h"

namespace vr {

class COleClientItem;
class COleDocument : public CCmdTarget {
 public:
  ~COleDocument() override;                               // deletes the items that are left
  void Serialize(CArchive&) override;                     // the items, each with its object
  virtual void SetModifiedFlag(bool modified = true) {}   // an item has changed
  virtual std::string GetPathName() const { return {}; }  // links are also kept relative to it

  const std::vector<COleClientItem*>& items() const { return items_; }
  bool HasLinksToUpdate() const;  // links that are to be updated whenever the document is opened
  // Before the document leaves its storage: items that were not written to the next one, such as those that
  // wait for an undo, get a copy of their own. Throws COleException.
  void KeepUnwrittenItems();
  void CloseWrittenItems();  // A host may use the storage that was written before it ends the save.
  // Ends a save to a new place. With true the items live there from now on: whoever saves heeds `remember`.
  void CommitItems(bool success);
  void ReleaseItemStorages();  // Call it before the file is replaced.
  void ReopenItemStorages();   // Call it after the file was replaced. Throws COleException.

  ComPtr<IStorage> rootStorage;  // null while the document is closed
  bool sameAsLoad = true, remember = true;
  uint32_t nextItemNumber = 1;

 private:
  friend class COleClientItem;
  std::vector<COleClientItem*> items_;
};

}  // namespace vr
