/*
 * Runs LibreOffice without a window to convert files into a folder, with one shared routine behind
 * both formats. Each call gets a user profile of its own in a temporary folder, so the settings of
 * whoever runs the tests have no influence. The profile's settings file must be written before the
 * program starts, as it has formulas calculated on loading instead of taking the results stored in
 * a workbook. hasOffice only looks for the program, so callers ask it first.
 */
#include "office.h"

#include <filesystem>

#include "support/folder.h"

namespace vr {
namespace {

constexpr char kOffice[] = "/usr/bin/soffice";
constexpr char kAlwaysCalculates[] = R"(<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
<item oor:path="/org.openoffice.Office.Calc/Formula/Load">
<prop oor:name="OOXMLRecalcMode" oor:op="fuse"><value>0</value></prop></item>
</oor:items>)";

void convert(const std::string& format, const std::vector<std::string>& files, const std::string& folder) {
  const TestFolder settings;
  std::filesystem::create_directory(settings / "user");
  writeFile(settings / "user/registrymodifications.xcu", kAlwaysCalculates);
  std::vector<std::string> command{kOffice,      "-env:UserInstallation=file://" + settings.path,
                                   "--headless", "--convert-to",
                                   format,       "--outdir",
                                   folder};
  command.insert(command.end(), files.begin(), files.end());
  outputOf(command);
}

}  // namespace

bool hasOffice() {
  return std::filesystem::exists(kOffice);
}

void convertToPdf(const std::vector<std::string>& files, const std::string& folder) {
  convert("pdf", files, folder);
}

void convertToCsv(const std::vector<std::string>& files, const std::string& folder) {
  convert("csv:Text - txt - csv (StarCalc):44,34,76,1,,0,true,true,false", files, folder);
}

}  // namespace vr
