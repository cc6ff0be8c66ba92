#pragma once
#include "plugins/export/common/options_dialog.h"

namespace vr {

// The two check boxes with which this dialog and others begin. They have the same ids in all templates.
template <class Block>
void exchangeDataOptions(CDataExchange& x, Block& options) {
  constexpr uint16_t kNumbers = 1000, kDates = 1001;
  DDX_Check(x, kNumbers, options.useReportNumberFormat);
  DDX_Check(x, kDates, options.useReportDateFormat);
}

// Asks whether numbers and dates look as in the report. Throws kExportCancelled.
FormatOptions askForDataOptions(CWnd* parent, const ExportReportInfo&, const OptionsForm&);

}  // namespace vr
