// Fields and sections of reports from before version 5.
#include "engine/older/converter.h"

namespace vr {

// On the error neither the field pointer nor the string is set, so a caller must not use them.
ErrorCode RDLegacyReportConverter::ReadFieldReference(QMTLVFile&, RDFieldDefinition*&, std::string&) {
  return QMSetError(error::notImplemented);
}
ErrorCode RDLegacyReportConverter::readFieldRecord(QMTLVFile&, older::SavedPlace, RDFieldDefinition*&,
                                                   std::string&) {
  return QMSetError(error::notImplemented);
}
// Finds nothing for any number, and sets no error: callers have to handle null themselves.
RDSection* RDLegacyReportConverter::findSection(uint16_t) const {
  return nullptr;
}
// Null here differs from an empty list and must not be dereferenced.
const std::vector<older::LinePlace>* RDLegacyReportConverter::findLines(const RDSection&) const {
  return nullptr;
}

}  // namespace vr
