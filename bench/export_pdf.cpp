// The orders report from its SQLite file into a PDF. The first peer runs the same query and gets the texts of
// the pages ready. The second prints the report.
//
//   bench_export_pdf [ORDERS]
#include <QApplication>

#include "exported_orders.h"
#include "ready_texts.h"

using namespace vr;

namespace {

constexpr char kQuery[] =
    "SELECT o.id, o.day, o.product, o.quantity, o.price, c.name, c.country FROM orders o"
    " JOIN customers c ON o.customer = c.id ORDER BY c.country, c.name, o.day";

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  const int orders = argc > 1 ? std::atoi(argv[1]) : 15'000;
  const TestFolder folder;
  const std::string name = folder / "orders", design = name + ".rpt";
  OpenReport counted = ordersReport(name, orders);
  const auto texts = textsOf(counted);
  const auto exportIt = [&] {
    exportReport(design, vrEFTPortableDocFormat, folder / "exported.pdf");
  };
  compare("export_pdf", "QPdfWriter", exportIt, [&] {
    must(SqliteDatabase(name + ".db").query(kQuery).size() == size_t(orders));
    drawReadyTexts(*texts, folder / "peer.pdf");
  });
  compare("export_pdf_against_print", "PrintOut", exportIt,
          [&] { OpenReport(design).printTo(folder / "printed.pdf"); });
  tellMemory(orders);
}
