// Half a million orders from a SQLite file into a spreadsheet. The peer hands the query's values to the
// library that writes the file, and no more.
//
//   bench_export_sheet [ORDERS]
#include <sqlite3.h>
#include <xlsxwriter.h>

#include <QApplication>

#include "exported_orders.h"

using namespace vr;

namespace {

void writeSheet(const std::string& database, const std::string& path) {
  const SqliteDatabase opened(database);
  sqlite3_stmt* rows = nullptr;
  // Days are counted as a sheet does.
  constexpr char kQuery[] =
      "SELECT id, customer, julianday(day) - 2415018.5, product, quantity, price FROM orders";
  must(sqlite3_prepare_v2(opened.handle(), kQuery, -1, &rows, nullptr) == SQLITE_OK);
  lxw_workbook_options options{};
  options.constant_memory = 1;
  lxw_workbook* book = workbook_new_opt(path.c_str(), &options);
  lxw_worksheet* sheet = workbook_add_worksheet(book, nullptr);
  lxw_format* date = workbook_add_format(book);
  format_set_num_format(date, "yyyy-mm-dd");
  for (lxw_row_t row = 0; sqlite3_step(rows) == SQLITE_ROW; ++row)
    for (int i = 0; i < sqlite3_column_count(rows); ++i) {
      const auto column = lxw_col_t(i);
      if (sqlite3_column_type(rows, i) == SQLITE_TEXT)
        worksheet_write_string(sheet, row, column,
                               reinterpret_cast<const char*>(sqlite3_column_text(rows, i)), nullptr);
      else
        worksheet_write_number(sheet, row, column, sqlite3_column_double(rows, i), i == 2 ? date : nullptr);
    }
  must(workbook_close(book) == LXW_NO_ERROR);
  sqlite3_finalize(rows);
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  const int orders = argc > 1 ? std::atoi(argv[1]) : 500'000;
  const TestFolder folder;
  saveOrderLines(folder / "orders", orders);
  compare(
      "export_sheet", "libxlsxwriter",
      [&] { exportReport(folder / "orders.rpt", vrEFTExcel80, folder / "ours.xlsx"); },
      [&] { writeSheet(folder / "orders.db", folder / "peer.xlsx"); });
  tellMemory(orders);
}
