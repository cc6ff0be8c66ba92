// A small shop as xBase tables, and the same rows in a SQLite database, which tells what a report must print.
#pragma once
#include "../pdf_pages.h"
#include "database/access/database_dialogs.h"
#include "report/fields/parameter_field.h"
#include "report/sources/prompting_value.h"
#include "support/makers/makers.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/xbase_tables.h"

inline std::vector<std::string> linesOf(const std::string& text) {
  std::vector<std::string> result;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) result.push_back(line);
  return result;
}

// A shop whose user takes the first value that a parameter offers.
struct OldShop : TestFolder, vr::DatabaseDialogs {
  vr::DatabaseDialogs* const dialogsBefore = vr::SetDatabaseDialogs(this);

  OldShop() {
    vr::SqliteDatabase(*this / "shop.db").execute(R"(
      CREATE TABLE clients(id, name, country);
      INSERT INTO clients VALUES (1, 'Abel', 'Norge'), (2, 'Müller', 'Österreich'), (3, 'Olsen', 'Norge');
      CREATE TABLE orders(id, client, kind, amount, day, note);
      INSERT INTO orders VALUES (14, 1, 'web', 7, '2001-02-28', 'Fragile goods'), (10, 2, 'shop', 5.5, '2000-12-31', ''),
        (12, 3, 'shop', 0.25, '2001-01-01', 'Süß'), (11, 1, 'shop', 20, '2000-02-29', ''),
        (13, 2, 'web', 120, '2001-02-01', 'Paid'))");
    writeTables();
  }
  ~OldShop() override { vr::SetDatabaseDialogs(dialogsBefore); }
  OldShop(const OldShop&) = delete;

  vr::ErrorCode EnterParameterValues(const std::vector<vr::DSPromptingVarValue*>& values) override {
    for (vr::DSPromptingVarValue* value : values)
      value->AddValue(value->GetField()->settings().defaults.at(0).value.data());
    return 0;
  }

  void writeTables() const {
    writeXBaseTable(*this / "clients.dbf",
                    {"ID N(4,0); NAME C(6); COUNTRY C(10)", linesOf(select("SELECT * FROM clients"))});
    writeXBaseTable(*this / "orders.dbf",
                    {"ID N(4,0); CLIENT N(4,0); KIND C(4); AMOUNT N(8,2); DAY D; NOTE M",
                     linesOf(select("SELECT * FROM orders"))});
  }

  // Each row ends with a line feed, and has "|" between its values.
  std::string select(const std::string& query) const {
    return outputOf({"sqlite3", *this / "shop.db", query});
  }

  // The maker gets the lines about the tables first.
  void write(const std::string& file, const std::string& lines,
             const std::string& maker = "older_report") const {
    makeFile(maker, R"(report Old orders
table orders orders.dbf
table clients clients.dbf
link orders.CLIENT = clients.ID
)" + lines,
             *this / file);
  }
};

// The lines of all pages, each ended by a line feed.
inline std::string printed(vr::OpenReport& report, const std::string& pdf) {
  report.printTo(pdf);
  std::string text;
  for (const auto& page : linesOfPdf(pdf))
    for (const std::string& line : page) text += line + "\n";
  return text;
}
