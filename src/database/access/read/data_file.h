// A table that its driver has opened. Reading it is the same for a file and for a table on a server.
#pragma once
#include <memory>
#include <vector>

#include "database/access/connection_record.h"
#include "database/access/registry/session.h"

namespace vr {

// The operations answer what the driver's do.
class DBDataFile {
 public:
  virtual ~DBDataFile() = default;  // Ends the reading and closes the table, whatever the driver says.

  virtual DriverHandle Handle() const = 0;
  // For those who want to hear what the driver says. Afterwards the reading is over, or the table closed.
  virtual ErrorCode EndReading() = 0;
  virtual ErrorCode Close() = 0;

  // The only record of a table of the kind Flat.
  virtual ErrorCode ReadFlat(const RecordBuffers&, bool& got) = 0;
  // `skipped` counts the records that the driver passed over before this one.
  virtual ErrorCode ReadNext(const RecordBuffers&, bool& got, uint32_t& skipped) = 0;
  virtual ErrorCode LookUp(const LookupKey&, const RecordBuffers&, bool& got) = 0;
  // The next ReadNext gives the first record again. A file answers error::notSupported.
  virtual ErrorCode Rewind() = 0;
  virtual ErrorCode CountRecords(uint32_t& count) = 0;
  // The reading rests, and may go on much later. A server keeps its records anyway.
  virtual ErrorCode KeepForLater() { return 0; }
  // The text of a memo or the bytes of a blob, for the reference that its slot in the record holds.
  virtual ErrorCode FetchMemo(const std::byte* slot, FieldType, std::string& contents) = 0;

  bool reading = false;  // The driver has been prepared for reading it.
};

class DBLocalFile final : public DBDataFile {
 public:
  // Opens the table's file where it is found now; with indexes, for the chosen one. When that is not where
  // the record says, the record takes the new place. A file that the driver does not recognise answers
  // error::databaseFileNotFound. A failure is shown when the options allow messages.
  static ErrorCode Open(const DBConnectionRecord&, DBTableRecord&, const TableDescription&,
                        const TableIndexes*, std::unique_ptr<DBLocalFile>&);
  // Takes over a file that the driver has opened.
  DBLocalFile(std::shared_ptr<PhysDbDriver> driver, DriverHandle handle)
      : driver_(std::move(driver)), handle_(handle) {}
  ~DBLocalFile() override;

  PhysDbDriver& Driver() const { return *driver_; }
  DriverHandle Handle() const override { return handle_; }
  ErrorCode EndReading() override;
  ErrorCode Close() override;

  ErrorCode ReadFlat(const RecordBuffers&, bool& got) override;
  ErrorCode ReadNext(const RecordBuffers&, bool& got, uint32_t& skipped) override;
  ErrorCode LookUp(const LookupKey&, const RecordBuffers&, bool& got) override;
  ErrorCode Rewind() override;
  ErrorCode CountRecords(uint32_t& count) override;
  ErrorCode KeepForLater() override;
  ErrorCode FetchMemo(const std::byte* slot, FieldType, std::string& contents) override;

 private:
  std::shared_ptr<PhysDbDriver> driver_;
  DriverHandle handle_ = 0;
  bool open_ = true;
};

// When the server answers error::serverNotOpened, the session leaves the registry and all tables forget it,
// so that the next read logs on again. While records are read, one that a client has opened by itself stays.
class DBServerFile final : public DBDataFile {
 public:
  // A table that the server does not have answers error::databaseFileNotFound.
  static ErrorCode Open(std::shared_ptr<DBSession>, DBTableRecord&, std::unique_ptr<DBServerFile>&);
  static ErrorCode Open(std::shared_ptr<DBSession>, const SQLTableToOpen&, std::unique_ptr<DBServerFile>&);
  // Opens the file for the chosen indexes of a stored description.
  static ErrorCode Open(std::shared_ptr<DBSession>, const std::string& location, const TableDescription&,
                        const TableIndexes&, std::unique_ptr<DBServerFile>&);
  // Takes over a table that the session's driver has opened.
  DBServerFile(std::shared_ptr<DBSession> session, SQLDataFile handle)
      : session_(std::move(session)), handle_(handle) {}
  ~DBServerFile() override;

  SQLDataFile Handle() const override { return handle_; }
  ErrorCode EndReading() override;
  ErrorCode Close() override;
  // Builds and executes a query of open tables of this one's session.
  ErrorCode Execute(SQLQueryArguments&, SQLGeneratedParts&, SQLQueryProgress*);
  // Tells the driver with each read what is wanted. `fields` outlive the file.
  void SetWantedFields(const std::vector<SQLQueryField>& fields);
  // Makes this the table whose read also delivers the query's summaries and SQL expressions; with null it no
  // longer does.
  void DeliverComputed(std::byte* values, DriverFlag* nulls);

  ErrorCode ReadFlat(const RecordBuffers&, bool& got) override;
  ErrorCode ReadNext(const RecordBuffers&, bool& got, uint32_t& skipped) override;
  ErrorCode LookUp(const LookupKey&, const RecordBuffers&, bool& got) override;
  ErrorCode Rewind() override;
  ErrorCode CountRecords(uint32_t& count) override;
  ErrorCode FetchMemo(const std::byte* slot, FieldType, std::string& contents) override;

 private:
  PhysSQLDriver& driver() const { return *session_->driver; }
  ErrorCode watched(ErrorCode) const;  // What a read has answered. It may say that the session is lost.

  std::shared_ptr<DBSession> session_;
  SQLDataFile handle_ = 0;
  bool open_ = true;
  SQLReadStatus status_;
  std::vector<SQLWantedField> wanted_;
};

}  // namespace vr
