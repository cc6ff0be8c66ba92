/*
 * Opens a dictionary through a puppet driver whose entries the cases define or omit, and compares
 * both the results and the list of entries that were called. Reading that list also clears it, so
 * each check covers only the calls made since the one before. The first case walks the driver's
 * versions with a puppet that recognizes nothing. The second hands out blocks owned by the test
 * and follows them into the engine's own types, through success and then through a damaged block.
 */
#include "database/drivers/dictionary_driver.h"

#include "database/drivers/puppet_fixture.h"

using namespace vr;

TEST_CASE_FIXTURE(DriverTest, "Every version of a dictionary driver is called through its own entries") {
  struct {
    uint16_t minor;
    bool fetchesSingle;  // The puppet says no when it is asked.
    const char* calls;
  } cases[] = {
      {3, false, "OpenDictionaryIfRecognized FetchDictionaryInfo"},
      {4, true, "OpenDictionaryIfRecognized FetchDictionaryInfo2 FetchDictFileInfo"},
      {5, false,
       "CanFetchSingleDataFileInfo OpenDictionaryIfRecognized FetchDictionaryInfo2 FetchDictFileInfo"},
      {6, false,
       "CanFetchSingleDataFileInfo OpenDictionaryIfRecognizedVer16 FetchDictionaryInfo2 "
       "FetchDictFileInfoVer16"},
  };
  for (auto& c : cases) {
    CAPTURE(c.minor);
    PuppetDriver puppet("x2cttest", {1, c.minor});
    // This entry is optional: the driver still opens without it, and the call below answers
    // notImplemented and leaves no trace in the list.
    puppet.omit("FetchLimitedDictInfo");
    const auto driver = openPuppet<PhysDictDriver>(puppet, "XQCTTEST.DLL");
    // The outputs start with the opposite of what most rows expect, so an answer that was never
    // written would show.
    bool single = false, recognized = true;
    DriverHandle dictionary = 0;
    std::vector<DictionaryFile> files;
    DictionaryFile file;
    // Below version 1.5 the engine answers without asking: no for 1.3, yes for 1.4. From 1.5 on
    // the driver is asked, and the puppet's no is passed on.
    CHECK(driver->CanFetchSingleDataFileInfo(single) == 0);
    CHECK(single == c.fetchesSingle);
    CHECK(driver->OpenDictionaryIfRecognized("a.ddf", {.withoutPrompt = true}, recognized, dictionary) == 0);
    CHECK_FALSE(recognized);
    CHECK(dictionary == 0);
    CHECK(driver->FetchLimitedDictInfo(dictionary, {}) == error::notImplemented);
    CHECK(driver->FetchDictionaryInfo(dictionary, files) == 0);
    // Version 1.3 is refused without a call. The later ones are called and report success but hand
    // out no entry, which counts as a file that was not found. Nothing was handed out, so no Free
    // entry appears in the list.
    CHECK(driver->FetchDictFileInfo(dictionary, "Orders", {}, file) ==
          (c.minor < 4 ? error::notSupported : error::databaseFileNotFound));
    CHECK(puppet.calls() == c.calls);
  }
}

TEST_CASE_FIXTURE(DriverTest, "The files of a dictionary are copied from the driver's layout") {
  for (uint16_t minor : {6, 7}) {
    CAPTURE(minor);
    // The block stays writable because its field count is changed near the end of the case.
    // Version 1.7 reads Layout1, and 1.6 reads Layout2.
    TableBlock table(sampleOrdersTable(), minor == 7 ? FieldLayout::Layout1 : FieldLayout::Layout2);
    const IndexBlock indexes(sampleOrdersIndexes());
    // The second entry has indexes but no table and no path. It must not make the whole dictionary
    // fail.
    DictFileEntry entries[] = {{"orders.dbf", "XQBXBSE.DLL", &table, &indexes}, {.indexes = &indexes}};
    DictionaryInfo info{2, entries};
    PuppetDriver puppet("x2cttest", {1, minor});
    // The handle's cell carries options on the way in, here 16 for opening without a prompt, and
    // the handle on the way out. A body that returns nothing counts as success.
    DEFINE_ENTRY(puppet, dictionary_entry, OpenDictionaryIfRecognizedVer16,
                 [](const char*, DriverFlag* recognized, DriverHandle* cell, auto...) {
                   CHECK(*cell == 16);
                   *recognized = 1;
                   *cell = 9;
                 });
    // These blocks live on the test's stack. The Free entries are left undefined, so the puppet
    // only records that they were called.
    DEFINE_ENTRY(puppet, dictionary_entry, FetchDictionaryInfo2,
                 [&](DriverHandle, DictionaryInfo** out, auto...) { *out = &info; });
    DEFINE_ENTRY(puppet, dictionary_entry, FetchDictFileInfoVer16,
                 [&](DriverHandle, const char*, DictFileEntry** out, auto...) { *out = entries; });
    const auto driver = openPuppet<PhysDictDriver>(puppet, "XQCTTEST.DLL");
    bool recognized = false;
    DriverHandle dictionary = 0;
    CHECK(driver->OpenDictionaryIfRecognized("a.ddf", {.withoutPrompt = true}, recognized, dictionary) == 0);
    CHECK(dictionary == 9);

    std::vector<DictionaryFile> files;
    DictionaryFile file;
    CHECK(driver->FetchDictionaryInfo(dictionary, files) == 0);
    CHECK(driver->FetchDictFileInfo(dictionary, "Orders", {}, file) == 0);
    CHECK(puppet.calls() ==
          "OpenDictionaryIfRecognizedVer16 FetchDictionaryInfo2 FreeDictionaryInfo FetchDictFileInfoVer16 "
          "FreeDictFileInfo");
    REQUIRE(files.size() == 2);
    // The file from the whole list and the one fetched by name come from the same entry, so they
    // must agree.
    for (const DictionaryFile& orders : {files[0], file}) {
      CHECK(orders.path == "orders.dbf");
      CHECK(orders.driverName == "XQBXBSE.DLL");
      CHECK(orders.table == (minor == 7 ? sampleOrdersTable() : sampleOrdersInLayout2()));
      CHECK(orders.indexes == sampleOrdersIndexes());
    }
    CHECK(files[1].table.fields.empty());

    // The blocks are still those that succeeded above; only the count is lowered from outside, so
    // the failure can come from nothing but the index that now points past the last field.
    table.fieldCount = 1;  // An index names the second field.
    CHECK(driver->FetchDictionaryInfo(dictionary, files) == error::dictionaryIntegrityError);
    // A failed read leaves no half-filled list, not even the two files of the earlier success, and
    // the driver's block is still given back.
    CHECK(files.empty());
    CHECK(puppet.calls() == "FetchDictionaryInfo2 FreeDictionaryInfo");
    CHECK(driver->FetchDictFileInfo(dictionary, "Orders", {}, file) == error::dictionaryIntegrityError);
    CHECK(file.indexes.indexes.empty());
  }
}
