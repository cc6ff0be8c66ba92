// The outlines of the cubes that a report reads into its details. While a cube's session is open its server
// is asked, once for all cross-tabs. A report that was saved with its data has only what reading has
// learned.
#include <map>
#include <unordered_set>

#include "database/access/registry/driver_registry.h"
#include "database/definition/database_definition.h"
#include "engine/grids/object/cross_tab_object.h"
#include "engine/value_grids/cross_tab_grid.h"
#include "olap/outline/olap_database.h"
#include "olap/values/outline_order.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"

namespace vr {
namespace {

// Damaged pairs may form circles or endless chains.
constexpr uint16_t kMostGenerations = 256;

// False covers a driver that is no OlapDriver as well as a server that fails, so that the caller
// can turn to the learned members in both cases.
bool askServer(const DBSession& session, const OlapColumn& column, const std::string& aliasTable,
               OutlineInfo& info) {
  auto* driver = dynamic_cast<OlapDriver*>(session.driver.get());
  DriverHandle outline = 0;
  if (!driver || driver->SQLOpenOutline(session.connection, outline, /*forBrowsing=*/false)) return false;
  // The failure is kept until the outline is closed. Returning at once would leave it open on the
  // connection.
  const ErrorCode failure =
      driver->SQLFetchAllOutlineInfo(session.connection, column.GetQualifiedDimension(), aliasTable, info);
  static_cast<void>(driver->SQLCloseOutline(session.connection, outline, false));
  return !failure;
}

// Walks the pairs level by level, so that a parent has its place before its children name it. From
// Year-Q1, Year-Q2 and Q1-Jan come Year at place 0, Q1 at 1, Q2 at 2, and Jan at 3 with parent 1.
MemberOutline outlineOf(const OutlineInfo& info, bool showsAliases) {
  std::unordered_map<std::string_view, std::string_view> aliases;
  if (showsAliases)
    for (const MemberDescription& member : info.members)
      if (!member.alias.empty()) aliases.emplace(member.name, member.alias);

  std::unordered_map<std::string_view, std::vector<std::string_view>> below;
  // Holds the children first. A parent that can still be inserted is therefore nobody's child, and
  // becomes a top member once, however many pairs name it. A circle that no top member leads to is
  // left out.
  std::unordered_set<std::string_view> known;
  for (const auto& [parent, child] : info.parentsAndChildren) {
    below[parent].push_back(child);
    known.insert(child);
  }
  struct Member {
    std::string_view name;
    uint32_t parent;
    uint16_t generation;
  };
  std::vector<Member> members;
  for (const auto& [parent, child] : info.parentsAndChildren)
    if (known.insert(parent).second) members.push_back({parent, MemberOutline::kNone, 1});
  MemberOutline outline;
  // The loop appends to the vector it walks, which may move its elements. So it goes by index and
  // copies the member.
  for (size_t i = 0; i < members.size(); ++i) {
    const Member member = members[i];
    const auto alias = aliases.find(member.name);
    const uint32_t place =
        outline.Add(std::string(alias == aliases.end() ? member.name : alias->second), member.parent);
    if (member.generation == kMostGenerations) continue;
    // Taking the children out lets them be listed once. With A-B, B-C and C-B, B is added under A
    // and again under C, but the second B gets no children, and the circle ends.
    if (const auto found = below.extract(member.name))
      for (const std::string_view child : found.mapped())
        members.push_back({child, place, uint16_t(member.generation + 1)});
  }
  return outline;
}

class OutlinesOfCubes final : public OutlineOfGroups {
 public:
  OutlinesOfCubes(const RDCrossTabDefinition& crossTab, DBOpenedDatabase& database)
      : crossTab_(crossTab), database_(database) {}

  // The outline belongs to this object, and the pointer is good as long as it lives. Groups with
  // the same dimension and alias table share one outline.
  const MemberOutline* Find(Axis axis, size_t group) override {
    const RDGroupOptions& options = *crossTab_.GetGroupOptions(axis, group);
    const auto* field = dynamic_cast<const RDOLAPDatabaseFieldDefinition*>(options.GetConditionField());
    // A time series adds up members that lie side by side.
    if (!field || options.GetSortDirection() == vrSpecifiedOrder ||
        std::ranges::count(field->GetMembers(), olapCode::TimeSeries, &OlapMember::code))
      return nullptr;
    OlapColumn column;
    if (FindOlapColumn(database_, field->GetFieldHandle(), column)) return nullptr;
    const std::string& aliasTable = column.field->firstExtraText;
    std::shared_ptr<const MemberOutline>& members = outlines_[{column.dimension, aliasTable}];
    if (!members) members = outlineNow(column, aliasTable);
    return members.get();
  }

 private:
  // An outline kept with the database counts only while the session it came from is still the open
  // one; after a new connection the server is asked again. If asking fails, nothing is kept there,
  // and the learned members serve this time.
  std::shared_ptr<const MemberOutline> outlineNow(const OlapColumn& column, const std::string& aliasTable) {
    const auto makeOutline = [&](const OutlineInfo& info) {
      return std::make_shared<const MemberOutline>(outlineOf(info, !aliasTable.empty()));
    };
    if (const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(column.table->session)) {
      DBOutline::OfSession& known =
          DBOutline::Of(database_).ofSessions[{column.GetQualifiedDimension(), aliasTable}];
      if (known.members && known.session.lock() == session) return known.members;
      OutlineInfo info;
      if (askServer(*session, column, aliasTable, info)) {
        known = {session, makeOutline(info)};
        return known.members;
      }
    }
    return makeOutline({column.dimension->values, column.dimension->subFields});
  }

  const RDCrossTabDefinition& crossTab_;
  DBOpenedDatabase& database_;
  // The outlines that were read, by the dimension and the alias table.
  std::map<std::pair<const DBFieldRecord*, std::string>, std::shared_ptr<const MemberOutline>> outlines_;
};

}  // namespace

// Both axes use the same outlines, so a dimension is not looked up twice. An error ends the work,
// but an axis done before it stays reordered.
ErrorCode DSCrossTabGrid::ApplyOutlineOrder() {
  const RDReportDefinition& report = *GetCrossTab().GetReportDefinition();
  DBDatabaseDefinition& database = report.GetDatabaseDefinition();
  if (!database.CountCubes()) return 0;
  OutlinesOfCubes outlines(GetCrossTab().GetDefinition(), database.GetOpenedDatabase());
  for (Axis axis : kAxes)
    if (auto e = OrderByOutline(axis, outlines)) return e;
  return 0;
}

}  // namespace vr
