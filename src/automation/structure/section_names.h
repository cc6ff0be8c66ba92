// Sections and areas by their short names, as clients write them: "D", "PH", "RFb", "GH2b".
#pragma once
#include <optional>
#include <string_view>

#include "automation/served/arguments.h"

namespace vr {

class RDArea;
class RDReportDefinition;
class RDSection;

// "a" is 1, "z" 26, "aa" 27. Nothing for other texts, and beyond 16 bits.
std::optional<int32_t> numberOfLetters(std::string_view);

// The section's position in the report's list of all sections, from 0; nothing when no section has the name.
// Subreports have no page areas.
std::optional<int32_t> findSectionByShortName(const RDReportDefinition&, std::string_view);
// Null when there is no such area. Letters behind the number of a group say nothing.
RDArea* findAreaByShortName(const RDReportDefinition&, std::string_view);

// A section of the report by its position from 1, its own name or its short one. DISP_E_BADINDEX when there
// is none, DISP_E_TYPEMISMATCH for other arguments.
Result<RDSection*> sectionOfReport(const RDReportDefinition&, const VARIANT& index);

// A section that a client gives as an object, or as an index of the report's sections.
class SectionArgument {
 public:
  SectionArgument(ServedBody&, const VARIANT& given);
  RDSection& operator*() const { return *section_; }

 private:
  RDSection* section_;
};

}  // namespace vr
