// The read of a group of linked tables: one statement, whose rows fill the records of all of them. Either its
// rows are read one after the other, or its first table is looked up by key.
#pragma once
#include <chrono>
#include <exception>
#include <future>

#include "plugins/database/common/sql/record_writer.h"
#include "plugins/database/common/sql/server_work.h"

namespace vr::sql {

// How the first table is looked up.
struct KeyFields {
  std::vector<uint16_t> positions;
  bool partialMatch = false;  // The last part, if it is a text, need only be the beginning of the field.
};

// A query serves one thread at a time. Its calls throw Failure. Once reading has failed, it fails in the same
// way at every call: a failure never looks like the end of the rows.
class Query {
 public:
  // Selects the fields that the descriptions want in the record or among the keys, then the summaries and
  // expressions. Nothing runs yet.
  Query(std::shared_ptr<Session>, Select, KeyFields, const ServerWork& = {});
  ~Query() { release(); }

  SQLGeneratedParts shownParts() const;  // The statement with literals for its parameters.
  void check() const;                    // Throws when the database does not take the statement.

  void start();  // Runs the statement from its beginning. `next` does that when nobody has.
  // Starts the query on a thread of its own, and answers whether the first row or the end has come in that
  // time. Until it has, only this may be called again. To end the query meanwhile cancels the statement.
  bool startWithin(std::chrono::milliseconds);
  bool isStarting() const { return starting_.valid(); }
  void rewind();  // The next row is the first one again.
  bool next();    // Moves to the next row; false at the end.
  // Whether `next` can answer within this time. Otherwise it may be asked again.
  bool isNextThereWithin(std::chrono::milliseconds);

  // Moves to the first row with this key, and then `next` moves to the others. The key has a part for each
  // flag in `nulls`, which may be fewer than there are key fields.
  bool lookUp(const std::byte* key, std::span<const DriverFlag> nulls);

  // Writes a table's fields of the present row. Without a row it writes nothing and answers false.
  bool write(size_t table, FieldArea record, FieldArea keys);
  void writeComputed(FieldArea);                             // The same for the summaries and expressions.
  char* newMemo(size_t table, const std::byte* slot) const;  // See RecordWriter::newMemo.

  uint64_t countRows() const;

 private:
  struct TableWriters {
    RecordWriter record, keys;
  };
  struct KeyPart {
    FieldType type;
    uint16_t length;
    ColumnKind comparedAs;
    CellTextRoom room;
  };
  template <class Step>
  auto guarded(Step step);
  Connection& beginRead(Access);
  Access access() const;
  std::string textInTableOrder(Connection&) const;
  std::unique_ptr<Rows> stream(Connection&) const;
  std::unique_ptr<Rows> streamDistinct(Connection&, const std::string& text) const;
  std::unique_ptr<Rows> streamSorted(Connection&, const std::string& text) const;
  void prepareLookup(size_t partCount);
  void release();

  std::shared_ptr<Session> session_;
  Select select_;
  KeyFields key_;
  SQLGeneratedParts parts_;
  std::vector<SortKey> sortKeys_;
  SQLUserParts userParts_;
  bool hasUserText_;  // Clauses or expressions of the report stand in the statement.
  std::vector<TableWriters> writers_;
  RecordWriter computed_;
  std::vector<KeyPart> keyParts_;
  std::vector<Cell> parameters_;  // The arguments of procedures, then the parts of a key.

  // The statements must go before their transaction.
  std::optional<Transaction> transaction_;
  std::unique_ptr<Rows> stream_;
  std::unique_ptr<PreparedStatement> lookup_;

  bool hasStarted_ = false;
  Rows* rows_ = nullptr;  // One of the two statements, for as long as it may have more rows.
  const Cell* row_ = nullptr;
  std::future<const Cell*> starting_;
  std::optional<const Cell*> firstRow_;  // A row that was fetched before `next` has asked for it.
  std::exception_ptr failure_;
};

}  // namespace vr::sql
