// Sections by their short names, as clients write them: "D", "PH", "RFb", "GH2b".
#pragma once
#include <optional>
#include <string_view>

namespace vr {

class RDReportDefinition;

// "a" is 1, "z" 26, "aa" 27. Nothing for other texts, and beyond 16 bits.
std::optional<int32_t> numberOfLetters(std::string_view);

// The section's position in the report's list of all sections, from 0; nothing when no section has the name.
// Subreports have no page areas.
std::optional<int32_t> findSectionByShortName(const RDReportDefinition&, std::string_view);

}  // namespace vr
