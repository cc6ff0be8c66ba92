// Reports that are based on dictionaries, from the tables to the pages.
#include <memory>
#include <set>

#include "database/access/tables/choose_tables.h"
#include "database/definition/stored_samples.h"
#include "platform/base/text.h"
#include "platform/window/script.h"
#include "support/dictionary_maker.h"
#include "support/kept_report.h"
#include "support/makers/makers.h"
#include "support/saved_report.h"
#include "support/sqlite_rows.h"
#include "support/xbase_tables.h"

using namespace vr;
using namespace std::string_literals;

namespace {

// In each text a field's name stands before the equals sign and its source behind it, a column or,
// with @, a formula. Tests count back from the last field and table, so another field or order
// here shifts their indexes.
const DictionaryMaker::ShownTable kClients = {"Kunden", {"ID=clients.id", "Voller Name=clients.name"}};
const DictionaryMaker::ShownTable kBookings = {
    "Bookings", {"ID=orders.id", "Number=orders.id", "Total=orders.amount", "Gross=@Gross"}};

// The same rows lie in a SQLite file and in two xBase files.
struct PrintedShop : DictionaryMaker {
  // The folder belongs to the base class and exists before this member. The dbf files are filled
  // from this database, so one expected text serves both kinds of source.
  SqliteDatabase rows{folder / "shop.db"};
  // Null until makeAnew. It owns the database that the replaced dictionary points at, so it must
  // live as long as a report reads through it.
  std::unique_ptr<PrintedShop> successor;

  PrintedShop() {
    rows.execute(
        "CREATE TABLE clients(id integer, name varchar(6));"
        "CREATE TABLE orders(id integer, client integer, amount numeric);"
        "INSERT INTO clients VALUES (1, 'Abel'), (2, 'Müller'), (3, 'Cruz');"
        "INSERT INTO orders VALUES (10, 2, 5.5), (11, 1, 20), (12, 2, 0.25), (13, 3, 400), (14, 1, -3)");
    // The rows are read back from SQLite, so the inserts must come first. Client 1 becomes
    // "1|Abel", in the order of the field list.
    writeXBaseTable(folder / "clients.dbf",
                    {"ID N(4,0); NAME C(6)", linesOf("id || '|' || name", "clients")});
    writeXBaseTable(folder / "orders.dbf", {"ID N(4,0); CLIENT N(4,0); AMOUNT N(7,2)",
                                            linesOf("id || '|' || client || '|' || amount", "orders")});
  }

  // Keeps the first cell of each row, so line must be a single expression. The table may also be a
  // subquery with an ORDER BY behind it, as in expected().
  std::vector<std::string> linesOf(const std::string& line, const std::string& table) {
    std::vector<std::string> lines;
    for (const auto& row : rows.query("SELECT " + line + " FROM " + table)) lines.push_back(row[0]);
    return lines;
  }

  // The formula reads a column of both tables, and the link pairs their rows: order 10 has 5.5 and
  // client 2, which gives 5.5 * 2 + 2 = 13. write() comes last, once all parts are collected.
  void writeOverServer(const std::vector<ShownTable>& shown = {kClients, kBookings}) {
    addServerTable("clients", sqliteLogOn(folder / "shop.db"));
    addServerTable("orders", sqliteLogOn(folder / "shop.db"));
    addFormula("Gross", "{orders.amount} * 2 + {clients.id}");
    addView("Verkäufe", shown, {{"orders.client", "clients.id"}});
    write();
  }

  // Puts another dictionary over tables of its own in the place of this one.
  void makeAnew(const std::vector<ShownTable>& shown) {
    // The order of shown decides the ids in the new dictionary. Its bytes go to the old path,
    // where a saved report looks for its dictionary.
    successor = std::make_unique<PrintedShop>();
    successor->writeOverServer(shown);
    writeFile(path, readFile(successor->path));
  }

  // The orders of each client, and behind them their sum. PageWords has one byte for a letter.
  std::string expected() {
    std::string words;
    // isSum sorts a client's total behind the orders, as 1 comes after 0. Abel gives "Abel 11.00
    // 20.00 41.00 Abel 14.00 -3.00 -5.00 17.00"; the name sorts the total but is not printed with
    // it.
    for (const std::string& line :
         linesOf("line",
                 "(SELECT name, 0 AS isSum, orders.id AS id, format('%s %.2f %.2f %.2f', name, orders.id, "
                 "amount,"
                 "   amount * 2 + clients.id) AS line FROM orders JOIN clients ON clients.id = client"
                 " UNION ALL SELECT name, 1, 0, format('%.2f', sum(amount)) FROM orders JOIN clients"
                 "   ON clients.id = client GROUP BY name) ORDER BY name, isSum, id"))
      words += (words.empty() ? "" : " ") + line;
    return toCodePage(words);
  }
};

// Builds the report that expected() describes. The dictionary is attached first, because the
// fields are looked up by their names in it.
void design(KeptReport& report, const std::string& dictionary) {
  must(DBAttachDocumentFile(report.definition().GetDatabaseDefinition().GetOpenedDatabase(), dictionary));
  for (const char* field : {"Kunden.Voller Name", "Bookings.Number", "Bookings.Total", "Bookings.Gross"})
    report.show(field);
  report.addGroup(report.field("Kunden.Voller Name"));
  report.sortBy("Bookings.Number");
  // The footer of level 1 belongs to the group added above, so this step cannot come earlier. For
  // Müller it prints 5.50 + 0.25 = 5.75.
  report.show(*report.definition().GetAreaPairForLevel(1)->GetFooterArea().GetSections()[0],
              report.summary(report.field("Bookings.Total"), 1));
}

// Shows these fields of the records selected.
void design(KeptReport& report, const std::string& dictionary, std::initializer_list<const char*> fields,
            const char* selection) {
  must(DBAttachDocumentFile(report.definition().GetDatabaseDefinition().GetOpenedDatabase(), dictionary));
  for (const char* field : fields) report.show(field);
  report.select(selection);
}

std::set<std::string> columnsOf(const KeptReport& report) {
  std::set<std::string> names;
  // A formula of the dictionary counts as a database field, so Bookings.Gross is among the names.
  // The set makes order and duplicates irrelevant.
  for (const RDFieldDefinition* field : report.fields().GetFields(FieldKind::Database))
    names.insert(field->GetFormulaName());
  return names;
}

// Saves the report without its records.
std::string saveDesign(KeptReport& report) {
  const std::string path = report.folder / "design.rpt";
  // Without records the report must read the tables again once it is opened, so its pages show
  // what the dictionary leads to now. Tests of kept records call save() instead.
  report.document().SetSaveDataWithReport(false);
  must(report.document().SaveToFile(path, false, FileFormat::Current));
  return path;
}

// All pieces of the report's copy of its dictionary become one that cannot be expanded.
void damageCopy(const std::string& reportPath) {
  constexpr uint16_t kPiece = 0x2038;
  ComPtr<IStorage> storage;
  // The file is opened exclusively, so no report may hold it. It is free again when the storage is
  // released at the end of the function.
  REQUIRE(StgOpenStorage(reportPath, STGM_READWRITE | STGM_SHARE_EXCLUSIVE, storage) == S_OK);
  std::unique_ptr<QMTLVFile> stored;
  must(QMOpenMemoryTLVFile(bytesOfStream(*storage, kDatabaseStreamName), stored));
  std::string bytes;
  uint16_t tag = 0;
  // An error code ends the loop, at the end of the stream too. Records with other tags keep their
  // bytes, and the stream is rebuilt because a changed piece has another length.
  for (std::string data; !stored->ReadRecord(tag, data);)
    bytes += sample::tlvBytes(tag, tag == kPiece ? "damaged" : data);
  replaceStream(*storage, std::string(kDatabaseStreamName), bytes);
  REQUIRE(storage->Commit(STGC_DEFAULT) == S_OK);
}

}  // namespace

// The body runs once for each subcase, with a new fixture. Both dictionaries must lead to the same
// text.
TEST_CASE_FIXTURE(PrintedShop, "A report on a dictionary prints the rows and totals of its tables") {
  SUBCASE("of xBase files") {
    makeFile("dictionary", kShopLines, path);
  }
  SUBCASE("of a server") {
    writeOverServer();
  }

  KeptReport report{KeptReport::Bare()};
  design(report, path);
  CHECK(report.pages() == expected());
  const std::string saved = saveDesign(report);

  // The report has a copy of the dictionary.
  removeFile(path);
  CHECK(KeptReport(saved).pages() == expected());
}

TEST_CASE_FIXTURE(PrintedShop, "The tables and fields of a dictionary may have points in their names") {
  writeOverServer({{"shop.clients", {"Full.Name=clients.name"}}, {"shop.orders", {"Total=orders.amount"}}});
  KeptReport report{KeptReport::Bare()};
  // In "shop.clients.Full.Name" the table ends at the second of three points; a cut at the first
  // or the last would find no table. Totals above 10 are Abel's 20 and the 400 of Cruz.
  design(report, path, {"shop.clients.Full.Name", "shop.orders.Total"}, "{shop.orders.Total} > 10");
  CHECK(report.pages() == "Abel 20.00 Cruz 400.00");
}

TEST_CASE_FIXTURE(PrintedShop, "A report follows tables and fields that are renamed in its dictionary") {
  const char *clients, *bookings;
  SUBCASE("that get new names") {
    clients = "Kunden";
    bookings = "Bills";
  }
  // Kunden now names the bookings. A search by name would find a table, but the wrong one.
  SUBCASE("one of which takes the other's former name") {
    clients = "Customers";
    bookings = "Kunden";
  }
  SUBCASE("that take each other's names") {
    clients = "Bookings";
    bookings = "Kunden";
  }
  writeOverServer();
  KeptReport report{KeptReport::Bare()};
  design(report, path);
  report.show("Kunden.ID");
  // Names both tables, so that the formula's text shows both renamings. The first condition leaves
  // out 0.25 and -3; the second holds for each client.
  report.select("{Bookings.Total} > 1 and {Kunden.Voller Name} > ''");
  const std::string pages = report.pages(), saved = saveDesign(report);
  // Gross is the last field with Total before it, and Bookings is the last table with Kunden
  // before it, as writeOverServer lists them by default.
  const size_t total = countRows(DictFile::DictFields) - 2, lastTable = countRows(DictFile::DictTables) - 1;
  set(DictFile::DictFields, total, {"FieldName", "Sum"});
  set(DictFile::DictTables, lastTable - 1, {"DctTblName", clients});
  set(DictFile::DictTables, lastTable, {"DctTblName", bookings});
  write();
  KeptReport opened(saved);
  CHECK(DialogScript::failures() == "");  // Nothing is missing.
  CHECK(opened.pages() == pages);
  CHECK(opened.definition().GetRecordSelectionFormula()->GetFormulaText() ==
        "{" + std::string(bookings) + ".Sum} > 1 and {" + clients + ".Voller Name} > ''");
  CHECK(columnsOf(opened) == std::set{clients + ".ID"s, clients + ".Voller Name"s, bookings + ".Number"s,
                                      bookings + ".Sum"s, bookings + ".Gross"s});
}

TEST_CASE_FIXTURE(PrintedShop, "A report finds its columns when another one has taken a former name") {
  writeOverServer();
  KeptReport report{KeptReport::Bare()};
  design(report, path);
  const std::string saved = saveDesign(report);
  // ID becomes Number, Number becomes Count and Total becomes Sum. No field is called Total any
  // more, so names alone do not lead back to the old pages.
  const size_t id = countRows(DictFile::DictFields) - 4;  // It is followed by Number, Total and Gross.
  set(DictFile::DictFields, id, {"FieldName", "Number"});
  set(DictFile::DictFields, id + 1, {"FieldName", "Count"});
  set(DictFile::DictFields, id + 2, {"FieldName", "Sum"});
  write();
  CHECK(KeptReport(saved).pages() == expected());
}

TEST_CASE_FIXTURE(PrintedShop, "A report follows a formula of its dictionary that is a constant now") {
  writeOverServer();
  KeptReport report{KeptReport::Bare()};
  design(report, path, {"Kunden.ID", "Bookings.Gross"}, "{Kunden.ID} = 3");
  const std::string saved = saveDesign(report);
  set(DictFile::Formulas, 0, {"FormText", "7"});
  SUBCASE("under its name") {}
  SUBCASE("under another name") {
    set(DictFile::DictFields, countRows(DictFile::DictFields) - 1, {"FieldName", "Net"});
  }
  write();
  // Only Cruz has the ID 3, with one order. Gross was 400 * 2 + 3 = 803 and is the constant 7 now,
  // which reads no column.
  CHECK(KeptReport(saved).pages() == "3.00 7.00");
}

TEST_CASE_FIXTURE(PrintedShop,
                  "An edited dictionary serves a report whose copy of the former one is damaged") {
  writeOverServer();
  KeptReport report{KeptReport::Bare()};
  design(report, path);
  const std::string saved = saveDesign(report);
  const size_t id = countRows(DictFile::DictFields) - 4;  // It is followed by Number, Total and Gross.
  // The report does not use ID. The four names that it does use still lead to the same columns, so
  // it can do without its copy.
  SUBCASE("while its fields have their names") {
    set(DictFile::DictFields, id, {"FieldName", "Key"});
    write();
    damageCopy(saved);
    CHECK(KeptReport(saved).pages() == expected());
  }
  SUBCASE("but not where one has another name, as a replaced one would") {
    set(DictFile::DictFields, id + 2, {"FieldName", "Sum"});
    write();
    damageCopy(saved);
    CHECK_THROWS(KeptReport{saved});
  }
  // Total exists, but it reads orders.id now. Taking it would print order numbers as amounts, so
  // the report must be refused.
  SUBCASE("but not where another column has the name of one") {
    set(DictFile::DictFields, id, {"FieldName", "Total"});
    set(DictFile::DictFields, id + 2, {"FieldName", "Sum"});
    write();
    damageCopy(saved);
    CHECK_THROWS(KeptReport{saved});
  }
}

TEST_CASE_FIXTURE(PrintedShop,
                  "A report tells tables with the same columns apart in a dictionary made anew") {
  const ShownTable bookings = {"Bookings", {"ID=orders.id", "Total=orders.amount"}};
  writeOverServer({kClients, bookings});
  KeptReport report{KeptReport::Bare()};
  // Both tables have a field ID. If they were mixed up, the selection would compare the order ids
  // 10 to 14 and take five records; the clients 2 and 3 have three.
  design(report, path, {"Kunden.ID", "Bookings.ID"}, "{Kunden.ID} > 1");
  const std::string pages = report.pages(), saved = saveDesign(report);
  makeAnew({bookings, kClients});  // They have each other's ids now.
  KeptReport opened(saved);
  CHECK(opened.pages() == pages);
  CHECK(opened.definition().GetRecordSelectionFormula()->GetFormulaText() == "{Kunden.ID} > 1");
}

TEST_CASE_FIXTURE(PrintedShop, "A report finds its fields by name in a dictionary that was made anew") {
  writeOverServer();
  KeptReport report{KeptReport::Bare()};
  design(report, path);
  const std::string saved = saveDesign(report);
  // Their ids are those of other fields now.
  SUBCASE("with all of them") {
    makeAnew({kBookings, kClients});
    CHECK(KeptReport(saved).pages() == expected());
  }
  SUBCASE("under the names that their columns have there") {
    // Total is now orders.id, which the report knows as Number, and Number is the formula. The
    // columns behind the names tell them apart: orders.amount leads from Total to Sum.
    makeAnew({{"Bills", {"Total=orders.id", "Sum=orders.amount", "Number=@Gross"}},
              {"Clients", {"Name=clients.name", "ID=clients.id"}}});
    CHECK(KeptReport(saved).pages() == expected());
  }
}

TEST_CASE_FIXTURE(PrintedShop,
                  "A report opens without a field that its dictionary no longer has, and says so") {
  const ShownTable withoutNumber = {"Bookings", {"Total=orders.amount", "Gross=@Gross"}};
  writeOverServer();
  KeptReport report{KeptReport::Bare()};
  design(report, path);
  std::string saved;
  SUBCASE("whose id is another's now") {
    saved = saveDesign(report);
    makeAnew({withoutNumber, kClients});
  }
  SUBCASE("which it has in its saved records") {
    saved = report.save();
    makeAnew({withoutNumber, kClients});
  }
  // The answer is set up before opening, since the message comes while the report opens. The check
  // of failures() covers that it came.
  DialogScript::answer("not found in dictionary \"" + path, IDOK);
  KeptReport opened(saved);
  CHECK(DialogScript::failures() == "");
  CHECK(columnsOf(opened) == std::set{"Kunden.Voller Name"s, "Bookings.Total"s, "Bookings.Gross"s});
  // Each record is shorter by its number: "Abel 11.00 20.00 41.00" turns into "Abel 20.00 41.00".
  // The sums stay.
  CHECK(opened.pages() == toCodePage("Abel 20.00 41.00 Abel -3.00 -5.00 17.00 Cruz 400.00 803.00 400.00 "
                                     "Müller 5.50 13.00 Müller 0.25 2.50 5.75"));
}

TEST_CASE_FIXTURE(PrintedShop,
                  "A report does not open when its formulas would read another column under a lost name") {
  // Number now reads clients.id, which runs from 1 to 3. With it the selection above 10 would
  // match nothing and give an empty report without a word, so opening must fail.
  const ShownTable bookings = {"Bookings", {"Number=clients.id", "Total=orders.amount"}};
  writeOverServer();
  KeptReport report{KeptReport::Bare()};
  const char* selection = "{Bookings.Number} > 10";
  std::vector<std::string> clients = {"Voller Name=clients.name"};
  SUBCASE("") {}
  SUBCASE("behind a field whose name is lost too") {
    clients = {"ID=clients.id"};
  }
  SUBCASE("once they are used") {
    selection = "{Bookings.Total} > 10";
    report.addFormula("Unused", "{Bookings.Number} + 1");
  }
  design(report, path, {"Kunden.Voller Name", "Bookings.Total"}, selection);
  const std::string saved = saveDesign(report);
  makeAnew({bookings, {"Kunden", clients}});
  CHECK_THROWS_WITH(KeptReport{saved}, doctest::Contains("'Bookings.Number' not found"));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE_FIXTURE(PrintedShop, "A group leaves a report with the field that its dictionary no longer has") {
  writeOverServer();
  KeptReport report{KeptReport::Bare()};
  design(report, path);
  const std::string saved = report.save();
  makeAnew({{"Kunden", {"ID=clients.id"}}, kBookings});
  DialogScript::answer("Kunden.Voller Name", IDOK);
  KeptReport opened(saved);
  CHECK(DialogScript::failures() == "");
  const std::string pages = opened.pages();
  // The group takes the names and the sums with it. What remains are three numbers for each order,
  // sorted by Number from 10 to 14.
  CHECK(pages == "10.00 5.50 13.00 11.00 20.00 41.00 12.00 0.25 2.50 13.00 400.00 803.00 14.00 -3.00 -5.00");
  CHECK(KeptReport(opened.save()).pages() == pages);
}

TEST_CASE_FIXTURE(PrintedShop,
                  "A parameter no longer offers the values of a column that its dictionary has lost") {
  writeOverServer();
  KeptReport report{KeptReport::Bare()};
  RDPromptingVarFieldDefinition& least = report.addParameter("Least", FieldType::Number);
  design(report, path, {"Bookings.Total"}, "{Bookings.Total} > {?Least}");
  // The field can be found only after design() has attached the dictionary. The report uses it
  // nowhere else, so this link alone makes its loss matter.
  least.SetLinkedFieldName(report.field("Bookings.Number").GetFormulaName());
  const std::string saved = saveDesign(report);
  makeAnew({{"Bookings", {"Total=orders.amount"}}, kClients});
  DialogScript::answer("Bookings.Number", IDOK);
  KeptReport opened(saved);
  CHECK(DialogScript::failures() == "");
  CHECK(columnsOf(opened) == std::set{"Bookings.Total"s});
  CHECK(opened.fields().GetParameterField(0)->settings().linkedFieldName == "");
}

TEST_CASE_FIXTURE(PrintedShop, "A report does not open without its fields where nobody can be told") {
  writeOverServer();
  KeptReport report{KeptReport::Bare()};
  design(report, path);
  // Set before saving, because the report opened below gets it from the file. The loss that a user
  // confirms with OK elsewhere is an error here.
  report.definition().SetMorePrintEngineErrorMessages(false);
  const std::string saved = saveDesign(report);
  makeAnew({{"Bookings", {"Total=orders.amount", "Gross=@Gross"}}, kClients});
  CHECK_THROWS_WITH(KeptReport{saved}, doctest::Contains("'Bookings.Number' not found"));
}

TEST_CASE_FIXTURE(PrintedShop, "A report keeps its saved records when its dictionary is edited") {
  writeOverServer();
  KeptReport report{KeptReport::Bare()};
  design(report, path);
  report.select("{Bookings.Total} > 0");
  const std::string pages = report.pages(), saved = report.save();
  const size_t total = countRows(DictFile::DictFields) - 2, lastTable = countRows(DictFile::DictTables) - 1;
  SUBCASE("with a table renamed") {
    set(DictFile::DictTables, lastTable, {"DctTblName", "Bills"});
  }
  SUBCASE("with a field renamed") {
    set(DictFile::DictFields, total, {"FieldName", "Sum"});
  }
  SUBCASE("with tables that take each other's names") {
    set(DictFile::DictTables, lastTable - 1, {"DctTblName", "Bookings"});
    set(DictFile::DictTables, lastTable, {"DctTblName", "Kunden"});
  }
  write();
  // With no orders left in the database, the pages can come only from the saved records.
  rows.execute("DELETE FROM orders");
  CHECK(KeptReport(saved).pages() == pages);
}
