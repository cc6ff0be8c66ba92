// What is asked of a design that comes from a file or the clipboard, before anything computes with it. What
// no edit could have made answers error::notSupported.
#pragma once
#include "platform/base/error.h"

namespace vr {

class RDReportDefinition;
class RDReportObject;
class RDRulerDefinition;

// Checks the order and the numbers of the pairs, and the lengths of the page, the sections and their objects.
ErrorCode checkStoredDesign(const RDReportDefinition&);
ErrorCode checkStoredObject(const RDReportObject&);
ErrorCode checkStoredRuler(const RDRulerDefinition*);  // A missing ruler passes.

}  // namespace vr
