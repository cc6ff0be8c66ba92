#include "report/formats/system_formats.h"

#include "report/formats/default_formats.h"

namespace vr {

static void copyValues(const RDFieldFormat& from, RDFieldFormat& to) {
  to.common.SetValues(*from.common);
  to.number.SetValues(*from.number);
  to.currency.SetValues(*from.currency);
  to.date.SetValues(*from.date);
  to.time.SetValues(*from.time);
  to.dateTime.SetValues(*from.dateTime);
}

void takeSystemFormat(RDFieldFormat& format, FieldType type) {
  const RDDefaultFieldFormats& defaults = RDDefaultFieldFormats::GetInstance();
  if (!format.HoldsFormulas()) return defaults.ApplySystemDefaults(format, type);
  // ApplySystemDefaults would drop the formulas, so a copy without them takes the system's values.
  RDFieldFormat plain;
  copyValues(format, plain);
  defaults.ApplySystemDefaults(plain, type);
  copyValues(plain, format);
}

void keepCurrency(const RDNumericFieldFormatInstance& kept, RDNumericFieldFormatInstance& now) {
  now.decimalPlaces = kept.decimalPlaces;
  now.roundingType = kept.roundingType;
  if (kept.currencySymbolType == vrCSTNoSymbol) return;  // An amount without a symbol names no currency.
  now.currencySymbol = kept.currencySymbol;
  now.currencySymbolType = kept.currencySymbolType;
  now.currencyPositionType = kept.currencyPositionType;
  now.negativeType = kept.negativeType;  // It goes with the symbol's place.
}

void followSystem(RDFieldFormat& format, FieldType type) {
  if (type != FieldType::Number && type != FieldType::Currency) return takeSystemFormat(format, type);
  const auto amount = type == FieldType::Currency ? &RDFieldFormat::currency : &RDFieldFormat::number;
  const std::shared_ptr<const RDNumericFieldFormatInstance> kept = (format.*amount).values();
  takeSystemFormat(format, type);

  RDNumericFieldFormatInstance now = *(format.*amount);
  keepCurrency(*kept, now);
  if (now != *(format.*amount)) (format.*amount).SetValues(std::move(now));
}

}  // namespace vr
