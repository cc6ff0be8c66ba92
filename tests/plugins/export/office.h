// How LibreOffice reads our files. Tests that ask it are skipped where it is missing.
#pragma once
#include <string>
#include <vector>

namespace vr {

bool hasOffice();

// Converts files to others of the same names in the folder.
void convertToPdf(const std::vector<std::string>& files, const std::string& folder);
// Here texts have quotes, numbers have none, and each formula is worked out anew.
void convertToCsv(const std::vector<std::string>& files, const std::string& folder);

}  // namespace vr
