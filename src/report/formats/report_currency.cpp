/*
 * Derives a currency format for a whole report from the amounts it shows. It walks the objects up
 * to the first suitable currency field, compares that field's symbol with the default one, and
 * gives a format only if they differ.
 */
#include "report/formats/report_currency.h"

#include "report/fields/field_definition.h"
#include "report/formats/field_format.h"
#include "report/formats/system_formats.h"
#include "report/objects/formatted_fields.h"
#include "values/default_format.h"

namespace vr {

static const RDFieldFormat* formatOfFirstAmount(const RDReportDefinition& report) {
  for (const RDReportObject* object : allObjects(report))
    for (const auto& [field, format] : formattedFields(*object))
      if (field && format && field->GetValueType() == FieldType::Currency &&
          format->common->useSystemDefaults)
        return format;
  return nullptr;
}

// Trims spaces at both ends only. The result views the caller's characters, so these must outlive
// it.
static std::string_view withoutBlanks(std::string_view symbol) {
  constexpr std::string_view kBlank = " ";
  while (symbol.starts_with(kBlank)) symbol.remove_prefix(1);
  while (symbol.ends_with(kBlank)) symbol.remove_suffix(1);
  return symbol;
}

std::optional<RDNumericFieldFormatInstance> CurrencyFormatOf(const RDReportDefinition& report) {
  const RDFieldFormat* shown = formatOfFirstAmount(report);
  RDNumericFieldFormatInstance format = defaultAmountFormat(/*currency=*/true);
  // Blanks beside a symbol are ignored: "EUR " and "EUR" count as the same currency.
  if (!shown || withoutBlanks(shown->currency->currencySymbol) == withoutBlanks(format.currencySymbol))
    return {};
  keepCurrency(*shown->currency, format);
  return format;
}

}  // namespace vr
