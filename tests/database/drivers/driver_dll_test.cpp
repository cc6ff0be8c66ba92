/*
 * Covers what the kinds of drivers share: finding the library, checking its version and entries,
 * starting and ending it, translating its codes and choosing the thread that enters it. A load
 * goes through these in turn, and a refusal at one of them leaves a driver that answers without
 * calling the library. Failures reach the caller twice, as a code and as a text in the error
 * chain, and some are shown in a box as well. Two smaller cases follow, for the pictures of server
 * drivers and for grouped texts.
 */
#include "database/drivers/dictionary_driver.h"
#include "database/drivers/directory_driver.h"
#include "database/drivers/driver_library.h"
#include "database/drivers/file_driver.h"
#include "database/drivers/info_lib_driver.h"
#include "database/drivers/puppet_fixture.h"
#include "platform/system/file.h"

using namespace vr;

// Gives the different driver classes one function type, so that a table row can hold any of them.
// The driver is a temporary and is gone when the code is returned.
template <class Driver>
static ErrorCode loadPuppetAs() {
  return Driver("XQBTEST.DLL").Load();
}

// The folder is dropped and the second letter becomes 2, while the case of the letters and the
// extension, or its absence, are kept. An empty name stays empty.
TEST_CASE("A driver is loaded by its companion name, whatever folder a report names") {
  struct {
    const char *given, *driverName, *companion;
  } cases[] = {
      {"XQSODBC.DLL", "XQSODBC.DLL", "X2SODBC.DLL"},
      {"C:\\APP\\XQBXBSE.DLL", "XQBXBSE.DLL", "X2BXBSE.DLL"},
      {"/tmp/../xqbxbse", "xqbxbse", "x2bxbse"},
      {"", "", ""},
  };
  for (auto& c : cases) {
    const PhysDbDriver driver(c.given);
    CHECK(driver.GetDriverName() == c.driverName);
    CHECK(driver.GetFileName() == c.companion);
  }
  // The information library differs in the third letter too: XQS becomes X2L.
  CHECK(DBInfoLibraryName("XQSODBC.DLL") == "X2LODBC.DLL");

  const PuppetDriver puppet("x2btest", {1, 52});
  const TestFolder strange;
  // A loadable library is really put into that folder. The first load fails although the file is
  // there, which shows that the folder is ignored, and the second succeeds although that folder
  // has no such file.
  copyFile(::modulePath("puppet"), strange / "x2bother.so");
  CHECK(PhysDbDriver(strange / "xqbother.so").Load() == error::libraryLoadFailed);
  CHECK(PhysDbDriver(strange / "XQBTEST.DLL").Load() == 0);
}

TEST_CASE_FIXTURE(DriverTest, "Each kind accepts the versions that it knows") {
  // A version that is too new gives the same code as an absent entry; only the text tells the two
  // apart.
  constexpr ErrorCode kRefused = error::missingDriverFunction;
  // The limit applies to the minor number even under major 0: 0.9 is accepted and 0.53 is refused,
  // just as 1.53 is. A major number of 2 is refused whatever the minor.
  struct {
    ErrorCode (*load)();
    DriverVersion version;
    ErrorCode result;
  } cases[] = {
      {loadPuppetAs<PhysDbDriver>, {1, 52}, 0},
      {loadPuppetAs<PhysDbDriver>, {0, 9}, 0},
      {loadPuppetAs<PhysDbDriver>, {1, 53}, kRefused},
      {loadPuppetAs<PhysDbDriver>, {0, 53}, kRefused},
      {loadPuppetAs<PhysDbDriver>, {2, 0}, kRefused},
      {loadPuppetAs<PhysDictDriver>, {1, 7}, 0},
      {loadPuppetAs<PhysDictDriver>, {1, 8}, kRefused},
      {loadPuppetAs<PhysDirDriver>, {1, 3}, 0},
      {loadPuppetAs<PhysDirDriver>, {1, 4}, kRefused},
      {loadPuppetAs<InfoLibDriver>, {0, 7}, 0},
      {loadPuppetAs<InfoLibDriver>, {1, 1}, 0},
      {loadPuppetAs<InfoLibDriver>, {1, 2}, error::driverVersionTooNew},  // This kind shows no message.
      {loadPuppetAs<InfoLibDriver>, {2, 0}, error::driverVersionTooNew},
  };
  const std::string tooNew = "Error loading \"XQBTEST.DLL\" - newer version than expected.";
  for (auto& c : cases) {
    // The difference of the pointers is the row's index, which names the row when a check fails.
    CAPTURE(&c - cases);
    PuppetDriver puppet("x2btest", c.version);
    // A box is expected only for the kinds that show one, but the text is in the error chain for
    // every refused row.
    if (c.result == kRefused) expectBox(tooNew);
    CHECK(c.load() == c.result);
    if (c.result) CHECK(describedDriverError().find(tooNew) != std::string::npos);
  }
}

TEST_CASE_FIXTURE(DriverTest, "A driver that does not tell its version is of version 1.0") {
  // The puppet itself would say 1.52, so a result of 1.0 can only come from the fallback. The test
  // case runs again from the start for each subcase.
  PuppetDriver puppet("x2btest", {1, 52});
  SUBCASE("It has no version entry") {
    puppet.omit("PhysDbVersionNumber");
  }
  SUBCASE("The entry fails") {
    // The entry writes a major number before it fails. That 7 must be thrown away together with
    // the failure.
    DEFINE_ENTRY(puppet, file_entry, PhysDbVersionNumber, [](uint16_t* major, uint16_t*, DriverMessage) {
      *major = 7;
      return DriverCode::Failed;
    });
  }
  const auto driver = openPuppet<PhysDbDriver>(puppet, "XQBTEST.DLL");
  CHECK(driver->GetVersion().major == 1);
  CHECK(driver->GetVersion().minor == 0);
}

TEST_CASE_FIXTURE(DriverTest, "A driver is refused when it lacks an entry that its version needs") {
  // Told means that a box names the entry. Silent means that the load fails with the same code and
  // text but without a box.
  enum Outcome { Accepted, Told, Silent };
  // The rows come in groups around a boundary. OpenSession is needed from 1.9 on but not in 1.8,
  // and version 1.5 needs ReadFlatRecordVer15 but not the older ReadFlatRecord. Of the two
  // InitDataFileAndIndexForReading entries one is enough, and the load fails only when both are
  // absent. When several are absent, a single one is reported.
  struct {
    ErrorCode (*load)();
    uint16_t minor;
    std::vector<const char*> omitted;  // The last is the one that is reported.
    Outcome outcome;
  } cases[] = {
      {loadPuppetAs<PhysDbDriver>, 52, {"UseFileLocking"}, Told},
      {loadPuppetAs<PhysDbDriver>, 52, {"UseFileLocking", "CanBuildIndex"}, Told},
      {loadPuppetAs<PhysDbDriver>, 9, {"OpenSession"}, Told},
      {loadPuppetAs<PhysDbDriver>, 8, {"OpenSession", "LogOnServer"}, Accepted},
      {loadPuppetAs<PhysDbDriver>, 5, {"ReadFlatRecordVer15"}, Silent},
      {loadPuppetAs<PhysDbDriver>, 5, {"ReadFlatRecord"}, Accepted},
      {loadPuppetAs<PhysDbDriver>, 14, {"InitDataFileAndIndexForReading"}, Accepted},
      {loadPuppetAs<PhysDbDriver>, 14, {"InitDataFileAndIndexForReading2"}, Accepted},
      {loadPuppetAs<PhysDbDriver>,
       14,
       {"InitDataFileAndIndexForReading2", "InitDataFileAndIndexForReading"},
       Told},
      {loadPuppetAs<PhysDictDriver>, 6, {"OpenDictionaryIfRecognizedVer16"}, Told},
      {loadPuppetAs<PhysDictDriver>,
       3,
       {"FetchLimitedDictInfo", "FetchDictFileInfo", "FreeDictFileInfo"},
       Accepted},
      {loadPuppetAs<PhysDirDriver>,
       3,
       {"OpenDirectoryIfRecognizedVer8", "OpenDirectoryIfRecognized"},
       Accepted},
      {loadPuppetAs<PhysDirDriver>,
       3,
       {"OpenDirectoryIfRecognizedEx", "OpenDirectoryIfRecognizedVer8", "OpenDirectoryIfRecognized"},
       Told},
      {loadPuppetAs<InfoLibDriver>, 1, {"ReconnectDataSource"}, Told},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    PuppetDriver puppet("x2btest", {1, c.minor});
    for (const char* entry : c.omitted) puppet.omit(entry);
    // The whole text is built here, since the chain must hold it exactly, while the box is only
    // asked for the name of the entry.
    const std::string text =
        std::string("Configuration Error.\r\rError loading \"XQBTEST.DLL\" - Missing function: '") +
        c.omitted.back() + "'";
    if (c.outcome == Told) expectBox(c.omitted.back());
    CHECK(c.load() == (c.outcome == Accepted ? ErrorCode() : error::missingDriverFunction));
    if (c.outcome != Accepted) CHECK(describedDriverError() == text);
  }
}

TEST_CASE_FIXTURE(DriverTest, "A driver that could not be opened is never called again") {
  // Boxes are switched off, so the failures below need no expected box.
  GetDatabaseOptions().morePrintEngineErrorMessages = false;
  PuppetDriver puppet("x2btest", {1, 52});
  PhysDbDriver driver("XQBTEST.DLL");
  // This subcase does nothing on purpose: the checks at the end then run on a driver that was
  // never opened.
  SUBCASE("Nobody opened it") {}
  SUBCASE("It lacks an entry") {
    puppet.omit("UseFileLocking");
    // Open answers with a general code, and the exact reason stays in the current error.
    CHECK(driver.Open() == error::notSupported);
    CHECK(QMGetCurrentError()->HasCode(error::missingDriverFunction));
  }
  SUBCASE("It does not start") {
    DEFINE_ENTRY(puppet, file_entry, InitPhysicalDatabase,
                 [](DriverMessage) { return DriverCode::FilePermission; });
    CHECK(driver.Open() == error::filePermissionError);
    // Reading the list here empties it, so the last check of the case sees only what came after
    // the failed start.
    CHECK(puppet.calls() == "InitPhysicalDatabase");
  }
  bool answer = true;
  OpenedDataFile file;
  // The refusal comes before the library is reached. End is refused as well, because a driver that
  // did not start must not be told to stop.
  CHECK(driver.CanRecognizeDataFile(answer) == error::physicalDatabaseNotFound);
  CHECK(driver.CanReadSortedOrder(answer) == error::physicalDatabaseNotFound);
  CHECK(driver.OpenSession() == error::physicalDatabaseNotFound);
  CHECK(driver.OpenDataFileIfRecognized("a.dbf", {}, file) == error::physicalDatabaseNotFound);
  CHECK(driver.End() == error::physicalDatabaseNotFound);
  CHECK(puppet.calls() == "");
}

TEST_CASE_FIXTURE(DriverTest, "A driver's code becomes the engine's, and its message enters the chain") {
  // Code 16 counts as success in spite of its message. Codes outside the known range, 17 and -1,
  // are treated like code 7. Code 2 shows a text of the engine's own instead of the driver's.
  struct {
    int code, engineCode;
    const char* shown = nullptr;
  } cases[] = {{0, 0},
               {1, 28813, "Because."},
               {2, 14594, "Memory full."},
               {3, 28803},
               {4, 28804},
               {5, 28805},
               {6, 14597},
               {7, 14596},
               {8, 14593},
               {9, 28807, "Because."},
               {10, 28811},
               {11, 28812},
               {12, 28808},
               {13, 28857},
               {14, 28896},
               {15, 28897},
               {16, 0},
               {17, 14596},
               {-1, 14596}};
  PuppetDriver puppet("x2btest", {1, 52});
  // The file handle is used to carry the wanted code into the puppet, so one definition serves the
  // whole table.
  DEFINE_ENTRY(puppet, file_entry, UseFileLocking, [](DriverHandle code, DriverMessage message) {
    // The driver must find a buffer of zeros, or text from an earlier call could pass for its
    // message.
    CHECK(std::string_view(message, kDriverMessageSize) == std::string(kDriverMessageSize, 0));
    return driverFailure(message, DriverCode(code), "Because.");
  });
  const auto driver = openPuppet<PhysDbDriver>(puppet, "XQBTEST.DLL");
  // The second round shows that the option silences the boxes only: codes and chain stay the same.
  for (bool shows : {true, false}) {
    GetDatabaseOptions().morePrintEngineErrorMessages = shows;
    for (auto& c : cases) {
      CAPTURE(c.code);
      if (shows && c.shown) expectBox(c.shown);
      CHECK(driver->UseFileLocking(c.code) == ErrorCode(c.engineCode));
      if (c.engineCode) CHECK(describedDriverError() == "Because.");
    }
  }
}

TEST_CASE_FIXTURE(DriverTest, "A message without its zero ends with the buffer") {
  PuppetDriver puppet("x2btest", {1, 52});
  // The buffer is filled to its last byte, so reading must stop at its size and not search further
  // for a zero.
  DEFINE_ENTRY(puppet, file_entry, UseFileLocking, [](DriverHandle, DriverMessage message) {
    std::fill_n(message, kDriverMessageSize, 'x');
    return DriverCode::FileIntegrity;
  });
  CHECK(openPuppet<PhysDbDriver>(puppet, "XQBTEST.DLL")->UseFileLocking(1) == error::fileIntegrityError);
  CHECK(describedDriverError() == std::string(kDriverMessageSize, 'x'));
}

TEST_CASE("The version decides the layout of field records") {
  using enum FieldLayout;
  // Below 1.52 a driver gets Layout2, except for the one minor number given as the second
  // argument, which gets Layout1. So 1.7 gives Layout2 when 8 is exempted and Layout1 when 7 is.
  // Layout1 is the rule from 1.52 and Current from 1.55, while the 0.2 driver also gets Layout1.
  struct {
    DriverVersion version;
    uint16_t exempted;
    FieldLayout layout;
  } cases[] = {{{1, 7}, 8, Layout2},  {{1, 8}, 8, Layout1},  {{1, 9}, 8, Layout2},
               {{1, 51}, 8, Layout2}, {{1, 52}, 8, Layout1}, {{1, 54}, 8, Layout1},
               {{1, 55}, 8, Current}, {{0, 2}, 8, Layout1},  {{1, 7}, 7, Layout1}};
  for (auto& c : cases) CHECK(DriverStructVersionCheck(c.version, c.exempted) == c.layout);
}

TEST_CASE_FIXTURE(ThreadSafeDriverTest,
                  "A driver that is not thread-safe is entered by the server thread only") {
  PuppetDriver puppet("x2btest", {1, 52});
  DEFINE_ENTRY(puppet, file_entry, NRecurringRecordsToRead,
               [](DriverHandle file, uint32_t* count, DriverMessage message) {
                 // If a call arrived on any other thread it would fail with this code, and the
                 // results below would not match.
                 if (!IsDLLServerThread()) return DriverCode::NotImplemented;
                 *count = uint32_t(file * 10);
                 // Odd files fail with their own number as text, so a message that reached the
                 // wrong thread would be noticed.
                 return file % 2 ? driverFailure(message, DriverCode::FileIntegrity, std::to_string(file))
                                 : DriverCode::Ok;
               });
  const auto driver = openPuppet<PhysDbDriver>(puppet, "XQBTEST.DLL");
  // Each thread writes its own slot, so no lock is needed.
  std::string results[4];
  {
    // The threads are joined when this vector goes out of scope, before the results are compared.
    std::vector<std::jthread> threads;
    for (DriverHandle file = 0; file < 4; ++file)
      threads.emplace_back([&, file] {
        uint32_t count = 0;
        const ErrorCode e = driver->NRecurringRecordsToRead(file, count);
        // The error is read on the thread that made the call, so the failure must have been
        // carried back there from the server thread.
        results[file] = e ? "failed at " + describedDriverError() : std::to_string(count);
      });
  }
  CHECK(std::vector(results, results + 4) ==
        std::vector<std::string>{"0", "failed at 1", "20", "failed at 3"});
  uint32_t count = 0;
  // This call already runs on the server thread. It must be carried out there and then, since
  // waiting for that same thread would never end.
  CHECK(CallOnDLLServerThread([&] { CHECK(driver->NRecurringRecordsToRead(4, count) == 0); }) == 0);
  CHECK(count == 40);
}

TEST_CASE_FIXTURE(ThreadSafeDriverTest,
                  "A thread-safe driver is told of each thread, but not to start or end") {
  PuppetDriver puppet("x2btest", {1, 52});
  puppet.declareThreadSafe();
  DEFINE_ENTRY(puppet, file_entry, OpenSession, [](DriverMessage) { CHECK_FALSE(IsDLLServerThread()); });
  PhysDbDriver driver("XQBTEST.DLL");
  REQUIRE(driver.Open() == 0);
  // The thread is joined before End is called, which fixes the order of the calls. It opens two
  // sessions but is announced to the driver once. The thread of the test opens and ends the driver
  // without being announced.
  std::jthread([&] {
    CHECK(driver.OpenSession() == 0);
    CHECK(driver.OpenSession() == 0);  // The driver's sessions are not counted.
  }).join();
  CHECK(driver.End() == 0);
  CHECK(puppet.calls() ==
        "InitPhysicalDatabase InitPerThread OpenSession OpenSession UninitPerThread TermPhysicalDatabase");
}

TEST_CASE("A server driver's picture goes back to it exactly once") {
  PuppetDriver puppet("x2stest", {1, 55});
  int pixels = 0;
  // These entries are defined by name and signature, since they belong to the bitmap library and
  // not to one of the entry tables used elsewhere.
  puppet.define<DriverCode(void**, void**, char*)>("SQLFetchDatabasebitmap",
                                                   [&](void** owner, void** picture, char*) {
                                                     *owner = &puppet;
                                                     *picture = &pixels;
                                                   });
  puppet.define<DriverCode(void*, char*)>("SQLFreeDatabasebitmap",
                                          [&](void* picture, char*) { CHECK(picture == &pixels); });
  auto library = DBBitmapLibrary::Open("XQSTEST.DLL");
  REQUIRE(library);
  void *owner = nullptr, *picture = nullptr;
  CHECK(library->Fetch(owner, picture));
  // Close gives the picture back. The later reset must not do so again, and a fetch after closing
  // fails without a call.
  library->Close();
  CHECK_FALSE(library->Fetch(owner, picture));
  library.reset();
  CHECK(puppet.calls() == "SQLFetchDatabasebitmap SQLFreeDatabasebitmap");

  CHECK_FALSE(DBBitmapLibrary::Open("XQSNONE.DLL"));
  // Without the entry that takes pictures back, the library is not opened at all, although it
  // could still fetch one.
  puppet.omit("SQLFreeDatabasebitmap");
  CHECK_FALSE(DBBitmapLibrary::Open("XQSTEST.DLL"));
}

TEST_CASE("A group of texts keeps its first value") {
  DBTextGroupList list;
  // The second text joins the group but does not change its value of 1. A text with the value 0
  // starts no group, so "Two" is absent.
  list.AddText("a", 1, "One");
  list.AddText("b", 2, "One");
  list.AddText("c", 0, "Two");
  CHECK(list.groups().size() == 1);
  CHECK(list.Find("One")->value == 1);
  CHECK(list.Find("One")->texts == std::vector<std::string>{"a", "b"});
  // Group names are compared with their case, and an unknown name gives null.
  CHECK_FALSE(list.Find("one"));
}
