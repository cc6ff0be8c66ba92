/*
 * Checks how a reader goes through the records of a report: its three record slots, the groups it
 * enters and leaves, skipping, totals, page values, and opening again at a saved position. The
 * fixture supplies seven orders with Ids 1 to 7, and its helpers walk a reader to the end and join
 * one text for each record with spaces, "-" standing for null. A new reader is opened for most
 * walks, because a reader only moves forward until it is opened again.
 */
#include "report/sources/record_reader.h"

#include <set>

#include "engine/datasources/orders.h"
#include "report/definition/record_copy.h"
#include "report/sources/data_source_manager.h"

using namespace vr;
using enum RecordSlot;

TEST_CASE_FIXTURE(Orders, "A reader has the previous, the current and the next record at hand") {
  RDFieldDefinition &amount = show("O.Amount"), &note = show("O.Note"), &country = show("O.Country");
  CHECK(column(amount) == "10 2 3 4 - 50 7");
  CHECK(column(amount, Previous) == "- 10 2 3 4 - 50");
  CHECK(column(amount, Next) == "2 3 4 - 50 7 -");
  // The two spaces in a row enclose the third record's note, which is an empty text and not null.
  CHECK(column(note) == "rush -  - - - late");
  CHECK(column(country) == "Chile Peru Chile Chile Peru Åland Chile");  // five characters, in six bytes
  CHECK(
      walk(*open(), [](DSRecordReader& r) -> std::string {
        // GetRecordNumber counts from 0, so the second record says 1, whereas the record number
        // field below starts at 1.
        return r.IsFirstRecord() ? "first" : r.IsLastRecord() ? "last" : std::to_string(r.GetRecordNumber());
      }) == "first 1 2 3 4 5 last");

  auto sameAsPrevious = [&](RDFieldDefinition& field) {
    return walk(*open(), [&](DSRecordReader& reader) {
      bool same = true;
      must(reader.IsSameAsPrevious(field, same));
      return std::to_string(same);
    });
  };
  CHECK(sameAsPrevious(country) == "0 0 0 1 0 0 0");
  CHECK(sameAsPrevious(note) == "0 0 0 0 1 1 0");  // null is the same as null, but not as an empty text

  auto reader = open();
  std::optional<DSRecordReader::NamedValue> named;
  // Takes Peru from the second record while the first is current. Three reads later the value must
  // still be Peru, so it cannot depend on a record that has been moved on.
  must(reader->GetNamedValue(country, Next, named));
  must(reader->ReadNextForPage());
  must(reader->ReadNextForPage());
  must(reader->ReadNextForPage());
  CHECK(named.value().name == "O.Country");
  CHECK(named->value->IsEqualValue(DSFieldDataValue(&country, "Peru")));
  // The fourth record's note is null, which empties the optional instead of leaving the country in
  // it.
  must(reader->GetNamedValue(note, Current, named));
  CHECK_FALSE(named);
}

// In an outline the number before a bracket is the outermost level that starts there, and the one
// after it the outermost level that ends: 0 is the report, 1 the country, 2 the city. So "1(1 4)2
// 2(3 7)1" is Chile with two cities, Ids 1 and 4, then 3 and 7.
TEST_CASE("Groups start and end with the records that are read") {
  const struct {
    const char* groupSelection;
    // A skip level leaves just the first and last record of each group at that level. For 1 Chile
    // shrinks from 1, 4, 3, 7 to 1 and 7; for 0 only the report's first and last record remain.
    SkipLevel skip;
    const char *outline, *recordNumbers;
  } cases[] = {
      {"", {}, "0(6)1 1(1 4)2 2(3 7)1 1(2 5)0", "1 2 3 4 5 6 7"},
      {"", 2, "0(6)1 1(1 4)2 2(3 7)1 1(2 5)0", "1 2 3 4 5 6 7"},  // no group has more than a first and a last
      {"", 1, "0(6)1 1(1 7)1 1(2 5)0", "1 2 5 6 7"},
      {"", 0, "0(6)1 1(5)0", "1 7"},
      {"Sum({O.Amount}, {O.Country}) < 50", {}, "0(1 4)2 2(3 7)1 1(2 5)0", "1 2 3 4 5 6"},
      {"Sum({O.Amount}, {O.Country}) < 50", 1, "0(1 7)1 1(2 5)0", "2 5 6 7"},
      {"Sum({O.Amount}, {O.City}) <> 10", {}, "0(6)1 1(1 4)1 1(2 5)0", "1 2 3 4 5"},  // Chile ends earlier
      {"Sum({O.Amount}, {O.City}) <> 14", {}, "0(6)1 1(3 7)1 1(2 5)0", "1 2 3 4 5"},  // and starts later
      {"Sum({O.Amount}, {O.City}) = 14", {}, "0(1 4)0", "1 2"},
      {"Sum({O.Amount}) < 0", {}, "", ""},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    Orders orders;
    orders.groupByCountryAndCity();
    // Record numbers are counted after this selection: without Åland, whose total is 50, the
    // numbers run from 1 to 6. Skipping does not renumber, so gaps such as "1 2 5" appear.
    orders.selectGroups(c.groupSelection);
    RDFieldDefinition& number = orders.show(vrSVTRecordNumber);
    CHECK(orders.outline(c.skip) == c.outline);
    CHECK(orders.column(number, Current, c.skip) == c.recordNumbers);
    CHECK(orders.open()->HasNoRecords() == !*c.outline);
  }
}

TEST_CASE_FIXTURE(Orders, "A record may ask for a skip, which pages do not heed") {
  groupByCountryAndCity();
  for (bool forPage : {false, true}) {
    auto reader = open();
    // The request sits on Id 1, which the first read makes current. The second read then jumps to
    // Id 7, Chile's last record, or with ReadNextForPage goes on to Id 4.
    reader->GetRecord(Next)->skipLevel = 1;
    for (int i = 0; i < 2; ++i) must(forPage ? reader->ReadNextForPage() : reader->ReadNext());
    CHECK(marks(*reader) == (forPage ? "4)2" : "7)1"));
    CHECK(reader->GetRecord()->skipped == !forPage);
  }
}

TEST_CASE_FIXTURE(Orders, "Totals, names and numbers are those of the record's own groups") {
  groupByCountryAndCity();
  RDFieldDefinition &all = showTotal(0), &ofCountry = showTotal(1), &ofCity = showTotal(2);
  RDFieldDefinition& groupNumber = show(vrSVTGroupNumber);
  RDGroupNameFieldDefinition* name = nullptr;
  must(fields().GetGroupNameField(GroupOwner::Report, 1, name));
  show(*name);
  CHECK(column(all) == "76 76 76 76 76 76 76");
  CHECK(column(ofCountry) == "50 24 24 24 24 2 2");
  CHECK(column(ofCity) == "50 14 14 10 10 2 2");
  CHECK(column(ofCity, Next) == "14 14 10 10 2 2 -");
  // With a skip the records are 6, 1, 7, 2 and 5. The total must change from 14 to 10 between 1
  // and 7, although the first record of the second city was never read.
  CHECK(column(ofCity, Current, 1) == "50 14 10 2 2");  // the jump has left Arica
  CHECK(column(*name) == "Jomala Arica Arica Talca Talca Lima Lima");
  CHECK(column(groupNumber) == "1 2 2 3 3 4 4");

  auto reader = open();
  // Records are counted from 0 here, so Chile covers 1 to 4. A level deeper than the groups, or a
  // record past the end, gives the same number back.
  CHECK(reader->GetFirstRecordOfGroup(3, 1) == 1);
  CHECK(reader->GetLastRecordOfGroup(1, 1) == 4);
  CHECK(reader->GetLastRecordOfGroup(1, 0) == 6);
  CHECK(reader->GetLastRecordOfGroup(1, 9) == 1);
  CHECK(reader->GetFirstRecordOfGroup(70, 1) == 70);
}

TEST_CASE("A reader that is opened at a position goes on as the one that gave it") {
  for (SkipLevel skip : {SkipLevel(), SkipLevel(1)}) {
    Orders orders;
    orders.groupByCountryAndCity();
    orders.selectGroups("Sum({O.Amount}, {O.Country}) < 50");
    const std::array shown{&orders.show(vrSVTRecordNumber), &orders.show(vrSVTGroupNumber),
                           &orders.showTotal(2), &orders.show("O.Amount")};
    auto describe = [&](DSRecordReader& reader) {
      // Includes the previous record's amount, so a reader opened in the middle must have restored
      // the slot behind it as well.
      std::string all = orders.marks(reader) + "/" + Orders::text(reader, *shown[3], Previous);
      for (RDFieldDefinition* field : shown) all += "/" + Orders::text(reader, *field);
      return all;
    };
    std::string rest = Orders::walk(*orders.open(skip), describe, skip);
    for (auto first = orders.open(skip); !first->IsEndOfData(); must(first->ReadNext(nullptr, skip))) {
      RecordPosition position, again;
      first->GetPositionInfo(position);
      auto second = makeRef<DSRecordReader>(*orders.use);
      // The skip level is not taken from the position in this call; it is passed again, as in
      // every read of the walk.
      must(second->Open(position, nullptr, nullptr, skip));
      second->GetPositionInfo(again);
      CHECK(again == position);
      CHECK(Orders::walk(*second, describe, skip) == rest);
      // Drops the text of the record just left, up to its space, so `rest` is what a reader opened
      // at the next record should say.
      rest.erase(0, rest.find(' ') + 1);
    }
  }
}

TEST_CASE_FIXTURE(Orders, "No records are not one record") {
  RDFieldDefinition& total = showTotal(0);
  SUBCASE("none") {
    selectRecords("{O.Id} > 7");
    auto reader = open();
    CHECK((reader->HasNoRecords() && reader->IsEndOfData() && reader->IsLastRecord()));
    reader->MarkCurrentEndsAndStarts();
    CHECK(marks(*reader) == "0(-)0");
    // Without records a total is null and not zero.
    CHECK(text(*reader, total) == "-");
    CHECK(reader->ReadNext() == 0);
    CHECK(reader->IsEndOfData());
  }
  SUBCASE("one") {
    selectRecords("{O.Id} = 7");
    auto reader = open();
    CHECK((!reader->HasNoRecords() && reader->IsFirstRecord() && reader->IsLastRecord()));
    CHECK(marks(*reader) == "0(7)0");
    must(reader->ReadNext());
    CHECK((reader->IsEndOfData() && !reader->HasNoRecords()));
    // The end of data does not clear the reader: the total of the last record can still be read,
    // unlike in the case without records.
    CHECK(text(*reader, total) == "7");
  }
}

TEST_CASE_FIXTURE(Orders, "The numbers of a page hold for all its records") {
  RDFieldDefinition &pageNofM = show(vrSVTPageNofM), &count = show(vrSVTTotalPageCount);
  RDFieldDefinition& formula = show(addFormula("Folio", "PageNumber * 10 + {O.Id}"));
  auto reader = open();
  must(reader->SetPageCounts(DSRecordReader::kUnknownPageCount, 3));
  // While the page count is unknown the text leaves out the "of" part.
  CHECK(text(*reader, pageNofM) == "Page 3");
  must(reader->SetPageCounts(70000, 3));
  for (uint32_t page : {3, 4}) {
    must(reader->SetPageNumber(page));
    must(reader->EvaluateSectionFormulas(details()));
    // The record stays the same, Id 1, so the new page number alone has to change the formula: 31
    // on page 3 and 41 on page 4.
    CHECK(text(*reader, formula) == std::to_string(page * 10 + 1));
  }
  while (!reader->IsLastRecord()) must(reader->ReadNextForPage());
  std::string said;
  must(reader->GetFieldText(vrSVTPageNofM, said));
  // Still page 3, the number that came with SetPageCounts; SetPageNumber(4) reached only the
  // formula, which gives 4 * 10 + 7 = 47 for the last record.
  CHECK(said == "Page 3 of 70000");
  CHECK(text(*reader, count) == "70000");
  CHECK(text(*reader, formula) == "47");
  CHECK(reader->GetFieldText(99, said) == error::notSupported);

  must(reader->SetGroupNumber(5));  // nothing uses it
  CHECK(text(*reader, *fields().FindSpecialVarField(vrSVTGroupNumber)) == "-");
}

TEST_CASE_FIXTURE(Orders,
                  "A text that is stored in a record is cut at a character, and spares its neighbour") {
  RDFieldDefinition &country = show("O.Country"), &city = show("O.City");
  auto reader = open();
  must(reader->StoreFieldValue(country, "€€€€€€€€"));
  // A euro sign takes three bytes in UTF-8. Two of them fill the six bytes that Åland needs as
  // well, and a third must go entirely, not in part.
  CHECK(text(*reader, country) == "€€");
  CHECK(text(*reader, city) == "Arica");
  must(reader->StoreFieldValue(country, nullptr));
  CHECK(text(*reader, country) == "-");
}

TEST_CASE_FIXTURE(Orders, "Pages go through the records with three record objects") {
  std::set<DSRecordStore*> seen;
  walk(*open(), [&](DSRecordReader& reader) {
    // A slot can be empty at either end of the data, so only real records are counted.
    for (RecordSlot slot : {Previous, Current, Next})
      if (reader.GetRecord(slot)) seen.insert(reader.GetRecord(slot));
    return std::string();
  });
  CHECK(seen.size() == 3);
}

TEST_CASE_FIXTURE(Orders, "A page that is formatted again has the variables and values that it had") {
  // Each evaluation adds the record's Id to n, so printing a record twice would count it twice.
  RDFieldDefinition& tally = show(addFormula("Tally", "WhilePrintingRecords; NumberVar n := n + {O.Id}"));
  auto reader = open();
  auto print = [&](DSRecordReader& r) {
    must(r.EvaluateSectionFormulas(details()));
    return text(r, tally);
  };
  CHECK(print(*reader) == "1");
  must(reader->ReadNextForPage());
  CHECK(print(*reader) == "3");

  RecordPosition position;
  Ref<FLVariableValueSet> variables;
  // The position, the variables and the record copy are taken together after Id 2 was printed,
  // when the tally stands at 3; going back needs all three.
  reader->GetPositionInfo(position);
  must(reader->EvaluateVariables(variables, FLValueSetKind::Printing));
  const Ref<RecordCopy> copy = reader->SaveRecordCopy();
  must(reader->ReadNextForPage());
  CHECK(walk(*reader, print) == "6 10 15 21 28");

  must(reader->Open(position, variables.get()));
  // The position and variables alone do not bring back the printed text. The copy does, and
  // evaluating again instead would add 2 once more and show 5.
  reader->RestoreRecordCopy(*copy);
  CHECK(text(*reader, tally) == "3");
  must(reader->ReadNextForPage());
  CHECK(walk(*reader, print) == "6 10 15 21 28");
  CHECK(column(tally) == "1 3 6 10 15 21 28");  // from the start it begins anew
}

TEST_CASE_FIXTURE(Orders, "A reader keeps its data source, and survives its end") {
  RDFieldDefinition& amount = show("O.Amount");
  auto reader = open();
  const DataSourceWatch watch(use.get());
  // Gives up the fixture's own hold on the data source, leaving the reader as the one that keeps
  // it.
  use.Set(nullptr);
  REQUIRE(watch);
  SUBCASE("the last reader ends it") {
    reader = nullptr;
    CHECK_FALSE(watch);
  }
  SUBCASE("the manager ends it") {
    watch->GetDataSourceManager()->RemoveDataSource(*watch);
    // Once the manager has ended the source, the reader answers with null, asks to cancel, and
    // returns errors from ReadNext and Open.
    CHECK(text(*reader, amount) == "-");
    CHECK(reader->CheckCancel());
    CHECK(reader->ReadNext() == error::nextRecordNotRead);
    CHECK(reader->Open({}) == error::reportStartNotRead);
  }
}
