#include "plugins/export/k7modbc/grid_table.h"

#include "framework/base/text.h"
#include "plugins/export/common/grid_rows.h"

namespace vr {
namespace {

// The headings around one row or column, from the outermost. A group of a cross-tab goes on until the next
// one begins. An OLAP grid names all members each time.
class HeadingPath {
 public:
  HeadingPath(size_t levels, bool ofOlapGrid) : names_(levels), ofOlapGrid_(ofOlapGrid) {}

  void take(size_t level, const GridCell& heading) {
    if (!heading.object && !ofOlapGrid_) return;
    std::fill(names_.begin() + std::ptrdiff_t(level), names_.end(), std::nullopt);
    // The title of a total is a text object. In an OLAP grid it adds nothing to the members' names.
    const bool isTotal = ofOlapGrid_ && heading.object && heading.object->kind == ExportObjectKind::Text;
    if (heading.object && !isTotal) names_[level] = heading.value.text ? heading.value.text : "";
  }
  const std::optional<std::string>& at(size_t level) const { return names_[level]; }
  std::string whole() const {
    std::string name;
    for (const auto& part : names_)
      if (part && !part->empty()) name += (name.empty() ? "" : " ") + *part;
    return name;
  }

 private:
  std::vector<std::optional<std::string>> names_;
  bool ofOlapGrid_;
};

std::string headingOf(const ExportFieldInfo* field) {
  if (!field) return {};
  const char* name = field->heading && *field->heading ? field->heading : field->name;
  return name ? name : "";
}

}  // namespace

// Two cross-tabs may have columns of one name. It then takes the values of both.
size_t GridTable::columnCalled(const std::string& name, ExportValueType type) {
  const auto [at, isNew] = places_.try_emplace(lowerText(name), columns_.size());
  if (isNew)
    columns_.push_back({name, type, /*isPicture=*/false});
  else if (ExportValueType& shared = columns_[at->second].type; shared != type)
    shared =
        std::max(shared, type) <= ExportValueType::Currency ? ExportValueType::Number : ExportValueType::Text;
  return at->second;
}

void GridTable::add(const ExportJobInfo& job, const ExportReportObjectInfo& grid) {
  const auto& design = static_cast<const ExportGridObject&>(*grid.details);
  const ExportList<ExportFieldInfo>& summaries = design.summarizedFields;
  GridRows rows(job, grid);
  const std::vector<uint32_t> groupsBeside = rows.groupsBeside();
  const size_t beside = groupsBeside.size();

  std::vector<std::vector<GridCell>> above;
  bool hasRow = rows.next();
  for (; hasRow && rows.isAboveValues(); hasRow = rows.next())
    if (!rows.namesSlices()) above.push_back(rows.cells());
  if (!hasRow) return;

  std::vector<size_t> columns;
  std::set<std::string> taken;  // by this cross-tab; columns of others with the same names are used again
  const uint32_t groups = design.rowGroups.count;  // with the first, which stands for the grand total
  for (const uint32_t group : groupsBeside) {
    const std::string name = group + 1 < groups ? headingOf(design.rowGroups.items[group + 1]->field) : "";
    columns.push_back(columnCalled(uniqueColumnName(name, taken), ExportValueType::Text));
  }
  HeadingPath path(above.size(), design.isOlapGrid);
  for (size_t i = beside; i < rows.cells().size() && summaries.count; ++i) {
    for (size_t level = 0; level < above.size(); ++level) path.take(level, above[level][i]);
    const ExportFieldInfo* summary = summaries.items[(i - beside) % summaries.count];
    std::string name = path.whole();
    if (name.empty() || summaries.count > 1) name += (name.empty() ? "" : " ") + headingOf(summary);
    columns.push_back(columnCalled(uniqueColumnName(name, taken), summary->valueType));
  }

  HeadingPath groupsOfRow(beside, design.isOlapGrid);
  for (; hasRow; hasRow = rows.next()) {
    std::map<size_t, KeptValue>& row = rows_.emplace_back();
    for (size_t i = 0; i < columns.size(); ++i) {
      ExportValue value = rows.cells()[i].value;
      if (i < beside) {
        groupsOfRow.take(i, rows.cells()[i]);
        const std::optional<std::string>& name = groupsOfRow.at(i);
        if (!name) continue;
        value = {.type = ExportValueType::Text, .text = name->c_str(), .length = uint32_t(name->size())};
      }
      row.emplace(columns[i], KeptValue(value));
    }
  }
}

void GridTable::writeTo(NewTable& table) {
  constexpr ExportValue kNothing{.isNull = 1};
  for (std::map<size_t, KeptValue>& row : rows_) {
    for (size_t i = 0; i < columns_.size(); ++i) {
      const auto at = row.find(i);
      table.add(at == row.end() ? kNothing : at->second.get());
    }
    table.endRow();
  }
}

}  // namespace vr
