// What the user is asked before a report prints.
#pragma once
#include "framework/print/print_job_settings.h"

namespace vr {

class CWnd;
class Printer;
class RDReportDocument;

// Which pages, how often, and for a printer that writes files also where: its port is a folder then. Answers
// false if the user cancels.
bool AskHowToPrint(CWnd* parent, const Printer&, RDReportDocument&, PrintJobSettings&);

}  // namespace vr
