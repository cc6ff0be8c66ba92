// Objects on the clipboard, and while they are dragged.
//
//   "Vantrel Reports Object"              the archive form of one object
//   "Vantrel Reports Object Descriptor"   what a window needs to show where it would land
//   "Vantrel Reports Home Report"         the report that it comes from (home_report.h)
//   "MultiVantrelObjects"                 a count (2 bytes), then the archive form of each
//   "MultiVantrelObjectDescriptors"       a count (2 bytes), then room for 100 descriptors
//
// A descriptor has 50 bytes, little-endian, in the order of the members below, after its own size (2 bytes).
#pragma once
#include <span>

#include "platform/ole/ole.h"
#include "report/objects/report_object.h"

namespace vr {

ClipFormat objectClipboardFormat();
ClipFormat descriptorClipboardFormat();
ClipFormat objectsClipboardFormat();
ClipFormat descriptorsClipboardFormat();

struct ReportObjectDescriptor {
  static constexpr uint16_t kSize = 50;
  // The drag point comes in hundredths of a millimetre. Also called FillObjectDescriptor.
  ReportObjectDescriptor(const RDReportObject&, std::optional<Point> drag);
  std::string bytes() const;

  Size content, full;
  Point contentInFull, dragPoint;
  int32_t baseline;
  uint16_t fieldKind;  // For objects that are no fields: whether it is a cross-tab.
  RDReportObject::AnalysisData analysis;
  uint16_t canCopy, isField, kindClass;
};

// Several objects at once. Our own designer copies one at a time, so only other programs need these.
// Puts nothing into the data source if there are more than 99 objects.
ErrorCode copyObjects(std::span<RDReportObject* const>, COleDataSource&, std::optional<Point> drag);
// Makes all objects, or none. They are not in their sections yet. An OLE object among them is refused: its
// data lie beside its block, where there is room for those of one object only.
ErrorCode pasteObjects(const DataObject&, const std::function<RDSection*(size_t index)>& sectionOf,
                       std::vector<std::unique_ptr<RDReportObject>>&);

}  // namespace vr
