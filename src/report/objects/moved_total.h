// What becomes of a total when the field or the text that shows it moves to another section.
#pragma once
#include "report/bands/section.h"

namespace vr {

// Whether it becomes that of the group in which it stands now. It stays where there is no group, as in the
// details and on the page, and between sections of one group, where somebody may have chosen another's.
inline bool TotalFollows(const RDSection& from, const RDSection& to) {
  return from.GetAreaPair() != to.GetAreaPair() && to.CanInsertSummaryField();
}

}  // namespace vr
