#pragma once
#include "automation/served/body.h"
#include "output/print/print_export_job.h"

namespace vr {

PrintExportJob& jobOf(const ServedBody&);  // Makes it on first use.

// After a save. Clients are told what befell the file, such as a full disk, instead of the status that it
// gave.
Status describeSave(ErrorCode failure);

}  // namespace vr
