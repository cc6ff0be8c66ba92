// What the SQL core needs of a database: its catalog, its quoting, and rows. SQLite and PostgreSQL each
// implement it. A connection serves one thread and one statement at a time. Every call throws Failure.
#pragma once
#include <chrono>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "plugins/database/common/cells/cell.h"

namespace vr::sql {

using namespace cells;

class Dialect;

// The kinds of numbers come first, up to Money.
enum class ColumnKind : uint8_t {
  Int16,
  Int32,
  Int64,
  Decimal,
  Real,
  Money,
  Boolean,
  Date,
  Time,
  Timestamp,
  Text,
  Bytes,
  Untyped,  // Only its values tell.
};

struct Column {
  std::string name;
  ColumnKind kind = ColumnKind::Text;
  uint32_t characters = 0;      // The declared length of a text; 0 when it has none.
  bool mayBeLonger = false;     // The database stores longer texts, too.
  std::string castTo;           // The type that it is selected as, where its own cannot be read.
  bool isPadded = false;        // It may end in blanks, which the database's functions do not see.
  bool comparesAsText = false;  // The database does not tell whether two of its values are the same.
  bool isSingle = false;        // A 32-bit float, read by its shortest text: as 0.29, not 0.28999999.
  bool isWhole = false;         // A decimal that is declared without places.
  // The column can hold nothing but whole numbers, and SQLite's rows lie in their order.
  bool isRowNumber = false;
  // The collation by which to compare the column, where SQLite lacks its own: that of another program.
  std::string standInCollation;
  // The number of PostgreSQL's type, which compares itself with few others. 0: with all, as in SQLite.
  uint32_t strictType = 0;

  // These are known only after Connection::describeColumns.
  std::string comment;
  bool equalsByBytes = false;  // The collation takes only the same bytes for equal.
  bool isNeverNull = false;
  bool mayBeRead = true;  // by this user, who may have rights to some columns only
};

struct Parameter {
  std::string name;
  std::string type;  // As the database writes it.
  ColumnKind kind = ColumnKind::Text;
};

struct Table {
  std::string schema;
  std::string name;
  std::string comment;
  bool isView = false;
  bool isSystem = false;
  bool needsSchema = false;  // The name alone does not reach the table.
  bool tellsPlaces = false;  // PostgreSQL tells this user where each row lies.

  // A stored procedure is a function that returns rows. Where several share a name, the types of the
  // parameters follow it in `name`.
  std::string function;
  std::vector<Parameter> parameters;
  bool mayWrite = false;
  bool isOldestNamesake = false;  // Several share its name, and it was there first.
  bool isProcedure() const { return !function.empty(); }

  // Or it is one query, which the database has taken as such. Its result has the columns.
  std::string query;
  bool isQuery() const { return !query.empty(); }

  // Whether its rows are stored, and no other table's are read for them.
  bool isStored() const { return !isView && !isQuery() && !isProcedure(); }
};

enum class Access { ReadOnly, ReadWrite };
enum class RowsOf { WholeTable, Selection, Sorting };  // what a query of one table delivers
enum class LetterCase { Counts, Ignored };

// One column of an index. The columns of an index follow each other in key order.
struct IndexColumn {
  std::string index;
  std::string column;
  bool isUnique = false;
  bool isDescending = false;
};

// One pair of columns of a foreign key. The pairs of a key follow each other.
struct ForeignKeyColumn {
  std::string key;
  std::string fromTable, from;  // The tables are named by their locations.
  std::string toTable, to;
};

class Rows {
 public:
  virtual ~Rows() = default;
  // The cells of the next row, which hold until the next call. Null at the end; it must not be asked again.
  virtual const Cell* next() = 0;
  // Whether `next` can answer within this time. Otherwise the database is still at work on the row, and the
  // caller may ask again, or drop the rows.
  virtual bool isThereWithin(std::chrono::milliseconds) { return true; }
  // From now on the caller asks `isThereWithin` before each row, so no long step may run on its thread.
  virtual void workElsewhere() {}
};

// Rows that tell how many cells each of them has, once there is one.
class CountedRows : public Rows {
 public:
  virtual size_t cellCount() const = 0;
};

class PreparedStatement : public Rows {
 public:
  // Starts over with these values for its parameters. They are copied.
  virtual void run(std::span<const Cell> parameters) = 0;
};

// A query over stored tables that sorts its rows. All else that it does, it does row by row.
struct SortedQuery {
  std::string text;
  // The query for only those rows that fulfil a condition. It selects the keys before all else.
  std::function<std::string(const std::string& condition)> part;
  std::vector<bool> descending;  // for each key

  struct RowNumber {
    std::string alias;  // of the table in the query
    std::string table, column;
  };
  std::vector<RowNumber> rowNumbers;  // the columns that number the rows of a table; see Column::isRowNumber
};

class Connection {
 public:
  virtual ~Connection() = default;

  // Whether the database may have changed in a way that this connection would not notice. Only a new one can
  // read it then.
  virtual bool isOutdated() const { return false; }
  // Called at the end of a result's rows. Throws Failure if they may come from two states of the database.
  virtual void checkRows() {}

  // Statements run between these two, in a transaction. Only PostgreSQL's can write; what it has written is
  // undone unless `commit` comes first. `end` answers whether the connection can begin another one.
  virtual void begin(Access) = 0;
  virtual void commit() = 0;
  virtual bool end() noexcept = 0;
  // Lets the transaction go on until the next `begin` or `end`, if nobody else can change the database before
  // its end. Otherwise it answers false, and does nothing. It never waits for a lock.
  virtual bool rest() noexcept { return false; }
  // Makes the statement that is running just now fail soon. Any thread may call it.
  virtual void interrupt() noexcept = 0;
  // Ends the connection under the statement, if a server has not answered that. Any thread may call it.
  virtual void hangUp() noexcept {}

  // Each of these functions takes exactly one query. `stream` is for results of any size and is called once
  // in a transaction; `streamReduced` is the same for a query whose work is large beside its result;
  // `prepare` is for small ones that are asked for again and again; `resultColumns` runs nothing.
  virtual std::unique_ptr<Rows> stream(const std::string& query, std::span<const Cell> parameters = {}) = 0;
  virtual std::unique_ptr<Rows> streamReduced(const std::string& query) { return stream(query); }
  // The same for a query of one stored table that begins with SELECT DISTINCT and has no order; `all` is that
  // query without DISTINCT. Null where the database leaves out repeated rows faster by itself.
  virtual std::unique_ptr<Rows> streamDistinct(const std::string& /*query*/, const std::string& /*all*/) {
    return nullptr;
  }
  // Has several connections sort a part of the rows each. Null where one connection does as well.
  virtual std::unique_ptr<Rows> streamSorted(const SortedQuery&) { return nullptr; }
  // The same query of one stored table, but rows that it does not sort come as they lie in the table,
  // whatever index finds them. Where nothing tells how they lie, it stays as it is.
  virtual std::string inTableOrder(const std::string& query, const Table&, RowsOf) { return query; }
  virtual std::unique_ptr<PreparedStatement> prepare(const std::string& query) = 0;
  // Refuses a query that has more parameters than will get a value.
  virtual std::vector<Column> resultColumns(const std::string& query, size_t parameterCount = 0) = 0;

  // ---- The catalog

  virtual bool hasSchemas() const = 0;  // Whether users name a table with its schema.
  virtual bool isSchema(const std::string& name) = 0;
  // Tables and views, by schema and name. With a location, those whose names it does not end in may be left
  // out.
  virtual std::vector<Table> tables(const std::string& location = {}) = 0;
  virtual std::vector<Table> procedures(const std::string& location = {}) = 0;
  virtual std::vector<Column> columns(const Table&) = 0;
  // Adds what only the catalog tells of them, which most reads need not know.
  virtual void describeColumns(const Table&, std::vector<Column>&) {}
  // By which rules a column of texts compares, as SQL names them. Empty where those of the database hold,
  // which give way to any others. Two columns with rules of their own compare only under named ones.
  virtual std::string collationOf(const Table&, const std::string& /*column*/) { return {}; }
  // Only indexes over plain columns and all rows count. The primary key comes first.
  virtual std::vector<IndexColumn> indexColumns(const Table&) = 0;
  // Null stands for any table.
  virtual std::vector<ForeignKeyColumn> foreignKeyColumns(const Table* from, const Table* to) = 0;

  // ---- The dialect

  // A text as a literal of SQL.
  virtual std::string quoteValue(std::string_view text) = 0;
  // How many bytes a text has when it is read, which is in UTF-8.
  virtual std::string bytesOf(const std::string& text) const { return "octet_length(" + text + ')'; }
  // Whether the database's encoding has all characters of the text. It refuses others.
  virtual bool canHold(std::string_view /*text*/) { return true; }
  // The condition under which a value of this kind equals a key, in a form that an index serves. In it "@"
  // stands for the value and "#" for the number of the key's parameter. A date covers its whole day, a time
  // its whole second.
  virtual std::string_view keyCondition(ColumnKind) const = 0;
  virtual std::unique_ptr<Dialect> dialect(LetterCase) = 0;  // The dialect must not outlive the transaction.

 protected:
  // Runs a query with a small result once.
  virtual std::unique_ptr<Rows> ask(const std::string& query, std::span<const Cell> parameters) = 0;
  // Runs a query of the catalog, and answers the texts of its cells.
  using CatalogRows = std::vector<std::vector<std::string>>;
  virtual CatalogRows catalogRows(const std::string& query, size_t columns,
                                  const std::vector<std::string>& parameters = {});
  // The queries answer a row for each struct, with its members in order; a flag is 1 or 0.
  std::vector<Table> readTables(const std::string& query, const std::vector<std::string>& parameters);
  std::vector<IndexColumn> readIndexColumns(const std::string& query,
                                            const std::vector<std::string>& parameters);
  std::vector<ForeignKeyColumn> readForeignKeyColumns(const std::string& query,
                                                      const std::vector<std::string>& parameters);
};

// A name as SQL takes it literally. Every name in a statement passes here.
std::string quoteName(std::string_view);
std::string quoteTable(const Table&);  // With its schema.
// What stands for the table in a FROM clause, before its alias. A procedure is called with these expressions,
// and with nulls for the rest of its parameters.
std::string sourceOf(const Table&, std::span<const std::string> arguments = {});
// A query without the semicolon that may end it and what follows that, so that it can stand in brackets.
std::string withoutEndMark(std::string_view query);

}  // namespace vr::sql
