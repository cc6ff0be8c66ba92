#include "database/documents/join_plan.h"

#include <algorithm>
#include <set>

#include "database/access/registry/first_failure.h"
#include "database/sources/server_source.h"

namespace vr {
namespace {

// A table that cannot be opened counts as empty.
uint32_t countSourceRecords(DBTableSource& table) {
  if (table.OpenDataFile()) return 0;
  uint32_t count = 0;
  const ErrorCode result = table.NRecurringRecordsToRead(count);
  (void)table.CloseDataFile();
  return result ? 0 : count;
}

bool oneQueryJoins(DBTableSource& first, const DBTableSource& other) {
  auto* server = dynamic_cast<DBServerTableSource*>(&first);
  auto* otherServer = dynamic_cast<const DBServerTableSource*>(&other);
  return server && otherServer && server->MatchesSource(*otherServer) && server->HasJoinOptions();
}

}  // namespace

DBJoinPlan::~DBJoinPlan() {
  nodes_.clear();
  for (DictLink* link : links_) link->Close();
}

ErrorCode DBJoinPlan::Plan(std::span<DictField* const> fields,
                           std::span<DBTableSource* const> furtherTables) {
  if (std::ranges::any_of(document_.CollectTables(), &DBTableSource::IsOpen))
    return QMSetError(error::databaseAlreadyRead);
  if (auto e = createRangeNodes(fields, furtherTables)) return e;
  const size_t wantedCount = nodes_.size();
  if (wantedCount == 0) return 0;
  if (wantedCount > 1)
    if (auto e = openLinks()) return e;

  if (planJoin(wantedCount) < wantedCount) {
    if (auto e = createLinkNodes()) return e;
    if (nodes_.size() > wantedCount) {
      planJoin(wantedCount);
      dropUnlinkedNodes();
      dropTablesAbove();
    }
  }
  orderReadNodes();
  collectServerGroup();
  return 0;
}

DBReadNode* DBJoinPlan::FindReadNode(const DBTableSource& table) const {
  const auto found = std::ranges::find_if(nodes_, [&](const auto& node) { return &node->table == &table; });
  return found == nodes_.end() ? nullptr : found->get();
}

// ---- The nodes

ErrorCode DBJoinPlan::addNode(DBTableSource& table, DBReadNode::Purpose purpose) {
  if (FindReadNode(table)) return 0;
  if (auto e = table.LoadFieldsAndIndexes()) return e;
  nodes_.push_back(std::make_unique<DBReadNode>(table, purpose));
  return 0;
}

ErrorCode DBJoinPlan::createRangeNodes(std::span<DictField* const> fields,
                                       std::span<DBTableSource* const> furtherTables) {
  std::vector<DBTableSource*> tables;
  FirstFailure failure;
  for (DictField* field : fields)
    if (!field->CollectSourceTables(tables)) failure.Note(QMSetError(error::badFormulaCode));
  tables.insert(tables.end(), furtherTables.begin(), furtherTables.end());
  // The first of several tables that could drive the read does, whichever fields came into use first.
  const std::vector<DBTableSource*> all = document_.CollectTables();
  std::ranges::stable_sort(tables, {}, [&](DBTableSource* table) { return std::ranges::find(all, table); });
  // CollectSourceTables has selected fields in the tables, and only a table's node takes that back when it
  // ends. So the nodes are made after a failure too.
  for (DBTableSource* table : tables) failure.Note(addNode(*table, DBReadNode::Purpose::Fields));
  return failure.Raise();
}

ErrorCode DBJoinPlan::openLinks() {
  for (size_t i = 0; i < document_.GetLinkCount(); ++i) {
    DictLink& link = document_.GetLink(i);
    if (!link.Open()) return QMSetError(error::dictionaryIntegrityError);
    links_.push_back(&link);
    if (!link.GetFromPhysicalTable() || !link.GetToPhysicalTable())
      return QMSetError(error::dictionaryIntegrityError);
  }
  return 0;
}

ErrorCode DBJoinPlan::createLinkNodes() {
  for (const DictLink* link : links_)
    for (DBTableSource* end : {link->GetFromPhysicalTable(), link->GetToPhysicalTable()})
      if (auto e = addNode(*end, DBReadNode::Purpose::Link)) return e;
  return 0;
}

// A node stays when it is wanted or a wanted one hangs on it. The parents form a tree, so this ends even when
// the links run in a circle.
void DBJoinPlan::dropUnlinkedNodes() {
  std::set<const DBReadNode*> needed;
  for (const auto& node : nodes_)
    for (const DBReadNode* step = node.get(); step && node->IsRangeNode(); step = step->parent)
      needed.insert(step);
  std::erase_if(nodes_, [&](const auto& node) { return !needed.contains(node.get()); });
}

// A table above all wanted ones, of which nothing is wanted, would only repeat their records or lose some.
void DBJoinPlan::dropTablesAbove() {
  const auto isChildOf = [](const DBReadNode* parent) {
    return [=](const auto& node) {
      return node->parent == parent;
    };
  };
  for (;;) {
    const auto top = std::ranges::find(nodes_, kDrivingLevel, [](const auto& node) { return node->level; });
    if (top == nodes_.end() || (*top)->IsRangeNode() ||
        std::ranges::count_if(nodes_, isChildOf(top->get())) != 1)
      return;
    DBReadNode& next = **std::ranges::find_if(nodes_, isChildOf(top->get()));
    nodes_.erase(top);
    assignLevelsFrom(next);
  }
}

// ---- The levels

// Chooses the table that drives the read: the first of those from which links reach most of the wanted
// tables. Answers how many wanted tables it reaches.
size_t DBJoinPlan::planJoin(size_t wantedCount) {
  DBReadNode* root = nullptr;
  size_t mostReached = 0;
  for (const auto& candidate : nodes_) {
    if (nodes_.size() == 1 || mostReached == wantedCount) break;
    const size_t reached = assignLevelsFrom(*candidate);
    if (reached <= mostReached || !isGoodRoot(*candidate)) continue;
    root = candidate.get();
    mostReached = reached;
  }
  return assignLevelsFrom(root ? *root : *nodes_.front());
}

size_t DBJoinPlan::assignLevelsFrom(DBReadNode& root) {
  for (const auto& node : nodes_) node->ResetLink();
  root.level = kDrivingLevel;
  return assignJoinLevel(root);
}

// Answers how many wanted tables hang on the node, with its own.
size_t DBJoinPlan::assignJoinLevel(DBReadNode& node) {
  std::vector<DBReadNode*> children;
  for (size_t position = 0; position < links_.size(); ++position) {
    DictLink& link = *links_[position];
    if (link.GetFromPhysicalTable() != &node.table || link.GetFromFieldArray().empty()) continue;
    DBReadNode* target = FindReadNode(*link.GetToPhysicalTable());
    if (!target || (target->level != kUnjoinedLevel && target->parent != &node)) continue;
    if (target->level == kUnjoinedLevel) children.push_back(target);
    target->level = int16_t(node.level + 1);
    target->SetLink(node, link, position);
  }
  size_t reached = node.IsRangeNode();
  for (DBReadNode* child : children) reached += assignJoinLevel(*child);
  return reached;
}

// Where links join no tables, a file with one record at most is no good root, since its record can stand
// beside every row of another table. A server counts as good: it tells how many records it has only after a
// query.
bool DBJoinPlan::isGoodRoot(const DBReadNode& root) const {
  return std::ranges::any_of(nodes_, &DBReadNode::IsLinked) || root.table.IsServerSource() ||
         countSourceRecords(root.table) > 1;
}

void DBJoinPlan::orderReadNodes() {
  std::ranges::stable_sort(nodes_, {}, [](const auto& node) {
    return std::tuple(node->level == kUnjoinedLevel, node->level, node->linkPosition);
  });
}

// A table joins the driving query only behind its parent. One that hangs on a table of another connection is
// looked up, though it may lie on the query's server.
void DBJoinPlan::collectServerGroup() {
  DBReadNode& root = *nodes_.front();
  root.inDrivingQuery = root.table.IsServerSource();
  driving_ = {&root};
  for (const auto& node : nodes_) {
    if (!node->parent || !node->parent->inDrivingQuery || !node->LinksPlainFields() ||
        !oneQueryJoins(root.table, node->table))
      continue;
    node->inDrivingQuery = true;
    node->level = kDrivingLevel;
    driving_.push_back(node.get());
  }
}

}  // namespace vr
