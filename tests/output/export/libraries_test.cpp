/*
 * Loads puppet libraries that the InstalledExports fixture puts in place, and checks which are
 * accepted, how they are listed and how stored names lead to them. Each puppet is set up through
 * the reference that installFormat or installDestination returns, and its log tells which calls it
 * got and in what order. Errors are compared as whole chains of codes, so the cause counts as much
 * as the failure.
 */
#include "framework/base/error.h"
#include "output/export/installed.h"

using namespace vr;

namespace {

// Walks from the outermost error to its innermost cause and joins the codes with spaces, as in
// "14721 30110". Success gives an empty text.
std::string codesOf(ErrorCode e) {
  std::string codes;
  if (!e) return codes;
  for (auto error = QMMakeCurrentError(e); error; error = error->cause())
    codes += (codes.empty() ? "" : " ") + std::to_string(error->code().value);
  return codes;
}

// Keeps only the libraries with "sample" in their base name, so others that a scan finds don't
// disturb the comparison.
template <class Library>
std::vector<std::string> newTitles(const std::vector<std::shared_ptr<Library>>& libraries) {
  std::vector<std::string> titles;
  for (auto& library : libraries)
    if (library->GetBaseName().find("sample") != std::string::npos) titles.push_back(library->GetBaseName());
  return titles;
}

}  // namespace

TEST_CASE_FIXTURE(InstalledExports,
                  "A library that does not begin, or that is of another version, is refused") {
  // Formats and destinations accept different versions: 0x0452 and 0x0800 do for a format but not
  // for a destination. The log has "end" wherever initialize gave 0, even if the version is then
  // refused, so each successful begin is matched.
  const struct {
    int32_t initialize;
    uint16_t version;
    const char *formatErrors, *destinationErrors, *formatLog;
  } kCases[] = {
      {0, 0x0100, "", "", "begin8.5 end"},
      {0, 0x0452, "", "14721 30110", "begin8.5 end"},
      {0, 0x0500, "", "", "begin8.5 end"},
      {0, 0x0600, "14721 30110", "14721 30110", "begin8.5 end"},
      {0, 0x0800, "", "14721 30110", "begin8.5 end"},
      {kExportMissing, 0x0500, "14723", "14723", "begin8.5"},
      {kExportFailed, 0x0500, "14721 30105", "14723", "begin8.5"},
      {5, 0x0500, "14721 30105", "14721 30109", "begin8.5"},
  };
  ExportPuppet &format = installFormat("k7msample.so"), &destination = installDestination("k7tsample.so");
  for (const auto& c : kCases) {
    CAPTURE(c.initialize);
    CAPTURE(c.version);
    for (ExportPuppet* puppet : {&format, &destination}) {
      puppet->initialize = c.initialize;
      puppet->version = c.version;
      // The puppets serve all cases, so what the last one logged has to go.
      puppet->log.clear();
    }
    // The library is a temporary and is gone at the end of this statement, so "end" is in the log
    // before it is compared.
    CHECK(codesOf(ExportFormatDll(first / "k7msample.so").Load()) == c.formatErrors);
    CHECK(codesOf(ExportDestinationDll(first / "k7tsample.so").Load()) == c.destinationErrors);
    CHECK(format.log == c.formatLog);
  }
}

TEST_CASE_FIXTURE(InstalledExports, "A format library may lack what has to do with pages, and nothing else") {
  installFormat("k7msample.so");
  ExportFormatDll library(first / "k7msample.so");
  REQUIRE(library.Load() == 0);
  int32_t needed = 0;
  // A function that the library lacks tests as false but can still be called, and then answers
  // kExportMissing.
  CHECK_FALSE(library.PageNeeded);
  CHECK(library.PageNeeded(nullptr, 1, &needed) == kExportMissing);
  CHECK(library.GetNPageRanges(nullptr) == 0);

  // Has the prefix of a format library but is a destination library, so loading it as a format
  // must fail and its list of formats must be empty.
  installDestination("k7mdelivery.so");
  CHECK(codesOf(ExportFormatDll(first / "k7mdelivery.so").Load()) == "14721 30104");
  CHECK(ExportDllManager::GetFormats(std::make_shared<ExportFormatDll>(first / "k7mdelivery.so")).empty());
}

TEST_CASE_FIXTURE(InstalledExports, "Encoded options go back to the library that wants them, and once") {
  const std::pair<uint16_t, const char*> kCases[] = {{1, "begin8.5 end"}, {0, "begin8.5 free3 end"}};
  ExportPuppet& puppet = installFormat("k7msample.so");
  for (auto [callerFrees, log] : kCases) {
    puppet.log.clear();
    puppet.callerFreesOptions = callerFrees;
    char encoded[] = "options";
    {
      // Nothing but the returned block still holds the library after this statement. The log shows
      // "free3" before "end", so the block must keep the library loaded until its options are
      // freed; 3 is the format id passed in.
      ExportOptionsBlock kept =
          std::make_shared<ExportFormatDll>(first / "k7msample.so")->KeepOptions(3, encoded, sizeof encoded);
      // A second owner must not lead to a second "free3".
      const ExportOptionsBlock shared = kept;
      CHECK(std::string(static_cast<const char*>(kept.get())) == "options");
      // If the caller frees the options, the block holds a copy. Otherwise it holds the library's
      // own memory.
      CHECK((kept.get() == encoded) == !callerFrees);
    }
    CHECK(puppet.log == log);
  }
}

TEST_CASE_FIXTURE(InstalledExports, "Plug-ins take the place of formats, and each library counts once") {
  // Five files make three libraries: vrxf_sample takes the place of k7msample, and K7MSample2 and
  // libk7msample2 are one, as case and the "lib" in front don't count.
  for (const char* name :
       {"k7msample.so", "K7MSample2.so", "libk7msample2.so", "vrxf_sample.so", "vrxf_sample3.so"})
    installFormat(name);
  for (const char* name : {"k7tsample.so", "K7TSAMPLE.so"}) installDestination(name);
  REQUIRE(ExportDllManager::ScanExportDlls() == 0);
  CHECK(newTitles(ExportDllManager::GetFormatLibraries()) ==
        std::vector<std::string>{"vrxf_sample", "vrxf_sample3", "k7msample2"});
  CHECK(newTitles(ExportDllManager::GetDestinationLibraries()) == std::vector<std::string>{"k7tsample"});

  installFormat("k7msample4.so");  // is found once the others are unloaded
  REQUIRE(ExportDllManager::ScanExportDlls() == 0);
  CHECK(newTitles(ExportDllManager::GetFormatLibraries()).size() == 3);
  ExportDllManager::UnloadAll();
  REQUIRE(ExportDllManager::ScanExportDlls() == 0);
  CHECK(newTitles(ExportDllManager::GetFormatLibraries()).size() == 4);
}

TEST_CASE_FIXTURE(InstalledExports,
                  "A format whose library could not be loaded is there for the next export") {
  ExportRequest request;
  const auto find = [&] {
    return ExportDllManager::FindFormatAndDestination({"k7mpdf", 0}, {"k7tdisk", 0}, request);
  };
  REQUIRE(ExportDllManager::ScanExportDlls() == 0);
  {
    const WithoutOwnLibraries away;
    CHECK(find() == error::exportFormatNotFound);
  }
  // No new scan comes before this, so the failed attempt must not have struck the format off the
  // list.
  CHECK(find() == 0);
  CHECK(request.format.library);
  CHECK(request.destination.library);
}

TEST_CASE_FIXTURE(InstalledExports, "Libraries are found by the names that options store") {
  installFormat("k7msample.so").formats = {{.name = "One", .formatId = 1}, {.name = "Two", .formatId = 2}};
  ExportFormatInfo older{.name = "Older", .formatId = 1, .pageOptions = kPageFields};
  // The size ends the record just before pageOptions, so the value set there must not be read. The
  // case "Older" expects 0.
  older.size = offsetof(ExportFormatInfo, pageOptions);
  installFormat("vrxf_sample2.so").formats = {older};
  installDestination("k7tsample.so").destinations = {{.name = "Drawer", .destinationId = 5}};

  // A missing format is an error and leaves both names empty. A missing destination, like number
  // 6, is no error and leaves only its own name empty.
  const struct {
    const char* format;
    uint32_t formatId;
    const char* destination;
    uint32_t destinationId;
    const char *errors, *formatName, *destinationName;
  } kCases[] = {
      {"KOMSAMPLE.DLL", 2, "KOTSAMPLE.DLL", 5, "", "Two", "Drawer"},
      {"k7msample", 1, "k7tsample", 6, "", "One", ""},
      {"k7msample", 1, "", 0, "", "One", ""},
      {"k7msample2", 1, "k7tsample", 5, "", "Older", "Drawer"},  // a plug-in has taken its place
      {"k7msample", 3, "k7tsample", 5, "30090 30112", "", ""},
      {"k7mother", 1, "k7tsample", 5, "30090 30112", "", ""},
      {"", 0, "k7tsample", 5, "30090 30112", "", ""},
  };
  for (const auto& c : kCases) {
    CAPTURE(c.format);
    ExportRequest request;
    CHECK(codesOf(ExportDllManager::FindFormatAndDestination(
              {c.format, c.formatId}, {c.destination, c.destinationId}, request)) == c.errors);
    CHECK(request.format.GetName() == c.formatName);
    CHECK(request.destination.GetName() == c.destinationName);
    CHECK(request.format.info.pageOptions == 0);
  }
}
