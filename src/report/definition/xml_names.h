// The names under which the XML export writes a report's parts. The report keeps those that are given out
// (RDReportDefinition::xmlNames).
#pragma once
#include <string>
#include <string_view>

namespace vr {

class RDReportDefinition;

void AssignXmlNames(RDReportDefinition&);
void ClearXmlNames(RDReportDefinition&);
void BindXmlTags(RDReportDefinition&);  // Also called ResolveXmlAttributes.
void RegisterXmlNames(RDReportDefinition&);
bool IsXmlNameFree(const RDReportDefinition&, std::string_view);
// Answers false if the name is there already. Also called RegisterXmlName.
bool AddXmlName(RDReportDefinition&, std::string);
// Also called MakeXmlName.
std::string MakeUniqueXmlName(const RDReportDefinition&, std::string_view, bool clean);

}  // namespace vr
