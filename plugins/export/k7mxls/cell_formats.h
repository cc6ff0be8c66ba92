// A field's format as the number format of a spreadsheet: "#,##0.00;(#,##0.00)", "dd/mm/yyyy hh:mm".
#pragma once
#include <optional>
#include <string>

#include "output/export/layout_api.h"

namespace vr {

struct CellFormat {
  std::string code;
  // A number that is nearer to 0 has only zeros to show, and takes a code without a sign for them.
  double shownFrom = 0;
  std::string codeForZeros;
  // The decimals to which pages round, where they are fewer than the code shows. With -1 these are tens.
  std::optional<int> roundedTo;
  std::string symbol;  // of a currency; each cell shows it, also where pages have one only
  auto operator<=>(const CellFormat&) const = default;
};

CellFormat numberFormatOf(const ExportNumberFormat&, ExportValueType);
// The format code for dates, times, and moments that have both. Empty for other types, and where a sheet has
// no code that shows the same.
std::string momentFormatCode(const ExportFieldFormatSet&, ExportValueType);

}  // namespace vr
