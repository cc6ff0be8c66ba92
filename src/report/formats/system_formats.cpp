/*
 * Brings a field's format into line with the system or with a new value type while keeping what
 * still applies. takeSystemFormat is the common step: followSystem calls it and then puts an
 * amount's currency and decimals back, and fitFormat calls it for formats that follow the system.
 * followNewType starts from the new type's default, restores the parts that both types have and
 * ends in fitFormat if there are such parts. What is to be kept must be read before the system's
 * or default values overwrite it.
 */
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
  // The copy starts with the format's own values, so parts that the system does not set for this
  // type come back unchanged instead of as those of a fresh format.
  copyValues(format, plain);
  defaults.ApplySystemDefaults(plain, type);
  copyValues(plain, format);
}

// Decimals are taken over even without a symbol. Kept "€" with 2 decimals against "$" with 0 gives
// "€" with 2; kept without a symbol and 2 decimals gives "$" with 2.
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
  // Must be taken before takeSystemFormat puts the system's values in their place.
  const std::shared_ptr<const RDNumericFieldFormatInstance> kept = (format.*amount).values();
  takeSystemFormat(format, type);

  RDNumericFieldFormatInstance now = *(format.*amount);
  keepCurrency(*kept, now);
  if (now != *(format.*amount)) (format.*amount).SetValues(std::move(now));
}

// Currencies have a format of their own.
static bool isPlainNumber(FieldType type) {
  return IsNumericType(type) && type != FieldType::Currency;
}

// Numbers whose decimals nobody has chosen get those of their new type.
static void fitDecimals(RDFieldFormat& format, FieldType before, FieldType now) {
  if (!isPlainNumber(before) || !isPlainNumber(now)) return;
  const RDDefaultFieldFormats& defaults = RDDefaultFieldFormats::GetInstance();
  const RDNumericFieldFormatInstance &was = *defaults.GetFormatForValueType(before)->number,
                                     &usual = *defaults.GetFormatForValueType(now)->number;
  // Decimals count as chosen when they differ from the old type's default. With defaults of 0
  // before and 2 now, a format with 0 gets 2, while one with 1 keeps 1.
  if (format.number->decimalPlaces != was.decimalPlaces || format.number->roundingType != was.roundingType ||
      (was.decimalPlaces == usual.decimalPlaces && was.roundingType == usual.roundingType))
    return;
  RDNumericFieldFormatInstance& values = format.number.edit();
  values.decimalPlaces = usual.decimalPlaces;
  values.roundingType = usual.roundingType;
}

void fitFormat(RDFieldFormat& format, FieldType before, FieldType now) {
  if (format.common->useSystemDefaults)
    takeSystemFormat(format, now);
  else
    fitDecimals(format, before, now);
}

void followNewType(RDFieldFormat& format, FieldType before, FieldType now) {
  const RDFieldFormat chosen = format;
  // Nobody would find a faulty condition in a part that the new type does not show.
  format = RDFieldFormat();
  // Parts that are not restored below keep these defaults, without the old formulas.
  RDDefaultFieldFormats::GetInstance().CopyDefaultInto(format, now);
  const bool areNumbers = isPlainNumber(before) && isPlainNumber(now);
  const auto hasDate = [](FieldType type) {
    return type == FieldType::Date || type == FieldType::DateTime;
  };
  const auto hasTime = [](FieldType type) {
    return type == FieldType::Time || type == FieldType::DateTime;
  };
  // From Date to DateTime only areDates holds: the chosen date part stays and the time part is the
  // new default.
  const bool areDates = hasDate(before) && hasDate(now), areTimes = hasTime(before) && hasTime(now);
  if (areNumbers) format.number = chosen.number;
  if (areDates) format.date = chosen.date;
  if (areTimes) format.time = chosen.time;
  // Read here because the next line replaces the common part that holds it.
  const bool followsSystem = format.common->useSystemDefaults;
  format.common = chosen.common;
  // Nothing chosen for the old type's values was kept, so the new type's default decides whether
  // to follow the system.
  if (!areNumbers && !areDates && !areTimes) {
    if (format.common->useSystemDefaults != followsSystem)
      format.common.edit().useSystemDefaults = followsSystem;
  } else {
    fitFormat(format, before, now);
  }
}

}  // namespace vr
