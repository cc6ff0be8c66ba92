// Settings of a report's printer as properties of one line. A report and its subreports share one printer.
//
//   static constexpr auto PaperSize = PrinterSetting{&DEVMODE::paperSize, DM_PAPERSIZE}.within(0, 256);
#pragma once
#include <functional>

#include "automation/served/properties.h"
#include "platform/print/printer.h"

namespace vr {

class RDReportDocument;

struct PrinterSetting {
  int16_t DEVMODE::*value;
  uint32_t bit;
  Need readNeed = Need::Idle;
  static constexpr Need need = Need::Ready;
  PropertyRange range{INT16_MIN, INT16_MAX, {}};

  constexpr PrinterSetting within(int32_t lowest, int32_t highest) const {
    return {value, bit, readNeed, {lowest, highest, {}}};
  }
  int32_t get(const ServedBody&) const;  // 0 where the printer's own settings apply
  // The report gets a new printer with the setting; 0 leaves it to the printer.
  Status put(const ServedBody&, int32_t) const;
};

// Gives the report a printer of this name, or the default one without a name. Where it does not work,
// error::invalidPrinter, and the report keeps the one that it has.
Status ApplyPrinter(RDReportDocument&, const DEVNAMES&, const DEVMODE* settings);
// The report stays with its printer. Does nothing if it has none.
ErrorCode ChangePrinterSettings(RDReportDocument&, const std::function<void(DEVMODE&)>& change);

}  // namespace vr
