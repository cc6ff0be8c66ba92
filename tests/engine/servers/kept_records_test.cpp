/*
 * Checks when records or groups that a report has read, or that its file carries, may serve again,
 * and when the database must be asked. KeptGoods builds a linked report over a small
 * SampleDatabase, saves it, and opens the saved path as a second report. The tests typically read
 * once and then rename, drop or empty the table, so that a result which still comes rests on kept
 * data, and a wish that needs more throws. Numbers appear hundredfold in the texts of read, with a
 * bar between groups: id 1 is "100".
 */
#include "client/Report.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SummaryFieldDefinitions.h"
#include "framework/print/printer.h"
#include "model/IReport.h"
#include "output/print/pdf_pages.h"
#include "output/print/print_export_job.h"
#include "platform/window/script.h"
#include "report/bands/layout_edits.h"
#include "report/commands/fields/formula_commands.h"
#include "report/commands/fields/sql_expression_commands.h"
#include "report/commands/groups/group_commands.h"
#include "report/fields/special_fields.h"
#include "report/sources/parameters.h"
#include "server_report.h"
#include "support/exported_file.h"
#include "support/handles.h"

using namespace vr;

namespace {

// Shelf 20 has ids 1 and 3, so the prices add up to 6 for shelf 10, 5 + 7 = 12 for shelf 20 and 8
// for shelf 30. The rows do not lie in the order of the shelves, which tells table order from
// sorted order.
constexpr char kPrices[] = R"(
  CREATE TABLE goods(id int, shelf int, price int);
  INSERT INTO goods VALUES (1, 20, 5), (2, 10, 6), (3, 20, 7), (4, 30, 8);)";
// The insert leaves the price out, so it is null in all rows. The ids add up to 2 for shelf 10,
// and on shelf 20 to 1 in box 1 and 3 + 4 = 7 in box 2.
constexpr char kBoxes[] = R"(
  CREATE TABLE goods(id int, shelf int, box int, price int);
  INSERT INTO goods(id, shelf, box) VALUES (1, 20, 1), (2, 10, 1), (3, 20, 2), (4, 20, 2);)";

// The ids of goods by their shelf. Its file has the records as the server has sorted them.
struct KeptGoods : LinkedReport {
  // Starts with server grouping untouched. Tests that want groups instead of records call
  // formGroupsOnServer or formBoxesOnServer before the first read.
  explicit KeptGoods(const SampleDatabase& shop) {
    addTable(tables, shop, "goods");
    show("goods.id");
    addGroup(field("goods.shelf"));
    takeParameters();
  }
  // Takes fields, groups and options from the file. It needs its own parameters too, since an
  // opened report is often saved with its data once more.
  explicit KeptGoods(const std::string& path) : LinkedReport(path) { takeParameters(); }

  // Replaces the condition of the outermost group by one on the same field, so that only the
  // direction changes.
  void order(VRSortDirection direction) {
    RDFieldDefinition& shelf = field("goods.shelf");
    definition().GetGroupAreaPair(0)->SetGroupCondition(RDGroupOptions(&shelf, 0, direction));
    document().SetModified(true);
  }
  std::string read() { return LinkedReport::read({&field("goods.id")}); }
  // The formula adds one to n while a record is read, so its values tell the sequence in which the
  // records came, whatever order they are shown in afterwards.
  std::string count() {
    RDFieldDefinition& number = addFormula("Number", "WhileReadingRecords; NumberVar n := n + 1");
    return LinkedReport::read({&LinkedReport::show(number)});
  }
  // Three things work together here: the option, hidden details and a total in the group footer.
  // With the details shown or the option off, the report wants records, which groups cannot give.
  void formGroupsOnServer() {
    definition().SetPerformGroupingOnServer(true);
    hideDetails(true);
    LinkedReport::show(summary(field("goods.price"), 1, vrSTSum), &footer(1));
  }
  // Boxes within the shelves, with the sum of the ids at this level.
  void formBoxesOnServer(uint16_t totalled) {
    // Level 0 is the whole report, 1 the shelf and 2 the box. The box group is added after the
    // shelf group and so stands within it.
    definition().SetPerformGroupingOnServer(true);
    addGroup(field("goods.box"));
    hideDetails(true);
    LinkedReport::show(summary(field("goods.id"), totalled), &footer(totalled));
  }
  void hideDetails(bool hide) {
    details().GetArea()->GetOptions().edit().hideForDrillDown = hide;
    document().SetModified(true);
  }
  // Gives the shelf of each group, or of each record where records were read. It sets the
  // selection first, and that stays set even if the read throws.
  std::string groupsFor(const char* selection) {
    select(selection);
    return LinkedReport::read({&field("goods.shelf")});
  }
  // Asks for fresh data through the print job of the document. Any result other than S_OK counts
  // as a failure, and nothing is thrown for it.
  bool refresh() {
    PrintExportJob* job = nullptr;
    must(document().GetPrintExportJob(job));
    return job->Refresh(IReport::iid, [] {}) == S_OK;
  }
  // Returns the path, ready for the other constructor. A second save under the same name goes to
  // the same path, so a test that still needs the first file must give another name.
  std::string save(FileFormat format, bool withTotals = true, bool withData = true,
                   const char* name = "kept.rpt") {
    document().SetSaveDataWithReport(withData);
    document().SetSecondSavedDataFlag(withTotals);
    must(document().SaveToFile(folder / name, true, format));
    return folder / name;
  }

  TestFolder folder;

 private:
  void takeParameters() {
    must(DSReportParameters::Create(document(), parameters_, false));
    document().AddParameterSet(*parameters_);
  }
  Ref<DSReportParameters> parameters_;  // A report is saved with the data for those that somebody holds.
};

}  // namespace

TEST_CASE("Saved groups are put in original order by the database, as only it knows that") {
  // In original order a group ends where the value changes, so the shelves 20, 10, 20, 30 make
  // four groups and ids 1 and 3 stay apart. Sorted, shelf 20 has both of them.
  constexpr const char *kOriginal = "100 | 200 | 300 | 400 ", *kSorted = "200 | 100 300 | 400 ";
  for (BackEnd backEnd : kBackEnds)
    for (FileFormat format : {FileFormat::Current, FileFormat::Older})
      for (const bool isSortedAgain : {false, true}) {
        CAPTURE(int(backEnd));
        CAPTURE(int(format));
        CAPTURE(isSortedAgain);  // by the report, before it is saved
        const SampleDatabase shop(backEnd, R"(
          CREATE TABLE goods(id int, shelf int);
          INSERT INTO goods VALUES (1, 20), (2, 10), (3, 20), (4, 30);)");
        const auto rename = [&](const char* from, const char* to) {
          shop.execute(std::string("ALTER TABLE ") + from + " RENAME TO " + to);
        };
        KeptGoods report(shop);
        CHECK(report.read() == kSorted);
        // Sorting in the report changes the order of its records before they are saved, so the
        // file may hold them either way. Neither order is that of the table.
        if (isSortedAgain) {
          report.order(vrDescendingOrder);
          CHECK(report.read() == "400 | 100 300 | 200 ");
        }
        KeptGoods opened(report.save(format));

        // From here on a read from the database fails. The records in the file are all there, but
        // nothing in them tells their original order, so the read must throw and not show the
        // sorted ones.
        rename("goods", "gone");
        opened.order(vrOriginalOrder);
        CHECK_THROWS(opened.read());
        // Saved while the original order is wanted but could not be had. The second file must not
        // pass its records off as being in that order.
        KeptGoods again(opened.save(FileFormat::Current));
        CHECK_THROWS(again.read());
        DialogScript::failures();  // The driver's own messages.
        for (KeptGoods* each : {&opened, &again}) {
          // A sorted order can be made from the kept records alone, so this works while the table
          // is away.
          each->order(vrAscendingOrder);
          CHECK(each->read() == kSorted);
        }

        rename("gone", "goods");
        for (KeptGoods* each : {&opened, &again}) {
          each->order(vrOriginalOrder);
          CHECK(each->read() == kOriginal);
        }
      }
}

TEST_CASE("A formula counts records as the database has them, but those of a file as these lie there") {
  for (BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    const SampleDatabase shop(backEnd, kPrices);
    KeptGoods report(shop);
    CHECK(report.read() == "200 | 100 300 | 400 ");
    // Saved before count() adds its formula, so the opened report has to compute the formula from
    // the records in the file.
    KeptGoods opened(report.save(FileFormat::Current));
    // The table has ids 1, 2, 3, 4, which get just these numbers. Shown by shelf, number 2 comes
    // first, then 1 and 3, then 4.
    CHECK(report.count() == "200 | 100 300 | 400 ");
    shop.execute("DROP TABLE goods");
    // The file has the ids as 2, 1, 3, 4, so id 2 gets number 1 and ids 1 and 3 get 2 and 3. The
    // table has been dropped, so no other source is left.
    CHECK(opened.count() == "100 | 200 300 | 400 ");
  }
}

TEST_CASE("Records of a file need no database for the order that a removed group leaves them") {
  for (BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    const SampleDatabase shop(backEnd, kPrices);
    KeptGoods report(shop);
    report.read();
    KeptGoods opened(report.save(FileFormat::Current));
    // The new row tells the two sources apart: id 5 can appear only in a report that has asked the
    // database again.
    shop.execute("INSERT INTO goods VALUES (5, 10, 9)");
    for (KeptGoods* each : {&opened, &report})
      each->definition().DeleteGroupAreaPair(*each->definition().GetGroupAreaPair(0), /*deleteIt=*/true);
    // Without the group there are no bars, and the records keep the order in which the file has
    // them.
    CHECK(opened.read() == "200 100 300 400 ");
    // The open report reads anew, which gives table order and the fifth row.
    CHECK(report.read() == "100 200 300 400 500 ");
  }
}

TEST_CASE("Records that a server could not group are kept in the file, and need no database") {
  // With the first selection only names of two letters or more count, which drops "A" and with it
  // shelf 30. The second case selects nothing, so the maximum of a text is the only special wish
  // left.
  for (const char* selection : {"Length({goods.name}) > 1", ""}) {
    CAPTURE(std::string(selection));
    const SampleDatabase shop(BackEnd::Postgres, R"(
      CREATE TABLE goods(id int, shelf int, name varchar(20));
      INSERT INTO goods VALUES (1, 20, 'Bo'), (2, 10, 'anna'), (3, 20, 'Zoe'), (4, 30, 'A');)");
    KeptGoods report(shop);
    report.definition().SetPerformGroupingOnServer(true);
    report.details().GetArea()->GetOptions().edit().hideForDrillDown = true;
    report.show(report.summary(report.field("goods.name"), 1, vrSTMaximum), &report.footer(1));
    if (*selection) report.select(selection);
    report.read();
    const std::string pages = report.pages();
    // The maximum for shelf 10 is "anna", and for shelf 20 "Zoe" wins over "Bo". Shelf 30 has only
    // "A".
    CHECK(pages == (*selection ? "anna Zoe" : "anna Zoe A"));
    KeptGoods opened(report.save(FileFormat::Current));
    shop.execute("ALTER TABLE goods RENAME TO gone");
    // Both the open report and the file must build the same pages once more after the table has
    // gone.
    for (KeptGoods* each : {&opened, &report}) {
      each->document().SetModified(true);
      each->read();
      CHECK(each->pages() == pages);
    }
  }
}

TEST_CASE("Groups that the server has formed are kept with the totals of each, and need no database") {
  for (FileFormat format : {FileFormat::Current, FileFormat::Older})
    for (const uint16_t totalled : {0, 1, 2}) {
      CAPTURE(int(format));
      CAPTURE(totalled);  // the level that shows the sum
      const SampleDatabase shop(BackEnd::Sqlite, kBoxes);
      KeptGoods report(shop);
      // The report has shelf and box groups but shows a sum at one level only. The other levels
      // have no total in the layout.
      report.formBoxesOnServer(totalled);
      report.show("goods.price");  // Groups have room for it behind their own columns, but no value.
      must(readReport(report.document(), report.source));
      const std::string pages = report.pages();
      // By level: 1 + 2 + 3 + 4 = 10 for the report, 2 and 1 + 3 + 4 = 8 for the shelves, and 2, 1
      // and 3 + 4 = 7 for the boxes.
      constexpr const char* kSums[] = {"10.00", "2.00 8.00", "2.00 1.00 7.00"};
      CHECK(pages == kSums[totalled]);
      // Goes before the saves, so that these have to write what the report holds and cannot read
      // the table again.
      shop.execute("ALTER TABLE goods RENAME TO gone");
      for (const bool withTotals : {true, false}) {
        CAPTURE(withTotals);  // else they are computed from the groups
        KeptGoods opened(report.save(format, withTotals));
        must(readReport(opened.document(), opened.source));
        CHECK(opened.pages() == pages);
      }
    }
}

TEST_CASE("Groups of a server stay until those for another selection have been read") {
  // kFirst leaves the shelves 20 and 30, and kByShelf only 30. Groups that were formed for kFirst
  // therefore contain those for kByShelf.
  constexpr const char *kFirst = "{goods.shelf} > 10", *kByShelf = "{goods.shelf} > 20",
                       *kById = "{goods.id} > 2";
  for (BackEnd backEnd : kBackEnds)
    for (const char* missing : {kById, "{goods.shelf} > 0"}) {  // another column, other groups
      CAPTURE(int(backEnd));
      CAPTURE(std::string(missing));
      const SampleDatabase shop(backEnd, kPrices);
      KeptGoods report(shop);
      report.formGroupsOnServer();
      const std::string first = report.groupsFor(kFirst), some = report.groupsFor(kByShelf);
      // Puts the wider groups back before the table goes. Shelf 30 can later be picked out of
      // them, but shelf 20 could not be won from the groups for kByShelf.
      CHECK(report.groupsFor(kFirst) == first);
      CHECK(first != some);
      shop.execute("ALTER TABLE goods RENAME TO gone");
      // The second round starts from what the first has left. A failed read or refresh that
      // dropped or changed the groups would show here.
      for (int attempt = 0; attempt < 2; ++attempt) {
        CHECK_THROWS(report.groupsFor(missing));
        CHECK(report.groupsFor(kFirst) == first);
        CHECK(report.groupsFor(kByShelf) == some);
        CHECK_THROWS(report.groupsFor(missing));
        // A refresh discards nothing until it has succeeded, so the groups must serve in the next
        // two lines.
        CHECK_FALSE(report.refresh());
        CHECK(report.groupsFor(kByShelf) == some);
        CHECK(report.groupsFor(kFirst) == first);
      }
      shop.execute("ALTER TABLE gone RENAME TO goods");
      CHECK_NOTHROW(report.groupsFor(missing));
      DialogScript::failures();  // The driver's own messages.
    }
}

TEST_CASE("Groups of a server give way to records where it cannot form those that are wanted next") {
  // All shelves have two digits, so kTwoDigits keeps all records, while the next selection below
  // begins with False and keeps none. The report must come to the right result in both cases.
  constexpr const char *kFirst = "{goods.shelf} > 20", *kTwoDigits = "Length (ToText ({goods.shelf}, 0)) = 2";
  for (BackEnd backEnd : kBackEnds)
    for (const auto& [next, byName] : {std::pair(kTwoDigits, false),
                                       {"False and {goods.shelf} > 10", false},
                                       {kFirst, true}}) {  // the last name, which is a text
      CAPTURE(int(backEnd));
      CAPTURE(std::string(next));
      const SampleDatabase shop(backEnd, R"(
        CREATE TABLE goods(id int, shelf int, price int, name varchar(20));
        INSERT INTO goods VALUES (1, 20, 5, 'Bo'), (2, 10, 6, 'anna'), (3, 20, 7, 'Zoe'), (4, 30, 8, 'A');)");
      // Adds the total for the last name when called, so it may be called only once for a report.
      // The bound names are copied into the lambda.
      const auto wantNext = [&, next = next, byName = byName](KeptGoods& report) {
        if (byName)
          report.show(report.summary(report.field("goods.name"), 1, vrSTMaximum), &report.footer(1));
        return report.groupsFor(next);
      };
      // One report has groups for kFirst before it gets the next wish, the other starts with that
      // wish. Equal results show that the earlier groups leave no trace.
      KeptGoods report(shop), fresh(shop);
      for (KeptGoods* each : {&report, &fresh}) each->formGroupsOnServer();
      const std::string first = report.groupsFor(kFirst);
      CHECK(wantNext(report) == wantNext(fresh));
      CHECK(report.pages() == fresh.pages());
      // With byName the next selection is kFirst itself, so there is no earlier one to return to.
      if (!byName) CHECK(report.groupsFor(kFirst) == first);
    }
}

TEST_CASE("A save reads records itself where an option has taken the groups from the server") {
  // Each entry changes one option after the groups have been read. The lambdas capture nothing and
  // so fit into plain function pointers.
  constexpr void (*kOptions[])(const client::Report&) = {
      [](const client::Report& report) { report.setUseIndexForSpeed(false); },
      [](const client::Report& report) {
        report.setConvertNullFieldToDefault(true);
      }};
  for (BackEnd backEnd : kBackEnds)
    for (const auto& option : kOptions) {
      CAPTURE(int(backEnd));
      CAPTURE(&option - kOptions);
      const SampleDatabase shop(backEnd, kPrices);
      KeptGoods report(shop);
      report.formGroupsOnServer();
      // Reads the groups with the options as they are by default, and the pages made from them are
      // what both reports must show later.
      must(readReport(report.document(), report.source));
      const std::string pages = report.pages();
      option(handleOf<client::Report>(report.document()));
      // Nothing is read between the change of the option and this save, so the save itself has to
      // get what the file needs. That is why the table stays in place here.
      KeptGoods opened(report.save(FileFormat::Current));
      for (KeptGoods* each : {&report, &opened}) {
        must(readReport(each->document(), each->source));
        CHECK(each->pages() == pages);
      }
    }
}

TEST_CASE("What was read stays until others have come for another option, and serves again without it") {
  using client::Report;
  // Holds getter and setter of an option together, so that turn can flip it without knowing its
  // default.
  constexpr struct {
    bool (Report::*get)() const;
    void (Report::*set)(bool) const;
  } kOptions[] = {{&Report::UseIndexForSpeed, &Report::setUseIndexForSpeed},
                  {&Report::ConvertNullFieldToDefault, &Report::setConvertNullFieldToDefault},
                  {&Report::TranslateDosStrings, &Report::setTranslateDosStrings},
                  {&Report::EnableSelectDistinctRecords, &Report::setEnableSelectDistinctRecords}};
  constexpr const char* kRecords = "200 | 100 300 | 400 ";
  for (BackEnd backEnd : kBackEnds)
    for (const auto& option : kOptions) {
      CAPTURE(int(backEnd));
      CAPTURE(&option - kOptions);
      // Flips the option and tells whether the report then has data that fit it. Two calls in a
      // row bring the first state back.
      const auto turn = [&](KeptGoods& report) {
        const auto handle = handleOf<Report>(report.document());
        (handle.*option.set)(!(handle.*option.get)());
        return handle.HasSavedData();
      };
      const SampleDatabase shop(backEnd, kPrices);
      KeptGoods report(shop);
      CHECK(report.read() == kRecords);
      KeptGoods opened(report.save(FileFormat::Current));
      shop.execute("ALTER TABLE goods RENAME TO gone");
      for (KeptGoods* each : {&report, &opened}) {
        CHECK_FALSE(turn(*each));
        // The records were read under the other setting and the table is away, so there is nothing
        // that may be shown.
        CHECK_THROWS(each->read());
        // The file keeps them. Only the open report knows that they were read otherwise.
        CHECK(KeptGoods(each->save(FileFormat::Current, true, true, "other.rpt")).read() == kRecords);
        // Saving must not make the held records pass for ones that fit the new setting.
        CHECK_THROWS(each->read());
        CHECK(turn(*each));
        CHECK(each->read() == kRecords);
        // Leaves the option turned, so that the loop below starts with records that do not fit and
        // has to read.
        CHECK_FALSE(turn(*each));
      }
      // The row for id 5 has a shelf of its own behind all others, so a fresh read ends with "|
      // 500 ".
      shop.execute("ALTER TABLE gone RENAME TO goods; INSERT INTO goods VALUES (5, 40, 9)");
      for (KeptGoods* each : {&report, &opened}) {
        CHECK(each->read().ends_with("| 500 "));
        CHECK_FALSE(turn(*each));  // The former ones have gone.
      }
      DialogScript::failures();  // The driver's own messages.
    }
}

TEST_CASE("Groups of a server are shown again when nobody wants their records any more") {
  for (BackEnd backEnd : kBackEnds) {
    const SampleDatabase shop(backEnd, kPrices);
    KeptGoods report(shop);
    report.formGroupsOnServer();
    // The groups are read without any selection, and the table is renamed right after. All later
    // results must come from them.
    const std::string groups = report.groupsFor("");
    shop.execute("ALTER TABLE goods RENAME TO gone");
    for (int attempt = 0; attempt < 2; ++attempt) {
      // Visible details want the records, which the groups do not have, so the read has to throw.
      // Hiding the details again makes the same groups enough.
      report.hideDetails(false);
      CHECK_THROWS(report.groupsFor(""));
      report.hideDetails(true);
      CHECK(report.groupsFor("") == groups);
      // The same by the other way: with the option off the report wants records, although its
      // details are hidden.
      report.definition().SetPerformGroupingOnServer(false);
      CHECK_THROWS(report.groupsFor(""));
      report.definition().SetPerformGroupingOnServer(true);
      CHECK(report.groupsFor("") == groups);
    }
    DialogScript::failures();  // The driver's own messages.
  }
}

// The server has selected them by a column that they lack.
TEST_CASE("Groups of a server are saved with the selection for which they were read") {
  // Both selections leave ids 3 and 4, so both give the shelves 20 and 30. The texts are equal,
  // and it is the throw that tells for which of the two the groups were formed.
  constexpr const char *kRead = "{goods.id} > 2", *kWanted = "{goods.shelf} > 10 and {goods.id} > 1";
  for (BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    const SampleDatabase shop(backEnd, kPrices);
    KeptGoods report(shop);
    report.formGroupsOnServer();
    // The reads happen in this order, so the groups that the report holds at the end are those for
    // kRead.
    const std::string wanted = report.groupsFor(kWanted), read = report.groupsFor(kRead);
    shop.execute("ALTER TABLE goods RENAME TO gone");
    // After this the report wants kWanted but holds groups for kRead. The save has to write them
    // with the selection that they belong to, not with the one that is set.
    CHECK_THROWS(report.groupsFor(kWanted));
    KeptGoods opened(report.save(FileFormat::Current));
    KeptGoods again(opened.save(FileFormat::Current));  // which nobody has shown
    for (KeptGoods* each : {&report, &opened, &again}) {
      CHECK_THROWS(each->groupsFor(kWanted));
      CHECK(each->groupsFor(kRead) == read);
    }
    shop.execute("ALTER TABLE gone RENAME TO goods");
    // With the table back, all three reports can read what was refused before, so a refusal is not
    // remembered.
    for (KeptGoods* each : {&report, &opened, &again}) CHECK(each->groupsFor(kWanted) == wanted);
    DialogScript::failures();  // The driver's own messages.
  }
}

TEST_CASE("Groups of a server are not saved for a wider selection that could not be read") {
  // kRead leaves shelf 30 and kWider also shelf 20. If the groups were saved as those for kWider,
  // the opened report would show shelf 30 alone and lack one without notice.
  constexpr const char *kRead = "{goods.shelf} > 20", *kWider = "{goods.shelf} > 10",
                       *kByOther = "{goods.id} > 2";
  for (const bool triesOther : {false, true}) {
    CAPTURE(triesOther);
    const SampleDatabase shop(BackEnd::Sqlite, kPrices);
    KeptGoods report(shop);
    report.formGroupsOnServer();
    const std::string read = report.groupsFor(kRead);
    shop.execute("ALTER TABLE goods RENAME TO gone");
    CHECK_THROWS(report.groupsFor(kWider));
    // A second failure, by a column that the groups lack, comes between the first one and the
    // save. It must not hide for which selection the groups were read.
    if (triesOther) CHECK_THROWS(report.groupsFor(kByOther));
    KeptGoods opened(report.save(FileFormat::Current));
    for (KeptGoods* each : {&report, &opened}) {
      CHECK_THROWS(each->groupsFor(kWider));
      CHECK(each->groupsFor(kRead) == read);
    }
    DialogScript::failures();  // The driver's own messages.
  }
}

TEST_CASE("Records need no table to which only a former selection has joined them") {
  // The library understands the first expression. What the second one names, only the server knows.
  for (const char* height : {"shelves.height", "(SELECT shelves.height)"}) {
    CAPTURE(std::string(height));
    // Shelf 40 has no row among the shelves. Id 5 therefore drops out when the tables are joined,
    // which makes a needless join visible.
    const SampleDatabase shop(BackEnd::Sqlite, R"(
      CREATE TABLE goods(id int, shelf int);
      CREATE TABLE shelves(number int, height int);
      INSERT INTO goods VALUES (1, 20), (2, 10), (3, 20), (4, 30), (5, 40);
      INSERT INTO shelves VALUES (10, 1), (20, 2), (30, 3);)");
    KeptGoods report(shop);
    addTable(report.tables, shop, "shelves");
    report.tables.link({"goods.shelf", "shelves.number"});
    RDSQLExpressionFieldDefinition* expression = nullptr;
    must(report.fields().GetSQLExpressionField("Height", expression));
    expression->SetExpressionText(height);
    // The same condition, once by the column and once by the SQL expression. Both leave the
    // shelves with a height of 2 or 3, hence ids 1, 3 and 4.
    for (const char* selection : {"{shelves.height} > 1", "{%Height} > 1"}) {
      CAPTURE(std::string(selection));
      report.select(selection);
      CHECK(report.read() == "100 300 | 400 ");
      KeptGoods opened(report.save(FileFormat::Current));
      report.select("");
      // Without the selection nothing names the linked table any more. Ids 2 and 5 are back, the
      // latter only because the tables are not joined.
      CHECK(report.read() == "200 | 100 300 | 400 | 500 ");

      shop.execute("ALTER TABLE goods RENAME TO gone");
      for (int attempt = 0; attempt < 2; ++attempt)
        for (const auto& [other, records] : {std::pair("{goods.id} > 1", "300 | 400 "),
                                             {"", "100 300 | 400 "},
                                             {selection, "100 300 | 400 "}}) {
          // Compares pointers, not texts, which is enough because the third pair holds the same
          // pointer as selection. The character after the brace tells an SQL expression from a
          // column.
          if (other == selection && selection[1] == '%') continue;  // The server would have to check it.
          CAPTURE(std::string(other));
          opened.select(other);
          CHECK(opened.read() == records);
        }
      // The table must be back for the second selection, which the open report reads from the
      // database.
      shop.execute("ALTER TABLE gone RENAME TO goods");
    }
  }
}

namespace {

// A base class of its own, named before KeptGoods in the list of bases. So the database exists
// before the report is built on it, and goes after the report has gone.
struct ShelfDatabase {
  const SampleDatabase shop{BackEnd::Sqlite, R"(
    CREATE TABLE goods(id int, shelf int);
    CREATE TABLE shelves(number int, height int);
    INSERT INTO goods VALUES (1, 20), (2, 10), (3, 40);
    INSERT INTO shelves VALUES (10, 1), (20, 2);)"};
};

// Groups of a server by shelf, with hidden details. One shelf is not in the linked table.
struct ShelvedGoods : ShelfDatabase, KeptGoods {
  // Shelf 40 is the one without a height. It is among the groups only when the server forms them
  // without the table of shelves.
  ShelvedGoods() : KeptGoods(shop) {
    addTable(tables, shop, "shelves");
    tables.link({"goods.shelf", "shelves.number"});
    definition().SetPerformGroupingOnServer(true);
    hideDetails(true);
  }
};

// Names the base class because KeptGoods has a read of its own without arguments, which hides the
// other one. The current selection stays as it is.
std::string groupsOf(KeptGoods& shown) {
  return shown.LinkedReport::read({&shown.field("goods.shelf")});
}

}  // namespace

TEST_CASE("Groups of a server are formed without a linked table once no total needs it") {
  // The total is removed from the report that has read the groups, from one opened with them, or
  // from one opened from a file without data.
  enum Moment { AtOnce, OpenedWithData, OpenedWithoutData };
  for (const uint16_t totalled : {0, 1})
    for (const Moment moment : {AtOnce, OpenedWithData, OpenedWithoutData})
      for (const bool isSeen : {true, false}) {
        CAPTURE(totalled);
        CAPTURE(int(moment));
        CAPTURE(isSeen);  // between the opening and the edit
        ShelvedGoods report;
        // The highest height brings the linked table into the query, whether it is wanted for the
        // report (level 0) or for a shelf (level 1).
        report.show(report.summary(report.field("shelves.height"), totalled, vrSTMaximum),
                    &report.footer(totalled));
        CHECK(groupsOf(report) == "1000 | 2000 ");
        std::optional<KeptGoods> opened;
        if (moment != AtOnce)
          opened.emplace(report.save(FileFormat::Current, /*withTotals=*/true, moment == OpenedWithData));
        KeptGoods& edited = opened ? *opened : report;
        if (isSeen) CHECK(groupsOf(edited) == "1000 | 2000 ");
        // The footer has just one object, the total added above, so the first one is the right one
        // to remove.
        must(RemoveObject(edited.definition(), *edited.footer(totalled).GetObjects()[0]));
        edited.document().SetModified(true);
        // Shelf 40 appears because the table of shelves is no longer joined. Groups kept from
        // before the edit would lack it, so they must not be used.
        CHECK(groupsOf(edited) == "1000 | 2000 | 4000 ");
      }
}

TEST_CASE("Groups of a server are formed with the tables that the hidden details show") {
  for (const bool isOpened : {false, true}) {
    CAPTURE(isOpened);
    ShelvedGoods report;
    CHECK(groupsOf(report) == "1000 | 2000 | 4000 ");
    std::optional<KeptGoods> opened;
    if (isOpened) opened.emplace(report.save(FileFormat::Current));
    KeptGoods& edited = opened ? *opened : report;
    // The details are hidden, so the height is not printed. Still it makes the report want the
    // linked table, and shelf 40 leaves the groups.
    edited.show("shelves.height");
    edited.document().SetModified(true);
    CHECK(groupsOf(edited) == "1000 | 2000 ");
    // Object 0 of the details is the id that KeptGoods shows from the start, and object 1 is the
    // height.
    must(RemoveObject(edited.definition(), *edited.details().GetObjects()[1]));
    edited.document().SetModified(true);
    CHECK(groupsOf(edited) == "1000 | 2000 | 4000 ");
  }
}

TEST_CASE(
    "Groups of a server stay when hidden details or totals want other tables, and serve again without") {
  // The two edits work in opposite directions: showing the column asks for a join that the groups
  // were formed without, and removing the total gives up one that they were formed with.
  enum Edit { ShowColumn, RemoveTotal };
  for (const Edit edit : {ShowColumn, RemoveTotal})
    for (const bool isOpened : {false, true}) {
      CAPTURE(int(edit));
      CAPTURE(isOpened);
      ShelvedGoods report;
      const auto addTotal = [](KeptGoods& to) {
        to.show(to.summary(to.field("shelves.height"), 1, vrSTMaximum), &to.footer(1));
      };
      // In this case the groups lack shelf 40 from the start, because the total has joined the
      // tables.
      if (edit == RemoveTotal) addTotal(report);
      const std::string groups = groupsOf(report);
      std::optional<KeptGoods> opened;
      if (isOpened) opened.emplace(report.save(FileFormat::Current));
      KeptGoods& edited = opened ? *opened : report;
      // Takes the object that was added last, so that it undoes the latest show or addTotal in
      // that section.
      const auto removeLast = [&](RDSection& section) {
        must(RemoveObject(edited.definition(), *section.GetObjects()[section.GetObjects().GetSize() - 1]));
      };
      report.shop.execute("ALTER TABLE goods RENAME TO gone");
      // The edit and its reversal are done twice, to show that neither a failed read nor a save in
      // between uses up the groups.
      for (int attempt = 0; attempt < 2; ++attempt) {
        // The cast to void gives both branches the same type, since removeLast returns nothing.
        edit == ShowColumn ? void(edited.show("shelves.height")) : removeLast(edited.footer(1));
        edited.document().SetModified(true);
        CHECK_THROWS(groupsOf(edited));
        // Has a name of its own, so that it does not replace the file from which the edited report
        // may have been opened.
        KeptGoods lacking(edited.save(FileFormat::Current, true, true, "lacking.rpt"));
        CHECK_THROWS(groupsOf(lacking));  // They would pass for those over the other tables.
        edit == ShowColumn ? removeLast(edited.details()) : addTotal(edited);
        edited.document().SetModified(true);
        CHECK(groupsOf(edited) == groups);
      }
      DialogScript::failures();  // The driver's own messages.
    }
}

TEST_CASE("Groups of the server that were saved keep all totals when one turns its order") {
  // The first index is the group that turns. Shelves in descending order give 8 before 2, and at
  // the level of boxes 1, 7, 2. With the boxes turned, shelf 10 stays first with 2, and shelf 20
  // gives 7 before 1.
  constexpr const char* kSums[][3] = {{"10.00", "8.00 2.00", "1.00 7.00 2.00"},
                                      {"10.00", "2.00 8.00", "2.00 7.00 1.00"}};
  for (const uint16_t turned : {0, 1})
    for (const uint16_t totalled : {0, 1, 2})
      for (const bool savedUnseen : {false, true}) {
        CAPTURE(turned);
        CAPTURE(totalled);  // the level that shows the sum
        CAPTURE(savedUnseen);
        const SampleDatabase shop(BackEnd::Sqlite, kBoxes);
        KeptGoods report(shop);
        report.formBoxesOnServer(totalled);
        must(readReport(report.document(), report.source));
        KeptGoods opened(report.save(FileFormat::Current));
        shop.execute("ALTER TABLE goods RENAME TO gone");
        RDFieldDefinition& field = opened.field(turned ? "goods.box" : "goods.shelf");
        // Index 0 is the shelf and 1 the box, the same numbers that choose the field in the line
        // before.
        opened.definition().GetGroupAreaPair(turned)->SetGroupCondition(
            RDGroupOptions(&field, 0, vrDescendingOrder));
        opened.document().SetModified(true);
        std::optional<KeptGoods> again;
        // The file is written after the order has changed but before anything was shown in it. The
        // groups and totals then have to find their new places when this second file is opened.
        if (savedUnseen) again.emplace(opened.save(FileFormat::Current));
        KeptGoods& shown = savedUnseen ? *again : opened;
        // The server's groups need others too, but programs see only that of the report.
        CHECK(handleOf<client::Report>(shown.document()).SummaryFields().Count() == 1);
        must(readReport(shown.document(), shown.source));
        CHECK(shown.pages() == std::string(kSums[turned][totalled]));
      }
}

TEST_CASE("Groups of the server are saved without totals, and give the right ones after some have changed") {
  // The expected pages also choose the edit. The first turns the sum into a minimum, the second
  // removes the sum, and the third removes it and then adds a sum and a minimum behind the
  // maximum.
  for (const char* const pages : {"1.00 4.00", "4.00", "4.00 10.00 1.00"}) {
    CAPTURE(std::string(pages));
    const SampleDatabase shop(BackEnd::Sqlite, kBoxes);
    KeptGoods report(shop);
    // This puts the sum of the ids into the report footer as object 0, and the maximum added below
    // becomes object 1. The edits rely on that order.
    report.formBoxesOnServer(0);
    RDSection& footer = report.footer(0);
    RDFieldDefinition& id = report.field("goods.id");
    report.show(report.summary(id, 0, vrSTMaximum), &footer);
    must(readReport(report.document(), report.source));
    if (pages == std::string("1.00 4.00"))
      static_cast<RDSummaryFieldDefinition&>(*footer.GetObjects()[0]->GetFieldDefinition())
          .SetSummaryOperation(vrSTMinimum, true);
    else
      must(RemoveObject(report.definition(), *footer.GetObjects()[0]));
    if (pages == std::string("4.00 10.00 1.00"))
      for (const VRSummaryType total : {vrSTSum, vrSTMinimum})
        report.show(report.summary(id, 0, total), &footer);
    report.document().SetModified(true);
    must(readReport(report.document(), report.source));
    // Without totals in the file the opened report must compute them from the groups. The ids run
    // from 1 to 4, so it gets 1, 4 and 10, in the order of the objects in the footer.
    KeptGoods opened(report.save(FileFormat::Current, /*withTotals=*/false));
    shop.execute("ALTER TABLE goods RENAME TO gone");
    must(readReport(opened.document(), opened.source));
    CHECK(opened.pages() == pages);
  }
}

TEST_CASE("Groups of the server that have changed places are saved with all totals") {
  const SampleDatabase shop(BackEnd::Sqlite, kBoxes);
  KeptGoods report(shop);
  report.formBoxesOnServer(0);
  report.show(report.summary(report.field("goods.id"), 0, vrSTMaximum), &report.footer(0));
  must(readReport(report.document(), report.source));

  RDReportDefinition& definition = report.definition();
  // Lists the groups in the order they are to have: the box outside and the shelf within.
  RDGroupAreaPair* const turned[] = {definition.GetGroupAreaPair(1), definition.GetGroupAreaPair(0)};
  must(report.document().SubmitCommand(std::make_unique<ReorderGroupCommand>(report.document(), turned)));
  must(readReport(report.document(), report.source));
  // The totals of the whole report do not depend on how the groups are nested, so they stay 10 and
  // 4. The groups beneath them have changed places.
  CHECK(report.pages() == "10.00 4.00");
  KeptGoods opened(report.save(FileFormat::Current));
  must(readReport(opened.document(), opened.source));
  CHECK(opened.pages() == "10.00 4.00");
}

TEST_CASE("A file keeps the groups of a server when a new group that it lacks stands around or within them") {
  // The kept groups have one level or two. The new group by price comes either outside them or
  // innermost.
  for (const bool isAround : {false, true})
    for (const uint16_t count : {1, 2}) {
      CAPTURE(isAround);
      CAPTURE(count);
      const SampleDatabase shop(BackEnd::Sqlite, kBoxes);
      KeptGoods report(shop);
      if (count == 1)
        report.formGroupsOnServer();
      else
        report.formBoxesOnServer(1);
      const std::string groups = report.groupsFor(""), pages = report.pages();
      shop.execute("ALTER TABLE goods RENAME TO gone");
      RDReportDefinition& definition = report.definition();
      // The new group comes first in this list and the old ones follow in their order. Passed to
      // ReorderGroups, this puts it around them, and without that call it stays innermost.
      std::vector<RDGroupAreaPair*> turned{&report.addGroup(report.field("goods.price"))};
      for (uint16_t i = 0; i < count; ++i) turned.push_back(definition.GetGroupAreaPair(i));
      if (isAround) definition.ReorderGroups(turned);
      report.document().SetModified(true);
      // The groups were formed without the price, so they cannot be divided by it, and the table
      // is away.
      CHECK_THROWS(report.groupsFor(""));
      KeptGoods opened(report.save(FileFormat::Current));
      KeptGoods again(opened.save(FileFormat::Current));  // which nobody has shown
      for (KeptGoods* each : {&report, &opened, &again}) {
        CHECK_THROWS(each->groupsFor(""));
        // The added group is at 0 if it stands around the others. Otherwise it comes behind them,
        // at the index that equals their count.
        RDGroupAreaPair& prices = *each->definition().GetGroupAreaPair(isAround ? 0 : count);
        each->definition().DeleteGroupAreaPair(prices, true);
        each->document().SetModified(true);
        // Once the added group is gone, the old groups fit again. This must hold for the open
        // report, for its file, and for a file saved from that one without being shown.
        CHECK(each->groupsFor("") == groups);
        CHECK(each->pages() == pages);
      }
      DialogScript::failures();  // The driver's own messages.
    }
}

TEST_CASE("Groups of a server serve again when one of them was deleted and made anew") {
  // The pairs cover an edit that nobody sees, one with a failed read of groups in between, and one
  // where that read wants records instead.
  for (const auto& [isShownBetween, asRecords] : {std::pair(false, false), {true, false}, {true, true}})
    for (const bool isSaved : {false, true}) {
      CAPTURE(isShownBetween);
      CAPTURE(asRecords);
      CAPTURE(isSaved);
      const SampleDatabase shop(BackEnd::Sqlite, kBoxes);
      KeptGoods report(shop);
      report.formBoxesOnServer(1);
      const std::string groups = report.groupsFor(""), pages = report.pages();
      shop.execute("ALTER TABLE goods RENAME TO gone");
      // Removes the box group at index 1. The sum belongs to the shelf at level 1, so it remains
      // in the layout.
      report.definition().DeleteGroupAreaPair(*report.definition().GetGroupAreaPair(1), true);
      report.definition().SetPerformGroupingOnServer(!asRecords);
      report.document().SetModified(true);
      if (isShownBetween) CHECK_THROWS(report.groupsFor(""));
      report.definition().SetPerformGroupingOnServer(true);
      // The new group has the same field and comes to the same place, within the shelf. The kept
      // groups must be matched by that and not by the group object, which is another one.
      report.addGroup(report.field("goods.box"));
      report.document().SetModified(true);
      std::optional<KeptGoods> opened;
      if (isSaved) opened.emplace(report.save(FileFormat::Current));
      KeptGoods& shown = isSaved ? *opened : report;
      CHECK(shown.groupsFor("") == groups);
      CHECK(shown.pages() == pages);
      DialogScript::failures();  // The driver's own messages.
    }
}

TEST_CASE(
    "Groups of a server stay when the report is grouped by another field, and serve again when it is not") {
  for (const bool isShownBetween : {false, true})
    for (const bool isSaved : {false, true}) {
      CAPTURE(isShownBetween);
      CAPTURE(isSaved);
      const SampleDatabase shop(BackEnd::Sqlite, kBoxes);
      // Changes the field of the outermost group in place and does not delete the group, so its
      // footer and the total in it remain.
      const auto groupBy = [](KeptGoods& report, const char* name) {
        report.definition().GetGroupAreaPair(0)->SetGroupCondition(RDGroupOptions(&report.field(name)));
        report.document().SetModified(true);
      };
      KeptGoods report(shop);
      report.formGroupsOnServer();
      const std::string groups = report.groupsFor("");
      shop.execute("ALTER TABLE goods RENAME TO gone");
      // The server formed the groups by shelf, and from those the boxes cannot be told. The report
      // must hold on to them all the same, unseen or saved.
      groupBy(report, "goods.box");
      if (isShownBetween) CHECK_THROWS(report.groupsFor(""));
      std::optional<KeptGoods> opened;
      if (isSaved) opened.emplace(report.save(FileFormat::Current));
      KeptGoods& shown = isSaved ? *opened : report;
      // Works on the opened report if there is one, which was saved while it was grouped by box.
      groupBy(shown, "goods.shelf");
      CHECK(shown.groupsFor("") == groups);
      DialogScript::failures();  // The driver's own messages.
    }
}

TEST_CASE("Groups of a server stay when a total is wanted that they lack, and serve again without it") {
  // Level 0 wants the highest price of the report and level 1 that of each shelf. The server was
  // asked for sums only, and a highest price does not follow from them.
  const auto addHighest = [](KeptGoods& report, uint16_t level) {
    report.show(report.summary(report.field("goods.price"), level, vrSTMaximum), &report.footer(level));
    report.document().SetModified(true);
  };
  const auto removeLast = [](KeptGoods& report, uint16_t level) {
    const auto& objects = report.footer(level).GetObjects();
    must(RemoveObject(report.definition(), *objects[objects.GetSize() - 1]));
    report.document().SetModified(true);
  };
  for (const uint16_t level : {0, 1})
    for (const bool isSaved : {false, true}) {
      CAPTURE(level);
      CAPTURE(isSaved);
      const SampleDatabase shop(BackEnd::Sqlite, kPrices);
      KeptGoods report(shop);
      report.formGroupsOnServer();
      report.groupsFor("");
      CHECK(report.pages() == "6.00 12.00 8.00");
      shop.execute("ALTER TABLE goods RENAME TO gone");
      addHighest(report, level);
      // Skipped in the other case, so that the file is saved there without a failed read before
      // it.
      if (!isSaved) CHECK_THROWS(report.groupsFor(""));
      std::optional<KeptGoods> opened;
      if (isSaved) opened.emplace(report.save(FileFormat::Current));
      KeptGoods& shown = isSaved ? *opened : report;
      CHECK_THROWS(shown.groupsFor(""));
      removeLast(shown, level);
      shown.groupsFor("");
      CHECK(shown.pages() == "6.00 12.00 8.00");
      DialogScript::failures();  // The driver's own messages.
    }
  // Here the maximum is in the layout when the server forms the groups, so they carry it. Removing
  // it, reading, and adding it again must find the value still there.
  for (const uint16_t level : {0, 1}) {
    CAPTURE(level);  // of a total that they have, and that comes back
    const SampleDatabase shop(BackEnd::Sqlite, kPrices);
    KeptGoods report(shop);
    report.formGroupsOnServer();
    addHighest(report, level);
    report.groupsFor("");
    const std::string pages = report.pages();
    shop.execute("ALTER TABLE goods RENAME TO gone");
    removeLast(report, level);
    report.groupsFor("");
    addHighest(report, level);
    report.groupsFor("");
    CHECK(report.pages() == pages);
  }
}

TEST_CASE("Groups of a server are formed anew when the SQL expression that they add up says something else") {
  enum class Saved { Never, BeforeTheEdit, AfterTheEdit };
  const auto edit = [](KeptGoods& report, const char* text) {
    must(report.document().SubmitCommand(
        std::make_unique<EditSQLExpressionCommand>(report.document(), "Value", text)));
  };
  // Reads the sum of the expression for each shelf, so a change of its text shows in the numbers.
  const auto sumsIn = [](KeptGoods& report) {
    return report.LinkedReport::read({&report.summary(report.field("%Value"), 1)});
  };
  // The edit is made either in the report that has read the groups or in one opened from their
  // file. In the last case it is saved with the groups of the former text.
  for (const Saved saved : {Saved::Never, Saved::BeforeTheEdit, Saved::AfterTheEdit})
    for (const bool isGone : {false, true}) {
      CAPTURE(int(saved));
      CAPTURE(isGone);  // the table, when the expression has changed
      const SampleDatabase shop(BackEnd::Sqlite, kPrices);
      KeptGoods report(shop);
      RDSQLExpressionFieldDefinition* value = nullptr;
      must(report.fields().GetSQLExpressionField("Value", value));
      value->SetExpressionText("goods.price * 2");
      must(value->Check());
      report.definition().SetPerformGroupingOnServer(true);
      report.hideDetails(true);
      report.LinkedReport::show(report.summary(*value, 1), &report.footer(1));
      // The prices add up to 6, 12 and 8 by shelf, which the expression doubles.
      CHECK(sumsIn(report) == "1200 | 2400 | 1600 ");

      std::optional<KeptGoods> opened;
      if (saved == Saved::BeforeTheEdit) opened.emplace(report.save(FileFormat::Current));
      if (isGone) shop.execute("ALTER TABLE goods RENAME TO gone");
      edit(opened ? *opened : report, "goods.price * 3");
      if (saved == Saved::AfterTheEdit) opened.emplace(report.save(FileFormat::Current));
      KeptGoods& shown = opened ? *opened : report;
      if (isGone) {
        // The sums of the former text are still held but say something else now. With the table
        // away the report must throw and not show 1200 for shelf 10.
        CHECK_THROWS(sumsIn(shown));
        shop.execute("ALTER TABLE gone RENAME TO goods");
      }
      // Three times 6, 12 and 8. If the groups had been taken over in spite of the edit, the
      // doubled sums would still stand here.
      CHECK(sumsIn(shown) == "1800 | 3600 | 2400 ");
      DialogScript::failures();  // The driver's own messages.
    }
}

// Groups of a server, for a selection that may name the formula "Dear".
static std::string formDearGroups(KeptGoods& report, const char* selection) {
  report.formGroupsOnServer();
  // The formula is there in all cases, also when the selection does not name it. So the cases
  // differ only by the selection.
  report.addFormula("Dear", "{goods.price} > 5");
  return report.groupsFor(selection);
}

TEST_CASE("Groups of a server stay when their table gets another name") {
  // The selection names no table, names it directly, or names it only through a formula. In the
  // last two the new name has to be followed to recognise the groups as fitting.
  for (const char* selection : {"", "{goods.price} > 5", "{@Dear}"}) {
    CAPTURE(selection);
    const SampleDatabase shop(BackEnd::Sqlite, kPrices);
    KeptGoods report(shop);
    const std::string groups = formDearGroups(report, selection);
    // The table stays but is empty, so a read would succeed and bring no groups. That makes a
    // needless read show up as a wrong result.
    shop.execute("DELETE FROM goods");
    must(report.definition().GetDatabaseDefinition().SetTableAlias(0, "wares"));
    // Does not use groupsFor, which would set a selection with the former name and ask for a field
    // by it.
    CHECK(report.LinkedReport::read({&report.field("wares.shelf")}) == groups);
  }
}

TEST_CASE("Groups of a server stay when the formula that selects them gets another name, and its own again") {
  // The second selection writes the name in another case. It must be followed through the renaming
  // just as the exact one.
  for (const char* selection : {"{@Dear}", "{@dear}"}) {
    CAPTURE(selection);
    const SampleDatabase shop(BackEnd::Sqlite, kPrices);
    KeptGoods report(shop);
    const std::string groups = formDearGroups(report, selection);
    KeptGoods opened(report.save(FileFormat::Current));
    shop.execute("DELETE FROM goods");
    for (KeptGoods* each : {&report, &opened}) {
      RDReportDocument& document = each->document();
      must(document.SubmitCommand(std::make_unique<RenameFormulaCommand>(document, "Dear", "Costly")));
      // Reads without setting the selection, because its text has to follow the new name by
      // itself.
      CHECK(each->LinkedReport::read({&each->field("goods.shelf")}) == groups);
      // Undo brings the former name back, and the groups must be recognised once more, still
      // without a row in the table.
      must(document.Undo());
      CHECK(each->LinkedReport::read({&each->field("goods.shelf")}) == groups);
    }
  }
}

// It compiles then, and lets go of the total that its text had before.
TEST_CASE("A field or table takes a name that a faulty formula already has, where a server forms groups") {
  for (const bool isTable : {false, true}) {
    CAPTURE(isTable);
    const SampleDatabase shop(BackEnd::Sqlite, kPrices);
    KeptGoods report(shop);
    report.formGroupsOnServer();
    report.addFormula("One", "1");
    // The formula contains a total by shelf, which the server's groups therefore have to supply at
    // first.
    RDFormulaFieldDefinition& shown = report.addFormula("Shown", "Maximum ({goods.price}, {goods.shelf})");
    report.LinkedReport::show(shown, &report.footer(1));
    const std::string groups = report.groupsFor("");
    RDReportDocument& document = report.document();
    // Names a table or formula that does not exist yet, so it cannot compile until the renaming
    // below gives something that name.
    const FormulaText early{isTable ? "{wares.shelf} + 1" : "{@Single} + 1", FLSyntax::Vantrel};
    must(document.SubmitCommand(std::make_unique<EditFormulaCommand>(document, shown, early)));
    CHECK_FALSE(shown.IsCompiled());
    if (isTable)
      must(report.definition().GetDatabaseDefinition().SetTableAlias(0, "wares"));
    else
      must(document.SubmitCommand(std::make_unique<RenameFormulaCommand>(document, "One", "Single")));
    // The renaming alone compiles it, without another edit. The new text wants no total, so the
    // groups that are held contain all it needs.
    CHECK(shown.IsCompiled());
    CHECK(report.LinkedReport::read({&report.field(isTable ? "wares.shelf" : "goods.shelf")}) == groups);
  }
}

TEST_CASE("Records stay when the table that an SQL expression names gets another name") {
  const SampleDatabase shop(BackEnd::Sqlite, kPrices);
  KeptGoods report(shop);
  RDSQLExpressionFieldDefinition* twice = nullptr;
  must(report.fields().GetSQLExpressionField("Twice", twice));
  // The text is SQL with the table's name in it. Held records must stay valid when the alias
  // changes, although the name in that text is another one then.
  twice->SetExpressionText("goods.price * 2");
  report.LinkedReport::show(*twice);
  const std::string records = report.read();
  KeptGoods opened(report.save(FileFormat::Current));
  // A new read would find no rows, so equal texts show that the records were kept.
  shop.execute("DELETE FROM goods");
  for (KeptGoods* each : {&report, &opened}) {
    must(each->definition().GetDatabaseDefinition().SetTableAlias(0, "wares"));
    CHECK(each->LinkedReport::read({&each->field("wares.id")}) == records);
  }
}

TEST_CASE("Groups of a server serve without their database, also while a client handles events") {
  const SampleDatabase shop(BackEnd::Sqlite, kBoxes);
  KeptGoods report(shop);
  report.formGroupsOnServer();
  const std::string groups = report.groupsFor("");
  KeptGoods opened(report.save(FileFormat::Current));
  shop.execute("ALTER TABLE goods RENAME TO gone");
  for (KeptGoods* each : {&report, &opened}) {
    // The handler does nothing, but it is registered while the reads below run. It stays so as
    // long as this object lives, to the end of the loop body.
    const auto listening = handleOf<client::Report>(each->document()).onBeforeFormatPage([](int32_t) {});
    for (int attempt = 0; attempt < 2; ++attempt) {
      CHECK(each->groupsFor("") == groups);
      // The id is no column of the groups, so this wish fails. The second round shows that the
      // failure has left the groups usable.
      CHECK_THROWS(each->groupsFor("{goods.id} > 1"));
    }
  }
  DialogScript::failures();  // The driver's own messages.
}

TEST_CASE("A handler prints hidden details also where only a server's groups have been read") {
  static constexpr char kGroups[] = "6.00 12.00 8.00";
  // With the details shown, shelf 10 prints id 2 and the sum 6, shelf 20 ids 1 and 3 and 12, shelf
  // 30 id 4 and 8. If the table is away, the message of the failed print is expected instead.
  const struct {
    bool shows, isAway;  // the details, and the table
    std::string printed;
  } cases[] = {{true, false, "2.00 6.00 1.00 3.00 12.00 4.00 8.00"},
               {true, true, "The table \"goods\" does not exist."},
               {false, false, kGroups},
               {false, true, kGroups}};
  for (const auto& c : cases) {
    CAPTURE(c.shows);
    CAPTURE(c.isAway);
    const SampleDatabase shop(BackEnd::Sqlite, kPrices);
    KeptGoods report(shop);
    report.formGroupsOnServer();
    // The details are not hidden here but suppressed through their section, which a handler can
    // lift again while a page is made.
    report.hideDetails(false);
    const client::Report client = handleOf<client::Report>(report.document());
    const client::Section details = client.Sections()["D"];
    details.setSuppress(true);
    client.setDisplayProgressDialog(false);
    const std::string path = report.folder / "goods.pdf";
    client.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", path);
    // Returns the message if printing fails, or else the words of all pages in one line. A case
    // can thus expect either as a plain text.
    const auto print = [&] {
      const std::string failure = failureOf([&] { client.PrintOut(false); });
      if (!failure.empty()) return failure;
      std::string words;
      for (const auto& page : linesOfPdf(path))
        for (const std::string& line : page) words += (words.empty() ? "" : " ") + line;
      return words;
    };
    client.ReadRecords();
    // Makes sure that only groups were read. If the records were there already, the handler would
    // have nothing to ask the database for.
    REQUIRE(report.definition().GetDatabaseDefinition().DeliversGroups());
    if (c.isAway) shop.execute("ALTER TABLE goods RENAME TO gone");
    {
      // Runs when the details are formatted, which is after the groups were read. Only then does
      // it turn out whether the records are needed.
      const auto listening = details.onFormat([&](const client::Object&) { details.setSuppress(!c.shows); });
      for (int attempt = 0; attempt < 2; ++attempt) CHECK(print() == c.printed);
    }
    // The handler went with the end of the block above. What it set must not last, so the groups
    // alone are printed, even with the table away.
    CHECK(print() == kGroups);
    DialogScript::failures();  // The driver's own messages.
  }
}

TEST_CASE("Sheets of a server's groups need no values of hidden details that would stay out when blank") {
  const SampleDatabase shop(BackEnd::Sqlite, kPrices);
  KeptGoods report(shop);
  report.formGroupsOnServer();
  const client::Report client = handleOf<client::Report>(report.document());
  const client::Section details = client.Sections()["D"];
  details.setSuppressIfBlank(true);
  client.setDisplayProgressDialog(false);
  client.ReadRecords();
  REQUIRE(report.definition().GetDatabaseDefinition().DeliversGroups());
  // Any attempt to fetch values for the details would now fail and come back as a text from
  // failureOf.
  shop.execute("ALTER TABLE goods RENAME TO gone");
  // An empty handler is enough to make the export consider the details, though it never shows
  // them.
  const auto listening = details.onFormat([](const client::Object&) {});
  for (const VRExportFormatType format : {vrEFTExcel80, vrEFTExcel80Tabular})
    CHECK(failureOf([&] { exportTo(client, format, report.folder / "goods.xls"); }) == "");
}

TEST_CASE("Distinct records are read anew without a column that is not used any more") {
  const SampleDatabase shop(BackEnd::Sqlite, kBoxes);
  LinkedReport report;
  addTable(report.tables, shop, "goods");
  // The database leaves out equal rows, so the result depends on which columns are asked for.
  report.database().options().selectDistinct = true;
  RDFieldDefinition& box = report.show("goods.box");
  report.sortBy("goods.box");
  for (int attempt = 0; attempt < 2; ++attempt) {
    report.select("{goods.id} > 0");
    // The selection needs the id, and with it the four rows all differ, so each box comes twice.
    // Without it only the boxes 1 and 2 are left as distinct values.
    CHECK(report.read({&box}) == "100 100 200 200 ");
    report.select("");
    CHECK(report.read({&box}) == "100 200 ");
    // Reads once more with nothing changed, where the same two rows must come.
    CHECK(report.read({&box}) == "100 200 ");
  }

  // The totals of the latest run still know a total that has gone.
  report.addFormula("Twice", "{goods.id} * 2");
  // The count needs the id, directly or through the formula. That again makes four distinct rows
  // until the total is removed.
  for (const char* totalled : {"goods.id", "@Twice"}) {
    CAPTURE(std::string(totalled));
    RDSection& footer = report.footer(0);
    report.show(report.summary(report.field(totalled), 0, vrSTCount), &footer);
    CHECK(report.read({&box}) == "100 100 200 200 ");
    must(RemoveObject(report.definition(), *footer.GetObjects()[0]));
    CHECK(report.read({&box}) == "100 200 ");
  }
}

TEST_CASE("A column that a server fails to read is asked for no more once the report has lost it") {
  // Leaves only id 1, for which the expression below still has a value.
  constexpr const char* kSome = "{goods.id} < 2";
  for (BackEnd backEnd : kBackEnds)
    for (const char* shown : {"%Ratio", "@Twice", "goods.price"})
      for (const bool hasSome : {false, true}) {
        CAPTURE(int(backEnd));
        CAPTURE(std::string(shown));
        CAPTURE(hasSome);  // records that were read before, with the column
        const SampleDatabase shop(backEnd, kPrices);
        LinkedReport report;
        addTable(report.tables, shop, "goods");
        RDFieldDefinition& id = report.show("goods.id");
        // Id 1 gives 1 / -1, and id 2 divides by zero. For SQLite, id 1 gives
        // -9223372036854775807, whose absolute value still fits into 64 bits, while id 2 gives one
        // less, whose absolute value does not.
        RDSQLExpressionFieldDefinition* ratio = nullptr;
        must(report.fields().GetSQLExpressionField("Ratio", ratio));
        // For the second record this is too much for the one, and a division by zero for the other.
        ratio->SetExpressionText(backEnd == BackEnd::Sqlite ? "abs(-9223372036854775807 + 1 - goods.id)"
                                                            : "1 / (goods.id - 2)");
        // The check passes, so the failure comes only when the second record is read.
        must(ratio->Check());
        report.addFormula("Twice", "{%Ratio} * 2");
        RDSection& footer = report.footer(0);
        report.show(report.field(shown), &footer);
        report.select(kSome);
        if (hasSome) CHECK(report.read({&id}) == "100 ");
        // The price itself causes no failure, so here the column is renamed and the query that
        // asks for it fails.
        if (shown == std::string("goods.price"))
          shop.execute("ALTER TABLE goods RENAME COLUMN price TO cost");
        report.select("");
        CHECK_THROWS(report.read({&id}));
        // With this object the last use of the failing column is gone, directly or through
        // "Twice". Later queries must leave it out.
        must(RemoveObject(report.definition(), *footer.GetObjects()[0]));

        shop.execute("ALTER TABLE goods RENAME TO gone");
        // This failure has another cause, the missing table. It must not wipe out the record that
        // was read for kSome, which the next step asks for.
        CHECK_THROWS(report.read({&id}));
        if (hasSome) {
          report.select(kSome);
          CHECK(report.read({&id}) == "100 ");
          report.select("");
        }
        shop.execute("ALTER TABLE gone RENAME TO goods");
        // All four records arrive, which is only possible if the failing column is not asked for.
        CHECK(report.read({&id}) == "100 200 300 400 ");
        DialogScript::failures();  // The driver's own messages.
      }
}

TEST_CASE("A server forms its groups anew when letter case counts otherwise") {
  // When case is ignored, "chile" and "Chile" fall into one group. Otherwise they are two, so
  // groups read under one rule are wrong under the other.
  const std::string one = "- | Åland | Chile | Peru | Sweden ",
                    two = "- | Åland | chile | Chile | Peru | Sweden ";
  for (const BackEnd backEnd : {BackEnd::Sqlite, BackEnd::Postgres})
    for (const bool savesBetween : {false, true}) {
      CAPTURE(savesBetween);
      const TestFolder folder;
      LinkedReport report;
      addTable(report.tables, goodsOn(backEnd), "goods");
      report.definition().SetPerformGroupingOnServer(true);
      report.addGroup(report.field("goods.country"));
      report.details().GetArea()->GetOptions().edit().hideForDrillDown = true;
      report.show(report.summary(report.field("goods.id"), 1, vrSTCount), &report.footer(1));
      // Goes there and back, so the groups must change with both turns and not only with the
      // first.
      for (const bool ignoresCase : {true, false, true}) {
        report.definition().SetCaseInsensitiveCompare(ignoresCase);
        // Saves between the change and the read, while the groups that are held still follow the
        // former rule.
        if (savesBetween) must(report.document().SaveToFile(folder / "between.rpt", true));
        CHECK(report.read({&report.field("goods.country")}) == (ignoresCase ? one : two));
      }
    }
}

TEST_CASE("Groups of a server serve again when letter case counts as it did for them, also from a file") {
  enum class Saved { Never, BeforeTheChange, AfterTheChange };
  // Letter case matters in two ways: by the text that forms the groups, or by one that only the
  // selection compares.
  constexpr struct {
    const char *group, *selection;
  } kRestOnTexts[] = {{"goods.country", ""}, {"goods.shelf", "{goods.country} = 'Chile'"}};
  const auto countsIn = [](KeptGoods& report) {
    return report.LinkedReport::read({&report.summary(report.field("goods.id"), 1, vrSTCount)});
  };
  const auto ignoreCase = [](KeptGoods& report, bool ignores) {
    report.definition().SetCaseInsensitiveCompare(ignores);
  };
  for (const BackEnd backEnd : {BackEnd::Sqlite, BackEnd::Postgres}) {
    // By country, the counts are 3 and 1 when case is ignored, otherwise 1, 2 and 1. By shelf with
    // the selection for 'Chile', they are 2 and 1, or just 1 for shelf 10.
    const SampleDatabase shop(backEnd, R"(
      CREATE TABLE goods(id int, shelf int, country varchar(20));
      INSERT INTO goods VALUES (1, 10, 'Chile'), (2, 10, 'chile'), (3, 10, 'Peru'), (4, 20, 'chile');)");
    for (const auto& design : kRestOnTexts)
      for (const Saved saved : {Saved::Never, Saved::BeforeTheChange, Saved::AfterTheChange})
        for (const bool ignored : {true, false}) {
          CAPTURE(int(backEnd));
          CAPTURE(&design - kRestOnTexts);
          CAPTURE(int(saved));
          CAPTURE(ignored);  // when the groups were formed
          KeptGoods report(shop), other(shop);
          for (KeptGoods* each : {&report, &other}) {
            // Gives the first report the setting of this case and the other one the opposite, so
            // that both results are known before the table goes.
            ignoreCase(*each, (each == &report) == ignored);
            each->definition().SetPerformGroupingOnServer(true);
            each->definition().GetGroupAreaPair(0)->SetGroupCondition(
                RDGroupOptions(&each->field(design.group)));
            each->select(design.selection);
            each->hideDetails(true);
            each->LinkedReport::show(each->summary(each->field("goods.id"), 1, vrSTCount), &each->footer(1));
          }
          const std::string before = countsIn(report), after = countsIn(other);
          // Makes sure that the setting changes the counts at all, since the checks below would
          // prove nothing otherwise.
          CHECK(before != after);

          std::optional<KeptGoods> opened;
          if (saved == Saved::BeforeTheChange) opened.emplace(report.save(FileFormat::Current));
          shop.execute("ALTER TABLE goods RENAME TO gone");
          // Changes the setting in the report that will be shown, or, for the last case, in the
          // one that is saved right after.
          ignoreCase(opened ? *opened : report, !ignored);
          if (saved == Saved::AfterTheChange) opened.emplace(report.save(FileFormat::Current));
          KeptGoods& shown = opened ? *opened : report;
          // With the changed setting the read throws, and with the former one the same groups
          // serve. The round ends with the changed setting, from which both the next round and the
          // final read start.
          for (int attempt = 0; attempt < 2; ++attempt) {
            CHECK_THROWS(countsIn(shown));
            ignoreCase(shown, ignored);
            CHECK(countsIn(shown) == before);
            ignoreCase(shown, !ignored);
          }
          shop.execute("ALTER TABLE gone RENAME TO goods");
          // With the table back the groups are formed by the changed setting and match those of
          // the report that had it from the start.
          CHECK(countsIn(shown) == after);
          DialogScript::failures();  // The driver's own messages.
        }
  }
}
