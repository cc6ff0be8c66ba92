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

void followSystem(RDFieldFormat& format, FieldType type) {
  const RDDefaultFieldFormats& defaults = RDDefaultFieldFormats::GetInstance();
  if (!format.HoldsFormulas()) return defaults.ApplySystemDefaults(format, type);
  RDFieldFormat plain;
  copyValues(format, plain);
  defaults.ApplySystemDefaults(plain, type);
  copyValues(plain, format);
}

}  // namespace vr
