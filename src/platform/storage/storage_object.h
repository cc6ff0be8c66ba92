// A storage as IStorage. A root and a transacted storage have a table of elements of their own; the others
// work in that of the nearest one above them.
#pragma once
#include "platform/storage/opened.h"
#include "platform/storage/target_file.h"

namespace vr {

struct WrittenStream;

class StorageObject final : public Parts<CCmdTarget, IStorage>, public Opened {
 public:
  struct Root {
    std::shared_ptr<Volume> volume;
    Directory table;
    std::unique_ptr<TargetFile> target;  // null: in memory or temporary
    bool isNew = false;                  // the target holds something else until the first commit
  };
  StorageObject(Root, uint32_t mode);
  StorageObject(StorageObject& parent, Directory::Id, uint32_t mode);
  ~StorageObject() override;

  HRESULT CreateStream(std::string_view name, uint32_t mode, ComPtr<IStream>& out) override;
  HRESULT OpenStream(std::string_view name, uint32_t mode, ComPtr<IStream>& out) override;
  HRESULT CreateStorage(std::string_view name, uint32_t mode, ComPtr<IStorage>& out) override;
  HRESULT OpenStorage(std::string_view name, uint32_t mode, ComPtr<IStorage>& out) override;
  HRESULT CopyTo(IStorage& to) override;
  HRESULT MoveElementTo(std::string_view name, IStorage& to, std::string_view newName, bool copy) override;
  HRESULT Commit(uint32_t flags) override;
  HRESULT Revert() override;
  HRESULT Elements(std::vector<StorageStat>&) override;
  HRESULT DestroyElement(std::string_view name) override;
  HRESULT RenameElement(std::string_view from, std::string_view to) override;
  HRESULT SetClass(const GUID&) override;
  HRESULT Stat(StorageStat&) override;

  HRESULT writeTo(DataFile&);  // as a compound file, with what is not committed yet
  HRESULT commitAs(const std::string& path, StorageObject* holder);  // see StgCommitAs
  HRESULT takeFile(const std::string& path, bool onlyIfCurrent);     // see StgTakeFile

  // What the streams of this storage read and write, one at a time.
  const Content& content(Directory::Id id) const { return *table()[id].content; }
  std::shared_ptr<Content>& changeContent(Directory::Id);  // The answer is shared with nobody.
  StorageStat statOf(Directory::Id) const;

 private:
  bool isTransacted() const { return mode_ & STGM_TRANSACTED; }
  // What a transaction changes need not be allowed above: it may end there.
  bool mayChange() const { return isTransacted() || wantsToWrite(); }
  Directory::Id place() const { return home_ == this ? Directory::kRoot : id_; }  // in the table
  const Directory& table() const { return *home_->table_; }
  Directory& change();  // the table, when it may be written
  std::shared_ptr<Directory> copyOf(Directory::Id storage) const;
  Directory::Id find(std::string_view name) const;
  Directory::Id findToOpen(std::string_view name, bool isStorage, uint32_t mode) const;
  Directory::Id create(std::string_view name, uint32_t mode, std::shared_ptr<Content>);
  template <class Object, class I, class Find>
  HRESULT handOut(ComPtr<I>& out, uint32_t mode, Find);
  void commitRoot(bool onlyIfCurrent);
  void takeAsCommitted(std::vector<WrittenStream>);
  void commitToParent();

  StorageObject* const home_;             // whose table this is
  std::shared_ptr<Directory> table_;      // shared with committed_ until something changes
  std::shared_ptr<Directory> committed_;  // a transacted root's
  std::unique_ptr<TargetFile> target_;
  bool changed_;
  bool isNew_ = false;  // a root whose target does not hold what was committed last
};

}  // namespace vr
