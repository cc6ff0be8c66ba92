// A report that reads the cube of a generated star into its details, and the same from its tables.
#pragma once
#include "engine/servers/server_report.h"
#include "olap/outline/olap_database.h"
#include "support/star.h"

namespace vr {

inline constexpr char kOutlineDriver[] = "XQOESBSE.DLL";

struct StarReport : LinkedReport {
  explicit StarReport(const Star& star) : star(star) {
    tables.addServerTable("Sales", sqliteLogOn(star.definition), "shop.Sales", kOutlineDriver);
  }

  RDOLAPDatabaseFieldDefinition& column(std::string_view name) {
    return dynamic_cast<RDOLAPDatabaseFieldDefinition&>(field("Sales." + std::string(name)));
  }
  // Shows the dimension with these members.
  RDFieldDefinition& show(std::string_view dimension, std::vector<OlapMember> members) {
    column(dimension).SetMemberLists(std::move(members));
    return LinkedReport::show(column(dimension));
  }
  RDFieldDefinition& values() { return LinkedReport::show(column("Value")); }

  const Star& star;
};

}  // namespace vr
