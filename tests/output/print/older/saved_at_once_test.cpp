/*
 * Saves an older report straight after opening it, without printing it first, and checks that the
 * new file still prints its saved rows once the tables are gone. The second pass also prints a
 * parameter, whose value must come along.
 */
#include "old_shop.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

TEST_CASE_FIXTURE(OldShop, "An older report that is saved before anybody has seen it keeps its data") {
  for (const char* parameter : {"", " ?Greeting"}) {
    CAPTURE(parameter);
    write("old.rpt", R"(saved 2001-02-03 04:05:06
parameter Greeting = Hello
select {orders.AMOUNT} > 6
sort orders.ID
section details
row 0 1000 orders.ID | 1500 1500 clients.NAME)" +
                         (*parameter ? " | 3000 1000" + std::string(parameter) : "") + "\n");
    must(OpenReport(*this / "old.rpt").document().SaveToFile(*this / "current.rpt", false));
    for (const char* file : {"orders.dbf", "orders.dbt", "clients.dbf"}) must(QMRemoveFile(*this / file));
    OpenReport saved(*this / "current.rpt");
    CHECK(saved.document().HasSavedData(true));
    // Orders 11, 13 and 14 have amounts above 6, namely 20, 120 and 7.
    CHECK(printed(saved, *this / "current.pdf") ==
          (*parameter ? "11 Abel Hello\n13 Müller Hello\n14 Abel Hello\n" : "11 Abel\n13 Müller\n14 Abel\n"));
    // Puts back the tables that this pass has removed, so that the next one starts like the first.
    writeTables();
  }
}
