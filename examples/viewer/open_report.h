// Opens reports, and tells people what is wrong with a file.
#pragma once
#include "client/Application.h"
#include "client/ParameterValueInfos.h"

// A failure tells of which file it is: "orders.rpt cannot be opened. File not found."
// Who only shows a report opens a copy: others can save the file meanwhile.
vr::client::Report openReport(const vr::client::Application&, const std::string& path,
                              vr::VROpenReportMethod = vr::vrOpenReportByDefault);

// The only value that each parameter offers, so that the report shows at once. Empty where there is something
// to choose or to enter: then the user is asked for all of them.
vr::client::ParameterValueInfos proposedValues(const vr::client::Report&);

// Why a file could not be read.
std::string reasonOf(const vr::client::Failure&);
vr::client::Failure failureOfFile(const std::string& path, const char* whatFails, const vr::client::Failure&);
