// A report over customers, of which each has a subreport with its orders. Pages are a few lines high, and are
// read back as words.
//
//   customers   Ana, Bo ...     orders   a1, a2 ... b1 ...     each amount is 1
//
// A customer's line shows the name, and beside it the subreport one line for each order.
#pragma once
#include "framework/draw/font_manager.h"
#include "output/formatting/page_builder.h"
#include "report/bands/layout_edits.h"
#include "report/document/report_document.h"
#include "report/formats/border.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "support/memory_rows.h"
#include "support/page_words.h"
#include "support/read_report.h"
#include "support/test_pch.h"
#include "support/test_report.h"

namespace vr {

// Design first, then read: the first call of formatter(), page() or read() fills the tables,
// compiles the selection formulas and makes source_, which is then kept. An edit after that needs
// the document's formatters reset and its data source prepared again, as in
// edited_subreport_test.cpp.
class Customers {
 public:
  static constexpr int32_t kLine = 240, kWidth = 1500;

  explicit Customers(std::vector<std::pair<std::string, int>> orders) : orders_(std::move(orders)) {
    std::vector<std::vector<ValueBytes>> rows;
    // One row for each pair, also where a name comes twice; the number of orders matters in
    // ordersOf().
    for (auto& [name, count] : orders_) rows.push_back({ValueBytes::OfText(name)});
    rows_ = makeRows({{"C", "Name", FieldType::String, 9}}, std::move(rows));
    report.database().setColumns(rows_);
    for (RDSection* section : report.definition().GetSections()) {
      // Without height these sections take no lines from the page. The details get theirs from
      // show() below.
      section->SetHeight(0);
      section->GetDesignOptions().edit().keepTogether = false;
    }
    // The name goes in first, since a new object's column is the number of objects already there:
    // the name at 0, the subreport at 1500.
    show(report.details(), report.field("C.Name"));
    subreport = &addSubreport();
  }

  TestReport report;
  // The section owns the object. A test that removes it must set this anew before using it.
  RDSubreportObject* subreport;
  Size paper{4 * kWidth, 5 * kLine};

  // ---- Its design
  RDSubreportObject& addSubreport() { return addSubreport(report.details()); }
  RDSubreportObject& addSubreport(RDSection& in) {
    RDReportDefinition& lines = vr::addSubreport(report.document());
    const TestDatabase database(lines.GetDatabaseDefinition());
    // The columns have to be known before O.Item is looked up below; the rows come later, from
    // fillTables().
    database.setColumns(ordersOf());
    must(lines.FinishLoading());
    // A subreport on demand shows this name as its caption if it has no formula for one.
    lines.GetDocument()->SetReportName("Orders");
    for (RDSection* section : lines.GetSections()) section->SetHeight(0);
    show(*lines.GetSection(AreaKind::Detail), field(lines, "O.Item"));
    const int32_t left = in.GetObjects().GetSize() * kWidth;
    auto& object = static_cast<RDSubreportObject&>(in.AddObject(std::make_unique<RDSubreportObject>(
        &in, font_, Color{}, lines.GetDocument()->GetSubdocumentNumber())));
    place(object, left);
    editFormat(object, [](auto& format) { format.keepTogether = false; });
    link(object);
    return object;
  }
  RDFieldObject& show(RDSection& in, RDFieldDefinition& shown) {
    const int32_t left = in.GetObjects().GetSize() * kWidth;
    auto& object =
        static_cast<RDFieldObject&>(in.AddObject(std::make_unique<RDFieldObject>(&in, &shown, font_)));
    place(object, left);
    // Sets the section to one line whatever it held, so a caller that wants another height sets it
    // afterwards.
    in.SetHeight(kLine);
    return object;
  }
  // Shows nothing but a count in the section, "#7", which all reports share.
  void showCount(RDSection& section, std::string formula = "Count") {
    RDReportDefinition& lines = *section.GetReportDefinition();
    while (!section.GetObjects().IsEmpty()) must(RemoveObject(lines, *section.GetObjects()[0]));
    show(section, addFormula(lines, std::move(formula),
                             "whileprintingrecords; shared numberVar total; total := total + 1; "
                             "'#' + totext(total, 0)"));
  }
  static RDFormulaFieldDefinition& addFormula(RDReportDefinition& to, std::string name, std::string text) {
    RDFormulaFieldDefinition* formula = nullptr;
    must(to.GetFieldManager().AddFormulaField(std::move(name), {}, formula));
    formula->SetFormulaText(std::move(text));
    return *formula;
  }
  static RDFieldDefinition& field(RDReportDefinition& of, std::string_view name) {
    RDFieldDefinition* found = nullptr;
    must(of.GetFieldManager().FindFieldByName(name, found));
    REQUIRE(found);
    return *found;
  }
  template <class Change>
  static void editFormat(RDReportObject& object, Change change) {
    // The change is made to a copy, which is then set on the object as a whole, so settings that
    // the change leaves alone stay as they were.
    RDReportObjectFormat format = *object.GetObjectFormat();
    change(format.edit());
    must(object.SetObjectFormat(format));
  }

  // ---- Its pages
  void fillTables() {
    report.database().setRows(rows_);
    // Each subreport gets the orders of all customers; the selection formula from link() picks out
    // those of one.
    for (int32_t i = 0; i < report.document().GetSubreportCount(); ++i)
      TestDatabase(report.document().GetSubreport(i)->GetReportDefinition()->GetDatabaseDefinition())
          .setRows(ordersOf());
  }
  PFReportFormatter& formatter() {
    if (!source_) {
      // The rows, the compiled formulas and the parameters have to be in place before readReport()
      // makes the source.
      fillTables();
      must(report.definition().CompileSelectionFormulas());
      must(DSReportParameters::Create(report.document(), parameters_, false));
      must(readReport(report.document(), source_));
    }
    PFReportFormatter* found = nullptr;
    must(PFReportFormatter::FindOrCreate(*source_, parameters_.get(), found));
    return *found;
  }
  Ref<PFFormattedPage> page(uint32_t number) {
    PFReportFormatter& all = formatter();
    // Formats as far as the page asked for and then takes it from the cache, so pages can be asked
    // for in any order, also after DropCachedPages().
    must(PFPageBuilder(all, PageMargins{}, words_.context()).FormatUpToPage(number, paper));
    return all.GetCachedPage(number);
  }
  std::string wordsOf(uint32_t number) { return words_.of(*page(number)); }
  std::string read() {  // "Ana a1 a2 | a3 Bo b1"
    std::string all;
    for (uint32_t number = 1;; ++number) {
      // Ends the test if a report never comes to a last page.
      REQUIRE(number < 200);
      const Ref<PFFormattedPage> one = page(number);
      // The bar stands between two pages even if one of them is empty: "Ana Ana | " is a page with
      // two words and then a blank one.
      all += (number > 1 ? " | " : "") + words_.of(*one);
      if (one->lastPage) return all;
    }
  }

 private:
  static void place(RDReportObject& object, int32_t left) {
    object.SetPosition({left, 0});
    object.SetSize({kWidth - 100, kLine});
    RDAdornmentType border = *object.GetAdornment();
    border.edit().keepsGap = false;
    must(object.SetAdornment(border));
  }
  MemoryRows ordersOf() const {
    std::vector<std::vector<ValueBytes>> rows;
    // {"Ana", 2}, {"Bo", 1} gives the rows Ana a1, Ana a2 and Bo b1. A customer with 0 orders
    // gives none.
    for (auto& [name, count] : orders_)
      for (int i = 1; i <= count; ++i)
        rows.push_back(
            {ValueBytes::OfText(name), ValueBytes::OfText(char(std::tolower(name[0])) + std::to_string(i))});
    return makeRows({{"O", "Customer", FieldType::String, 9}, {"O", "Item", FieldType::String, 9}},
                    std::move(rows));
  }
  void link(RDSubreportObject& object) {
    RDReportDefinition& lines = *object.GetSubreportDefinition();
    RDPromptingVarFieldDefinition* parameter = nullptr;
    // The parameter has to exist before the formula that names it is set. The link then hands it
    // the C.Name of the record in which the subreport stands.
    must(lines.GetFieldManager().AddParameterField("Name", FieldType::String, {}, parameter));
    must(lines.SetSelectionFormula(*lines.GetRecordSelectionFormula(), "{O.Customer} = {?Name}",
                                   FLSyntax::Vantrel));
    auto links = std::make_unique<RDSubreportPromptingVarLinkObject>();
    links->AddLink(parameter, &report.field("C.Name"), &field(lines, "O.Customer"));
    object.SetPromptingVarLinks(std::move(links));
  }

  std::vector<std::pair<std::string, int>> orders_;
  MemoryRows rows_;
  // Made from report, which is declared further up and so is initialised before it.
  FontRef font_ = report.definition().GetFontManager()->GetFont({.face = "Courier New", .size = 200});
  PageWords words_;
  Ref<DSReportParameters> parameters_;
  DataSourceUse source_;
};

}  // namespace vr
