// What is asked of a design that comes from a file or the clipboard, before anything computes with it. What
// no edit could have made answers error::notSupported.
#pragma once
#include <string>

#include "platform/base/error.h"

namespace vr {

class RDReportDefinition;
class RDReportObject;
class RDRulerDefinition;
enum class FileFormat : uint16_t;

// Checks the order and the numbers of the pairs, and the lengths of the page, the sections and their objects.
ErrorCode checkStoredDesign(const RDReportDefinition&);
ErrorCode checkStoredObject(const RDReportObject&);
ErrorCode checkStoredRuler(const RDRulerDefinition*);  // A missing ruler passes.

// Whether the report can be saved in that format. The message gets the reasons why not.
bool CanSaveInFormat(const RDReportDefinition&, FileFormat, std::string& message);

}  // namespace vr
