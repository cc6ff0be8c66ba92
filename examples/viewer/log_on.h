// A report that runs never asks for a password. So whoever shows windows has its tables ask before.
#pragma once
#include "client/Report.h"

// A server without a user is a file, or lets everybody in.
enum class LogOnTo { All, ThoseWithUsers };

// The user has cancelled a log-on. He knows it, so no message is shown, and the report does not run.
struct LogOnCancelled : vr::client::Failure {
  LogOnCancelled();
};

// Asks for the password of each server that the report and its subreports read from and are not logged on to,
// and for another file where one is missing. Throws LogOnCancelled where the user cancels. What only fails is
// left to the run, which tells it; but where that would ask for values first, a table that has gone throws.
void logOn(const vr::client::Report&, LogOnTo = LogOnTo::All);
// For a report that has records, but may need others: who cancels goes on with those.
void logOnWithRecords(const vr::client::Report&);
// Either of them, unless the report has all its records already. A subreport may lack its own.
void logOnToRead(const vr::client::Report&);
