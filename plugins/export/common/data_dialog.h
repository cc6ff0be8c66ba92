#pragma once
#include "plugins/export/common/options_dialog.h"

namespace vr {

// Two check boxes, with which other dialogs begin too.
template <class Block>
void exchangeDataOptions(CDataExchange& x, Block& options) {
  constexpr uint16_t kNumbers = 1000, kDates = 1001;
  DDX_Check(x, kNumbers, options.useReportNumberFormat);
  DDX_Check(x, kDates, options.useReportDateFormat);
}

// Asks whether numbers and dates look as in the report. Throws kExportCancelled.
FormatOptions askForDataOptions(CWnd* parent, const ExportReportInfo&, const OptionsForm&);

}  // namespace vr
