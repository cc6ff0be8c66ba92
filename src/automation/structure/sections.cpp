/*
 * Serves a list of sections, either all those of a report or those of one area, and lets clients
 * find, insert and remove them. Item turns a number or a text into a section, and Delete relies on
 * it. Add works out its place by itself, because its index names a gap between sections rather
 * than a section. Both changes go through the report definition and are then recorded.
 */
#include "automation/structure/sections.h"

#include "automation/structure/section_names.h"
#include "framework/base/text.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {

CMSections::CMSections(RDArea& area) : Collection(area), ofArea_(true) {}

RDArea& CMSections::area() const {
  return about<RDArea>();
}

RDReportDefinition& CMSections::report() const {
  return *document()->GetReportDefinition();
}

int32_t CMSections::Count() const {
  return ofArea_ ? area().GetSections().GetSize() : int32_t(report().GetSections().size());
}

// A full name wins. Otherwise the text is read as letters, and a short name overrides that reading
// only if its section lies in this area.
std::optional<int32_t> CMSections::placeInArea(std::string_view name) const {
  const QMOwnerArray<RDSection>& sections = area().GetSections();
  for (int32_t i = 0; i < sections.GetSize(); ++i)
    if (equalInAnyCase(sections[i]->GetName(), name)) return i + 1;
  std::optional<int32_t> place = numberOfLetters(name);
  if (const auto inReport = findSectionByShortName(report(), name))
    if (const int32_t here = area().IndexOfSection(report().GetSections()[size_t(*inReport)]);
        here != kNotFound)
      place = here + 1;
  return place && *place <= sections.GetSize() ? place : std::nullopt;
}

Result<RDSection*> CMSections::Item(const VARIANT& index) const {
  if (!ofArea_) return sectionOfReport(report(), index);
  if (IsVariantInteger(index)) return itemOf(area().GetSections(), VariantToLong(index));
  if (!IsVariantString(index)) return DISP_E_TYPEMISMATCH;
  // Positions start at 1, so the 0 given for an unknown name finds nothing.
  return itemOf(area().GetSections(), placeInArea(VariantToString(index)).value_or(0));
}

Result<RDSection*> CMSections::Add(Ready, const VARIANT& index) {
  if (!ofArea_) return E_INVALIDARG;
  // Counts the sections that stay in front: in an area of 3, 0 inserts at the front and 3 at the
  // end. An unknown name keeps this default too.
  int32_t place = Count();
  if (IsVariantInteger(index))
    place = VariantToLong(index);
  else if (IsVariantString(index))
    place = placeInArea(VariantToString(index)).value_or(place);
  else if (!isMissing(index))
    return DISP_E_TYPEMISMATCH;
  if (place < 0 || place > Count()) return E_INVALIDARG;
  const RDAreaPair& pair = *area().GetAreaPair();
  RDSection& added =
      report().InsertSection(pair.CreateSection(area().GetIdentifier().header, uint16_t(place)));
  RecordChange();
  if (report().GetSectionIndex(&added) == kNotFound)
    return E_POINTER;  // A host that heard of it has deleted it.
  return &added;
}

Status CMSections::Delete(Ready, const VARIANT& index) {
  const Result<RDSection*> found = Item(index);
  if (found.status) return E_INVALIDARG;
  // Asks the section's own area, since Count() may be that of the whole report.
  if (found.value->GetArea()->GetSections().GetSize() == 1) return QMSetError(error::invalidSection);
  report().RemoveSection(*found.value, /*deleteIt=*/true);
  RecordChange();
  return {};
}

}  // namespace vr
