// What a data source does for its saved records and its record objects.
#include "database/access/report_options.h"
#include "platform/storage/storage.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/saved/record_order.h"
#include "report/saved/stream_registry.h"
#include "report/sources/data_source_base.h"

namespace vr {

// The same empty layout serves every kind. It is static, so the returned reference stays valid.
const RecordLayout& DSDataSourceBase::layout(RecordKind) const {
  static const RecordLayout kNone;
  return kNone;
}

// Uses the field's own order and cannot fail.
ErrorCode DSDataSourceBase::compare(const SortField& field, const void* a, const void* b, int& order) {
  order = field.order()(a, b);
  return 0;
}

uint64_t DSDataSourceBase::sortKey(const SortField& field, const void* value) const {
  return field.key(value);
}

bool DSDataSourceBase::ConvertsNullToDefault() const {
  return report_->GetDefinition().GetDatabaseOptions().convertNullFieldToDefault;
}

ErrorCode DSDataSourceBase::DescribeValue(const RDFieldDefinition&, ValueDescription&) {
  return QMSetError(error::notSupported);
}

ErrorCode DSDataSourceBase::ComputeValue(RDFieldDefinition&, DSRecordStore&, Ref<DSDataValue>&) {
  return QMSetError(error::notSupported);
}

// ---- Stores and streams

TempStorageCache* DSDataSourceBase::GetSharedStorages() {
  return report_->GetSpillFilePool();
}

NamedStreamRegistry* DSDataSourceBase::GetStreamTable() {
  return report_->GetStreamTable();
}

void DSDataSourceBase::SetStorage(IStorage* storage) {
  // Setting the same storage again must not close its open streams.
  if (storage == storage_.get()) return;
  // The streams are closed while the old storage is still held, since the assignment below lets go
  // of it.
  if (NamedStreamRegistry* streams = storage_ ? GetStreamTable() : nullptr)
    static_cast<void>(streams->CloseAll());
  storage_ = ComPtr<IStorage>(storage);
}

// Without a storage the answer is false, even if the document has no root storage either.
bool DSDataSourceBase::IsSavedInPlace() const {
  return storage_ && storage_.get() == document_->rootStorage.get();
}

ErrorCode DSDataSourceBase::ReserveStream(uint32_t currentId, std::string_view name, uint32_t& id) {
  NamedStreamRegistry* streams = GetStreamTable();
  if (!streams) return QMSetError(error::memoryFull);
  // Saved in place, a stream that has an id keeps it and gets no further use: 7 stays 7.
  // Elsewhere, or with id 0, a shared id is fetched by name and a use is added.
  id = IsSavedInPlace() ? currentId : 0;
  if (id) return 0;
  id = streams->GetStreamId(0, name, /*shared=*/true);
  streams->AddUse(id, name);
  return 0;
}

// Takes id by reference and hands it to the registry, the counterpart of the use that
// ReserveStream adds.
ErrorCode DSDataSourceBase::ReleaseStream(uint32_t& id, std::string_view name) {
  NamedStreamRegistry* streams = GetStreamTable();
  if (!streams) return QMSetError(error::memoryFull);
  streams->ReleaseStream(id, name);
  return 0;
}

}  // namespace vr
