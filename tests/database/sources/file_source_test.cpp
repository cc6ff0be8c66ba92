/*
 * Takes file and directory table sources from their making in a catalog through saving, reading
 * back, opening and reading. The people tests use an xBase table on disk, while the others put
 * puppet drivers or sample descriptions in its place to see which paths, names and passwords are
 * offered. Where a file is found depends on the catalog's folder at that time, so several tests
 * move the catalog between making a source and opening it. Reading keeps one order: select the
 * fields, lay out the record, open the file, begin the reading, fetch.
 */
#include <filesystem>

#include "database/sources/source_fixture.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

struct PeopleSourceTest : SourceTest {
  std::unique_ptr<DBTableSource> people;

  // The catalog is put into first/ before the source is made, so that the table lies in data/ as
  // seen from it. describeByDriver fills the fields and indexes and leaves the file closed.
  PeopleSourceTest() {
    std::filesystem::create_directories(folder / "first/data");
    moveCatalogTo(folder / "first/");
    writeXBaseTable(folder / "first/data/people.dbf",
                    {"ID N(4,0); CITY C(10); NOTE M", {"1|Köln|one", "2|Bonn|two", "NULL|Köln|three"}});
    people = std::make_unique<DBFileTableSource>(tables(), fileSettings(folder / "first/data/people.dbf"));
    describeByDriver(*people);
  }
};

// A file driver that recognises what it is told to, and notes what it was offered.
struct OfferedFiles {
  std::string recognized, offers;
};
struct FilePuppet : OfferedFiles, ListedPuppet {
  FilePuppet() : ListedPuppet("x2btest", {1, 52}) {
    DEFINE_ENTRY(*this, file_entry, OpenDataFileIfRecognizedVer113,
                 [this](const char* path, DriverFlag, DriverFlag* known, DriverHandle* file, DriverFlag,
                        char**, DriverFlag, const char* server, const char* database, const char* user,
                        const char* password, DriverMessage) {
                   // Each offer leaves five texts with a bar behind each, and an absent one leaves
                   // just its bar: a file offered with a password alone gives the path, four bars,
                   // the password and a bar.
                   for (const char* text : {path, server, database, user, password})
                     offers += driverText(text) + "|";
                   *known = path == recognized;
                   *file = 7;
                 });
  }
};

}  // namespace

TEST_CASE_FIXTURE(PeopleSourceTest, "A file source is saved, moved with its catalog and read") {
  // Saved while the catalog is still in first/. After the renaming nothing lies under the old
  // path, so the source that is read back can find its table just by way of data/ from the
  // catalog's new place.
  const std::string bytes = storedBytesOf(*people);
  std::filesystem::rename(folder / "first", folder / "second");
  moveCatalogTo(folder / "second/");
  std::unique_ptr<DBTableSource> moved;
  REQUIRE(readSource(bytes, moved) == 0);
  CHECK(moved->GetID() == people->GetID());
  CHECK(moved->GetField(1).GetQualifiedName() == "people.CITY");

  selectAll(*moved);
  CHECK(currentRow(*moved) == "-|-|-|");
  REQUIRE(moved->OpenDataFile() == 0);
  REQUIRE(moved->InitDataFileForReading(moved->BuildDataFileInfo(), nullptr, {}) == 0);
  uint32_t count = 0;
  CHECK(moved->NRecurringRecordsToRead(count) == 0);
  CHECK(count == 3);
  CHECK(remainingRows(*moved) == "1|Köln|one| 2|Bonn|two| -|Köln|three| ");
  // The end of the rows does not clear the record: the third row, with its null ID, stays the
  // current one.
  CHECK(currentRow(*moved) == "-|Köln|three|");
  CHECK(moved->TermDataFileForReading() == 0);
  CHECK(moved->CloseDataFile() == 0);

  bool got = true;
  CHECK(moved->ReadNextRecord(got) == error::notSupported);
  CHECK(moved->CloseDataFile() == error::notSupported);
  // The table still lies in second/, but neither the catalog's new folder nor the first one leads
  // there.
  moveCatalogTo(folder / "third/");
  CHECK(moved->TestOpen() == error::databaseFileNotFound);
}

TEST_CASE_FIXTURE(PeopleSourceTest, "A memo or a blob that cannot be fetched is a failure") {
  const std::vector slot(people->FindFieldByName("NOTE")->GetPhysFieldInfo().length, std::byte(1));
  REQUIRE(people->OpenDataFile() == 0);
  std::string contents;
  for (const FieldType type : {FieldType::PersistentMemo, FieldType::Blob}) {
    expectBox("does not fit the table");  // No reading has begun.
    CHECK(people->FetchMemoField(slot.data(), type, contents) != 0);
  }
}

TEST_CASE_FIXTURE(PeopleSourceTest, "A look-up keeps its last match, and without any leaves nulls") {
  DBTableField& city = *people->FindFieldByName("CITY");
  // ID goes into the flat record and CITY into the second one, which holds the key of the match.
  // Each record has a layout of its own, and both are laid out before the reading begins.
  people->SelectFlatField(people->GetField(0));
  people->SelectSecondField(city);
  REQUIRE(people->LayoutFlatRecord() == 0);
  REQUIRE(people->LayoutSecondRecord() == 0);
  const TableDescription table = people->BuildDataFileInfo();
  TableIndexes indexes = people->BuildIndexInfo();
  const DBTableIndex& byCity = *people->FindIndexByKeyNames("city");
  indexes.chosen = {*people->FindIndex(byCity)};
  REQUIRE(people->OpenDataFileAndIndexChoice(table, indexes) == 0);
  REQUIRE(people->InitDataFileAndIndexForReading(table, indexes, {uint16_t(byCity.GetKeyLength())}) == 0);

  // The steps build on each other. Köln is found in row 1, then in row 3, whose ID is null, then
  // no more, and row 3 stays. Wien starts a new look-up without a match, which clears the record:
  // its row looks like that of the null ID, and the empty key tells the two apart.
  const struct {
    std::string key;
    bool first, got;
    const char *row, *keyRead;
  } steps[] = {
      {"Köln", true, true, "1|", "Köln"},   {"Köln", false, true, "-|", "Köln"},
      {"Köln", false, false, "-|", "Köln"}, {"Bonn", true, true, "2|", "Bonn"},
      {"Bonn", false, false, "2|", "Bonn"}, {"Wien", true, false, "-|", ""},
  };
  for (auto step : steps) {
    CAPTURE(step.key);
    step.key.resize(byCity.GetKeyLength());
    const DriverFlag null = 0;
    bool got = false;
    REQUIRE(people->LookupMatchingRecurringRecord(
                {std::as_bytes(std::span(step.key)).data(), &null, 1, step.first}, got) == 0);
    CHECK(got == step.got);
    CHECK(currentRow(*people) == step.row);
    std::vector<std::byte> key(byCity.GetKeyLength());
    uint16_t length = 0;
    CHECK(city.GetSecondValue(key, length) == 0);
    CHECK(valueText(key.data()) == step.keyRead);
  }
}

TEST_CASE_FIXTURE(PeopleSourceTest, "One field is read alone, whatever else is selected") {
  // All three fields are laid out, yet valuesOf runs a pass of its own for the one field and
  // closes the file behind it.
  selectAll(*people);
  CHECK(valuesOf(people->GetField(0)) == "1 2 - ");
  CHECK(valuesOf(people->GetField(2)) == "one two three ");
  CHECK_FALSE(people->IsOpen());
}

TEST_CASE_FIXTURE(PeopleSourceTest, "A value is given only where there is room, and a place for it") {
  DBTableField& id = people->GetField(0);
  std::byte buffer[8];
  uint16_t length = 1;
  const std::byte* pointer = buffer;
  CHECK(id.GetValue(buffer, length) == 0);
  CHECK(length == 0);
  CHECK(id.GetValue(std::span(buffer).first(7), length) == error::notSupported);
  CHECK(id.GetValuePointer(pointer) == error::fileNotOpenedAt);
  people->SelectFlatField(id);
  CHECK(id.GetValue(buffer, length) == error::notSupported);  // The record has not been laid out.

  id.GetPhysFieldInfo().length = 2;  // A damaged file might say so.
  CHECK(people->LayoutFlatRecord() == error::fileIntegrityError);
  CHECK(id.OpenForReading() == error::fileIntegrityError);
  // Now ID is too long rather than too short, and with CITY selected beside it the layout fails
  // with a code of its own.
  id.GetPhysFieldInfo().length = 0xFFFF;
  people->SelectFlatField(people->GetField(1));
  CHECK(people->LayoutFlatRecord() == error::fieldNotInRecord);
}

TEST_CASE_FIXTURE(PeopleSourceTest, "The indexes of an index file are added to those of the table") {
  const size_t before = people->GetIndexCount();
  CHECK(people->FetchIndexesFromDriver(folder / "missing.ndx") != 0);
  CHECK(people->GetIndexCount() == before);

  ListedPuppet puppet("x2btest", {1, 52});
  DEFINE_ENTRY(puppet, file_entry, OpenDataAndIndexFileIfRecogV113,
               [](const char*, const char*, DriverFlag* known, auto...) { *known = 1; });
  DEFINE_ENTRY(puppet, file_entry, FetchDataFileInfo,
               [](DriverHandle, DriverFlag, DataFileInfo** info, DriverMessage) {
                 *info = new TableBlock(sampleOrdersTable(), FieldLayout::Layout1);
               });
  DEFINE_ENTRY(puppet, file_entry, FreeDataFileInfo,
               [](DataFileInfo** info, DriverMessage) { freeDriverBlock(info); });
  DEFINE_ENTRY(puppet, file_entry, FetchDataFileIndexInfo,
               [](DriverHandle, const DataFileInfo*, IndexInfo** info, DriverMessage) {
                 *info = new IndexBlock(sampleOrdersIndexes());
               });
  DEFINE_ENTRY(puppet, file_entry, FreeDataFileIndexInfo,
               [](IndexInfo** info, DriverMessage) { freeDriverBlock(info); });
  DBFileTableSource orders(tables(), fileSettings("/data/orders.tst", "XQBTEST.DLL"));
  // Described without indexes, so those compared below come from the index file alone.
  REQUIRE(orders.SetFromDriverInfo(sampleOrdersTable(), {}) == 0);
  CHECK(orders.FetchIndexesFromDriver("/data/orders.idx") == 0);
  CHECK(orders.BuildIndexInfo() == sampleOrdersIndexes());
  CHECK(puppet.calls().ends_with("CloseDataFile"));
}

TEST_CASE_FIXTURE(SourceTest, "A file is sought from the catalog's folder first, then where it was") {
  FilePuppet puppet;
  moveCatalogTo("/old/");
  // Made beside the catalog in /old/, so the way from the catalog to the file is empty, and after
  // the move the file is sought directly in the catalog's new folder.
  DBFileTableSource source(tables(), fileSettings("/old/a.tst", "XQBTEST.DLL"));
  REQUIRE(source.SetLogOnInfo({.password = "secret"}) == 0);
  moveCatalogTo(folder / "");
  const std::string beside = folder / "a.tst";
  writeFile(beside, "");
  std::filesystem::create_directory(folder / "old");
  writeFile(folder / "old/a.tst", "");

  puppet.recognized = beside;
  CHECK(source.TestOpen() == 0);
  CHECK(std::exchange(puppet.offers, "") == beside + "||||secret|");

  moveCatalogTo(folder / "old/");
  // Set while the catalog stands in the same folder, so the way between them is empty once more.
  // When the catalog goes back, the a.tst beside it is offered first and refused, and then the one
  // in old/ is offered.
  source.SetFolder(folder / "old");
  CHECK(catalog->IsModified());
  moveCatalogTo(folder / "");
  puppet.recognized = folder / "old/a.tst";
  CHECK(source.TestOpen() == 0);
  CHECK(puppet.offers == beside + "||||secret|" + puppet.recognized + "||||secret|");
  puppet.recognized.clear();
  CHECK(source.OpenDataFile() == error::databaseFileNotFound);
}

TEST_CASE_FIXTURE(SourceTest, "A table is opened in its directory, wherever that lies now") {
  FilePuppet puppet;
  puppet.recognized = "sales/Orders";
  DBFileSourceSettings settings = fileSettings("sales/Orders", "XQBTEST.DLL");
  settings.locationPair = {"ann", "secret"};
  moveCatalogTo("/old/");
  DBDirectoryTableSource source(tables(), settings, "/old/data/shop.dir", "Mode=1;PWD=hidden", 5);
  REQUIRE(source.SetFromDriverInfo({}, {}) == 0);
  CHECK(source.GetTableName() == "sales/Orders");
  REQUIRE(source.OpenDataFile() == 0);
  CHECK(source.OpenDataFile() == 0);
  CHECK(std::exchange(puppet.offers, "") == "sales/Orders|/old/data/shop.dir|Mode=1;PWD=hidden|ann|secret|");

  // The copy knows data/ as the way from the catalog, but neither password: that of the connection
  // string and that of the user are both missing from its offer.
  const std::unique_ptr<DBTableSource> copy = savedAndRead(source);
  moveCatalogTo(folder / "");
  std::filesystem::create_directory(folder / "data");
  writeFile(folder / "data/shop.dir", "");
  CHECK(copy->TestOpen() == 0);
  CHECK(puppet.offers == "sales/Orders|" + folder / "data/shop.dir" + "|Mode=1|ann||");

  const std::unique_ptr<DBTableSource> clone = source.Clone(0);
  CHECK(clone->GetLocation().fileName == "sales/Orders");
  CHECK(dynamic_cast<DBDirectoryTableSource&>(*clone).GetDirValue() == 5);
}

TEST_CASE_FIXTURE(SourceTest, "Indexes are found by their key names, and lose a field that goes") {
  DBFileTableSource source(tables(), fileSettings("/data/orders.dbf"));
  REQUIRE(source.SetFromDriverInfo(sampleOrdersTable(), sampleOrdersIndexes()) == 0);
  DBTableIndex& bySize = source.GetIndex(0);
  CHECK(bySize.GetDescription() == "Größe, ID");
  CHECK(bySize.GetKeyLength() == 35);
  CHECK(source.GetIndex(1).GetDescription() == "UPPER(NAME)");
  CHECK(source.GetIndex(1).GetKeyLength() == 20);
  CHECK(source.FindIndexByKeyNames("id, größe") == &bySize);
  // A part of the keys, a key named twice, a blank before the comma and an empty list find
  // nothing, whereas another order or case of the names does no harm.
  for (const char* other : {"ID", "ID,ID", "ID ,Größe", ""})
    CHECK(source.FindIndexByKeyNames(other) == nullptr);

  std::unique_ptr<DBTableField> id = source.RemoveField(source.GetField(0));
  // The remaining key moves from place 1 to 0. The index is no longer unique, since pairs without
  // repeats may well repeat in one of their columns.
  CHECK(bySize.Describe().keyFields == std::vector<uint16_t>{0});
  CHECK_FALSE(bySize.Describe().unique);
  CHECK(source.RemoveField(*id) == nullptr);
  CHECK(source.InsertField(std::move(id), 9) == 1);
  CHECK(source.LoadFieldsAndIndexes() == 0);

  DBFileTableSource scratch(tables(), fileSettings("/data/orders.dbf"), DBTableSource::kScratchId);
  const uint32_t lastId = catalog->NextId();
  // The table has two fields, so 2 is out of range as a key. NextId has gone on by one, which is
  // the step of the call itself, so the scratch source has taken no IDs from the catalog.
  CHECK(scratch.SetFromDriverInfo(sampleOrdersTable(), {{{.keyFields = {2}}}}) == error::fileIntegrityError);
  CHECK(catalog->NextId() == lastId + 1);
}
