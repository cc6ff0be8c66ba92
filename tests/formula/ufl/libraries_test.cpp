/*
 * Runs the table of user function libraries against real modules that the tests install in two
 * folders. A test installs modules, sets off the loading by asking for a function or for the
 * number of functions, and then looks at the answers, at the use lists, or at what the module
 * itself recorded. The table belongs to the process, so the fixture unloads it at the end, and a
 * test that changes the folders or the faults unloads it in between. The last test covers the
 * separate library for ToWords.
 */
#include <sys/resource.h>

#include <thread>

#include "formula/ufl/definition.h"
#include "formula/ufl/number_to_words.h"
#include "formula/variables/user_function_state.h"
#include "framework/base/error.h"
#include "library_folder.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"

using namespace vr;
using Libraries = FLUserFunctionLibraries;
using Names = std::vector<std::string>;

namespace {

// The module looks the variable up anew at each question, so a fault works from here to the end of
// the scope even in a module that is loaded already. An empty name matches no fault.
struct Fault {
  explicit Fault(const char* name) { setenv("OLD_FUNCTIONS_FAULT", name, 1); }
  ~Fault() { unsetenv("OLD_FUNCTIONS_FAULT"); }
};

// Reads the counter inside the module through the test's own handle, so it can still be asked
// after UnloadAll.
int terminationsOf(const Library& old) {
  return old.entry<int()>("Terminations")();
}

// Two of these lists that are equal mean that no folder's modification time changed in between.
std::vector<FILETIME> timesOfFolders() {
  std::vector<FILETIME> times;
  for (const std::string& folder : libraryFolders()) times.push_back(fileStatus(folder).value().modified);
  return times;
}

// Starts with a new list because ListLibrariesInUse adds to the one it is given.
Names namesInUse(Libraries& set) {
  FLLibrariesInUse list;
  REQUIRE(set.ListLibrariesInUse(list) == 0);
  return list.names;
}

char job[] = "job";

}  // namespace

TEST_CASE_FIXTURE(LibraryFolders, "A library is initialized with the version of its name, and terminated") {
  const Library old = install("sample_functions", "k7nsample.so"),
                newer = install("sample_functions", "K7WSample.so");
  const Library other = install("sample_functions", "k7xsample.so");
  CHECK(Libraries::IsAvailable() > 0);
  // The sample has both the old and the newer initializer; the log proves that the newer one ran.
  // It gets 256 (0x100) for a k7n name and 1280 (0x500) for a k7w name. The k7x module is never
  // called.
  CHECK(logOf(old) == "initialize:256");
  CHECK(logOf(newer) == "initialize:1280");
  CHECK(logOf(other) == "");
  Libraries::UnloadAll();
  CHECK(logOf(old) == "terminate");
}

TEST_CASE_FIXTURE(LibraryFolders, "Of two libraries with one title the first folder's counts") {
  // Without the lib prefix and the case of letters both files are called k7nsame, so the one in
  // the second folder is left out.
  install("old_functions", first, "k7nsame.so");
  install("sample_functions", second, "libK7Nsame.so");
  CHECK(Libraries::FindFunction("Twice"));
  CHECK_FALSE(Libraries::FindFunction("EchoNumber"));
}

TEST_CASE_FIXTURE(LibraryFolders, "Only functions with a template and an example count, and hide no others") {
  // Counted before anything is installed, so that the sums below hold on a machine with libraries
  // of its own.
  const uint32_t ours = Libraries::IsAvailable();  // the system's own functions, which come last
  Libraries::UnloadAll();
  install("old_functions", "k7nold.so");
  CHECK(Libraries::IsAvailable() == ours + 2);
  // Names are compared without case, also beyond ASCII. The module writes é as the single byte E9,
  // and the name comes back in UTF-8.
  CHECK(Libraries::FindFunction("tWICE") == 0);
  CHECK(Libraries::FindFunction("VERDOPPLÉ") == 1);
  CHECK(Libraries::GetFunction(1)->name == "Verdopplé");
  CHECK(Libraries::GetFunction(uint16_t(ours + 2)) == nullptr);
  CHECK(Libraries::GetFunctionTemplate(0) == "Twice (!)");
  // The equals sign at the head of the example has become a blank, which leaves four before the
  // name.
  CHECK(Libraries::GetFunctionExample(0) == "    Twice (x)");
  Libraries::UnloadAll();
  // Unlike FindFunction, asking for an example does not load the libraries again.
  CHECK(Libraries::GetFunctionExample(0) == "");
}

TEST_CASE_FIXTURE(LibraryFolders, "A refused library is told of, and the others load") {
  // A library with the wrong version has been initialized by then, so it is terminated once; one
  // that failed to initialize is not. The module plain_words has no counter, and its empty fault
  // skips that check.
  const struct {
    const char *module, *fault, *message;
    int terminations;
  } cases[] = {
      {"old_functions", "version", "The version of the function library is not supported.", 1},
      {"old_functions", "initialize", "The function library could not be initialized.", 0},
      {"plain_words", "", "A function is missing in the function library"},
  };
  install("sample_functions", "k7wsample.so");
  writeFile(first / "k7nnone.so", "no library at all: passed over in silence");
  for (auto& c : cases) {
    CAPTURE(c.message);
    const Fault fault(c.fault);
    const Library refused = install(c.module, "k7nrefused.so");
    DialogScript::answer("k7nrefused.so", IDOK);
    DialogScript::answer(c.message, IDOK);
    CHECK(Libraries::FindFunction("EchoNumber"));
    CHECK_FALSE(Libraries::FindFunction("Twice"));
    CHECK(DialogScript::failures() == "");
    if (*c.fault) CHECK(terminationsOf(refused) == c.terminations);
    Libraries::UnloadAll();
    removeFile(first / "k7nrefused.so");
  }
}

TEST_CASE_FIXTURE(LibraryFolders, "Without its lists a library lets nothing load") {
  install("sample_functions", "k7wsample.so");
  install("old_functions", "k7nold.so");
  // The two faults differ: the templates come back as null, the examples with a stated size of 2.
  // Either one also takes away the functions of the intact library.
  for (const char* list : {"templates", "examples"}) {
    const Fault fault(list);
    CHECK(Libraries::IsAvailable() == 0);
    Libraries::UnloadAll();
  }
}

TEST_CASE_FIXTURE(LibraryFolders, "While nothing is loaded the folders are searched again when one changes") {
  const Library old = install("old_functions", "k7nold.so");
  {
    const Fault fault("templates");
    // Somebody may be building beside the system's own libraries: then this is measured again.
    for (std::vector<FILETIME> before; before != timesOfFolders();) {
      before = timesOfFolders();
      // A folder that changed a moment ago is searched again anyhow, which would raise the count
      // below.
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      Libraries::UnloadAll();
      // With this fault a search ends in one termination of the module, so terminations count
      // searches. The hundred lookups may add just one.
      const int searches = terminationsOf(old);
      for (int i = 0; i < 100; ++i) CHECK_FALSE(Libraries::FindFunction("Twice"));
      if (before == timesOfFolders()) CHECK(terminationsOf(old) == searches + 1);
    }
  }
  // Any new file changes the folder's time. The fault is gone by now, so the new search succeeds.
  writeFile(second / "anything", "");
  CHECK(Libraries::FindFunction("Twice"));
}

TEST_CASE_FIXTURE(LibraryFolders,
                  "Functions are found after a time in which the process could open no file") {
  const Library old = install("old_functions", "k7nold.so");
  std::this_thread::sleep_for(std::chrono::milliseconds(50));  // What is newer is searched again anyhow.
  rlimit usual{};
  REQUIRE(getrlimit(RLIMIT_NOFILE, &usual) == 0);
  // Lowers the soft limit alone; with the hard limit untouched the process may raise it again.
  const rlimit none{.rlim_cur = 0, .rlim_max = usual.rlim_max};
  REQUIRE(setrlimit(RLIMIT_NOFILE, &none) == 0);
  // The answer is kept and checked after the limit is back, since a failing check in between could
  // leave the process without files.
  const bool isFound = bool(Libraries::FindFunction("Twice"));
  setrlimit(RLIMIT_NOFILE, &usual);
  CHECK_FALSE(isFound);
  // The folders have not changed, so this fails if the search without files was remembered as one
  // that found nothing.
  CHECK(Libraries::FindFunction("Twice"));
}

TEST_CASE_FIXTURE(LibraryFolders, "A host names the libraries that its own formulas use") {
  install("old_functions", "k7nold.so");
  install("sample_functions", "K7WSample.so");
  const uint16_t twice = Libraries::FindFunction("Twice").value();
  Libraries set;
  set.AddFunctionUser(twice);
  set.AddFunctionUser(twice);
  {
    Libraries other;
    other.AddFunctionUser(Libraries::FindFunction("EchoDate").value());
    other.AddUser();
    FLLibrariesInUse list;
    REQUIRE(other.ListLibrariesInUse(list) == 0);
    REQUIRE(set.ListLibrariesInUse(list) == 0);
    // One list gathers the libraries of both sets, in the order in which the sets were asked.
    CHECK(list.names == Names{"k7wsample", "k7nold"});
    CHECK(list.usesToWords);
    CHECK(namesInUse(set) == Names{"k7nold"});
  }
  // Twice was added two times, so one removal leaves its library in use.
  set.RemoveFunctionUser(twice);
  CHECK(namesInUse(set) == Names{"k7nold"});

  Libraries::UnloadAll();  // a formula outlives the table
  REQUIRE(Libraries::IsAvailable());
  // The number from before the unloading still fits, because the same libraries are loaded again.
  set.RemoveFunctionUser(twice);
  CHECK(namesInUse(set).empty());
}

TEST_CASE_FIXTURE(LibraryFolders, "States are captured of the libraries that keep one for the job") {
  const Library sample = install("sample_functions", "k7wsample.so");
  install("old_functions", "k7nold.so");
  Libraries set;
  FLUserFunctionStates states;
  // EchoDate is not marked as keeping a state, so nothing is captured, though its library still
  // hears of the job's start and end.
  set.AddFunctionUser(Libraries::FindFunction("EchoDate").value());
  REQUIRE(set.StartJob(job) == 0);
  CHECK(set.CaptureStates(job, states) == 0);
  CHECK(states.empty());
  set.EndJob(job);
  CHECK(logOf(sample) == "initialize:1280 start:job end:job");

  set.AddFunctionUser(Libraries::FindFunction("NextTicket").value());
  REQUIRE(set.StartJob(job) == 0);
  CHECK(set.CaptureStates(job, states) == 0);
  REQUIRE(states.size() == 1);
  CHECK(states[0]->GetLibraryName() == "k7wsample");
  // The state is the sample's four-byte ticket counter, still 0 because NextTicket has not run.
  CHECK(states[0]->GetBytes() == std::string(4, 0));
  CHECK(set.CaptureStates(nullptr, states) == error::divisionByZero);  // as the sample answers without a job
  CHECK(states.empty());

  // Neither case nor the digit has to agree, but the letter behind the digit does: k7nsample does
  // not find k7wsample.
  CHECK(Libraries::FindLibraryByName("K2WSAMPLE") == "k7wsample");
  CHECK(Libraries::FindLibraryByName("k7nsample") == std::nullopt);
  CHECK(FLUserFunctionState("k7nold", "bytes").Restore(job) == 0);  // it has no such entry
  // Without bytes the sample gets a null state and answers UFUserError, which comes out as
  // userFunctionMessage.
  CHECK(FLUserFunctionState("k7wsample").Restore(job) == error::userFunctionMessage);
  CHECK(FLUserFunctionState("k7wgone").Restore(job) == error::userFunctionLibraryNotFound);
}

TEST_CASE_FIXTURE(LibraryFolders, "The library for ToWords is looked for until it is whole") {
  const WithoutOwnLibraries without;
  // A failure is not remembered: the three calls give three results as the folders fill. The
  // second finds a module without the entry, the third a whole one in the first folder.
  CHECK(LoadNumberToWordsLibrary() == error::userFunctionLibraryNotFound);
  CHECK(QMGetCurrentError()->GetMessage() == "The function library \"VRXlat32.DLL\" cannot be found.");
  install("old_functions", second, "vrxlat32.so");
  CHECK(LoadNumberToWordsLibrary() == error::userFunctionEntryMissing);
  install("plain_words", first, "VRXlat32.so");
  CHECK(LoadNumberToWordsLibrary() == 0);
  // The module's byte 80 is read as the euro sign. The words for 100 start with a byte order mark
  // and are read as UTF-8, and the mark is dropped.
  CHECK(FLTranslateNumberToWords(12.5, 2) == "12.5 € to 2 places");
  CHECK(FLTranslateNumberToWords(100, 0) == "100 złotych");
  CHECK(FLTranslateNumberToWords(-1, 2) == std::nullopt);
}
