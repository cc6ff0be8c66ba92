#pragma once
#include "client/Report.h"

// Whether the report has read its records, or brought them in its file. A subreport may lack its own, because no
// page shows it; then the report's HasSavedData is false all the same.
bool hasRecords(const vr::client::Report&);
