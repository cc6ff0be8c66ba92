// A report that runs never asks for a password. So whoever shows windows has its tables ask before.
#pragma once
#include "client/Report.h"

// Asks for the password of each server that the report and its subreports read from and are not logged on to.
// Who cancels is told by the run.
void logOn(const vr::client::Report&);
// The same, unless the report has its records already.
void logOnToRead(const vr::client::Report&);
