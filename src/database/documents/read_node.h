// One physical table in the read of a document: its place in the join, and the key with which it is looked
// up. Its values lie in the table's own records, from where the document's fields take them.
#pragma once
#include "database/access/read/driver_ranges.h"
#include "database/access/read/level_stepper.h"
#include "database/access/read/lookup_key.h"
#include "database/dictionary/document.h"
#include "database/sources/table_source.h"

namespace vr {

class DBReadNode final : public DBJoinNode {
 public:
  enum class Purpose {
    Fields,  // The read needs fields of the table.
    Link,    // The table takes part only because links lead through it.
  };
  // The table's fields and indexes have been loaded for the node, which releases them.
  DBReadNode(DBTableSource& table, Purpose purpose) : table(table), purpose_(purpose) {}
  ~DBReadNode();  // Closes the table, in which no field is selected afterwards.
  DBReadNode(const DBReadNode&) = delete;

  DBTableSource& table;
  // Whether the read needs fields of the table.
  bool IsRangeNode() const { return purpose_ == Purpose::Fields; }

  // ---- The place in the join

  DBReadNode* parent = nullptr;
  size_t linkPosition = 0;      // of its first link among the document's
  bool inDrivingQuery = false;  // The server joins the table, so nobody looks it up.
  bool IsLinked() const { return parent != nullptr; }
  bool IsLookedUp() const { return parent && !inDrivingQuery; }

  void ResetLink();
  // Hangs this node on another one by a link, which is open while the node lives. A server's table takes
  // every further link from that node too, a file none.
  void SetLink(DBReadNode& from, DictLink&, size_t position);
  // Whether a query can compare the link's fields, which it cannot when one is a formula.
  bool LinksPlainFields() const;
  // The link as a query is told of it, without the places of its tables.
  SQLQueryLink BuildLinkDescriptor() const;

  // ---- Opening, in this order

  // Fills the description and the indexes, and selects its link's fields in the parent's second record. A
  // link without an index answers error::linkIndexMissing; one with another number of fields than its
  // indexes, error::sqlLinkFieldCount; one whose fields rest on another table than the parent,
  // error::notSupported; one between values that cannot be compared, error::fieldsNotLinked.
  ErrorCode PrepareLink();
  // Lays out the two records of the node, and gives the description their places. The node that
  // `deliversComputed` has room for the summaries and SQL expressions of its query.
  ErrorCode LayOut();
  bool deliversComputed = false;
  TableDescription description;
  TableIndexes indexes;
  std::optional<DBParamList> parameters;
  // The table for the choice of ranges and indexes. It is good while the node is.
  DBIndexedTable AsIndexedTable(const DBOpenedDatabase&) const;
  // Opens the table for the chosen indexes, if there are any.
  ErrorCode Open();
  std::optional<LookupOptions> GetLookupOptions() const;  // Only a table that is looked up has them.

  // ---- Reading

  uint32_t* counter = nullptr;  // May be null. It counts the records that are read in sequence.
  ErrorCode ReadRecord(bool first, bool& got) override;
  void Clear() override;
  ErrorCode KeepForLater() override { return table.KeepForLater(); }

 private:
  // The current value of a from-field.
  struct KeyValue {
    std::vector<std::byte> bytes;
    DriverFlag isNull = 1;
  };
  ErrorCode prepareKey();
  ErrorCode buildKey(bool& canMatch);

  const Purpose purpose_;
  bool opened_ = false;
  std::vector<DictField*> fromFields_;
  std::vector<DBTableField*> toFields_;  // There are none when the index's key is an expression.
  std::vector<DBTableIndex*> toIndexes_;
  SQLJoinType joinType_ = SQLJoinType::Equal;
  bool partialMatch_ = false;
  std::vector<KeyValue> keyValues_;
  DBLookupKey key_;
};

}  // namespace vr
