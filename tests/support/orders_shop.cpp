/*
 * Gives a test a generated SQLite database of orders in its own folder, with steps to design,
 * print and inspect reports over it. The constructor fills the database and keeps a copy of the
 * database options, which the destructor puts back. A report from newReport goes through print,
 * which leaves printed.pdf in the folder and returns its lines, and lookAtFirstPage then turns
 * that same file into a picture, so print has to come first. The static functions that return a
 * step for a dialog only prepare it: their work happens when the step runs.
 */
#include "support/orders_shop.h"

#include "framework/files/tlv_file.h"
#include "framework/options/options_store.h"
#include "output/print/pdf_pages.h"
#include "platform/draw/bitmap.h"
#include "platform/window/file_dialog.h"
#include "platform/window/standard_dialogs.h"
#include "report/document/report_template.h"
#include "support/dialog_look.h"
#include "support/orders_report.h"

namespace vr {

// The options are copied before anything in the body runs, so the copy holds what was set before
// this shop did any work.
OrdersShop::OrdersShop(int orders) : optionsBefore_(GetDatabaseOptions()) {
  generateOrders(database, orders);
}

OrdersShop::~OrdersShop() {
  // The options are reached through a function and outlive this object, so changes made while it
  // lived would otherwise carry over into the next test of the same program.
  GetDatabaseOptions() = optionsBefore_;
}

Kept<RDReportDocument> OrdersShop::newReport() const {
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  if (!document->OnNewDocument()) throw std::runtime_error("no new report");
  // The order of the names matters: addOrdersTables links the first, Orders, to the second,
  // Customers.
  addOrdersTables(document->GetReportDefinition()->GetDatabaseDefinition(), {folder / "orders.db"},
                  {"Orders", "Customers"});
  return document;
}

std::vector<std::string> OrdersShop::print(RDReportDocument& document) const {
  const std::string pdf = folder / "printed.pdf";
  // The printer has to be chosen before the job is fetched and run, since the output goes to this
  // path. The name is the same for each call, so the folder holds one printout at a time.
  choosePdf(*document.GetReportDefinition(), pdf);
  PrintExportJob* job = nullptr;
  must(document.GetPrintExportJob(job));
  const Variant missing;
  // PrintOut reports only that it failed; the reason is taken from the current error, and must
  // turns that code into an exception.
  if (job->PrintOut(Variant(false), missing, missing, missing, missing, IReport::iid) != S_OK)
    must(QMGetCurrentError().code());
  std::vector<std::string> lines;
  // Pages are joined in order without a mark between them: pages of 40 and 12 lines give one list
  // of 52.
  for (const auto& page : linesOfPdf(pdf)) lines.insert(lines.end(), page.begin(), page.end());
  return lines;
}

void OrdersShop::lookAtFirstPage(const std::string& name) const {
  // With -singlefile, pdftoppm writes just the first page and adds no page number, so the output
  // name "page" becomes page.png. At 60 dots per inch, a page of 8.5 by 11 inches gives 510 by 660
  // pixels.
  outputOf({"pdftoppm", "-r", "60", "-png", "-singlefile", folder / "printed.pdf", folder / "page"});
  writeLook(readPicture(readFile(folder / "page.png")).value(), name);
}

std::vector<std::string> OrdersShop::column(const std::string& sql) {
  std::vector<std::string> values;
  for (const auto& row : database.query(sql)) values.push_back(row[0]);
  return values;
}

std::function<bool(CDialog&)> OrdersShop::addsTables(std::vector<std::string> tables) {
  // The names are captured by value because the step runs after addsTables has returned. Its true
  // result is fixed and says nothing about the tables.
  return [tables](CDialog&) {
    queueTables(tables);
    return true;
  };
}

std::function<bool(CDialog&)> OrdersShop::choosesFile(std::string path) {
  return [path](CDialog&) {
    DialogScript(kFileDialog).setText(CFileDialog::kName, path).press(IDOK).queue();
    return true;
  };
}

std::string OrdersShop::storedOf(RDReportDocument& document) {
  auto file = std::make_unique<QMMemFile>();
  // The reference is taken before the move, which leaves file null. The object itself stays at its
  // address, so bytes can still read what SaveToStream wrote, as long as tables keeps it alive.
  const QMMemFile& bytes = *file;
  QMTLVDiskFile tables(std::move(file));
  must(document.GetReportDefinition()->GetDatabaseDefinition().SaveToStream(tables));
  return recordsOf(*document.GetReportDefinition()) + bytes.GetBytes() + document.GetSummaryTitle();
}

}  // namespace vr
