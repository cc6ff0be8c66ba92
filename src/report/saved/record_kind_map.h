// Which store the pages of each kind go to. Memo entries share that of their records. Stores are taken when
// they are first wanted, by the thread that owns the records.
#pragma once
#include <map>

#include "report/saved/data_store.h"

namespace vr {

class RecordKindMap {
 public:
  explicit RecordKindMap(TempStorageCache* provider) : provider_(provider) {}
  RecordKindMap(const RecordKindMap&) = delete;
  ~RecordKindMap() { RemoveAll(); }

  std::shared_ptr<DataStore> FindStore(RecordKind);  // null when none can be had
  // The same for who may have it already. Answers error::noStoreForRecordKind, and why.
  ErrorCode EnsureStore(RecordKind, std::shared_ptr<DataStore>&);
  void Remove(RecordKind);  // Removes the store of exactly this kind.
  void RemoveAll();

 private:
  Ref<TempStorageCache> provider_;
  std::map<RecordKind, std::shared_ptr<DataStore>> stores_;
};

}  // namespace vr
