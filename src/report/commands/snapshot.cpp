// The snapshot of a field:
//
//   place         4 bytes   the index of a summary's pair of areas; -2 - n for a summary of cross-tab n;
//                           -1 for other fields
//   description             as on the clipboard, which does not tell the pair
#include "report/commands/snapshot.h"

#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"
#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_descriptions.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_field.h"
#include "report/needs/grids.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

// Writing and reading must pass the same value, so that texts are read in the form in which they
// were stored.
constexpr bool kTextInMemory = true;
// Subtracting from this value converts both ways: cross-tab 3 is stored as -5, and -2 - (-5) gives
// 3 again. Indexes of pairs start at 0 and so never meet these values.
constexpr int32_t kFirstCrossTab = -2;

// The summary's pointer to its cross-tab is just compared; the number comes from the matching
// object in the report's own list. Without a match the summary counts as one of an area pair, or
// of nothing.
int32_t placeOf(const RDReportDefinition& report, const RDFieldDefinition& field) {
  const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field);
  if (!summary) return kNotFound;
  // One that is still held may outlive its cross-tab.
  for (const RDReportObject* crossTab : report.GetCrossTabs())
    if (crossTab == summary->GetCrossTab())
      return kFirstCrossTab - dynamic_cast<const GridContents&>(*crossTab).GetGridIdentifier();
  return summary->GetAreaPair() ? report.GetAreaPairIndex(summary->GetAreaPair()) : kNotFound;
}

// The description alone gives a summary that belongs nowhere.
ErrorCode readSummaryOfCrossTab(const RDReportDefinition& report, QMArchive& archive, int32_t place,
                                RDFieldDefinition*& field) {
  RDFieldManager& fields = report.GetFieldManager();
  RDReportObject* crossTab = FindCrossTab(report, uint8_t(kFirstCrossTab - place));
  if (!crossTab) return QMSetError(error::notSupported);
  if (auto e = fields.ReadEmbeddedField(archive, field)) return e;
  // Holds the field just read while its operands serve to look up the real summary. That summary
  // then replaces it in the answer.
  const FieldReference untilFound(nullptr, field, CountedAs::Hold);
  const auto* described = dynamic_cast<const RDSummaryFieldDefinition*>(field);
  if (!described) return QMSetError(error::notSupported);
  RDSummaryFieldDefinition* summary = nullptr;
  if (auto e = fields.GetSummaryField(crossTab, described->GetOperands(), summary)) return e;
  field = summary;
  return 0;
}

}  // namespace

ErrorCode Snapshot::write(const RDReportDefinition& report, const Transfer& store) {
  return guarded([&]() -> ErrorCode {
    QMMemFile file;
    QMArchive archive(file, CArchive::store, report.GetDocument(), kTextInMemory);
    if (auto e = store(archive)) return e;
    // The archive may still buffer bytes, so it is closed before the file gives them up. An error
    // here returns before bytes_ is replaced.
    if (auto e = archive.Close()) return e;
    bytes_ = file.Detach();
    return 0;
  });
}

ErrorCode Snapshot::read(const RDReportDefinition& report, const Transfer& load) const {
  return guarded([&] {
    // A new file and archive for each call start at the first byte, which is why one snapshot can
    // be read repeatedly.
    QMMemFile file(bytes_);
    QMArchive archive(file, CArchive::load, report.GetDocument(), kTextInMemory);
    return load(archive);
  });
}

ErrorCode SnapshotField(const RDReportDefinition& report, const RDFieldDefinition& field,
                        Snapshot& snapshot) {
  return snapshot.write(report, [&](QMArchive& archive) -> ErrorCode {
    // The place goes first, because RestoreField needs it to choose how to read the description
    // that follows.
    if (auto e = archive.WriteLong(placeOf(report, field))) return e;
    return field.WriteEmbeddedDescription(archive);
  });
}

ErrorCode RestoreField(const RDReportDefinition& report, const Snapshot& snapshot,
                       FieldReference& reference) {
  return snapshot.read(report, [&](QMArchive& archive) -> ErrorCode {
    int32_t place = kNotFound;
    if (auto e = archive.ReadLong(place)) return e;
    const QMOwnerArray<RDAreaPair>& pairs = report.GetAreaPairs();
    // Just the upper bound is tested, since negative places have meanings of their own. With 5
    // pairs, 4 passes and 5 is refused.
    if (place >= pairs.GetSize()) return QMSetError(error::notSupported);
    RDFieldManager& fields = report.GetFieldManager();
    RDFieldDefinition* field = nullptr;
    // The order of the cases matters: once -2 and below, and then -1, are dealt with, the place is
    // an index from 0 up to the last pair, and pairs[place] is within range.
    if (auto e = place <= kFirstCrossTab ? readSummaryOfCrossTab(report, archive, place, field)
                 : place == kNotFound
                     ? fields.ReadEmbeddedField(archive, field)
                     : ReadSummaryOfPair(fields, archive, *pairs[place], PercentageBase::AsKept, field))
      return e;
    reference.Set(field);
    return 0;
  });
}

}  // namespace vr
