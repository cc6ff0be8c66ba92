// Opens reports, and tells people what is wrong with a file.
#pragma once
#include "client/Application.h"

// A failure tells of which file it is: "orders.rpt cannot be opened. File not found."
vr::client::Report openReport(const vr::client::Application&, const std::string& path);

// Why a file could not be read.
std::string reasonOf(const vr::client::Failure&);
vr::client::Failure failureOfFile(const std::string& path, const char* whatFails, const vr::client::Failure&);
