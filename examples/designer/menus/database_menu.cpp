/*
 * Builds the table of database commands: each entry pairs a text with a function that runs it and,
 * mostly, one that tells whether it can run now. The conditions separate tables that the report
 * holds itself from tables that merely exist, because only the former can be removed, renamed or
 * linked here. Every entry but logging on has such a condition.
 */
#include "designer/menus/menus.h"

using vr::client::DReport;

// Whether the report reads something that has a location: tables, or cubes, which only grids read.
static bool hasPlaces(DesignWindow& w) {
  // Without a surface the answer is false; with tables it is true at once, and the objects need
  // not be searched.
  if (!w.surface() || hasTables(w)) return w.surface();
  for (const Band& band : w.surface()->bands().all())
    for (const vr::client::Object& object : band.section.ReportObjects())
      if (object.as<vr::client::ReportObject>().Kind() == vr::vrOlapGridObject) return true;
  return false;
}

// Tables of a dictionary have their names and drivers from it, and come and go with it.
static constexpr auto hasOwnTables = is<&DReport::canDoDatabaseVisualLink>;
// A report without tables may get its first ones; one whose tables come from a dictionary has
// tables but not its own, so it is refused.
static bool canHaveOwnTables(DesignWindow& w) {
  return w.surface() && (hasOwnTables(w) || !hasTables(w));
}

std::span<const Command> databaseCommands() {
  // Static, because the returned span only points at the array and must outlive this call.
  static const Command kCommands[] = {
      {.text = "&Add Tables...", .run = dialogWithTables<&DReport::addDatabase>, .can = canHaveOwnTables},
      {.text = "&Remove Tables...", .run = dialog<&DReport::removeDatabase>, .can = hasOwnTables},
      {.text = "Set &Location...", .run = dialogWithTables<&DReport::setDatabaseLocation>, .can = hasPlaces},
      {.text = "Set Al&ias...", .run = dialog<&DReport::setAliasName>, .can = hasOwnTables},
      {.text = "Lin&ks...", .run = dialog<&DReport::doDatabaseVisualLink>, .can = hasOwnTables},
      {""},
      {.text = "&Verify Database", .run = dialogWithTables<&DReport::verifyDatabase>, .can = hasTables},
      {.text = "&Convert Database Driver...",
       .run = call<&DReport::ConvertDatabaseDriver>,
       .can = hasOwnTables},
      {.text = "Show S&QL Query...",
       .run = dialog<&DReport::showSQLQuery>,
       .can = is<&DReport::canShowSQLQuery>},
      {.text = "Stored &Procedure Parameters...",
       .run = dialog<&DReport::storeProcParam>,
       .can = is<&DReport::canStoreProcParam>},
      {""},
      {.text = "Log &On Server...", .run = call<&DReport::LogOnServer>},
      {.text = "Log O&ff Server...",
       .run = call<&DReport::LogOffServer>,
       .can = is<&DReport::canEnableLogOffServer>},
  };
  return kCommands;
}
