// The names under which the XML export writes a report's parts. The report keeps those that are given out
// (RDReportDefinition::xmlNames).
#pragma once
#include <string>
#include <string_view>

namespace vr {

class RDReportDefinition;

void AssignXmlNames(RDReportDefinition&);  // Gives a name to each part that has none.
void ClearXmlNames(RDReportDefinition&);   // Takes all names away, with the other settings for XML.
// Finds the objects from which the attributes of XML elements take their values. Also called
// ResolveXmlAttributes.
void BindXmlTags(RDReportDefinition&);
void RegisterXmlNames(RDReportDefinition&);  // Lists the names anew from the parts that have them.
bool IsXmlNameFree(const RDReportDefinition&, std::string_view);
// Answers false if the name is there already. Also called RegisterXmlName.
bool AddXmlName(RDReportDefinition&, std::string);
// `clean` leaves out what stands behind a colon, and all characters that no name may have. Also called
// MakeXmlName.
std::string MakeUniqueXmlName(const RDReportDefinition&, std::string_view, bool clean);

}  // namespace vr
