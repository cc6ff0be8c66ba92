// The working form of a link between two tables: it is filled, checked, and then stored.
//
//   DBTableLink link(database);
//   link.fromTable = &connection.ItemOf(orders);
//   link.toTable = &connection.ItemOf(customers);
//   link.fromFields = {connection.ItemOf(orders).GetField(1)};
//   link.toFields = {connection.ItemOf(customers).GetField(0)};
//   if (!link.Validate() || !link.Apply()) ...
#pragma once
#include "database/access/opened_database.h"
#include "database/definition/table_item.h"

namespace vr {

// A dictionary's document, which keeps its links itself.
class DBLinkOwner {
 public:
  // The numbers are those of the to-table's indexes whose keys, one after the other, begin with the
  // to-fields.
  virtual void AddTableLink(const DBTableLink&, std::span<const uint16_t> indexNumbers) = 0;

 protected:
  ~DBLinkOwner() = default;
};

class DBTableLink : public QMObject {
 public:
  explicit DBTableLink(DBOpenedDatabase& database) : database_(&database) {}
  explicit DBTableLink(DBLinkOwner& owner) : owner_(&owner) {}  // Also: ConstructWithId.
  ~DBTableLink() override;
  DBTableLink(const DBTableLink&) = delete;

  // The tables and fields that are joined. The link owns none of them. The fields are joined pairwise.
  DBTableItemBase *fromTable = nullptr, *toTable = nullptr;
  DBFieldItems fromFields, toFields;

  // These three mean what those of DBLinkRecord do.
  SQLJoinType joinType = SQLJoinType::Equal;
  DBLookupType lookupType = DBLookupType::Parallel;
  bool partialMatch = false;
  // The index of the to-table that is to serve the link. It does not count within one server.
  std::optional<uint16_t> indexNumber;

  // Each table is logged on for use, until ReleaseTables or the end of the link. Those that were acquired
  // must outlive that.
  void AcquireTables();
  void ReleaseTables();

  enum class Messages { Hide, Show };
  // Whether the link can be stored. Within one server, each to-field must be in an index, and a stored
  // procedure is linked from nowhere. Otherwise the to-fields must be the leading keys of one index, which is
  // chosen now unless there is a choice. Without both tables, without fields, with more fields on one side or
  // with more than kMostLinkIndexes indexes it is invalid without a message. Fields of different types only
  // bring a warning, and so do different lengths where a single pair links.
  bool Validate(Messages = Messages::Hide);
  // Puts the pairs into the key order of the index, and appends the link to those of the database or hands it
  // to the owner. Answers false and stores nothing exactly when the link is not valid.
  bool Apply();

 private:
  DBOpenedDatabase* const database_ = nullptr;
  DBLinkOwner* const owner_ = nullptr;
  std::vector<DBTableItemBase*> acquired_;
};

}  // namespace vr
