// A field's format as the number format of a spreadsheet: "#,##0.00;(#,##0.00)", "dd/mm/yyyy hh:mm".
#pragma once
#include <string>

#include "output/export/layout_api.h"

namespace vr {

std::string numberFormatCode(const ExportNumberFormat&);
// The format code for dates, times, and moments that have both. Empty for other types.
std::string momentFormatCode(const ExportFieldFormatSet&, ExportValueType);

}  // namespace vr
