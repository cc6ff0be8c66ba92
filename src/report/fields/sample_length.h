#pragma once
#include <cstdint>

namespace vr {

class RDFieldDefinition;

// The length of a sample that needs as much room as the field's values. It is the field's own; but a text
// from a database counts the characters that its column declares, and one for its end, where the length
// counts the bytes that they may take.
uint32_t sampleLengthOf(const RDFieldDefinition&);

}  // namespace vr
