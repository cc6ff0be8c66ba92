/*
 * Takes a group out of the report and makes it anew. takeOut stores the area pair and the options,
 * takes out the sections one by one and then deletes the group. putBack goes the other way: first
 * the pair with its options, then its place among the groups, and last the sections, which need
 * the areas to stand in.
 */
#include "report/commands/groups/kept_group.h"

#include "framework/files/memory_file.h"
#include "report/bands/areas.h"
#include "report/commands/command_steps.h"
#include "report/commands/groups/kept_options.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {

ErrorCode KeptGroup::takeOut(RDGroupAreaPair& group) {
  RDReportDefinition& report = *group.GetReportDefinition();
  number_ = group.GetIdentifier().groupNumber;
  QMMemFile file;
  if (auto e = group.StoreToArchive(file)) return e;
  if (auto e = keepGroupOptions(report, group.GetGroupOptions(), options_)) return e;
  pair_ = file.Detach();

  sections_.clear();
  for (bool header : {false, true}) {  // From the last section to the first, so that their places stay.
    const QMOwnerArray<RDSection>& sections = group.GetArea(header).GetSections();
    while (!sections.IsEmpty()) {
      KeptSection kept;
      // Taking the section out shortens the array, which ends the loop. If one fails, those
      // already taken are put back.
      if (auto e = kept.takeOut(*sections[sections.GetSize() - 1], KeptSection::PageBreaks::Stay))
        return recoverFrom(e, *report.GetDocument(), [&] { return putSectionsBack(report); });
      sections_.push_back(std::move(kept));
    }
  }
  report.DeleteGroupAreaPair(group, true);  // It is deleted: putBack makes another one.
  return 0;
}

ErrorCode KeptGroup::putBack(RDReportDefinition& report) const {
  QMMemFile file(pair_);
  std::unique_ptr<RDGroupAreaPair> read;
  std::unique_ptr<RDGroupOptions> options;
  if (auto e = RDGroupAreaPair::LoadFromArchive(file, report, read)) return e;
  if (auto e = readGroupOptions(report, options_, options)) return e;
  const uint16_t innermost = report.GetNumberOfGroups();
  read->SetGroupNumber(innermost);
  read->SetGroupCondition(*options);
  RDGroupAreaPair& group = report.InsertGroupAreaPair(std::move(read));
  // If group 1 of three was deleted, two remain and the new one enters as number 2. The order then
  // becomes old 0, new, old 1. A group that was the innermost is already in place.
  if (number_ < innermost) {
    std::vector<RDGroupAreaPair*> order;
    for (uint16_t n = 0; n < innermost; ++n) order.push_back(report.GetGroupAreaPair(n));
    order.insert(order.begin() + number_, &group);
    report.ReorderGroups(order);
  }
  return putSectionsBack(report);
}

// The section taken last goes back first, so each finds its area as it was when it was taken.
ErrorCode KeptGroup::putSectionsBack(RDReportDefinition& report) const {
  for (auto section = sections_.rbegin(); section != sections_.rend(); ++section)
    if (auto e = section->putBack(report)) return e;
  return 0;
}

}  // namespace vr
