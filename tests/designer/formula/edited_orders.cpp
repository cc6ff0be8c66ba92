/*
 * Sets up a report over a generated database of orders and adds the formula editor's own steps to
 * the dialog scripts. Values come back as one line for each order, both printed and from the
 * database, so a test can compare the two directly. The steps are recorded first and run later
 * against the open window, so their functions capture texts by copy.
 */
#include "edited_orders.h"

#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "model/IReport.h"
#include "output/print/pdf_pages.h"
#include "platform/window/application.h"
#include "report/commands/formats/insert_field.h"
#include "report/document/report_template.h"
#include "support/orders_report.h"
#include "support/test_report.h"

namespace vr {

// Completed here because the header only declares it, which is also why the destructor is defined
// in this file. The folder is the first member and so goes last, after the document and the
// database inside it.
struct EditedOrders::Folder : TestFolder {};

EditedOrders::EditedOrders()
    : folder_(std::make_unique<Folder>()),
      database_(std::make_unique<SqliteDatabase>(*folder_ / "orders.db")),
      document_(RDReportDocTemplate::GetInstance().CreateNewDocument()) {
  REQUIRE(document_->OnNewDocument());
  generateOrders(*database_, 12);
  addOrdersTables(definition().GetDatabaseDefinition(), {*folder_ / "orders.db"}, {"Orders", "Customers"});
  // Adding the tables is part of the setup, so a test starts with a document that counts as
  // unchanged.
  document_->SetModified(false);
}
EditedOrders::~EditedOrders() = default;

RDFormulaFieldDefinition& EditedOrders::formula(std::string name, std::string text, FLSyntax syntax) {
  RDFormulaFieldDefinition* made = nullptr;
  must(fields().AddFormulaField(std::move(name), {}, made));
  made->SetFormulaTextAndSyntax(std::move(text), syntax);
  return *made;
}

std::string EditedOrders::stored() const {
  return recordsOf(definition());
}

std::string EditedOrders::select(const std::string& column) {
  std::string values;
  for (auto& row : database_->query("SELECT " + column + " FROM Orders ORDER BY id")) values += row[0] + "\n";
  return values;
}

// Inserts the field by a command and leaves it in the report, so a second call prints both fields.
// Just the first page is read.
std::string EditedOrders::print(RDFieldDefinition& field) {
  const FontKey font = GetNewObjectFont(*definition().GetFontManager(), NewObjectFontSlot::Field)->GetKey();
  must(document_->SubmitCommand(std::make_unique<InsertFieldCommand>(
      *document_, field,
      FieldInsertion{.section = *definition().GetSection(AreaKind::Detail),
                     .rect = {200, 0, 4200, 240},
                     .font = font})));
  const std::string pdf = *folder_ / "orders.pdf";
  choosePdf(definition(), pdf);
  PrintExportJob* job = nullptr;
  must(document_->GetPrintExportJob(job));
  const Variant missing;
  REQUIRE(job->PrintOut(Variant(false), missing, missing, missing, missing, IReport::iid) == S_OK);
  const auto pages = linesOfPdf(pdf);
  std::string lines;
  for (const std::string& line : pages.at(0)) lines += line + "\n";
  // Makes amounts comparable with those of select: "$1,234.50" becomes "1234.50".
  std::erase_if(lines, [](char c) { return c == '$' || c == ','; });
  return lines;
}

EditorScript& EditorScript::shows(const std::string& wanted) {
  expect([wanted](CDialog& d) {
    auto& pane = *d.item<FormulaEditCtrl>(FormulaEditorFrame::kPane);
    std::string text = pane.GetWindowText();
    // The blank stands in for the second character of the break, so the selection's positions
    // still fit. With the cursor at 3, "a\r\nb" becomes "a\n |b", and then "a\n|b" once the blank
    // is taken out.
    QMString::Replace(text, "\r\n", "\n ");  // two characters, as positions count them
    int start, end;
    pane.GetSel(start, end);
    const std::string before = QMString::Left(text, start), chosen = QMString::Mid(text, start, end - start);
    std::string shown = before + (start == end ? "|" : "[" + chosen + "]") + QMString::MidToEnd(text, end);
    QMString::Replace(shown, "\n ", "\n");
    CHECK(shown == wanted);
    return true;
  });
  return *this;
}

EditorScript& EditorScript::settles() {
  return step("settle", [](CDialog&) {
    PumpMessages();
    return true;
  });
}

EditorScript& EditorScript::opens(uint16_t id, const std::string& branch) {
  step("open the first level", [id](CDialog& d) {
    // The same id is used twice: for a child of the dialog and for the tree inside that child.
    auto& tree = *d.GetDlgItem(id)->item<QMTreeCtrl>(id);
    for (HTREEITEM item = tree.GetRootItem(); item; item = tree.GetNextSiblingItem(item))
      tree.Expand(item, true);
    return true;
  });
  return then(DialogScript::expand(id, branch));
}

EditorScript& EditorScript::writes(const std::string& text) {
  return step("write \"" + text + "\"", [text](CDialog& d) {
    auto& pane = *d.item<FormulaEditCtrl>(FormulaEditorFrame::kPane);
    pane.SetSel(0, -1);
    pane.ReplaceSel(text, true);
    return true;
  });
}

EditorScript& EditorScript::titled(const std::string& title) {
  expect([title](CDialog& d) {
    CHECK(d.GetWindowText() == title);
    return true;
  });
  return *this;
}

}  // namespace vr
