/*
 * Writes small dictionaries, opens them as catalogs and compares the names, fields and rows that
 * come out with what was put in. The usual path is to shape a maker, write it, open the file, take
 * a view's document and read it through rowsOf, which gives each row as one text with bars between
 * the columns. Other tests go below that path and cut, forge or extend the stored records, which
 * have a tag and a length of two bytes each before their data. A change to a maker shows in a
 * catalog only after the file is written and opened again.
 */
#include "database/dictionary/catalog.h"

#include <thread>

#include "database/access/tables/choose_tables.h"
#include "framework/compressed_records.h"
#include "framework/files/memory_file.h"
#include "platform/ole/byte_reader.h"
#include "platform/window/script.h"
#include "support/dictionary_maker.h"
#include "support/linked_tables.h"
#include "support/own_temporary_folder.h"
#include "support/sqlite_rows.h"

using namespace vr;

namespace {

using Lines = std::vector<std::string>;

// Puts records behind each field, table and view that a newer writer might have put there.
std::string withExtensions(const std::string& records) {
  // The length is kept in 16 bits, so data may not go beyond 65535 bytes; the texts given here
  // have two or three.
  const auto record = [](uint16_t tag, std::string_view data) {
    std::string bytes;
    appendNumber(bytes, tag);
    appendNumber(bytes, uint16_t(data.size()));
    return bytes + std::string(data);
  };
  // The explicit length is needed because the second byte is zero, and a plain C string would end
  // before it.
  const std::string two("\2\0", 2), any = record(0x7777, "any");
  std::string extended;
  // Both flags tell what the records passed so far have begun. They change only after the tests
  // for an end, so nothing is put before the first table or view.
  bool inTable = false, inView = false;
  for (size_t at = 0; at < records.size();) {
    ByteReader head(std::string_view(records).substr(at));
    const uint16_t tag = head.number<uint16_t>(), length = head.number<uint16_t>();
    const bool endsTable = tag == 0x5023 || tag == 0x502B || tag == 0x5020;
    // A table has no end mark of its own. It ends where one of the three tags starts something
    // else, so its addition goes in just before that record. From 0x5023, 0x502A, 0x502B come
    // 0x5023, 0x502A, the addition with 0x4028, the one with 0x4026, and then 0x502B. What is
    // still open when the records run out gets no addition.
    if (inTable && endsTable) extended += record(0x4026, two) + any + any;
    if (inView && tag == 0x5020) extended += record(0x4021, two) + any + any + any + any;
    extended += records.substr(at, 4 + length);
    inView |= tag == 0x5020;
    // 0x5023 ends one table and begins the next, so it sets the flag whatever the flag was before.
    inTable = tag == 0x5023 || (inTable && !endsTable);
    if (inTable && tag == 0x502A) extended += record(0x4028, two) + any + any;
    at += 4 + length;
  }
  return extended;
}

std::string recordsOf(DictStoredCatalog& catalog) {
  auto memory = std::make_unique<QMMemFile>();
  // The record file takes ownership on the next line, so this reference is the way back to the
  // bytes. It holds only as long as records lives.
  QMMemFile& bytes = *memory;
  QMTLVDiskFile records(std::move(memory));
  QMThrowError(catalog.SaveToStream(records, false));
  return bytes.Detach();
}

ErrorCode loadRecords(const std::string& bytes, std::shared_ptr<DictCatalog>& catalog) {
  QMTLVDiskFile records(std::make_unique<QMMemFile>(bytes));
  // No test writes a dictionary at this path, so the catalog has to come from the records.
  return DictStoredCatalog::Create(records, "/nowhere/shop.dc5", DictSharing::OpenAnew, catalog);
}

}  // namespace

TEST_CASE("A dictionary may show more long texts than a record has room for, if few are full") {
  std::string columns, shown, expected;
  std::string full;
  // In UTF-8 each of these letters takes two bytes, so 255 characters fill a column with 510
  // bytes.
  for (int i = 0; i < 255; ++i) full += "é";
  for (int i = 0; i < 100; ++i) {
    columns += ", c" + std::to_string(i) + " varchar(255)";
    shown += " t.c" + std::to_string(i);
    // Empty columns keep their place: the row has 99 bars, with the long text after the seventh
    // and "end" after the last.
    expected += (i ? "|" : "") + (i == 7 ? full : i == 99 ? "end" : "");
  }
  DictionaryMaker file;
  SqliteDatabase(file.folder / "long.db")
      .execute("CREATE TABLE t(id int" + columns + "); INSERT INTO t(c7, c99) VALUES ('" + full +
               "', 'end')");
  file.addServerTable("t", sqliteLogOn(file.folder / "long.db"));
  file.addViewOfAll();
  const auto catalog = file.writeAndOpen();
  // The list of columns starts with a space, which substr(1) drops.
  CHECK(rowsOf(catalog, *catalog->GetDocument(), shown.substr(1)) == std::vector{expected});
}

TEST_CASE("A dictionary's texts are cut where a record has no room for all, as a plain report's are") {
  constexpr size_t kColumns = 150;
  std::string columns, values, shown, full;
  for (int i = 0; i < 255; ++i) full += "é";
  for (size_t i = 0; i < kColumns; ++i) {
    const std::string name = "c" + std::to_string(i);
    columns += ", " + name + " varchar(255)";
    values += ", '" + full + "'";
    shown += " t." + name;
  }
  DictionaryMaker file;
  SqliteDatabase(file.folder / "full.db")
      .execute("CREATE TABLE t(id int" + columns + "); INSERT INTO t VALUES (1" + values + ")");
  file.addServerTable("t", sqliteLogOn(file.folder / "full.db"));
  file.addViewOfAll();
  const auto catalog = file.writeAndOpen();
  const std::vector<std::string> rows = rowsOf(catalog, *catalog->GetDocument(), shown.substr(1));
  REQUIRE(rows.size() == 1);
  // Uncut texts would come to 150 * 510 = 76500 bytes. The bound of 370 * 150 = 55500 allows for
  // cutting, but not for the loss of much more than a quarter.
  CHECK(rows[0].size() > 370 * kColumns);
}

TEST_CASE("A report reads a dictionary's view under the names that it gives") {
  ShopDictionary file;
  file.write();
  const auto catalog = file.open();
  CHECK(catalog->GetName() == "Shop");
  CHECK_FALSE(catalog->IsModified());
  REQUIRE(catalog->GetViewCount() == 1);
  CHECK(catalog->GetView(0).GetName() == "Sales");

  DictDocument& sales = *catalog->GetDocument();
  CHECK(rowsOf(catalog, sales, kShownColumns) == kShownRows);

  DictField* name = sales.FindFieldByQualifiedName("Kunden.Name");
  REQUIRE(name);
  // The field is found by the view's names but still refers to its column by the alias of the
  // file.
  CHECK(name->GetReferenceName() == "clients.NAME");
  CHECK(name->GetBrowseValues() == std::vector{ValueBytes::OfText("Dürr"), ValueBytes::OfText("Abel")});
  CHECK(sales.FindMatchingField(*name) == name);
  CHECK(sales.FindFieldById(name->GetID(), 0) == name);
  // A table's name alone is no field, and upper and lower case must match.
  CHECK_FALSE(sales.FindFieldByQualifiedName("Kunden"));
  CHECK_FALSE(sales.FindFieldByQualifiedName("kunden.Name"));
}

TEST_CASE("A field is found in another version of its dictionary, and in another dictionary by its name") {
  const ShopDictionary shop;
  // clients and payers are two aliases of one file, so their columns differ by alias and not by
  // content.
  const auto open = [&](DictionaryMaker& file, const char* orders, const std::vector<std::string>& fields) {
    file.addFile("clients", shop.folder / "clients.dbf");
    file.addFile("payers", shop.folder / "clients.dbf");
    file.addFile(orders, shop.folder / "orders.dbf");
    file.addView("View", {{"T", fields}});
    return file.writeAndOpen();
  };
  DictionaryMaker former, later;
  const auto before = open(former, "orders",
                           {"Client=clients.NAME", "Payer=payers.NAME", "Number=orders.ID",
                            "Total=orders.AMOUNT", "Key=orders.CLIENT", "Place=clients.ID"});
  const auto now =
      open(later, "bills", {"Payer=clients.NAME", "Place=clients.REGION", "Nr=bills.ID", "Key=bills.AMOUNT"});
  // T.Key shows what the two searches do differently. It stood for orders.CLIENT and now stands
  // for bills.AMOUNT, which the former version already showed as T.Total. The search for a former
  // version therefore finds nothing, while the search in another dictionary settles for the same
  // name.
  const struct {
    const char *before, *now, *inAnother;
  } cases[] = {
      {"T.Client", "T.Payer", "T.Payer"},  // It shows the same column.
      {"T.Payer", "", "T.Payer"},          // The name has gone to another column that was known.
      {"T.Number", "T.Nr", "T.Nr"},        // The table has another alias.
      {"T.Total", "T.Key", "T.Key"},      {"T.Key", "", "T.Key"},
      {"T.Place", "T.Place", "T.Place"},  // Only the name is left, and its column is new.
  };
  const auto nameOf = [](const DictField* match) {
    return match ? match->GetQualifiedName() : "";
  };
  for (const auto& row : cases) {
    CAPTURE(row.before);
    const DictField* field = before->GetDocument()->FindFieldByQualifiedName(row.before);
    CHECK(nameOf(now->GetDocument()->FindFieldOfFormerVersion(*field)) == row.now);
    CHECK(nameOf(now->GetDocument()->FindMatchingField(*field)) == row.inAnother);
  }
}

TEST_CASE("An older dictionary gives the same catalog and the same rows") {
  // The tests' record manager orders formulas otherwise.
  const auto inAnyOrder = [](std::string bytes) {
    // Sorted bytes tell which values occur and how often, not where they stand. The rows read at
    // the end cover what this comparison leaves open.
    std::ranges::sort(bytes);
    return bytes;
  };
  ShopDictionary file;
  const std::string current = recordsOf(*file.writeAndOpen());
  // The path's ending is all that changes between the two writes.
  file.path = file.folder / "shop.dct";
  const auto catalog = file.writeAndOpen();
  CHECK(inAnyOrder(recordsOf(*catalog)) == inAnyOrder(current));
  CHECK(rowsOf(catalog, *catalog->GetDocument(), kShownColumns) == kShownRows);
}

TEST_CASE(
    "A dictionary's file that is cut at a record does not open, leaves nothing behind, and the next one "
    "opens") {
  ShopDictionary file;
  file.write();
  const std::string whole = readFile(file.path);
  const OwnTemporaryFolder temporary;
  // The catalog belongs to the lambda and is released when it returns. The temporary folder must
  // therefore be empty afterwards even when the dictionary did open.
  const auto open = [&](const std::string& bytes) {
    writeFile(file.path, bytes);
    std::shared_ptr<DictCatalog> catalog;
    return DictCatalog::OpenFile(file.path, "", catalog);
  };
  constexpr uint16_t kLastNeeded = 0x601D;  // the index of the browse values
  for (size_t at = 0; at < whole.size();) {
    ByteReader head(std::string_view(whole).substr(at));
    const uint16_t tag = head.number<uint16_t>(), length = head.number<uint16_t>();
    CAPTURE(tag);
    // The cuts fall before the record, inside its head of four bytes and in the middle of its
    // data. For a record at 100 with a length of 10 they are 100, 103 and 109.
    for (const size_t cut : {at, at + 3, at + 4 + length / 2}) {
      CAPTURE(cut);
      // Behind the last needed tag a shortened file may open or fail, so the result no longer
      // counts. The folder must be empty either way.
      CHECK((open(whole.substr(0, cut)) == error::dictionaryIntegrityError || tag > kLastNeeded));
      CHECK(temporary.isEmpty());
    }
    at += 4 + length;
  }
  CHECK(open(whole) == 0);
  CHECK(temporary.isEmpty());
}

TEST_CASE("A dictionary's tables may lie on a server, which joins them") {
  DictionaryMaker file;
  SqliteDatabase server(file.folder / "shop.db");
  server.execute(R"(
    CREATE TABLE towns(id integer PRIMARY KEY, name varchar(12));
    CREATE TABLE people(id integer PRIMARY KEY, town integer, born integer);
    INSERT INTO towns VALUES (1, 'Köln'), (2, 'Bonn');
    INSERT INTO people VALUES (7, 1, 1990), (8, 2, 1985), (9, 1, 2001))");
  file.addServerTable("people", sqliteLogOn(file.folder / "shop.db"));
  file.addServerTable("towns", sqliteLogOn(file.folder / "shop.db"));
  // The 0 and the '' leave out decimals and the thousands separator, so that a year reads 1990
  // here just as SQL's || writes it below.
  file.addFormula("Where", "{towns.name} + ' ' + ToText({people.born}, 0, '')");
  file.addView("People", {{"All", {"Number=people.id", "Ort=towns.name", "Where=@Where"}}},
               {{"people.town", "towns.id"}});
  file.write();
  const auto catalog = file.open();
  Lines expected;
  // The server's own join provides the expected rows, such as "7|Köln|Köln 1990".
  for (const auto& row : server.query(
           "SELECT p.id, name, name || ' ' || born FROM people p, towns t WHERE t.id = town ORDER BY p.id"))
    expected.push_back(row[0] + "|" + row[1] + "|" + row[2]);
  CHECK(rowsOf(catalog, *catalog->GetDocument(), "All.Number All.Ort All.Where") == expected);
}

TEST_CASE("A catalog is kept in records, whole or with what its views show") {
  ShopDictionary file;
  file.addFormula("Unused", "1");
  file.write();
  const auto catalog = file.open();
  const std::string whole = recordsOf(*catalog);

  // From here on, saving leaves out what no view has marked. Mode 1 marks the fields of the view
  // with what they need, and mode 0 takes the marks back, which is why the size falls below 200
  // bytes again.
  catalog->saveUsedOnly = true;
  CHECK(recordsOf(*catalog).size() < 200);  // Nothing is marked yet.
  catalog->GetView(0).SetFieldMode(1);
  const std::string shown = recordsOf(*catalog);
  catalog->GetView(0).SetFieldMode(0);
  CHECK(recordsOf(*catalog).size() < 200);
  CHECK(whole.find("@Unused") != whole.npos);
  CHECK(shown.find("@Unused") == shown.npos);

  // The third form holds additional records that the reader has to pass over without losing its
  // place. All three must still give the same rows.
  for (const std::string& records : {whole, shown, withExtensions(whole)}) {
    std::shared_ptr<DictCatalog> copy;
    REQUIRE(loadRecords(records, copy) == 0);
    CHECK(rowsOf(copy, *copy->GetDocument(), kShownColumns) == kShownRows);
  }
}

TEST_CASE("Records that are cut or forged are refused") {
  ShopDictionary file;
  file.write();
  const std::string whole = recordsOf(*file.open());
  std::shared_ptr<DictCatalog> catalog;
  // Sizes 0, 37, 74 and so on stay below the whole, so each must give an error, whichever it is.
  // The calls share one pointer, so the check after the loop sees a catalog left behind by any of
  // them.
  for (size_t size = 0; size < whole.size(); size += 37) CHECK(loadRecords(whole.substr(0, size), catalog));
  CHECK_FALSE(catalog);
  for (size_t at = 0; at < whole.size(); at += 11) {  // No answer is wrong, as long as there is one.
    std::string forged = whole;
    // XOR with a value other than zero changes the byte whatever it was, so no round loads the
    // records as they were.
    forged[at] ^= char(0xA5);
    static_cast<void>(loadRecords(forged, catalog));
  }
  // This is a record with a head of four bytes and two bytes of data. The length of 6 is given
  // because the text contains zero bytes.
  const std::string mark("\x42\x50\x02\x00\x01\x00", 6);  // It is for another program.
  CHECK(loadRecords(mark + whole, catalog) == error::dictionaryIntegrityError);
}

TEST_CASE("Some dictionaries are not opened") {
  struct {
    const char* what;
    std::function<void(DictionaryMaker&)> change;
    ErrorCode result;
  } const cases[] = {
      {"version 1.1B", [](auto&) {}, 0},
      {"version 1.1C",
       [](auto& f) {
         f.set(DictFile::Header, 0, {"VerLetter", "C"});
       },
       error::dictionaryIntegrityError},
      {"version 1.2",
       [](auto& f) {
         f.set(DictFile::Header, 0, {"VerMinor", 2});
       },
       error::dictionaryIntegrityError},
      {"version 2.0",
       [](auto& f) {
         f.set(DictFile::Header, 0, {"VerMajor", 2});
       },
       error::dictionaryIntegrityError},
      {"a log-on without a name",
       [](auto& f) {
         f.add(DictFile::Security, {{"SecurType", 3}});
       },
       0},
      {"a log-on",
       [](auto& f) {
         // The entry of type 1 comes first, so the check has to go on past it to the one that
         // carries a log-on name.
         f.add(DictFile::Security, {{"SecurType", 1}, {"FormName", "any"}});
         f.add(DictFile::Security, {{"SecurType", 3}, {"FormName", "Ann"}});
       },
       error::filePermissionError},
      {"a log-on for a field",
       [](auto& f) {
         // The same entry without a SecurID bars the dictionary in the case before; with one it
         // does not.
         f.add(DictFile::Security, {{"SecurID", 7}, {"SecurType", 3}, {"FormName", "Ann"}});
       },
       0},
      {"a missing table of the master view",
       [](auto& f) {
         f.set(DictFile::ViewTables, 0, {"VTableID", 99});
       },
       error::dictionaryIntegrityError},
  };
  for (const auto& [what, change, result] : cases) {
    INFO(what);
    // Each case gets a fresh dictionary, so no change carries over to the next.
    ShopDictionary file;
    change(file);
    file.write();
    std::shared_ptr<DictCatalog> catalog;
    CHECK(DictCatalog::OpenFile(file.path, "", catalog) == result);
    // A catalog must come back exactly when the result is 0, so a refused dictionary may not leave
    // a half-filled one.
    CHECK(bool(catalog) == !result);
  }
}

TEST_CASE("A dictionary whose log-on entries cannot be read is not opened") {
  ShopDictionary file;
  file.write();
  constexpr uint16_t kEntries = 0x401C;
  std::string records = readFile(file.path);
  size_t at = 0, length = 0;
  // The step is 0 once the tag is found, so that at and length then describe that very record. The
  // file must hold such a record, as the loop looks for nothing else.
  for (uint16_t tag = 0; tag != kEntries; at += tag == kEntries ? 0 : 4 + length) {
    ByteReader head(std::string_view(records).substr(at));
    tag = head.number<uint16_t>();
    length = head.number<uint16_t>();
  }
  auto memory = std::make_unique<QMMemFile>();
  const QMMemFile& damaged = *memory;
  QMTLVDiskFile replacing(std::move(memory));
  QMMemFile source("no table");
  // The text is compressed properly, so the trouble shows only after unpacking, when it turns out
  // to be no table.
  REQUIRE(CompressToRecords(replacing, kEntries, source) == 0);
  // 4 + length covers the head and the data of the old record. The new bytes bring their own heads
  // and may differ in length, since the file is walked from record to record.
  records.replace(at, 4 + length, damaged.GetBytes());
  writeFile(file.path, records);
  std::shared_ptr<DictCatalog> catalog;
  DialogScript::answer("scr.dbf\" is damaged.", IDOK);
  CHECK(DictCatalog::OpenFile(file.path, "", catalog) == error::dictionaryIntegrityError);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A view or a table that is damaged leaves the others") {
  ShopDictionary file;
  file.addView("Broken", {{"Lost", {"ID=clients.ID"}}});
  file.addView("Half", {{"Good", {"ID=clients.ID"}}, {"Bad", {"Name=clients.NAME"}}});
  // The last three rows belong to Lost, Good and Bad, in the order in which they were added, so
  // this one is Lost, the one table of Broken.
  file.set(DictFile::ViewTables, file.countRows(DictFile::ViewTables) - 3, {"VTableID", 99});
  // The last field added is Bad.Name, and it now points to a column that is not there.
  file.set(DictFile::DictFields, file.countRows(DictFile::DictFields) - 1, {"PFieldID", 99});
  file.write();
  const auto catalog = file.open();
  // Sales and Half remain. A view without a usable table is dropped, while a view that has lost a
  // field stays.
  REQUIRE(catalog->GetViewCount() == 2);
  CHECK_FALSE(catalog->FindViewByName("Broken"));
  DictDocument& half = catalog->FindViewByName("Half")->AsDocument();
  CHECK(half.FindFieldByQualifiedName("Good.ID"));
  CHECK_FALSE(half.FindFieldByQualifiedName("Bad.Name"));
  // Bad keeps its place as the second table but has no field left, so it does not open.
  CHECK_FALSE(half.GetTable(1).Open());
}

TEST_CASE("A dictionary with few rows cannot show a long table many times") {
  ShopDictionary file;
  file.addView("Second", {{"T", {"ID=clients.ID"}}, {"U", {"ID=orders.ID"}}},
               {{"orders.CLIENT", "clients.ID"}});
  const auto catalog = file.writeAndOpen();
  DictView& second = *catalog->FindViewByName("Second");
  // This gives a second row of views the ID that Second already has. Of the two views one is left.
  file.set(DictFile::Views, 1, {"ViewID", second.AsDocument().GetID()});
  CHECK(file.writeAndOpen()->GetViewCount() == 1);
  // The last row is U of Second. With the ID of T it would show that table twice, and now no view
  // is left. The ID comes from the first catalog, which is still open.
  file.set(DictFile::ViewTables, file.countRows(DictFile::ViewTables) - 1,
           {"VTableID", second.GetOwnTable(0).GetID()});
  CHECK(file.writeAndOpen()->GetViewCount() == 0);
}

TEST_CASE("Tables open as long as they have no more rows than a dictionary can have") {
  ShopDictionary file;
  file.addView("Second", {{"T", {"ID=clients.ID", "Name=clients.NAME"}}, {"U", {"ID=orders.ID"}}});
  const auto catalog = file.writeAndOpen();
  DictDocument& second = catalog->FindViewByName("Second")->AsDocument();
  // This starts the count two rows below the limit. T still fits, U then does not, and it opens
  // once a single row has been given back.
  REQUIRE_FALSE(catalog->CountLoadedRows(DictStoredCatalog::kMostLoadedRows - 2));
  CHECK(second.GetTable(0).Open());
  CHECK_FALSE(second.GetTable(1).Open());
  catalog->ForgetLoadedRows(1);
  CHECK(second.GetTable(1).Open());
  for (size_t i : {0, 1}) second.GetTable(i).Close();
}

TEST_CASE("Requests of one thread may share a catalog that is open") {
  constexpr DictSharing kShare = DictSharing::Share;
  ShopDictionary file;
  file.write();
  const std::string other = file.folder / "SHOP.dc5";
  // The copy has the same bytes under another path, and the check below shows that equal content
  // is not enough for sharing.
  copyFile(file.path, other);
  const auto first = file.open(kShare);
  CHECK(file.open(kShare) == first);
  CHECK(file.open() != first);
  std::shared_ptr<DictCatalog> catalog;
  REQUIRE(DictCatalog::OpenFile(other, "", catalog, kShare) == 0);
  CHECK(catalog != first);
  // The thread is joined at once, so nothing runs beside it. What is tested is that a second
  // thread gets a catalog of its own.
  std::thread([&] { CHECK(file.open(kShare) != first); }).join();
  DictStoredCatalog::CloseThreadCatalogs();
  // first still holds the old catalog, so a new one cannot have the same address by chance. The
  // old one must also stay readable, as the next line checks.
  CHECK(file.open(kShare) != first);
  CHECK(rowsOf(first, *first->GetDocument(), "Kunden.Name") == Lines{"Abel", "Dürr", "Cruz"});
}

TEST_CASE("A report keeps its view, by name, when its dictionary is attached anew or another one is") {
  ShopDictionary file, other;
  file.addView("Clients", {{"People", {"Name=clients.NAME"}}});
  other.addView("Clients", {{"People", {"Name=clients.NAME"}}});
  ShopDictionary without;
  for (ShopDictionary* one : {&file, &other, &without}) one->write();
  LinkedTables report;
  const auto shown = [&] {
    return dynamic_cast<DictView&>(*report.database.document).GetName();
  };
  REQUIRE(DBAttachDocumentFile(report.database, file.path) == 0);
  CHECK(shown() == "Sales");  // the first

  const auto catalog = file.open();
  // The view is set from a catalog opened separately, so what carries over to the attached files
  // below can only be its name.
  REQUIRE(report.database.SetDocument(&catalog->FindViewByName("Clients")->AsDocument()) == 0);
  const struct {
    const ShopDictionary& attached;
    const char* view;
  } cases[] = {{file, "Clients"}, {other, "Clients"}, {without, "Sales"}};
  for (const auto& c : cases) {
    REQUIRE(DBAttachDocumentFile(report.database, c.attached.path) == 0);
    CHECK(shown() == c.view);
  }
}

TEST_CASE("Two reports read one dictionary at the same time") {
  ShopDictionary file;
  file.write();
  LinkedTables report, subreport;
  for (LinkedTables* one : {&report, &subreport}) {
    REQUIRE(DBAttachDocumentFile(one->database, file.path) == 0);
    one->use("Kunden.Name");
  }
  std::string row;
  bool got = false;
  REQUIRE(DBDefPrepareRead(report.database, {}) == 0);
  REQUIRE(report.next(row, got) == 0);
  CHECK(row == "Abel");
  // The whole subreport is read while the report stands on its first row. The report must then go
  // on with Dürr, so the two may not share a position.
  CHECK(subreport.rows() == Lines{"Abel", "Dürr", "Cruz"});
  REQUIRE(report.next(row, got) == 0);
  CHECK(row == "Dürr");
}

TEST_CASE("A catalog that is opened again has what the new file has, or stays as it was") {
  ShopDictionary file;
  file.write();
  const auto catalog = file.open();
  writeFile(file.folder / "bad.dc5", "no dictionary");
  // Any error will do. The path and the rows checked next must be those from before the attempt.
  CHECK(catalog->Reopen(file.folder / "bad.dc5"));
  CHECK(catalog->GetLocation().GetFullPath() == file.path);
  CHECK(rowsOf(catalog, *catalog->GetDocument(), kShownColumns) == kShownRows);

  file.set(DictFile::Header, 0, {"DictName", "Changed"});
  file.path = file.folder / "next.dc5";
  file.write();
  REQUIRE(catalog->Reopen(file.path) == 0);
  CHECK(catalog->GetName() == "Changed");
  // The document is asked for again after the reopening instead of being kept from before.
  CHECK(rowsOf(catalog, *catalog->GetDocument(), kShownColumns) == kShownRows);
}

TEST_CASE("A table leaves its catalog with all that rests on it") {
  ShopDictionary file;
  file.write();
  const auto catalog = file.open();
  // The table is removed under its name in the master view, while the view Sales shows its columns
  // as Bookings. The link and the field there must go with it, and Kunden must still give its
  // three rows.
  REQUIRE(catalog->RemoveDictionaryTable(*catalog->GetMasterView().FindTableByName("orders")));
  DictDocument& sales = *catalog->GetDocument();
  CHECK(sales.GetLinkCount() == 0);
  CHECK_FALSE(sales.FindFieldByQualifiedName("Bookings.Total"));
  CHECK(rowsOf(catalog, sales, "Kunden.Name") == Lines{"Abel", "Dürr", "Cruz"});
}
