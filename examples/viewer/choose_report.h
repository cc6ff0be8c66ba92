#pragma once
#include <string>

#include "platform/window/window.h"

// The report file that the user wants to open; empty if none.
std::string chooseReport(vr::CWnd* parent = nullptr);
