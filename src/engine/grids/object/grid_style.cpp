// A style's archive: for RDGridStyle, and what RDCrossTabStyle adds. All switches are words.
//
//   lines   grid   a number, 4 bytes   repeat row labels   keep columns together   suppress empty: rows,
//   columns totals first: rows, columns   indent row labels   indent, 4 bytes
//
//   hide the grand-total column, row   widths of total labels, 2 x 4 bytes   four words without a meaning
#include "engine/grids/object/grid_style.h"

#include "engine/grids/cross_tab_description.h"
#include "framework/objects/record_form.h"
#include "report/bands/design_limits.h"

namespace vr {
namespace {

// Reads or writes the values in their order, up to the first that fails.
template <class... T>
ErrorCode transferAll(FieldSink& sink, As as, T&... values) {
  ErrorCode e = 0;
  (void)(... || bool(e = TransferValue(sink, values, as)));
  return e;
}

ErrorCode transfer(FieldSink& sink, GridOptions& o, bool& showGrid) {
  if (auto e = transferAll(sink, As::Short, o.showGridLines, showGrid)) return e;
  if (auto e = TransferValue(sink, o.gridOption, As::Long)) return e;
  if (auto e =
          transferAll(sink, As::Short, o.repeatRowLabels, o.keepColumnsTogether, o.suppressEmpty.rows,
                      o.suppressEmpty.columns, o.totalsFirst.rows, o.totalsFirst.columns, o.indentRowLabels))
    return e;
  if (auto e = TransferValue(sink, o.rowLabelIndent, As::Long)) return e;
  o.rowLabelIndent = limitedLength(o.rowLabelIndent);
  return 0;
}

ErrorCode transfer(FieldSink& sink, CrossTabOptions& o) {
  if (auto e = transferAll(sink, As::Short, o.hideGrandTotal.columns, o.hideGrandTotal.rows)) return e;
  if (auto e = transferAll(sink, As::Long, o.totalLabelWidth, o.secondTotalLabelWidth)) return e;
  o.totalLabelWidth = limitedLength(o.totalLabelWidth);
  int16_t unused[4] = {};
  return transferAll(sink, As::Short, unused[0], unused[1], unused[2], unused[3]);
}

}  // namespace

ErrorCode RDGridStyle::StoreToArchive(QMArchive& archive) const {
  FieldSink sink(archive);
  GridOptions copy = options;  // The function also reads, and so wants what it may change.
  bool grid = showGrid;
  return transfer(sink, copy, grid);
}

ErrorCode RDGridStyle::LoadFromArchive(QMArchive& archive) {
  FieldSink sink(archive);
  return transfer(sink, options, showGrid);
}

void RDCrossTabStyle::Transpose() {
  RDGridStyle::Transpose();
  crossTab.hideGrandTotal.Transpose();
  if (options.indentRowLabels) std::swap(crossTab.totalLabelWidth, crossTab.secondTotalLabelWidth);
}

void RDCrossTabStyle::ApplyDescription(const CrossTabDescription& description) {
  options = description.options;
  showGrid = options.showGridLines;
  const int32_t second = crossTab.secondTotalLabelWidth;
  crossTab = description.crossTab;
  crossTab.secondTotalLabelWidth = second;
}

ErrorCode RDCrossTabStyle::StoreToArchive(QMArchive& archive) const {
  if (auto e = RDGridStyle::StoreToArchive(archive)) return e;
  FieldSink sink(archive);
  CrossTabOptions copy = crossTab;
  return transfer(sink, copy);
}

ErrorCode RDCrossTabStyle::LoadFromArchive(QMArchive& archive) {
  if (auto e = RDGridStyle::LoadFromArchive(archive)) return e;
  FieldSink sink(archive);
  return transfer(sink, crossTab);
}

}  // namespace vr
