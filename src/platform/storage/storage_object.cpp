/*
 * Implements storages over a directory table with copy on write. A root or a transacted storage
 * has a table of its own and is its own home; a direct one edits the table of its parent's home.
 * Changes go through change(), which checks the right to write, splits off a shared table and
 * marks the home as changed. Commit carries a transacted child's table into its parent and a
 * root's table into the target file. Public calls do their work on shared state in the volume's
 * turn, but release objects and copy elements outside it, because those steps may need the same
 * mutex.
 */
#include "platform/storage/storage_object.h"

#include "platform/base/text.h"
#include "platform/storage/compound_file.h"
#include "platform/storage/copy_elements.h"
#include "platform/storage/stream_object.h"
#include "platform/system/file.h"
#include "platform/system/time.h"

namespace vr {
// A transacted root starts with committed_ and table_ as the same table; the first change
// separates them, and Revert goes back to committed_. A direct root keeps no such state.
StorageObject::StorageObject(Root root, uint32_t mode)
    : Opened(std::move(root.volume), mode),
      home_(this),
      table_(std::make_shared<Directory>(std::move(root.table))),
      committed_(isTransacted() ? table_ : nullptr),
      target_(std::move(root.target)),
      changed_(root.isNew),
      isNew_(root.isNew) {}

StorageObject::StorageObject(StorageObject& parent, Directory::Id id, uint32_t mode)
    : Opened(parent, id, mode), home_(isTransacted() ? this : parent.home_), changed_(false) {
  // Works on a copy of the parent's subtree, so changes stay unseen there until commitToParent.
  if (isTransacted()) table_ = parent.copyOf(id);
  // Entered only after copyOf, which may throw: no destructor would run then, and the parent would
  // keep a pointer to a dead object.
  enter();
}

std::shared_ptr<Directory> StorageObject::copyOf(Directory::Id storage) const {
  auto copy = std::make_shared<Directory>();
  copy->replace(Directory::kRoot, table(), storage);
  return copy;
}

StorageObject::~StorageObject() {
  std::lock_guard turn(volume_->turn);
  // Open elements are cut off first, as they point to this object through parent_ and may outlive
  // it.
  endElements();
  leave();
  // Deletion goes before the commit, so changes to such a file are not written on release.
  if (target_ && mode_ & STGM_DELETEONRELEASE) {
    target_->remove();
  } else if (target_ && !isTransacted() && wantsToWrite()) {
    try {
      commitRoot(false);
    } catch (const std::exception&) {
      // Nobody is left to hear of it; who wants to know commits. The file is what it was.
    }
  }
  table_ = committed_ = nullptr;  // in this turn: blocks go with them
}

Directory& StorageObject::change() {
  if (!mayChange()) fail(STG_E_ACCESSDENIED);
  std::shared_ptr<Directory>& table = home_->table_;
  // Somebody else, such as committed_, may hold this table and must go on seeing the old state.
  // After a commit of a transacted root the count is at least 2, so the first change copies the
  // table.
  if (table.use_count() > 1) table = std::make_shared<Directory>(*table);
  home_->changed_ = true;
  (*table)[place()].modified = int64_t(now());
  return *table;
}

std::shared_ptr<Content>& StorageObject::changeContent(Directory::Id id) {
  // change() has to come before the count is looked at: if it copies the table, the content gets a
  // second owner, and writing in place would alter the committed state too.
  std::shared_ptr<Content>& content = change()[id].content;
  if (content.use_count() > 1) content = std::make_shared<Content>(*content);
  return content;
}

Directory::Id StorageObject::find(std::string_view name) const {
  std::u16string wide = toUtf16(name);
  Directory::Id id = table().find(place(), wide);
  // Looked at only after a miss, to tell a name that cannot exist from one that is not there.
  if (id == Directory::kNone) fail(isElementName(wide) ? STG_E_FILENOTFOUND : STG_E_INVALIDNAME);
  return id;
}

Directory::Id StorageObject::findToOpen(std::string_view name, bool isStorage, uint32_t mode) const {
  Directory::Id id = find(name);
  // An entry without content is a storage. Asking for a storage where a stream lies compares true
  // with false, and the wrong kind is reported as not found.
  if (isStorage != !table()[id].content) fail(STG_E_FILENOTFOUND);
  if (isOpen(id) || ((mode & 3) != STGM_READ && !mayChange())) fail(STG_E_ACCESSDENIED);
  return id;
}

Directory::Id StorageObject::create(std::string_view name, uint32_t mode, std::shared_ptr<Content> content) {
  Directory::Entry entry;
  entry.name = toUtf16(name);
  if (!isElementName(entry.name)) fail(STG_E_INVALIDNAME);
  Directory::Id old = table().find(place(), entry.name);
  if (old != Directory::kNone && !(mode & STGM_CREATE)) fail(STG_E_FILEALREADYEXISTS);
  // Called before anything is ended, so a refusal leaves the old element and its users alone. The
  // id in old was found before this, so a copied table must keep its ids.
  Directory& table = change();
  if (old != Directory::kNone) {
    // Being open does not protect an element from STGM_CREATE: its users get STG_E_REVERTED from
    // now on.
    endElement(old);
    table.remove(old);
  }
  // Only storages get times here; a stream always comes with content.
  if (!content) entry.created = entry.modified = int64_t(now());
  entry.content = std::move(content);
  return table.add(place(), std::move(entry));
}

// Finds or makes an element and opens it.
template <class Object, class I, class Find>
HRESULT StorageObject::handOut(ComPtr<I>& out, uint32_t mode, Find find) {
  ComPtr<IStorage> self(this);  // out may hold the last reference to this storage
  // What out held may be an object of this root, whose destructor takes the turn. The mutex is not
  // recursive, so this has to happen before inTurn.
  out = nullptr;
  Object* opened = nullptr;
  HRESULT status = inTurn([&] {
    if ((mode & 3) == 3) return STG_E_INVALIDFLAG;
    if (std::is_same_v<I, IStream> && mode & STGM_TRANSACTED) return STG_E_INVALIDFUNCTION;
    opened = new Object(*this, find(), mode);
    return S_OK;
  });
  // After a failure opened is still null, and so is out.
  out = ComPtr<I>(opened);
  return status;
}

HRESULT StorageObject::CreateStream(std::string_view name, uint32_t mode, ComPtr<IStream>& out) {
  return handOut<StreamObject>(
      out, mode, [&] { return create(name, mode, std::make_shared<Content>(volume_->scratch)); });
}
HRESULT StorageObject::OpenStream(std::string_view name, uint32_t mode, ComPtr<IStream>& out) {
  return handOut<StreamObject>(out, mode, [&] { return findToOpen(name, false, mode); });
}
HRESULT StorageObject::CreateStorage(std::string_view name, uint32_t mode, ComPtr<IStorage>& out) {
  return handOut<StorageObject>(out, mode, [&] { return create(name, mode, nullptr); });
}
HRESULT StorageObject::OpenStorage(std::string_view name, uint32_t mode, ComPtr<IStorage>& out) {
  return handOut<StorageObject>(out, mode, [&] { return findToOpen(name, true, mode); });
}

HRESULT StorageObject::CopyTo(IStorage& to) {
  std::unique_ptr<Frozen> frozen;
  Directory::Id from = Directory::kRoot;
  HRESULT status = inTurn([&] {
    frozen = std::make_unique<Frozen>(volume_, home_->table_);
    from = place();
    return S_OK;
  });
  // Runs outside the turn: the target may belong to the same root and then locks the same mutex in
  // its own calls.
  return failed(status) ? status : guarded([&] { return frozen->copyStorage(from, to); });
}

HRESULT StorageObject::MoveElementTo(std::string_view name, IStorage& to, std::string_view newName,
                                     bool copy) {
  std::unique_ptr<Frozen> frozen;
  Directory::Id from = Directory::kNone;
  bool isStorage = false;
  HRESULT status = inTurn([&] {
    from = find(name);
    isStorage = !table()[from].content;
    // A move ends by destroying the source, so that must be allowed and nobody may have it open. A
    // copy needs neither.
    if (!copy && (isOpen(from) || !mayChange())) return STG_E_ACCESSDENIED;
    frozen = std::make_unique<Frozen>(volume_, home_->table_);
    return S_OK;
  });
  if (failed(status)) return status;
  ComPtr<IStorage> storage;
  ComPtr<IStream> stream;
  constexpr uint32_t kMode = STGM_READWRITE | STGM_SHARE_EXCLUSIVE;
  // Without STGM_CREATE an element that already has the new name is not replaced, and the cleanup
  // below cannot hit an older one.
  status = isStorage ? to.CreateStorage(newName, kMode, storage) : to.CreateStream(newName, kMode, stream);
  if (failed(status)) return status;
  status = guarded(
      [&] { return isStorage ? frozen->copyStorage(from, *storage) : frozen->copyStream(from, *stream); });
  storage = nullptr;
  stream = nullptr;
  if (failed(status)) {
    // Removes the half-filled element. The status of this call is dropped, so that the caller
    // hears why the copy failed.
    static_cast<void>(to.DestroyElement(newName));
    return status;
  }
  // The source goes only after the whole copy has succeeded.
  return copy ? S_OK : DestroyElement(name);
}

HRESULT StorageObject::Commit(uint32_t flags) {
  return inTurn([&] {
    if (parent_)
      commitToParent();
    else
      commitRoot(flags & STGC_ONLYIFCURRENT);
    return S_OK;
  });
}

void StorageObject::commitToParent() {
  // A direct storage has nothing to hand up: its changes are already in the table of its home.
  if (!isTransacted() || !changed_) return;
  if (!wantsToWrite()) fail(STG_E_ACCESSDENIED);
  // Goes through the parent's change(), which marks the parent's home as changed in turn. The data
  // reaches the file only when the storages above commit as well.
  parent_->change().replace(id_, *table_, Directory::kRoot);
  changed_ = false;
}

void StorageObject::commitRoot(bool onlyIfCurrent) {
  if (!changed_) {
    // The caller's condition counts even when there is nothing to write.
    if (onlyIfCurrent && target_ && !target_->isCurrent()) fail(STG_E_NOTCURRENT);
    return;
  }
  if (!wantsToWrite()) fail(STG_E_ACCESSDENIED);
  std::vector<WrittenStream> written;
  if (target_) {
    auto write = [&](DataFile& to) {
      written = writeCompoundFile(*table_, Directory::kRoot, to);
    };
    // If this throws, changed_ stays set and the table stays as it is, so the commit can be tried
    // again.
    target_->replace(write, onlyIfCurrent);
  }
  takeAsCommitted(std::move(written));
}

HRESULT StorageObject::commitAs(const std::string& path, StorageObject* holder) {
  return inTurn([&] {
    // Only a writable root without a file can become one; after a success target_ is set, and a
    // second call is refused.
    if (parent_ || target_ || !wantsToWrite()) return STG_E_INVALIDFUNCTION;
    std::unique_lock<std::mutex> holdersTurn;
    // A holder with the same volume is not locked, as this thread already has that mutex and would
    // wait for itself. It then does not count as holding the file.
    if (holder && holder->volume_ != volume_) holdersTurn = std::unique_lock(holder->volume_->turn);
    bool held = holdersTurn && holder->target_ && holder->wantsToWrite() && holder->target_->isAt(path);

    std::vector<WrittenStream> written;
    auto write = [&](DataFile& to) {
      written = writeCompoundFile(*table_, Directory::kRoot, to);
    };
    // createNew gives null if the name is taken; then the file there is opened and replaced below.
    if (!held) target_ = TargetFile::createNew(path, mode_, write);
    if (!target_) {
      std::unique_ptr<TargetFile> opened = held ? nullptr : TargetFile::open(path, mode_);
      std::unique_ptr<TargetFile>& target = held ? holder->target_ : opened;
      std::shared_ptr<DataFile> old = target->file();
      try {
        target->replace(write, false);
      } catch (const COleException&) {
        if (target->file() == old) throw;  // else only the folder could not be synced: there is no way back
      }
      // With a holder this takes the target out of it, which leaves the holder a temporary root.
      target_ = std::move(target);
    }
    volume_->scratch->setOtherFolder(target_->folder());
    // Other programs may write into the file, so the streams stay where they are.
    if (mayStayInScratch(target_->file()->size())) written.clear();
    takeAsCommitted(std::move(written));
    return S_OK;
  });
}

HRESULT StorageObject::takeFile(const std::string& path, bool onlyIfCurrent) {
  return inTurn([&] {
    if (parent_) return STG_E_INVALIDFUNCTION;
    // A temporary root has no file that could be out of date.
    if (!target_) return S_OK;
    const uint32_t mode = (mode_ & STGM_TRANSACTED) | STGM_READWRITE | STGM_SHARE_DENY_WRITE;
    const bool isThere = fileExists(path);  // If not, the save makes it anew.
    // Once it is taken, nobody can change it between this look and the save.
    std::unique_ptr<TargetFile> taken = wantsToWrite() || !isThere ? nullptr : TargetFile::open(path, mode);
    const bool isOurs = target_->isAt(path) && target_->isCurrent();
    // Fails if another file lies at the path, or if the root's own file was changed since.
    if (onlyIfCurrent && isThere && !isOurs) return STG_E_NOTCURRENT;
    // A root that can write already has its file open for that; for it this call is only the
    // check.
    if (wantsToWrite()) return S_OK;
    // Null if nothing lies at the path. The root is then temporary and, with the new mode,
    // writable, which is what commitAs asks for.
    target_ = std::move(taken);
    mode_ = mode;
    return S_OK;
  });
}

void StorageObject::takeAsCommitted(std::vector<WrittenStream> written) {
  changed_ = isNew_ = false;
  // Both names now stand for one table, so the next change() makes a copy and leaves this state
  // for Revert.
  if (isTransacted()) committed_ = table_;
  // From here on the streams are read from the new file. The list is empty for a root without a
  // target, so target_ is not used then.
  for (WrittenStream& stream : written) stream.content->moveTo(target_->file(), std::move(stream.runs));
}

HRESULT StorageObject::Revert() {
  return inTurn([&] {
    if (!isTransacted()) return S_OK;
    // Open elements refer to ids of the table that is about to be dropped.
    endElements();
    // A child takes the parent's present state, which may hold more than the child's own last
    // commit.
    table_ = parent_ ? parent_->copyOf(id_) : committed_;
    // A new root that was never committed still has to be written, even after going back to its
    // first state.
    changed_ = isNew_;
    return S_OK;
  });
}

HRESULT StorageObject::Elements(std::vector<StorageStat>& stats) {
  stats.clear();
  return inTurn([&] {
    for (Directory::Id id : table().elements(place())) stats.push_back(statOf(id));
    return S_OK;
  });
}

HRESULT StorageObject::DestroyElement(std::string_view name) {
  return inTurn([&] {
    Directory::Id id = find(name);
    // Fails before the element is ended, so a refused call does not disturb those who have it
    // open.
    Directory& table = change();
    endElement(id);
    table.remove(id);
    return S_OK;
  });
}

HRESULT StorageObject::RenameElement(std::string_view from, std::string_view to) {
  return inTurn([&] {
    std::u16string name = toUtf16(to);
    if (!isElementName(name)) return STG_E_INVALIDNAME;
    Directory::Id id = find(from);
    // Clones and storages count alike here: one open object under this id is enough to refuse.
    if (isOpen(id)) return STG_E_ACCESSDENIED;
    return change().rename(id, std::move(name)) ? S_OK : STG_E_FILEALREADYEXISTS;
  });
}

HRESULT StorageObject::SetClass(const GUID& clsid) {
  return inTurn([&] {
    change()[place()].clsid = clsid;
    return S_OK;
  });
}

StorageStat StorageObject::statOf(Directory::Id id) const {
  const Directory::Entry& entry = table()[id];
  StorageStat stat;
  stat.name = fromUtf16(entry.name);
  stat.isStorage = !entry.content;
  stat.size = entry.content ? entry.content->size() : 0;
  stat.clsid = entry.clsid;
  stat.modified = entry.modified;
  stat.created = entry.created;
  return stat;
}

HRESULT StorageObject::Stat(StorageStat& stat) {
  return inTurn([&] {
    stat = statOf(place());
    // A transacted storage is the root of its own table, so its name is looked up where the parent
    // keeps it, under id_.
    if (parent_) stat.name = fromUtf16(parent_->table()[id_].name);
    if (target_) stat.name = target_->path();
    stat.mode = mode_;
    return S_OK;
  });
}

HRESULT StorageObject::writeTo(DataFile& to) {
  return inTurn([&] {
    // Writes the present state, uncommitted changes included, and leaves changed_ alone: this is
    // no commit.
    writeCompoundFile(table(), place(), to);
    return S_OK;
  });
}

}  // namespace vr
