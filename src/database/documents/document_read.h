// The read of a database that has a document. A query document delivers the rows of its query; of any other
// the physical tables are joined. Either way the document's fields copy their values into two records:
//
//   flat record       the fields whose values do not depend on the record
//   recurring record  all others, one spare byte, and the server's summaries and SQL expressions
//
// Each begins with the bit map of read_buffers.h, and its values follow each other without a gap. The
// services of access/read/read.h come here by themselves. The document does not change during a read.
#pragma once
#include <memory>

#include "database/access/read/read.h"

namespace vr {

class DictField;

class DBDocumentRead {
 public:
  // Plans the read, lays out its records and opens the tables or the query. A query that cannot be run
  // answers error::serverNotOpened; otherwise it fails as a plain read does. Also: PrepareRead, OpenTables.
  static ErrorCode Prepare(DBOpenedDatabase&, const DBReadArguments&, DBRead&);
  virtual ~DBDocumentRead() = default;  // Also: EndRead.

  // A field that is not read answers error::notSupported.
  ErrorCode GetFieldPosition(const DictField*, DBFieldPosition&) const;
  // Fills the flat record.
  ErrorCode FetchRecordFields() { return fill(flatColumns_, buffers_.flat); }
  // Fills the recurring record. After a failure every further call answers that failure.
  ErrorCode ReadNextRecord(bool& got);
  // How many records the driving table or the query is known to have. Also: GetRootRecordCount.
  virtual ErrorCode GetRecordCount(uint32_t& count) = 0;

 protected:
  explicit DBDocumentRead(DBReadBuffers& buffers) : buffers_(buffers) {}

  virtual ErrorCode prepare(DBOpenedDatabase&, const DBReadArguments&) = 0;
  // Moves the document's fields to the next row.
  virtual ErrorCode readRow(bool& got) = 0;
  // Gives the fields, and the computed ones among those that are wanted, their places.
  ErrorCode layOutRecords(std::span<DictField* const>, const std::vector<SQLQueryField>& wanted);
  static void notePresence(std::vector<std::byte>& record, const DBSlot&, bool hasValue);

 private:
  struct Column {
    DictField* field;
    DBSlot slot;
  };
  static void shareTextRoom(std::vector<Column>&, size_t otherBytes);
  static ErrorCode fill(const std::vector<Column>&, std::vector<std::byte>& record);

  DBReadBuffers& buffers_;
  std::vector<Column> flatColumns_, recurringColumns_;
  ErrorCode failure_ = 0;
};

}  // namespace vr
