#pragma once
#include "automation/served/body.h"
#include "output/print/print_export_job.h"

namespace vr {

PrintExportJob& jobOf(const ServedBody&);  // Makes it on first use.

}  // namespace vr
