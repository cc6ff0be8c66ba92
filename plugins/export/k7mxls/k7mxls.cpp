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
#include "plugins/export/k7mxls/sheet_dialog.h"
#include "plugins/export/k7mxls/sheet_plan.h"
#include "plugins/export/k7mxls/sheet_totals.h"

namespace vr {
namespace {

// What the report and its subreports share while they write one sheet. The order of the members
// matters: the book is made in the folder and the totals refer to the book, so each is built after
// what it needs and destroyed before it. The options are only referred to and must outlive the
// sheet.
struct Sheet {
  const ExportSheetOptions& options;
  const SheetColumns columns;
  PrivateFolder folder;
  Workbook book;
  SheetTotals totals;
  std::map<const ExportFieldInfo*, uint16_t> columnOfField;  // where the details show it
  // The classes of lengths for which each column has room, in each format.
  std::set<std::tuple<uint16_t, const lxw_format*, int>> fittingLengths;

  Sheet(const ExportReportInfo& report, const ExportSheetOptions& options, const char* otherFolder)
      : options(options),
        columns(report, options),
        folder(otherFolder),
        book(folder / "sheet.xlsx", folder.path),
        totals(book) {
    book.fitsPaper = !options.tabular;  // The report's pages are as wide.
    book.paper = {report.pageWidth, report.pageHeight};
  }

  // With a constant width the twips don't count. Otherwise an object without width still gets one
  // character, and a very wide one stops at kWidestColumn.
  double widthOf(int32_t twips) const {  // of a column, in characters
    const double characters =
        options.useConstantColumnWidth ? options.constantColumnWidth : twips / kTwipsPerCharacter;
    return std::clamp(characters, 1.0, kWidestColumn);
  }
};

// To measure each value would take long. Those of one class are about as long as each other:
// numbers with the same sign and as many digits before the point, and moments with the same names of month
// and weekday, the same hour, and as many digits in their other parts.
int lengthClassOf(double number) {
  // 1234.5 has the logarithm 3.09 and so 4 digits, and -1234.5 gives -4. The lower bound of 1
  // keeps 0 from the logarithm, so that 0 and 0.25 count as 1 digit.
  const int digits = int(std::log10(std::max(std::abs(number), 1.0))) + 1;
  return std::signbit(number) ? -digits : digits;
}
int lengthClassOf(const ExportValue& moment, int32_t weekday) {
  constexpr int32_t kTwoDigits = 10, kMinute = 60, kHour = 3600;
  // Packs the parts into one number, each in a range of its own, so weekday has to lie between 0
  // and 6. The 12th of March, 09:05:30, with weekday 2 gives 3 * 7 + 2 = 23, then 23 * 24 + 9 =
  // 561. The day has two digits, the minute one and the second two, which makes 1123, 2246 and at
  // last 4493.
  int lengthClass = moment.month * 7 + weekday;
  lengthClass = lengthClass * 24 + moment.seconds / kHour;
  for (const int32_t part :
       {int32_t(moment.day), moment.seconds / kMinute % kMinute, moment.seconds % kMinute})
    lengthClass = lengthClass * 2 + (part >= kTwoDigits);
  return lengthClass;
}

bool showsFormula(const ExportReportObjectInfo& object) {
  const auto isFormula = [](const ExportFieldObject& shown) {
    return shown.field && shown.field->kind == ExportFieldKind::Formula;
  };
  if (object.kind == ExportObjectKind::Field)
    return isFormula(static_cast<const ExportFieldObject&>(*object.details));
  if (object.kind != ExportObjectKind::Text) return false;
  for (const ExportParagraph* paragraph : static_cast<const ExportTextInfo&>(*object.details).paragraphs)
    for (const ExportTextElement* element : paragraph->elements)
      if (element->isField && isFormula(*element->field)) return true;
  return false;
}

// The report, or one of its subreports.
class SheetReport : public RecordJob {
 public:
  SheetReport(const ExportReportInfo& report, Sheet* sheet, SheetPlan* plan)
      : RecordJob(report), sheet_(sheet), plan_(plan) {}

 protected:
  // Has to run before the first row if the constructor got null pointers, because the callbacks
  // use both without a test.
  void use(Sheet& sheet, SheetPlan& plan) {
    sheet_ = &sheet;
    plan_ = &plan;
  }

 private:
  // Groups bracket their rows in the shared totals, as writeSubreport() does for the rows of a
  // subreport.
  void beginGroup(uint32_t) override { sheet_->totals.begin(); }
  void endGroup(uint32_t) override { sheet_->totals.end(); }

  // In tabular form this makes the first section with cells begin a row, and the other sections of
  // the area go on in it.
  void beginArea(const ExportAreaInfo&) override { hasRow_ = false; }
  void endArea(const ExportAreaInfo&) override { writeWaiting(); }

  void showSection(const ExportAreaInfo& area, const ExportSectionInfo& section) override {
    const uint32_t background = backgroundOf(section);
    // Grids and subreports write rows of their own, so they can't be written while later sections
    // may still add cells to the current row. In tabular form they wait for the end of the area,
    // unless isAwaited() needs them sooner; otherwise they follow their row at once.
    for (PlannedRow& row : plan_->rowsOf(section)) {
      if (!row.cells.empty()) writeRow(area, row, background);
      waiting_.insert(waiting_.end(), row.parts.begin(), row.parts.end());
      if (!sheet_->options.tabular || isAwaited(row, area, section)) writeWaiting();
    }
  }
  // The next sections may show what a subreport has found out. Then their values come in a row behind it.
  bool isAwaited(const PlannedRow& row, const ExportAreaInfo& area, const ExportSectionInfo& section) const {
    const auto findsValues = [&](const PlannedPart& part) {
      return part.object->kind == ExportObjectKind::Subreport &&
             static_cast<const ExportSubreportObject&>(*part.object->details).sharesVariables &&
             shows(*part.object);
    };
    // The section must be one of the area's own, found by its address, or the step past it would
    // leave the list. Only later sections of this area count: if a subreport that shares variables
    // stands in the last one, it can wait for endArea().
    return std::ranges::any_of(row.parts, findsValues) &&
           std::any_of(std::ranges::find(area.sections, &section) + 1, area.sections.end(),
                       [](const ExportSectionInfo* next) { return followsFormulas(*next); });
  }
  // Hidden formulas count too: they may add up what the subreport has found out, or reset it for the next
  // one.
  static bool followsFormulas(const ExportSectionInfo& section) {
    // A formula may act through a value, through whether the object shows, through its link or
    // through its look. One of these is enough to need the subreport first.
    const auto follows = [](const ExportReportObjectInfo* object) {
      return showsFormula(*object) || mayChange(*object->format) || object->format->hyperlink.formula ||
             hasChangingLook(*object);
    };
    return mayChange(*section.format) || section.format->backColour.formula ||
           std::ranges::any_of(section.objects, follows);
  }
  void writeWaiting() {
    // The parts add rows below, so the area's row is no longer the book's current one. A section
    // that still follows in the area has to begin another.
    if (!waiting_.empty()) hasRow_ = false;
    for (const PlannedPart& part : std::exchange(waiting_, {})) writePart(part);
  }

  // The callback is asked only where a formula or a client may have changed the design's colour.
  uint32_t backgroundOf(const ExportSectionInfo& section) const {
    const ExportSectionFormat& design = *section.format;
    if (!design.backColour.formula && !design.changedByClient) return uint32_t(design.backColour.value);
    const ExportSectionFormat* format = nullptr;
    expectDone(job().GetSectionFormat(job().context, &section, &format));
    return uint32_t(format->backColour.value);
  }

  uint32_t backgroundOf(const ExportReportObjectInfo& box) const {
    // A hidden box has no colour to lend, and writeRow() then falls back to that of the section.
    if (!shows(box)) return kNoColour;
    const ExportBorderInfo* border = box.border;
    if (hasChangingLook(box)) expectDone(job().GetBorderFormat(job().context, &box, &border));
    return border->backColour;
  }

  void writeRow(const ExportAreaInfo& area, PlannedRow& row, uint32_t background) {
    // The exchange both asks and notes whether the area has its row. In tabular form, height and
    // fill thus come from the first section that has cells, and later ones only add theirs.
    // Without tabular form each planned row begins a new one.
    if (!sheet_->options.tabular || !std::exchange(hasRow_, true)) {
      book().beginRow();
      if (row.height > kUsualHeight) book().setHeight(row.height);
      // The fill has to come first, for the cells written after it take the place of its blanks.
      if (background != kNoColour) fillRow(background);
      isBehindValue_ = false;
    }
    for (PlannedCell& cell : row.cells) {
      const bool isShown = shows(*cell.object);
      if (isShown) {
        // The colour of a visible box around the object goes before that of the section. The
        // object's own background goes before both, as formatOf() sees to.
        const uint32_t ofBox = cell.filledBox ? backgroundOf(*cell.filledBox) : kNoColour;
        const uint32_t behind = ofBox == kNoColour ? background : ofBox;
        writeCell(area, cell, formatOf(cell, behind, cell.column > 0 && isBehindValue_));
      }
      // Read only after formatOf(), which sets standsAtRight. A hidden cell leaves a gap, so the
      // next one needs no indent even if a number was shown further left.
      isBehindValue_ = isShown && cell.standsAtRight;
    }
  }
  void fillRow(uint32_t background) {
    lxw_format* format = book().formatOf({.background = background});
    for (uint16_t column = 0; column < sheet_->columns.all().size(); ++column) book().blank(column, format);
  }

  lxw_format* formatOf(PlannedCell& cell, uint32_t background, bool isBehindValue) {
    // The background and the indent come from the surroundings, not from the object, so a kept
    // format fits only while both are the same. standsAtRight keeps its value from the call that
    // made the format.
    if (cell.known.format && cell.known.background == background && cell.known.isBehindValue == isBehindValue)
      return cell.known.format;
    CellLook look = lookOf(job(), report(), *cell.object);
    if (look.background == kNoColour) look.background = background;
    // Columns have no room between them, and "12" and "5/1/2024" would read as one.
    cell.standsAtRight = standsAtRight(*cell.object, look.alignment);
    // Only a cell that begins at its left edge can run into the value before it. With "12" at the
    // right of one column and a left-aligned text in the next, the text is indented; a second
    // number at the right is not.
    look.isIndented = isBehindValue && look.alignment <= vrLeftAlign && !cell.standsAtRight;
    lxw_format* format = book().formatOf(look);
    // Cells whose look changes are never kept, so they ask the job anew at each record.
    if (!cell.changesLook) cell.known = {format, background, isBehindValue};
    return format;
  }

  // ---- Cells

  std::string linkOf(const ExportReportObjectInfo& object) const {
    const ExportObjectFormat* format = object.format;
    if (format->hyperlink.formula || format->changedByClient)
      expectDone(job().GetObjectFormat(job().context, &object, &format));
    return format->hyperlink.value ? encodedLink(format->hyperlink.value) : "";
  }

  void writeCell(const ExportAreaInfo& area, PlannedCell& cell, lxw_format* format) {
    using enum ExportObjectKind;
    // The link is for the next cell written, so it must be given before any of the branches below
    // writes one.
    book().linkNext(linkOf(*cell.object));
    const bool hasText = cell.object->kind == Field || cell.object->kind == Text;
    // A repeated value leaves a blank cell, which still has its borders and background. The kind
    // is tested first because mayBeLeftOut() takes all that is no text for a field.
    if (hasText && repeats(*cell.object)) return book().blank(cell.column, format);
    switch (cell.object->kind) {
      case Field: return writeField(area, cell, format);
      case Text: return writeText(cell, valueOf(*cell.object), format);
      case Subreport: {
        const char* name = nullptr;
        expectDone(job().GetSubreportName(job().context, cell.object, &name));
        // A subreport that has a cell shows its name there.
        return writeText(cell, name, format);
      }
      default: return writePicture(cell);
    }
  }

  void writeField(const ExportAreaInfo& area, PlannedCell& cell, lxw_format* format) {
    const auto& object = static_cast<const ExportFieldObject&>(*cell.object->details);
    const ExportValue& value = valueOf(*cell.object);
    // A field that the details show twice keeps its first column. Footers come after the details,
    // so formulaFor() finds the column noted by then.
    if (object.field && area.kind == ExportAreaKind::Details)
      sheet_->columnOfField.try_emplace(object.field, cell.column);
    if (isNumber(value.type) && !value.isNull) {
      // The sum is rounded as its format shows it, for addNumber() gets its numbers rounded in the
      // same way. The formula is still given the full number as its result. Without a formula the
      // sum is written as a plain number below.
      const double shown = book().rounded(value.number, format);
      if (const auto formula = formulaFor(area, cell, object.field, shown)) {
        makeRoom(cell, value, lengthClassOf(shown), format);
        return book().formula(cell.column, *formula, value.number, format);
      }
    }
    writeValue(cell, value, format);
  }

  void writeValue(const PlannedCell& cell, const ExportValue& value, lxw_format* format) {
    // Null has to be ruled out before the type is looked at, as there is no value to read. It adds
    // nothing to the totals.
    if (value.isNull) return book().blank(cell.column, format);
    if (isText(value.type)) return writeText(cell, value, format);
    if (value.type == ExportValueType::Boolean) {
      book().boolean(cell.column, value.number != 0, format);
      return sheet_->totals.addOther(cell.column);
    }
    if (isMoment(value.type)) {
      const auto serial = daySerialOf(value);
      // A moment without a serial number, or whose format has no code that shows the same, becomes
      // the text that pages would show.
      if (!serial || !book().hasNumberFormat(format)) return writeText(cell, shownText(cell, value), format);
      // The cast drops the time of day, and the remainder only has to tell weekdays apart, not
      // name them: 45000.75 becomes 45000 and gives 4, as does any serial a whole number of weeks
      // away.
      makeRoom(cell, value, lengthClassOf(value, int32_t(*serial) % 7), format);
      return writeNumber(cell, *serial, format);
    }
    makeRoom(cell, value, lengthClassOf(value.number), format);
    writeNumber(cell, value.number, format);
  }

  std::string_view shownText(const PlannedCell& cell, const ExportValue& value) const {
    const ExportValueFormat* shown = nullptr;
    // By the object's own format.
    expectDone(job().FormatValue(job().context, cell.object, nullptr, /*reserved=*/0, &value, &shown));
    // A string_view must not be made from a null pointer, so a missing text becomes an empty one.
    return shown->text ? shown->text : "";
  }

  // Widens the column for a number or a date, unless one as long has been there.
  void makeRoom(const PlannedCell& cell, const ExportValue& value, int lengthClass,
                const lxw_format* format) const {
    if (sheet_->options.useConstantColumnWidth) return;
    // insert() succeeds only for the first value of its class, so just that one is formatted and
    // measured. After 1234.5 has widened a column, 9876 in the same format is also of class 4 and
    // costs only the lookup. The format is part of the key because another font or code needs
    // another width.
    if (sheet_->fittingLengths.insert({cell.column, format, lengthClass}).second)
      book().widenFor(shownText(cell, value), cell.column, format);
  }

  // Whether pages leave the object out because the record before shows the same.
  bool repeats(const ExportReportObjectInfo& object) const {
    // Spares the callback where neither the design nor a client can leave the object out.
    if (!object.format->changedByClient && !mayBeLeftOut(object)) return false;
    int32_t repeats = 0;
    expectDone(job().RepeatsLast(job().context, &object, &repeats));
    return repeats;
  }
  static bool mayBeLeftOut(const ExportReportObjectInfo& object) {
    if (object.kind == ExportObjectKind::Text)
      return static_cast<const ExportTextInfo&>(*object.details).suppressIfDuplicated;
    const ExportFieldFormatSet* format = static_cast<const ExportFieldObject&>(*object.details).format;
    return format && format->common &&
           (format->common->suppressIfDuplicated.value || format->common->suppressIfDuplicated.formula);
  }

  // Over the column of the summed field, or else over the one in which the sum stands.
  std::optional<std::string> formulaFor(const ExportAreaInfo& area, const PlannedCell& cell,
                                        const ExportFieldInfo* field, double value) {
    // The footer of the report itself comes as SubreportFooter.
    const bool isFooter =
        area.kind == ExportAreaKind::GroupFooter || area.kind == ExportAreaKind::SubreportFooter;
    // Only summary fields in footers can be written as formulas. The totals may still give none,
    // and writeField() then writes the number itself.
    if (!sheet_->options.worksheetFunctions || !isFooter || !field || field->kind != ExportFieldKind::Summary)
      return {};
    const auto summed = sheet_->columnOfField.find(field->summarized);
    // A summed field that the details don't show has no column noted, so the one of the sum is
    // tried instead.
    const uint16_t column = summed == sheet_->columnOfField.end() ? cell.column : summed->second;
    return sheet_->totals.formulaFor(field->summary, column, value);
  }

  void writeNumber(const PlannedCell& cell, double number, lxw_format* format) {
    book().number(cell.column, number, format);
    // The cell keeps the full number, but the totals count what it shows.
    sheet_->totals.addNumber(cell.column, book().rounded(number, format));
  }
  void writeText(const PlannedCell& cell, const ExportValue& value, lxw_format* format) {
    // The length comes with the text, which need not end in a zero. A null text must have the
    // length 0.
    writeText(cell, std::string_view(value.text ? value.text : "", value.length), format);
  }
  void writeText(const PlannedCell& cell, std::string_view text, lxw_format* format) {
    // An empty text is a blank cell and, unlike a written one, doesn't count in the totals.
    if (text.empty()) return book().blank(cell.column, format);
    // The text may use the free columns up to lastFreeColumn. A text object with line breaks gets
    // a wrapping format instead of the one for labels, and labels may widen their column only if
    // the widths aren't constant.
    const TextRoom room{.width = cell.object->width, .lastColumn = cell.lastFreeColumn};
    if (cell.object->kind == ExportObjectKind::Text && text.find('\n') != text.npos)
      format = book().wrapping(format);
    else if (cell.isLabel)
      format =
          book().formatForLabel(text, cell.column, format, room, !sheet_->options.useConstantColumnWidth);
    book().text(cell.column, text, format, room);
    sheet_->totals.addOther(cell.column);
  }

  void writePicture(const PlannedCell& cell) {
    const ExportPicture* picture = nullptr;
    expectDone(job().GetPicture(job().context, cell.object, &picture));
    // Without data nothing is written, and the cell keeps the fill of its row, if it has one.
    if (picture->length) book().picture(cell.column, *picture);
  }

  void writePart(const PlannedPart& part) {
    // Asked when the part is written, not when it was planned. In tabular form this may be after
    // later sections of the area.
    if (!shows(*part.object)) return;
    part.object->kind == ExportObjectKind::Grid ? writeGrid(part) : writeSubreport(*part.object);
  }

  // The cells of a cross-tab follow each other, whatever columns the report has.
  void writeGrid(const PlannedPart& grid) {
    // Kept for this one grid only, since the same objects may look different at the next record.
    // Within it, the look is asked for once for each object.
    std::map<const ExportReportObjectInfo*, lxw_format*> formats;
    for (GridRows rows(job(), *grid.object); rows.next();) {
      book().beginRow();
      for (size_t i = 0; i < rows.cells().size(); ++i) {
        const GridCell& shown = rows.cells()[i];
        if (!shown.object) continue;
        const auto columnOf = [&](size_t index) {
          // Stops at the last number instead of starting again at 0, where the cell would
          // overwrite the first columns.
          return uint16_t(std::min<size_t>(grid.column + index, UINT16_MAX));
        };
        // Entries without an object leave their room to the one before. In a grid from column 2
        // with the entries A, none, none and B, A stands in column 2 and may reach to column 4,
        // and B stands in column 5.
        size_t next = i + 1;
        while (next < rows.cells().size() && !rows.cells()[next].object) ++next;
        const PlannedCell cell{shown.object, columnOf(i), /*lastFreeColumn=*/columnOf(next - 1),
                               /*isLabel=*/true};
        const auto [at, isNew] = formats.try_emplace(shown.object);
        if (isNew) at->second = formatInGrid(*shown.object);
        // Below several columns of group names, the title of the grand total is as wide as all of them.
        const bool namesAllGroups =
            i == 0 && rows.groupsBeside().size() > 1 && shown.object->kind == ExportObjectKind::Text;
        // The title would otherwise make its one column as wide as all the group names together.
        if (!namesAllGroups) widenForGrid(cell);
        book().linkNext(linkOf(*shown.object));
        writeValue(cell, shown.value, at->second);
      }
    }
  }
  // The report's own columns keep their width, but for those of charts and titles, which have none.
  void widenForGrid(const PlannedCell& cell) const {
    const std::vector<SheetColumns::Column>& columns = sheet_->columns.all();
    // The grid may reach past the report's last column, so the index is tested before the column
    // is read.
    const bool hasWidth = cell.column < columns.size() && columns[cell.column].width;
    if (!hasWidth) book().widen(cell.column, sheet_->widthOf(cell.object->width));
  }
  lxw_format* formatInGrid(const ExportReportObjectInfo& object) const {
    CellLook look = lookOf(job(), report(), object);
    if (look.background == kNoColour) look.background = object.border->backColour;  // of its row or column
    return book().formatOf(look);
  }

  void writeSubreport(const ExportReportObjectInfo& object) {
    const ExportReportInfo& report = *static_cast<const ExportSubreportObject&>(*object.details).report;
    // Made at the first record that shows the subreport and kept for the others, along with the
    // formats its cells have found. The plan shares the columns of the main report, and
    // object.left tells it where the subreport begins in them.
    std::unique_ptr<SheetPlan>& plan = subreports_[&object];
    if (!plan) plan = std::make_unique<SheetPlan>(report, sheet_->options, sheet_->columns, object.left);
    sheet_->totals.begin();
    // The part writes into the same sheet but has its own row state and waiting parts. It must not
    // outlive this call, while the plan stays in the map.
    SheetReport part(report, sheet_, plan.get());
    exportSubreport(object, part);
    sheet_->totals.end();
  }

  Workbook& book() const { return sheet_->book; }

  // Neither owned here nor by a subreport's SheetReport: SheetExport owns the sheet and the main
  // plan, and subreports_ owns the other plans.
  Sheet* sheet_;
  SheetPlan* plan_;
  bool hasRow_ = false;               // of the area, in tabular form
  bool isBehindValue_ = false;        // The last cell of the row stands at the right.
  std::vector<PlannedPart> waiting_;  // for the row to be complete
  std::map<const ExportReportObjectInfo*, std::unique_ptr<SheetPlan>> subreports_;
};

// The job for the whole report. It owns the sheet and the plan under the same names as the private
// pointers of its base class, which use() sets to them. The options are only referred to and have
// to live as long as the job.
class SheetExport : public SheetReport {
 public:
  SheetExport(const ExportReportInfo& report, const ExportSheetOptions& options)
      : SheetReport(report, nullptr, nullptr), options_(options) {}  // start() makes the sheet and the plan.

  void start() override {
    // The sheet comes first because the plan needs its columns, and use() must follow before
    // anything is shown. Widths and headings are written before the first record, so headings are
    // the first row.
    sheet_ = std::make_unique<Sheet>(report(), options_, job().targetFolder);
    plan_ = std::make_unique<SheetPlan>(report(), options_, sheet_->columns, 0);
    use(*sheet_, *plan_);
    setWidths();
    if (!options_.columnHeadings) return;
    writeHeadings();
    sheet_->totals.begin();  // A count of the column would take its heading for a value.
  }
  void finish() override {
    SheetReport::finish();
    // The workbook has to be complete in the private folder before its file is copied to the
    // engine's output.
    sheet_->book.finish();
    const std::unique_ptr<FormatOutput> output = engineOutput(job(), /*file=*/0);
    output->writeFile(sheet_->folder / "sheet.xlsx");
    output->finish();
  }

 private:
  void setWidths() {
    for (uint16_t i = 0; i < sheet_->columns.all().size(); ++i) {
      const int32_t twips = sheet_->columns.roomOf(i);
      // A column without room of its own keeps the width that the book gives it, unless all are to
      // have the constant one.
      if (twips || options_.useConstantColumnWidth) sheet_->book.widen(i, sheet_->widthOf(twips));
    }
  }
  void writeHeadings() {
    Workbook& book = sheet_->book;
    book.beginRow();
    lxw_format* format = book.formatOf({.bold = true});
    for (uint16_t i = 0; i < sheet_->columns.all().size(); ++i) {
      const ExportReportObjectInfo& object = *sheet_->columns.all()[i].object;
      // The column is still counted, so that the headings after it stay above their values.
      if (object.kind != ExportObjectKind::Field) continue;
      const ExportFieldInfo* field = static_cast<const ExportFieldObject&>(*object.details).field;
      if (field) book.text(i, headingOf(*field, report()), format);
    }
  }

  const ExportSheetOptions& options_;
  std::unique_ptr<Sheet> sheet_;
  std::unique_ptr<SheetPlan> plan_;
};

std::unique_ptr<FormatJob> makePlainSheet(const FormatJobRequest& request) {
  // Static because the job keeps a reference to its options beyond this call.
  static const ExportSheetOptions defaults;
  return std::make_unique<SheetExport>(request.report, defaults);
}
std::unique_ptr<FormatJob> makeSheet(const FormatJobRequest& request) {
  // The job refers to the options inside the request, so these must live until the job is done.
  return std::make_unique<SheetExport>(request.report, request.options.as<ExportSheetOptions>());
}

}  // namespace

// The numbers stand for versions of a format that is gone. All write the same: 4, 6 and 8 with options, the
// others as it is by default.
const FormatLibrary& formatLibrary() {
  static constexpr char kMimeType[] = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";
  // Static, for the formats below keep its address for as long as the library is used.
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
