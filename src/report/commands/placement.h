// Where an object lands when it is inserted, moved or resized. Lengths are twips.
//
//   1. In an area of several columns it is brought into the first column.
//   2. A new object leaves room for its border, at the left and at the top.
//   3. A section that is too low grows.
//   4. The guidelines that lie on its edges are looked up.
//   5. It leaves the other guidelines, and hangs on those.
//
// A command asks planPlacement for the first three, grows the sections and puts the object there. Then it
// calls followGuidelines, since the report may still have narrowed the object. GuidelineTies undoes that.
#pragma once
#include <optional>

#include "platform/base/types.h"

namespace vr {

class RDReportObject;
class RDSection;

enum class Arrival { Inserted, Moved };

struct PlacementRequest {
  Arrival arrival = Arrival::Moved;
  Rect rect;  // The content rectangle that is asked for.
  // Where a line or a box is to end. Without a section it ends in the one in which it begins.
  const RDSection* endSection = nullptr;
  Point end;
};

struct Placement {
  Rect rect;
  Rect outerRect;  // It includes the lines and the shadow of the border.
  Point end;       // Only lines and boxes have one.
  // The heights to which the section and a box's end section must grow; nothing where they are high enough.
  // If that fails, an insert answers error::insertedObjectNotPlaced and a move error::sectionNotGrown.
  std::optional<int32_t> sectionHeight, endSectionHeight;
};

// Whether a new object gives way to those that stand where it is to go: it goes on below them, or beside them
// for as long as the page has room there.
enum class FreePlace { NotSought, Below, Beside };
Rect findFreePlace(const RDReportObject&, const RDSection&, const Rect&, FreePlace);

// How far an object can reach to the left and to the right before it meets another one or the page's edge.
struct RoomBeside {
  explicit RoomBeside(const RDReportObject&);
  int32_t left = 0, right;
};

// A chart does not stay in a page header or footer, but goes on to the top of the report's last section on
// that side. Answers the section in which it comes to stand, or null if the report has none there.
RDSection* sectionForChart(RDSection&);

// Changes nothing. The section must be in a report; the object need not be in the section yet.
Placement planPlacement(const RDReportObject&, const RDSection&, const PlacementRequest&);

struct GuidelineFollowing {
  bool attach = true;               // Without this the object only leaves guidelines.
  std::optional<int32_t> baseline;  // It counts from the object's top, and stands in for the object's own.
};

// Brings the ties of an object that stands in a report into line with its rectangle.
void followGuidelines(RDReportObject&, const GuidelineFollowing& = {});

}  // namespace vr
