// A small report, formatted on pages of a few lines and read back as words.
//
//   items   A: a1 a2 a3   B: b1 b2 b3 b4   C: c1      amounts 1, 2, 3 ...
//
// A group's header shows "A", its footer "/A". The report's and the page's sections begin without a height.
#pragma once
#include "framework/draw/font_manager.h"
#include "platform/draw/bitmap.h"
#include "report/formats/border.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "support/memory_rows.h"
#include "support/page_words.h"
#include "support/read_report.h"
#include "support/test_pch.h"
#include "support/test_report.h"

namespace vr {

// Build a book, change its design, then ask for pages. The first request reads the records and
// later ones use them again, so a change of the design after that has to be followed by
// followDesign().
class Book {
 public:
  static constexpr int32_t kLine = 240, kWidth = 1500;

  explicit Book(std::vector<std::string> items = {"a1", "a2", "a3", "b1", "b2", "b3", "b4", "c1"},
                std::string notesOfSecond = "") {
    std::vector<std::vector<ValueBytes>> values;
    for (const std::string& item : items)
      values.push_back({ValueBytes::OfText(std::string(1, char(std::toupper(item[0])))),
                        ValueBytes::OfText(item), ValueBytes::Of(int32_t(values.size() + 1)),
                        values.size() == 1 ? ValueBytes::OfText(notesOfSecond) : ValueBytes{}});
    rows_ = makeRows({{"T", "Group", FieldType::String, 2},
                      {"T", "Item", FieldType::String, 9},
                      {"T", "Amount", FieldType::Int32s, 4},
                      {"T", "Notes", FieldType::PersistentMemo, 255}},
                     std::move(values));
    // Only the columns are set here, because the fields used below need them. The rows follow in
    // fillTables().
    report.database().setColumns(rows_);
    group = &report.addGroup(report.field("T.Group"));
    // This must come before the calls of show(), which give three of the sections their height
    // back. Page breaks are switched off both in the sections and in their areas.
    for (RDSection* section : report.definition().GetSections()) {
      section->SetHeight(0);
      options(*section).newPageAfter = options(*section->GetArea()).newPageAfter = false;
    }
    show(header(), "{T.Group}");
    show(details(), "{T.Item}");
    show(footer(), "'/' + {T.Group}");
  }

  TestReport report;
  RDGroupAreaPair* group;
  // Three columns wide and five lines high, 4500 by 1200.
  Size paper{3 * kWidth, 5 * kLine};

  // ---- Its design
  RDSection& section(AreaKind kind, bool isHeader) {
    return *report.definition().GetSection(kind, 0, 0, isHeader);
  }
  RDSection& header() { return section(AreaKind::Group, true); }
  RDSection& footer() { return section(AreaKind::Group, false); }
  RDSection& details() { return report.details(); }
  RDSection& pageHeader() { return section(AreaKind::Page, true); }
  RDSection& pageFooter() { return section(AreaKind::Page, false); }
  // The new section goes to the end of the area, since its number is the count of sections already
  // there. The argument only says which area.
  RDSection& addSection(RDSection& beside) {
    return report.definition().InsertSection(
        beside.CreateSection(uint16_t(beside.GetArea()->GetSections().GetSize())));
  }
  static RDSectionOptionsInstance& options(RDSection& of) { return of.GetDesignOptions().edit(); }
  static RDSectionOptionsInstance& options(RDArea& of) { return of.GetOptions().edit(); }
  void when(RDSection& of, SectionOption option, std::string formula) {
    of.GetDesignOptions().SetFormula(option, report.conditional(kFlagAttribute, std::move(formula)));
  }

  // One line high, beside what the section shows already.
  RDFieldObject& show(RDSection& in, RDFieldDefinition& field) {
    // The count of objects gives the column: the third starts at 3000, while a fourth would start
    // at 4500, just past the default paper.
    const int32_t left = in.GetObjects().GetSize() * kWidth;
    auto& object =
        static_cast<RDFieldObject&>(in.AddObject(std::make_unique<RDFieldObject>(&in, &field, font_)));
    object.SetPosition({left, 0});
    object.SetSize({kWidth - 100, kLine});
    RDAdornmentType border = *object.GetAdornment();
    border.edit().keepsGap = false;
    must(object.SetAdornment(border));
    in.SetHeight(kLine);
    return object;
  }
  RDFieldObject& show(RDSection& in, std::string formula) {
    // The counter keeps formula names apart. The constructor has already used F1 to F3.
    return show(in, report.addFormula("F" + std::to_string(++formulas_), std::move(formula)));
  }
  RDFieldObject& showNotes(RDSection& in, bool keepTogether) {
    RDFieldObject& memo = show(in, report.field("T.Notes"));
    letGrow(memo, keepTogether);
    return memo;
  }
  static void letGrow(RDFieldObject& object, bool keepTogether = true) {
    // The format is changed apart from the object and counts only once SetObjectFormat takes it.
    RDReportObjectFormat format = *object.GetObjectFormat();
    format.edit().canGrow = true;
    format.edit().keepTogether = keepTogether;
    must(object.SetObjectFormat(format));
  }
  // A text of four lines that may grow, and below it a section with "$".
  std::pair<RDSection&, RDSection&> fillPageFooter() {
    // Each section is designed one line high. When the text has grown, the two need four lines and
    // one, as many as the default paper has.
    RDSection &first = pageFooter(), &second = addSection(first);
    letGrow(show(first, "'1' + Chr(10) + '2' + Chr(10) + '3' + Chr(10) + '4'"), false);
    show(second, "'$'");
    return {first, second};
  }
  void inColumns(ReportKind kind, bool down, int32_t height = 0) {
    // Two columns of 2000 with a gap of 100 take 4100 of the default paper's width of 4500.
    report.definition().settings.kind = kind;
    report.definition().settings.layout = {
        .width = 2000, .height = height, .horizontalGap = 100, .printingDirection = down};
  }

  // ---- Its pages
  void fillTables() { report.database().setRows(rows_); }
  void readRecords() {
    fillTables();
    must(readReport(report.document(), source));
  }
  // Call it after a change of the design: pages take their values from records that are laid out for it.
  void followDesign() {
    // The old data and the pages made from it are dropped before the records are read again for
    // the new design.
    report.document().InvalidateData();
    report.document().DiscardFormattedPages({.alsoStates = true, .recursive = true});
    readRecords();
  }
  PFReportFormatter& formatter() {
    // Reads the records on first use, so a test need not do so itself.
    if (!source.get()) readRecords();
    PFReportFormatter* found = nullptr;
    must(PFReportFormatter::FindOrCreate(*source, nullptr, found));
    return *found;
  }
  PFPageBuilder builder() { return {formatter(), PageMargins{}, words_.context()}; }
  // The builder is temporary. The pages outlast it in the formatter's cache.
  Ref<PFFormattedPage> page(uint32_t number) {  // beyond the end, the last
    must(builder().FormatUpToPage(number, paper));
    return formatter().GetCachedPage(number);
  }
  std::string wordsOf(const PFFormattedPage& of) { return words_.of(of); }
  std::string read() {  // "A a1 a2 | a3 /A"
    std::string all;
    for (uint32_t number = 1; Ref<PFFormattedPage> one = page(number); ++number) {
      // Stops a layout that never reaches its last page.
      REQUIRE(number < 1000);
      all += (number > 1 ? " | " : "") + wordsOf(*one);
      if (one->lastPage) break;
    }
    return all;
  }
  std::vector<uint32_t> pixels() {  // of all pages
    constexpr Size kSheet{740, 300};
    std::vector<uint32_t> all;
    for (uint32_t number = 1;; ++number) {
      const Ref<PFFormattedPage> shown = page(number);
      const auto sheet = std::make_shared<Bitmap>(kSheet.cx, kSheet.cy);
      CDC dc = CDC::onBitmap(sheet);
      QMDrawContext context(dc);
      shown->Draw(context);
      // Copies the whole sheet from its first row on, which relies on the rows lying one behind
      // the other. Each page adds 740 * 300 = 222000 pixels.
      all.insert(all.end(), sheet->row(0), sheet->row(0) + kSheet.cx * kSheet.cy);
      if (shown->lastPage) return all;
    }
  }
  std::vector<Point> placesOf(const RDSection& wanted, uint32_t onPage = 1) {  // y in lines
    std::vector<Point> places;
    for (const auto shown = page(onPage); auto& placed : shown->GetSections())
      if (&placed->GetSection() == &wanted && !placed->IsTransient())
        places.push_back({placed->position.x, placed->position.y / kLine});
    return places;
  }

  DataSourceUse source;

 private:
  MemoryRows rows_;
  // Members are made in the order of their declaration, so the report must stay above the font
  // that it supplies.
  FontRef font_ = report.definition().GetFontManager()->GetFont({.face = "Courier New", .size = 200});
  PageWords words_;
  int formulas_ = 0;
};

}  // namespace vr
