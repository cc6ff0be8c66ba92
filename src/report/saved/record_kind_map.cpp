/*
 * Finds the store for a kind of record, and takes it from the provider when it is first wanted. A
 * fixed table names the kind whose store is shared and the sort of store to ask for. Stores taken
 * stay in the map until they are removed, which gives them back to the provider.
 */
#include "report/saved/record_kind_map.h"

#include "platform/base/enum_size.h"

namespace vr {
namespace {

struct KindRow {
  RecordKind sharesWith;
  StoreKind store;
};

const KindRow& rowOf(RecordKind kind) {
  static constexpr KindRow kRows[] = {
      {RecordKind::Index, StoreKind::Index},          // Index
      {RecordKind::Record, StoreKind::Record},        // Record
      {RecordKind::Record, StoreKind::Record},        // MemoEntry
      {RecordKind::MemoData, StoreKind::MemoData},    // MemoData
      {RecordKind::Formula, StoreKind::Formula},      // Formula
      {RecordKind::Formula, StoreKind::Formula},      // MemoEntry2
      {RecordKind::MemoData2, StoreKind::Other},      // MemoData2
      {RecordKind::ViewOrder, StoreKind::ViewOrder},  // ViewOrder
  };
  // Rows are found by position, so they must follow the order of the enum; this checks only their
  // number.
  static_assert(size_t(RecordKind::Index) + std::size(kRows) == enumSize<RecordKind, 1>());
  return kRows[size_t(kind) - size_t(RecordKind::Index)];
}

}  // namespace

std::shared_ptr<DataStore> RecordKindMap::FindStore(RecordKind kind) {
  const KindRow& row = rowOf(kind);
  if (auto found = stores_.find(row.sharesWith); found != stores_.end()) return found->second;
  uint64_t end;
  auto store = provider_ ? provider_->Acquire(row.store, end) : nullptr;
  // A failure is not kept, so the next call asks the provider again.
  if (store) stores_.emplace(row.sharesWith, store);
  return store;
}

ErrorCode RecordKindMap::EnsureStore(RecordKind kind, std::shared_ptr<DataStore>& store) {
  if (store) return 0;
  QMClearError();  // The next one says why there is no file.
  store = FindStore(kind);
  return store ? ErrorCode() : QMSetErrorWithCause(error::noStoreForRecordKind, QMGetCurrentError());
}

void RecordKindMap::Remove(RecordKind kind) {
  if (auto entry = stores_.extract(kind)) provider_->Release(*entry.mapped(), true);
}

void RecordKindMap::RemoveAll() {
  // The map is emptied first, so a second call finds nothing to release. An entry exists only if
  // the provider gave it, hence no test for null.
  for (auto& [kind, store] : std::exchange(stores_, {}))
    provider_->Release(*store, !provider_->IsDocumentClosing());
}

}  // namespace vr
