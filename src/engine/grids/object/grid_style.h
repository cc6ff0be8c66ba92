// How a grid is shown. The definition of each grid has a style of its own.
#pragma once
#include "engine/grids/object/grid_options.h"
#include "engine/grids/object/object_format.h"
#include "framework/base/object.h"

namespace vr {

struct CrossTabDescription;

class RDGridStyle : public QMObject {
 public:
  GridOptions options;
  // Clients and experts set it together with options.showGridLines, which decides about all lines. Pages also
  // ask this one, but only for the lines within headings and beside grand totals.
  bool showGrid = true;
  GridFormats formats;  // for the groups and summaries that are being inserted; neither stored nor copied

  // ---- Only cross-tabs have these. A grand total is that of the axis on which it is a line: the grand-total
  // column shows the "row grand totals".
  virtual bool HidesGrandTotal(Axis) const { return false; }
  virtual void SetHidesGrandTotal(Axis, bool) {}
  virtual int32_t GetTotalLabelWidth() const { return -1; }  // twips; -1: none, or not set yet
  virtual void SetTotalLabelWidth(int32_t) {}

  virtual void Transpose() { options.Transpose(); }
  virtual ErrorCode StoreToArchive(QMArchive&) const;  // Leaves out lines and formats.
  virtual ErrorCode LoadFromArchive(QMArchive&);
};

class RDCrossTabStyle : public RDGridStyle {
 public:
  CrossTabOptions crossTab;

  bool HidesGrandTotal(Axis axis) const override { return crossTab.hideGrandTotal[axis]; }
  void SetHidesGrandTotal(Axis axis, bool hide) override { crossTab.hideGrandTotal[axis] = hide; }
  int32_t GetTotalLabelWidth() const override { return crossTab.totalLabelWidth; }
  void SetTotalLabelWidth(int32_t width) override { crossTab.totalLabelWidth = width; }

  // Also exchanges the grand totals, and the widths of the total labels if row labels are indented.
  void Transpose() override;
  void ApplyDescription(const CrossTabDescription&);  // Keeps the second total label width.
  ErrorCode StoreToArchive(QMArchive&) const override;
  ErrorCode LoadFromArchive(QMArchive&) override;
};

}  // namespace vr
