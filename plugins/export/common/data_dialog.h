#pragma once
#include "dialogs/export-records.h"
#include "plugins/export/common/options_dialog.h"

namespace vr {

// The two check boxes with which this dialog and others begin. They have the same ids in all templates.
template <class Block>
void exchangeDataOptions(CDataExchange& x, Block& options) {
  DDX_Check(x, numbersAndDatesDialog::kNumbers, options.useReportNumberFormat);
  DDX_Check(x, numbersAndDatesDialog::kDates, options.useReportDateFormat);
}

// Asks whether numbers and dates look as in the report. Throws kExportCancelled.
FormatOptions askForDataOptions(CWnd* parent, const ExportReportInfo&, const OptionsForm&);

}  // namespace vr
