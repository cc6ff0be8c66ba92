// A report's files are sought again and again, each in several folders, and one of these may be a home folder
// or a server's share with 100,000 files. So what was listed is remembered for two seconds, unless the folder
// changes before.
#pragma once
#include <filesystem>
#include <string>

namespace vr {

// What the folder calls a file or a folder in it, whose name is given in any letter case. Of several it is
// the first by name, so that every run takes the same. Empty when there is none.
std::string findNameInFolder(const std::filesystem::path& folder, const std::string& name);

}  // namespace vr
