// A million orders from a SQLite file into separated values. The peer is SQLite's own program with the same
// query.
//
//   bench_export_csv [ORDERS]
#include <QApplication>
#include <filesystem>

#include "exported_orders.h"

using namespace vr;

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  const int orders = argc > 1 ? std::atoi(argv[1]) : 1'000'000;
  const TestFolder folder;
  const std::string ours = folder / "ours.csv", peer = folder / "peer.csv";
  saveOrderLines(folder / "orders", orders);
  const std::string query = "sqlite3 -csv " + folder.path + "/orders.db 'SELECT * FROM orders' >" + peer;
  compare(
      "export_csv", "sqlite3 -csv",
      [&] { exportReport(folder / "orders.rpt", vrEFTCommaSeparatedValues, ours); },
      [&] { must(std::system(query.c_str()) == 0); });
  must(std::filesystem::file_size(ours) > size_t(orders) &&
       std::filesystem::file_size(peer) > size_t(orders));
  tellMemory(orders);
}
