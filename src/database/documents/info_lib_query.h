// The run of a query document. The info library of its server driver executes the SQL and keeps the rows as
// saved data, from where they are handed out by their numbers. It belongs to the thread that made it.
//
//   query.Open();  query.Execute();  query.ReadRecord(0, found);  query.Close();  query.CloseSavedData();
//
// Before Open, what needs the library answers error::physicalDatabaseNotFound.
#pragma once
#include <array>
#include <memory>
#include <optional>

#include "database/drivers/info_lib_driver.h"
#include "database/drivers/sql_blocks_api.h"
#include "framework/base/object.h"

namespace vr {

class DictQueryDocument;

// The types of the result's fields: those that the document knows, or what the columns need now.
enum class QueryTypes { Kept, New };

class InfoLibQuery : public QMObject {
 public:
  explicit InfoLibQuery(DictQueryDocument& document) : document_(document) {}
  ~InfoLibQuery() override;  // Closes the query and the saved data, without a word to the document.
  InfoLibQuery(const InfoLibQuery&) = delete;

  // Loads the library, and gives the document a name for its saved data when it has none. It runs nothing.
  // A document without a server, and one whose servers need different libraries, answer error::notSupported.
  ErrorCode Open();
  bool IsOpen() const { return isOpen_; }
  // Logs the document's server on for this thread, and fetches what the library needs of the connection.
  ErrorCode LogOnSessions();
  // Runs the query, of which no row is read yet. Saved data that hold its whole result serve instead, for as
  // long as the document uses them. Also: ReadRecords.
  ErrorCode Execute(QueryTypes = QueryTypes::Kept);
  bool HasOpenQuery() const { return query_ != 0; }
  // Whether the last run has kept types for the document that its columns no longer have.
  bool HasOtherTypes() const { return hasOtherTypes_; }

  // Whether the saved data hold the whole result. A document sets this for rows that its file has kept.
  bool IsAllRead() const { return allRead_; }
  void SetAllRead(bool allRead) { allRead_ = allRead; }

  // The reads that take its rows. Releasing the last one closes the query.
  void AddReader() { ++readers_; }
  ErrorCode ReleaseReader();
  // For new values of parameters: the next read runs the query anew. Reads that go on keep the former result.
  ErrorCode ForgetResult();

  // ---- The rows

  enum class Headings { Keep, Replace };
  // Fetches the description of the saved data and tells the document of it, and of the columns' names.
  ErrorCode FetchInfo(Headings);
  void FreeInfo();
  const SavedDataDescription* GetSavedDataInfo() const { return info_ ? &*info_ : nullptr; }

  // Makes the record with this number, counted from 0, the current one; the query is read as far as that.
  // Behind the last record `found` is false. A message to quit ends a long reading with error::userCancelled.
  ErrorCode ReadRecord(uint32_t number, bool& found);
  // Whether ReadRecord need not wait any longer than this. Also true where the library cannot tell.
  bool IsRecordThere(uint32_t number, uint32_t milliseconds);
  const SavedDataRecord* GetCurrentRecord() const;  // Null when there is none.
  // How many records have been read so far.
  ErrorCode GetRecordCount(uint32_t& count);
  // Fails if the current record's value, by its place in the description, does not fit its field.
  ErrorCode CheckFits(size_t field);
  // The text, or for a blob the bytes, that a value of a record refers to.
  ErrorCode FetchMemo(const std::byte* slot, FieldType, std::string& contents);
  // A field of the current record, by its place in the description, as a formula would write it. A memo gives
  // its first 255 characters; a null, a picture and a blob give the empty text.
  ErrorCode GetFieldText(size_t field, std::string& text);

  // ---- Ending. Whatever the library says, what they close is closed.

  ErrorCode Close();           // The saved data stay.
  ErrorCode CloseSavedData();  // The saved data are not open afterwards, whatever the answer.
  // Between these two the library keeps no file of the saved data open. Without any they do nothing.
  ErrorCode Disconnect();
  ErrorCode Reconnect();

  // What the library gets with each connection (SQLConnectInfo). Only the library knows what the bytes mean;
  // ours reads none of them.
  static constexpr std::array<uint8_t, 11> kQueryOptions = {0, 2, 0, 0, 0, 1, 0, 1, 0, 0, 0};

 private:
  ErrorCode requireLibrary() const;
  ErrorCode findLibraryName(std::string& name) const;
  ErrorCode nameSavedData();
  ErrorCode runQuery();
  ErrorCode readAhead(uint32_t count);
  ErrorCode closeUnlessRead();

  DictQueryDocument& document_;
  std::shared_ptr<InfoLibDriver> driver_;
  bool isOpen_ = false, allRead_ = false;
  bool hasOtherTypes_ = false;
  bool isOutdated_ = false;  // The result is forgotten when its last reader is released.
  std::array<uint8_t, 11> options_ = kQueryOptions;
  std::optional<SQLConnectInfo> connection_;  // It is there when the sessions are logged on.
  DriverHandle query_ = 0;
  size_t readers_ = 0;
  SavedDataSet savedData_;
  std::string savedDataPath_;
  std::optional<SavedDataDescription> info_;
  std::optional<SavedDataRecord> record_;
  uint32_t currentRecord_ = 0;  // It counts from 1, and is 0 when there is none.
};

}  // namespace vr
