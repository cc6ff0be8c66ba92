// The sheets "Custom Styles", which edit each attribute of a number, or of a date and a time. They change the
// sample at once; Cancel gives it back as it was.
#pragma once
#include "designer/format/values/currency_symbol_page.h"
#include "designer/format/values/date_page.h"
#include "designer/format/values/date_time_page.h"
#include "designer/format/values/number_page.h"
#include "designer/format/values/time_page.h"
#include "framework/dialogs/property_sheet.h"

namespace vr {

class VCustomStyleSheet : public QMPropertySheet {
 protected:
  VCustomStyleSheet(CWnd* parent, FormatSample&, const FormulaOwner&);
  void Add(VFormatPage&);
  void OnCancel() override;

 private:
  FormatSample& sample_;
  const FormatSample before_;
  const FormulaOwner owner_;
};

class VNumberCustomStyleSheet : public VCustomStyleSheet {
 public:
  VNumberCustomStyleSheet(CWnd* parent, FormatSample&, const FormulaOwner&);

 private:
  VCurrencySymbolPage currencySymbol_;
  VNumberFormatPage number_;
};

// Dates have one page, times another, and both together a third one for their order.
class VDateTimeCustomStyleSheet : public VCustomStyleSheet {
 public:
  VDateTimeCustomStyleSheet(CWnd* parent, FormatSample&, const FormulaOwner&);

 private:
  VDateTimeFormatPage dateTime_;
  VDateFormatPage date_;
  VTimeFormatPage time_;
};

}  // namespace vr
