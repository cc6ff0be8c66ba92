#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FieldObject.h"
#include "designer/menus/menus.h"

using vr::client::DReport;

static void select(DesignWindow& w) {
  w.design().selectExpert(int32_t(w.handle()), w.selected<vr::client::FieldObject>());
}
// Whether the report that is shown has a table from the driver of cubes. isOLAPReport answers for the main
// report and its subreports together.
static bool readsCube(DesignWindow& w) {
  if (!w.surface()) return false;
  for (const vr::client::DatabaseTable& table : w.report().Database().Tables())
    if (table.DllName() == "XQOESBSE.DLL") return true;
  return false;
}
// Whether there is something to sort: the report's groups, or else those of a cube's members.
static bool canSortGroups(DesignWindow& w) {
  return hasGroups(w) ? w.design().getNSummaryFieldsInGroup() > 0 : readsCube(w);
}
static void sortGroups(DesignWindow& w) {
  w.design().editGroupSortOrder(int32_t(w.handle()), w.selected<vr::client::FieldObject>());
}

std::span<const Command> reportCommands() {
  static const Command kCommands[] = {
      {.text = "&Select Records...", .run = select, .contexts = OfObjects},
      {.text = "Selection &Formula|&Records...", .run = dialog<&DReport::editRecordSelectionFormula>},
      {.text = "Selection &Formula|&Groups...", .run = dialog<&DReport::editGroupSelectionFormula>},
      {""},
      {.text = "&Group Expert...", .run = dialog<&DReport::changeGroupExpert>, .can = hasGroups},
      {.text = "&Delete Group...", .run = dialog<&DReport::DeleteGroup>, .can = hasGroups},
      {.text = "Sort &Records...", .run = dialog<&DReport::editReportRecordSortOrder>},
      {.text = "S&ort Groups...", .run = sortGroups, .can = canSortGroups},
      {.text = "&Hierarchical Grouping...",
       .run = dialog<&DReport::changeReportHierarchicalOptions>,
       .can = hasGroups},
      {""},
      {.text = "Report &Expert...",
       .run =
           [](DesignWindow& w) {
             // {}: this host's project has no report designers.
             w.design().reenterReportExpert(int32_t(w.handle()), w.file().project(), {});
           }},
      {.text = "St&yle Expert...", .run = dialog<&DReport::styleExpert>},
      {.text = "&Alerts...", .run = dialog<&DReport::setReportAlerts>},
      {.text = "Set &Print Date...", .run = call<&DReport::setPrintDate>, .can = showsMainReport},
  };
  return kCommands;
}
