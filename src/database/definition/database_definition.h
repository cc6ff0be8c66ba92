// The tables of a report or a subreport, as the rest of the engine sees them: their columns, links, places
// and log-ons, and the reading of their records. One thread at a time works on it.
//
//   database.AddTableAtLocation({"orders.dbf"});
//   database.FindQualifiedField("orders.total", total);
//   database.CountField(total, CountedAs::Use);
//   database.PrepareRead();
//   database.GetReadFieldPosition(total, position);
//   database.ReadNextRecord(record, got);  // until there is none
//   database.EndRead();
//
// Tables, links and the fields of a table are named by their places, from 0. A place past the end, and a
// handle that stands for no column, answer error::notSupported. A read that is prepared goes on with the
// tables and links as they were; only adding or removing a table and loading answer
// error::databaseAlreadyRead then.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <span>

#include "database/access/report_options.h"
#include "database/access/table_info.h"
#include "framework/objects/proxy.h"

namespace vr {

class DBOpenedDatabase;
class DBTableRef;
class OlapCube;
class QMTLVFile;
class RDPromptingVarFieldDefinition;
class RDReportDocument;
class SQLQueryProgress;
struct DBFieldPosition;
struct DBLinkInfo;
struct DBServerTableRequest;
struct DBTableList;
struct DBTablePrivateData;
struct DBVerifyManner;
struct PhysDbParamValue;
struct ReadRequest;
struct SQLQueryChange;
enum class CountedAs : uint8_t;
enum class DBChangeKind : uint32_t;
enum class SQLCapability : uint32_t;

class DBDatabaseDefinition final : public QMObjectWithProxy {
 public:
  // A new definition has no tables, and the user's options. The owner may be null. Also: Create.
  explicit DBDatabaseDefinition(RDReportDocument* owner = nullptr);
  // Also: CreateOverDatabase.
  DBDatabaseDefinition(RDReportDocument* owner, std::unique_ptr<DBOpenedDatabase>);
  // Ends the reads of this database, and logs off the calling thread's sessions that no other report uses.
  ~DBDatabaseDefinition() override;
  DBDatabaseDefinition(const DBDatabaseDefinition&) = delete;

  RDReportDocument* GetOwner() const { return owner_; }
  void SetOwner(RDReportDocument*);
  QMDocBase* GetDocument() const override;

  // For the services of database/access, which the dialogs and the object model call on it. A load replaces
  // it.
  DBOpenedDatabase& GetOpenedDatabase() const { return *database_; }
  // Takes other tables in place of its own, and answers those. Handles and observers belong to their
  // database; the listener stays. Also: ResetLogOnState.
  std::unique_ptr<DBOpenedDatabase> SetOpenedDatabase(std::unique_ptr<DBOpenedDatabase>);

  DBReportOptions& options();
  const DBReportOptions& options() const;
  // The listener hears of columns that change or go, and of renamed tables. It may be null.
  void SetListener(DBChangeListener*);
  // What last changed the tables, which decides whether parameter values are asked for again. Also:
  // GetChangeKind, SetChangeKind.
  DBChangeKind GetState() const;
  void SetState(DBChangeKind);

  // ---- The stream "Database (TLV)". Loading logs on nowhere, and needs no driver.

  // In the document's storage. A stream that cannot be opened answers that failure, and one that cannot be
  // read error::databaseDefinitionNotCreated with the reason as its cause; then nothing has changed.
  ErrorCode LoadFromReport(RDReportDocument&);
  ErrorCode SaveToReport(RDReportDocument&);  // Also: SaveToStorage.
  ErrorCode LoadFromStream(QMTLVFile&);       // Also: CreateFromStream.
  ErrorCode SaveToStream(QMTLVFile&);
  // The report has all its fields. Those that its dictionary no longer has go now.
  ErrorCode OnReportLoaded();
  // Relative locations count from the folder of this file.
  void SetReportPath(std::string_view);
  // One object for each table, which writes its place into the stream "ReportInfo".
  std::vector<std::unique_ptr<QMObject>> DescribeTables() const;
  // With a no, the message says why. Also: CheckOlderFormat.
  bool CanSaveInOlderFormat(std::string& message) const;

  // ---- Columns. A handle stays good while its column is counted, also through a verification; one that is
  // only found, until the next change.

  ErrorCode GetTables(std::vector<DBTableInfo>&) const;
  // A name that no column has answers error::notSupported, and shows nothing.
  ErrorCode FindField(std::string_view table, std::string_view field, DBFieldHandle&);
  ErrorCode FindQualifiedField(std::string_view tableDotField, DBFieldHandle&);
  ErrorCode GetColumnInfo(DBFieldHandle, DBColumnInfo&) const;
  // For a field's first use or hold, and its last. A column with a use is read. Also: AddFieldToRead,
  // RemoveFieldFromRead.
  void CountField(DBFieldHandle, CountedAs);
  void ReleaseField(DBFieldHandle, CountedAs);
  ErrorCode IsDictionaryFormula(DBFieldHandle, bool& isFormula) const;

  // A column's key: its kind and its length as words, then its bytes. kNoFieldHandle has the empty key of
  // kind 0. Also: WriteFieldKeyTSLV, ReadFieldKeyTSLV, WriteFieldKeyArchive, ReadFieldKeyArchive.
  ErrorCode WriteColumnReference(DBFieldHandle, QMTSLVStream&) const;
  ErrorCode ReadColumnReference(DBFieldHandle&, QMTSLVStream&);
  ErrorCode WriteArchivedColumnReference(DBFieldHandle, QMArchive&) const;
  ErrorCode ReadArchivedColumnReference(DBFieldHandle&, QMArchive&);

  // ---- Tables

  uint16_t GetTableCount() const;
  ErrorCode GetTableAlias(uint16_t table, std::string&) const;
  ErrorCode GetTableFields(uint16_t table, std::vector<DBColumnInfo>&) const;
  // An observer of each (observers.h).
  std::vector<std::unique_ptr<DBTableRef>> CollectTables() const;
  bool HasServerTables() const;
  bool UsesDictionary() const;
  // Whether the tables lie on more than one kind of database. Also: NeedsLogOn.
  bool UsesSeveralDrivers() const;

  // Appends the table of a data file, those of a dictionary, or of a directory those with the sub-location
  // for a name, or all. Also: AddFileTable, ChooseTableForAlias.
  ErrorCode AddTableAtLocation(const DBTableLocation&);
  // Appends a table or stored procedure of an open session. Also: AddSessionTable, ChooseTableEx.
  ErrorCode AddTable(const DBServerTableRequest&);
  // Appends the table "ado" for a command on a connection of the driver for the host's record sets. Also:
  // AddAdoCommand.
  ErrorCode AddActiveDataSource(std::string_view connectionText, std::string_view command);
  // Formulas follow the new name. One that another table has answers error::aliasExists. Also: RenameTable.
  ErrorCode SetTableAlias(uint16_t table, std::string_view);
  // Removes a table with its links. While a column of it is counted the answer is error::tableInUse. Also:
  // DeleteTable.
  ErrorCode RemoveTable(uint16_t table);
  // An alias that no table has answers error::databaseFileNotFound. Also: RemoveTableByAlias.
  ErrorCode RemoveTableByName(std::string_view alias);

  // ---- Links. Those of a dictionary do not change during a read: that answers error::databaseAlreadyRead.

  uint16_t GetLinkCount() const;
  ErrorCode GetLinkInfo(uint16_t link, DBLinkInfo&) const;  // Also: GetLink.
  // The new link becomes the last one, in place of those between the same two tables in this direction. A
  // link that cannot be made answers error::fieldsNotLinked and changes nothing.
  ErrorCode AddLink(const DBLinkInfo&);
  // Removes the link between two tables, if there is one. That there is none is no failure.
  ErrorCode RemoveLink(uint16_t fromTable, uint16_t toTable);

  // ---- Where tables lie, and who logs on. With `allTables` a change also goes to the tables that agree with
  // this one in what is changed.

  ErrorCode GetTableLocation(uint16_t table, DBTableLocation&) const;
  ErrorCode SetTableLocation(uint16_t table, const DBTableLocation&);
  // Moves each data file to the folder of the path. It goes on after a failure, and answers the first. Only
  // tests call it.
  ErrorCode SetLocationFromPath(std::string_view path);
  // See table_list.h.
  void GetTableLocations(DBTableList&) const;
  void ApplyTableLocations(const DBTableList&);

  ErrorCode GetTableLogOnInfo(uint16_t table, TableLogOn&) const;
  ErrorCode SetTableLogOnInfo(uint16_t table, const TableLogOn&, bool allTables);
  ErrorCode GetTableSessionInfo(uint16_t table, DBSessionInfo&) const;
  ErrorCode SetTableSessionInfo(uint16_t table, const DBSessionInfo&, bool allTables);
  ErrorCode GetTablePrivateData(uint16_t table, DBTablePrivateData&) const;
  ErrorCode SetTablePrivateData(uint16_t table, const DBTablePrivateData&);
  ErrorCode GetTableDllInfo(uint16_t table, DBDriverInfo&) const;
  // Whether the table can be opened now. It logs on if it must.
  bool TestTableConnectivity(uint16_t table);
  // Logs every server table on. It goes on after a failure, and answers the first. Only tests call these two:
  // a read logs on by itself, and the destructor logs off.
  ErrorCode ConnectSessions();
  // The tables forget their sessions; those that no other report uses are logged off.
  ErrorCode ReleaseSessions();

  // Gives all tables another driver: now, or when the report next asks whether it needs verification. A
  // driver that is not installed answers error::physicalDatabaseNotFound. Also: SetNamedOptions.
  ErrorCode ConvertDriver(std::string_view driverName, bool immediately);

  // ---- Against the database as it is now

  // Whether the tables differ from the database; changes nothing. A table that is out of reach counts as
  // changed.
  bool HasChanged();
  // The bits of table_change (table_comparison.h).
  ErrorCode CheckTableDifferences(uint16_t table, uint32_t& differences);
  // Brings the tables up to date, and tells the listener. The caller tells the user that nothing has changed.
  ErrorCode Verify(const DBVerifyManner&);
  bool GetVerifyOnEveryPrint() const;  // Also: GetHandleFlag.
  void SetVerifyOnEveryPrint(bool);    // Also: ToggleHandleFlag.
  // Whether the report is to be verified before it is read: always, or because a conversion that was pending
  // has now been carried out. It opens no database. Also: CheckXBaseLogOn, ApplyOptions.
  ErrorCode NeedsVerification(bool& needed);

  // ---- The parameters of stored procedures, or of the document that the report reads through

  ErrorCode GetParameters(std::vector<DBParameterInfo>&) const;
  // The prompt for the stored procedure's parameter of this name takes the settings of the report's field.
  void BindParameter(std::string_view parameter, const RDPromptingVarFieldDefinition&);
  // The values that the parameter of this name has now, in the report's form; none is null. Nothing when
  // there is no such parameter, or when a document's has not been given a value.
  std::optional<std::vector<PhysDbParamValue>> GetParameterValues(std::string_view parameter) const;
  // Gives the parameters of this name their values. `changed` says whether they had others. A value that does
  // not fit changes nothing, and is a failure. A document's parameter takes only a single value.
  ErrorCode SetParameterValues(std::string_view parameter, std::span<const PhysDbParamValue>, bool& changed);

  // ---- What the server can do. Without a server table nothing is possible, and that is no failure.

  // The answers about sorting and selecting are those for the request that was last described.
  ErrorCode ServerCan(SQLCapability, bool& can);
  ErrorCode CanGroupOnServer(bool& possible);
  // Whether a report whose grouping cannot go to the server is to give up the wish.
  bool MustWithdrawGroupingOnServer();
  ErrorCode GetScalarFunctions(std::vector<DBScalarFunction>&);  // Appends to the list.
  // Asks the server. False means that it does not take the text for an expression over the report's tables.
  bool CheckSQLExpression(std::string_view, FieldType&, uint16_t& length);

  // The statement of the next read, which is not executed; empty when no server drives it. Also: RunRead.
  ErrorCode GetQueryText(std::string&);
  // Keeps what the text has besides the generated clauses, also when those change. See query_text.h.
  ErrorCode SetQueryText(std::string_view, SQLQueryChange&);

  // ---- Reading. access/read/read_buffers.h describes the two records.

  // Says what the next reads are to deliver. When a table's driver is missing, the user is told, the answer
  // is error::physicalDatabaseNotFound and the earlier description stays. Also: SetServerWork.
  ErrorCode DescribeRead(const ReadRequest&);
  // Logs on, and runs the query. Without tables it succeeds, and there are no records. Also: ExecuteQuery.
  ErrorCode PrepareRead();
  // Only lays out the records that such a read would give, and runs no query. EndRead ends it too.
  ErrorCode LayOutRead();
  // Without a read it does nothing. Also: CloseQuery.
  void EndRead();
  bool IsReading() const;

  uint16_t GetRecordSize() const;
  uint16_t GetFlatRecordSize() const;
  // Where a column lies in the record. A column that is not read answers error::notSupported.
  ErrorCode GetReadFieldPosition(DBFieldHandle, DBFieldPosition&) const;
  // The same for a field of the request: a column, or without a table an SQL expression.
  ErrorCode FindReadField(std::string_view table, std::string_view name, DBFieldPosition&);
  // Where a summary lies in the record, by its place in the request.
  ErrorCode FindReadSummary(size_t summary, DBFieldPosition&) const;
  // Whether a record stands for a group of the request. Otherwise the report gets details, and groups them.
  bool DeliversGroups() const;
  // How many records the driver expects; 0 when it does not know. Also: GetRecordCount.
  ErrorCode GetRecordsToRead(uint32_t& count);
  ErrorCode GetFlatRecord(std::span<std::byte>) const;  // Also: ReadConstantPart.
  // After the last record `got` is false. A failure repeats itself. Also: ReadNextRecordInto.
  ErrorCode ReadNextRecord(std::span<std::byte>, bool& got);
  // How many have been read or passed over.
  uint32_t GetRecordCounter() const;
  // The text of a memo or the bytes of a blob, by its slot in the current record. Also: ReadBlobValue.
  ErrorCode ReadMemoValue(DBFieldHandle, const std::byte* slot, std::string& contents);

  // A query that the server is executing ends in error::userCancelled. So it does only with the option
  // "DoAsyncQuery", or while the thread's windows go on. These two may be called from any thread.
  void RequestCancel();
  bool IsWaitingForQuery() const;  // Also: CancelCallbackState.
  // The caller's way to wait, in place of the definition's; null for none. Nothing here calls it. Also:
  // SuppressCancelCallback.
  void SetCancelCallback(SQLQueryProgress*);

  // ---- A second read, of some columns only, beside the report's own. They are named by their places in the
  // list. With the option "BrowseDistinct" a server leaves out equal records, unless they hold a memo or
  // blob.

  // While a read is open the answer is error::databaseAlreadyRead. Only tests read so; the engine calls
  // BrowseValues.
  ErrorCode BeginSubsetRead(std::span<const DBFieldHandle>);
  void EndSubsetRead();
  bool HasSubsetRead() const;
  ErrorCode ReadNextSubsetRecord(bool& got);
  // The column's value in the current record: a memo as a text, a blob as its bytes.
  ErrorCode GetSubsetValue(size_t column, ValueBytes&);
  // Visits the column's values in the first records, null ones too, until `visit` answers false. Also:
  // ReadIntoList.
  ErrorCode BrowseValues(DBFieldHandle, uint32_t mostRecords,
                         const std::function<bool(const ValueBytes&)>& visit);

  // ---- Cubes: the tables of OLAP drivers

  size_t CountCubes() const;
  // Whether a cube is read through a script, which this release cannot run.
  bool UsesScriptMethod() const;
  std::optional<std::string> GetOlapAncestor(DBFieldHandle, std::string_view member, uint16_t generation);
  // Names and values; false without the server's driver. Without a cube they are those of the first table
  // that is one.
  bool GetOlapServerVariables(OlapCube*, std::vector<std::pair<std::string, std::string>>&);

 protected:
  Kept<QMProxy> CreateProxy() override;

 private:
  struct Work;
  ErrorCode requireNoRead() const;
  std::string subreportName() const;  // Empty for a main report.
  ErrorCode resolveKey(uint16_t kind, std::string_view bytes, DBFieldHandle&);

  RDReportDocument* owner_ = nullptr;
  std::unique_ptr<DBOpenedDatabase> database_;
  const std::unique_ptr<Work> work_;
};

}  // namespace vr
