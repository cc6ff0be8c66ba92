// Which physical tables of a document take part in a read, and through which of its links each is reached.
#pragma once
#include "database/documents/read_node.h"

namespace vr {

class DBJoinPlan {
 public:
  explicit DBJoinPlan(DictDocument& document) : document_(document) {}
  ~DBJoinPlan();  // Closes the tables.
  DBJoinPlan(const DBJoinPlan&) = delete;

  // Plans the read of the fields, and of those tables besides. The table from which links reach most of the
  // others drives the read; tables through which links lead to them are added. Call it once.
  //
  // A formula that does not compile answers error::badFormulaCode, and a link that does not open or lacks a
  // table error::dictionaryIntegrityError. The tables serve one read at a time: while another has them open
  // the answer is error::databaseAlreadyRead.
  ErrorCode Plan(std::span<DictField* const> fields, std::span<DBTableSource* const> furtherTables = {});

  // By their levels, and within a level in the order of their links. Tables that no link reaches come last.
  const std::vector<std::unique_ptr<DBReadNode>>& Nodes() const { return nodes_; }
  // The driving table, then the tables that one query joins to it; a parent comes before its children.
  const std::vector<DBReadNode*>& Driving() const { return driving_; }
  DBReadNode* FindReadNode(const DBTableSource&) const;  // Null when the table takes no part.

 private:
  ErrorCode addNode(DBTableSource&, DBReadNode::Purpose);
  ErrorCode createRangeNodes(std::span<DictField* const>, std::span<DBTableSource* const> furtherTables);
  ErrorCode openLinks();
  ErrorCode createLinkNodes();
  size_t planJoin(size_t wantedCount);
  size_t assignLevelsFrom(DBReadNode& root);
  size_t assignJoinLevel(DBReadNode&);
  bool isGoodRoot(const DBReadNode&) const;
  void dropUnlinkedNodes();
  void dropTablesAbove();
  void orderReadNodes();
  void collectServerGroup();

  DictDocument& document_;
  std::vector<DictLink*> links_;  // They are open.
  std::vector<std::unique_ptr<DBReadNode>> nodes_;
  std::vector<DBReadNode*> driving_;
};

}  // namespace vr
