#pragma once

namespace vr {

class RDFieldDefinition;

// Whether the field has a record in the stored report. References count only such fields.
bool IsStoredField(const RDFieldDefinition&);

}  // namespace vr
