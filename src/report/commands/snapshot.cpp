// The snapshot of a field:
//
//   pair          4 bytes   the index of a summary's pair of areas; -1 for other fields
//   description             as on the clipboard, which does not tell the pair
#include "report/commands/snapshot.h"

#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_field.h"

namespace vr {
namespace {

constexpr bool kTextInMemory = true;

RDSection* firstSectionOfPair(const RDReportDefinition& report, int32_t pairIndex) {
  for (RDSection* section : report.GetSections())
    if (report.GetAreaPairIndex(section->GetAreaPair()) == pairIndex) return section;
  return nullptr;
}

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
    RDSection* section = nullptr;
    if (pairIndex != kNotFound) {
      section = firstSectionOfPair(report, pairIndex);
      if (!section) return QMSetError(error::notSupported);
    }
    RDFieldDefinition* field = nullptr;
    if (auto e = report.GetFieldManager().ReadEmbeddedField(archive, field, section)) return e;
    reference.Set(field);
    return 0;
  });
}

}  // namespace vr
