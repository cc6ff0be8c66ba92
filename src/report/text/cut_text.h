// A text that loses its end for want of room ends in "…" on the page. Who searches it, or exports its data,
// still has all of it.
#pragma once
#include "report/text/paragraph_array.h"

namespace vr {

// The functions below go by the lines that BreakAllParagraphs has made for the same room. `mostLines`: 0
// means no limit.

// Whether the whole text fits. The room's bottom edge may take a quarter of a line: that is below its
// letters. The first line always counts.
bool ShowsAll(const RDParagraphArray&, LineRoom, uint32_t mostLines = 0);
// Answers what shows instead, with its lines; null if nothing is lost.
Ref<RDParagraphArray> MarkIfCut(const RDParagraphArray&, LineRoom, uint32_t mostLines = 0);
// The whole text from where those lines of the marked one begin, each paragraph on one line. It has no more
// lines than those, for others stand below them: the last one has all that follows.
Ref<RDParagraphArray> WholeTextFrom(LineRange shown, const RDParagraphArray& marked,
                                    const RDParagraphArray& whole);

}  // namespace vr
