#include "support/orders_shop.h"

#include "automation/needs/designer.h"
#include "database/access/registry/opened_list.h"
#include "framework/files/tlv_file.h"
#include "framework/options/options_store.h"
#include "output/print/pdf_pages.h"
#include "platform/draw/bitmap.h"
#include "platform/system/registry.h"
#include "platform/window/file_dialog.h"
#include "report/document/report_template.h"
#include "support/dialog_look.h"
#include "support/orders_report.h"

namespace vr {
namespace {

constexpr char kSources[] = "Software\\ODBC\\ODBC.INI";

}  // namespace

OrdersShop::OrdersShop(int orders) : optionsBefore_(GetDatabaseOptions()) {
  const std::string source = std::string(kSources) + "\\Shop";
  generateOrders(database, orders);
  setRegistryValue(HKEY_CURRENT_USER, source, "Driver", std::string("SQLite"));
  setRegistryValue(HKEY_CURRENT_USER, source, "Database", std::string(folder / "orders.db"));
}

OrdersShop::~OrdersShop() {
  removeRegistryKey(HKEY_CURRENT_USER, kSources);
  GetDatabaseOptions() = optionsBefore_;
  ReleaseDataExplorerSession();
  static_cast<void>(DBReleaseThreadSessions({.kept = true}));
}

Kept<RDReportDocument> OrdersShop::newReport() const {
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  if (!document->OnNewDocument()) throw std::runtime_error("no new report");
  addOrdersTables(document->GetReportDefinition()->GetDatabaseDefinition(), {folder / "orders.db"},
                  {"Orders", "Customers"});
  return document;
}

std::vector<std::string> OrdersShop::print(RDReportDocument& document) const {
  const std::string pdf = folder / "printed.pdf";
  choosePdf(*document.GetReportDefinition(), pdf);
  PrintExportJob* job = nullptr;
  must(document.GetPrintExportJob(job));
  const Variant missing;
  if (job->PrintOut(Variant(false), missing, missing, missing, missing, IReport::iid) != S_OK)
    must(QMGetCurrentError().code());
  std::vector<std::string> lines;
  for (const auto& page : linesOfPdf(pdf)) lines.insert(lines.end(), page.begin(), page.end());
  return lines;
}

void OrdersShop::lookAtFirstPage(const std::string& name) const {
  outputOf({"pdftoppm", "-r", "60", "-png", "-singlefile", folder / "printed.pdf", folder / "page"});
  writeLook(readPicture(readFile(folder / "page.png")).value(), name);
}

std::vector<std::string> OrdersShop::column(const std::string& sql) {
  std::vector<std::string> values;
  for (const auto& row : database.query(sql)) values.push_back(row[0]);
  return values;
}

void OrdersShop::queueTables(const std::vector<std::string>& tables) {
  constexpr uint16_t kExplorer = 22743, kTree = 18067, kClose = 17644;
  DialogScript explorer(kExplorer);
  explorer.expand(kTree, "ODBC").expand(kTree, "Shop");
  for (const std::string& table : tables) explorer.doubleClick(kTree, table);
  explorer.press(kClose).queue();
}

std::function<bool(CDialog&)> OrdersShop::addsTables(std::vector<std::string> tables) {
  return [tables](CDialog&) {
    queueTables(tables);
    return true;
  };
}

std::function<bool(CDialog&)> OrdersShop::choosesFile(std::string path) {
  constexpr uint16_t kFileDialog = 1537;
  return [path](CDialog&) {
    DialogScript(kFileDialog).setText(CFileDialog::kName, path).press(IDOK).queue();
    return true;
  };
}

std::string OrdersShop::storedOf(RDReportDocument& document) {
  auto file = std::make_unique<QMMemFile>();
  const QMMemFile& bytes = *file;
  QMTLVDiskFile tables(std::move(file));
  must(document.GetReportDefinition()->GetDatabaseDefinition().SaveToStream(tables));
  return recordsOf(*document.GetReportDefinition()) + bytes.GetBytes() + document.GetSummaryTitle();
}

}  // namespace vr
