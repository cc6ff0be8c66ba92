#include "report/fields/field_record_sink.h"

#include "report/fields/field_manager.h"

namespace vr {

ErrorCode FieldRecordSink::Reference(const RDFieldDefinition* stored) {
  if (!IsStoring()) return RDFieldManager::ReadDeferredFieldReferenceTSLV(read_, *Records(), field_);
  const RDFieldManager* manager = field_.GetFieldManager();
  return manager ? manager->SaveFieldReferenceTSLV(stored, *Records()) : QMSetError(error::notSupported);
}

ErrorCode FieldRecordSink::References(std::span<RDFieldDefinition* const> stored) {
  int64_t count = std::ssize(stored);
  if (auto e = Count(As::Word, count)) return e;
  for (int64_t i = 0; i < count; ++i)
    if (auto e = Reference(IsStoring() ? stored[size_t(i)] : nullptr)) return e;
  return 0;
}

ErrorCode FieldRecordSink::Resolve(DeferredFieldReferences* later) {
  if (!later) return read_.empty() ? 0 : field_.ResolveFieldReferences(read_);
  later->insert(later->end(), read_.begin(), read_.end());
  return 0;
}

ErrorCode findStoredFields(std::span<const DeferredFieldReference> references,
                           std::vector<RDFieldDefinition*>& fields) {
  fields.clear();
  for (const auto& [owner, kind, index] : references) {
    RDFieldDefinition* field = nullptr;
    if (index != kNoIndex) {
      if (RDFieldManager* manager = owner->GetFieldManager())
        field = manager->GetFieldByKindAndIndex(kind, index);
      if (!field) return QMSetError(error::unsupportedVersion);
    }
    fields.push_back(field);
  }
  return 0;
}

ErrorCode readArchivedFields(QMArchive& archive, std::vector<RDFieldDefinition*>& fields) {
  FieldSink sink(archive);
  return TransferList(sink, fields, As::Long, [&](RDFieldDefinition*& field) {
    return RDFieldDefinition::ReadArchived(archive, field);
  });
}

ErrorCode writeOptionalDescription(QMArchive& archive, const RDFieldDefinition* field) {
  if (auto e = archive.WriteBool(field != nullptr)) return e;
  return field ? field->WriteEmbeddedDescription(archive) : 0;
}

}  // namespace vr
