// Whole reports from before version 5, written by a program that knows nothing of the importer.
#include "old_shop.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_template.h"
#include "support/hex.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// The condition leaves out order 13 with its amount of 120, so four of the five orders print.
// kPrintedLines repeats this condition, the formula, the sums and the texts in SQL, and must
// change along with the design. This is a std::string because the tests append lines with +, which
// two char arrays do not allow.
const std::string kGroupedReport = R"(select {orders.AMOUNT} < 100
formula Double number = {orders.AMOUNT} * 2
parameter Greeting = Grüße
sort orders.ID
group clients.COUNTRY
section page header
text Orders | by country
section group header 1
row 0 3000 name(1)
section details
row 0 1000 orders.ID | 1500 1000 orders.AMOUNT | 3000 1000 @Double | 4500 1000 orders.NOTE grows
section group footer 1
row 0 1000 'Total' | 1500 1000 sum(orders.AMOUNT) framed
line 0 100 0 to 0 5000 0
section grand total
row 0 1000 ?Greeting | 1500 1000 sum(orders.AMOUNT)
box 0 0 0 to 0 3000 bottom
)";
constexpr char kPictures[] = R"(picture 6000 0 6600 400 FF0000
chart 0 800 5000 3800 sum(orders.AMOUNT)
)";

// The column of the notes has room for one word.
constexpr char kPrintedLines[] = R"(
  WITH printed AS (SELECT *, orders.id AS number FROM orders JOIN clients ON client = clients.id WHERE amount < 100)
  SELECT line FROM (
    SELECT '' AS country, 0 AS part, 0 AS number, 'Orders by country' AS line
    UNION SELECT country, 1, 0, country FROM printed
    UNION SELECT country, 2, number, rtrim(printf('%d %.2f %.2f %s', number, amount, amount * 2,
      replace(note, ' ', char(10)))) FROM printed
    UNION SELECT country, 3, 0, printf('Total %.2f', sum(amount)) FROM printed GROUP BY country
    UNION SELECT 'Ω', 4, 0, printf('Grüße %.2f', sum(amount)) FROM printed)
  ORDER BY country, part, number)";

}  // namespace

TEST_CASE_FIXTURE(OldShop,
                  "An older report prints what its database has, and prints the same once it is saved") {
  const char* const kinds[] = {
      "",
      "compound\nole 7000 0 7600 400 00FF00\n",  // Only a compound file can have such objects.
      "version 2.0\n",                           // Sections have other numbers, and records are shorter.
      "version 1.0\n",                           // White is no colour.
  };
  for (const std::string kind : kinds) {
    CAPTURE(kind);
    write("old.rpt", kGroupedReport + kPictures + kind);
    // Kept until the end of the pass, to show that neither printing nor saving under another name
    // touches the older file.
    const std::string before = readFile(*this / "old.rpt");

    OpenReport report(*this / "old.rpt");
    // In the query, part orders the lines within a country: name, rows, total. The empty country
    // puts the heading first, and the bytes of Ω in UTF-8 sort behind those of Ö, which puts the
    // grand total last. Order 14 gives "14 7.00 14.00 Fragile" and then "goods" on a line of its
    // own; rtrim drops the blank that an empty note leaves.
    const std::string text = printed(report, *this / "old.pdf"), expected = select(kPrintedLines);
    CHECK(text.substr(0, expected.size()) == expected);  // The chart's texts follow.
    // Without this check a chart that is lost would go unnoticed, as the comparison above looks
    // only at the beginning.
    CHECK(text.size() > expected.size());

    must(report.document().SaveToFile(*this / "current.rpt", false));
    OpenReport saved(*this / "current.rpt");
    // The comparison is with the whole first print, so the chart's texts must be the same as well.
    CHECK(printed(saved, *this / "current.pdf") == text);
    CHECK(readFile(*this / "old.rpt") == before);
  }
}

TEST_CASE_FIXTURE(OldShop, "A cross-tab of an older report has its totals") {
  for (const std::string kind : {"crosstab", "plainCrosstab"}) {  // with formatted cells, and without
    CAPTURE(kind);
    // No condition applies here, so order 13 counts. Norge has 0.25 + 20 in shop and 7 in web,
    // which gives "Norge 20.25 7.00 27.25"; the last line is "Total 25.75 127.00 152.75".
    write("old.rpt", kind + " sum(orders.AMOUNT) of clients.COUNTRY by orders.KIND\n");
    OpenReport report(*this / "old.rpt");
    CHECK(printed(report, *this / "old.pdf") == select(R"(
    SELECT 'shop web Total'
    UNION ALL SELECT * FROM (SELECT printf('%s %.2f %.2f %.2f', country, sum(iif(kind = 'shop', amount, 0)),
      sum(iif(kind = 'web', amount, 0)), sum(amount)) FROM orders JOIN clients ON client = clients.id
      GROUP BY country ORDER BY country)
    UNION ALL SELECT printf('Total %.2f %.2f %.2f', sum(iif(kind = 'shop', amount, 0)),
      sum(iif(kind = 'web', amount, 0)), sum(amount)) FROM orders)"));
  }
}

TEST_CASE_FIXTURE(OldShop, "Formulas of an older report find the sums of its groups") {
  const struct {
    // The sum names the same field as the group and, for months, the same period. A group by month
    // is named after its first day, so the query adds "-01" to year and month: the orders of 7 and
    // 120 from February 2001 give "2001-02-01 127.00".
    const char *group, *sum, *lines;
  } cases[] = {
      {"clients.COUNTRY", "sum({orders.AMOUNT}, {clients.COUNTRY})",
       "SELECT printf('%s %.2f', country, sum(amount)) FROM orders JOIN clients ON client = clients.id "
       "GROUP BY country ORDER BY country"},
      {"orders.DAY monthly", "sum({orders.AMOUNT}, {orders.DAY}, 'monthly')",
       "SELECT printf('%s-01 %.2f', substr(day, 1, 7), sum(amount)) FROM orders GROUP BY substr(day, 1, 7) "
       "ORDER BY 1"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.group));
    // Only the group header has fields, so each group prints one line. The formula needs the sum
    // of the whole group there, before the group's rows have had their turn.
    write("old.rpt", std::string("formula Share number = ") + c.sum + "\nsort orders.ID\ngroup " + c.group +
                         "\nsection group header 1\nrow 0 3000 name(1) | 3000 1500 @Share\n");
    OpenReport report(*this / "old.rpt");
    CHECK(printed(report, *this / "old.pdf") == select(c.lines));
  }
}

TEST_CASE_FIXTURE(OldShop, "An older report prints its saved data without its tables and their driver") {
  write("old.rpt", kGroupedReport + "saved 2001-02-03 04:05:06\ndriver XQBGONE.DLL\n");
  // The rows can now come only from the report itself. The SQLite database stays, because select
  // takes the expected lines from it.
  for (const char* file : {"orders.dbf", "orders.dbt", "clients.dbf"}) must(QMRemoveFile(*this / file));
  OpenReport report(*this / "old.rpt");
  CHECK(printed(report, *this / "old.pdf") == select(kPrintedLines));
}

TEST_CASE_FIXTURE(OldShop, "An older report with saved data reads its tables when it is refreshed") {
  write("old.rpt", kGroupedReport + "saved 2001-02-03 04:05:06\n");
  // This must be asked before the update, as select always reads the present state of the
  // database.
  const std::string before = select(kPrintedLines);
  // The new amount is still below 100, so order 12 stays in the report and its line changes from
  // "12 0.25 0.50 Süß" to "12 99.00 198.00 Süß".
  SqliteDatabase(*this / "shop.db").execute("UPDATE orders SET amount = 99 WHERE id = 12");
  writeTables();
  OpenReport report(*this / "old.rpt");
  CHECK(printed(report, *this / "old.pdf") == before);
  // Until this call the report prints the rows it was saved with, although the tables have
  // changed. Afterwards the same open document has to read them again.
  must(report.document().DiscardAllSavedData());
  CHECK(printed(report, *this / "new.pdf") == select(kPrintedLines));
}

TEST_CASE_FIXTURE(OldShop,
                  "Pictures of an older report's rows print from its table and from its saved data") {
  // A bitmap of one point.
  const std::string picture =
      "424D3A0000000000000036000000280000000100000001000000010018000000000004000000"
      "00000000000000000000000000000000";
  // Bitmaps store a point as blue, green and red, here filled up to four bytes, so 0000FF00 is the
  // red that pdftoppm gives as FF 00 00.
  writeXBaseTable(*this / "photos.dbf",
                  {"ID N(4,0); PHOTO G", {"1|" + picture + "0000FF00", "2|" + picture + "00FF0000"}, "fp"});
  // At 72 dots per inch, 600 by 400 twips are 30 by 20 dots. Below the margin of 36 dots the first
  // picture covers 36 to 56 and the second 56 to 76, so the dots at 46 and 66 lie in their
  // middles. Another height here needs other places below.
  const std::string lines = "table photos photos.dbf\nsection details\nbinary 0 0 600 400 photos.PHOTO\n";
  for (const char* saved : {"", "saved 2001-02-03 04:05:06\ndriver XQBGONE.DLL\n"}) {
    // The maker is called directly because write would put the tables of orders and clients in
    // front.
    makeFile("older_report", lines + saved, *this / "old.rpt");
    OpenReport(*this / "old.rpt").printTo(*this / "old.pdf");
    // The points at whose places the first and the second picture stand, below the margin of half an inch.
    for (const auto& [y, colour] : {std::pair("46", "FF 00 00"), {"66", "00 FF 00"}})
      CHECK(hexOf(outputOf(
                      {"pdftoppm", "-r", "72", "-x", "40", "-y", y, "-W", "1", "-H", "1", *this / "old.pdf"}))
                .ends_with(colour));
  }
}

TEST_CASE_FIXTURE(OldShop, "A host keeps an older report in its own storage") {
  write("old.rpt", "compound\nsection details\nrow 0 1000 orders.ID | 1500 1000 orders.AMOUNT\n");
  ComPtr<IStorage> storage;
  REQUIRE(StgOpenStorage(*this / "old.rpt", STGM_READWRITE | STGM_SHARE_EXCLUSIVE, storage) == S_OK);
  // Both passes use the same open storage. The first reads the older form and saves over it, so
  // the second reads what the first has written.
  for (const char* form : {"older", "current"}) {
    CAPTURE(form);
    const Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
    must(document->OnOpenEmbedding(storage));
    // The objects are the two fields of the row, orders.ID and orders.AMOUNT.
    CHECK(document->GetReportDefinition()->GetSection(AreaKind::Detail)->GetObjects().GetSize() == 2);
    must(document->SaveEmbedding(*storage, true));
  }
}
