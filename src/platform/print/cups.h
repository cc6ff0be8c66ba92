// The system's printers, through the programs that come with them. Without these there are none.
#pragma once
#include <string>
#include <vector>

#include "platform/print/printer.h"

namespace vr {

std::vector<std::string> systemPrinters();  // as of the last seconds
// Numbers as in DEVMODE::defaultSource, with the printer's names for them.
std::vector<std::pair<int16_t, std::string>> systemPaperSources(const std::string& printer);
// Prints the file `pdf`. Answers whether the system has taken it.
bool printOnSystem(const std::string& printer, const std::string& title, const DEVMODE&,
                   const std::string& pdf);

}  // namespace vr
