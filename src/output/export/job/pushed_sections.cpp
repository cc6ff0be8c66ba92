/*
 * Holds the sections of one push at a time, from PushCondition or PushConditions until
 * PopConditions or the destructor. Both pushes refuse to start while sections are held, then set
 * the page number and go on in begin, which runs the formulas before the format event.
 */
#include "output/export/job/pushed_sections.h"

#include "report/bands/areas.h"

namespace vr {

int32_t PushedSections::PushConditions(const ExportAreaInfo* record, int32_t seek) {
  const RDArea* area = layout_.Find(record).area;
  if (!sections_.empty() || !area) return kExportWrongObject;
  if (setPageNumber_()) return kExportNoMemory;
  for (auto& section : area->GetSections()) sections_.push_back(section.get());
  return begin(seek);
}

int32_t PushedSections::PushCondition(const ExportSectionInfo* record, int32_t seek) {
  RDSection* section = layout_.Find(record).section;
  if (!sections_.empty() || !section) return kExportWrongObject;
  if (setPageNumber_()) return kExportNoMemory;
  sections_.push_back(section);
  return begin(seek);
}

int32_t PushedSections::begin(int32_t seek) {
  if (sections_.empty()) return kExportWrongObject;
  // Counts up even if the push fails below, so that results kept under an earlier number are not
  // taken for this one.
  ++number_;
  // The sections stay held, so a pop still succeeds.
  if (isLeftOut(reader_)) return kExportDone;
  if (const int32_t failure = seek ? TestConditions() : int32_t(kExportDone)) {
    // A failed push holds nothing and needs no pop.
    clear();
    return failure;
  }
  for (RDSection* section : sections_) section->FireFormatEvent(&reader_);
  return kExportDone;
}

int32_t PushedSections::TestConditions() {
  if (sections_.empty()) return kExportWrongObject;
  for (const RDSection* section : sections_)
    if (reader_.EvaluateSectionFormulas(*section)) return kExportNoMemory;
  return kExportDone;
}

int32_t PushedSections::PopConditions() {
  if (sections_.empty()) return kExportWrongObject;
  clear();
  return kExportDone;
}

// What a client has changed in the format event holds until here.
void PushedSections::clear() {
  for (RDSection* section : sections_)
    if (section->GetExistingProxy()) section->ClearTemporaries();
  sections_.clear();
}

}  // namespace vr
