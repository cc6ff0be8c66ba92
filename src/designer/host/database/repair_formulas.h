// Formulas that no longer fit the tables.
#pragma once
#include "framework/base/error.h"

namespace vr {

class CWnd;
class RDReportDocument;

// Opens the editor on the formula or SQL expression that has failed, at the place of its error. Another
// failure is only shown.
void RepairFormulas(CWnd* parent, RDReportDocument&, QMErrorInfoPtr failure);

}  // namespace vr
