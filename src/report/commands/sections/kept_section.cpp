/*
 * Takes a section out of the report into storage and makes it anew from there. takeOut notes the
 * area, the index and the options that hold page breaks, takes the objects out one by one, and
 * archives the emptied section before removing it. putBack reads the archive, restores the
 * options, inserts the section and then returns the objects to it. Area and section are known by
 * index only, so the report must be as takeOut left it.
 */
#include "report/commands/sections/kept_section.h"

#include "report/bands/areas.h"
#include "report/commands/sections/section_options_command.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

// Answers null unless the section's area has exactly two sections.
RDSection* onlyOther(const RDSection& section) {
  const QMOwnerArray<RDSection>& sections = section.GetArea()->GetSections();
  // The comparison serves as the index: if the given section is the first, it yields 1, the other
  // one; if not, 0.
  return sections.GetSize() == 2 ? sections[sections[0] == &section] : nullptr;
}

}  // namespace

AreaPlace::AreaPlace(const RDArea& area)
    : pair_(area.GetReportDefinition()->GetAreaPairIndex(area.GetAreaPair())),
      header_(area.GetIdentifier().header) {}

RDArea* AreaPlace::find(const RDReportDefinition& report) const {
  const QMOwnerArray<RDAreaPair>& pairs = report.GetAreaPairs();
  return pair_ >= 0 && pair_ < pairs.GetSize() ? &pairs[pair_]->GetArea(header_) : nullptr;
}

ErrorCode SharedBreaks::keep(const RDSection& leaving) {
  // Options from an earlier use must not survive, as restore takes their presence to mean that
  // page breaks were handed over.
  options_.reset();
  RDSection* other = onlyOther(leaving);
  if (!other) return 0;
  RDReportDefinition& report = *leaving.GetReportDefinition();
  Options kept;
  if (auto e = keepOptions(report, leaving.GetArea()->GetOptions(), kept.area)) return e;
  if (auto e = keepOptions(report, other->GetDesignOptions(), kept.section)) return e;
  // Set only when both snapshots have succeeded, so restore never finds just one of them.
  options_ = std::move(kept);
  return 0;
}

ErrorCode SharedBreaks::restore(RDArea& area) const {
  if (!options_) return 0;
  if (area.GetSections().IsEmpty()) return QMSetError(error::notSupported);
  RDReportDefinition& report = *area.GetReportDefinition();
  if (auto e = restoreOptions(report, options_->area, area.GetOptions())) return e;
  // The section that stays is at index 0, as keep stores options only for an area of two and the
  // leaving one is out.
  return restoreOptions(report, options_->section, area.GetSections()[0]->GetDesignOptions());
}

ErrorCode KeptSection::takeOut(RDSection& section, PageBreaks pageBreaks) {
  RDReportDefinition& report = *section.GetReportDefinition();
  RDArea& area = *section.GetArea();
  area_.emplace(area);
  index_ = section.GetIdentifier().index;
  if (auto e = breaks_.keep(section)) return e;

  objects_.clear();
  const auto takeObjects = [&]() -> ErrorCode {
    const QMOwnerArray<RDReportObject>& objects = section.GetObjects();
    // The list shrinks with each object taken. A, B and C are kept as C, B, A; putObjectsBack goes
    // backwards and returns A first, so each object finds the list as it was when it left.
    while (!objects.IsEmpty()) {
      KeptObject kept;
      if (auto e = kept.takeOut(*objects[objects.GetSize() - 1])) return e;
      objects_.push_back(std::move(kept));
    }
    std::vector<StoredSectionObject> none;  // They have just been taken out.
    return section_.write(report, [&](QMArchive& archive) { return section.StoreToArchive(archive, none); });
  };
  // Covers the archiving too: if that fails, the section is still in the report and gets its
  // objects back.
  if (ErrorCode failure = guarded(takeObjects))
    return recoverFrom(failure, *report.GetDocument(), [&] { return putObjectsBack(report); });

  report.RemoveSection(section, /*deleteIt=*/true);
  // Counted after the removal. With two or more sections left, or none, no page breaks have
  // changed hands.
  const bool leftOneAlone = area.GetSections().GetSize() == 1;  // which has handed its page breaks over
  if (pageBreaks == PageBreaks::HandedOver || !leftOneAlone) return 0;
  if (auto e = breaks_.restore(area)) return e;
  report.Changed(ChangeSections);
  return 0;
}

ErrorCode KeptSection::putObjectsBack(RDReportDefinition& report) const {
  for (auto object = objects_.rbegin(); object != objects_.rend(); ++object)
    if (auto e = object->putBack(report)) return e;
  return 0;
}

ErrorCode KeptSection::putBack(RDReportDefinition& report) const {
  RDArea* area = area_ ? area_->find(report) : nullptr;
  if (!area) return QMSetError(error::notSupported);
  std::unique_ptr<RDSection> read;
  if (auto e = section_.read(report, [&](QMArchive& archive) {
        return RDSection::LoadFromArchive(archive, *area, index_, {}, read);
      }))
    return e;
  // Must come before the insertion: restore takes the section at index 0 for the one that stayed,
  // and the returning section may take that index itself.
  if (auto e = breaks_.restore(*area)) return e;
  RDSection& section = report.InsertSection(std::move(read));
  const ErrorCode failure = putObjectsBack(report);
  // The section goes again with the objects that it has got so far. The kept data is not changed
  // by this method.
  if (failure) report.RemoveSection(section, /*deleteIt=*/true);
  return failure;
}

}  // namespace vr
