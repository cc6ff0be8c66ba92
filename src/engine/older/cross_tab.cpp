// A cross-tab takes the place of a section. It is read into a section of its own, and gets its place in the
// report once all others are there.
//
//   0x102D   columns, rows, options of a section    summary {column} {row}, each a field
//   0x102D   columns, rows, left                    section 0x1030 {cell} {column} {row}
//   cell     0x1032   0x1033 for an empty one, or an element (field_element.h)
//   column   0x1031   condition (at 4), direction (at 6)    [field]
//
// The older form has elements for all that the cross-tab shows. They only tell how its own objects look.
#include "charts/chart/chart_object.h"
#include "engine/grids/cross_tab_description.h"
#include "engine/grids/object/cross_tab_object.h"
#include "engine/older/converter.h"
#include "engine/older/next_record.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/summary_field.h"
#include "report/fields/summary_kinds.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

constexpr size_t kLength = 18, kOlderLength = 6;  // of record 0x102D, in its two forms
constexpr Size kCellMargins{60, 7};               // twips

struct CellTable {
  uint16_t rows = 0, columns = 0;
};
constexpr StoredFields kTableSize{{4}, {storedAt<&CellTable::rows>(0), storedAt<&CellTable::columns>(2)}};

struct GroupOrder {
  uint16_t condition = 0;
  VRSortDirection direction = vrAscendingOrder;
};
constexpr StoredFields kGroupOrder{
    {14}, {storedAt<&GroupOrder::condition>(4), storedAt<&GroupOrder::direction>(6)}};

ErrorCode addSummary(RDCrossTabObject& crossTab, RDFieldDefinition& shown) {
  RDCrossTabDefinition& definition = crossTab.GetDefinition();
  if (const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&shown)) {
    const SummaryOperands operands = summary->GetOperands();
    return definition.InsertSummarizedField(
        definition.GetSummaryCount(),
        {operands.field, operands.operation, operands.parameter, operands.second});
  }
  return definition.InsertSummarizedField(definition.GetSummaryCount(), {&shown, usualSummaryOf(shown)});
}

// ---- The looks of the elements

bool showsSummary(const RDReportObject& object) {
  return object.IsFieldObject() && dynamic_cast<const RDSummaryFieldDefinition*>(object.GetFieldDefinition());
}

ErrorCode takeLook(RDFieldObject& target, const RDReportObject& element) {
  if (auto e = target.SetObjectFormat(*element.GetObjectFormat())) return e;
  if (auto e = target.SetFieldFormat(*element.GetFieldFormat())) return e;
  if (auto e = target.SetAdornment(*element.GetAdornment())) return e;
  return target.SetFontColour(*element.GetFontColour());
}

ErrorCode takeLook(RDTextObject& target, const RDTextObject& element) {
  if (auto e = target.SetText(element.GetText())) return e;
  if (auto e = target.SetObjectFormat(*element.GetObjectFormat())) return e;
  if (auto e = target.SetAdornment(*element.GetAdornment())) return e;
  target.SetHorAlignment((*element.GetObjectFormat())->horAlignment);
  target.SetTextFont(element.GetFontAt(0));
  target.SetTextColour(element.GetTextColourAt(0));
  return 0;
}

// The groups on both sides, in the order in which elements stand for their totals, or for their names. GetAt
// begins with the grand total, so the first list has that in place of the innermost group, which has no
// total.
std::vector<RDGridGroup*> groupsWithTotals(const RDCrossTabDefinition& grid) {
  std::vector<RDGridGroup*> groups;
  for (size_t i = 0; i < grid.GetGroupCount(Axis::Columns); ++i)
    groups.push_back(grid.GetAt(Axis::Columns, i));
  for (size_t i = grid.GetGroupCount(Axis::Rows); i-- > 0;) groups.push_back(grid.GetAt(Axis::Rows, i));
  return groups;
}
std::vector<RDGridGroup*> groupsWithNames(const RDCrossTabDefinition& grid) {
  std::vector<RDGridGroup*> groups;
  for (Axis axis : {Axis::Columns, Axis::Rows})
    for (size_t i = 0; i < grid.GetGroupCount(axis); ++i) groups.push_back(grid.GetGroup(axis, i));
  return groups;
}
// The cells from the innermost one to the grand totals, row by row.
std::vector<RDGridCell*> cellsOutwards(const RDCrossTabDefinition& grid) {
  std::vector<RDGridCell*> cells;
  for (size_t row = grid.GetCount(Axis::Rows); row-- > 0;)
    for (size_t column = grid.GetCount(Axis::Columns); column-- > 0;)
      cells.push_back(grid.GetAt(Axis::Rows, row)->GetCellAt(column));
  return cells;
}

// Elements that have no counterpart are not used.
ErrorCode takeLooks(RDCrossTabObject& crossTab, const QMOwnerArray<RDReportObject>& objects) {
  const RDCrossTabDefinition& grid = crossTab.GetDefinition();
  const std::vector<RDGridCell*> cells = cellsOutwards(grid);
  const std::vector<RDGridGroup*> totals = groupsWithTotals(grid), names = groupsWithNames(grid);
  auto cell = cells.begin();
  auto total = totals.begin(), name = names.begin();
  for (const auto& element : objects) {
    const Size size = element->GetSize();
    if (showsSummary(*element) && cell != cells.end()) {
      RDFieldObject* object = (*cell++)->GetObjectAt(0);
      if (!object) continue;
      if (auto e = takeLook(*object, *element)) return e;
      object->SetWidth(size.cx);
      object->SetHeight(size.cy);
    } else if (element->IsTextObject() && total != totals.end()) {
      RDGridGroup& group = **total++;
      if (!group.GetTotal()) continue;
      if (auto e = takeLook(*group.GetTotal(), static_cast<const RDTextObject&>(*element))) return e;
      if (group.IsColumn()) group.GetTotal()->SetWidth(size.cx);
    } else if (element->IsFieldObject() && !showsSummary(*element) && name != names.end()) {
      RDGridGroup& group = **name++;
      if (!group.GetLabel()) continue;
      if (auto e = takeLook(*group.GetLabel(), *element)) return e;
      group.GetLabel()->SetWidth(size.cx);
      if (group.IsColumn()) group.GetLabel()->SetHeight(size.cy);
    }
  }
  crossTab.Layout();
  crossTab.UnifyCellSizes();
  return 0;
}

void copyOptions(const RDSectionOptions& from, RDSectionOptions& to) {
  using enum SectionOption;
  for (SectionOption option : {NewPageBefore, NewPageAfter, KeepTogether, SuppressIfBlank,
                               ResetPageNumberAfter, PrintAtBottomOfPage})
    to.CopyOption(option, from);
}

// The new section shows as the cross-tab did. In an area that shows only when drilled down to, it is the only
// one.
void showLikeBefore(bool isShown, RDSection& section) {
  RDArea& area = *section.GetArea();
  int32_t objects = 0;
  for (const auto& one : area.GetSections()) objects += one->GetObjects().GetSize();
  if (objects == 1) {
    area.GetOptions().edit().hideForDrillDown = !isShown;
  } else if (!area.GetOptions()->hideForDrillDown) {
    section.GetDesignOptions().edit().suppress = !isShown;
  } else if (isShown) {
    for (const auto& one : area.GetSections())
      one->GetDesignOptions().edit().suppress = one.get() != &section;
    area.GetOptions().edit().hideForDrillDown = false;
  }
}

}  // namespace

ErrorCode RDLegacyReportConverter::ReadCrossTab(QMTLVFile& stream) {
  std::string data;
  if (auto e = older::readRecord(stream, older::kCrossTab, data)) return e;
  const bool isOlder = data.size() == kOlderLength;
  if ((!isOlder && data.size() != kLength) || crossTabSection_) return QMSetError(error::invalidTlvRecord);
  ByteReader in(data);
  const auto columns = in.number<uint16_t>(), rows = in.number<uint16_t>();

  // Any area would do: the section never becomes a part of it.
  crossTabSection_ = report_.GetReportAreaPair()->CreateSection(false, 1);
  RDSection& section = *crossTabSection_;
  if (isOlder) {
    if (auto e = readSectionInto(stream, section)) return e;
  } else {
    older::SectionOptions options;
    if (auto e = older::kSectionOptions.read(data, options)) return e;
    applyOptions(options, section);
    // The details show nothing unless they have a section record of their own.
    report_.GetDetailArea()->GetHeaderArea().GetSections()[0]->SetHeight(0);
  }
  std::unique_ptr<RDCrossTabObject> made = RDCrossTabObject::CreateDefault(section);
  if (!made) return QMSetError(error::memoryFull);
  auto& crossTab = static_cast<RDCrossTabObject&>(section.InsertObject(std::move(made), 0));
  if (auto e = crossTab.SetAdornment(RDAdornmentType())) return e;
  crossTab.SetPosition({isOlder ? in.number<uint16_t>() : 0, 0});
  return isOlder ? readOlderCells(stream, crossTab, columns, rows)
                 : readCrossTabFields(stream, crossTab, columns, rows);
}

ErrorCode RDLegacyReportConverter::readCrossTabFields(QMTLVFile& stream, RDCrossTabObject& crossTab,
                                                      uint16_t columns, uint16_t rows) {
  const auto read = [&](RDFieldDefinition*& field) -> ErrorCode {
    std::string name;
    field = nullptr;
    if (auto e = ReadFieldReference(stream, field, name)) return e;
    return field ? 0 : QMSetError(error::invalidTlvRecord);
  };
  RDFieldDefinition *summarized = nullptr, *field = nullptr;
  if (auto e = read(summarized)) return e;
  for (const auto& [axis, count] : {std::pair(Axis::Columns, columns), std::pair(Axis::Rows, rows)})
    for (uint16_t i = 0; i < count; ++i) {
      if (auto e = read(field)) return e;
      if (auto e = crossTab.GetDefinition().AddGroup(axis, *field)) return e;
    }
  return addSummary(crossTab, *summarized);
}

ErrorCode RDLegacyReportConverter::readOlderCells(QMTLVFile& stream, RDCrossTabObject& crossTab,
                                                  uint16_t columns, uint16_t rows) {
  RDSection& section = *crossTabSection_;
  CellTable table;
  if (auto e = kTableSize.read(stream, older::kCellTable, table)) return e;
  for (uint32_t i = 0; i < uint32_t(table.rows) * table.columns; ++i)
    if (auto e = readCell(stream, section)) return e;

  RDCrossTabDefinition& grid = crossTab.GetDefinition();
  for (const auto& [axis, count] : {std::pair(Axis::Columns, columns), std::pair(Axis::Rows, rows)})
    for (uint16_t i = 0; i < count; ++i) {
      GroupOrder order;
      RDFieldDefinition* field = nullptr;
      std::string name;
      if (auto e = kGroupOrder.read(stream, older::kCrossTabGroup, order)) return e;
      if (older::isNext(stream, older::kFieldHeader))
        if (auto e = ReadFieldReference(stream, field, name)) return e;
      if (!field || order.direction > vrSpecifiedOrder) return QMSetError(error::invalidTlvRecord);
      const int32_t condition = older::groupConditionOf(field, order.condition, order.direction);
      // SIZE_MAX: behind all others, as the innermost.
      if (auto e = grid.InsertGroup(axis, SIZE_MAX, RDGroupOptions(field, condition, order.direction), {}))
        return e;
    }

  const auto summary =
      std::ranges::find_if(section.GetObjects(), [](auto& one) { return showsSummary(*one); });
  if (summary != section.GetObjects().end())
    if (auto e = addSummary(crossTab, *(*summary)->GetFieldDefinition())) return e;
  if (auto e = takeLooks(crossTab, section.GetObjects())) return e;
  section.SetHeight(crossTab.GetHeight());

  // The cross-tab stands for the details.
  RDSectionOptions& details = report_.GetDetailArea()->GetHeaderArea().GetSections()[0]->GetDesignOptions();
  RDSectionOptions& options = section.GetDesignOptions();
  copyOptions(details, options);
  options.edit().suppress = details->suppress;
  options.edit().freeFormPlacement = true;
  details.edit().suppress = true;
  return 0;
}

ErrorCode RDLegacyReportConverter::readCell(QMTLVFile& stream, RDSection& section) {
  std::string header;
  uint16_t tag = 0, length = 0;
  if (auto e = older::readRecord(stream, older::kCell, header)) return e;
  if (auto e = stream.PeekRecordHeader(tag, length)) return e;
  if (tag == older::kEmptyCell) return stream.SkipRecord();
  if (tag < older::kFirstCellElement || tag > older::kLastCellElement)
    return QMSetError(error::invalidTlvRecord);
  older::LineLook unused;
  if (auto e = readFieldElement(stream, tag, section, 0, unused)) return e;
  // The last kind of element has a place in the table, but nothing in the cross-tab looks like it.
  if (tag == older::kLastCellElement)
    section.RemoveObject(*section.GetObjects()[section.GetObjects().GetSize() - 1]);
  return 0;
}

ErrorCode RDLegacyReportConverter::FinishCrossTab() {
  const std::unique_ptr<RDSection> before = std::move(crossTabSection_);
  auto* crossTab = before && !before->GetObjects().IsEmpty()
                       ? dynamic_cast<RDCrossTabObject*>(before->GetObjects()[0])
                       : nullptr;
  if (!crossTab) return 0;
  const uint16_t groups = report_.GetNumberOfGroups();
  RDAreaPair* pair = groups ? report_.GetGroupAreaPair(groups - 1) : report_.GetReportAreaPair();
  RDSection& section = report_.InsertSection(pair->CreateSection(false, 0));
  // Pictures and charts that stood beside it come along. The elements have served.
  for (int32_t i = 0; i < before->GetObjects().GetSize();) {
    const RDReportObject& object = *before->GetObjects()[i];
    if (&object == crossTab || dynamic_cast<const RDGraphicObject*>(&object))
      section.AddObject(before->RemoveObject(object));
    else
      ++i;
  }
  copyOptions(before->GetSectionOptions(), section.GetDesignOptions());
  showLikeBefore(!before->GetSectionOptions()->suppress, section);

  for (const ImportedChart& chart : charts_) {
    const auto layout = GridLayout(std::min(chart.arrangement, uint16_t(GridLayout::ColumnsByRows)));
    auto grid =
        std::make_unique<RDCrossTabValueGridDefinition>(report_, *crossTab, 0, layout, chart.isSubdivided);
    chart.object->GetChartStyle()->ApplyDataLayout(*grid);
    chart.object->GetDefinition()->SetValueGridDefinition(std::move(grid));
  }
  for (size_t i = 0; i < crossTab->GetDefinition().GetCellCount(); ++i)
    crossTab->GetDefinition().GetCellAt(i)->margins = kCellMargins;
  GridOptions& options = crossTab->GetStyle().options;
  options.showGridLines = false;
  options.gridOption = 0;
  crossTab->Layout();
  section.SetHeight(section.GetMinimumHeight());
  return 0;
}

}  // namespace vr
