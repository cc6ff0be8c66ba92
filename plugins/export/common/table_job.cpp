/*
 * Settles in the constructor which columns a table has, then turns the sections that a run shows
 * into rows for writeValue and endRow. The columns of surrounding groups lie in front;
 * groupValues_ has one entry for each of them, so its size is also the border to the row's own
 * columns. During the run, sections of those groups only refresh groupValues_, while sections with
 * columns of the row fill it from left to right, with written_ as the position. closeRow fills
 * what is left with nulls and ends the row. CellTexts is for jobs that need the values as text.
 */
#include "plugins/export/common/table_job.h"

#include <algorithm>

#include "framework/base/text.h"
#include "model/enums.h"
#include "plugins/export/common/grid_rows.h"
#include "plugins/export/common/plain_text.h"

namespace vr {
namespace {

constexpr ExportValue kNull{.isNull = 1};

std::vector<const ExportFieldInfo*> fieldsOf(const ExportTextInfo& text) {
  std::vector<const ExportFieldInfo*> fields;
  for (const ExportParagraph* paragraph : text.paragraphs)
    for (const ExportTextElement* element : paragraph->elements)
      if (element->isField && element->field && element->field->field)
        fields.push_back(element->field->field);
  return fields;
}

// ---- Which columns a row takes

bool isValue(const TableColumn& column) {
  return !column.isPicture;
}
bool isValueOrPicture(const TableColumn&) {
  return true;
}
bool isGroupName(const TableColumn& column) {
  return column.field && column.field->kind == ExportFieldKind::GroupName;
}
// Whether a column from a group's header says something about the group. Sums do not, since they change with
// its rows, nor do page numbers.
bool describesGroup(const TableColumn& column) {
  using enum ExportFieldKind;
  const auto describes = [](const ExportFieldInfo* field) {
    return field->kind == GroupName || field->kind == Database || field->kind == Formula;
  };
  if (column.field) return isValue(column) && describes(column.field);
  // A column without a field is a text, so the cast holds. One field that describes the group is
  // enough, even beside a sum.
  return std::ranges::any_of(fieldsOf(static_cast<const ExportTextInfo&>(*column.object->details)),
                             describes);
}

// What a handler decides about a footer is known only behind the rows of its group.
bool mayShowWithoutClient(const ExportSectionFormat& format) {
  return isVisible(format) || hasFormula(format);
}

// Parameters, and formulas that name no field but these.
bool isConstant(const TableColumn& column) {
  if (!column.field) return false;
  if (column.field->kind == ExportFieldKind::Parameter) return true;
  if (column.field->kind != ExportFieldKind::Formula || !column.field->formula) return false;
  const std::string_view formula = column.field->formula;
  // Each opening brace must be followed by a question mark: {?Rate} * 2 passes, {?Rate} *
  // {Orders.Sum} does not. A formula without braces passes too.
  for (size_t at = formula.find('{'); at != formula.npos; at = formula.find('{', at + 1))
    if (formula.substr(at + 1, 1) != "?") return false;
  return true;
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
  const ColumnTest test = pictures == Pictures::Include ? isValueOrPicture : isValue;
  takeColumns(Details, 0, test);
  // Goes from the innermost group outwards and stops at the first level that yields a column. If
  // of three levels only 1 and 2 have fields to show, rows stand for level 2, and rowLevel_ keeps
  // that for endGroup.
  for (uint32_t level = innermostGroup(report); columns_.empty() && level; --level) {
    rowArea_ = GroupHeader;
    rowLevel_ = level;
    takeColumns(GroupHeader, level, test);
    takeColumns(GroupFooter, level, test);
  }
  if (columns_.empty()) {
    rowArea_ = ReportHeader;
    takeColumns(ReportHeader, 0, test);
    takeColumns(SubreportFooter, 0, test);  // the report's footer; see ExportAreaInfo
  }
  // Up to here columns_ holds only the row's own columns, and these alone decide whether the table
  // is constant. The test of own is needed because all_of is true for an empty list.
  const size_t own = columns_.size();
  isConstant_ = own && std::ranges::all_of(columns_, isConstant);
  takeGroupColumns();
  // Must come before putInFront: the first column to claim a name keeps it. With Name in both the
  // details and a group's header, the group's column becomes "Name 2".
  nameColumns();
  putInFront(own);
  takeGrids();
}

void TableJob::takeGrids() {
  for (const ExportAreaInfo* area : report().areas)
    for (const ExportSectionInfo* section : area->sections)
      for (const ExportReportObjectInfo* object : section->objects)
        if (object->kind == ExportObjectKind::Grid && object->details && mayShow(*object))
          grids_.push_back({section, object});
}

void TableJob::takeColumns(ExportAreaKind kind, uint32_t level, const ColumnTest& test,
                           bool (*takesSection)(const ExportSectionFormat&)) {
  for (const ExportAreaInfo* area : report().areas) {
    // Level 0 stands for areas outside groups and skips the test of the group's number.
    if (area->kind != kind || (level && (!area->group || area->group->number != level))) continue;
    if (!mayShow(*area->format)) continue;
    for (const ExportSectionInfo* section : area->sections) {
      if (!takesSection(*section->format)) continue;
      const size_t first = columns_.size();
      for (const auto& line : linesOf(*section))
        for (const ExportReportObjectInfo* object : line)
          if (auto column = columnOf(*object); column && test(*column)) {
            column->isInFooter = kind == ExportAreaKind::GroupFooter;
            columns_.push_back(std::move(*column));
          }
      // The range excludes its end. A section that yields no columns gets no part, and writePart
      // then passes it over.
      if (columns_.size() > first) parts_.push_back({section, first, columns_.size()});
    }
  }
}

std::optional<TableColumn> TableJob::columnOf(const ExportReportObjectInfo& object) const {
  if (!mayShow(object)) return {};
  if (object.kind == ExportObjectKind::Text) {
    // A text is one column however many fields it has, and its name joins their headings: City and
    // Country give "City Country". A mere label has no fields, so it yields no column.
    std::string name;
    for (const ExportFieldInfo* field : fieldsOf(static_cast<const ExportTextInfo&>(*object.details)))
      name += std::string(name.empty() ? "" : " ") + headingOf(*field, report());
    if (name.empty()) return {};
    return TableColumn{&object, nullptr, ExportValueType::Text, false, std::move(name)};
  }
  const bool isPicture = object.kind == ExportObjectKind::BlobField;
  if (object.kind != ExportObjectKind::Field && !isPicture) return {};
  const ExportFieldInfo* field = static_cast<const ExportFieldObject&>(*object.details).field;
  if (!field) return {};
  const ExportGroupInfo* group = groupNamedBy(*field, report());
  // The comparison relies on the conditions from monthly to annually being consecutive in their
  // enumeration.
  const bool isPeriod = group && isMoment(field->valueType) && group->condition >= vrGCMonthly &&
                        group->condition <= vrGCAnnually;
  return TableColumn{&object, field, field->valueType, isPicture, headingOf(*field, report()), isPeriod};
}

// What names the groups around a row, or says more about them. A footer has their sums, and may be all that
// names them.
void TableJob::takeGroupColumns() {
  const auto isThere = [&](const ExportFieldInfo* field) {
    return std::ranges::find(columns_, field, &TableColumn::field) != columns_.end();
  };
  // Looks at the columns taken so far, so a name in a group's header keeps the same field in its
  // footer out. A group name that merely repeats a text field is dropped as well if that field has
  // a column: with Country in the details, the name of a group by Country adds nothing.
  const auto isNew = [&](const TableColumn& column) {
    if (!column.field) return true;
    const ExportGroupInfo* group = groupNamedBy(*column.field, report());
    const bool saysValue = group && !group->hasOwnNames && isText(group->field->valueType);
    return !isThere(column.field) && !(saysValue && isThere(group->field));
  };
  // Only groups around the row count: all of them for details, those outside its own level for a
  // group's row, none for the report's row.
  const uint32_t levels = rowArea_ == ExportAreaKind::Details       ? innermostGroup(report())
                          : rowArea_ == ExportAreaKind::GroupHeader ? rowLevel_ - 1
                                                                    : 0;
  for (uint32_t level = 1; level <= levels; ++level) {
    takeColumns(ExportAreaKind::GroupHeader, level,
                [&](const TableColumn& column) { return describesGroup(column) && isNew(column); });
    takeColumns(
        ExportAreaKind::GroupFooter, level,
        [&](const TableColumn& column) { return isGroupName(column) && isNew(column); },
        mayShowWithoutClient);
  }
}

// A row's own columns keep their names.
void TableJob::nameColumns() {
  std::set<std::string> taken;
  for (TableColumn& column : columns_) column.name = uniqueColumnName(column.name, taken);
}

// Moves the columns from firstColumn on to the beginning and shifts the parts to match. With three
// own columns and two of groups, the part 3 to 5 becomes 0 to 2, and 0 to 3 becomes 2 to 5.
void TableJob::putInFront(size_t firstColumn) {
  const size_t count = columns_.size() - firstColumn;
  std::ranges::rotate(columns_, columns_.begin() + ptrdiff_t(firstColumn));
  for (Part& part : parts_) {
    // Has to be known before part.first changes, since part.end depends on it too.
    const bool isMoved = part.first >= firstColumn;
    part.first = isMoved ? part.first - firstColumn : part.first + count;
    part.end = isMoved ? part.end - firstColumn : part.end + count;
  }
  groupValues_.assign(count, KeptValue(kNull));
}

// The set holds names in lower case, while the answer keeps its own letters. The caller must pass
// the same set for all names of one table.
std::string uniqueColumnName(std::string name, std::set<std::string>& taken, size_t mostBytes) {
  if (name.empty()) name = "Column";
  std::string unique(cutText(name, mostBytes));
  for (int number = 2; !taken.insert(lowerText(unique)).second; ++number) {
    const std::string end = ' ' + std::to_string(number);
    // The name is cut further to leave room for the number: with at most 8 bytes, a second
    // "Quantity" becomes "Quanti 2".
    unique = std::string(cutText(name, mostBytes - end.size())) + end;
  }
  return unique;
}

// ---- Rows

void TableJob::showSection(const ExportAreaInfo&, const ExportSectionInfo& section) {
  // Whether a cross-tab shows is asked now, while its section is at hand; its rows wait for
  // endArea, so that they do not fall into the middle of a record's row.
  for (const Grid& grid : grids_)
    if (grid.section == &section && shows(*grid.object)) waiting_.push_back(grid.object);
  writePart(section);
  for (const ExportReportObjectInfo* object : section.objects)
    if (const ExportSubreportObject* subreport = withSharedVariables(*object); subreport && shows(*object)) {
      UnseenSubreport run(*subreport->report);
      exportSubreport(*object, run);
    }
}

// An area that does not show this time says nothing of its group.
void TableJob::beginArea(const ExportAreaInfo& area) {
  // Clears what the last group left behind, before the sections of this header fill it again.
  // Otherwise a header that is suppressed this time would lend the new group the old one's values.
  if (area.kind != ExportAreaKind::GroupHeader || groupValues_.empty()) return;
  for (const Part& part : parts_)
    if (part.end <= groupValues_.size() &&
        std::ranges::find(area.sections, part.section) != area.sections.end())
      std::fill(groupValues_.begin() + ptrdiff_t(part.first), groupValues_.begin() + ptrdiff_t(part.end),
                KeptValue(kNull));
}

void TableJob::writePart(const ExportSectionInfo& section) {
  const auto part = std::ranges::find(parts_, &section, &Part::section);
  if (part == parts_.end()) return;
  const auto shownValueOf = [&](size_t column) -> const ExportValue& {
    const ExportReportObjectInfo& object = *columns_[column].object;
    return shows(object) ? valueOf(object) : kNull;
  };
  // Parts of groups end at or before the border. Their values are copied, because they are needed
  // for rows that come in later callbacks, and they do not start a row by themselves.
  if (part->end <= groupValues_.size()) {
    for (size_t i = part->first; i < part->end; ++i) groupValues_[i] = KeptValue(shownValueOf(i));
    return;
  }
  hasRow_ = true;
  // Sections that did not show leave a gap, which is filled first. With two group columns and
  // sections for columns 2 to 4 and 4 to 5, showing only the second writes the group values, two
  // nulls, and then column 4.
  addValuesUpTo(part->first);
  for (; written_ < part->end; ++written_) addValue(columns_[written_], shownValueOf(written_));
}

// A footer names its group too late, but the name is the same all along.
const ExportValue& TableJob::valueOfGroup(size_t column) {
  return columns_[column].isInFooter ? valueOf(*columns_[column].object) : groupValues_[column].get();
}

void TableJob::addValue(const TableColumn& column, const ExportValue& value) {
  // A row of details is closed before the cross-tabs of its area are written, so its values can go
  // out at once. Rows of a group or the report stay open across areas, and cross-tab rows would
  // land between their cells; they are kept until closeRow. The pointers to columns stay valid
  // because columns_ no longer changes after the constructor.
  if (rowArea_ == ExportAreaKind::Details || grids_.empty()) return writeValue(column, value);
  kept_.emplace_back(&column, KeptValue(value));
}

void TableJob::addValuesUpTo(size_t column) {
  for (; written_ < column; ++written_)
    addValue(columns_[written_], written_ < groupValues_.size() ? valueOfGroup(written_) : kNull);
}

void TableJob::closeRow() {
  // Without a section of its own that showed, there is no row, even if headers have set group
  // values.
  if (!hasRow_) return;
  addValuesUpTo(columns_.size());
  for (auto& [column, value] : kept_) writeValue(*column, value.get());
  kept_.clear();
  endRow();
  hasRow_ = false;
  written_ = 0;
}

void TableJob::endArea(const ExportAreaInfo& area) {
  // The row has to end before the cross-tabs, which call writeValue and endRow themselves. The
  // list is emptied as it is taken, so none is written twice.
  if (rowArea_ == ExportAreaKind::Details && area.kind == rowArea_) closeRow();
  for (const ExportReportObjectInfo* grid : std::exchange(waiting_, {})) writeGrid(*grid);
}

void TableJob::writeGrid(const ExportReportObjectInfo& grid) {
  // One column serves for all cells: its field stays null and its name empty, and only object and
  // type change.
  TableColumn column{};
  for (GridRows rows(job(), grid); rows.next(); endRow())
    for (const GridCell& cell : rows.cells()) {
      column.object = cell.object;
      column.type = cell.value.type;
      writeValue(column, cell.value);
    }
}

void TableJob::endGroup(uint32_t level) {
  // Closes the row only behind the group's footer, whose columns belong to it. Groups inside it
  // end without effect.
  if (rowArea_ == ExportAreaKind::GroupHeader && level == rowLevel_) closeRow();
}

void TableJob::finish() {
  // The base class goes first, so that whatever it still shows gets into the row. The report's own
  // row ends only here, as neither endArea nor endGroup closes it.
  RecordJob::finish();
  closeRow();
}

// ---- Texts

bool CellTexts::isPlain(ExportValueType type) const {
  // Texts have no format to choose. Dates and times follow one option, all other types the other.
  if (isText(type)) return true;
  return !(isMoment(type) ? reportDates_ : reportNumbers_);
}

std::string_view CellTexts::textOf(const ExportJobInfo& job, const TableColumn& column,
                                   const ExportValue& value) {
  if (value.isNull) return {};
  // This view points into the value itself and not into text_, so it lasts only as long as the
  // value does.
  if (isText(value.type)) return {value.text ? value.text : "", value.length};
  text_.clear();
  // The name of a period is formatted as in the report even if plain values are wanted.
  if (isPlain(value.type) && !column.isPeriod) {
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
