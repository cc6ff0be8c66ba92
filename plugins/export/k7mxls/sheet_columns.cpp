#include "plugins/export/k7mxls/sheet_columns.h"

#include <algorithm>

#include "output/export/options_api.h"
#include "plugins/export/common/record_job.h"

namespace vr {
namespace {

constexpr int32_t kSameEdge = 60;  // twips

// The numbers of VRAreaKind, for a client's choice.
constexpr struct {
  uint16_t chosen;
  ExportAreaKind kind;
} kChosenAreas[] = {
    {1, ExportAreaKind::ReportHeader},    {2, ExportAreaKind::PageHeader},  {3, ExportAreaKind::GroupHeader},
    {4, ExportAreaKind::Details},         {5, ExportAreaKind::GroupFooter}, {7, ExportAreaKind::PageFooter},
    {8, ExportAreaKind::SubreportFooter},
};

bool isChosen(const ExportAreaInfo& area, const ExportSheetOptions& options) {
  const auto* row = std::ranges::find(kChosenAreas, options.areaType, [](auto& row) { return row.chosen; });
  return row != std::end(kChosenAreas) && area.kind == row->kind &&
         (!area.group || area.group->number == options.areaGroupNumber);
}

bool isChart(const ExportReportObjectInfo& object) {
  return object.kind == ExportObjectKind::Chart || object.kind == ExportObjectKind::Map;
}

}  // namespace

uint16_t areaTypeOf(ExportAreaKind kind) {
  const auto* row = std::ranges::find(kChosenAreas, kind, [](auto& row) { return row.kind; });
  return row == std::end(kChosenAreas) ? 0 : row->chosen;
}

bool hasCell(const ExportReportObjectInfo& object) {
  using enum ExportObjectKind;
  if (object.kind == Subreport) {
    const auto* subreport = static_cast<const ExportSubreportObject*>(object.details);
    return mayShow(object) && subreport && subreport->onDemand;
  }
  return mayShow(object) && object.kind != Line && object.kind != Box && object.kind != Grid;
}

// Tabular sheets have a column for each object, others one for each edge. An area without objects leaves the
// choice to all others.
SheetColumns::SheetColumns(const ExportReportInfo& report, const ExportSheetOptions& options) {
  const auto take = [&](auto chooses) {
    for (const ExportAreaInfo* area : report.areas) {
      if (!chooses(*area) || !mayShow(*area->format)) continue;
      const size_t firstOfArea = columns_.size();
      for (const ExportSectionInfo* section : area->sections) {
        if (!mayShow(*section->format)) continue;
        for (const auto& line : linesOf(*section))
          for (const ExportReportObjectInfo* object : line) {
            const auto isSame = [&](const Column& column) {
              return std::abs(column.left - object->left) < kSameEdge;
            };
            if (!hasCell(*object)) continue;
            const Column column = {object->left, isChart(*object) ? 0 : object->width, object};
            // In a tabular row, what follows a chart stands beside it.
            if (options.tabular && columns_.size() > firstOfArea)
              columns_.back().width = columns_.back().object->width;
            const auto same = options.tabular ? columns_.end() : std::ranges::find_if(columns_, isSame);
            if (same == columns_.end())
              columns_.push_back(column);
            else if (!same->width)
              *same = column;
          }
      }
    }
  };
  take([&](const ExportAreaInfo& area) { return isChosen(area, options); });
  if (columns_.empty()) take([](const ExportAreaInfo&) { return true; });
  if (!options.tabular) std::ranges::stable_sort(columns_, {}, &Column::left);
}

uint16_t SheetColumns::nearest(int32_t left) const {
  const auto found =
      std::ranges::min_element(columns_, {}, [&](const Column& c) { return std::abs(c.left - left); });
  return uint16_t(found - columns_.begin());
}

std::vector<SheetCell> SheetColumns::place(const std::vector<const ExportReportObjectInfo*>& objects,
                                           int32_t offset, std::set<uint16_t>& taken,
                                           const Edges& edges) const {
  std::vector<SheetCell> cells;
  for (const ExportReportObjectInfo* object : objects) {
    if (!hasCell(*object)) continue;
    const auto own = std::ranges::find(columns_, object, &Column::object);
    const auto same = std::ranges::find_if(
        edges, [&](const auto& edge) { return std::abs(edge.first - object->left) < kSameEdge; });
    uint16_t column = own != columns_.end() ? uint16_t(own - columns_.begin())
                      : same != edges.end() ? same->second
                                            : nearest(object->left + offset);
    while (!taken.insert(column).second) ++column;
    cells.push_back({object, column});
  }
  return cells;
}

}  // namespace vr
