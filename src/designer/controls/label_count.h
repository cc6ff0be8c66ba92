// How many labels fit on the paper of a report's printer. Lengths are twips.
#pragma once
#include <cstdint>

namespace vr {

class RDReportDefinition;
struct PageMargins;
struct SectionLayoutRecord;

// A label without a width or a height fits once. A report without a printer has no room.
int32_t CountLabelsAcross(const RDReportDefinition&, const PageMargins&, const SectionLayoutRecord& label);
int32_t CountLabelsDown(const RDReportDefinition&, const PageMargins&, const SectionLayoutRecord& label,
                        bool withoutPageSections);

// The height of all sections that are printed, but for the details.
int32_t PageSectionsHeight(const RDReportDefinition&);

}  // namespace vr
