// Links have a direction. The table from which they reach the most wanted tables drives the read, and every
// other table hangs on the first one through which it is reached.
#include <algorithm>
#include <set>

#include "database/access/read/read_plan.h"
#include "database/access/table_driver.h"

namespace vr {
namespace {

void appendNumbers(std::vector<uint16_t>& list, const std::vector<uint16_t>& more) {
  list.insert(list.end(), more.begin(), more.end());
}

// Hangs `to` on `from` when a link leads there. A query can honour all such links, a file only the first.
bool DBLinkReadTables(const DBLinkList& links, DBReadTable& from, DBReadTable& to) {
  for (size_t position = 0; position < links.size(); position++) {
    const DBLinkRecord& link = links[position];
    if (link.from != from.record || link.to != to.record || link.fromFields.empty()) continue;
    if (!to.parent) {
      to.parent = &from;
      to.link = {position,      link.fromFields, link.ToFields(),  link.ServingIndexes(),
                 link.joinType, link.lookupType, link.partialMatch};
    } else if (!link.ServingIndexes().empty() && DBIsQueryTable(*to.record)) {
      appendNumbers(to.link.fromFields, link.fromFields);
      appendNumbers(to.link.toFields, link.ToFields());
      appendNumbers(to.link.indexes, link.ServingIndexes());
      to.link.partialMatch = false;
    }
  }
  return to.parent != nullptr;
}

// Answers how many wanted tables are reached from `start`, itself included.
size_t DBComputeLinkLevels(const DBLinkList& links, DBReadPlan& plan, DBReadTable& start) {
  for (const auto& table : plan.tables) {
    table->level = kUnjoinedLevel;
    table->parent = nullptr;
    table->link = {};
  }
  if (!start.IsRecurring()) return 0;
  start.level = kDrivingLevel;
  size_t reached = start.wanted;
  for (int16_t level = kDrivingLevel, deepest = kDrivingLevel; level <= deepest; level++) {
    for (const auto& from : plan.tables) {
      if (from->level != level) continue;
      for (const auto& to : plan.tables) {
        if (to->level != kUnjoinedLevel || !to->IsRecurring() || !DBLinkReadTables(links, *from, *to))
          continue;
        to->level = deepest = level + 1;
        reached += to->wanted;
      }
    }
  }
  return reached;
}

// A table drives the read well if it may have several records. A file is opened to count them.
ErrorCode DBIsGoodDrivingTable(const DBConnectionRecord& connection, const DBReadTable& table, bool& good) {
  good = false;
  if (!table.IsRecurring()) return 0;
  good = table.record->isServerTable || DBIsQueryTable(*table.record);
  if (good) return 0;

  std::unique_ptr<DBLocalFile> file;
  if (auto e = DBLocalFile::Open(connection, *table.record, table.description, nullptr, file)) return e;
  uint32_t count = 0;
  if (auto e = file->CountRecords(count)) return e;
  good = count > 1;
  return 0;
}

ErrorCode DBChooseDrivingTable(const DBConnectionRecord& connection, DBReadPlan& plan, size_t& mostReached) {
  std::vector<DBReadTable*> candidates;
  mostReached = 0;
  for (const auto& table : plan.tables) {
    const size_t reached = DBComputeLinkLevels(connection.links, plan, *table);
    if (reached > mostReached) candidates.clear();
    mostReached = std::max(mostReached, reached);
    if (reached == mostReached) candidates.push_back(table.get());
  }
  // The last candidate drives when no other is good, so it need not be asked.
  for (DBReadTable* candidate : candidates) {
    bool good = candidate == candidates.back();
    if (!good)
      if (auto e = DBIsGoodDrivingTable(connection, *candidate, good)) return e;
    if (!good) continue;
    DBComputeLinkLevels(connection.links, plan, *candidate);
    break;
  }
  return 0;
}

// Adds all tables that have links, because the way between two wanted tables may lead through them.
ErrorCode DBAddLinkTables(const DBLinkList& links, DBReadPlan& plan) {
  const size_t wantedCount = plan.tables.size();
  for (const DBLinkRecord& link : links)
    for (DBTableRecord* end : {link.from, link.to})
      if (auto e = DBAddReadTable(plan, *end)) return e;
  for (size_t i = wantedCount; i < plan.tables.size(); i++) plan.tables[i]->wanted = false;
  return 0;
}

// A table stays when it is wanted or a wanted one hangs on it. The parents form a tree, so this ends even
// when the links run in a circle. Also: DBLeadsToWantedTable.
void DBDropUnneededTables(DBReadPlan& plan) {
  std::set<const DBReadTable*> needed;
  for (const auto& table : plan.tables) {
    if (!table->wanted) continue;
    for (const DBReadTable* step = table.get(); step; step = step->parent) needed.insert(step);
  }
  std::erase_if(plan.tables, [&](const auto& table) { return !needed.contains(table.get()); });
}

// A table above all wanted ones, of which nothing is wanted, would only repeat their records or lose some.
void DBDropTablesAbove(const DBLinkList& links, DBReadPlan& plan) {
  const auto isChildOf = [](const DBReadTable* parent) {
    return [=](const auto& table) {
      return table->parent == parent;
    };
  };
  for (;;) {
    const auto top =
        std::ranges::find(plan.tables, kDrivingLevel, [](const auto& table) { return table->level; });
    if (top == plan.tables.end() || (*top)->wanted ||
        std::ranges::count_if(plan.tables, isChildOf(top->get())) != 1)
      return;
    DBReadTable& next = **std::ranges::find_if(plan.tables, isChildOf(top->get()));
    plan.tables.erase(top);
    DBComputeLinkLevels(links, plan, next);
  }
}

// The tables of one level change places among themselves, into the order of their links.
void DBOrderLevelsByLinks(DBReadPlan& plan) {
  auto& tables = plan.tables;
  for (size_t i = 0; i < tables.size(); i++)
    for (size_t later = i + 1; later < tables.size(); later++)
      if (tables[later]->level == tables[i]->level && tables[later]->link.position < tables[i]->link.position)
        std::swap(tables[i], tables[later]);
}

// Whether one query can join the two tables.
bool canJoinInQuery(const DBTableRecord& first, const DBTableRecord& other) {
  if (!first.isServerTable)
    return !other.isServerTable &&
           DBCompareNames(first.driverName, other.driverName, DBNameMatch::IgnoringCase);
  std::shared_ptr<PhysSQLDriver> driver;
  std::vector<SQLJoinChoice> joins;
  return DBTablesShareQuery(first, other) && !DBGetTableServerDriver(first, driver) &&
         !driver->SQLFetchJoinOptionInfo(joins) && !joins.empty();
}

// Whether the links from the driving table have not led to it.
bool isLeftOver(const std::unique_ptr<DBReadTable>& table) {
  return table->level == kUnjoinedLevel && table->IsRecurring();
}

// The table and those to which links lead from it, a parent before its children.
std::vector<DBReadTable*> leftOversFrom(const DBLinkList& links, const DBReadPlan& plan, DBReadTable& start) {
  std::vector<DBReadTable*> reached = {&start};
  for (size_t i = 0; i < reached.size(); i++)
    for (const auto& to : plan.tables)
      if (isLeftOver(to) && std::ranges::find(reached, to.get()) == reached.end() &&
          std::ranges::any_of(links, [&](const DBLinkRecord& link) {
            return link.from == reached[i]->record && link.to == to->record && !link.fromFields.empty();
          }))
        reached.push_back(to.get());
  return reached;
}

// A table joins the driving query only behind its parent. One that hangs on a table of another connection is
// looked up, though it may lie on the query's server.
void collectDrivingTables(DBReadPlan& plan) {
  std::vector<DBReadTable*> byLevel;
  for (const auto& table : plan.tables)
    if (table->level > kUnjoinedLevel) byLevel.push_back(table.get());
  std::ranges::stable_sort(byLevel, {}, &DBReadTable::level);

  plan.driving.clear();
  if (byLevel.empty()) return;
  DBReadTable& first = *byLevel.front();
  first.inDrivingQuery = DBIsQueryTable(*first.record);
  plan.driving.push_back(&first);
  for (DBReadTable* table : byLevel) {
    if (!table->parent || !table->parent->inDrivingQuery || !canJoinInQuery(*first.record, *table->record))
      continue;
    table->inDrivingQuery = true;
    table->level = kDrivingLevel;
    plan.driving.push_back(table);
  }
}

}  // namespace

ErrorCode DBPlanLinkLevels(const DBOpenedDatabase& database, DBReadPlan& plan) {
  const DBConnectionRecord& connection = database.Connection();
  const size_t wantedCount = plan.tables.size();
  size_t reached = 0;
  if (auto e = DBChooseDrivingTable(connection, plan, reached)) return e;
  if (reached < wantedCount) {
    if (auto e = DBAddLinkTables(connection.links, plan)) return e;
    if (plan.tables.size() > wantedCount) {
      if (auto e = DBChooseDrivingTable(connection, plan, reached)) return e;
      DBDropUnneededTables(plan);
      DBDropTablesAbove(connection.links, plan);
    }
  }
  DBOrderLevelsByLinks(plan);
  collectDrivingTables(plan);
  return 0;
}

ErrorCode DBDefPlanTables(const DBOpenedDatabase& database, DBReadPlan& plan) {
  if (auto e = DBBuildReadTableList(database, plan)) return e;
  return DBPlanLinkLevels(database, plan);
}

ErrorCode DBNestUnlinkedTables(const DBLinkList& links, DBReadPlan& plan) {
  if (std::ranges::none_of(plan.tables, isLeftOver)) return 0;
  if (auto e = DBAddLinkTables(links, plan)) return e;
  int16_t deepest = 0;
  for (const auto& table : plan.tables) deepest = std::max(deepest, table->level);
  for (;;) {
    std::vector<DBReadTable*> tree;
    size_t most = 0;  // wanted tables; of starts that reach as many, the first is wanted itself
    for (const auto& start : plan.tables) {
      if (!isLeftOver(start)) continue;
      std::vector<DBReadTable*> reached = leftOversFrom(links, plan, *start);
      const size_t wanted = std::ranges::count_if(reached, &DBReadTable::wanted);
      if (wanted <= most) continue;
      most = wanted;
      tree = std::move(reached);
    }
    if (tree.empty()) break;
    // Each gets a level of its own, so that all its records are read again for each record above it.
    for (size_t i = 0; i < tree.size(); i++) {
      for (size_t from = 0; from < i && !tree[i]->parent; from++)
        DBLinkReadTables(links, *tree[from], *tree[i]);
      tree[i]->level = ++deepest;
    }
  }
  DBDropUnneededTables(plan);
  return 0;
}

}  // namespace vr
