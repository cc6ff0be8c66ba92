#include "plugins/export/common/record_job.h"

#include <algorithm>
#include <cstring>

#include "output/export/grid_api.h"
#include "plugins/export/common/plain_text.h"

namespace vr {
namespace {

// In area records, the report's footer has this number.
constexpr ExportAreaKind kReportFooter = ExportAreaKind::SubreportFooter;

// Whether formulas decide about the page header.
bool mayDependOnPage(const ExportReportInfo& report) {
  return std::ranges::any_of(report.areas, [](const ExportAreaInfo* area) {
    return area->kind == ExportAreaKind::PageHeader &&
           (hasFormula(*area->format) ||
            std::ranges::any_of(area->sections, [](auto* section) { return hasFormula(*section->format); }));
  });
}

bool isMarkedUp(const ExportJobInfo& job, const ExportReportObjectInfo& object) {
  if (object.kind != ExportObjectKind::Field) return false;
  const ExportFieldFormatSet* format = static_cast<const ExportFieldObject&>(*object.details).format;
  if (!format || !format->string) return false;
  if (format->string->textFormat.formula || object.format->changedByClient)
    expectDone(job.GetFieldFormat(job.context, &object, /*reserved=*/0, &format));
  return format->string && format->string->textFormat.value;
}

}  // namespace

uint32_t innermostGroup(const ExportReportInfo& report) {
  uint32_t level = 0;
  for (const ExportAreaInfo* area : report.areas)
    if (area->group) level = std::max<uint32_t>(level, area->group->number);
  return level;
}

const ExportGroupInfo* groupNamedBy(const ExportFieldInfo& field, const ExportReportInfo& report) {
  if (field.kind != ExportFieldKind::GroupName) return nullptr;
  for (const ExportAreaInfo* area : report.areas)
    if (area->group && area->group->number == field.groupNumber && area->group->field) return area->group;
  return nullptr;
}

const char* headingOf(const ExportFieldInfo& field, const ExportReportInfo& report) {
  if (const ExportGroupInfo* group = groupNamedBy(field, report)) return headingOf(*group->field, report);
  const char* name = field.heading && *field.heading ? field.heading : field.name;
  return name ? name : "";
}

bool RecordJob::showsWithoutRecords(const ExportSectionInfo& section) {
  return std::ranges::any_of(section.objects, [&](const ExportReportObjectInfo* object) {
    switch (object->kind) {
      case ExportObjectKind::Text:
      case ExportObjectKind::Ole: return true;
      case ExportObjectKind::Subreport: return shows(*object);
      case ExportObjectKind::Field: {
        if (!shows(*object)) return false;
        const ExportValue& value = valueOf(*object);
        return !value.isNull && (!isText(value.type) || value.length);
      }
      case ExportObjectKind::Grid:  // A cube has values of its own.
        return object->details && shows(*object) &&
               static_cast<const ExportGridObject&>(*object->details).isOlapGrid;
      default: return false;
    }
  });
}

void RecordJob::record(const ExportRecordInfo& info) {
  if (!isBegun_) begin();
  isWithoutRecords_ = !info.recordNumber;
  const uint32_t groups = isWithoutRecords_ ? innermostGroup(report_) : 0;
  for (uint32_t i = 0; i < std::max<uint32_t>(info.groupsBegun, groups); ++i) {
    beginGroup(++openGroups_);
    showAreas(ExportAreaKind::GroupHeader, openGroups_);
  }
  showAreas(ExportAreaKind::Details);
  for (uint32_t i = 0; i < std::max<uint32_t>(info.groupsEnded, groups) && openGroups_; ++i) {
    showAreas(ExportAreaKind::GroupFooter, openGroups_);
    endGroup(openGroups_--);
  }
  isWithoutRecords_ = false;
  if (info.isLast) RecordJob::finish();  // not that of a derived job, which KOMEndJob calls
}

// The engine does not send records that are hidden with their group; the last one may be among them.
void RecordJob::finish() {
  if (!isBegun_) begin();
  if (!isEnded_) showAreas(kReportFooter);
  isEnded_ = true;
}

void RecordJob::begin() {
  isBegun_ = true;
  showAreas(ExportAreaKind::ReportHeader);
  if (showAreas(ExportAreaKind::PageHeader) || !mayDependOnPage(report_)) return;
  page_ = 2;  // Behind a title page the header begins here.
  showAreas(ExportAreaKind::PageHeader);
  page_ = 1;
}

bool RecordJob::showAreas(ExportAreaKind kind, uint32_t level) {
  bool isAnyShown = false;
  for (const ExportAreaInfo* area : report_.areas) {
    if (area->kind != kind || (level && (!area->group || area->group->number != level))) continue;
    beginArea(*area);
    for (const ExportSectionInfo* section : area->sections) {
      // `seek` lets the section's formulas run. Hidden sections are pushed too, because formulas elsewhere
      // may rely on theirs.
      expectDone(job().PushCondition(job().context, section, /*seek=*/1));
      if (isShown(*area, *section) && (!isWithoutRecords_ || showsWithoutRecords(*section))) {
        isAnyShown = true;
        showSection(*area, *section);
      }
      expectDone(job().PopConditions(job().context));
    }
    endArea(*area);
  }
  return isAnyShown;
}

// Both answers depend on the record even without formulas: it may lie in a group that is hidden. As on pages,
// the section's conditions always run, since formulas elsewhere may go on from what they count. But one that
// fails stops the export only where it decides whether the section shows, not over a colour or a page.
bool RecordJob::isShown(const ExportAreaInfo& area, const ExportSectionInfo& section) const {
  const ExportSectionFormat* format = nullptr;
  expectDone(job().GetSectionFormat(job().context, &area, &format));
  const bool isAreaVisible = isVisible(*format);
  const int32_t answer = job().GetSectionFormat(job().context, &section, &format);
  const ExportSectionFormat& design = *section.format;
  if (!isAreaVisible || !mayShow(design)) return false;
  if (!mayChange(design) && !design.suppressIfBlank.value && !design.suppressIfBlank.formula) return true;
  expectDone(answer);
  return isVisible(*format);
}

bool showsObject(const ExportJobInfo& job, const ExportReportObjectInfo& object) {
  if (!mayChange(*object.format)) return object.format->shown.value != 0;
  const ExportObjectFormat* format = nullptr;
  expectDone(job.GetObjectFormat(job.context, &object, &format));
  return format->shown.value != 0;
}

const ExportValue& RecordJob::valueOf(const ExportReportObjectInfo& object) {
  const ExportValue* value = nullptr;
  expectDone(job().GetValue(job().context, &object, &value, nullptr));
  if (!isText(value->type) || value->isNull || !isMarkedUp(job(), object)) return *value;
  const ExportValueFormat* shown = nullptr;
  expectDone(job().FormatValue(job().context, &object, nullptr, 0, value, &shown));
  withoutMarks_ = *value;
  withoutMarks_.text = shown->text ? shown->text : "";
  withoutMarks_.length = uint32_t(std::strlen(withoutMarks_.text));
  return withoutMarks_;
}

void RecordJob::exportSubreport(const ExportReportObjectInfo& object, RecordJob& part) const {
  const ExportHandle handle = static_cast<FormatJob*>(&part);
  const int32_t answer = job().ExportSubreport(job().context, &object, handle);
  // The engine says only that it failed.
  if (const char* text = FormatEntries::errorText(handle); answer != kExportDone && *text)
    throw ExportFailure(std::string(text));
  expectDone(answer);
}

bool isEmptyText(const ExportReportObjectInfo& object) {
  if (object.kind != ExportObjectKind::Text) return false;
  const auto shows = [](const ExportTextElement* element) {
    return element->isField || (element->text && std::string_view(element->text).find_first_not_of(' ') !=
                                                     std::string_view::npos);
  };
  return std::ranges::none_of(
      static_cast<const ExportTextInfo&>(*object.details).paragraphs,
      [&](auto* paragraph) { return std::ranges::any_of(paragraph->elements, shows); });
}

std::vector<std::vector<const ExportReportObjectInfo*>> linesOf(const ExportSectionInfo& section) {
  using enum ExportObjectKind;
  std::vector<const ExportReportObjectInfo*> objects(section.objects.begin(), section.objects.end());
  std::erase_if(objects, [](auto* object) { return object->kind == Line || object->kind == Box; });
  std::ranges::stable_sort(objects, {}, &ExportReportObjectInfo::top);
  std::vector<std::vector<const ExportReportObjectInfo*>> lines;
  // Of the line's highest text, as a picture or a tall text may stand beside several lines. What begins above
  // it belongs to the line.
  int32_t middle = 0;
  for (const ExportReportObjectInfo* object : objects) {
    const int32_t own = object->top + std::max(object->height / 2, 1);
    const bool isText = object->kind == Field || (object->kind == Text && !isEmptyText(*object));
    if (lines.empty() || object->top >= middle) {
      lines.emplace_back();
      middle = own;
    } else if (isText) {
      middle = std::min(middle, own);
    }
    lines.back().push_back(object);
  }
  for (auto& line : lines) std::ranges::stable_sort(line, {}, &ExportReportObjectInfo::left);
  return lines;
}

}  // namespace vr
