// What the file of a printed document is called.
#pragma once
#include <string>

namespace vr {

// The title without what a file's name cannot have, and without an extension. Where nothing is left of it,
// "Report".
std::string FileNameOfJob(const std::string& title);

}  // namespace vr
