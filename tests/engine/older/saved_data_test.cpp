/*
 * Prints whole reports that carry older records and compares their pages. Each test builds an
 * OlderReport, attaches records made by OlderRecords, mostly copies of kSaved, and then prints,
 * changes or saves it. Where setDriver names a driver that is not there, the pages can come only
 * from the attached records; where the driver is left alone, the report may fall back on its
 * database, and a second report without records shows what that gives. Changes to a design are
 * followed by SetModified before the next pages are asked for.
 */
#include "database/definition/database_definition.h"
#include "platform/window/script.h"
#include "support/older_records.h"
#include "support/region.h"

using namespace vr;
using namespace std::string_literals;

namespace {

// The name is set on each open table, so that reading any of them needs the missing driver.
void setDriver(const KeptReport& report, const std::string& name) {
  const auto& tables = report.definition().GetDatabaseDefinition().GetOpenedDatabase().Connection().Tables();
  for (const auto& table : tables) table->driverName = name;
}

// The report shows the city and the number before what is added here, so the record {1, "b", 2,
// "first"} prints as "b 2.00 1.00 first".
struct OlderReport : KeptReport {
  OlderReport() {
    database().changeColumn("O.City", [](FieldDescription& column) { column.length = 7; });
    for (const char* name : {"O.Id", "O.Note"}) show(name);
  }
};

// PageWords shows the last byte of each character.
const OlderRecords kSaved({{1, "b", 2, "first"}, {2, "\xD6\x80", {}, {}}, {3, "ab", -1.5, "\xE9t\xE9"}});

}  // namespace

TEST_CASE("An older report prints its own records without its database") {
  // A missing value prints nothing, so the second record has only its city and its ID. Its byte
  // \x80 is the euro sign, U+20AC, and shows as \xAC. The order {2, 0, 1} puts the third record
  // first, unless a sort by ID decides. The total is 2 - 1.5 = 0.50, without the missing number.
  const struct {
    std::vector<uint32_t> order;
    void (*design)(KeptReport&);
    const char* pages;
  } cases[] = {
      {{}, [](KeptReport&) {}, "b 2.00 1.00 first \xD6\xAC 2.00 ab -1.50 3.00 \xE9t\xE9"},
      {{2, 0, 1}, [](KeptReport&) {}, "ab -1.50 3.00 \xE9t\xE9 b 2.00 1.00 first \xD6\xAC 2.00"},
      {{2, 0, 1},
       [](KeptReport& r) { r.sortBy("O.Id", vrDescendingOrder); },  //
       "ab -1.50 3.00 \xE9t\xE9 \xD6\xAC 2.00 b 2.00 1.00 first"},
      {{}, [](KeptReport& r) { r.select("{O.Id} > 2"); }, "ab -1.50 3.00 \xE9t\xE9"},
      {{},
       [](KeptReport& r) { r.showTotal(0); },
       "b 2.00 1.00 first \xD6\xAC 2.00 ab -1.50 3.00 \xE9t\xE9 0.50"},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    OlderReport report;
    c.design(report);
    // kSaved is shared by the tests, so the order is set on a copy.
    OlderRecords saved = kSaved;
    saved.setOrder(c.order);
    saved.attachTo(report);
    setDriver(report, "XQSGONE.DLL");
    SUBCASE("saved before anybody has seen it") {}
    SUBCASE("printed") {
      CHECK(report.pages() == c.pages);
      // Printing a second time must find the records still there.
      CHECK(report.pages() == c.pages);
    }
    // The saved copy is opened with the driver still missing, so the records must have been saved
    // with it.
    CHECK(KeptReport(report.save()).pages() == c.pages);
  }
}

TEST_CASE("Columns that are known before reading lie in the header") {
  OlderReport report;
  report.database().add("Shop", "Name", FieldType::String, {ValueBytes::OfText("x")}, 10);
  report.database().add("Shop", "Motto", FieldType::PersistentMemo, {ValueBytes::OfText("y")}, 255);
  report.database().table("Shop").kind = TableKind::Flat;
  report.database().verifyUnnoticed();
  for (const char* name : {"Shop.Name", "Shop.Motto"}) report.show(name);
  // The formula is evaluated before any record is read, so it can get Shop.Name only from the
  // header.
  report.show(report.details(), report.addFormula("Title", "BeforeReadingRecords; '=' + {Shop.Name}"));

  OlderRecords saved = kSaved;
  // The numbers are the bit of the column and its offset in the header. The header is one byte of
  // bits, "Jörg" with its zero at 1 to 5, and the place of the memo at 6 to 9, which makes the
  // length of 10 set below.
  saved.columns.push_back({"Shop.Name", 0, 1});
  saved.columns.push_back({"Shop.Motto", 1, 6});
  saved.header.headerLength = 10;
  // The byte \3 sets bits 0 and 1, as both columns have a value. It takes the place of the one
  // header byte that was there.
  saved.records.replace(0, 1,
                        "\3"
                        "J\xF6rg\0"s);
  saved.records.insert(6, "\0\0\0\0"s);  // the first memo
  saved.attachTo(report);
  setDriver(report, "XQSGONE.DLL");
  // The motto refers to the first memo, which is also the note of the first record, so "first"
  // appears twice.
  const std::string pages = "b 2.00 1.00 first J\xF6rg first =J\xF6rg";
  // Only the beginning is compared; the other records follow it.
  CHECK(report.pages().substr(0, pages.size()) == pages);
  CHECK(KeptReport(report.save()).pages().substr(0, pages.size()) == pages);
}

TEST_CASE("An older report reads its database when its own records do not do") {
  // All other records are discarded.
  auto chooseCities = [](OlderReport& report, const char* condition) {
    const RDValueRangeList named{{{"Chosen", condition}}, OthersMode::Discarded};
    RDGroupOptions options(&report.field("O.City"), 0, vrSpecifiedOrder);
    options.SetSpecifiedGroups(&named);
    static_cast<RDGroupAreaPair*>(report.definition().GetAreaPairForLevel(1))->SetGroupCondition(options);
    report.document().SetModified(true);
  };
  const struct {
    const char* why;
    // One of the changes captures chooseCities, so a plain function pointer would not do here.
    std::function<void(OlderReport&)> change;
  } cases[] = {
      {"the user asks for a refresh",
       [](OlderReport& r) {
         must(r.document().DiscardAllSavedData());
       }},
      {"another column is shown",
       [](OlderReport& r) {
         r.show("O.Country");
         r.document().SetModified(true);
       }},
      {"a group takes in records that it has discarded",
       [&](OlderReport& r) {
         chooseCities(r, "{O.City} = 'p'");
       }},
  };
  for (auto& c : cases) {
    CAPTURE(c.why);
    OlderReport report, ofDatabase;
    // Both reports get the same group and later the same change, but only one gets records. The
    // other shows what the database gives.
    for (OlderReport* each : {&report, &ofDatabase}) {
      each->addGroup(each->field("O.City"));
      chooseCities(*each, "{O.City} = 'b'");
    }
    kSaved.attachTo(report);
    // Of the three records only the one with city "b" is in the chosen group, which shows that the
    // attached records are in use before the change.
    CHECK(report.pages() == "b 2.00 1.00 first");
    c.change(report);
    c.change(ofDatabase);
    // After the change the records at hand lack something that is asked for, so the pages must
    // equal those of the database.
    CHECK(report.pages() == ofDatabase.pages());
  }
}

TEST_CASE("What is changed and changed back before anybody has seen an older report costs no record") {
  const struct {
    const char* what;
    void (*change)(OlderReport&);
    void (*changeBack)(OlderReport&);
  } cases[] = {
      {"another selection", [](OlderReport& r) { r.select("{O.Id} > 2"); },
       [](OlderReport& r) {
         r.select("");
       }},
      {"another column", [](OlderReport& r) { r.show("O.Country"); },
       [](OlderReport& r) {
         // The column that was added last is the last object, so this takes back just what show
         // has put in.
         const auto& objects = r.details().GetObjects();
         r.details().RemoveObject(*objects[objects.GetSize() - 1]);
       }},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    OlderReport report;
    kSaved.attachTo(report);
    setDriver(report, "XQSGONE.DLL");
    c.change(report);
    // Printing now works with the changed design and may fail, as the driver is missing.
    report.document().SetModified(true);
    try {
      report.pages();
    } catch (const std::exception&) {  // The database that has the column is away.
      DialogScript::failures();
    }
    c.changeBack(report);
    report.document().SetModified(true);
    // All three records must appear, so neither the narrower selection nor the failed run may have
    // thrown any away.
    CHECK(report.pages() == "b 2.00 1.00 first \xD6\xAC 2.00 ab -1.50 3.00 \xE9t\xE9");
  }
}

TEST_CASE("Records that were saved in another region are grouped as this one compares texts") {
  std::string path;
  OlderReport report;
  {
    // The region ends with this block, before the Turkish one begins, so the report is grouped and
    // saved under German rules. There "i" and "I" fall into one group and keep the order of their
    // IDs.
    const UserRegion german("de_DE");
    report.addGroup(report.field("O.City"));
    OlderRecords(
        {{1, "i", {}, "first"}, {2, "I", {}, {}}, {3, "i", {}, {}}, {4, "I", {}, {}}, {5, "i", {}, {}}})
        .attachTo(report);
    CHECK(report.pages() == "i 1.00 first I 2.00 i 3.00 I 4.00 i 5.00");
    path = report.save();
  }
  const UserRegion turkish("tr_TR");  // where these are two letters
  KeptReport opened(path);
  // Opening alone does not group again, so the pages are still those of the German region.
  CHECK(opened.pages() == "i 1.00 first I 2.00 i 3.00 I 4.00 i 5.00");
  // The new selection makes the report group its records anew, now by Turkish rules: "I" is a
  // letter of its own and comes before "i".
  opened.select("{O.Id} > 1");
  CHECK(opened.pages() == "I 2.00 I 4.00 i 3.00 i 5.00");
}

TEST_CASE("Damaged records of an older report cost one run") {
  // These faults are found only when a record or a value is fetched: the order names record 3 of 0
  // to 2, the last memo is cut short, or the first four bytes of the memos are FF.
  const struct {
    void (*damage)(OlderRecords&);
    ErrorCode failure;
  } cases[] = {
      {[](OlderRecords& s) {
         s.setOrder({0, 1, 3});
       },
       error::savedRecordsNotRead},
      {[](OlderRecords& s) { s.memos.pop_back(); }, error::savedValueNotRead},
      {[](OlderRecords& s) { s.memos.replace(0, 4, "\xFF\xFF\xFF\xFF"); }, error::savedValueNotRead},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    OlderReport report;
    OlderRecords saved = kSaved;
    c.damage(saved);
    saved.attachTo(report);
    // The first run fails with the code of the damage.
    CHECK_THROWS(report.pages());
    CHECK(QMGetCurrentError()->HasCode(c.failure));
    // The second run must not meet the damaged records again. The driver is sound here, so the
    // report can read its database and print like one that never had records.
    CHECK(report.pages() == OlderReport().pages());
  }
}
