// Pages can be shown before their total count is known. Then fields that need it show nothing. The bodies lie
// in reader_values.cpp.
#pragma once

namespace vr {

class DSRecordReader;
class RDFieldDefinition;

bool NeedsPageCount(const RDFieldDefinition&);  // The total count of pages itself, or a formula with it.
// Whether the field needs the count of pages while that is unknown.
bool LacksPageCount(DSRecordReader&, const RDFieldDefinition&);

}  // namespace vr
