#include "plugins/export/common/table_job.h"

#include <algorithm>

#include "framework/base/text.h"
#include "plugins/export/common/grid_rows.h"
#include "plugins/export/common/plain_text.h"

namespace vr {
namespace {

constexpr ExportValue kNull{.isNull = 1};

bool hasFields(const ExportTextInfo& text) {
  return std::ranges::any_of(text.paragraphs, [](const ExportParagraph* paragraph) {
    return std::ranges::any_of(paragraph->elements,
                               [](const ExportTextElement* e) { return e->isField != 0; });
  });
}

// Runs for what its formulas do to shared variables.
class UnseenSubreport : public RecordJob {
 public:
  explicit UnseenSubreport(const ExportReportInfo& report) : RecordJob(report) {}

 private:
  void showSection(const ExportAreaInfo&, const ExportSectionInfo&) override {}
};

const ExportSubreportObject* withSharedVariables(const ExportReportObjectInfo& object) {
  if (object.kind != ExportObjectKind::Subreport) return nullptr;
  const auto* subreport = static_cast<const ExportSubreportObject*>(object.details);
  return subreport && subreport->sharesVariables && !subreport->onDemand ? subreport : nullptr;
}

}  // namespace

TableJob::TableJob(const ExportReportInfo& report, Pictures pictures) : RecordJob(report) {
  using enum ExportAreaKind;
  takeColumns(Details, 0, pictures);
  for (uint32_t level = innermostGroup(report); columns_.empty() && level; --level) {
    rowArea_ = GroupHeader;
    rowLevel_ = level;
    takeColumns(GroupHeader, level, pictures);
    takeColumns(GroupFooter, level, pictures);
  }
  if (columns_.empty()) {
    rowArea_ = ReportHeader;
    takeColumns(ReportHeader, 0, pictures);
    takeColumns(SubreportFooter, 0, pictures);
  }
  nameColumns();
  takeGrids();
}

void TableJob::takeGrids() {
  for (const ExportAreaInfo* area : report().areas)
    for (const ExportSectionInfo* section : area->sections)
      for (const ExportReportObjectInfo* object : section->objects)
        if (object->kind == ExportObjectKind::Grid && object->details && mayShow(*object))
          grids_.push_back({section, object});
}

void TableJob::takeColumns(ExportAreaKind kind, uint32_t level, Pictures pictures) {
  for (const ExportAreaInfo* area : report().areas) {
    if (area->kind != kind || (level && (!area->group || area->group->number != level))) continue;
    if (!mayShow(*area->format)) continue;
    for (const ExportSectionInfo* section : area->sections) {
      if (!mayShow(*section->format)) continue;
      const size_t first = columns_.size();
      for (const auto& line : linesOf(*section))
        for (const ExportReportObjectInfo* object : line) takeObject(*object, pictures);
      if (columns_.size() > first) parts_.push_back({section, first, columns_.size()});
    }
  }
}

void TableJob::takeObject(const ExportReportObjectInfo& object, Pictures pictures) {
  if (!mayShow(object)) return;
  const bool isPicture = object.kind == ExportObjectKind::BlobField;
  if (object.kind == ExportObjectKind::Text) {
    if (hasFields(static_cast<const ExportTextInfo&>(*object.details)))
      columns_.push_back({&object, nullptr, ExportValueType::Text, false, object.name ? object.name : ""});
  } else if (object.kind == ExportObjectKind::Field || (isPicture && pictures == Pictures::Include)) {
    const ExportFieldInfo* field = static_cast<const ExportFieldObject&>(*object.details).field;
    if (!field) return;
    const char* name = field->heading && *field->heading ? field->heading : field->name;
    columns_.push_back({&object, field, field->valueType, isPicture, name ? name : ""});
  }
}

void TableJob::nameColumns() {
  std::set<std::string> taken;
  for (TableColumn& column : columns_) column.name = uniqueColumnName(column.name, taken);
}

std::string uniqueColumnName(std::string name, std::set<std::string>& taken) {
  if (name.empty()) name = "Column";
  std::string unique = name;
  for (int number = 2; !taken.insert(lowerText(unique)).second; ++number)
    unique = name + ' ' + std::to_string(number);
  return unique;
}

// ---- Rows

void TableJob::showSection(const ExportAreaInfo&, const ExportSectionInfo& section) {
  for (const Grid& grid : grids_)
    if (grid.section == &section && shows(*grid.object)) waiting_.push_back(grid.object);
  writePart(section);
  for (const ExportReportObjectInfo* object : section.objects)
    if (const ExportSubreportObject* subreport = withSharedVariables(*object); subreport && shows(*object)) {
      UnseenSubreport run(*subreport->report);
      exportSubreport(*object, run);
    }
}

void TableJob::writePart(const ExportSectionInfo& section) {
  const auto part = std::ranges::find(parts_, &section, &Part::section);
  if (part == parts_.end()) return;
  hasRow_ = true;
  addNullsUpTo(part->first);
  for (; written_ < part->end; ++written_) {
    const TableColumn& column = columns_[written_];
    addValue(column, shows(*column.object) ? valueOf(*column.object) : kNull);
  }
}

void TableJob::addValue(const TableColumn& column, const ExportValue& value) {
  if (rowArea_ == ExportAreaKind::Details || grids_.empty()) return writeValue(column, value);
  kept_.emplace_back(&column, KeptValue(value));
}

void TableJob::addNullsUpTo(size_t column) {
  for (; written_ < column; ++written_) addValue(columns_[written_], kNull);
}

void TableJob::closeRow() {
  if (!hasRow_) return;
  addNullsUpTo(columns_.size());
  for (auto& [column, value] : kept_) writeValue(*column, value.get());
  kept_.clear();
  endRow();
  hasRow_ = false;
  written_ = 0;
}

void TableJob::endArea(const ExportAreaInfo& area) {
  if (rowArea_ == ExportAreaKind::Details && area.kind == rowArea_) closeRow();
  for (const ExportReportObjectInfo* grid : std::exchange(waiting_, {})) writeGrid(*grid);
}

void TableJob::writeGrid(const ExportReportObjectInfo& grid) {
  TableColumn column{};
  for (GridRows rows(job(), grid); rows.next(); endRow())
    for (const GridCell& cell : rows.cells()) {
      column.object = cell.object;
      column.type = cell.value.type;
      writeValue(column, cell.value);
    }
}

void TableJob::endGroup(uint32_t level) {
  if (rowArea_ == ExportAreaKind::GroupHeader && level == rowLevel_) closeRow();
}

void TableJob::finish() {
  RecordJob::finish();
  closeRow();
}

// ---- Texts

bool CellTexts::isPlain(ExportValueType type) const {
  if (isText(type)) return true;
  return !(isMoment(type) ? reportDates_ : reportNumbers_);
}

std::string_view CellTexts::textOf(const ExportJobInfo& job, const TableColumn& column,
                                   const ExportValue& value) {
  if (value.isNull) return {};
  if (isText(value.type)) return {value.text ? value.text : "", value.length};
  text_.clear();
  if (isPlain(value.type)) {
    appendPlain(text_, value);
  } else {
    const ExportValueFormat* formatted = nullptr;
    expectDone(job.FormatValue(job.context, column.object, nullptr, 0, &value, &formatted));
    text_ = formatted->text ? formatted->text : "";
    // The text for zero comes with blanks in place of decimals, which only keep columns even.
    text_.erase(text_.find_last_not_of(' ') + 1);
  }
  return text_;
}

}  // namespace vr
