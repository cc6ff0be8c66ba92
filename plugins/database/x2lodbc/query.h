// A statement that runs, and its rows.
#pragma once
#include <deque>
#include <exception>

#include "plugins/database/common/sql/catalog.h"
#include "plugins/database/common/sql/rows_ahead.h"
#include "plugins/database/x2lodbc/saved_table.h"
#include "plugins/database/x2lodbc/statement.h"

namespace vr::info {

class RunningQuery {
 public:
  // Throws Failure for what the database does not take.
  RunningQuery(std::unique_ptr<sql::Transaction>, sql::Statement);

  // A field for each column. Where the database does not tell a type or a length, the first rows do.
  const std::vector<SavedField>& fields() const { return fields_; }
  // As the driver's entry KeepFieldTypes does.
  bool keepTypes(std::span<const SavedDataFieldRecord* const>, bool mayChange);
  // Adds the next row to the table, and answers false at the end. Once it has failed, it fails in the same
  // way at every call.
  bool appendNext(SavedTable&);
  bool isNextThereWithin(std::chrono::milliseconds);  // or the end, or a failure

 private:
  const Cell* next();  // The cells hold until the next call; null at the end.
  void readAhead(std::span<sql::Sample> columns);
  void makeRoomForLaterTexts(std::span<const sql::Column>);

  std::unique_ptr<sql::Transaction> transaction_;
  const sql::Statement statement_;
  std::unique_ptr<sql::Rows> rows_;  // Null when it has come to its end.
  std::deque<sql::RowBatch> ahead_;  // The rows that tell the types, until they have been asked for.
  std::vector<SavedField> fields_;
  std::exception_ptr failure_;
};

}  // namespace vr::info
