#include "plugins/export/k7mxls/sheet_columns.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "output/export/options_api.h"
#include "plugins/export/common/record_job.h"

namespace vr {
namespace {

constexpr int32_t kSameEdge = 60;  // twips

// The numbers of VRAreaKind, for a client's choice. The footer of the report itself comes as SubreportFooter.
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

bool isPicture(const ExportReportObjectInfo& object) {
  using enum ExportObjectKind;
  return object.kind != Field && object.kind != Text && object.kind != Subreport;
}

bool showsNumber(const ExportReportObjectInfo& object) {
  if (object.kind != ExportObjectKind::Field) return false;
  const ExportFieldInfo* field = static_cast<const ExportFieldObject&>(*object.details).field;
  return field && isNumber(field->valueType);
}

// The number of a group, or another value that names it, may end with any column by chance.
bool mayBeTotal(const ExportReportObjectInfo& object) {
  if (!standsAtRight(object, object.format->alignment.value) || !showsNumber(object)) return false;
  const ExportFieldKind kind = static_cast<const ExportFieldObject&>(*object.details).field->kind;
  return kind == ExportFieldKind::Summary || kind == ExportFieldKind::RunningTotal ||
         kind == ExportFieldKind::Formula;
}

bool isWithin(const ExportReportObjectInfo& object, const ExportReportObjectInfo& values) {
  return object.kind == ExportObjectKind::Text && values.kind == ExportObjectKind::Field &&
         object.left >= values.left && object.left + object.width <= values.left + values.width;
}

bool isAsWideAs(const ExportReportObjectInfo& object, const ExportReportObjectInfo& values) {
  return values.kind == ExportObjectKind::Field && std::abs(values.left - object.left) < kSameEdge &&
         std::abs(values.left + values.width - object.left - object.width) < kSameEdge;
}

bool showsGrid(const ExportReportInfo& report) {
  for (const ExportAreaInfo* area : report.areas)
    for (const ExportSectionInfo* section : area->sections)
      for (const ExportReportObjectInfo* object : section->objects)
        if (object->kind == ExportObjectKind::Grid && mayShow(*object)) return true;
  return false;
}

}  // namespace

const ExportAreaInfo* areaOfRecords(const ExportReportInfo& report) {
  const ExportAreaInfo* found = nullptr;
  size_t most = 0;
  for (const ExportAreaInfo* area : report.areas) {
    if (!mayShow(*area->format)) continue;
    size_t cells = 0, numbers = 0;
    for (const ExportSectionInfo* section : area->sections) {
      if (!mayShow(*section->format)) continue;
      cells += size_t(std::ranges::count_if(section->objects, [](auto* object) { return hasCell(*object); }));
      numbers += size_t(std::ranges::count_if(
          section->objects, [](auto* object) { return hasCell(*object) && showsNumber(*object); }));
    }
    if (area->kind == ExportAreaKind::Details && cells) return area;
    const bool isOfGroup =
        area->kind == ExportAreaKind::GroupHeader || area->kind == ExportAreaKind::GroupFooter;
    if (!isOfGroup || numbers <= most) continue;
    most = numbers;
    found = area;
  }
  return found;
}

uint16_t areaTypeOf(ExportAreaKind kind) {
  const auto* row = std::ranges::find(kChosenAreas, kind, [](auto& row) { return row.kind; });
  return row == std::end(kChosenAreas) ? 0 : row->chosen;
}

bool standsAtRight(const ExportReportObjectInfo& object, int32_t alignment) {
  return alignment == vrDefaultAlign ? showsNumber(object) : alignment == vrRightAlign;
}

// A long text that ends there by chance stands before the values.
bool endsWith(const ExportReportObjectInfo& object, int32_t offset, const ExportReportObjectInfo& values) {
  const int32_t left = object.left + offset;
  if (std::abs(values.left + values.width - left - object.width) >= kSameEdge) return false;
  if (object.kind != ExportObjectKind::Text) return mayBeTotal(object);
  if (values.kind == ExportObjectKind::Field && values.left <= left) return true;
  return object.width <= 2 * values.width && standsAtRight(object, object.format->alignment.value) &&
         standsAtRight(values, values.format->alignment.value);
}

bool hasCell(const ExportReportObjectInfo& object) {
  using enum ExportObjectKind;
  if (object.kind == Subreport) {
    const auto* subreport = static_cast<const ExportSubreportObject*>(object.details);
    return mayShow(object) && subreport && subreport->onDemand;
  }
  return mayShow(object) && object.kind != Line && object.kind != Box && object.kind != Grid;
}

bool showValues(const std::vector<const ExportReportObjectInfo*>& objects) {
  return std::ranges::any_of(objects, [](auto* object) { return object->kind == ExportObjectKind::Field; });
}

bool standsOn(const ExportReportObjectInfo& object, const ExportReportObjectInfo& ground) {
  const int32_t x = object.left + object.width / 2, y = object.top + object.height / 2;
  return &object != &ground && x >= ground.left && x < ground.left + ground.width && y >= ground.top &&
         y < ground.top + ground.height;
}

bool isGround(const ExportReportObjectInfo& object, const ExportSectionInfo& section) {
  return object.kind == ExportObjectKind::Box ||
         (isEmptyText(object) &&
          std::ranges::any_of(section.objects, [&](auto* other) { return standsOn(*other, object); }));
}

std::vector<std::vector<const ExportReportObjectInfo*>> cellLinesOf(const ExportSectionInfo& section) {
  auto lines = linesOf(section);
  for (auto& line : lines) std::erase_if(line, [&](auto* object) { return isGround(*object, section); });
  std::erase_if(lines, [](auto& line) { return line.empty(); });
  return lines;
}

// An area without objects leaves the choice to that of the records, or else to all others. Then a title,
// which reaches over the columns behind its own, leaves the widths to values and cross-tabs: their numbers
// would stand far from their names.
SheetColumns::SheetColumns(const ExportReportInfo& report, const ExportSheetOptions& options)
    : isTabular_(options.tabular) {
  for (const ExportAreaInfo* area : report.areas)
    if (isChosen(*area, options)) addArea(*area);
  if (const ExportAreaInfo* area = areaOfRecords(report); area && columns_.empty()) addArea(*area);
  if (columns_.empty()) {
    titlesHaveWidth_ = !showsGrid(report);
    for (const ExportAreaInfo* area : report.areas) addArea(*area);
  }
  if (!isTabular_) std::ranges::stable_sort(columns_, {}, &Column::left);
  addBeforeValues(report);
}

// Tabular sheets have a column for each object, others one for each edge.
void SheetColumns::addArea(const ExportAreaInfo& area) {
  if (!mayShow(*area.format)) return;
  const size_t firstOfArea = columns_.size();
  for (const ExportSectionInfo* section : area.sections) {
    if (!mayShow(*section->format)) continue;
    for (const auto& line : cellLinesOf(*section))
      for (const ExportReportObjectInfo* object : line) {
        if (!hasCell(*object)) continue;
        if (!isTabular_) {
          addAtEdge(*object);
          continue;
        }
        // What follows a chart or a title in the row stands beside it, and not below.
        if (columns_.size() > firstOfArea) columns_.back().width = columns_.back().object->width;
        columns_.push_back(columnOf(*object));
      }
  }
}

// A chart or a title leaves the width of its column to the values that begin at the same edge.
void SheetColumns::addAtEdge(const ExportReportObjectInfo& object) {
  const auto same = std::ranges::find_if(columns_, [&](const Column& column) {
    return std::abs(column.left - object.left) < kSameEdge ||
           (column.width && column.object->kind == object.kind && endsWith(object, 0, *column.object));
  });
  if (same == columns_.end())
    columns_.push_back(columnOf(object));
  else if (!same->width)
    *same = columnOf(object);
}

SheetColumns::Column SheetColumns::columnOf(const ExportReportObjectInfo& object) const {
  const bool hasWidth = object.kind == ExportObjectKind::Text ? titlesHaveWidth_ : !isChart(object);
  return {object.left, hasWidth ? object.width : 0, &object};
}

// Records begin at the left, unless a heading or a total would leave the column of its values: that of a
// group's name may stand to the left of all values, and a total's label and name may have no room before it.
// The line that needs most columns before the records makes them.
void SheetColumns::addBeforeValues(const ExportReportInfo& report) {
  if (columns_.empty()) return;
  std::vector<Column> most;
  for (const ExportAreaInfo* area : report.areas) {
    if (!mayShow(*area->format)) continue;
    for (const ExportSectionInfo* section : area->sections) {
      if (!mayShow(*section->format)) continue;
      for (Line& line : cellLinesOf(*section)) {
        std::erase_if(line, [](auto* object) { return !hasCell(*object) || isPicture(*object); });
        const size_t missing = showValues(line) ? countWithoutRoom(line) : countBeforeValues(line);
        if (!missing || missing < most.size()) continue;
        if (missing == most.size() && line[0]->left >= most[0].left) continue;
        most.clear();
        for (size_t i = 0; i < missing; ++i) most.push_back(columnOf(*line[i]));
      }
    }
  }
  columns_.insert(columns_.begin(), most.begin(), most.end());
}

// How many headings stand to the left of all values. A title that does has none behind it.
size_t SheetColumns::countBeforeValues(const Line& line) const {
  const int32_t edge = std::ranges::min(columns_, {}, &Column::left).left + kSameEdge;
  const auto first =
      std::ranges::find_if(line, [&](auto* object) { return object->left + object->width >= edge; });
  return first == line.end() ? 0 : size_t(first - line.begin());
}

// How many more objects stand before the first total of a column than there are columns before it. A line
// with many, such as the head of an order, is not worth as many empty columns before its records.
size_t SheetColumns::countWithoutRoom(const Line& line) const {
  constexpr size_t kMostEmpty = 2;  // for a label and a name
  for (size_t before = 0; before < line.size(); ++before) {
    const ExportReportObjectInfo& total = *line[before];
    if (!mayBeTotal(total)) continue;
    const auto ofValues = std::ranges::find_if(columns_, [&](const Column& column) {
      return std::abs(column.left - total.left) < kSameEdge || endsWith(total, 0, *column.object);
    });
    if (ofValues == columns_.end()) continue;
    const size_t missing = before - std::min(before, size_t(ofValues - columns_.begin()));
    return missing <= kMostEmpty ? missing : 0;
  }
  return 0;
}

// ---- The columns of a row

std::vector<SheetCell> SheetColumns::place(const Line& line, int32_t offset, std::set<uint16_t>& taken,
                                           const std::vector<SheetCell>& records) const {
  Line shown = line;
  std::erase_if(shown, [](auto* object) { return !hasCell(*object); });
  return showValues(line) ? placeInOrder(shown, offset, taken, records)
                          : placeHeadings(shown, offset, taken, records);
}

// First, headings take the columns of their values. Where several would stand with the same, as a title and a
// heading do in tabular form, the text that is as wide as the values does, or else the narrowest. Then the
// others take the nearest that are left, behind the object before: the last column may be the nearest to
// several objects of a wide subreport.
std::vector<SheetCell> SheetColumns::placeHeadings(const Line& line, int32_t offset,
                                                   std::set<uint16_t>& taken,
                                                   const std::vector<SheetCell>& records) const {
  Line likeliestFirst = line;
  std::ranges::stable_sort(likeliestFirst, {}, [&](auto* object) {
    const bool isAsWide =
        std::ranges::any_of(records, [&](auto& cell) { return isAsWideAs(*object, *cell.object); });
    return std::tuple(isPicture(*object), !isAsWide, object->width);
  });
  std::map<const ExportReportObjectInfo*, uint16_t> withValues;
  for (const ExportReportObjectInfo* object : likeliestFirst)
    if (const auto column = columnOfValues(*object, records); column && taken.insert(*column).second)
      withValues[object] = *column;
  std::vector<SheetCell> cells;
  for (const ExportReportObjectInfo* object : line) {
    if (const auto found = withValues.find(object); found != withValues.end()) {
      cells.push_back({object, found->second});
    } else {
      uint16_t column = nearest(*object, offset);
      if (!isTabular_ && !cells.empty()) column = std::max(column, cells.back().column);
      while (!taken.insert(column).second) ++column;
      cells.push_back({object, column});
    }
    for (const uint16_t covered : coveredBy(cells.back())) taken.insert(covered);
  }
  return cells;
}

// Values and totals take their columns, and names the nearest. Where these are out of order or taken, names
// make room for the values at their right, as far as columns are free, and then each object stands behind the
// one before: "Sum:", the sum, "Count:" and the count would be mixed up in another order.
std::vector<SheetCell> SheetColumns::placeInOrder(const Line& line, int32_t offset, std::set<uint16_t>& taken,
                                                  const std::vector<SheetCell>& records) const {
  struct Wish {
    const ExportReportObjectInfo* object;
    int32_t column;
    bool isOfValues;
  };
  std::vector<Wish> wishes;
  std::set<uint16_t> wanted = taken;
  bool keepsOrder = false;
  for (const ExportReportObjectInfo* object : line) {
    const std::optional<uint16_t> ofValues = columnOfValues(*object, records);
    const uint16_t column = ofValues ? *ofValues : nearest(*object, offset);
    wishes.push_back({object, column, ofValues.has_value()});
    // The records themselves follow the columns that somebody chose, in any order.
    keepsOrder |= !wanted.insert(column).second || (!ofValues && !records.empty());
  }
  int32_t end = kLastSheetColumn + 1;  // of the columns that are left for what stands before
  for (size_t i = wishes.size(); i-- && keepsOrder;) {
    Wish& wish = wishes[i];
    if (!wish.isOfValues || !showsNumber(*wish.object)) wish.column = std::min(wish.column, end - 1);
    end = wish.isOfValues ? wish.column : end - 1;
  }
  std::vector<SheetCell> cells;
  for (const Wish& wish : wishes) {
    const int32_t next = keepsOrder && !cells.empty() ? cells.back().column + 1 : 0;
    cells.push_back({wish.object, uint16_t(std::max(wish.column, next))});
    while (!taken.insert(cells.back().column).second) ++cells.back().column;
    for (const uint16_t covered : coveredBy(cells.back())) taken.insert(covered);
  }
  return cells;
}

// What ends with values belongs to them, then what stands in the middle of them, and then what begins with
// them. A heading may also stand within a wide note that the records have below their values.
std::optional<uint16_t> SheetColumns::columnOfValues(const ExportReportObjectInfo& object,
                                                     const std::vector<SheetCell>& records) const {
  const auto own = std::ranges::find(columns_, &object, &Column::object);
  if (own != columns_.end()) return uint16_t(own - columns_.begin());
  for (const auto& [value, column] : records)
    if (value->kind == ExportObjectKind::Field && endsWith(object, 0, *value)) return column;
  const SheetCell* around = nullptr;  // the narrowest
  for (const SheetCell& cell : records)
    if (isWithin(object, *cell.object) && (!around || cell.object->width < around->object->width))
      around = &cell;
  if (around) return around->column;
  for (const auto& [value, column] : records)
    if (std::abs(value->left - object.left) < kSameEdge) return column;
  return {};
}

// A narrow heading may stand at the right of its values, close to the next column. That begins behind it.
// A logo at the right of all columns would hide the heading of the last one.
uint16_t SheetColumns::nearest(const ExportReportObjectInfo& object, int32_t offset) const {
  const int32_t left = object.left + offset, right = left + object.width;
  if (hasCell(object) && isPicture(object) &&
      std::ranges::all_of(columns_, [&](auto& column) { return column.left + column.object->width <= left; }))
    return uint16_t(columns_.size());
  const auto found = std::ranges::min_element(columns_, {}, [&](const Column& column) {
    const bool endsAlike = column.width && endsWith(object, offset, *column.object);
    return std::tuple(!endsAlike, column.left >= right, std::abs(column.left - left));
  });
  return uint16_t(found - columns_.begin());
}

int32_t SheetColumns::roomOf(uint16_t column) const {
  const Column &own = columns_[column], *next = column + size_t(1) < columns_.size() ? &own + 1 : nullptr;
  return !isTabular_ && next && next->left > own.left ? next->left - own.left : own.width;
}

int32_t SheetColumns::widthOf(uint16_t column) const {
  constexpr int32_t kUsualWidth = 960;  // twips
  if (column >= columns_.size()) return kUsualWidth;
  const int32_t width = roomOf(column);
  return width > 0 ? width : kUsualWidth;
}

std::vector<uint16_t> SheetColumns::coveredBy(const SheetCell& cell) const {
  constexpr int32_t kWidest = 200'000;  // twips, more than any paper has
  std::vector<uint16_t> columns;
  if (!isPicture(*cell.object)) return columns;
  const int32_t width = std::min(cell.object->width, kWidest);
  for (int32_t covered = 0; covered + kSameEdge < width; covered += widthOf(columns.back()))
    columns.push_back(uint16_t(cell.column + columns.size()));
  return columns;
}

}  // namespace vr
