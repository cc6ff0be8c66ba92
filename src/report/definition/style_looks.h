// What makes up each of the ten styles of a report.
#pragma once
#include <optional>

#include "report/definition/format_styles.h"
#include "report/formats/border.h"

namespace vr {

// An object of a group's header or footer, or of the report's footer.
struct StyledPlace {
  bool outermostGroup = false, header = false, reportFooter = false;
  bool ofCube = false;  // The report is made of one.
  bool isTotal = false;
};

// The lines that a style draws.
enum class StyleRules {
  None,
  Table,      // above and below each record
  DropTable,  // below each record and each group
  Totals,     // around the headings and the totals
  Groups,     // and below the outermost group's header
};

struct StyledItem {
  BorderValues border;
  Color colour = {};
};

struct FormatStyle {
  BorderValues (*border)(const StyledPlace&);
  Color outermostGroup = {}, innerGroups = {}, reportTotal = {};
  StyledItem title = {};
  Color printDate = {}, pageNumber = {}, headings = {};
  bool headingsUnderlined = false;
  std::optional<StyledItem> label = {};  // "Grand Total:"
  bool nameInHeader = true;              // of each group; its footer has the name too
  StyleRules rules = StyleRules::Totals;
  Color thickRule = {}, headingRule = {}, totalRule = {};

  bool isTable() const { return rules == StyleRules::Table || rules == StyleRules::DropTable; }
};

extern const FormatStyle kFormatStyles[kFormatStyleCount];  // by VRReportFormatStyle

}  // namespace vr
