// The commands that format a grid: first its layout, then each of its objects whose look differs from the
// style.
#pragma once
#include "engine/grids/cross_tab_description.h"
#include "report/commands/command_groups.h"

namespace vr {

class RDCrossTabObject;
class RDGridObject;

// The first child changes the layout. The others are made when that is done, so they find the new objects.
class FormatCrossTabGroupCommand : public QMUndoGroupCommand {
 public:
  ErrorCode Do() override;

 protected:
  FormatCrossTabGroupCommand(RDReportDocument&, int32_t nameId, const RDGridObject&, const GridFormats&);

 private:
  // Helpers of Do, which add the other children.
  void formatCells(const RDGridObject&);
  void formatHeadings(const RDGridObject&, Axis);  // up to the first without a format
  void format(RDReportObject&, const ObjectInGridFmtOptions&);

  ObjectLocation location_;
  GridFormats formats_;
  bool differs_ = false;  // whether any object does not look as the style wants it
};

class FormatCrossTabCommand : public FormatCrossTabGroupCommand {
 public:
  FormatCrossTabCommand(RDReportDocument&, const RDCrossTabObject&, const VCrossTabDescription&);
  ErrorCode Check() override;

 private:
  ErrorCode failure_ = 0;  // of the description's copy
};

}  // namespace vr
