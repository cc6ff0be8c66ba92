#pragma once
#include <string>

// Runs cases of this test program again in a process that has no display. Throws when they fail.
void runWithoutDisplay(const std::string& testCases);
