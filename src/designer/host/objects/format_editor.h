// The Format Editor for what a design host has selected.
#pragma once
#include <span>

#include "automation/served/body.h"

namespace vr {

class CWnd;
class RDReportDocument;
class RDReportObject;

// The first object, or the first text among fields, chooses the sheet. The others take what the user changes
// there, and all is one step of the history.
Status RunFormatEditor(CWnd* parent, RDReportDocument&, std::span<RDReportObject* const>);

}  // namespace vr
