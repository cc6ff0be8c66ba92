#pragma once

namespace vr {

class RDReportDefinition;
class RDReportObject;
struct RDXmlAttribute;

// The object whose value the XML export writes into the attribute, wherever it stands. Answers null for a
// literal one, and when no object shows the field.
RDReportObject* FindXmlSource(const RDReportDefinition&, const RDXmlAttribute&);

}  // namespace vr
