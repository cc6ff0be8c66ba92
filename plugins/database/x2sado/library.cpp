// The driver for the host's commands. It has the data sources and tables of the driver for SQLite and
// PostgreSQL, and opens a command as a table, of which the report keeps the text.
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql_driver/data_source_part.h"
#include "plugins/database/x2sado/command.h"

namespace vr::sql {
namespace {

class CommandPart final : public DataSourcePart {
 public:
  CommandPart() : DataSourcePart(/*typePrefix=*/"Vivuda Zero (ADO) - ") {}

  bool takesConnectText() const override { return true; }

  std::optional<FoundTable> find(Connection& connection, const std::string& location, TableKind kind,
                                 const std::string& knownName,
                                 const SQLTablePrivateInfo* kept) const override {
    if (!kept || kept->kind != kSQLCommandTextData)
      return DataSourcePart::find(connection, location, kind, knownName, kept);
    std::string_view text(static_cast<const char*>(kept->data), kept->dataSize);
    if (!text.ends_with('\0')) throw Failure(DriverCode::Failed, textId::sqlBadRequest, {location});
    text.remove_suffix(1);
    Command command = openCommand(connection, text);
    return FoundTable{{.name = location, .query = std::move(command.query)}, std::move(command.columns)};
  }
};

}  // namespace

const DriverPart& driverPart() {
  static const CommandPart part;
  return part;
}

}  // namespace vr::sql
