// Where an object stands: all that a move or a new size changes. Undo puts the object back from here, past
// the rules by which a report places objects, for these may have changed since it came there.
#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "framework/picture/picture_scale.h"
#include "report/commands/guideline_ties.h"
#include "report/commands/snapshot.h"
#include "report/needs/grids.h"
#include "report/objects/report_object.h"

namespace vr {

class RDFieldObject;

// The field of a field object, or the fields of a text, or of all texts in a grid, in their order. Some may be
// null.
std::vector<RDFieldDefinition*> ShownFieldsOf(const RDReportObject&);
ErrorCode ReplaceShownField(RDReportObject&, int32_t index, RDFieldDefinition*);

// The summaries that an object shows, with their groups. An object that is pasted, or moved to another
// section, shows those of the group that it finds there.
class ShownSummaries {
 public:
  ErrorCode keep(const RDReportObject&);
  ErrorCode restore(RDReportObject&) const;  // Answers an error if a group is gone.

 private:
  struct Shown {
    int32_t index;  // among the fields that the object shows
    Snapshot field;
  };
  std::vector<Shown> summaries_;
};

// The object shows the field from then on. In a grid all its cells show the summary.
void showField(RDFieldObject&, RDFieldDefinition&);

// What clients are told of a move besides the object and its old place.
struct MoveNotice {
  uint16_t flags = 1;  // 0: the move is only a step of a larger change.
  uint16_t tag = 0;
};

class ObjectPlace {
 public:
  // The location is that of the object. Answers error::notSupported if it names nothing.
  ErrorCode keep(const RDReportObject&, const ObjectLocation&);
  // Moves the object back, also from another section, and sends ChangeObjectMoved. Answers
  // error::notSupported if a section or a guideline is gone.
  ErrorCode moveBack(RDReportObject&, MoveNotice) const;
  // The same for an object that has come to its section otherwise. It tells nobody.
  ErrorCode apply(RDReportObject&) const;

  const ObjectLocation& location() const { return location_; }

 private:
  ObjectLocation location_;
  Rect rect_;
  std::optional<PictureScale> scale_;  // It may be finer than what follows from the size.
  int32_t endSection_ = kNotFound;     // The index of the section in which a line or a box ends.
  Point end_;
  GuidelineTies ties_;
  ShownSummaries summaries_;
  std::unique_ptr<GridSizes> grid_;  // of the grid in which it stands
};

}  // namespace vr
