// An open storage or stream of a root. It ends when its parent is released or reverted, or when somebody
// destroys the element; then it answers STG_E_REVERTED and nothing else.
#pragma once
#include <map>
#include <mutex>
#include <new>
#include <stdexcept>

#include "platform/base/error.h"
#include "platform/com/object.h"
#include "platform/storage/directory.h"
#include "platform/storage/storage.h"

namespace vr {

// Does what may throw, at the border where statuses count.
template <class Work>
HRESULT guarded(Work work) {
  try {
    return work();
  } catch (const COleException& e) {
    return e.status;
  } catch (const std::bad_alloc&) {
    return STG_E_INSUFFICIENTMEMORY;
  } catch (const std::length_error&) {
    return STG_E_INSUFFICIENTMEMORY;
  }
}

struct Volume {  // what all objects of one root share; they may live on several threads and take turns
  explicit Volume(bool inMemory) : scratch(std::make_shared<Scratch>(inMemory)) {}
  std::mutex turn;
  const std::shared_ptr<Scratch> scratch;
};

class StorageObject;

class Opened {
 public:
  Opened(const Opened&) = delete;
  Opened& operator=(const Opened&) = delete;

 protected:
  Opened(std::shared_ptr<Volume>, uint32_t mode);  // a root
  Opened(StorageObject& parent, Directory::Id, uint32_t mode);
  ~Opened() = default;
  void enter();                    // the last thing that a constructor does, in its parent's turn
  void leave();                    // each destructor calls it, in its turn
  void endElements();              // all that are open below this one
  void endElement(Directory::Id);  // one of them, and those below it
  bool isOpen(Directory::Id element) const { return elements_.contains(element); }
  bool wantsToWrite() const { return (mode_ & 3) != STGM_READ; }

  // Does the work in this object's turn.
  template <class Work>
  HRESULT inTurn(Work work) {
    std::lock_guard turn(volume_->turn);
    return ended_ ? STG_E_REVERTED : guarded(work);
  }

  const std::shared_ptr<Volume> volume_;
  StorageObject* parent_ = nullptr;  // null: a root, or ended
  const Directory::Id id_;           // in the parent's table
  uint32_t mode_;

 private:
  std::multimap<Directory::Id, Opened*> elements_;  // a stream and its clones share an element
  bool ended_ = false;
};

}  // namespace vr
