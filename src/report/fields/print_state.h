// What keeps a state from one record to the next while pages are formatted.
#pragma once

namespace vr {

class RDFieldDefinition;

// Whether the field's value rests on what was printed before, as that of a counter or a page number does, and
// not on the record and its groups alone.
bool dependsOnPages(RDFieldDefinition&);

}  // namespace vr
