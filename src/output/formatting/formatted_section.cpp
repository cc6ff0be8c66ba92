/*
 * Gives a placed section its level, its objects and its way back to the data. The level comes from
 * the kind of area, objects are taken over together with a link back to the section, and a reader
 * can be opened again at the record that the section was made from. The record state is shared and
 * constant, so a reader works on a clone of its running totals.
 */
#include "output/formatting/formatted_section.h"

#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/running_totals.h"
#include "report/sources/record_reader.h"

namespace vr {

// Group numbers count from 0. With three groups the report is 0, the groups are 1 to 3, the
// details 4 and the page 5.
uint16_t LevelOf(const RDAreaPair& pair) {
  switch (pair.GetKind()) {
    case AreaKind::Group: return pair.GetIdentifier().groupNumber + 1;
    case AreaKind::Detail: return pair.GetReportDefinition()->GetNumberOfGroups() + 1;
    case AreaKind::Page: return pair.GetReportDefinition()->GetNumberOfGroups() + 2;
    default: return 0;
  }
}

ErrorCode openReaderAt(DSDataSourceBase& source, const PFRecordState& record,
                       const FLVariableValueSet* variables, Ref<DSRecordReader>& reader) {
  reader = makeRef<DSRecordReader>(source);
  if (record.runningTotals) reader->SetSharedValues(record.runningTotals->Clone());
  // Variables are kept exactly when no set was passed in.
  return reader->Open(record.position, variables, nullptr, {}, /*keepVariables=*/!variables);
}

PFFormattedSection::PFFormattedSection(RDSection& section, DSDataSourceBase* source,
                                       Ref<const PFRecordState> record, bool transient)
    : section_(section), source_(source), record_(std::move(record)), transient_(transient) {}

PFFormattedSection::~PFFormattedSection() = default;

ErrorCode PFFormattedSection::OpenRecordReader(Ref<DSRecordReader>& reader) const {
  if (!source_) return QMSetError(error::notSupported);
  return guarded([&] { return openReaderAt(*source_, *record_, nullptr, reader); });
}

void PFFormattedSection::AddObject(std::unique_ptr<PFFormattedObject> object) {
  object->SetSection(this);
  // One object that goes on is enough, and later ones never clear the flag.
  continued |= object->IsContinued();
  objects_.push_back(std::move(object));
}

void PFFormattedSection::InsertObject(std::unique_ptr<PFFormattedObject> object) {
  object->SetSection(this);
  objects_.insert(objects_.begin(), std::move(object));
}

int32_t PFFormattedSection::IndexOf(const PFFormattedObject* object) const {
  const auto found = std::ranges::find(objects_, object, &std::unique_ptr<PFFormattedObject>::get);
  return found == objects_.end() ? 0 : int32_t(found - objects_.begin());
}

}  // namespace vr
