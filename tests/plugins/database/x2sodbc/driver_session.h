// Calls the SQL driver as the engine does, through its shared object, and tells what it delivers as texts.
#pragma once
#include "database/drivers/sql_driver.h"
#include "support/sample_database.h"

namespace vr {

PhysSQLDriver& sqlDriver();      // It is loaded on first use, and shows no errors.
std::string sqlDriverMessage();  // What the driver has said about its last failure.

struct DriverLogOn {
  std::string server;
  std::string database;
  std::string user = kPostgresUser;
  std::string password = kPostgresPassword;
  std::string connectText;
  bool mayPrompt = false;
};

struct DriverSession {
  explicit DriverSession(const DriverLogOn&);  // `result` tells how that went.
  explicit DriverSession(const SampleDatabase&);
  ~DriverSession() { logOff(); }
  void logOff();

  // These require that the table exists.
  SQLDataFile open(const std::string& location);
  TableDescription describe(const std::string& location);
  TableIndexes indexes(const std::string& location);

  SQLServerLogOnBlock block;
  SQLLogOnRequest request;
  DBGlobalBuffer connect;
  SQLSession handle = 0;
  ErrorCode result;
};

// A table as a report has stored it. All its fields are read.
struct StoredTable {
  std::string location;
  TableDescription description;
};
StoredTable storedTable(DriverSession&, const std::string& location, const std::string& alias = {});
FieldDescription storedField(std::string name, FieldType,
                             uint16_t length = 0);  // 0 is the type's own length.

struct DriverReadOptions {
  std::vector<SQLQueryLink> links;
  bool drivesRead = true;
  std::vector<uint16_t> keyFields;  // The fields by which the first table is looked up.
  bool partialMatch = false;
  std::vector<SQLQuerySort> sorts;
  bool distinct = false;
};

// In a row, a null is the empty text, a boolean is 0 or 1, a blob is hexadecimal, dates and times are ISO
// texts, and amounts are the shortest texts of their hundredths.
class DriverRead {
 public:
  DriverRead(DriverSession&, std::vector<StoredTable>, const DriverReadOptions& = {});
  ~DriverRead();

  // Nothing at the end, and after a failure, which `result` then tells.
  std::optional<TextRow> next();
  TextRows rest();
  TextRows lookUp(const std::string& key, std::vector<DriverFlag> nulls = {0});  // Answers all matches.
  TextRow presentRow();                                                          // What the buffers hold now.

  SQLDataFile file() const { return tables_[0].file; }
  const std::vector<std::byte>& bytes() const { return tables_[0].values; }

  ErrorCode result;
  SQLGeneratedParts statement;

 private:
  struct ReadTable {
    RecordBuffers buffers();
    TableDescription description;
    SQLDataFile file;
    std::vector<std::byte> values;
    std::vector<DriverFlag> nulls;
  };
  SQLSession session_;
  std::vector<ReadTable> tables_;
};

// The bytes of a value, as a part of a key.
template <class Value>
std::string keyPart(Value value) {
  return {reinterpret_cast<const char*>(&value), sizeof value};
}
inline std::string textKeyPart(std::string text, size_t length) {
  text.resize(length);
  return text;
}

}  // namespace vr
