// Reading a document by joining its physical tables. A document stands between a report and its tables
// (database/dictionary/document.h): it is a view of a dictionary, or a query file, which info_lib_query.h
// reads instead.
//
// A database file is opened by itself. Tables on a server are opened in groups: the driving table with those
// that its query joins, and each other one alone.
#pragma once
#include "database/documents/document_read.h"
#include "database/documents/join_plan.h"

namespace vr {

class DBJoinRead final : public DBDocumentRead {
 public:
  DBJoinRead(DictDocument&, DBRead&);  // Both outlive it.
  ~DBJoinRead() override;

  const DBJoinPlan& GetPlan() const { return plan_; }
  ErrorCode GetRecordCount(uint32_t& count) override;

 private:
  using NodeGroup = std::span<DBReadNode* const>;

  ErrorCode prepare(DBOpenedDatabase&, const DBReadArguments&) override;
  ErrorCode readRow(bool& got) override;
  ErrorCode layOutNodes();
  ErrorCode openTables(DBOpenedDatabase&, const DBReadArguments&);
  ErrorCode showQuery(DBOpenedDatabase&, const DBReadArguments&);
  ErrorCode openGroup(DBOpenedDatabase&, NodeGroup, const DBReadArguments&);
  ErrorCode openServerQuery(DBOpenedDatabase&, NodeGroup, const DBReadArguments&);

  DictCatalog& catalog_;
  DBRead& read_;
  DBJoinPlan plan_;
  bool hasRead_ = false;  // a record, or that there is none
  // The catalog's `selection` says what this read wants of the server. The destructor empties it again.
  bool hasSelection_ = false;
};

// Plans the next read of a database whose document is a view of a dictionary, not a query file. It
// fails as DBJoinPlan::Plan and DBCollectDocumentFields do.
ErrorCode DBPlanDocumentTables(const DBOpenedDatabase&, DBJoinPlan&, std::vector<DictField*>& fields);

}  // namespace vr
