// Formats a grid: first its layout, then each of its objects whose look differs from the style.
#pragma once
#include "engine/grids/cross_tab_description.h"
#include "report/commands/command_groups.h"

namespace vr {

class RDCrossTabObject;
class RDGridObject;

// Its first child changes the layout. The others are made when that is done, so they find the new objects.
class FormatCrossTabGroupCommand : public QMUndoGroupCommand {
 public:
  using QMUndoGroupCommand::QMUndoGroupCommand;
  ErrorCode Do() override;

 protected:
  virtual RDGridObject* GetGridObject() const = 0;  // null if it is gone
  virtual ErrorCode BuildStyleCommands() = 0;       // Adds the other children.

  void FormatCells(const RDGridObject&, const GridFormats&);
  void FormatHeadings(const RDGridObject&, Axis, const GridFormats&);  // up to the first without a format

 private:
  void format(RDReportObject&, const ObjectInGridFmtOptions&);
  bool differs_ = false;  // whether any object does not look as the style wants it
};

class FormatCrossTabCommand : public FormatCrossTabGroupCommand {
 public:
  FormatCrossTabCommand(RDReportDocument&, const RDCrossTabObject&, const VCrossTabDescription&);
  ErrorCode Check() override;

 private:
  RDGridObject* GetGridObject() const override;
  ErrorCode BuildStyleCommands() override;

  ObjectLocation location_;
  ErrorCode failure_ = 0;  // of the description's copy
  GridFormats formats_;
};

}  // namespace vr
