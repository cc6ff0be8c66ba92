#include "plugins/export/common/table_job.h"

#include <algorithm>
#include <set>

#include "framework/base/text.h"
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

uint32_t innermostGroup(const ExportReportInfo& report) {
  uint32_t level = 0;
  for (const ExportAreaInfo* area : report.areas)
    if (area->group) level = std::max<uint32_t>(level, area->group->number);
  return level;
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

// "Amount", "Amount 2". Databases take names that differ only in letter case for the same.
void TableJob::nameColumns() {
  std::set<std::string> taken;
  for (TableColumn& column : columns_) {
    const std::string name = column.name.empty() ? "Column" : column.name;
    column.name = name;
    for (int number = 2; !taken.insert(lowerText(column.name)).second; ++number)
      column.name = name + ' ' + std::to_string(number);
  }
}

// ---- Rows

void TableJob::showSection(const ExportAreaInfo&, const ExportSectionInfo& section) {
  const auto part = std::ranges::find(parts_, &section, &Part::section);
  if (part == parts_.end()) return;
  hasRow_ = true;
  writeNullsUpTo(part->first);
  for (; written_ < part->end; ++written_) {
    const TableColumn& column = columns_[written_];
    const ExportValue* value = &kNull;
    if (shows(*column.object)) expectDone(job().GetValue(job().context, column.object, &value, nullptr));
    writeValue(column, *value);
  }
}

void TableJob::writeNullsUpTo(size_t column) {
  for (; written_ < column; ++written_) writeValue(columns_[written_], kNull);
}

void TableJob::closeRow() {
  if (!hasRow_) return;
  writeNullsUpTo(columns_.size());
  endRow();
  hasRow_ = false;
  written_ = 0;
}

void TableJob::endArea(const ExportAreaInfo& area) {
  if (rowArea_ == ExportAreaKind::Details && area.kind == rowArea_) closeRow();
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
    expectDone(job.GetFormattedValue(job.context, column.object, &formatted, nullptr));
    text_ = formatted->text ? formatted->text : "";
  }
  return text_;
}

}  // namespace vr
