// Servers are data sources, which the user can choose.
#include "plugins/database/common/sql_driver/library.h"

#include "plugins/database/common/sql/log_on_dialog.h"

namespace vr::sql {
namespace {

// A server type is this, and then the name of the server.
constexpr std::string_view kServerTypePrefix = "ODBC - ";

class DataSourcePart final : public DriverPart {
 public:
  // A named server always has a type: whether it exists is for the log-on to say.
  std::vector<std::string> serverTypes(const std::string& server) const override {
    std::vector<std::string> types = server.empty() ? dataSourceNames() : std::vector<std::string>{server};
    for (std::string& name : types) name.insert(0, kServerTypePrefix);
    return types;
  }

  std::shared_ptr<Session> logOn(LogOn& logOn, const std::string& serverType, bool mayPrompt) const override {
    if (!mayPrompt) return std::make_shared<Session>(resolveDataSource(logOn));
    const bool namesServer = serverType.starts_with(kServerTypePrefix);
    return logOnOrAsk(logOn, namesServer ? serverType.substr(kServerTypePrefix.size()) : "");
  }
};

}  // namespace

const DriverPart& driverPart() {
  static const DataSourcePart part;
  return part;
}

}  // namespace vr::sql
