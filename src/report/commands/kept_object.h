// All that brings a deleted object back as it was stored: its clipboard form, and what that form leaves out.
//
// Places count among the objects that are there at the time. So several objects are taken out one after the
// other, and put back in the opposite order.
#pragma once
#include <memory>
#include <optional>

#include "platform/base/block.h"
#include "platform/ole/client_item.h"
#include "report/commands/fields/kept_field.h"
#include "report/commands/groups/kept_charts.h"
#include "report/commands/object_place.h"
#include "report/needs/grids.h"

namespace vr {

class KeptObject {
 public:
  // Keeps the object as it is now, and changes nothing. Answers error::notSupported for what cannot come
  // back: a subreport, a cell of a grid, an object that stands in no section. After a failure it holds what
  // it held.
  ErrorCode keep(RDReportObject&);
  // Keeps the object and deletes it from the report, which sends ChangeObjectRemoved.
  ErrorCode takeOut(RDReportObject&);
  // Makes a new object at the old location, and sends ChangeObjectInserted. The section does not grow.
  // Answers error::notSupported if nothing is kept, or if a section or a guideline of the object is gone;
  // after any failure the object is not in the report.
  ErrorCode putBack(RDReportDefinition&) const;

  const ObjectLocation& location() const { return place_.location(); }

 private:
  // The clipboard form gives a picture field a new stream, and turns its sample into a bitmap.
  struct Sample {
    Block picture;
    uint32_t streamNumber;
  };

  // A formula that does not compile still knows the fields of an earlier text. It forgets them with its last
  // use, which this object may be.
  struct FaultyFormula {
    std::string name;
    FieldRecord record;
  };

  ErrorCode keepFaultyFormulas(const RDReportObject&);
  ErrorCode restoreOthers(const RDReportDefinition&) const;  // what the object's end took from others
  ErrorCode rebuild(RDSection&, std::unique_ptr<RDReportObject>&) const;

  std::shared_ptr<const DataObject> data_;
  ObjectPlace place_;
  int32_t dispatchId_ = -1;
  std::vector<FieldType> shownTypes_;  // A verification may give the columns others.
  std::optional<Sample> sample_;
  COleClientItem::Record item_;  // of an OLE object
  GridIdentity grid_;
  KeptCharts charts_;                      // of those that show the values of this grid
  std::vector<int16_t> percentageLevels_;  // of a chart or a map
  std::vector<FaultyFormula> faulty_;
};

}  // namespace vr
