// The snapshot of a field:
//
//   pair          4 bytes   the index of a summary's pair of areas; -1 for other fields
//   description             as on the clipboard, which does not tell the pair
#include "report/commands/snapshot.h"

#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_descriptions.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_field.h"

namespace vr {
namespace {

constexpr bool kTextInMemory = true;

}  // namespace

ErrorCode Snapshot::write(const RDReportDefinition& report, const Transfer& store) {
  return guarded([&]() -> ErrorCode {
    QMMemFile file;
    QMArchive archive(file, CArchive::store, report.GetDocument(), kTextInMemory);
    if (auto e = store(archive)) return e;
    if (auto e = archive.Close()) return e;
    bytes_ = file.Detach();
    return 0;
  });
}

ErrorCode Snapshot::read(const RDReportDefinition& report, const Transfer& load) const {
  return guarded([&] {
    QMMemFile file(bytes_);
    QMArchive archive(file, CArchive::load, report.GetDocument(), kTextInMemory);
    return load(archive);
  });
}

ErrorCode SnapshotField(const RDReportDefinition& report, const RDFieldDefinition& field,
                        Snapshot& snapshot) {
  const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field);
  const RDAreaPair* pair = summary ? summary->GetAreaPair() : nullptr;
  return snapshot.write(report, [&](QMArchive& archive) -> ErrorCode {
    if (auto e = archive.WriteLong(pair ? report.GetAreaPairIndex(pair) : kNotFound)) return e;
    return field.WriteEmbeddedDescription(archive);
  });
}

ErrorCode RestoreField(const RDReportDefinition& report, const Snapshot& snapshot,
                       FieldReference& reference) {
  return snapshot.read(report, [&](QMArchive& archive) -> ErrorCode {
    int32_t pairIndex = kNotFound;
    if (auto e = archive.ReadLong(pairIndex)) return e;
    const QMOwnerArray<RDAreaPair>& pairs = report.GetAreaPairs();
    if (pairIndex >= pairs.GetSize()) return QMSetError(error::notSupported);
    RDFieldManager& fields = report.GetFieldManager();
    RDFieldDefinition* field = nullptr;
    if (auto e = pairIndex == kNotFound ? fields.ReadEmbeddedField(archive, field)
                                        : ReadSummaryOfPair(fields, archive, *pairs[pairIndex], field))
      return e;
    reference.Set(field);
    return 0;
  });
}

}  // namespace vr
