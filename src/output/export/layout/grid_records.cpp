// The design of a grid: the fields of its rows, columns and cells, and its lines.
#include "engine/grids/object/grid_object.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/grid/section_heading.h"
#include "output/export/grid_api.h"
#include "output/export/layout/design_formats.h"
#include "output/export/layout/export_layout.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"

namespace vr {

// Older libraries know only one grid. They expect the first that there is in the areas of the table below, in
// this order.
RDGridObject* ExportLayout::findGridOfDetails(const RDReportDefinition& report) {
  // The kinds are the outer loop below, so this order outranks the order of the area pairs: a grid
  // in a report header is found before one in a page header, wherever their pairs stand.
  constexpr struct {
    AreaKind kind;
    bool header;
  } kOrder[] = {{AreaKind::Group, true}, {AreaKind::Report, true},  {AreaKind::Page, true},
                {AreaKind::Page, false}, {AreaKind::Report, false}, {AreaKind::Group, false}};
  for (const auto [kind, header] : kOrder)
    for (auto& pair : report.GetAreaPairs()) {
      const RDArea& area = header ? pair->GetHeaderArea() : pair->GetFooterArea();
      if (area.GetIdentifier().kind != kind) continue;
      for (auto& section : area.GetSections())
        for (auto& object : section->GetObjects())
          if (object->IsGridObject()) return static_cast<RDGridObject*>(object.get());
    }
  // Reached when no area of the table has a grid. One in an area of another kind does not count.
  return nullptr;
}

// The grid's record comes from make, so a callback can find the grid by it. The records of its
// lines come straight from the arena and have no source.
const ExportGridObject* ExportLayout::describeGrid(RDGridObject& grid) {
  auto& record = make<ExportGridObject>({.object = &grid});
  const RDGridObjectDefinition& definition = grid.GetDefinition();
  record.rowGroups = describeGridGroups(grid, Axis::Rows);
  record.columnGroups = describeGridGroups(grid, Axis::Columns);

  std::vector<const ExportFieldInfo*> summaries;
  for (size_t i = 0; i < definition.GetSummaryCount(); ++i)
    summaries.push_back(describeField(definition.GetSummaryField(i)));
  record.summarizedFields = arena_.List(summaries);
  // The first summary also stands by itself in field, which is null for a grid without summaries.
  record.field = summaries.empty() ? nullptr : summaries.front();

  const RDGridStyle& style = grid.GetStyle();
  record.showsGridLines = style.showGrid || style.options.showGridLines;
  std::vector<const ExportGridLineInfo*> lines;
  // Each kind gets a record, drawn or not, so the place in the list equals the kind; skipping
  // lines that are not drawn would break that.
  for (size_t kind = 0; kind < kGridLineKindCount; ++kind) {
    const RDGridLineFormat& look = style.options.lines.GetLine(GridLineKind(kind));
    auto& line = arena_.Make<ExportGridLineInfo>();
    line.kind = uint16_t(kind);
    line.width = look.GetWidth();
    line.drawn = look.drawn;
    line.colour = uint32_t(look.colour);
    line.style = look.GetStyle();
    lines.push_back(&line);
  }
  record.gridLines = arena_.List(lines);
  record.isOlapGrid = grid.IsOlapGridObject();
  // The cast below holds for OLAP grids only, so other grids leave here, with the heading members
  // as the arena made them.
  if (!record.isOlapGrid) return &record;
  RDOlapGridSectionHeadingObject& heading = *static_cast<RDOlapGridObject&>(grid).GetHeading();
  // A heading needs both a placement and at least one line; otherwise no record is made for it.
  record.hasSectionHeading = heading.GetPlacement() != OLAPItemEntry::None && heading.GetLineCount();
  if (record.hasSectionHeading) record.sectionHeading = &describeObject(heading);
  return &record;
}

// The list is one longer than the groups of the axis: with two groups it has three entries, and
// group i stands at i + 1.
ExportList<ExportGridGroupInfo> ExportLayout::describeGridGroups(const RDGridObject& grid, Axis axis) {
  const RDGridObjectDefinition& definition = grid.GetDefinition();
  std::vector<const ExportGridGroupInfo*> groups;
  auto& grandTotal = arena_.Make<ExportGridGroupInfo>();  // libraries expect it first
  // The grand total has no field of its own, so it gets a record with an empty text and length 1,
  // as an empty text object does.
  grandTotal.field = describeShownText("", 1);
  groups.push_back(&grandTotal);
  for (size_t i = 0; i < definition.GetGroupCount(axis); ++i) {
    const RDGridGroup& group = *definition.GetGroup(axis, i);
    auto& record = arena_.Make<ExportGridGroupInfo>();
    record.field = describeField(group.GetCondition().GetConditionField());
    // Only groups of grids that are not OLAP grids may be cast to RDCrossTabGroup. For the others,
    // condition and descending stay as the arena made them.
    if (!grid.IsOlapGridObject()) {
      const RDGroupOptions& options = static_cast<const RDCrossTabGroup&>(group).GetGroupOptions();
      record.condition = int16_t(options.GetCondition());
      record.descending = options.GetSortDirection() == vrDescendingOrder;
    }
    groups.push_back(&record);
  }
  return arena_.List(groups);
}

const ExportReportObjectInfo* ExportLayout::DescribeInGrid(RDReportObject& object, Color background,
                                                           const ExportGridPlace* place) {
  ExportReportObjectInfo& info = describeObject(object);
  // The background goes into a copy, which leaves the border record from describeObject as it was.
  // The copy takes over the line styles and formula texts.
  auto& border = arena_.Make<ExportBorderInfo>();
  border = *info.border;
  border.backColour = uint32_t(background);
  info.border = &border;
  // Sets the place alone, so the object already noted as the record's source stays.
  sources_[&info].place = place;
  resolveXmlSources();
  return &info;
}

// The text needs at least one paragraph with one element, whose font serves for all that is shown.
// However many runs the design has, details is replaced by one paragraph with one element.
const ExportReportObjectInfo* ExportLayout::DescribeHeadingText(RDTextObject& text, std::string_view shown) {
  ExportReportObjectInfo& info = describeObject(text);
  auto& element = arena_.Make<ExportTextElement>();
  element.font = DescribeFont(arena_, text.GetParagraphs()[0]->GetElements()[0]->GetFontColour());
  element.text = arena_.Text(shown);
  auto& paragraph = arena_.Make<ExportParagraph>();
  paragraph.elements = arena_.List(std::vector<const ExportTextElement*>{&element});
  auto& details = make<ExportTextInfo>({.object = &text});
  details.paragraphs = arena_.List(std::vector<const ExportParagraph*>{&paragraph});
  info.details = &details;
  return &info;
}

}  // namespace vr
