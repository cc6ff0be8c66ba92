// The values that a parameter offers, and the file in which people keep such lists.
//
//   %%%%Sort <tab> aa                 aa, ad: by text, up or down; na, nd: by number; da, dd: by time
//   %%%%ShowDescOnly <tab> 0          1: only descriptions are shown
//   %%%%Decimal <tab> ,               the symbol before the decimals of numbers; without it, the reader's own
//   value <tab> description           a line for each value; without a description also without the tab
//
// Values are read as they are typed. Dates and times are written as in formulas, "Date (2001, 03, 15)", so
// that they are understood in every region. The file is UTF-8; one that is not valid is read as code page
// 1252. Options hold for the values below them. "%%%%Sort:" and anything up to the tab means the same, more
// tabs may stand before the description, and a value that is none of the parameter's type is left out.
#pragma once
#include "framework/base/error.h"
#include "report/fields/pick_list_order.h"

namespace vr {

class RDReportDefinition;

struct CPickList {
  CPickList(const RDReportDefinition&, const ParameterDescription&);
  CPickList(PickListOrder order, bool showDescriptionOnly)
      : order(order), showDescriptionOnly(showDescriptionOnly) {}

  PickListOrder order;
  bool showDescriptionOnly = false;
  std::vector<ParameterDefault> values;

  void Add(std::vector<ParameterDefault> added) { order.Merge(values, std::move(added)); }
  void CopyTo(ParameterSettings&) const;

  // Adds what the file has, and takes its options. After a failure the list is as it was.
  ErrorCode ImportFile(const std::string& path);
  ErrorCode ExportFile(const std::string& path) const;  // After a failure an older file is as it was.
  void Read(std::string_view file);
  std::string Write() const;
};

// "12.50 - Half a pallet": the value, and its description if it has one.
std::string GetDisplayText(FieldType, const ParameterDefault&);

}  // namespace vr
