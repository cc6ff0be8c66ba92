// Files of other programs' formats for tests. The programs that make them know nothing of our readers.
#pragma once
#include <string>

// The packages belong to the system's interpreter, which need not be the first in the search path.
inline constexpr char kSystemPython[] = "/usr/bin/python3";

// Runs makers/MAKER.py, whose head tells what the lines say. Throws when it fails.
void makeFile(const std::string& maker, const std::string& lines, const std::string& path);
