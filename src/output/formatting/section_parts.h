// What an object that grows does to the rest of its section. Lengths are twips.
//
// What lies wholly below it, and would be covered, moves down by as much, and may cover something else in
// turn. What stands beside it stays. A text that names a field goes with it; a box goes with what it frames,
// and takes along what it frames; lines that meet keep meeting.
#pragma once
#include <span>

#include "platform/base/types.h"

namespace vr {

class RDReportObject;

// An object, a line or a box.
struct SectionPart {
  // A point: by so much objects may reach into each other, and lines miss each other, before anybody sees it.
  static constexpr int32_t kUnseen = 20;
  enum Kind : uint8_t {
    None,  // The object is not shown, or all of it stands on earlier pages.
    Object,
    Caption,  // a text that is the same for all records
    Line,
    Box,
  };
  bool isDrawing() const { return kind == Line || kind == Box; }

  Kind kind = None;
  const RDReportObject* object = nullptr;  // for the caller
  Rect place;                              // in the design, with its border; as wide as on the page
  // Whether these edges lie in the section, and on no earlier page.
  bool hasTop = true, hasBottom = true;
  int32_t growth = 0;                     // by how much it is higher than in the design
  int32_t leastTop = 0, leastBottom = 0;  // how far its edges move at least

  // ---- The answer: how far its edges move down
  int32_t top = 0, bottom = 0;
  const SectionPart* movedBy = nullptr;  // the one above it that moves it; null if its top stays
};

// By so much what stands below an object may reach into it: lines of text that are set closely overlap a
// little.
int32_t SlackBelow(const Rect& place);

void MoveBelowGrowth(std::span<SectionPart>);

// Lets objects grow only so far that what they move still ends above that line. Texts that have grown in vain
// are to be cut where they end now.
void LimitGrowth(std::span<SectionPart>, int32_t bottom);

}  // namespace vr
