// A report as a spreadsheet: a row for each line of a section, or for each area in tabular form. Subreports
// and cross-tabs follow the row in which they stand.
#include <algorithm>
#include <cmath>
#include <set>
#include <tuple>

#include "model/enums.h"
#include "platform/system/private_folder.h"
#include "plugins/export/common/grid_rows.h"
#include "plugins/export/common/plain_text.h"
#include "plugins/export/common/record_job.h"
#include "plugins/export/common/safe_link.h"
#include "plugins/export/common/sheet_units.h"
#include "plugins/export/k7mxls/cell_looks.h"
#include "plugins/export/k7mxls/sheet_columns.h"
#include "plugins/export/k7mxls/sheet_dialog.h"
#include "plugins/export/k7mxls/sheet_totals.h"

namespace vr {
namespace {

struct Sheet {
  const ExportSheetOptions& options;
  const SheetColumns columns;
  PrivateFolder folder;
  Workbook book;
  SheetTotals totals;
  std::map<const ExportFieldInfo*, uint16_t> columnOfField;      // where the details show it
  std::set<std::tuple<uint16_t, const lxw_format*, int>> roomy;  // what lengths each column has room for

  Sheet(const ExportReportInfo& report, const ExportSheetOptions& options)
      : options(options), columns(report, options), book(folder / "sheet.xlsx", folder.path), totals(book) {
    book.fitsPaper = !options.tabular;  // The report's pages are as wide.
    book.paper = {report.pageWidth, report.pageHeight};
  }

  double widthOf(int32_t twips) const {  // of a column, in characters
    const double characters =
        options.useConstantColumnWidth ? options.constantColumnWidth : twips / kTwipsPerCharacter;
    return std::clamp(characters, 1.0, kWidestColumn);
  }
};

struct Cell {
  const ExportReportObjectInfo* object;
  uint16_t column;
  bool changesLook;
  bool followsCell;              // in its line
  bool standsAtRight = false;    // when it was written last
  lxw_format* format = nullptr;  // of one that never changes, once it is known
  uint32_t behind = kNoColour;   // the section's background in that format
  bool touchesValue = false;     // In that format, the cell before it stands at the right.
  std::string lastValue;         // of one that is left out when it repeats
  uint16_t lastFree = 0;         // of the columns behind it, if it may take them
};

bool standsAtRight(const ExportReportObjectInfo& object, int32_t alignment) {
  if (alignment != vrDefaultAlign || object.kind != ExportObjectKind::Field) return alignment == vrRightAlign;
  const ExportFieldInfo* field = static_cast<const ExportFieldObject&>(*object.details).field;
  return field && (isNumber(field->valueType) || isMoment(field->valueType));
}

int32_t heightOf(const std::vector<const ExportReportObjectInfo*>& line) {
  int32_t height = 0;
  for (const ExportReportObjectInfo* object : line)
    if (hasCell(*object) && !object->format->canGrow.value) height = std::max(height, object->height);
  return height;
}

// Numbers that answer the same are as long as each other, and so are moments.
int lengthOf(double number) {
  const int digits = int(std::log10(std::max(std::abs(number), 1.0))) + 1;
  return std::signbit(number) ? -digits : digits;
}
int lengthOf(const ExportValue& moment,
             int32_t weekday) {  // by its names, and its parts of one or two digits
  constexpr int32_t kTwoDigits = 10, kMinute = 60, kHour = 3600;
  int length = moment.month * 7 + weekday;
  length = length * 24 + moment.seconds / kHour;
  for (const int32_t part :
       {int32_t(moment.day), moment.seconds / kMinute % kMinute, moment.seconds % kMinute})
    length = length * 2 + (part >= kTwoDigits);
  return length;
}

struct Part {  // a subreport or a cross-tab
  const ExportReportObjectInfo* object;
  uint16_t column;  // where a cross-tab begins
};

bool isPart(const ExportReportObjectInfo& object) {
  const bool isOfKind = object.kind == ExportObjectKind::Subreport || object.kind == ExportObjectKind::Grid;
  return isOfKind && !hasCell(object) && object.details;
}

struct Row {
  int32_t height = 0;  // of its highest cell among those that don't grow with their texts
  std::vector<Cell> cells;
  std::vector<Part> parts;
};

// The rows of each section, worked out once.
class SheetPlan {
 public:
  SheetPlan(const ExportReportInfo& report, const Sheet& sheet, int32_t offset) {
    const SheetColumns::Edges edges = edgesOfRecords(report, sheet, offset);
    for (const ExportAreaInfo* area : report.areas) {
      std::set<uint16_t> taken;
      for (const ExportSectionInfo* section : area->sections) {
        std::vector<Row>& rows = rows_[section];
        if (sheet.options.tabular) rows.emplace_back();
        for (const auto& line : linesOf(*section)) {
          if (!sheet.options.tabular) {
            rows.emplace_back();
            taken.clear();
          }
          bool followsCell = false;
          for (const SheetCell& cell : sheet.columns.place(line, offset, taken, edges))
            rows.back().cells.push_back(
                {cell.object, cell.column, hasChangingLook(*cell.object), std::exchange(followsCell, true)});
          rows.back().height = std::max(rows.back().height, heightOf(line));
          for (const ExportReportObjectInfo* object : line)
            if (isPart(*object))
              rows.back().parts.push_back({object, sheet.columns.nearest(object->left + offset)});
          if (!sheet.options.tabular) findFree(*area, rows.back(), taken);
        }
      }
      if (sheet.options.tabular)
        for (const ExportSectionInfo* section : area->sections) findFree(*area, rows_[section].back(), taken);
    }
  }
  std::vector<Row>& rowsOf(const ExportSectionInfo& section) { return rows_[&section]; }

 private:
  // A subreport may have more columns than the report around it. Its totals then stand below the values that
  // they sum up, and not in the last column of the report. Where it shows no records, its fullest area
  // decides.
  static SheetColumns::Edges edgesOfRecords(const ExportReportInfo& report, const Sheet& sheet,
                                            int32_t offset) {
    SheetColumns::Edges found;
    bool isOfRecords = false;
    for (const ExportAreaInfo* area : report.areas) {
      if (isOfRecords || !mayShow(*area->format)) continue;
      SheetColumns::Edges edges;
      std::set<uint16_t> taken;
      for (const ExportSectionInfo* section : area->sections) {
        if (!mayShow(*section->format)) continue;
        for (const auto& line : linesOf(*section)) {
          if (!sheet.options.tabular) taken.clear();
          for (const SheetCell& cell : sheet.columns.place(line, offset, taken))
            edges.try_emplace(cell.object->left, cell.column);
        }
      }
      isOfRecords = area->kind == ExportAreaKind::Details && !edges.empty();
      if (isOfRecords || edges.size() > found.size()) found = std::move(edges);
    }
    return found;
  }

  // The values of records stay in a column each, so that a reader can sort them.
  static void findFree(const ExportAreaInfo& area, Row& row, const std::set<uint16_t>& taken) {
    for (Cell& cell : row.cells) {
      if (area.kind == ExportAreaKind::Details && cell.object->kind == ExportObjectKind::Field) continue;
      const auto next = taken.upper_bound(cell.column);
      cell.lastFree = next == taken.end() ? kLastSheetColumn : uint16_t(*next - 1);
    }
  }

  std::map<const ExportSectionInfo*, std::vector<Row>> rows_;
};

// The report, or one of its subreports.
class SheetReport : public RecordJob {
 public:
  SheetReport(const ExportReportInfo& report, Sheet* sheet, SheetPlan* plan)
      : RecordJob(report), sheet_(sheet), plan_(plan) {}

 protected:
  void use(Sheet& sheet, SheetPlan& plan) {
    sheet_ = &sheet;
    plan_ = &plan;
  }

 private:
  void beginGroup(uint32_t) override { sheet_->totals.begin(); }
  void endGroup(uint32_t) override { sheet_->totals.end(); }

  void beginArea(const ExportAreaInfo&) override { hasRow_ = false; }
  void endArea(const ExportAreaInfo&) override {
    for (const Part& part : std::exchange(waiting_, {})) writePart(part);
  }

  void showSection(const ExportAreaInfo& area, const ExportSectionInfo& section) override {
    const uint32_t background = backgroundOf(section);
    for (Row& row : plan_->rowsOf(section)) {
      if (!row.cells.empty()) writeRow(area, row, background);
      if (sheet_->options.tabular)
        waiting_.insert(waiting_.end(), row.parts.begin(), row.parts.end());
      else
        for (const Part& part : row.parts) writePart(part);
    }
  }

  uint32_t backgroundOf(const ExportSectionInfo& section) const {
    const ExportSectionFormat& design = *section.format;
    if (!design.backColour.formula && !design.changedByClient) return uint32_t(design.backColour.value);
    const ExportSectionFormat* format = nullptr;
    expectDone(job().GetSectionFormat(job().context, &section, &format));
    return uint32_t(format->backColour.value);
  }

  void writeRow(const ExportAreaInfo& area, Row& row, uint32_t background) {
    if (!sheet_->options.tabular || !std::exchange(hasRow_, true)) {
      book().beginRow();
      if (row.height > kUsualHeight) book().setHeight(row.height);
      if (background != kNoColour) fillRow(background);
    }
    bool isBehindValue = false;
    for (Cell& cell : row.cells) {
      const bool isShown = shows(*cell.object);
      if (isShown) writeCell(area, cell, formatOf(cell, background, cell.followsCell && isBehindValue));
      isBehindValue = isShown && cell.standsAtRight;
    }
  }
  void fillRow(uint32_t background) {
    lxw_format* format = book().formatOf({.background = background});
    for (uint16_t column = 0; column < sheet_->columns.all().size(); ++column) book().blank(column, format);
  }

  lxw_format* formatOf(Cell& cell, uint32_t background, bool touchesValue) {
    if (cell.format && cell.behind == background && cell.touchesValue == touchesValue) return cell.format;
    CellLook look = lookOf(job(), report(), *cell.object);
    if (look.background == kNoColour) look.background = background;
    // Columns have no room between them, and "12" and "5/1/2024" would read as one.
    cell.standsAtRight = standsAtRight(*cell.object, look.alignment);
    look.isIndented = touchesValue && look.alignment <= vrLeftAlign && !cell.standsAtRight;
    lxw_format* format = book().formatOf(look);
    if (!cell.changesLook) {
      cell.format = format;
      cell.behind = background;
      cell.touchesValue = touchesValue;
    }
    return format;
  }

  // ---- Cells

  std::string linkOf(const ExportReportObjectInfo& object) const {
    const ExportObjectFormat* format = object.format;
    if (format->hyperlink.formula || format->changedByClient)
      expectDone(job().GetObjectFormat(job().context, &object, &format));
    return format->hyperlink.value ? encodedLink(format->hyperlink.value) : "";
  }

  void writeCell(const ExportAreaInfo& area, Cell& cell, lxw_format* format) {
    using enum ExportObjectKind;
    book().linkNext(linkOf(*cell.object));
    switch (cell.object->kind) {
      case Field: return writeField(area, cell, format);
      case Text: return writeText(cell, valueOf(*cell.object), format);
      case Subreport: {
        const char* name = nullptr;
        expectDone(job().GetSubreportName(job().context, cell.object, &name));
        return writeText(cell, name, format);
      }
      default: return writePicture(cell);
    }
  }

  void writeField(const ExportAreaInfo& area, Cell& cell, lxw_format* format) {
    const auto& object = static_cast<const ExportFieldObject&>(*cell.object->details);
    const ExportValue& value = valueOf(*cell.object);
    if (object.field && area.kind == ExportAreaKind::Details)
      sheet_->columnOfField.try_emplace(object.field, cell.column);
    if (!value.isNull && repeats(cell, object, value)) return book().blank(cell.column, format);
    if (isNumber(value.type) && !value.isNull)
      if (const auto formula = formulaFor(area, cell, object.field, value.number))
        return writeFormula(cell, *formula, value, format);
    writeValue(cell, value, format);
  }

  void writeValue(const Cell& cell, const ExportValue& value, lxw_format* format) {
    if (value.isNull) return book().blank(cell.column, format);
    if (isText(value.type)) return writeText(cell, value, format);
    if (value.type == ExportValueType::Boolean) {
      book().boolean(cell.column, value.number != 0, format);
      return sheet_->totals.addOther(cell.column);
    }
    if (isMoment(value.type)) {
      const auto serial = daySerialOf(value);
      if (!serial) return writeText(cell, shownText(cell, value), format);
      makeRoom(cell, value, lengthOf(value, int32_t(*serial) % 7), format);
      return writeNumber(cell, *serial, format);
    }
    makeRoom(cell, value, lengthOf(value.number), format);
    writeNumber(cell, value.number, format);
  }
  void writeFormula(const Cell& cell, const std::string& formula, const ExportValue& value,
                    lxw_format* format) {
    makeRoom(cell, value, lengthOf(value.number), format);
    book().formula(cell.column, formula, value.number, format);
  }

  std::string_view shownText(const Cell& cell, const ExportValue& value) const {
    const ExportValueFormat* shown = nullptr;
    expectDone(job().FormatValue(job().context, cell.object, nullptr, 0, &value, &shown));
    return shown->text ? shown->text : "";
  }

  // Widens the column for a number or a date, unless one as long has been there.
  void makeRoom(const Cell& cell, const ExportValue& value, int length, const lxw_format* format) const {
    if (sheet_->options.useConstantColumnWidth) return;
    if (sheet_->roomy.insert({cell.column, format, length}).second)
      book().widenFor(shownText(cell, value), cell.column, format);
  }

  bool repeats(Cell& cell, const ExportFieldObject& object, const ExportValue& value) const {
    if (!object.format || !object.format->common) return false;
    ExportCondition leavesOut = object.format->common->suppressIfDuplicated;
    if (leavesOut.formula) {
      const ExportFieldFormatSet* format = nullptr;
      expectDone(job().GetFieldFormat(job().context, cell.object, 0, &format));
      leavesOut = format->common->suppressIfDuplicated;
    }
    if (!leavesOut.value) return false;
    std::string text;
    appendPlain(text, value);
    return text == std::exchange(cell.lastValue, text);
  }

  // Over the column of the summed field, or else over the one in which the sum stands.
  std::optional<std::string> formulaFor(const ExportAreaInfo& area, const Cell& cell,
                                        const ExportFieldInfo* field, double value) const {
    const bool isFooter =
        area.kind == ExportAreaKind::GroupFooter || area.kind == ExportAreaKind::SubreportFooter;
    if (!sheet_->options.worksheetFunctions || !isFooter || !field || field->kind != ExportFieldKind::Summary)
      return {};
    const auto summed = sheet_->columnOfField.find(field->summarized);
    const uint16_t column = summed == sheet_->columnOfField.end() ? cell.column : summed->second;
    return sheet_->totals.formulaFor(field->summary, column, value);
  }

  void writeNumber(const Cell& cell, double number, lxw_format* format) {
    book().number(cell.column, number, format);
    sheet_->totals.addNumber(cell.column, number);
  }
  void writeText(const Cell& cell, const ExportValue& value, lxw_format* format) {
    writeText(cell, std::string_view(value.text ? value.text : "", value.length), format);
  }
  void writeText(const Cell& cell, std::string_view text, lxw_format* format) {
    if (text.empty()) return book().blank(cell.column, format);
    const bool hasLines = cell.object->kind == ExportObjectKind::Text && text.find('\n') != text.npos;
    book().text(cell.column, text, hasLines ? book().wrapping(format) : format,
                {.width = cell.object->width, .lastColumn = cell.lastFree});
    sheet_->totals.addOther(cell.column);
  }

  void writePicture(const Cell& cell) {
    const ExportPicture* picture = nullptr;
    expectDone(job().GetPicture(job().context, cell.object, &picture));
    if (picture->length) book().picture(cell.column, *picture);
  }

  void writePart(const Part& part) {
    if (!shows(*part.object)) return;
    part.object->kind == ExportObjectKind::Grid ? writeGrid(part) : writeSubreport(*part.object);
  }

  // The cells of a cross-tab follow each other, whatever columns the report has.
  void writeGrid(const Part& grid) {
    std::map<const ExportReportObjectInfo*, lxw_format*> formats;
    for (GridRows rows(job(), *grid.object); rows.next();) {
      book().beginRow();
      for (size_t i = 0; i < rows.cells().size(); ++i) {
        const GridCell& shown = rows.cells()[i];
        if (!shown.object) continue;
        const Cell cell{shown.object, uint16_t(std::min<size_t>(grid.column + i, UINT16_MAX))};
        const auto [at, isNew] = formats.try_emplace(shown.object);
        if (isNew) at->second = formatInGrid(*shown.object);
        // Below several columns of group names, the title of the grand total is as wide as all of them.
        const bool isWider =
            i == 0 && rows.groupsBeside().size() > 1 && shown.object->kind == ExportObjectKind::Text;
        const auto& columns = sheet_->columns.all();
        if ((cell.column >= columns.size() || !columns[cell.column].width) && !isWider)
          book().widen(cell.column, sheet_->widthOf(shown.object->width));
        book().linkNext(linkOf(*shown.object));
        writeValue(cell, shown.value, at->second);
      }
    }
  }
  lxw_format* formatInGrid(const ExportReportObjectInfo& object) const {
    CellLook look = lookOf(job(), report(), object);
    if (look.background == kNoColour) look.background = object.border->backColour;  // of its row or column
    return book().formatOf(look);
  }

  void writeSubreport(const ExportReportObjectInfo& object) {
    const ExportReportInfo& report = *static_cast<const ExportSubreportObject&>(*object.details).report;
    std::unique_ptr<SheetPlan>& plan = subreports_[&object];
    if (!plan) plan = std::make_unique<SheetPlan>(report, *sheet_, object.left);
    sheet_->totals.begin();
    SheetReport part(report, sheet_, plan.get());
    exportSubreport(object, part);
    sheet_->totals.end();
  }

  Workbook& book() const { return sheet_->book; }

  Sheet* sheet_;
  SheetPlan* plan_;
  bool hasRow_ = false;        // of the area, in tabular form
  std::vector<Part> waiting_;  // of that row
  std::map<const ExportReportObjectInfo*, std::unique_ptr<SheetPlan>> subreports_;
};

class SheetExport : public SheetReport {
 public:
  SheetExport(const ExportReportInfo& report, const ExportSheetOptions& options)
      : SheetReport(report, nullptr, nullptr), options_(options) {}

  void start() override {
    sheet_ = std::make_unique<Sheet>(report(), options_);
    plan_ = std::make_unique<SheetPlan>(report(), *sheet_, 0);
    use(*sheet_, *plan_);
    setWidths();
    if (options_.columnHeadings) writeHeadings();
  }
  void finish() override {
    SheetReport::finish();
    sheet_->book.finish();
    const std::unique_ptr<FormatOutput> output = engineOutput(job(), 0);
    output->writeFile(sheet_->folder / "sheet.xlsx");
    output->finish();
  }

 private:
  void setWidths() {
    const std::vector<SheetColumns::Column>& columns = sheet_->columns.all();
    for (uint16_t i = 0; i < columns.size(); ++i) {
      const bool reachesNext = !options_.tabular && i + size_t(1) < columns.size();
      const int32_t twips = reachesNext ? columns[i + size_t(1)].left - columns[i].left : columns[i].width;
      if (twips || options_.useConstantColumnWidth) sheet_->book.widen(i, sheet_->widthOf(twips));
    }
  }
  void writeHeadings() {
    Workbook& book = sheet_->book;
    book.beginRow();
    lxw_format* format = book.formatOf({.bold = true});
    for (uint16_t i = 0; i < sheet_->columns.all().size(); ++i) {
      const ExportReportObjectInfo& object = *sheet_->columns.all()[i].object;
      if (object.kind != ExportObjectKind::Field) continue;
      const ExportFieldInfo* field = static_cast<const ExportFieldObject&>(*object.details).field;
      if (field && field->heading) book.text(i, field->heading, format);
    }
  }

  const ExportSheetOptions& options_;
  std::unique_ptr<Sheet> sheet_;
  std::unique_ptr<SheetPlan> plan_;
};

std::unique_ptr<FormatJob> makePlainSheet(const FormatJobRequest& request) {
  static const ExportSheetOptions defaults;
  return std::make_unique<SheetExport>(request.report, defaults);
}
std::unique_ptr<FormatJob> makeSheet(const FormatJobRequest& request) {
  return std::make_unique<SheetExport>(request.report, request.options.as<ExportSheetOptions>());
}

}  // namespace

// The numbers stand for versions of a format that is gone. All write the same: 4, 6 and 8 with options, the
// others as it is by default.
const FormatLibrary& formatLibrary() {
  static constexpr char kMimeType[] = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";
  static const OptionsForm options = optionsForm<ExportSheetOptions>();
  const auto plain = [&](uint32_t id, uint32_t name) {
    return LibraryFormat{id, name, "xlsx", kMimeType, ExportFeed::Records, makePlainSheet};
  };
  const auto withOptions = [&](uint32_t id, uint32_t name) {
    return LibraryFormat{
        id, name, "xlsx", kMimeType, ExportFeed::Records, makeSheet, &options, askForSheetOptions};
  };
  static const FormatLibrary library({plain(0, 0), plain(1, 0), plain(2, 0), plain(3, 0), withOptions(4, 0),
                                      plain(5, 0), withOptions(6, 0), plain(7, textId::exportSheet),
                                      withOptions(8, textId::exportTabularSheet)});
  return library;
}

}  // namespace vr

#include "plugins/export/common/entries.h"
